// Places of complementarities in the closure.

#include "closure/complementarity_closure.h"

#include <algorithm>

#include "closure/choice.h"
#include "closure/shock_values.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/messages.h"

void kgcpbc(Selection& exogenous, Selection& endogenous) {
  if (rxcomp::numcp == 0) return;
  Routine here{"KGCPBC"};
  const auto place = [](int variable, Selection& selection, const char* status) {
    if (variable == 0) return;
    selection.setAll(variable);
    say(" (All components of complementarity variable \"{}\"\n  automatically set {}.)",
        rxinc1::vcnam(variable), status);
  };
  place(variableNamed("$del_Comp"), exogenous, "exogenous");
  for (int c = 0; c < rxcomp::numcp; ++c) {
    const auto entry = [c](int k) { return rxcomp::cpint(c * rxcomp::numbers + k); };
    place(entry(7), exogenous, "exogenous");
    for (const int k : {4, 9, 11}) place(entry(k), endogenous, "endogenous");
  }
}

void checkClosureOf(const Complementarity& one) {
  if (!closure::exogenous.offers(one.variable)) {
    say("\n A variable associated with a complementarity is \n    not in the condensed system.");
    fail("E-Var assoc with complementarity not in condensed");
  }
  bool isRight = true;
  const auto refuse = [&](const std::string& what, std::ptrdiff_t number, const char* status) {
    if (number == 0) return;
    say("\n %% Complementarity {}. {}\n However, {} such components are {}.", one.name, what, number, status);
    isRight = false;
  };
  refuse(filled("All components of the\n  variable {} relevant to this complementarity must be endogenous.",
                rxinc1::vcnam(one.variable)),
         std::ranges::count_if(one.places, [&](int c) { return closure::exogenous.has(one.variable, c); }),
         "exogenous");
  refuse(filled("The\n  complementarity expression variable {} must be endogenous.",
                rxinc1::vcnam(one.expression)),
         closure::exogenous.count(one.expression), "exogenous");
  refuse(filled("No components of the\n  complementarity dummy variable {} can be shocked.",
                rxinc1::vcnam(one.release)),
         closure::shocked.count(one.release), "shocked");
  if (!isRight) fail("E-Problem with closure/shocks and complementarities");
}

void ChosenClosure::restore() const {
  closure::exogenous = exogenous;
  closure::shocked = shocked;
  closure::shocks = shocks;
}

void holdStates(const Complementarity& one, const DataVersion& start, const DataVersion& end) {
  const std::vector<Standing> from = standings(one, start), to = standings(one, end);
  const auto shock = [](int variable, int component, float value) {
    closure::exogenous.set(variable, component);
    closure::shocked.set(variable, component);
    closure::shocks.push_back({variable, component, value, true});
  };
  for (int k = 1; k <= one.components(); ++k) {
    const auto i = static_cast<std::size_t>(k - 1);
    const State state = to[i].state();
    closure::exogenous.set(one.release, k, false);
    if (state == State::Between) {
      shock(one.expression, k, -from[i].expression);
      continue;
    }
    const Complementarity::Bound& bound = state == State::AtLower ? one.lower : one.upper;
    const bool isMoved = bound.distance > 0 && !(closure::exogenous.offers(bound.variable) &&
                                                 closure::exogenous.has(bound.variable, bound.places[i]));
    if (isMoved) {
      shock(bound.distance, k, -from[i].gap(state));
    } else {
      const float level = state == State::AtLower ? to[i].lower : to[i].upper;
      shock(one.variable, one.places[i],
            asShock(Meaning::FinalLevel, one.variable, one.places[i], level, from[i].variable));
    }
  }
  std::ranges::sort(closure::shocks, {},
                    [](const Shock& shocked) { return std::pair(shocked.variable, shocked.component); });
}
