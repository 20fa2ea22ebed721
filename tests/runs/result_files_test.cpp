// What stands on the binary files that runs leave, read by other code than the engine's.

#include "../longer_file.h"
#include "../plain_file.h"
#include "market_test.h"
#include "support/settings.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Runs the small market model, then opens the binary files it leaves with a separate plain reader,
// so that a mistake shared by the engine's writer and reader can't hide. Several tests change
// market.har or a result file between runs and look at whether the next run takes it, refuses it
// or names the fault. Others compare two files that must agree, such as the two layouts of a
// solution. Runs in a test share one folder, so each builds on the files left by those before it.
class ResultFiles : public MarketTest {
 protected:
  // This is a plain character pointer, so a test that adds a literal to it must make a std::string
  // of it first.
  static constexpr const char* shocks = "shock need(\"apples\") = 10 ;\nmethod = euler ;\nsteps = 1 ;\n";
};

TEST_F(ResultFiles, OneOddArrayHarmsNoOther) {
  settings.doubleHeaders = Settings::DoubleHeaders::Warn;
  har::Writer more = longer("market.har");
  // TWIN and twin differ only in case, and so in value: the small first letter gives 2, the others
  // get 1.
  for (const char* name : {"NEW3", "ODD", "TWIN", "twin"}) more.integers(name, "", {name[0] == 't' ? 2 : 1});
  more.close();
  std::string bytes = contentOf("market.har");
  // Skipping the four blanks puts the change on the characters "2I" alone. The length of the
  // record stays the same, so the arrays behind it can still be found.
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

  // The cut begins four bytes before the name NEW3, at the length that leads its record, and stops
  // equally far before TWIN. Both altered arrays go, and what is left is still a row of whole
  // records. The positions are worked out before anything is erased.
  write("market.har", bytes.erase(bytes.find("NEW3") - 4, bytes.find("TWIN") - bytes.find("NEW3")));
  const Ending twins = run(MARKET, "run", commands(shocks + copies));
  ASSERT_EQ(twins.status, 0) << twins.told;
  const PlainFile out("out.har");
  std::vector<int> copied;
  for (const PlainFile::Header& header : out.headers()) {
    if (header.name == "TWIN" || header.name == "twin")
      copied.push_back(PlainFile::integer(header.records[1], 32));
  }
  // Two copies in the order of the source, each with its own value, show that neither twin was
  // dropped or written twice.
  EXPECT_THAT(copied, ElementsAre(1, 2));
}

TEST_F(ResultFiles, EquationsAreOnlyUsedWithTheirOwnValues) {
  EXPECT_EQ(run(MARKET, "first", commands(std::string(shocks) + "equations file = first ;\n")).status, 0);
  // A copy is changed, so the fixture's own goods keep their prices.
  std::vector<Good> dearer = goods;
  dearer[0].price *= 2;
  writeMarket("market.har", dearer);
  // This run is needed for the other.slc it leaves, which holds the values of the dearer market.
  EXPECT_EQ(run(MARKET, "other", commands(shocks)).status, 0);
  const std::string old = std::string(shocks) + "use equations file first ;\nuse slc file ";
  EXPECT_EQ(run(MARKET, "again", commands(old + "first ;\n")).status, 0);
  EXPECT_EQ(har::Reader("after.har").find("PRIC")->longName, "As measured");
  EXPECT_THAT(run(MARKET, "again", commands(old + "other ;\n")).told,
              HasSubstr("E-SLC file doesn't belong to Equations file"));

  std::string bytes = contentOf("other.slc");
  // The text is replaced by one of equal length, so only the content is spoilt. The same pair of
  // files was refused above for not belonging together; now the message must name the coefficient
  // instead.
  write("other.slc", bytes.replace(bytes.find("0005"), 4, "0o05"));
  EXPECT_THAT(run(MARKET, "again", commands(old + "other ;\n")).told,
              HasSubstr("The values of coefficient 'STOCK' are damaged."));
}

