// What becomes of complementarities in the course of a simulation, and what the user is told of it.

#include "multistep/complementarities.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "dataio/array_output.h"
#include "dataio/coefficient_files.h"
#include "dataio/fields.h"
#include "setup/options.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/run_position.h"

namespace {

constexpr float rounding = 1E-6F;  ///< of a level that rests at its bound, relative to the largest it was

const ComplementarityOptions& options() {
  return setup::options.complementarities;
}

int number(State state) {
  return static_cast<int>(state);
}

// Between its bounds a component is judged by the tolerance of the expression, at a bound by that
// of the variable. With the debug switch the tolerance is 0, so only a gap of exactly zero counts
// as near.
float toleranceFor(const Complementarity& one, State state) {
  if (debugs("exact states")) return 0;
  return state == State::Between ? one.expressionTolerance : one.variableTolerance;
}

// The state asked about need not be the one the component is in: agree() also tests the state it
// was held in, to find components on the border between two.
bool isNear(const Complementarity& one, const Standing& standing, State state) {
  return std::abs(standing.gap(state)) <= toleranceFor(one, state);
}

/// Warns when a component only just counts as being in its state.
void checkAccuracy(const Complementarity& one, const std::vector<Standing>& now, const char* when) {
  // Components are numbered from 1 in names and messages, while the vectors of standings start at
  // 0.
  for (int k = 1; k <= one.components(); ++k) {
    const Standing& standing = now[k - 1];
    const State state = standing.state();
    if (isNear(one, standing, state)) continue;
    warn(filled("W-At least one {}-sim state not very accurate", lowerCase(when)),
         " %%WARNING for Complementarity {}:\n   {}-sim state {} is not very accurate.\n   [Difference from "
         "expected value is {}.]",
         one.nameOf(k), when, number(state), standing.gap(state));
  }
}

/// The part of a step after which a component left its state, if all levels move evenly.
double momentOfChange(const Standing& before, const Standing& after) {
  // Callers must pass standings with different states. The room is the signed distance of variable
  // minus expression from the bound that is crossed; it is taken as linear over the step, and its
  // zero is the moment. Room 2 before and -1 after gives 2 / (2 + 1), so the change comes after
  // two thirds of the step.
  const State from = before.state();
  // A component that jumps from one bound to the other crosses two borders. The one of the state
  // it leaves is taken, as it is met first: from AtLower to AtUpper that is the lower bound.
  const bool crossesLower =
      from == State::AtLower || (from == State::Between && after.state() == State::AtLower);
  // Each standing brings its own bounds, so a bound that moves during the step is accounted for.
  // Widening to double before subtracting keeps small differences between large levels.
  const auto room = [crossesLower](const Standing& s) {
    return double{s.variable} - s.expression - (crossesLower ? s.lower : s.upper);
  };
  // Equal rooms would make the divisor below zero.
  require(room(before) != room(after), "E-Division by zero in a state change");
  return room(before) / (room(before) - room(after));
}

/// How many components went from each state to each other.
class Table {
 public:
  // Both vectors hold the same components in the same order. Passing the same vector twice fills
  // only the diagonal, which turns the table into a plain count of states.
  Table(const Complementarity& one, const std::vector<Standing>& from, const std::vector<Standing>& to) {
    for (int s = 1; s <= 3; ++s) {
      // State 2, between the bounds, is possible in every complementarity; states 1 and 3 only
      // where there is a lower or an upper bound. So states_ is {1, 2}, {2, 3} or {1, 2, 3} when
      // at least one bound exists.
      if (s == 2 || (s == 1 ? one.lower : one.upper).exists()) states_.push_back(s);
    }
    for (std::size_t k = 0; k < from.size(); ++k) ++count_[place(from[k])][place(to[k])];
  }

  void tellStart() const {
    say("  {} are {} respectively.]", list(", ", [](int s) { return s; }),
        list(", ", [this](int s) { return total(s); }));
  }

