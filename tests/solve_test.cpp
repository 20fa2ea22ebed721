// The linear solution against full matrices in double precision, and its kernels against every possibility.

#include "solve/solve.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <random>
#include <set>

#include "dataio/history.h"
#include "full_solution.h"
#include "observed.h"
#include "solve/lu/lu.h"
#include "solve/lu_file.h"
#include "solve/pass_system.h"
#include "support/allocation.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/run_position.h"
#include "support/settings.h"
#include "support/system.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Rows and columns are named by their number, counted from one, so that a test can look for
// "equation 2" or "variable 4" in what the solver prints. The third member, the source of
// submatrices, stays empty; one test fills it in a copy.
const SystemNames names{[](int row) { return "equation " + std::to_string(row); },
                        [](int column) { return "variable " + std::to_string(column); },
                        {}};

// Entries keep the order in which they are given, and some tests rely on that when they change a
// value or erase an entry by its number. Rows and columns count from one. The arrays are read the
// same way: left.row(1) is the first entry.
LeftSide leftSide(int size, const std::vector<std::tuple<int, int, float>>& entries) {
  LeftSide left;
  left.size = size;
  for (auto [row, column, value] : entries) {
    left.row.push_back(row);
    left.column.push_back(column);
    left.value.push_back(value);
  }
  return left;
}

/// One run of the solver: its memory and the passes it has solved.
struct Simulation {
  // The run position is global, so a new Simulation sets it back to the first pass of the first
  // calculation. Members not named here get their defaults again, so a test that needs another
  // number of calculations must set it after constructing its Simulation.
  Simulation() { kgpf1 = {.subinterval = 1, .calculation = 1, .pass = 1, .passes = 1}; }

  SolveSettings settings;
  SolverMemory memory;
  SolveReport report;

  // The right side is taken by value because kgsim writes the solution over it: the copy goes in
  // as shocks and comes back as changes. Moving on to the next pass afterwards is what lets a
  // second call on the same Simulation count as a later pass with the same memory.
  std::vector<float> solve(const LeftSide& left, std::vector<float> right) {
    report = kgsim(kgpf1, left, {right}, settings, names, memory);
    ++kgpf1.pass;
    return right;
  }
};

/// How far a solution is from satisfying its equations, relative to the terms in them.
double backwardError(const LeftSide& left, const std::vector<float>& right,
                     const std::vector<float>& solution) {
  // The solver's convention is left times solution plus right equals zero, so the rest starts from
  // the right side and the terms are added to it. With the row 2, 1, 7, a right side of -10 and a
  // solution of ones the rest is 2 + 1 + 7 - 10 = 0.
  std::vector<double> rest(right.begin(), right.end()),
      terms(right.size());  // the shocked part is on the left as well
  for (std::size_t i = 0; i < right.size(); ++i) terms[i] = std::abs(rest[i]);
  for (int k = 1; k <= left.value.size(); ++k) {
    // Multiplied in double precision, so that the rounding of this check doesn't blur the error of
    // the float solution it measures.
    const double term = static_cast<double>(left.value(k)) * solution[left.column(k) - 1];
    rest[left.row(k) - 1] += term;
    terms[left.row(k) - 1] += std::abs(term);
  }
  double error = 0;
  for (std::size_t i = 0; i < right.size(); ++i) {
    // A rest of exactly zero is passed over, which also avoids 0 / 0 in an equation whose terms
    // are all zero. Otherwise terms[i] is positive, since it holds the sizes of the numbers that
    // made up the rest.
    if (rest[i] != 0) error = std::max(error, std::abs(rest[i]) / terms[i]);
  }
  return error;
}

/// The rank of what is left without some rows and columns.
int rankWithout(const LeftSide& left, const std::vector<int>& rows, const std::vector<int>& columns) {
  // Works on a full copy in double precision by Gaussian elimination. Rows and columns to be left
  // out are set to zero rather than removed, which gives the same rank and keeps the numbering.
  const int n = left.size;
  std::vector<std::vector<double>> a(n, std::vector<double>(n));
  for (int k = 1; k <= left.value.size(); ++k) a[left.row(k) - 1][left.column(k) - 1] = left.value(k);
  for (const int row : rows) a[row - 1].assign(n, 0);
  for (auto& row : a) {
    for (const int column : columns) row[column - 1] = 0;
  }
  int rank = 0;
  for (int j = 0; j < n; ++j) {
    // Takes the largest entry of column j in the rows not used yet. Once every row is used, the
    // loop below does nothing and pivot equals n.
    int pivot = rank;
    for (int i = rank; i < n; ++i) {
      if (std::abs(a[i][j]) > std::abs(a[pivot][j])) pivot = i;
    }
    // The test for rank == n has to come first, because a[pivot] would then be past the last row.
    // A column with nothing above 1e-5 adds no rank. That limit suits entries of about 1: rounding
    // of float sums, near 1e-7, doesn't count as an independent row.
    if (rank == n || std::abs(a[pivot][j]) < 1e-5) continue;
    std::swap(a[pivot], a[rank]);
    for (int i = rank + 1; i < n; ++i) {
      const double factor = a[i][j] / a[rank][j];
      for (int k = j; factor != 0 && k < n; ++k) a[i][k] -= factor * a[rank][k];
    }
    ++rank;
  }
  return rank;
}

// Source of random systems. The same seed repeats the same sequence within one standard library,
// so a seed shown by a failing test is enough to get its system back. The order of the draws is
// part of that: an added or removed call changes everything drawn after it.
class Random {
 public:
  explicit Random(unsigned seed) : engine_(seed) {}
  // Gives 0 to end - 1, so end must be at least 1; below(1) is 0.
  int below(int end) { return std::uniform_int_distribution(0, end - 1)(engine_); }
  float value() {
    // Sizes lie between 0.5 and 1.5 and the sign is drawn apart from them, so no value comes close
    // to zero and none is a small pivot by chance.
    const float size = std::uniform_real_distribution(0.5F, 1.5F)(engine_);
    return below(2) == 0 ? -size : size;
  }
  // A random permutation of 1 to size, counted from one like rows and columns of a LeftSide.
  std::vector<int> order(int size) {
    std::vector<int> result(size);
    std::iota(result.begin(), result.end(), 1);
    std::shuffle(result.begin(), result.end(), engine_);
    return result;
  }
  std::vector<float> column(int size) {
    std::vector<float> result(size);
    // The loop variable hides the method of the same name, hence this->.
    for (float& value : result) value = this->value();
    return result;
  }
  /// Blocks of all sizes along a hidden diagonal, a few entries a row in them, fewer above them.
  LeftSide system(int size, int largestBlock, int perRow) {
    // The code below thinks in places i and j of the hidden order; these two permutations turn
    // them into row and column numbers. The solver therefore gets the blocks scattered and has to
    // find them itself.
    const std::vector<int> rows = order(size), columns = order(size);
    std::set<std::pair<int, int>> taken;
    LeftSide left;
    left.size = size;
    // A position that is taken already is left as it is, and no value is drawn for it, so each
    // position occurs once in the system.
    const auto add = [&](int i, int j, float factor = 1) {
      if (!taken.emplace(i, j).second) return;
      left.row.push_back(rows[i]);
      left.column.push_back(columns[j]);
      left.value.push_back(factor * value());
    };
    for (int first = 0; first < size;) {
      const int block = std::min(size - first, 1 + below(largestBlock));
      for (int i = first; i < first + block; ++i) {
        // An entry on the hidden diagonal of every row means that all rows and columns can be
        // matched. The factor 3 makes its size 1.5 to 4.5, large beside the others.
        add(i, i, 3);
        // A ring through the block ties its rows and columns together, so that it can't be split
        // further. With first = 10 and block = 4, rows 10 to 13 get columns 11, 12, 13 and 10. In
        // a block of one this is the diagonal again and is dropped.
        add(i, first + (i - first + 1) % block);
        for (int k = 0; k < perRow; ++k) add(i, first + below(block));
        // One entry in a column of a later block. Nothing is put in a column of an earlier block,
        // which keeps the system block triangular. The last block has no columns behind it, and
        // below() couldn't be asked for a number below zero.
        if (first + block < size) add(i, first + block + below(size - first - block));
      }
      first += block;
    }
    return left;
  }

 private:
  std::mt19937 engine_;
};

// Turns the entries into columns for the kernels, which count from zero: column j holds the places
// start[j] to start[j + 1] - 1, so start has one number more than there are columns. Each column
// scans all entries, which is quick enough at these sizes, and keeps their order instead of
// sorting the rows.
lu::Matrix matrixOf(const LeftSide& left) {
  lu::Matrix matrix;
  matrix.size = left.size;
  matrix.start.push_back(0);
  for (int j = 1; j <= left.size; ++j) {
    for (int k = 1; k <= left.value.size(); ++k) {
      if (left.column(k) != j) continue;
      matrix.row.push_back(left.row(k) - 1);
      matrix.value.push_back(left.value(k));
    }
    matrix.start.push_back(static_cast<int>(matrix.row.size()));
  }
  return matrix;
}

TEST(Solve, GivesTheChangesThatBalanceTheShocks) {
  // Columns 1 and 2 make one block, columns 3 and 4 another, and the 7 in row 1 links them without
  // joining them. With changes of 1 the rows add up to 10, 4, 5 and 7, which the negative right
  // sides balance.
  const LeftSide left = leftSide(4, {{1, 1, 2.0F},
                                     {1, 2, 1.0F},
                                     {1, 3, 7.0F},
                                     {2, 1, 1.0F},
                                     {2, 2, 3.0F},
                                     {3, 3, 4.0F},
                                     {3, 4, 1.0F},
                                     {4, 3, 2.0F},
                                     {4, 4, 5.0F}});
  Simulation run;
  EXPECT_THAT(run.solve(left, {-10, -4, -5, -7}), ElementsAre(1, 1, 1, 1));
  EXPECT_EQ(run.report.blocks, 2);
  EXPECT_EQ(run.report.size, 4);
  EXPECT_EQ(run.report.inaccurate, 0);
}

// One way of setting up the solver. The name becomes the end of the test's name, so it may hold
// only letters, digits and underscores; change is a plain function pointer, so its lambdas can't
// capture anything.
struct Variant {
  const char* name;
  void (*change)(SolveSettings&);
};

