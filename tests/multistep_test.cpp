// Steps and extrapolation on values that can be worked out by hand.

#include <gtest/gtest.h>

#include "multistep/calculation.h"
#include "multistep/extrapolation.h"
#include "multistep/subintervals.h"
#include "registry/rxinc1.h"
#include "support/run_position.h"
#include "support/settings.h"

using extrapolation::Calculations;
using extrapolation::Convergence;

namespace {

/// Y = X*X with X up by 100 or less percent: each step moves y by twice what x moves.
float square(Method method, int steps, float shock) {
  rxinc1::vcnam = Store<std::string>(1, "y");
  const std::vector<ResultVariable> variables{{1, 0, 1, Measure::Percent}};
  Calculation calculation(variables, method, steps);
  for (int pass = 1; pass <= calculation.passes(); ++pass) {
    // X starts at 100 and has moved by (pass - 1) * shock / steps before this pass, so the equal
    // step is restated as a percentage of the level reached. A shock of 100 in 2 steps gives 50,
    // then 33.33, and 25 if the method makes a third pass.
    const float x = 100 * shock / (100.0f * static_cast<float>(steps) + static_cast<float>(pass - 1) * shock);
    calculation.kgcbsl({{2 * x}});
  }
  return calculation.results()[0][0];
}

TEST(Multistep, MethodsAddUpTheirSteps) {
  EXPECT_FLOAT_EQ(square(Method::Euler, 2, 100), 233.3333f);
  EXPECT_FLOAT_EQ(square(Method::Midpoint, 2, 100), 266.6667f);
  // By hand, with y starting at 1 and changes of 100, 66.67 and 50 percent: y1 = 2, y2 = 1 + 2 *
  // 0.6667 * 2 = 3.6667, y3 = 2 + 2 * 0.5 * 3.6667 = 5.6667. Smoothing gives (y1 + 2 * y2 + y3) /
  // 4 = 3.75, which is +275 percent; Midpoint ends at y2 with +266.67.
  EXPECT_FLOAT_EQ(square(Method::Gragg, 2, 100), 275);
  EXPECT_FLOAT_EQ(square(Method::Gragg, 4, 100), 291.7857f);
  for (const Method method : {Method::Euler, Method::Midpoint, Method::Gragg}) {
    // Doubling X makes Y four times as large, so the exact result is 300; the first-order Euler
    // method needs the wider tolerance.
    EXPECT_NEAR(square(method, 1000, 100), 300, method == Method::Euler ? 0.3 : 0.001);
  }
}

TEST(Multistep, SubtotalsCompoundWithTheWholeShock) {
  const std::vector<ResultVariable> variables{{1, 0, 1, Measure::Percent}, {2, 1, 1, Measure::Change}};
  Calculation calculation(variables, Method::Euler, 2);
  calculation.kgcbsl({{10, 10}, {2, 2}});
  calculation.kgcbsl({{10, 10}, {3, 3}});
  EXPECT_FLOAT_EQ(calculation.results()[0][0], 21);
  // The second step's part counts at the level that the total reached in the first step: 2 + 3 *
  // 1.1 = 5.3. A plain change has no such level and gives 2 + 3 = 5.
  EXPECT_FLOAT_EQ(calculation.results()[1][0], 5.3f);
  EXPECT_FLOAT_EQ(calculation.results()[1][1], 5);

  Solution total{10, 10};
  kgcbs2(variables, total, {10, 10}, total);
  EXPECT_FLOAT_EQ(total[0], 21);
  EXPECT_FLOAT_EQ(total[1], 20);
}

TEST(Multistep, ThreeResultsAreExtrapolatedAndJudged) {
  struct Case {
    Calculations calculations;
    std::array<float, 3> results;
    Convergence convergence;
    int figures;
    double value;
  };
  using enum Convergence;
  // Three Euler runs of 1, 2 and 3 steps have the weights 0.5, -4 and 4.5; Gragg errors fall with
  // the square of the steps, so 2, 4 and 6 give 0.041667, -1.066667 and 2.025. The expected values
  // are these weighted sums, except that the last result counts for the converging and diverging
  // verdicts, and the mean of the three for MonotonicClose.
  const Calculations gragg{{2, 4, 6}, 3, Method::Gragg, 0}, euler{{1, 2, 3}, 3, Method::Euler, 0};
  for (const Case& c : std::initializer_list<Case>{
           {gragg, {275, 291.7857f, 296.0894f}, FairlyConfident, 2, 299.8013},  // X +100%
           {gragg, {20.97403f, 20.99345f, 20.99709f}, Confident, 5, 21.00001},  // X +10%
           // X -50%: no pattern, so the last counts
           {gragg, {-75, -74.64285f, -74.79076f}, OscillatingConverging, 2, -74.79076},
           {euler, {100, 101.2f, 101.82f}, FairlyConfident, 2, 103.39},
           {euler, {100, 101, 101.9f}, MonotonicConverging, 2, 101.9},
           {euler, {7, 7.00002f, 7.00006f}, MonotonicClose, 5, 7.0000267},
           {euler, {5e-6f, -3e-6f, 4e-6f}, NearlyZero, -1, 32.5e-6},
           {euler, {1, 2, 5}, MonotonicDiverging, 0, 5},
           {euler, {1e-9f, -1e-9f, 2e-9f}, Zero, -1, 1.35e-8},
           {euler, {7, 7, 7}, ExtrapolationsEqual, 6, 7}}) {
    const auto verdict = extrapolation::kgtds(c.calculations, c.results, false);
    EXPECT_EQ(verdict.convergence, c.convergence) << c.results[0];
    EXPECT_EQ(verdict.figures, c.figures) << c.results[0];
    EXPECT_NEAR(extrapolation::kgrex1(c.calculations, c.results, verdict.convergence), c.value,
                2e-6 * std::abs(c.value) + 1e-9);
  }
  EXPECT_NEAR(extrapolation::kgrex1({{2, 4}, 2, Method::Euler, 0}, 233.3333f, 260), 286.6667, 1e-3);
  EXPECT_NEAR(extrapolation::magnification(euler), 0.5 + 4 + 4.5, 1e-9);
}

TEST(Multistep, DebugSwitchesKeepTheExtrapolatedValue) {
  const Calculations euler{{1, 2, 3}, 3, Method::Euler, 0};
  const std::array results{1.0F, 2.0F, 5.0F};
  // Diverging results normally yield the last one, 5. Under switches 194 and 195 the weighted sum
  // is expected instead: 0.5 * 1 - 4 * 2 + 4.5 * 5 = 15.
  for (const auto& [debugSwitch, value] : {std::pair{0, 5.0}, {194, 15.0}, {195, 15.0}, {196, 5.0}}) {
    kgdebg::debg.reset();
    kgdebg::debg.set(debugSwitch);
    EXPECT_NEAR(extrapolation::kgrex1(euler, results, Convergence::MonotonicDiverging), value, 1e-9)
        << debugSwitch;
  }
}

/// What is left is a little longer than the shortest subinterval: to shorten it would leave next to nothing.
TEST(Multistep, AnAttemptThatCannotBeShorterIsTheLast) {
  setup::options.automatic.on = true;
  // Two subintervals are 0.5 long, which is a mere 0.0000003 above this limit, so the second
  // attempt has practically no room to shrink and must still reach the end exactly.
  setup::options.automatic.shortest = 0.4999997F;
  setup::options.subintervals = 2;
  for (const bool continues : {false, true}) {
    setup::options.automatic.continuesAtShortest = continues;
    kgpf1 = {};
    Subintervals subintervals;
    EXPECT_TRUE(subintervals.next());
    EXPECT_EQ(subintervals.kgacok({}), Decision::Accepted);
    EXPECT_TRUE(subintervals.next());
    EXPECT_EQ(kgpf1.done + kgpf1.length, 1);
    EXPECT_EQ(subintervals.isTakenAnyway(), continues);
    EXPECT_EQ(subintervals.kgacok({.finished = false}), Decision::Stop);  // without results
    EXPECT_EQ(subintervals.kgacok({.inRange = false}), continues ? Decision::Accepted : Decision::Stop);
  }
}

TEST(Multistep, GoodSubintervalsAreFollowedByLongerOnes) {
  setup::options.subintervals = 10;
  setup::options.automatic.on = setup::options.automatic.judgesSolution = true;
  setup::options.automatic.judgesData = false;
  // The first length is 0.1. A share of 100 percent against a demand of 80 lengthens it by 20
  // percent, a share of 90 by 10 percent, and a share that just meets the demand still by 2
  // percent.
  for (const auto& [percent, good, length] :
       {std::tuple{80.0F, 10, 0.12}, {80.0F, 9, 0.11}, {100.0F, 10, 0.102}}) {
    setup::options.automatic.percent = percent;
    kgpf1 = {};
    Subintervals subintervals;
    EXPECT_TRUE(subintervals.next());
    EXPECT_EQ(subintervals.kgacok({.data = {10}, .solution = {10 - good, 0, 0, 0, 0, 0, good}}),
              Decision::Accepted);
    EXPECT_NEAR(subintervals.length(), length, 1e-6) << percent << ' ' << good;
  }
}

TEST(Multistep, SummariesTellTheLeastAgreementOfAll) {
  AccuracyTally all, later;
  all.add({Convergence::Confident, 5, 6});
  later.add({Convergence::Confident, 2, 4});
  // The lower figure arrives through the merge, so adding a tally has to keep the minimum, 2,
  // rather than the figure already there.
  all.add(later);
  EXPECT_EQ(all.leastFigures[static_cast<std::size_t>(Convergence::Confident)], 2);
}

TEST(Multistep, FiguresOfAgreement) {
  EXPECT_EQ(extrapolation::kgnfa(1, 1.0000004f), 6);
  EXPECT_EQ(extrapolation::kgnfa(100, 100.4f), 3);
  EXPECT_EQ(extrapolation::kgnfa(2, 5), 0);
  EXPECT_EQ(extrapolation::kgnfa(5, 0), 0);
  EXPECT_EQ(extrapolation::kgnfa(1e30f, 1.0001e30f), 4);
}

}  // namespace
