// The market has closed formulas, so the error of every method is known.

#include <sstream>

#include "market_test.h"
#include "support/messages.h"

namespace {

// Changes of the three exogenous variables. The need and capacity values apply to every component
// alike, as commandsFor() writes them with "uniform"; side is written as a bare number.
struct Shocks {
  double need, capacity, side;
};

class Convergence : public MarketTest {
 protected:
  static std::string commandsFor(const Shocks& shocks, const std::string& method, const std::string& steps) {
    return commands(
        filled("shock need = uniform {} ;\nshock capacity = uniform {} ;\nshock side = {} ;\n"
               "method = {} ;\nsteps = {} ;\nextrapolation accuracy file = yes ;\n",
               shocks.need, shocks.capacity, shocks.side, method, steps));
  }
  // The map is sorted by variable name, so walking it gives the same order of components for every
  // run with the same shocks.
  static std::map<std::string, std::vector<double>> truthOf(const Shocks& shocks) {
    return truth(shocks.need, shocks.capacity, shocks.side);
  }
};

// Halving the step length divides an error by 2 to the power of the order, so the binary logarithm
// of the ratio gives the order. Errors of 0.4 with 8 steps and 0.1 with 16 give log2(4) = 2.
TEST_F(Convergence, MethodsComeCloserAtTheirOrder) {
  const Shocks shocks{60, -30, 80};
  const auto errors = [&](const std::string& method, int steps) {
    SolutionReader solution = simulate(MARKET, commandsFor(shocks, method, std::to_string(steps)));
    std::vector<double> all;
    for (const auto& [variable, expected] : truthOf(shocks)) {
      const std::vector<float> found = solution.changes(variable);
      // The sign is kept on purpose. Errors of opposite sign make the logarithm below NaN, which
      // fails the comparison, and so does a component without error in both runs (0 / 0). The
      // shocks must therefore leave an error everywhere.
      for (std::size_t c = 0; c < expected.size(); ++c) all.push_back(found.at(c) - expected[c]);
    }
    return all;
  };
  for (const auto& [method, order] : {std::pair{"euler", 1}, {"midpoint", 2}, {"gragg", 2}}) {
    const std::vector<double> coarse = errors(method, 8), fine = errors(method, 16);
    for (std::size_t i = 0; i < coarse.size(); ++i) {
      // The tolerance lets the ratio lie between about 1.8 and 2.2 for order 1, and between about
      // 3.6 and 4.4 for order 2.
      EXPECT_NEAR(std::log2(coarse[i] / fine[i]), order, 0.15) << method << " " << i << " " << coarse[i];
    }
  }
}

TEST_F(Convergence, ExtrapolatedResultsAreAsAccurateAsClaimed) {
  struct Case {
    Shocks shocks;
    bool accurate;  ///< otherwise the run ends with an error once its files are written
  };
  for (const auto& [shocks, accurate] : {Case{{1, 0, -1}, true},
                                         {{10, 5, 10}, true},
                                         {{60, -30, 100}, false},
                                         {{-40, 20, -50}, false},
                                         {{300, -50, 30}, false}}) {
    const Ending ending = run(MARKET, "run", commandsFor(shocks, "gragg", "2 4 6"));
    EXPECT_EQ(ending.status, accurate ? 0 : 1) << ending.told;
    // Each case writes the same run.sl4, so its results must be read before the next case runs.
    SolutionReader solution("run.sl4");
    const auto claimed = claimedFigures();
    for (const auto& [variable, expected] : truthOf(shocks)) {
      const std::vector<float> found = solution.changes(variable);
      // The loop indexes the claims by component, so a wrong number of them has to stop the test
      // here.
      ASSERT_EQ(claimed.at(variable).size(), expected.size());
      for (std::size_t c = 0; c < expected.size(); ++c) {
        const int figures = claimed.at(variable)[c];
        EXPECT_NEAR(found[c], expected[c], lastUnit(expected[c], figures) / 2)
            << variable << " has " << figures << " right figures";
      }
    }
  }
}

}  // namespace