class Variants : public testing::TestWithParam<Variant> {};

TEST_P(Variants, SolveRandomSystemsOfAllShapes) {
  for (unsigned seed = 1; seed <= 40; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    // Every fifth seed may draw up to 300 equations, the others up to 60: enough large systems to
    // matter without making the test slow.
    const int size = 1 + random.below(seed % 5 == 0 ? 300 : 60);
    LeftSide left = random.system(size, 1 + random.below(size), random.below(5));
    Simulation run;
    GetParam().change(run.settings);
    for (int pass = 1; pass <= 3; ++pass) {
      const std::vector<float> right = random.column(size);
      const std::vector<double> expected = fullSolution(left, right);
      const std::vector<float> solution = run.solve(left, right);
      ASSERT_FALSE(run.report.singular);
      // The first pass has no pivots to fall back on. Later ones have the same positions and
      // similar values, so there the pivots must be reused unless the variant forbids it.
      EXPECT_EQ(run.report.reused, pass > 1 && run.settings.reusePivots);
      // Two measures, because they fail differently. The equations must be satisfied to nearly
      // float precision whatever the system; the distance to the full solution may be larger,
      // since a system close to singular magnifies the smallest rounding.
      EXPECT_LT(backwardError(left, right, solution), 5e-6);
      EXPECT_LT(errorOf(solution, expected), 1e-2);
      // The factor is 0.85 to 0.95 or 1.05 to 1.15, so no sign changes and the pivots of the pass
      // before remain good ones.
      for (float& value : left.value)
        value *= 1 + 0.1F * random.value();  // the next pass: same positions, other values
    }
  }
}

// A share of entries can't exceed 1, so a fullDensity of 2 keeps the elimination sparse to the
// end, while 0 is reached at once. The two variants thus drive the sparse and the full kernel
// apart from each other.
INSTANTIATE_TEST_SUITE_P(
    Solve, Variants,
    testing::Values(Variant{"Default", [](SolveSettings&) {}},
                    Variant{"Transposed", [](SolveSettings& s) { s.transpose = true; }},
                    Variant{"Scaled", [](SolveSettings& s) { s.scale = true; }},
                    Variant{"ScaledAndTransposed", [](SolveSettings& s) { s.scale = s.transpose = true; }},
                    Variant{"PivotsNotReused", [](SolveSettings& s) { s.reusePivots = false; }},
                    Variant{"NeverFull", [](SolveSettings& s) { s.fullDensity = 2; }},
                    Variant{"AtOnceFull", [](SolveSettings& s) { s.fullDensity = 0; }},
                    Variant{"Markowitz", [](SolveSettings& s) { s.markowitz = true; }},
                    Variant{"Older", [](SolveSettings& s) { s.older = true; }},
                    Variant{"RefinedByBackwardError", [](SolveSettings&) { kgdebg::debg.set(77); }},
                    Variant{"DiagonalPivots", [](SolveSettings&) { kgdebg::debg.set(154); }},
                    Variant{"OlderAndScaled", [](SolveSettings& s) { s.older = s.scale = true; }},
                    Variant{"LittleRoom", [](SolveSettings& s) { s.room.start = 1; }},
                    Variant{"PackedRoom",
                            [](SolveSettings& s) {
                              s.room = {.start = 1, .packing = lu::Packing::Always, .growth = 1};
                            }}),
    [](const auto& variant) { return variant.param.name; });

/// Rounding in an equation of large numbers doesn't hide what refinement wins in the others.
TEST(Solve, IsAsExactBesideEquationsOfLargeNumbers) {
  Random random(1);
  for (int round = 0; round < 50; ++round) {
    const float a = random.value(), b = random.value(), large = 5e6F * random.value();
    // The first two equations differ by just 0.001 b, so eliminating one loses about three figures
    // that refinement has to win back. The third has coefficients of up to 7.5e6, where
    // neighbouring floats are 0.5 apart; its rest would drown the others if they were judged by
    // one common sum.
    const LeftSide left =
        leftSide(3, {{1, 1, a}, {1, 2, b}, {2, 1, a}, {2, 2, 1.001F * b}, {3, 1, large}, {3, 3, large}});
    const std::vector<float> right = {random.value(), random.value(), large * random.value()};
    EXPECT_LT(errorOf(Simulation().solve(left, right), fullSolution(left, right)), 1e-7);
  }
}

TEST(Solve, SolvesAllRightSidesTogetherAsOneByOne) {
  Random random(7);
  const LeftSide left = random.system(120, 50, 3);
  std::vector<std::vector<float>> right;
  for (int k = 0; k < 11; ++k) right.push_back(random.column(left.size));
  RightSides all;
  // The solver overwrites what it is given, so it gets copies, and the original right sides remain
  // for solving one by one.
  std::vector<std::vector<float>> together = right;
  // The right sides refer to the columns of together rather than holding their own numbers: the
  // results are read from together afterwards. Its vectors must stay where they are and keep their
  // size until kgsim returns.
  for (auto& column : together) all.emplace_back(column);
  SolverMemory memory;
  ASSERT_FALSE(kgsim(kgpf1, left, all, {}, names, memory).singular);
  for (std::size_t k = 0; k < right.size(); ++k) {
    Simulation run;
    const std::vector<float> alone = run.solve(left, right[k]);
    for (std::size_t i = 0; i < alone.size(); ++i) {
      // The tolerance is absolute for results near zero and relative for large ones: 1e-5 at 0 and
      // about 1e-3 at 100.
      EXPECT_NEAR(together[k][i], alone[i], 1e-5F * (1 + std::abs(alone[i])));
    }
  }
}

TEST(Solve, NamesWhatHasNoPivot) {
  // What should come of a system that can't be solved: the failure reported to the caller, and
  // texts that all have to appear in what the user sees.
  struct Case {
    const char* name;
    LeftSide left;
    const char* failure;
    std::vector<const char*> told;
  };
  // In the second case rows 1 and 2 have an entry in column 1 alone, so one of them stays without
  // a partner and the structural rank is 3. In the next two cases row 2 is twice row 1, which only
  // the values show. In the last, column 1 has a place but the value 0, so the structure is in
  // order and the pivot fails.
  const Case cases[] = {
      {"a row without entries",
       leftSide(2, {{1, 1, 1.0F}, {1, 2, 1.0F}}),
       "E-One row or column of LHS Matrix has no entries",
       {"no coefficients shown:\n", "equation 2\n"}},
      {"two columns for one row",
       leftSide(4, {{1, 1, 1.0F},
                    {2, 1, 1.0F},
                    {3, 1, 2.0F},
                    {3, 2, 1.0F},
                    {3, 3, 1.0F},
                    {4, 3, 1.0F},
                    {4, 4, 1.0F}}),
       "E-LHS structurally singular",
       {"STRUCTURALLY", "Structural rank is 3", "Equation \"equation ", "variable \""}},
      {"equal rows",
       leftSide(3, {{1, 1, 1.0F}, {1, 2, 2.0F}, {2, 1, 2.0F}, {2, 2, 4.0F}, {3, 3, 1.0F}, {3, 1, 1.0F}}),
       "E-LHS numerically singular",
       {"NUMERICALLY", "rank seems to be 2", "Equation \"equation ", "variable \""}},
      {"a row that only differs by its unit",
       leftSide(2, {{1, 1, 1.20814776F}, {1, 2, -0.621328592F}, {2, 1, 2.41629553F}, {2, 2, -1.24265718F}}),
       "E-LHS numerically singular",
       {"rank seems to be 1", "Equation \"equation ", "variable \""}},
      {"a zero alone on the diagonal",
       leftSide(2, {{1, 1, 0.0F}, {1, 2, 1.0F}, {2, 2, 1.0F}}),
       "E-LHS numerically singular",
       {"rank seems to be 1", "to solve for variable \"variable 1\""}},
  };
  for (const Case& some : cases) {
    SCOPED_TRACE(some.name);
    // Transposing inside the solver must not show outside: the same failure and the same names of
    // equations and variables are expected both ways.
    for (const bool transpose : {false, true}) {
      Simulation run;
      run.settings.transpose = transpose;
      const std::string told =
          shownBy([&] { run.solve(some.left, std::vector<float>(some.left.size, 1.0F)); });
      EXPECT_TRUE(run.report.singular);
      EXPECT_EQ(run.report.failure, some.failure);
      for (const char* text : some.told) EXPECT_THAT(told, HasSubstr(text));
      // What was found idle is checked by itself: without those rows and columns, the rest must
      // have full rank. For 3 equations with one idle pair that is 2.
      const std::vector<int>&rows = run.report.idleRows, &columns = run.report.idleColumns;
      if (!rows.empty()) {
        // As many columns as rows are expected to be idle, so the number of rows alone gives the
        // rank that should remain.
        EXPECT_EQ(rankWithout(some.left, rows, columns), some.left.size - static_cast<int>(rows.size()));
      }
    }
  }
}

/// Makes a row the sum of two others.
void addUp(LeftSide& left, int row, int one, int other) {
  // Collects by column, so a column that both rows use gives one entry with the sum instead of two
  // at the same position. The sums are floats: the new row depends on the others only up to their
  // rounding.
  std::map<int, float> sum;
  // Takes the old entries out and leaves an empty system of the same size to be filled again. The
  // new size is read before left is replaced.
  const LeftSide old = std::exchange(left, LeftSide{.size = left.size, .row = {}, .column = {}, .value = {}});
  const auto add = [&left](int at, int column, float value) {
    left.row.push_back(at);
    left.column.push_back(column);
    left.value.push_back(value);
  };
  for (int k = 1; k <= old.value.size(); ++k) {
    if (old.row(k) == one || old.row(k) == other) sum[old.column(k)] += old.value(k);
    // The old entries of the row are dropped here. Its sums are added after the loop, so they
    // stand at the end of the entries, ordered by column.
    if (old.row(k) != row) add(old.row(k), old.column(k), old.value(k));
  }
  for (const auto& [column, value] : sum) add(row, column, value);
}

