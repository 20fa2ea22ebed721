/*
 * Writes the calls of keepWithin that the generated code makes for arguments with an offset, such
 * as t+1. Both entry points set up a Checks with the indices and source line of one statement or
 * equation, pass its parts to the overloads of add, and take the lines at the end. The overloads
 * go down through loops, terms and operands until they reach the arguments of a coefficient or
 * variable. Equal calls are written once, in the order in which they first occur.
 */
#include "offset_checks.h"

#include <algorithm>

#include "support/messages.h"

namespace translation {
namespace {

using language::Argument;
using language::Expression;

class Checks {
 public:
  Checks(const language::Model& model, const std::vector<language::Index>& indices,
         const language::SourceLine& source, bool ofReports)
      : model_(model), indices_(indices), source_(source), ofReports_(ofReports) {}

  void add(const std::vector<Argument>& arguments, Named array) {
    // Leaves before the declaration is looked up, since an array without arguments has nothing to
    // check.
    if (arguments.empty()) return;
    // Sets and arguments go together by position, so the declaration needs at least as many sets
    // as there are arguments.
    const std::vector<int>& sets = declarationOf(model_, array).sets;
    for (std::size_t k = 0; k < arguments.size(); ++k) {
      const Argument& one = arguments[k];
      if (one.offset == 0) continue;
      std::string relations;
      for (const int relation : one.subsets)
        relations += (relations.empty() ? "" : ", ") + std::to_string(relation);
      const language::Index& index = numbered(indices_, one.index);
      // The outer braces and those around the relations are part of the generated text. Relations
      // 3 and 5 give {3, 5}, none give {}.
      const std::string check =
          filled("keepWithin(pass, {{}, {}, {}, {}, {}, {{}}, {}, {}, {}});", quoted(source_.file),
                 source_.line, quoted(index.name), index.set, one.mapping, relations, sets[k], one.offset,
                 ofReports_ ? "true" : "false");
      // File and line are the same for the whole statement, so X(t+1) used twice in it gives the
      // same text and one check.
      if (std::ranges::count(lines_, check) == 0) lines_.push_back(check);
    }
  }

  void add(const Expression& e) {
    if (e.kind == Expression::Kind::Coefficient) add(e.arguments, CoefficientNo{e.number});
    if (e.kind == Expression::Kind::Variable) add(e.arguments, VariableNo{e.number});
    // Conditions of sums and IFs are operands too, so their offsets are found here.
    for (const Expression& operand : e.operands) add(operand);
  }
  void add(const std::vector<language::Quantifier>& loops) {
    for (const language::Quantifier& loop : loops) {
      for (const Expression& condition : loop.condition) add(condition);
    }
  }
  // Covers the conditions of the term's loops, its variable and its coefficient, then the further
  // terms of the same variable in more.
  void add(const language::Submatrix& term) {
    add(term.over);
    add(term.arguments, VariableNo{term.variable});
    add(term.coefficient);
    for (const language::Submatrix& more : term.more) add(more);
  }

  Lines take() { return std::move(lines_); }

 private:
  // References, so the model, indices and source must outlive the object; both uses keep it within
  // one call.
  const language::Model& model_;
  const std::vector<language::Index>& indices_;
  const language::SourceLine& source_;
  bool ofReports_;
  Lines lines_;
};

}  // namespace

Lines offsetChecks(const language::Model& model, const language::Statement& s) {
  Checks checks(model, s.indices, s.source, s.postSimulation);
  // The element assigned to is checked like those that are read, and its check comes first.
  checks.add(s.target, s.array());
  checks.add(s.quantifiers);
  checks.add(s.expression);
  return checks.take();
}

Lines offsetChecks(const language::Model& model, const language::Equation& equation) {
  Checks checks(model, equation.indices, equation.source, false);
  for (const language::Submatrix& submatrix : equation.submatrices) checks.add(submatrix);
  return checks.take();
}

}  // namespace translation
