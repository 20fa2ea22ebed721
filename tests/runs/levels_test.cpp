// Models whose equations are written in levels.

#include <cmath>

#include "economy_run.h"

namespace {

class LevelsTest : public RunTest {
 protected:
  /// What fulfils the equations of tests/runs/levels.model, in percent of what was.
  struct Market {
    Market(double wanted, double capacity, double before)
        : price((std::sqrt(25 + 4 * capacity * wanted) - 5) / (2 * capacity)),
          priceChange(100 * (price / before - 1)),
          soldChange(100 * (capacity * price * price / (10 * before * before) - 1)) {}
    double price, priceChange, soldChange;
  };
  const Market apples{25, 12, 1}, bread{70, 12, 2};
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
  const double total = 1.25 * 12 * 1.25 * 1.25 + bread.price * 12 * bread.price * bread.price;
  EXPECT_NEAR(solution.changes("p_TOTAL")[0], 100 * (total / 90 - 1), 2e-3);
}

class EconomyLevels : public EconomyRun {
 protected:
  /// Levels after the simulation, of all variables that have them.
  static std::map<std::string, std::vector<float>> levelsAfter(har::Reader& solution) {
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
  EXPECT_GT(levels.size(), 40);
  for (const auto& [variable, coefficient] : std::map<std::string, std::string>{{"p0", "LEVP0"},
                                                                                {"x1lab", "WORKERS"},
                                                                                {"delV0TAR", "V0TAR"},
                                                                                {"winchou", "VINCHOU"},
                                                                                {"w0gdpexp", "V0GDPEXP"}}) {
    const auto header = std::ranges::find(data.headers(), coefficient, &har::Header::coefficient);
    ASSERT_NE(header, data.headers().end()) << coefficient;
    const std::vector<float> values = data.reals(header->name).values;
    const float largest = *std::ranges::max_element(values);
    EXPECT_THAT(levels[variable], testing::Pointwise(testing::FloatNear(1e-5F * largest), values))
        << variable;
  }
}

}  // namespace
