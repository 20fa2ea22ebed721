// As many entries as possible on the diagonal: every column takes a row of its own.
//
// First the easy choices. A row or column with only one partner left must take it. When there is none, a row
// and a column take each other that have their largest entry in common: in a model this is mostly an equation
// and the variable it determines. After them every column takes the free row of its largest entry.
//
// That leaves few columns without a row. Each of them then takes the row of another column that can move on,
// at the end of a chain of such moves. They all look for their chains at the same time, step by step, and
// what one has looked at is closed to the others: so a round costs no more than a look at every entry, and
// few rounds are needed even for large matrices.

#include <algorithm>
#include <cmath>

#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {
namespace {

/// Rows and columns that have found each other; -1 for those without a partner.
struct Pairs {
  std::vector<int>& columnOf;
  std::vector<int> rowOf;
  void match(int row, int column) {
    columnOf[row] = column;
    rowOf[column] = row;
  }
};

class EasyChoices {
 public:
  EasyChoices(const Matrix& matrix, Pairs& pairs) : m_(matrix), pairs_(pairs) {
    const int n = m_.size;
    allocation::assign(rowStart_, n + 1, 0);
    allocation::assign(largest_, n, 0.0F);
    allocation::resize(columns_, static_cast<std::int64_t>(m_.row.size()));
    allocation::resize(partners_, 2 * std::int64_t{n});
    for (int row : m_.row) ++rowStart_[row + 1];
    for (int i = 0; i < n; ++i) {
      countPartners(i, rowStart_[i + 1]);
      countPartners(n + i, m_.start[i + 1] - m_.start[i]);
      rowStart_[i + 1] += rowStart_[i];
    }
    std::vector<int> next = rowStart_;
    for (int j = 0; j < n; ++j) {
      for (int k = m_.start[j]; k < m_.start[j + 1]; ++k) {
        columns_[next[m_.row[k]]++] = j;
        largest_[m_.row[k]] = std::max(largest_[m_.row[k]], std::abs(m_.value[k]));
      }
    }
  }

  void run() {
    for (const bool mutual : {true, false}) {
      for (int j = 0; j < m_.size; ++j) {
        takeOnlyPartners();
        if (pairs_.rowOf[j] < 0) takeLargest(j, mutual);
      }
    }
  }

 private:
  void countPartners(int line, int count) {
    partners_[line] = count;
    if (count == 1) single_.push_back(line);
  }

  void take(int row, int column) {
    pairs_.match(row, column);
    for (int k = m_.start[column]; k < m_.start[column + 1]; ++k)
      countPartners(m_.row[k], partners_[m_.row[k]] - 1);
    for (int k = rowStart_[row]; k < rowStart_[row + 1]; ++k) {
      const int line = m_.size + columns_[k];
      countPartners(line, partners_[line] - 1);
    }
  }

  void takeOnlyPartners() {
    while (!single_.empty()) {
      const int line = single_.back();
      single_.pop_back();
      if (line >= m_.size) {
        if (pairs_.rowOf[line - m_.size] < 0) takeLargest(line - m_.size, false);
      } else if (pairs_.columnOf[line] < 0) {
        const auto end = columns_.begin() + rowStart_[line + 1];
        const auto free = std::find_if(columns_.begin() + rowStart_[line], end,
                                       [&](int column) { return pairs_.rowOf[column] < 0; });
        if (free != end) take(line, *free);
      }
    }
  }

  /// Matches a column with the free row of its largest entry; if it must be mutual, only when that row has
  /// none larger.
  void takeLargest(int column, bool mutual) {
    int best = -1;
    for (int k = m_.start[column]; k < m_.start[column + 1]; ++k) {
      if (pairs_.columnOf[m_.row[k]] >= 0) continue;
      if (best < 0 || std::abs(m_.value[k]) > std::abs(m_.value[best])) best = k;
    }
    if (best < 0 || (mutual && std::abs(m_.value[best]) < largest_[m_.row[best]])) return;
    take(m_.row[best], column);
  }

  const Matrix& m_;
  Pairs& pairs_;
  std::vector<int> rowStart_, columns_;  ///< the columns of each row's entries
  std::vector<float> largest_;           ///< entry of each row
  std::vector<int> partners_;            ///< left for each row, then for each column
  std::vector<int> single_;              ///< those with one partner left, counted in the same way
};

class Chains {
 public:
  Chains(const Matrix& matrix, Pairs& pairs) : m_(matrix), pairs_(pairs) {
    for (std::vector<int>* list : {&reachedFrom_, &searcher_, &goal_}) allocation::resize(*list, m_.size);
  }

  /// One round for all columns without a row. Returns how many got one.
  int round() {
    std::fill(reachedFrom_.begin(), reachedFrom_.end(), -1);
    std::fill(goal_.begin(), goal_.end(), -1);
    std::vector<int> open;
    for (int column = 0; column < m_.size; ++column) {
      if (pairs_.rowOf[column] >= 0) continue;
      searcher_[column] = column;
      open.push_back(column);
    }
    const std::size_t searchers = open.size();
    for (std::size_t at = 0; at < open.size(); ++at) {
      const int column = open[at], searcher = searcher_[column];
      for (int k = m_.start[column]; k < m_.start[column + 1] && goal_[searcher] < 0; ++k) {
        const int row = m_.row[k];
        if (reachedFrom_[row] >= 0) continue;
        reachedFrom_[row] = column;
        const int other = pairs_.columnOf[row];
        if (other < 0) {
          goal_[searcher] = row;
        } else {
          searcher_[other] = searcher;
          open.push_back(other);
        }
      }
    }
    int found = 0;
    for (std::size_t at = 0; at < searchers; ++at) {
      if (goal_[open[at]] < 0) continue;
      moveOn(goal_[open[at]]);
      ++found;
    }
    return found;
  }

 private:
  /// The last column of a chain takes the free row at its end, each one before it the row of its successor.
  void moveOn(int row) {
    while (row >= 0) {
      const int column = reachedFrom_[row];
      const int given = pairs_.rowOf[column];
      pairs_.match(row, column);
      row = given;
    }
  }

  const Matrix& m_;
  Pairs& pairs_;
  std::vector<int> reachedFrom_;  ///< of each row the column that looked at it
  std::vector<int> searcher_;     ///< of each column the one that searches through it
  std::vector<int> goal_;         ///< of each searching column the free row it has found
};

}  // namespace

int matchRows(const Matrix& matrix, std::vector<int>& columnOf) {
  allocation::assign(columnOf, matrix.size, -1);
  Pairs pairs{columnOf, columnOf};
  EasyChoices(matrix, pairs).run();
  Chains chains(matrix, pairs);
  while (chains.round() > 0) {
  }
  return matrix.size - static_cast<int>(std::count(columnOf.begin(), columnOf.end(), -1));
}

}  // namespace lu
