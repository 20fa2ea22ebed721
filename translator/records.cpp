// Turns the statements of a model into the records that the program reads by their numbers.

#include "records.h"

#include <algorithm>

#include "parser/registration.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "words.h"

namespace translation {

using language::Statement;
using Kind = Statement::Kind;

namespace {

/// Number of the read that has this item number, or else of the first that fills a coefficient; 0 when there
/// is none.
int readOf(const language::Model& model, int item, int coefficient) {
  if (item > 0 && rxinc5::igtp(item) == StatementKind::Read) return rxinc5::igtbn(item);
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

/// What the program also has to know of its own reads, writes and displays.
axs::DataStatement ownDataRecord(const language::Model& model, const Statement& statement) {
  axs::DataStatement record = language::dataRecord(model, statement);
  record.item = itemOf(model, statement);
  if (statement.quantity == Quantity::Coefficient) record.read = readOf(model, record.item, statement.number);
  if (statement.kind == Kind::Write) {
    record.updateMode = statement.updated;
    if (statement.updated && record.read == 0) record.preread = false;
  } else if (statement.postSimulation) {
    record.preread = false;  // Data of the reports wait until their sets are known.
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
      sets.push_back(numbered(equation.indices, loop.index).set);
    }
  };
  run(equation.rows, record.rowSets, 1);
  run(submatrix.over, record.furtherSets, 5);

  const language::VariableDeclaration& variable = numbered(model.variables, submatrix.variable);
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
    record.coefficientSets = numbered(model.coefficients, value->number).sets;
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
      stage.push_back({statement.item, language::setRecord(model.sets.at(place))});
      break;
    case Kind::Subset:
      stage.push_back({statement.item, language::subsetRecord(model, model.subsets.at(place))});
      break;
    case Kind::Read:
    case Kind::MappingRead:
    case Kind::Write:
    case Kind::Display:
      stage.push_back({itemOf(model, statement), ownDataRecord(model, statement)});
      break;
    case Kind::MappingCheck:
    case Kind::Transfer:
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
        equations.emplace_back(place, submatrixRecord(model, equation, submatrix));
      } else {
        equations.emplace_back(place, wordsOf(model, equation, submatrix));
      }
    }
  }
  return contents;
}

}  // namespace translation
