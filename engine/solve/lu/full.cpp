// Factors of a full matrix by columns, in panels: a panel is factorised column by column with the largest
// entry of each as its pivot; then everything to its right is brought up to date at once. A column without a
// pivot is passed over, and the next one looks for its pivot in the same row.
//
// Nearly all work is one product, computed tile by tile in registers. Processors with wider registers run the
// same code compiled for them; every element is computed in the same order, so the results don't depend on
// the processor.

#include <algorithm>
#include <cmath>
#include <cstring>

#include "solve/lu/lu.h"

namespace lu {
namespace {

constexpr int panel = 32;

/// A matrix by columns, or a part of one.
struct View {
  float* first;
  std::int64_t stride;
  float* at(int row, int column) const { return first + column * stride + row; }
};

constexpr int lanes = 8;
using Lanes = float __attribute__((vector_size(lanes * sizeof(float))));

/// target -= left * right for a tile of 2 * lanes rows and some columns.
template <int Columns>
[[gnu::always_inline]] inline void subtractTile(View left, View right, View target, int depth) {
  Lanes sum[Columns][2];
  for (int j = 0; j < Columns; ++j) std::memcpy(sum[j], target.at(0, j), sizeof sum[j]);
  for (int k = 0; k < depth; ++k) {
    Lanes factor[2];
    std::memcpy(factor, left.at(0, k), sizeof factor);
    for (int j = 0; j < Columns; ++j) {
      const float value = *right.at(k, j);
      sum[j][0] -= factor[0] * value;
      sum[j][1] -= factor[1] * value;
    }
  }
  for (int j = 0; j < Columns; ++j) std::memcpy(target.at(0, j), sum[j], sizeof sum[j]);
}

[[gnu::always_inline]] inline void subtractProductBody(View left, View right, View target, int rows,
                                                       int columns, int depth) {
  constexpr int tall = 2 * lanes, wide = 4;
  int i = 0;
  for (; i + tall <= rows; i += tall) {
    const View some{left.at(i, 0), left.stride};
    int j = 0;
    for (; j + wide <= columns; j += wide) {
      subtractTile<wide>(some, {right.at(0, j), right.stride}, {target.at(i, j), target.stride}, depth);
    }
    for (; j < columns; ++j) {
      subtractTile<1>(some, {right.at(0, j), right.stride}, {target.at(i, j), target.stride}, depth);
    }
  }
  for (int j = 0; i < rows && j < columns; ++j) {
    for (int k = 0; k < depth; ++k) {
      const float value = *right.at(k, j);
      for (int r = i; r < rows; ++r) *target.at(r, j) -= *left.at(r, k) * value;
    }
  }
}

void subtractProductPlain(View left, View right, View target, int rows, int columns, int depth) {
  subtractProductBody(left, right, target, rows, columns, depth);
}
#ifdef __x86_64__
[[gnu::target("avx2")]] void subtractProductWide(View left, View right, View target, int rows, int columns,
                                                 int depth) {
  subtractProductBody(left, right, target, rows, columns, depth);
}
const auto subtractProduct = __builtin_cpu_supports("avx2") ? subtractProductWide : subtractProductPlain;
#else
const auto subtractProduct = subtractProductPlain;
#endif

/// Factorises the columns of a panel from the given row on, up to the first one without a pivot. Returns how
/// many.
int factorisePanel(View matrix, int size, int row, int columns, int* swap) {
  for (int k = 0; k < columns; ++k, ++row) {
    float* current = matrix.at(0, k);
    int pivot = row;
    for (int i = row + 1; i < size; ++i) {
      if (std::abs(current[i]) > std::abs(current[pivot])) pivot = i;
    }
    if (current[pivot] == 0) return k;
    swap[row] = pivot;
    for (int j = 0; pivot != row && j < columns; ++j) std::swap(*matrix.at(row, j), *matrix.at(pivot, j));
    const float value = current[row];
    for (int i = row + 1; i < size; ++i) current[i] /= value;
    for (int j = k + 1; j < columns; ++j) {
      float* other = matrix.at(0, j);
      const float factor = other[row];
      for (int i = row + 1; i < size; ++i) other[i] -= current[i] * factor;
    }
  }
  return columns;
}

}  // namespace

int factoriseFull(int size, float* values, int* swap, std::vector<int>& idleColumns) {
  const View matrix{values, size};
  int rank = 0;
  for (int column = 0; column < size;) {
    const int width = std::min(panel, size - column);
    const int found = factorisePanel({matrix.at(0, column), size}, size, rank, width, swap);
    const int right = column + found;  // first column to be brought up to date
    for (int j = 0; j < size; ++j) {
      if (j == column) j += width;  // the panel's own rows stand right
      if (j >= size) break;
      for (int k = rank; k < rank + found; ++k) std::swap(*matrix.at(k, j), *matrix.at(swap[k], j));
    }
    // Within the panel the columns after one without a pivot are up to date already.
    const int first = column + width;
    for (int j = first; j < size; ++j) {
      for (int k = 0; k < found; ++k) {
        const float value = *matrix.at(rank + k, j);
        for (int i = k + 1; i < found; ++i)
          *matrix.at(rank + i, j) -= *matrix.at(rank + i, column + k) * value;
      }
    }
    subtractProduct({matrix.at(rank + found, column), size}, {matrix.at(rank, first), size},
                    {matrix.at(rank + found, first), size}, size - rank - found, size - first, found);
    rank += found;
    column = right;
    if (found < width) idleColumns.push_back(column++);
  }
  return rank;
}

}  // namespace lu
