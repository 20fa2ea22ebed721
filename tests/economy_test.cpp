// The whole model on the data of the sample country, held against an evaluation of its description that
// shares nothing with the generated code.

#include <gmock/gmock.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <fstream>
#include <functional>
#include <map>
#include <ranges>

#include "dataio/data_files.h"
#include "model_evaluator.h"
#include "observed.h"
#include "read_model.h"
#include "registry/kgbas1.h"
#include "registry/statement_text.h"
#include "sample_economy.h"
#include "support/arithmetic.h"

namespace {

// Splits the list at its commas and reads all the files as one model, in the order listed. A path
// must therefore not contain a comma itself.
language::Model describedBy(std::string_view files) {
  std::vector<std::filesystem::path> paths;
  for (const auto path : std::views::split(files, ',')) paths.emplace_back(path.begin(), path.end());
  return readModel(paths);
}

// Comparing bits is stricter than == for zeros, as 0 and -0 differ, yet it lets a NaN match a NaN
// with the same bits.
std::uint32_t bits(float value) {
  return std::bit_cast<std::uint32_t>(value);
}

/// The whole model on the data of the sample country.
class WholeModel : public EconomyTest {
 protected:
  WholeModel() : EconomyTest({}), tree(describedBy(TARSALO_DESCRIPTION)), evaluator(tree) {}

  using Kind = language::Statement::Kind;
  using Values = ModelEvaluator::Values;

  /// The array of a coefficient or variable in the evaluation.
  static Values& of(std::vector<Values>& arrays, int number) { return arrays[number - 1]; }

  /// Compares to the last bit; the first element that differs is told.
  static void expectSame(const std::string& name, const View& view, const std::vector<float>& expected) {
    // The leading :: is needed because the member valuesOf, which takes a name, hides the free
    // function that takes a view.
    const std::vector<float> values = ::valuesOf(view);
    ASSERT_EQ(values.size(), expected.size()) << name;
    for (std::size_t i = 0; i < values.size(); ++i) {
      if (bits(values[i]) == bits(expected[i])) continue;
      ADD_FAILURE() << name << " element " << i + 1 << ": " << values[i] << " instead of " << expected[i];
      return;
    }
  }

  /// Values of a coefficient by its name.
  std::vector<float> valuesOf(std::string_view name) const {
    // The name must be that of a coefficient in the tree, since the result of the search is used
    // without a test for the end.
    const auto c = std::ranges::find(tree.coefficients, name, &language::CoefficientDeclaration::name);
    return ::valuesOf(ssctp(c->number));
  }

  /// Gives the variables any values, the same on both sides.
  void fillVariables() {
    // The counter runs on from one variable to the next, so the values are sin 1, sin 2, sin 3 and
    // so on, and variables do not all start alike. An operand taken from the wrong variable or
    // element then shows in the results.
    float next = 0;
    for (const StorageRow& row : model().variables) {
      const View view = row.array.view();
      for (std::int64_t i = 0; i < view.count(); ++i) view.reals()[i] = std::sin(next += 1);
      of(evaluator.variables, row.number).values = ::valuesOf(view);
    }
  }
  /// Takes the coefficients as the program has them.
  void takeCoefficients(ModelEvaluator& to) const {
    // Coefficients computed after the simulation are left out, so an evaluation has to work those
    // out itself.
    for (const auto& c : tree.coefficients) {
      if (!c.postSimulation) of(to.coefficients, c.number).values = ::valuesOf(ssctp(c.number));
    }
  }
  /// Takes what a statement reads, straight from the file; mappings as the program has them.
  void takeData(ModelEvaluator& to, const language::Statement& s) const {
    // Reading the file here, not the program's array, means that a fault in the program's own
    // reading shows up as a difference. Statements of other kinds take nothing.
    if (s.kind == Kind::Read)
      of(to.coefficients, s.number).values = headerArrayFile(s.place.file).reals(s.place.header).values;
    if (s.kind == Kind::MappingRead) of(to.coefficients, s.number).values = ::valuesOf(ssctp(s.number));
  }

  void evaluateFormulas() {
    for (const language::Statement& s : tree.formulas) {
      // Statements run in the order of the tree, and each gets its data just before it runs, so a
      // later formula sees the results of earlier ones.
      if (s.postSimulation) continue;
      takeData(evaluator, s);
      evaluator.run(s);
    }
  }

