// Writes a routine for each statement that computes, and a line in its group for every statement. A routine
// is its loops and its formula; the frame that it runs in does the rest.

#include "statement_code.h"

#include <algorithm>
#include <set>

#include "facts.h"
#include "function_code.h"
#include "offset_checks.h"
#include "records.h"
#include "steps.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "uses.h"

namespace translation {
namespace {

using language::Argument;
using language::Expression;
using language::Quantifier;
using language::Statement;
using Kind = Statement::Kind;

// Number 42 gives s00042. Definitions, calls and, in capitals, the facts for reports all take the
// name from here.
std::string routineName(int number) {
  return "s" + withZeros(number, 5);
}

/// The indices of the loops as reports name them: by the arguments of what is computed, then the others as
/// written.
void addIndices(std::vector<int>& places, const std::vector<Quantifier>& loops,
                const std::vector<Argument>& arguments) {
  // Loops over indices 1, 2 and 3 with arguments 3 and 1 give the order 3, 1, 2. Sorting puts the
  // rest in order of their numbers, however the loops are nested. An index already in places is
  // skipped, so several calls can build up one list.
  std::vector<int> bound;
  for (const Quantifier& loop : loops) bound.push_back(loop.index);
  std::ranges::sort(bound);
  const auto add = [&](int place) {
    if (std::ranges::count(bound, place) > 0 && std::ranges::count(places, place) == 0)
      places.push_back(place);
  };
  for (const Argument& argument : arguments) add(argument.index);
  for (int place : bound) add(place);
}

// Conditions of loops compute too, so what can fail in them counts like the operations of the
// formula itself.
int watchedInLoops(const std::vector<Quantifier>& loops) {
  int total = 0;
  for (const Quantifier& loop : loops) {
    for (const Expression& test : loop.condition) total += watchedOperations(test);
  }
  return total;
}

/// A routine that hands its body to the frame.
void addRoutine(Lines& lines, int number, const std::string& call, const std::string& parameters,
                const Lines& body) {
  // The call arrives without its closing parenthesis, because the lambda becomes its last argument
  // and the end of the routine closes both. The lambda captures nothing, so the body can use its
  // parameters and what it declares itself, but not pass.
  lines.push_back(filled("void {}(const Pass& pass) {", routineName(number)));
  lines.push_back(filled("  frame::{}, []({}) {", call, parameters));
  for (const std::string& text : body) lines.push_back("    " + text);
  lines.insert(lines.end(), {"  });", "}", ""});
}

// Writes the routine of one statement. The constructor counts what can fail and names the indices;
// write() then collects steps for the kind of statement, moves sums out of them and turns them
// into text. That uses up the steps, so a writer serves for one statement and one call of write().
class StatementWriter {
 public:
  StatementWriter(const language::Model& model, const Statement& statement)
      : model_(model),
        s_(statement),
        loops_(statement.quantifiers),
        steps_(model),
        code_(model, statement.indices),
        watched_(watchedOperations(s_.expression) + watchedInLoops(s_.quantifiers)) {
    std::vector<int> places;
    addIndices(places, s_.quantifiers, s_.target);
    code_.nameIndices(places);
  }

