// A run that fails says why, exits with status 1, and leaves the user's data and earlier results as they
// were.

#include <signal.h>
#include <sys/resource.h>

#include <chrono>

#include "economy_run.h"
#include "market_test.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;

// Provokes runs that fail, warn or are cut off, and checks their exit status, the text they tell
// and the files they leave. The tests take a snapshot of the directory with files(), a map from
// name to content, and compare it with the state after a later run. Most mistakes are made by
// changing one place in a good Command file or one thing in the market data. Interrupted first
// makes two complete sets of results, so that a run that was cut off can be judged both by the old
// files and by those it was to make.
struct Mistake {
  std::string was, is;  ///< what changes in a good Command file
  // Compared as a substring, so a characteristic part of the message is enough.
  std::string message;
};

TEST_F(MarketTest, MistakesAreExplainedAndDamageNothing) {
  // Each copy is wrong in one way: flat has no slope and no elasticity for bread, none has no sale
  // of apples, and many has a third good where 2 names are expected.
  std::vector<Good> flat = goods, none = goods, many = goods;
  flat[1].slope = flat[1].elasticity = 0;
  none[0].sold = 0;
  many.push_back(goods[0]);
  many.back().name = "cheese";
  writeMarket("flat.har", flat);
  writeMarket("none.har", none);
  writeMarket("many.har", many);
  {
    // The block ends the life of the reader and both writers before the program opens these files.
    // SOLD gets one value where two goods need two, and nameless.har has no header GOOD to name
    // the goods.
    har::Reader whole("market.har");
    har::Writer part("part.har");
    for (const char* header : {"GOOD", "PRIC", "SLOP", "ELAS", "STOK"}) part.copy(whole, header);
    part.matrix("SOLD", "of one good only", {60});
    part.close();
    har::Writer nameless("nameless.har");
    nameless.copy(whole, "PRIC");
    nameless.close();
  }
  const std::string good = commands(
      "shock need = uniform 10 ;\nmethod = gragg ;\nsteps = 2 4 6 ;\n"
      "extrapolation accuracy file = yes ;\n");
  // The good run comes first so that there are results which a failing run could damage, and the
  // snapshot must be taken after it.
  simulate(MARKET, good);
  const auto before = files();

  // Naming Mistake in the first element gives the list its type, so bare braces do for the rest. A
  // replacement may bring further statements: the one with delStock ends in a line for the range
  // test, which is closed by the semicolon that followed the old text.
  for (const auto& [was, is, message] : {
           Mistake{"need = uniform 10", "need = uniform -100",
                   "The shock of -100.00000 per cent to need(apples)\n"
                   "   would result in that variable being exactly zero"},
           {"need = uniform 10", "delStock = uniform -30 ;\nrange test updated values = extrapolated",
            "Test that extrapolated values of STOCK GE 0 fails since\n    STOCK(apples)=-25.000000"},
           {"need = uniform 10", "need(\"pears\") = 10",
            "Argument number 1 of variable 'need' is '\"pears\"'.\n   This is not an element of the required "
            "set 'GOODS'.\n   Elements of 'GOODS': apples, bread\n"},
           {"need = uniform 10", "needs = uniform 10", "'needs' is not one of the variables"},
           {"need = uniform 10", "p = uniform 10", "No components of 'p' are exogenous."},
           {"market.har", "flat.har", "(\"bread\")\" would not be used."},
           {"market.har", "none.har", "Assertion \"something is sold\" does not hold"},
           {"market.har", "many.har", "At header 'GOOD' expected 2 names but found 3."},
           {"market.har", "nameless.har", "The data don't name the elements of set 'GOODS' (goods).\n"},
           {"market.har", "part.har", "Amount of data at header 'SOLD' is not as expected."},
           {"market.har", "missing.har", "UNABLE TO OPEN EXISTING FILE 'missing.har'."},
           {"market.har", "run.cmf",
            "The file run.cmf\n     is damaged, or isn't a file of the kind expected."},
           {"side ;", ";", "(You require 1 more exogenous.)"},
           {"side ;", "side wtot ;", "(You require 1 more endogenous.)"},
           {"capacity delStock", "capacity(\"bread\") area delStock", "no coefficients shown:\n    E_area"},
           {"verbal description = A market;", "", "Verbal description missing."},
           {"side ;", "side ;\nSVI file = market.har ;",
            "can't become the Set/Variable Information file:\n  it is the data file DATA."},
           {"side ;", "side ;\nclosure information file = run.cmf ;",
            "can't become the Closure Information file:\n  it is the Command file."},
           {"steps =", "stepps =", "error in your Command file.\n  %% Line 8: Unknown keyword 'stepps'"},
           {"2 4 6", "2 4 5", "all step numbers must be even or all must be odd."},
       }) {
    std::string text = good;
    // Changes the first occurrence alone. The text in was must occur in the good file, otherwise
    // replace throws std::out_of_range.
    text.replace(text.find(was), was.size(), is);
    const Ending ending = run(MARKET, "run", text);
    EXPECT_EQ(ending.status, 1) << text << ending.told;
    EXPECT_THAT(ending.told, HasSubstr(message)) << text;
    // A failing run may add the three files erased here. Anything else that is added, removed or
    // changed makes the maps differ.
    auto after = files();
    after.erase("run-assert-arith-fail.har");  // holds the values of a failed assertion
    after.erase("run.dis.unfinished");         // what was shown before
    after.erase("run.xac.unfinished");         // and how accurate it was
    EXPECT_EQ(after, before) << text;
  }
}

