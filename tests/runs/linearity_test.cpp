// One step is a linear solution, and no shock is no change.

#include "economy_run.h"

namespace {

// Solves the model of an economy under shocks that are doubled or zero and compares whole
// solutions, variable by variable. The first test takes a single step, where results are
// proportional to the shocks. The second takes several steps with a shock of zero, then compares
// the updated data with the data it began from.
class Linearity : public EconomyRun {};

TEST_F(Linearity, DoubleShocksHaveDoubleResultsInOneStep) {
  makeEconomy();
  SolutionReader once = simulate(PROGRAM,
                                 commands("shock t0imp(\"food\") = -4 ;\nshock x1cap = uniform 3 ;\n"
                                          "shock phi = 1 ;\nmethod = johansen ;\n"),
                                 "once");
  SolutionReader twice = simulate(PROGRAM,
                                  commands("shock t0imp(\"food\") = -8 ;\nshock x1cap = uniform 6 ;\n"
                                           "shock phi = 2 ;\nmethod = euler ;\nsteps = 1 ;\n"),
                                  "twice");
  int moved = 0;
  for (const std::string& variable : once.variables()) {
    const std::vector<float> single = once.changes(variable), both = twice.changes(variable);
    for (std::size_t c = 0; c < single.size(); ++c) {
      // The tolerance is relative to the single result, so a component that is 0 in one run must
      // be exactly 0 in the other.
      EXPECT_NEAR(both[c], 2 * single[c], 1e-5 * std::abs(single[c])) << variable;
      moved += single[c] != 0;
    }
  }
  // Zeros pass the comparison above too, so enough components must really have moved.
  EXPECT_GT(moved, 4000);
}

TEST_F(Linearity, WithoutAShockNothingChanges) {
  makeEconomy();
  SolutionReader solution = simulate(PROGRAM, commands("shock x1cap = uniform 0 ;\nsteps = 2 4 6 ;\n"));
  for (const std::string& variable : solution.variables()) {
    EXPECT_THAT(solution.changes(variable), testing::Each(0)) << variable;
  }
  har::Reader before("basedata.har"), after("run-after.har");
  for (const har::Header& header : before.headers()) {
    if (header.type == har::Type::Texts) {
      EXPECT_EQ(after.texts(header.name), before.texts(header.name)) << header.name;
      continue;
    }
    const std::vector<float> old = before.reals(header.name).values,
                             updated = after.reals(header.name).values;
    if (header.name == "EPS") {  // the model scales them once more
      // FloatEq allows four units in the last place, where the other real arrays must be exactly
      // equal.
      EXPECT_THAT(updated, testing::Pointwise(testing::FloatEq(), old));
    } else {
      EXPECT_EQ(updated, old) << header.name;
    }
  }
}

}  // namespace
