// No slip in the name of a file costs the user one: the run is refused before it writes anything.

#include "market_test.h"

namespace {

using testing::HasSubstr;

// One row of the table in the first test: a run in which a single file name has to serve two
// purposes.
struct Slip {
  std::string statements;          ///< beside those that every run has
  // It takes the place of "after.har" in the Command file; if it is empty, that name stays.
  std::string updated;             ///< name of the updated data, if it isn't the usual one
  std::vector<std::string> words;  ///< of the command line
  // An empty text demands nothing of the message, since every string contains it.
  std::string written, other;      ///< what the message says of the file
};

class FileNames : public MarketTest {
 protected:
  // Runs MARKET and returns its status with all it told, which passes through terminal.out. The
  // default folder is an empty path, so that file then lies in the current folder; where that
  // can't be written, the caller has to name another.
  static Ending start(const std::vector<std::string>& words, const std::filesystem::path& folder = {}) {
    const int status = runProgram(MARKET, words, folder / "terminal.out");
    return {status, contentOf(folder / "terminal.out")};
  }
  // Messages may be broken anywhere between words, so phrases are compared without the breaks.
  // Each break goes with one space after it: "LOG", a break, two spaces and "file" become "LOG
  // file". A line that isn't indented keeps its break.
  static std::string withoutBreaks(std::string text) {
    for (std::size_t at = 0; (at = text.find("\n ", at)) != std::string::npos;) text.erase(at, 2);
    return text;
  }
};

TEST_F(FileNames, HaveOnePurposeEach) {
  write("sh.txt", " 1 row_order ;\n5.0\n");
  // Leaves results under the name "old", without which the row that starts from them would have
  // nothing to use.
  simulate(MARKET, commands("shock need = uniform 10 ;\nsteps = 2 4 6 ;\nequations file = old ;\n"), "old");
  const std::string fromFile = "shock side = file sh.txt ;\n",
                    aShock = "a file that a \"shock\" statement reads";
  // Where two roles are given, the message must name both. The row with "./sh.txt" shows that
  // another spelling of the same path is recognized too.
  for (const Slip& slip : std::initializer_list<Slip>{
           {"", "run.cmf", {}, "the updated version of DATA", "it is the Command file"},
           {"", "run.log", {"-log", "run.log"}, "the LOG file", "the updated version of DATA"},
           {"use equations file old ;\n", "old.slc", {}, "", "it is the SLC file that the run starts from"},
           {"xfile (new) EXTRA \"run.cmf\" ;\n", "", {}, "the new data file EXTRA", "the Command file"},
           {fromFile, "", {"-log", "sh.txt"}, "the LOG file", aShock},
           {fromFile, "", {"-los", "sh.txt"}, "the LOG file", aShock},
           {fromFile + "closure information file = ./sh.txt ;\n",
            "",
            {},
            "the Closure Information file",
            aShock},
           {"display file = run.sl4 ;\n", "", {}, "the Solution file", "the Display file"}}) {
    std::string text = commands(slip.statements + "shock need = uniform 10 ;\nsteps = 2 4 6 ;\n");
    // 9 is the length of "after.har". Only its first occurrence changes.
    if (!slip.updated.empty()) text.replace(text.find("after.har"), 9, slip.updated);
    write("run.cmf", text);
    // Taken after run.cmf is written, as the comparison below is to show only what the run itself
    // does to the folder.
    const auto before = files({".out"});
    std::vector<std::string> words = {"-cmf", "run.cmf"};
    words.insert(words.end(), slip.words.begin(), slip.words.end());
    const Ending ending = start(words);
    EXPECT_EQ(ending.status, 1) << text << ending.told;
    EXPECT_THAT(withoutBreaks(ending.told), HasSubstr(slip.written)) << text;
    EXPECT_THAT(withoutBreaks(ending.told), HasSubstr(slip.other)) << text;
    EXPECT_THAT(ending.told, Not(HasSubstr("Beginning the preliminary pass"))) << text;
    EXPECT_EQ(files({".out"}), before) << text;
  }
}

/// A run that writes all there is. What it reads may lie under any of those names: it is refused then. Under
/// their working names it isn't, and nothing happens to the file.
TEST_F(FileNames, CostNoInput) {
  struct Input {
    std::string content, was, is;  ///< what changes in the Command file; NAME stands for the input
  };
  write("sh.txt", " 2 row_order ;\n5.0 5.0\n");
  write("ones.txt", " 2 row_order ;\n1.0 1.0\n");
  // Asks for every kind of output in the list below, because a name is taken only if the run would
  // really write it. The statements "shock side" and "exogenous need" are the places where inputs
  // are put in.
  const std::string common = commands(R"(shock side = 5 ;
steps = 2 4 ;
method = gragg ;
solution file = out ;
display file = out.dis ;
udc file = yes ;
avc file = yes ;
extrapolation accuracy file = yes ;
equations file = out ;
save environment file out ;
save lu file out ;
SVI file = out.svi ;
closure information file = out.cif ;
condensation information file = out.cnd ;
xfile (new) EXTRA "out.new" ;
xpostsim (begin) ;
xwrite PRICE to file EXTRA header "PRIC" ;
xpostsim (end) ;
)");
  // Contents are kept in memory, since each round writes them under another name. The second input
  // goes before "shock side", which is therefore repeated. The third splits the closure in two:
  // "exogenous need" gets its file, and a new "exogenous" takes up the rest of the list. Both
  // values in ones.txt are nonzero, so both components of need stay exogenous.
  const Input inputs[] = {
      {contentOf("market.har"), "DATA = market.har", "DATA = NAME"},
      {contentOf("sh.txt"), "shock side", "shock need = file NAME ;\nshock side"},
      {contentOf("ones.txt"), "exogenous need", "exogenous need = nonzero value on file NAME ;\nexogenous"}};
  // 16 names, 3 inputs and 2 forms of each name make 96 runs.
  for (const std::string output :
       {"out.sl4", "out.slc", "out.udc", "out.avc", "out.xac", "out.dis", "out.eq4", "out.en4", "out.lu4",
        "out.svi", "out.cif", "out.cnd", "out.new", "after.har", "out.log", "out-assert-arith-fail.har"}) {
    for (const auto& [content, was, is] : inputs) {
      for (const bool isWorkingName : {false, true}) {
        const std::string name = output + (isWorkingName ? ".unfinished" : "");
        std::string text = common, statement = is;
        // The inner replacement puts the file name into the statement, the outer one puts the
        // statement into the Command file. The place of NAME is looked up in the unchanged
        // pattern, of which the statement is a fresh copy in each round.
        text.replace(text.find(was), was.size(), statement.replace(is.find("NAME"), 4, name));
        write("run.cmf", text);
        write(name, content);
        const Ending ending = start({"-cmf", "run.cmf", "-log", "out.log"});
        EXPECT_EQ(ending.status, isWorkingName ? 0 : 1) << text << ending.told;
        // Must hold after a refusal as well as after a run that succeeds.
        EXPECT_EQ(contentOf(name), content) << text;
        // Otherwise the input of this round would still lie there in the next one, under a name
        // that the next run wants to write.
        std::filesystem::remove(name);
      }
    }
  }
}

TEST_F(FileNames, LeaveTheProgramAlone) {
  // The program runs as a copy, together with the two files that belong to it, so a failure of
  // this test can't damage MARKET itself.
  for (const std::string suffix : {"", ".axs", ".axt"})
    std::filesystem::copy(MARKET + suffix, "program" + suffix);
  const std::string before = contentOf("program");
  write("run.cmf", commands("shock side = 5 ;\nsteps = 2 ;\ndisplay file = program ;\n"));
  EXPECT_EQ(runProgram("./program", {"-cmf", "run.cmf"}, "terminal.out"), 1);
  EXPECT_THAT(contentOf("terminal.out"), HasSubstr("it is this program"));
  EXPECT_EQ(contentOf("program"), before);
}

/// Shocks may come from values that the run itself has just written, also when it is repeated.
TEST_F(FileNames, MayBeThoseOfShocksThatTheRunWrites) {
  const std::string again = commands(R"(xfile (new) EXTRA "shocks.har" ;
xwrite PRICE to file EXTRA header "PRIC" ;
shock need = file shocks.har header "PRIC" ;
shock capacity = coefficient STOCK ;
steps = 2 ;
)");
  // In the first run shocks.har doesn't exist yet; in the second it is left from the first, and
  // the run must still take it for its own. The changes expected are the values of PRICE and STOCK
  // themselves.
  for (int run = 1; run <= 2; ++run) {
    SolutionReader results = simulate(MARKET, again);
    EXPECT_THAT(results.changes("need"), testing::ElementsAre(1, 2)) << run;
    EXPECT_THAT(results.changes("capacity"), testing::ElementsAre(5, 20)) << run;
    EXPECT_THAT(contentOf("run.out"), HasSubstr("what this run itself has just written to 'shocks.har'"));
  }
  // Here two logical files, OTHER and EXTRA, claim the same name within one run.
  const Ending twice =
      run(MARKET, "run",
          "xfile (new) OTHER \"shocks.har\" ;\nxwrite PRICE to file OTHER header \"PRIC\" ;\n" + again);
  EXPECT_THAT(twice.told, HasSubstr("can't become both"));
  std::filesystem::copy_file("after.har", "prices.har");  // made by an earlier run
  // LEVELS writes prices.har by itself, without a statement that asks for it. So the copy made
  // above is replaced, and the shocks are read from what this run has written.
  const std::string levels =
      "exogenous c_WANTED p_CAPACITY $del_Newton ;\nrest endogenous ;\nverbal description = A market ;\n"
      "shock c_WANTED = file prices.har header \"PRIC\" ;\nsteps = 2 ;\n";
  EXPECT_THAT(simulate(LEVELS, levels).changes("c_WANTED"), testing::ElementsAre(1, 2));
  std::string copied = again;  // of which the writing was left out
  // Cuts from "xwrite" up to "shock need", which is just the one statement. EXTRA is still
  // declared as new and the shock still reads it, but nothing in the run fills it any more, so the
  // old values must be neither used nor lost.
  copied.erase(copied.find("xwrite"), copied.find("shock need") - copied.find("xwrite"));
  const std::string shocks = contentOf("shocks.har");
  EXPECT_EQ(run(MARKET, "run", copied).status, 1);
  EXPECT_EQ(contentOf("shocks.har"), shocks);

  // The name is the same as before, but the file now comes from elsewhere. Only what a run has
  // made may be replaced.
  writeMarket("shocks.har", goods);  // by the user
  const std::string own = contentOf("shocks.har");
  EXPECT_THAT(run(MARKET, "run", again).told, HasSubstr("can't become the new data file EXTRA"));
  EXPECT_EQ(contentOf("shocks.har"), own);
}

/// Values of failed assertions go when the next run begins, but not what else has such a name.
TEST_F(FileNames, OfFailedAssertionsCostNoData) {
  const std::string data = "run-assert-arith-fail-ms2.har",
                    shock = "shock need = uniform 10 ;\nsteps = 2 ;\n";
  std::filesystem::copy_file("market.har", data);
  std::string text = commands(shock);
  // The data get a name that a run called "run" may give to values of failed assertions. As an
  // input the file must survive.
  write("run.cmf", text.replace(text.find("market.har"), 10, data));
  const Ending ending = start({"-cmf", "run.cmf"});
  EXPECT_EQ(ending.status, 1);
  EXPECT_THAT(withoutBreaks(ending.told), HasSubstr("it is the data file DATA"));
  EXPECT_EQ(contentOf(data), contentOf("market.har"));
  // This time the same file is no input of the run, so it counts as left over and has to go.
  simulate(MARKET, commands(shock));
  EXPECT_FALSE(std::filesystem::exists(data));
  // With ".sl4" the name has 251 + 4 = 255 characters, the usual limit on Linux. A name made from
  // it by adding ".unfinished" would be too long.
  simulate(MARKET, commands(shock), std::string(251, 'x'));  // the longest name for a Solution file
}

TEST_F(FileNames, MayBeThoseOfEarlierResults) {
  const std::string shock = "shock need = uniform 10 ;\nsteps = 2 4 6 ;\n";
  const auto before = simulate(MARKET, commands(shock)).changes("x");
  std::string again = commands(shock);
  const std::size_t closure = again.find("exogenous"), end = again.find("verbal");
  // Everything from "exogenous" up to "verbal" gives way to the closure of run.sl4. The run thus
  // reads the very Solution file that it replaces in the end, so it has to be done with reading
  // before that.
  again.replace(closure, end - closure, "take closure from solution file run ;\n");
  EXPECT_EQ(simulate(MARKET, again).changes("x"), before);

  // Leaves no other permission than reading. On Linux that alone wouldn't stop a finished file
  // from being renamed over this one, as renaming asks for rights to the folder, so the program
  // has to look for itself.
  std::filesystem::permissions("run.sl4", std::filesystem::perms::owner_read);
  const std::string protectedFile = contentOf("run.sl4");
  const Ending refused = run(MARKET, "run", commands(shock));
  EXPECT_EQ(refused.status, 1);
  EXPECT_THAT(refused.told, HasSubstr("'run.sl4' can't become the Solution file: it is write-protected."));
  EXPECT_EQ(contentOf("run.sl4"), protectedFile);
}

TEST_F(FileNames, CanLeadOutOfAWriteProtectedFolder) {
  const std::string folder = std::filesystem::current_path();
  std::string text = commands("shock need = uniform 10 ;\nsteps = 2 ;\n");
  // Relative names would be sought in the current folder, which is about to change.
  for (const std::string name : {"market.har", "after.har"}) text.insert(text.find(name), folder + '/');
  write("run.cmf", text);
  std::filesystem::current_path("/sys");  // where even an administrator can't make files
  // The output of the terminal needs a folder of its own here, since the current one takes no
  // files.
  EXPECT_EQ(start({"-cmf", folder + "/run.cmf"}, folder).status, 0);
  // Has to come before the check, whose name is relative. It shows that results go beside the
  // Command file and not into the current folder.
  std::filesystem::current_path(folder);
  EXPECT_TRUE(std::filesystem::exists("run.sl4"));
}

TEST_F(FileNames, OfReportsStayWhereTheRunMakesNone) {
  const std::string report = R"(xfile (new) OUT "out.har" ;
xwrite (postsim) PRICE to file OUT header "PRIC" ;
shock need = uniform 10 ;
steps = 2 ;
)";
  simulate(MARKET, commands(report));
  const std::string made = contentOf("out.har");
  // With either option the report isn't written, so out.har of the first run must stay, and its
  // name is no reason to refuse.
  for (const char* option : {"simulation = no ;\n", "postsim = no ;\n"}) {
    EXPECT_EQ(run(MARKET, "run", commands(report + option)).status, 0) << option;
    EXPECT_EQ(contentOf("out.har"), made) << option;
  }
}

