// Runs without a Command file: the user answers questions.

#include <sys/stat.h>

#include "economy_run.h"
#include "market_test.h"
#include "support/system.h"

using testing::HasSubstr;
using testing::Not;

// Google Test wants one fixture class per suite, so the test on the sample economy can't share
// DialogueTest, which is built on the market.
class SampleDialogueTest : public EconomyRun {};

// Answers are taken strictly in order: one line too many or too few here shifts all that follow it
// to the wrong questions.
TEST_F(SampleDialogueTest, AnswersAloneGiveTheResultsOfTheCommandFile) {
  makeEconomy();
  const std::string sample = contentOf(SAMPLE), word = "\nexogenous\n";
  // The sample must have "exogenous" alone on a line, with the list after it up to the next
  // semicolon. Each line of the list becomes an answer of its own: "a b\nc ;" is typed as "sx a b"
  // and "sx c".
  const std::size_t at = sample.find(word) + word.size();
  std::string exogenous;
  std::istringstream lines(sample.substr(at, sample.find(';', at) - at));
  for (std::string line; std::getline(lines, line);) exogenous += "sx " + line + '\n';

  const Ending ending = answer(PROGRAM,
                               "\n\nmine\n\n"  // no options, no statements of his own
                               "\n\n\n\n"      // Gragg's method with 2, 4 and 6 steps, no accuracy file
                               "basedata.har\ngroups.har\nafter.har\n"
                               "n\n\n" +
                                   exogenous +
                                   "f\n\n\n"
                                   "\na t0imp(\"clothing\") t0imp(\"food\") t0imp(\"machines\")\nf\n"
                                   "n\nn\nt\n-8.3333 -10 -5.3571\n"
                                   "a\n"  // all results are kept
                                   "The government halves its tariffs.\n**end\n");
  ASSERT_EQ(ending.status, 0) << ending.told;
  // The two runs have different names, so neither solution file replaces the other.
  SolutionReader byAnswers("mine.sl4"), byFile = simulate(PROGRAM, sample, "sample");
  for (const std::string& variable : byFile.variables()) {
    EXPECT_EQ(byAnswers.results(variable), byFile.results(variable)) << variable;
    // Equal results could hide shocks that were recorded differently, so these are compared too.
    EXPECT_EQ(byAnswers.shocks(variable), byFile.shocks(variable)) << variable;
  }
}

// The tests put a dialogue together as start, statements, closure, method, files and end. The
// empty line that ends closure closes the list of statements, so further ones go before closure,
// or after it where a test adds them late. The name typed in start makes the Command file
// market.cmf and the solution file market.sl4.
class DialogueTest : public MarketTest {
 protected:
  /// What the user types from the end of the options menu to the data files, and from the shocks to the end.
  static inline const std::string start = "\ny\nmarket\n",
                                  closure = "exogenous need capacity delStock side ;\nrest endogenous ;\n\n",
                                  files = "market.har\nafter.har\n",
                                  end = "1\nneed\nn\ny\n10\na\nMore is wanted; ;\n**END\n";
};

