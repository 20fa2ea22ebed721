#pragma once
// The closure of an earlier simulation, taken from its Solution file.

#include <filesystem>

#include "registry/selection.h"

/// The components that were exogenous. Refuses a file whose variables aren't those of this model.
Selection rdensl(const std::filesystem::path& solutionFile);
