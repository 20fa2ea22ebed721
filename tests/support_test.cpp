// The services that all rooms lean on: failures, messages, LOG file, files, arithmetic checks, numbers and
// names.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cmath>
#include <csignal>
#include <fstream>
#include <sstream>

#include "observed.h"
#include "support/answers.h"
#include "support/arithmetic.h"
#include "support/ask_file.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/report_file.h"
#include "support/settings.h"
#include "support/sorting.h"
#include "support/system.h"
#include "support/text_file.h"

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// The stream is a temporary, closed at the end of the statement, so the text is in the file before
// the caller's next step. Earlier content under the name is replaced.
void write(const fs::path& name, std::string_view text) {
  std::ofstream(name) << text;
}

// Three routines, one calling the other, the last of which fails.
void readsShocks() {
  // The Routine object must live until the failure passes through: its name reaches the traceback
  // as the stack unwinds, which is why each of the three functions declares one before doing
  // anything else.
  Routine here{"KGSHK"};
  say(" %% The shock is {}.", 0.5f);
  fail("E-Bad shock");
}
void setsUp() {
  Routine here{"KGCLOS"};
  readsShocks();
}
void runs() {
  Routine here{"KGPROG"};
  setsUp();
}

// The code runs from fail through the three Routine objects to failureOf, which answers it as a
// string, and ovstop turns that string into the closing message and the exit status. The traceback
// therefore lists the innermost routine first.
TEST(Support, FailureThreeCallsDeepShowsTracebackAndStatus) {
  int status = 0;
  const std::string shown = shownBy([&] { status = ovstop(failureOf(runs)); });
  // Two blanks stand before the percent signs because say puts one in front of the one that the
  // text already has.
  EXPECT_THAT(shown, testing::StartsWith("  %% The shock is 0.50000000.\n"
                                         " \n"
                                         "   (ERROR RETURN FROM ROUTINE: KGSHK)\n"
                                         "   (E-Bad shock)\n"
                                         "   (ERROR RETURN FROM ROUTINE: KGCLOS)\n"
                                         "   (ERROR RETURN FROM ROUTINE: KGPROG)\n"
                                         " \n"
                                         "  (The program terminated with an error.)\n"));
  EXPECT_EQ(status, 1);
}

// Printing hangs on a Routine being left by an exception, not on fail itself. The first failure
// passes no Routine and stays silent; the second passes SECOND, and a std::bad_alloc that never
// went through fail is still reported with a message of its own.
TEST(Support, FailureCaughtOnPurposeLeavesNoTrace) {
  const std::string shown = shownBy([] {
    try {
      fail("E-Nobody minds");  // no Routine in between tells of it
    } catch (const Failure&) {
    }
    failureOf([] {
      Routine here{"SECOND"};
      throw std::bad_alloc();
    });
  });
  EXPECT_THAT(shown, Not(HasSubstr("Nobody minds")));
  EXPECT_THAT(shown, HasSubstr("ROUTINE: SECOND)"));
  EXPECT_THAT(shown, HasSubstr("Unable to allocate sufficient memory"));
}

// Each case ends in a process of its own, as EXPECT_EXIT demands, so warnings and floating-point
// flags raised by one case can't change the status of the next. The character after the E chooses
// between 1 and 2, a broken require gives 4, and a standard library exception or a raised overflow
// flag counts as an ordinary error with 1.
TEST(Support, ExitStatusTellsHowTheRunEnded) {
  struct Case {
    std::function<void()> work;
    int status;
  };
  const Case cases[] = {
      {[] {}, 0},
      {[] { noteWarning("W-Only a warning"); }, 0},
      {[] { fail("E-Bad data"); }, 1},
      {[] { fail("E2Bad data"); }, 2},
      {[] { fs::current_path("missing"); }, 1},
      {[] { std::feraiseexcept(FE_OVERFLOW); }, 1},
      {[] { require(false, "E-Impossible"); }, 4},
  };
  for (const Case& c : cases) {
    EXPECT_EXIT(std::exit(ovstop(failureOf(c.work))), testing::ExitedWithCode(c.status), "");
  }
}

// An empty code given to ovstop means success, so the file named in deleteAfterSuccess goes and
// the one in deleteAfterError stays. Of the two warnings just the last is repeated, without its
// "W-".
TEST(Support, EndOfRunTellsWarningsAndDeletesFiles) {
  write("good", "");
  write("bad", "");
  settings.deleteAfterSuccess = "good";
  settings.deleteAfterError = "bad";
  startReport("report.txt");
  noteWarning("W-First");
  noteWarning("W-Have been odd data");
  const std::string shown = shownBy([] { EXPECT_EQ(ovstop(""), 0); });
  EXPECT_THAT(shown, HasSubstr("(There were         2 warnings.)\n"));
  EXPECT_THAT(shown, HasSubstr("(The last was:\n   'Have been odd data')\n"));
  EXPECT_FALSE(fs::exists("good"));
  EXPECT_TRUE(fs::exists("bad"));
  EXPECT_THAT(contentOf("report.txt"), HasSubstr("Status = ok\n"));
}

