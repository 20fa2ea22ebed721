// Evaluates set expressions. All operators have the same rank and group from the left; brackets group
// otherwise. Names are compared without regard to case, and the first form of a name is kept.

#include "registry/set_expression.h"

#include <algorithm>
#include <span>

#include "registry/elements.h"
#include "registry/kgbas1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

using Names = std::vector<std::string>;
using setexpression::Fault;
using enum setexpression::Term;

constexpr std::string_view signs = "ui+-\\";  ///< of the operators in messages, from Union down

/// Part of an expression: its elements, and how it reads in a message.
struct Operand {
  Names names;
  std::string text;
  // Picks the wording of faults, "set" or "expression". Single elements and anything in brackets
  // count as expressions, even a lone set in brackets.
  bool isSet = false;  ///< one set by its name
};

// Works by recursive descent: expression joins operands from left to right, and operand calls
// expression again for what stands in brackets. Both use up terms_ and singles_ from the front, so
// an object can evaluate only once. The two functions are held by reference and must outlive it.
class Evaluation {
 public:
  Evaluation(std::span<const int> terms, std::span<const std::string> singles,
             const std::function<std::span<const std::string>(int)>& elementsOf,
             const std::function<std::string(int)>& nameOf)
      : terms_(terms), singles_(singles), elementsOf_(elementsOf), nameOf_(nameOf) {}

  Names all() {
    Operand result = expression();
    // A closing bracket without an opening one stops expression early, and the terms left over
    // show it here.
    require(terms_.empty(), "E-Expect TopSetExpStack=1 and TopSetExpOpStack=1");
    return std::move(result.names);
  }

 private:
  int take() {
    require(!terms_.empty(), "E-Expect STATE=2 at end of expression");
    const int term = terms_.front();
    terms_ = terms_.subspan(1);
    return term;
  }

  Operand expression() {
    Operand left = operand();
    // The closing bracket stays in terms_ for operand, which takes it. Without brackets, A - B + C
    // is worked out as (A - B) + C.
    while (!terms_.empty() && terms_.front() != Close) {
      // Taken in a statement of its own, since the order in which arguments of a call are
      // evaluated isn't fixed and the operator must leave terms_ before its right operand.
      const int operation = take();
      left = combined(std::move(left), operation, operand());
    }
    return left;
  }

  Operand operand() {
    const int term = take();
    if (term > 0) {
      const std::span<const std::string> names = elementsOf_(term);
      return {{names.begin(), names.end()}, nameOf_(term), true};
    }
    // The term only says that a single element stands here; its name is the next of singles_,
    // which therefore has to list them in the order of the expression.
    if (term <= Single) {
      require(!singles_.empty(), "E-DimSetSingletonArray problem");
      const std::string name = singles_.front();
      singles_ = singles_.subspan(1);
      return {{name}, '"' + name + '"', false};
    }
    require(term == Open, "E-Unexpected value in state 1");
    Operand inner = expression();
    // The inner expression stops at a closing bracket or at the end of the terms. In the second
    // case take already reports the missing term.
    require(take() == Close, "E-Unexpected value in state 2");
    return {std::move(inner.names), "(" + inner.text + ")", false};
  }

