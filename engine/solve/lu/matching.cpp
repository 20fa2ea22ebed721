// As many entries as possible on the diagonal: every column takes a row of its own.
//
// First the safe choices: a row or column with only one partner left must take it. When there is none, a
// column takes its rarest free row. That leaves few columns without a row. Each of them then takes the row of
// another column that can move on, along a path found depth first. All searches of one round share their
// marks, so that a round costs no more than a look at every entry; rounds go on until one finds no path.

#include <algorithm>

#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {
namespace {

class Matching {
 public:
  Matching(const Matrix& matrix, std::vector<int>& columnOf) : m_(matrix), columnOf_(columnOf) {
    allocation::assign(columnOf_, m_.size, -1);
    allocation::assign(rowOf_, m_.size, -1);
  }

  int run() {
    chooseSafely();
    int matched =
        static_cast<int>(std::count_if(rowOf_.begin(), rowOf_.end(), [](int row) { return row >= 0; }));
    allocation::resize(moves_, m_.size);
    allocation::resize(next_, m_.size);
    while (matched < m_.size && countMoves()) {
      for (int column = 0; column < m_.size; ++column) {
        if (rowOf_[column] < 0 && findChain(column)) ++matched;
      }
    }
    return matched;
  }

 private:
  void match(int row, int column) {
    columnOf_[row] = column;
    rowOf_[column] = row;
  }

  void chooseSafely() {
    const int n = m_.size;
    std::vector<int> rowStart, columns, rowPartners, columnPartners,
        single;  // single: rows, then columns from n
    allocation::assign(rowStart, n + 1, 0);
    allocation::resize(columns, static_cast<std::int64_t>(m_.row.size()));
    for (int row : m_.row) ++rowStart[row + 1];
    rowPartners.assign(rowStart.begin() + 1, rowStart.end());
    for (int i = 0; i < n; ++i) rowStart[i + 1] += rowStart[i];
    std::vector<int> next(rowStart.begin(), rowStart.end() - 1);
    for (int j = 0; j < n; ++j) {
      for (int k = m_.start[j]; k < m_.start[j + 1]; ++k) columns[next[m_.row[k]]++] = j;
      columnPartners.push_back(m_.start[j + 1] - m_.start[j]);
    }
    for (int i = n - 1; i >= 0; --i) {
      if (rowPartners[i] == 1) single.push_back(i);
      if (columnPartners[i] == 1) single.push_back(n + i);
    }

    const auto take = [&](int row, int column) {
      match(row, column);
      for (int k = m_.start[column]; k < m_.start[column + 1]; ++k) {
        if (--rowPartners[m_.row[k]] == 1) single.push_back(m_.row[k]);
      }
      for (int k = rowStart[row]; k < rowStart[row + 1]; ++k) {
        if (--columnPartners[columns[k]] == 1) single.push_back(n + columns[k]);
      }
    };
    const auto takeRarest = [&](int column) {
      int rarest = -1;
      for (int k = m_.start[column]; k < m_.start[column + 1]; ++k) {
        const int row = m_.row[k];
        if (columnOf_[row] < 0 && (rarest < 0 || rowPartners[row] < rowPartners[rarest])) rarest = row;
      }
      if (rarest >= 0) take(rarest, column);
    };
    for (int j = 0; j < n; ++j) {
      while (!single.empty()) {
        const int line = single.back();
        single.pop_back();
        if (line >= n) {
          if (rowOf_[line - n] < 0) takeRarest(line - n);
        } else if (columnOf_[line] < 0) {
          const auto free =
              std::find_if(columns.begin() + rowStart[line], columns.begin() + rowStart[line + 1],
                           [&](int column) { return rowOf_[column] < 0; });
          if (free != columns.begin() + rowStart[line + 1]) take(line, *free);
        }
      }
      if (rowOf_[j] < 0) takeRarest(j);
    }
  }

  /// For every column the number of moves before it is asked to move itself; -1 when there is no need. False
  /// when no column without a row can get one.
  bool countMoves() {
    constexpr int none = std::numeric_limits<int>::max();
    std::fill(moves_.begin(), moves_.end(), -1);
    path_.clear();
    for (int column = 0; column < m_.size; ++column) {
      if (rowOf_[column] >= 0) continue;
      moves_[column] = 0;
      path_.push_back(column);
    }
    int shortest = none;
    for (std::size_t at = 0; at < path_.size() && moves_[path_[at]] < shortest; ++at) {
      const int column = path_[at];
      for (int k = m_.start[column]; k < m_.start[column + 1]; ++k) {
        const int other = columnOf_[m_.row[k]];
        if (other < 0) {
          shortest = moves_[column] + 1;
        } else if (moves_[other] < 0) {
          moves_[other] = moves_[column] + 1;
          path_.push_back(other);
        }
      }
    }
    std::copy(m_.start.begin(), m_.start.end() - 1, next_.begin());
    return shortest != none;
  }

  bool findChain(int first) {
    path_.assign(1, first);
    while (!path_.empty()) {
      const int column = path_.back();
      int& entry = next_[column];  // what was tried once in this round needs no second try
      if (entry == m_.start[column + 1]) {
        path_.pop_back();
        continue;
      }
      const int row = m_.row[entry++];
      const int other = columnOf_[row];
      if (other < 0) {
        moveOn(row);
        return true;
      }
      if (moves_[other] == moves_[column] + 1 && next_[other] < m_.start[other + 1]) path_.push_back(other);
    }
    return false;
  }

  /// The last column of the path takes a free row, each one before it the row of its successor.
  void moveOn(int row) {
    while (!path_.empty()) {
      const int column = path_.back();
      const int given = rowOf_[column];
      match(row, column);
      row = given;
      path_.pop_back();
    }
  }

  const Matrix& m_;
  std::vector<int>& columnOf_;
  std::vector<int> rowOf_, moves_, next_, path_;
};

}  // namespace

int matchRows(const Matrix& matrix, std::vector<int>& columnOf) {
  return Matching(matrix, columnOf).run();
}

}  // namespace lu