// The width is 20 characters. "one two three four" has 18, and " five" would make 23, so the last
// word moves down. "0123456789 123456789" would fit exactly, but the full stop belongs to the
// value and makes 21, so both move. Braces that arrive inside a value are plain text and take no
// further value. An unbroken run of 30 is cut at 20, and the case with \xC3\xA9 shows that
// characters are counted, not bytes: its first line holds 21 bytes.
TEST(Support, MessagesAreBrokenIntoLines) {
  const std::string x(10, 'x');
  struct Case {
    std::string text;
    std::vector<std::string> values, lines;
  };
  const Case cases[] = {
      {"Value = {}.", {"42"}, {"Value = 42."}},
      {"", {}, {""}},
      {"{}", {""}, {""}},
      {"one\n", {}, {"one", ""}},
      {"\n{}", {""}, {""}},
      {"a {} in a value is no {}", {"{}", "place"}, {"a {}", " in a value is no", "place"}},
      {x + x + x, {}, {x + x, x}},
      {"one two three four five", {}, {"one two three four", "five"}},
      {"0123456789 {}", {x}, {"0123456789", x}},
      {"File \b'{}' done", {x + "xx"}, {"File", "'" + x + "xx' done"}},
      {"0123456789 {}.", {"123456789"}, {"0123456789", "123456789."}},
      {"In '{}'.", {x + x + "xx"}, {"In", "'" + x + x + "xx'."}},  // no name is cut
      {"{}", {"\xC3\xA9" + x + x}, {"\xC3\xA9" + x + "xxxxxxxxx", "x"}},
      {"! a comment that goes on and on", {}, {"! a comment that", "!goes on and on"}},
      {"! comment\n5 data", {}, {"! comment", "5 data"}},
      {"one\ftwo", {}, {"one", "\f", "two"}},
  };
  for (const Case& c : cases) EXPECT_EQ(messages::lines(c.text, c.values, 20), c.lines) << c.text;
}

// Plain notation shows eight significant digits, with the point moving as the number grows, up to
// 12345678 with nothing after it. 0.1 is still shown that way, while 0.01 and 1.5e10 change to an
// exponent.
TEST(Support, ValuesAreShownAsUsersKnowThem) {
  const std::pair<float, const char*> cases[] = {{0, "0.0000000"},
                                                 {1, "1.0000000"},
                                                 {0.5f, "0.50000000"},
                                                 {-123.456f, "-123.45600"},
                                                 {12345678, "12345678."},
                                                 {0.01f, "1.00000000E-02"},
                                                 {-1.5e10f, "-1.50000000E+10"},
                                                 {0.1f, "0.10000000"}};
  for (const auto& [value, text] : cases) EXPECT_EQ(messages::shown(value), text);
  // Trailing blanks of a string value are dropped, and 2 to the power 40 shows that 64-bit
  // integers aren't narrowed to int.
  EXPECT_EQ(filled("{}|{}|{}|{}", -7, std::string("name  "), 'c', std::int64_t{1} << 40),
            "-7|name|c|1099511627776");
  // Tab and line end in a value would upset the layout, so each becomes a question mark, and a
  // second line tells how many were replaced.
  EXPECT_EQ(shownBy([] { say("Found '{}'.", "a\tb\n"); }),
            " Found 'a?b?'.\n [[2 control characters replaced in above by ?]]\n");
}

/// Gives the LOG file a name; answers the code of a failure.
std::string nameLog(const fs::path& name) {
  // Both steps run inside failureOf, so a refusal by either comes back as its code and an empty
  // string means that the log now has its name.
  return failureOf([&name] {
    chooseLogName(name);
    ovplog();
  });
}

// The log begins under the temporary name ovxx1.log, so what is said before a name is known can
// still be carried over. A name that can't be opened must leave that log usable: the second
// attempt succeeds and still holds the first line. The earlier content of run.log is replaced, not
// continued.
TEST(Support, LogFileHoldsTheRunFromItsFirstLine) {
  write("run.log", "an earlier run");
  const std::string shown = shownBy([] {
    ovtlog();
    say("before it has a name");
    EXPECT_TRUE(fs::exists("ovxx1.log"));
    EXPECT_EQ(nameLog("missing/run.log"), "E-Unable to open log file");
    EXPECT_EQ(nameLog("run.log"), "");
    // From here on ordinary messages go to the log alone; the closing message of ovstop must still
    // reach the terminal.
    showOnlyEndOnTerminal();
    say("after, only in the file");
    ovstop("");
  });
  EXPECT_FALSE(fs::exists("ovxx1.log"));
  // The log is read after ovstop has run, since the line about the end of the run is written
  // there.
  const std::string log = contentOf("run.log");
  EXPECT_THAT(log, testing::StartsWith("\n This Orvane log file was created at "));
  EXPECT_THAT(log, HasSubstr("\n before it has a name\n"));
  EXPECT_THAT(log, HasSubstr("\n after, only in the file\n"));
  EXPECT_THAT(log, HasSubstr("  This run ended at "));
  EXPECT_THAT(log, Not(HasSubstr("an earlier run")));
  EXPECT_THAT(shown, Not(HasSubstr("after, only in the file")));
  EXPECT_THAT(shown, HasSubstr("completed without error"));
}

