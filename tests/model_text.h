/*
 * Turns an expression tree into text by recursion: the call operator writes a node and asks part()
 * for its operands, while list() and argument() write what stands in the brackets of an array. The
 * loops of a statement go through loops(), which uses the same operator for their conditions.
 * Names are looked up in the model and in the list of indices, so that list must belong to the
 * statement that is written.
 */
#pragma once
// Writes pieces of a translated model as text, so that a test can say in one line what it expects. An index
// shows the relations it goes through, an element its position.

#include <string>

#include "parser/model_tree.h"

class ModelText {
 public:
  ModelText(const language::Model& model, const std::vector<language::Index>& indices)
      : model_(model), indices_(indices) {}

  // Brackets around terms appear only where the tree has a Bracket node. A product whose first
  // operand is a bare sum of a and b therefore reads "a + b*c", which lets a test see that the
  // node is absent.
  std::string operator()(const language::Expression& e) const {
    using Kind = language::Expression::Kind;
    switch (e.kind) {
      case Kind::Number:
        return e.text;
      case Kind::Coefficient:
        return at(model_.coefficients, e.number).name + list(e.arguments);
      case Kind::Variable:
        return at(model_.variables, e.number).name + list(e.arguments);
      // Only the name is written here; an Element goes through argument() and shows its mapping
      // and relations too.
      case Kind::Position:
        return at(indices_, e.index).name;
      case Kind::Element:
        return argument(e.arguments[0]);
      case Kind::Bracket:
        return "(" + part(e, 0) + ")";
      case Kind::Negate:
        return "-" + part(e, 0);
      case Kind::Add:
        return part(e, 0) + " + " + part(e, 1);
      case Kind::Subtract:
        return part(e, 0) + " - " + part(e, 1);
      case Kind::Multiply:
        return part(e, 0) + "*" + part(e, 1);
      case Kind::Divide:
        return part(e, 0) + "/" + part(e, 1);
      case Kind::Sum:
      case Kind::Product:
      case Kind::Largest:
      case Kind::Smallest: {
        // The condition is the second operand but is written before the first, as in "SUM(c,COM:
        // A(c) > 0, B(c))". A "#" at the end marks a sum that counts in integers.
        const std::string test = e.operands.size() > 1 ? ": " + part(e, 1) : "";
        const char* const word = e.kind == Kind::Sum       ? "SUM("
                                 : e.kind == Kind::Product ? "PROD("
                                 : e.kind == Kind::Largest ? "MAXS("
                                                           : "MINS(";
        return word + bound(e.index) + test + ", " + part(e, 0) + ")" + (e.countsInIntegers ? "#" : "");
      }
      case Kind::If:
        return "IF(" + part(e, 0) + ", " + part(e, 1) + ")";
      case Kind::Abs:
        return "ABS(" + part(e, 0) + ")";
      case Kind::Id01:
        return "ID01(" + part(e, 0) + ")";
      // Square has one operand and gets its 2 here. A Power with the number 2 gives the same text,
      // so the two cannot be told apart in a test.
      case Kind::Square:
        return part(e, 0) + "^2";
      case Kind::Power:
        return part(e, 0) + "^" + part(e, 1);
      case Kind::SquareRoot:
        return "SQRT(" + part(e, 0) + ")";
      case Kind::Loge:
        return "LOGE(" + part(e, 0) + ")";
      case Kind::Log10:
        return "LOG10(" + part(e, 0) + ")";
      case Kind::Less:
        return part(e, 0) + " < " + part(e, 1);
      case Kind::Greater:
        return part(e, 0) + " > " + part(e, 1);
      case Kind::LessOrEqual:
        return part(e, 0) + " <= " + part(e, 1);
      case Kind::GreaterOrEqual:
        return part(e, 0) + " >= " + part(e, 1);
      case Kind::Equal:
        return part(e, 0) + " = " + part(e, 1);
      case Kind::NotEqual:
        return part(e, 0) + " <> " + part(e, 1);
      case Kind::And:
        return part(e, 0) + " and " + part(e, 1);
      case Kind::Or:
        return part(e, 0) + " or " + part(e, 1);
      case Kind::Not:
        return "not " + part(e, 0);
    }
    // Reached only by a value outside the listed kinds. As the switch has no default, compilers
    // can warn when a new kind lacks its case.
    return "?";
  }

  /// (h,HOU: condition)(c,COM), outermost loop first
  std::string loops(const std::vector<language::Quantifier>& quantifiers) const {
    std::string text;
    for (const auto& one : quantifiers) {
      text += "(" + bound(one.index) + (one.condition.empty() ? "" : ": " + (*this)(one.condition[0])) + ")";
    }
    return text;
  }

  std::string list(const std::vector<language::Argument>& arguments) const {
    std::string text;
    // The empty text tells the first argument from the others. Without arguments it stays empty,
    // so a single value shows its bare name.
    for (const auto& one : arguments) text += (text.empty() ? "(" : ",") + argument(one);
    return text.empty() ? text : text + ")";
  }

 private:
  template <class T>
  static const T& at(const std::vector<T>& all, int number) {
    // Numbers count from 1. A 0 turns into a huge index, and at() throws instead of reading
    // outside the list.
    return all.at(number - 1);
  }
  std::string part(const language::Expression& e, std::size_t i) const { return (*this)(e.operands.at(i)); }
  std::string bound(int index) const {
    return at(indices_, index).name + "," + at(model_.sets, at(indices_, index).set).name;
  }
  // Built from the inside out: the position, "first" or the index name comes first, the mapping
  // wraps it, and the relations follow in the order they apply. Index c through mapping MAP and
  // relation 3 gives "MAP(c)@3".
  std::string argument(const language::Argument& one) const {
    std::string text = "#" + std::to_string(one.element);
    if (one.kind == language::Argument::Kind::First) text = "first";
    if (one.kind == language::Argument::Kind::Index) text = at(indices_, one.index).name;
    if (one.mapping) text = at(model_.coefficients, one.mapping).name + "(" + text + ")";
    for (const int relation : one.subsets) text += "@" + std::to_string(relation);
    return text;
  }

  // Both are references, so the model and the indices must outlive this object.
  const language::Model& model_;
  const std::vector<language::Index>& indices_;
};