  // With one bound there are two states and a single pair of opposite moves; with both bounds all
  // six moves between three states are told, two to a sentence.
  void tellChanges() const {
    const auto count = [this](int from, int to) { return count_[from][to]; };
    const auto tell = [&count](int from, int to, int otherFrom, int otherTo) {
      say("  [Are {} changing from state {} to state {}, and\n       {} changing from state {} to state {}.]",
          count(from, to), from, to, count(otherFrom, otherTo), otherFrom, otherTo);
    };
    const std::string states = list(",", [](int s) { return s; });
    const bool isPair = states_.size() == 2;
    const int first = states_[0], second = states_[1];
    int unchanged = 0, all = 0;
    // The diagonal holds the components that stayed. If it makes up the whole sum, nothing moved,
    // and the totals below then hold for the start as well as for the end.
    for (const int s : states_) unchanged += count(s, s), all += total(s);
    if (unchanged == all) {
      say("  [Are no state changes.]");
    } else if (isPair) {
      tell(first, second, second, first);
      say("  [Are {} remaining unchanged in state {}, and\n       {} remaining unchanged in state {}.]",
          count(first, first), first, count(second, second), second);
    } else {
      tell(1, 2, 1, 3);
      tell(2, 1, 2, 3);
      tell(3, 1, 3, 2);
      say("  [Numbers remaining unchanged in states {} are\n    {} respectively.]", states,
          list(", ", [&count](int s) { return count(s, s); }));
    }
    say("  [Total numbers in {} states {} are\n    {} respectively.]",
        unchanged == all ? "pre- and post-sim" : "post-sim", states,
        list(", ", [this](int s) { return total(s); }));
  }

 private:
  // The value of the enumeration is used directly as index, so the states must stay within 1 to 3.
  // Row and column 0 of count_ remain empty.
  static std::size_t place(const Standing& standing) { return static_cast<std::size_t>(standing.state()); }
  /// One number for each state: 3, 0 and 1.
  template <class Number>
  std::string list(const char* separator, Number number) const {
    // There is always a first entry, because state 2 is entered for every complementarity.
    std::string text = std::to_string(number(states_.front()));
    for (std::size_t i = 1; i < states_.size(); ++i) {
      text += (i + 1 == states_.size() ? " and " : separator) + std::to_string(number(states_[i]));
    }
    return text;
  }
  /// Components that end in a state.
  int total(int state) const {
    // Adds up a column, over all the states that components came from.
    int sum = 0;
    for (const auto& from : count_) sum += from[state];
    return sum;
  }

