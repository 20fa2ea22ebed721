// The frame that a model's statements run in, on a tiny model whose values can be worked out by hand.

#include <gmock/gmock.h>

#include <sstream>

#include "log/program.h"
#include "model_evaluator.h"
#include "model_run.h"
#include "observed.h"
#include "read_model.h"
#include "support/failure.h"
#include "tiny/program.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// Keeps the entries as text, a line for each submatrix: equation, variable, and "row,column: value".
class EntryList : public EquationSystem {
 public:
  // A stream writes a float with six significant digits by default, so the expected lines must
  // hold rounded numbers: 16777216 is kept as 1.67772e+07.
  void receive(int equation, int variable, std::span<const Entry> entries) override {
    std::ostringstream text;
    text << rxinc1::eqnam(equation) << ' ' << rxinc1::vcnam(variable);
    for (const Entry& one : entries) text << "  " << one.row << ',' << one.column << ": " << one.value;
    all.push_back(text.str());
  }
  std::vector<std::string> all;
};

// The first test reads results without running anything itself, so the formulas must already have
// run when a test body starts. Later tests change a coefficient and run the formulas, updates or
// equations again on top of that state.
class TinyModel : public ModelRun {
 protected:
  TinyModel() : ModelRun(tiny_model::program, TINY_MODEL) {}

  /// Runs the formulas again and answers how they failed.
  std::string failure() {
    // An empty answer means that every formula went through. Only a Failure is turned into its
    // code; another exception would leave the function and fail the test.
    try {
      run(model().formulas);
    } catch (const Failure& problem) {
      return problem.code();
    }
    return "";
  }
  /// The first formula for a coefficient.
  static unsigned char& flagOf(int coefficient) {
    // Items count from 1 and the search ends only at a match, so the coefficient must have a
    // formula. The kind is tested first, so that csrig is asked about formulas only. A reference
    // comes back, which lets a test switch the formula off by assigning false.
    for (int item = 1;; ++item) {
      if (rxinc5::igtp(item) == StatementKind::Formula && rxinc5::csrig(item).front() == coefficient)
        return rxinc5::doig(item);
    }
  }
};

TEST_F(TinyModel, ComputesFormulasInTheWrittenOrder) {
  using namespace tiny_model::kw_c11;
  const auto of = [](Storage& array) { return valuesOf(array.view()); };
  EXPECT_THAT(of(c00008), ElementsAre(1, 1));                  // 1 is lost beside the large number, each time
  EXPECT_THAT(of(c00009), ElementsAre(3, 6));                  // sums over the goods of an industry
  EXPECT_THAT(of(c00010), ElementsAre(1, 2));                  // counted in whole numbers
  EXPECT_THAT(of(c00011), ElementsAre(-3, -4, 7));             // each good by another rule
  EXPECT_THAT(of(c00004), ElementsAre(1, 0.5, 1, 2, 0.5, 2));  // with a default for 0/0
}

TEST_F(TinyModel, LeavesOutWhatThePassDoesNotWant) {
  tiny_model::kw_c11::c00003(1, 1) = 5;
  tiny_model::kw_c11::c00007(1) = 0.9F;  // initial: not worked out again
  flagOf(3) = false;
  // The 5 survives because the formula for coefficient 3 is switched off, the 0.9 because an
  // initial formula is not repeated. 0.9 also still satisfies the assertion that 0.8 breaks in
  // TellsWhereAnAssertionFails.
  EXPECT_EQ(failure(), "");
  EXPECT_EQ(tiny_model::kw_c11::c00003(1, 1), 5);
  EXPECT_EQ(tiny_model::kw_c11::c00007(1), 0.9F);
}

