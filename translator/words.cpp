// Spells a statement from its tree, from left to right. Coefficients, variables, sets and indices go by their
// numbers. Operators stand where they were written; loops, sums and conditions have a word that opens and one
// that closes them.

#include "words.h"

#include <algorithm>
#include <ranges>

#include "parser/expressions.h"
#include "support/failure.h"
#include "support/names.h"

namespace translation {
namespace {

using language::Argument;
using language::Expression;
using Kind = Expression::Kind;

// Appends items to words_ from left to right, so the order of the calls is the order of the text.
// Whoever opens a loop must also write its EALL. The model and the indices are held by reference
// and must outlive the speller.
class Speller {
 public:
  Speller(const language::Model& model, const std::vector<language::Index>& indices)
      : model_(model), indices_(indices) {}

  // A name of more than three characters is cut, and X instead of O shows it: ALL becomes OALL and
  // BCOND becomes XBCO.
  void operation(std::string_view name) { item(name.size() > 3 ? 'X' : 'O', name.substr(0, 3)); }

  /// A number after its letter; what doesn't fit in one item goes on in the next.
  void number(char letter, int value) {
    const std::string digits = std::to_string(value);
    if (digits.size() <= 3) return item(letter, digits);
    // 1234 after C becomes C12* and 34: the star takes the place of the third digit and says that
    // the next item goes on without a letter.
    item(letter, digits.substr(0, 2));
    words_.back().push_back('*');
    words_.push_back(digits.substr(2));
  }

  // Here the star begins the following item instead: 0.25 after R becomes R0.2 and *5. An empty
  // value still gives an item with the letter alone.
  void text(char letter, std::string_view value) {
    item(letter, value.substr(0, 3));
    for (std::size_t at = 3; at < value.size(); at += 3) item('*', value.substr(at, 3));
  }

  void loop(const language::Quantifier& quantifier) {
    operation("ALL");
    boundIndex(quantifier.index);
    if (!quantifier.condition.empty()) condition(quantifier.condition.front());
  }
  /// Quantifiers as they were written: the loop that runs fastest comes first.
  void quantifiers(const std::vector<language::Quantifier>& loops) {
    // The list has the outermost loop first, so it is read backwards.
    for (const language::Quantifier& quantifier : loops | std::views::reverse) loop(quantifier);
  }

  /// Arguments that run over these sets.
  void arguments(const std::vector<Argument>& list, const std::vector<int>& sets) {
    for (std::size_t k = 0; k < list.size(); ++k) {
      const Argument& argument = list[k];
      const bool isMoved = argument.offset != 0;  // by what is spelled last: the mapping or the index
      if (argument.mapping != 0) {
        // The small letter says whether an offset follows: mapping 12 gives m12, and with offset 1
        // it gives n12 and o1. The index comes after these.
        number(isMoved ? 'n' : 'm', argument.mapping);
        if (isMoved) number('o', argument.offset);
      }
      if (argument.kind == Argument::Kind::Index) {
        const bool indexIsMoved = isMoved && argument.mapping == 0;
        // With no mapping the offset belongs to the index: index 3 with offset -1 gives J3 and
        // o-1.
        index(argument.index, indexIsMoved ? 'J' : 'I');
        if (indexIsMoved) number('o', argument.offset);
      } else if (argument.kind == Argument::Kind::First) {
        onlyElement(argument);
      } else {
        number('E', argument.element);
        // Only this branch looks into sets, so an empty list will do when no argument names an
        // element.
        number('S', sets.at(k));
      }
    }
  }
  void quantity(Named array, const std::vector<Argument>& list) {
    number(array.isCoefficient() ? 'C' : 'V', array.number);
    arguments(list, declarationOf(model_, array).sets);
  }

  void expression(const Expression& e);
  axs::Words take() { return std::move(words_); }

 private:
  void item(char letter, std::string_view rest) { words_.emplace_back(1, letter).append(rest); }

  /// Indices go by their place among all index names of the model.
  void index(int place, char letter = 'I') {
    // A place in the statement's own list means nothing outside it, so the index is looked up by
    // name in the whole model. Places there start at 1, and 0 means that the name is missing.
    const int known = language::placeOf(model_.indexNames, numbered(indices_, place).name);
    require(known > 0, "E-Index without a number");
    number(letter, known);
  }
  void boundIndex(int place) {
    index(place);
    number('S', numbered(indices_, place).set);
  }
  void onlyElement(const Argument& argument) {
    // The set is the smaller one of the argument's first subset relation, so the argument must
    // have at least one.
    number('E', 1);
    number('S', numbered(model_.subsets, argument.subsets.front()).small);
  }
  void condition(const Expression& test) {
    operation("BCOND");
    expression(test);
    operation("ECOND");
  }
  void call(std::string_view function, const Expression& argument) {
    // The function's name may take several items, which is why it goes through text and not
    // operation.
    text('f', function);
    operation("(");
    operation("BFARG");
    expression(argument);
    operation("EFARG");
    operation(")");
  }

