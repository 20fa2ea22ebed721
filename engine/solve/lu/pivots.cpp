// Pivot choice for one diagonal block. The block is eliminated on its values: at every step the pivot is an
// entry that is not small in its column (threshold) and whose row and column have few other entries, since
// their product bounds the fill (Markowitz). Once what is left is dense enough, the elimination ends: a full
// matrix finds its pivots faster by itself.
//
// Rows and columns are looked at in order of their counts, and only a few of them. Every column offers a
// pivot, its largest entry, so that one is always found. A row may offer none: all its entries are small in
// their columns. Where thousands of household groups meet in a few equations most short rows are like that,
// and to look at them again for every pivot would take time with the square of the groups. Such rows go to
// the end of their list, and after ten of them longer lines are tried.
//
// Every active entry stands in its row and in its column, and each place knows the other: so an entry that is
// found in either is at once found in both. The values stand in the columns. A row or column lies in one
// stretch of a common store with some room to grow; one that outgrows its room moves to the end, and the
// room is packed or grows when its end is reached. The values are only good for choosing pivots;
// the factors are computed later.

#include <algorithm>
#include <cmath>

#include "solve/lu/lu.h"
#include "support/allocation.h"
#include "support/clock.h"

namespace lu {
namespace {

/// Rows or columns in their room.
struct Lines {
  Lines(Room& common, Room::Lines& own, bool hasValues)
      : room(common), crossing(own.crossing), place(own.place), value(own.value), valued(hasValues) {}

  Room& room;
  std::vector<int> begin, count, places;  ///< places: what a line can hold where it stands
  /// Of each entry the other line: the column of a row's entry, the row of a column's.
  std::vector<int>& crossing;
  std::vector<int>& place;    ///< its place in that other line, counted from the line's begin
  std::vector<float>& value;  ///< columns only
  std::int64_t used = 0;      ///< end of the last line
  std::int64_t live = 0;      ///< places of the lines still active
  std::int64_t taken = 0;     ///< what would be used if nothing had been packed
  std::int64_t most = 0;      ///< places that there can be
  bool valued;

  void moveTo(int line, std::int64_t target) {
    std::copy_n(crossing.begin() + begin[line], count[line], crossing.begin() + target);
    std::copy_n(place.begin() + begin[line], count[line], place.begin() + target);
    if (valued) std::copy_n(value.begin() + begin[line], count[line], value.begin() + target);
    begin[line] = static_cast<int>(target);
  }

  void pack() {
    const float start = ovcpu();
    std::vector<int> order;
    for (int i = 0; i < static_cast<int>(begin.size()); ++i) {
      if (places[i] > 0) order.push_back(i);
    }
    std::sort(order.begin(), order.end(), [&](int a, int b) { return begin[a] < begin[b]; });
    used = 0;
    for (int line : order) {
      moveTo(line, used);
      used += places[line];
    }
    room.packing += ovcpu() - start;
  }

  /// Makes sure that there are so many places behind the last line.
  void provide(int wanted) {
    const std::int64_t size = room.size();
    if (used + wanted <= size) return;
    // To pack for the sake of a few places would mean to pack again at once.
    if (used - live > size / 8 && live + wanted <= size && room.packsFirst()) return pack();
    room.grow(used + wanted, most);
  }

  /// Adds an entry at the end of a line.
  void add(int line, int other, int otherPlace) {
    if (count[line] == places[line]) {
      const int wanted = count[line] + count[line] / 2 + 2;
      provide(wanted);
      moveTo(line, used);
      live += wanted - places[line];
      places[line] = wanted;
      used += wanted;
      taken += wanted;
    }
    const int end = begin[line] + count[line]++;
    crossing[end] = other;
    place[end] = otherPlace;
  }

