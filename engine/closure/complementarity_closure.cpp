// Places of complementarities in the closure.

#include "closure/complementarity_closure.h"

#include <algorithm>

#include "closure/choice.h"
#include "closure/shock_values.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/messages.h"

// Both selections are changed in place, and each variable set is announced to the user. A model
// without complementarities leaves them as they are.
void kgcpbc(Selection& exogenous, Selection& endogenous) {
  if (rxcomp::numcp() == 0) return;
  Routine here{"KGCPBC"};
  const auto place = [](int variable, Selection& selection, const char* status) {
    // Number 0 stands for a variable that there isn't, such as the distance to a bound that has
    // none.
    if (variable == 0) return;
    selection.setAll(variable);
    say(" (All components of complementarity variable \"{}\"\n  automatically set {}.)",
        rxinc1::vcnam(variable), status);
  };
  place(variableNamed("$del_Comp"), exogenous, "exogenous");
  using enum rxcomp::Part;
  for (int c = 1; c <= rxcomp::numcp(); ++c) {
    place(rxcomp::numberOf(c, Release), exogenous, "exogenous");
    for (const rxcomp::Part part : {Expression, LowerDistance, UpperDistance})
      place(rxcomp::numberOf(c, part), endogenous, "endogenous");
  }
}

// The three checks on the closure and shocks each print their own message, and the failure comes
// after the last, so the user sees all problems of this complementarity at once. A variable
// outside the condensed system fails straight away.
void checkClosureOf(const Complementarity& one) {
  if (!closure::exogenous.offers(one.variable)) {
    say("\n A variable associated with a complementarity is \n    not in the condensed system.");
    fail("E-Var assoc with complementarity not in condensed");
  }
  if (!setup::options.complementarities.approximateRun) return;  // the closure itself may hold states
  bool isRight = true;
  // Counts just the places that belong to the complementarity. Other components of the same
  // variable may be exogenous, whereas the expression variable below must be endogenous
  // throughout.
  const auto wrong =
      std::ranges::count_if(one.places, [&](int c) { return closure::exogenous.has(one.variable, c); });
  if (wrong > 0) {
    say("\n %% Complementarity {}. All components of the\n  variable {} relevant to this complementarity must "
        "be endogenous.\n However, {} such components are exogenous.",
        one.name, rxinc1::vcnam(one.variable), wrong);
    isRight = false;
  }
  if (const int number = closure::exogenous.count(one.expression); number > 0) {
    say("\n %% Complementarity {}. All components of the\n  complementarity expression variable {} must be "
        "endogenous.\n However, {} components are exogenous.",
        one.name, rxinc1::vcnam(one.expression), number);
    isRight = false;
  }
  if (const int number = closure::shocks.components().count(one.release); number > 0) {
    say("\n %% Complementarity {}. No components of the\n  complementarity dummy variable {} can be shocked.\n"
        " However, {} components are shocked.",
        one.name, rxinc1::vcnam(one.release), number);
    isRight = false;
  }
  if (!isRight) fail("E-Problem with closure/shocks and complementarities");
}

// The members copy the current closure and shocks when the object is made. It must therefore be
// made before holdStates() changes them, and restore() then brings back that moment.
void ChosenClosure::restore() const {
  closure::exogenous = exogenous;
  closure::shocks = shocks;
}

// The end of the subinterval decides the state, while the start supplies the levels from which the
// shocks are measured. Changes go straight into the shared closure and shocks.
void holdStates(const Complementarity& one, const DataVersion& start, const DataVersion& end) {
  const std::vector<Standing> from = standings(one, start), to = standings(one, end);
  // Makes the component exogenous along with giving it a shock, so that the two can't come apart.
  const auto shock = [](int variable, int component, float value) {
    closure::exogenous.set(variable, component);
    closure::shocks.add({variable, component, value, true});
  };
  for (int k = 1; k <= one.components(); ++k) {
    const int i = k - 1;
    const State state = to[i].state();
    // The release component becomes endogenous, and each branch below makes another component
    // exogenous in exchange. If that one was endogenous before, the number of exogenous components
    // stays the same.
    closure::exogenous.set(one.release, k, false);
    if (state == State::Between) {
      // An expression that starts at 0.7 is shocked by -0.7 and so ends at zero.
      shock(one.expression, k, -from[i].expression);
      continue;
    }
    const Complementarity::Bound& bound = state == State::AtLower ? one.lower : one.upper;
    // The distance variable is used when the bound has one and its own level isn't exogenous at
    // this component, as such a bound may move during the solution. Shocking the distance closes
    // the gap wherever the bound ends up. Otherwise the variable itself is shocked to the bound.
    const bool isMoved = bound.distance > 0 && !(closure::exogenous.offers(bound.variable) &&
                                                 closure::exogenous.has(bound.variable, bound.places[i]));
    if (isMoved) {
      // The gap is taken with the levels at the start but for the state at the end: variable 7 and
      // lower bound 5 at the start give a shock of -2.
      shock(bound.distance, k, -from[i].gap(state));
    } else {
      // The target is the bound's level at the end of the subinterval; asShock() turns it into a
      // shock from the variable's level at the start.
      const float level = state == State::AtLower ? to[i].lower : to[i].upper;
      shock(one.variable, one.places[i],
            asShock(Meaning::FinalLevel, one.variable, one.places[i], level, from[i].variable));
    }
  }
}
