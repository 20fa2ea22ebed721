// What a simulation leaves behind, on a market small enough to work out by hand: quantities x and prices p
// are given, values w follow, and a change d is left alone.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <fstream>
#include <random>

#include "closure/closure.h"
#include "closure/closure_from_solution.h"
#include "closure/shock_shares.h"
#include "eqsystem/sizes.h"
#include "multistep/range_test.h"
#include "multistep/solution_accuracy.h"
#include "multistep/updated_data.h"
#include "observed.h"
#include "read_model.h"
#include "registry/auxiliary_files.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "results/impossible_changes.h"
#include "results/shock_check.h"
#include "results/solution_file.h"
#include "results/wanted_results.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "solution_reader.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"
#include "tables.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const char* const market = R"(
Model MARKET;
File DATA;
Set COM (food, cloth, tools);
Coefficient (all,c,COM) VALUE(c) > -1.5;
Variable (all,c,COM) x(c) # quantity #;
Variable (all,c,COM) p(c) # price #;
Variable (change) d # surplus #;
Variable (all,c,COM) w(c) # value #;
Read VALUE from file DATA header "VAL";
Equation E_d d - SUM(c,COM, VALUE(c)*x(c)) = 0;
Equation E_p (all,c,COM) p(c) - x(c) = 0;
Backsolve E_w (all,c,COM) w(c) = x(c) + p(c);
Update (all,c,COM) VALUE(c) = VALUE(c)*w(c)/100;
)";
// Variables are numbered from 1 in the order the model declares them. A Solution is indexed from 0
// over all components in that same order: x at 0 to 2, p at 3 to 5, d at 6 and w at 7 to 9.
// Changing the declarations in the model shifts both.
enum : int { x = 1, p, d, w };

// The creation text serves three times in the fixture: it is written to the auxiliary files, given
// to their loader and set with the model, so all three agree.
const Model program{"market", "at 12:00:00 on 01-JAN-2020", {}, 0, 0, {}, {}, {}, {}, {}, {}};

/// Quantities up by 20, price of food down by 30.
class Results : public testing::Test {
 protected:
  // The order matters: the model text is translated into auxiliary files, these are loaded into
  // the global registries, and only then are the set size, the variables, the closure and the
  // shocks filled in. The registries are shared by the whole program, so tests that change them
  // rely on this constructor to put the market's values back.
  Results() {
    std::ofstream("market.model") << market;
    const std::string creation = program.creation;
    translation::writeAuxiliaryFiles(readModel({"market.model"}), "market", {creation, "market.model"});
    loadAuxiliaryFiles("market", creation);
    setModel(program);
    // COM has three elements. No data file is read here to say so, so the size is set by hand
    // before the sizes derived from it are needed.
    rxinc5::ssz(1) = 3;
    kgpreq();
    variables = resultVariables();
    closure::exogenous = Selection(condensedVariables());
    // All of x and only the first component of p are exogenous. This leaves 0, 2, 1 and 3
    // endogenous components of x, p, d and w, the counts that later tests expect. w is absent from
    // the condensed variables because it is backsolved.
    closure::exogenous.setAll(x);
    closure::exogenous.set(p, 1);
    closure::shocks = Shocks(condensedVariables());
    for (const Shock& shock : {Shock{x, 1, 20}, {x, 2, 20}, {x, 3, 20}, {p, 1, -30}})
      closure::shocks.add(shock);
  }

  std::vector<ResultVariable> variables;
};

/// The changes of all variables in one pass, for the whole shock and for quantities and prices alone.
SolutionParts solve(const ShockShare& share) {
  // No equations are solved: each pass takes its share of the two shocks, and the results follow
  // by hand. Adding q and f gives w only to first order, so many small passes or extrapolation are
  // needed to get near the exact product.
  const float quantity = passShare(Measure::Percent, 20, share),
              price = passShare(Measure::Percent, -30, share);
  const auto solution = [](float q, float f) { return Solution{q, q, q, f, 0, 0, 0, q + f, q, q}; };
  // Part 0 holds the effect of the whole shock, part 1 that of quantities and part 2 that of
  // prices. Within a pass the last two add up exactly to the first in the linear formula, which is
  // why the subtotals can be compared with the total later.
  return {solution(quantity, price), solution(quantity, 0), solution(0, price)};
}