  // The result keeps the order of the left operand, followed by what the right one adds. For {a,
  // b} and {b, c}, Union gives a, b, c, Intersect gives b and Without gives a, while Plus is
  // refused because of b and Minus because of c.
  Operand combined(Operand left, int operation, Operand right) {
    const NameIndex inLeft(left.names), inRight(right.names);
    const auto isIn = [](const NameIndex& index) {
      return [&index](const std::string& n) { return index.position(n) > 0; };
    };
    Operand result;
    const auto keep = [&result](const Names& from, auto wanted) {
      std::ranges::copy_if(from, std::back_inserter(result.names), wanted);
    };
    switch (operation) {
      case Union:
        result.names = left.names;
        keep(right.names, std::not_fn(isIn(inLeft)));
        break;
      case Intersect:
        keep(left.names, isIn(inRight));
        break;
      case Plus:
        if (const auto common = std::ranges::find_if(right.names, isIn(inLeft));
            common != right.names.end()) {
          refuseCommon(left, right, *common);
        }
        result.names = left.names;
        result.names.insert(result.names.end(), right.names.begin(), right.names.end());
        break;
      case Minus:
        if (const auto stray = std::ranges::find_if_not(right.names, isIn(inLeft));
            stray != right.names.end()) {
          refuseStray(left, right, *stray);
        }
        // Once every element on the right is known to be on the left, the complement is worked out
        // just like the relative one.
        [[fallthrough]];
      case Without:
        keep(left.names, std::not_fn(isIn(inRight)));
        break;
      default:
        failInternally(filled("E-Unexpected operator in state 2: {}", operation));
    }
    // The difference is the place in signs, so the operator codes have to fall by one from Union
    // in the order of that string. No brackets are added here; those in the text come from
    // operand.
    result.text = left.text + signs[Union - operation] + right.text;
    return result;
  }

  // Throws instead of ending the run, so that the caller can first say which set was being worked
  // out. The text of an expression can be long, which is why that form spreads the two operands
  // over two lines.
  [[noreturn]] static void refuseCommon(const Operand& left, const Operand& right,
                                        const std::string& element) {
    const bool areSets = left.isSet && right.isSet;
    throw Fault{
        "E-Sets not disjoint",
        {areSets ? filled(" Problem forming disjoint union of sets \"{}\" and \"{}\"", left.text, right.text)
                 : filled(" Problem forming disjoint union of expressions  <{}> and", left.text),
         areSets ? filled("  since element \"{}\" is in both sets.", element)
                 : filled("  <{}>  since element \"{}\" is in both sets.", right.text, element),
         " Maybe use operator \"UNION\" here instead of \"+\"?"}};
  }

  // The right operand is named first in the message, because "first" and "second" in the next line
  // refer to that order: for {a} - {a, b}, b is in the first but not in the second.
  [[noreturn]] static void refuseStray(const Operand& left, const Operand& right,
                                       const std::string& element) {
    const bool areSets = left.isSet && right.isSet;
    throw Fault{
        "E-Error forming set complement",
        {areSets ? filled(" Problem forming complement of set \"{}\" in \"{}\"", right.text, left.text)
                 : filled(" Problem forming complement of expression <{}> in <{}>", right.text, left.text),
         filled("  since element \"{}\" is in first {} above but not in second.", element,
                areSets ? "set" : "expression"),
         " Maybe use relative complement operator \"\\\" here instead of \"-\"?"}};
  }

  std::span<const int> terms_;            ///< not yet used
  std::span<const std::string> singles_;  ///< single elements not yet used
  const std::function<std::span<const std::string>(int)>& elementsOf_;
  const std::function<std::string(int)>& nameOf_;
};

}  // namespace

Names setexpression::evaluate(std::span<const int> terms, std::span<const std::string> singles,
                              const std::function<std::span<const std::string>(int)>& elementsOf,
                              const std::function<std::string(int)>& nameOf) {
  return Evaluation(terms, singles, elementsOf, nameOf).all();
}

std::span<const int> termsOf(int set) {
  return kgbas1::setexparray(set);
}

Names kgstexp(int set) {
  Routine here{"KGSTEXP"};
  try {
    // The function objects made for this call last until evaluate returns, which is as long as
    // Evaluation refers to them.
    return setexpression::evaluate(termsOf(set), kgbas1::setsingletonarray(set), elementNames,
                                   [](int s) { return rxinc5::stnm(s); });
  } catch (const setexpression::Fault& fault) {
    // The fault knows only the operands, so the set being defined is named here before its lines,
    // and its code goes to fail last.
    say("\n %% Sorry, there was an error while working out the\n     expression for set \"{}\".",
        rxinc5::stnm(set));
    for (const std::string& line : fault.lines) say("{}", line);
    fail(fault.code);
  }
}