  // The tree must stay declared before the evaluator: members are initialized in this order, and
  // the evaluator is constructed from the tree.
  const language::Model tree;
  ModelEvaluator evaluator;
};

TEST_F(WholeModel, ComputesWhatItsFormulasSay) {
  evaluateFormulas();
  for (const auto& c : tree.coefficients) {
    if (!c.postSimulation) expectSame(c.name, ssctp(c.number), of(evaluator.coefficients, c.number).values);
  }
}

/// The text of a statement, from the place that the table of statements tells.
std::string describedStatement(int item) {
  // The table gives a file name without a directory, so it is matched against the last part of
  // each path in the description.
  const std::string& name = kgbas1::kmdfiles(rxinc5::igfile(item));
  for (const auto part : std::views::split(std::string_view(TARSALO_DESCRIPTION), ',')) {
    const std::filesystem::path path(part.begin(), part.end());
    if (path.filename() != name) continue;
    std::ifstream file(path);
    std::string text;
    for (int line = 1; line < rxinc5::iglno(item); ++line) std::getline(file, text);
    return std::getline(file, text, ';') ? text : "";
  }
  // An empty text fits none of the words below, so a statement whose file is not found fails the
  // test.
  return "";
}

// Messages name a statement by its file and line.
TEST_F(WholeModel, KnowsWhereItsStatementsStand) {
  using enum StatementKind;
  // Some kinds cover several keywords: an assertion, for example, is listed as a Formula. A kind
  // that is absent here makes words.at throw.
  const std::map<StatementKind, std::string> words = {
      {Set, "Set"},       {Subset, "Set|Subset"},     {Read, "Read"},
      {Write, "Write"},   {Display, "Display"},       {Formula, "Formula|Condensed|Assertion|Set"},
      {Update, "Update"}, {ZeroDivide, "Zerodivide"}, {None, "Backsolve"}};
  for (int item = 1; item <= rxinc5::numig(); ++item) {
    const std::string text = upperCase(describedStatement(item));
    const StatementKind kind = rxinc5::igtp(item);
    EXPECT_THAT(text, testing::MatchesRegex("(" + upperCase(words.at(kind)) + ")[^;]*")) << item;
    // For kinds other than Formula and Read the number is 0. The text searched for is then empty,
    // which every statement contains, so that check passes.
    const int made = kind == Formula || kind == Read ? rxinc5::csrig(item).front() : 0;
    EXPECT_THAT(text, testing::HasSubstr(made > 0 ? upperCase(rxinc1::csnam(made)) : "")) << item;
  }
}

/// Calls the function for every coefficient, variable and division.
void visitParts(const language::Expression& e, const std::function<void(const language::Expression&)>& see) {
  // The expression itself comes first, then its operands from left to right. Nodes of every kind
  // are passed on, so the callers pick out the kinds they want.
  see(e);
  for (const language::Expression& part : e.operands) visitParts(part, see);
}

// The words of a statement lead to the right one of its divisions.
TEST_F(WholeModel, ShowsTheOperandsOfEachDivision) {
  int divisions = 0;
  const auto check = [&](const language::Expression& e) {
    if (e.kind != language::Expression::Kind::Divide) return;
    ++divisions;
    // Nothing is really divided: this records a division by zero at the given ordinal as the first
    // fault, and explainStatement then describes it. The statement itself comes from currentigtp
    // and currentigno, which the loop below sets before visiting.
    aritherror::first = {Fault::DivisionByZero, e.ordinal, 0, 0, {}};
    const std::string text = shownBy([] { explainStatement(true); });
    // Cutting out the part about the denominator keeps a coefficient named elsewhere, such as in
    // the whole expression, from satisfying the check.
    const std::size_t begin = text.find("denominator is"), end = text.find("Expression being evaluated");
    ASSERT_NE(begin, std::string::npos) << text;
    const std::string shown = text.substr(begin, end - begin);
    // Operand 1 is the denominator, and nested parts of it are visited too. A division inside it
    // gets its own turn from the outer visit.
    visitParts(e.operands[1], [&](const language::Expression& part) {
      if (part.kind != language::Expression::Kind::Coefficient) return;
      EXPECT_THAT(shown, testing::HasSubstr(numbered(tree.coefficients, part.number).name));
    });
  };
  const std::pair<StatementKind, const std::vector<language::Statement>*> stages[] = {
      {StatementKind::Formula, &tree.formulas},
      {StatementKind::Backsolve, &tree.backsolves},
      {StatementKind::Update, &tree.updates}};
  for (const auto& [kind, statements] : stages) {
    for (const language::Statement& s : *statements) {
      aritherror::currentigtp = kind;
      aritherror::currentigno = s.item;
      visitParts(s.expression, check);
    }
  }
  // Guards against a test that passes because it found hardly any divisions to check.
  EXPECT_GT(divisions, 300);
}

TEST_F(WholeModel, WritesAllItsValuesWithoutASimulation) {
  // The temporary stream closes at the end of this statement, so the command file is complete when
  // the program starts.
  std::ofstream("values.cmf") << "file BASEDATA = basedata.har ;\nfile GROUPS = groups.har ;\n"
                                 "simulation = no ;\nCVL file = yes ;\n";
  ASSERT_EQ(runProgram(TARSALO_MODEL, {"-cmf", "values.cmf"}, "values.out"), 0);
  evaluateFormulas();
  const har::Unnoticed quietly;
  har::Reader file("values.cvl");
  for (const auto& c : tree.coefficients) {
    if (c.postSimulation || c.condensation) continue;
    // Makes a header name of four digits: number 7 gives 10007, and dropping the first digit
    // leaves 0007. This holds up to 9999.
    const std::string number = std::to_string(10000 + c.number).substr(1);
    const har::Header* const header = file.find(number);
    ASSERT_NE(header, nullptr) << c.name;
    EXPECT_THAT(header->longName, testing::StartsWith(c.name));
    std::vector<float> values;
    // Whole numbers are stored under their own type, so they are turned into floats to compare
    // with the evaluation, which holds every coefficient as floats.
    if (header->type == har::Type::Integers) {
      const std::vector<int> whole = file.integers(number).values;
      values.assign(whole.begin(), whole.end());
    } else {
      values = file.reals(number).values;
    }
    EXPECT_EQ(values, of(evaluator.coefficients, c.number).values) << c.name;
  }
}

TEST_F(WholeModel, HasAccountsThatBalance) {
  const float income = valuesOf("V0GDPINC")[0];
  // The tolerance grows with the economy: an income of 1000000 allows a difference of 10. The
  // entries of VMSAMCHECK should be zero, so they are held to the same absolute bound.
  EXPECT_NEAR(income, valuesOf("V0GDPEXP")[0], 1e-5 * income);
  EXPECT_THAT(valuesOf("VMSAMCHECK"), testing::Each(testing::FloatNear(0, 1e-5F * income)));
}

TEST_F(WholeModel, DeliversTheEntriesThatItsEquationsSay) {
  class Comparison : public EquationSystem {
   public:
    void receive(int equation, int variable, std::span<const Entry> entries) override {
      // The entries are copied because a span does not own them. A second delivery for the same
      // equation and variable would replace the first.
      received[{equation, variable}] = {entries.begin(), entries.end()};
    }
    std::map<std::pair<int, int>, std::vector<Entry>> received;
  } system;
  // Must be set before the equations run, so that their entries arrive here.
  pass.system = &system;
  run(model().equations);
  takeCoefficients(evaluator);
  for (const language::Equation& equation : tree.equations) {
    for (const language::Submatrix& part : equation.submatrices) {
      const std::vector<Entry> expected = evaluator.entries(equation, part);
      const auto entries = system.received.find({equation.number, part.variable});
      ASSERT_NE(entries, system.received.end()) << equation.name << ", " << rxinc1::vcnam(part.variable);
      // Entries must agree in position, value and order, since the two lists are compared
      // pairwise. A different length fails as well.
      const auto isSame = [](const Entry& a, const Entry& b) {
        return a.row == b.row && a.column == b.column && bits(a.value) == bits(b.value);
      };
      EXPECT_TRUE(std::ranges::equal(entries->second, expected, isSame))
          << equation.name << ", " << rxinc1::vcnam(part.variable);
    }
  }
}

TEST_F(WholeModel, ComputesWhatItsBacksolvesAndUpdatesSay) {
  fillVariables();
  takeCoefficients(evaluator);
  // Variables and coefficients are equal on both sides by now, so a difference comes from the
  // backsolve. The updates below use the variables as the backsolves left them.
  run(model().backsolves);
  for (const language::Statement& s : tree.backsolves) {
    evaluator.run(s);
    expectSame(rxinc1::vcnam(s.number), ssvtp(s.number), of(evaluator.variables, s.number).values);
  }
  run(model().updates);
  for (const language::Statement& s : tree.updates) {
    if (s.kind != Kind::Update) continue;
    evaluator.run(s);
    std::vector<float> expected = of(evaluator.changes, s.number).values;
    const std::vector<float>& before = of(evaluator.coefficients, s.number).values;
    // The evaluation keeps an update as a change, while the program holds the new value. So the
    // change is added in single precision: 100 before and a change of 5 give 105.
    for (std::size_t i = 0; i < expected.size(); ++i) expected[i] = before[i] + expected[i];
    expectSame("updated " + rxinc1::csnam(s.number), ssutp(s.number), expected);
  }
}

TEST_F(WholeModel, ComputesWhatItsReportsSay) {
  rxinc1::zdzval = rxinc1::ndzval = 0;
  fillVariables();
  // The sets for the reports are run before the reports, with both kinds switched together for
  // each pass.
  for (const PassKind kind : {PassKind::ReportSets, PassKind::Reports}) {
    kgpf1.kind = pass.kind = kind;
    runFormulas();
  }
  // A fresh evaluation starts from the filled variables and the coefficients known before the
  // reports. What the reports compute must then come from their own statements.
  ModelEvaluator reports(tree);
  reports.variables = evaluator.variables;
  takeCoefficients(reports);
  for (const language::Statement& s : tree.formulas) {
    if (!s.postSimulation || s.kind == Kind::ZeroDivide) continue;
    takeData(reports, s);
    reports.run(s);
  }
  for (const auto& c : tree.coefficients) {
    if (c.postSimulation) expectSame(c.name, ssctp(c.number), of(reports.coefficients, c.number).values);
  }
}

}  // namespace
