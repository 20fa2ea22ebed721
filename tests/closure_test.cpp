// What a Command file says of the closure and the shocks of a small model.

#include "closure/closure.h"

#include <gmock/gmock.h>

#include <limits>
#include <sstream>

#include "closure/retained.h"
#include "closure/shock_shares.h"
#include "harfile/header_array.h"
#include "results/subtotals.h"
#include "support/settings.h"
#include "trade_economy.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Turns a closure into one line of text, so that a case can state its expected result as a string.
// Variables come in the order of the registry, not of the statements: "t(MADE) x(\"food\", SRC) f"
// is shown as "x: 1 4, t: 2 3, f: 1".
class ClosureTest : public TradeEconomy {
 protected:
  /// The exogenous components as text: "t: 1 2 3, y: 1".
  static std::string shown(const Selection& chosen) {
    std::string text;
    // 0 stands for no variable yet, which works because variable numbers begin at 1. It also keeps
    // the comma away from the first name.
    int last = 0;
    chosen.forEach([&](int v, int c) {
      if (v != last) text += (last ? ", " : "") + rxinc1::vcnam(v) + ":";
      last = v;
      text += ' ' + std::to_string(c);
    });
    return text;
  }
  // Gives either the failure code or the closure, so one comparison covers both outcomes. What the
  // user was shown stays in told until the next run.
  std::string closure(const std::string& commandFile) {
    const std::string code = with(commandFile, kgen);
    return code.empty() ? shown(closure::exogenous) : code;
  }
};

constexpr const char* standard = "exogenous t delB f ; rest endogenous ;\n";

TEST_F(ClosureTest, FollowsTheStatementsInTheirOrder) {
  // Component 1 is zero, 2 negative and 3 positive, so "nonzero" picks 2 and 3 while "positive"
  // picks 3 alone.
  std::ofstream("signs.txt") << "3 real row_order ;\n0 -1 2\n";
  // The rows are 0 1 0 and 0 0 5. Taken with the first index fastest they give 0 0 1 0 0 5, so the
  // nonzero values meet components 3 and 6 of x, although x itself is 3 by 2.
  std::ofstream("values.txt") << "2 3 real row_order ;\n0 1 0\n0 0 5\n";
  struct Case {
    const char *statements, *exogenous;
  };
  // A later statement amends an earlier one, but "rest" covers what is left over at the end,
  // wherever it stands: in the second case it precedes the list of endogenous variables.
  // Components count with the first argument fastest, so x("food", SRC) is 1 for "dom" and 1 + 3 =
  // 4 for "imp". A swap exchanges the status of both sides, here of t 1 and p 1.
  for (const Case& one : std::initializer_list<Case>{
           {standard, "t: 1 2 3, delB: 1, f: 1"},
           {"rest exogenous ; endogenous x p y ;", "t: 1 2 3, delB: 1, f: 1"},
           {"exogenous t 1-2,3 delB 1 f ; rest endogenous ;", "t: 1 2 3, delB: 1, f: 1"},
           {"exog TAX f delB; rest endogenous ;", "E-Unknown variable"},
           {"exogenous p delB f ; rest endogenous ; ", "p: 1 2 3, delB: 1, f: 1"},
           {"exogenous t(MADE) x(\"food\", SRC) f ; rest endogenous ;", "x: 1 4, t: 2 3, f: 1"},
           {"exogenous t(\"food\") , t(MADE) ,delB f ; rest endogenous ;", "t: 1 2 3, delB: 1, f: 1"},
           {"exogenous t f delB; rest endogenous ; swap t(\"food\") = p 1 ;", "p: 1, t: 2 3, delB: 1, f: 1"},
           {"exogenous t f delB; rest endogenous ; endogenous t 2 ; exogenous y ;",
            "t: 1 3, y: 1, delB: 1, f: 1"},
           {"exogenous p = nonzero value on file signs.txt ; exogenous t = positive value on file signs.txt "
            ";exogenous f delB ; rest endogenous ;",
            "p: 2 3, t: 3, delB: 1, f: 1"},
           {"exogenous x = nonzero value on file values.txt ; exogenous t ; rest endogenous ;",
            "x: 3 6, t: 1 2 3"}}) {
    // The messages are added to the output because a mismatch is often a failure code, which says
    // little by itself.
    EXPECT_EQ(closure(one.statements), one.exogenous) << one.statements << told;
  }
}