struct Outcome {
  SolutionParts results;
  DataVersion data;  ///< updated from 100 for each good
};

/// A whole simulation, as the driver runs it.
Outcome simulate(const std::vector<ResultVariable>& variables, int subintervals, std::vector<int> steps) {
  // The run position is global and its fields serve as the loop counters below, so the functions
  // called inside the loops can see which subinterval, calculation and pass they are in. Clearing
  // it first drops what an earlier simulation left.
  kgpf1 = {};
  kgpf1.subintervals = subintervals;
  AccuracyPlan plan;
  plan.calculations.count = kgpf1.calculations = static_cast<int>(steps.size());
  std::ranges::copy(steps, plan.calculations.steps.begin());
  plan.followed = Selection(solutionVariables());
  plan.followed.setAll(w);
  // One object must live through all subintervals, because it gathers the accuracy of each for the
  // overall summary at the end.
  SolutionAccuracy accuracy(variables, plan);

  Outcome run;
  run.data.values.assign(1, std::vector<float>(3, 100));
  startingData = run.data;
  const double length = 1.0 / subintervals;
  for (kgpf1.subinterval = 1; kgpf1.subinterval <= subintervals; ++kgpf1.subinterval) {
    // Done and length are fractions of the whole simulation. With 4 subintervals the third starts
    // at 0.5 and has length 0.25.
    const double done = kgpf1.done = (kgpf1.subinterval - 1) * length;
    kgpf1.length = length;
    std::vector<SolutionParts> made;
    std::vector<DataVersion> data;
    for (kgpf1.calculation = 1; kgpf1.calculation <= kgpf1.calculations; ++kgpf1.calculation) {
      kgpf1.steps = steps[kgpf1.calculation - 1];
      Calculation calculation(variables, Method::Gragg, kgpf1.steps);
      // The calculation itself says how many passes it needs. The count is not taken from the
      // steps, since Gragg's method need not use one pass for each step.
      for (kgpf1.pass = 1; kgpf1.pass <= calculation.passes(); ++kgpf1.pass) {
        const SolutionParts pass = solve({done, length, kgpf1.pass, kgpf1.steps});
        accuracy.kgsmv(pass.front());
        calculation.kgcbsl(pass);
      }
      // The shocks are checked twice: here for each calculation against the share belonging to
      // this subinterval, and after extrapolation for the accumulated results against everything
      // done so far.
      kgcshs(variables, calculation.results().front(), {done, length});
      made.push_back(calculation.results());
      // Each calculation updates its own copy of the data from the start of the subinterval.
      // Working on run.data directly would make the second calculation start where the first
      // ended.
      data.push_back(run.data);
      // Components 7 to 9 are w for the three goods, so a result of -16 turns 100 into 84.
      for (std::size_t c = 0; c < 3; ++c) data.back().values(1)[c] *= 1 + made.back()[0][7 + c] / 100;
    }
    // The earlier results are passed in and replaced by the accumulated ones, so each subinterval
    // builds on the last.
    run.results = accuracy.kgpext(made, run.results);
    const ExtrapolatedData updated = kgudex(plan.calculations, data);
    run.data = updated.data;
    accuracy.judgeSubinterval(updated.accuracy);
    kgcshs(variables, run.results.front(), {0, done + length});
    // This closes the subinterval and comes after its results and data have been judged.
    accuracy.kgcrmv();
  }
  accuracy.kgwoas();
  accuracy.kgwmve();
  // The accumulated shocks carry rounding. After this step the exogenous results equal the shocks,
  // which is why the tests can compare them with 20 and -30 exactly. The two calls after it turn
  // problems gathered during the run into a failure.
  takeExactShocks(variables, run.results.front());
  reportShockCheck();
  refuseLowAccuracy();
  return run;
}

