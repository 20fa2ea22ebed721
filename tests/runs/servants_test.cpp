// A run with servants has the results of one without, and its LOG file tells what they did.

#include <regex>

#include "market_test.h"
#include "support/messages.h"

namespace {

using testing::HasSubstr;

// Solves the same market with and without servants and expects equal numbers, then reads the log
// and the other files to see which calculations were handed over. All runs are called "run" and
// overwrite each other's files, so whatever is to be compared must be read before the next one
// starts. The remaining tests cover what servants write besides results: failed assertions,
// displays and the accuracy file.
class ServantsRun : public MarketTest {
 protected:
  // The last semicolon is added here, so the steps may carry more statements: "2 4 6
  // ;\nsubintervals = 3" sets both.
  static std::string commandsFor(const std::string& servants, const std::string& steps) {
    return commands(
        filled("log file = yes ;\nservants = {} ;\nsteps = {} ;\n"
               "shock need = uniform 40 ;\nshock capacity = uniform -20 ;\n"
               "subtotal need = more is wanted ;\n",
               servants, steps));
  }

  /// All that a run has worked out.
  static std::vector<SolutionReader::Components> results(SolutionReader solution) {
    std::vector<SolutionReader::Components> all;
    for (const std::string& variable : solution.variables()) {
      for (const char* header : {"CUMS", "001S"}) all.push_back(solution.results(variable, header));
    }
    // The updated data comes from the folder, not from the solution passed in, so this must be
    // called before another run replaces it.
    har::Reader data("after.har");
    for (const char* header : {"PRIC", "SOLD", "STOK"}) {
      const std::vector<float> values = data.reals(header).values;
      all.emplace_back(values.begin(), values.end());
    }
    return all;
  }
};

TEST_F(ServantsRun, HasTheSameResults) {
  struct Case {
    const char *servants, *steps, *told;
    // Numbers of the multi-step calculations that a servant does. The first is in none of the
    // lists, as the master keeps it.
    std::vector<int> served;
  };
  for (const auto& [servants, steps, told, served] :
       {Case{"1", "2 4 6 ;\nsubintervals = 3", "Will be a master program with 1 servants", {3}},
        {"2", "2 4 6 ;\nsubintervals = 3", "Will be a master program with 2 servants", {2, 3}},
        {"2",
         "2 4 6 ;\nsubintervals = 1 ;\nautomatic accuracy = yes ;\naccuracy figures = 6",
         "Redoing subinterval number 1",
         {2, 3}},
        {"2", "2 4", "Will only use one servant", {2}},
        {"2", "4", "Will not be a master", {}}}) {
    const auto alone = results(simulate(MARKET, commandsFor("no", steps)));
    const auto filesBefore = files().size();
    EXPECT_EQ(results(simulate(MARKET, commandsFor(servants, steps))), alone);
    // Servants may leave no files of their own behind.
    EXPECT_EQ(files().size(), filesBefore);
    const std::string log = contentOf("run.log");
    EXPECT_THAT(log, HasSubstr(told));
    for (const int calculation : {1, 2, 3}) {
      const std::string begin =
          filled("Begin servant log file for multi-step calculation number {}.", calculation);
      // Looked for both ways: a calculation not listed must have no servant log.
      EXPECT_EQ(log.find(begin) != std::string::npos, std::ranges::count(served, calculation) > 0) << steps;
    }
  }
}

TEST_F(ServantsRun, KeepsTheValuesOfAllFailedAssertions) {
  std::vector<Good> returned = goods;
  returned[0].sold = -60;
  writeMarket("market.har", returned);
  const Ending ending =
      run(MARKET, "run", commandsFor("2", "2 4 6 ;\nsubintervals = 3") + "assertions = warn ;\n");
  EXPECT_EQ(ending.status, 0) << ending.told;
  EXPECT_THAT(ending.told, HasSubstr("are in Header Array file\n"
                                     "   \"run-assert-arith-fail.har\",\n"
                                     "   \"run-assert-arith-fail-ms2.har\",\n"
                                     "   \"run-assert-arith-fail-ms3.har\".\n"));
  // What the LOG file names is there.
  const std::string log = contentOf("run.log");
  // Any white space is allowed between the words, as the log may break its lines there.
  const std::regex place("values to header \"(\\d+)\"\\s+of file\\s+\"([^\"]+)\"");
  std::map<std::string, int> headers;
  for (std::sregex_iterator found(log.begin(), log.end(), place), end; found != end; ++found) {
    ++headers[(*found)[2]];
    EXPECT_TRUE(har::Reader((*found)[2].str()).has((*found)[1].str())) << found->str();
  }
  EXPECT_EQ(headers.size(), 3);
  // The counts agree only if every header on the file is named in the log, and named once.
  for (const auto& [file, count] : headers) EXPECT_EQ(har::Reader(file).names().size(), count) << file;
}

TEST_F(ServantsRun, LeavesOutDisplaysOfTheServants) {
  const auto displays = [](const std::string& servants) {
    simulate(MARKET, commandsFor(servants, "2 4") + "DWS = yes ;\n");
    return countOf("Display of", contentOf("run.dis"));
  };
  // Calculations of 2 and 4 steps show 3 and 5 displays, less the shared one: 7. With a servant
  // only the master's 3 remain.
  EXPECT_EQ(displays("no"), 3 + 5 - 1);  // both begin with the same data
  EXPECT_EQ(displays("1"), 3);
  EXPECT_THAT(contentOf("run.log"), HasSubstr("will not do Displays at all steps"));
}

TEST_F(ServantsRun, LeavesTheAccuracyFileToTheMaster) {
  const std::string withSteps = "extrapolation accuracy file = yes ;\ndebug options = 1 ;\n";
  simulate(MARKET, commandsFor("2", "2 4 6 ;\nsubintervals = 2") + withSteps);
  // Three calculations are shared out, yet the heading may appear only once.
  EXPECT_EQ(countOf("EXTRAPOLATION RESULTS for SUBINTERVAL number 1.", contentOf("run.xac")), 1);
}

}  // namespace
