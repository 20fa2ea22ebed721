// What users can ask for around the passes of a simulation.

#include <random>

#include "market_test.h"
#include "support/messages.h"

namespace {

using testing::HasSubstr;

// Runs the small market with optional statements and checks what they add to the log, the display
// file and the files kept, and what they must leave alone. A typical test makes a usual run first,
// keeps its results or text, repeats the run with more statements and compares the two. Runs share
// fixed file names, with after.har for the updated data, so where it matters values are read, or
// old files removed, before the next run. SolverOptions does the same for the ways of solving the
// equations.
class PassOptions : public MarketTest {
 protected:
  const std::string shocks = "shock need = uniform 60 ;\nshock side = 20 ;\n";
};

TEST_F(PassOptions, SingleCalculationsAreKeptAsIfTheyWereTheOnlyOnes) {
  struct Case {
    std::string wanted;
    std::vector<int> steps;
  };
  std::map<int, SolutionReader> alone;
  std::map<int, std::vector<float>> prices;
  for (const int steps : {2, 4, 6}) {
    alone.try_emplace(steps, simulate(MARKET, commands(shocks + filled("steps = {} ;\n", steps)), "alone"));
    // Read at once, since the next run writes after.har anew.
    prices[steps] = har::Reader("after.har").reals("PRIC").values;
  }
  for (const auto& [wanted, steps] : {Case{"all", {2, 4, 6}}, {"last", {6}}}) {
    // The round with all leaves after.ud5 behind, which would spoil the check that last doesn't
    // write it.
    for (const char* file : {"after.ud5", "after.ud6", "after.ud7"}) std::filesystem::remove(file);
    SolutionReader together =
        simulate(MARKET, commands(shocks + "subtotal need = need ;\nsteps = 2 4 6 ;\nSSL = " + wanted +
                                  " ;\nSUP = " + wanted + " ;\n"));
    // One text comes before those of the single calculations: there are 4 with all and 2 with
    // last. That is why the text of calculation k stands at k + 1.
    EXPECT_EQ(together.file().texts("STDS").size(), steps.size() + 1);
    for (std::size_t k = 0; k < steps.size(); ++k) {
      const int n = steps[k];
      EXPECT_EQ(together.file().texts("STDS")[k + 1], filled("Results from the {}-step solution", n));
      for (const char* variable : {"p", "x", "wtot", "area"}) {
        // Numbers go by the order of the calculations kept, from 002S on: the 6-step one is 004S
        // with all, but 002S with last.
        EXPECT_EQ(together.results(variable, filled("00{}S", k + 2)), alone.at(n).results(variable))
            << variable << n;
      }
      // These files are numbered by the place of a calculation among 2, 4 and 6, whether the
      // others are kept or not: 2 gives .ud5, 4 gives .ud6 and 6 gives .ud7.
      EXPECT_EQ(har::Reader(filled("after.ud{}", n / 2 + 4)).reals("PRIC").values, prices[n]);
    }
    EXPECT_EQ(std::filesystem::exists("after.ud5"), wanted == "all");
  }
}

TEST_F(PassOptions, PassesTellAndKeepWhatTheUserWants) {
  std::vector<Good> market = goods;
  market[0].elasticity = 0;  // the supply of apples holds an entry that is zero
  writeMarket("market.har", market);
  struct Case {
    std::string option, text;
    int count;
  };
  const std::string transfer = "xtransfer unread from file DATA to updated file ;";
  // Two steps take three passes here, so what is told on each pass counts 3 and what is told on
  // one pass counts 1. Without the zero entry of apples the figure for the matrix is 13, with it
  // 14: in one pass under IZ1 = no, in two under KZ2 = yes.
  for (const Case& c : {Case{"", "Formula for 'WANTED'", 1},
                        {"EAA = yes ;", "Formula for 'WANTED'", 3},
                        {"EAA = no ;", "Formula for 'WANTED'", 1},
                        {"", "(Number of nonzeros is 2, all on the LHS.)", 5},
                        {"", "(Number of nonzeros is 2, all corresponding to shocks.)", 1},
                        {"", "matrix is 13.", 3},
                        {"IZ1 = no ;", "matrix is 14.", 1},
                        {"KZ2 = yes ;", "matrix is 14.", 2},
                        {"DWS = yes ;", "VALUE(GOODS)", 3},
                        {"NUD = yes ;\n" + transfer, "makes no difference in this run", 2},
                        {"NWR = yes ;\n" + transfer, "makes no difference in this run", 0},
                        {"SUP = all ;\nintermediate file DATA = q ;", "makes no difference in this run", 2},
                        {"extrapolation accuracy file = yes ;", "makes no difference in this run", 1},
                        {"complementarity redo_steps = no ;", "makes no difference in this run", 1}}) {
    const Ending ending = run(MARKET, "run", commands(shocks + "steps = 2 ;\n" + c.option));
    EXPECT_EQ(ending.status, 0);
    EXPECT_EQ(countOf(c.text, ending.told + contentOf("run.dis")), c.count) << c.option << ending.told;
  }
}

/// The three calculations begin with the same step, which is worked out and shown once.
TEST_F(PassOptions, TheSameDataAreShownOnce) {
  const Ending ending =
      run(MARKET, "run", commands(shocks + "steps = 2 4 6 ;\nDWS = yes ;\npostsim = no ;\nCPU = yes ;\n"));
  EXPECT_EQ(ending.status, 0);
  // There are 15 passes, but the start common to the three calculations is displayed once instead
  // of three times: 15 - 2 = 13.
  EXPECT_EQ(countOf("VALUE(GOODS)", contentOf("run.dis")), 13);
  for (const char* line :
       {"(Beginning the backsolve", "(Beginning the update after pass", "[CPU for step "}) {
    // Calculations of 2, 4 and 6 steps make one pass more than they have steps: 3 + 5 + 7 = 15.
    EXPECT_EQ(countOf(line, ending.told), 15) << line;
  }
  EXPECT_EQ(countOf("after-first-LU-decomp part", ending.told), 3);
  EXPECT_EQ(countOf("up to first solve", ending.told), 1);
}

/// With debug switch 43 a step isn't half of one that covers twice as much.
TEST_F(PassOptions, EachCalculationHasItsOwnFirstStep) {
  SolutionReader solution = simulate(
      MARKET, commands("shock side = 20 ;\nmethod = euler ;\nsteps = 1 2 3 ;\ndebug options = 43 ;\n"));
  // By truth() the area grows by the factor 1.2 * 1.2 = 1.44, so the exact change is 44. The
  // tolerance leaves room for what extrapolating from 1, 2 and 3 Euler steps misses.
  EXPECT_NEAR(solution.changes("area")[0], 44, 0.1);
}

/// Only the data are lost that can't be written.
TEST_F(PassOptions, ResultsStayWhenOtherFilesHaveNoPlace) {
  const std::string usual = commands(shocks + "steps = 2 4 6 ;\n");
  const std::vector<float> expected = simulate(MARKET, usual).file().reals("CUMS").values;
  // Old results must go first, or they could pass for those of the failing run.
  std::filesystem::remove("run.sl4");
  std::filesystem::remove("run.slc");
  std::string full = usual;
  // Linux lets /dev/full be opened but fails writes to it for want of space, so the trouble comes
  // with writing and not with opening. The 9 is the length of after.har.
  full.replace(full.find("after.har"), 9, "/dev/full");
  const std::string table =
      "xfile (new) O \"/dev/full\" ;\nxwrite (postsim) VALUE to file O header \"A\" ;\n";
  // First the updated data have no place, then a table written after the simulation. Both times
  // the run must end with 1 and still keep its solution.
  for (const std::string& text : {full, usual + table}) {
    EXPECT_EQ(run(MARKET, "run", text).status, 1);
    EXPECT_EQ(SolutionReader("run.sl4").file().reals("CUMS").values, expected);
    // remove() returns true only if the file was there, so this checks for both files and clears
    // them for the next round.
    EXPECT_TRUE(std::filesystem::remove("run.slc") && std::filesystem::remove("run.dis"));
  }
}

TEST_F(PassOptions, ASingleCalculationIsNotKeptTwice) {
  SolutionReader solution = simulate(MARKET, commands(shocks + "steps = 4 ;\nSSL = all ;\nSUP = all ;\n"));
  EXPECT_FALSE(solution.file().has("STDS"));
  EXPECT_FALSE(std::filesystem::exists("after.ud5"));
}

TEST_F(PassOptions, WithoutUpdatedDataThoseOfCalculationsAreNotKeptEither) {
  const Ending ending = run(MARKET, "run", commands(shocks + "steps = 2 4 ;\nNUD = yes ;\nSUP = all ;\n"));
  EXPECT_EQ(countOf("makes no difference in this run", ending.told), 2) << ending.told;
}

/// What is said of shocks is checked also when nothing is solved, if there is a closure.
TEST_F(PassOptions, ShocksCountWithoutASimulation) {
  const std::string only = "simulation = no ;\n";
  const Ending right = run(MARKET, "run", commands(only + shocks));
  EXPECT_EQ(right.status, 0);
  for (const char* told : {"------- MODEL REPORT ------", "(All components of 'need' chosen to be shocked"})
    EXPECT_THAT(right.told, testing::HasSubstr(told));
  const Ending wrong = run(MARKET, "run", commands(only + "shock demand = uniform 60 ;\n"));
  EXPECT_EQ(wrong.status, 1);
  EXPECT_THAT(wrong.told, testing::HasSubstr("'demand' is not one of the variables"));
  // commands() would bring the closure, so this text is put together without it.
  const Ending withoutClosure = run(MARKET, "run", only + "file DATA = market.har ;\n" + shocks);
  EXPECT_EQ(withoutClosure.status, 0) << withoutClosure.told;
}

/// The market's description says from where on shocks are known, but not the closure.
TEST_F(PassOptions, ShocksFromCoefficientsWaitForTheClosure) {
  SolutionReader solution = simulate(MARKET, commands("shock capacity = coefficient STOCK ;\nsteps = 2 ;\n"));
  // The values are the stocks in goods, 5 for apples and 20 for bread, which the run has to get
  // from market.har before it can set the shocks.
  EXPECT_THAT(solution.changes("capacity"), testing::ElementsAre(5, 20));
}

/// Whatever else a run shows, keeps or works out, in any combination.
TEST_F(PassOptions, TheResultsStayTheSame) {
  // A combination takes at most one text from each group, so statements that exclude one another,
  // such as EAA = yes and EAA = no, share a group.
  const std::vector<std::vector<std::string>> choices{
      {"EAA = yes ;", "EAA = no ;"},
      {"DWS = yes ;", "NDS = yes ;", "display file = shown.txt ;", "xdisplay WANTED ;"},
      {"NWR = yes ;",
       "xfile (new) MORE \"more.har\" ;\nxset DEAR = GOODS - \"apples\" ;\n"
       "xwrite (all,d,DEAR) VALUE(d) to file MORE header \"DEAR\" ;"},
      {"postsim = no ;",
       "xpostsim (begin) ;\nxset LAST = GOODS ranked up by x ;\nxdisplay x ;\n"
       "xpostsim (end) ;"},
      {"SLC file = no ;", "UDC file = yes ;", "UDC file = yes ;\nAVC file = yes ;"},
      {"servants = 1 ;", "servants = 2 ;"},
      {"subtotal need = need ;\nsubtotal side = place ;"},
      {"SSL = all ;\nSUP = last ;"},
      {"extrapolation accuracy file = yes ;"},
      {"equations file = whole ;"},
      {"condensation information file = condensed.txt ;"},
      {"levels results = no ;", "assertions = no ;", "range test initial values = no ;", "SUI = yes ;"},
      {"CPU = yes ;", "log file = yes ;", "WHS = no ;", "initialise coefficients = 5 ;"},
      {"debug options = 1 84 139 176 ;", "debug options = 12 141 168 192 ;", "debug options = 14 161 ;",
       "debug options = 74 110 206 ;"}};
  // The seed is fixed, and mt19937 gives the same numbers with every standard library. Remainders,
  // unlike the library's distributions, whose results may differ, keep the 40 combinations the
  // same everywhere.
  std::mt19937 random(23);
  const auto draw = [&random](std::size_t below) { return random() % below; };
  const std::string usual = commands(shocks + "steps = 2 4 6 ;\n");
  const std::vector<float> expected = simulate(MARKET, usual).file().reals("CUMS").values;
  for (int i = 0; i < 40; ++i) {
    std::string more;
    for (const std::vector<std::string>& choice : choices) {
      if (draw(2) == 0) more += choice[draw(choice.size())] + '\n';
    }
    write("run.cmf", usual + more);
    // Without this, a run that wrote no solution would be judged by the one before it.
    std::filesystem::remove("run.sl4");
    // timeout ends a run that hangs after 20 seconds, with a status other than 0. The test then
    // stops here, as there may be no solution to read.
    ASSERT_EQ(runProgram("/usr/bin/timeout", {"20", MARKET, "-cmf", "run.cmf"}, "run.out"), 0)
        << more << contentOf("run.out");
    EXPECT_EQ(SolutionReader("run.sl4").file().reals("CUMS").values, expected) << more;
  }
}

/// What a switch shows isn't there without it.
TEST_F(PassOptions, DebugSwitchesDoWhatTheySay) {
  const std::string usual = commands(shocks + "steps = 2 4 6 ;\nextrapolation accuracy file = yes ;\n");
  const auto toldBy = [](const std::string& commandFile) {
    const Ending ending = run(MARKET, "run", commandFile);
    EXPECT_EQ(ending.status, 0);
    // The usual commands ask for run.xac, the extrapolation accuracy file, so text that a switch
    // puts there counts too.
    return ending.told + contentOf("run.xac");
  };
  const std::string without = toldBy(usual);
  for (const auto& [number, text] : {std::pair{1, "------> KSTEP =   3 NSTEP =   7"},
                                     {3, "(Reusing pivots successful in MA48B.)"},
                                     {71, "MMNZ=10, MMNZ1=10 and MMNZ2=10"},
                                     {81, "NEXFL=0"},
                                     {84, "PRICE(bread): "},
                                     {102, "Diagonal blocks end at rows: "},
                                     {110, "pivot number 1. Eq: "},
                                     {139, "endmstsl. need, component 1. SHVAL=60.000000"},
                                     {141, "NUMST=2"},
                                     {150, "Beginning check on diag entries"},
                                     {170, "Nonzeros in LHS follow"},
                                     {176, "DOIG values"},
                                     {192, "Maximum error"},
                                     {193, "Variable need(GOODS)"},
                                     {199, "Overwriting ENDSOL"},
                                     {206, "RHS entries"}}) {
    // Looking for the text in the plain run as well makes sure that the switch is what brings it.
    EXPECT_EQ(countOf(text, without), 0) << number;
    EXPECT_GT(countOf(text, toldBy(usual + filled("debug options = {} ;\n", number))), 0) << number;
  }
  // Of the two numbers just 168 is counted and explained; 165 must be passed over without an entry
  // of its own.
  EXPECT_THAT(
      toldBy(usual + "debug options = 165 168 ;\n"),
      testing::AllOf(testing::HasSubstr("(1 debug options set.)\n  [168: all shock values are listed]"),
                     testing::Not(testing::HasSubstr("[165:"))));
  for (const auto& [switches, status] : {std::pair{"198", 4}, {"198 30", 0}}) {
    const std::string many =
        "method = euler ;\nsteps = 3 5 7 ;\nsubintervals = 20 ;\nshock need = uniform 7.3 ;\n";
    EXPECT_EQ(run(MARKET, "run", commands(many + filled("debug options = {} ;\n", switches))).status, status);
  }
}

/// A file that isn't there without a switch, or is gone with it.
TEST_F(PassOptions, DebugSwitchesKeepAndDeleteFiles) {
  const std::string usual = commands(shocks + "steps = 2 ;\nSLC file = no ;\nequations file = whole ;\n");
  // isNew tells which way a switch works: whole.eq4 is there only without 9, run.slc and run.pwk
  // only with 124, though the commands say SLC file = no.
  for (const auto& [number, file, isNew] :
       {std::tuple{9, "whole.eq4", false}, {124, "run.slc", true}, {124, "run.pwk", true}}) {
    for (const bool isSet : {false, true}) {
      // Each round must judge what its own run leaves, not a file from the round before.
      std::filesystem::remove(file);
      EXPECT_EQ(run(MARKET, "run", usual + (isSet ? filled("debug options = {} ;\n", number) : "")).status,
                0);
      EXPECT_EQ(std::filesystem::exists(file), isSet == isNew) << number;
    }
  }
}

TEST_F(PassOptions, UpdatedValuesAreKeptAlsoWithoutReports) {
  simulate(MARKET, commands(shocks + "steps = 2 ;\nUDC file = yes ;\npostsim = no ;\n"));
  // Array 0001 of run.udc must hold the updated prices, although postsim = no leaves the reports
  // out.
  EXPECT_EQ(har::Reader("run.udc").reals("0001").values, har::Reader("after.har").reals("PRIC").values);
}

TEST_F(PassOptions, DebugSwitchesKeepWhatEachCalculationEndsWith) {
  const std::string usual =
      shocks + "method = euler ;\nsteps = 2 4 ;\nsubintervals = 2 ;\nUDC file = yes ;\n";
  simulate(MARKET, commands(usual), "usual");
  const std::vector<float> data = har::Reader("after.har").reals("PRIC").values;
  simulate(MARKET, commands(usual + "debug options = 161 173 ;\n"));
  EXPECT_EQ(har::Reader("after.har").reals("PRIC").values, data);
  const std::vector<float> two = har::Reader("run.uc5").reals("0001").values,
                           four = har::Reader("run.uc6").reals("0001").values;
  EXPECT_EQ(har::Reader("after.ud5").reals("PRIC").values, two);
  EXPECT_EQ(har::Reader("after.ud6").reals("PRIC").values, four);
  ASSERT_EQ(two.size(), data.size());
  // Euler's error shrinks about as 1/n, so errors of e/2 with two steps and e/4 with four cancel:
  // 2 * e/4 - e/2 = 0. The final data must therefore be this extrapolation of the two ends. The
  // ASSERT on the sizes keeps the index in range.
  for (std::size_t i = 0; i < data.size(); ++i) EXPECT_NEAR(data[i], 2 * four[i] - two[i], 1e-4 * data[i]);
}

TEST_F(PassOptions, TheEquationsFileIsTheSameWithoutASimulation) {
  simulate(MARKET, commands(shocks + "steps = 2 ;\nequations file = whole ;\n"));
  const Ending ending = run(MARKET, "run", commands("simulation = no ;\nequations file = alone ;\n"));
  EXPECT_EQ(ending.status, 0) << ending.told;
  har::Reader whole("whole.eq4"), alone("alone.eq4");
  EXPECT_EQ(alone.reals("NONZ").values, whole.reals("NONZ").values);
}

class SolverOptions : public MarketTest {};

TEST_F(SolverOptions, ChangeTheWayAndNotTheResults) {
  const std::string shocks = "steps = 2 4 ;\nshock need = uniform 20 ;\nCPU = yes ;\n";
  const auto resultsOf = [](const std::string& name) {
    return har::Reader(name + ".sl4").reals("CUMS").values;
  };
  simulate(MARKET, commands(shocks), "usual");
  struct Case {
    std::string statements;
    std::vector<const char*> told;
  };
  for (const Case& c :
       {Case{"M28 = yes ;",
             {"Using MA28 routines (rather than MA48)", "CPU time for MA28A",
              "After LU decomposition by MA28A"}},
        {"start with MMNZ = 1 ;",
         {"(Starting with MMNZ=1, MMNZ1=1, MMNZ2=1.)", "[Exit from MA50AG", "ADVICE", "extra reallocations"}},
        {"start with MMNZ1 = 900 ;", {"(Starting with MMNZ=900, MMNZ1=900, MMNZ2=900.)", "MMNZ=900"}},
        {"ma48 use_original = yes ;\nstart with MMNZ2 = 5 ;",
         {"[Calling MA48A.]", "[Calling MA48B.]", "(Ignoring \"start"}},
        {"ma48 compress = few ;\nma48 increase_mmnz = slow ;",
         {"only a FEW compressions", "increase MMNZ slowly"}},
        {"scale equations = yes ;", {"will be scaled"}}}) {
    SCOPED_TRACE(c.statements);
    const Ending ending = run(MARKET, "other", commands(shocks + c.statements + '\n'));
    EXPECT_EQ(ending.status, 0);
    for (const char* text : c.told) EXPECT_THAT(ending.told, HasSubstr(text));
    // Solving in another way can round differently, so results are compared within 1e-4 and not
    // exactly, as in TheResultsStayTheSame.
    EXPECT_THAT(resultsOf("other"), testing::Pointwise(testing::FloatNear(1e-4F), resultsOf("usual")));
  }
  // Contradictory or malformed statements must stop the run with 1 and an E- message instead of
  // being ignored.
  for (const auto& [statements, code] :
       {std::pair{"M28 = yes ;\nLU decompose transpose = yes ;", "E-Cannot LU decomp tranpose if using MA28"},
        {"start with banana = 4 ;", "E-Unexpected \"start with\" statement"},
        {"start with MMNZ = many ;", "E-"},
        {"share_memory yes ;\nshare_memory no ;", "E-Problem with share_memory statements"}}) {
    const Ending ending = run(MARKET, "wrong", commands(shocks + statements + '\n'));
    EXPECT_EQ(ending.status, 1) << statements;
    EXPECT_THAT(ending.told, HasSubstr(code)) << statements;
  }
}

}  // namespace
