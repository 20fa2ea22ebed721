#pragma once
// What a generated routine does, step by step, before it has a text.

#include <string>
#include <vector>

#include "parser/model_tree.h"

namespace translation {

enum class ValueType { Real, Whole, Condition };

struct Step {
  enum class Kind {
    Line,    ///< a text, with a value between its halves if there is one
    Loop,    ///< over the elements of an index
    Strips,  ///< the same, in strips of elements: each step inside is done for a whole strip before the next
    Skip,    ///< goes on with the next element unless a condition holds
    Result,  ///< of an operation that can fail
    Total,   ///< a SUM, PROD, MAXS or MINS; the steps inside are those of each element
    Choice   ///< an IF, AND or OR; the steps inside are those of its second half, for when that counts
  };
  Kind kind = Kind::Line;
  int index = 0;                                ///< Loop, Strips, Total
  const language::Expression* value = nullptr;  ///< in the model's tree
  ValueType type = ValueType::Real;             ///< of the value
  std::string before, after;                    ///< Line
  std::vector<Step> inner;
};

/// Collects the steps of a routine in the order in which the statement has them. A value that takes more than
/// a piece of a line gets steps of its own, right before the step that uses it.
class StepList {
 public:
  explicit StepList(const language::Model& model) : model_(model), open_(1) {}

  /// Opens loops, the outermost first. A condition is tested in the first loop where all its indices are
  /// known; one that can fail waits for those that are written before it.
  void open(const std::vector<language::Quantifier>& loops);
  void open(Step::Kind loop, int index) { open_.push_back({loop, index, nullptr, {}, {}, {}, {}}); }
  void close(const std::vector<language::Quantifier>& loops) {
    for (std::size_t k = 0; k < loops.size(); ++k) close();
  }
  void line(std::string text) { add({Step::Kind::Line, 0, nullptr, {}, std::move(text), {}, {}}); }
  void line(std::string before, const language::Expression& value, ValueType type, std::string after);

  std::vector<Step> take() { return std::move(open_[0].inner); }

 private:
  void close();
  void add(Step step) { open_.back().inner.push_back(std::move(step)); }
  void skipUnless(const language::Expression& test);
  void workOut(const language::Expression& value, ValueType type);
  void workOut(const language::Expression& part, ValueType type, bool inOrder);

  const language::Model& model_;
  std::vector<Step> open_;  ///< the innermost loop comes last
};

/// Moves sums out of the loops whose index they don't use, so that they aren't worked out again and again.
/// One stays where it is if it can fail or stands behind a condition.
void moveSumsOut(std::vector<Step>& steps);

}  // namespace translation