TEST(Solve, RefusesWhatOnlyRoundingCanSolveAndNamesIt) {
  int singular = 0, refused = 0;
  for (unsigned seed = 1; seed <= 500; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    const int size = 8 + random.below(60);
    LeftSide left = random.system(size, 2 + random.below(size), 1 + random.below(4));
    // Even seeds stay as drawn and must be solved; odd ones get one or two rows that depend on
    // others. Without the even ones a solver that refused everything would pass.
    const int sums = seed % 2 == 0 ? 0 : 1 + random.below(2);
    const std::vector<int> rows = random.order(size);
    // Each sum takes three rows of its own from the shuffled order: places 0 to 2, then 3 to 5. So
    // the second sum can't overwrite a row that the first one needs, and a size of at least 8 has
    // room for both.
    for (int k = 0; k < sums; ++k) addUp(left, rows[3 * k], rows[3 * k + 1], rows[3 * k + 2]);
    std::vector<int> equations, variables;
    // The callbacks note which rows and columns the solver asks names for. That gives the
    // equations and variables told to the user as numbers, without reading them back from the
    // text.
    const SystemNames named{[&](int row) { return equations.push_back(row), "equation"; },
                            [&](int column) { return variables.push_back(column), "variable"; },
                            {}};
    std::vector<float> right = random.column(size);
    Simulation run;
    run.settings.older = seed % 3 == 0;
    // The older method is never combined with transposing here; seeds such as 15, which would ask
    // for both, run the older method alone.
    run.settings.transpose = seed % 5 == 0 && !run.settings.older;
    const SolveReport report = kgsim(kgpf1, left, {right}, run.settings, named, run.memory);
    if (sums == 0) {
      EXPECT_FALSE(report.singular);
      continue;
    }
    // Now and then the sums leave a row or column without its place, which is another failure.
    if (report.singular && report.failure != "E-LHS numerically singular") continue;
    // Counted before the check below, so a dependent system that slips through as solved shows up
    // as a difference between the two counts at the end.
    ++singular;
    if (!report.singular) continue;
    ++refused;
    EXPECT_GT(equations.size(), 0U);
    EXPECT_EQ(equations.size(), variables.size());
    // The names must point at a real cause: without the named equations and variables, what is
    // left must have full rank.
    EXPECT_EQ(rankWithout(left, equations, variables), size - static_cast<int>(variables.size()));
  }
  // Guards the test itself. Of the 250 odd seeds, more than 150 must reach the numerical check;
  // otherwise the equality below would say little.
  EXPECT_GT(singular, 150);
  EXPECT_EQ(refused, singular);
}

/// Money can be counted in any unit: the equations of quantities and those of values then differ by many
/// powers of ten.
TEST(Solve, SolvesEquationsInAllUnits) {
  for (const bool older : {false, true}) {
    for (unsigned seed = 1; seed <= 100; ++seed) {
      SCOPED_TRACE(seed);
      Random random(seed);
      const int size = 5 + random.below(60);
      LeftSide left = random.system(size, 2 + random.below(size), 1 + random.below(4));
      std::vector<float> right = random.column(size), unit(size);
      // Solved before the units are changed, so the reference doesn't suffer from the spread of
      // values that is being tested.
      const std::vector<double> expected = fullSolution(left, right);
      // Each unit is a power of ten from 1 to 1e12.
      for (float& power : unit) power = std::pow(10.0F, static_cast<float>(random.below(13)));
      // A coefficient is multiplied by the unit of its column and divided by that of its row, and
      // the right side is divided by the unit of its row. Each unknown thus comes out divided by
      // its own unit: a true change of 2 with unit 1000 appears as 0.002, and multiplying the
      // solution by unit restores it.
      for (int k = 1; k <= left.value.size(); ++k)
        left.value(k) *= unit[left.column(k) - 1] / unit[left.row(k) - 1];
      for (int i = 0; i < size; ++i) right[i] /= unit[i];
      Simulation run;
      run.settings.older = older;
      run.solve(left, right);
      ASSERT_FALSE(run.report.singular);
      // The second solve of the same system is the one compared, so that the accuracy of reused
      // pivots is tested in mixed units as well.
      std::vector<float> solution = run.solve(left, right);
      EXPECT_TRUE(run.report.reused);
      for (int i = 0; i < size; ++i) solution[i] *= unit[i];
      EXPECT_LT(errorOf(solution, expected), 1e-3);
    }
  }
}

/// The pivots of the pass before can make something of rounding.
TEST(Solve, RefusesASystemThatBecomesSingularLater) {
  for (unsigned seed = 1; seed <= 200; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    const int size = 3 + random.below(10);
    // With size as the largest block and as the number of extra entries a row, the blocks are well
    // filled. At least 3 equations are drawn because rows 1, 2 and 3 are used below.
    LeftSide left = random.system(size, size, size);
    Simulation run;
    run.solve(left, random.column(size));
    ASSERT_FALSE(run.report.singular);
    // From now on equation 3 is the sum of equations 1 and 2. The memory still holds pivots from
    // the pass in which they were independent, and with these, rounding could pass for a last
    // pivot.
    addUp(left, 3, 1, 2);
    run.solve(left, random.column(size));
    EXPECT_TRUE(run.report.singular);
  }
}

/// No shock reaches the equations that say the same then, so that their variables stay at zero.
TEST(Solve, RefusesASystemThatBecomesSingularBesideTheShocks) {
  Random random(1);
  for (int round = 0; round < 100; ++round) {
    Simulation run;
    // Equations 1 and 2 contain a, b, c and d and have no shock; equation 3 stands apart and takes
    // the shock of 1. Returns whether the solver accepted the system.
    const auto solve = [&](float a, float b, float c, float d) {
      run.solve(leftSide(3, {{1, 1, a}, {1, 2, b}, {2, 1, c}, {2, 2, d}, {3, 3, 1.0F}}), {0, 0, 1});
      return !run.report.singular;
    };
    // The determinant is 3 * 3 - 1 * 1 = 8, so this pass leaves sound pivots in the memory for the
    // next one to try.
    EXPECT_TRUE(solve(3, 1, 1, 3));
    const float a = random.value(), b = random.value(), factor = random.value();
    // The second equation is now a multiple of the first. Zero satisfies both exactly, so a check
    // of the rests alone would find nothing wrong; the refusal has to come from the pivots.
    EXPECT_FALSE(solve(a, b, factor * a, factor * b));
  }
}

TEST(Solve, SearchesNoLongerThanItHelpsForWhatIsLacking) {
  // Forty pairs of equations, both rows of a pair being 1, 1 in the same two columns. Each pair
  // lacks one pivot, so 40 of the 80 are missing, twice as many as may be named.
  std::vector<std::tuple<int, int, float>> pairs;
  for (int i = 1; i <= 80; i += 2) {
    for (const int row : {i, i + 1}) {
      for (const int column : {i, i + 1}) pairs.emplace_back(row, column, 1.0F);
    }
  }
  const LeftSide twins = leftSide(80, pairs);
  // Every seventh value becomes infinite, so elimination yields numbers without meaning. The
  // search for what is lacking still has to end and name something.
  LeftSide overflown = Random(1).system(40, 20, 3);
  for (int k = 1; k <= overflown.value.size(); k += 7)
    overflown.value(k) = std::numeric_limits<float>::infinity();
  // With the upper limit of 20 below, the twins must give exactly 20 variables, the overflown
  // system 1 to 20.
  for (const auto& [left, least] : {std::pair{twins, 20U}, std::pair{overflown, 1U}}) {
    std::vector<int> variables;
    const SystemNames named{[](int) { return "equation"; },
                            [&](int column) { return variables.push_back(column), "variable"; },
                            {}};
    std::vector<float> right(left.size, 1);
    Simulation run;
    // A global switch, turned off for this one solve and set back before the checks, so that the
    // tests that follow find it as before.
    ovbas1::arithmeticproblemfatal = false;
    EXPECT_TRUE(kgsim(kgpf1, left, {right}, run.settings, named, run.memory).singular);
    ovbas1::arithmeticproblemfatal = true;
    EXPECT_GE(variables.size(), least);
    EXPECT_LE(variables.size(), 20U);
    // Sorting brings equal numbers together, so adjacent_find would find a variable that was named
    // twice.
    std::ranges::sort(variables);
    EXPECT_EQ(std::ranges::adjacent_find(variables), variables.end());
  }
}

TEST(Solve, FindsEverySingularFullMatrix) {
  for (unsigned seed = 1; seed <= 20; ++seed) {
    Random random(seed);
    // Entries 1 and -1 in few rows: many of these matrices are singular, and elimination shows it without
    // rounding.
    LeftSide left = random.system(6, 6, 1);
    // Keeps the sign and makes the size 1. Sums and differences of such numbers are exact, so a
    // zero pivot is a true zero and both methods should agree on what is singular.
    for (float& value : left.value) value = value > 0 ? 1.0F : -1.0F;
    Simulation run;
    // Even seeds go through the full kernel, odd ones through the sparse one.
    run.settings.fullDensity = seed % 2 == 0 ? 0.0F : 2.0F;
    const std::vector<float> right(6, 1.0F);
    run.solve(left, right);
    // The reference returns an empty solution when it finds the matrix singular.
    EXPECT_EQ(run.report.singular, fullSolution(left, right).empty()) << seed;
  }
}

/// Two blocks, columns 1 and 2 before columns 3 and 4, then a triangular one.
const std::vector<std::tuple<int, int, float>> blocks = {
    {1, 1, 4.0F}, {1, 2, 1.0F}, {2, 1, 1.0F}, {2, 2, 3.0F}, {3, 3, 4.0F}, {3, 4, 1.0F}, {4, 3, 1.0F},
    {4, 4, 5.0F}, {1, 3, 1.0F}, {5, 5, 2.0F}, {6, 6, 2.0F}, {5, 6, 1.0F}, {3, 5, 1.0F}};

