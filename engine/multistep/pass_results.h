#pragma once
// The results of single passes in the Extrapolation Accuracy file.

#include "multistep/accuracy_file.h"
#include "multistep/solution.h"
#include "registry/selection.h"

/// Shows the solution of a pass and the results of its calculation so far, for the components that are
/// followed: each subtotal, then the whole.
void kgesl(AccuracyFile& file, const std::vector<ResultVariable>& variables, const Selection& followed,
           const SolutionParts& pass, const SolutionParts& results);