// The chosen name is another spelling of the temporary one. If it were compared as plain text, the
// log could be taken for an older file to replace, or be removed as the temporary copy of itself.
TEST(Support, LogFileMayKeepItsTemporaryName) {
  const std::string shown = shownBy([] {
    ovtlog();
    say("from the start");
    EXPECT_EQ(nameLog("./ovxx1.log"), "");
    ovstop("");
  });
  EXPECT_THAT(contentOf("ovxx1.log"), HasSubstr("\n from the start\n"));
  EXPECT_THAT(contentOf("ovxx1.log"), HasSubstr("  This run ended at "));
  EXPECT_THAT(shown, Not(HasSubstr("has been replaced")));
}

// 300 characters exceed the 255 that common file systems allow in a name. The same refusal by the
// system is an answer of false when reading, which lets the caller ask again, but a failure when
// creating.
TEST(Support, NameThatNoFileCanHaveIsRefused) {
  const std::string name(300, 'x');
  TextFile file;
  const std::string shown = shownBy([&] {
    EXPECT_FALSE(file.open(name, TextFile::Mode::Read));
    EXPECT_EQ(failureOf([&] { file.open(name, TextFile::Mode::Create); }), "E-Unable to create a new file");
  });
  EXPECT_THAT(shown, HasSubstr("The reason is: File name too long."));
}

// The check on the whole directory works because the test starts in an empty one; the temporary
// log must be gone once ovtlg(false) has been called.
TEST(Support, RunWithoutLogFileLeavesNone) {
  shownBy([] {
    ovtlog();
    ovtlg(false);
  });
  EXPECT_TRUE(fs::is_empty("."));
}

// Text goes to a working file, and the result's name changes hands at close. Until then a reader
// sees the old content, and a writer that fails before close leaves the old content in place.
TEST(Support, NewFileAppearsWhenItIsWhole) {
  write("result", "old");
  shownBy([] {
    TextFile file;
    // With a width of 10, "3 rows, 4" takes 9 characters and the next word no longer fits, so it
    // goes to a new line that starts with a blank.
    ASSERT_TRUE(file.open("result", TextFile::Mode::Create, 10));
    file.say("{} rows, {} columns", 3, 4);
    EXPECT_EQ(contentOf("result"), "old");
    file.close();
    EXPECT_EQ(placeOf("./result"), "./result");
    EXPECT_EQ(contentOf("result"), "3 rows, 4\n columns\n");

    // The failure destroys the TextFile without a close. That must drop the working file as well,
    // hence the count of a single entry below.
    failureOf([] {
      TextFile broken;
      broken.open("result", TextFile::Mode::Create);
      broken.writeLine("half");
      fail("E-Stopped");
    });
  });
  EXPECT_EQ(contentOf("result"), "3 rows, 4\n columns\n");
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 1);

  TextFile file;
  const std::string shown = shownBy([&] {
    file.open("result", TextFile::Mode::Create);
    file.keepIncomplete();
  });
  EXPECT_THAT(shown, HasSubstr("(possibly incomplete) file 'result.unfinished'"));
  EXPECT_TRUE(fs::exists("result.unfinished"));
}

/// Nothing that lies under a working name is touched, and no result is created where another one will lie.
TEST(Support, WorkingNamesAreNobodysElse) {
  write("result.unfinished", "the user's");
  // 251 characters and the four of ".sl4" make 255, the usual limit for a name. A working name
  // made by adding to it would be too long, yet the file must still be created.
  const std::string longest = std::string(251, 'x') + ".sl4";
  shownBy([&] {
    enterFile(FileUse::Written, "the second result", "result.unfinished2");
    NewFile file("result"), second("result.unfinished2"), third(longest);
    EXPECT_EQ(file.place(), "result.unfinished3");
    second.keep();
    file.keep();
    third.keep();
    // The first file has taken its final name by now, so result.unfinished3 is free again and
    // receives this text.
    TextFile half;
    half.open("result", TextFile::Mode::Create);
    half.writeLine("half");
    half.keepIncomplete();
  });
  EXPECT_EQ(contentOf("result.unfinished"), "the user's");
  EXPECT_EQ(contentOf("result.unfinished3"), "half\n");
  for (const std::string& name : {std::string("result"), std::string("result.unfinished2"), longest})
    EXPECT_TRUE(fs::exists(name)) << name;
  // The five are the user's file, the three results and the half-written text.
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 5);
}

