#pragma once
// The shocks of a simulation: by how much exogenous components change. They are gathered once; every pass
// applies its part of them.

#include <vector>

#include "closure/selection.h"
#include "driver/run_position.h"
#include "multistep/calculation.h"

/// A shocked component and its whole change: percent or absolute, as its variable is measured.
struct Shock {
  int variable, component;
  float value;
  bool isLocal = false;  ///< the change within the current subinterval alone
};

namespace closure {
inline Selection shocked;
inline std::vector<Shock> shocks;  ///< in variable and component order
}  // namespace closure

/// Gathers the shocks from the statements of the Command file, in the order that gives additional and target
/// shocks their meaning, and drops zeros.
void kgshk();

bool areShocksGiven();

/// Whether shocks are taken from coefficients, or may be: then these must be worked out before.
bool shocksNeedCoefficients();

/// Which part of the simulation a pass applies.
struct ShockShare {
  double done = 0, length = 1;  ///< of the whole shock: before this subinterval, and in it
  int pass = 1, steps = 1;
};

/// The part of a whole shock that one pass applies. Percentages compound: each is measured from the level
/// reached.
float passShare(char variableType, double whole, const ShockShare& share);

float passShare(const Shock& shock, const ShockShare& share);

/// The shocks of a pass, in the order of closure::shocks.
std::vector<float> kgpshk(const ShockShare& share);

/// Refuses shocks that some step of the simulation couldn't apply, since a level would be zero before it.
void refuseImpossibleShocks(const std::vector<int>& steps, int subintervals, Method method);