/// What isn't touched by an overflow has its usual results.
TEST_F(MarketTest, AnOverflowStaysWhereItHappens) {
  // 3E38 lies just below the largest float, about 3.4E38, so the shock itself can be read while
  // calculations with it overflow. The last statement is left open for warn or fatal.
  const std::string huge = commands(
      "shock side = 3E38 ;\nshock need = uniform 40 ;\nmethod = euler ;\nsteps = 2 4 6 ;\narithmetic problems = ");
  SolutionReader solution = simulate(MARKET, huge + "warn ;\n");
  for (const char* variable : {"p", "x"}) {
    for (const float change : solution.changes(variable)) EXPECT_NEAR(change, 40, 1e-4);
  }
  EXPECT_THAT(contentOf("run.out"), AllOf(HasSubstr("There have been    4 arithmetic problems."),
                                          testing::Not(HasSubstr("Falls of more than 100 per cent"))));
  // The same overflow now ends the run, and the message names the variable being combined.
  EXPECT_THAT(run(MARKET, "run", huge + "fatal ;\n").told,
              AllOf(HasSubstr("while combining multistep solutions\n   for area."),
                    HasSubstr("(E-Arithmetic problem encountered during routine KGCBSL)")));
}

TEST_F(EconomyRun, AnOverflowBelongsToItsOwnSubmatrix) {
  makeEconomy();
  // 1e37 still fits in a float, so the overflow arises in the work on a submatrix, and the message
  // must name the variable it belongs to.
  EXPECT_THAT(run(PROGRAM, "run", commands("shock phi = 1e37 ;\nsteps = 2 4 6 ;\n")).told,
              HasSubstr("This occurred doing submatrix for variable \"phi\",\n      in equation"));
}

TEST_F(EconomyRun, OfLowAccuracyIsReportedWhole) {
  makeEconomy();
  // The failed assertion and the end of the post-sim job must both be told along with the error,
  // so low accuracy doesn't cut the reports short.
  EXPECT_THAT(run(PROGRAM, "run", commands("shock f3toth = 30 ;\nsteps = 2 4 6 ;\nUDC file = yes ;\n")).told,
              AllOf(HasSubstr("SALES-MAKE_I = tiny\" does not hold."),
                    HasSubstr("[Finished the Post-sim Job.]"), HasSubstr("(E-Accuracy too low)")));
}

TEST_F(MarketTest, ValuesOutOfRangeAreToldAtTheEnd) {
  // The same shock ends the run in the table of mistakes, where the Command file also asks for a
  // range test of extrapolated values. Without that line it leads to warnings and status 0.
  const Ending ending = run(MARKET, "run", commands("shock delStock = uniform -30 ;\nsteps = 2 4 6 ;\n"));
  EXPECT_EQ(ending.status, 0);
  EXPECT_THAT(ending.told,
              AllOf(HasSubstr("range-check warnings."), HasSubstr("(There were         1 warnings.)")));
}

TEST_F(MarketTest, EveryInitialValueOutOfRangeCounts) {
  std::vector<Good> owed = goods;
  // Both stocks are negative, so a check that stopped at the first one would miss bread.
  owed[0].stock = -5, owed[1].stock = -20;
  writeMarket("market.har", owed);
  const Ending ending =
      run(MARKET, "run", commands("shock need = uniform 10 ;\nmethod = euler ;\nsteps = 1 ;\n"));
  EXPECT_EQ(ending.status, 0);
  EXPECT_THAT(ending.told, AllOf(HasSubstr("STOCK(apples)=-5."), HasSubstr("STOCK(bread)=-20."),
                                 HasSubstr("There have been 3 range-check warnings.")));
}

