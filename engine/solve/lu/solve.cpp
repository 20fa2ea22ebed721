// Solution with the factors. The blocks are solved from the last to the first; what a block's solution
// contributes to the blocks above it is subtracted with the entries as they came. The transpose goes the
// other way round. Several right-hand sides are carried along together, since fetching the factors costs more
// than using them.

#include <algorithm>

#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {
namespace {

/// The right-hand sides in pivot order: Width values for each position.
template <int Width>
class Solver {
 public:
  Solver(const Factors& factors, std::vector<float>& values) : f_(factors), x_(values.data()) {}

  // Within a block L goes forwards and U backwards, so that each pass is done with a position
  // before subtracting its column from others. The entries above the block then carry its solution
  // to earlier blocks.
  void solve() {
    for (auto block = f_.order.blocks.rbegin(); block != f_.order.blocks.rend(); ++block) {
      if (!block->triangular) {
        const int sparseEnd = block->first + block->sparse;
        for (int p = block->first; p < sparseEnd; ++p) spread(p, f_.lowerStart, f_.lowerRow, f_.lower);
        if (block->rest() > 0) solveFull(*block);
        // Runs over the full positions too. solveFull has multiplied them by their inverse pivots
        // already, so scaling them again would spoil them, but their columns of U still have to be
        // subtracted.
        for (int p = block->end() - 1; p >= block->first; --p) {
          if (p < sparseEnd) scale(p);
          spread(p, f_.upperStart, f_.upperRow, f_.upper);
        }
      }
      for (int p = block->end() - 1; p >= block->first; --p) {
        if (block->triangular) scale(p);
        subtract(p, f_.above[p], f_.start[p + 1], f_.row.data(), f_.value.data());
      }
    }
  }

  void solveTransposed() {
    for (const Block& block : f_.order.blocks) {
      for (int p = block.first; p < block.end(); ++p) {
        // Earlier blocks are solved by now, so their share comes off before this block's own
        // factors are used. A triangular block needs no more than this and the scaling.
        collect(p, f_.above[p], f_.start[p + 1], f_.row.data(), f_.value.data());
        if (block.triangular) scale(p);
      }
      if (block.triangular) continue;
      const int sparseEnd = block.first + block.sparse;
      for (int p = block.first; p < block.end(); ++p) {
        collect(p, f_.upperStart[p], f_.upperStart[p + 1], f_.upperRow.data(), f_.upper.data());
        if (p < sparseEnd) scale(p);
      }
      if (block.rest() > 0) solveFullTransposed(block);
      // U transposed went forwards, so L transposed follows backwards. The full positions are
      // final after solveFullTransposed and aren't changed here.
      for (int p = sparseEnd - 1; p >= block.first; --p) {
        collect(p, f_.lowerStart[p], f_.lowerStart[p + 1], f_.lowerRow.data(), f_.lower.data());
      }
    }
  }

 private:
  float* at(std::int64_t p) const { return x_ + p * Width; }

  void scale(int p) const {
    for (int c = 0; c < Width; ++c) at(p)[c] *= f_.inverse[p];
  }

  /// Subtracts column p times its solution from the rows it has entries in.
  void subtract(int p, std::int64_t begin, std::int64_t end, const int* rows, const float* values) const {
    float solution[Width];
    std::copy_n(at(p), Width, solution);
    for (std::int64_t k = begin; k < end; ++k) {
      float* target = at(rows[k]);
      for (int c = 0; c < Width; ++c) target[c] -= values[k] * solution[c];
    }
  }
  void spread(int p, const std::vector<std::int64_t>& start, const std::vector<int>& rows,
              const std::vector<float>& values) const {
    subtract(p, start[p], start[p + 1], rows.data(), values.data());
  }

  /// Subtracts from row p of the transpose what its solved entries contribute.
  void collect(int p, std::int64_t begin, std::int64_t end, const int* rows, const float* values) const {
    float sum[Width];
    std::copy_n(at(p), Width, sum);
    for (std::int64_t k = begin; k < end; ++k) {
      const float* source = at(rows[k]);
      for (int c = 0; c < Width; ++c) sum[c] -= values[k] * source[c];
    }
    std::copy_n(sum, Width, at(p));
  }

