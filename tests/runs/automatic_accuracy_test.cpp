// Automatic accuracy finds subintervals that are short enough for shocks that are far too large for plain
// steps.

#include "market_test.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class AutomaticAccuracyRun : public MarketTest {
 protected:
  // The same three shocks are written out in errorOf as arguments of truth, so both places must
  // change together. What is in more comes last.
  static std::string commandsFor(const std::string& more) {
    return commands(
        "shock need = uniform 300 ;\nshock capacity = uniform -50 ;\nshock side = 900 ;\n"
        "steps = 2 4 6 ;\n" +
        more);
  }
  /// The largest error of a result, relative to its level.
  static double errorOf(SolutionReader solution) {
    double largest = 0;
    for (const auto& [variable, expected] : truth(300, -50, 900)) {
      const std::vector<float> found = solution.changes(variable);
      for (std::size_t c = 0; c < expected.size(); ++c) {
        // The level was 100 and is now 100 plus the change. If 300 is expected and 304 found, the
        // error is 4 / 400 = 0.01.
        largest = std::max(largest, std::abs(found.at(c) - expected[c]) / (100 + expected[c]));
      }
    }
    return largest;
  }
};

TEST_F(AutomaticAccuracyRun, ReachesTheTruthWherePlainStepsDoNot) {
  run(MARKET, "run", commandsFor(""));
  // Shows that the shocks are hard enough: if plain steps came within 1%, the cases below would
  // prove little.
  EXPECT_GT(errorOf(SolutionReader("run.sl4")), 0.01);
  struct Case {
    std::string criterion;
    double error;
  };
  // The size of the market place isn't part of the data.
  for (const auto& [criterion, error] : {Case{"data", 2e-4}, {"solution", 1e-5}, {"both", 1e-5}}) {
    const std::string accuracy =
        "automatic accuracy = yes ;\naccuracy figures = 5 ;\naccuracy percent = 100 ;\n";
    EXPECT_LT(errorOf(simulate(MARKET, commandsFor(accuracy + "accuracy criterion = " + criterion + " ;\n"))),
              error)
        << criterion;
  }
  // Each case writes to the same names, so this is the log of the last one, with both criteria.
  EXPECT_THAT(contentOf("run.aal"), HasSubstr("Completed 100.00000 percent."));
}

TEST_F(AutomaticAccuracyRun, RefusedResultsLeaveNoTrace) {
  // Ends in the middle of an instruction, so that the runs below can differ in just the number of
  // subintervals.
  const std::string accuracy =
      "extrapolation accuracy file = yes ;\nautomatic accuracy = yes ;\naccuracy percent = 30 ;\n"
      "accuracy criterion = solution ;\nsubintervals = ";
  // Five subintervals have the length 0.2 from the start. The second run comes to that length
  // after its first attempt with 0.5, so both accept the same pieces and must agree.
  const Ending direct = run(MARKET, "direct", commandsFor(accuracy + "5 ;\n"));
  // Both runs write their updated data to after.har, so the first result is moved away before the
  // second run.
  std::filesystem::rename("after.har", "direct.har");
  // The first attempt covers half of the shock and is far from good enough; the next covers a fifth too.
  const Ending redone = run(MARKET, "redone", commandsFor(accuracy + "2 ;\n"));
  EXPECT_THAT(direct.told, Not(HasSubstr("Redoing")));
  EXPECT_THAT(redone.told, HasSubstr("Reducing subinterval length from 0.50000000 to 0.20000000."));

  SolutionReader one("direct.sl4"), other("redone.sl4");
  for (const std::string& variable : one.variables()) {
    EXPECT_THAT(other.changes(variable), testing::Pointwise(testing::FloatEq(), one.changes(variable)))
        << variable;
  }
  har::Reader before("direct.har"), after("after.har");
  for (const char* header : {"PRIC", "SOLD", "STOK"}) {
    EXPECT_THAT(after.reals(header).values,
                testing::Pointwise(testing::FloatEq(), before.reals(header).values));
  }
  // Takes the text from the summary to the end, because the part before it may tell of the
  // redoing. If the heading is missing, substr throws and the test fails.
  const auto judgement = [](const std::string& file) {
    const std::string text = contentOf(file);
    return text.substr(text.find("ACCURACY SUMMARY FOR OVERALL RESULTS"));
  };
  EXPECT_EQ(judgement("redone.xac"), judgement("direct.xac"));
  EXPECT_THAT(contentOf("redone.xac"), HasSubstr("Subinterval length reduced to 0.20000000."));
  // The run below has the same name and replaces the file, so its size is taken first.
  const auto size = std::filesystem::file_size("redone.xac");
  run(MARKET, "redone", commandsFor(accuracy + "2 ;\ndebug options = 75 ;\n"));
  EXPECT_GT(std::filesystem::file_size("redone.xac"), size + 1000);  // what was refused stays
}

