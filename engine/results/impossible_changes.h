#pragma once
// Only a value that changes its sign can fall by more than all it is. Other results that say so come of
// shocks too large for the steps that the user has chosen, and no mean over all results shows it.

#include "multistep/solution.h"

/// Warns of them at the end of a run, and names the worst.
void tellImpossibleChanges(const std::vector<ResultVariable>& variables, const Solution& result);
