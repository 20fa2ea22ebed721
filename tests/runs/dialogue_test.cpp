// Runs without a Command file: the user answers questions.

#include "market_test.h"

class DialogueTest : public MarketTest {
 protected:
  /// A run whose user types these lines.
  static Ending answer(const std::string& answers, const std::string& words = "") {
    write("answers", answers);
    const std::string command = "exec \"$0\" " + words + " < answers";
    return {ChildProcess("/bin/sh", {"-c", command, MARKET}, "run.out").wait(), contentOf("run.out")};
  }
};

using testing::HasSubstr;

TEST_F(DialogueTest, AnswersMakeACommandFileThatGivesTheSameResults) {
  const Ending ending = answer(
      "\n"
      "market\n"
      "exogenous need capacity delStock side ;\n"
      "rest endogenous ;\n"
      "\n"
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
  EXPECT_THAT(ending.told, testing::Not(HasSubstr("ERROR RETURN")));

  const std::vector<float> price = SolutionReader("market.sl4").changes("p");
  EXPECT_EQ(contentOf("market.cmf"),
            "! This Command file was made from answers to the program's questions.\n"
            "exogenous need capacity delStock side ;\nrest endogenous ;\nmethod = midpoint ;\nsteps = 2 4 ;\n"
            "file DATA = \"market.har\" ;\nupdated file DATA = \"after.har\" ;\nshock need = uniform 10 ;\n"
            "verbal description =\nMore is wanted;\n");
  EXPECT_EQ(simulate(MARKET, contentOf("market.cmf")).changes("p"), price);
}

TEST_F(DialogueTest, EndsWithItsAnswers) {
  write("mine.cmf", "steps = 2 ;\n");
  for (const char* answers : {"", "y\n", "y\nmine\n", "y\nnew\n\nx\n", "y\nnew\n\ng\n2\n"}) {
    const Ending ending = answer(answers);
    EXPECT_EQ(ending.status, 1) << answers;
    EXPECT_THAT(ending.told, HasSubstr("**STOP since end of file reached")) << answers;
    EXPECT_FALSE(std::filesystem::exists("new.cmf"));
  }
  EXPECT_EQ(contentOf("mine.cmf"), "steps = 2 ;\n");  // it wasn't made from answers
}