TEST(Solve, KeepsItsPivotsWhereNewPositionsAllow) {
  using Modify = SolveSettings::Modify;
  // A change to the positions between two passes. Row and column give a new entry, or 0 and 0 to
  // take one away; reused tells whether the pivots may survive it.
  struct Case {
    const char* name;
    int row, column;
    Modify modify;
    bool reused;
  };
  // Position (2, 4) lies in a row of the first block and a column of the second, where no pivot is
  // affected. Position (4, 1) ties the two blocks into one, and (6, 5) closes a loop in the
  // triangular block, so in both cases the old order of pivots no longer fits. Modify::No refuses
  // even the first kind.
  const Case cases[] = {
      {"above the blocks", 2, 4, Modify::Yes, true},
      {"above the blocks", 2, 4, Modify::Above, true},
      {"above the blocks", 2, 4, Modify::No, false},
      {"below the blocks", 4, 1, Modify::Yes, false},
      {"triangular no longer", 6, 5, Modify::Yes, false},
      {"a position without an entry", 0, 0, Modify::No, true},
  };
  for (const Case& some : cases) {
    SCOPED_TRACE(some.name);
    Simulation run;
    run.settings.modify = some.modify;
    run.settings.refine = some.row > 0;  // which would put right what an entry of the last pass leaves behind
    run.solve(leftSide(6, blocks), std::vector<float>(6, 1.0F));
    auto entries = blocks;
    if (some.row > 0) {
      entries.emplace_back(some.row, some.column, 1.0F);
    } else {
      // The ninth entry is the one at (1, 3), between the first two blocks. Its place stays known
      // and must count as zero in this pass, not keep the value 1 from the pass before.
      entries.erase(entries.begin() + 8);
    }
    const LeftSide left = leftSide(6, entries);
    const std::vector<float> right{1, 2, 3, 4, 5, 6};
    EXPECT_LT(backwardError(left, right, run.solve(left, right)), 1e-6);
    EXPECT_EQ(run.report.reused, some.reused);
    // The positions seen so far stay known: their next appearance is nothing new.
    run.solve(leftSide(6, blocks), right);
    // Going back to the first positions and then once more to the changed ones needs no new
    // analysis, even where the change itself did.
    EXPECT_TRUE(run.report.reused);
    EXPECT_LT(backwardError(left, right, run.solve(left, right)), 1e-6);
    EXPECT_TRUE(run.report.reused);
  }
}

TEST(Solve, AddsPositionsInsideABlockUnlessToldNotTo) {
  Random random(3);
  for (const auto modify : {SolveSettings::Modify::Yes, SolveSettings::Modify::Above}) {
    LeftSide left = random.system(80, 1, 0);
    for (int i = 1; i <= 80; ++i) {  // one ring: a single block
      left.row.push_back(left.row(i));
      left.column.push_back(left.column(i % 80 + 1));
      left.value.push_back(1);
    }
    // Entries just added may fall on places that were taken already. The first entry of each place
    // is kept, and the result replaces left once the lambda has finished reading it.
    left = leftSide(80, [&] {
      std::set<std::pair<int, int>> seen;
      std::vector<std::tuple<int, int, float>> entries;
      for (int k = 1; k <= left.value.size(); ++k) {
        if (seen.emplace(left.row(k), left.column(k)).second) {
          entries.emplace_back(left.row(k), left.column(k), left.value(k));
        }
      }
      return entries;
    }());
    Simulation run;
    run.settings.modify = modify;
    run.settings.fullDensity = 0.9F;
    const std::vector<float> right = random.column(80);
    run.solve(left, right);
    // Up to ten new places with the small value 0.1, which hardly disturbs pivots of 1.5 or more.
    // Places already taken are passed over, so that no position occurs twice.
    for (int k = 0; k < 10; ++k) {
      const int row = 1 + random.below(80), column = 1 + random.below(80);
      bool taken = false;
      for (int e = 1; e <= left.value.size(); ++e)
        taken = taken || (left.row(e) == row && left.column(e) == column);
      if (taken) continue;
      left.row.push_back(row);
      left.column.push_back(column);
      left.value.push_back(0.1F);
    }
    const std::vector<float> solution = run.solve(left, right);
    EXPECT_LT(backwardError(left, right, solution), 1e-6);
    // With Modify::Above, these new places must lead to new pivots. With Modify::Yes either
    // outcome is accepted, since the solver may still find its pivots wanting; the solution has to
    // be right in both cases.
    EXPECT_TRUE(modify == SolveSettings::Modify::Yes || !run.report.reused);
  }
}

TEST(Solve, TheOlderMethodTakesNewPositionsWhereItsFactorsHaveThem) {
  // A ring of four and a block behind it; eliminating the ring fills it in.
  const std::vector<std::tuple<int, int, float>> ring = {
      {1, 1, 9.0F}, {1, 2, 1.0F}, {2, 2, 9.0F}, {2, 3, 1.0F}, {3, 3, 9.0F},
      {3, 4, 1.0F}, {4, 4, 9.0F}, {4, 1, 1.0F}, {4, 5, 1.0F}, {5, 5, 9.0F}};
  // A new position and what the solver should say of it. An empty text is found in any output, so
  // it marks the places inside the ring where either answer will do.
  struct Case {
    int row, column;
    const char* told;
  };
  int accepted = 0;
  // (1, 5) lies in the block that links ring and last equation and is taken in; (5, 1) lies on the
  // side that has to stay zero. The other four are the places inside the ring that join opposite
  // corners.
  for (const Case& some : {Case{1, 5, "reusing pivots.)"}, Case{5, 1, "in zero off-diagonal block.)"},
                           Case{1, 3, ""}, Case{2, 4, ""}, Case{3, 1, ""}, Case{4, 2, ""}}) {
    SCOPED_TRACE(some.row * 10 + some.column);
    Simulation run;
    run.settings.older = true;
    run.solve(leftSide(5, ring), std::vector<float>(5, 1.0F));
    auto entries = ring;
    entries.emplace_back(some.row, some.column, 1.0F);
    const LeftSide left = leftSide(5, entries);
    const std::vector<float> right{1, 2, 3, 4, 5};
    std::vector<float> solution;
    const std::string told = shownBy([&] { solution = run.solve(left, right); });
    EXPECT_LT(backwardError(left, right, solution), 1e-6);
    EXPECT_THAT(told, HasSubstr(some.told));
    // The message with IFLAG = -13 and the new start belong together: it must appear exactly when
    // the pivots were not reused.
    EXPECT_EQ(told.find("IFLAG = -13") != std::string::npos, !run.report.reused);
    if (*some.told == '\0') accepted += run.report.reused ? 1 : 0;
  }
  // Some places must be accepted, though not all four. If equation 1 is eliminated first, for
  // example, row 4 takes over its entry in column 2, so (4, 2) already has a place in the factors.
  EXPECT_GT(accepted, 0);  // fill-in counts as known
  EXPECT_LT(accepted, 4);
}

TEST(Solve, TellsWhatRoomItNeeded) {
  Random random(11);
  const LeftSide left = random.system(300, 200, 4);
  const std::vector<float> right = random.column(left.size);
  std::vector<float> expected;
  // Too little for a system of 300 equations on purpose, so the first round has to grow its store
  // and to say so.
  std::int64_t start = 100;
  for (const bool isRecommended : {false, true}) {
    Simulation run;
    run.settings.room.start = start;
    std::vector<float> solution;
    const std::string told = shownBy([&] { solution = run.solve(left, right); });
    const StoreUse use = storeUse(run.memory);
    // The second round starts with the room that the first one reported. It must get by without
    // growing, which shows that the reported number is enough.
    EXPECT_EQ(use.timesGrown == 0, isRecommended);
    EXPECT_EQ(told.find("[Exit from MA50AG") == std::string::npos, isRecommended);
    // Compared bit for bit: how often the store had to grow may not change the solution. In the
    // first round there is nothing to compare with yet, and the first condition lets it pass.
    EXPECT_TRUE(!isRecommended || solution == expected);
    expected = solution;
    start = use.analysis;
    run.memory.release();
    // Releasing the memory frees the store but keeps the figure for the room needed, so that it
    // can still be told afterwards.
    EXPECT_EQ(storeUse(run.memory).analysis, use.analysis);
    EXPECT_EQ(storeUse(run.memory).size, 0);
  }
}

TEST(Solve, StartsAfreshWhenKnownPivotsBecomeTooSmall) {
  Simulation run;
  const std::vector<float> right{1, 2, 3};
  auto entries = std::vector<std::tuple<int, int, float>>{
      {1, 1, 9.0F}, {1, 2, 1.0F}, {2, 1, 1.0F}, {2, 2, 9.0F}, {2, 3, 1.0F}, {3, 2, 1.0F}, {3, 3, 9.0F}};
  run.settings.fullDensity = 2;
  run.solve(leftSide(3, entries), right);
  // The diagonal that served as pivots becomes zero, except that (1, 1) is then set to 1. The rows
  // are now 1 1 0, 1 0 1 and 0 1 0 with determinant -1: still solvable, though not with just any
  // order along the diagonal.
  for (auto& [row, column, value] : entries) value = row == column ? 0.0F : value;
  std::get<2>(entries[0]) = 1;
  const LeftSide left = leftSide(3, entries);
  EXPECT_LT(backwardError(left, right, run.solve(left, right)), 1e-6);
  EXPECT_FALSE(run.report.singular);
  EXPECT_FALSE(run.report.reused);
}

TEST(Solve, GivesUpKnownPivotsThatCostAccuracy) {
  int givenUp = 0;
  for (unsigned seed = 1; seed <= 1500; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    const int size = 10 + random.below(60);
    LeftSide left = random.system(size, 2 + random.below(size), 1 + random.below(4));
    Simulation run;
    run.settings.fullDensity = seed % 2 == 0 ? 0.6F : 2.0F;
    run.solve(left, random.column(size));
    // Each value is divided by 1 to about 930, as the power runs from 0 to -2.97. The positions
    // stay, but a former pivot can become small beside its neighbours.
    for (float& value : left.value) value *= std::pow(10.0F, -0.03F * static_cast<float>(random.below(100)));
    const std::vector<float> right = random.column(size);
    const std::vector<double> expected = fullSolution(left, right);
    const std::vector<float> solution = run.solve(left, right);
    // So much shrinking can bring a system too close to singular. Refusing it is a valid answer,
    // and there is no solution to compare.
    if (run.report.singular) continue;
    givenUp += run.report.reused ? 0 : 1;
    EXPECT_LT(errorOf(solution, expected), 1e-2);
  }
  // Makes sure that the seeds do reach the case in question: pivots were given up at least once.
  EXPECT_GT(givenUp, 0);
}

