// Questions about pieces of arithmetic, each answered by a walk through their tree.

#include "facts.h"

#include <algorithm>

#include "parser/expressions.h"
#include "support/messages.h"
#include "support/numbers.h"
#include "uses.h"

namespace translation {
namespace {

using language::Argument;
using language::Expression;
using Kind = Expression::Kind;

/// Whether the walk meets something of this kind.
template <class Test>
bool holds(const Expression& e, const Test& test) {
  // Asks the expression itself first and then its operands, and stops at the first that passes.
  // Arguments of arrays aren't walked; a test that cares for them has to look at them itself, as
  // usesIndex does.
  return test(e) ||
         std::ranges::any_of(e.operands, [&test](const Expression& part) { return holds(part, test); });
}

bool holdsAggregate(const Expression& e) {
  return holds(e, [](const Expression& part) { return isAggregate(part); });
}

/// Whether an argument is an index over all of its set.
bool isWhole(const Argument& one) {
  return one.kind == Argument::Kind::Index && one.subsets.empty() && one.mapping == 0 && one.offset == 0;
}

/// Whether a condition decides if the second operand is worked out.
bool isChoice(const Expression& e) {
  return e.kind == Kind::If || e.kind == Kind::And || e.kind == Kind::Or;
}

}  // namespace

const Expression& withoutBrackets(const Expression& e) {
  return e.kind == Kind::Bracket ? withoutBrackets(e.operands[0]) : e;
}

/// Neither ID01 nor a number but 0 is ever 0, so a division by them can't fail.
bool isWatched(const Expression& e) {
  // Leans on the order of the kinds: all from Power to Log10 are watched, and a kind put between
  // them would be too.
  if (e.kind != Kind::Divide) return e.kind >= Kind::Power && e.kind <= Kind::Log10;
  const Expression& divisor = withoutBrackets(e.operands[1]);
  // x / 4 and x / (4) aren't watched; x / 0 is, and so is a division by a coefficient.
  return divisor.kind != Kind::Id01 && (divisor.kind != Kind::Number || ovchtr(divisor.text) == 0.0F);
}

int watchedOperations(const Expression& e) {
  int total = isWatched(e);
  for (const Expression& operand : e.operands) total += watchedOperations(operand);
  return total;
}

bool runsOverAll(const language::Statement& statement, const Argument& argument) {
  const auto chooses = [](const language::Quantifier& loop) { return !loop.condition.empty(); };
  // An index that stands twice on the left, as in X(i,i), reaches the diagonal alone, and a
  // condition on any of the loops may leave elements out, so both give no.
  return isWhole(argument) && std::ranges::count(statement.target, argument.index, &Argument::index) == 1 &&
         std::ranges::none_of(statement.quantifiers, chooses);
}

bool givesAll(const language::Statement& statement) {
  return std::ranges::all_of(statement.target,
                             [&](const Argument& one) { return runsOverAll(statement, one); });
}

bool isChange(const Expression& e) {
  const auto part = [&e](std::size_t k) { return isChange(e.operands[k]); };
  switch (e.kind) {
    case Kind::Variable:
      return true;
    case Kind::Number:
      return ovchtr(e.text) == 0.0F;
    case Kind::Add:
    case Kind::Subtract:
      return part(0) && part(1);
    case Kind::Multiply:
      // Exactly one factor may be a change: with two the term would be of second order, with none
      // it wouldn't vanish.
      return part(0) != part(1);
    case Kind::If:
      return part(1);
    case Kind::Bracket:
    case Kind::Negate:
    case Kind::Divide:
    case Kind::Sum:
      // For a quotient the numerator decides, and for a sum its term; the divisor and the sum's
      // condition aren't looked at.
      return part(0);
    default:
      return false;
  }
}

bool addsPercentages(const language::Model& model, const Expression& e) {
  if (e.kind == Kind::Variable) return numbered(model.variables, e.number).kind == Measure::Percent;
  const bool isShare = e.kind == Kind::Multiply || e.kind == Kind::Divide;
  // Kinds from Less on are cut off by their order in the enumeration. In a product or quotient
  // that holds values, the percentage is taken of something, so what is below it no longer counts.
  if (e.kind >= Kind::Less || (isShare && !valuesIn(e).empty())) return false;
  return std::ranges::any_of(e.operands,
                             [&](const Expression& part) { return addsPercentages(model, part); });
}

bool usesLaterPeriods(const language::Statement& formula) {
  const auto isThere = [](const Argument& used, const Argument& given) {
    // Arguments by different indices aren't compared. X(t) = X(t+1) uses a later period, as 1 > 0;
    // X(t+1) = X(t) doesn't.
    return used.index != given.index || used.offset <= given.offset;
  };
  return holds(formula.expression, [&](const Expression& part) {
    return part.kind == Kind::Coefficient && part.number == formula.number &&
           !std::ranges::equal(part.arguments, formula.target, isThere);
  });
}

bool usesWholePeriods(const language::Statement& formula, int index) {
  return holds(formula.expression, [&](const Expression& part) {
    if (part.kind != Kind::Coefficient || part.number != formula.number) return false;
    bool isEarlier = false, isElsewhere = false;
    for (std::size_t k = 0; k < part.arguments.size(); ++k) {
      const Argument &used = part.arguments[k], &given = formula.target[k];
      isEarlier |= used.index == index && given.index == index && used.offset < given.offset;
      isElsewhere |= used.index != given.index || used.mapping != given.mapping;
    }
    // Both must hold for the same use. For index t, X(i,t+1) = X(j,t) says yes: t comes before
    // t+1, and j isn't i. X(i,t+1) = X(i,t) says no.
    return isEarlier && isElsewhere;
  });
}

bool usesIndex(const Expression& e, int index) {
  const auto isAsked = [index](const Argument& one) {
    return one.kind == Argument::Kind::Index && one.index == index;
  };
  return holds(e, [&](const Expression& part) {
    return (part.kind == Kind::Position && part.index == index) ||
           std::ranges::any_of(part.arguments, isAsked);
  });
}

std::string realPart(const language::Model& model, const Expression& e) {
  const auto named = [](const char* what, const std::string& name) {
    return filled("the {} '{}'", what, name);
  };
  switch (e.kind) {
    case Kind::Number:
      return language::wholeNumber(e) ? "" : e.text;
    case Kind::Coefficient: {
      const auto& c = numbered(model.coefficients, e.number);
      return c.type == DataType::Whole ? "" : named("real coefficient", c.name);
    }
    case Kind::Variable:
      return named("variable", numbered(model.variables, e.number).name);
    case Kind::Divide:
      return "a division";
    case Kind::SquareRoot:
    case Kind::Loge:
    case Kind::Log10:
      return "a root or a logarithm";
    default:
      break;
  }
  // The condition of an IF, its first operand, and that of a sum, its second, don't affect whether
  // the value is whole. A comparison is searched on both sides, by which FunctionCode::condition
  // chooses its arithmetic.
  const std::size_t first = e.kind == Kind::If ? 1 : 0, last = isAggregate(e) ? 1 : e.operands.size();
  for (std::size_t k = first; k < last; ++k) {
    if (std::string part = realPart(model, e.operands[k]); !part.empty()) return part;
  }
  return "";
}

bool gainsFromStrips(const Expression& e, int index) {
  bool hasSum = false, runsAlong = false;
  const auto fits = [&](const auto& self, const Expression& one) -> bool {
    // What is the same for all elements is worked out once for a strip.
    if (!usesIndex(one, index) && watchedOperations(one) == 0) return true;
    for (std::size_t k = 0; k < one.arguments.size(); ++k) {
      if (one.arguments[k].kind != Argument::Kind::Index || one.arguments[k].index != index) continue;
      // Elements along the first argument lie next to each other; at any later place, neighbours
      // along the index would be fetched from far apart.
      if (k > 0) return false;
      runsAlong = true;
    }
    if (isChoice(one) && holdsAggregate(one.operands[1])) return false;
    if (isAggregate(one)) {
      hasSum = true;
      const bool hasCondition = one.operands.size() > 1;
      if (one.kind != Kind::Sum || (hasCondition && holdsAggregate(one.operands[0]))) return false;
    }
    return std::ranges::all_of(one.operands, [&](const Expression& part) { return self(self, part); });
  };
  // SUM(j, A(i,j) * B(j)) gains for i: B(j) is the same for all elements, and A has i first. With
  // A(j,i) it doesn't. A sum that leaves i out doesn't count either, as it is worked out once.
  return fits(fits, e) && hasSum && runsAlong;
}

bool failsForAll(const Expression& e, int index) {
  if (watchedOperations(e) == 0) return true;
  if (isChoice(e)) return false;
  // A numerator may use the index, as only the divisor can make a division fail: for i, A(i) /
  // B(j) passes and A(i) / B(i) doesn't. The other watched operations may not use it at all.
  if (isWatched(e) && usesIndex(e.kind == Kind::Divide ? e.operands[1] : e, index)) return false;
  if (isAggregate(e) && e.operands.size() > 1 && usesIndex(e.operands[1], index)) return false;
  return std::ranges::all_of(e.operands,
                             [index](const Expression& part) { return failsForAll(part, index); });
}

}  // namespace translation
