// The rules of differentiation. A walk goes down an expression to each level in it and takes along by what
// the rest of the expression multiplies its change.

#include "levels.h"

#include <algorithm>
#include <ranges>

#include "parser/expressions.h"
#include "parser/scanner.h"
#include "support/messages.h"

namespace translation {
namespace {

using namespace language;
using Kind = Expression::Kind;

Expression number(const char* text) {
  Expression result;
  result.text = text;
  return result;
}

// Goes by the text, so "1.0" doesn't count and stays in a product as a factor.
bool isOne(const Expression& e) {
  return e.kind == Kind::Number && e.text == "1";
}

Expression wrapped(Kind kind, Expression inner) {
  Expression result;
  result.kind = kind;
  result.operands.push_back(std::move(inner));
  return result;
}

// How firmly an operator holds its operands: 1 for sums and differences, 2 for products, quotients
// and a minus sign, 3 for all else. Brackets have 3 too, so what is wrapped once isn't wrapped
// again.
int tightness(Kind kind) {
  if (kind == Kind::Add || kind == Kind::Subtract) return 1;
  return kind == Kind::Multiply || kind == Kind::Divide || kind == Kind::Negate ? 2 : 3;
}

/// Two operands, in brackets where they need them.
Expression node(Kind kind, Expression left, Expression right) {
  // An equally tight operand needs brackets on the right only: (a - b) - c can do without them,
  // but a - (b - c) would change its value.
  if (tightness(left.kind) < tightness(kind)) left = wrapped(Kind::Bracket, std::move(left));
  if (tightness(right.kind) <= tightness(kind)) right = wrapped(Kind::Bracket, std::move(right));
  Expression result = wrapped(kind, std::move(left));
  result.operands.push_back(std::move(right));
  return result;
}

Expression negative(Expression e) {
  // Two minus signs cancel, so walking through nested differences doesn't pile them up.
  if (e.kind == Kind::Negate) return Expression(e.operands[0]);
  if (tightness(e.kind) < 3) e = wrapped(Kind::Bracket, std::move(e));
  return wrapped(Kind::Negate, std::move(e));
}

// Leaves out factors of 1, with which the walk starts, and turns -1 * b into -b. In a - X * Y the
// factor of X is thus -Y, not -1 * Y.
Expression product(Expression a, Expression b) {
  if (isOne(a)) return b;
  if (isOne(b)) return a;
  if (a.kind == Kind::Negate && isOne(a.operands[0])) return negative(std::move(b));
  return node(Kind::Multiply, std::move(a), std::move(b));
}

Expression square(Expression e) {
  if (tightness(e.kind) < 3) e = wrapped(Kind::Bracket, std::move(e));
  return wrapped(Kind::Square, std::move(e));
}

// Changes the arguments and operands along with the node itself, so a sum and the uses of its
// index inside it, conditions included, stay in step.
void replaceIndex(Expression& e, int from, int to) {
  if (e.index == from) e.index = to;
  for (Argument& argument : e.arguments) {
    if (argument.kind == Argument::Kind::Index && argument.index == from) argument.index = to;
  }
  for (Expression& part : e.operands) replaceIndex(part, from, to);
}

// Collects the terms of one expression. over_ and conditions_ are stacks of the sums and IFs
// around the place that down() has reached; add() copies them into the term it makes, so each push
// needs its pop once the operand is done.
class Walk {
 public:
  Walk(const Model& model, std::vector<Index>& indices) : model_(model), indices_(indices) {}

  void down(const Expression& e, const Expression& factor);
  std::vector<Submatrix> take() { return std::move(terms_); }

 private:
  bool changes(const Expression& e) const;
  void add(int variable, const std::vector<Argument>& arguments, Expression factor);
  void separateSums(Expression& e);
  std::string newName(const std::string& name) const;

