// What stands on the binary files that runs leave, read by other code than the engine's.

#include "../plain_file.h"
#include "market_test.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class ResultFiles : public MarketTest {
 protected:
  static constexpr const char* shocks = "shock need(\"apples\") = 10 ;\nmethod = euler ;\nsteps = 1 ;\n";
};

TEST_F(ResultFiles, OneOddArrayHarmsNoOther) {
  settings.doubleHeaders = Settings::DoubleHeaders::Warn;
  har::Writer more = har::Writer::append("market.har");
  for (const char* name : {"NEW3", "ODD", "TWIN", "twin"}) more.integers(name, "", {name[0] == 't' ? 2 : 1});
  more.close();
  std::string bytes = contentOf("market.har");
  bytes.replace(bytes.find("    2IFULL", bytes.find("NEW3")) + 4, 2, "03");
  bytes.replace(bytes.find("    2IFULL", bytes.find("ODD ")) + 4, 2, "XY");
  write("market.har", bytes);

  const std::string copies =
      "duplicate headers = warn ;\nxfile (new) OUT ;\nfile OUT = out.har ;\nxtransfer unread from file DATA to "
      "file OUT ;\n";
  const Ending all = run(MARKET, "run", commands(shocks + copies));
  EXPECT_EQ(all.status, 1);
  EXPECT_THAT(all.told, HasSubstr("Error when header is: NEW3"));
  EXPECT_THAT(all.told, HasSubstr("too recent for this program"));

  write("market.har", bytes.erase(bytes.find("NEW3") - 4, bytes.find("TWIN") - bytes.find("NEW3")));
  const Ending twins = run(MARKET, "run", commands(shocks + copies));
  ASSERT_EQ(twins.status, 0) << twins.told;
  const PlainFile out("out.har");
  std::vector<int> copied;
  for (const PlainFile::Header& header : out.headers()) {
    if (header.name == "TWIN" || header.name == "twin")
      copied.push_back(PlainFile::integer(header.records[1], 32));
  }
  EXPECT_THAT(copied, ElementsAre(1, 2));
}

TEST_F(ResultFiles, AllSetsAreThoseOfTheReportsToo) {
  const Ending ending = run(MARKET, "run", commands(std::string(shocks) + R"(
xfile (new) ALL "all.har" ;
xwrite (allsets) to file ALL ;
xpostsim (begin) ;
xset TOP (a1,a2) ;
xpostsim (end) ;)"));
  ASSERT_EQ(ending.status, 0) << ending.told;
  const PlainFile all("all.har");
  EXPECT_THAT(all.texts("GOOD"), ElementsAre("apples", "bread"));
  EXPECT_THAT(all.texts(all.headers().back().name), ElementsAre("a1", "a2"));
}

TEST_F(ResultFiles, AThousandSubtotalsShareHeaders) {
  std::string subtotals;
  for (int i = 0; i < 1000; ++i) subtotals += "subtotal need(\"apples\") = s ;\n";
  const Ending ending = run(MARKET, "run", commands(shocks + subtotals));
  ASSERT_EQ(ending.status, 0) << ending.told;
  const PlainFile solution("run.sl4");
  EXPECT_THAT(solution.integers("NS1A"), ElementsAre(2));
  EXPECT_TRUE(solution.has("500S") && !solution.has("501S"));
  EXPECT_THAT(solution.longName("051S"), HasSubstr("Results for subtotal numbers 101 to 102"));
}

}  // namespace
