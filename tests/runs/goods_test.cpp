// Reads, mappings and transfers in all their forms, and where updated values go.

#include "run_test.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Every test makes its files anew through runWith, then reads what the run of GOODS has left.
class DataForms : public RunTest {
 protected:
  // Writes a list of one dimension, whose size follows from the number of values.
  static void writeArray(har::Writer& file, const char* header, const std::vector<float>& values) {
    har::Header array;
    array.name = header;
    array.sizes(1) = static_cast<int>(values.size());
    file.reals(array, values);
  }

  /// A run in which the user types the third mapping and then a number.
  static Ending runWith(const std::vector<std::string>& mapping, const std::string& statements = {},
                        const std::string& method = "johansen") {
    // MNUM holds as numbers the mapping that the usual argument, food, food and other, gives as
    // names. A test that passes other names spoils only the one at header MAP.
    har::Writer data("data.har");
    writeArray(data, "Y", {10, 30});
    writeArray(data, "Z", {20});
    writeArray(data, "SPAR", {5});
    data.texts("MAP", "", mapping, 12);
    data.integers("MNUM", "", {1, 1, 2});
    data.texts("OLD", "", {"kept"}, 12);
    data.texts("GRUP", "", {"one", "two"}, 12);
    data.texts("MLAT", "", {"cloth", "bread"}, 12);
    data.close();
    // The last name is longer than announced.
    write("mapping.txt", "1 ;\n7\n1 ; ! kg\n9\n3 strings length 4 ;\nfood\nFOOD!\nother\n1 ;\n3\n1 ;\n11\n");
    // The extra statements come last and need no line break after them. The method is followed by
    // " ;" here, so a caller can add a statement to it: "euler ;\nsteps = 2 4" gives both.
    write("run.cmf",
          "file DATA = data.har ;\nfile TXT = mapping.txt ;\nupdated file DATA = after.har ;\n"
          "updated file TXT = mapping-after.txt ;\n"
          "updated file UPD = prices.har ;\nupdated terminal data = typed-after.txt ;\nexogenous q ;\n"
          "rest endogenous ;\nshock q = 10 ;\nmethod = " +
              method + " ;\nverbal description = Goods ;\n" + statements);
    // Three names for the typed mapping, then the number 5. They have to come in the order in
    // which the program asks.
    return answer(GOODS, "food\nfood\nother\n5\n", "-cmf run.cmf");
  }
};

TEST_F(DataForms, ComeFromEverySourceAndGoBackThere) {
  const Ending ending = runWith({"food", "food", "other"}, R"(
SUI = yes ;
xfile (new) OUT "out.har" ;
xwrite X to file OUT header "X" ;
xwrite MAPHEAD to file OUT header "HEAD" ;
xwrite MAPTEXT to file OUT header "TEXT" ;
xwrite MAPTYPED to file OUT header "TYPE" ;
xwrite MAPNUMB to file OUT header "NUMB" ;
xpostsim (begin) ;
xwrite MAPLATE to file OUT header "LATE" ;
xwrite GROUP2GOOD("two") to file OUT header "TWO" ;
xwrite NOTHING to file OUT header "ZERO" ;
xpostsim (end) ;)");
  ASSERT_EQ(ending.status, 0) << ending.told;
  har::Reader out("out.har"), after("after.har"), prices("prices.har");
  EXPECT_THAT(out.reals("X").values, ElementsAre(10, 20, 30));
  // Whether it comes from a header, a text file, the terminal, numbers or a file written on the
  // way, the mapping must be the same.
  for (const char* mapping : {"HEAD", "TEXT", "TYPE", "NUMB", "LATE"})
    EXPECT_THAT(out.integers(mapping).values, ElementsAre(1, 1, 2)) << mapping;
  EXPECT_THAT(out.integers("TWO").values, ElementsAre(2));  // a place in a set that only the reports know
  EXPECT_THAT(out.reals("ZERO").values, ElementsAre(0));
  EXPECT_THAT(har::Reader("late.har").texts("DEAR"), ElementsAre("cloth", "bread", "apples"));
  // The shock of 10 percent in a single Johansen step turns 10 and 30 into 11 and 33, and likewise
  // 20 into 22.
  EXPECT_THAT(after.reals("Y").values, ElementsAre(11, 33));
  EXPECT_THAT(after.reals("Z").values, ElementsAre(22));
  EXPECT_THAT(after.reals("NONE").values, ElementsAre(11, 22, 33));
  EXPECT_THAT(after.texts("OLD"), ElementsAre("kept"));
  EXPECT_THAT(after.texts("GRUP"), ElementsAre("one", "two"));
  EXPECT_THAT(after.texts("MLAT"), ElementsAre("cloth", "bread"));
  // The good in the middle has no update, so its price stays exactly 1.
  EXPECT_THAT(prices.reals("PRIC").values, ElementsAre(1.1F, 1, 1.1F));
  EXPECT_THAT(after.reals("SPAR").values, ElementsAre(5.5F));
  EXPECT_EQ(after.find("SPAR")->longName, "which a file holds in part");  // it had none
  har::Reader initial("run-suifil.ud0");
  EXPECT_THAT(initial.reals(initial.names().back()).values, ElementsAre(11, 5.5F, 11));
  EXPECT_THAT(contentOf("typed-after.txt"), HasSubstr("5.5000000"));
  // The 7 of mapping.txt has grown by 10 percent to 7.7, which is shown as 7.6999998 in single
  // precision. The comment "! kg" is kept, and the names now have the full length of 12, as
  // "FOOD!" didn't fit the 4 announced.
  EXPECT_THAT(contentOf("mapping-after.txt"),
              HasSubstr("1 real ;\n   7.6999998\n\n1 ; ! kg\n9\n 3 strings length 12 longname\n"));
  EXPECT_THAT(contentOf("mapping-after.txt"), testing::EndsWith("1 ;\n3\n1 ;\n11\n"));
}

