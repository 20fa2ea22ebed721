// Compares the results of exogenous components with their shocks.

#include "results/shock_check.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "closure/closure.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"

namespace {

/// What came out for an exogenous component, and what was done to it.
struct Outcome {
  // For a component without a shock the shock field is 0, so its error is the size of its result.
  int variable, component;
  bool isShocked;
  float shock, result;

  /// Near a shock of zero the difference counts, else the ratio.
  bool isRatio() const { return std::abs(shock) >= 0.0002f; }
  // A shock of 10 with a result of 9.95 gives |1 - 0.995| = 0.005, within the 0.01 allowed. A
  // shock of 0.0001 is below the limit for ratios, so there the plain difference is held against
  // 0.0002.
  float error() const { return isRatio() ? std::abs(1 - result / shock) : std::abs(result - shock); }
  // Negated so that an error that isn't a number counts as wrong; a plain "greater than" would let
  // it pass.
  bool isWrong() const { return !(error() <= mostError()); }

 private:
  float mostError() const {
    // Unshocked components are listed by outcomes() only when their result isn't zero, so each of
    // those listed is wrong.
    if (!isShocked) return 0;
    if (debugs("exact shocks")) return isRatio() ? 1e-7f : 2e-11f;
    return isRatio() ? 0.01f : 0.0002f;
  }
};

/// All exogenous components that a stretch of the simulation has shocked, or that have changed without a
/// shock.
std::vector<Outcome> outcomes(const std::vector<ResultVariable>& variables, const Solution& result,
                              const ShockShare& stretch) {
  std::vector<Outcome> all;
  // One pass over the shocks runs along with the variables and components, so the shocks must be
  // in that same order. The iterator moves on only when its own component comes up.
  auto shock = closure::shocks.begin();
  for (const ResultVariable& variable : variables) {
    const int v = variable.number;
    if (!closure::exogenous.offers(v)) continue;  // backsolved
    for (int c = 1; c <= variable.components; ++c) {
      if (!closure::exogenous.has(v, c)) continue;
      const float value = result[variable.start + c - 1];
      const bool isShocked = shock != closure::shocks.end() && shock->variable == v && shock->component == c;
      if (isShocked || value != 0)
        all.push_back({v, c, isShocked, isShocked ? passShare(*shock, stretch) : 0, value});
      if (isShocked) ++shock;
    }
  }
  // A shock still left over was out of order, or belongs to a component that isn't exogenous or
  // has no results. takeExactShocks relies on this having been ruled out.
  require(shock == closure::shocks.end(), "E-SHKPOS/UseTShock problem");
  return all;
}

/// What was wrong in the run: the first problem in words, and how many there were.
struct Problems {
  std::vector<std::string> first;
  int number = 0;
};
// Kept over all calls of a run, since the checks only collect and reportShockCheck() speaks at the
// end.
Problems problems;

void note(const Outcome& wrong) {
  // The count rises for each error, even when its words are dropped; the total reported depends on
  // that.
  if (++problems.number > 1 && !debugs("every missed shock")) return;
  std::vector<std::string> lines{
      " There was a problem accumulating the results for",
      "  " + kgcvac(VariableNo{wrong.variable}, wrong.component) +
          (wrong.isShocked ? " (which is a shocked component)." : " which is exogenous and not shocked."),
      filled(" This happened in subinterval number {}", kgpf1.subinterval)};
  // Once the calculation number has passed the number of calculations, the result belongs to the
  // subinterval as a whole and this line is left out. The kind of error is then added to whichever
  // line came last.
  if (kgpf1.calculation <= kgpf1.calculations) {
    lines.push_back(filled("    at the end of multi-step solution number {}", kgpf1.calculation));
  }
  lines.back() += filled(". [Error reported is a {}.]", wrong.isRatio() ? "ratio" : "difference");
  lines.push_back(filled(" [Size of error is {}.]", wrong.error()));
  std::ranges::move(lines, std::back_inserter(problems.first));
}

// Compares the count of problems before and after, so that the closing message tells of this
// call's errors and not of the earlier ones.
void check(const std::vector<ResultVariable>& variables, const Solution& result, const ShockShare& stretch,
           std::string_view moment) {
  Routine here{"KGCSHS"};
  const int before = problems.number;
  float largest = 0;
  for (const Outcome& one : outcomes(variables, result, stretch)) {
    if (one.isWrong()) note(one);
    if (!one.isShocked) continue;
    // If the error isn't a number, std::max keeps the value it had, so the maximum shown covers
    // the comparable results; the count of problems still includes the other ones.
    largest = std::max(largest, one.error());
    if (debugs("results and shocks")) {
      say("{}. {}, component {}. SHVAL={}, SOLVAL={}", moment, rxinc1::vcnam(one.variable), one.component,
          one.shock, one.result);
    }
  }
  if (debugs("largest shock error")) say("[{}. Maximum error SOLVAL/SHVAL from 1 is {}.]", moment, largest);
  if (problems.number == before) return;
  say(" [Information only. Found {} new fatal errors in routine KGCSHS.\n   On this call, WhenCalled={}, "
      "KMSTSL={}.]",
      problems.number - before, moment, moment == "endmstsl" ? kgpf1.calculation : 0);
}

}  // namespace

void kgcshs(const std::vector<ResultVariable>& variables, const Solution& result, const ShockShare& stretch) {
  check(variables, result, stretch, kgpf1.calculation <= kgpf1.calculations ? "endmstsl" : "endint");
}

// The check must come before the overwriting, which would hide every difference from it.
void takeExactShocks(const std::vector<ResultVariable>& variables, Solution& result) {
  check(variables, result, {}, "end");
  auto variable = variables.begin();
  // The variables are searched forwards only and without an end test. That works because the check
  // has just walked the same two lists and met every shock in order.
  for (const Shock& shock : closure::shocks) {
    while (variable->number != shock.variable) ++variable;
    float& value = result[variable->start + shock.component - 1];
    if (debugs("replaced results")) {
      say(" [{}. Overwriting ENDSOL value={}\n            with Shock value={}.]",
          kgcvac(VariableNo{shock.variable}, shock.component), value, shock.value);
    }
    value = shock.value;
  }
}

void reportShockCheck() {
  if (problems.number == 0) return;
  say("");
  for (const std::string& line : problems.first) say("{}", line);
  if (problems.number > 1) {
    say("There were a total of {} such errors during the run.\n"
        "The information above relates to the first of these.",
        problems.number);
  }
  say("Sorry, the above probably indicates a bug in this program.");
  // With this switch the problems are still printed, but the run doesn't fail.
  if (debugs("shocks may be missed")) return say(" [Suppress the associated fatal error.]");
  failInternally("E-Shock/Solution check problem");
}