  std::vector<int> states_;
  std::array<std::array<int, 4>, 4> count_{};
};

/// Whether a variable lies between its bounds; tells when it doesn't. run: "accurate simulation".
bool isWithinBounds(const Complementarity& one, int component, const Standing& start,
                    const Standing& standing, const char* run) {
  // The larger of two allowances: the user's tolerance, relative to the bound or absolute if the
  // bound is 0, and the rounding left from the largest level involved.
  const auto slack = [&](float bound, float boundAtStart) {
    const float size = std::abs(bound);
    if (std::isinf(bound)) return 0.0F;  // there is no bound
    // What has come down to zero still has the rounding of where it came from.
    const float largest = std::max({size, std::abs(boundAtStart), std::abs(start.variable)});
    // With a bound of 0, a tolerance of 0.0001 and a variable that started at 5000, the slack is
    // max(0.0001, 0.000001 * 5000) = 0.005. A final value of -0.003 still passes.
    return std::max(one.variableTolerance * (size == 0 ? 1 : size), rounding * largest);
  };
  const bool isLow = standing.variable < standing.lower - slack(standing.lower, start.lower);
  const bool isHigh = standing.variable > standing.upper + slack(standing.upper, start.upper);
  if (!isLow && !isHigh) return true;
  const int place = one.places[component - 1];
  say(" %% Complementarity {}: Value of complementarity variable\n   {} after {} is {}.\n  This is {} than "
      "specified {} bound of {}\n    (so complementarity simulation has not worked).\n ",
      one.name, kgcvac(CoefficientNo{one.variableLevel}, place), run, standing.variable,
      isLow ? "lower" : "larger", isLow ? "lower" : "upper", isLow ? standing.lower : standing.upper);
  return false;
}

/// Adds states and levels before and after the simulation to the file of the model's coefficients.
void writeStates(const Complementarity& one, int number, const std::vector<Standing>& from,
                 const std::vector<Standing>& to) {
  struct Column {
    const char* name;
    float (*value)(const Standing& standing);
  };
  // Every column is a float, the state too, since all of them go into one array of values.
  std::vector<Column> columns{{"STATE", [](const Standing& s) { return static_cast<float>(s.state()); }},
                              {"VAR", [](const Standing& s) { return s.variable; }},
                              {"EXP", [](const Standing& s) { return s.expression; }}};
  if (one.lower.exists()) columns.push_back({"LB", [](const Standing& s) { return s.lower; }});
  if (one.upper.exists()) columns.push_back({"UB", [](const Standing& s) { return s.upper; }});
  // Only three of the digits follow the C, which keeps the header name at four characters:
  // complementarity 12 gives C012.
  har::Header header = headerOf({.section = sectionOf(CoefficientNo{one.expressionLevel}),
                                 .header = "C" + fourDigits(number).substr(1),
                                 .longName = "Complementarity " + one.name});
  if (header.rank == 7) return;  // no room for what is told of each component
  har::Argument information{.set = "$CPINFO", .kind = har::Argument::Kind::Known};
  std::vector<float> values;
  // Labels and values are appended together, so the blocks of values stay in the order of the
  // labels. The suffix comes from comparing addresses: callers must pass from or to itself, a copy
  // of from would be labelled as POST.
  const auto add = [&](const Column& column, const std::vector<Standing>& moment) {
    information.elements.push_back(std::string(column.name) + (&moment == &from ? "-PRE" : "-POST"));
    std::ranges::transform(moment, std::back_inserter(values), column.value);
  };
  if (debugs("other order of states")) {  // all that holds at one moment, the state last
    std::ranges::rotate(columns, columns.begin() + 1);
    for (const auto* moment : {&from, &to}) {
      for (const Column& column : columns) add(column, *moment);
    }
  } else {
    // Here the two moments of a column stand side by side: STATE-PRE, STATE-POST, VAR-PRE and so
    // on. One bound gives 8 labels, two give 10.
    for (const Column& column : columns) add(column, from), add(column, to);
  }
  // The labels become one more dimension after those of the components. Their number must be read
  // before the next line moves the information away.
  header.sizes(++header.rank) = static_cast<int>(information.elements.size());
  header.arguments.push_back(std::move(information));
  addToCoefficientFile(header, values);
}

}  // namespace

// The data given here stay the reference for the whole simulation: agree() and finish() compare
// with them, not with the start of the latest subinterval.
Complementarities::Complementarities(DataVersion start)
    : all_(complementaritiesOfModel()), start_(std::move(start)) {
  for (const Complementarity& one : all_) checkClosureOf(one);
}

void Complementarities::begin(const DataVersion& start) const {
  for (const Complementarity& one : all_) {
    const std::vector<Standing> now = standings(one, start);
    checkAccuracy(one, now, "Pre");
    say(" [Complementarity {}. Numbers initially in states", one.name);
    Table(one, now, now).tellStart();
  }
}

