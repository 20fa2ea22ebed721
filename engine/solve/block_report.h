#pragma once

#include "solve/pass_system.h"

/// Shows what debug switches 2, 3, 102, 110, 137 and 150 ask for: whether known pivots have served again, or
/// the diagonal blocks and pivots that an analysis has found. They help most with a strange closure.
void reportFactors(const PassSystem& system, const lu::Factors& factors, bool reused);