/// A run over the results of an earlier one, which doesn't come to its end.
class Interrupted : public EconomyRun {
 protected:
  // The order matters: whole_ keeps the files of a finished run with phi = 2, then a run with phi
  // = 1 replaces them and becomes before_. Writing run.cmf last makes the runs in the tests use
  // phi = 2 again, so new results can be told from old ones.
  Interrupted() {
    makeEconomy();
    simulate(PROGRAM, instructions_);
    whole_ = files();
    simulate(PROGRAM, commands("shock phi = 1 ;\nsteps = 2 4 6 ;\n"));
    before_ = files();
    write("run.cmf", instructions_);
  }

  /// Every file is as it was or as large as the new run makes it. The Solution file is whole before the
  /// reports have made their sets.
  void expectNoHalfFile(const std::string& when) const {
    for (const auto& [name, content] : files()) {
      if (name.find(".unfinished") != std::string::npos) continue;  // a working name
      ASSERT_TRUE(before_.contains(name)) << name << when;
      // Unchanged content means that the run hasn't replaced the file, and the size of the
      // finished run means that it has replaced it completely.
      if (content == before_.at(name) || content.size() == whole_.at(name).size()) continue;
      // A Solution file of another size is accepted if it can be read and holds the new run's phi
      // = 2.
      ASSERT_EQ(name, "run.sl4") << when;
      EXPECT_THAT(SolutionReader(name).changes("phi"), testing::ElementsAre(2)) << when;
    }
  }

  std::map<std::string, std::string> whole_, before_;

 private:
  const std::string instructions_ = commands("shock phi = 2 ;\nsteps = 2 4 6 ;\n");
};

TEST_F(Interrupted, ByAFullDisk) {
  // Going beyond the file size limit normally kills a process with this signal. Ignored, which a
  // started program inherits, it lets the write fail with an error that the program can tell.
  signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  for (const char* tooLarge : {"run.dis", "run.sl4", "run.slc"}) {
    // One byte less than the earlier version of this file, so that it can't be written whole. The
    // hard limit stays as it was, because the soft one couldn't be raised again above a lowered
    // one.
    const rlimit small{before_.at(tooLarge).size() - 1, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const int status = runProgram(PROGRAM, {"-cmf", "run.cmf"}, "run.out");
    // Restored before the checks, as the limit applies to this process too.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_EQ(status, 1) << tooLarge;
    EXPECT_THAT(contentOf("run.out"), HasSubstr("Is the disk full?")) << tooLarge;
    expectNoHalfFile(tooLarge);
    // This working file may remain after a failure; with it gone, the count shows whether there
    // are other leftovers.
    std::filesystem::remove("run.dis.unfinished");
    EXPECT_EQ(files().size(), before_.size()) << tooLarge;
  }
}

TEST_F(Interrupted, BySignals) {
  constexpr int moments = 4;
  const auto start = std::chrono::steady_clock::now();
  runProgram(PROGRAM, {"-cmf", "run.cmf"}, "run.out");
  // The length of an undisturbed run sets the scale: at 2 seconds, the signals would come after
  // 0.5, 1, 1.5 and 2 seconds.
  const std::chrono::duration<double> whole = std::chrono::steady_clock::now() - start;
  int killed = 0;
  for (const std::string which : {"INT", "TERM", "KILL"}) {  // only the last one can leave something
    for (int moment = 1; moment <= moments; ++moment) {
      const std::string seconds = std::to_string(whole.count() * moment / moments);
      // A run that ends in time gives 0 and isn't counted; timeout returns another status when it
      // had to send the signal.
      killed +=
          runProgram("/usr/bin/timeout", {"-s", which, seconds, PROGRAM, "-cmf", "run.cmf"}, "run.out") != 0;
      expectNoHalfFile(" after " + seconds + " seconds and " + which);
      // INT and TERM can be caught, so the program can remove its working files, but KILL can't.
      // It comes last in the list, so its leftovers don't disturb these counts.
      if (which != "KILL") {
        EXPECT_EQ(files().size(), before_.size()) << which;
      }
    }
  }
  // If no run had been cut off, the checks above would have shown nothing about signals.
  EXPECT_GT(killed, 0);
  // What was left disturbs no other run.
  EXPECT_EQ(runProgram(PROGRAM, {"-cmf", "run.cmf"}, "run.out"), 0);
  expectNoHalfFile(" at last");
}

}  // namespace