  // Each case leaves its steps in steps_ and an unfinished call of the frame in call. Parameters
  // that only some kinds need come first; the one for arithmetic is added to all below.
  void write(Lines& routines) {
    std::string call, parameters;
    switch (s_.kind) {
      case Kind::Formula: {
        const auto& c = numbered(model_.coefficients, s_.number);
        code_.replacesValues(s_);
        assign(c.name, coefficientArray(s_.number), c.type == DataType::Whole);
        call = filled("formula(pass, {}", facts(c.name));
        break;
      }
      case Kind::Backsolve: {
        const auto& v = numbered(model_.variables, s_.number);
        assign(v.name, variableArray(s_.number), false);
        // The statement holds the equation's own number, not its place in the list, hence the
        // search. The equation must be in the model, since its name is taken at once.
        const auto equation = std::ranges::find(model_.equations, s_.equation, &language::Equation::number);
        call = filled("backsolve(pass, {}, {}", facts(v.name), quoted(equation->name));
        break;
      }
      case Kind::Update:
        assign("change", updatedArray(s_.number), false);
        call =
            filled("update(pass, {}, {}, {}", facts(numbered(model_.coefficients, s_.number).name), s_.number,
                   s_.updateKind == UpdateKind::Product ? "UpdateKind::Product" : "UpdateKind::Change");
        break;
      case Kind::Assertion:
        call = assertion();
        parameters = "frame::Assertion& assertion, ";
        break;
      default:
        call = setFormula();
        parameters = "int* flags, ";
    }
    // The frame passes the same arguments either way. Without watched operations the parameter
    // just stays unnamed, as the body has no use for it.
    parameters += watched_ > 0 ? "frame::Arithmetic& arithmetic" : "frame::Arithmetic&";
    std::vector<Step> steps = steps_.take();
    // Sums can be moved only when the list is complete, with all loops closed, and before it is
    // turned into text.
    moveSumsOut(steps);
    addRoutine(routines, s_.routine, call, parameters, code_.lines(steps));
  }

 private:
  // Builds the braced list of facts about a statement, from the routine's name to the place in the
  // source.
  std::string facts(const std::string& name) const {
    const auto [zeroByZero, nonzeroByZero] = s_.zeroDivide;
    const char* const rule = zeroByZero && nonzeroByZero ? "Both"
                             : zeroByZero                ? "ZeroByZero"
                             : nonzeroByZero             ? "NonzeroByZero"
                                                         : "Fault";
    std::string text = filled("{{}, {}, {}, {}, {}", quoted(upperCase(routineName(s_.routine))), quoted(name),
                              s_.item, quoted(s_.source.file), s_.source.line);
    const bool isCondensed =
        s_.kind == Kind::Formula && numbered(model_.coefficients, s_.number).condensation;
    // The last three members go by position and are left out from the end where they aren't
    // needed. So a later one brings the earlier ones with it: a condensed formula that is not
    // initial ends in its rule, false, true, even if nothing in it is watched.
    if (watched_ > 0 || s_.initial || isCondensed) text += filled(", frame::ByZero::{}", rule);
    if (s_.initial || isCondensed) text += s_.initial ? ", true" : ", false";
    return text + (isCondensed ? ", true}" : "}");
  }

  /// The order counts for values made from earlier periods of the same array, and where several may go to one
  /// place.
  bool isOneByOne() const {
    // A formula such as X(c,t) = X(c,t-1) needs its earlier values first. With a mapped argument
    // in the target, two elements can lead to one place, and the last one written stays.
    Uses uses;
    uses.add(s_);
    const bool usesItself = s_.kind == Kind::Formula && std::ranges::count(uses.coefficients, s_.number) > 0;
    return usesItself || std::ranges::any_of(s_.target, [](const Argument& one) { return one.mapping != 0; });
  }

  /// It also counts for what can fail, since the first failure is told. In an index that failures don't
  /// depend on, it is always that of the first element.
  bool mayGoInside(const Quantifier& loop) const {
    // Without watched operations no failure can be reported, so any loop may go inside. Otherwise
    // the statement must also have no rule of its own for division by zero.
    return watched_ == 0 ||
           (s_.zeroDivide == language::ZeroDivide{} && failsForAll(s_.expression, loop.index));
  }

