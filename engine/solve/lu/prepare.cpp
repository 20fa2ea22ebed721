// Lays out the factors of a matrix in a known pivot order. The entries of L and U follow from the pattern
// alone: a column of the matrix fills in wherever the columns of L that it meets lead. They are found depth
// first through L. As soon as a column of L and the same row of U meet in a pivot, whatever lies further down
// that column is reached through the pivot as well, and the search skips it.

#include <algorithm>

#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {
namespace {

/// Puts the matrix into pivot order.
void place(const Matrix& matrix, Factors& factors) {
  const int n = factors.size;
  const Order& order = factors.order;
  std::vector<int> positionOf;
  allocation::resize(positionOf, n);
  for (int p = 0; p < n; ++p) positionOf[order.row[p]] = p;
  const auto entries = static_cast<std::int64_t>(matrix.row.size());
  allocation::resize(factors.start, n + 1);
  allocation::resize(factors.above, n);
  allocation::resize(factors.row, entries);
  allocation::resize(factors.value, entries);
  allocation::resize(factors.place, entries);
  int next = 0;
  for (const Block& block : order.blocks) {
    for (int p = block.first; p < block.end(); ++p) {
      const int inside = block.triangular ? p : block.first;  // first row that counts as inside
      const int column = order.column[p];
      factors.start[p] = next;
      for (bool above : {false, true}) {
        if (above) factors.above[p] = next;
        for (int k = matrix.start[column]; k < matrix.start[column + 1]; ++k) {
          const int row = positionOf[matrix.row[k]];
          if ((row < inside) != above) continue;
          factors.row[next] = row;
          if (!matrix.value.empty()) factors.value[next] = matrix.value[k];
          factors.place[k] = next++;
        }
      }
    }
  }
  factors.start[n] = next;
}

class Fill {
 public:
  explicit Fill(Factors& factors) : f_(factors) {
    allocation::assign(seenBy_, f_.size, -1);
    allocation::resize(next_, f_.size);
    allocation::resize(searchEnd_, f_.size);
  }

  void run() {
    allocation::resize(f_.lowerStart, f_.size + 1);
    allocation::resize(f_.upperStart, f_.size + 1);
    for (const Block& block : f_.order.blocks) {
      const int sparseEnd = block.triangular ? block.first : block.first + block.sparse;
      for (int p = block.first; p < block.end(); ++p) {
        f_.lowerStart[p] = static_cast<std::int64_t>(f_.lowerRow.size());
        f_.upperStart[p] = static_cast<std::int64_t>(f_.upperRow.size());
        if (block.triangular) continue;
        if (p == sparseEnd) skipFullRows(block.first, sparseEnd);
        column(p, sparseEnd);
        if (p < sparseEnd) prune(p);
      }
    }
    f_.lowerStart[f_.size] = static_cast<std::int64_t>(f_.lowerRow.size());
    f_.upperStart[f_.size] = static_cast<std::int64_t>(f_.upperRow.size());
  }

 private:
  static void append(std::vector<int>& list, int value) {
    if (list.size() == list.capacity()) {
      const auto size = static_cast<std::int64_t>(list.size());
      allocation::reserve(list, size + size / 2 + 64);
    }
    list.push_back(value);
  }

  void column(int p, int sparseEnd) {
    const int pivots = std::min(p, sparseEnd);  // rows before are pivots with a column of L
    seenBy_[p] = p;
    for (int k = f_.start[p]; k < f_.above[p]; ++k) {
      const int row = f_.row[k];
      if (seenBy_[row] == p) continue;
      if (row < pivots) {
        follow(row, p, pivots, sparseEnd);
      } else {
        seenBy_[row] = p;
        if (p < sparseEnd) append(f_.lowerRow, row);
      }
    }
    std::sort(f_.upperRow.begin() + f_.upperStart[p], f_.upperRow.end());
    searchEnd_[p] = static_cast<std::int64_t>(f_.lowerRow.size());
  }

  void follow(int first, int p, int pivots, int sparseEnd) {
    path_.assign(1, first);
    seenBy_[first] = p;
    next_[first] = f_.lowerStart[first];
    while (!path_.empty()) {
      const int pivot = path_.back();
      bool deeper = false;
      while (next_[pivot] < searchEnd_[pivot]) {
        const int row = f_.lowerRow[next_[pivot]++];
        if (seenBy_[row] == p) continue;
        seenBy_[row] = p;
        if (row < pivots) {
          next_[row] = f_.lowerStart[row];
          path_.push_back(row);
          deeper = true;
          break;
        }
        if (p < sparseEnd) append(f_.lowerRow, row);
      }
      if (deeper) continue;
      path_.pop_back();
      append(f_.upperRow, pivot);
    }
  }

  /// Column j of L needs no search beyond row p when U has (j, p) and L has (p, j).
  void prune(int p) {
    for (std::int64_t k = f_.upperStart[p]; k < static_cast<std::int64_t>(f_.upperRow.size()); ++k) {
      const int j = f_.upperRow[k];
      const auto begin = f_.lowerRow.begin() + f_.lowerStart[j];
      const auto end = f_.lowerRow.begin() + searchEnd_[j];
      if (pruned(j) || std::find(begin, end, p) == end) continue;
      searchEnd_[j] = std::partition(begin, end, [p](int row) { return row <= p; }) - f_.lowerRow.begin();
    }
  }
  bool pruned(int j) const { return searchEnd_[j] < endOfLower(j); }
  std::int64_t endOfLower(int j) const { return f_.lowerStart[j + 1]; }

  /// Columns of the full matrix need only the pivots before it.
  void skipFullRows(int first, int sparseEnd) {
    for (int j = first; j < sparseEnd; ++j) {
      const auto begin = f_.lowerRow.begin() + f_.lowerStart[j];
      const auto end = f_.lowerRow.begin() + searchEnd_[j];
      searchEnd_[j] =
          std::partition(begin, end, [=](int row) { return row < sparseEnd; }) - f_.lowerRow.begin();
    }
  }

  Factors& f_;
  std::vector<int> seenBy_;
  std::vector<std::int64_t> next_, searchEnd_;
  std::vector<int> path_;
};

}  // namespace

std::int64_t Factors::entries() const {
  return static_cast<std::int64_t>(lower.size() + upper.size() + full.size()) + size;
}

Factors prepare(const Matrix& matrix, Order order) {
  Factors factors;
  factors.size = matrix.size;
  factors.order = std::move(order);
  place(matrix, factors);
  Fill(factors).run();
  std::int64_t full = 0;
  for (Block& block : factors.order.blocks) {
    block.full = full;
    if (!block.triangular) full += static_cast<std::int64_t>(block.rest()) * block.rest();
  }
  allocation::resize(factors.lower, static_cast<std::int64_t>(factors.lowerRow.size()));
  allocation::resize(factors.upper, static_cast<std::int64_t>(factors.upperRow.size()));
  allocation::resize(factors.full, full);
  allocation::resize(factors.inverse, factors.size);
  allocation::resize(factors.swap, factors.size);
  return factors;
}

}  // namespace lu
