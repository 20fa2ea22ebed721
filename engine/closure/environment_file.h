#pragma once
// An Environment file keeps a closure for later runs of the same model.

#include <filesystem>

#include "closure/selection.h"
#include "registry/model_description.h"

void wren4(const std::filesystem::path& file, const Selection& exogenous);

/// The components that are exogenous there. Refuses a file whose variables aren't those of this model.
Selection rden4(const std::filesystem::path& file);

/// Fails unless the variables that a file describes are those of the linear system. The first difference is
/// told.
void refuseOtherModel(const ModelDescription& onFile, const std::filesystem::path& file);
