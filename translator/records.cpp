// Turns the statements of a model into the records that the program reads by their numbers.

#include "records.h"

#include <algorithm>

#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "words.h"

namespace translation {

using language::Statement;
using Kind = Statement::Kind;
using Source = language::SetDeclaration::Source;

char namesFrom(Source source) {
  switch (source) {
    case Source::Read:
      return 'r';
    case Source::Equal:
      return '=';
    case Source::Expression:
      return 'E';
    case Source::Condition:
      return 'F';
    case Source::Ranked:
      return 'R';
    case Source::Product:
      return 'p';
    default:
      return 'f';
  }
}

int quantityNumber(const Statement& statement) {
  const bool negative = statement.ofSet || (statement.ofVariable && statement.kind == Kind::Display);
  return negative ? -statement.number : statement.number;
}

namespace {

axs::SetStatement setRecord(const language::SetDeclaration& set) {
  axs::SetStatement record;
  record.set = set.number;
  record.name = set.name;
  record.largest = rxinc5::szub(set.number);
  record.sizeFrom = set.source == Source::Listed || set.exactSize ? 'f' : 'e';
  record.namesFrom = namesFrom(set.source);
  record.file = set.file;
  record.header = set.header;
  record.postSimulation = set.postSimulation ? 'y' : 'n';
  record.setA = set.setA;
  record.setB = set.setB;
  switch (set.source) {
    case Source::Equal:
      record.derivation = '=';
      break;
    case Source::Expression:
      record.derivation = 'e';
      break;
    case Source::Product:
      record.derivation = 'p';
      break;
    case Source::Condition:
      record.byCondition = true;
      record.setB = set.subset;
      break;
    case Source::Ranked:
      record.derivation = 'r';
      record.first = set.setA;
      record.last = set.rankedBy;
      record.stem = set.rising ? "u" : "d";
      break;
    default:
      break;
  }
  return record;
}

axs::SubsetStatement subsetRecord(const language::Model& model, const language::SubsetDeclaration& subset) {
  const auto& small = model.sets.at(static_cast<std::size_t>(subset.small - 1));
  const auto& big = model.sets.at(static_cast<std::size_t>(subset.big - 1));
  axs::SubsetStatement record;
  record.subset = subset.number;
  record.small = subset.small;
  record.big = subset.big;
  record.kind = small.source == Source::Condition && small.subset == subset.number ? 'f' : 'e';
  record.smallName = small.name;
  record.bigName = big.name;
  record.postSimulation = subset.postSimulation ? 'y' : 'n';
  return record;
}

/// Number of the read that fills a coefficient; 0 when formulas make it.
int readOf(const language::Model& model, int coefficient) {
  const auto read = std::ranges::find_if(model.formulas, [&](const Statement& s) {
    return (s.kind == Kind::Read || s.kind == Kind::MappingRead) && s.number == coefficient;
  });
  return read == model.formulas.end() ? 0 : rxinc5::igtbn(read->item);
}

/// The item number of a statement. Writes of updated data have none of their own: they go by the update, or
/// else by the statement that first gave the coefficient its values.
int itemOf(const language::Model& model, const Statement& statement) {
  if (statement.item != 0) return statement.item;
  for (const std::vector<Statement>* stage : {&model.updates, &model.formulas}) {
    for (const Statement& other : *stage) {
      const bool gives =
          other.kind == Kind::Update || other.kind == Kind::Read || other.kind == Kind::Formula;
      if (gives && other.number == statement.number) return other.item;
    }
  }
  return 0;
}

void describeCoefficient(axs::DataStatement& record, const language::CoefficientDeclaration& coefficient) {
  record.sets = coefficient.sets;
  record.type = coefficient.type;
  record.name = coefficient.name;
  record.updated = coefficient.updated ? 'y' : 'n';
  record.label = coefficient.label;
  if (record.kind != "wr" || coefficient.domain == 0) return;
  record.kind = "wm";
  record.mappingName = coefficient.name;
  record.domain = coefficient.domain;
  record.codomain = coefficient.codomain;
}

axs::DataStatement dataRecord(const language::Model& model, const Statement& statement) {
  const auto place = static_cast<std::size_t>(statement.number - 1);
  axs::DataStatement record;
  record.kind = statement.kind == Kind::Read ? "rd" : statement.kind == Kind::Write ? "wr" : "ds";
  record.item = itemOf(model, statement);
  record.number = quantityNumber(statement);
  record.ofVariable = statement.ofVariable;
  record.file = record.updateFile = statement.file;
  record.header = record.updateHeader = statement.header;
  record.postSimulation = statement.postSimulation ? 'y' : 'n';
  if (statement.file > 0) {
    record.fileForm = rxinc5::flfm(statement.file);
    record.order = rxinc5::fltoo(statement.file);
    record.separator = rxinc5::flspsp(statement.file);
  }
  if (statement.ofSet) {
    record.type = 's';
    record.name = model.sets.at(place).name;
  } else if (statement.ofVariable) {
    record.sets = model.variables.at(place).sets;
    record.name = model.variables.at(place).name;
    record.label = model.variables.at(place).label;
  } else {
    describeCoefficient(record, model.coefficients.at(place));
    record.read = readOf(model, statement.number);
  }
  if (record.fileForm != 'h') record.updateFile = 0;
  if (statement.kind == Kind::Write) {
    record.longName = statement.label;
    record.updateMode = statement.updated;
    if (statement.updated && record.read == 0) record.preread = 'n';
  } else {
    if (!statement.label.empty()) record.label = statement.label;
    // Data of the reports wait until their sets are known.
    if (statement.postSimulation) record.preread = 'n';
  }
  return record;
}

/// The range that an argument follows, or minus the element it is fixed at.
std::vector<int> references(const std::vector<language::Argument>& arguments,
                            const std::vector<int>& ranges) {
  std::vector<int> result;
  for (const language::Argument& argument : arguments) {
    require(argument.subsets.empty() && argument.mapping == 0, "E-Submatrix needs code of its own");
    if (argument.kind == language::Argument::Kind::Element) {
      result.push_back(-argument.element);
    } else {
      result.push_back(ranges.at(static_cast<std::size_t>(argument.index)));
    }
  }
  return result;
}

axs::SubmatrixRecord submatrixRecord(const language::Model& model, const language::Equation& equation,
                                     const language::Submatrix& submatrix) {
  using Expression = language::Expression;
  axs::SubmatrixRecord record;
  std::vector<int> ranges(equation.indices.size() + 1);
  const auto run = [&](const std::vector<language::Quantifier>& loops, std::vector<int>& sets, int next) {
    for (const language::Quantifier& loop : loops) {
      require(loop.condition.empty(), "E-Submatrix needs code of its own");
      ranges.at(static_cast<std::size_t>(loop.index)) = next++;
      sets.push_back(equation.indices.at(static_cast<std::size_t>(loop.index - 1)).set);
    }
  };
  run(equation.rows, record.rowSets, 1);
  run(submatrix.over, record.furtherSets, 5);

  const language::VariableDeclaration& variable =
      model.variables.at(static_cast<std::size_t>(submatrix.variable - 1));
  record.variable = variable.name;
  record.variableIndices = references(submatrix.arguments, ranges);
  record.variableSets = variable.sets;

  const Expression* value = &submatrix.coefficient;
  while (value->kind == Expression::Kind::Bracket || value->kind == Expression::Kind::Negate) {
    if (value->kind == Expression::Kind::Negate) record.sign = record.sign == '+' ? '-' : '+';
    value = &value->operands.at(0);
  }
  record.isCoefficient = value->kind == Expression::Kind::Coefficient;
  if (record.isCoefficient) {
    record.coefficientIndices = references(value->arguments, ranges);
    record.coefficientSets = model.coefficients.at(static_cast<std::size_t>(value->number - 1)).sets;
  } else {
    require(value->kind == Expression::Kind::Number && value->text.size() <= axs::longestConstant,
            "E-Submatrix needs code of its own");
    record.constant = value->text;
  }
  return record;
}

void addStatement(const language::Model& model, const Statement& statement, std::vector<axs::Entry>& stage) {
  const auto place = static_cast<std::size_t>(statement.number - 1);
  switch (statement.kind) {
    case Kind::Set:
      stage.push_back({statement.item, setRecord(model.sets.at(place))});
      break;
    case Kind::Subset:
      stage.push_back({statement.item, subsetRecord(model, model.subsets.at(place))});
      break;
    case Kind::Read:
    case Kind::Write:
    case Kind::Display:
      stage.push_back({itemOf(model, statement), dataRecord(model, statement)});
      break;
    case Kind::MappingRead:
    case Kind::MappingCheck:
    case Kind::ZeroDivide:
      break;  // The registry and the generated code hold all there is to know.
    default:
      stage.push_back({statement.item, wordsOf(model, statement)});
  }
}

}  // namespace

axs::Contents statementRecords(const language::Model& model) {
  axs::Contents contents;
  auto& [formulas, equations, backsolves, updates] = contents.stages;
  for (const Statement& statement : model.formulas) addStatement(model, statement, formulas);
  for (const Statement& statement : model.backsolves) addStatement(model, statement, backsolves);
  for (const Statement& statement : model.updates) addStatement(model, statement, updates);
  int place = 0;
  for (const language::Equation& equation : model.equations) {
    for (const language::Submatrix& submatrix : equation.submatrices) {
      ++place;
      if (submatrix.record) {
        equations.push_back({place, submatrixRecord(model, equation, submatrix)});
      } else {
        equations.push_back({place, wordsOf(model, equation, submatrix)});
      }
    }
  }
  return contents;
}

}  // namespace translation
