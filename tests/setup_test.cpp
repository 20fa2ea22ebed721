// The start of a run: Command file, command line, options.

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "dataio/coefficient_files.h"
#include "dataio/display_file.h"
#include "dataio/label_check.h"
#include "dataio/text_array.h"
#include "observed.h"
#include "plan/pass_plan.h"
#include "plan/read_options.h"
#include "plan/run_files.h"
#include "registry/assertions.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "setup/start.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/log.h"
#include "support/run_position.h"
#include "support/settings.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

void writeFile(const std::string& name, const std::string& text) {
  std::ofstream(name) << text;
}

/// Reads a Command file with this text; gives the code of the failure, if any, and what the user was told.
struct Reading {
  explicit Reading(const std::string& text, const std::string& name = "sim1.cmf") {
    writeFile(name, text);
    told = shownBy([&] { code = failureOf([&] { kgrcmf(name); }); });
  }
  std::vector<std::string> texts() const {
    std::vector<std::string> result;
    for (const Instruction& statement : ovcm::statements) result.push_back(statement.text);
    return result;
  }
  std::string code, told;
};

TEST(CommandFile, KeepsStatementsInFull) {
  const Reading file(
      "! A comment\n"
      "meth=gr; WRITEHAV2 = ifneeded ;\r\n"
      "file\tBase = \"my data.har\" ;   ! all of it\n"
      "\n"
      "shock x =\n   1 2\n a!!b ;\n"
      "subintervals = ;\n\x1a\n");
  EXPECT_EQ(file.code, "");
  EXPECT_THAT(file.texts(),
              ElementsAre("method = GRAGG ;", "WriteHAV2 = IfNeeded ;", "file Base = \"my data.har\" ;",
                          "shock x = 1 2 a!b ;", "subintervals = ;"));
  EXPECT_EQ(ovcm::statements[3].line, 5);
}

TEST(CommandFile, KeepsTheLinesOfADescription) {
  const std::string sixty(60, 'a'), forty(40, 'b');
  std::string accents, broken;  // two bytes a letter, and a line has 79
  for (int i = 0; i < 45; ++i) {
    accents += "é";
    broken += i == 39 ? "\né" : "é";
  }
  const Reading file("verbal description = Ten; verbal description = One=\"\n  two \n\n" + sixty + ' ' +
                     forty + ";\nverbal description =\n" + accents + ";\nverbal description = " + accents +
                     ";\n");
  EXPECT_EQ(file.code, "");
  ASSERT_EQ(ovcm::statements.size(), 4U);
  EXPECT_EQ(ovcm::statements[0].word(4), "Ten");
  EXPECT_EQ(ovcm::statements[1].word(4), "One = \"\n  two\n\n" + sixty + '\n' + forty);
  EXPECT_EQ(ovcm::statements[2].word(4), broken);
  EXPECT_EQ(ovcm::statements[3].word(4), broken);
}

TEST(CommandFile, TellsAllMistakesBeforeItFails) {
  const Reading file(
      "s = 3 ;\nmethod = best ; ; foo ;\ninitiali coefficients = 1;\n"
      "xwrite \"a ; shock x(\"b\") = 1 ;\nsteps = 2 4\n");
  EXPECT_EQ(file.code, "E-Error in command file input");
  for (const char* mistake :
       {"%% Ambiguous keyword 's'", "%% Unexpected input 'best'", "%% Unknown keyword ';'",
        "%% Unknown keyword 'foo'", "%% Unknown keyword 'initiali'", "No matching quote",
        "%% Last command not complete 'steps'", "It begins in line 5"}) {
    EXPECT_THAT(file.told, HasSubstr(mistake));
  }
}

TEST(CommandFile, RefusesLongLinesAndControlCharacters) {
  const std::string start = "identifier = ";
  const auto line = [&start](std::size_t length) {
    return start + std::string(length - start.size() - 1, 'x') + ';';
  };
  EXPECT_EQ(Reading(line(500) + "! and more\n").code, "");
  EXPECT_EQ(Reading(line(501)).code, "E-Line too long");
  const Reading control("\nidentifier = a\x01;\n");
  EXPECT_EQ(control.code, "E-Control character in Command file");
  EXPECT_THAT(control.told, HasSubstr("position 15 of line number 2"));
  EXPECT_EQ(Reading("cpu=yes;\x1a\n\ncpu=no;").code, "E-Control character in Command file");
}

