#pragma once
// What an approximate run shows of its results on request.

#include "multistep/solution.h"

/// After each step.
void reportStep(const SolutionParts& results);
/// At its end.
void reportApproximateRun(const SolutionParts& results);
