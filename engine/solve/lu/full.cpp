// Factors of a full matrix by columns, in panels: a panel is factorised column by column with the largest
// entry of each as its pivot; then everything to its right is brought up to date at once. A column without a
// pivot is passed over, and the next one looks for its pivot in the same row.
//
// Nearly all work is one product, which BLAS computes.

#include <algorithm>
#include <cmath>
#include <new>

#include "solve/lu/lu.h"

extern "C" void sgemm_(const char*, const char*, const int*, const int*, const int*, const float*,
                       const float*, const int*, const float*, const int*, const float*, float*, const int*);

namespace lu {
namespace {

constexpr int panel = 32;

/// A matrix by columns, or a part of one.
struct View {
  float* first;
  std::int64_t stride;
  float* at(int row, int column) const { return first + column * stride + row; }
};

/// Fails when there is no room for the work space that BLAS takes with its first product: BLAS itself would
/// go on asking for it for ever.
void checkWorkSpace() {
  constexpr std::size_t workSpace = 128 << 20;  // what OpenBLAS asks for
  ::operator delete(::operator new(workSpace));
}

/// target -= left * right
void subtractProduct(View left, View right, View target, int rows, int columns, int depth) {
  if (rows == 0 || columns == 0) return;
  [[maybe_unused]] static const bool isChecked = (checkWorkSpace(), true);
  const int strides[] = {static_cast<int>(left.stride), static_cast<int>(right.stride),
                         static_cast<int>(target.stride)};
  constexpr float minus = -1, one = 1;
  sgemm_("N", "N", &rows, &columns, &depth, &minus, left.first, &strides[0], right.first, &strides[1], &one,
         target.first, &strides[2]);
}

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