/// A run that fails replaces what an earlier one has left behind, and nothing that another one still writes.
TEST(Support, OnlyTextsLeftBehindAreReplaced) {
  // The file is made lasting straight after it is opened, before its first line is written.
  const auto begin = [](TextFile& file, const std::string& run) {
    file.open("result", TextFile::Mode::Create);
    file.makeLasting();
    file.writeLine("Results");
    file.writeLine(run);
  };
  shownBy([&] {
    // The first file holds result.unfinished while the second is written, so the second must move
    // to result.unfinished2. Once both are left behind, the third file may take over
    // result.unfinished, and no third name appears.
    TextFile running, failing, next;
    begin(running, "whole");
    begin(failing, "broken off");
    failing.keepIncomplete();
    EXPECT_EQ(contentOf("result.unfinished2"), "Results\nbroken off\n");
    running.keepIncomplete();
    begin(next, "later");
    next.keepIncomplete();
  });
  EXPECT_EQ(contentOf("result.unfinished"), "Results\nlater\n");
  EXPECT_FALSE(fs::exists("result.unfinished3"));
}

// Between holdNewFiles and nameNewFiles a closed file is complete but keeps its working name, and
// placeOf tells where to read it. This way a run's results change together instead of one by one.
TEST(Support, ResultsTakeTheirNamesTogether) {
  const auto make = [](const std::string& name) {
    TextFile file;
    file.open(name, TextFile::Mode::Create);
    file.writeLine("new");
    file.close();
  };
  write("a", "old");
  write("b", "old");
  std::string code;
  const std::string shown = shownBy([&] {
    holdNewFiles();
    for (const char* name : {"a", "./a", "b", "c"}) make(name);  // the second one is the same file
    EXPECT_EQ(contentOf("a"), "old");
    EXPECT_EQ(contentOf(placeOf("./a")), "new\n");
    // A file can't be renamed onto a directory, so naming b must fail. The failure is reported
    // after the others have been dealt with: c, which comes later, still gets its name, and the
    // text of b remains as b.unfinished.
    fs::remove("b");
    fs::create_directory("b");  // nothing can take this name now
    code = failureOf([] { nameNewFiles(); });
  });
  EXPECT_EQ(code, "E-Unable to create a new file");
  EXPECT_THAT(shown, AllOf(HasSubstr("UNABLE TO CREATE NEW FILE 'b'"), HasSubstr("'b.unfinished'")));
  for (const char* name : {"a", "b.unfinished", "c"}) EXPECT_EQ(contentOf(name), "new\n") << name;
  // Four entries: a, the directory b, b.unfinished and c. The second spelling of a has left no
  // file of its own.
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 4);
  EXPECT_EQ(progressOf("a"), Progress::Named);
  EXPECT_EQ(progressOf("b"), std::nullopt);

  // A run that fails may be repeated with what it has read.
  const std::string kept = shownBy([&] {
    // The same file is entered as read and as written, so renaming the new a over it would destroy
    // the input of a repeated run. With true given to nameNewFiles both old files stay, even c,
    // which was not entered as read.
    enterFile(FileUse::Read, "an earlier result", "a", Renewed::Results);
    enterFile(FileUse::Written, "the result", "a", Renewed::Results);
    write("a", "old");
    write("c", "old");
    holdNewFiles();
    make("a");
    make("c");
    nameNewFiles(true);
  });
  EXPECT_THAT(kept, HasSubstr("needs 'a' again"));
  for (const char* name : {"a", "c"}) EXPECT_EQ(contentOf(name), "old") << name;
  shownBy([&] {
    // Here d is entered as read too, but no file of that name exists yet, so the new one may take
    // it.
    enterFile(FileUse::Read, "new shocks", "d");
    holdNewFiles();
    make("d");
    nameNewFiles(true);
  });
  EXPECT_EQ(contentOf("d"), "new\n");  // nothing is lost by it
}

// Each name comes out differently: whole is renewed and isn't told, half was begun but not kept,
// and none was not made, so their old files are still those of an earlier run. Entering half twice
// must not list it twice.
TEST(Support, OlderFilesBesideNewOnesAreTold) {
  for (const char* name : {"half", "none"}) write(name, "old");
  const std::string shown = shownBy([] {
    for (const char* name : {"whole", "half", "half"}) enterFile(FileUse::Written, name, name);
    enterFile(FileUse::NotMade, "none", "none");
    holdNewFiles();
    const NewFile half("half");  // of a run that has failed
    NewFile("whole").keep();
    nameNewFiles(true);
    tellOlderFiles();
  });
  EXPECT_THAT(shown, HasSubstr("of an earlier run:\n    'half' (half)\n    'none' (none)\n"));
}

// The appearance of file 0 shows that the renaming has begun, and the signal is sent at that
// moment, with most likely many of the 300 names still to come. Stopping must then let the child
// finish the series; a mixture of new and missing results would fail here.
TEST(Support, ASignalWaitsUntilAllResultsHaveTheirNames) {
  constexpr int number = 300;
  // Asking whether the child still runs keeps the wait from lasting for ever if it ends before it
  // has named anything.
  ChildProcess run([] {
    takeSignals();
    holdNewFiles();
    for (int i = 0; i < number; ++i) NewFile(std::to_string(i)).keep();
    nameNewFiles();
    return 0;
  });
  while (!fs::exists("0") && run.running()) continue;
  run.stop();
  for (int i = 0; i < number; ++i) EXPECT_TRUE(fs::exists(std::to_string(i))) << i;
}