// The permitted error shrinks with more steps or more subintervals: 2e-3 for 2, 4, 6 steps in one
// subinterval, but 1e-4 for the same steps in four. Value of tools has a tight limit throughout,
// because its price stands still and only the quantity shock of 20 acts on it, giving 120.
TEST_F(Results, AgreeWhateverTheStepsAndSubintervals) {
  struct Case {
    int subintervals;
    std::vector<int> steps;
    double error;
  };
  for (const Case& c :
       {Case{1, {2, 4, 6}, 2e-3}, {1, {8, 10, 12}, 1e-4}, {4, {2, 4, 6}, 1e-4}, {4, {2, 4}, 1e-3}}) {
    const Outcome run = simulate(variables, c.subintervals, c.steps);
    const Solution &whole = run.results[0], &quantities = run.results[1], &prices = run.results[2];
    EXPECT_EQ(whole[0], 20);
    EXPECT_EQ(whole[3], -30);
    EXPECT_NEAR(whole[7], 100 * (1.2 * 0.7 - 1), c.error) << c.subintervals << " " << c.steps[0];
    EXPECT_NEAR(run.data.values(1)[0], 84, c.error);
    EXPECT_NEAR(run.data.values(1)[2], 120, 1e-4);
    // Subtotals are extrapolated too, yet must still add up to the total, far more closely than
    // the total itself comes to -16.
    EXPECT_NEAR(quantities[7] + prices[7], whole[7], 1e-5) << c.subintervals << " " << c.steps[0];
  }
}
TEST_F(Results, SolutionFileTellsWhatWasSimulatedAndWhatCameOut) {
  Outcome outcome = simulate(variables, 1, {2, 4, 6});
  // These two lines give p a level of 2.5 before the simulation. Food falls by 30 percent, so its
  // level afterwards is 2.5 * 0.7 = 1.75, while the other two prices stay at 2.5.
  rxinc1::vclev(p) = -1;
  rxinc1::vclevc(p) = "2.5";
  Levels levels = kgorlv(variables);
  kgfnlv(variables, outcome.results.front(), levels);
  Selection retained(solutionVariables()), prices(condensedVariables());
  // p(food) is left out, so it must read back as missing, unlike the two retained prices, which
  // read back as 0.
  retained.set(p, 2), retained.set(p, 3), retained.setAll(w);
  prices.set(p, 1);
  const std::vector<Subtotal> subtotals{{"all shocks", closure::shocks.components()}, {"prices", prices}};
  SolutionFile file("market.sl4");
  const SimulationMethod method{Method::Gragg, {2, 4, 6}};
  // Constructing the object leaves nothing under the final name; the file appears there only
  // through write.
  EXPECT_FALSE(std::filesystem::exists("market.sl4"));
  file.write({variables,
              method,
              {"A test"},
              retained,
              outcome.results.front(),
              subtotalResults(subtotals, outcome.results),
              &levels});

  SolutionReader reader("market.sl4");
  EXPECT_NEAR(*reader.results("w")[0], -16, 2e-3);
  EXPECT_EQ(reader.results("w")[2], outcome.results[0][9]);
  // The second subtotal covers the price shocks, so its w(food) is that of part 2 of the results.
  EXPECT_EQ(reader.results("w", "002S")[0], outcome.results[2][7]);
  EXPECT_THAT(reader.results("p"), ElementsAre(std::nullopt, 0, 0));  // one isn't retained
  EXPECT_THAT(reader.shocks("x"), ElementsAre(20, 20, 20));
  EXPECT_THAT(reader.shocks("p"), ElementsAre(-30, std::nullopt, std::nullopt));
  har::Reader& in = reader.file();
  EXPECT_THAT(in.integers("OREX").values, ElementsAre(3, 1, 0, 0));
  EXPECT_THAT(in.integers("ORND").values, ElementsAre(0, 2, 1, 3));
  // These are positions, counted from 1, of each variable's first value among those retained, with
  // 0 for a variable that has none. Two values of p take places 1 and 2, so w starts at 3. The
  // shocks are placed likewise: three for x, then p at 4.
  EXPECT_THAT(in.integers("PCUM").values, ElementsAre(0, 1, 0, 3));
  EXPECT_THAT(in.integers("PSHK").values, ElementsAre(1, 4, 0, 0));
  EXPECT_THAT(in.integers("001C").values, ElementsAre(3, 1, 0, 0));
  EXPECT_THAT(in.integers("002C").values, ElementsAre(0, 1, 0, 0));
  EXPECT_THAT(in.integers("002L").values, ElementsAre(1));
  EXPECT_THAT(in.integers("STNL").values, ElementsAre(1, 1));
  EXPECT_THAT(in.texts("STDS"), ElementsAre("all shocks", "prices"));
  EXPECT_THAT(in.texts("VCTP"), ElementsAre("p", "p", "c", "p"));
  EXPECT_THAT(in.texts("LVOK"), ElementsAre("n", "y", "n", "n"));
  EXPECT_THAT(in.reals("LEVA").values, ElementsAre(1.75, 2.5, 2.5));
  EXPECT_THAT(in.texts("ACSV").front(), HasSubstr("SUMMARY OF CONVERGENCE RESULTS"));
  // The header must be among the first six, not merely somewhere in the file.
  const auto headers = std::span(in.headers()).first(6);
  EXPECT_TRUE(std::ranges::any_of(headers, [](const har::Header& header) { return header.name == "XXWT"; }));

  EXPECT_EQ(rdensl("market.sl4").lists().counts, closure::exogenous.lists().counts);
  // A solution belongs to its model: once a variable's name differs from the one stored, taking
  // the closure from the file must fail.
  rxinc1::vcnam(p) = "price";
  EXPECT_THROW(rdensl("market.sl4"), Failure);
}

