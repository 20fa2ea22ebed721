#pragma once
// An exogenous component must come out as it was shocked, the others of them as zero. What is wrong is
// counted and ends the run when all else is done, since only a fault of the program can cause it.

#include "closure/shock_shares.h"
#include "multistep/solution.h"

/// Compares the results for the whole shock with the part of it that a stretch of the simulation applied.
void kgcshs(const std::vector<ResultVariable>& variables, const Solution& result, const ShockShare& stretch);

/// The same for the whole simulation; shocked components then get exactly their shocks.
void takeExactShocks(const std::vector<ResultVariable>& variables, Solution& result);

/// Reports what was wrong, and fails.
void reportShockCheck();
