// Statements of the model's language in a Command file: what they write, show and copy, and how mistakes in
// them are told.

#include "market_test.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class ExtraStatements : public MarketTest {
 protected:
  static constexpr const char* shocks =
      "shock need(\"apples\") = 10 ;\nshock need(\"bread\") = 20 ;\nmethod = euler ;\nsteps = 1 ;\n";

  static Ending runWith(const std::string& statements) {
    return run(MARKET, "run", commands(shocks + statements));
  }
  /// Without the lines that say where the report stands in the file.
  static std::vector<float> reals(har::Reader& file, const std::string& header) {
    return file.reals(header).values;
  }
};

TEST_F(ExtraStatements, WriteValuesOfTheModelBeforeAndAfterTheSimulation) {
  const Ending ending = runWith(R"(
xfile (new) MORE "more.har" ;
xset CHEAP # below two # (apples) ;
xsubset CHEAP is subset of GOODS ;
xset DEAR = GOODS - CHEAP ;
xwrite VALUE to file MORE header "ALL" longname "Spent in all" ;
xwrite (all,d,DEAR) VALUE(d) to file MORE header "DEAR" ;
xwrite VALUE("bread") to file MORE header "BRED" ;
xwrite (set) DEAR to file MORE header "SET" ;
xpostsim (begin) ;
xset ORDER = GOODS ranked down by x ;
xwrite (set) ORDER to file MORE header "ORDR" ;
xwrite (all,d,DEAR) x(d) to file MORE header "X" ;
xpostsim (end) ;
xwrite (postsim) VALUE to file MORE header "NEW" ;)");
  ASSERT_EQ(ending.status, 0) << ending.told;
  har::Reader file("more.har");
  EXPECT_THAT(reals(file, "ALL"), ElementsAre(60, 160));
  EXPECT_EQ(file.find("ALL")->longName, "Spent in all");
  EXPECT_THAT(reals(file, "DEAR"), ElementsAre(160));
  EXPECT_THAT(reals(file, "BRED"), ElementsAre(160));
  EXPECT_THAT(file.texts("SET"), ElementsAre("bread"));
  EXPECT_THAT(file.texts("ORDR"), ElementsAre("bread", "apples"));
  const std::vector<float> x = SolutionReader("run.sl4").changes("x");
  EXPECT_THAT(reals(file, "X"), ElementsAre(x.at(1)));
  EXPECT_GT(reals(file, "NEW").at(0), 60);
}

TEST_F(ExtraStatements, TellEveryMistakeWithItsPlace) {
  const std::pair<const char*, const char*> cases[]{
      {"xwrite VALEU to terminal ;", "character number 8."},
      {"xwrite VALEU to terminal ;", "Unknown coefficient."},
      {"xwrite (all,g,GOODS) VALUE to terminal ;", "ALL index 'g' expected in one argument."},
      {"xwrite VALUE(\"pears\") to terminal ;", "Element 'pears' is not an element of set 'GOODS'."},
      {"xdisplay x ;", "A variable must not occur here."},
      {"xset GOODS (a) ;", "This has already been used as a set."},
      {"xwrite VALUE to file DATA header \"VAL\" ;", "Wrong file type to write to."},
      {"xset OTHER = (all,g,GOODS: VALUE(g) > 1) ;", "sets defined by a condition are not"},
  };
  for (const auto& [statement, expected] : cases) {
    const Ending ending = runWith(statement);
    EXPECT_EQ(ending.status, 1) << statement;
    EXPECT_THAT(ending.told, HasSubstr(expected)) << statement;
    EXPECT_FALSE(std::filesystem::exists("run.sl4"));
  }
}

}  // namespace
