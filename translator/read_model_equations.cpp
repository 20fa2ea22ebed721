// Equations and backsolves. An equation is written as a sum of terms, each a coefficient times one variable,
// that adds up to 0; it becomes one submatrix a variable.

#include <algorithm>

#include "facts.h"
#include "levels.h"
#include "read_model_statements.h"
#include "support/messages.h"
#include "support/names.h"
#include "uses.h"

using namespace language;

namespace {

using Kind = Expression::Kind;

/// A sign before a product belongs to its first factor.
void negateFirst(Expression& expression) {
  // Goes down the left operands to the first factor: for a*b/c the minus ends up at a, giving
  // (-a)*b/c. Anything else, such as a bracket, is negated as a whole.
  if (expression.kind == Kind::Multiply || expression.kind == Kind::Divide) {
    negateFirst(expression.operands[0]);
    return;
  }
  Expression negative;
  negative.kind = Kind::Negate;
  negative.operands.push_back(std::move(expression));
  expression = std::move(negative);
}

// Tells collect whether the factor before a variable holds another one, as then the term would no
// longer be linear.
bool holdsVariable(const Expression& expression) {
  translation::Uses uses;
  uses.add(expression);
  return !uses.variables.empty();
}

/// Whether an index beside the rows, or a further term, leads to a place that has a value already.
bool canMeet(const Submatrix& submatrix) {
  // True if the loop's index is itself an argument of the variable, without a mapping, so that
  // each of its elements leads to another place. In SUM(j,S, a(j)*x(j)) it does; with x(i), or
  // with j mapped, several elements can add to the same place. Without loops nothing can meet,
  // unless there are further terms.
  const auto leadsElsewhere = [&submatrix](const Quantifier& loop) {
    return std::ranges::any_of(submatrix.arguments, [&loop](const Argument& argument) {
      return argument.index == loop.index && argument.mapping == 0;
    });
  };
  return !submatrix.more.empty() || !std::ranges::all_of(submatrix.over, leadsElsewhere);
}

}  // namespace

// Walks down to the single terms. negative carries the sign gathered on the way, and over the sums
// around the term, outermost first; it is passed by value, so that one branch doesn't see the sums
// of the other. position is only for the complaint.
void ModelReader::collect(Equation& equation, const Expression& terms, bool negative,
                          std::vector<Quantifier> over, std::size_t position) {
  switch (terms.kind) {
    case Kind::Add:
    case Kind::Subtract:
      collect(equation, terms.operands[0], negative, over, position);
      // A minus turns the sign that came from outside: in a*x - (b*y - c*z), b*y becomes negative
      // and c*z positive again.
      collect(equation, terms.operands[1], negative != (terms.kind == Kind::Subtract), over, position);
      return;
    case Kind::Sum:
      // The first operand is what is summed; those behind it, if any, become the condition of the
      // loop.
      over.push_back({terms.index, {terms.operands.begin() + 1, terms.operands.end()}});
      collect(equation, terms.operands[0], negative, over, position);
      return;
    case Kind::Negate:
    case Kind::Bracket:
      collect(equation, terms.operands[0], negative != (terms.kind == Kind::Negate), over, position);
      return;
    default:
      break;
  }
  // Only the right factor can be the variable, so x*a is refused. A variable alone counts as a
  // product with 1.
  const bool isProduct = terms.kind == Kind::Multiply;
  const Expression& variable = isProduct ? terms.operands[1] : terms;
  if (variable.kind != Kind::Variable || (isProduct && holdsVariable(terms.operands[0]))) {
    throw Complaint{position,
                    "Every term of an equation must end with the one variable that it multiplies.\n"
                    "  Write a*p + a*q for a*(p + q), SUM(i,SET, a*p(i)) for a*SUM(i,SET, p(i)), and\n"
                    "  IF(condition, a)*p for IF(condition, a*p)."};
  }
  Submatrix submatrix;
  submatrix.variable = variable.number;
  submatrix.arguments = variable.arguments;
  submatrix.over = std::move(over);
  if (isProduct) {
    const Expression& factor = terms.operands[0];
    // Brackets around the whole factor can go, unless a minus comes before them: -(a + b) without
    // them would change only the sign of a.
    submatrix.coefficient = factor.kind == Kind::Bracket && !negative ? factor.operands[0] : factor;
  } else {
    submatrix.coefficient.text = std::string("1");
  }
  if (negative) negateFirst(submatrix.coefficient);
  // Each variable has one entry in the equation, and its further terms go into more of that entry.
  // So a*x + b*y + c*x gives two submatrices, with c in more of the one for x.
  const auto same = std::ranges::find(equation.submatrices, submatrix.variable, &Submatrix::variable);
  auto& ofVariable = same == equation.submatrices.end() ? equation.submatrices : same->more;
  ofVariable.push_back(std::move(submatrix));
}