/// No pivot magnifies errors so much that it is doubted, but together they leave no figure right.
TEST(Solve, GivesUpKnownPivotsThatCostAccuracyTogether) {
  std::vector<std::tuple<int, int, float>> first, later;
  // Each group holds row, column, the value in the first pass and the value in the second. So (10,
  // 10) goes from 1 to 3000 while (10, 2) stays at 1. The positions are the same in both passes,
  // which leaves the values as the one reason to give up the pivots.
  for (const auto& [row, column, value, changed] : std::initializer_list<std::tuple<int, int, float, float>>{
           {10, 10, 1, 3000}, {10, 2, 1, 1},   {10, 5, 1, 1},    {8, 2, 3, 1},      {8, 9, -1, -1},
           {8, 11, -1, -1},   {8, 6, 1, 1},    {3, 9, 2, 1},     {3, 5, -1, -1},    {3, 1, 1, 1000},
           {3, 6, 1, 1},      {3, 11, 1, 1},   {11, 4, -1, -60}, {11, 10, 1, 0.7F}, {11, 7, 1, 350},
           {2, 8, 1, 300},    {2, 2, -1, -1},  {7, 4, 1.5F, 1},  {7, 2, 1, 0.9F},   {7, 7, -1, -1},
           {1, 1, 1, 620},    {1, 7, 1, 1},    {1, 5, 1, 1},     {1, 3, -1, -20},   {9, 7, 10, 1},
           {9, 9, -1, -10},   {6, 3, 1, 1},    {6, 11, 1, 1},    {6, 7, -1, -1},    {6, 1, -1, -0.8F},
           {6, 8, -1, -1},    {4, 11, 1, 1},   {4, 6, -1, -1},   {4, 10, 1, 1},     {4, 3, -1, -1},
           {5, 6, -1, -1},    {5, 10, -1, -1}, {5, 3, -1, -1},   {5, 5, -1, -1000}}) {
    first.emplace_back(row, column, value);
    later.emplace_back(row, column, changed);
  }
  const std::vector<float> right(11, 1);
  Simulation run;
  run.settings.fullDensity = 2;
  run.solve(leftSide(11, first), right);
  const LeftSide left = leftSide(11, later);
  // The solution alone wouldn't tell how it was reached; the check below demands that new pivots
  // were chosen.
  EXPECT_LT(errorOf(run.solve(left, right), fullSolution(left, right)), 1e-5);
  EXPECT_FALSE(run.report.reused);
}

TEST(Solve, WarnsOfWhatCannotBeAccurate) {
  // The rest of an equation, the size of its terms, and whether the user should be warned.
  struct Case {
    double residual, terms;
    bool bad;
  };
  // The cases enclose a limit that depends on size. With terms of 4 it lies between 0.07 and 0.09,
  // about 2 percent; with 0.5 between 0.04 and 0.06, about 10 percent; with 0.001 between 10 and
  // 30 percent. Terms of a millionth give no warning, even with a rest of 1.
  for (const Case& some :
       {Case{0.09, 4, true}, Case{0.07, 4, false}, Case{0.06, 0.5, true}, Case{0.04, 0.5, false},
        Case{0.0003, 0.001, true}, Case{0.0001, 0.001, false}, Case{1, 1e-6, false}}) {
    EXPECT_EQ(badlySatisfied(some.residual, some.terms), some.bad) << some.residual << " " << some.terms;
  }
}

TEST(Solve, WarnsOfResultsThatRefinementChangesMuch) {
  for (const bool scaled : {false, true}) {
    Simulation run;
    run.settings.scale = scaled;
    run.settings.fullDensity = 2;
    const float large = scaled ? 990064.0F : 1000003.0F;
    // The pivots of the first pass are small on the second one.
    for (const float diagonal : {4.0F, 1.3e-4F}) {
      std::vector<float> solution;
      const std::string told = shownBy([&] {
        // The second unknown is about 0.25 and the first about large. With a diagonal of 1.3e-4
        // the first equation reads roughly 130 + x = 130.25, so x is what remains of two numbers
        // some 500 times larger, and about three figures are lost.
        solution = run.solve(leftSide(2, {{1, 1, diagonal}, {1, 2, 1.0F}, {2, 1, 1.0F}, {2, 2, diagonal}}),
                             {-0.25F - diagonal * large, -large});
      });
      // The first pass just supplies the pivots; its results are not in question.
      if (diagonal > 1) continue;
      EXPECT_NEAR(solution[1], 0.25, 1e-3);
      // The text stops after 0.2, so that 0.25 and a printed 0.2499 both match.
      EXPECT_THAT(told, HasSubstr("variable 2. Result:0.2"));
      EXPECT_THAT(told, HasSubstr("[Lose 3 figs.]"));
    }
  }
}

TEST(Solve, WarnsWhenSolutionsVaryTooMuchBetweenPasses) {
  const LeftSide left = leftSide(1, {{1, 1, 1.0F}});
  Simulation run;
  // With one equation of coefficient 1 the solution is minus the right side, so its size is the
  // number given here. Doubling and halving exactly draw no warning. The step to 0.49 is more than
  // a halving and does, and so does the way back to 1. One Simulation serves for all, as the
  // warning depends on earlier passes.
  for (auto [right, warned] :
       {std::pair{1.0F, false}, {2.0F, false}, {1.0F, false}, {0.49F, true}, {1.0F, true}}) {
    const std::string told = shownBy([&] { run.solve(left, {right}); });
    EXPECT_EQ(told.find("nonconvergence") != std::string::npos, warned) << right;
  }
}

/// Sets can be empty when their sizes come from the data.
TEST(Solve, TellsWhenThereIsNothingToSolve) {
  Simulation run;
  EXPECT_EQ(failureOf([&] { run.solve(leftSide(0, {}), {}); }), "E-Nothing to solve");
}

TEST(Solve, EndsWithAMessageWhenMemoryIsShort) {
  const LeftSide left = Random(5).system(500, 500, 4);
  bool solved = false;
  int failures = 0;
  // From too little for anything to enough: every limit ends in a solution or in the same failure.
  for (std::int64_t limit = 16; !solved; limit *= 2) {
    // The limit is global and holds for whatever the solver requests. It doubles from 16 until a
    // run succeeds, so the shortage strikes at a different point of the solution each time.
    allocation::largestRequest = limit;
    Simulation run;
    std::string code;
    const std::string told =
        shownBy([&] { code = failureOf([&] { run.solve(left, std::vector<float>(500, 1.0F)); }); });
    solved = code.empty();
    if (solved) break;
    ++failures;
    EXPECT_EQ(code, "E-Insufficient memory");
    EXPECT_THAT(told, HasSubstr("Unable to allocate sufficient memory"));
  }
  // Lifts the limit again for the tests that follow.
  allocation::largestRequest = std::numeric_limits<std::int64_t>::max();
  // At least nine limits have to fail, that is 16 to 4096, so that more than the very first
  // request is put to the test.
  EXPECT_GT(failures, 8);
}

/// The system would grant it, and kill the program once it is used.
TEST(Solve, AsksForNoMoreMemoryThanIsFree) {
  std::vector<char> all;
  // The extra 2^30 elements of one byte leave a wide margin in case some memory becomes free
  // between asking and reserving. shownBy is used here to keep the message off the terminal; its
  // text is not checked.
  shownBy([&] {
    EXPECT_EQ(failureOf([&] { allocation::reserve(all, freeMemory() + (1 << 30)); }),
              "E-Insufficient memory");
  });
}

TEST(Solve, DebugSwitchesShowHowItGoes) {
  const std::vector<float> right(6, 2e7F);
  // Some texts follow from the system below. It has 13 entries and gets one more, hence
  // lhsnzPivot=14; the new one is at (2, 4), hence equation 2 and variable 4; and block 2 consists
  // of two equations.
  for (const auto& [number, text] : {std::pair{7, "(\"Condition\" estimate="},
                                     {10, "[Refinement 1: sum of corrections"},
                                     {24, "MA50C. Large value. I=1"},
                                     {31, "INFO(1) = -7"},
                                     {38, "INFO(1) = -7"},
                                     {47, "always increase"},
                                     {49, "  Full matrix, column 4: "},
                                     {50, "\n  1 / pivot 6: "},
                                     {77, "[Number of iterations in MA48C was "},
                                     {93, "lhsnzPivot=14. New EQCOL values are:"},
                                     {94, "Checking new EQCOL values are a permutation"},
                                     {112, "[MA48AX. Calling MA50AX, JB=2, NR=2.]"},
                                     {113, "[There were 0 compressions in MA48AG.]"},
                                     {117, "MA48BG. Block 2, size 2 (non-triangular). CPU="},
                                     {147, "[Eq: equation 2. Var: variable 4.]"}}) {
    std::string told[2];
    // Runs once without the switch and once with it: the text has to be absent the first time, or
    // it would prove nothing about the switch.
    for (const bool isSet : {false, true}) {
      kgdebg::debg.set(number, isSet);
      Simulation run;
      auto entries = blocks;
      entries.emplace_back(2, 4, 0.3F);
      told[isSet] = shownBy([&] {
        // Two passes, because part of the texts concern reused pivots and positions added to them,
        // which a first pass doesn't have.
        run.solve(leftSide(6, blocks), right);
        run.solve(leftSide(6, entries), right);
      });
    }
    kgdebg::debg.reset();
    EXPECT_THAT(told[0], testing::Not(HasSubstr(text)));
    EXPECT_THAT(told[1], HasSubstr(text));
  }
}

TEST(Solve, TellsGrowingRoomWhenAsked) {
  kgdebg::debg.set(178);
  Simulation run;
  // Far too little room, so that there is some growing to report.
  run.settings.room.start = 1;
  EXPECT_THAT(shownBy([&] { run.solve(leftSide(6, blocks), std::vector<float>(6, 1.0F)); }),
              HasSubstr("reallocations of MMNZ etc in MA48AG via routine KGSVRAMNZ."));
}

