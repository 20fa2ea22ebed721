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

constexpr std::string_view operators = "()ui+-\\";
char asOperator(int term) {
  return term >= -7 && term <= -1 ? operators[static_cast<std::size_t>(-1 - term)] : ' ';
}

/// Part of an expression: its elements, and how it reads in a message.
struct Operand {
  Names names;
  std::string text;
  bool isSet = false;  ///< one set by its name
};

class Evaluation {
 public:
  explicit Evaluation(int set) : set_(set) {
    const auto partOf = [set](const auto& all, const Store<int>& counts) {
      std::size_t first = 0;
      for (int s = 1; s < set; ++s) first += static_cast<std::size_t>(counts(s));
      return std::span(all.all()).subspan(first, static_cast<std::size_t>(counts(set)));
    };
    terms_ = partOf(kgbas1::setexparray, kgbas1::ntermssetexp);
    elements_ = partOf(kgbas1::setsingletonarray, kgbas1::numsetsingleton);
  }

  Names all() {
    Operand result = expression();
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
    while (!terms_.empty() && asOperator(terms_.front()) != ')') {
      const char operation = asOperator(take());
      left = combined(std::move(left), operation, operand());
    }
    return left;
  }

  Operand operand() {
    const int term = take();
    if (term > 0) {
      const std::span<const std::string> names = elementNames(term);
      return {{names.begin(), names.end()}, rxinc5::stnm(term), true};
    }
    if (term <= -20) {
      require(!elements_.empty(), "E-DimSetSingletonArray problem");
      const std::string name = elements_.front();
      elements_ = elements_.subspan(1);
      return {{name}, '"' + name + '"', false};
    }
    require(asOperator(term) == '(', "E-Unexpected value in state 1");
    Operand inner = expression();
    require(asOperator(take()) == ')', "E-Unexpected value in state 2");
    return {std::move(inner.names), "(" + inner.text + ")", false};
  }

  Operand combined(Operand left, char operation, Operand right) {
    const NameIndex inLeft(left.names), inRight(right.names);
    const auto isIn = [](const NameIndex& index) {
      return [&index](const std::string& n) { return index.position(n) > 0; };
    };
    Operand result{{}, left.text + operation + right.text, false};
    const auto keep = [&result](const Names& from, auto wanted) {
      std::ranges::copy_if(from, std::back_inserter(result.names), wanted);
    };
    switch (operation) {
      case 'u':
        result.names = left.names;
        keep(right.names, std::not_fn(isIn(inLeft)));
        break;
      case 'i':
        keep(left.names, isIn(inRight));
        break;
      case '+':
        if (const auto common = std::ranges::find_if(right.names, isIn(inLeft));
            common != right.names.end()) {
          refuseCommon(left, right, *common);
        }
        result.names = left.names;
        result.names.insert(result.names.end(), right.names.begin(), right.names.end());
        break;
      case '-':
        if (const auto stray = std::ranges::find_if_not(right.names, isIn(inLeft));
            stray != right.names.end()) {
          refuseStray(left, right, *stray);
        }
        [[fallthrough]];
      case '\\':
        keep(left.names, std::not_fn(isIn(inRight)));
        break;
      default:
        failInternally(filled("E-Unexpected operator in state 2: {}", operation));
    }
    return result;
  }

  void tellExpression() {
    say("\n %% Sorry, there was an error while working out the\n     expression for set \"{}\".",
        rxinc5::stnm(set_));
  }

  [[noreturn]] void refuseCommon(const Operand& left, const Operand& right, const std::string& element) {
    tellExpression();
    if (left.isSet && right.isSet) {
      say(" Problem forming disjoint union of sets \"{}\" and \"{}\"\n"
          "  since element \"{}\" is in both sets.",
          left.text, right.text, element);
    } else {
      say(" Problem forming disjoint union of expressions  <{}> and\n"
          "  <{}>  since element \"{}\" is in both sets.",
          left.text, right.text, element);
    }
    say(" Maybe use operator \"UNION\" here instead of \"+\"?");
    fail("E-Sets not disjoint");
  }

  [[noreturn]] void refuseStray(const Operand& left, const Operand& right, const std::string& element) {
    tellExpression();
    if (left.isSet && right.isSet) {
      say(" Problem forming complement of set \"{}\" in \"{}\"\n"
          "  since element \"{}\" is in first set above but not in second.",
          right.text, left.text, element);
    } else {
      say(" Problem forming complement of expression <{}> in <{}>\n"
          "  since element \"{}\" is in first expression above but not in second.",
          right.text, left.text, element);
    }
    say(" Maybe use relative complement operator \"\\\" here instead of \"-\"?");
    fail("E-Error forming set complement");
  }

  int set_;
  std::span<const int> terms_;             ///< not yet used
  std::span<const std::string> elements_;  ///< single elements not yet used
};

}  // namespace

std::vector<std::string> kgstexp(int set) {
  Routine here{"KGSTEXP"};
  return Evaluation(set).all();
}
