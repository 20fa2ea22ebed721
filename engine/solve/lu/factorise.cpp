// Factors for new values in the known pivot order, column by column: a column of the matrix is brought up to
// date with the columns of L that it meets, in pivot order. What is left of it above the diagonal is its
// column of U, what is below, divided by the pivot, its column of L. The last columns of a block collect in a
// full matrix.

#include <algorithm>
#include <cmath>

#include "solve/lu/block_time.h"
#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {
namespace {

/// Pivots of a simulation change less from pass to pass.
constexpr float mostShrinking = 10;

class Work {
 public:
  Work(Factors& factors, Outcome& outcome) : f_(factors), outcome_(outcome), column_(factors.work) {
    allocation::assign(column_, factors.size, 0.0F);
  }

  void triangular(const Block& block) {
    for (int p = block.first; p < block.end(); ++p) setPivot(p, f_.value[f_.start[p]]);
  }

  void factorised(const Block& block) {
    const int sparseEnd = block.first + block.sparse;
    for (int p = block.first; p < sparseEnd; ++p) {
      bringUpToDate(p);
      const float pivot = column_[p];
      column_[p] = 0;
      setPivot(p, pivot);
      divide(p);
    }
    const int rest = block.rest();
    float* full = f_.full.data() + block.full;
    for (int p = sparseEnd; p < block.end(); ++p, full += rest) {
      bringUpToDate(p);
      std::copy_n(column_.begin() + sparseEnd, rest, full);
      std::fill_n(column_.begin() + sparseEnd, rest, 0.0F);
    }
    if (rest > 0) finish(block);
  }

 private:
  void setPivot(int p, float pivot) {
    setInverse(p, pivot == 0 ? 0 : 1 / pivot);
    if (pivot != 0) {
      ++outcome_.rank;
    } else {
      outcome_.idleRows.push_back(f_.order.row[p]);
      outcome_.idleColumns.push_back(f_.order.column[p]);
    }
  }

  void setInverse(int p, float inverse) {
    outcome_.shrunk = outcome_.shrunk || std::abs(inverse) > mostShrinking * std::abs(f_.inverse[p]);
    f_.inverse[p] = inverse;
  }

  void bringUpToDate(int p) {
    float* column = column_.data();
    for (int k = f_.start[p]; k < f_.above[p]; ++k) column[f_.row[k]] = f_.value[k];
    const int* rows = f_.lowerRow.data();
    const float* lower = f_.lower.data();
    for (std::int64_t k = f_.upperStart[p]; k < f_.upperStart[p + 1]; ++k) {
      const int pivot = f_.upperRow[k];
      const float value = column[pivot];
      column[pivot] = 0;
      f_.upper[k] = value;
      const std::int64_t end = f_.lowerStart[pivot + 1];
      for (std::int64_t m = f_.lowerStart[pivot]; m < end; ++m) column[rows[m]] -= lower[m] * value;
    }
  }

  void divide(int p) {
    const float inverse = f_.inverse[p];
    float largest = 0;
    for (std::int64_t k = f_.lowerStart[p]; k < f_.lowerStart[p + 1]; ++k) {
      const int row = f_.lowerRow[k];
      const float value = column_[row] * inverse;
      column_[row] = 0;
      f_.lower[k] = value;
      largest = std::max(largest, std::abs(value));
    }
    if (largest <= outcome_.growth) return;
    outcome_.growth = largest;
    outcome_.weakest = f_.order.column[p];
  }

  void finish(const Block& block) {
    const int first = block.first + block.sparse;
    const int rest = block.rest();
    float* full = f_.full.data() + block.full;
    int* swap = f_.swap.data() + first;
    std::vector<int> idle;
    const int rank = factoriseFull(rest, full, swap, idle);
    outcome_.rank += rank;
    for (int k = 0; k < rank && idle.empty(); ++k) {
      setInverse(first + k, 1 / full[static_cast<std::int64_t>(k) * rest + k]);
    }
    if (idle.empty()) return;
    std::vector<int> rows(f_.order.row.begin() + first, f_.order.row.begin() + block.end());
    for (int k = 0; k < rank; ++k) std::swap(rows[k], rows[swap[k]]);
    outcome_.idleRows.insert(outcome_.idleRows.end(), rows.begin() + rank, rows.end());
    for (int column : idle) outcome_.idleColumns.push_back(f_.order.column[first + column]);
  }

  Factors& f_;
  Outcome& outcome_;
  std::vector<float>& column_;
};

}  // namespace

Outcome factorise(Factors& factors) {
  Outcome outcome;
  Work work(factors, outcome);
  for (const Block& block : factors.order.blocks) {
    if (block.triangular) {
      work.triangular(block);
    } else {
      const BlockTime time("MA48BG", static_cast<int>(&block - factors.order.blocks.data()) + 1, block.size);
      work.factorised(block);
    }
  }
  return outcome;
}

}  // namespace lu