TEST_F(AutomaticAccuracyRun, TheCommandLineCanHaveGoodSubintervalsDoneAgain) {
  write("run.cmf", commands("shock need = uniform 10 ;\nsteps = 2 4 6 ;\n"));
  // The subinterval is good by itself with a shock this small, so it is the key on the command
  // line that has it done again.
  for (const char* key : {"-aaflsi=1", "-aaflsia=2", "-aafllast", "-csiflud=2,3", "-csifludexsi=1"}) {
    EXPECT_EQ(runProgram(MARKET, {"-cmf", "run.cmf", "-aa", key}, "run.out"), 0) << key;
    const std::string told = contentOf("run.out");
    const auto redone = told.find(" +++>  Redoing subinterval number ");
    EXPECT_NE(redone, std::string::npos) << key;
    // The search starts 30 characters on, beyond these words in the message just found, and so
    // finds a second redoing if there is one. Exactly one is wanted.
    EXPECT_EQ(told.find("Redoing subinterval", redone + 30), std::string::npos) << key;
    EXPECT_NEAR(SolutionReader("run.sl4").changes("p")[0], truth(10, 0, 0).at("p")[0], 1e-3) << key;
  }
}

TEST_F(AutomaticAccuracyRun, StopsWhenAccuracyIsOutOfReach) {
  // The figures asked for can't be reached with subintervals of at least 0.1, so what happens at
  // that minimum decides how the run ends.
  const std::string accuracy =
      "automatic accuracy = yes ;\naccuracy figures = 6 ;\naccuracy percent = 100 ;\n"
      "accuracy criterion = solution ;\nminimum subinterval length = 0.1 ;\n"
      "extrapolation accuracy file = yes ;\n";
  const Ending stopped = run(MARKET, "run", commandsFor(accuracy));
  EXPECT_EQ(stopped.status, 1);
  EXPECT_THAT(stopped.told, HasSubstr("(Does this simulation really have a solution?)"));
  EXPECT_THAT(stopped.told, HasSubstr("E-Insufficient accuracy"));
  // A stopped run leaves no solution file. Its accuracy file is kept under the name of an
  // unfinished one.
  EXPECT_FALSE(std::filesystem::exists("run.sl4"));
  EXPECT_THAT(contentOf("run.xac.unfinished"), HasSubstr("RESULTS for SUBINTERVAL number 1."));
  // With one more instruction the same run goes on at the minimum length, and its results are
  // still close to the truth.
  EXPECT_LT(errorOf(simulate(MARKET, commandsFor(accuracy + "minimum subinterval fails = continue ;\n"))),
            1e-3);
  const std::string told = contentOf("run.out");
  // The first message after the acceptance must announce a new subinterval and not another attempt
  // at this one. The 16 characters are the length of the text that is compared.
  const std::size_t next = told.find("+++>", told.find("Accepting these results"));
  EXPECT_EQ(told.substr(next, 16), "+++>  Beginning ");
}

/// Supply grows so much that the price would fall below zero in a long step.
TEST_F(AutomaticAccuracyRun, KeepsValuesInTheirRange) {
  const std::string shock = commands("shock capacity = uniform 500 ;\nsteps = 2 4 6 ;\n");
  const Ending warned = run(MARKET, "run", shock);
  EXPECT_THAT(warned.told, HasSubstr("%% Test that updated values of PRICE GT 0 fails since"));
  EXPECT_THAT(warned.told, HasSubstr("range-check warnings"));
  // The same shock that gave warnings above becomes an error once the test of updated values is
  // asked for.
  EXPECT_THAT(run(MARKET, "run", shock + "range test updated values = both ;\n").told,
              HasSubstr("E-Updated value out of range"));
  EXPECT_THAT(run(MARKET, "run",
                  commands("shock delStock = uniform -6 ;\nsteps = 2 4 ;\n"
                           "range test updated values = extrapolated ;\n"))
                  .told,
              HasSubstr("E-Extrap value out of range"));
  // With automatic accuracy the value out of range is a reason to try a shorter subinterval, so
  // the run reaches the end.
  SolutionReader solution = simulate(MARKET, shock + "automatic accuracy = yes ;\n");
  EXPECT_NEAR(solution.changes("p")[0], truth(0, 500, 0).at("p")[0], 0.01);
  EXPECT_THAT(contentOf("run.out"), HasSubstr("Redoing this subinterval."));
}

