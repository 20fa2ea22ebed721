#pragma once
// Levels results: the values behind the changes, before and after the simulation.

#include <vector>

#include "multistep/solution.h"

/// The levels of all variables that have any, one after the other, each in its component order.
struct Levels {
  std::vector<float> before, after;
};

/// Takes the levels from the data as they are now; after the formulas of the first pass these are the ones
/// before the simulation.
Levels kgorlv(const std::vector<ResultVariable>& variables);
/// Works out those after it.
void kgfnlv(const std::vector<ResultVariable>& variables, const Solution& result, Levels& levels);