TEST_F(Results, AccuracyFileShowsEachComponent) {
  const extrapolation::Calculations gragg{{2, 4, 6}, 3, Method::Gragg, 0};
  kgpf1.subinterval = 1;
  AccuracyFile file("market.xac", gragg);
  file.beginPart(0, false);
  file.beginVariable(w);
  // The differences shrink from 0.01942 to 0.00364 and keep their sign, which is the steady
  // approach reported as CX.
  const std::array results{20.97403f, 20.99345f, 20.99709f};
  file.component("w(food)", results, 21.00001f, extrapolation::kgtds(gragg, results, true), true);
  // A long name takes a line of its own so that the numbers stay in their columns. The value is
  // too small for fixed decimals and is shown with an exponent, and a figure count of -1 prints
  // nothing after C0.
  file.component("a name too long for its column", results, 2.1e-9f,
                 {extrapolation::Convergence::Zero, -1, 6}, false);
  file.close();
  const std::string text = contentOf("market.xac");
  EXPECT_THAT(text, HasSubstr("\n   2-step,  4-step,  6-step  and extrapolated results.\n"));
  EXPECT_THAT(text, HasSubstr("\n  Gragg's Method.\n"));
  EXPECT_THAT(text,
              HasSubstr("\n  -->  Variable w(COM) value\n"
                        " w(food)                       20.9740         20.9935         20.9971         "
                        "21.0000     CX  5 L6\n a name too long for its column\n"));
  EXPECT_THAT(text, HasSubstr("    2.100000E-09 C0\n"));
}

TEST_F(Results, ZeroHasNoFigures) {
  AccuracyTally overall;
  // The component carries 6 figures, yet the line must end after the count, because a result of
  // zero is not described by figures.
  overall.add({extrapolation::Convergence::Zero, 6, 6});  // over several subintervals
  EXPECT_THAT(shownBy([&] { kgwexs(overall, false); }), HasSubstr("result is zero                   1\n"));
}

