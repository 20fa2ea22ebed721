#pragma once
// The closure of an earlier simulation, taken from its Solution file.

#include <filesystem>

#include "registry/selection.h"

/// The components that were exogenous. Refuses a file whose variables aren't those of this model.
Selection closureOfSimulation(const std::filesystem::path& solutionFile);

/// The same for a file that is known to have the Header Array layout.
Selection rdensl(const std::filesystem::path& solutionFile);
