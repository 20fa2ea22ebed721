#pragma once
// Text files that describe the sets and variables of the model to other programs and to curious users.

#include <filesystem>

#include "registry/selection.h"

/// Writes the Closure Information file, or without a closure the Set/Variable Information file.
void kgwcli(const std::filesystem::path& name, const Selection* exogenous = nullptr);
