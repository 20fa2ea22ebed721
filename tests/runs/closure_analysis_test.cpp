// Runs that show a closure instead of solving anything.

#include "market_test.h"
#include "support/messages.h"

using testing::HasSubstr;

namespace {

class ClosureAnalysisRun : public MarketTest {
 protected:
  /// Such a run always ends with an error, once its files are written.
  static SolutionReader analyse(const std::string& closure, const std::string& more) {
    // No shock is among these instructions; a test adds its own through closure and more, the
    // latter at the end.
    const Ending ending =
        run(MARKET, "run",
            "file DATA = market.har ;\nupdated file DATA = after.har ;\nverbal description = A closure;\n"
            "steps = 2 4 6 ;\n" +
                closure + more);
    EXPECT_EQ(ending.status, 1);
    EXPECT_THAT(ending.told, HasSubstr("E-Solution contains closure and zero endogenous values"));
    EXPECT_TRUE(std::filesystem::exists("run.slc"));
    // Nothing is solved, so no data are updated. A test that runs a simulation first must remove
    // its after.har, or this would find the old one.
    EXPECT_FALSE(std::filesystem::exists("after.har"));
    SolutionReader solution("run.sl4");
    EXPECT_TRUE(solution.file().has("ANCL"));
    return solution;
  }
};

TEST_F(ClosureAnalysisRun, ShowsEvenAClosureThatNothingCanBeSolvedWith) {
  // Leaves side out of the exogenous variables, so the closure doesn't fit the model. An analysis
  // must show it all the same.
  const std::string wrong =
      "simulation = analyse-closure ;\nclosure information file = closure.txt ;\n"
      "exogenous need capacity delStock ;\n";
  // The closure is shown whether or not the remaining variables are declared endogenous.
  for (const std::string rest : {"rest endogenous ;\n", ""}) {
    SolutionReader solution = analyse(wrong, rest);
    // An exogenous variable has no result but a shock, here zero. An endogenous one has a result
    // of zero, as nothing is solved.
    EXPECT_EQ(solution.results("need")[0], std::nullopt);
    EXPECT_EQ(solution.results("side")[0], 0);  // should have been exogenous
    EXPECT_EQ(solution.shocks("need")[0], 0);
    EXPECT_THAT(contentOf("closure.txt"), testing::ContainsRegex("delStock +2 +1 X"));
    // Removed so that the second round can't pass on the file of the first.
    std::filesystem::remove("closure.txt");
  }
}

TEST_F(ClosureAnalysisRun, ShowsWhatDiffersFromAnEarlierSimulation) {
  // The simulation to compare with, kept under its own name. Its shocks of 5 and 7 come back below
  // where the new closure has none.
  simulate(MARKET, commands("shock need = uniform 5 ;\nshock side = 7 ;\nsteps = 2 4 6 ;\n"), "base");
  std::filesystem::remove("after.har");
  const std::string closure =
      "simulation = policy-closure-analyse ;\nexogenous need p(\"apples\") x(\"apples\") delStock side "
      ";\nrest "
      "endogenous ;\n";
  SolutionReader solution =
      analyse(closure,
              "base analyse-closure file = base.sl4 ;\n"
              "shock need(\"apples\") = 3 ;\nshock delStock = uniform 2 ;\nshock x(\"apples\") = 1 ;\n");
  using Shocks = SolutionReader::Components;
  // Values such as 333 are marks for the kind of difference, not percentages. Other values are
  // shocks: apples have the mark because they are shocked in both, bread keeps the 5 of the
  // earlier simulation, and 2 is the new shock of delStock.
  EXPECT_EQ(solution.shocks("need"), (Shocks{333, 5}));    // shocked in both; now only before
  EXPECT_EQ(solution.shocks("p"), (Shocks{111, {}}));      // newly exogenous
  EXPECT_EQ(solution.shocks("x"), (Shocks{222, {}}));      // and shocked
  EXPECT_EQ(solution.shocks("delStock"), (Shocks{2, 2}));  // exogenous before
  EXPECT_EQ(solution.shocks("side"), (Shocks{7}));
  EXPECT_EQ(solution.shocks("capacity"), (Shocks{{}, {}}));
  // Neither a file that doesn't exist nor one that isn't a solution will do, and the run must say
  // so before it calculates.
  for (const char* file : {"none", "market.har"}) {
    const std::string told =
        run(MARKET, "run",
            commands(filled("simulation = policy-closure-analyse ;\nbase analyse-closure file = "
                            "{} ;\nsteps = 2 ;\n",
                            file)))
            .told;
    EXPECT_THAT(told, HasSubstr("E-Cannot open Base analyse-closure file"));
    EXPECT_THAT(told, testing::Not(HasSubstr("Beginning the preliminary pass")));
  }
  EXPECT_THAT(run(MARKET, "run", closure + "steps = 2 ;\n").told,
              HasSubstr("E-Base analyse-closure file not specified"));
}

/// Both equations for bread can only find its price, and three variables of apples are left to two equations.
TEST_F(ClosureAnalysisRun, AlteredEquationsHelpToFindWhyASystemIsSingular) {
  const std::string instructions =
      "file DATA = market.har ;\nupdated file DATA = after.har ;\nverbal description = Wrong;\n"
      "exogenous need capacity(\"bread\") x(\"bread\") delStock side ;\nrest endogenous ;\n"
      "shock side = 10 ;\nshock need = uniform 10 ;\nshock capacity(\"bread\") = 10 ;\nsteps = 2 4 6 ;\n"
      "subintervals = 2 ;\n";
  const Ending refused = run(MARKET, "run", instructions);
  EXPECT_EQ(refused.status, 1);
  EXPECT_THAT(refused.told, HasSubstr("Structural rank is 5. Hence rank deficiency is 1."));
  EXPECT_THAT(refused.told, HasSubstr("\"structurally singular solve modified equations = yes ;\""));
  EXPECT_FALSE(std::filesystem::exists("run.sl4"));

  // Solving altered equations is a help for diagnosis, so the run still ends with an error, but
  // now it leaves a solution file to look into.
  const Ending altered =
      run(MARKET, "run",
          instructions + "servants = 2 ;\nstructurally singular solve modified equations = yes ;\n");
  EXPECT_EQ(altered.status, 1);
  EXPECT_THAT(altered.told, HasSubstr("E-LHS Structurally Singular"));
  SolutionReader solution("run.sl4");
  // Either equation for bread may be the one that is altered, and one of three variables of apples
  // is left over, so patterns are matched instead of names.
  EXPECT_THAT(solution.file().texts("STSE"), testing::ElementsAre(testing::MatchesRegex("E_[px]..bread..")));
  EXPECT_THAT(solution.file().texts("STSV"),
              testing::ElementsAre(testing::MatchesRegex("(p|x|capacity).apples.")));
  // The name is cut before its argument to look the variable up. Apples are the first component,
  // hence index 0, and the variable left over must stay unchanged.
  const std::string idle = solution.file().texts("STSV")[0];
  EXPECT_EQ(solution.results(idle.substr(0, idle.find('(')))[0], 0);
  // Steps and subintervals are set aside here: twice the shock of 10 is 20, where the square of
  // 1.1 would give 21.
  EXPECT_EQ(solution.results("area")[0], 20);  // the whole shock in one linear step
}

}  // namespace
