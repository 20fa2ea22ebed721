// Reads the files of a model's description and tells what is wrong with them.

#include "read_model.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <set>

#include "read_model_data.h"
#include "read_model_order.h"
#include "read_model_statements.h"
#include "support/failure.h"
#include "support/messages.h"
#include "uses.h"

using namespace language;

namespace {

// The text stays in memory through all rounds, since each round scans it again from the start. A
// position in a complaint is an offset into it. The name comes without its directories, as
// messages show it.
struct Source {
  std::string name, text;
};

// Binary mode keeps every byte, so that offsets fit the text as it stands on disk. An empty file
// ends in the same failure as one that can't be opened.
Source load(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  Source source{path.filename().string(), {std::istreambuf_iterator<char>(file), {}}};
  if (!file.is_open() || source.text.empty()) {
    say(" %% The model's description '{}' can't be read.", path.string());
    fail("E-No model description");
  }
  return source;
}

// Counts the line breaks before the position, so lines start at 1: in "a\nb", position 2 gives 1 +
// 1 = 2. A position behind the end counts as the end.
int lineAt(const std::string& text, std::size_t position) {
  const std::size_t end = std::min(position, text.size());
  return 1 + static_cast<int>(std::count(text.begin(), text.begin() + end, '\n'));
}

// Scans once more from the place of the mistake, only to quote the word that stands there; the
// reason itself comes from the other tell.
void tell(const Source& source, const Complaint& mistake) {
  Scanner place(source.text, Dialect::Model, mistake.position);
  std::string near;
  try {
    near = place.next().text;
  } catch (const Complaint&) {  // the mistake itself
    // The scanner stumbles over this place again, so the quote is cut from the raw text up to the
    // next blank, comma, semicolon or closing parenthesis. Without any of these, find_first_of
    // gives npos and the minimum keeps the whole rest.
    near = source.text.substr(mistake.position);
    near.resize(std::min(near.find_first_of(" \t\r\n,;)"), near.size()));
  }
  say("{}:{}: near '{}':", source.name, lineAt(source.text, mistake.position), near);
  tell(mistake);
}

/// Reads the statements of one file, as far as the round needs them. Tells of all mistakes, and in how many
/// statements they are.
int readSource(const Source& source, ModelReader::Round round, ModelReader& reader, Scanner& scanner) {
  // line is the line of offset counted. Both move on together, so each statement adds only the
  // breaks since the one before it.
  int wrong = 0, line = 1;
  std::size_t counted = 0;
  scanner = Scanner(source.text, Dialect::Model);
  while (true) {
    // A copy to come back to, as a mistake can leave the scanner anywhere within the statement.
    const Scanner start = scanner;
    bool isEnd = false;
    // Looking at the first token can already meet a mistake, so this happens inside the call too.
    // The return there leaves only the lambda, hence isEnd tells the loop to stop.
    const std::vector<Complaint> mistakes = reader.mistakesIn([&] {
      const Token first = scanner.peek();
      isEnd = first.kind == Token::Kind::End;
      if (isEnd) return;
      line += static_cast<int>(
          std::count(source.text.begin() + counted, source.text.begin() + first.position, '\n'));
      counted = first.position;
      reader.statement(round, {source.name, line});
    });
    if (isEnd) return wrong;
    if (mistakes.empty()) continue;
    for (const Complaint& mistake : mistakes) tell(source, mistake);
    ++wrong;
    // Going back to the start and skipping from there lands behind the whole statement, wherever
    // reading broke off. So one mistake doesn't bring others after it.
    scanner = start;
    scanner.skipStatement();
  }
}

/// Equations that the description gives no number follow the highest one.
void numberEquations(Model& model) {
  // Number 0 means that none was given. The highest is sought before any number is handed out: 0,
  // 7, 0 become 8, 7, 9.
  int highest = 0;
  for (const Equation& equation : model.equations) highest = std::max(highest, equation.number);
  // ModelReader::backsolve appends an equation and a statement together, so the n-th equation with
  // status Backsolving belongs to the n-th backsolve. This holds only while the equations are
  // still unsorted.
  auto backsolve = model.backsolves.begin();
  for (Equation& equation : model.equations) {
    if (equation.number == 0) equation.number = ++highest;
    if (equation.status == EquationStatus::Backsolving) (backsolve++)->equation = equation.number;
  }
}

/// Equations by number. Those that condensation eliminated have left only their numbers.
void completeEquations(Model& model) {
  // Numbers must be complete before sorting, or the equations without one would all come first as
  // 0.
  numberEquations(model);
  std::ranges::stable_sort(model.equations, {}, &Equation::number);
  std::vector<Equation> all;
  for (Equation& equation : model.equations) {
    const int number = equation.number;
    // Fills gaps until the next place is the equation's own, so that number n stands at all[n -
    // 1]. After number 1, an equation with number 4 first brings in placeholders 2 and 3.
    while (static_cast<int>(all.size()) + 1 < number) {
      Equation& eliminated = all.emplace_back();
      eliminated.number = static_cast<int>(all.size());
      eliminated.name = filled("eliminated{}", eliminated.number);
      eliminated.status = EquationStatus::Eliminated;
    }
    // Being sorted, an equation finds its place taken only if the last one has the same number.
    // The sort is stable, so the message is about the one read later.
    if (static_cast<int>(all.size()) >= number) {
      const SourceLine& source = equation.source;
      say("{}:{}: '{}' has number {}, as '{}' has.", source.file, source.line, equation.name, number,
          all.back().name);
      fail("E-Double equation number");
    }
    all.push_back(std::move(equation));
  }
  model.equations = std::move(all);
}

/// Sets of the reports have no elements yet when the simulation makes its arrays.
void requireSets(const Model& model) {
  // Failure waits until the end, so that every wrong array is told of in one run.
  bool isWrong = false;
  const auto check = [&](const auto& array) {
    for (const int set : array.sets) {
      if (!numbered(model.sets, set).postSimulation) continue;
      say(" %% '{}' runs over set '{}', which only the reports know.", array.name,
          numbered(model.sets, set).name);
      isWrong = true;
    }
  };
  for (const CoefficientDeclaration& one : model.coefficients) {
    // Coefficients of the reports may run over such sets; for variables there is no exception.
    if (!one.postSimulation) check(one);
  }
  std::ranges::for_each(model.variables, check);
  if (isWrong) fail("E-Set of the reports in the simulation");
}

/// Sets are made in the order of their statements, those of the reports after all others.
void requireOrigins(const Model& model) {
  int made = 0;  // the last set so far
  for (const Statement& one : model.formulas) {
    std::vector<int> origins;
    if (one.kind == Statement::Kind::Set) {
      const SetDeclaration& set = numbered(model.sets, one.number);
      origins = set.terms;
      origins.insert(origins.end(), {set.setA, set.setB});
    } else if (one.kind == Statement::Kind::SetFormula) {
      for (const Index& index : one.indices) origins.push_back(index.set);
    } else if (one.kind == Statement::Kind::Subset) {
      const SubsetDeclaration& subset = numbered(model.subsets, one.number);
      origins = {subset.small, subset.big};
    }
    for (const int origin : origins) {
      // With made at 3, set 4 can come from sets 1 to 3, but not from itself or set 5. Number 0
      // passes, as made starts there.
      if (origin <= made) continue;
      const SetDeclaration& later = numbered(model.sets, origin);
      // Statements of the reports may stand above a set of the simulation, which is made before
      // them anyway.
      if (one.postSimulation && !later.postSimulation) continue;
      say("{}:{}: Set '{}' must be declared above this line.", one.source.file, one.source.line, later.name);
      fail("E-Set made from one further down");
    }
    // Raised only after the check, or a set could pass as its own origin.
    if (one.kind == Statement::Kind::Set) made = one.number;
  }
}

/// Equations, backsolves and updates may stand before the formulas that give their coefficients values. Of
/// the variables, the system knows its own, and each backsolve gives values to one more.
void requireValues(const Model& model, const ModelReader& reader) {
  // Starts with every variable that isn't the system's own and shrinks as the backsolves are
  // passed below. What is left at some point has no value there.
  std::set<int> missing;
  for (const VariableDeclaration& variable : model.variables) {
    if (variable.status != Status::System) missing.insert(variable.number);
  }
  bool isWrong = false;
  const auto check = [&](const translation::Uses& uses, const SourceLine& source) {
    const auto refuse = [&](const std::string& name, std::string_view when) {
      say("{}:{}: '{}' never gets values{}.", source.file, source.line, name, when);
      isWrong = true;
    };
    for (const int number : uses.coefficients) {
      const CoefficientDeclaration& used = numbered(model.coefficients, number);
      if (used.postSimulation || !reader.hasValues(number))
        refuse(used.name, used.postSimulation ? " before the reports" : "");
    }
    for (const int number : uses.subsets) {
      const SubsetDeclaration& used = numbered(model.subsets, number);
      if (used.postSimulation) refuse(nameOf(model, used), " before the reports");
    }
    for (const int number : uses.variables) {
      if (missing.contains(number)) refuse(numbered(model.variables, number).name, " before this");
    }
  };
  // Equations are checked while missing is still full, so none of them can use a backsolved
  // variable.
  for (const Equation& equation : model.equations) {
    translation::Uses uses;
    for (const Submatrix& submatrix : equation.submatrices) {
      uses.add(submatrix);
      uses.variables.push_back(submatrix.variable);
    }
    check(uses, equation.source);
  }
  // Backsolves come first, in the order read, so updates may use whatever any of them gives.
  for (const std::vector<Statement>* stage : {&model.backsolves, &model.updates}) {
    for (const Statement& one : *stage) {
      translation::Uses uses;
      uses.add(one);
      check(uses, one.source);
      // Taken out after the check: a backsolve can use variables of those above it, but neither
      // its own nor one from further down.
      if (one.kind == Statement::Kind::Backsolve) missing.erase(one.number);
    }
  }
  if (isWrong) fail("E-Coefficient or variable without values");
}

// Keeps each name once, in the order of first appearance, compared by exact spelling.
void collectIndexNames(Model& model) {
  auto collect = [&model](const std::vector<Index>& indices) {
    for (const Index& index : indices) {
      if (std::ranges::find(model.indexNames, index.name) == model.indexNames.end()) {
        model.indexNames.push_back(index.name);
      }
    }
  };
  for (const Statement& one : model.formulas) collect(one.indices);
  for (const Equation& one : model.equations) collect(one.indices);
  for (const Statement& one : model.backsolves) collect(one.indices);
  for (const Statement& one : model.updates) collect(one.indices);
}

}  // namespace

