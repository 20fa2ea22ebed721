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
    allocation::assign(seenIn_, m_.size, 0);
    allocation::resize(next_, m_.size);
    unseen_.assign(m_.start.begin(), m_.start.end() - 1);
    for (int round = 1, found = 1; found > 0 && matched < m_.size; ++round) {
      found = 0;
      for (int column = 0; column < m_.size; ++column) {
        if (rowOf_[column] < 0 && findPath(column, round)) ++found;
      }
      matched += found;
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

  bool findPath(int first, int round) {
    path_.assign(1, first);
    seenIn_[first] = round;
    next_[first] = m_.start[first];
    while (!path_.empty()) {
      const int column = path_.back();
      const int end = m_.start[column + 1];
      // A row that was taken once stays taken: no column's look for free rows ever starts again.
      int& free = unseen_[column];
      while (free < end && columnOf_[m_.row[free]] >= 0) ++free;
      if (free < end) {
        moveOn(m_.row[free]);
        return true;
      }
      int& entry = next_[column];
      int other = -1;
      while (entry < end && other < 0) {
        const int candidate = columnOf_[m_.row[entry++]];
        if (seenIn_[candidate] != round) other = candidate;
      }
      if (other < 0) {
        path_.pop_back();
      } else {
        seenIn_[other] = round;
        next_[other] = m_.start[other];
        path_.push_back(other);
      }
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
  std::vector<int> rowOf_, seenIn_, next_, unseen_, path_;
};

}  // namespace

int matchRows(const Matrix& matrix, std::vector<int>& columnOf) {
  return Matching(matrix, columnOf).run();
}

}  // namespace lu
