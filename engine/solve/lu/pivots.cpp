// Pivot choice for one diagonal block. The block is eliminated on its values: at every step the pivot is an
// entry that is not small in its column (threshold) and whose row and column have few other entries, since
// their product bounds the fill (Markowitz). Rows and columns are looked at in order of their counts, and
// only a few of them. Once what is left is dense enough, the elimination ends: a full matrix finds its pivots
// faster by itself.
//
// Active columns keep rows and values, active rows only their columns. Each lies in one stretch of a common
// store with some room to grow; one that outgrows its room moves to the end, and the store is packed when
// moving has left more gaps than entries. The values are only good for choosing pivots; the factors are
// computed later.

#include <algorithm>
#include <cmath>

#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {
namespace {

/// Lines (rows or columns) of entries in one store.
struct Lines {
  std::vector<int> begin, count, room;
  std::vector<int> index;
  std::vector<float> value;         // columns only
  std::int64_t used = 0, live = 0;  // live: room in lines still active
  bool valued = false;

  void moveTo(int line, std::int64_t place) {
    std::copy_n(index.begin() + begin[line], count[line], index.begin() + place);
    if (valued) std::copy_n(value.begin() + begin[line], count[line], value.begin() + place);
    begin[line] = static_cast<int>(place);
  }

  /// Packs the lines to the front, each with the room it has.
  void pack() {
    std::vector<int> order;
    for (int i = 0; i < static_cast<int>(begin.size()); ++i) {
      if (room[i] > 0) order.push_back(i);
    }
    std::sort(order.begin(), order.end(), [&](int a, int b) { return begin[a] < begin[b]; });
    used = 0;
    for (int line : order) {
      moveTo(line, used);
      used += room[line];
    }
  }

  void makeRoom(int line, int more) {
    if (count[line] + more <= room[line]) return;
    const int wanted = count[line] + more + (count[line] + more) / 2;
    if (used + wanted > static_cast<std::int64_t>(index.size())) {
      if (used > 2 * live) pack();
      if (used + wanted > static_cast<std::int64_t>(index.size())) {
        const std::int64_t size = used + wanted + used / 2;
        if (size > std::numeric_limits<int>::max()) tooLarge(size);
        allocation::resize(index, size);
        if (valued) allocation::resize(value, size);
      }
    }
    moveTo(line, used);
    live += wanted - room[line];
    room[line] = wanted;
    used += wanted;
  }

  void drop(int line) {
    live -= room[line];
    room[line] = count[line] = 0;
  }

  [[noreturn]] static void tooLarge(std::int64_t) {
    say("\n It seems that there has been integer overflow when \n  calculating minimum size of MMNZ for LU "
        "decomposition.");
    say(" Sorry, that means that you cannot access enough memory\n  to complete the LU decomposition.");
    fail("E-MinMMNZ too large");
  }
};

/// Rows or columns by their number of entries.
struct Counts {
  std::vector<int> first, next, previous;
  explicit Counts(int size) : first(size + 1, -1), next(size), previous(size) {}
  void add(int line, int count) {
    previous[line] = -1;
    next[line] = first[count];
    if (first[count] >= 0) previous[first[count]] = line;
    first[count] = line;
  }
  void remove(int line, int count) {
    if (previous[line] >= 0) {
      next[previous[line]] = next[line];
    } else {
      first[count] = next[line];
    }
    if (next[line] >= 0) previous[next[line]] = previous[line];
  }
};

class Elimination {
 public:
  Elimination(const Matrix& block, const Controls& controls);
  int run(std::vector<int>& pivotRows, std::vector<int>& pivotColumns);

 private:
  struct Pivot {
    int row = -1, column = -1;
    double cost = std::numeric_limits<double>::max();
    float ratio = 0;
  };
  Pivot choose();
  void lookAtColumn(int column, Pivot& best) const;
  void lookAtRow(int row, Pivot& best) const;
  void eliminate(int row, int column);
  void update(int column, int pivotRow);

