// Row and column factors that bring the entries of a matrix as close to magnitude 1 as they can: the sum over
// all entries of (ln|a| + r + c)^2 becomes smallest. The normal equations are solved by conjugate gradients.
// They hold little more than the numbers of entries, so that a few steps give all the accuracy that scaling
// needs.

#include <algorithm>
#include <cmath>

#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {
namespace {

using Values = std::vector<double>;

double product(const Values& a, const Values& b) {
  double sum = 0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += a[i] * b[i];
  return sum;
}

}  // namespace

void findScaling(const Matrix& matrix, std::vector<float>& rowLogarithm,
                 std::vector<float>& columnLogarithm) {
  const int n = matrix.size;
  // Unknowns: the logarithms of the rows, then those of the columns.
  Values count, residual, solution, direction, image;
  for (Values* list : {&count, &residual, &solution, &direction, &image})
    allocation::assign(*list, 2 * n, 0.0);
  double entries = 0;
  const auto forEach = [&](auto action) {
    for (int j = 0; j < n; ++j) {
      for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
        if (matrix.value[k] != 0) action(matrix.row[k], n + j, matrix.value[k]);
      }
    }
  };
  if (std::ssize(rowLogarithm) == n) {
    std::ranges::copy(rowLogarithm, solution.begin());
    std::ranges::copy(columnLogarithm, solution.begin() + n);
  }
  forEach([&](int row, int column, float value) {
    const double logarithm =
        std::log(std::abs(static_cast<double>(value))) + solution[row] + solution[column];
    residual[row] -= logarithm;
    residual[column] -= logarithm;
    ++count[row];
    ++count[column];
    ++entries;
  });
  Values scaled = residual;  // by the numbers of entries
  const auto scale = [&] {
    for (std::size_t i = 0; i < count.size(); ++i) scaled[i] = count[i] > 0 ? residual[i] / count[i] : 0;
  };
  scale();
  direction = scaled;
  double size = product(residual, scaled);
  for (int step = 0; step < 100 && size > 1e-3 * entries; ++step) {
    for (std::size_t i = 0; i < count.size(); ++i) image[i] = count[i] * direction[i];
    forEach([&](int row, int column, float) {
      image[row] += direction[column];
      image[column] += direction[row];
    });
    const double curvature = product(direction, image);
    if (curvature <= 0) break;
    const double length = size / curvature;
    for (std::size_t i = 0; i < count.size(); ++i) {
      solution[i] += length * direction[i];
      residual[i] -= length * image[i];
    }
    scale();
    const double next = product(residual, scaled);
    for (std::size_t i = 0; i < count.size(); ++i) direction[i] = scaled[i] + next / size * direction[i];
    size = next;
  }
  rowLogarithm.assign(solution.begin(), solution.begin() + n);
  columnLogarithm.assign(solution.begin() + n, solution.end());
}

}  // namespace lu
