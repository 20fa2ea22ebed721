// Runs without a Command file: the user answers questions.

#include "market_test.h"

using testing::HasSubstr;
using testing::Not;

class DialogueTest : public MarketTest {
 protected:
  /// A run whose user types these lines.
  static Ending answer(const std::string& answers, const std::string& words = "") {
    write("answers", answers);
    const std::string command = "exec \"$0\" " + words + " < answers";
    return {ChildProcess("/bin/sh", {"-c", command, MARKET}, "run.out").wait(), contentOf("run.out")};
  }

  static inline const std::string firstLine =
      "! This Command file was made from answers to the program's questions.\n";
  /// From the end of the options menu to the data files, and from the shocks to the end.
  static inline const std::string start = "\ny\nmarket\n",
                                  closure = "exogenous need capacity delStock side ;\nrest endogenous ;\n\n",
                                  files = "market.har\nafter.har\n",
                                  end = "shock need = uniform 10 ;\n\nMore is wanted\n**end\n";
};

TEST_F(DialogueTest, AnswersMakeACommandFileThatGivesTheSameResults) {
  const Ending ending = answer(start + closure +
                               "m\n"
                               "2 5\n"  // both must be even or odd
                               "m\n"
                               "2 4 ! steps\n"
                               "none.har\ny\nmarket.har\n"  // there is no such file
                               "market.har\n\nafter.har\n"  // that one is in use
                               "shock need = uniform 10 ;\n"
                               "shock side = 5 6 ;\n\n"  // one value too many
                               "shock need = uniform 10 ;\n\n"
                               "More is wanted;\n**END\n");
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("all step numbers must be even"));
  EXPECT_THAT(ending.told, HasSubstr("UNABLE TO OPEN EXISTING FILE 'none.har'"));
  EXPECT_THAT(ending.told, HasSubstr("Expected to find 1 shock values for 'side'"));
  EXPECT_THAT(ending.told, Not(HasSubstr("ERROR RETURN")));

  const std::vector<float> price = SolutionReader("market.sl4").changes("p");
  EXPECT_EQ(
      contentOf("market.cmf"),
      firstLine +
          "exogenous need capacity delStock side ;\nrest endogenous ;\nmethod = midpoint ;\nsteps = 2 4 ;\n"
          "file DATA = \"market.har\" ;\nupdated file DATA = \"after.har\" ;\nshock need = uniform 10 ;\n"
          "verbal description =\nMore is wanted;\n");
  EXPECT_EQ(simulate(MARKET, contentOf("market.cmf")).changes("p"), price);
}

TEST_F(DialogueTest, EndsWithItsAnswers) {
  write("mine.cmf", "steps = 2 ;\n");
  for (const char* answers : {"", "eaa\n", "\n", "\ny\nmine\n", "\ny\nnew\n\nx\n", "\ny\nnew\n\ng\n2\n"}) {
    const Ending ending = answer(answers);
    EXPECT_EQ(ending.status, 1) << answers;
    EXPECT_THAT(ending.told, HasSubstr("**STOP since end of file reached")) << answers;
    EXPECT_FALSE(std::filesystem::exists("new.cmf"));
  }
  EXPECT_EQ(contentOf("mine.cmf"), "steps = 2 ;\n");  // it wasn't made from answers
}

TEST_F(DialogueTest, TheMenuStandsForStatements) {
  const Ending ending = answer(
      "EAA\nnds\n-nds\n-iz1\n?nir\nno!\ncrw\nrqf\n-3\nssi\n1\n3\n"
      "dto\ndpw\n300\n100\nddc\n0\n-ddc\ndwsall\n\n" +
      start + closure + "j\n" + files + end);
  EXPECT_EQ(ending.status, 0) << ending.told;
  for (const char* told :
       {"--> IZ1 Ignore", "   --> EAA Echo all activity",
        "==== NIR  Don't do solution iterative refinement ====", "Invalid option code",
        "Your response must be greater than or equal to 2.", "It must not be more than 200.",
        "Display page width changed to 100", "point in displays to 6"}) {
    EXPECT_THAT(ending.told, HasSubstr(told));
  }
  EXPECT_THAT(contentOf("market.cmf"), HasSubstr("EAA = yes ;\nIZ1 = NO ;\nNDS = NO ;\nRQF = 0 ;\n"
                                                 "check-on-read all = warn ;\n"));
}

TEST_F(DialogueTest, ACommandFileCanBeNamedInTheMenu) {
  write("wanted.cmf", "eaa = no ;\nmethod = johansen ;\n" + commands("shock need = uniform 10 ;"));
  const Ending ending = answer("eaa\ncpu\ncmf\nnone.cmf\n\nwanted.cmf\n");
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("(Not echoing all activity.)"));  // the file has the last word
  EXPECT_THAT(ending.told, HasSubstr("(Reporting CPU times.)"));
}

TEST_F(DialogueTest, StoredAnswersRepeatTheRun) {
  const std::string rest = closure + "j\n" + files + end;
  ASSERT_EQ(answer("sif\nall.sti\n" + start + rest).status, 0);
  const std::string made = contentOf("market.cmf");
  EXPECT_EQ(contentOf("all.sti"), "bat  !  This runs the program in \"batch\" mode\n" + start + rest);
  std::filesystem::remove("market.cmf");
  EXPECT_EQ(answer("", "-sti all.sti -los %sti").status, 0);
  EXPECT_EQ(contentOf("market.cmf"), made);
  EXPECT_THAT(contentOf("all.log"), HasSubstr("More is wanted"));

  // Half a file: the user goes on, and what he answers completes it.
  write("half.sti", start + closure);
  EXPECT_EQ(answer("asi\nhalf.sti\nj\n" + files + end).status, 0);
  EXPECT_EQ(contentOf("half.sti"), start + rest);
  write("wrong.sti", start + "exogenous need ;\nwrong ;\n");
  EXPECT_THAT(answer("", "-sti wrong.sti").told, HasSubstr("E-Unexpected input in non-recovery mode"));
}