// Nearly every question first gets a wrong answer and then a right one. The run must still end
// well, and its Command file must hold the accepted answers alone.
TEST_F(DialogueTest, AnswersMakeACommandFileThatGivesTheSameResults) {
  const Ending ending =
      answer(MARKET, start +
                         "shock need = uniform 10 ;\nshock side = 5 6 ;\n"  // one value too many
                         "simulate ;\n" +
                         closure +
                         "m\n"
                         "2 5\n\n\n"  // both must be even or odd
                         "m\n"
                         "2 or 4\n2, 4 ! steps\ny\n0.1 0.2\n0.2\n"
                         "none.har\ny\n/dev/null\ny\nmarket.har\n"  // no such file, and none that can be data
                         "market.har\n\nafter.har\n"                // that one is in use
                         "\n" +
                         end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  for (const char* told :
       {"Unknown keyword 'simulate'", "all step numbers must be even",
        "UNABLE TO OPEN EXISTING FILE 'none.har'", "'/dev/null'.\n   The reason is: Operation not supported",
        "Expected to find 1 shock values for 'side'"}) {
    EXPECT_THAT(ending.told, HasSubstr(told));
  }
  EXPECT_THAT(ending.told, Not(HasSubstr("ERROR RETURN")));

  // Read before the made file is run below, so that these prices come from the dialogue itself.
  const std::vector<float> price = SolutionReader("market.sl4").changes("p");
  const std::string made = contentOf("market.cmf");
  // The first line is left out of the comparison, which is why the expected text begins with a
  // line break. Neither "simulate" nor the shock to side may appear. The steps typed as "2, 4 !
  // steps" are written as "2 4", and the last semicolon of the description is gone.
  EXPECT_EQ(
      made.substr(made.find('\n')),
      "\nexogenous need capacity delStock side ;\nrest endogenous ;\nmethod = midpoint ;\nsteps = 2 4 ;\n"
      "extrapolation accuracy file = yes ;\nHarwell parameter = 0.2 ;\n"
      "file DATA = \"market.har\" ;\nupdated file DATA = \"after.har\" ;\nshock need = uniform 10 ;\n"
      "cumulatively-retained endogenous %all ;\nverbal description =\nMore is wanted;\n");
  EXPECT_EQ(simulate(MARKET, made).changes("p"), price);

  // Even an added remark must count as a change. The user then refuses to have the file replaced,
  // and it has to keep its new text.
  const std::string changed = made + "! Only need matters.\n";
  write("market.cmf", changed);
  EXPECT_THAT(answer(MARKET, start + "n\n").told, HasSubstr("has been changed since"));
  EXPECT_EQ(contentOf("market.cmf"), changed);
}

TEST_F(DialogueTest, RefusedAnswersLeaveNoTrace) {
  // Both options claim after.har and give it back. The same name is typed later for the updated
  // data, which would be refused if either claim still held.
  const std::string takenBack = "log\nafter.har\n-log\nrpt\nafter.har\n-rpt\n";
  // The log statement names the input data. It must be refused without keeping market.har from
  // being accepted as data later on.
  const std::string wrong = "log file = market.har ;\n\n", accuracy = "automatic accuracy = yes ;\n";
  // The accuracy statement is given twice: it is dropped with the first choice of method, with
  // steps 2 and 5, and stays when it is typed again before the second choice, with 2, 4 and 6.
  const Ending ending = answer(MARKET, takenBack + start + wrong + accuracy + closure + "m\n2 5\n\n0.3\n" +
                                           accuracy + "\nm\n2 4 6\n\n\n" + files + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("(The statement \"automatic accuracy = yes ;\" is dropped.)"));
  EXPECT_THAT(contentOf("market.cmf"), HasSubstr(accuracy));
  // The parameter may be told more than once, so the last report counts. It must be 0.1000 and not
  // the 0.3 typed with the choice of method that was given up.
  const std::string told = "Value of Harwell parameter U to be used is  ";
  EXPECT_THAT(ending.told.substr(ending.told.rfind(told)), testing::StartsWith(told + "0.1000"));
}

/// A name in a statement is judged as one that is typed where it is asked for.
TEST_F(DialogueTest, WrongNamesOfDataFilesAreAskedForAgain) {
  // The statements are typed before the closure, and the answers after the choice of method, where
  // data files are asked for. The answers name just the files whose statement was refused.
  struct Case {
    std::string statements, answers, told;
  };
  // In the first three cases and the last, one name is wrong and one answer follows. In the fourth
  // both statements fail, the second for want of an equals sign, so both names are typed. The last
  // shows that "data" and "DATA" are the same logical name.
  for (const Case& one : std::initializer_list<Case>{
           {"file DATA = none.har ;\nupdated file DATA = after.har ;\n", "market.har\n",
            "It seems that the file"},
           {"updated file DATA = after.har ;\nfile DATA = answers ;\n", "market.har\n",
            "is damaged, or isn't"},
           {"file DATA = market.har ;\nupdated file DATA = market.har ;\n", "after.har\n",
            "it is the data file"},
           {"file \"MY DATA\" = market.har ;\nupdated file DATA after.har ;\n", files,
            "Unknown logical file name"},
           {"file data = none.har ;\nfile DATA = market.har ;\nupdated file DATA = after.har ;\n",
            "market.har\n", "specified twice"},
       }) {
    const Ending ending = answer(
        MARKET, start + "solution file = mine ;\n" + one.statements + closure + "j\n\n" + one.answers + end);
    EXPECT_EQ(ending.status, 0) << ending.told;
    EXPECT_THAT(ending.told, HasSubstr(one.told));
    const std::string made = contentOf("market.cmf");
    EXPECT_THAT(made, HasSubstr("solution file = mine ;")) << made;
    // Running the made file shows that the corrected name went into it, not the refused one.
    EXPECT_EQ(run(MARKET, "again", made).status, 0) << made;
  }
}

// The first statement for MORE is correct, but it is typed again along with the corrected xwrite.
// A mistake therefore discards the added statements together; otherwise MORE would be declared
// twice.
TEST_F(DialogueTest, AddedStatementsWithAMistakeAreTypedAgain) {
  const std::string file = "xfile (new) MORE \"more.har\" ;\n",
                    write = "xwrite (postsim) x to file MORE header \"X\" ;\n";
  const Ending ending = answer(MARKET, start + file + "xwrite nothing to file MORE header \"X\" ;\n" +
                                           closure + file + write + "\nj\n\n" + files + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("Unknown coefficient"));
  // The xwrite is marked postsim, so the header must hold the simulated changes of x.
  EXPECT_EQ(har::Reader("more.har").reals("X").values, SolutionReader("market.sl4").changes("x"));
}

TEST_F(DialogueTest, DroppedStatementsHaveNoEffect) {
  const std::string silent = "log only = yes ;\n";  // but the user sees what he is asked
  // The method is chosen twice, because the first choice leads to statements being dropped.
  const Ending ending =
      answer(MARKET, start + silent + "equations file = made ;\nshock need = file \"\" ;\n" + closure +
                         "j\n\n\nj\n\n" + files + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("(The statement \"equations file = made ;\" is dropped.)"));
  // The message alone could be wrong; the absence of the file proves that the statement had no
  // effect.
  EXPECT_FALSE(std::filesystem::exists("made.eq4"));
}

TEST_F(DialogueTest, WhatIsAddedTooLateStandsInNoCommandFile) {
  // The bad shock and RQF = -1 are replaced by statements added before the method is chosen. The
  // steps come after the data files, when the method is settled.
  const Ending ending = answer(MARKET, start + "RQF = -1 ;\nshock need = uniform ten ;\n" + closure +
                                           "RQF = 3 ;\n\nj\n\n" + files + "steps = 8 ;\n\n" + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("\"steps = 8 ;\" makes no difference in this run and is dropped.)"));
  // Johansen's method needs no step numbers, so the word can't have come into the file by any
  // other answer.
  EXPECT_THAT(contentOf("market.cmf"), Not(HasSubstr("steps")));
  EXPECT_THAT(contentOf("market.cmf"), HasSubstr("RQF = 3 ;"));  // which was in time
}

TEST_F(DialogueTest, AnAccuracyFileIsOfferedWhereverItShowsResults) {
  // With the debug statement the choice of method brings one more question, answered here with
  // "y". Elsewhere "j" and an empty line are enough.
  const Ending ending = answer(MARKET, start + "debug options = 1 ;\n" + closure + "j\ny\n\n" + files + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(contentOf("market.xac"), HasSubstr("KSTEP =   1"));
}

// The name of the updated data file is also typed as the file of shocks. It must be refused, and
// needs.txt taken in its place.
TEST_F(DialogueTest, NoResultTakesThePlaceOfTheShocks) {
  write("after.har", "2 real ;\n10 20\n");
  write("needs.txt", "2 real ;\n10 20\n");
  const Ending ending = answer(MARKET, start + closure + "j\n\n" + files +
                                           "1\nneed\nn\nn\nf\nafter.har\n\nneeds.txt\na\nMore!!\n**end\n");
  EXPECT_EQ(ending.status, 0) << ending.told;
  // Both files began with the same text, so results written over either of them would show as a
  // difference.
  EXPECT_EQ(contentOf("after.har"), contentOf("needs.txt"));
  EXPECT_THAT(contentOf("market.cmf"), HasSubstr("shock need = file \"needs.txt\" ;"));
  EXPECT_THAT(contentOf("market.cmf"), testing::EndsWith("\nMore!!;\n"));  // else a remark would begin there

  // Nor when the user gives up.
  const std::string shocks = contentOf("needs.txt");
  // Here needs.txt is named both as SVI file and as the source of the shocks. The dialogue then
  // ends on "n", and the file must still have its numbers.
  answer(MARKET,
         start + "SVI file = needs.txt ;\n" + closure + "j\n\n" + files + "1\nneed\nn\nn\nf\nneeds.txt\nn\n");
  EXPECT_EQ(contentOf("needs.txt"), shocks);
}

TEST_F(DialogueTest, ASavedClosureTakesThePlaceOfNoData) {
  // The data get the name under which a closure saved as "market" would be stored. That name must
  // be refused, so the closure is saved as "saved" instead and then loaded from there.
  std::filesystem::rename("market.har", "market.en4");
  const std::string data = contentOf("market.en4");
  const Ending ending =
      answer(MARKET, start + "\nj\n\nmarket.en4\nafter.har\nn\n\nsx need capacity delStock side\n" +
                         "save\nmarket\n\nsaved\nf\n\n" + "e\nsaved\n" +  // the same once more
                         end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, Not(HasSubstr("make your choice again")));
  // Comparing the whole content also catches a file that was opened for writing and left empty.
  EXPECT_EQ(contentOf("market.en4"), data);
}

// Empty answers in place of the file names mean that the numbers are typed. They come in the order
// in which STALL reads its arrays and without the "2 real ;" headings a file needs. SHOWN has no
// file name either, so its values go to the terminal.
TEST_F(DialogueTest, TheCommandFileTellsWhichDataStoodOnTheTerminal) {
  const Ending ending =
      answer(STALL, start + "xfile (new, text) SHOWN ;\nxwrite PRICE to file SHOWN ;\n" + closure +
                        "j\n\n\n\nafter.txt\n1 2\n10 20\n1 1\n-1 -2\n5 5\n" + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("Values of PRICE"));
  // A run from the made file couldn't find typed numbers, so remarks show where a data file has to
  // be named.
  EXPECT_THAT(contentOf("market.cmf"), HasSubstr("name it:\n! file DATA = data.txt ;\n! These"));
  EXPECT_THAT(contentOf("market.cmf"), HasSubstr("for them:\n! file SHOWN = data.txt ;\nupdated file DATA"));
}

// What is read from a pipe is gone, so the program can't look into the file first and then read it
// again from the start.
TEST_F(DialogueTest, DataComeThroughAPipe) {
  ASSERT_EQ(mkfifo("pipe", 0600), 0);
  // Opening a pipe for writing waits until someone opens it for reading. In this process the write
  // would wait forever, as the program that reads starts later.
  ChildProcess writer([] {
    write("pipe", "2 real ;\n1 2\n2 real ;\n10 20\n2 real ;\n1 1\n2 real ;\n-1 -2\n2 real ;\n5 5\n");
    return 0;
  });
  // File names are commonly limited to 255 bytes, so this one can't be opened. The user says "y"
  // to try again and names the pipe.
  const std::string tooLong(300, 'x');
  const Ending ending = answer(STALL, start + closure + "j\n\n" + tooLong + "\ny\npipe\nafter.txt\n" + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
}

/// They decide on the status of some variables themselves, and shock them.
TEST_F(DialogueTest, ClosuresOfComplementaritiesAreGivenByStatements) {
  const std::string chosen = "exogenous p_SPENT p_PRICE p_LIMIT $del_Newton ;\nrest endogenous ;\n";
  // Without statements for the closure the dialogue can't go on and ends with an error; the same
  // model with them runs to the end.
  const Ending refused = answer(QUOTA, start + "\nj\n\n");
  EXPECT_EQ(refused.status, 1);
  EXPECT_THAT(refused.told, HasSubstr("(E-Command file must be used)"));
  EXPECT_EQ(answer(QUOTA, start + chosen + "\ne\n2\n\na\ny\na\nQuotas;\n**end\n").status, 0);
}

TEST_F(DialogueTest, EndsWithItsAnswers) {
  // The character 0x1A (Ctrl-Z) counts as the end of input, so the empty line after it must not be
  // taken as an answer to the next question.
  EXPECT_THAT(answer(MARKET, "eaa\n\x1a\n").told, Not(HasSubstr("Do you wish to make one")));
  write("mine.cmf", "steps = 2 ;\n");
  // Each list breaks off at another point: in the menu, at the name of the Command file, or at the
  // method and its steps. None of them may leave a new.cmf that looks finished.
  for (const char* answers : {"", "eaa\n", "\n", "\ny\nmine\n", "\ny\nnew\n\nx\n", "\ny\nnew\n\ng\n2\n"}) {
    const Ending ending = answer(MARKET, answers);
    EXPECT_EQ(ending.status, 1) << answers;
    EXPECT_THAT(ending.told, HasSubstr("**STOP since end of file reached")) << answers;
    EXPECT_FALSE(std::filesystem::exists("new.cmf"));
  }
  EXPECT_EQ(contentOf("mine.cmf"), "steps = 2 ;\n");  // it wasn't made from answers
  // run.out now holds the output of the last list, which got as far as choosing 2 steps. The name
  // of the unfinished file stands between quotes after this text.
  const std::string told = contentOf("run.out"), kept = "(possibly incomplete) file '";
  const std::size_t name = told.find(kept) + kept.size();
  const std::string unfinished = told.substr(name, told.find('\'', name) - name);
  EXPECT_THAT(contentOf(unfinished), HasSubstr("steps = 2 ;"));
  // The user completes the unfinished file by hand. The same broken dialogue is then repeated and
  // must not write over his work.
  const std::string continued = contentOf(unfinished) + "shock side = 7 ;\n";
  write(unfinished, continued);
  answer(MARKET, "\ny\nnew\n\ng\n2\n");
  EXPECT_EQ(contentOf(unfinished), continued);
}

// Options are typed, taken back with a minus sign and asked about with a question mark. Answers
// out of range are typed again: 1 is below the least value of 2, and a width of 300 is above 200.
TEST_F(DialogueTest, TheMenuStandsForStatements) {
  const Ending ending = answer(MARKET,
                               "EAA\nnds\n-nds\n-iz1\n?nir\nno!\ncrw\nrqf\n-3\nssi\n1\n3\n"
                               "dto\ndpw\n300\n100\nddc\n0\n-ddc\ndwsall\n\n" +
                                   start + closure + "j\n\n" + files + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  for (const char* told :
       {"--> IZ1 Ignore", "   --> EAA Echo all activity",
        "==== NIR  Don't do solution iterative refinement ====", "Invalid option code",
        "Your response must be greater than or equal to 2.", "It must not be more than 200.",
        "Display page width changed to 100", "point in displays to 6"}) {
    EXPECT_THAT(ending.told, HasSubstr(told));
  }
  // An option that was taken back is written as NO instead of being left out, and the -3 typed for
  // RQF becomes 0. The lines don't follow the order of typing: IZ1 comes before NDS.
  EXPECT_THAT(contentOf("market.cmf"), HasSubstr("EAA = yes ;\nIZ1 = NO ;\nNDS = NO ;\nRQF = 0 ;\n"
                                                 "check-on-read all = warn ;\n"));
}

/// How Newton's method corrects Euler's steps is asked once for all of them.
TEST_F(DialogueTest, CorrectionsAreAskedFor) {
  // The shocks and the description are given as statements, so they aren't asked for and end isn't
  // used. The subtotal must be dropped without stopping the run.
  const Ending ending = answer(
      LEVELS, "nwt\n" + start +
                  "exogenous c_WANTED p_CAPACITY $del_Newton ;\nrest endogenous ;\nshock c_WANTED = 10 20 ;\n"
                  "subtotal c_WANTED = Demand ;\n"  // which this method doesn't have
                  "verbal description = Levels ;\n\n\nc\n3\n\n\n\na\n");
  EXPECT_EQ(ending.status, 0) << ending.told;
  // Only the 3 was typed; the other two numbers come from empty answers.
  EXPECT_THAT(contentOf("market.cmf"),
              HasSubstr("Newton steps-per-euler = 3 ;\nNewton extra-steps-at-end = 0 ;\nsteps = 4 ;\n"));
}

TEST_F(DialogueTest, ACommandFileCanBeNamedInTheMenu) {
  // The file contradicts the eaa typed in the menu but says nothing of cpu, so the first is
  // overruled and the second stays. The missing none.cmf is asked for again.
  write("wanted.cmf", "eaa = no ;\ncheck-on-read sets = no ;\nmethod = johansen ;\n" +
                          commands("shock need = uniform 10 ;"));
  const Ending ending = answer(MARKET, "eaa\ncpu\ncrn\ncmf\nnone.cmf\n\nwanted.cmf\n");
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("(Not echoing all activity.)"));  // the file has the last word
  EXPECT_THAT(ending.told, HasSubstr("(Reporting CPU times.)"));
}

TEST_F(DialogueTest, StoredAnswersRepeatTheRun) {
  const std::string rest = closure + "j\n\n" + files + end;
  ASSERT_EQ(answer(MARKET, "sif\nall.sti\n" + start + rest).status, 0);
  const std::string made = contentOf("market.cmf");
  // The stored answers begin with "bat" and leave out the two lines that asked for storing them;
  // repeated, those would start to store the answers once more.
  EXPECT_EQ(contentOf("all.sti"), "bat  !  This runs the program in \"batch\" mode\n" + start + rest);
  // With the old file gone, the comparison below can succeed only if the repeated run makes it
  // anew.
  std::filesystem::remove("market.cmf");
  // In the name of the log, %sti stands for the name of the stored answers without its suffix,
  // which gives all.log.
  EXPECT_EQ(answer(MARKET, "", "-sti all.sti -los %sti").status, 0);
  EXPECT_EQ(contentOf("market.cmf"), made);
  EXPECT_THAT(contentOf("all.log"), HasSubstr("More is wanted"));

  // Half a file: the user goes on, and what he answers completes it.
  write("half.sti", start + closure + "\x1a\n\n");  // as some editors end a file
  EXPECT_EQ(answer(MARKET, "asi\nhalf.sti\nj\n\n" + files + end).status, 0);
  // The end mark and the empty line after it are gone, and the new answers follow directly on the
  // old ones.
  EXPECT_EQ(contentOf("half.sti"), start + rest);
  // The file now has all answers, so the run needs nothing from the user.
  const Ending complete = answer(MARKET, "asi\nhalf.sti\n");
  EXPECT_EQ(complete.status, 0);
  EXPECT_THAT(complete.told, Not(HasSubstr("of an earlier run")));
  // Unlike a user at the terminal, a file of answers can't correct a wrong statement, so the run
  // has to stop there.
  write("wrong.sti", "-bat\n" + start + "exogenous need ;\nwrong ;\n");
  EXPECT_THAT(answer(MARKET, "", "-sti wrong.sti").told,
              HasSubstr("E-Unexpected input in non-recovery mode"));
}

// Each option writes to a file, and each name belongs to one that is needed. The user declines,
// the answers run out and the run fails, but the file must be unchanged.
TEST_F(DialogueTest, NoSlipInTheMenuCostsAFile) {
  write("sh.txt", "2 real ;\n10 10\n");
  for (const std::string option : {"sif", "rpt", "log"}) {
    for (const char* needed : {"market.har", "sh.txt"}) {
      const std::string before = contentOf(needed);
      const Ending ending = answer(MARKET, option + '\n' + needed + "\nn\n\n");
      EXPECT_EQ(ending.status, 1);
      EXPECT_EQ(contentOf(needed), before) << ending.told;
    }
  }
  const std::string before = contentOf("sh.txt"), shocks = "1\nneed\nn\nn\nf\nsh.txt\na\nMore\n**end\n";
  // The log is named on the command line, before the dialogue reveals that the same file holds the
  // shocks. The run still has to succeed with the shocks intact.
  EXPECT_EQ(answer(MARKET, start + closure + "j\n\n" + files + shocks, "-log sh.txt").status, 0);
  EXPECT_EQ(contentOf("sh.txt"), before);
  // This file is marked for deletion, while the Command file names it for the updated data. The
  // clash must be told.
  write("after.har", "old");
  write("wanted.cmf", commands("shock need = uniform 10 ;\nsteps = 2 ;\n"));
  const Ending ending = answer(MARKET, "dro\nafter.har\ncmf\nwanted.cmf\n");
  EXPECT_THAT(ending.told, HasSubstr("it is the file to delete"));
}

TEST_F(DialogueTest, AReportFileTellsOtherProgramsOfTheRun) {
  write("wanted.cmf", "steps = 2 4 ;\n" + commands("shock need = uniform 10 ;"));
  // The second run finds the report of the first and must replace it without a warning.
  for (int run = 1; run <= 2; ++run) {
    const Ending ending = answer(MARKET, "rpt\nrun.rpt\ncmf\nwanted.cmf\n");
    EXPECT_EQ(ending.status, 0);
    EXPECT_THAT(ending.told, Not(HasSubstr("of an earlier run")));
  }
  // Files that the run writes are reported with their full path, whereas the input data keep the
  // name given in the Command file.
  const std::string report = contentOf("run.rpt"), folder = std::filesystem::current_path().string() + '/';
  for (const std::string& line :
       {std::string("[Result]"), std::string("Release = 11.0-001   November 2011>"),
        std::string("Lfile 2 =     HA   input   DATA"), std::string("File 2 = market.har"),
        std::string("Lfile 3 =     HA   updated DATA"), "File 3 = " + folder + "after.har",
        std::string("Number of IOU files = 3"), std::string("Number multistep solutions = 2"),
        std::string("Solution steps 2 = 4"), std::string("Levels solutions = no"),
        std::string("Number complementarities = 0"), "Solution file = " + folder + "wanted.sl4",
        std::string("Status = ok")}) {
    // The line break makes sure that the value ends there, so "Solution steps 2 = 4" isn't
    // satisfied by 40.
    EXPECT_THAT(report, HasSubstr(line + '\n'));
  }
}
