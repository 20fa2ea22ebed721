// What follows from a model's statements: the numbers of their routines and of what can fail in them, and the
// groups that they run in.

#include "read_model_order.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "read_model_data.h"
#include "support/numbers.h"

using namespace language;

namespace {

constexpr int fullGroup = 50;

class GroupCounter {
 public:
  void end(std::vector<GroupRange>& stage, int last) {
    const int first = stage.empty() ? 0 : stage.back().last;
    if (last == first) return;
    stage.push_back({"m" + withZeros(++count_, 5), first, last});
  }

 private:
  int count_ = 0;
};

/// What a group counts: settings of defaults, and reads and checks of mappings, come on top.
bool counts(const Statement& statement) {
  using Kind = Statement::Kind;
  return statement.kind != Kind::ZeroDivide && statement.kind != Kind::MappingRead &&
         statement.kind != Kind::MappingCheck;
}

bool hasRoutine(const Statement& statement) {
  using Kind = Statement::Kind;
  return statement.kind == Kind::Formula || statement.kind == Kind::Assertion ||
         statement.kind == Kind::SetFormula;
}

/// A group of formulas ends where the description says so, or else when it is full, and where closure or
/// shocks can be set. Checks of mappings that no formula uses come last, in one of their own.
void groupFormulas(Model& model, const Marks& marks, GroupCounter& groups) {
  const auto size = static_cast<int>(model.formulas.size());
  int count = 0;
  for (int i = 0; i < size; ++i) {
    const bool isMark = i == marks.closure || i == marks.shocks || i == marks.checks ||
                        std::ranges::count(marks.groups, i) > 0;
    const bool isInGroup = !marks.groups.empty() && i >= marks.groups.front() && i < marks.groups.back();
    const bool isFull = count >= fullGroup && !isInGroup && counts(model.formulas[i]);
    if (isMark || isFull) {
      groups.end(model.formulaGroups, i);
      count = 0;
    }
    if (i == marks.closure) model.closureAfter = static_cast<int>(model.formulaGroups.size());
    if (i == marks.shocks) model.shocksAfter = static_cast<int>(model.formulaGroups.size());
    count += counts(model.formulas[i]);
  }
  groups.end(model.formulaGroups, size);
  const auto all = static_cast<int>(model.formulaGroups.size());
  if (marks.closure < 0 || marks.closure >= size) model.closureAfter = all;
  if (marks.shocks < 0 || marks.shocks >= size) model.shocksAfter = all;
  model.shocksAfter = std::max(model.shocksAfter, model.closureAfter);  // shocks need the closure
}

void groupEquations(Model& model, GroupCounter& groups) {
  int count = 0;
  for (std::size_t i = 0; i < model.equations.size(); ++i) {
    count += static_cast<int>(model.equations[i].submatrices.size());
    if (count < fullGroup) continue;
    groups.end(model.equationGroups, static_cast<int>(i) + 1);
    count = 0;
  }
  if (count > 0) groups.end(model.equationGroups, static_cast<int>(model.equations.size()));
}

void groupBacksolves(Model& model, GroupCounter& groups) {
  const auto size = static_cast<int>(model.backsolves.size());
  for (int end = fullGroup / 2; end < size; end += fullGroup / 2) groups.end(model.backsolveGroups, end);
  groups.end(model.backsolveGroups, size);
}

/// A group of updates can end behind the writes of what one of them gives.
void groupUpdates(Model& model, GroupCounter& groups) {
  const auto size = static_cast<int>(model.updates.size());
  int count = 0;
  for (int i = 0; i < size; ++i) {
    ++count;
    const int coefficient = model.updates[i].number;
    const bool isLast = i + 1 == size || model.updates[i + 1].number != coefficient;
    if (count < fullGroup || !isLast || !numbered(model.coefficients, coefficient).updated) continue;
    groups.end(model.updateGroups, i + 1);
    count = 0;
  }
  groups.end(model.updateGroups, size);
}

/// Numbers what can fail, each kind of operation by itself, in the order in which a report on an error reads
/// the statement: conditions before what they choose, operands before what joins them.
class Ordinals {
 public:
  void number(Statement& statement) {
    for (Quantifier& loop : statement.quantifiers | std::views::reverse) {
      for (Expression& test : loop.condition) number(test);
    }
    number(statement.expression);
  }
  void number(Submatrix& submatrix) {
    for (Quantifier& loop : submatrix.over) {
      for (Expression& test : loop.condition) number(test);
    }
    number(submatrix.coefficient);
    for (Submatrix& term : submatrix.more) number(term);
  }
  void number(Expression& e) {
    if (isAggregate(e) && e.operands.size() > 1) {
      number(e.operands[1]);
      number(e.operands[0]);
    } else {
      for (Expression& part : e.operands) number(part);
    }
    e.ordinal = ++last_[e.kind == Expression::Kind::Square ? Expression::Kind::Power : e.kind];
  }

 private:
  std::map<Expression::Kind, int> last_;
};

}  // namespace

void arrange(Model& model, const Marks& marks) {
  for (std::vector<Statement>* stage : {&model.formulas, &model.backsolves, &model.updates}) {
    for (Statement& statement : *stage) Ordinals().number(statement);
  }
  GroupCounter groups;
  int routine = 0;
  for (Statement& statement : model.formulas) {
    if (hasRoutine(statement)) statement.routine = ++routine;
  }
  groupFormulas(model, marks, groups);
  for (Equation& equation : model.equations) {
    for (Submatrix& submatrix : equation.submatrices) {
      submatrix.routine = ++routine;
      Ordinals().number(submatrix);
    }
  }
  groupEquations(model, groups);
  for (Statement& backsolve : model.backsolves) backsolve.routine = ++routine;
  groupBacksolves(model, groups);
  writeUpdatedData(model, routine);
  groupUpdates(model, groups);
}
