#pragma once
// What complementarities do to the closure. The variables that come with them are set by the program. While a
// subinterval is solved accurately, each component is held in one state: at a bound its variable is shocked
// to the bound, between them its expression to zero.

#include <vector>

#include "closure/closure.h"
#include "closure/complementarity.h"
#include "closure/shocks.h"
#include "registry/selection.h"

/// Gives the variables that come with complementarities their places in a closure that is being built.
void kgcpbc(Selection& exogenous, Selection& endogenous);

/// Refuses a closure or shocks that reach into a complementarity: its variable must be left to it.
void checkClosureOf(const Complementarity& complementarity);

/// The closure and the shocks as the user has chosen them.
struct ChosenClosure {
  Selection exogenous = closure::exogenous;
  Shocks shocks = closure::shocks;
  void restore() const;
};

/// Changes them so that every component goes from where it stands at the start of a subinterval to the state
/// that it has at the end of it.
void holdStates(const Complementarity& complementarity, const DataVersion& start, const DataVersion& end);