  /// The first argument runs fastest in memory, so its loop goes inside where the order is free, or that of
  /// another one which runs fastest in all that is summed. Each period is complete before the next.
  void openLoops() {
    // Loops whose index needs whole periods move outside; the partition is stable, so all others
    // keep the order in which they were written. Strips are not tried here.
    if (isOneByOne()) {
      std::ranges::stable_partition(
          loops_, [this](const Quantifier& loop) { return usesWholePeriods(s_, loop.index); });
      return steps_.open(loops_);
    }
    if (watched_ == 0) {
      // Sorts by the place of the index in the target, last place outermost: for X(c,r) the loop
      // over r encloses that over c. An index that the target lacks counts as behind the last
      // argument and goes outermost. With watched operations the written order stays, since it
      // decides which failure comes first.
      std::ranges::stable_sort(loops_, std::greater(), [this](const Quantifier& loop) {
        return std::ranges::find(s_.target, loop.index, &Argument::index) - s_.target.begin();
      });
    }
    const bool hasCondition =
        std::ranges::any_of(loops_, [](const Quantifier& loop) { return !loop.condition.empty(); });
    // Searches from the innermost loop outwards, so the loop that is moved passes as few others as
    // possible.
    const auto strips = std::find_if(loops_.rbegin(), loops_.rend(), [this](const Quantifier& loop) {
      return mayGoInside(loop) && gainsFromStrips(s_.expression, loop.index);
    });
    // A condition on any loop, not just on the one found, rules strips out.
    if (hasCondition || strips == loops_.rend()) return steps_.open(loops_);
    // The index is saved first, because erasing ends the life of the iterator. A reverse
    // iterator's base lies one element further on, so the next one's base is the loop itself.
    const int innermost = strips->index;
    loops_.erase(std::next(strips).base());
    steps_.open(loops_);
    steps_.open(Step::Kind::Strips, innermost);
  }

  void assign(const std::string& name, const std::string& array, bool isWhole) {
    // A target without arguments is bound as a reference, so that the assignment reaches the
    // stored value and not a copy. Others go through the values of the array.
    const std::string target = s_.target.empty()
                                   ? code_.local(name, isWhole ? "int&" : "float&", array + ".value()")
                                   : code_.local(name, "const auto", array + ".values()");
    openLoops();
    steps_.line(code_.element(target, s_.target) + " = ", s_.expression,
                isWhole ? ValueType::Whole : ValueType::Real, ";");
    // Closes by the statement's own quantifiers, because loops_ lacks the loop that was opened as
    // strips.
    steps_.close(s_.quantifiers);
  }

  std::string assertion() {
    steps_.open(s_.quantifiers);
    // Positions and sets are built in one loop and must stay parallel: the second position belongs
    // to the second set. Each position begins with a comma because it follows the condition in the
    // call; without quantifiers both lists are empty.
    std::vector<int> places;
    addIndices(places, s_.quantifiers, {});
    std::string positions, sets;
    for (int place : places) {
      positions += ", " + code_.index(place);
      sets += (sets.empty() ? "" : ", ") + std::to_string(numbered(s_.indices, place).set);
    }
    steps_.line("assertion.holds(", s_.expression, ValueType::Condition, positions + ");");
    steps_.close(s_.quantifiers);
    return filled("assertion(pass, {}, {{}}", facts(std::string(trimmed(s_.label))), sets);
  }

  std::string setFormula() {
    const language::SetDeclaration& set = numbered(model_.sets, s_.number);
    // The formula of a set runs over one index, the first quantifier; at() throws if there is
    // none.
    const Quantifier& loop = s_.quantifiers.at(0);
    steps_.open(s_.quantifiers);
    // Elements count from 1 and flags from 0, so element 1 sets flags[0].
    steps_.line(filled("flags[{} - 1] = ", code_.index(loop.index)), s_.expression, ValueType::Condition,
                ";");
    steps_.close(s_.quantifiers);
    return filled("setFormula(pass, {}, {}, {}", facts(set.name), set.subset, set.setA);
  }

  const language::Model& model_;
  const Statement& s_;
  std::vector<Quantifier> loops_;  ///< in the order in which the code has them
  StepList steps_;
  FunctionCode code_;
  int watched_;
};

/// Finds the coefficients that can get their arrays once a set is made: those that range over no later one;
/// and where they begin to get values.
class Allocations {
 public:
  explicit Allocations(const language::Model& model) : model_(model), allocated_(model.coefficients.size()) {}