TEST_F(ClosureTest, ExplainsMistakes) {
  struct Case {
    const char *statements, *code, *told;
  };
  // The first cases miss the required 5 exogenous components by one: t and f give 4, and t, f,
  // delB and y give 6. A statement appears twice where two parts of its message are checked. The
  // range 0-2147483647 reaches up to the largest 32-bit integer and must be refused for its start,
  // without counting through it. Set arguments fail at different stages: bad syntax, an unknown
  // name, a set that is no subset of COM, or the wrong number of arguments.
  for (const Case& one : std::initializer_list<Case>{
           {"exogenous t f ; rest endogenous ;", "E - Error in batch mode", "You require 1 more exogenous."},
           {"exogenous t f delB y ; rest endogenous ;", "E - Error in batch mode",
            "You require 1 more endogenous."},
           {"exogenous t f delB y ; rest endogenous ;", "E - Error in batch mode",
            "! SCALARS (ie MACROS)\n ! 1 equations\n ! 0 variables with ALL components endogenous\n  ?? "
            "Possible"},
           {"exogenous t f delB ;", "E-not all variables specified exogenous or endogenous",
            "rest endogenous"},
           {"exogenous t t 2 ;", "E-NOTNEW > 0 after CHAI1V called.", "more than once"},
           {"exogenous t 4 ;", "E-Unexpected input in non-recovery mode",
            "Variable 't' only has 3 components"},
           {"exogenous t 0-2147483647 ;", "E-Unexpected input in non-recovery mode",
            "number 0 chosen is out of range"},
           {"exogenous t 3-1 ;", "E- can not find components.", "M is less than or equal to N"},
           {"exogenous t 1,,2 ;", "E- can not find components.", "Expecting an integer"},
           {"exogenous t 1 2 1 ;", "E- can not find components.", "Number 1 is duplicated"},
           {"exogenous (COM) ;", "E-No variable name before '('", ""},
           {"exogenous t(COM,\"a) ;", "E-Error reading set arguments", "must begin and end with"},
           {"exogenous t(CON,WOM) ;", "E-Error reading set arguments", "Unknown set name 'CON'"},
           {"exogenous t(CON,WOM) ;", "E-Error reading set arguments", "Unknown set name 'WOM'"},
           {"exogenous t(COM COM) ;", "E-Error reading set arguments", "Expected ',' or ')'"},
           {"exogenous t(SRC) ;", "E-Unexpected input in non-recovery mode",
            "not a subset of the required set 'COM'"},
           {"exogenous t(\"dom\") ;", "E-Unexpected input in non-recovery mode",
            " exogenous t(\"dom\") ;\n            ?\n"},
           {"exogenous t(\"dom\") ;", "E-Unexpected input in non-recovery mode", "'\"dom\"'"},
           {"exogenous x(COM) ;", "E-Unexpected input in non-recovery mode", "Expected 2 arguments"},
           {"swap t = f ;", "E-Swap failed", "not compatible"},
           {"swap t 1 = f ;", "E-Swap failed", "has not been specified as exogenous"},
           {"exogenous f ; rest endogenous ; swap t 1 = y ;", "E-Swap failed",
            "SAME exogenous/endogenous type"},
           {"exogenous t 1 ; rest endogenous ; swap t = p ;", "E-Swap failed", "First is exogenous while"},
           {"exogenous t = big value on file a ;", "E-Expected zero/nonzero etc", "found 'big'"},
       }) {
    EXPECT_EQ(closure(one.statements), one.code) << one.statements << told;
    // An empty expected text is found in any message, so those cases check the code alone.
    EXPECT_THAT(told, HasSubstr(one.told)) << one.statements;
  }
}

// Each run after the first starts from the file first.en4, so the steps depend on the saving run
// and on their order.
TEST_F(ClosureTest, IsSavedAndTakenUpAgain) {
  // x 2, the three components of t and f make up the 5 that are needed; an incomplete closure
  // would not get as far as being saved.
  closure("exogenous t f ; exogenous x 2 ; rest endogenous ; save environment file first.en4 ;");
  const std::string saved = "x: 2, t: 1 2 3, f: 1";
  EXPECT_TRUE(std::filesystem::exists("first.en4")) << told;
  // The name is accepted with and without its ending, quoted or not; the three ways of loading
  // must all give the saved closure.
  EXPECT_EQ(closure("use environment file \"first\" ;"), saved) << told;
  EXPECT_EQ(closure("take closure from environment file first.en4 ;"), saved);
  EXPECT_EQ(closure("modify closure from environment file first ; rest exogenous ;"), saved);
  EXPECT_TRUE(isGiven("rest"));  // so that the user is told that it makes no difference
  // After "modify", statements may change the loaded closure: the swap frees x 2 and fixes delB,
  // which keeps the count at 5. Naming t again is no error, although it is exogenous already.
  EXPECT_EQ(closure("modify closure from environment file first ; swap x 2 = delB ; exogenous t ;"),
            "t: 1 2 3, delB: 1, f: 1");
  // A closure that is taken over whole leaves no room for further statements about it, in contrast
  // to "modify" above.
  EXPECT_EQ(closure("take closure from environment file first ; exogenous y ;"),
            "E-Error in command file input");
  EXPECT_EQ(closure("use environment file first ; modify closure from environment file first ; exogenous y;"),
            "E-Error in command file input");
  EXPECT_THAT(told, HasSubstr("'use environment file' cannot be used with 'modify closure from'"));
  EXPECT_EQ(closure("use environment file ;"), "E-Error in command file input");
  // The file that is being modified may not be overwritten by the result, even when both names are
  // given without the ending.
  EXPECT_EQ(closure("modify closure from environment file first ; save environment file first ;"),
            "E-Modify/Save Environment file must not have same name");
  // The registry is altered so that it no longer fits the file, as if the model had changed since
  // the closure was saved. t now has 4 components instead of 3.
  ++rxinc1::ncp(t);
  EXPECT_EQ(closure("use environment file first ;"), "E - Error in batch mode");
  EXPECT_THAT(told, HasSubstr("variable 't'\n  has length 4"));
  // The length is put back first, so that the next refusal can come from the name alone.
  --rxinc1::ncp(t);
  rxinc1::vcnam(f) = "fp";
  EXPECT_EQ(closure("use environment file first ;"), "E - Error in batch mode");
  EXPECT_THAT(told, HasSubstr("has name 'fp'"));
}

