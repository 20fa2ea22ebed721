// The start of a run: Command file, command line, options.

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "setup/command_file.h"
#include "support/failure.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

/// Reads a Command file with this text; gives the code of the failure, if any, and what the user was told.
struct Reading {
  explicit Reading(const std::string& text, const std::string& name = "sim1.cmf") {
    const auto directory = std::filesystem::path(testing::TempDir()) / std::to_string(getpid());
    std::filesystem::create_directories(directory);
    std::filesystem::current_path(directory);
    std::ofstream(name) << text;
    testing::internal::CaptureStdout();
    code = failureOf([&name] { kgrcmf(name); });
    told = testing::internal::GetCapturedStdout();
  }
  std::vector<std::string> texts() const {
    std::vector<std::string> result;
    for (const Statement& statement : ovcm::statements) result.push_back(statement.text);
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
  const Reading file("verbal description = Ten; verbal description = One=\"\n  two \n\n" + sixty + ' ' +
                     forty + ";\n");
  EXPECT_EQ(file.code, "");
  ASSERT_EQ(ovcm::statements.size(), 2U);
  EXPECT_EQ(ovcm::statements[0].word(4), "Ten");
  EXPECT_EQ(ovcm::statements[1].word(4), "One = \"\n  two\n\n" + sixty + '\n' + forty);
}

TEST(CommandFile, TellsAllMistakesBeforeItFails) {
  const Reading file(
      "s = 3 ;\nmethod = best ; ; foo ;\ninitiali coefficients = 1;\nxwrite \"a ;\nsteps = 2 4\n");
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
  for (const Statement* statement : takeAll({"endogenous", "exogenous"})) order.push_back(statement->word(2));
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
    testing::internal::CaptureStdout();
    EXPECT_EQ(failureOf([] { EXPECT_EQ(takeInteger("complementarity steps_approx_run ="), 4); }), c.code)
        << c.text;
    EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr(c.told));
  }
}

TEST(CommandFile, ShowsWhereAStatementIsWrong) {
  const Reading file("steps = " + std::string(200, 'a') + " wrong " + std::string(200, 'b') + ";");
  testing::internal::CaptureStdout();
  cmsep(ovcm::statements[0], 4);
  const std::string told = testing::internal::GetCapturedStdout();
  const std::string shown = ' ' + std::string(36, 'a') + " wrong " + std::string(33, 'b') + "\n  ";
  EXPECT_THAT(told, HasSubstr(shown + std::string(37, ' ') + "?\n"));
  EXPECT_THAT(told, HasSubstr("character number 210."));
}

TEST(CommandFile, NamesFilesAfterItself) {
  const Reading file("cpu = yes ;");
  EXPECT_EQ(fileNameIn("\"out <CMF><cmf>.SL4\"", ".sl4"), "out sim1sim1");
  const Reading other("cpu = yes ;", "sim.txt");
  EXPECT_EQ(failureOf([] { fileNameIn("<cmf>"); }), "E-<cmf> replacement not allowed here");
}

}  // namespace