  // Number 0 stands for the start, before any set is made. Coefficients without arguments get
  // their arrays then, since the test of their sets has nothing to refuse. One over sets 1 and 3
  // waits until both have been made.
  void setIsMade(int set, Lines& steps) {
    if (set != 0) made_.push_back(set);
    // Coefficients of reports are gathered in a second round, because they need a different call.
    // A round that finds none writes no step.
    for (const bool forReports : {false, true}) {
      std::string numbers;
      for (const language::CoefficientDeclaration& c : model_.coefficients) {
        const int place = c.number - 1;
        const auto isMade = [this](int one) { return std::ranges::count(made_, one) > 0; };
        if (allocated_[place] || c.postSimulation != forReports || !std::ranges::all_of(c.sets, isMade))
          continue;
        // Marked at once, so that later sets don't allocate the same array again.
        allocated_[place] = true;
        numbers += (numbers.empty() ? "" : ", ") + std::to_string(c.number);
      }
      if (!numbers.empty())
        steps.push_back(
            filled("frame::{}(pass, {{}});", forReports ? "allocateForReports" : "allocate", numbers));
    }
  }

  /// A coefficient that gets its values part by part is empty before the first part, in every pass.
  void valuesCome(const Statement& s, Lines& steps) {
    const bool isRead = s.kind == Kind::Read || s.kind == Kind::MappingRead;
    if (!isRead && s.kind != Kind::Formula) return;
    // The insertion comes first, so a coefficient is marked even if its first statement gives all
    // values, and no later part empties it again. A read that is done only if the data are there
    // may give nothing, so it counts as incomplete even where it covers the whole array.
    if (!begun_.insert(s.number).second || (givesAll(s) && !s.onlyIfThere)) return;
    const bool isData = (isRead || s.initial) && !s.postSimulation;
    steps.push_back(
        filled("frame::startAnew(pass, {}, {}, {});", s.item, s.number, isData ? "true" : "false"));
  }

