#pragma once
// An exogenous component must come out as it was shocked. The driver checks that after each multi-step
// calculation, after each subinterval and at the end; what is wrong is counted and ends the run when all else
// is done, since only a fault of the program can cause it.

#include "closure/shocks.h"
#include "multistep/solution.h"

/// After a multi-step calculation. done, length: the subinterval that it solved.
void checkCalculation(const std::vector<ResultVariable>& variables, const Solution& result, double done,
                      double length);
/// After a subinterval that ends at this part of the simulation.
void checkSubinterval(const std::vector<ResultVariable>& variables, const Solution& result, double done);
/// At the end of the simulation. Shocked components then get exactly their shocks.
void checkSimulation(const std::vector<ResultVariable>& variables, Solution& result);

/// The very end of the run: reports what was wrong, and fails.
void reportShockCheck();