  void drop(int line) {
    live -= places[line];
    places[line] = count[line] = 0;
  }
};

/// Takes an entry out of its line; the line's last entry takes its place.
void remove(Lines& lines, int line, int place, Lines& others) {
  const int begin = lines.begin[line];
  const int last = --lines.count[line];
  if (place == last) return;
  lines.crossing[begin + place] = lines.crossing[begin + last];
  lines.place[begin + place] = lines.place[begin + last];
  if (lines.valued) lines.value[begin + place] = lines.value[begin + last];
  others.place[others.begin[lines.crossing[begin + place]] + lines.place[begin + place]] = place;
}

/// Rows or columns by their number of entries.
struct Counts {
  std::vector<int> first, last, next, previous;
  explicit Counts(int size) : first(size + 1, -1), last(size + 1, -1), next(size), previous(size) {}
  void add(int line, int count) {
    previous[line] = -1;
    next[line] = first[count];
    (first[count] >= 0 ? previous[first[count]] : last[count]) = line;
    first[count] = line;
  }
  void addLast(int line, int count) {
    next[line] = -1;
    previous[line] = last[count];
    (last[count] >= 0 ? next[last[count]] : first[count]) = line;
    last[count] = line;
  }
  void remove(int line, int count) {
    if (previous[line] >= 0) {
      next[previous[line]] = next[line];
    } else {
      first[count] = next[line];
    }
    (next[line] >= 0 ? previous[next[line]] : last[count]) = previous[line];
  }
};

class Elimination {
 public:
  Elimination(const Matrix& block, const Controls& controls, Room& room);
  int run(std::vector<int>& pivotRows, std::vector<int>& pivotColumns);

 private:
  struct Pivot {
    int row = -1, column = -1;
    double cost = std::numeric_limits<double>::max();
    float ratio = 0;
  };
  /// The other rows of the pivot column, or the other columns of the pivot row.
  struct Cross {
    std::vector<int> line;
    std::vector<int> mark;  ///< of every line its place here from 1, negative once met, 0 for others
    std::vector<float> factor;
    std::int64_t entries = 0;  ///< of all these lines
    void add(int number, float value) {
      line.push_back(number);
      factor.push_back(value);
      mark[number] = static_cast<int>(line.size());
    }
    void clear() {
      for (int number : line) mark[number] = 0;
      line.clear();
      factor.clear();
      entries = 0;
    }
  };

  Pivot choose();
  void lookAtColumn(int column, Pivot& best);
  void lookAtRow(int row, Pivot& best);
  float largest(int column);
  void eliminate(int pivotRow, int pivotColumn);
  void update(const Lines& scanned, const Cross& lines, Cross& crossing);
  void holdBack(int column);
  bool isTooLong(int column) const { return !controls_.sparseOnly && columns_.count[column] > longest_; }

  static constexpr float unknown = -1;
  static constexpr int mostLooked = 3;      // lines for each pivot, once there is one
  static constexpr int mostFruitless = 10;  // rows of one count that offer nothing better