TEST_F(ClosureTest, IsDescribedInTextFiles) {
  // Component lists are added and taken away in turn: x goes from 2 3 5 to 2 3, back to 2 3 5 and
  // ends at 5. With t and f that makes 5 exogenous components again, and x has to appear in the
  // file with 5 alone.
  closure(
      "exogenous t f ; exogenous x 2 3 5 ; endogenous x 5 ; exogenous x 5 ; endogenous x 2 3 ; rest "
      "endogenous ;svi file = sets.txt ; closure information file = closure.txt ;");
  // The fragments are compared with their exact column widths and line breaks, since other
  // programs may read such a file by position. Their order relative to each other is not checked.
  EXPECT_THAT(contentOf("closure.txt"),
              AllOf(HasSubstr("#SETS\n    4\n    1 COM              3  k\nfood        \n"),
                    HasSubstr("#VARIABLES\n         7\n    1 x                        6     2 xdemand\n    1 "
                              "   2\n        1\n        5        5\n        0        0\n"),
                    HasSubstr("    3 t                        3     1 Xtax\n    1\n    4 y"),
                    HasSubstr("#VCSTAT\nccccccb\n#VCTP\nppppcpp\n#SUBSETS\n     1\n     1     3     "
                              "1\n#NCVARIABLES\n    0\n")));
  // Here the line with the two set numbers of x is followed directly by p; the component ranges
  // that closure.txt has in between are absent.
  EXPECT_THAT(contentOf("sets.txt"),
              HasSubstr("    1 x                        6     2 ?demand\n    1    2\n    2 p"));
}

// Shocks

class ShockTest : public ClosureTest {
 protected:
  /// The shocks that statements give, or the code of their failure.
  std::string shocks(const std::string& statements, const char* chosen = standard) {
    // Closure and shocks stand in one command file, and enini runs before kgshk because a shock is
    // judged by whether its component is exogenous.
    const std::string code = with(chosen + statements, [] {
      enini();
      kgshk();
    });
    // After a failure closure::shocks is not looked at, as it may be half filled.
    if (!code.empty()) return code;
    std::ostringstream text;
    // Each shock is followed by a blank, also the last, so the expected texts end with one. The
    // stream prints six significant digits, which turns 1.666666... into 1.66667.
    for (const Shock& one : closure::shocks)
      text << rxinc1::vcnam(one.variable) << one.component << '=' << one.value << ' ';
    return text.str();
  }
};

