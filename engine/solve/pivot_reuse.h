#pragma once
// Whether the pivots of an earlier pass serve again.

#include <vector>

#include "solve/positions.h"

/// What a pass factorises, and whether with known pivots: those of the latest positions in memory.
struct PivotPlan {
  Reuse reuse = Reuse::Impossible;
  lu::Matrix pattern;   ///< where pivots can't be reused: the positions that get new ones, with their values
  std::vector<int> at;  ///< where each entry stands among the positions; empty: as on the last pass
};

/// Decides, and tells the user why known pivots don't serve.
PivotPlan planPivots(const PassSystem& system, SolverMemory::Content& memory);

/// New pivots for all positions seen so far, so that later passes are more likely to find theirs among them.
PivotPlan planAnalysis(const PassSystem& system, const SolverMemory::Content& memory);