// A child process starts with a copy of the parent's NewFile and of its signal handling. Neither
// its end by a signal nor a direct call of remove in the child may delete the working file, which
// belongs to the process that created it.
TEST(Support, NoCopyOfTheRunDeletesItsFiles) {
  takeSignals();
  NewFile file("result");
  ChildProcess([] { return pause(); }).stop();
  ChildProcess([&file] { return file.remove(), 0; }).wait();
  EXPECT_TRUE(fs::exists(file.place()));
}

// The link points to a target that doesn't exist yet. The result must be created there, with the
// link left as a link, rather than put in the link's place. A link to itself leads nowhere, so
// creating a file through it fails.
TEST(Support, LinksLeadToTheirFiles) {
  fs::create_symlink("target", "link");
  fs::create_symlink("circle", "circle");
  shownBy([] {
    NewFile file("link");
    file.keep();
    EXPECT_EQ(failureOf([] { const NewFile none("circle"); }), "E-Unable to create a new file");
  });
  EXPECT_TRUE(fs::is_symlink("link"));
  EXPECT_TRUE(fs::is_regular_file("target"));
  EXPECT_TRUE(isSameFile("link", "target"));
}

// Reading takes off both kinds of line end, keeps the empty line and delivers the last line
// although nothing ends it. Appending first ends that open line, or " three" would be joined to
// "two"; the earlier "\r\n" is left as it was.
TEST(Support, TextFilesAreReadAndContinued) {
  write("data", "one\r\n\ntwo");
  TextFile file;
  std::vector<std::string> lines;
  shownBy([&] {
    ASSERT_TRUE(file.open("data", TextFile::Mode::Read));
    for (std::string line; file.readLine(line);) lines.push_back(line);
    ASSERT_TRUE(file.open("data", TextFile::Mode::Append));
    file.writeLine(" three");
    file.close();
  });
  EXPECT_THAT(lines, ElementsAre("one", "", "two"));
  EXPECT_EQ(contentOf("data"), "one\r\n\ntwo\n three\n");
  for (const std::string end : {"", "\n", "\x1a", "\n\x1a\r\n \n"}) {  // as editors leave it
    // Blank lines and a Control-Z after the last text are removed before appending. Otherwise the
    // new answer would stand behind an end mark or an empty answer.
    write("answers", "y" + end);
    shownBy([&] {
      ASSERT_TRUE(file.open("answers", TextFile::Mode::Append));
      file.writeLine("n");
      file.close();
    });
    EXPECT_EQ(contentOf("answers"), "y\nn\n") << end.size();
  }
  const std::string shown = shownBy([&] { EXPECT_FALSE(file.open("missing", TextFile::Mode::Read)); });
  EXPECT_THAT(
      shown, HasSubstr("UNABLE TO OPEN EXISTING FILE 'missing'.\n   It seems that the file does not exist."));
}

// Storing can be dropped and begun again under the same name without touching the old file. The
// answer read by ovincs is kept aside and is found in old.sti after tellStoredAnswers.
TEST(Support, StoredAnswersLeaveEarlierOnesUntilTheEnd) {
  write("old.sti", "bat ! mine\n");
  // Stands in for the terminal: the line is filled in, and true says that there was one.
  typedLine = [](std::string& line) {
    line = "yes";
    return true;
  };
  shownBy([] {
    ASSERT_TRUE(storeAnswers("old.sti"));
    dropStoredAnswers();
    ASSERT_TRUE(storeAnswers("old.sti"));
    ovincs();
    EXPECT_EQ(contentOf("old.sti"), "bat ! mine\n");
    tellStoredAnswers();
  });
  EXPECT_THAT(contentOf("old.sti"), testing::EndsWith("mode\nyes\n"));
}

// Opening a named pipe waits until the other end is opened too, so writer and reader need separate
// processes. A pipe can't be measured or wound back, which means the reader has to manage with a
// single pass.
TEST(Support, TextFilesCanBePipes) {
  ASSERT_EQ(mkfifo("pipe", 0600), 0);
  ChildProcess writer([] {
    write("pipe", "one\ntwo\n");
    return 0;
  });
  std::vector<std::string> lines;
  shownBy([&] {
    TextFile file;
    ASSERT_TRUE(file.open("pipe", TextFile::Mode::Read));
    for (std::string line; file.readLine(line);) lines.push_back(line);
  });
  EXPECT_THAT(lines, ElementsAre("one", "two"));
}