TEST_F(AutomaticAccuracyRun, SellsAllThatIsInStore) {
  const std::string accuracy = "steps = 3 5 7 ;\nautomatic accuracy = yes ;\n";
  // The first good gives up its whole stock. The check below is for an exact zero, since even a
  // tiny remainder of rounding, above or below, would be wrong in the data of the next year.
  simulate(MARKET, commands("shock need = uniform 5 ;\nshock delStock = -5 0 ;\n" + accuracy));
  EXPECT_EQ(har::Reader("after.har").reals("STOK").values[0], 0);
  // The next year starts from there.
  std::filesystem::rename("after.har", "market.har");
  simulate(MARKET, commands("shock need = uniform 5 ;\n" + accuracy));
}

TEST_F(AutomaticAccuracyRun, RefusesAnEndWithoutASolution) {
  const std::string closure =
                        "exogenous delRoom delFood ;\nrest endogenous ;\nverbal description = A crowd;\n",
                    accuracy = "automatic accuracy = yes ;\n";
  // The end itself has no solution here. With automatic accuracy the run gives up for want of
  // accuracy; with plain steps the check at the end refuses it.
  for (const auto& [shock, code] :
       {std::pair{"delRoom = -1 ;\n" + accuracy, "E-Insufficient accuracy"},
        {"delFood = -1 ;\n" + accuracy, "E-Insufficient accuracy"},
        {"delFood = -1 ;\nsteps = 3 5 7 ;\n", "E-No solution at the end"},
        {"delFood = -2 ;\nsteps = 3 5 7 ;\nsubintervals = 2 ;\n", "E-No solution at the end"}}) {
    const Ending ending = run(CROWD, "run", closure + "shock " + shock);
    EXPECT_EQ(ending.status, 1) << shock;
    EXPECT_THAT(ending.told, HasSubstr(code)) << shock;
  }
  // What only the last pass begins is sound, and what bends before the end.
  simulate(CROWD, closure + "shock delFood = -0.4 ;\nsteps = 2 ;\n");
  simulate(CROWD, closure + "shock delFood = -0.4 ;\nshock delRoom = 1 ;\nsteps = 1 3 5 ;\n" + accuracy);
  // A little is enough.
  SolutionReader solution = simulate(CROWD, closure + "shock delFood = -0.9999 ;\n" + accuracy);
  // The price fits 1 / (1 + delFood): at -0.9999 it is 10000 times what it was, a change of
  // 999900%, and it has no value at -1.
  EXPECT_NEAR(solution.changes("price")[0] / 1e6, 1, 0.01);
  // Where a subinterval before the last one would end without a solution, a shorter one is tried.
  SolutionReader beyond =
      simulate(CROWD, closure + "shock delFood = -10 ;\nsubintervals = 10 ;\nsteps = 4 8 12 ;\n" + accuracy);
  EXPECT_NEAR(beyond.changes("price")[0], -1000 / 9.0, 0.01);
}

TEST_F(AutomaticAccuracyRun, PassesByWhereThereIsNoSolution) {
  const std::string shocks =
      "exogenous delTime s ;\nrest endogenous ;\nverbal description = A pole;\n"
      "shock delTime = 1 ;\nshock s = 10 ;\nsubintervals = 2 ;\nsteps = 2 4 6 ;\n";
  // The plain run has to fail first, or the success below would say nothing about automatic
  // accuracy.
  EXPECT_EQ(run(POLE, "run", shocks).status, 1);
  SolutionReader solution = simulate(POLE, shocks + "automatic accuracy = yes ;\n");
  EXPECT_NEAR(solution.changes("y")[0], 10, 1e-4);
  EXPECT_THAT(contentOf("run.out"),
              HasSubstr("(Will redo this subinterval to try to avoid this singularity.)"));
  // Shorter steps don't help where it begins.
  writeMarket("market.har", {{"apples", 1, 40, 40, -1, 5}, goods[1]});
  const std::string told = run(MARKET, "run", commandsFor("automatic accuracy = yes ;\n")).told;
  EXPECT_THAT(told, testing::AllOf(HasSubstr("E-LHS numerically singular"), Not(HasSubstr("Redoing"))));
}

}  // namespace
