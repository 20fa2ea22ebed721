#pragma once
// An Environment file keeps a closure for later runs of the same model.

#include <filesystem>
#include <string_view>

#include "harfile/header_array.h"
#include "registry/model_description.h"
#include "registry/selection.h"

void wren4(const std::filesystem::path& file, const Selection& exogenous);

/// Begins a file of this kind with the closure; an LU file holds it in the same way.
void writeClosure(har::Writer& file, std::string_view kind, const Selection& exogenous);

/// The components that are exogenous on an Environment or LU file. Refuses a file whose variables aren't
/// those of this model.
Selection rden4(const std::filesystem::path& file);

/// Tells of which model an old file says that it is.
void tellModelOf(har::Reader& file);

/// Fails unless the variables that a file describes are those of the linear system. The first difference is
/// told.
void refuseOtherModel(const ModelDescription& onFile, const std::filesystem::path& file);
