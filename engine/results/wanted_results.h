#pragma once
// What the user wants to know of a simulation, read from the Command file before it is solved.

#include <string>
#include <vector>

#include "closure/retained.h"
#include "dataio/history.h"
#include "registry/selection.h"

struct WantedResults {
  Selection retained;        ///< components whose results the Solution file keeps
  Selection followed;        ///< components whose accuracy is judged, if there are several calculations
  bool followsSome = false;  ///< the user has chosen them
};

/// The components whose results the simulation finds out.
Candidates endogenousResults();

/// Reads which endogenous results are retained and followed, once the closure is known: all, if the Command
/// file doesn't say.
WantedResults kgssim(int calculations);

/// The user's description of the simulation, and lines that tell how it is solved.
std::vector<std::string> uxvdcf(const SimulationMethod& method);
