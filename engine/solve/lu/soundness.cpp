// Whether factors can be trusted. A pivot that should be zero is rounding instead, and everything that is
// solved with it is rounding too; its size alone doesn't tell. So the factors have to find a solution that is
// known, while all values are moved by no more than rounding. Sound factors don't mind; a pivot that is
// rounding alone may fit values that have moved one way, but then not the other way.
//
// What a singular matrix lacks is found pair by pair. The last diagonal block that misses its part of the
// known solution is a singular one, and the column that is farthest off there can't be solved for. The same
// factors tell which rows cancel out. With a single 1 where the two meet the pair is out of the way, and the
// next one shows.

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <functional>
#include <limits>

#include "solve/lu/lu.h"

namespace lu {
namespace {

constexpr double rounding = std::numeric_limits<float>::epsilon();
/// Sound factors of large economies miss by 3e-6 at most, others by 2e-3 at least.
constexpr double tolerance = 1e-4;

/// Between -1 and 1 for every count, without a pattern: rounding has none either.
double scattered(std::size_t count) {
  unsigned mixed = 2654435769U * (static_cast<unsigned>(count) + 1);
  mixed = 2246822519U * (mixed ^ mixed >> 15);
  return static_cast<int>(mixed ^ mixed >> 13) / 2147483648.0;
}

/// right -= A x, with every value of A moved by up to this part of it.
void subtractProduct(const Factors& factors, double most, const std::vector<double>& x,
                     std::vector<double>& right) {
  for (int p = 0; p < factors.size; ++p) {
    const double value = x[factors.order.column[p]];
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k)
      right[factors.order.row[factors.row[k]]] -= factors.value[k] * (1 + most * scattered(k)) * value;
  }
}

/// By how much, relative to its size, the factors miss each component of a known solution when values move.
std::vector<double> missesOf(const Factors& factors, double most) {
  const auto size = static_cast<std::size_t>(factors.size);
  std::vector<double> wanted(size, 1), right(size, 0), found(size, 0);
  for (int p = 0; p < factors.size; ++p) {
    float largest = 0;
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k)
      largest = std::max(largest, std::abs(factors.value[k]));
    if (largest > 0) wanted[factors.order.column[p]] = (3 + scattered(p)) / largest;
  }
  subtractProduct(factors, most, wanted, right);
  std::vector<double> left = right;
  std::vector<float> correction(size);
  for (int round = 0; round < 3; ++round) {
    std::copy(left.begin(), left.end(), correction.begin());
    solve<1>(factors, correction.data());
    std::transform(found.begin(), found.end(), correction.begin(), found.begin(), std::plus<double>());
    left = right;
    subtractProduct(factors, most, found, left);
  }
  for (std::size_t j = 0; j < size; ++j)
    found[j] = std::abs(found[j] / wanted[j] + 1);  // right was -A wanted
  return found;
}

/// The column that is farthest off in the last block that misses anything; -1 when the factors are sound.
int findUnsolved(const Factors& factors) {
  const std::vector<double> misses[] = {missesOf(factors, rounding), missesOf(factors, -rounding)};
  for (auto block = factors.order.blocks.rbegin(); block != factors.order.blocks.rend(); ++block) {
    int worst = -1;
    double most = tolerance;
    for (int p = block->first; p < block->end(); ++p) {
      const int column = factors.order.column[p];
      for (const std::vector<double>& miss : misses) {
        if (!std::isfinite(miss[column])) return column;
        if (miss[column] <= most) continue;
        worst = column;
        most = miss[column];
      }
    }
    if (worst >= 0) return worst;
  }
  return -1;
}

/// A row in the block of an unsolved column that says what others say already.
int findNeedless(const Factors& factors, int column) {
  const Order& order = factors.order;
  const auto position = std::find(order.column.begin(), order.column.end(), column) - order.column.begin();
  const Block& block = *std::find_if(order.blocks.begin(), order.blocks.end(),
                                     [&](const Block& some) { return position < some.end(); });
  // The smallest pivot makes the transposed solution follow the sums of rows that cancel out.
  std::vector<float> part(static_cast<std::size_t>(factors.size), 0), largest = part;
  for (int p = block.first; p < block.end(); ++p) {
    part[order.column[p]] = static_cast<float>(3 + scattered(p));
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k) {
      const int row = order.row[factors.row[k]];
      largest[row] = std::max(largest[row], std::abs(factors.value[k]));
    }
  }
  solve<1>(factors, part.data(), true);
  const auto told = [&](int row) { return std::abs(part[row]) * largest[row]; };
  return *std::max_element(order.row.begin() + block.first, order.row.begin() + block.end(),
                           [&](int a, int b) { return told(a) < told(b); });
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

}  // namespace

bool isSound(const Factors& factors) {
  std::fenv_t noticed;  // what overflows here is no concern of the program
  std::feholdexcept(&noticed);
  const bool sound = findUnsolved(factors) < 0;
  std::fesetenv(&noticed);
  return sound;
}

Outcome findDeficiency(Matrix matrix, const Controls& controls) {
  Outcome deficiency;
  auto &rows = deficiency.idleRows, &columns = deficiency.idleColumns;
  const int least = std::max(0, matrix.size - mostIdle);
  for (deficiency.rank = matrix.size; deficiency.rank > least; --deficiency.rank) {
    const Analysis analysis = analyse(matrix, controls);
    int row = -1, column = -1;
    if (analysis.rank < matrix.size) {  // what is left without the pairs so far may lack entries, too
      row = analysis.idleRows.front();
      column = analysis.idleColumns.front();
    } else {
      Factors factors = prepare(matrix, analysis.order);
      const Outcome outcome = factorise(factors);
      const bool lacksPivot = !outcome.idleColumns.empty();
      column = lacksPivot ? outcome.idleColumns.front() : findUnsolved(factors);
      if (column < 0) break;
      row = lacksPivot ? outcome.idleRows.front() : findNeedless(factors, column);
    }
    // Rows and columns come back only where values have overflown.
    if (std::ranges::count(rows, row) + std::ranges::count(columns, column) > 0) break;
    rows.push_back(row);
    columns.push_back(column);
    replaceColumn(matrix, column, row, 1);
  }
  return deficiency;
}

}  // namespace lu