TEST_F(TinyModel, ReportsTheFirstDivisionByZeroAfterAllElementsAreDone) {
  // With 0 here the denominator VALUE(m) - 3 + ONE becomes zero for "tools". The formulas leave
  // this value alone, so it is still 0 when they run again.
  tiny_model::kw_c11::c00007(1) = 0;
  std::string code;
  const std::string text = shownBy([&] { code = failure(); });
  EXPECT_EQ(code, "E-Division by zero");
  EXPECT_THAT(text, HasSubstr("formula for coefficient \"RATIO\""));
  EXPECT_THAT(text, HasSubstr("numerator=1"));
  // The indices must appear from the outermost to the innermost, c, i and then m of the sum. The
  // (.|\n)* between them lets the match run across line breaks.
  EXPECT_THAT(text,
              testing::ContainsRegex("index \"c\" from set \"COM\", value \"food\"(.|\n)*index \"i\"(.|\n)*"
                                     "index \"m\" from set \"MAR\", value \"tools\""));
  EXPECT_THAT(text, HasSubstr("S00016"));
  EXPECT_THAT(text, HasSubstr("numerator is:\n \n       USE(c,i)\n"));
  EXPECT_THAT(text, HasSubstr("denominator is:\n \n       VALUE(m) - 3 + ONE\n"));
  EXPECT_THAT(text, HasSubstr("(ALL,c,COM) (ALL,i,IND) RATIO(c,i) = VALUE(c) / 100 * SUM(m,MAR,\n"));
  // This is the last element, 3 / 100 * 1, so the loop went on past the failure at "food" before
  // the error was raised.
  EXPECT_EQ(tiny_model::kw_c11::c00005(3, 2), 0.03F);  // the quotient counts as 1

  tiny_model::kw_c11::c00003(2, 1) = 50;  // 0/0 has a default there, 46/0 has none
  // Without this the formula for coefficient 3 would write over the 50 before it is used as a
  // numerator.
  flagOf(3) = false;
  shownBy([&] { code = failure(); });
  EXPECT_EQ(code, "E-Unexpected division of nonzero by zero");
}

TEST_F(TinyModel, ReportsADivisionByZeroInAnEquation) {
  // Set after the formulas have run. Only the equations are worked out below, so no formula
  // replaces the zero.
  tiny_model::kw_c11::c00003(2, 1) = 0;
  EntryList system;
  std::string code;
  const std::string text = shownBy([&] { code = failureOf([&] { deliverTo(system); }); });
  EXPECT_EQ(code, "E-Division by zero");
  EXPECT_THAT(text, HasSubstr("submatrix for variable \"x\""));
  EXPECT_THAT(text, HasSubstr("numerator is:\n \n       -VALUE(c)\n"));
}

TEST_F(TinyModel, TellsWhereAnAssertionFails) {
  tiny_model::kw_c11::c00007(1) = 0.8F;
  std::string code;
  const std::string text = shownBy([&] { code = failure(); });
  EXPECT_EQ(code, "E-Assertion does not hold");
  EXPECT_THAT(text, HasSubstr("Assertion \"few are used\" does not hold"));
  EXPECT_THAT(text, HasSubstr("tiny.model"));
  EXPECT_THAT(text, HasSubstr("(\"tools\",\"mill\")"));
  // Elements for which the assertion holds must stay out of the report.
  EXPECT_THAT(text, testing::Not(HasSubstr("\"cloth\"")));
}

TEST_F(TinyModel, DeliversTheEntriesOfItsEquations) {
  EntryList system;
  // The pass keeps only a pointer, so the collector has to outlive the run.
  pass.system = &system;
  run(model().equations);
  // In E_x the good varies fastest: row = good + 3 * (industry - 1). Row 4 is therefore the first
  // good in the second industry and meets column 1 of p again, with 2 instead of 1.
  EXPECT_THAT(system.all, ElementsAre("E_x x  1,1: 1  2,2: 1  3,3: 1  4,4: 1  5,5: 1  6,6: 1",
                                      "E_x p  1,1: 1  2,2: 2  3,3: 3  4,1: 2  5,2: 4  6,3: 6",
                                      "E_x y  1,1: -1  2,1: -1  3,1: -1  4,1: -1  5,1: -1  6,1: -1",
                                      "E_y x  1,1: -1  1,2: -1  1,3: -1  2,4: -0.5  2,5: -0.5  2,6: -0.5",
                                      "E_y p  1,3: 9  2,3: 18", "E_y y  1,1: 1.67772e+07  2,1: 1.67772e+07"));
  // One flag for each variable; with all of them off no submatrix may be delivered. The list is
  // cleared too, since receive only appends.
  rxinc1::smnd.assign(rxinc1::numvc(), false);
  system.all.clear();
  run(model().equations);
  EXPECT_TRUE(system.all.empty());
}