TEST(Solve, TakesInWholeSubmatricesOfNewEntriesWhenAsked) {
  SystemNames named = names;
  // The solver hands over the numbers of the entries it doesn't know, counted from one: here 14,
  // the one after the 13 of the first pass. The answer is the whole submatrix around it, rows 3
  // and 4 by columns 1 and 2. Its values are zero, as just the positions matter.
  named.submatrices = [](const std::vector<int>& entries) {
    EXPECT_THAT(entries, ElementsAre(static_cast<int>(blocks.size()) + 1));
    return std::vector{leftSide(6, {{3, 1, 0}, {4, 1, 0}, {3, 2, 0}, {4, 2, 0}})};
  };
  for (const bool isAsked : {false, true}) {
    kgdebg::debg.set(149, isAsked);
    Simulation run;
    run.settings.modify = SolveSettings::Modify::No;
    run.solve(leftSide(6, blocks), std::vector<float>(6, 1.0F));
    // First (4, 1) appears, then (3, 1) instead. The second belongs to the submatrix given for the
    // first, so it should be known although it never had a value.
    for (const auto& [row, isFirst] : {std::pair{4, true}, {3, false}}) {
      auto entries = blocks;
      entries.emplace_back(row, 1, 1.0F);
      const LeftSide left = leftSide(6, entries);
      const std::vector<float> right{1, 2, 3, 4, 5, 6};
      std::vector<float> solution = right;
      // Modify::No refuses new positions, so reuse in the second round proves that (3, 1) was
      // taken in before. That round gets the names without submatrices, so it can't learn the
      // position only then.
      EXPECT_EQ(kgsim(kgpf1, left, {solution}, run.settings, isFirst ? named : names, run.memory).reused,
                isAsked && !isFirst);
      EXPECT_LT(backwardError(left, right, solution), 1e-6);
      // kgsim is called directly here to pass other names, so the pass has to be moved on by hand,
      // as Simulation::solve does otherwise.
      ++kgpf1.pass;
    }
  }
}

TEST(Solve, OpensATriangularBlockWhenAsked) {
  for (const int number : {153, 169}) kgdebg::debg.set(number);
  Simulation run;
  const std::vector<float> right{1, 2, 3, 4, 5, 6};
  run.solve(leftSide(6, blocks), right);
  auto entries = blocks;
  // The opposite of (5, 6): with both, the last block is no longer triangular. Without the
  // switches this costs a new analysis, as an earlier test shows; with them the block is opened
  // and the pivots are kept.
  entries.emplace_back(6, 5, 1.0F);
  const LeftSide left = leftSide(6, entries);
  std::vector<float> solution;
  EXPECT_THAT(shownBy([&] { solution = run.solve(left, right); }),
              HasSubstr("[Found 1 \"new\" entries in originally triangular block number 3 size 2]"));
  EXPECT_TRUE(run.report.reused);
  EXPECT_LT(backwardError(left, right, solution), 1e-6);
}

TEST(Solve, ALaterCalculationStartsFromTheFirstPivotsWhenAsked) {
  auto entries = blocks;
  entries.emplace_back(4, 1, 1.0F);  // needs an analysis of its own
  // A way to ask for a fresh start in later calculations, and whether the second of three
  // calculations should then go back to the first pivots.
  struct Case {
    const char* name;
    void (*ask)(SolveSettings&);
    bool startsOver;
  };
  for (const Case& some : {Case{"default", [](SolveSettings&) {}, false},
                           {"without adding", [](SolveSettings& s) { s.keepAdding = false; }, true},
                           {"like servant 1", [](SolveSettings& s) { s.likeServant1 = true; },
                            false},  // only the last calculation
                           {"like servant 2", [](SolveSettings& s) { s.likeServant2 = true; }, true},
                           {"the switch", [](SolveSettings&) { kgdebg::debg.set(160); }, true}}) {
    SCOPED_TRACE(some.name);
    Simulation run;
    some.ask(run.settings);
    // Set after the Simulation is constructed, since its constructor resets the position. With
    // three calculations, the second is not the last, which decides the case that concerns the
    // last one alone.
    kgpf1.calculations = 3;
    const std::vector<float> right{1, 2, 3, 4, 5, 6};
    run.solve(leftSide(6, blocks), right);
    run.solve(leftSide(6, entries), right);
    const std::vector<float> solution = run.solve(leftSide(6, blocks), right);
    // Moves to the second calculation by hand. Until here the memory has seen the first positions,
    // then the wider ones, then the first again.
    kgpf1.calculation = kgpf1.pass = 2;
    EXPECT_THAT(run.solve(leftSide(6, blocks), right),
                testing::Pointwise(testing::FloatNear(1e-5F), solution));
    EXPECT_TRUE(run.report.reused);
    // The number of positions shows which pivots are in use: 13 when it went back to those of the
    // first pass, 14 when it kept the analysis that includes (4, 1). The solution is the same
    // either way and couldn't tell.
    EXPECT_EQ(run.memory.content().latest->pattern.row.size(),
              some.startsOver ? blocks.size() : entries.size());
    kgdebg::debg.reset();
  }
}

/// Every pivot of a matrix with one entry in each row is an entry.
TEST(Solve, TellsEquationAndVariableOfEveryPivotWhenAsked) {
  kgdebg::debg.set(110);
  for (const bool older : {false, true}) {
    Simulation run;
    run.settings.older = older;
    const std::string told = shownBy([&] {
      run.solve(leftSide(3, {{1, 2, 1.0F}, {2, 3, 1.0F}, {3, 1, 1.0F}}), {1, 2, 3});
    });
    for (const char* pivot : {"Eq: equation 1, Var: variable 2", "Eq: equation 2, Var: variable 3"})
      EXPECT_THAT(told, HasSubstr(pivot));
  }
}

TEST(Solve, ComparesWaysOfFactorisingWhenAsked) {
  kgdebg::debg.set(177);
  Simulation run;
  const std::string told = shownBy([&] {
    // This switch turns the run into a comparison: it ends with a failure on purpose, after the
    // ways have been tried. The texts are collected outside failureOf, so they survive it.
    EXPECT_EQ(failureOf([&] { run.solve(leftSide(6, blocks), std::vector<float>(6, 1.0F)); }),
              "E-Run ends after comparing LU decompositions");
  });
  for (const char* way : {"by MA48: ", "by MA28: ", "by MA48 with Markowitz pivots: "}) {
    EXPECT_THAT(told, HasSubstr(std::string("\n  the LHS matrix ") + way));
    EXPECT_THAT(told, HasSubstr(std::string("\n  its transpose ") + way));
  }
}

// The layout goes first and the factors follow. The file is closed before returning, so that a
// reader opened by the same name right afterwards finds it complete.
void writeLuFile(const std::string& name, const Simulation& run) {
  har::Writer file(name);
  writeLayout(file);
  uxwlu(file, run.memory, run.settings);
  file.close();
}

TEST(LuFile, LetsALaterRunStartWithKnownPivots) {
  Random random(12);
  const LeftSide left = random.system(200, 60, 2);
  const std::vector<float> right = random.column(left.size);
  for (const bool scaled : {false, true}) {
    Simulation earlier;
    earlier.settings.scale = scaled;
    // Not set in the later run, so finding 0.25 there shows that reading the file brings the
    // settings along with the pivots.
    earlier.settings.threshold = 0.25F;
    const std::vector<float> solution = earlier.solve(left, right);
    writeLuFile("run.lu4", earlier);
    har::Reader file("run.lu4");
    Simulation later;
    // This setting concerns pivots handed from one pass to the next. Those from a file are used
    // regardless, as the check for reused below demands.
    later.settings.reusePivots = false;  // from pass to pass
    later.settings.scale = !scaled;
    later.memory = uxrlu(file, left, later.settings);
    EXPECT_EQ(later.settings.threshold, 0.25F);
    EXPECT_EQ(later.settings.scale, scaled);
    // Exact equality is meant: the same pivots, scaling and values leave no room for different
    // rounding.
    EXPECT_EQ(later.solve(left, right), solution);
    EXPECT_TRUE(later.report.reused);

    // One entry more than the file was written for. Pivots for another number of entries can't be
    // matched to this system, so reading has to fail.
    LeftSide longer = left;
    longer.row.push_back(1);
    longer.column.push_back(1);
    longer.value.push_back(1);
    EXPECT_EQ(failureOf([&] { uxrlu(file, longer, later.settings); }), "E-LHSNZ mismatch on LU file");
  }
}

TEST(LuFile, HidesNoSingularSystem) {
  std::vector<std::tuple<int, int, float>> entries;
  for (int row = 1; row <= 3; ++row) {
    for (int column = 1; column <= 3; ++column)
      entries.emplace_back(row, column, row == column ? 2.0F : 0.7F * row);
  }
  Simulation earlier;
  earlier.solve(leftSide(3, entries), {1, 2, 3});
  writeLuFile("run.lu4", earlier);
  LeftSide left = leftSide(3, entries);
  // Entries 7 to 9 are row 3, as the rows were added one after the other. It becomes the sum of
  // rows 1 and 2, namely 3.4, 2.7 and 2.1. Positions and their number don't change, so the file is
  // accepted and the solver has to notice the singularity by itself.
  for (int column = 1; column <= 3; ++column)
    left.value(6 + column) = left.value(column) + left.value(3 + column);
  har::Reader file("run.lu4");
  Simulation later;
  later.memory = uxrlu(file, left, later.settings);
  later.solve(left, {1, 2, 3});
  EXPECT_TRUE(later.report.singular);
}

/// A solution with nothing but the file, as another program would find it. Words count from one, as the file
/// does.
class FileSolver {
 public:
  // The header MA28 tells which of the two formats the file has, and with it where factors, places
  // and pivot order are found. x_ has one element too many, so that it can be indexed from one
  // like the words of the file.
  FileSolver(har::Reader& file, int size) : n_(size), x_(size + 1) {
    isOlder_ = file.has("MA28");
    values_ = file.reals(isOlder_ ? "AE28" : "MA48").values;
    places_ = file.integers(isOlder_ ? "IC28" : "IR48").values;
    keep_ = file.integers(isOlder_ ? "IK28" : "IK48").values;
    if (isOlder_) firstFactor_ = file.integers("MA28").values[0];
    // Without scaling the two lists of factors stay empty, and the loops over them in solve do
    // nothing.
    if (!file.has("RSCL")) return;
    rowFactors_ = file.reals("RSCL").values;
    columnFactors_ = file.reals("CSCL").values;
  }