TEST(CommandFile, GivesEachStatementOnce) {
  const Reading file("exogenous a ; shock x = 3 ; endogenous b ; exog c ; steps = 2 4 6 ;");
  std::vector<std::string> order;
  for (const Instruction* statement : takeAll({"endogenous", "exogenous"}))
    order.push_back(statement->word(2));
  EXPECT_THAT(order, ElementsAre("a", "b", "c"));
  EXPECT_FALSE(isGiven("exogenous"));
  EXPECT_TRUE(isGiven("Shock"));
  EXPECT_THAT(cmgnck("steps =")->wordsFrom(3), ElementsAre("2", "4", "6"));
  EXPECT_EQ(cmgnck("steps ="), nullptr);
}

TEST(CommandFile, ChecksSingleValues) {
  struct Case {
    const char *text, *code, *told;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"complementarity steps_a = 4 ;", "", ""},
           {"complementarity steps = 4 5 ;", "E-Error in Command file statement",
            "Expected ';' but found '5'"},
           {"complem steps = x ;", "E-Expected integer in Command file statement", "Expected integer after"},
           {"complem steps = ;", "E-Expected integer in Command file statement", "Expected integer after"},
           {"complem steps = 2147483648 ;", "E-Integer is too large", "largest integer allowed"},
           {"\ncomplem steps = 4 ; complem steps = 2 ;", "E-Repeated command not allowed here",
            "begins in line 2"}}) {
    const Reading file(c.text);
    EXPECT_THAT(shownBy([&c] {
                  EXPECT_EQ(
                      failureOf([] { EXPECT_EQ(takeInteger("complementarity steps_approx_run ="), 4); }),
                      c.code)
                      << c.text;
                }),
                HasSubstr(c.told));
  }
}

TEST(CommandFile, ShowsWhereAStatementIsWrong) {
  const Reading file("steps = " + std::string(200, 'a') + " wrong " + std::string(200, 'b') + ";");
  const std::string told = shownBy([] {
    takeUp(ovcm::statements[0]);
    reach(4);
    cmsep();
  });
  const std::string shown = ' ' + std::string(36, 'a') + " wrong " + std::string(33, 'b') + "\n  ";
  EXPECT_THAT(told, HasSubstr(shown + std::string(37, ' ') + "?\n"));
  EXPECT_THAT(told, HasSubstr("character number 210."));
}

TEST(CommandFile, ShowsTheStatementInHandBeforeWhatIsWrong) {
  const Reading file("cpu = yes ;\nshock x 1 = file x.har ;");
  const auto toldBy = [](const std::function<void()>& work) {
    return shownBy([&work] { EXPECT_EQ(failureOf(work), "E-Wrong"); });
  };
  cmgnck("shock");
  reach(3);
  const std::string shown =
      "  shock x 1 = file x.har ;\n          ?\n  %% Semantic error in Command file statement number 2";
  EXPECT_THAT(toldBy([] { refuse("E-Wrong", " No {} here.", 1); }),
              AllOf(HasSubstr(shown), HasSubstr("No 1 here")));
  const std::string told = toldBy([] {
    forStatement([] {
      say("The file is empty.");
      fail("E-Wrong");
    });
  });
  EXPECT_LT(told.find(shown), told.find("The file is empty."));
  EXPECT_EQ(shownBy([] { forStatement([] { say("read"); }); }), " read\n");
}

TEST(CommandFile, NamesFilesAfterItself) {
  const Reading file("cpu = yes ;");
  EXPECT_EQ(fileNameIn("\"out <CMF><cmf>.SL4\"", ".sl4"), "out sim1sim1");
  const Reading other("cpu = yes ;", "sim.txt");
  EXPECT_EQ(failureOf([] { fileNameIn("<cmf>"); }), "E-<cmf> replacement not allowed here");
}

/// A model of a few statements; coefficients are numbered A = 1, B = 2 ...
struct SmallModel {
  struct Item {
    StatementKind kind;
    std::vector<int> list;
    bool report = false;
  };
  explicit SmallModel(const std::vector<Item>& items) {
    using namespace rxinc5;
    rxinc1::csnam.resize(9);
    rxinc1::nucs = 9;
    for (auto* flags : {&rxinc1::csrange, &rxinc1::cspostsim, &rxinc1::csnud}) flags->assign(9, false);
    rxinc1::csmpdm.assign(9, 0);
    rxinc1::csmpcd.assign(9, 0);
    rxinc1::csmptp.assign(9, "");
    for (const auto& [kind, list, report] : items) {
      igtp.push_back(kind);
      if (kind == StatementKind::Write) {
        wrfln.push_back(1);
        wrvltp.push_back(Written::Coefficient);
      }
      igtbn.push_back(kind == StatementKind::Write ? numwr() : 1);
      igpostsim.push_back(report);
      csrig.push_back(list);
    }
  }
  /// The numbers of the statements that run.
  static std::vector<int> plan(RunPosition position, const Options& options) {
    kgpf1 = position;
    setup::options = options;
    kgrftd();
    std::vector<int> result;
    for (int i = 1; i <= rxinc5::numig(); ++i) {
      if (rxinc5::doig(i)) result.push_back(i);
    }
    return result;
  }
};