// The result combines all complementarities: the number of changes and the earliest moment at
// which one happens.
StateChanges Complementarities::kgcpsc(const DataVersion& before, const DataVersion& after) const {
  Routine here{"KGCPSC"};
  StateChanges changes;
  for (const Complementarity& one : all_) {
    const std::vector<Standing> from = standings(one, before), to = standings(one, after);
    for (int k = 1; k <= one.components(); ++k) {
      const int i = k - 1;
      // This also keeps momentOfChange() from being asked about a component that didn't change.
      if (from[i].state() == to[i].state()) continue;
      const double moment = momentOfChange(from[i], to[i]);
      changes.first = std::min(changes.first, moment);
      ++changes.number;
      // The change has been counted by now, so the option silences the message without altering
      // the result.
      if (!options().reportsChanges) continue;
      say(" [Complementarity {}:\n   State change from {} to {} during this step.\n"
          "    Occurs after {} part of the step.]",
          one.nameOf(k), number(from[i].state()), number(to[i].state()), moment);
    }
  }
  return changes;
}

void Complementarities::tellStates(const DataVersion& data) const {
  say("\n In order to analyse this singularity problem, you may need\n  to know the effective closure.\n "
      "Because complementarity state changes affect this, below\n  we list the pre-step states for all "
      "complementarities.\n");
  for (const Complementarity& one : all_) {
    const std::vector<Standing> now = standings(one, data);
    for (int k = 1; k <= one.components(); ++k) {
      say(" Complementarity {}: Pre-step state is {}.", one.nameOf(k), number(now[k - 1].state()));
    }
  }
  say("\n End of pre-step state information which you may need\n  in order to analyse this singularity problem."
      "\n\n ** Earlier fatal error because LHS matrix is singular.\n Search the LOG file from the top looking for "
      "\"singular\" in\n  order to find the start of this very long error message. **\n");
}

/// Tells how many components went from state to state since the start of the simulation.
void Complementarities::tellChanges(const Complementarity& one, const std::vector<Standing>& now) const {
  Table(one, standings(one, start_), now).tellChanges();
}

// Comes after the approximate run and before agree(), which reads held_ by the position of the
// complementarity and its component. Old states are dropped first, and the new ones are entered in
// the order of all_.
void Complementarities::hold(const DataVersion& start, const DataVersion& end) {
  held_.clear();
  for (const Complementarity& one : all_) {
    say(" [Processing complementarity {}.]", one.name);
    const std::vector<Standing> now = standings(one, end);
    tellChanges(one, now);
    holdStates(one, start, end);
    std::vector<State>& states = held_.emplace_back();
    for (const Standing& standing : now) states.push_back(standing.state());
  }
}

bool Complementarities::agree(const DataVersion& end) {
  // Done before any judgement, so the user's closure is back whichever way this function returns.
  release();
  // When the whole simulation is one subinterval, finish() gives the same summary, so it is told
  // here only for a part or after an error.
  const bool isPart = kgpf1.subintervals > 1 || setup::options.automatic.on;
  if (isPart) say("\n Summary of state changes after accurate\n   run for this subinterval:\n");
  bool isRight = true;
  for (std::size_t c = 0; c < all_.size(); ++c) {
    const Complementarity& one = all_[c];
    say(" [Processing complementarity {}.]", one.name);
    const std::vector<Standing> from = standings(one, start_), now = standings(one, end);
    checkAccuracy(one, now, "Post");
    for (int k = 1; k <= one.components(); ++k) {
      const int i = k - 1;
      const State state = now[i].state(), held = held_[c][i];
      // The call stands on the right of &=, which doesn't short-circuit, so later components are
      // still checked and told after a failure. Bounds are checked even if the state is as
      // expected.
      isRight &= isWithinBounds(one, k, from[i], now[i], "accurate simulation");
      if (state == held) continue;
      // A component within tolerance of both states lies on the border between them, where
      // rounding can decide which one it gets. That is told but not held against the run.
      if (isNear(one, now[i], state) && isNear(one, now[i], held)) {
        say(" %%INFORMATION. Complementarity {}: State {} after\n   accurate simulation is different from state {} "
            "after\n    approx run, but states are sufficiently close to be ok.",
            one.nameOf(k), number(state), number(held));
        continue;
      }
      say(" %% Complementarity {}: State {} after accurate\n   simulation is different from state {} after "
          "approx\n    run (so complementarity simulation has not worked).\n ",
          one.nameOf(k), number(state), number(held));
      isRight = false;
    }
    if (isPart || !isRight) tellChanges(one, now);
  }
  if (isRight) return true;
  // With automatic accuracy the subinterval can be repeated with a shorter length, so the failure
  // isn't recorded. Otherwise the run goes on with true, and isBroken_ leaves the decision to
  // refuseProblems().
  if (setup::options.automatic.on) {
    say("\n [Because of errors reported earlier, will reduce subinterval length.]\n");
    return false;
  }
  isBroken_ = true;
  return true;
}