TEST_F(ResultFiles, EquationsAreTheSameWithAndWithoutZeros) {
  std::vector<Good> fixed = goods;
  // An elasticity of zero gives the setting IZ1 something to act on.
  fixed[0].elasticity = 0;
  writeMarket("market.har", fixed);
  for (const std::string first : {"IZ1 = yes ;\n", "IZ1 = no ;\n"}) {
    const std::vector<float> price =
        simulate(MARKET, commands(shocks + first + "equations file = first ;\n"), "first").changes("p");
    for (const std::string second : {"IZ1 = yes ;\n", "IZ1 = no ;\n"}) {
      const std::string again = shocks + second + "use equations file first ;\n";
      // All four pairings of writing and using are tried, and the prices must be equal to the last
      // bit, not merely close.
      EXPECT_EQ(simulate(MARKET, commands(again), "again").changes("p"), price) << first << second;
    }
  }
}

// The model's names have twelve characters, those of other programs may go on.
TEST_F(ResultFiles, LongNamesOnDataFilesAreThoseOfTheModel) {
  std::vector<Good> renamed = goods;
  // This name has exactly twelve characters, the longest that the model keeps.
  renamed[0].name = "minerals_are";
  writeMarket("long.har", renamed);
  har::Reader data("long.har");
  // The setting is made before the writer that has to put down a name of 17 characters.
  ovbas1::writehav2char = ovbas1::Version2::IfNeeded;
  har::Writer out("market.har");
  // Everything but the prices is taken over as it is; PRIC is written anew below, with the longer
  // name among its elements.
  for (const std::string& name : data.names()) {
    if (name != "PRIC") out.copy(data, name);
  }
  har::Header prices{.name = "PRIC", .sizes = extentsOf(2), .coefficient = "PRICE"};
  prices.arguments = {
      {.set = "GOODS", .kind = har::Argument::Kind::Known, .elements = {"minerals_are_long", "bread"}}};
  out.reals(prices, data.reals("PRIC").values);
  out.close();
  const Ending ending =
      run(MARKET, "run", commands("shock need(\"minerals_are\") = 10 ;\nmethod = euler ;\nsteps = 1 ;\n"));
  EXPECT_EQ(ending.status, 0) << ending.told;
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
  // TOP is made only after the simulation, and the test expects it behind the sets of the model,
  // under the last header.
  EXPECT_THAT(all.texts(all.headers().back().name), ElementsAre("a1", "a2"));
}

