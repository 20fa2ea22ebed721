// Whether factors can be trusted. A pivot that should be zero is rounding instead, and everything that is
// solved with it is rounding too; its size alone doesn't tell. So the factors have to find a solution that is
// known: with sound ones refinement reaches it at once, with others it never does.
//
// What a singular matrix lacks is found pair by pair. The last diagonal block that misses its part of the
// known solution is a singular one, and the column that is farthest off there can't be solved for. Without
// its values one row is left without a pivot. With a single 1 where the two meet the pair is out of the way,
// and the next one shows.

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "solve/lu/lu.h"

namespace lu {
namespace {

constexpr double tolerance = 1e-6;  // sound factors of large economies miss by 4e-8 at most

/// What the known solution counts for at a pivot position. It has no pattern: a pivot that is rounding alone
/// can find a regular solution again.
double weight(int position) {
  return 1 + std::fmod(0.6180339887 * position, 1);
}

/// right -= A x
void subtractProduct(const Factors& factors, const std::vector<double>& x, std::vector<double>& right) {
  for (int p = 0; p < factors.size; ++p) {
    const double value = x[factors.order.column[p]];
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k)
      right[factors.order.row[factors.row[k]]] -= factors.value[k] * value;
  }
}

/// By how much, relative to the largest entry of its column, the factors miss each component of a known
/// solution.
std::vector<double> missesOf(const Factors& factors) {
  const auto size = static_cast<std::size_t>(factors.size);
  std::vector<double> wanted(size, 1), right(size, 0), found(size, 0);
  for (int p = 0; p < factors.size; ++p) {
    float largest = 0;
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k)
      largest = std::max(largest, std::abs(factors.value[k]));
    if (largest > 0) wanted[factors.order.column[p]] = -weight(p) / largest;
  }
  subtractProduct(factors, wanted, right);
  std::vector<double> left = right;
  std::vector<float> correction(size);
  for (int round = 0; round < 3; ++round) {
    std::copy(left.begin(), left.end(), correction.begin());
    solve<1>(factors, correction.data());
    std::transform(found.begin(), found.end(), correction.begin(), found.begin(), std::plus<double>());
    left = right;
    subtractProduct(factors, found, left);
  }
  for (int p = 0; p < factors.size; ++p) {
    const int column = factors.order.column[p];
    found[column] = std::abs(found[column] / wanted[column] + 1) * weight(p);
  }
  return found;
}

/// The column that is farthest off in the last block that misses anything; -1 when the factors are sound.
int findUnsolved(const Factors& factors) {
  const std::vector<double> misses = missesOf(factors);
  for (auto block = factors.order.blocks.rbegin(); block != factors.order.blocks.rend(); ++block) {
    int worst = -1;
    double most = tolerance;
    for (int p = block->first; p < block->end(); ++p) {
      const int column = factors.order.column[p];
      if (misses[column] <= most) continue;
      worst = column;
      if (!std::isfinite(misses[column])) break;
      most = misses[column];
    }
    if (worst >= 0) return worst;
  }
  return -1;
}

/// Leaves a column with at most one value, in this row.
void replaceColumn(Matrix& matrix, int column, int row, float value) {
  const auto begin = matrix.row.begin() + matrix.start[column],
             end = matrix.row.begin() + matrix.start[column + 1];
  auto at = std::find(begin, end, row);
  if (at == end) *(at = begin) = row;
  std::fill(matrix.value.begin() + matrix.start[column], matrix.value.begin() + matrix.start[column + 1],
            0.0F);
  matrix.value[at - matrix.row.begin()] = value;
}

/// Factors of the matrix, each value moved by no more than rounding. Where columns cancel out exactly nothing
/// would be left, and nothing would show which columns take part.
Factors factorsOf(const Matrix& matrix, const Controls& controls, Outcome& outcome) {
  Matrix blurred = matrix;
  for (int j = 0; j < matrix.size; ++j) {
    const auto begin = blurred.value.begin() + matrix.start[j],
               end = blurred.value.begin() + matrix.start[j + 1];
    float largest = 0;
    for (auto value = begin; value != end; ++value) largest = std::max(largest, std::abs(*value));
    for (auto value = begin; value != end; ++value) {
      const float step =
          std::numeric_limits<float>::epsilon() * static_cast<float>((value - blurred.value.begin()) % 5 - 2);
      *value += step * (*value == 0 ? largest : *value);
    }
  }
  Factors factors = prepare(blurred, analyse(blurred, controls).order);
  outcome = factorise(factors);
  for (std::size_t k = 0; k < matrix.value.size(); ++k) factors.value[factors.place[k]] = matrix.value[k];
  return factors;
}

/// The matrix that was factorised, scaled so that its entries come as close to 1 as they can.
Matrix scaledMatrixOf(const Factors& factors) {
  Matrix matrix{factors.size, {0}, {}, {}};
  std::vector<int> position(static_cast<std::size_t>(factors.size));
  for (int p = 0; p < factors.size; ++p) position[factors.order.column[p]] = p;
  for (const int p : position) {
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k) {
      matrix.row.push_back(factors.order.row[factors.row[k]]);
      matrix.value.push_back(factors.value[k]);
    }
    matrix.start.push_back(static_cast<int>(matrix.row.size()));
  }
  std::vector<float> row, column;
  findScaling(matrix, row, column);
  for (int j = 0; j < matrix.size; ++j) {
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k)
      matrix.value[k] *= std::exp(row[matrix.row[k]] + column[j]);
  }
  return matrix;
}

}  // namespace

bool isSound(const Factors& factors) {
  if (findUnsolved(factors) < 0) return true;
  // Small units of money can make the pivots of a sound matrix look weak. Scaled values tell.
  const Matrix scaled = scaledMatrixOf(factors);
  Factors again = prepare(scaled, analyse(scaled, {}).order);
  factorise(again);
  return findUnsolved(again) < 0;
}

Outcome findDeficiency(Matrix matrix, const Controls& controls) {
  Outcome deficiency, outcome;
  const int least = std::max(0, matrix.size - mostIdle);
  for (deficiency.rank = matrix.size; deficiency.rank > least; --deficiency.rank) {
    const int column = findUnsolved(factorsOf(matrix, controls, outcome));
    const auto& idle = deficiency.idleColumns;
    // A column comes back only where values have overflown.
    if (column < 0 || std::find(idle.begin(), idle.end(), column) != idle.end()) break;
    replaceColumn(matrix, column, matrix.row[matrix.start[column]], 0);
    factorsOf(matrix, controls, outcome);
    const auto place = std::find(outcome.idleColumns.begin(), outcome.idleColumns.end(), column);
    if (place == outcome.idleColumns.end()) break;  // only after an overflow
    const int row = outcome.idleRows[place - outcome.idleColumns.begin()];
    deficiency.idleRows.push_back(row);
    deficiency.idleColumns.push_back(column);
    replaceColumn(matrix, column, row, 1);
  }
  return deficiency;
}

}  // namespace lu
