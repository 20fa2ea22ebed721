// Poverty in its three views: prices alone (Y), with incomes (H), household groups (I).

#include <numeric>

#include "economy_run.h"

namespace {

class Poverty : public EconomyRun {
 protected:
  Poverty() { makeEconomy({"--households", "96", "--survey", "96"}); }

  /// Runs the sample with other shocks and writes some of its reports.
  static har::Reader reportsAfter(const std::string& shocks, const std::vector<std::string>& names) {
    std::string statements = "xfile (new) REPORTS \"reports.har\" ;\n";
    for (std::size_t i = 0; i < names.size(); ++i) {
      statements +=
          "xwrite (postsim) " + names[i] + " to file REPORTS header \"R" + std::to_string(i) + "\" ;\n";
    }
    simulate(PROGRAM, commands(statements + shocks + "steps = 2 4 6 ;\n"));
    return har::Reader("reports.har");
  }
};

TEST_F(Poverty, ContributionsAddUpToTheIndex) {
  const std::vector<std::string> views{"", "Y_", "H_", "I_"};
  std::vector<std::string> names;
  for (const std::string& view : views)
    for (const char* report : {"FGT", "FGTCnReg", "FGTCnUrbin"}) names.push_back(view + report);
  har::Reader reports = reportsAfter("shock t0imp(\"food\") = -8 ;\n", names);
  for (std::size_t i = 0; i < names.size(); i += 3) {
    const std::vector<float> index = reports.reals("R" + std::to_string(i)).values;
    for (std::size_t k : {i + 1, i + 2}) {
      const std::vector<float> parts = reports.reals("R" + std::to_string(k)).values;
      for (std::size_t order = 0; order < 3; ++order) {
        double sum = 0;
        for (std::size_t p = order; p < parts.size(); p += 3) sum += parts[p];
        EXPECT_NEAR(sum, index[order], 1e-4 * index[order]) << names[k];
      }
    }
  }
}

TEST_F(Poverty, FallsWithMoreTransfersWhereIncomesCount) {
  har::Reader reports = reportsAfter("shock fhougov = uniform 50 ;\n", {"FGT", "Y_FGT", "H_FGT", "I_FGT"});
  const auto gap = [&reports](const char* header) { return reports.reals(header).values[1]; };
  EXPECT_GT(gap("R1"), 1.02 * gap("R0"));  // prices rise
  EXPECT_LT(gap("R2"), 0.95 * gap("R0"));
  EXPECT_LT(gap("R3"), 0.95 * gap("R0"));
}

TEST_F(Poverty, OutOfNothingEndsNoRun) {
  // Poverty lines of the group townlow are such that nobody in it is poor, though some households nearly are.
  const auto raiseLines = [](const std::string& header, std::vector<float>& lines) {
    if (header != "PLIN") return;
    for (const auto& [household, line] : {std::pair{5U, 410.0F}, {41U, 395.5F}, {89U, 414.5F}})
      lines[household - 1] = line;
  };
  rewrite("groups.har", raiseLines, [](const auto&, const auto&) {});
  har::Reader reports = reportsAfter("shock phi = 1 ;\n", {"FGTUrbin", "C_FGTUrbin"});
  const std::vector<std::string> groups = har::Reader("groups.har").texts("URBI");
  const auto town = static_cast<std::size_t>(std::ranges::find(groups, "townlow") - groups.begin());
  EXPECT_EQ(reports.reals("R0").values[3 * town], 0);
  EXPECT_GE(reports.reals("R1").values[town], 0);  // nothing, or some huge number
}

}  // namespace
