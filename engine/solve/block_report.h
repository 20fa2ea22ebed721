#pragma once

#include "solve/pass_system.h"

/// Shows what debug switches ask for: whether known pivots have served again, or the diagonal blocks and
/// pivots that an analysis has found, which help most with a strange closure; and the factors themselves.
void reportFactors(const PassSystem& system, const lu::Factors& factors, bool reused);

/// Shows and checks where the entries of a left-hand side stand after known pivots have taken in new
/// positions.
void reportPositions(const lu::Factors& factors);