// The expected text shows what is stored after conversion: percentages for most variables,
// absolute changes for delB.
TEST_F(ShockTest, ComeFromEveryKindOfStatement) {
  har::Writer file("taxes.har");
  file.matrix("ONES", "", {1, 2, 3});
  // The values 1 to 6 run with the commodity fastest, so "dom" holds 1 2 3 and "imp" holds 4 5 6;
  // the slice case must find the latter.
  har::Header header{.name = "WIDE",
                     .type = har::Type::LabelledReals,
                     .sizes = extentsOf(3, 2),
                     .rank = 2,
                     .coefficient = "A"};
  header.arguments = {{"COM", har::Argument::Kind::Known, {"food", "tools", "cars"}},
                      {"SRC", har::Argument::Kind::Known, {"dom", "imp"}}};
  file.reals(header, {1, 2, 3, 4, 5, 6});
  // The files must be closed before the cases run, since they are read back from disk.
  file.close();
  // A second file has the same header name with another value. The case that reads both shows that
  // f gets 4 from this file and not 1 from the first.
  har::Writer more("more.har");
  more.matrix("ONES", "", {4});
  more.close();
  std::ofstream("taxes.txt") << "3 real row_order ;\n7 8 9\n";
  // Only part of t and x is exogenous here. A plain list then needs one value per exogenous
  // component, while "select from" takes an array for the whole variable and picks: 7 8 9 gives
  // t2=8.
  constexpr const char* partly = "exogenous t 2 x 1 2 delB f ; rest endogenous ;\n";
  struct Case {
    const char *statements, *shocks;
    const char* chosen = standard;
  };
  // Single zeros are left out, but a statement with nothing except zeros keeps them. Percentages
  // compound: 2 and 3 give 1.02 * 1.03 = 1.0506, so 5.06, whereas changes add up to 2 + 3 = 5. A
  // "tshock" states the total and overrides the plain shock. Levels are converted from the base:
  // 100 to 110 is 10 per cent, and delB from 50 to 60 is a change of 10. For "achange", 200 grows
  // by 10 per cent to 220, then by 11 to 231, which is 15.5 per cent. For "rate%", 1.22 / 1.20
  // gives 1.66667.
  for (const Case& one : std::initializer_list<Case>{
           {"shock t = 1 0 3 ; shock f = 5 ;", "t1=1 t3=3 f1=5 "},
           {"shock t = 2*1.5 3 ;", "t1=1.5 t2=1.5 t3=3 "},
           {"shock t = uniform 4 ;", "t1=4 t2=4 t3=4 "},
           {"shock t 1 3 = 1 2 ;", "t1=1 t3=2 "},
           {"shock t(MADE) = uniform 2 ;", "t2=2 t3=2 "},
           {"shock t = file taxes.txt ;", "t1=7 t2=8 t3=9 "},
           {"shock t = file taxes.har header \"ONES\" ;", "t1=1 t2=2 t3=3 "},
           {"shock t = file taxes.har header \"ONES\" ; shock f = file more.har header \"ONES\" ;",
            "t1=1 t2=2 t3=3 f1=4 "},
           {"shock t = file taxes.har header\"WIDE\" slice \"imp\" ;", "t1=4 t2=5 t3=6 "},
           {"shock t = select from file taxes.txt ;", "t2=8 ", partly},
           {"shock x = select from file taxes.har header \"WIDE\" ;", "x1=1 x2=2 ", partly},
           {"shock t = 5 ;", "t2=5 ", partly},
           {"shock t = coefficient PRICE ;", "t1=100 t2=200 t3=300 "},
           {"shock t = coefficient RISE ;", "t1=2 t2=4 t3=6 "},
           {"shock t(MADE) = coefficient USE(MADE,\"dom\") ;", "t2=21 t3=31 "},
           {"shock t = select from coefficient USE(COM,\"imp\") ;", "t2=22 ", partly},
           {"shock t(MADE) = select from coefficient RISE ;", "t2=4 t3=6 "},
           {"ashock t 2 = 3 ; shock t 2 = 2 ; shock delB = 2 ; ashock delB = 3 ;", "t2=5.06 delB1=5 "},
           {"tshock t = uniform 4 ; shock t 2 = 2 ; ashock f = 1 ;", "t1=4 t2=4 t3=4 f1=1 "},
           {"shock t = 0 0 0 ;", "t1=0 t2=0 t3=0 "},
           // From levels 100, 200 and 300, and 50.
           {"final_level p = 110 200 330 ; final_level delB = 60 ;", "p1=10 p3=10 delB1=10 ",
            "exogenous p delB f ; rest endogenous ;"},
           {"change p 1 = 5 ; change delB = 5 ;", "p1=5 delB1=5 ", "exogenous p delB f ; rest endogenous ;"},
           {"percent_change p 1 = 5 ; percent_change delB = 10 ;", "p1=5 delB1=5 ",
            "exogenous p delB f ; rest endogenous ;"},
           {"shock p 2 = 10 ; achange p 2 = 11 ;", "p2=15.5 ", "exogenous p delB f ; rest endogenous ;"},
           {"shock p 1 = 10 ; tfinal_level p 1 = 130 ;", "p1=30 ", "exogenous p delB f ; rest endogenous ;"},
           {"shock t 2 = rate% 10 ;", "t2=1.66667 "},  // 20 per cent become 22
       }) {
    EXPECT_EQ(shocks(one.statements, one.chosen), one.shocks) << one.statements << told;
  }
}

