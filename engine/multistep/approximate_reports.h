#pragma once
// What an approximate run shows of its results on request.

#include "multistep/solution.h"

/// After each step, as debug switches 131 and 133 ask for.
void reportStep(const SolutionParts& results);
/// At its end, as debug switch 132 asks for.
void reportApproximateRun(const SolutionParts& results);
