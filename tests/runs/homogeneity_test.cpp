// Money has no effect of its own: when the exchange rate alone rises, all prices and values rise with it and
// nothing real moves. And an economy whose factors and markets abroad all grow by the same part just becomes
// larger.

#include <set>

#include "economy_run.h"
#include "support/messages.h"

namespace {

enum class Measure { Price, Quantity, Value, Ratio };

/// How a percentage change is measured, which its name tells with few exceptions.
Measure measureOf(const std::string& variable) {
  static const std::set<std::string> ratios{
      "pf4",           "pf0cif",      "p0realdev",      "p0toft",          "pLabEff_p1prim",
      "pLabEff_p3tot", "p3tot_p0GNE", "p0GNE_p0GDPExp", "p0GDPExp_p1prim", "pCap_p1prim",
      "pCap_p2tot",    "p2tot_p0GNE", "w0gdpdif",       "x0gdpdif",        "x4_ntrad"};
  static const std::set<std::string> quantities{"f4q",     "f5tot",  "q1",      "utilityh",
                                                "rtaxtot", "employ", "employ_i"};
  if (ratios.contains(variable)) return Measure::Ratio;
  if (quantities.contains(variable) || variable[0] == 'x' || variable.starts_with("workers"))
    return Measure::Quantity;
  if (variable[0] == 'p') return Measure::Price;
  return variable[0] == 'w' || variable == "gftslack" ? Measure::Value : Measure::Ratio;
}

/// What is measured in neither money nor numbers of people.
const std::set<std::string> parameters{"SGEN", "SOCC", "SFAC", "SSR1", "SSR2", "SSR3", "SOUT",
                                       "FRIS", "EPS",  "XGRP", "XELA", "XELG", "GSHI"};

struct Growth {
  const char* name;
  std::vector<std::string> economy;
  std::string shocks;
  double prices, quantities;  ///< in percent; values rise with both
};

std::ostream& operator<<(std::ostream& out, const Growth& growth) {
  return out << growth.name;
}

class Homogeneity : public EconomyRun, public testing::WithParamInterface<Growth> {
 protected:
  static double expected(Measure measure) {
    const Growth& growth = GetParam();
    switch (measure) {
      case Measure::Price:
        return growth.prices;
      case Measure::Quantity:
        return growth.quantities;
      case Measure::Value:
        return growth.prices + growth.quantities;
      default:
        return 0;
    }
  }
};

TEST_P(Homogeneity, HoldsWithEveryMethod) {
  constexpr double rounding = 1e-4;
  // What nobody buys has no price, and a group without members no income.
  const std::set<std::string> mayBeEmpty{"p1",     "p1_s",     "p3totq",   "winchouq",
                                         "x3totq", "xinchouq", "xdispincq"};
  // Changes that are ratios to GDP.
  const std::set<std::string> ratios{"delB", "delsavgovrat"};
  makeEconomy(GetParam().economy);
  har::Reader before("basedata.har");
  for (const char* method : {"method = johansen ;", "method = euler ;\nsteps = 3 ;",
                             "method = midpoint ;\nsteps = 2 4 ;", "method = gragg ;\nsteps = 2 4 6 ;"}) {
    SCOPED_TRACE(method);
    SolutionReader solution = simulate(PROGRAM, commands(GetParam().shocks + method));
    for (const std::string& variable : solution.variables()) {
      if (solution.type(variable) != 'p' && !ratios.contains(variable)) continue;
      const double rise = expected(measureOf(variable));
      if (variable ==
          "p1mat_ci") {  // a part from home, one from abroad; in several steps each grows by itself
        const std::vector<float> parts = solution.changes(variable);
        EXPECT_NEAR(parts[0] + parts[1], rise, 0.002);
        continue;
      }
      for (const float change : solution.changes(variable)) {
        if (change == 0 && mayBeEmpty.contains(variable)) continue;
        EXPECT_NEAR(change, rise, rounding) << variable;
      }
    }
    har::Reader after("run-after.har");
    for (const har::Header& header : before.headers()) {
      if (header.type == har::Type::Texts) continue;
      const double rise = parameters.contains(header.name) ? 0
                          : header.name == "WORK"          ? expected(Measure::Quantity)
                                                           : expected(Measure::Value);
      const std::vector<float> old = before.reals(header.name).values,
                               updated = after.reals(header.name).values;
      ASSERT_EQ(old.size(), updated.size());
      for (std::size_t i = 0; i < old.size(); ++i) {
        EXPECT_NEAR(updated[i], old[i] * (1 + rise / 100), std::abs(old[i]) * rounding / 100) << header.name;
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Of, Homogeneity,
    testing::Values(Growth{"Prices", {}, "shock phi = 1 ;\n", 1, 0},
                    Growth{"Quantities",
                           {"--uniform-growth"},
                           "shock x1cap = uniform 1 ;\nshock x1lnd = uniform 1 ;\nshock f4q = uniform 1 ;\n",
                           0,
                           1}),
    [](const auto& test) { return test.param.name; });

/// The sample with all its money in another unit.
class Units : public EconomyRun, public testing::WithParamInterface<float> {};

TEST_P(Units, ChangeNoResultInPercent) {
  makeEconomy({"--households", "24", "--survey", "24"});
  SolutionReader usual = simulate(PROGRAM, contentOf(SAMPLE), "usual");
  const auto scale = [](const std::string& header, std::vector<float>& values) {
    static const std::set<std::string> plain{"WORK", "HATT", "IATT"};
    if (parameters.contains(header) || plain.contains(header)) return;
    for (float& value : values) value *= GetParam();
  };
  for (const char* file : {"basedata.har", "groups.har"})
    rewrite(file, scale, [](const auto&, const auto&) {});
  SolutionReader scaled = simulate(PROGRAM, contentOf(SAMPLE), "scaled");
  for (const std::string& variable : usual.variables()) {
    if (usual.type(variable) != 'p') continue;
    const std::vector<float> expected = usual.changes(variable), found = scaled.changes(variable);
    for (std::size_t c = 0; c < expected.size(); ++c) {
      EXPECT_NEAR(found[c], expected[c], 1e-3 * std::max(1.0F, std::abs(expected[c]))) << variable;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(OfMoney, Units, testing::Values(1e-6F, 1e3F, 1e6F));

/// With real wages fixed instead of the exchange rate, all prices could have any level.
TEST_F(EconomyRun, IsRefusedWhenNothingMeasuresPrices) {
  makeEconomy();
  const std::string steps = "method = euler ;\nsteps = 1 ;\nshock t0imp = uniform -1 ;\n";
  simulate(PROGRAM, commands("swap phi = p3tot ;\n" + steps));
  const Ending open = run(PROGRAM, "open", commands("swap phi = realwage ;\n" + steps));
  EXPECT_EQ(open.status, 1);
  for (const char* text : {"NUMERICALLY singular", "variable \"p3tot\"", "E-LHS numerically singular"})
    EXPECT_THAT(open.told, testing::HasSubstr(text));
  // Both say that wages follow consumer prices.
  EXPECT_THAT(open.told, testing::ContainsRegex("Equation \"(E_realwage|E_p1lab_iog)\""));
  EXPECT_THAT(open.told, testing::Not(testing::HasSubstr("Structural")));
}

/// A rise of wages by occupation that the general level of wages takes back moves nothing. Equations then
/// hold only rounding, which is much beside their terms unless the solution is refined.
TEST_F(EconomyRun, CountsEquationsThatAreNotSatisfiedAccurately) {
  makeEconomy();
  const std::string text = commands(
      "swap f1lab_iog = w1lnd_i ;\nshock f1lab_io = uniform 1 ;\nmethod = euler ;\nsteps = 1 2 ;\n"
      "subintervals = 2 ;\n");
  const std::string warning = "%%WARNING. Equation ";
  EXPECT_EQ(countOf(warning, run(PROGRAM, "refined", text).told), 0);
  const std::string unrefined = run(PROGRAM, "unrefined", text + "NIR = yes ;\n").told;
  const int warnings = countOf(warning, unrefined);
  EXPECT_GT(warnings, 0);
  EXPECT_EQ(countOf("There have been " + std::to_string(warnings) + " warnings about", unrefined), 1);
}

/// Where incomes follow wages or prices in unusual ways, pivots that seem good at first can be poor.
TEST_F(EconomyRun, IsSolvedInUnusualClosures) {
  makeEconomy();
  for (const std::string swaps :
       {"swap f3toth = xlab_og(\"transport\") ;\n", "swap ftaxhou = p1prim_i ;\nswap f_entinctax = f5tot ;\n",
        "swap f3toth = w0gdpinc ;\nswap ftaxhou = p0gdpexp_p1prim ;\n"}) {
    SCOPED_TRACE(swaps);
    // Their changes are so large that the accounts of the updated data can't balance to the last digit.
    const std::string text =
        commands(swaps + "method = johansen ;\nshock t0imp = uniform -1 ;\nassertions = warn ;\n");
    SolutionReader usual = simulate(PROGRAM, text),
                   older = simulate(PROGRAM, text + "M28 = yes ;\n", "older");
    for (const std::string& variable : usual.variables()) {
      const std::vector<float> expected = older.changes(variable), found = usual.changes(variable);
      for (std::size_t c = 0; c < expected.size(); ++c)
        EXPECT_NEAR(found[c], expected[c], 1e-3 * std::max(1.0F, std::abs(expected[c]))) << variable;
    }
  }
}

}  // namespace