// /dev/full refuses every write for lack of space, so the loss must surface as a failure by the
// time the file is closed. The link and both devices have to be written directly: a working file
// renamed over them would put an ordinary file in their place.
TEST(Support, DevicesAreWrittenAndLeftAlone) {
  fs::create_symlink("/dev/full", "full");
  std::string code;
  shownBy([&] {
    code = failureOf([] {
      TextFile file;
      file.open("full", TextFile::Mode::Create);
      file.writeLine("more than there is room for");
      file.close();
    });
    ovtlog();
    EXPECT_EQ(nameLog("/dev/null"), "");
  });
  EXPECT_EQ(code, "E-WRITE ERROR");
  EXPECT_TRUE(fs::is_character_file("/dev/full"));
  EXPECT_TRUE(fs::is_character_file("/dev/null"));
  EXPECT_FALSE(fs::exists("ovxx1.log"));
}

TEST(Support, UserNamesAFileThatCanBeOpened) {
  // Read from the back, the first call gets "bad", an empty line that agrees to another try, and
  // "good". The second gets "bad" and "n", which gives up with nullopt. The third gets "bad" with
  // asking again switched off, so it fails; it was given no suffix, hence the plain "bad" among
  // the names tried.
  std::vector<std::string> answers = {"bad", "n", "bad", "good", "", "bad"};  // the last one comes first
  std::vector<std::string> tried;
  const auto open = [&](const std::string& name) {
    tried.push_back(name);
    return name == "good.sl4";
  };
  typedLine = [&](std::string& line) {
    line = answers.back();
    answers.pop_back();
    return true;
  };
  shownBy([&] {
    EXPECT_EQ(opsfl(open, ".sl4"), "good.sl4");
    EXPECT_EQ(opsfl(open, ".sl4"), std::nullopt);
    settings.askAgain = false;
    EXPECT_EQ(failureOf([&] { opsfl(open); }), "E-Unexpected input in non-recovery mode");
  });
  EXPECT_THAT(tried, ElementsAre("bad.sl4", "good.sl4", "bad.sl4", "bad"));
}

// The answers are used up in order, so a call that reads one line too many or too few shifts all
// that follow. A line that is nothing but a comment is skipped, while an empty line is a valid
// empty answer. A doubled exclamation mark stands for one, so "1!!2" becomes "1!2".
TEST(Support, AnswersAreOneLineWithoutItsComment) {
  const std::string longest(500, 'x');
  // The limit of 500 applies after the comment is taken off: the fifth line has 502 characters and
  // passes, while the ninth has 501 without a comment and is refused.
  const std::vector<std::string> answers = {
      "! nothing", "a\tb  ! and more", "",         "1!!2\r", longest + " !", "Y", " n",
      "?",         longest + 'x',      "last\x1a", "",       "more"};
  std::size_t next = 0;
  typedLine = [&](std::string& line) {
    // at throws if more than the twelve lines are asked for, so a runaway read ends the test
    // instead of leaving the array.
    line = answers.at(next);
    return ++next <= answers.size();
  };
  const std::string shown = shownBy([&] {
    for (const std::string& answer : {std::string("a b"), std::string(), std::string("1!2"), longest})
      EXPECT_EQ(ovincs(), answer);
    // Capital letters count as small ones, and the blank before "n" is passed over even where a
    // blank is among the choices.
    EXPECT_EQ(ansck("yn"), 'y');
    EXPECT_EQ(ansck(" yn"), 'n');
    EXPECT_EQ(failureOf([] {
                settings.askAgain = false;
                ansck("yn");
              }),
              "E-Unexpected choice in batch");
    EXPECT_EQ(failureOf(ovincs), "E-Terminal input too long");
    // The text before the Control-Z, "last", is still a good answer. The next request fails, and
    // since the input itself is at fault, asking again can't mend it.
    EXPECT_EQ(ovincs(), "last");
    settings.askAgain = true;  // which doesn't help here
    EXPECT_EQ(failureOf([] { accepted(ovincs); }), "E-Control character in Stored-input file/terminal input");
  });
  EXPECT_THAT(shown, HasSubstr("Control-Z character in the terminal data (or input file)\n"
                               "    at character position 5 in line 10."));
}

// A suffix that is already there is recognised whatever its case, and the name keeps the user's
// spelling.
TEST(Support, FileNames) {
  EXPECT_EQ(ovsuf("sln"), ".sl4");
  EXPECT_EQ(withSuffix("run", ".sl4"), "run.sl4");
  EXPECT_EQ(withSuffix("run.SL4", ".sl4"), "run.SL4");
}

// When SIGCHLD is ignored, the system discards the status of ended children and waiting for one
// finds none. The last line checks that the 3 arrives all the same.
TEST(Support, ProcessesAreStoppedAndAwaited) {
  ChildProcess sleeper([] { return pause(); });
  EXPECT_TRUE(sleeper.running());
  sleeper.stop();
  EXPECT_FALSE(sleeper.running());
  signal(SIGCHLD, SIG_IGN);  // as a careless parent may leave it
  EXPECT_EQ(ChildProcess([] { return 3; }).wait(), 3);
}

