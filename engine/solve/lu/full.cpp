// Factors of a full matrix by columns, in panels: a panel is factorised column by column with the largest
// entry of each as its pivot; then everything to its right is brought up to date at once. A column without a
// pivot is passed over, and the next one looks for its pivot in the same row.

#include <algorithm>
#include <cmath>

#include "solve/lu/lu.h"

extern "C" {
void strsm_(const char*, const char*, const char*, const char*, const int*, const int*, const float*,
            const float*, const int*, float*, const int*);
void sgemm_(const char*, const char*, const int*, const int*, const int*, const float*, const float*,
            const int*, const float*, const int*, const float*, float*, const int*);
}

namespace lu {

int factoriseFull(int size, float* matrix, int* swap, std::vector<int>& idleColumns) {
  constexpr int panel = 32;
  const auto at = [=](int row, int column) {
    return matrix + static_cast<std::int64_t>(column) * size + row;
  };
  int rank = 0;
  int column = 0;
  while (column < size && rank < size) {
    const int firstRow = rank, firstColumn = column;
    const int panelEnd = std::min(size, column + panel);
    bool idle = false;
    for (; column < panelEnd && !idle; ++column) {
      float* current = at(0, column);
      const int pivot =
          static_cast<int>(std::max_element(current + rank, current + size,
                                            [](float a, float b) { return std::abs(a) < std::abs(b); }) -
                           current);
      if (current[pivot] == 0) {
        idleColumns.push_back(column);
        idle = true;
        break;
      }
      swap[rank] = pivot;
      if (pivot != rank) {
        for (int j = 0; j < size; ++j) std::swap(*at(rank, j), *at(pivot, j));
      }
      const float inverse = 1 / current[rank];
      for (int i = rank + 1; i < size; ++i) current[i] *= inverse;
      for (int j = column + 1; j < panelEnd; ++j) {
        float* other = at(0, j);
        const float value = other[rank];
        for (int i = rank + 1; i < size; ++i) other[i] -= current[i] * value;
      }
      ++rank;
    }
    const int width = rank - firstRow;
    const int right = size - panelEnd, below = size - rank;
    if (width > 0 && right > 0) {
      const float one = 1, minusOne = -1;
      strsm_("L", "L", "N", "U", &width, &right, &one, at(firstRow, firstColumn), &size,
             at(firstRow, panelEnd), &size);
      if (below > 0) {
        sgemm_("N", "N", &below, &right, &width, &minusOne, at(rank, firstColumn), &size,
               at(firstRow, panelEnd), &size, &one, at(rank, panelEnd), &size);
      }
    }
    if (idle) ++column;
  }
  for (; column < size; ++column) idleColumns.push_back(column);
  return rank;
}

}  // namespace lu