 private:
  const language::Model& model_;
  std::set<int> begun_;  // coefficients that have got values
  std::vector<bool> allocated_;
  std::vector<int> made_;
};

/// What a statement is about, for the reader of the generated code.
std::string subjectOf(const language::Model& model, const Statement& s) {
  switch (s.kind) {
    case Kind::Set:
    case Kind::SetFormula:
      return numbered(model.sets, s.number).name;
    case Kind::Subset:
      return nameOf(model, numbered(model.subsets, s.number));
    case Kind::Assertion:
      return "assertion " + quoted(std::string(trimmed(s.label)));
    case Kind::Transfer:
      return "header " + quoted(s.place.header);
    default:
      if (s.quantity == Quantity::Set)
        return s.number == 0 ? "all sets" : numbered(model.sets, s.number).name;
      return declarationOf(model, s.array()).name;
  }
}

// Adds the steps of one statement to its group, and for one that computes also the routine. The
// subject at the end of a step is only a comment in the generated code, as in "kgst(pass, 3);  //
// COM" for item 3.
void addStep(const language::Model& model, const Statement& s, GroupCode& group) {
  const auto step = [&](const std::string& call, const char* action = "") {
    group.steps.push_back(filled("{};  // ", call) + ' ' + action + subjectOf(model, s));
  };
  switch (s.kind) {
    case Kind::Set:
      return step(filled("kgst(pass, {})", s.item));
    case Kind::Subset:
      return step(filled("kgniss(pass, {})", s.item));
    case Kind::MappingRead:
      return step(filled("kgrmpe(pass, {}{})", s.item, s.onlyIfThere ? ", true" : ""));
    case Kind::MappingCheck:
      return step(filled("kgchmr(pass, {}, {})", s.number,
                         numbered(model.coefficients, s.number).onto ? "true" : "false"));
    case Kind::Read:
    case Kind::Write:
    case Kind::Display:
      if (s.updated) return;  // the run writes updated data
      return step(filled("kgscrs(pass, {})", s.item), s.kind == Kind::Read    ? "read "
                                                      : s.kind == Kind::Write ? "write "
                                                                              : "display ");
    case Kind::Transfer:
      return step(filled("kgtrhd(pass, {})", s.number));
    case Kind::ZeroDivide: {
      const char* const what = s.zeroByZero ? "Zero" : "Nonzero";
      group.steps.push_back(filled("frame::defaultFor{}ByZero(pass, {});", what, realConstant(s.value)));
      return;
    }
    default:
      // The checks of offsets come before the call, so they are done when the routine runs. Its
      // text goes to a separate list, apart from the steps.
      std::ranges::copy(offsetChecks(model, s), std::back_inserter(group.steps));
      StatementWriter(model, s).write(group.routines);
      step(routineName(s.routine) + "(pass)");
  }
}

// Without allocations, as for backsolves and updates, the groups get only the steps of their
// statements.
std::vector<GroupCode> statementGroups(const language::Model& model,
                                       const std::vector<language::GroupRange>& ranges,
                                       const std::vector<Statement>& statements, Allocations* allocations) {
  std::vector<GroupCode> groups;
  for (const language::GroupRange& range : ranges) {
    GroupCode& group = groups.emplace_back();
    group.name = range.name;
    // Arrays that need no set must be there before the first statement. If an empty group makes
    // the next one begin at 0 as well, that one adds nothing, since those arrays are already
    // marked.
    if (allocations != nullptr && range.first == 0) allocations->setIsMade(0, group.steps);
    for (int i = range.first; i < range.last; ++i) {
      const Statement& s = statements[i];
      // The order around addStep matters: an array is emptied before its first values come, and
      // arrays over a set are allocated only after the step that makes it.
      if (allocations != nullptr) allocations->valuesCome(s, group.steps);
      addStep(model, s, group);
      if (s.kind == Kind::Set && allocations != nullptr) allocations->setIsMade(s.number, group.steps);
    }
  }
  return groups;
}

// The part and those in its list of more share one routine, which adds the entries of all of them
// row by row.
void addSubmatrix(const language::Model& model, const language::Equation& equation,
                  const language::Submatrix& part, int place, Lines& routines) {
  const language::VariableDeclaration& variable = numbered(model.variables, part.variable);
  FunctionCode code(model, equation.indices);
  StepList steps(model);
  std::vector<const language::Submatrix*> terms{&part};
  for (const language::Submatrix& more : part.more) terms.push_back(&more);
  int watched = 0;
  std::vector<int> places;
  addIndices(places, equation.rows, {});
  // An equation without loops has just row 1. Otherwise the count begins at 0 and rises at the top
  // of the innermost loop, so the first row is 1 too. Row numbers depend on the nesting, so these
  // loops keep their written order.
  steps.line(filled("int row = {};", equation.rows.empty() ? 1 : 0));
  steps.open(equation.rows);
  if (!equation.rows.empty()) steps.line("++row;");
  for (const language::Submatrix* term : terms) {
    // All terms share one list of parameters, so a single watched operation in one of them makes
    // the routine name its arithmetic.
    watched += watchedOperations(term->coefficient) + watchedInLoops(term->over);
    addIndices(places, term->over, term->arguments);
    steps.open(term->over);
    steps.line(filled("entries.add(row, {}, ", code.component(variable.sets, term->arguments)),
               term->coefficient, ValueType::Real, ");");
    steps.close(term->over);
  }
  steps.close(equation.rows);
  // Stands behind the last row, when all entries have been added. recordOf refuses parts that
  // meet, so they always get a routine and this step.
  if (part.meets) steps.line("entries.addUp();");
  // The list of places is complete only after the last term, and the names must be set before the
  // steps become text.
  code.nameIndices(places);
  std::vector<Step> all = steps.take();
  moveSumsOut(all);
  const std::string facts =
      filled("{{}, {}, {}, {}, {}}", quoted(upperCase(routineName(part.routine))), quoted(variable.name),
             place, quoted(equation.source.file), equation.source.line);
  addRoutine(
      routines, part.routine,
      filled("submatrix(pass, {}, {}, {}, {}", facts, quoted(equation.name), equation.number, part.variable),
      watched > 0 ? "Entries& entries, frame::Arithmetic& arithmetic"
                  : "Entries& entries, frame::Arithmetic&",
      code.lines(all));
}

/// The coefficient whose array a record delivers; 0 for a constant.
int coefficientOfRecord(const Expression& e) {
  // Follows first operands only, which is enough for what recordOf accepts: minus coefficient 7
  // gives 7, and a number has no operands and gives 0. For other expressions the result would say
  // little, so ask recordOf first.
  if (e.kind == Expression::Kind::Coefficient) return e.number;
  return e.operands.empty() ? 0 : coefficientOfRecord(e.operands[0]);
}

std::vector<GroupCode> equationGroups(const language::Model& model) {
  std::vector<GroupCode> groups;
  // Must count as statementRecords does, since this number leads the call to its record. It rises
  // for submatrices with a routine too, and runs on from group to group.
  int place = 0;
  for (const language::GroupRange& range : model.equationGroups) {
    GroupCode& group = groups.emplace_back();
    group.name = range.name;
    for (int i = range.first; i < range.last; ++i) {
      const language::Equation& equation = model.equations[i];
      // Such an equation gets no step at all; as it has no submatrices, the count of places stays
      // right.
      if (equation.submatrices.empty()) continue;
      group.steps.push_back(filled("frame::equation(pass, {});", quoted(equation.name)));
      for (const language::Submatrix& part : equation.submatrices) {
        ++place;
        std::string call = routineName(part.routine) + "(pass)";
        // Only whether there is a record matters here; its contents reach the program through the
        // auxiliary file.
        if (recordOf(model, equation, part)) {
          call = filled("kgcsm2(pass, {}, {}, {}, {})", equation.number, part.variable, place,
                        coefficientOfRecord(part.coefficient));
        } else {
          addSubmatrix(model, equation, part, place, group.routines);
        }
        group.steps.push_back(filled("{};  // {}", call, numbered(model.variables, part.variable).name));
      }
    }
  }
  return groups;
}

}  // namespace

// Gives the text as a string literal of the generated code, so a\b becomes "a\\b" with its quotes.
std::string quoted(const std::string& text) {
  std::string result = "\"";
  for (char c : text) {
    if (c == '"' || c == '\\') result += '\\';
    result += c;
  }
  return result + '"';
}

Groups groupsOf(const language::Model& model) {
  Allocations allocations(model);
  // Only formulas get the allocations, so the steps for all arrays stand in their groups, ahead of
  // equations, backsolves and updates.
  std::vector<GroupCode> formulas = statementGroups(model, model.formulaGroups, model.formulas, &allocations);
  // What runs later is checked as soon as all sets are known.
  const auto check = [&](const auto& later) {
    // The checks go behind all steps of the last formula group, where no set is still to be made.
    // There must be such a group once a later statement has a check, and this must happen before
    // formulas is moved into the result.
    for (const auto& one : later) {
      for (const std::string& step : offsetChecks(model, one)) formulas.back().steps.push_back(step);
    }
  };
  check(model.equations);
  check(model.backsolves);
  check(model.updates);
  return {std::move(formulas), equationGroups(model),
          statementGroups(model, model.backsolveGroups, model.backsolves, nullptr),
          statementGroups(model, model.updateGroups, model.updates, nullptr)};
}

}  // namespace translation