TEST_F(ShockTest, StartFromLevelsOfAnySign) {
  constexpr const char* prices = "exogenous p delB f ; rest endogenous ;\n";
  // The pointer leads into the stored values themselves, so the assignments below change the
  // levels from which the following runs start.
  float* const price = ssctp(2).reals();
  price[0] = 0;
  price[1] = -200;
  // Staying at level 0 needs no shock, so p1 is absent. From -200 to -220 is 10 per cent because
  // the ratio 1.1 counts, not the sign, and 300 to 330 is 10 per cent as well.
  EXPECT_EQ(shocks("final_level p = 0 -220 330 ;", prices), "p2=10 p3=10 ") << told;
  // p 1 starts at 0, and no percentage leads from there to 1.
  EXPECT_EQ(shocks("change p 1 = 1 ;", prices), "E-CHANGE not possible via %-change shock");
  ssctp(4).reals()[0] = 0;  // a tax of 100 per cent
  EXPECT_EQ(shocks("shock t 1 = rate% -10 ;"), "E-Pre-sim value must be positive for Rate%");
}

TEST_F(ShockTest, AreRefusedWithAReason) {
  // Two values, although t has three components.
  std::ofstream("taxes.txt") << "2 real row_order ;\n7 8\n";
  har::Writer file("taxes.har");
  // FLIP has the six values that x needs, but as 2 by 3 instead of 3 by 2. For a header array with
  // "select from", the shape has to agree and not just the count.
  file.matrix("FLIP", "", {1, 2, 3, 4, 5, 6}, 2, 3);
  file.texts("NAME", "", {"food", "tools"}, 12);
  file.matrix("GAPS", "", {1, std::numeric_limits<float>::quiet_NaN(), 3});
  // The bad value comes second. With "shock t 2 3" it belongs to component 3, so the message must
  // name t(cars) and not the element at position 2.
  file.matrix("PAIR", "", {1, -std::numeric_limits<float>::infinity()});
  file.close();
  struct Case {
    const char *statements, *code, *told;
    const char* chosen = standard;
  };
  // 1000000000*2 must be refused from its repeat count, without storing that many values. A
  // component may be shocked once by "shock" and once more by either "ashock" or "tshock", but not
  // by both and not twice by the same one. A coefficient has to range over the same set as the
  // shocked part: t(MADE) does not go with PRICE over COM unless "select from" is used.
  for (const Case& one : std::initializer_list<Case>{
           {"", "E-No shock statements", "At least one shock must be specified"},
           {"shock p = uniform 1 ;", "E-Unexpected input in non-recovery mode",
            "Hence none can be chosen to be shocked.\n  [A \"swap\" can make it exogenous"},
           {"shock x 1 3 = 1 1 ;", "E-Unexpected input in non-recovery mode",
            "it cannot be chosen to be shocked.\n  [A \"swap\" can",
            "exogenous t 2 x 1 2 delB f ; rest endogenous ;\n"},
           {"shock t = 1 2 ;", "E-Too few shock values", "found only 2"},
           {"shock t = 1000000000*2 ;", "E-Too many shock values", "found at least 1000000000"},
           {"shock t = 1 two 3 ;", "E-problem converting string to real(s) in shock command [2]", "\"two\""},
           {"shock t = uniform 1 2 ;", "E-Error in command file input", "Expected ';' but found '2'"},
           {"shock t 3 1 = 1 2 ;", "E-Component numbers not in increasing order", ""},
           {"shock t = file taxes.txt ;", "E-Error reading shocks", "Expected 3 values"},
           {"shock t = file taxes.har header \"FLIP\" ;", "E-Error reading shocks", "but found 6"},
           {"shock t = file taxes.har header \"NAME\" ;", "E-Unexpected data type", "real"},
           {"shock t 2 3 = file taxes.har header \"PAIR\" ;", "E-Error reading shocks", "for t(cars)"},
           {"shock t = select from file taxes.har header \"GAPS\" ;", "E-Error reading shocks",
            "The value for t(tools) at header \"GAPS\" on file \"taxes.har\" is NaN."},
           {"shock x = select from file taxes.har header \"FLIP\" ;", "E-Error reading shocks",
            "Expecting data of size 3x2 but found\n   size 2x3", "exogenous t x 1 f ; rest endogenous ;"},
           {"shock t 1 ; ", "E-Error in command file input", "Expected '='"},
           {"shock t = uniform 1 ; shock t 1 = 2 ;", "E-NOTNEW > 0 after CHAI1V called.", "more than once"},
           {"ashock t 1 = 2 ; ashock t 1 = 3 ;", "E-NOTNEW > 0 after CHAI1V called (ashock case)", ""},
           {"ashock t 1 = 2 ; tshock t 1 = 3 ;", "E-NOTNEW > 0 after CHAI1V called (tshock case)", ""},
           {"ashock t = rate% 2 ;", "E-Rate% only allowed in shock statements", ""},
           {"shock delB = rate% 2 ;", "E-Change variables not allowed with Rate%", ""},
           {"final_level f = 2 ;", "E-Values of coeff not available",
            "\"final_level\" statement is not allowed"},
           {"shock t = coefficient PRIZE ;", "E-Not a coeff", "\"PRIZE\" is not a Coefficient"},
           {"shock t = coefficient USE ;", "E-Var and coeff args do not match", "Expect 1 arguments"},
           {"shock t(MADE) = coefficient USE(MADE) ;", "E-Wrong number of arguments for coeff",
            "[The statement begins in line 2 of 'run.cmf'.]\n    Coefficient \"USE\" should have 2 "
            "arguments"},
           {"shock t(MADE) = coefficient PRICE ;", "E-Var and coeff args do not match",
            "argument number 1, \"COM\", of \"PRICE\""},
           {"shock t(MADE) = coefficient USE(\"food\",SRC) ;", "E-Var and coeff args do not match",
            "argument number 2, \"SRC\", of \"USE\""},
           {"shock t 1 2 = coefficient PRICE ;", "E-Var comp numbers not allowed with shock from coeff", ""},
       }) {
    EXPECT_EQ(shocks(one.statements, one.chosen), one.code) << one.statements << told;
    EXPECT_THAT(told, HasSubstr(one.told)) << one.statements;
  }
}