// The changes are set to zero in place, over the stretch of the result that belongs to the
// variable. Other variables are left as they are.
void Complementarities::forgetReleases(const std::vector<ResultVariable>& variables, Solution& result) const {
  for (const ResultVariable& variable : variables) {
    if (std::ranges::find(all_, variable.number, &Complementarity::release) == all_.end()) continue;
    std::fill_n(result.begin() + variable.start, variable.components, 0.0F);
  }
}

void Complementarities::finish(const DataVersion& end) {
  say("\n Summary of state changes over whole simulation:\n");
  for (const Complementarity& one : all_) {
    say(" [Processing complementarity {}.]", one.name);
    const std::vector<Standing> from = standings(one, start_), to = standings(one, end);
    if (held_.empty()) checkAccuracy(one, to, "Post");  // no accurate run has done it
    for (int k = 1; k <= one.components(); ++k) {
      const int i = k - 1;
      // As in agree(), the check runs for every component, even once isBroken_ is set.
      isBroken_ |= !isWithinBounds(one, k, from[i], to[i], "simulation");
      // Changes of state are acceptable if an approximate run was there to find them. Without one,
      // a component that ends in another state than it began in breaks the result.
      if (options().approximateRun || from[i].state() == to[i].state()) continue;
      say(" %% Complementarity {}: Post-sim state {}\n   is different from pre-sim state {}\n    so "
          "complementarity simulation has not worked.\n ",
          one.nameOf(k), number(to[i].state()), number(from[i].state()));
      isBroken_ = true;
    }
    tellChanges(one, to);
    // The number is the position in all_ counted from 1. It is found from the address, so the loop
    // must go by reference.
    writeStates(one, static_cast<int>(&one - all_.data()) + 1, from, to);
  }
}

// Reads what agree() and finish() have recorded, so it must come after both. Whether errors are
// fatal decides between stopping and a warning.
void Complementarities::refuseProblems() const {
  if (!isBroken_) return;
  Routine here{"KGCPSC"};
  const bool isFatal = options().errorsAreFatal;
  // With an approximate run the trouble lies in the results themselves, and both ways out are in
  // this block. Below it, the missing approximate run is the likely cause, and the user is told
  // how to switch it on.
  if (options().approximateRun) {
    const std::string_view where = options().accurateRun ? "    with the accurate complementarity simulation"
                                                         : "    with the complementarity simulation";
    if (!isFatal) {
      return warn("W-Problem with accurate simulation",
                  "\n %%WARNING. Not stopping despite errors noted earlier\n{}.", where);
    }
    say("\n %% Stopping because of errors reported earlier\n"
        "{}.\n  [Keeping Solution file to help you anlayse the problem.]",
        where);
    fail("E-Problem with accurate simulation");
  }
  if (isFatal) {
    say("\n %% Stopping because of state changes reported earlier.");
  } else {
    warn("W-Need to do approx and accurate runs",
         "\n%%WARNING Not stopping despite state changes noted earlier");
  }
  say("\n %% {} remove the statement\n   \"complementarity do_approx_run = no ;\"\n"
      "    from your Command file{}.",
      isFatal ? "You should" : "Maybe you should", isFatal ? "" : " and then rerun the simulation");
  // Comes last so that the advice above is told before the run ends.
  if (isFatal) fail("E-Need to do approx and accurate runs");
}