TEST_F(Results, FacesFollowTheFigures) {
  struct Case {
    AccuracyTally::Figures figures;
    int face;
  };
  // Each array counts components by accurate figures, from 0 to 6. All at 6 gives the best face,
  // 10; a mixture of 3 at none and 17 at one gives 1; with nothing counted there is no face, shown
  // by -1.
  for (const Case& c : {Case{{0, 0, 0, 0, 0, 0, 7}, 10},
                        {{0, 0, 0, 0, 7, 0, 0}, 5},
                        {{0, 0, 0, 7, 0, 0, 0}, 3},
                        {{3, 17, 0, 0, 0, 0, 0}, 1},
                        {{}, -1}}) {
    EXPECT_EQ(faceNumber(c.figures), c.face);
  }
  kgpf1.subintervals = 2;
  kgpf1.subinterval = 1;
  const AccuracyTally::Figures good{0, 0, 0, 0, 0, 0, 1}, bad{0, 0, 0, 1, 0, 0, 0};
  // Poor accuracy before the last subinterval stops the run at once, and the call that follows
  // shows that nothing is held over. In the last subinterval kgface only remembers it, and
  // refuseLowAccuracy fails later. The poor tally is given once as each argument, so either is
  // enough.
  EXPECT_THROW(kgface(good, bad, false), Failure);
  refuseLowAccuracy();
  kgpf1.subinterval = 2;
  kgface(bad, good, false);  // the last one: all files are written first
  EXPECT_THROW(refuseLowAccuracy(), Failure);
}

TEST_F(Results, ShocksMustComeOut) {
  struct Case {
    float shock, result;
    bool right;
  };
  closure::exogenous = Selection(condensedVariables());
  closure::exogenous.set(d, 1);
  int wrong = 0;
  // The allowance is about one percent of the shock: -5 may come out as -5.04 but not as -5.06.
  // Tiny shocks get a small absolute allowance, so 1e-4 may double but not quadruple. A component
  // without a shock gets none, and NaN is always wrong.
  for (const Case& c : {Case{1, 1.005f, true},
                        {1, 1.02f, false},
                        {-5, -5.04f, true},
                        {-5, -5.06f, false},
                        {1e-4f, 2e-4f, true},
                        {1e-4f, 4e-4f, false},
                        {1, NAN, false},
                        {0, 1e-9f, false}}) {
    closure::shocks = Shocks(condensedVariables());
    if (c.shock != 0) closure::shocks.add({d, 1, c.shock});
    Solution result(10);
    result[6] = c.result;
    EXPECT_EQ(shownBy([&] { kgcshs(variables, result, {}); }).empty(), c.right) << c.shock << " " << c.result;
    wrong += !c.right;
  }
  EXPECT_EQ(wrong, 5);
  // The checks above only print a message and remember the problem; the failure comes here.
  EXPECT_THROW(reportShockCheck(), Failure);
}

TEST_F(Results, ComponentsThatRunAwayAreReported) {
  kgpf1 = {};
  kgpf1.subintervals = 4;
  AccuracyPlan plan{{{1, 2, 3}, 3, Method::Euler, 0}, Selection(solutionVariables())};
  plan.followed.setAll(w);
  SolutionAccuracy accuracy(variables, plan);
  kgpf1.calculation = 1;
  kgpf1.steps = 4;
  kgpf1.length = 0.25;
  SolutionParts before;
  struct Subinterval {
    std::array<float, 4> moves;    ///< in the passes
    std::array<float, 3> results;  ///< of the calculations
  };
  const std::string told = shownBy([&] {
    // The last move, 14.5, is made in one of 4 steps of one of 4 subintervals. At that pace the
    // whole simulation would move by 14.5 * 16 = 232, the number reported.
    for (const auto& [moves, results] : {Subinterval{{0.125, 0.25, 0.5, 1.125}, {2, 2, 2}},
                                         {{1, 1, 1, 1}, {4, 4, 4}},
                                         {{0, 0, 0, 14.5}, {1, -9, 15}}}) {
      ++kgpf1.subinterval;
      kgpf1.pass = 0;
      Solution pass(10, 1);
      for (const float move : moves) {
        ++kgpf1.pass;
        pass[8] = move;
        accuracy.kgsmv(pass);
      }
      std::vector<SolutionParts> made(3, SolutionParts(1, Solution(10, 1)));
      for (std::size_t k = 0; k < 3; ++k) made[k][0][8] = results[k];
      before = accuracy.kgpext(made, before);
      accuracy.kgcrmv();
      kgpf1.done += kgpf1.length;
    }
    accuracy.kgwmve();
  });
  EXPECT_THAT(told, HasSubstr("%%Convergence problem with w(cloth)."));
  EXPECT_THAT(told, HasSubstr("[This subinterval moved by 232.00000. Previous average is 10.666667.]"));
  EXPECT_THAT(told, HasSubstr(" %% w(cloth) in subinterval number 3."));
  // Every component but w(cloth) changes by 1 percent in each of three subintervals. Percentage
  // changes compound, so the result is 100 * (1.01^3 - 1) = 3.0301 and not 3.
  EXPECT_NEAR(before[0][7], 3.0301, 1e-5);
}

