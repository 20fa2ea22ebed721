// However a simulation is cut into pieces, its results are the same.

#include "economy_run.h"
#include "support/messages.h"

namespace {

class Agreement : public EconomyRun {
 protected:
  Agreement() { makeEconomy(); }

  /// Capital grows while two tariffs are cut, by these percentages.
  static std::string reform(double capital, double food, double clothing) {
    return filled(
        "shock x1cap = uniform {} ;\nshock t0imp(\"food\") = {} ;\nshock t0imp(\"clothing\") = {} ;\n",
        capital, food, clothing);
  }
};

TEST_F(Agreement, SubtotalsAddUpToTheTotal) {
  // Together the three cover each shock once: the tariffs, then components 1-3 and 4-12 of
  // capital. Without this their sum couldn't equal the total.
  const std::string subtotals =
      "subtotal t0imp = the tariffs ;\nsubtotal x1cap 1-3 = some capital ;\nsubtotal x1cap 4-12 = the rest "
      ";\n";
  for (const char* how : {"method = midpoint ;\nsteps = 3 ;\n", "method = euler ;\nsteps = 1 2 4 ;\n",
                          "steps = 2 4 6 ;\nsubintervals = 2 ;\n"}) {
    SolutionReader solution = simulate(PROGRAM, commands(reform(5, -8, -10) + subtotals + how));
    for (const std::string& variable : solution.variables()) {
      const auto total = solution.results(variable);
      std::vector<double> sum(total.size()), size(total.size());
      for (const char* header : {"001S", "002S", "003S"}) {
        const auto part = solution.results(variable, header);
        for (std::size_t c = 0; c < total.size(); ++c) {
          // A component without a value counts as zero, in the parts as in the total.
          sum[c] += part[c].value_or(0);
          // Parts can cancel, so the tolerance follows their magnitudes and not the total. For 50
          // and -49.9 the total is 0.1, but about 0.001 is allowed.
          size[c] += std::abs(part[c].value_or(0));
        }
      }
      for (std::size_t c = 0; c < total.size(); ++c) {
        EXPECT_NEAR(sum[c], total[c].value_or(0), 1e-5 * size[c] + 1e-6) << variable << how;
      }
    }
  }
}

/// The Extrapolation Accuracy file can show subtotals too: each extrapolated by itself, they add up.
TEST_F(Agreement, SubtotalsCanBeRead) {
  simulate(PROGRAM,
           commands(reform(0, -8, -10) +
                    "subtotal t0imp(\"food\") = food ;\nsubtotal t0imp(\"clothing\") = clothing ;\n"
                    "steps = 2 4 6 ;\nextrapolation accuracy file = yes ;\ndebug options = 164 ;\n"));
  std::ifstream text("run.xac");
  std::map<std::string, std::vector<double>> parts;  // by component: the subtotals, then the whole
  std::string component;
  for (std::string line; std::getline(text, line);) {
    // A line with something other than a blank in its second character names a new component;
    // lines of figures that follow belong to it.
    if (line.size() > 1 && line[1] != ' ') component = line.substr(0, line.find(' ', 1));
    // Short lines and those with an arrow hold no result to collect. In the others the number is
    // read from character 75 on.
    if (line.size() < 92 || line.starts_with("  -->")) continue;
    parts[component].push_back(std::stod(line.substr(75)));
  }
  EXPECT_GT(parts.size(), 1000u);
  for (const auto& [name, values] : parts) {
    ASSERT_EQ(values.size(), 3u) << name;
    EXPECT_NEAR(values[0] + values[1], values[2], 2e-5 * (std::abs(values[0]) + std::abs(values[1])) + 1e-6)
        << name;
  }
}

TEST_F(Agreement, PiecesMakeTheWhole) {
  const std::string usual = "steps = 2 4 6 ;\n";
  SolutionReader whole =
      simulate(PROGRAM, commands(reform(5, -8, -10) + usual + "extrapolation accuracy file = yes ;\n"));
  const auto claimed = claimedFigures();
  // The simulations below write run-after.har again, so the data of the whole run need a name of
  // their own.
  std::filesystem::rename("run-after.har", "whole.har");
  // Compares the latest run with the whole one: percentage changes to as many figures as were
  // claimed for them, or six without a claim, and then the updated data. It reads run-after.har,
  // so it must be called before another run replaces that file.
  const auto expectSame = [&](const std::string& what, const auto& changesOf) {
    for (const std::string& variable : whole.variables()) {
      if (whole.type(variable) != 'p') continue;
      const std::vector<float> expected = whole.changes(variable), found = changesOf(variable);
      for (std::size_t c = 0; c < expected.size(); ++c) {
        const int figures = claimed.contains(variable) ? claimed.at(variable).at(c) : 6;
        EXPECT_NEAR(found[c], expected[c], lastUnit(expected[c], figures) + 1e-5)
            << variable << " by " << what;
      }
    }
    har::Reader expected("whole.har"), found("run-after.har");
    for (const har::Header& header : expected.headers()) {
      if (header.type == har::Type::Texts) continue;
      const std::vector<float> a = expected.reals(header.name).values, b = found.reals(header.name).values;
      for (std::size_t i = 0; i < a.size(); ++i)
        EXPECT_NEAR(b[i], a[i], 3e-6 * std::abs(a[i])) << header.name << what;
    }
  };

  for (const std::string how : {"steps = 4 8 12 ;\n", "steps = 2 4 6 ;\nsubintervals = 3 ;\n",
                                "method = midpoint ;\nsteps = 4 6 8 ;\n"}) {
    SolutionReader other = simulate(PROGRAM, commands(reform(5, -8, -10) + how));
    expectSame(how, [&](const std::string& variable) { return other.changes(variable); });
  }

  // Half of the reform, and the other half from the data after it.
  SolutionReader first = simulate(PROGRAM, commands(reform(2.5, -4, -5) + usual), "first");
  // Percentages compound, so the second half is measured from the level after the first. For food
  // 0.96 * (1 - 0.04 / 0.96) = 0.92, which is the whole cut of 8%.
  std::string rest = commands(reform(2.5 / 1.025, -4 / 0.96, -5 / 0.95) + usual);
  // 12 is the length of basedata.har. The second run thereby starts from the data that the first
  // one left.
  rest.replace(rest.find("basedata.har"), 12, "first-after.har");
  SolutionReader second = simulate(PROGRAM, rest);
  expectSame("two runs", [&](const std::string& variable) {
    std::vector<float> changes = first.changes(variable);
    const std::vector<float> later = second.changes(variable);
    // Joins two changes in a row: 2.5% and then 2.439% give 2.5 + 2.439 + 0.061 = 5%.
    for (std::size_t c = 0; c < changes.size(); ++c) changes[c] += later[c] + changes[c] * later[c] / 100;
    return changes;
  });
}

/// Shocks can be values that the model works out on the first pass.
TEST_F(Agreement, ShocksAreTheCoefficientsThatTheyComeFrom) {
  SolutionReader solution =
      simulate(PROGRAM, commands("shock x1cap = coefficient PRVSHRINV ;\nmethod = johansen ;\n"));
  har::Reader coefficients("run.slc");
  const auto shares = std::ranges::find(coefficients.headers(), "PRVSHRINV", &har::Header::coefficient);
  ASSERT_NE(shares, coefficients.headers().end());
  const std::vector<float> expected = coefficients.reals(shares->name).values;
  // Keeps the comparison below from passing on shares that are nothing but zeros.
  EXPECT_GT(std::ranges::count_if(expected, [](float share) { return share > 0; }), 5);
  EXPECT_THAT(solution.changes("x1cap"), testing::ElementsAreArray(expected));
}

}  // namespace
