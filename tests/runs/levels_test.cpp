// Models whose equations are written in levels.

#include <cmath>
#include <regex>

#include "economy_run.h"
#include "support/messages.h"

namespace {

// Compares results with the exact solution, which can be computed by hand for this model.
class LevelsTest : public RunTest {
 protected:
  /// What fulfils the equations of tests/runs/levels.model, in percent of what was.
  struct Market {
    // The price solves capacity * price² + 5 * price = wanted, of which only the positive root
    // makes sense. For apples the root is (35 - 5) / 24 = 1.25, up 25 percent from 1. The quantity
    // sold is capacity * price², 18.75 instead of 10, up 87.5 percent. The 10 is the capacity
    // before the shock.
    Market(double wanted, double capacity, double before)
        : price((std::sqrt(25 + 4 * capacity * wanted) - 5) / (2 * capacity)),
          priceChange(100 * (price / before - 1)),
          soldChange(100 * (capacity * price * price / (10 * before * before) - 1)) {}
    // The order matters: members are initialized as declared, and the two changes are computed
    // from price.
    double price, priceChange, soldChange;
  };
  const Market apples{25, 12, 1}, bread{70, 12, 2};
  // c_WANTED is shocked by amounts, from 15 and 50 to the 25 and 70 given above. The capacity is
  // given as a level instead, 12 after 10.
  const std::string shocks =
      "exogenous c_WANTED p_CAPACITY $del_Newton ;\nrest endogenous ;\nshock c_WANTED = 10 20 ;\n"
      "final_level p_CAPACITY = 12 ;\nverbal description = A market;\n";
};

TEST_F(LevelsTest, EquationsInLevelsAreFulfilled) {
  SolutionReader solution = simulate(LEVELS, shocks + "method = gragg ;\nsteps = 8 12 16 ;\n");
  EXPECT_THAT(solution.changes("p_PRICE"),
              testing::Pointwise(testing::FloatNear(2e-3F), {apples.priceChange, bread.priceChange}));
  EXPECT_THAT(solution.changes("p_SOLD"),
              testing::Pointwise(testing::FloatNear(2e-3F), {apples.soldChange, bread.soldChange}));
  // Prices in relation to that of apples, whose own ratio can't change. That of bread was 2
  // before, hence the division by 2.
  EXPECT_THAT(
      solution.changes("p_RELATIVE"),
      testing::Pointwise(testing::FloatNear(2e-3F), {0.0, 100 * (bread.price / 2 / apples.price - 1)}));
  // The sum of price times quantity sold, thus capacity * price³ for each good. Before the shock
  // it was 1 * 10 + 2 * 40 = 90.
  const double total = 1.25 * 12 * 1.25 * 1.25 + bread.price * 12 * bread.price * bread.price;
  EXPECT_NEAR(solution.changes("p_TOTAL")[0], 100 * (total / 90 - 1), 2e-3);
}

class EconomyLevels : public EconomyRun {
 protected:
  /// Levels after the simulation, of all variables that have them.
  static std::map<std::string, std::vector<float>> levelsAfter(har::Reader& solution) {
    // The first three lists run in parallel over the variables. LEVA holds the levels end to end,
    // but only of variables marked "y", so the position moves on for those alone. Moving it for
    // others would shift all that follow.
    const auto names = solution.texts("VARS"), known = solution.texts("LVOK");
    const auto sizes = solution.integers("VNCP").values;
    const auto all = solution.reals("LEVA").values;
    std::map<std::string, std::vector<float>> levels;
    auto next = all.begin();
    for (std::size_t v = 0; v < names.size(); ++v) {
      if (known[v] == "y") levels[names[v]].assign(next, next + sizes[v]), next += sizes[v];
    }
    return levels;
  }
};

TEST_F(EconomyLevels, MoveWithTheData) {
  makeEconomy();
  SolutionReader solution = simulate(PROGRAM, contentOf(SAMPLE) + "UDC file = yes ;\n");
  har::Reader data("run.udc");
  auto levels = levelsAfter(solution.file());
  const std::string described = contentOf(std::filesystem::path(SAMPLE).replace_filename("variables.model"));
  // Takes the coefficient after "orig_level =" and then the name of the variable, skipping any
  // "(all, ...)" in between.
  const std::regex declaration(R"(orig_level = (\w+)\)\s*(?:\(all,[^)]*\)\s*)*(\w+))");
  int compared = 0;
  for (std::sregex_iterator one(described.begin(), described.end(), declaration), none; one != none; ++one) {
    const std::string coefficient = (*one)[1], variable = (*one)[2];
    const auto header = std::ranges::find(data.headers(), coefficient, &har::Header::coefficient);
    ASSERT_NE(header, data.headers().end()) << coefficient;
    const std::vector<float> values = data.reals(header->name).values;
    // The tolerance follows the largest value of the array, since rounding in the large ones can
    // exceed a small one altogether.
    const float largest =
        std::abs(*std::ranges::max_element(values, {}, [](const float value) { return std::abs(value); }));
    EXPECT_THAT(levels[variable], testing::Pointwise(testing::FloatNear(1e-4F * largest), values))
        << variable;
    ++compared;
  }
  // Catches levels in the solution that no declaration accounts for; the loop alone would pass
  // them over.
  EXPECT_EQ(compared, static_cast<int>(levels.size()));
}

TEST_F(LevelsTest, NewtonsMethodIsExactAfterAFewCorrections) {
  // Returns the largest deviation from the exact changes, in percentage points, over both prices
  // and both quantities.
  const auto errorOf = [&](const std::string& method) {
    SolutionReader solution = simulate(LEVELS, shocks + method);
    EXPECT_EQ(solution.changes("$del_Newton")[0], 0);
    const std::vector<float> prices = solution.changes("p_PRICE"), sold = solution.changes("p_SOLD");
    return std::max({std::abs(prices[0] - apples.priceChange), std::abs(prices[1] - bread.priceChange),
                     std::abs(sold[0] - apples.soldChange), std::abs(sold[1] - bread.soldChange)});
  };
  // A single Euler step follows the tangent, and with shocks this large that misses by more than 5
  // points. Without this check the small errors below would prove little.
  const double uncorrected = errorOf("method = euler ;\nsteps = 1 ;\n");
  EXPECT_GT(uncorrected, 5);
  EXPECT_LT(errorOf("method = newton ;\nsteps = 1 ;\n"), 1e-4);
  EXPECT_LT(errorOf("method = euler ;\nNWT = yes ;\nsteps = 2 ;\n"), 1e-4);
  EXPECT_LT(errorOf("method = johansen ;\nNWT = yes ;\n"), 1e-4);
  const std::string none =
      "method = newton ;\nsteps = 1 ;\nnewton steps-per-euler = 0 ;\nnewton extra-steps-at-end = 0 ;\n";
  // With no corrections at all, Newton's method must be the plain Euler step to the last digit.
  EXPECT_DOUBLE_EQ(errorOf(none), uncorrected);
}

/// From one large step the corrections wander off.
TEST_F(LevelsTest, NewtonsMethodTellsWhenItHasFoundNothing) {
  for (const auto& [steps, isLost] : {std::pair{1, true}, {10, false}}) {
    const Ending ending = run(LEVELS, "run",
                              filled("exogenous c_WANTED p_CAPACITY $del_Newton ;\nrest endogenous ;\n"
                                     "shock c_WANTED = 132 86 ;\nshock p_CAPACITY = -5 ;\n"
                                     "verbal description = A market;\nmethod = newton ;\nsteps = {} ;\n",
                                     steps));
    // Being lost is only warned of; the run still ends well and leaves a solution.
    EXPECT_EQ(ending.status, 0) << ending.told;
    EXPECT_EQ(ending.told.find("The last Newton correction was still large") != std::string::npos, isLost)
        << ending.told;
    // For apples 15 + 132 = 147 is wanted and the capacity is 9.5, so the price becomes (√5611 -
    // 5) / 19 = 3.68, about 268 percent above 1. The warning must appear just when the result
    // misses that.
    EXPECT_EQ(std::abs(SolutionReader("run.sl4").changes("p_PRICE")[0] - 268) > 1, isLost);
  }
}

TEST_F(LevelsTest, TellsWhatEquationsLack) {
  const std::string once = shocks + "method = euler ;\nsteps = 1 ;\nreport newton errors = ";
  EXPECT_THAT(run(LEVELS, "run", once + "final ;\n").told,
              testing::AllOf(testing::HasSubstr("Newton error terms (based on initial data)"),
                             testing::HasSubstr("vector is 0.0000000."),
                             testing::HasSubstr("Final Newton error terms (based on updated data)."),
                             testing::HasSubstr("Largest $del_Newton term is in equation E_TOTAL.")));
  EXPECT_THAT(run(LEVELS, "run", once + "none ;\n").told,
              testing::Not(testing::HasSubstr("Newton error terms")));
  // Each row joins Newton's method or its shock with something that it doesn't go with, and must
  // be told so by its own code.
  for (const auto& [more, code] : {
           std::pair{"method = newton ;\nsteps = 1 2 ;\n", "E-Newton's method and nmstsl > 1"},
           {"method = gragg ;\nsteps = 2 ;\nNWT = yes ;\n", "E - Newton solution needs Euler method"},
           {"method = euler ;\nsteps = 2 ;\nnewton shock = yes ;\n",
            "E - wrong method for newton shock command"},
           {"method = newton ;\nsteps = 1 ;\nshock $del_Newton = 1 ;\n",
            "E-Newton variable should not be shocked"},
           {"method = newton ;\nsteps = 1 ;\nsubtotal p_CAPACITY = growth ;\n",
            "E-Subtotals and Newton's method not compatible"},
       }) {
    EXPECT_THAT(run(LEVELS, "run", shocks + more).told, testing::HasSubstr(code)) << more;
  }
  // MARKET has no $del_Newton, which the method needs in the model itself.
  EXPECT_THAT(run(MARKET, "run", "method = newton ;\nsteps = 1 ;\n").told,
              testing::HasSubstr("E-Newton variable not found"));
}

}  // namespace
