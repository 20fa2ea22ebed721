// Quotas, price bands and minimum wages that bind or don't, against what the levels must be in the end.

#include <algorithm>
#include <array>
#include <cmath>

#include "run_test.h"
#include "support/messages.h"

namespace {

// Runs the quota model with many methods and holds the results against levels worked out directly.
// Spending starts at 100 for each good, and what is spent beyond the quota turns into rent.
class Quota : public RunTest {
 protected:
  /// By how many percent spending on the goods changes. At first tea and cloth are below their quotas, steel
  /// and cars at them; wine just reaches its quota.
  using Spending = std::array<double, 5>;
  // Puts the closure, both shocks and further instructions into one text. Elements that a caller
  // leaves out of spending are zero, so four numbers leave wine's spending unchanged. The limits
  // change by one percentage for every good.
  static std::string commands(const Spending& spending, double limits, const std::string& more) {
    return filled(
        "exogenous p_SPENT p_PRICE p_LIMIT $del_Newton ;\nrest endogenous ;\nverbal description = Quotas;\n"
        "shock p_SPENT = {} {} {} {} {} ;\nshock p_LIMIT = uniform {} ;\n{}",
        spending[0], spending[1], spending[2], spending[3], spending[4], limits, more);
  }

  // Works out imports and rents from the levels alone, without regard to method or steps, so one
  // truth serves for every way of solving.
  static void expectTruth(SolutionReader& solution, const Spending& spending, double limits,
                          const std::string& run) {
    const std::vector<float> imports = solution.changes("p_IMPORTS"), rents = solution.changes("p_RENT");
    constexpr Spending limitsBefore{120, 120, 80, 80, 100};
    for (std::size_t g = 0; g < spending.size(); ++g) {
      // Imports are the lesser of spending and quota, before and after. Tea with 50% more spending
      // and a quota of 120 sells 120 of 150, so imports rise by 20%.
      const double before = std::min(limitsBefore[g], 100.0), limit = limitsBefore[g] * (1 + limits / 100),
                   spent = 100 + spending[g], sold = std::min(spent, limit);
      EXPECT_NEAR(imports[g], 100 * (sold / before - 1), 2e-3) << run << g;
      // Rent is spending divided by imports, compared with the same ratio before. For tea it goes
      // from 1 to 150 / 120, a rise of 25%; for cars with 40% less spending it goes from 100 / 80
      // to 1, a fall of 20%.
      EXPECT_NEAR(rents[g], 100 * (spent / sold / (100 / before) - 1), 2e-3) << run << g;
    }
  }
};

TEST_F(Quota, BindsWhenImportsReachIt) {
  const std::string gragg = "method = gragg ;\nsteps = 4 8 12 ;\n";
  // Every case gives the spending by good, the change of the limits and the instructions for
  // solving. The expected levels follow from the first two, so a case can be added without working
  // out results by hand.
  for (const auto& [spending, limits, how] : std::initializer_list<std::tuple<Spending, double, std::string>>{
           {{50, 10, -10, -40}, 0, gragg},  // starts to bind, never binds, always binds, stops binding
           {{50, 10, -10, -40}, 5, gragg + "subintervals = 3 ;\n"},
           {{50, 10, -10, -40},
            5,
            "method = euler ;\nsteps = 10 20 30 ;\nsubintervals = 2 ;\ndebug options = 43 ;\n"},
           {{90, 25, 30, -21}, 10, gragg + "automatic accuracy = yes ;\n"},
           // The first approximate run is broken off on its second step, and begins anew.
           {{90, 25, 30, -21}, 10, gragg + "automatic accuracy = yes ;\ndebug options = 46 ;\n"},
           {{21, 19, -19, -30}, -1, gragg + "complementarity steps_approx_run = 1 ;\n"},
           {{50, 10, -10, -40}, 0, "method = midpoint ;\nsteps = 20 30 40 ;\n"},
           {{50, 10, -10, -40}, 0, "method = newton ;\nsteps = 1 ;\n"},
           {{50, 10, -10, -40}, 0, gragg + "complementarity redo_steps = no ;\n"},
           {{50, 10, -10, -40}, 0, "method = euler ;\nsteps = 10 ;\ncomplementarity do_acc_run = no ;\n"},
           // Two states change in one step.
           {{50, 30, -10, -40}, 0, "method = euler ;\nsteps = 1 ;\ncomplementarity do_acc_run = no ;\n"},
           {{50, 10, -10, -40}, 0, "method = newton ;\nsteps = 1 ;\ncomplementarity do_acc_run = no ;\n"},
           {{0, 0, 0, 0}, 1, gragg},
           {{20, -31, 51, -59, 79},
            22,
            "method = midpoint ;\nsteps = 20 30 40 ;\ncomplementarity tolerance = 0 ;\n"},
           {{50, 10, -10, -40, -30}, -20, gragg},
           // States change in corrections too, and no shock closes the gaps.
           {{-9, -9, 16, -14}, 28, "method = newton ;\nsteps = 1 ;\nauto_shocks = no ;\n"},
           {{50, 10, -10, -40},
            0,
            "method = newton ;\nsteps = 1 ;\ncomplementarity do_acc_run = no ;\n"
            "complementarity approx_as_subtot = yes ;\n"}}) {
    SolutionReader solution = simulate(QUOTA, commands(spending, limits, how));
    expectTruth(solution, spending, limits, how);
    // A run can reach the right levels and still have complained on the way, so its log is
    // searched too.
    EXPECT_THAT(contentOf("run.out"), testing::Not(testing::HasSubstr("fatal error"))) << how;
  }
}

TEST_F(Quota, DebugSwitchesFollowAndChangeTheApproximateRun) {
  const std::string usual = commands({50, 10, -10, -40}, 0, "method = gragg ;\nsteps = 2 4 6 ;\n");
  // The same simulation without a switch is the control: a text that was there anyway would prove
  // nothing.
  const std::string without = run(QUOTA, "run", usual).told;
  // Each switch must turn its text on or off, so the flag holds with the switch and its opposite
  // without. Number 182 is the one that silences something.
  for (const auto& [number, text, isTold] : {std::tuple{131, "Cumulative solution, after this step.", true},
                                             {132, "Cumulative solution, after approx run.", true},
                                             {182, "(Redoing this step", false},
                                             {188, "[CPSLEN=", true}}) {
    const Ending ending = run(QUOTA, "run", usual + filled("debug options = {} ;\n", number));
    EXPECT_EQ(ending.status, 0) << number;
    EXPECT_EQ(ending.told.find(text) != std::string::npos, isTold) << number;
    EXPECT_EQ(without.find(text) != std::string::npos, !isTold) << number;
  }
  // Newton's method corrects after its step, and the accuracy file must show the second correction
  // of that step.
  simulate(QUOTA, commands({50, 10, -10, -40}, 0,
                           "method = newton ;\nsteps = 1 ;\nextrapolation accuracy file = yes ;\n"
                           "debug options = 1 ;\n"));
  EXPECT_THAT(contentOf("run.xac"), testing::HasSubstr("KSTEP =   1 NSTEP =   1 CORRECTION =   2"));
}

/// Only the first step of the accurate run serves further calculations.
TEST_F(Quota, TheApproximateRunIsASingleCalculation) {
  const std::string told = run(QUOTA, "run", commands({50, 10, -10, -40}, 0, "steps = 2 4 6 ;\n")).told;
  const std::size_t further = told.find("(Second cumulative solution obtained.)");
  EXPECT_LT(told.find("===> Beginning accurate complementarity calculation."), further);
  // If the message were missing, find would give the largest number and the comparison above would
  // pass, so its presence is checked as well.
  EXPECT_NE(further, std::string::npos);
}

TEST_F(Quota, StatesAndSubtotalsAreKept) {
  const Spending spending{50, 10, -10, -40};
  // Two subtotals are asked for, but three come back: 001S holds the approximate run, and the two
  // named ones follow it as 002S and 003S.
  SolutionReader solution =
      simulate(QUOTA, commands(spending, 5,
                               "method = gragg ;\nsteps = 2 4 6 ;\nsubintervals = 2 ;\nslc file = yes ;\n"
                               "complementarity steps_approx_run = 50 ;\n"
                               "subtotal p_SPENT = spending ;\nsubtotal p_LIMIT = limits ;\n"));
  const auto whole = solution.results("p_RENT"), approximate = solution.results("p_RENT", "001S"),
             bySpending = solution.results("p_RENT", "002S"), byLimits = solution.results("p_RENT", "003S");
  for (std::size_t g = 0; g < 4; ++g) {
    // The approximate run takes Euler steps, so even with 50 of them it is only expected to come
    // within half a percentage point of the accurate one.
    EXPECT_NEAR(*approximate[g], *whole[g], 0.5);
    // These subtotals belong to the approximate run, so they add up to its result and not to the
    // final one.
    EXPECT_NEAR(*bySpending[g] + *byLimits[g], *approximate[g], 1e-3);
  }
  har::Reader coefficients("run.slc");
  const std::vector<float> states = coefficients.reals("C001").values;
  // The first ten values are the states of the five goods before and then after, where 1 is below
  // the quota and 2 at it. Tea goes from 1 to 2 and cars from 2 to 1; wine does so too, as its
  // limit rises by 5% while its spending stays.
  EXPECT_THAT(std::vector(states.begin(), states.begin() + 10),
              testing::ElementsAre(1, 1, 2, 2, 2, 2, 1, 2, 1, 1));
  EXPECT_THAT(coefficients.find("C001")->arguments[1].elements,
              testing::ElementsAre("STATE-PRE", "STATE-POST", "VAR-PRE", "VAR-POST", "EXP-PRE", "EXP-POST",
                                   "LB-PRE", "LB-POST"));
}

TEST_F(Quota, AClosureNeedsNoSimulation) {
  // One closure comes with shocks and the other without, and both must be accepted, since nothing
  // is simulated.
  const std::string
      shocked = commands({50, 10, -10, -40}, 0, "simulation = no ;\n"),
      alone = "exogenous p_SPENT p_PRICE p_LIMIT $del_Newton ;\nrest endogenous ;\nsimulation = no ;\n";
  for (const std::string& closure : {shocked, alone}) {
    const Ending ending = run(QUOTA, "run", closure);
    EXPECT_EQ(ending.status, 0) << ending.told;
    EXPECT_THAT(ending.told, testing::HasSubstr("(Completed specifying a closure.)"));
  }
}

/// Without an approximate run the user's closure can hold states itself.
TEST_F(Quota, StatesCanBeHeldByTheClosure) {
  // No good changes sides here: tea and cloth spend 110 below quotas of 120, while steel, cars and
  // wine spend more than quotas of 80, 80 and 100. So no approximate run is needed to find the
  // states, and the swap can hold the one of steel from the start.
  SolutionReader solution =
      simulate(QUOTA, commands({10, 10, 30, 10, 10}, 0,
                               "method = gragg ;\nsteps = 4 8 12 ;\ncomplementarity do_approx_run = no ;\n"
                               "swap c_quota@E(\"steel\") = quota@D(\"steel\") ;\n"));
  expectTruth(solution, {10, 10, 30, 10, 10}, 0, "held");
}

/// On the accurate run a bound that holds is a shock like others.
TEST_F(Quota, SubtotalsOfTheAccurateRunAddUp) {
  // Unlike in StatesAndSubtotalsAreKept, the subtotals are taken on the accurate run and must add
  // up to the final result. Tea begins to bind on the way, so its rent is partly due to the bound
  // that is then held.
  for (const int subintervals : {1, 3}) {
    SolutionReader solution = simulate(
        QUOTA,
        commands({50, 10, -10, -40}, 0,
                 filled("method = gragg ;\nsteps = 4 8 12 ;\nsubintervals = {} ;\ncomplementarity subtotals "
                        "= accurate ;\nsubtotal %all = all ;\nsubtotal p_SPENT = spending ;\n"
                        "subtotal p_RENT c_quota@E = held ;\n",
                        subintervals)));
    for (const char* variable : {"p_RENT", "p_IMPORTS"}) {
      const auto whole = solution.results(variable), all = solution.results(variable, "001S"),
                 spending = solution.results(variable, "002S"), held = solution.results(variable, "003S");
      // The first subtotal covers all the shocks and must equal the whole by itself. The other two
      // divide it between spending and the bounds that are held.
      for (std::size_t g = 0; g < 4; ++g) {
        EXPECT_NEAR(*all[g], *whole[g], 1e-4);
        EXPECT_NEAR(*spending[g] + *held[g], *whole[g], 1e-4);
      }
    }
    // The figure below is for a single subinterval. With three the parts must still add up, but
    // how they share the total isn't checked.
    if (subintervals > 1) continue;
    // Tea's rent rises by 25% in all, so if the held bound takes away 20.58, about 45.58 is left
    // to spending.
    EXPECT_NEAR(*solution.results("p_RENT", "003S")[0], -20.580, 1e-3);
  }
}

TEST_F(Quota, StatesMayDifferWhereBothHold) {
  // Spending of tea and cloth ends at 120.00001 and 119.99999 against quotas of 120, a relative
  // gap of about 8e-8. That is too much for a tolerance of 1E-9, though the usual one lets it
  // pass.
  const std::string strict = "complementarity tolerance = 1E-9 quota ;\n";
  // The same closeness is accepted by default, is an error under the strict tolerance, and leads
  // to another attempt when automatic accuracy may choose new subintervals.
  for (const auto& [more, status, told] :
       {std::tuple{std::string(), 0, "states are sufficiently close to be ok."},
        {strict, 1, "E-Problem with accurate simulation"},
        {strict + "automatic accuracy = yes ;\n", 0, "Redoing subinterval number"}}) {
    const Ending ending =
        run(QUOTA, "run",
            "exogenous p_SPENT p_PRICE p_LIMIT $del_Newton ;\nrest endogenous ;\nverbal "
            "description = Quotas;\nshock p_SPENT = 20.00001 19.99999 0 0 0 ;\nmethod = gragg ;\n"
            "steps = 2 4 6 ;\n" +
                more);
    EXPECT_EQ(ending.status, status) << more;
    EXPECT_THAT(ending.told, testing::HasSubstr(told)) << more;
  }
}

/// Tea reaches its quota in the last step, which goes on without a rent if it isn't done again; or on the
/// way, and the extrapolation gives it a rent although there is room.
TEST_F(Quota, TellsWhatDoesntHoldWithoutAnAccurateRun) {
  const std::string approximate = "method = euler ;\nsteps = 4 ;\ncomplementarity do_acc_run = no ;\n";
  // With 22% more spending in four equal steps tea is at 116.5 after the third and passes its
  // quota of 120 in the last. In the third case the limit falls by 18%, to 98.4, below the 100
  // that is spent.
  for (const auto& [spent, limits, how, isTold] :
       std::initializer_list<std::tuple<double, double, std::string, bool>>{
           {22, 0, approximate, false},
           {22, 0, approximate + "complementarity redo_steps = no ;\n", true},
           {0, -18, "method = gragg ;\nsteps = 2 4 6 ;\ncomplementarity do_approx_run = no ;\n", true}}) {
    const Ending ending = run(QUOTA, "run", commands({spent}, limits, how));
    // What doesn't hold is reported, but it doesn't make the run fail.
    EXPECT_EQ(ending.status, 0) << ending.told;
    EXPECT_EQ(ending.told.find("quota(tea):\n    Post-sim state") != std::string::npos, isTold)
        << ending.told;
  }
}

/// One long step takes wine's price 5% below the bound of 5000 that it starts from.
TEST_F(Quota, ToleranceIsRelativeToTheBound) {
  // A price 5% below 5000 is off by 250. A tolerance of 0.1 allows 500 and one of 0.01 just 50, so
  // the first run succeeds and the second fails; taken as absolute amounts, both would refuse it.
  for (const auto& [tolerance, status] : {std::pair{0.1, 0}, {0.01, 1}}) {
    const Ending ending =
        run(QUOTA, "run",
            commands({}, 5,
                     filled("method = euler ;\nsteps = 1 ;\ncomplementarity do_acc_run = no ;\n"
                            "complementarity redo_steps = no ;\ncomplementarity tolerance = {} ;\n",
                            tolerance)));
    EXPECT_EQ(ending.status, status) << ending.told;
  }
}

TEST_F(Quota, TellsWhatCannotBe) {
  const Spending spending{50, 10, -10, -40};
  const std::string gragg = "method = gragg ;\nsteps = 2 4 6 ;\n";
  // Each case adds instructions that conflict with the closure, with one another or with the
  // calculation, and names the message that must explain it. They come after the usual ones, so
  // the rest of the simulation stays the same.
  for (const auto& [more, code] : {
           std::pair{
               "swap p_RENT(\"tea\") = p_PRICE(\"tea\") ;\n",
               "variable p_RENT relevant to this complementarity must be endogenous.\n  However, 1 such "
               "components are exogenous."},
           {"swap p_IMPORTS(\"tea\") = p_LIMIT(\"tea\") ;\n",
            "Complementarity quota(tea): Pre-step state is 1."},
           {"swap p_IMPORTS(\"tea\") = p_LIMIT(\"tea\") ;\nstructurally singular solve modified equations = "
            "yes "
            ";\n",
            "E-LHS Structurally Singular"},
           {"complementarity do_approx_run = no ;\n", "E-Need to do approx and accurate runs"},
           {"complementarity do_acc_run = no ;\n", "E-Problem setting up not to do accurate run"},
           {"complementarity do_approx_run = no ;\ncomplementarity do_acc_run = no ;\n",
            "E-Problem setting up not to do accurate run"},
           {"complementarity tolerance = 0.1 wine ;\n", "E-Complementarity name not found"},
           {"complementarity tolerance = 0.1 ;\ncomplementarity expression_tolerance = 0.1 ;\n",
            "E-conflict in setting complementarity tolerance"},
           {"complementarity steps_approx_run = 0 ;\n", "E-Must be at least 1 Euler step in approx run"},
           {"levels results = no ;\n", "E-Ignoring levels results not allowed with complementarities"},
           {"complementarity tolerance = 0.1 quota x ;\n", "Expected ';' but found 'x'."},
       }) {
    const Ending ending = run(QUOTA, "run", commands(spending, 0, gragg + more));
    EXPECT_EQ(ending.status, 1) << more;
    EXPECT_THAT(ending.told, testing::HasSubstr(code)) << more;
  }
}

TEST_F(Quota, ItsApproximateRunIsNoSubtotalOfNewtonsMethod) {
  // It is the accurate run by Newton's method that conflicts with the subtotal. The last case of
  // BindsWhenImportsReachIt asks for the same without an accurate run, and there it works.
  for (const std::string place : {"yes", "last"}) {
    const Ending ending =
        run(QUOTA, "run",
            commands({50, 10, -10, -40}, 0,
                     "method = newton ;\nsteps = 2 ;\ncomplementarity approx_as_subtot = " + place + " ;\n"));
    EXPECT_EQ(ending.status, 1);
    EXPECT_THAT(ending.told, testing::HasSubstr("E-Subtotals and Newton's method not compatible"));
  }
}

class Bounds : public RunTest {
 protected:
  // The closure is common to the tests of this model; each appends its own shocks and method.
  static inline const std::string closure =
      "exogenous p_WANTED p_OFFERED p_COST p_WORK p_HARVEST c_LEAST c_ISSUED $del_Newton ;\n"
      "rest endogenous ;\nverbal description = Bounds;\n";
};

TEST_F(Bounds, HoldPricesBetweenThem) {
  // The cases put the rate at its upper bound, at its lower bound twice and between them twice,
  // and let the wage rest on its minimum in three of the five.
  for (const auto& [wanted, offered, cost, work] : std::initializer_list<std::array<double, 4>>{
           {50, 0, 100, 0}, {-30, 0, 20, -30}, {30, 25, 0, 30}, {-5, 0, 100, 40}, {5, 30, 150, -50}}) {
    SolutionReader solution = simulate(
        BOUNDS, closure + filled("shock p_WANTED = {} ;\nshock p_OFFERED = {} ;\n"
                                 "shock p_COST = {} ;\nshock p_WORK = {} ;\nshock p_HARVEST = uniform 60 ;\n"
                                 "method = gragg ;\nsteps = 8 16 24 ;\n",
                                 wanted, offered, cost, work));
    // The rate is the ratio of the two levels kept between 0.9 and 1.1: 150 / 100 is cut to 1.1,
    // while 130 / 125 = 1.04 stays. For the wage, 0.64 comes from putting a price index of 2 *
    // sqrt(wage * cost) into the minimum of 0.4 times that index: wage = 0.16 * 4 * cost. With
    // cost doubled and work unchanged that is 1.28, above 1.
    const double rate = std::clamp((100 + wanted) / (100 + offered), 0.9, 1.1),
                 wage =
                     std::max(1 + work / 100, 0.16 * 4 * (1 + cost / 100));  // 0.4*PRICES when at its minimum
    EXPECT_NEAR(solution.changes("p_RATE")[0], 100 * (rate - 1), 2e-3) << wanted;
    EXPECT_NEAR(solution.changes("p_WAGE")[0], 100 * (wage - 1), 2e-3) << wanted;
    // The harvest grows by 60% in every case, so these don't vary. The first price falls freely to
    // 1 / 1.6, which is -37.5%, while the second stops at -20%.
    EXPECT_THAT(solution.changes("p_PRICE"), testing::Pointwise(testing::FloatNear(5e-3F), {-37.5F, -20.0F}));
    EXPECT_NEAR(solution.changes("p_PRICES")[0], 100 * (std::sqrt(wage * (1 + cost / 100)) - 1), 5e-3)
        << wanted;
  }
}

TEST_F(Bounds, NewtonsMethodDoesNotDoubtThem) {
  const Ending ending =
      run(BOUNDS, "run", closure + "shock p_WANTED = 50 ;\nmethod = newton ;\nsteps = 4 ;\n");
  EXPECT_EQ(ending.status, 0);
  // A bound that begins to hold makes for a sudden change, which mustn't be taken for a correction
  // that fails to settle.
  EXPECT_EQ(ending.told.find("correction was still large"), std::string::npos) << ending.told;
  // Demand of 150 against 100 would raise the rate by half, but its upper bound of 1.1 stops it at
  // 10%.
  EXPECT_NEAR(SolutionReader("run.sl4").changes("p_RATE")[0], 10, 1e-3);
}

/// Both have come down from 0.7 with errors of their own.
TEST_F(Bounds, APriceMayRestAtOneThatIsZeroNow) {
  SolutionReader solution =
      simulate(BOUNDS, closure + "shock c_LEAST = -0.7 ;\nmethod = gragg ;\nsteps = 3 5 7 ;\n");
  // The price has to follow its bound down by the full 0.7. A tolerance measured as a share of the
  // bound would leave no room at zero, where small errors remain in both.
  EXPECT_NEAR(solution.changes("c_PERMIT")[0], -0.7, 1e-6);
}

}  // namespace
