// What the papers tell a user to type works as it stands.

#include "economy_run.h"
#include "setup/statement_forms.h"

namespace {

class Papers : public EconomyRun {};

TEST_F(Papers, ExamplesOfTheManualRunWithTheSample) {
  makeEconomy();
  std::string examples;
  for (const StatementForm& example : extraForms) examples += std::string(example.form) + '\n';
  SolutionReader solution = simulate(PROGRAM, contentOf(SAMPLE) + examples);
  EXPECT_EQ(har::Reader("more.har").texts("FOOD"), (std::vector<std::string>{"food", "crops"}));
  EXPECT_EQ(har::Reader("more.har").reals("XCOM").values, solution.changes("x0com"));
  EXPECT_THAT(contentOf("tables.txt"), testing::HasSubstr("Home goods in food"));
  EXPECT_THAT(contentOf("sheet.csv"), testing::HasSubstr(" crops "));
  EXPECT_THAT(contentOf("run.dis"), testing::HasSubstr("Change of poverty"));
}

}  // namespace