TEST(PassPlan, RunsOnlyWhatThePassNeeds) {
  enum { A = 1, B, C, D, E, F };
  const SmallModel model({{StatementKind::Read, {A}},
                          {StatementKind::Formula, {B, A}},
                          {StatementKind::Formula, {C, B}},  // an equation uses C
                          {StatementKind::Formula, {D, A}},  // only displayed
                          {StatementKind::Display, {D}},
                          {StatementKind::Formula, {rxinc5::chooses, B}},
                          {StatementKind::Formula, {rxinc5::asserts, C}},
                          {StatementKind::Write, {B}},
                          {StatementKind::Formula, {E, C}, true},  // a report
                          {StatementKind::Display, {E}, true},
                          {StatementKind::Read, {F}},  // nobody uses F
                          {StatementKind::Write, {A}, true}});
  rxinc1::vcnam.resize(1);
  rxinc1::vclev.assign(1, 0);
  rxinc1::smnd.assign(1, true);
  rxinc1::csmvc.assign(1, {C});
  rxinc1::cspostsim(E) = true;
  Options options;
  options.allCoefficients = false;

  const RunPosition preliminary{.kind = PassKind::Sets};
  const RunPosition first{.subinterval = 1, .calculation = 1, .pass = 1},
      second{.subinterval = 1, .calculation = 1, .pass = 2};
  const auto after = [](PassKind kind) { return RunPosition{.subinterval = 2, .pass = 1, .kind = kind}; };

  EXPECT_THAT(model.plan(preliminary, options), ElementsAre(1, 2, 6, 8));
  EXPECT_THAT(model.plan(first, options), ElementsAre(1, 2, 3, 4, 5, 7, 8));
  EXPECT_THAT(model.plan(second, options), ElementsAre(1, 2, 3, 7));
  EXPECT_THAT(model.plan(after(PassKind::UpdatedData), options), ElementsAre(1, 2, 3, 4, 7, 11));
  EXPECT_THAT(model.plan(after(PassKind::ReportSets), options), ElementsAre());
  EXPECT_THAT(model.plan(after(PassKind::Reports), options), ElementsAre(9, 10, 12));

  options.displays = options.writes = false;
  options.equations = false;
  EXPECT_THAT(model.plan(first, options), ElementsAre(1, 2, 3, 7));  // the assertion still needs C
  options.allCoefficients = true;
  EXPECT_THAT(model.plan(first, options), ElementsAre(1, 2, 3, 4, 7, 11));
}

/// What a run makes of a Command file and of keys on its command line.
struct PreparedRun {
  PreparedRun(const std::string& text, std::vector<std::string> words = {}) {
    writeFile("sim1.cmf", text);
    words.insert(words.begin(), {"-CMF", "sim1.cmf"});
    setup::options = {};
    runFiles = {};
    rxinc1::eqstat.assign(1, EquationStatus::System);
    told = shownBy([&] {
      code = failureOf([&words] {
        readInstructions(ovstrt(words, "<Test>"));
        kgopcf();
        kgondf();
        nameRunFiles();
      });
      keepFailureOf(ovplog, code);
      ovtlg(false);
    });
  }
  const Options& options = setup::options;
  std::string code, told;
};

