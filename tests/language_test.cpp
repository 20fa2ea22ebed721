// The model language: words, tiny models read into the checked tree, and what a description gets wrong.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "model_text.h"
#include "parser/scanner.h"
#include "read_model.h"
#include "support/failure.h"

using namespace language;
using testing::ElementsAre;

namespace {

Model read(const std::string& text) {
  const auto path = std::filesystem::temp_directory_path() / ("tiny" + std::to_string(getpid()) + ".model");
  std::ofstream(path) << text;
  return readModel({path});
}

/// Two goods and one household that spends its income on them in fixed shares.
const std::string shop = R"(
Model SHOP;
File DATA;
Set COM # goods # (food, cloth);
Set FOOD (food);
Subset FOOD is subset of COM;
Set OTHER = COM - FOOD;
Set HOU maximum size 20 read elements from file DATA header "HOU";
Coefficient (all,c,COM)(all,h,HOU) SPEND(c,h) # spending #;
Coefficient (all,h,HOU) INCOME(h) # all spending #;
Coefficient (all,c,COM)(all,h,HOU) SHARE(c,h);
Variable (all,c,COM)(all,h,HOU) x(c,h) # demand #;
Variable (all,c,COM) p(c) # price #;
Variable (all,h,HOU) y(h) # income #;
Variable (change) (all,h,HOU) dy(h);
Read SPEND from file DATA header "SPND";
Formula (all,h,HOU) INCOME(h) = SUM(c,COM, SPEND(c,h));
Zerodivide 0/0 default 0.5;
Formula (all,c,COM)(all,h,HOU) SHARE(c,h) = SPEND(c,h)/INCOME(h);
Zerodivide off;
Ready closure;
Formula (initial) (all,o,OTHER)(all,h,HOU: INCOME(h) > 1.0E-3) SHARE(o,h) = 1 - SHARE("food",h)^2;
Equation E_x # demand # (all,c,COM)(all,h,HOU) x(c,h) + p(c) - y(h) = 0;
Equation E_y (all,h,HOU) 100*dy(h) - SUM(c,COM, SPEND(c,h)*(SHARE(c,h) + 1)*x(c,h)) = 0;
Backsolve E_dy (all,h,HOU) dy(h) = 0.01*INCOME(h)*y(h);
Update (all,c,COM)(all,h,HOU) SPEND(c,h) = SPEND(c,h)*(x(c,h) + p(c))/100;
)";

TEST(Language, ReadsATinyModel) {
  const Model model = read(shop);
  EXPECT_EQ(model.name, "SHOP");
  std::vector<std::string> formulas;
  for (const Statement& one : model.formulas) {
    if (one.kind != Statement::Kind::Formula) continue;
    const ModelText text(model, one.indices);
    formulas.push_back(text.loops(one.quantifiers) + text.list(one.target) + " = " + text(one.expression));
  }
  EXPECT_THAT(formulas,
              ElementsAre("(h,HOU)(h) = SUM(c,COM, SPEND(c,h))", "(h,HOU)(c,COM)(c,h) = SPEND(c,h)/INCOME(h)",
                          "(h,HOU: INCOME(h) > 1.0E-3)(o,OTHER)(o@2,h) = 1 - SQR(SHARE(first@1,h))"));
  EXPECT_EQ(model.formulas.back().zeroDivide, ZeroDivide::Fails);
  EXPECT_EQ(model.formulaDrivers.size(), 2u);
  EXPECT_EQ(model.closureAfter, 1);
  EXPECT_EQ(model.shocksAfter, 2);
}

TEST(Language, TakesEquationsApart) {
  const Model model = read(shop);
  std::vector<std::string> terms;
  for (const Equation& equation : model.equations) {
    const ModelText text(model, equation.indices);
    for (const Submatrix& one : equation.submatrices) {
      terms.push_back(equation.name + text.loops(equation.rows) + " " + text.loops(one.over) +
                      text(one.coefficient) + " * " +
                      model.variables[static_cast<std::size_t>(one.variable - 1)].name +
                      text.list(one.arguments) + (one.record ? " record" : ""));
    }
  }
  EXPECT_THAT(terms, ElementsAre("E_x(h,HOU)(c,COM) 1 * x(c,h) record", "E_x(h,HOU)(c,COM) 1 * p(c) record",
                                 "E_x(h,HOU)(c,COM) -1 * y(h) record",
                                 "E_y(h,HOU) (c,COM)-SPEND(c,h)*(SHARE(c,h) + 1) * x(c,h)",
                                 "E_y(h,HOU) 100 * dy(h) record"));
  EXPECT_EQ(model.equations[2].status, 'b');
  EXPECT_EQ(model.backsolves[0].equation, 3);
  EXPECT_EQ(model.variables[3].status, 'b');
}

}  // namespace