// Loads all files before reading any, then goes through all of them in each round. So what one
// round took in from the last file is known to the next round in the first file.
Model readModel(const std::vector<std::filesystem::path>& files, bool forNewton) {
  std::vector<Source> sources;
  for (const auto& file : files) sources.push_back(load(file));
  Model model;
  // The reader works on this very scanner: readSource gives it new text by assigning to it, and
  // skips in it after a mistake.
  Scanner scanner("", Dialect::Model);
  ModelReader reader(model, scanner);
  // Must come before the rounds, because linearise adds the term for the gap while it reads an
  // equation in levels.
  if (forNewton) reader.tellGapsBy("$del_Newton", Measure::Change);
  for (const auto round :
       {ModelReader::Round::Sets, ModelReader::Round::Declarations, ModelReader::Round::Statements}) {
    // Mistakes of a whole round are told together, but the next round doesn't start on a model
    // with mistakes, where it would complain about what is merely left out.
    int wrong = 0;
    for (const Source& source : sources) wrong += readSource(source, round, reader, scanner);
    if (wrong == 0) continue;
    say(" %% {} statements of the model's description can't be translated.", wrong);
    fail("E-Errors in the model description");
  }
  if (model.name.empty()) {
    say(" %% The model's description needs a name for it: Model NAME;");
    fail("E-Model without a name");
  }
  // These checks go by statements and equations as they were read, so they run before
  // completeEquations sorts and fills up the equations and before arrange.
  requireSets(model);
  requireOrigins(model);
  requireValues(model, reader);
  reader.checkOtherMappings();
  completeEquations(model);
  checkData(model, reader.constants());
  arrange(model, reader.marks());
  collectIndexNames(model);
  return model;
}