TEST(Options, ComeFromTheCommandFileAndTheCommandLine) {
  const PreparedRun run(
      "method = midpoint; steps = 2 4 6; subintervals = 3; nrp = yes; nir = yes; iz1 = no; cpu = yes;"
      "assertions = warn; nas = yes; check-on-read sets = yes; check exact = yes; nel = yes; display width = "
      "70; dpn = no; writehav2 = ifn;"
      "initialise coefficients = 1.5; Harwell parameter = 5; solution file = \"<cmf>-a.sl4\"; slc file = no;"
      "udc file = yes; extrap acc file = yes;",
      {"-log", "#cmf-1.txt", "-SI=4", "-msc=13", "-deb=199", "-tr"});
  EXPECT_EQ(run.code, "");
  EXPECT_EQ(run.options.method, Method::Midpoint);
  EXPECT_THAT(run.options.steps, ElementsAre(2, 6));
  EXPECT_EQ(run.options.subintervals, 4);
  EXPECT_FALSE(run.options.solving.reusePivots);
  EXPECT_FALSE(run.options.solving.refine);
  EXPECT_TRUE(run.options.solving.transpose);
  EXPECT_TRUE(run.options.keepZerosStep1);
  EXPECT_EQ(run.options.solving.threshold, 1);
  EXPECT_EQ(kgbas1::doasch, Severity::Warn);
  EXPECT_EQ(kgchel.sets, Severity::Fatal);
  EXPECT_TRUE(kgchel.exact);
  EXPECT_FALSE(textLayout.elementNames);
  EXPECT_EQ(displayFile.layout.width, 70);
  EXPECT_TRUE(displayFile.layout.newPageForEach);
  EXPECT_EQ(ovbas1::writehav2char, ovbas1::Version2::IfNeeded);
  EXPECT_EQ(kgincf::initialvalue, 1.5F);
  EXPECT_TRUE(kgdebg::debg[199]);
  EXPECT_EQ(runFiles.solution, "sim1-a.sl4");
  EXPECT_EQ(runFiles.accuracy, "sim1-a.xac");
  EXPECT_EQ(coefficientFiles.slc, "");
  EXPECT_EQ(coefficientFiles.udc, "sim1-a.udc");
  for (const char* line :
       {"(Opening log file 'sim1-1.txt')", "[Using 4 subintervals (command line)]", "(Not reusing pivots.)",
        "(Extrapolating from 2 and 6-step solutions.)", "(Display file width set to 70.)"}) {
    EXPECT_THAT(run.told, HasSubstr(line));
  }
}

TEST(Options, AreRefusedWithTheirReason) {
  struct Case {
    const char *text, *code;
    std::vector<std::string> words = {};
  };
  for (const Case& c : std::initializer_list<Case>{
           {"steps = 4 ;", ""},
           {"method = johansen ;", ""},
           {"", "E-Number of steps not specified"},
           {"steps = 0 ;", "E-integer steps expected"},
           {"steps = 2 4 x ;", "E-integer steps expected"},
           {"steps = 2 4 6 8 ;", "E-Too many solutions requested"},
           {"steps = 2 3 ;", "E-Step numbers inconsistent"},
           {"steps = 2 3 ; method = euler ;", ""},
           {"steps = 4 4 ;", "E-Step numbers not in increasing order"},
           {"steps = 2 4 ; steps = 2 ;", "E-Two 'STEPS =' statements"},
           {"steps = 2 4 ; subintervals = 0 ;", "E-Subinterval number problem"},
           {"steps = 2 ; subintervals = 2 ;", "E-Subinterval/steps problem"},
           {"steps = 2 4 ; avc file = yes ;", "E-AVC/SLC/UDC problem"},
           {"steps = 2 4 ; udc file = new.udc ;", "E-Unexpected option new.udc in Command file statement"},
           {"steps = 2 4 ; display width = 201 ;", "E-Unexpected input in non-recovery mode"},
           {"steps = 2 4 ; nsc = yes ;", "E-NSC/NSE statements no longer available"},
           {"steps = 2 4 ; check all = yes ; check sets = no ;", "E:Check-on-read problem"},
           {"steps = 2 4 ; log file = sim1.cmf ;", "E-File name conflict"},
           {"steps = 2 4 ; log file = a.log ;", "E-Log command invalid", {"-log", "%cmf"}},
           {"steps = 2 4 ;", "E-Unexpected value after \"msc=\" on command line:3", {"-msc=3"}},
           {"steps = 2 4 ;", "E-Unexpected option on command line: AA", {"-AA"}},
           {"steps = 2 4 ;", "E-si string not a positive integer", {"-si=1.5"}},
           {"steps = 2 4 ;", "E-\"-deb=\" value out of range", {"-deb=401"}},
           {"steps = 2 4 ;", "E-File name missing on command line", {"-log"}},
           {"steps = 2 4 ;", "E-Repeated key on command line", {"-lon", "a", "-los", "b"}},
           {"automatic accuracy = yes ; accuracy criterion = dumb ;", "E-Unexpected accuracy criterion"},
           {"automatic accuracy = yes ; minimum subinterval fails = silly ;",
            "E-Unexpected min subint fails value"},
           {"automatic accuracy = yes ; minimum subinterval length = 2 ;", ""},
           {"steps = 2 4 ; range test updated values = yes ;", "E-Unexpected range test upd values"},
           {"steps = 2 4 ; range test initial values = both ;", "E-Unexpected range test initial values"},
           {"steps = 2 ; method = newton ; newton shock = maybe ;", "E-Newton shock not = yes/no"},
           {"steps = 2 ; method = newton ; newton extra-steps-at-end = -3 ;",
            "E-Unexpected Newton extra-steps-at-end"},
           {"steps = 2 ; method = newton ; newton extra-steps-at-end = -1 ;", "E-Newton variable not found"},
           {"steps = 2 ; method = newton ; newton extra-steps-at-end = 2147483647 ;",
            "E-Too many Newton corrections"},
           {"steps = 2 4 ; newton steps-per-euler = 1 ;",
            "E - wrong method for newton step-per-euler command"},
           {"steps = 2 4 ; subtotal phi ;", "E-Error in command file input"}}) {
    const PreparedRun run(c.text, c.words);
    EXPECT_EQ(run.code, c.code) << c.text << run.told;
  }
}

