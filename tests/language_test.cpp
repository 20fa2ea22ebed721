// The model language: words, tiny models read into the checked tree, and what a description gets wrong.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "model_text.h"
#include "observed.h"
#include "parser/scanner.h"
#include "read_model.h"
#include "records.h"
#include "support/failure.h"

using namespace language;
using testing::ElementsAre;

namespace {

// Checks what the reader makes of small model descriptions and how the scanner cuts text into
// words. The text of a model is written to tiny.model in the working directory, and readModel
// turns it into a Model or fails. Accepted models are compared field by field, or as text that
// ModelText writes back from the tree, which termsOf does for equations. Refusals go through
// complaintAbout, which puts one more statement behind the shop and returns what was shown. All
// models share the one file name and overwrite each other, so two of these tests can't run at the
// same time in one directory.
Model read(const std::string& text) {
  // The unnamed stream dies at the semicolon, which flushes and closes the file before readModel
  // opens it. A named stream would live until the function returns, and the text could still sit
  // in its buffer while the file is read.
  std::ofstream("tiny.model") << text;
  return readModel({"tiny.model"});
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
Formula (all,o,OTHER)(all,h,HOU: INCOME(h) > 1.0E-3) SHARE(o,h) = 1 - SHARE("food",h)^2;
Equation E_x # demand # (all,c,COM)(all,h,HOU) x(c,h) - (y(h) - p(c)) = 0;
Equation E_y (all,h,HOU) 100*y(h) - SUM(c,COM, SPEND(c,h)*(SHARE(c,h) + 1)*x(c,h)) = 0;
Backsolve E_dy (all,h,HOU) dy(h) = 0.01*INCOME(h)*y(h);
Update (all,c,COM)(all,h,HOU) SPEND(c,h) = SPEND(c,h)*(x(c,h) + p(c))/100;
)";

// Pins the order and grouping of formulas. Loops come back with the last quantifier first:
// "(all,c,COM)(all,h,HOU)" is expected as "(h,HOU)(c,COM)", and a condition stays with the index
// it was written on.
TEST(Language, ReadsATinyModel) {
  const Model model = read(shop);
  EXPECT_EQ(model.name, "SHOP");
  std::vector<std::string> formulas;
  for (const Statement& one : model.formulas) {
    // The list holds other kinds of statements beside formulas, and those would upset the three
    // expected texts.
    if (one.kind != Statement::Kind::Formula) continue;
    // Indices belong to the single statement, so the writer is made anew for each one; with those
    // of another statement the names would not fit the expression.
    const ModelText text(model, one.indices);
    formulas.push_back(text.loops(one.quantifiers) + text.list(one.target) + " = " + text(one.expression));
  }
  EXPECT_THAT(formulas,
              ElementsAre("(h,HOU)(h) = SUM(c,COM, SPEND(c,h))", "(h,HOU)(c,COM)(c,h) = SPEND(c,h)/INCOME(h)",
                          "(h,HOU: INCOME(h) > 1.0E-3)(o,OTHER)(o@2,h) = 1 - SHARE(first@1,h)^2"));
  // "Zerodivide off" stands before the last formula, so the default of 0.5 that held for SHARE
  // must be gone again.
  EXPECT_EQ(model.formulas.back().zeroDivide, ZeroDivide{});
  // "Ready closure" cuts the three formulas into two groups, two in front of it and one behind.
  // closureAfter is 1 because one group comes first. The shop names no place for the shocks, and
  // shocksAfter then equals the number of groups, 2.
  EXPECT_EQ(model.formulaGroups.size(), 2u);
  EXPECT_EQ(model.closureAfter, 1);
  EXPECT_EQ(model.shocksAfter, 2);
}

// A stretch closed by a Group statement stays whole, however long: the formula is statement 1, and
// the first 60 displays end at 61. Behind the last Group the reader cuts by itself after 50
// statements, so the second 60 displays give groups ending at 111 and 121. Both lengths must stay
// above 50 for the test to show this difference.
TEST(Language, GroupsOfStatementsEndWhereTheDescriptionSaysSo) {
  std::string text = "Model small; Coefficient N; Formula N = 1; Group;";
  // Appends to the text by reference, so the calls must stand in the order in which the statements
  // are to appear.
  const auto display = [&text](int count) {
    for (int i = 0; i < count; ++i) text += " Display N;";
  };
  display(60);
  text += " Group;";
  display(60);
  std::vector<int> ends;
  // The loop binds to a member of the temporary Model, which keeps the whole model alive until the
  // loop ends. Reaching the groups through a function that returns a reference would not extend
  // its life in this way.
  for (const GroupRange& group : read(text).formulaGroups) ends.push_back(group.last);
  EXPECT_THAT(ends, ElementsAre(1, 61, 111, 121));
}

// The value assigned here is a plain 1, and the division stands in the condition alone. The
// expected setting therefore shows that the Zerodivide statement in force is kept for conditions
// as well as for right sides.
TEST(Language, DefaultsOfZeroDivisionsHoldInConditionsToo) {
  const Model model = read(std::string(shop) +
                           "Coefficient (all,h,HOU) HUNGRY(h);\n"
                           "Zerodivide 0/0 default 0;\n"
                           "Formula (all,h,HOU: SPEND(\"food\",h)/INCOME(h) > 0.5) HUNGRY(h) = 1;\n");
  EXPECT_EQ(model.formulas.back().zeroDivide, (ZeroDivide{true, false}));
}

// Flattens all equations into one line for each submatrix: equation name and row loops, a space,
// the loops of a sum around the term, coefficient, variable and arguments. " record" is added
// where recordOf finds that the term can be held as a record. An equation without submatrices
// leaves no line.
std::vector<std::string> termsOf(const Model& model) {
  std::vector<std::string> terms;
  for (const Equation& equation : model.equations) {
    const ModelText text(model, equation.indices);
    for (const Submatrix& one : equation.submatrices) {
      terms.push_back(equation.name + text.loops(equation.rows) + " " + text.loops(one.over) +
                      text(one.coefficient) + " * " + numbered(model.variables, one.variable).name +
                      text.list(one.arguments) +
                      (translation::recordOf(model, equation, one) ? " record" : ""));
    }
  }
  return terms;
}

// Brackets are multiplied out with their signs: in x - (y - p) the price gets +1 and the income
// -1. Terms follow the order in which the variables were declared, not the order in the equation,
// so p comes before y, and in E_y the sum over x comes before 100*y. E_dy shows no term at all,
// although it has its place among the equations.
TEST(Language, TakesEquationsApart) {
  const Model model = read(shop);
  EXPECT_THAT(
      termsOf(model),
      ElementsAre("E_x(h,HOU)(c,COM) 1 * x(c,h) record", "E_x(h,HOU)(c,COM) 1 * p(c) record",
                  "E_x(h,HOU)(c,COM) -1 * y(h) record",
                  "E_y(h,HOU) (c,COM)-SPEND(c,h)*(SHARE(c,h) + 1) * x(c,h)", "E_y(h,HOU) 100 * y(h) record"));
  // Numbers stored in the model count from 1 while the vectors count from 0, so equation 3 of the
  // backsolve is equations[2]. Likewise variables[3] is dy, the fourth one declared.
  EXPECT_EQ(model.equations[2].status, EquationStatus::Backsolving);
  EXPECT_EQ(model.backsolves[0].equation, 3);
  EXPECT_EQ(model.variables[3].status, Status::Backsolved);
}

// Four terms that must not become records: an integer coefficient, a variable whose rows run over
// five indices, a sum over five indices, and a constant with twenty decimals. By contrast, the
// real coefficient SIZE(c) does get one in the test of levels below. The texts also show that row
// loops are reversed while nested sums keep the order in which they were written.
TEST(Language, WritesRecordsOnlyOfWhatTheyCanHold) {
  const Model model = read(R"(
Model small;
Set COM (food, cloth);
Coefficient (integer) N; Formula N = 2;
Variable (all,a,COM)(all,b,COM)(all,c,COM)(all,d,COM)(all,e,COM) x(a,b,c,d,e);
Variable y;
Equation E_y N*y = 0;
Equation E_x (all,a,COM)(all,b,COM)(all,c,COM)(all,d,COM)(all,e,COM) x(a,b,c,d,e) = 0;
Equation E_s SUM(a,COM, SUM(b,COM, SUM(c,COM, SUM(d,COM, SUM(e,COM, x(a,b,c,d,e)))))) = 0;
Equation E_z 0.33333333333333333333*y = 0;)");
  EXPECT_THAT(termsOf(model),
              ElementsAre("E_y N * y", "E_x(e,COM)(d,COM)(c,COM)(b,COM)(a,COM) 1 * x(a,b,c,d,e)",
                          "E_s (a,COM)(b,COM)(c,COM)(d,COM)(e,COM)1 * x(a,b,c,d,e)",
                          "E_z 0.33333333333333333333 * y"));
}

// Each equation is differentiated by the levels in it. PRICE and TOTAL move in percent, so their
// derivative is multiplied by level/100; TAX moves by plain changes and needs no such factor. With
// PRICE = 1 and TAX = 0, the first term of E_PRICE is 1/1*(2*1)*1/100 = 0.02 for one percent.
// Conditions of IF are carried along and not differentiated, which is why TAXED may depend on TAX.
// RATE gives no term for TOTAL, since its last formula sets it to 0.1.
TEST(Language, LinearisesEquationsInLevels) {
  const Model model = read(R"(
Model small;
Set COM (food, cloth);
Variable (levels) (all,c,COM) PRICE(c) # price #;
Variable (levels, change) (all,c,COM) TAX(c);
Variable (levels) TOTAL;
Coefficient (all,c,COM) SIZE(c);
Formula (initial) (all,c,COM) SIZE(c) = 1;
Formula (initial) (all,c,COM) PRICE(c) = 1;
Formula (initial) (all,c,COM) TAX(c) = 0;
Formula (initial) TOTAL = 2;
Coefficient (all,c,COM) TAXED(c); Formula (all,c,COM) TAXED(c) = TAX(c);
Coefficient RATE; Formula RATE = TOTAL; Formula RATE = 0.1;
Equation (levels) E_TOTAL TOTAL = SUM(c,COM, SIZE(c)*(PRICE(c) + TAX(c)));
Equation (levels) E_PRICE (all,c,COM) PRICE(c)^2/(1 + TAX(c)) - IF(TAXED(c) > 0, TAX(c)/SIZE(c)) = TOTAL;
Equation (levels) E_TAX (all,c,COM) TAX(c)/SUM(d,COM, PRICE(d)) = RATE;)");
  // In E_TAX the term for PRICE gets its own loop over d. The sum left in the denominator
  // therefore has to use another index, d2, or it would be confused with the loop around it.
  EXPECT_THAT(termsOf(model),
              ElementsAre("E_TOTAL (c,COM)-SIZE(c)*PRICE(c)/100 * p_PRICE(c)",
                          "E_TOTAL (c,COM)-SIZE(c) * c_TAX(c) record", "E_TOTAL TOTAL/100 * p_TOTAL",
                          "E_PRICE(c,COM) 1/(1 + TAX(c))*(2*PRICE(c))*PRICE(c)/100 * p_PRICE(c)",
                          "E_PRICE(c,COM) -(PRICE(c)^2/(1 + TAX(c))^2) + IF(TAXED(c) > 0, -1/SIZE(c)) * "
                          "c_TAX(c)",
                          "E_PRICE(c,COM) -TOTAL/100 * p_TOTAL",
                          "E_TAX(c,COM) (d,COM)-(TAX(c)/SUM(d2,COM, PRICE(d2))^2)*PRICE(d)/100 * "
                          "p_PRICE(d)",
                          "E_TAX(c,COM) 1/SUM(d,COM, PRICE(d)) * c_TAX(c)"));
  // The model has no Update statement. This one is made by the reader, so that the level of PRICE
  // follows its percentage change.
  const ModelText text(model, model.updates[0].indices);
  EXPECT_EQ(text(model.updates[0].expression), "PRICE(c)*p_PRICE(c)/100");
}

// One complementarity becomes three equations. band@E follows the changes of the expression on the
// right side, band@L those of the distance between PRICE and FLOOR, and band itself picks the case
// that holds. The upper bound is the constant 2 and gets no equation of its own here.
TEST(Language, ComplementaritiesBecomeEquationsBetweenLevels) {
  const Model model = read(R"(
Model small;
Set COM (food, cloth);
Variable (levels) (all,c,COM) PRICE(c);
Variable (levels) FLOOR;
Variable (levels, change) (all,c,COM) SURPLUS(c);
Formula (initial) (all,c,COM) PRICE(c) = 1;
Formula (initial) FLOOR = 1;
Formula (initial) (all,c,COM) SURPLUS(c) = 0;
Complementarity (variable = PRICE, lower_bound = FLOOR, upper_bound = 2) (all,c,COM) band(c) = SURPLUS(c);)");
  // Openings of the three cases, which the expected texts close with their own bracket. PRICE less
  // the expression decides: with PRICE = 1, FLOOR = 1 and SURPLUS = 0 it is 1, neither below 1 nor
  // above 2, so the middle case holds and the expression has to stay at zero. With SURPLUS = 0.5
  // it would be 0.5, and PRICE would be tied to FLOOR. The term with $del_Comp carries the present
  // value of the chosen side, not its derivative.
  const std::string below = "IF(PRICE(c) - band@E(c) < FLOOR, ", above = "IF(PRICE(c) - band@E(c) > 2, ",
                    between = "IF(PRICE(c) - band@E(c) >= FLOOR and PRICE(c) - band@E(c) <= 2, ";
  EXPECT_THAT(termsOf(model),
              ElementsAre("band@E(c,COM) -1 * c_SURPLUS(c) record", "band@E(c,COM) 1 * c_band@E(c) record",
                          "band@L(c,COM) PRICE(c)/100 * p_PRICE(c)", "band@L(c,COM) -FLOOR/100 * p_FLOOR",
                          "band@L(c,COM) -1 * band@L(c) record",
                          "band(c,COM) " + below + "PRICE(c)/100) + " + above + "PRICE(c)/100) * p_PRICE(c)",
                          "band(c,COM) " + below + "-FLOOR/100) * p_FLOOR",
                          "band(c,COM) " + between + "1) * c_band@E(c)",
                          "band(c,COM) " + below + "PRICE(c) - FLOOR) + " + above + "PRICE(c) - 2) + " +
                              between + "band@E(c)) * $del_Comp",
                          "band(c,COM) 1 * band@D(c) record"));
}

/// What the reader says about the shop with one more statement.
std::string complaintAbout(const std::string& statement) {
  // Filled from inside the lambda below and looked at after it has run; it stays empty when the
  // model is accepted.
  std::string code;
  const std::string told = shownBy([&] { code = failureOf([&] { read(shop + statement); }); });
  // Anything shown while reading an accepted model is dropped, so "nothing" stands for success and
  // can be compared directly.
  return code.empty() ? "nothing" : told;
}

TEST(Language, RefusesWhatItCannotTranslate) {
  // Each statement is paired with a part of the expected message. Cases start from the plain shop,
  // so names such as N or X can be used again, but names of the shop can't be declared anew. Some
  // cases lean on what the shop already holds: SPEND is refused a second update and dy a second
  // backsolve because the shop has the first. Where several statements are given, the earlier ones
  // only set the scene. For example, K(t-1) is refused because t runs from t0, which has no
  // predecessor in T.
  const std::pair<const char*, const char*> cases[]{
      {"Formula (all,c,COM) INCOME(c) = 1;",
       "Index 'c' runs over COM, which isn't declared as a subset of HOU"},
      {"Mapping M from COM to FOOD; Read M from file DATA header \"M\"; Formula (all,c,COM) INCOME(M(c)) = 1;",
       "Mapping 'M' leads to FOOD, which isn't declared as a subset of HOU"},
      {"Mapping M from COM to HOU; Read M from file DATA header \"M\"; Formula (all,f,FOOD) INCOME(M(f)) = 1;",
       "'M' maps elements of COM, and index 'f' runs over FOOD"},
      {"Formula (all,c,COM)(all,h,HOU) INCOME(h) = 1;", "Index 'c' is missing on the left side"},
      {"Formula (all,h,HOU) INCOME(h) = SHARE(\"food\");", "'SHARE' has 2 arguments"},
      {"Formula (all,h,HOU) INCOME(h) = SPENT(h);", "Unknown name 'SPENT'"},
      {"Formula (all,h,HOU) INCOME(h) = SPEND(\"wine\",h);", "Set COM has no listed element 'wine'"},
      {"Coefficient (integer) N; Formula N = IF(2 > 1, 2.7);", "holds whole numbers only: 2.7 can't"},
      {"Coefficient (integer) N; Formula N = SUM(c,COM, 4/2);", "only: a division can't"},
      {"Coefficient (integer) N; Formula (initial) N = 1; Update N = 2;", "which can't be updated"},
      {"Formula (all,h,HOU) INCOME(h) = (1 + 2;", "near ';':\n  Expecting ')'."},
      {"Coefficient NEW; Formula (all,h,HOU) INCOME(h) = NEW;", "'NEW' is used before it has values"},
      {"Mapping NEW from COM to HOU; Formula (all,c,COM) INCOME(NEW(c)) = 1;",
       "'NEW' is used before it has values"},
      {"Coefficient (all,c,COM) NEW(c); Set BIG = (all,c,COM: NEW(c) > 1);",
       "'NEW' is used before it has values"},
      {"Coefficient (all,c,COM) NEW(c); Set UP = COM ranked up by NEW;",
       "'NEW' is used before it has values"},
      {"Set (postsim) LATE = COM; Set X = LATE;", "This set \"LATE\" is a Postsim one"},
      {"Set (postsim) LATE = COM; Coefficient N; Formula N = SUM(l,LATE, 1);",
       "This set \"LATE\" is a Postsim one"},
      {"Set X (food); Postsim (begin); Subset X is subset of COM; Postsim (end); "
       "Coefficient (all,x,X) N(x); Formula (all,x,X) N(x) = SUM(h,HOU, SPEND(x,h));",
       "This subset \"X in COM\" is a Postsim one"},
      {"Set X (food); Postsim (begin); Subset X is subset of COM; Postsim (end); Equation E_z (all,x,X) p(x) = 0;",
       "'X in COM' never gets values before the reports"},
      {"Coefficient (postsim) LATE; Formula LATE = 1; Assertion LATE > 0;",
       "This coefficient \"LATE\" is a Postsim one"},
      {"Coefficient y;", "'y' is declared already"},
      {"Equation E_z (all,c,COM) p(c)*p(c) = 0;", "must end with the one variable that it multiplies"},
      {"Equation E_z (all,c,COM) IF(c = \"food\", 2*p(c)) = 0;", "IF(condition, a)*p for IF(condition, a*p)"},
      {"Set (intertemporal) T (t[0] - t[2]); Coefficient (all,t,T) K(t); Formula (all,t,T) K(t) = K(t-1);",
       "'t-1' leaves the set 'T' while 't' runs over 'T'"},
      {"Set (intertemporal) T (t0, t1, t2); Coefficient (all,t,T) K(t); Formula (all,t,T) K(t) = K(t+1);",
       "'t+1' leaves the set 'T' while 't' runs over 'T'"},
      {"Set (intertemporal) T (t0, t1, t2); Set (intertemporal) E (t0, t1); Subset E is subset of T; "
       "Coefficient (all,t,T) K(t); Formula (all,t,T) K(t) = 1; Formula (all,e,E) K(e) = K(e+1)/2;",
       "'K' has no new values yet for later periods"},
      {"Update (all,c,COM)(all,h,HOU) SPEND(c,h) = 0;", "'SPEND' is updated already"},
      {"Coefficient A; Coefficient (all,c,COM) B(c); Read A from file DATA header \"AB\"; Read B(\"food\") from "
       "file DATA header \"ab\"; Update A = 0; Update (all,c,COM) B(c) = 0;",
       "Updated values of 'B' would go to header \"ab\" of file 'DATA'"},
      {"Transfer \"new\" from file DATA to updated file; Coefficient N; Read N from file DATA header \"NEW\";",
       "The header \"new\" would stand twice"},
      {"File F; Transfer unread from file F to updated file;", "Nothing on file 'F' is being"},
      {"Coefficient N; Formula (initial) N = 1 updated to terminal;",
       "Updated values can't go to the terminal"},
      {"File (new) F; Write (set) COM to file F header \"A\"; Write (set) HOU to file F header \"a\";",
       "A previous WRITE statement writes to the"},
      {"Coefficient (all,c,COM) N(c); Formula N(\"cloth\") = 1; Read N(\"food\") from file DATA header \"N\";",
       "'N' holds data (see"},
      {"Coefficient N; Formula (initial) N = 1; Formula N = N*SUM(h,HOU, INCOME(h));",
       "this formula would change in every pass"},
      {"Coefficient (all,c,COM) N(c); Formula (all,c,COM) N(c) = 1; Update N(\"food\") = 0;",
       "'N' holds data (see"},
      {"Coefficient N; Read N from file DATA header \"N\"; Coefficient TWICE; Formula TWICE = 2*N; "
       "Formula (initial) N = N/1000;",
       "This uses 'N' before"},
      {"Coefficient N; Read N from file DATA header \"N\"; Coefficient TWICE; Formula TWICE = 2*N; Coefficient ALSO; "
       "Formula ALSO = TWICE; Formula (initial) N = N/TWICE; Formula TWICE = 2*N;",
       "This uses 'N' before"},
      {"Coefficient N; Read N from file DATA header \"N\"; Update N = N*(1 + SUM(c,COM, p(c))/100);",
       "An update tells what is added"},
      {"Coefficient N; Read N from file DATA header \"N\"; Update N = SUM(c,COM, p(c)*p(c));",
       "An update tells what is added"},
      {"Coefficient N; Read N from file DATA header \"N\"; Update N = N*p(\"food\")/100 - 0.5*SUM(c,COM, p(c));",
       "This adds a percentage as it stands"},
      {"Coefficient N; Read N from file DATA header \"N\"; Update N = N/100;",
       "An update tells what is added"},
      {"Backsolve E_dy2 (all,h,HOU) dy(h) = 1;", "'dy' is backsolved already"},
      {"Equation E_z (all,c,COM: 1 > 2) p(c) = 0;", "The rows of an equation can't have a condition"},
      {"Equation E_z (all,c,COM) p(c) = 0; Equation E_Z (all,c,COM) p(c) = 0;",
       "This equation is there already"},
      {"Variable a; Variable b; Backsolve E_a a = 2*b; Backsolve E_b b = 0;",
       "'b' never gets values before this"},
      {"Variable a; Backsolve E_a a = p(\"food\")*p(\"cloth\");", "A backsolve adds up changes"},
      {"Variable a; Backsolve E_a a = 2*a;", "'a' never gets values before this"},
      {"Variable (all,c,COM) w(c); Backsolve E_w (all,f,FOOD) w(f) = 1;", "a part of 'w' only"},
      {"Variable (all,c,COM) w(c); Backsolve E_w w(\"cloth\") = 1;", "a part of 'w' only"},
      {"Variable (omitted) a; Update (all,h,HOU) INCOME(h) = INCOME(h)*a;",
       "'a' never gets values before this"},
      {"Coefficient N; Formula N = SUM(c,COM, p(c));", "Variable 'p' has values only in the reports"},
      {"Coefficient (postsim) N; Formula (initial) N = 1;", "'N' is worked out after the simulation"},
      {"Coefficient ABS;", "'ABS' is the name of a function"},
      {"Coefficient N; Formula N = 1E39;", "near '1E39':\n This number is too large"},
      {"Coefficient (integer) N; Formula N = 3000000000;", "holds whole numbers only: 3000000000 can't"},
      {"Coefficient N; Formula N = 2*(1 > 2);", "A condition can't stand for a number"},
      {"Coefficient T; Formula T = 2; Coefficient N; Formula N = SUM(t,COM, (T)*2);",
       "This is an index here"},
      {"Coefficient T; Formula T = 2; Coefficient N; Formula N = SUM(t,COM: 1 < (T), 1);",
       "This is an index here"},
      {"Coefficient T; Formula T = 2; Coefficient N; Formula N = SUM(t,COM: $POS(t) < T, 1);",
       "can be compared only with elements of its set"},
      {"Coefficient N; Formula N = IF(1 > 2 and 3, 1);", "near ',':\n Expecting a comparison"},
      {"Coefficient N; Formula N = SUM(c,COM: (c = \"food\") + 1 > 2, 1);",
       "A condition can't stand for a number"},
      {"Set X (c5 - c1);", "expected first integer to be less than the second"},
      {"Set X (c1 - c012);", "Digits before and after the common stem do not match"},
      {"Set X (a1 - b5);", "names before and after this have no common stem"},
      {"Set X (a, b, A);", "The same name (ignoring case) \"a\" has been used"},
      {"Set X = FOOD - COM;", "Set 'COM' is not a subset of set 'FOOD'"},
      {"Set BOTH = COM + LATE; Set LATE (salt);", "Set 'LATE' must be declared above this line"},
      {"Set BIG = (all,c,COM: SUM(l,LATE, 1) > 0); Set LATE (salt);",
       "Set 'LATE' must be declared above this line"},
      {"Subset HOU is subset of LATE; Set LATE read elements from file DATA header \"LATE\";",
       "Set 'LATE' must be declared above this line"},
      {"Set X (salt); Subset X is subset of COM;", "Element 'salt' of the first set is not in this set"},
      {"Variable (levels) SIZE; Equation (levels) E_z SIZE = ABS(SIZE);", "only squares, IF and SUM"},
      {"Variable (levels) SIZE; Equation (levels) E_z SIZE = p(\"food\");", "'p' is a change, not a level"},
      {"Variable (levels) SIZE; Variable (change) tax; Equation (levels) E_z SIZE*(1 + tax) = 2;",
       "'tax' is a change, not a level"},
      {"Variable (levels) SIZE; Formula (initial) SIZE = 1; Equation (levels) E_z SIZE = SUM(h,HOU, INCOME(h));",
       "'INCOME' changes in the simulation"},
      {"Variable (levels) SIZE; Formula (initial) SIZE = 1; Coefficient LEAST; Formula LEAST = SUM(h,HOU, INCOME(h)); "
       "Complementarity (variable = SIZE, lower_bound = LEAST) low = SIZE - 2;",
       "'LEAST' changes in the simulation"},
      {"Variable (levels) SIZE; Complementarity (variable = SIZE) low = 1;", "Expecting a bound"},
      {"Complementarity (variable = INCOME, lower_bound = 1) low = 1;", "needs a variable in levels"},
      {"Variable (levels) SIZE; Complementarity (variable = SIZE, lower_bound = 1) low = SPENT;",
       "Unknown name 'SPENT'"},
      {"Variable (levels) SIZE; Coefficient (integer) N; Complementarity (variable = SIZE, lower_bound = N) low = 1;",
       "Expecting a number or a real coefficient"},
      {"Variable (levels) SIZE; Update SIZE = 1;", "'SIZE' is updated already"},
      {"Coefficient (integer) (all,a,COM)(all,b,COM)(all,c,COM) N(a,b,c); Read N from file DATA header \"N\";",
       "Integer coefficients of dimension 3 or more"},
      {"Display INCOME(\"rich\");", "Set HOU has no listed element 'rich'"},
      {"Coefficient N; Formula N = SUM(c,COM: SUM(h,HOU: c = h, 1) > 0, 1);",
       "only with elements of its set"},
      {"Solve everything;", "Unknown statement 'Solve'"},
  };
  for (const auto& [statement, reason] : cases) {
    // Both parts must be in the same output: the right reason, and the place where the added
    // statement stands. The statement is printed on failure, as the cases share this one check.
    EXPECT_THAT(complaintAbout(statement),
                testing::AllOf(testing::HasSubstr(reason), testing::HasSubstr(".model:27:")))
        << statement;
  }
}

/// Brackets may hold a condition or a number, which shows only behind them.
TEST(Language, ReadsConditionsWithinConditions) {
  // Builds IF(condition, 1) with the opening repeated in front of "1 > 2" and the matching
  // brackets behind it. Two times "[" gives "IF([[1 > 2]], 1)". The last character of the opening
  // chooses the closing one; "- " ends with a space and gets none.
  const auto nested = [](std::string_view opening, int count) {
    std::string text = "Coefficient N; Formula N = IF(";
    for (int i = 0; i < count; ++i) text += opening;
    text += "1 > 2";
    for (int i = 0; i < count; ++i) text += opening.back() == '(' ? ")" : opening.back() == '[' ? "]" : "";
    return text + ", 1);";
  };
  // Sixty levels lie below the limit of 200 and must be read without complaint.
  EXPECT_EQ(complaintAbout(nested("not (", 60)), "nothing");
  // Far beyond the limit, the reader has to answer with a complaint instead of following the
  // nesting down. Signs count towards the same limit, although nothing closes them.
  for (const char* opening : {"(", "[", "- "})
    EXPECT_THAT(complaintAbout(nested(opening, 50'000)), testing::HasSubstr("More than 200 brackets"))
        << opening;
}

// Numbers given with @ are served first: E_b takes 1 and E_c takes 3. Equations without a number
// continue behind the highest one in the order of the text, so E_d gets 4 and E_a gets 5, and
// backsolves are numbered along with the rest. The gap at 2 is filled with a placeholder,
// "eliminated2".
TEST(Language, NumbersOfEquationsFollowTheHighest) {
  const Model model = read(R"(
Model small;
Variable a; Variable b; Variable c; Variable d;
Backsolve E_d d = a;
Equation E_a a - c = 0;
Backsolve E_b b = a @ 1;
Equation E_c c = 0 @ 3;)");
  std::vector<std::string> names;
  for (const Equation& one : model.equations) names.push_back(one.name);
  EXPECT_THAT(names, ElementsAre("E_b", "eliminated2", "E_c", "E_d", "E_a"));
  // The backsolves themselves stay in the order of the text, E_d before E_b, and point to their
  // equations by number.
  EXPECT_EQ(model.backsolves[0].equation, 4);
  EXPECT_EQ(model.backsolves[1].equation, 1);
}

// All is expected where the assignments surely cover the whole coefficient. ONE has its three
// elements named one by one. TWO lacks "c", EQUAL has 3 of 9 values on the diagonal, and ROW has 3
// of 9 in its first row, so naming each element of one index is not enough. MAYBE depends on a
// header that may be absent, which also counts as Some.
TEST(Language, KnowsWhichValuesAreThere) {
  const Model model = read(R"(
Model small;
Set ABC (a, b, c); Set B (b); Subset B is subset of ABC;
Coefficient (all,i,ABC) ONE(i); Formula ONE("a") = 1; Formula ONE("b") = 1; Formula ONE("c") = 1;
Coefficient (all,i,ABC) TWO(i); Formula TWO("a") = 1; Formula (all,i,B) TWO(i) = 1;
Coefficient (all,i,ABC)(all,j,ABC) EQUAL(i,j); Formula (all,i,ABC) EQUAL(i,i) = 1;
Coefficient (all,i,ABC)(all,j,ABC) ROW(i,j); Formula ROW("a","a") = 1; Formula ROW("a","b") = 1; Formula ROW("a","c") = 1;
File DATA;
Coefficient MAYBE; Read (ifheaderexists) MAYBE from file DATA header "MAYB";)");
  std::vector<Assigned> assigned;
  for (const CoefficientDeclaration& one : model.coefficients) assigned.push_back(one.assigned);
  EXPECT_THAT(assigned,
              ElementsAre(Assigned::All, Assigned::Some, Assigned::Some, Assigned::Some, Assigned::Some));
}

// An integer array with three dimensions may be written as a whole or one element at a time. A
// part of it is refused, even if a single index is left to run, as in the last line.
TEST(Language, LargeIntegerArraysAreWrittenWholeOrByElement) {
  // Ends in the middle of a Write statement, so that each check puts in just the thing to be
  // written.
  const std::string start =
                        shop +
                        "File (new) OUT; Coefficient (integer) (all,a,COM)(all,b,COM)(all,c,COM) N(a,b,c); "
                        "Formula (all,a,COM)(all,b,COM)(all,c,COM) N(a,b,c) = 1; Write ",
                    end = " to file OUT header \"N\";";
  EXPECT_NO_THROW(read(start + "N" + end));
  EXPECT_NO_THROW(read(start + "N(\"food\",\"food\",\"cloth\")" + end));
  EXPECT_THROW(read(start + "(all,c,COM) N(\"food\",\"food\",c)" + end), Failure);
}

// Ranges keep the width of their numbers: d08 - d10 gives d08, d09, d10, while e9 - e11 grows from
// one digit to two.
TEST(Language, SetsCanBeListedAndDerived) {
  const Model model = read(R"(
Model small;
Set CITY (a, c1 - c3, d08 - d10, e9 - e11);
Set SOUTH (c2, d09);
Subset SOUTH is subset of CITY;
Set NORTH = CITY - SOUTH;
Set ALLCITY = NORTH union SOUTH;
Set SHARED = CITY intersect SOUTH;)");
  EXPECT_THAT(model.sets[0].elements,
              ElementsAre("a", "c1", "c2", "c3", "d08", "d09", "d10", "e9", "e10", "e11"));
  // Pairs of set numbers, counted from 1 in order of declaration, the smaller set first. A
  // difference lies in its first set (3 in 1), both parts lie in their union (3 and 2 in 4), and
  // an intersection lies in both sets (5 in 1 and in 2). ALLCITY has the same elements as CITY,
  // yet no relation between the two is noted.
  std::vector<std::pair<int, int>> relations;
  for (const SubsetDeclaration& one : model.subsets) relations.emplace_back(one.small, one.big);
  EXPECT_THAT(relations, ElementsAre(std::pair(2, 1), std::pair(3, 1), std::pair(3, 4), std::pair(2, 4),
                                     std::pair(5, 1), std::pair(5, 2)));
}

// Three ways of lacking values when the equations are set up: a coefficient never assigned, a
// mapping never assigned that is used as an argument, and a coefficient whose formula runs with
// the reports, too late for an equation.
TEST(Language, EveryCoefficientOfAnEquationNeedsValues) {
  EXPECT_THAT(complaintAbout("Coefficient NEW; Equation E_z (all,c,COM) NEW*p(c) = 0;"),
              testing::HasSubstr("'NEW' never gets values"));
  EXPECT_THAT(complaintAbout("Mapping NEW from HOU to COM; Equation E_z (all,h,HOU) y(h) - p(NEW(h)) = 0;"),
              testing::HasSubstr("'NEW' never gets values"));
  EXPECT_THAT(
      complaintAbout("Coefficient (postsim) NEW; Formula NEW = 1; Equation E_z (all,c,COM) NEW*p(c) = 0;"),
      testing::HasSubstr("'NEW' never gets values before the reports"));
}

// Variables get their values in the simulation, so a set that is made for the reports afterwards
// can't give them their size.
TEST(Language, VariablesRunOverSetsOfTheSimulation) {
  EXPECT_THAT(complaintAbout("Set (postsim) LATE = COM; Variable (all,l,LATE) z(l);"),
              testing::HasSubstr("'z' runs over set 'LATE', which only the reports know"));
}

// LATE is declared behind the set that uses it. For an ordinary set this is refused, as a case
// above shows; a set of the reports may do it, since all ordinary sets are there by then.
TEST(Language, SetsOfTheReportsAreMadeAfterAllOthers) {
  EXPECT_EQ(complaintAbout("Set (postsim) BOTH = COM + LATE; Set LATE (salt);"), "nothing");
}

// The shop works out dy by E_dy from the solution of the other equations, so an equation of the
// system can't use it.
TEST(Language, EquationsHaveNoVariablesThatAreBacksolved) {
  EXPECT_THAT(complaintAbout("Equation E_z (all,h,HOU) y(h) - dy(h) = 0;"),
              testing::HasSubstr("tiny.model:27: 'dy' never gets values before this"));
}

// Shows what is written for the next run. TASTE never changes but shares file DATA with the
// updated SPEND and is written too, while KEPT comes from FIXED, where nothing is updated. SCALED
// must stay out: 5000 on file becomes 5 here, and if 5 were written, the next run would scale it
// to 0.005. FORCED stays out as well, since its value may come from another file for this run.
TEST(Language, UpdatedDataAreComplete) {
  const Model model = read(shop + R"(
Coefficient (all,c,COM) TASTE(c);
Read TASTE from file DATA header "TAST";
File FIXED;
Coefficient KEPT;
Read KEPT from file FIXED header "KEPT";
Coefficient (all,c,COM) PRICE(c);
Formula (initial) (all,c,COM) PRICE(c) = 1;
Update (all,c,COM) PRICE(c) = PRICE(c)*p(c)/100;
Coefficient (all,c,COM) RATE(c) # whose rest isn't on any file #;
Formula (initial) (all,c,COM) RATE(c) = 10;
Read RATE("food") from file DATA header "RATE";
Update (all,c,COM) RATE(c) = RATE(c)*p(c)/100;
Coefficient (all,c,COM) SIZE(c);
Formula (initial) (all,c,COM) SIZE(c) = 10;
Read (all,c,COM) SIZE(c) from file DATA header "SIZE";
Read SIZE("food") from file DATA header "FOOD";
Update (all,c,COM) SIZE(c) = SIZE(c)*p(c)/100;
Coefficient SCALED # which the next run scales too #;
Read SCALED from file DATA header "SCAL";
Formula (initial) SCALED = SCALED/1000;
Coefficient (all,c,COM) SHARED(c) # whose rest follows what is read #;
Read SHARED("food") from file DATA header "SHRD";
Formula (initial) SHARED("cloth") = 1 - SHARED("food");
Coefficient FORCED # which another file may change for one run #;
Read FORCED from file DATA header "FORC";
Read (ifheaderexists) FORCED from file FIXED header "FORC";)");
  std::vector<std::string> stage;
  for (const Statement& one : model.updates) {
    const bool isUpdate = one.kind == Statement::Kind::Update;
    stage.push_back((isUpdate ? "update " : "write ") + numbered(model.coefficients, one.number).name +
                    (isUpdate ? "" : " " + one.place.header));
  }
  // Statements are grouped by coefficient in order of declaration, the update before the writes. A
  // coefficient without a header for its whole array gets one made from its number: PRICE is the
  // sixth, hence C006. RATE was read in part, so it is written whole as C007 and in part under
  // RATE. SIZE was read whole under its own header and needs no new one.
  EXPECT_THAT(stage, ElementsAre("update SPEND", "write SPEND SPND", "write TASTE TAST", "update PRICE",
                                 "write PRICE C006", "update RATE", "write RATE C007", "write RATE RATE",
                                 "update SIZE", "write SIZE SIZE", "write SIZE FOOD", "write SHARED C010"));
}

TEST(Scanner, TellsWordsApart) {
  // Writes each word as a letter for its kind, its text and a bar. A complaint ends the scan, and
  // its message follows the words found before it, so one string shows both.
  const auto words = [](std::string_view text, Dialect dialect) {
    std::string result;
    Scanner scanner(text, dialect);
    try {
      for (Token token = scanner.next(); token.kind != Token::Kind::End; token = scanner.next()) {
        // The letter is picked by the numeric value of the kind. If kinds are added or reordered,
        // this string has to change with them.
        result += "ondrqi$"[static_cast<int>(token.kind)] + token.text + "|";
      }
    } catch (const Complaint& complaint) {
      result += complaint.message;
    }
    return result;
  };
  // The same text can differ by dialect: 1.5E3 is one number in a model, but 1.5 and the name E3
  // in a command file, and a remark after "!" is skipped in the first and refused in the second.
  // Operators come out in one spelling whatever was typed, so "<=" gives LE and "anD" gives and.
  // An empty string in quotes is still a word.
  const std::tuple<const char*, Dialect, const char*> cases[]{
      {"x<=1 <>y anD(", Dialect::CommandFile, "nx|oLE|d1|oNE|ny|oanD|o(|"},
      {"1.5E3 12abc", Dialect::CommandFile, "r1.5|nE3|n12abc|"},
      {"1.5E3 2e-9 .5", Dialect::Model, "r1.5E3|r2e-9|r.5|"},
      {"a ! remark\nb", Dialect::Model, "na|nb|"},
      {"a ! remark", Dialect::CommandFile,
       "na| Kelmar-like comments are not allowed in \"extra\" statements."},
      {"1.2.3", Dialect::CommandFile, " Two decimal points."},
      {"abc.def", Dialect::CommandFile, "nabc| Not a real number. (No digit before or after dot.)"},
      {"\"\" #a label# $pos", Dialect::CommandFile, "q|ia label|$$POS|"},
      {"$x", Dialect::CommandFile, " Unexpected word."},
      {"\"open", Dialect::CommandFile, " Expected '\"'.\n  [At most 80 characters can stand before it.]"},
  };
  for (const auto& [text, dialect, expected] : cases) EXPECT_EQ(words(text, dialect), expected) << text;
}

}  // namespace
