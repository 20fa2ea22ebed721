// Sets whose sizes and periods come from the data of a run.

#include "run_test.h"
#include "support/messages.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Runs PERIODS with a data file whose NT the test chooses, so that set sizes, periods and
// subscripts such as t[NT-1] are settled only when the run reads its data. The helper writes
// data.har, puts the shared statements before those of the test and hands back the status and
// output. One test reads the sets and values that result, one repeats a run from its Equations
// file, and one goes through parameters that must be refused with a fitting message.
class Periods : public RunTest {
 protected:
  static Ending runWith(int last, const std::string& statements) {
    har::Writer data("data.har");
    data.integers("NT", "", {last});
    data.integers("STAF", "", {7});
    // The file has to be finished here, as the program that reads it is started on the next line.
    data.close();
    return run(PERIODS, "run",
               simulation + "file DATA = data.har ;\nxfile (new) OUT \"out.har\" ;\n" + statements);
  }
  static inline const std::string simulation =
      "exogenous g x(\"t[0]\") ;\nrest endogenous ;\nshock g = uniform 2 ;\nmethod = johansen ;\n"
      "verbal description = Periods ;\n";
};

TEST_F(Periods, SizesFollowTheData) {
  for (const auto& [last, names] :
       {std::pair<int, std::vector<std::string>>{2, {"t0", "t1", "t2"}}, {3, {"t0", "t1", "t2", "t3"}}}) {
    // With NT = 2 the set INNER runs from t[2] to t[1] and is empty; with NT = 3 it holds t[2]
    // alone. Both must pass.
    const Ending ending = runWith(last, R"(
xset (intertemporal) INNER (t[2] - t[NT-1]) ;
xsubset INNER is subset of TIME ;
xset PAIRS = YEARS x WORKERS ;
xset OLD maximum size 9 size NT ;
xset TEAM size STAFF ;
xwrite K to file OUT header "K" ;
xwrite AGE to file OUT header "AGE" ;
xwrite PATHS to file OUT header "PATH" ;
xwrite PEOPLE to file OUT header "PEOP" ;
xwrite (all,t,INNER) K(t) to file OUT header "INNR" ;
xwrite (set) YEARS to file OUT header "YEAR" ;)");
    ASSERT_EQ(ending.status, 0) << ending.told;
    EXPECT_THAT(ending.told, HasSubstr("[Converting intertemporal set to non-intertemporal]"));
    // YEARS has one element more than WORKERS: 3 x 2 = 6 pairs for NT = 2, and 4 x 3 = 12 for NT =
    // 3.
    EXPECT_THAT(ending.told, HasSubstr(filled("Set 'PAIRS'\n   [Set has size {}.]", last * (last + 1))));
    EXPECT_THAT(ending.told, HasSubstr("Set 'TEAM'\n   [Set has size 7.]"));
    har::Reader out("out.har");
    EXPECT_EQ(out.texts("YEAR"), names);
    const std::vector<float> capital = out.reals("K").values;
    ASSERT_EQ(capital.size(), names.size());
    for (std::size_t t = 0; t < capital.size(); ++t) EXPECT_NEAR(capital[t], 100 * std::pow(1.1, t), 1e-4);
    const std::vector<float> paths = out.reals("PATH").values;
    // The division is one of integers, so neighbours share a power: 1, 1, 2, 2, 4, 4.
    for (std::size_t i = 0; i < paths.size(); ++i) EXPECT_EQ(paths[i], std::pow(2, i / 2));
    EXPECT_EQ(out.reals("PEOP").values, paths);
    EXPECT_EQ(out.reals("AGE").values.back(), static_cast<float>(last));
    // Leaving out two values in front and one behind gives nothing from three periods and only the
    // third value from four, just as INNER does.
    EXPECT_EQ(out.reals("INNR").values, std::vector(capital.begin() + 2, capital.end() - 1));
    const std::vector<float> growth = SolutionReader("run.sl4").changes("x");
    for (std::size_t t = 0; t < growth.size(); ++t)
      EXPECT_NEAR(growth[t], 2.0 * static_cast<double>(t), 1e-5);
  }
}

TEST_F(Periods, KeepTheirNumbersInARunFromAnEquationsFile) {
  ASSERT_EQ(runWith(2, "equations file = run ;").status, 0);
  // These statements name no data file, so the second run has to get its periods from what the
  // first one kept.
  SolutionReader again = simulate(PERIODS, simulation + "use equations file run ;\n", "again");
  EXPECT_EQ(again.file().integers("SIST").values, har::Reader("run.sl4").integers("SIST").values);
}

TEST_F(Periods, ParametersThatDontFitAreRefusedBeforeAnythingIsSolved) {
  // The first number is NT, which the subscripts use: for 2, t[NT+1] is t[3] and t[NT-3] is t[-1].
  // Products grow by squaring, from 3 years to 9, 81, 6561 and then the 43046721 elements refused
  // for D.
  const std::tuple<int, const char*, const char*> cases[]{
      {-1, "", "Set 'WORKERS' can't have -1 elements.\n   This is the value of coefficient 'NT'."},
      {2, "xset (intertemporal) A (t[1] - t[NT+1]) ;\nxsubset A is subset of TIME ;",
       "The last element of 'A' is not in 'TIME'."},
      {2, "xset (intertemporal) A (t[NT-3]) ;\nxsubset A is subset of TIME ;",
       "The first element of 'A' is not in 'TIME'."},
      {2, "xset A = YEARS x YEARS ;\nxset B = A x A ;\nxset C = B x B ;\nxset D = C x C ;",
       "Set 'D' would have 43046721 elements."},
      {0, "", "Where 'f' is 't[0]'"},
      {1, "", "Where 'f' is 't[0]'"},  // in an equation
      {2, "xset A size UNUSED ;", "No values have been assigned to this coefficient."},
      {2, "xset A size K ;", "This is not an integer coefficient."},
      {2, "xset (intertemporal) A (t[x]) ;", "Variables are not expected here."},
      {2, "xwrite (all,y,YEARS) K(y) to terminal ;", "Expected index \"y\" to range over intertemporal set"},
      {2, "xwrite (all,t,TIME) AGE(t) to terminal ;", "but it is ranging over intertemporal set \"TIME\"."},
      {2, "xset (intertemporal) A (s[0] - s[1]) ;\nxwrite (all,a,A) K(a) to terminal ;",
       "but it is ranging over the set \"A\" with intertemporal element stem \"s\"."},
      {2, "xwrite K(\"t[0]\") to terminal ;", "Intertemporal elements of intertemporal sets are not"},
      {2, "xsubset YEARS is subset of TIME ;", "Sets 'YEARS' and 'TIME' are of different types; one is"},
      {2, "xset (intertemporal) A (a,b,c) ;\nxset (intertemporal) B (a,c) ;\nxsubset B is subset of A ;",
       "This intertemporal set has a gap in its elements."}};
  for (const auto& [last, statements, expected] : cases) {
    const Ending ending = runWith(last, statements);
    EXPECT_EQ(ending.status, 1) << statements << ending.told;
    EXPECT_THAT(ending.told, HasSubstr(expected));
  }
}

}  // namespace