/// As the variable that closes the gaps of complementarities.
TEST_F(ShockTest, AddNothingToAChangeThatEveryPassAppliesWhole) {
  // The type is changed in the registry and holds for both runs below.
  rxinc1::vctp(f) = Measure::Latest;
  EXPECT_EQ(shocks("shock f = 1 ; ashock f = 1 ;"), "E-Invalid ashock statement");
  // A total simply replaces the first value, so it remains possible where an addition is refused.
  EXPECT_EQ(shocks("shock f = 1 ; tshock f = 2 ;"), "f1=2 ");
}

TEST_F(ShockTest, ShowTheWrongStatementWithAMarkUnderTheWrongWord) {
  std::ofstream("two.txt") << "2 real row_order ;\n7 8\n";
  std::ofstream("three.txt") << "3 real row_order ;\n7 8 x\n";
  har::Writer file("taxes.har");
  file.matrix("FLIP", "", {1, 2, 3, 4, 5, 6}, 2, 3);
  // The infinite value is the second of three, so the array has the right size for t and fails by
  // its content.
  file.matrix("GAPS", "", {1, std::numeric_limits<float>::infinity(), 3});
  file.close();
  // w exists but cannot be named in this state, so the mark has to fall under a known name as well
  // as under an unknown one.
  rxinc1::vcstat(w) = Status::Substituted;
  struct Case {
    std::string statement, marked;
  };
  // The second text is what stands in the statement from the column of the mark onward. A wrong
  // element or set is marked at the variable, as in "t(", but a syntax error at the word itself.
  // Where values are missing, the mark is under the ";" that came too early. An empty text accepts
  // any column, so that case checks the failure and the line number.
  for (const Case& one : std::initializer_list<Case>{
           // Closure
           {"exogenous t 1 4", "4"},
           {"exogenous t 3-1", "1"},
           {"exogenous t 1-3 2", "2"},
           {"exogenous t 1 1", "1"},
           {"exogenous t 1,,2", ",2"},
           {"exogenous t 1-", ""},
           {"exogenous nobody", "nobody"},
           {"exogenous x y nobody 3", "nobody"},
           {"exogenous t(food)", "food)"},
           {"exogenous t(\"food)", "\"food)"},
           {"exogenous t(\"fool\")", "t("},
           {"exogenous x(COM,SRC", ";"},
           {"exogenous t(SRC)", "t("},
           {"exogenous t (COM)", "(COM)"},
           {"exogenous t(COM),nobody", "nobody"},
           {"exogenous t t 2", "t 2"},
           {"exogenous w", "w"},
           {"exogenous t = odd value on file two.txt", "odd"},
           {"exogenous t = zero value on file none.txt", "none.txt"},
           {"exogenous t = zero value on file two.txt", "two.txt"},
           {"exogenous t = zero value on file three.txt", "three.txt"},
           {"exogenous t = zero value on file taxes.har", "taxes.har"},
           {"exogenous t = zero value on file taxes.har header FLIP", "FLIP"},
           {"exogenous t = zero value on file taxes.har slice \"FLIP\"", "slice"},
           {"exogenous t = zero value on file taxes.har header \"GAPS\"", "taxes.har"},
           {"swap f = y 7", "7"},
           {"swap f = w", "w"},
           {"swap f = delB", "delB"},
           {"swap f = x", "x"},
           // Shocks
           {"shock t 2 1 = 1 2", "t"},
           {"shock t 5 = 1", "5"},
           {"shock p = 1 2 3", "p"},
           {"shock w = 1", "w"},
           {"shock t = 1 b 3", "b"},
           {"shock t = uniform b", "b"},
           {"shock t = 1 2 3 4", "4"},
           {"shock t = 1 2", ";"},
           {"shock t = file none.txt", "none.txt"},
           {"shock t = file two.txt", "two.txt"},
           {"shock t = file three.txt", "three.txt"},
           {"shock t = file taxes.har", "taxes.har"},
           {"shock t = file none.har header \"FLIP\"", "none.har"},
           {"shock t = file taxes.har header \"FLOP\"", "taxes.har"},
           {"shock t = file taxes.har header \"FLIP\" slice \"dom\"", "taxes.har"},
           {"shock t = file taxes.har header FLIP", "FLIP"},
           {"shock t = coefficient PRIZE", "PRIZE"},
           {"final_level f = 2", "f"},
           {"shock delB = rate% 2", "delB"},
           {"tfinal_level f = 2", "f"},
           {"shock t 1 = -100", "t"},  // Gragg's method would start its last pass at a level of zero
           // Lists
           {"subtotal t", ";"},
           {"subtotal t(food) = all", "food)"},
           {"subtotal p = prices", "p"},
           {"subtotal %most = all", "%most"},
           {"subtotal (COM = all", "= all"},
           {"subtotal (CON) = all", "CON)"},
           {"subtotal %none = all", "%none"},
           {"cumulatively-retained endogenous p nobody", "nobody"},
           {"cumulatively-retained endogenous t", "t"},
       }) {
    const bool isFirst = one.statement.starts_with("exogenous");
    // The last line supplies a shock, so that cases without one are not refused for having none.
    // The steps run in turn and the first failure ends them: closure and shocks, then the limits
    // of the method, subtotals and the retained variables.
    const std::string code =
        with((isFirst ? "cpu = yes ;\n" : standard) + one.statement + " ;\nshock delB = 1 ;\n", [] {
          enini();
          kgshk();
          // With 2 steps in one subinterval, this is what rejects the case with a shock of -100.
          refuseImpossibleShocks({2}, 1, Method::Gragg);
          uxuist();
          // The candidates are the components outside the exogenous ones, so naming t is refused
          // even though the variable exists.
          const Candidates endogenous{closure::exogenous.others(), "endogenous"};
          cmchss("cumulatively-retained endogenous", endogenous, endogenous.components);
        });
    EXPECT_NE(code, "") << one.statement;
    // The line above that of the mark shows the statement.
    const std::size_t mark = told.rfind('?', told.find("%% S")), line = told.rfind('\n', mark),
                      shown = told.rfind('\n', line - 1);
    EXPECT_EQ(told.substr(shown + mark - line, one.marked.size()), one.marked) << told;
    EXPECT_THAT(told, HasSubstr("in line 2 of")) << one.statement;
    if (one.statement.starts_with("subtotal")) {
      // The advice to swap belongs to shocks on endogenous components; a refused subtotal must not
      // repeat it.
      EXPECT_THAT(told, testing::Not(HasSubstr("\"swap\""))) << one.statement;
    }
  }
}