  // Solves left times solution equals right, without the solver's change of sign. It scales the
  // right side, puts it into pivot order, runs through the factors, and puts the result back into
  // the order of the variables, where the column factors apply.
  std::vector<double> solve(const std::vector<float>& right) {
    std::vector<double> b(right.begin(), right.end()), solution(b.size());
    for (std::size_t i = 0; i < rowFactors_.size(); ++i) b[i] *= rowFactors_[i];
    // The two formats store the row order in opposite ways. The newer one gives the pivot position
    // of row i, the older one the row at pivot position i, with a sign that marks the ends of
    // blocks and has to be removed here.
    for (int i = 1; i <= n_; ++i)
      x_[isOlder_ ? i : keep(i)] = b[isOlder_ ? std::abs(keep(n_ + i)) - 1 : i - 1];
    if (isOlder_) {
      solveRows();
    } else {
      solveBlocks();
    }
    for (int j = 1; j <= n_; ++j) solution[keep((isOlder_ ? 2 : 1) * n_ + j) - 1] = x_[j];
    for (std::size_t j = 0; j < columnFactors_.size(); ++j) solution[j] *= columnFactors_[j];
    return solution;
  }

 private:
  // These three take numbers as they stand in the file, counted from one, and hide the shift by
  // one.
  int keep(int word) const { return keep_[word - 1]; }
  double value(int at) const { return values_[at - 1]; }
  int place(int at) const { return places_[at - 1]; }

  void solveBlocks() {
    // The factors stand behind the entries of the matrix. Word 6n + 2 is one past the last entry,
    // and word 6n + 5 the number of blocks.
    const int entries = keep(6 * n_ + 2) - 1, count = keep(6 * n_ + 5);
    int end = n_;
    // From the last block to the first: the matrix is block upper triangular, so the last block
    // depends on no other.
    for (int b = count; b >= 1; --b) {
      // Three words a block: its size, the number of its sparse pivots, negative for a triangular
      // block, and the start of its factors.
      const int* const block = &keep_[6 * n_ + 2 + 3 * (b - 1)];
      const int first = end - block[0] + 1;
      if (block[1] < 0) {
        // A triangular block needs no factors and is solved from its own entries. Column j begins
        // with its diagonal and goes on to the diagonal of the next column; as soon as x_[j] is
        // known, its part is taken out of the rows above.
        for (int j = end; j >= first; --j) {
          const int diagonal = keep(4 * n_ + j);
          x_[j] /= value(diagonal);
          for (int k = diagonal + 1; k < keep(4 * n_ + j + 1); ++k) x_[place(k)] -= value(k) * x_[j];
        }
      } else {
        // The third word of the first block is word 6n + 5, which holds the number of blocks
        // instead of a start. Its factors begin at 1.
        solveBlock(entries + (b == 1 ? 1 : block[2]) - 1, first, block[0], block[1]);
      }
      // Takes the solved block out of the rows of the blocks before it. This has to happen before
      // those are solved, or they would miss its contribution.
      for (int j = first; j <= end; ++j) {
        for (int k = keep(5 * n_ + 1 + j); k < keep(5 * n_ + 2 + j); ++k) x_[place(k)] -= value(k) * x_[j];
      }
      end = first - 1;
    }
  }

  /// begin: the word before the factors of the block.
  void solveBlock(int begin, int first, int size, int sparse) {
    // Ends of the two parts of a column, counted from begin. A column holds its upper part, then
    // its pivot, then its lower part, and the next column follows. The first two words are no
    // factors, so the columns start after word 2.
    const auto lowerEnd = [&](int j) { return j == 0 ? 2 : keep(2 * n_ + first + j - 1); };
    const auto upperEnd = [&](int j) { return keep(3 * n_ + first + j - 1); };
    // w is the right side by rows of the block, x the result by pivots. Both leave element 0
    // unused; the copy starts one early so that w[1] is the first row.
    std::vector<double> w(x_.begin() + first - 1, x_.begin() + first + size), x(w.size());
    for (int j = 1; j <= sparse; ++j) {
      const int pivot = upperEnd(j) + 1;
      ASSERT_LE(pivot, lowerEnd(j));  // otherwise the column has no pivot
      // Multiplied, not divided: the file holds the reciprocals of the sparse pivots.
      x[j] = w[place(begin + pivot)] * value(begin + pivot);
      for (int k = pivot + 1; k <= lowerEnd(j); ++k) w[place(begin + k)] -= value(begin + k) * x[j];
    }
    // Behind the sparse columns stands the full matrix of what was left, column by column. Its
    // size is the second word of the block and must agree with the pivots the sparse part didn't
    // use.
    const int full = begin + lowerEnd(size), rows = place(begin + 2);
    ASSERT_EQ(rows, size - sparse);
    const auto a = [&](int i, int j) { return value(full + (j - 1) * rows + i); };
    std::vector<double> d(rows + 1);
    // The places beside the full matrix hold two lists: first the row that each of its rows came
    // from, then the row exchanges.
    for (int i = 1; i <= rows; ++i) d[i] = w[place(full + i)];
    // The exchanges build on one another, so they have to be applied in rising order and before
    // the lower factor.
    for (int i = 1; i <= rows; ++i) std::swap(d[i], d[place(full + rows + i)]);
    // The lower factor has ones on its diagonal, which are not stored, so nothing is divided in
    // this direction.
    for (int j = 1; j <= rows; ++j) {
      for (int i = j + 1; i <= rows; ++i) d[i] -= a(i, j) * d[j];
    }
    for (int j = rows; j >= 1; --j) {
      // Unlike the sparse pivots, those of the full matrix are stored as they are, so here it is a
      // division.
      d[j] /= a(j, j);
      for (int i = 1; i < j; ++i) d[i] -= a(i, j) * d[j];
    }
    for (int i = 1; i <= rows; ++i) x[sparse + i] = d[i];
    // Back through the upper parts, those above the full matrix included. The terms are added
    // because these factors are stored with the opposite sign. Column 1 has nothing above its
    // pivot, so the loop ends at 2.
    for (int j = size; j >= 2; --j) {
      for (int k = lowerEnd(j - 1) + 1; k <= upperEnd(j); ++k) x[place(begin + k)] += value(begin + k) * x[j];
    }
    std::copy(x.begin() + 1, x.end(), x_.begin() + first);
  }

  void solveRows() {
    // The older format goes by rows and keeps two runs of words: entries outside the blocks from
    // word 1, factors inside them from firstFactor_. Both counters just move on from row to row,
    // so no row may be skipped.
    int outside = 1, inside = firstFactor_;
    for (int first = 1, end; first <= n_; first = end + 1) {
      // A block ends at the row whose word in the row order isn't positive, or at the last row.
      // Here blocks are solved from first to last, as rows refer to earlier blocks.
      for (end = first; end < n_ && keep(n_ + end) > 0;) ++end;
      std::vector<int> pivots;
      for (int i = first; i <= end; ++i) {
        // Takes out the results of earlier blocks, which are final by now.
        for (int k = keep(4 * n_ + i); k > 0; --k, ++outside) x_[i] -= value(outside) * x_[place(outside)];
        // The lower factors come first in a row and are stored with the opposite sign, hence the
        // addition. The pivot follows them, and its place is kept for the way back.
        for (int k = 0; k < keep(3 * n_ + i); ++k) x_[i] += value(inside + k) * x_[place(inside + k)];
        pivots.push_back(inside + keep(3 * n_ + i));
        inside += keep(i);
      }
      // Back through the rows of the block. The upper factors of a row reach from behind its pivot
      // to the start of the next row; that start is found by going back from the pivot over the
      // lower factors.
      for (int i = end, next = inside; i >= first; --i) {
        const int pivot = pivots[i - first];
        for (int k = pivot + 1; k < next; ++k) x_[i] -= value(k) * x_[place(k)];
        x_[i] /= value(pivot);
        next = pivot - keep(3 * n_ + i);
      }
    }
  }

  int n_, firstFactor_ = 0;
  bool isOlder_ = false;
  std::vector<float> values_, rowFactors_, columnFactors_;
  std::vector<int> places_, keep_;
  std::vector<double> x_;
};

TEST(LuFile, LetsOtherProgramsSolveTheSystem) {
  for (unsigned seed = 1; seed <= 60; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    const int size = 1 + random.below(100);
    const LeftSide left = random.system(size, 1 + random.below(size), random.below(4));
    std::vector<float> right = random.column(size);
    Simulation run;
    // Together with the next line, any four seeds in a row cover both methods with and without
    // scaling.
    run.settings.scale = seed % 2 == 0;
    run.settings.older = seed % 4 < 2;
    run.solve(left, right);
    writeLuFile("other.lu4", run);
    const std::vector<double> expected = fullSolution(left, right);
    for (float& value : right) value = -value;  // a plain system: the shocked part stands on the right
    har::Reader file("other.lu4");
    EXPECT_LT(errorOf(FileSolver(file, size).solve(right), expected), 1e-3);

    Simulation later;  // and this program begins with its pivots
    later.settings.older = run.settings.older;
    later.memory = uxrlu(file, left, later.settings);
    later.solve(left, right);
    EXPECT_TRUE(later.report.reused);
    SolveSettings wrong;
    // The formats can't stand in for each other, so asking for the other method has to be refused
    // with a message that names both.
    wrong.older = !run.settings.older;
    EXPECT_EQ(failureOf([&] { uxrlu(file, left, wrong); }),
              wrong.older ? "E-LU from MA48 but asked to use MA28" : "E-LU from MA28 but asked to use MA48");
  }
}

TEST(PivotFile, TellsWhereThePivotsPutEachEntry) {
  Random random(4);
  const LeftSide left = random.system(50, 20, 2);
  Simulation run;
  run.solve(left, random.column(left.size));
  run.solve(random.system(50, 20, 2), random.column(left.size));  // needs pivots of its own
  writePivots("run.pwk", run.memory, false);

  std::string markers, record;
  std::vector<std::vector<int>> lists;
  // Records that begin with four blanks hold numbers, the others are markers. The markers are
  // joined to one text, so that a single comparison checks their number and order.
  for (RecordFile file("run.pwk", RecordFile::Mode::Read); file.read(record);) {
    if (!record.starts_with("    ")) {
      markers += record;
      continue;
    }
    RecordReader words(record, "run.pwk");
    // The integers start after 16 bytes, and what is left of the record tells how many there are.
    words.skip(16);
    lists.emplace_back(words.left() / sizeof(int));
    words.copy(lists.back().data(), words.left());
  }
  EXPECT_EQ(markers, "LH1 PIV1MA48IKP1LH2 PIV2MA48IKP2");
  ASSERT_EQ(lists.size(), 10);
  EXPECT_EQ(std::ssize(lists[0]), left.value.size());
  // Each set of pivots writes five lists, so the second set begins at list 5.
  for (const int group : {0, 5}) {
    const std::vector<int>&rows = lists[group], &stored = lists[group + 2], &places = lists[group + 3],
          &keep = lists[group + 4];
    ASSERT_EQ(places.size(), rows.size());
    // For an entry in row r, the stored word at its place must be the pivot position of r. So each
    // entry can be followed from the order of the user to that of the factors.
    for (std::size_t k = 0; k < rows.size(); ++k) EXPECT_EQ(stored[places[k] - 1], keep[rows[k] - 1]);
  }
}