/// What the overall summary says of a value follows from what each subinterval says of it.
TEST_F(Results, OverallAccuracyIsThatOfAllSubintervals) {
  using Triple = std::array<float, 3>;
  // Each triple holds one component's results from the calculations with 1, 2 and 3 steps. The
  // sets differ in whether they stand still, stay next to zero, or move by shrinking or growing
  // amounts.
  const Triple same{7, 7, 7}, zero{1e-9f, -1e-9f, 2e-9f}, nearlyZero{5e-6f, -3e-6f, 4e-6f},
      close{7, 7.00002f, 7.00006f}, small{9e-5f, 2e-5f, 8e-5f}, fair{100, 101.2f, 101.82f},
      vague{100, 101, 101.9f};
  struct Case {
    Triple first, second;
    std::string letters, figures;  ///< the least
    int levelsFigures;
  };
  for (const Case& c : {Case{same, same, "XMA", "6", 6},
                        {same, zero, "CX ", "6", 6},
                        {nearlyZero, same, "FCX", "6", 6},
                        {zero, zero, "C0 ", "", 6},
                        {close, same, "FCX", "5", 4},
                        {small, close, "OVC", "0", 4},
                        {fair, vague, "MC?", "2", 2},
                        {vague, zero, "MC?", "2", 2}}) {
    kgpf1 = {};
    kgpf1.subintervals = 2;
    AccuracyPlan plan{{{1, 2, 3}, 3, Method::Euler, 0}, Selection(solutionVariables())};
    // Only d is followed, so each summary describes a single component and the expected counts are
    // 1.
    plan.followed.set(d, 1);
    SolutionAccuracy accuracy(variables, plan);
    SolutionParts results;
    const std::string told = shownBy([&] {
      for (const Triple& triple : {c.first, c.second}) {
        ++kgpf1.subinterval;
        std::vector<SolutionParts> made(3, SolutionParts(1, Solution(10)));
        for (std::size_t k = 0; k < 3; ++k) made[k][0][6] = triple[k];
        results = accuracy.kgpext(made, results);
        accuracy.kgcrmv();
      }
      accuracy.kgwoas();
    });
    // Each subinterval prints its own summary as well, so the search starts at the overall one.
    // For the same reason the levels table is looked up from the end of the text.
    std::istringstream summary(told.substr(told.find("FOR OVERALL RESULTS")));
    std::string line;
    while (std::getline(summary, line) && line.find(c.letters + "  ") == std::string::npos) continue;
    EXPECT_TRUE(line.ends_with(c.figures.empty() ? "  1" : " 1         " + c.figures)) << c.letters << told;
    EXPECT_THAT(told.substr(told.rfind("Below are for levels values")),
                HasSubstr(filled("  1 results are judged accurate to {} figures.", c.levelsFigures)));
  }
}

TEST_F(Results, FallsOfMoreThanEverythingAreTold) {
  // A fall of exactly 100 percent leaves nothing and is possible; only a larger one is told.
  for (const float change : {-100.0F, -101.0F}) {
    const std::string told = shownBy([&] { tellImpossibleChanges(variables, Solution(10, change)); });
    EXPECT_EQ(told.empty(), change == -100) << told;
  }
}