  const Controls& controls_;
  int size_;
  int left_;                  // rows = columns not eliminated
  std::int64_t entries_ = 0;  // among them
  Lines columns_, rows_;
  std::vector<float> largest_;  // of each column
  Counts columnCounts_, rowCounts_;
  int fewest_ = 1;
  std::vector<int> mark_;           // place of a row in the pivot column, negative once met
  std::vector<int> pivotColumns_;   // columns of the pivot row
  std::vector<int> pivotRows_;      // other rows of the pivot column
  std::vector<float> multipliers_;  // and their multipliers
};

Elimination::Elimination(const Matrix& block, const Controls& controls)
    : controls_(controls),
      size_(block.size),
      left_(block.size),
      columnCounts_(block.size),
      rowCounts_(block.size) {
  const int n = size_;
  entries_ = static_cast<std::int64_t>(block.row.size());
  for (Lines* lines : {&columns_, &rows_}) {
    allocation::resize(lines->begin, n);
    allocation::assign(lines->count, n, 0);
    allocation::resize(lines->room, n);
    allocation::resize(lines->index, entries_ + entries_ / 2);
    lines->used = lines->live = entries_;
  }
  columns_.valued = true;
  allocation::resize(columns_.value, entries_ + entries_ / 2);
  allocation::resize(largest_, n);
  allocation::assign(mark_, n, 0);

  for (int row : block.row) ++rows_.count[row];
  int place = 0;
  for (int i = 0; i < n; ++i) {
    rows_.begin[i] = place;
    rows_.room[i] = rows_.count[i];
    place += rows_.count[i];
    rows_.count[i] = 0;
  }
  for (int j = 0; j < n; ++j) {
    columns_.begin[j] = block.start[j];
    columns_.room[j] = columns_.count[j] = block.start[j + 1] - block.start[j];
    float largest = 0;
    for (int k = block.start[j]; k < block.start[j + 1]; ++k) {
      const int row = block.row[k];
      columns_.index[k] = row;
      columns_.value[k] = block.value[k];
      largest = std::max(largest, std::abs(block.value[k]));
      rows_.index[rows_.begin[row] + rows_.count[row]++] = j;
    }
    largest_[j] = largest;
  }
  for (int i = n - 1; i >= 0; --i) {
    rowCounts_.add(i, rows_.count[i]);
    // A column without a value can't have a pivot: it stays for the full matrix.
    if (largest_[i] > 0) columnCounts_.add(i, columns_.count[i]);
  }
}

void Elimination::lookAtColumn(int column, Pivot& best) const {
  const float largest = largest_[column];
  const float least = controls_.threshold * largest;
  const double others = columns_.count[column] - 1;
  const int begin = columns_.begin[column];
  for (int k = begin; k < begin + columns_.count[column]; ++k) {
    const float size = std::abs(columns_.value[k]);
    if (size < least || size == 0) continue;
    const int row = columns_.index[k];
    const double cost = others * (rows_.count[row] - 1);
    if (cost < best.cost || (cost == best.cost && size > best.ratio * largest)) {
      best = {row, column, cost, size / largest};
    }
  }
}

void Elimination::lookAtRow(int row, Pivot& best) const {
  const double others = rows_.count[row] - 1;
  const int begin = rows_.begin[row];
  for (int k = begin; k < begin + rows_.count[row]; ++k) {
    const int column = rows_.index[k];
    const double cost = others * (columns_.count[column] - 1);
    if (cost >= best.cost || largest_[column] == 0) continue;
    int entry = columns_.begin[column];
    while (columns_.index[entry] != row) ++entry;
    const float size = std::abs(columns_.value[entry]);
    if (size >= controls_.threshold * largest_[column] && size > 0) {
      best = {row, column, cost, size / largest_[column]};
    }
  }
}

Elimination::Pivot Elimination::choose() {
  Pivot best;
  int looked = 0;
  const int limit = controls_.everywhere ? std::numeric_limits<int>::max() : std::max(controls_.searched, 1);
  while (fewest_ < left_ && columnCounts_.first[fewest_] < 0 && rowCounts_.first[fewest_] < 0) ++fewest_;
  for (int count = fewest_; count <= left_; ++count) {
    const double bound = count - 1;
    if (best.cost <= bound * bound) return best;
    for (int j = columnCounts_.first[count]; j >= 0; j = columnCounts_.next[j]) {
      lookAtColumn(j, best);
      if (best.cost <= bound * bound) return best;
      if (++looked >= limit && best.row >= 0) return best;
    }
    if (best.cost <= bound * count) return best;
    for (int i = rowCounts_.first[count]; i >= 0; i = rowCounts_.next[i]) {
      lookAtRow(i, best);
      if (best.cost <= bound * count) return best;
      if (++looked >= limit && best.row >= 0) return best;
    }
  }
  return best;
}

/// Subtracts the pivot row from the others in one column.
void Elimination::update(int column, int pivotRow) {
  int begin = columns_.begin[column];
  int count = columns_.count[column];
  int entry = begin;
  while (columns_.index[entry] != pivotRow) ++entry;
  const float pivotValue = columns_.value[entry];
  --count;
  columns_.index[entry] = columns_.index[begin + count];
  columns_.value[entry] = columns_.value[begin + count];
  const int others = static_cast<int>(pivotRows_.size());
  int met = 0;
  float largest = 0;
  for (int k = begin; k < begin + count; ++k) {
    const int place = mark_[columns_.index[k]];
    float value = columns_.value[k];
    if (place > 0) {
      value -= multipliers_[place - 1] * pivotValue;
      columns_.value[k] = value;
      mark_[columns_.index[k]] = -place;
      ++met;
    }
    largest = std::max(largest, std::abs(value));
  }
  const int fill = others - met;
  columns_.count[column] = count;
  if (fill > 0) {
    columns_.makeRoom(column, fill);
    begin = columns_.begin[column];
  }
  for (int k = 0; k < others; ++k) {
    const int row = pivotRows_[k];
    if (mark_[row] < 0) {
      mark_[row] = k + 1;
      continue;
    }
    const float value = -multipliers_[k] * pivotValue;
    columns_.index[begin + count] = row;
    columns_.value[begin + count] = value;
    ++count;
    largest = std::max(largest, std::abs(value));
    rows_.makeRoom(row, 1);
    rows_.index[rows_.begin[row] + rows_.count[row]++] = column;
  }
  columns_.count[column] = count;
  entries_ += fill;
  largest_[column] = largest;
}

void Elimination::eliminate(int pivotRow, int pivotColumn) {
  const int begin = columns_.begin[pivotColumn];
  const int count = columns_.count[pivotColumn];
  pivotRows_.clear();
  multipliers_.clear();
  float pivot = 0;
  for (int k = begin; k < begin + count; ++k) {
    const int row = columns_.index[k];
    if (row == pivotRow) {
      pivot = columns_.value[k];
    } else {
      pivotRows_.push_back(row);
      multipliers_.push_back(columns_.value[k]);
    }
  }
  for (float& multiplier : multipliers_) multiplier /= pivot;
  columnCounts_.remove(pivotColumn, count);
  rowCounts_.remove(pivotRow, rows_.count[pivotRow]);
  for (std::size_t k = 0; k < pivotRows_.size(); ++k) {
    const int row = pivotRows_[k];
    mark_[row] = static_cast<int>(k) + 1;
    rowCounts_.remove(row, rows_.count[row]);
    int entry = rows_.begin[row];
    while (rows_.index[entry] != pivotColumn) ++entry;
    rows_.index[entry] = rows_.index[rows_.begin[row] + --rows_.count[row]];
  }
  pivotColumns_.assign(rows_.index.begin() + rows_.begin[pivotRow],
                       rows_.index.begin() + rows_.begin[pivotRow] + rows_.count[pivotRow]);
  entries_ -= count + rows_.count[pivotRow] - 1;
  columns_.drop(pivotColumn);
  rows_.drop(pivotRow);
  for (int column : pivotColumns_) {
    if (column == pivotColumn) continue;
    const bool listed = largest_[column] > 0;
    if (listed) columnCounts_.remove(column, columns_.count[column]);
    update(column, pivotRow);
    if (largest_[column] > 0) {
      columnCounts_.add(column, columns_.count[column]);
      fewest_ = std::min(fewest_, columns_.count[column]);
    }
  }
  for (int row : pivotRows_) {
    mark_[row] = 0;
    rowCounts_.add(row, rows_.count[row]);
    if (rows_.count[row] > 0) fewest_ = std::min(fewest_, rows_.count[row]);
  }
  --left_;
}

int Elimination::run(std::vector<int>& pivotRows, std::vector<int>& pivotColumns) {
  pivotRows.clear();
  pivotColumns.clear();
  std::vector<char> rowDone(static_cast<std::size_t>(size_), 0),
      columnDone(static_cast<std::size_t>(size_), 0);
  while (left_ > 0) {
    const double cells = static_cast<double>(left_) * left_;
    if (static_cast<double>(entries_) >= controls_.fullDensity * cells) break;
    const Pivot pivot = choose();
    if (pivot.row < 0) break;
    eliminate(pivot.row, pivot.column);
    pivotRows.push_back(pivot.row);
    pivotColumns.push_back(pivot.column);
    rowDone[pivot.row] = columnDone[pivot.column] = 1;
  }
  const int sparse = static_cast<int>(pivotRows.size());
  for (int i = 0; i < size_; ++i) {
    if (!rowDone[i]) pivotRows.push_back(i);
    if (!columnDone[i]) pivotColumns.push_back(i);
  }
  return sparse;
}

}  // namespace

int choosePivots(const Matrix& block, const Controls& controls, std::vector<int>& rows,
                 std::vector<int>& columns) {
  return Elimination(block, controls).run(rows, columns);
}

}  // namespace lu