// An operation that can't be done gives 1 and sets a flag instead of stopping. 2 to the power 30
// fits, the power 31 is one above the largest int, and zero to a negative power counts as overflow
// as well. Negative powers are cut to whole numbers: 7 to the power -2 is 0, while -1 to the power
// -3 is exactly -1.
TEST(Support, GuardedIntegerArithmetic) {
  struct Case {
    char op;
    int a, b, result;
    bool overflow;
  };
  const Case cases[] = {
      {'+', 2147483647, 1, 1, true},   {'-', -2, 3, -5, false},  {'*', 65536, 65536, 1, true},
      {'^', 2, 30, 1073741824, false}, {'^', 2, 31, 1, true},    {'^', 0, -1, 1, true},
      {'^', 7, -2, 0, false},          {'^', -1, -3, -1, false}, {'^', 0, 2000000000, 0, false}};
  for (const Case& c : cases) {
    EXPECT_EQ(ovintop(c.op, c.a, c.b), c.result) << c.a << c.op << c.b;
    EXPECT_EQ(ovaprb(), c.overflow ? "integer overflow" : "");  // a flag that is reported is forgotten
  }
  // No ovaprb follows, so the flag is still set when it is looked at directly.
  ovintop('*', 2000000000, 2);
  EXPECT_TRUE(ovbas1::intarithproblem);
}

// The two action texts are shared state that the reports quote. Underflow is passed over. ovaprw
// puts the kinds of problem into its code and speaks of what came before the action, whereas
// ovaprw2 gives a general code and blames the action itself.
TEST(Support, ArithmeticProblemsEndTheRunOrWarn) {
  aritherror::currentaction = "formula for coefficient \"V1PUR\"";
  aritherror::currentaction2 = "at line 220 in the KMD file";
  std::feraiseexcept(FE_UNDERFLOW);
  ovaprw2();  // no problem

  std::string code;
  std::feraiseexcept(FE_OVERFLOW | FE_INVALID);
  std::string shown = shownBy([&] { code = failureOf([] { ovaprw(); }); });
  EXPECT_EQ(code, "E-Arithmetic problem - arithmetic overflow, invalid operation");
  EXPECT_THAT(shown, HasSubstr("before calculating formula for coefficient \"V1PUR\"\n"));

  std::feraiseexcept(FE_DIVBYZERO);
  shown = shownBy([&] { code = failureOf([] { ovaprw2(); }); });
  EXPECT_EQ(code, "E-Arithmetic error");
  EXPECT_THAT(
      shown,
      HasSubstr("This occurred doing formula for coefficient \"V1PUR\",\n     at line 220 in the KMD"));

  // With problems no longer fatal, each of the 25 rounds warns and goes on. The counter starts at
  // zero because the texts stop after 20, though counting continues: the end tells of 25 problems
  // and of 26 warnings, one more than the rounds.
  ovbas1::arithmeticproblemfatal = false;
  ovbas1::numberarithmeticproblemsfound = 0;
  shown = shownBy([] {
    for (int i = 0; i < 25; ++i) {
      std::feraiseexcept(FE_OVERFLOW);
      ovaprw2();
    }
    EXPECT_EQ(ovstop(""), 0);
  });
  EXPECT_EQ(countOf("%%WARNING. Have enc", shown), 20);
  EXPECT_THAT(shown, HasSubstr("while calculating formula for coefficient \"V1PUR\"\n  at line 220"));
  EXPECT_THAT(shown, HasSubstr("There have been   25 arithmetic problems."));
  EXPECT_THAT(shown, HasSubstr("(There were        26 warnings.)"));
}

// No floating-point flag is raised here; the report is built from the recorded first fault. Its 3
// appears as the numerator, and the index entry supplies name, set, element name and position.
TEST(Support, ArithmeticReportNamesTheFailingElements) {
  aritherror::currentaction = "formula for coefficient \"SHARE\"";
  aritherror::currentaction2 = "at line 7 in the KMD file";
  aritherror::first = {Fault::DivisionByZero, 1, 3, 0, {{"c", "COM", "wheat", 2}}};
  std::string code;
  const std::string shown = shownBy([&] { code = failureOf([] { kgier(); }); });
  EXPECT_EQ(code, "E-Division by zero");
  EXPECT_THAT(shown, HasSubstr("numerator=3.0000000\n     (There is 1 active index)\n"
                               "     index \"c\" from set \"COM\", value \"wheat\" (element 2)\n"));
}