/// The changes of each step start from zero, also those of components without an update.
TEST_F(DataForms, WhatNoUpdateReachesStaysAsItIs) {
  const Ending ending = runWith({"food", "food", "other"},
                                "slc file = no ;\nxfile (new) OUT \"out.har\" ;\nxpostsim (begin) ;\n"
                                "xwrite PIECES to file OUT header \"DOZ\" ;\nxpostsim (end) ;\n",
                                "euler ;\nsteps = 2 4");
  ASSERT_EQ(ending.status, 0) << ending.told;
  // The 3 dozens of mapping.txt make 3 * 12 = 36 pieces. Converting again in a later step would
  // give 432.
  EXPECT_THAT(har::Reader("out.har").reals("DOZ").values, ElementsAre(36));  // in pieces, and only once so
  EXPECT_NEAR(har::Reader("after.har").reals("SPAR").values[0], 5.5F, 1e-5F);
  // Several steps add up rounding, so these can't be compared exactly as after one step.
  EXPECT_THAT(har::Reader("prices.har").reals("PRIC").values,
              testing::Pointwise(testing::FloatNear(1e-5F), {1.1F, 1.0F, 1.1F}));
  SolutionReader solution("run.sl4");
  EXPECT_GT(solution.changes("r")[1], 15);  // bread grows beyond 20 in the first step
  EXPECT_THAT(solution.file().reals("LEVB").values, ElementsAre(50));
}

TEST_F(DataForms, ARunFromEquationsWantsTheDataThatItCopies) {
  const std::string saved = "equations file = saved ;\n";
  ASSERT_EQ(runWith({"food", "food", "other"}, saved).status, 0);
  std::string commands = contentOf("run.cmf");
  // Drops the two statements at the top that name the files for DATA and TXT.
  commands.erase(0, commands.find("updated file DATA"));
  commands.replace(commands.find(saved), saved.size(), "use equations file saved ;\nuse SLC file run ;\n");
  // The first round names neither file and is asked for DATA. The second names DATA, so the next
  // one lacking is TXT.
  for (const auto& [named, wanted] :
       {std::pair<std::string, std::string>{"", "DATA"}, {"file DATA = data.har ;\n", "TXT"}}) {
    write("later.cmf", named + commands + "postsim = no ;\n");
    EXPECT_THAT(answer(GOODS, "", "-cmf later.cmf").told,
                HasSubstr("\"file " + wanted + " = <file_name> ;\""));
  }
}

TEST_F(DataForms, TextDataThatNoUpdateChangesStandOnIntermediateFiles) {
  const Ending ending = runWith({"food", "food", "other"}, "SUP = all ;\n", "euler ;\nsteps = 2 4");
  ASSERT_EQ(ending.status, 0) << ending.told;
  for (const char* name : {"mapping-after.ud5", "mapping-after.ud6"}) {
    har::Reader extra(name);
    // No update reaches them, so after any number of steps they are still the 3 that was read.
    EXPECT_THAT(extra.reals(extra.names().back()).values, ElementsAre(3)) << name;  // the dozens
  }
}

/// Prices come from a formula, but have a file of their own. Of SPARE only a part stands on a file.
TEST_F(DataForms, AccuracyIsToldOfTheFileThatTheDataGoTo) {
  // The status isn't looked at, only the two headings. SUI = yes gives the formula's initial data
  // a file, without which the second heading would have nothing to stand for.
  const Ending ending = runWith({"food", "food", "other"}, "SUI = yes ;\n", "gragg ;\nsteps = 2 4 6");
  for (const char* file : {"DATA FROM LOGICAL FILE UPD", "FORMULA INITIAL DATA FILE"})
    EXPECT_THAT(ending.told, HasSubstr(std::string("NEXT SUMMARY IS FOR UPDATED ") + file));
}

TEST_F(DataForms, TheTerminalTellsWhatToType) {
  // With "log only" the program names what it expects but must not begin to solve.
  const std::string told = runWith({"food", "food", "other"}, "log only = yes ;").told;
  EXPECT_THAT(told, HasSubstr("Reading 'TYPED'\n  Expecting input of an array of size 1"));
  EXPECT_THAT(told, testing::Not(HasSubstr("Beginning pass")));
}

TEST_F(DataForms, MistakesAreToldBeforeAnythingIsSolved) {
  EXPECT_THAT(runWith({"food", "drink", "other"}).told,
              HasSubstr("The element 'drink' is not in the codomain of"));
  // Two names where the set has three elements.
  EXPECT_THAT(runWith({"food", "other"}).told, HasSubstr("Expected 3 strings at header 'MAP' but found 2."));
  const Ending missing =
      runWith({"food", "food", "other"}, "xtransfer \"GONE\" from file DATA to updated file ;");
  EXPECT_THAT(missing.told, HasSubstr("unable to find header \"GONE\""));
  // Holds for all three runs above, since each would have left its solution under this name.
  EXPECT_FALSE(std::filesystem::exists("run.sl4"));
}

}  // namespace
