// Whether factors can be trusted. A pivot that should be zero is rounding instead, and everything that is
// solved with it is rounding too; its size alone doesn't tell. So refinement has to make an error vanish
// while all values are moved by rounding. With good pivots it soon does, with poor ones after all; a pivot
// that is rounding alone may fit values that have moved one way, but never all ways.
//
// What a singular matrix lacks is found pair by pair. The last diagonal block that keeps an error is a
// singular one, and the column with the largest error there can't be solved for. The same factors tell which
// rows cancel out. With a single 1 where the two meet the pair is out of the way, and the next one shows.

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <limits>

#include "solve/lu/lu.h"

namespace lu {
namespace {

constexpr double rounding = std::numeric_limits<float>::epsilon();
/// What refinement may leave of an error.
constexpr float tolerance = 1e-4F;

/// Between -1 and 1 for every count, without a pattern: rounding has none either.
double scattered(std::size_t count) {
  unsigned mixed = 2654435769U * (static_cast<unsigned>(count) + 1);
  mixed = 2246822519U * (mixed ^ mixed >> 15);
  return static_cast<int>(mixed ^ mixed >> 13) / 2147483648.0;
}

/// The part of an error that refinement finds while every value of the matrix is moved up or down, by half of
/// rounding at least. Each way does so differently.
std::vector<float> findError(const Factors& factors, int way, const std::vector<float>& error) {
  std::vector<double> sum(error.size(), 0);
  std::size_t count = factors.value.size() * way;
  for (int p = 0; p < factors.size; ++p) {
    const double value = error[factors.order.column[p]];
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k) {
      const double part = scattered(count++);
      const double moved = 1 + rounding * (part + std::copysign(1, part)) / 2;
      sum[factors.order.row[factors.row[k]]] += factors.value[k] * moved * value;
    }
  }
  std::vector<float> found(sum.begin(), sum.end());
  solve<1>(factors, found.data());
  return found;
}

/// What refinement leaves of an error in each component, relative to its first size.
std::vector<float> errorsLeft(const Factors& factors, int way, int refinements) {
  const auto size = static_cast<std::size_t>(factors.size);
  std::vector<float> first(size, 1), left(size);
  for (int p = 0; p < factors.size; ++p) {
    float largest = 0;
    for (int k = factors.start[p]; k < factors.start[p + 1]; ++k)
      largest = std::max(largest, std::abs(factors.value[k]));
    if (largest > 0) first[factors.order.column[p]] = static_cast<float>((3 + scattered(p)) / largest);
  }
  std::vector<float> error = first;
  float largest = 1;
  for (int k = 0; k < refinements && largest > tolerance && std::isfinite(largest); ++k) {
    const std::vector<float> found = findError(factors, way, error);
    for (std::size_t i = 0; i < size; ++i) {
      error[i] -= found[i];
      left[i] = std::abs(error[i] / first[i]);
      if (!std::isfinite(left[i])) left[i] = std::numeric_limits<float>::infinity();
    }
    largest = *std::max_element(left.begin(), left.end());
  }
  return left;
}

/// The column with the largest error in the last block that keeps one. A few refinements show it, but a
/// single way can hide it.
int findUnsolved(const Factors& factors) {
  std::vector<float> most(factors.size, 0);
  for (int way = 0; way < thorough.ways; ++way) {
    const std::vector<float> left = errorsLeft(factors, way, quick.refinements);
    for (std::size_t i = 0; i < left.size(); ++i) most[i] = std::max(most[i], left[i]);
  }
  const std::vector<int>& columns = factors.order.column;
  int worst = 0;
  for (auto block = factors.order.blocks.rbegin(); block != factors.order.blocks.rend(); ++block) {
    worst = *std::max_element(columns.begin() + block->first, columns.begin() + block->end(),
                              [&](int a, int b) { return most[a] < most[b]; });
    if (most[worst] > tolerance) break;
  }
  return worst;
}

/// A row in the block of an unsolved column that says what others say already.
int findNeedless(const Factors& factors, int column) {
  const Order& order = factors.order;
  const auto position = std::find(order.column.begin(), order.column.end(), column) - order.column.begin();
  const Block& block = *std::find_if(order.blocks.begin(), order.blocks.end(),
                                     [&](const Block& some) { return position < some.end(); });
  // The smallest pivot makes the transposed solution follow the sums of rows that cancel out.
  std::vector<float> part(factors.size, 0), largest = part;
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

bool isSound(const Factors& factors, const Trial& trial) {
  std::fenv_t noticed;  // what overflows here is no concern of the program
  std::feholdexcept(&noticed);
  bool sound = true;
  for (int way = 0; sound && way < trial.ways; ++way)
    sound = std::ranges::max(errorsLeft(factors, way, trial.refinements)) <= tolerance;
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
      if (!lacksPivot && isSound(factors, thorough)) break;
      column = lacksPivot ? outcome.idleColumns.front() : findUnsolved(factors);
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