// Reals allow a d for the exponent and blanks at the end, but not blanks inside. A value too small
// becomes 0, while one too large, such as 1E99, is refused. An exponent needs digits of its own.
TEST(Support, NumbersInTexts) {
  const std::pair<const char*, std::optional<float>> reals[] = {
      {"1.5", 1.5f},   {"-2E3", -2000.0f}, {"1.5d-2", 0.015f}, {"7  ", 7.0f}, {"1.E5", 1e5f},
      {"1E-60", 0.0f}, {"1.2.3", {}},      {"1E", {}},         {"1E-", {}},   {"1E.5", {}},
      {"+", {}},       {"1 2", {}},        {"1e2e3", {}},      {"", {}},      {"1E99", {}}};
  for (const auto& [text, value] : reals) EXPECT_EQ(ovchtr(text), value) << text;
  EXPECT_EQ(ovaprb(), "");  // refusing a number is no problem of the model's arithmetic

  // Integers are read more strictly than reals: no plus sign, no blank in front, and nothing above
  // 2147483647.
  const std::pair<const char*, std::optional<int>> integers[] = {{"2147483647", 2147483647},
                                                                 {"007", 7},
                                                                 {"-12", -12},
                                                                 {"2147483648", {}},
                                                                 {"-", {}},
                                                                 {"+12", {}},
                                                                 {" 1", {}}};
  for (const auto& [text, value] : integers) EXPECT_EQ(ovctai(text), value) << text;
  std::string refusal;
  ovctip("12a", &refusal);
  EXPECT_EQ(refusal, "found a which is not a digit");

  // The inner parentheses keep the macro from splitting the vector at its commas. A single empty
  // or blank-led item spoils the whole list.
  EXPECT_EQ(ovpli("1,2,30"), (std::vector{1, 2, 30}));
  for (const char* list : {"1,,2", "1,2,", "1, 2", ""}) EXPECT_FALSE(ovpli(list)) << list;
}

// An empty answer from ovchname means that the name is allowed; otherwise it is the sentence to
// show. The set name of 13 letters is one too long.
TEST(Support, NamesAndWords) {
  EXPECT_EQ(ovchname(names::set, "COM_1@x"), "");
  EXPECT_EQ(ovchname(names::coefficient, "1abc"), "Coefficient names must begin with a letter.");
  EXPECT_EQ(ovchname(names::set, "abcdefghijklm"), "Set names are restricted to 12 characters.");
  EXPECT_THAT(ovchname(names::variable, "a-b"), HasSubstr("can contain only letters"));

  std::string_view line = "file a=\"my data\" ; rest";
  std::vector<std::string_view> words;
  // nextWord takes each word off the front of line, so the loop ends when nothing is left. The
  // characters = and ; are words of their own without blanks around them, and quotes hold "my
  // data" together.
  for (std::string_view word; !(word = nextWord(line, "=;", true)).empty();) words.push_back(word);
  EXPECT_THAT(words, ElementsAre("file", "a", "=", "\"my data\"", ";", "rest"));
  // Quotes also bind in the middle of a word, so the first semicolon is part of x(...). The single
  // quotes after 5 and inch open nothing, and the semicolons behind them still separate.
  line = "x(\"tea ; \") slice\"black tea\" 5\" ; inch\" ; \"a\"";
  for (const char* word : {"x(\"tea ; \")", "slice\"black tea\"", "5\"", ";", "inch\"", ";", "\"a\""})
    EXPECT_EQ(nextWord(line, "=;", true), word);
  // A word that opens a quote and never closes it is answered as empty.
  line = "a \"b";
  nextWord(line, {}, true);
  EXPECT_EQ(nextWord(line, {}, true), "");
  EXPECT_EQ(withoutQuotes("\"my data\"  "), "my data");
  EXPECT_EQ(withoutQuotes("\"\""), "\"\"");
}

// The answer gives the old positions, counted from 1, and the values are sorted in place. Equal
// values come out in one fixed order that isn't their original one: the ones from places 2, 4, 6
// and 8 appear as 8, 6, 4, 2. A stable sort would give 2, 4, 6, 8 and fail here.
TEST(Support, SortingKeepsItsOrderOfEqualValues) {
  std::vector<float> values = {2, 1, 2, 1, 2, 1, 2, 1};
  EXPECT_THAT(ovqsort(values), ElementsAre(8, 6, 4, 2, 5, 3, 7, 1));
  EXPECT_THAT(values, ElementsAre(1, 1, 1, 1, 2, 2, 2, 2));
  values = {3, NAN, 1, 2, NAN, 5, 4, 0};
  // With true the order is descending: 5 from place 6 leads the numbers and 0 from place 8 ends
  // them. The two NANs come first, in an order left open because they compare with nothing.
  EXPECT_THAT(ovqsort(values, true), testing::ElementsAre(testing::_, testing::_, 6, 7, 1, 4, 3, 8));

  // Case and trailing blanks don't distinguish names, so the first and third are the same; among
  // the first two there is no pair.
  const std::vector<std::string> names = {"A", "b", "a "};
  EXPECT_EQ(ovcda(names), std::pair(1, 3));
  EXPECT_FALSE(ovcda(std::span(names).first(2)));
}

// 90000 seconds are 86400 for a day and 3600 for an hour. Parts that are zero are left out, and
// the comma after the hours remains.
TEST(Support, ElapsedTimeInWords) {
  EXPECT_EQ(elapsedText(125), " 2 minutes,  5 seconds.");
  EXPECT_EQ(elapsedText(0), "less than one second.");
  EXPECT_EQ(elapsedText(90000), "   1 days,  1 hours, ");
}

}  // namespace