/// A value that grows by a tenth of itself over the whole calculation, in two steps.
TEST_F(TinyModel, CombinesChangesWithTheValuesBefore) {
  tiny_model::kw_v11::v00002(1) = 5;
  // The calls depend on their order, because the later rules also use values from earlier steps.
  // Each call passes in the result of the one before as the current value.
  const auto step = [&](float value, Combination combination) {
    tiny_model::kw_c11::c00012(1) = value;
    pass.combination = combination;
    run(model().updates);
    return tiny_model::kw_u11::u00012(1);
  };
  // The change is 5 percent a step. Euler: 100 + 0.05 * 100 = 105. Midpoint starts again from 100
  // with the slope at 105: 100 + 2 * 0.05 * 105 = 110.5. The end step takes the mean: (105 + 110.5
  // + 0.05 * 110.5) / 2 = 110.5125.
  EXPECT_FLOAT_EQ(step(100, Combination::Euler), 105);
  EXPECT_FLOAT_EQ(step(105, Combination::Midpoint), 110.5);
  EXPECT_FLOAT_EQ(step(110.5, Combination::GraggEnd), 110.5125);
}

/// A model whose operations can fail.
class LogModel : public ModelRun {
 protected:
  LogModel() : ModelRun(log_model::program, LOG_MODEL) {}

  // Coefficient numbers count from 1, hence the added one. The name must be in csnam exactly as
  // spelled, since an unknown one would give a number past the last coefficient.
  static View view(std::string_view name) {
    return ssctp(static_cast<int>(std::ranges::find(rxinc1::csnam, name) - rxinc1::csnam.begin()) + 1);
  }
  static std::vector<float> of(std::string_view name) { return valuesOf(view(name)); }
  /// Gives a coefficient a value and runs the formulas again: what the report says.
  std::string reportWith(std::initializer_list<std::pair<const char*, float>> values) {
    // Only the first element of each coefficient is set, and the values stay in place for later
    // calls. An empty list just runs the formulas on what is there.
    for (const auto& [name, value] : values) {
      const View one = view(name);
      if (one.type == DataType::Whole) {
        *one.integers() = static_cast<int>(value);
      } else {
        *one.reals() = value;
      }
    }
    return shownBy([&] { code = failureOf([&] { run(model().formulas); }); });
  }
  std::string code;
};

TEST_F(LogModel, ComputesWhatItsFormulasSay) {
  const language::Model tree = readModel({LOG_DESCRIPTION});
  ModelEvaluator evaluator(tree);
  // The same statements are worked out a second time from the model's text, and the results must
  // equal the program's exactly, without a tolerance.
  for (const language::Statement& s : tree.formulas) evaluator.run(s);
  for (const auto& c : tree.coefficients) {
    if (c.type == DataType::Whole) continue;
    EXPECT_EQ(of(c.name), evaluator.coefficients[c.number - 1].values) << c.name;
  }
  EXPECT_THAT(of("POWER"), ElementsAre(9 + std::sqrt(2.0F)));
  EXPECT_THAT(of("EDOM"), ElementsAre(13));
  EXPECT_THAT(of("RANKS"), ElementsAre(-4 - 3 - 2 - 1 + 8 + 10));
  EXPECT_THAT(of("CHOSEN"),
              ElementsAre(testing::FloatEq(1 / 3.0F * 1 + 1 + 1 / 3.0F), testing::_, testing::_));
}

TEST_F(LogModel, CountsInWholeNumbers) {
  // Read as an integer because a float cannot hold it: at this size floats are 4 apart, and
  // 50331651 is no multiple of 4.
  EXPECT_EQ(*view("ALL_MANY").integers(), 50331651);
  EXPECT_THAT(of("CUBE"), ElementsAre(8 + 27));
  EXPECT_THAT(of("PICKED"), ElementsAre(2 * 4 + 10 - 3 * 9));
  EXPECT_THAT(of("MOST"), ElementsAre(2));
  EXPECT_THAT(of("protected"), ElementsAre(10));
}