  const Controls& controls_;
  Room& room_;
  int size_;
  int left_;                  // rows = columns not eliminated
  std::int64_t entries_ = 0;  // among them
  Lines columns_{room_, room_.columns, true}, rows_{room_, room_.rows, false};
  std::vector<float> largest_;  // value of each column; 0: has no pivot and is in no list
  Counts columnCounts_, rowCounts_;
  int fewest_ = 1;
  int longest_;   // a column with more entries is held back
  int held_ = 0;  // such columns
  Cross pivotColumn_, pivotRow_;
};

Elimination::Elimination(const Matrix& block, const Controls& controls, Room& room)
    : controls_(controls),
      room_(room),
      size_(block.size),
      left_(block.size),
      columnCounts_(block.size),
      rowCounts_(block.size),
      longest_(20 + static_cast<int>(10 * std::sqrt(block.size))) {
  const int n = size_;
  entries_ = static_cast<std::int64_t>(block.row.size());
  for (Lines* lines : {&columns_, &rows_}) {
    lines->most = controls.mostEntries;
    allocation::resize(lines->begin, n);
    allocation::assign(lines->count, n, 0);
    allocation::resize(lines->places, n);
    lines->used = lines->live = lines->taken = entries_;
  }
  if (entries_ > room.size()) room.grow(entries_, controls.mostEntries);
  allocation::assign(largest_, n, unknown);
  for (Cross* cross : {&pivotColumn_, &pivotRow_}) allocation::assign(cross->mark, n, 0);

  for (int row : block.row) ++rows_.places[row];
  int begin = 0;
  for (int i = 0; i < n; ++i) {
    rows_.begin[i] = begin;
    begin += rows_.places[i];
    columns_.begin[i] = block.start[i];
    columns_.places[i] = block.start[i + 1] - block.start[i];
  }
  for (int j = 0; j < n; ++j) {
    for (int k = block.start[j]; k < block.start[j + 1]; ++k) {
      const int row = block.row[k];
      columns_.value[k] = block.value[k];
      columns_.add(j, row, rows_.count[row]);
      rows_.add(row, j, columns_.count[j] - 1);
    }
  }
  for (int i = n - 1; i >= 0; --i) {
    rowCounts_.add(i, rows_.count[i]);
    columnCounts_.add(i, columns_.count[i]);
  }
  for (int j = 0; j < n; ++j) {
    if (isTooLong(j)) holdBack(j);
  }
}

void Elimination::holdBack(int column) {
  columnCounts_.remove(column, columns_.count[column]);
  for (int k = columns_.begin[column], end = k + columns_.count[column]; k < end; ++k) {
    const int row = columns_.crossing[k];
    rowCounts_.remove(row, rows_.count[row]);
    remove(rows_, row, columns_.place[k], columns_);
    rowCounts_.add(row, rows_.count[row]);
    fewest_ = std::min(fewest_, std::max(rows_.count[row], 1));
  }
  entries_ -= columns_.count[column];
  columns_.drop(column);
  ++held_;
}

float Elimination::largest(int column) {
  float& largest = largest_[column];
  if (largest == unknown) {
    largest = 0;
    const float* value = columns_.value.data() + columns_.begin[column];
    for (int k = 0; k < columns_.count[column]; ++k) largest = std::max(largest, std::abs(value[k]));
    // A column without a value can't get a pivot: it stays for the full matrix.
    if (largest == 0) columnCounts_.remove(column, columns_.count[column]);
  }
  return largest;
}

void Elimination::lookAtColumn(int column, Pivot& best) {
  const float most = largest(column);
  if (most == 0) return;
  const float least = controls_.threshold * most;
  const double others = columns_.count[column] - 1;
  const int begin = columns_.begin[column];
  for (int k = begin; k < begin + columns_.count[column]; ++k) {
    const float size = std::abs(columns_.value[k]);
    if (size < least || size == 0 || (controls_.sparseOnly && size == least)) continue;
    const int row = columns_.crossing[k];
    if (controls_.diagonal && row != column) continue;
    const double cost = others * (rows_.count[row] - 1);
    if (cost < best.cost || (cost == best.cost && size > best.ratio * most))
      best = {row, column, cost, size / most};
  }
}

void Elimination::lookAtRow(int row, Pivot& best) {
  const double others = rows_.count[row] - 1;
  const int begin = rows_.begin[row];
  for (int k = begin; k < begin + rows_.count[row]; ++k) {
    const int column = rows_.crossing[k];
    const double cost = others * (columns_.count[column] - 1);
    if (cost >= best.cost || (controls_.diagonal && row != column)) continue;
    const float size = std::abs(columns_.value[columns_.begin[column] + rows_.place[k]]);
    const float most = size > 0 ? largest(column) : 0;
    if (size > 0 && size >= controls_.threshold * most) best = {row, column, cost, size / most};
  }
}

Elimination::Pivot Elimination::choose() {
  Pivot best;
  int looked = 0;
  const int limit = controls_.everywhere ? std::numeric_limits<int>::max() : mostLooked;
  while (fewest_ < left_ && columnCounts_.first[fewest_] < 0 && rowCounts_.first[fewest_] < 0) ++fewest_;
  for (int count = fewest_; count <= left_; ++count) {
    // All shorter columns have been looked at: no column costs less than bound * bound now, no row less than
    // bound * count.
    const double bound = count - 1;
    if (best.cost <= bound * bound) return best;
    for (int j = columnCounts_.first[count], next; j >= 0; j = next) {
      next = columnCounts_.next[j];
      lookAtColumn(j, best);
      if (best.cost <= bound * bound || (++looked >= limit && best.row >= 0)) return best;
    }
    const int last = rowCounts_.last[count];
    int fruitless = 0;
    for (int i = rowCounts_.first[count], next; i >= 0 && fruitless < mostFruitless; i = next) {
      if (best.cost <= bound * count) return best;
      next = i == last ? -1 : rowCounts_.next[i];
      const double before = best.cost;
      lookAtRow(i, best);
      if (++looked >= limit && best.row >= 0) return best;
      if (best.cost < before) continue;
      // It will mostly offer nothing next time either: let others come first then.
      rowCounts_.remove(i, count);
      rowCounts_.addLast(i, count);
      ++fruitless;
    }
  }
  return best;
}

/// Subtracts the pivot row from the other rows of the pivot column, either row by row or column by column.
void Elimination::update(const Lines& scanned, const Cross& lines, Cross& crossing) {
  const bool byRows = &scanned == &rows_;
  int* const marks = crossing.mark.data();
  const float* const factors = crossing.factor.data();
  for (std::size_t a = 0; a < lines.line.size(); ++a) {
    const int line = lines.line[a];
    const float factor = lines.factor[a];
    const int* const others = scanned.crossing.data();
    const int* const places = scanned.place.data();
    const int* const columnBegin = columns_.begin.data();
    float* const values = columns_.value.data();
    const int begin = scanned.begin[line];
    const int end = begin + scanned.count[line];
    for (int k = begin; k < end; ++k) {
      const int other = others[k];
      const int mark = marks[other];
      if (mark <= 0) continue;
      values[byRows ? columnBegin[other] + places[k] : k] -= factor * factors[mark - 1];
      marks[other] = -mark;
    }
    for (std::size_t b = 0; b < crossing.line.size(); ++b) {
      const int other = crossing.line[b];
      int& mark = crossing.mark[other];
      if (mark < 0) {
        mark = -mark;
        continue;
      }
      const int row = byRows ? line : other, column = byRows ? other : line;
      columns_.add(column, row, rows_.count[row]);
      columns_.value[columns_.begin[column] + columns_.count[column] - 1] = -factor * crossing.factor[b];
      rows_.add(row, column, columns_.count[column] - 1);
      ++entries_;
    }
  }
}

void Elimination::eliminate(int pivotRow, int pivotColumn) {
  entries_ -= columns_.count[pivotColumn] + rows_.count[pivotRow] - 1;
  columnCounts_.remove(pivotColumn, columns_.count[pivotColumn]);
  rowCounts_.remove(pivotRow, rows_.count[pivotRow]);
  float pivot = 0;
  for (int k = columns_.begin[pivotColumn], end = k + columns_.count[pivotColumn]; k < end; ++k) {
    const int row = columns_.crossing[k];
    if (row == pivotRow) {
      pivot = columns_.value[k];
      continue;
    }
    pivotColumn_.add(row, columns_.value[k]);
    rowCounts_.remove(row, rows_.count[row]);
    remove(rows_, row, columns_.place[k], columns_);
    pivotColumn_.entries += rows_.count[row];
  }
  for (float& factor : pivotColumn_.factor) factor /= pivot;
  for (int k = rows_.begin[pivotRow], end = k + rows_.count[pivotRow]; k < end; ++k) {
    const int column = rows_.crossing[k];
    if (column == pivotColumn) continue;
    const int place = rows_.place[k];
    pivotRow_.add(column, columns_.value[columns_.begin[column] + place]);
    if (largest_[column] != 0) columnCounts_.remove(column, columns_.count[column]);
    remove(columns_, column, place, rows_);
    pivotRow_.entries += columns_.count[column];
  }
  columns_.drop(pivotColumn);
  rows_.drop(pivotRow);

  if (pivotColumn_.entries <= pivotRow_.entries) {
    update(rows_, pivotColumn_, pivotRow_);
  } else {
    update(columns_, pivotRow_, pivotColumn_);
  }

  for (int row : pivotColumn_.line) {
    rowCounts_.add(row, rows_.count[row]);
    fewest_ = std::min(fewest_, std::max(rows_.count[row], 1));
  }
  for (int column : pivotRow_.line) {
    if (largest_[column] == 0) continue;  // nothing but zeros was added to it
    largest_[column] = unknown;
    columnCounts_.add(column, columns_.count[column]);
    fewest_ = std::min(fewest_, std::max(columns_.count[column], 1));
    if (isTooLong(column)) holdBack(column);
  }
  pivotColumn_.clear();
  pivotRow_.clear();
  --left_;
}

int Elimination::run(std::vector<int>& pivotRows, std::vector<int>& pivotColumns) {
  pivotRows.clear();
  pivotColumns.clear();
  std::vector<char> rowDone(size_, 0), columnDone(size_, 0);
  while (left_ > 0) {
    const double cells = static_cast<double>(left_) * left_;
    const double entries = static_cast<double>(entries_) + static_cast<double>(held_) * left_;
    if (!controls_.sparseOnly && entries >= controls_.fullDensity * cells) break;
    const Pivot pivot = choose();
    if (pivot.row < 0) break;
    eliminate(pivot.row, pivot.column);
    pivotRows.push_back(pivot.row);
    pivotColumns.push_back(pivot.column);
    rowDone[pivot.row] = columnDone[pivot.column] = 1;
  }
  room_.note(std::max(rows_.taken, columns_.taken));
  const int sparse = static_cast<int>(pivotRows.size());
  for (int i = 0; i < size_; ++i) {
    if (!rowDone[i]) pivotRows.push_back(i);
    if (!columnDone[i]) pivotColumns.push_back(i);
  }
  return sparse;
}

}  // namespace

int choosePivots(const Matrix& block, const Controls& controls, Room& room, std::vector<int>& rows,
                 std::vector<int>& columns) {
  return Elimination(block, controls, room).run(rows, columns);
}

}  // namespace lu