  const language::Model& model_;
  const std::vector<language::Index>& indices_;
  axs::Words words_;
};

// Brackets are nodes of the tree and are spelled where they were written, so no case has to add
// any for precedence. Operands are reached through at(), which throws if the tree has too few.
void Speller::expression(const Expression& e) {
  const auto operand = [&e](std::size_t k) -> const Expression& { return e.operands.at(k); };
  switch (e.kind) {
    case Kind::Number:
      return text('R', e.text);
    case Kind::Coefficient:
      return quantity(CoefficientNo{e.number}, e.arguments);
    case Kind::Variable:
      return quantity(VariableNo{e.number}, e.arguments);
    case Kind::Element:
      text('p', "");
      // The element's set is e.number, passed as the only entry for the one argument; the same
      // number closes the item group.
      arguments(e.arguments, {e.number});
      return number('S', e.number);
    case Kind::Position:
      text('p', "");
      return boundIndex(e.index);
    case Kind::Bracket:
      operation("(");
      expression(operand(0));
      return operation(")");
    case Kind::Negate:
    case Kind::Not:
      operation(e.kind == Kind::Not ? "NOT" : "RN");
      return expression(operand(0));
    case Kind::Sum:
    case Kind::Product:
    case Kind::Largest:
    case Kind::Smallest: {
      constexpr std::string_view words[][2] = {
          {"RSUM", "ESUM"}, {"RPROD", "EPROD"}, {"MAXS", "EMAXS"}, {"MINS", "EMINS"}};
      // The row is the distance from Kind::Sum, so Sum, Product, Largest and Smallest must follow
      // each other in the enumeration in the order of this table.
      const auto& [first, last] = words[static_cast<int>(e.kind) - static_cast<int>(Kind::Sum)];
      operation(first);
      boundIndex(e.index);
      // The condition is the second operand in the tree but is spelled ahead of the body.
      if (e.operands.size() > 1) condition(operand(1));
      expression(operand(0));
      return operation(last);
    }
    case Kind::If:
      operation("BCE");
      condition(operand(0));
      expression(operand(1));
      return operation("ECE");
    // The exponent isn't in the tree, so it is written here as R2.
    case Kind::Square:
      expression(operand(0));
      operation("^");
      return text('R', "2");
    case Kind::Add:
    case Kind::Subtract:
      expression(operand(0));
      operation(e.kind == Kind::Add ? "R+" : "R-");
      return expression(operand(1));
    default:
      // One operand means a function with its argument in brackets; two mean an operator between
      // them.
      if (e.operands.size() == 1) return call(language::wordOf(e.kind), operand(0));
      expression(operand(0));
      operation(language::wordOf(e.kind));
      expression(operand(1));
  }
}

}  // namespace

axs::Words wordsOf(const language::Model& model, const language::Statement& s) {
  using Statement = language::Statement;
  const char* brackets[] = {"BFM", "EFM"};
  if (s.kind == Statement::Kind::Update) brackets[0] = "BUD", brackets[1] = "EUD";
  if (s.kind == Statement::Kind::Backsolve) brackets[0] = "BEQ", brackets[1] = "EEQ";
  Speller speller(model, s.indices);
  speller.operation(brackets[0]);
  speller.quantifiers(s.quantifiers);
  if (s.kind == Statement::Kind::Assertion || s.kind == Statement::Kind::SetFormula) {
    // They make no coefficient: minus the number of loops stands for what they find at each element.
    speller.number('C', -static_cast<int>(s.quantifiers.size()));
    // The arguments are made up from the loops, in the same reversed order as the quantifiers:
    // loops over i and then j give C-2, then j, then i.
    std::vector<Argument> all;
    for (const language::Quantifier& quantifier : s.quantifiers | std::views::reverse) {
      all.emplace_back().index = quantifier.index;
    }
    speller.arguments(all, {});
  } else {
    speller.quantity(s.array(), s.target);
  }
  speller.operation(":=");
  speller.expression(s.expression);
  // One closing word for each loop that quantifiers() opened.
  for (std::size_t i = 0; i < s.quantifiers.size(); ++i) speller.operation("EALL");
  speller.operation(brackets[1]);
  return speller.take();
}

axs::Words wordsOf(const language::Model& model, const language::Equation& equation,
                   const language::Submatrix& submatrix) {
  Speller speller(model, equation.indices);
  speller.operation("BEQ");
  speller.quantifiers(equation.rows);
  const auto spell = [&speller](const language::Submatrix& term) {
    // These loops are spelled in the order of the list, not reversed like the rows. Their closing
    // words follow the coefficient, so each term is complete before the next R+.
    for (const language::Quantifier& loop : term.over) speller.loop(loop);
    speller.expression(term.coefficient);
    for (std::size_t i = 0; i < term.over.size(); ++i) speller.operation("EALL");
  };
  spell(submatrix);
  for (const language::Submatrix& more : submatrix.more) {
    speller.operation("R+");
    spell(more);
  }
  // The row loops stay open around all terms and close only after the last one.
  for (std::size_t i = 0; i < equation.rows.size(); ++i) speller.operation("EALL");
  speller.operation("EEQ");
  return speller.take();
}

}  // namespace translation