TEST_F(FileNames, MayBeTakenWhereTheRunWritesNothing) {
  const std::string data = contentOf("market.har");
  // market.har is both the data and the new file OUT, which would be refused if the run wrote OUT.
  // With NWR = yes it doesn't.
  simulate(MARKET, commands(R"(xfile (new) OUT ;
file OUT = market.har ;
xwrite (allsets) to file OUT ;
NWR = yes ;
shock need = uniform 10 ;
steps = 2 ;
)"));
  EXPECT_EQ(contentOf("market.har"), data);

  const std::string levels =
      "exogenous c_WANTED p_CAPACITY $del_Newton ;\nrest endogenous ;\nshock p_CAPACITY = 12 ;\n"
      "verbal description = A market ;\nsteps = 2 ;\n";
  simulate(LEVELS, levels + "equations file = old ;\n", "old");
  EXPECT_THAT(har::Reader("prices.har").reals("PRIC").values, testing::ElementsAre(1, 2));
  const std::string prices = contentOf("prices.har");
  // A run that starts from saved equations doesn't write prices.har again, so the file of the run
  // before stays.
  simulate(LEVELS, levels + "use equations file old ;\nuse SLC file old ;\n");
  EXPECT_EQ(contentOf("prices.har"), prices);
}

/// "file" in a text is no file, a silent run is silent, and results that a run doesn't make are told.
TEST_F(FileNames, AreOnlyWhatStandsForAFile) {
  const std::string shock = "shock need = uniform 10 ;\nsteps = 2 ;\n";
  // Leaves run.dis and run.udc behind, neither of which the next run makes.
  simulate(MARKET, commands(shock + "udc file = yes ;\n"));
  // The identifier and the description of the subtotal contain "file" before names that the run
  // writes itself. Taken for inputs, they would make it refuse.
  write("run.cmf",
        commands(shock +
                 "NDS = yes ;\nidentifier = data on file after.har ;\nsubtotal need = see file run.sl4 ;\n"));
  const Ending silent = start({"-cmf", "run.cmf", "-los", "run.log"});
  EXPECT_EQ(silent.status, 0);
  EXPECT_EQ(silent.told, "");
  EXPECT_THAT(
      contentOf("run.log"),
      HasSubstr("of an earlier run:\n    'run.dis' (the Display file)\n    'run.udc' (the UDC file)\n"));
}

// The misspelt statement ends the run before the names are compared, so it isn't known yet that
// sh.txt is an input. What the run has to tell therefore goes to a new file.
TEST_F(FileNames, OfALogFileThatARunNeverCameToCheckLeaveOtherFilesAlone) {
  write("sh.txt", " 1 row_order ;\n5.0\n");
  write("run.cmf", "misspelt = yes ;\n" + commands("shock side = file sh.txt ;\nsteps = 2 ;\n"));
  const std::string shocks = contentOf("sh.txt");
  for (const int attempt : {1, 2}) {
    EXPECT_EQ(start({"-cmf", "run.cmf", "-los", "sh.txt"}).status, 1);
    EXPECT_EQ(contentOf("sh.txt"), shocks);
    // Each attempt takes the next free number, ovxx1.log and then ovxx2.log, so the first report
    // isn't lost to the second.
    EXPECT_THAT(contentOf("ovxx" + std::to_string(attempt) + ".log"), HasSubstr("misspelt"));
    // A LOG file of an earlier run makes room as ever.
    EXPECT_EQ(start({"-cmf", "run.cmf", "-los", "run.log"}).status, 1);
    EXPECT_THAT(contentOf("run.log"), HasSubstr("misspelt"));
  }
}

}  // namespace
