// Takes statements apart into steps. Arithmetic keeps the written order: an operation that can fail gets a
// step of its own where there are several, since the order in which C++ works out the parts of an expression
// is open.

#include "steps.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "facts.h"

namespace translation {

using language::Expression;
using Kind = Expression::Kind;

// Each round opens one loop and gives it the tests it can take. A test on j that uses only i still
// waits until j is open, as its own index counts too. The innermost loop has nothing further in
// and takes all that are left.
void StepList::open(const std::vector<language::Quantifier>& loops) {
  std::map<int, const Expression*> tests;  // by the index of their loop, which is the written order
  for (const language::Quantifier& loop : loops) {
    for (const Expression& test : loop.condition) tests[loop.index] = &test;
  }
  for (auto loop = loops.begin(); loop != loops.end(); ++loop) {
    open(Step::Kind::Loop, loop->index);
    bool oneWaits = false;
    for (auto test = tests.begin(); test != tests.end();) {
      const int own = test->first;
      const Expression& condition = *test->second;
      const bool needsMore = std::any_of(loop + 1, loops.end(), [&](const language::Quantifier& inner) {
        return inner.index == own || usesIndex(condition, inner.index);
      });
      // Once a test waits, later ones that can fail wait behind it, or they'd be worked out for
      // elements that it rules out.
      if (needsMore || (oneWaits && watchedOperations(condition) > 0)) {
        oneWaits = true;
        ++test;
      } else {
        skipUnless(condition);
        test = tests.erase(test);
      }
    }
  }
}

// The step leaves open_ before it is added, because add() puts it into whatever is last, which
// must be the enclosing step.
void StepList::close() {
  Step done = std::move(open_.back());
  open_.pop_back();
  add(std::move(done));
}

// The step keeps a pointer to the value, so the expression must outlive the steps.
void StepList::line(std::string before, const Expression& value, ValueType type, std::string after) {
  workOut(value, type);
  add({Step::Kind::Line, 0, &value, type, std::move(before), std::move(after), {}});
}

/// The parts of an AND are tested one after the other.
void StepList::skipUnless(const Expression& test) {
  // The steps of the second part follow the Skip of the first, so elements that fail the first
  // never reach them.
  if (test.kind == Kind::And) {
    for (const Expression& part : test.operands) skipUnless(part);
    return;
  }
  workOut(test, ValueType::Condition);
  add({Step::Kind::Skip, 0, &test, ValueType::Condition, {}, {}, {}});
}

// One watched operation has no order to keep and stays in the text; from two on, each gets a
// Result.
void StepList::workOut(const Expression& value, ValueType type) {
  workOut(value, type, watchedOperations(value) > 1);
}

void StepList::workOut(const Expression& e, ValueType type, bool inOrder) {
  if (isAggregate(e)) {
    if (e.countsInIntegers) type = ValueType::Whole;
    open_.push_back({Step::Kind::Total, e.index, &e, type, {}, {}, {}});
    if (e.operands.size() > 1) skipUnless(e.operands[1]);
    // The body is counted afresh: inOrder of the surrounding expression doesn't carry over.
    workOut(e.operands[0], type);
    return close();
  }
  if (e.kind == Kind::If || e.kind == Kind::And || e.kind == Kind::Or) {
    workOut(e.operands[0], ValueType::Condition, inOrder);
    open_.push_back({Step::Kind::Choice, 0, &e, type, {}, {}, {}});
    workOut(e.operands[1], type, inOrder);
    // A second half without steps needs no guard, so the Choice is dropped.
    if (open_.back().inner.empty()) return open_.pop_back();
    return close();
  }
  // The sides of a comparison are numbers, so they can't inherit the type Condition.
  const bool isComparison = type == ValueType::Condition && e.kind != Kind::Not && e.kind != Kind::Bracket;
  if (isComparison) type = realPart(model_, e).empty() ? ValueType::Whole : ValueType::Real;
  for (const Expression& operand : e.operands) workOut(operand, type, inOrder);
  if (inOrder && isWatched(e)) add({Step::Kind::Result, 0, &e, type, {}, {}, {}});
}

void moveSumsOut(std::vector<Step>& steps) {
  for (std::size_t i = 0; i < steps.size(); ++i) {
    std::vector<Step>& inner = steps[i].inner;
    // Inner loops go first: a sum that leaves one lands in this step's list and can move further
    // out.
    moveSumsOut(inner);
    if (steps[i].index == 0) continue;
    const auto stays = [index = steps[i].index](const Step& step) {
      return step.kind != Step::Kind::Total || usesIndex(*step.value, index) ||
             watchedOperations(*step.value) > 0;
    };
    const auto condition = std::ranges::find(inner, Step::Kind::Skip, &Step::kind);
    const auto moving = std::stable_partition(inner.begin(), condition, stays);
    // The moved steps need a vector of their own, since inserting into steps makes inner invalid.
    std::vector<Step> moved(std::make_move_iterator(moving), std::make_move_iterator(condition));
    inner.erase(moving, condition);
    steps.insert(steps.begin() + i, std::make_move_iterator(moved.begin()),
                 std::make_move_iterator(moved.end()));
    // With i = 2 and two steps moved, the loop now stands at 4; the next round goes on behind it.
    i += moved.size();
  }
}

}  // namespace translation