  const Model& model_;
  std::vector<Index>& indices_;
  std::vector<Quantifier> over_;
  std::vector<Expression> conditions_;  ///< of each IF around this place
  std::vector<Submatrix> terms_;
};

// Whether a variable or the level of one occurs anywhere in the expression, conditions of sums and
// IFs included.
bool Walk::changes(const Expression& e) const {
  if (e.kind == Kind::Variable) return true;
  if (e.kind == Kind::Coefficient && numbered(model_.coefficients, e.number).levelsOf > 0) return true;
  return std::ranges::any_of(e.operands, [this](const Expression& part) { return changes(part); });
}

void Walk::down(const Expression& e, const Expression& factor) {
  const auto part = [&e](std::size_t k) -> const Expression& { return e.operands[k]; };
  switch (e.kind) {
    case Kind::Add:
    case Kind::Subtract:
      down(part(0), factor);
      return down(part(1), e.kind == Kind::Add ? factor : negative(factor));
    case Kind::Negate:
      return down(part(0), negative(factor));
    case Kind::Bracket:
      return down(part(0), factor);
    case Kind::Multiply:
      // One operand is walked while the other joins the factor: X * Y with factor 1 visits X with
      // factor Y, then Y with factor X.
      down(part(0), product(factor, part(1)));
      return down(part(1), product(factor, part(0)));
    case Kind::Divide:
      // The quotient rule: a / b gives 1 / b for a change of a, and -(a / b^2) for one of b. The
      // second factor is built only if the divisor can change.
      down(part(0), node(Kind::Divide, factor, part(1)));
      if (!changes(part(1))) return;
      return down(part(1), negative(node(Kind::Divide, product(factor, part(0)), square(part(1)))));
    case Kind::Square:
      // The change of X^2 is 2 * X times that of X.
      return down(part(0), product(factor, product(number("2"), part(0))));
    case Kind::If:
      // Only the value is walked. The condition yields no term of its own but guards the terms
      // found under it.
      conditions_.push_back(part(0));
      down(part(1), factor);
      return conditions_.pop_back();
    case Kind::Sum:
      // Operand 0 is what is summed; the operands behind it are the conditions of the loop.
      over_.push_back({e.index, {e.operands.begin() + 1, e.operands.end()}});
      down(part(0), factor);
      return over_.pop_back();
    case Kind::Variable: {
      const VariableDeclaration& variable = numbered(model_.variables, e.number);
      // A variable by itself must already be a change in absolute terms, and its factor must hold
      // neither a level nor another variable, or the result wouldn't be linear.
      if (variable.kind == Measure::Percent || changes(factor))
        throw Complaint{
            0, filled("'{}' is a change, not a level. \"Variable (levels)\" declares both.", variable.name)};
      return add(e.number, e.arguments, factor);
    }
    case Kind::Coefficient: {
      const int variable = numbered(model_.coefficients, e.number).levelsOf;
      if (variable <= 0) return;
      // A percentage change x moves the level X by X * x / 100: with X = 50 and x = 2 that is 1.
      // Other variables hold the change itself, so their factor stays as it is.
      const bool inPercent = numbered(model_.variables, variable).kind == Measure::Percent;
      return add(variable, e.arguments,
                 inPercent ? node(Kind::Divide, product(factor, e), number("100")) : factor);
    }
    default:
      // Other kinds of expression pass without a term as long as nothing in them changes.
      if (changes(e))
        throw Complaint{0,
                        "Of functions of a level only squares, IF and SUM can be linearised.\n"
                        "  Write others in changes, without \"(levels)\": p_Q - 0.3*p_L = 0 for Q = L^0.3."};
  }
}

std::string Walk::newName(const std::string& name) const {
  // Tries i2, i3 and so on for an index i until a name is free among all indices so far.
  for (int i = 2;; ++i) {
    const std::string candidate = name + std::to_string(i);
    if (std::ranges::find(indices_, candidate, &Index::name) == indices_.end()) return candidate;
  }
}

/// A sum that now stands within the loop of another one, maybe of the same, needs its own index.
void Walk::separateSums(Expression& e) {
  if (isAggregate(e)) {
    // A copy, because the push_back below may move the elements of indices_.
    const Index old = numbered(indices_, e.index);
    indices_.push_back({newName(old.name), old.set});
    // Indices are numbered from 1, so the one just added has the size as its number. Renaming
    // comes before the descent, which then gives inner sums indices of their own.
    replaceIndex(e, e.index, static_cast<int>(indices_.size()));
  }
  for (Expression& part : e.operands) separateSums(part);
}

/// Terms of one variable with the same arguments become one. Nothing of a term is worked out where a
/// condition doesn't hold.
void Walk::add(int variable, const std::vector<Argument>& arguments, Expression factor) {
  // Wraps from the innermost condition outwards, so the outer IF ends up outside and is tested
  // first.
  for (const Expression& condition : conditions_ | std::views::reverse) {
    Expression held = wrapped(Kind::If, condition);
    held.operands.push_back(std::move(factor));
    factor = std::move(held);
  }
  // Squaring SUM(i, X(i)) puts a term inside the loop over i whose factor holds that same sum;
  // without a new index the two would clash. Conditions are wrapped in by now, so sums in them are
  // renamed too.
  if (!over_.empty()) separateSums(factor);
  // terms_ has one entry for a variable; its terms with other arguments or loops hang in more of
  // that entry.
  const auto first = std::ranges::find(terms_, variable, &Submatrix::variable);
  const auto joins = [&](const Submatrix& term) {
    // Terms within sums stay apart, even with equal arguments. Outside them, X * X gives two terms
    // with factor X for an absolute change, which become one with X + X.
    return over_.empty() && term.over.empty() && term.arguments == arguments;
  };
  if (first != terms_.end()) {
    const auto same = std::ranges::find_if(first->more, joins);
    Submatrix* const term = joins(*first) ? &*first : same != first->more.end() ? &*same : nullptr;
    if (term) {
      term->coefficient = node(Kind::Add, std::move(term->coefficient), std::move(factor));
      return;
    }
  }
  Submatrix& term = first == terms_.end() ? terms_.emplace_back() : first->more.emplace_back();
  term.variable = variable;
  term.arguments = arguments;
  term.over = over_;
  term.coefficient = std::move(factor);
}

}  // namespace

// Only the text "0" counts as zero; "0.0" is subtracted like any other number.
Expression difference(Expression left, Expression right) {
  const bool isZero = right.kind == Kind::Number && right.text == "0";
  return isZero ? left : node(Kind::Subtract, std::move(left), std::move(right));
}

// Starts with the factor 1. New indices go to the end of the caller's list, so numbers already in
// use stay valid.
std::vector<Submatrix> changesOf(const Model& model, const Expression& levels, std::vector<Index>& indices) {
  Walk walk(model, indices);
  walk.down(levels, number("1"));
  return walk.take();
}

// Variables are changes and count as 0 here, while coefficients keep their values.
Expression valueOf(Expression levels) {
  if (levels.kind == Kind::Variable) return number("0");
  const bool isSum = levels.kind == Kind::Add || levels.kind == Kind::Subtract;
  // Drops the variable with its operator instead of leaving a zero: X + p - q becomes X. On the
  // left it does become 0, so p + X gives 0 + X.
  if (isSum && levels.operands[1].kind == Kind::Variable) return valueOf(std::move(levels.operands[0]));
  for (Expression& part : levels.operands) part = valueOf(std::move(part));
  return levels;
}

}  // namespace translation
