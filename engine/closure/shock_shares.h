#pragma once
// The part of each shock that a pass applies.

#include <vector>

#include "closure/shocks.h"
#include "registry/letters.h"
#include "setup/options.h"

/// Which part of the simulation a pass applies.
struct ShockShare {
  double done = 0, length = 1;  ///< of the whole shock: before this subinterval, and in it
  int pass = 1, steps = 1;
};

/// Whether each step changes a level by the same percentage, as a debug switch wants. By Euler's method alone
/// such steps add up to the whole shock.
bool stepsGrowEqually();

/// The part of a whole shock that one pass applies. Percentages compound: each is measured from the level
/// reached.
float passShare(Measure measure, double whole, const ShockShare& share);

float passShare(const Shock& shock, const ShockShare& share);

/// The shocks of a pass, in the order of closure::shocks.
std::vector<float> kgpshk(const ShockShare& share);

/// Refuses shocks that some step of the simulation couldn't apply, since a level would be zero before it.
void refuseImpossibleShocks(const std::vector<int>& steps, int subintervals, Method method);
