// Walks the trees of statements and collects what they use.

#include "uses.h"

#include <algorithm>

namespace translation {
namespace {

void addOnce(std::vector<int>& list, int number) {
  // The search goes through the whole list because the order of first use has to be kept, which a
  // sorted set would lose.
  if (std::ranges::find(list, number) == list.end()) list.push_back(number);
}

}  // namespace

// An expression comes before its arguments and these before its operands: coefficient 1 with
// mapping 5 in its argument, times coefficient 2, gives 1, 5, 2.
void Uses::add(const language::Expression& expression) {
  using Kind = language::Expression::Kind;
  if (expression.kind == Kind::Coefficient) addOnce(coefficients, expression.number);
  if (expression.kind == Kind::Variable) addOnce(variables, expression.number);
  add(expression.arguments);
  for (const language::Expression& operand : expression.operands) add(operand);
}

void Uses::add(const std::vector<language::Argument>& arguments) {
  for (const language::Argument& argument : arguments) {
    if (argument.mapping != 0) addOnce(coefficients, argument.mapping);
    for (const int relation : argument.subsets) addOnce(subsets, relation);
  }
}

void Uses::add(const std::vector<language::Quantifier>& quantifiers) {
  for (const language::Quantifier& quantifier : quantifiers) {
    // Only conditions count; a loop without one adds nothing.
    for (const language::Expression& condition : quantifier.condition) add(condition);
  }
}

void Uses::add(const language::Submatrix& submatrix) {
  add(submatrix.over);
  add(submatrix.arguments);
  add(submatrix.coefficient);
  for (const language::Submatrix& term : submatrix.more) add(term);
}

// The number of what the statement makes isn't added. Callers that need it, such as usedBy, add it
// themselves.
void Uses::add(const language::Statement& statement) {
  add(statement.quantifiers);
  add(statement.target);
  add(statement.expression);
}

std::vector<int> valuesIn(const language::Expression& expression) {
  using Kind = language::Expression::Kind;
  // The arguments aren't looked at, so mappings in them don't count as values, unlike in
  // Uses::add.
  if (expression.kind == Kind::Coefficient) return {expression.number};
  std::vector<int> values;
  for (const language::Expression& operand : expression.operands) {
    // This rests on the order of Kind: whatever stands from Less on is left out as a condition.
    // IF(c1 < 0, c2) gives only c2.
    if (operand.kind >= Kind::Less) continue;
    for (const int value : valuesIn(operand)) addOnce(values, value);
  }
  return values;
}

}  // namespace translation