void ModelReader::beginningOf(Equation& equation) {
  const std::size_t position = scanner_.position();
  equation.name = newName(names::equation);
  // The new equation joins the model only at the end of its statement, so it can't be its own
  // namesake here.
  const auto isNamesake = [&](const Equation& other) { return sameName(other.name, equation.name); };
  if (std::ranges::any_of(model_.equations, isNamesake))
    throw Complaint{position, "This equation is there already."};
  label(equation.label);
}

// Without "@" the number stays as it is, and numberEquations later gives one to each equation that
// still has 0.
void ModelReader::endOf(Equation& equation) {
  if (scanner_.accept("@")) equation.number = scanner_.integer("Expecting the number of the equation.");
  end();
  equation.source = source_;
}

void ModelReader::equation() {
  const bool isInLevels = has(qualifiers({"levels"}), "levels");
  Equation equation;
  const std::size_t position = scanner_.position();
  beginningOf(equation);
  ExpressionReader reader(model_, scanner_, equation.indices);
  equation.rows = reader.quantifiers();
  if (std::ranges::any_of(equation.rows, [](const Quantifier& one) { return !one.condition.empty(); })) {
    throw Complaint{position, "The rows of an equation can't have a condition."};
  }
  const Expression terms = reader.expression();
  scanner_.expect("=");
  // In levels both sides can be any expression, and their difference is what must stay 0.
  // Otherwise the right side has to be a plain 0, and the left side already is the sum of terms.
  if (isInLevels) {
    linearise(equation, translation::difference(terms, reader.expression()), position);
  } else {
    if (scanner_.next().text != "0")
      throw Complaint{position, "An equation ends with \"= 0\": all its terms stand before that."};
    collect(equation, terms, false, {}, position);
  }
  // Only now are all terms collected; earlier, more could still be empty for a variable that comes
  // again.
  for (Submatrix& submatrix : equation.submatrices) submatrix.meets = canMeet(submatrix);
  endOf(equation);
  std::ranges::stable_sort(equation.submatrices, {}, &Submatrix::variable);
  model_.equations.push_back(std::move(equation));
}

/// BACKSOLVE E_x (ALL, ...) x(...) = ...; the equation's name, and the variable that it gives after the
/// solution.
void ModelReader::backsolve() {
  // This equation holds only name, label, number and rows, no submatrices; the formula itself is
  // in the statement.
  Equation equation;
  Statement statement;
  statement.kind = Statement::Kind::Backsolve;
  const std::size_t position = scanner_.position();
  beginningOf(equation);
  statement.quantity = Quantity::Variable;
  assignment(statement);
  endOf(equation);
  requireWholeTarget(statement, position);
  auto& variable = numbered(model_.variables, statement.number);
  if (variable.status == Status::Backsolved)
    throw Complaint{position, filled("'{}' is backsolved already.", variable.name)};
  if (!translation::isChange(statement.expression))
    throw Complaint{position, "A backsolve adds up changes: one variable in each term, times coefficients."};
  // Changed only after the checks, so a refused backsolve leaves the variable as it was. From then
  // on requireValues takes it for missing until this backsolve is passed.
  variable.status = Status::Backsolved;
  equation.status = EquationStatus::Backsolving;
  // The indices of the ALL loops come first in the statement, one for each quantifier. The
  // equation takes just these.
  equation.indices.assign(statement.indices.begin(),
                          statement.indices.begin() + statement.quantifiers.size());
  equation.rows = statement.quantifiers;
  // Each backsolve adds one equation and one statement, in the same order; numberEquations pairs
  // them by that.
  model_.equations.push_back(std::move(equation));
  place(statement);
  model_.backsolves.push_back(std::move(statement));
}
