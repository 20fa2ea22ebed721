// Turns the statements of a model into the records that the program reads by their numbers.

#include "records.h"

#include <algorithm>

#include "parser/registration.h"
#include "registry/rxinc5.h"
#include "support/messages.h"
#include "words.h"

namespace translation {

using language::Statement;
using Kind = Statement::Kind;

namespace {

/// What the program also has to know of its own reads, writes and displays.
axs::DataStatement ownDataRecord(const language::Model& model, const Statement& statement) {
  axs::DataStatement record = language::dataRecord(model, statement);
  // The registry is asked only for a positive item number. Where it lists the item as a read, its
  // own number replaces the one that dataRecord gave.
  if (record.item > 0 && rxinc5::igtp(record.item) == StatementKind::Read)
    record.read = rxinc5::igtbn(record.item);
  if (statement.kind == Kind::Write) {
    record.updateMode = statement.updated;
    // This needs the read number settled above: a write of updated data loses the preread mark
    // only if no read stands behind it.
    if (statement.updated && record.read == 0) record.preread = false;
  } else if (statement.postSimulation) {
    record.preread = false;  // Data of the reports wait until their sets are known.
  }
  return record;
}

/// The range that each argument follows, or minus the element it is fixed at; nothing where there is more to
/// one.
std::optional<std::vector<int>> references(const std::vector<language::Argument>& arguments,
                                           const std::vector<int>& ranges) {
  std::vector<int> result;
  for (const language::Argument& argument : arguments) {
    // One argument of this sort gives nothing for the whole list. An empty list still gives an
    // empty vector, which callers take as a result.
    if (!argument.subsets.empty() || argument.mapping != 0 || argument.offset != 0) return {};
    const bool isFixed = argument.kind == language::Argument::Kind::Element;
    // The sign tells the cases apart: an index on range 2 gives 2, element 7 gives -7.
    result.push_back(isFixed ? -argument.element : ranges.at(argument.index));
  }
  return result;
}

void addStatement(const language::Model& model, const Statement& statement, std::vector<axs::Entry>& stage) {
  switch (statement.kind) {
    case Kind::Set:
      stage.push_back({statement.item, language::setRecord(numbered(model.sets, statement.number))});
      break;
    case Kind::Subset:
      stage.push_back(
          {statement.item, language::subsetRecord(model, numbered(model.subsets, statement.number))});
      break;
    case Kind::Read:
    case Kind::MappingRead:
    case Kind::Write:
    case Kind::Display:
      stage.push_back({statement.item, ownDataRecord(model, statement)});
      break;
    case Kind::MappingCheck:
    case Kind::Transfer:
    case Kind::ZeroDivide:
      break;  // The registry and the generated code hold all there is to know.
    // Formulas, backsolves, updates, assertions and set formulas end here; their entry holds words
    // instead of a record.
    default:
      stage.push_back({statement.item, wordsOf(model, statement)});
  }
}

}  // namespace

// The code writer asks this function too: where it gives a record, the submatrix gets a call that
// reads it, otherwise a routine. A new refusal here therefore changes both outputs together.
std::optional<axs::SubmatrixRecord> recordOf(const language::Model& model, const language::Equation& equation,
                                             const language::Submatrix& submatrix) {
  using Expression = language::Expression;
  axs::SubmatrixRecord record;
  // Indices count from 1, so one more place lets an index be used directly as a subscript.
  std::vector<int> ranges(equation.indices.size() + 1);
  // Gives the loops successive range numbers from next on and notes their sets. It fails on a
  // condition or when the record has no room for another set.
  const auto run = [&](const std::vector<language::Quantifier>& loops, std::vector<int>& sets, int next) {
    for (const language::Quantifier& loop : loops) {
      if (!loop.condition.empty() || sets.size() == axs::mostRanges) return false;
      ranges.at(loop.index) = next++;
      sets.push_back(numbered(equation.indices, loop.index).set);
    }
    return true;
  };
  // Rows take the numbers from 1, sums those from 1 + mostRanges. Each block holds at most
  // mostRanges, so they can't overlap: two rows and one sum get 1, 2 and 1 + mostRanges.
  if (submatrix.meets || !run(equation.rows, record.rowSets, 1) ||
      !run(submatrix.over, record.furtherSets, 1 + axs::mostRanges))
    return {};

  // Only one outer minus is taken off and kept as the sign. A second one leaves a value that is
  // neither coefficient nor number, which is refused below.
  const bool isNegative = submatrix.coefficient.kind == Expression::Kind::Negate;
  const Expression& value = isNegative ? submatrix.coefficient.operands[0] : submatrix.coefficient;
  const auto ofVariable = references(submatrix.arguments, ranges),
             ofCoefficient = references(value.arguments, ranges);
  if (!ofVariable || !ofCoefficient) return {};
  const language::VariableDeclaration& variable = numbered(model.variables, submatrix.variable);
  record.sign = isNegative ? '-' : '+';
  record.variable = variable.name;
  record.variableIndices = *ofVariable;
  record.variableSets = variable.sets;
  record.isCoefficient = value.kind == Expression::Kind::Coefficient;
  if (record.isCoefficient) {
    const language::CoefficientDeclaration& coefficient = numbered(model.coefficients, value.number);
    // A coefficient of whole numbers is refused, so its submatrix gets a routine.
    if (coefficient.type != DataType::Real) return {};
    record.coefficientIndices = *ofCoefficient;
    record.coefficientSets = coefficient.sets;
  } else {
    // A constant must also fit its field; a longer one is left to generated code.
    if (value.kind != Expression::Kind::Number || value.text.size() > axs::longestConstant) return {};
    record.constant = value.text;
  }
  return record;
}

axs::Contents statementRecords(const language::Model& model) {
  axs::Contents contents;
  // These names are bound by position, so they must follow the order of the stages in Contents.
  auto& [formulas, equations, backsolves, updates] = contents.stages;
  for (const Statement& statement : model.formulas) addStatement(model, statement, formulas);
  for (const Statement& statement : model.backsolves) addStatement(model, statement, backsolves);
  for (const Statement& statement : model.updates) addStatement(model, statement, updates);
  // Runs on through all equations. The calls in the generated code carry the same count, so both
  // must pass the submatrices in the same order.
  int place = 0;
  for (const language::Equation& equation : model.equations) {
    for (const language::Submatrix& submatrix : equation.submatrices) {
      ++place;
      if (auto record = recordOf(model, equation, submatrix)) {
        equations.emplace_back(place, std::move(*record));
      } else {
        equations.emplace_back(place, wordsOf(model, equation, submatrix));
      }
    }
  }
  return contents;
}

}  // namespace translation
