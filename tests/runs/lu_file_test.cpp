// An LU file lets later runs begin with the closure and the pivots of an earlier one.

#include "market_test.h"

namespace {

using testing::HasSubstr;

// Makes an LU file in a run of the market named first and has a later run begin from it. The later
// run states no closure, so that has to come from the LU file. The tests compare its results with
// those of a plain run, go through combinations that must be refused, and damage the file one byte
// at a time. The runs find each other's files by fixed names, so save() must come before a later
// run that uses first.
class LuFiles : public MarketTest {
 protected:
  /// A run without a closure of its own.
  static Ending runLater(const std::string& more, const std::string& data = "market.har") {
    return run(MARKET, "later",
               "file DATA = " + data +
                   " ;\nupdated file DATA = after.har ;\nverbal description = A market;\n"
                   "steps = 2 4 ;\nshock capacity = uniform -20 ;\n" +
                   more);
  }
  // Shock and steps differ from those in runLater(), so the later run can take over closure and
  // pivots but not the solution.
  static void save(const std::string& more = "") {
    simulate(MARKET, commands("steps = 1 ;\nshock need = uniform 10 ;\nsave LU file <cmf> ;\n" + more),
             "first");
  }
  static std::vector<float> resultsOf(const std::string& run) {
    return har::Reader(run + ".sl4").reals("CUMS").values;
  }
  static auto near(const std::vector<float>& results) {
    return testing::Pointwise(testing::FloatNear(1e-4F), results);
  }
};

TEST_F(LuFiles, GiveALaterRunItsClosureAndPivots) {
  for (const std::string method : {"", "method = euler ;\n", "NRP = yes ;\n"}) {
    simulate(MARKET, commands("steps = 2 4 ;\nshock capacity = uniform -20 ;\n" + method), "plain");
    for (const std::string solving : {"", "scale equations = yes ;\n", "Harwell parameter = 0.5 ;\n"}) {
      save(solving);
      const Ending later = runLater("use LU file first ;\n" + method);
      EXPECT_EQ(later.status, 0) << later.told;
      EXPECT_THAT(resultsOf("later"), near(resultsOf("plain"))) << method << solving;
      // For the empty text solving[0] is the null character, so that case expects 0.1. The figure
      // comes from the run that saved the file: the later run itself has no Harwell statement.
      EXPECT_THAT(later.told,
                  HasSubstr(solving[0] == 'H' ? "U from old LU file is 0.5" : "U from old LU file is 0.1"));
      // Cut at the end of the first solution, since pivots reused later in the run could satisfy
      // the check as well.
      const std::string firstPass = later.told.substr(0, later.told.find("(Cumulative solution obtained.)"));
      EXPECT_THAT(firstPass, HasSubstr("reusing pivots")) << method << solving;
    }
  }
}

TEST_F(LuFiles, AreOnlyMadeAndUsedWhereTheyFit) {
  save();
  std::vector<Good> market = goods;
  market[0].elasticity = 0;  // one entry less
  writeMarket("other.har", market);
  const std::string closure = "exogenous need capacity delStock side ;\nrest endogenous ;\n";
  struct Case {
    std::string statements, told, data = "market.har";
  };
  for (const Case& c :
       {Case{"use LU file first ;\nLU decompose transpose = yes ;\n", "E-Cannot use LU file"},
        {"use LU file first ;\n" + closure, "E-Error in command file input"},
        {"use LU file first ;\nsave LU file second ;\n", "E-Cannot save LU file if using one"},
        {"use LU file first ;\n", "E-LHSNZ mismatch on LU file", "other.har"},
        {"use LU file none ;\n", "none.lu4"},
        {"save LU file second ;\nLU decompose transpose = yes ;\n" + closure,
         "E-Cannot save LU file when LU decompose transpose"},
        {"save LU file second ;\nsimulation = no ;\n", "E-Cannot save LU file when no sim"}}) {
    const Ending ending = runLater(c.statements, c.data);
    EXPECT_EQ(ending.status, 1) << c.statements;
    EXPECT_THAT(ending.told, HasSubstr(c.told));
  }
  // Three of the cases ask for this file, and a refused run must not leave it behind.
  EXPECT_FALSE(std::filesystem::exists("second.lu4"));
  const Ending other =
      run(POLE, "other", "use LU file first ;\nsteps = 1 ;\nverbal description = Another model;\n");
  EXPECT_EQ(other.status, 1);
  EXPECT_THAT(other.told, HasSubstr("E-Inappropriate closure"));
}

TEST_F(LuFiles, DoNoHarmWhenDamaged) {
  save();
  EXPECT_EQ(runLater("use LU file first ;\n").status, 0);
  const std::vector<float> results = resultsOf("later");
  const std::string whole = contentOf("first.lu4");
  int refused = 0;
  std::vector<std::size_t> places;
  for (std::size_t at = 3; at < whole.size(); at += 41) places.push_back(at);
  for (const char* header : {"XXWT", "MODL", "VARS", "VNCP", "OREX", "OREL", "UVAL", "MA48", "IR48", "IK48"})
    places.push_back(whole.find(header));
  for (const std::size_t at : places) {
    std::string damaged = whole;
    // XOR with 0x41 changes any byte: 'M', 0x4D, becomes 0x0C. Each round starts from the whole
    // text, so exactly one byte is wrong.
    damaged[at] = static_cast<char>(damaged[at] ^ 0x41);
    write("first.lu4", damaged);
    const Ending ending = runLater("use LU file first ;\n");
    // Damage may go unnoticed only if the results stay the same. Otherwise the run must end with 1
    // and name the file.
    if (ending.status == 0) {
      EXPECT_THAT(resultsOf("later"), near(results)) << at;
    } else {
      ++refused;
      EXPECT_EQ(ending.status, 1) << at;
      EXPECT_THAT(ending.told.substr(ending.told.find("LU FILE TO BE USED")), HasSubstr("first.lu4")) << at;
    }
  }
  EXPECT_GT(refused, 10) << whole.size();
}

}  // namespace