TEST(LuFile, IsRefusedWhenItsWordsMakeNoSense) {
  const LeftSide left = leftSide(6, blocks);
  Simulation run;
  run.solve(left, std::vector<float>(6, 1.0F));
  writeLuFile("good", run);
  har::Reader good("good");
  std::vector<int> keep = good.integers("IK48").values;
  const std::vector<int> rows = good.integers("IR48").values;
  // Writes a copy of the good file with other words for the pivots and tells how reading it fails;
  // the result is empty when it is accepted.
  const auto read = [&](const std::vector<int>& someKeep, const std::vector<int>& someRows) {
    har::Writer file("other");
    writeLayout(file);
    for (const char* header : {"UVAL", "MA48"}) file.copy(good, header);
    file.integers("IR48", "", someRows);
    file.integers("IK48", "", someKeep);
    file.close();
    har::Reader other("other");
    return failureOf([&] { uxrlu(other, left, run.settings); });
  };
  // The unchanged words must pass, or the failures below could come from the copying.
  EXPECT_EQ(read(keep, rows), "");
  for (std::size_t word = 0; word < keep.size(); ++word) {
    // With 6 equations, words 12 to 23 are the ends of the factor columns, and from word 38 on
    // every third word of three is the start of a block's factors. These are not needed to take
    // over the pivots and are left out. Word 40 is such a third word too, but holds the number of
    // blocks.
    const bool needed = (word < 12 || word >= 24) && (word < 38 || (word - 38) % 3 != 2 || word == 40);
    for (const int wrong : {-1000000, 0, 1000000}) {
      if (!needed || keep[word] == wrong) continue;
      std::vector<int> changed = keep;
      changed[word] = wrong;
      // A zero as the second word of a block says that it has no sparse pivots, which is a valid
      // way to factorise it.
      const bool harmless =
          wrong == 0 && word >= 38 && (word - 38) % 3 == 1;  // all pivots in the full matrix
      // Word 37 is derived from the number of entries, so a wrong one is noticed as a system of
      // another size.
      const char* const code = word == 37 ? "E-LHSNZ mismatch on LU file" : "E-NIKeep1Read error";
      EXPECT_EQ(read(changed, rows), harmless ? "" : code) << word << " " << wrong;
    }
  }
  for (std::size_t word = 0; word < blocks.size(); ++word) {  // factors follow, which nobody needs
    std::vector<int> changed = rows;
    // There are 6 rows, so 7 is the first number that can't be one.
    changed[word] = 7;
    EXPECT_EQ(read(keep, changed), "E-NIKeep1Read error") << word;
  }
}

TEST(Kernels, MatchAsManyRowsAsPossible) {
  for (unsigned seed = 1; seed <= 200; ++seed) {
    Random random(seed);
    const int n = 1 + random.below(6);
    std::vector<std::tuple<int, int, float>> entries;
    std::vector<std::vector<bool>> has(n, std::vector<bool>(n));
    for (int i = 0; i < n; ++i) {
      for (int j = 0; j < n; ++j) {
        if (random.below(3) > 0) continue;
        entries.emplace_back(i + 1, j + 1, 1.0F);
        has[i][j] = true;
      }
    }
    int most = 0;
    std::vector<int> order(n);
    std::iota(order.begin(), order.end(), 0);
    // Tries every way to give each row a column of its own and counts how often there is an entry.
    // The largest count is the best possible matching. Six rows at the most mean no more than 720
    // orders.
    do {
      int found = 0;
      for (int i = 0; i < n; ++i) found += has[i][order[i]] ? 1 : 0;
      most = std::max(most, found);
    } while (std::next_permutation(order.begin(), order.end()));
    std::vector<int> columnOf;
    EXPECT_EQ(lu::matchRows(matrixOf(leftSide(n, entries)), columnOf), most) << seed;
    std::set<int> used;
    for (int i = 0; i < n; ++i) {
      // A negative column marks a row without a partner. Otherwise the entry must exist, and
      // inserting its column must succeed, which fails if another row has it already.
      EXPECT_TRUE(columnOf[i] < 0 || (has[i][columnOf[i]] && used.insert(columnOf[i]).second));
    }
  }
}

TEST(Kernels, StopWhenTheFillHasNoPlace) {
  const lu::Matrix matrix = matrixOf(Random(4).system(200, 200, 3));
  lu::Controls controls;
  controls.fullDensity = 2;
  // A quarter more than the matrix itself has, which its fill exceeds; full matrices are ruled out
  // above, so they can't take it in. A hundred times that limit is enough.
  controls.mostEntries = 5 * static_cast<std::int64_t>(matrix.row.size()) / 4;
  EXPECT_EQ(failureOf([&] { lu::analyse(matrix, controls); }), "E-MinMMNZ too large");
  controls.mostEntries *= 100;
  EXPECT_EQ(failureOf([&] { lu::analyse(matrix, controls); }), "");
}

TEST(Kernels, FindTheSmallestBlocks) {
  for (unsigned seed = 1; seed <= 100; ++seed) {
    Random random(seed);
    const int n = 1 + random.below(7);
    std::vector<std::tuple<int, int, float>> entries;
    std::vector<std::vector<bool>> reaches(n, std::vector<bool>(n));
    for (int i = 0; i < n; ++i) {
      for (int j = 0; j < n; ++j) {
        // The diagonal is there in every case, so that each row can be matched with its own column
        // below. Elsewhere one place in four gets an entry.
        if (i != j && random.below(4) > 0) continue;
        entries.emplace_back(i + 1, j + 1, 1.0F);
        // An entry in row i and column j counts as a step from j to i.
        reaches[j][i] = true;
      }
    }
    const lu::Matrix matrix = matrixOf(leftSide(n, entries));
    // Extends the steps to paths of any length. The middle point k has to be the outermost loop:
    // when its turn comes, the paths through smaller points are complete.
    for (int k = 0; k < n; ++k) {
      for (int i = 0; i < n; ++i) {
        for (int j = 0; j < n; ++j) reaches[i][j] = reaches[i][j] || (reaches[i][k] && reaches[k][j]);
      }
    }
    std::vector<int> columnOf(n), columns, starts, blockOf(n);
    std::iota(columnOf.begin(), columnOf.end(), 0);
    lu::findBlocks(matrix, columnOf, columns, starts);
    ASSERT_EQ(columns.size(), static_cast<std::size_t>(n));
    for (std::size_t b = 0; b + 1 < starts.size(); ++b) {
      for (int p = starts[b]; p < starts[b + 1]; ++p) blockOf[columns[p]] = static_cast<int>(b);
    }
    for (int i = 0; i < n; ++i) {
      for (int j = 0; j < n; ++j) {
        // Two columns belong together exactly when each reaches the other, which makes the blocks
        // as small as possible. The line below checks their order: no entry may lie in a row of a
        // later block than its column.
        EXPECT_EQ(blockOf[i] == blockOf[j], reaches[i][j] && reaches[j][i]) << seed;
        EXPECT_TRUE(!reaches[j][i] || blockOf[i] <= blockOf[j]) << seed;
      }
    }
  }
}

TEST(Kernels, ScaleAwayFactorsOfRowsAndColumns) {
  Random random(2);
  LeftSide left = random.system(30, 30, 3);
  std::vector<float> rows(30), columns(30);
  for (int i = 0; i < 30; ++i) {
    // The factors run from e^-7.5 to e^-2.5 or from e^2.5 to e^7.5, so the products in the matrix
    // differ by many powers of ten although scaling can make all of them 1.
    rows[i] = std::exp(5 * random.value());
    columns[i] = std::exp(5 * random.value());
  }
  for (int k = 1; k <= left.value.size(); ++k)
    left.value(k) = rows[left.row(k) - 1] * columns[left.column(k) - 1];
  const lu::Matrix matrix = matrixOf(left);
  std::vector<float> r, c;
  lu::findScaling(matrix, r, c);
  for (int j = 0; j < 30; ++j) {
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      // The scaling comes as logarithms, so a perfect one makes the three terms cancel. The values
      // are products of positive factors, so their logarithm exists.
      EXPECT_NEAR(std::log(matrix.value[k]) + r[matrix.row[k]] + c[j], 0, 0.1);
    }
  }
}

/// Values so far apart that what is left without the first pair has no full diagonal any more.
TEST(Kernels, FindWhatIsSingularWhereTheRestLacksEntries) {
  const lu::Matrix matrix = matrixOf(leftSide(5, {{1, 1, -4e15F},
                                                  {5, 1, 0.03F},
                                                  {1, 2, -5e15F},
                                                  {3, 3, 4e-7F},
                                                  {2, 4, -5e-11F},
                                                  {3, 4, 2e4F},
                                                  {4, 4, 5e-11F},
                                                  {2, 5, -5e-11F},
                                                  {4, 5, 5e-11F},
                                                  {5, 5, -6e14F}}));
  // Row 2 is row 4 with the signs changed, so the rank is at most 4 however the very different
  // sizes are treated.
  const lu::Outcome deficiency = lu::findDeficiency(matrix, {});
  EXPECT_LT(deficiency.rank, 5);
  // Each pivot that is lacking must show as one row and one column, also when more than one is
  // found.
  EXPECT_EQ(deficiency.idleRows.size(), 5 - deficiency.rank);
  EXPECT_EQ(deficiency.idleColumns.size(), 5 - deficiency.rank);
}

}  // namespace