TEST_F(LogModel, ReportsTheOperationThatFailed) {
  struct Case {
    std::initializer_list<std::pair<const char*, float>> values;
    const char *code, *report;
  };
  const Case cases[] = {
      {{{"BASE", 0}, {"EXPONENT", 0}}, "E-Zero raised to power zero", "       BASE\n"},
      {{{"BASE", 0}, {"EXPONENT", -1}}, "E-Zero raised to negative power", "power = -1"},
      {{{"BASE", -2}, {"EXPONENT", 0}}, "E-Negative number raised to power zero", "number = -2"},
      {{{"BASE", -2}, {"EXPONENT", 0.5}}, "E-Negative raised to non-integer power", "       EXPONENT\n"},
      {{{"ROOTED", 0.5}},
       "E-square root of a negative number",
       "function argument is:\n \n       ROOTED - 1\n"},
      {{{"LOGGED", 0}}, "E-loge of zero or of a negative number", "is:\n \n       LOGGED\n"},
      {{{"LOGGED10", -1}}, "E-log10 of zero or of a negative number", "is:\n \n       LOGGED10 * 2\n"},
      {{{"UPPER", 0}, {"LOWER", 0}},
       "E-Unexpected division of zero by zero",
       "denominator is:\n \n       LOWER\n"},
      {{{"BASE", 0}, {"ROOTED", 1}}, "E-Division by zero", "denominator is:\n \n       BASE\n"},
      {{{"COUNT", -1}},
       "E-integer raised to negative power in int expression",
       "the power is:\n \n       COUNT\n"},
  };
  for (const Case& one : cases) {
    // The run happens inside this check and sets code, so the comparison of code has to follow it.
    EXPECT_THAT(reportWith(one.values), HasSubstr(one.report)) << one.code;
    EXPECT_EQ(code, one.code);
    // Puts back every value that a case may have changed. The run must then succeed, which shows
    // that the next failure comes from its own case alone.
    reportWith({{"BASE", 2},
                {"EXPONENT", 3},
                {"ROOTED", 4},
                {"LOGGED", 3},
                {"LOGGED10", 5},
                {"UPPER", 6},
                {"LOWER", 3},
                {"COUNT", 3}});
    EXPECT_EQ(code, "");
  }
  // UPPER is still 6 from the last reset, so this is 6 / 0 and not the 0 / 0 refused above; RATIO
  // still gets a value.
  reportWith({{"LOWER", 0}});
  EXPECT_THAT(of("RATIO"), ElementsAre(3 + 7));
}

TEST_F(LogModel, ReportsTheFirstElementThatFailed) {
  view("PARTS").reals()[1] = 0;
  EXPECT_THAT(reportWith({}),
              testing::ContainsRegex("coefficient \"DIVIDED\"(.|\n)*value \"p1\"(.|\n)*value \"cloth\""));
  // Takes the zero away again, or DIVIDED would fail before LIMITED is reached.
  view("PARTS").reals()[1] = 2;
  // Cloth fails at p15 and apples only at p18, so the report must name the earlier part.
  EXPECT_THAT(reportWith({{"LIMIT", 7}}),  // apples reach it at p18
              testing::ContainsRegex("coefficient \"LIMITED\"(.|\n)*value \"p15\"(.|\n)*value \"cloth\""));
}

TEST_F(LogModel, ShowsStatementsAsTheyWereWritten) {
  view("Z").reals()[1] = 0;
  const std::string text = reportWith({});
  EXPECT_THAT(text, HasSubstr("       A(g) + B(s)\n"));
  EXPECT_THAT(text, HasSubstr("       A(g) * Z(s)\n"));
  EXPECT_THAT(text, HasSubstr("       (ALL,g,GOODS) (ALL,s,SOME) W(g,s) = {A(g) + B(s)} / {A(g) * Z(s)}\n"));
  EXPECT_THAT(text, HasSubstr("at line 43 in the KMD file \"log.model\""));

  // A nonzero value lets the formula for W pass, so that the run gets as far as MARKED.
  view("Z").reals()[1] = 2;
  // LOWER at 0 makes 1 / LOWER fail inside the condition. UPPER is 1 so that the run does not stop
  // sooner at 0 / 0.
  EXPECT_THAT(reportWith({{"LOWER", 0}, {"UPPER", 1}}),
              HasSubstr("       (ALL,g,GOODS: $POS(g , GOODS ) NE $POS(\"bread\" , GOODS ) AND\n"
                        "       SUM(s,SOME: Z(s) GT 1 , 1) GT 0 ) (ALL,s,SOME: W(g,s) / A(g) GT 1.5\n"
                        "        ) MARKED(g,s) =  IF( A(g) GT 0.5 AND B(s) / {A(g) - A(\"apples\")} GT\n"
                        "       1 OR  1 / LOWER GT 1 , A(g)^B(s))\n"));
}

}  // namespace