TEST_F(ShockTest, MaySayThatNothingIsExogenous) {
  constexpr const char* accepted = "statements to shock variable with none exogenous are ok = yes ; ";
  // No component of p is exogenous, so "select from" picks nothing out of the three values and f
  // keeps the single shock.
  EXPECT_EQ(shocks(std::string(accepted) + "shock f = 1 ; shock p = select from 1 2 3 ;"), "f1=1 ");
  // The permission does not cover a plain list: it offers three values where none can be used.
  EXPECT_EQ(shocks(std::string(accepted) + "shock p = 1 2 3 ;"), "E-Invalid shock statement");
}

TEST_F(ShockTest, VariablesOverEmptySetsCanBeNamed) {
  // The status is set so that the closure may name w; the length of 0 then leaves the count of
  // exogenous components at 5.
  rxinc1::vcstat(w) = Status::System;
  rxinc1::ncp(w) = 0;
  constexpr const char* chosen = "exogenous t delB f w ; rest endogenous ;\n";
  // The refusal concerns the statement and not the file none.txt, which this test does not create.
  EXPECT_EQ(shocks("shock f = 1 ; tshock w = file none.txt ;", chosen), "E-Invalid shock statement");
  EXPECT_EQ(shocks("shock f = 1 ;", chosen), "f1=1 ") << told;
}