TEST(Options, OfTheCommandLineAreRefusedByTheirName) {
  struct Case {
    std::vector<std::string> words;
    const char *code, *told;
  };
  for (const Case& c : std::initializer_list<Case>{
           {{"-aa=no"}, "E-Unexpected value after \"-aa\" on command line", "The key \"-aa\" has no value"},
           {{"-meth="}, "", "(Method is gragg.)"},
           {{"-meth=x"}, "E-Unexpected option x on command line", "-meth=x\n"},
           {{"-csiflud=2"}, "E-Expect two integers after \"-csiflud=\"", "-csiflud="},
           {{"-csiflud=a,b"}, "E-Expect two integers after \"-csiflud=\"", "-csiflud="},
           {{"-csiflud=2,1"}, "", "[CSIFLUD set to KSINT=2, KMSTSL=1 (command line)]"},
           {{"-likeserv1"}, "", ""},
           {{"-shm"}, "", "(The key \"-shm\" makes no difference"},
           {{"-aaflsib=2"}, "E-Unexpected AAFLSI word:aaflsib", ""},
           {{"-aaflsix"}, "E-aaflsi string not a positive integer", ""},
           {{"-steps=a"}, "E-Expect up to 3 integers after \"-steps=\" on command line", "-steps="},
           {{"-steps=1,3,5,7"}, "E-Expect up to 3 integers after \"-steps=\" on command line", "-steps="},
           {{"word"}, "E-Found unknown options on command line", "%% Found word on the command line"},
           {{"-in=foo"},
            "E-No -in=<filename> allowed on the Command line here",
            "%% Found -in=foo on the Command line"},
           {{"-log", "a", "-lon", "b"}, "E-log and lon both on command line", "\"-log\" and \"-lon\""},
           {{"-si=0"}, "E-Subinterval number problem", "-si=0\n"},
           {{"-si=-2"}, "E-si string not a positive integer", "negative"},
           {{"-si=99999999999"},
            "E-si string not a positive integer",
            "largest integer allowed is 2147483647"},
           {{"-aa", "-msc=1"}, "E-Unexpected number of steps specified", "-msc=1\n"},
           {{"-servant2=x"}, "E-Unexpected -servantx on command line", "starts its servants itself"}}) {
    const PreparedRun run("steps = 2 4 6 ;", c.words);
    EXPECT_EQ(run.code, c.code) << c.words.front() << run.told;
    EXPECT_THAT(run.told, HasSubstr(c.told));
  }
  EXPECT_THAT(PreparedRun("steps = 2 4 6 ;", {"-deb=0"}).told, testing::Not(HasSubstr("DEBG(0)")));
}

TEST(Start, TellsHowToGiveACommandFile) {
  EXPECT_THAT(shownBy([] { EXPECT_EQ(failureOf([] { readInstructions({}); }), "E-Must use Command file"); }),
              HasSubstr("setup_test -cmf <file_name>"));
}

void expectInNamedLog(const std::string& mistake, const std::string& code, const std::string& told) {
  EXPECT_EQ(PreparedRun("log file = yes ;\n" + mistake).code, code);
  EXPECT_THAT(contentOf("sim1.log"), HasSubstr(told));
}

TEST(Start, PutsMistakesInTheLogThatTheCommandFileNames) {
  expectInNamedLog("foo ;", "E-Error in command file input", "%% Unknown keyword 'foo'");
}

TEST(Start, PutsUnreadableLinesThereToo) {
  expectInNamedLog("\a ;", "E-Control character in Command file", "%% Found a Control Character");
}

TEST(Start, NeverWritesTheLogOverData) {
  writeFile("data.har", std::string("\4\0\0\0ABCD", 8));
  EXPECT_EQ(PreparedRun("steps = 2 ; log file = data.har ;").code, "E-Unable to open log file");
  EXPECT_EQ(contentOf("data.har"), std::string("\4\0\0\0ABCD", 8));
}

}  // namespace