// The file is whole before the reports begin, and is written again when they have made their sets.
TEST_F(ResultFiles, TheSolutionHasTheSetsOfTheReports) {
  const Ending ending = run(MARKET, "run", commands(std::string(shocks) + R"(
xset (intertemporal) YEARS (t[0] - t[5]) ;
xset (intertemporal) LATER (t[1] - t[5]) ;
xsubset LATER is subset of YEARS ;
xpostsim (begin) ;
xset DEAR = GOODS ranked down by x ;
xpostsim (end) ;)"));
  ASSERT_EQ(ending.status, 0) << ending.told;
  const PlainFile file("run.sl4");
  const std::vector<std::string> names = file.texts("STNM"), elements = file.texts("STEL");
  const auto starts = file.integers("ELAD"), sizes = file.integers("SSZ"), maps = file.integers("SSMP"),
             mapStarts = file.integers("SSMS"), small = file.integers("SSLS"), big = file.integers("SSBS");
  // Sets, starts and elements all count from 1. If a set starts at 4, its first element is at
  // index 4 + 1 - 2 = 3 of the list.
  const auto element = [&](int set, int i) { return elements.at(starts.at(set - 1) + i - 2); };
  for (std::size_t r = 0; r < small.size(); ++r) {
    ASSERT_GT(mapStarts[r], 0);
    // The map gives, for each element of the small set, its place in the big one. In YEARS the
    // element t[1] of LATER is the second, so its first entry should be 2.
    for (int i = 1; i <= sizes.at(small[r] - 1); ++i) {
      EXPECT_EQ(element(small[r], i), element(big[r], maps.at(mapStarts[r] + i - 2)))
          << names.at(small[r] - 1) << " in " << names.at(big[r] - 1);
    }
  }
  const auto later = static_cast<std::size_t>(std::ranges::find(names, "LATER") - names.begin());
  EXPECT_EQ(file.integers("SIST").at(later), 1);
  EXPECT_EQ(file.texts("STIM").at(later), "t");
  EXPECT_EQ(file.integers("SSIO").at(0), 1);

  har::Writer more = longer("market.har");
  // An array of numbers can't supply names of elements, so the run below fails in its reports,
  // after the simulation is solved.
  more.matrix("ODD", "no names", {1, 2});
  more.close();
  const Ending broken = run(MARKET, "broken", commands(std::string(shocks) + R"(
xpostsim (begin) ;
xset ODD read elements from file DATA header "ODD" ;
xpostsim (end) ;)"));
  // Both are asserted together, since the comparison that follows needs a solution file left by a
  // run that failed.
  ASSERT_TRUE(broken.status == 1 && std::filesystem::exists("broken.sl4")) << broken.told;
  EXPECT_EQ(PlainFile("broken.sl4").reals("CUMS"), file.reals("CUMS"));
}

TEST_F(ResultFiles, TellWhoMadeThemAndHow) {
  const Ending ending = run(
      MARKET, "run", commands(std::string(shocks) + "udc file = yes ;\navc file = yes ;\nversion = 7 ;\n"));
  ASSERT_EQ(ending.status, 0) << ending.told;
  for (const char* name : {"run.sl4", "run.slc", "run.udc", "run.avc", "after.har"}) {
    const PlainFile file(name);
    EXPECT_THAT(file.texts("XXCR").front(), HasSubstr("29-NOV-2013> [market-data.model]")) << name;
    // The .udc and .avc files are the two expected to lack this header.
    EXPECT_EQ(file.has("XXHS"), std::string(name) != "run.udc" && std::string(name) != "run.avc") << name;
  }
  const PlainFile solution("run.sl4"), before("run.slc"), after("run.udc"), average("run.avc");
  EXPECT_THAT(solution.texts("CMDL"), ElementsAre("  -cmf run.cmf"));
  EXPECT_EQ(solution.texts("MODL").at(1), "7");
  EXPECT_EQ(solution.texts("KMDF").front(), "! market-data.model");
  int compared = 0;
  for (const PlainFile::Header& header : average.headers()) {
    // Only headers named by digits alone are compared.
    if (header.name.find_first_not_of("0123456789") != std::string::npos) continue;
    const std::vector<float> one = before.reals(header.name), other = after.reals(header.name);
    std::vector<float> mean;
    // The sum is taken in double and rounded once, because the comparison below allows no
    // difference at all.
    for (std::size_t i = 0; i < one.size(); ++i)
      mean.push_back(static_cast<float>((static_cast<double>(one[i]) + static_cast<double>(other[i])) / 2));
    EXPECT_EQ(average.reals(header.name), mean) << header.name;
    ++compared;
  }
  // Without this count the loop would pass even if it had found no array to compare.
  EXPECT_EQ(compared, 10);
  const Ending refused = run(MARKET, "run", commands(std::string(shocks) + "version = two ;\n"));
  EXPECT_EQ(refused.status, 1);
  // The bad version must be noticed before any solving starts.
  EXPECT_THAT(refused.told, testing::Not(HasSubstr("Beginning pass")));
}

// The bare layout tells the same as the other, and later runs read it.
TEST_F(ResultFiles, HoldTheSameInTheBareLayout) {
  const std::string more =
      std::string(shocks) +
      "subtotal need(\"apples\") = Apples ;\ncumulatively-retained endogenous x p(\"bread\") ;\n";
  for (const char* layout : {"ha", "4b"}) {
    // One name serves for the solution, the Equations file and the LU file, so the later runs can
    // ask for any of them by "4b".
    const std::string name = layout, kept = "equations file = " + name + " ;\nsave LU file " + name + " ;\n";
    const std::string bare = name == "4b" ? "debug options = 184 ;\n" : "";
    const Ending ending = run(MARKET, name, commands(more + kept + bare));
    ASSERT_EQ(ending.status, 0) << ending.told;
  }
  const PlainFile arrays("ha.sl4"), lists("4b.sl4");
  EXPECT_EQ(lists.headers().at(2).name, "XXWT");
  EXPECT_THAT(lists.texts("XXWT"), ElementsAre("4b"));
  EXPECT_EQ(lists.textList("VARS", 15), arrays.texts("VARS"));
  EXPECT_EQ(lists.integerList("VARS", 1), arrays.integers("VNCP"));
  EXPECT_EQ(lists.integerList("CMND", 1), arrays.integers("CMNL"));
  EXPECT_EQ(lists.realList("SHCK", 2), arrays.reals("SHOC"));
  EXPECT_EQ(lists.integerList("SSI1", 1), arrays.integers("SSBS"));
  EXPECT_EQ(lists.realList("CUMS", 0, 2), arrays.reals("CUMS"));
  EXPECT_EQ(lists.realList("STLS", 2, 4), arrays.reals("001S"));  // behind two counts, a number and a text
  EXPECT_EQ(PlainFile::real(lists.records("UVAL").at(0), 4), arrays.reals("UVAL").at(0));
  // The first record tells how many follow, so it doesn't count itself.
  EXPECT_EQ(PlainFile::integer(lists.records("CMDF").at(0), 4),
            static_cast<int>(lists.records("CMDF").size()) - 1);

  // The statements are spelled out without a closure, because each start below has to bring its
  // own from the LU file.
  const std::string data =
      "file DATA = market.har ;\nupdated file DATA = after.har ;\nverbal description = A market;\n" +
      std::string(shocks);
  for (const char* start : {"use LU file 4b ;\n", "take closure from lu file 4b ;\n"}) {
    const Ending ending = run(MARKET, "later", data + start);
    ASSERT_EQ(ending.status, 0) << ending.told;
    // The first runs retained x whole but only one component of p, so x is what can be compared.
    EXPECT_EQ(SolutionReader("later.sl4").changes("x"), SolutionReader("ha.sl4").changes("x"));
  }
  const Ending fromEquations =
      run(MARKET, "later", commands(std::string(shocks) + "use equations file 4b ;\n"));
  ASSERT_EQ(fromEquations.status, 0) << fromEquations.told;
  EXPECT_EQ(SolutionReader("later.sl4").changes("x"), SolutionReader("ha.sl4").changes("x"));
  const Ending levels = run(
      LEVELS, "levels",
      "exogenous c_WANTED p_CAPACITY $del_Newton ;\nrest endogenous ;\n"
      "shock p_CAPACITY = 20 ;\nverbal description = A market;\nmethod = johansen ;\ndebug options = 184 ;\n");
  ASSERT_EQ(levels.status, 0) << levels.told;
  const PlainFile withLevels("levels.sl4");
  const auto before = withLevels.realList("STLV", 2, 4), after = withLevels.realList("STLV", 2, 9),
             change = withLevels.realList("STLV", 2, 14);
  for (std::size_t i = 0; i < change.size(); ++i) EXPECT_EQ(change[i], after[i] - before[i]);
  // The LU file of the same run gave its closure above; the solution file must be refused for it.
  const Ending refused = run(MARKET, "later", data + "take closure from solution file 4b ;\n");
  EXPECT_THAT(refused.told, HasSubstr("E-Inappropriate closure"));
}

TEST_F(ResultFiles, AThousandSubtotalsShareHeaders) {
  std::string subtotals;
  for (int i = 0; i < 1000; ++i) subtotals += "subtotal need(\"apples\") = s ;\n";
  const Ending ending = run(MARKET, "run", commands(shocks + subtotals));
  ASSERT_EQ(ending.status, 0) << ending.told;
  const PlainFile solution("run.sl4");
  // Each header holds two subtotals, so 1000 of them fill 500 headers and 501S must not exist.
  // Header 051S begins with number 2 x 50 + 1 = 101.
  EXPECT_THAT(solution.integers("NS1A"), ElementsAre(2));
  EXPECT_TRUE(solution.has("500S") && !solution.has("501S"));
  EXPECT_THAT(solution.longName("051S"), HasSubstr("Results for subtotal numbers 101 to 102"));
}

}  // namespace