TEST_F(ShockTest, NeedCoefficientsOnlyWhenTheyNameThem) {
  const auto need = [&](const char* statements) {
    // The result is set inside the run. The expected empty code shows that the run succeeded, so
    // that false is an answer and not just the initial value.
    bool result = false;
    EXPECT_EQ(with(statements, [&result] { result = shocksNeedCoefficients(); }), "");
    return result;
  };
  // Here "coefficient" is the name of a variable and of a file, and must not be mistaken for the
  // keyword.
  EXPECT_FALSE(need("shock coefficient = 5 ; shock t = file coefficient ;"));
  EXPECT_TRUE(need("shock t = select from COEFFICIENT A ;"));
  // No coefficient is named in this statement or the next, but rates and changes are converted
  // from base levels, which come from coefficients.
  EXPECT_TRUE(need("shock t = Rate% 5 ;"));
  EXPECT_TRUE(need("tchange t = 5 ;"));
}

TEST_F(ShockTest, AreAppliedInPartsThatMakeUpTheWhole) {
  // The four numbers are where the subinterval begins, its length, the pass and the number of
  // passes. By default the level moves in equal absolute parts: 5 takes it from 1 to 1.05, and the
  // second pass needs 5 / 1.05 = 4.7619 per cent.
  EXPECT_FLOAT_EQ(passShare(Measure::Percent, 10, {0, 1, 1, 2}), 5);
  EXPECT_FLOAT_EQ(passShare(Measure::Percent, 10, {0, 1, 2, 2}), 4.7619047F);  // 1.05 * 1.047619 = 1.1
  // Half of the shock has been applied before this subinterval begins, so its single pass also
  // starts from 1.05.
  EXPECT_FLOAT_EQ(passShare(Measure::Percent, 10, {0.5, 0.5, 1, 1}), 4.7619047F);
  // A change needs no conversion: half of 10, split into 2 passes, is 2.5.
  EXPECT_FLOAT_EQ(passShare(Measure::Change, 10, {0.5, 0.5, 2, 2}), 2.5);
  // With this switch a percentage is split into equal growth factors instead, provided the method
  // allows it.
  kgdebg::debg.set(43);
  EXPECT_FLOAT_EQ(passShare(Measure::Percent, 10, {0, 1, 1, 2}), 5);  // not by Gragg's method
  setup::options.method = Method::Euler;
  // Both passes get the square root of 1.1, less 1, in per cent: 4.880885 twice compounds to 10.
  EXPECT_FLOAT_EQ(passShare(Measure::Percent, 10, {0, 1, 1, 2}), 4.880885F);
  EXPECT_FLOAT_EQ(passShare(Measure::Percent, 10, {0, 1, 2, 2}), 4.880885F);

  const auto refused = [&](float shock, Method method, std::vector<int> steps, int subintervals = 1) {
    // Each call starts with an empty collection, so that a shock from an earlier call cannot cause
    // the refusal.
    closure::shocks = Shocks(condensedVariables());
    closure::shocks.add({t, 1, shock});
    std::string code;
    shownBy([&] { code = failureOf([&] { refuseImpossibleShocks(steps, subintervals, method); }); });
    return code;
  };
  constexpr const char *zero = "E-Will not be able to partition shock",
                       *huge = "E-Gragg not suitable this shock";
  // Euler's method with 2 steps starts its passes at levels 1 and 0.5; zero is reached at the end,
  // where no pass begins.
  EXPECT_EQ(refused(-100, Method::Euler, {2, 4}), "");
  EXPECT_EQ(refused(-100, Method::Gragg, {2, 4}), zero);
  // A shock of -200 leads from level 1 to -1. With 4 steps the levels are 1, 0.5 and then 0, where
  // the third pass cannot start; 3 steps give 1, 1/3 and -1/3, and 5 steps also miss zero. One
  // unsuitable number of steps is enough for a refusal.
  EXPECT_EQ(refused(-200, Method::Euler, {3, 4}), zero);
  EXPECT_EQ(refused(-200, Method::Euler, {3, 5}), "");
  EXPECT_EQ(refused(-200, Method::Euler, {3, 5}, 2), zero);  // where the second subinterval begins
  // The last pass of Gragg's method starts at the final level, here 0.0004. A whole step from
  // there is -99.96 / 0.0004 = -249900 per cent, which is too large to be usable.
  EXPECT_EQ(refused(-99.96F, Method::Gragg, {1}), huge);
  EXPECT_EQ(refused(-100.00001F, Method::Gragg, {6}), huge);
  // Two steps halve the share to about -124950 per cent, which is accepted.
  EXPECT_EQ(refused(-99.96F, Method::Gragg, {2}), "");
  // The final level is 0.0005 and the share about -199900 per cent, so this case and the one with
  // -99.96 enclose the limit.
  EXPECT_EQ(refused(-99.95F, Method::Gragg, {1}), "");
  EXPECT_EQ(refused(-99.96F, Method::Midpoint, {1}), "");
}

}  // namespace