  void exchange(int a, int b) const { std::swap_ranges(at(a), at(a) + Width, at(b)); }

  void solveFull(const Block& block) const {
    const int rest = block.rest(), first = block.first + block.sparse;
    const float* full = f_.full.data() + block.full;
    // The order matters, as a later exchange may move a row that an earlier one has moved. f_.swap
    // counts from the first full row: with first = 10, swap[12] = 4 exchanges positions 12 and 14.
    for (int k = 0; k < rest; ++k) exchange(first + k, first + f_.swap[first + k]);
    // L has ones on its diagonal, so nothing is scaled in this pass. With rest = 3, column 1
    // starts at cell 3; this pass uses its row 2, the next one its row 0. The diagonal cell isn't
    // read, since the pivot comes from f_.inverse.
    for (int k = 0; k < rest; ++k)
      subtractFull(first, k, k + 1, rest, full + static_cast<std::int64_t>(k) * rest);
    for (int k = rest - 1; k >= 0; --k) {
      scale(first + k);
      subtractFull(first, k, 0, k, full + static_cast<std::int64_t>(k) * rest);
    }
  }
  void subtractFull(int first, int k, int begin, int end, const float* column) const {
    float solution[Width];
    std::copy_n(at(first + k), Width, solution);
    float* target = at(first);
    for (int i = begin; i < end; ++i) {
      for (int c = 0; c < Width; ++c) target[i * Width + c] -= column[i] * solution[c];
    }
  }

  void solveFullTransposed(const Block& block) const {
    const int rest = block.rest(), first = block.first + block.sparse;
    const float* full = f_.full.data() + block.full;
    for (int k = 0; k < rest; ++k) {
      collectFull(first, k, 0, k, full + static_cast<std::int64_t>(k) * rest);
      scale(first + k);
    }
    for (int k = rest - 1; k >= 0; --k) {
      collectFull(first, k, k + 1, rest, full + static_cast<std::int64_t>(k) * rest);
    }
    // Exchanges are undone last and in reverse: 0 with 2 and then 1 with 2 is reverted only by 1
    // with 2 first.
    for (int k = rest - 1; k >= 0; --k) exchange(first + k, first + f_.swap[first + k]);
  }
  void collectFull(int first, int k, int begin, int end, const float* column) const {
    float sum[Width];
    std::copy_n(at(first + k), Width, sum);
    const float* source = at(first);
    for (int i = begin; i < end; ++i) {
      for (int c = 0; c < Width; ++c) sum[c] -= column[i] * source[i * Width + c];
    }
    std::copy_n(sum, Width, at(first + k));
  }

  // Neither is owned. x_ points into the vector given to the constructor, which must not be
  // resized while the solver is in use.
  const Factors& f_;
  float* x_;
};

}  // namespace

template <int Width>
void solve(const Factors& factors, float* values, bool transposed) {
  // Rows go in and columns come out; the transpose swaps them. With order.row[0] = 7 and
  // order.column[0] = 3, position 0 takes right-hand side 7 and its result goes to unknown 3.
  const std::vector<int>& from = transposed ? factors.order.column : factors.order.row;
  const std::vector<int>& to = transposed ? factors.order.row : factors.order.column;
  // Work space that belongs to the factors although they are const, so two solves with the same
  // factors must not run at once.
  std::vector<float>& x = factors.work;
  allocation::resize(x, std::int64_t{factors.size} * Width);
  for (std::size_t p = 0; p < from.size(); ++p)
    std::copy_n(values + std::int64_t{from[p]} * Width, Width, &x[p * Width]);
  Solver<Width> solver(factors, x);
  if (transposed) {
    solver.solveTransposed();
  } else {
    solver.solve();
  }
  for (std::size_t p = 0; p < to.size(); ++p)
    std::copy_n(&x[p * Width], Width, values + std::int64_t{to[p]} * Width);
}

// The template is defined in this source, so other sources can link only to the widths named here;
// another width needs its own line.
template void solve<1>(const Factors&, float*, bool);
template void solve<together>(const Factors&, float*, bool);

}  // namespace lu
