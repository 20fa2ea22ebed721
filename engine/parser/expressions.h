#pragma once
// Reads quantifiers, arguments and arithmetic of one statement, and checks every name, rank and set in them.

#include <algorithm>
#include <functional>
#include <string_view>
#include <vector>

#include "parser/model_tree.h"
#include "parser/scanner.h"
#include "support/names.h"

namespace language {

/// The chain of subset relations that leads from one set to another; false when there is none. Both may be
/// the same. The reports have relations that the simulation doesn't know.
bool subsetChain(const Model& model, int from, int to, std::vector<int>& chain, bool inReports = true);

/// What is wrong when an index over one set stands where another is wanted: ordinary elements and periods
/// don't mix, nor do periods of different kinds.
std::optional<Complaint> mixedPeriods(const Model& model, int from, int to, const std::string& what,
                                      std::size_t position, bool inReports = true);

/// The number of a declared thing with this name, 0 when there is none.
template <class Declarations>
int numberOf(const Declarations& declared, std::string_view name) {
  for (const auto& one : declared) {
    if (sameName(one.name, name)) return one.number;
  }
  return 0;
}

/// The place of a name in a list, from 1; 0 when it isn't there.
template <class T, class Name = std::identity>
int placeOf(const std::vector<T>& list, std::string_view name, Name nameIn = {}) {
  const auto isIt = [name](const std::string& other) { return sameName(other, name); };
  const auto found = std::ranges::find_if(list, isIt, nameIn);
  return found == list.end() ? 0 : static_cast<int>(found - list.begin()) + 1;
}

/// The coefficient or variable with this name.
std::optional<Named> arrayNamed(const Model& model, std::string_view name);

/// Whether formulas know it as a function, so that nothing else can have the name.
bool isFunction(std::string_view name);

/// How a model writes an operator or a function: +, LT, SQRT.
std::string_view wordOf(Expression::Kind operation);

/// The value of a number that is written without point and exponent, if 32 bits can hold it.
std::optional<int> wholeNumber(const Expression& number);

class ExpressionReader {
 public:
  /// The indices that the statement binds are added to the list as they come.
  ExpressionReader(const Model& model, Scanner& scanner, std::vector<Index>& indices)
      : model_(model), scanner_(scanner), indices_(indices) {}

  /// (all,c,COM)(all,i,IND: condition): none or more. The first one written runs fastest, so it comes last.
  std::vector<Quantifier> quantifiers();
  /// A number, up to the comparison or bracket behind it.
  Expression expression();
  Expression condition();
  /// The arguments in brackets behind a name; none if it has no sets.
  std::vector<Argument> arguments(const std::vector<int>& sets, const Token& name);

 private:
  Expression joined(int rank);
  bool leads(int from, int to, std::vector<int>& chain) const;
  bool findIn(int set, Expression& position) const;
  Expression compared(Expression& left);
  Expression operand(int rank);
  Expression unjoined(int rank);
  Expression called(const Token& word);
  Expression aggregate(Expression::Kind kind);
  Expression named(const Token& name);
  Argument argument(int wantedSet);
  int offset(int set, int wantedSet, const std::string& index);
  Argument elementOf(int set, const Token& name) const;
  int bind(const Token& name, int set);
  int indexNamed(std::string_view name) const;
  int setNamed(const Token& name) const;
  int setOf(const Expression& position) const;

  const Model& model_;
  Scanner& scanner_;
  std::vector<Index>& indices_;
  std::vector<int> active_;  ///< places of the indices that can be used here
  int depth_ = 0;            ///< brackets and signs that are open
};

}  // namespace language