TEST_F(Results, CommandFileChoosesResultsAndSubtotals) {
  struct Case {
    std::string statements;
    std::vector<int> retained, followed;  ///< components of x, p, d and w
  };
  const auto wanted = [](const std::string& statements) {
    std::ofstream("market.cmf") << statements;
    // The statements are global, so they are emptied to let each case see only its own.
    ovcm::statements.clear();
    kgrcmf("market.cmf");
    return kgssim(3);
  };
  // Without a statement, all endogenous components are chosen. Statements of one kind add up, as
  // for x and d in the third case. The word endogenous limits the choice, so (COM) yields 2
  // components of p and none of x, while %all without it includes the exogenous ones.
  for (const Case& c :
       {Case{"", {0, 2, 1, 3}, {0, 2, 1, 3}},
        {"cumulatively-retained endogenous ;", {0, 0, 0, 0}, {0, 2, 1, 3}},
        {"cumulatively-retained endogenous w 1-2 p(\"tools\") ;\nXAC-retained x ;\nXAC-retained d ;",
         {0, 1, 0, 2},
         {3, 0, 1, 0}},
        {"cum endogenous d %None (COM) %MACRO ;\nXAC %all ;", {0, 2, 1, 3}, {3, 3, 1, 3}}}) {
    const WantedResults results = wanted(c.statements);
    EXPECT_EQ(results.retained.lists().counts, c.retained) << c.statements;
    EXPECT_EQ(results.followed.lists().counts, c.followed) << c.statements;
  }
  // In turn: a variable named twice, one without endogenous components, a shortened keyword that
  // is not accepted, and a pair of sets over which no variable is defined.
  for (const char* wrong :
       {"cum endogenous w w 1 ;", "cum endogenous x ;", "XAC %mac ;", "XAC (COM,COM) ;"}) {
    EXPECT_THROW(wanted(wrong), Failure) << wrong;
  }

  wanted(
      "subtotal p = what prices do ;\nverbal description =\nTwo\nlines ;\nsubtotal x 1,3 = some quantities "
      ";");
  const std::vector<Subtotal> subtotals = uxuist();
  ASSERT_EQ(subtotals.size(), 2u);
  EXPECT_EQ(subtotals[0].description, "what prices do");
  // The statement names all of p, but only its shocked component remains in the subtotal.
  EXPECT_THAT(subtotals[0].components.lists().counts, ElementsAre(0, 1, 0));
  EXPECT_THAT(subtotals[1].components.lists().components, ElementsAre(1, 3));
  closure::shocks = Shocks(closure::shocks.components().variables());
  EXPECT_EQ(uxuist()[1].components.total(), 0);  // without shocks they have no part in it
  ovcm::commandFile = "market.cmf";
  kgpf1.subintervals = 4;
  EXPECT_THAT(uxvdcf({Method::Euler, {3, 5}}),
              ElementsAre("Two", "lines", "[Solution method is euler. Steps = 3,5. 4 subintervals.]",
                          "[CMF file: market.cmf]"));
}
TEST_F(Results, ValuesAreTestedAgainstTheirRange) {
  EXPECT_EQ(rxinc1::csbound(1), "GT -1.5");
  // The values touch the bounds exactly: the smallest is -1.5 and the largest 3, so GT and LT
  // refuse what GE and LE accept. Warn accepts the value but still counts it, while Ignore does
  // neither. One value fails in each of the three refused cases and in the Warn case, which makes
  // the 4 warnings.
  for (const auto& [severity, bound, accepted] : {std::tuple{Severity::Fatal, "GT -1.5", false},
                                                  {Severity::Fatal, "GE -1.5", true},
                                                  {Severity::Warn, "GT -1.5", true},
                                                  {Severity::Ignore, "GT -1.5", true},
                                                  {Severity::Fatal, "LE 0", false},
                                                  {Severity::Fatal, "LT 3", false},
                                                  {Severity::Fatal, "LE 3", true}}) {
    setup::options.extrapolatedOutOfRange = severity;
    rxinc1::csbound(1) = bound;
    EXPECT_EQ(kgcuv(1, std::vector<float>{0, -1.5f, 3}, Tested::Extrapolated), accepted) << bound;
  }
  EXPECT_THAT(shownBy(kgerwa), HasSubstr("There have been 4 range-check warnings"));

  // The loop leaves the first bound at LE 3, which the value 4 breaks. The second coefficient has
  // no range and must not turn that verdict back into a good one.
  rxinc1::csnam.push_back("");  // one without a range follows
  rxinc1::csrange.push_back(false);
  setup::options.extrapolatedOutOfRange = Severity::Fatal;
  DataVersion data;
  data.values.assign(2, {0, 1, 4});
  startingData = data;
  EXPECT_FALSE(kgudex({{1, 2}, 2, Method::Euler, 0}, std::vector(2, data)).inRange);
}
/// The second good was all but gone, and is now less than nothing.
TEST_F(Results, OnlyRoundingSeparatesAValueFromItsBoundAtTheEnd) {
  rxinc1::csbound(1) = "GE 0";
  startingData.values.assign(1, {5, 1e-6f, 5});
  kgpf1 = {.subinterval = 1, .pass = 6, .steps = 6, .passes = 6};
  // Only at the end of the simulation, when length reaches 1, is a value moved to its bound, and
  // only if the overshoot is tiny beside the starting value. -1e-6 is tiny beside 5, but not
  // beside 1e-6; -1e-4 is too much even beside 5.
  for (const auto& [length, first] : {std::pair{0.5, -1e-6f}, {1.0, 0.0f}}) {
    kgpf1.length = length;
    std::vector<float> values{-1e-6f, -1e-6f, -1e-4f};
    putOnBound(1, values);
    EXPECT_THAT(values, ElementsAre(first, -1e-6f, -1e-4f));
  }
  // The allowance grows with the number of subintervals, as rounding builds up: now -1e-4 is put
  // on the bound, while -1e-2 still is not.
  kgpf1.subinterval = 1'000'000;
  std::vector<float> values{-1e-4f, -1e-6f, -1e-2f};
  putOnBound(1, values);
  EXPECT_THAT(values, ElementsAre(0, -1e-6f, -1e-2f));
}
TEST_F(Results, SubtotalsAddUpWhereResultsShowNoPattern) {
  kgpf1 = {};
  AccuracyPlan plan{{{2, 4, 6}, 3, Method::Gragg, 0}, Selection(solutionVariables())};
  SolutionAccuracy accuracy(variables, plan);
  struct Case {
    std::array<float, 3> first, second;
  };
  // In the first case the sums are -65, -63.6 and -63.6, and the first part moves up and then
  // back. In the second, two parts of about 10 cancel almost completely. Extrapolating each part
  // on its own terms could then break the sum.
  for (const Case& c :
       {Case{{-75, -74.6f, -74.8f}, {10, 11, 11.2f}},        // no pattern in the first, nor in the sum
        {{10, 10.4f, 10.5f}, {-10, -10.4f, -10.49995f}}}) {  // the sum is next to nothing
    std::vector<SolutionParts> made(3, SolutionParts(3, Solution(10)));
    for (std::size_t k = 0; k < 3; ++k) {
      made[k][1][7] = c.first[k];
      made[k][2][7] = c.second[k];
      made[k][0][7] = c.first[k] + c.second[k];
    }
    const SolutionParts results = accuracy.kgpext(made, {});
    EXPECT_NEAR(results[1][7] + results[2][7], results[0][7], 2e-4);
    // Agreement of the sum alone could be had by taking the middle calculation as it stands, so
    // the second part must also lie beyond it.
    EXPECT_GT(std::abs(results[2][7]), std::abs(c.second[1]));  // further than the coarser calculations
  }
}

}  // namespace
