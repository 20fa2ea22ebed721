#pragma once
// Reads a model's description into a checked tree.

#include <filesystem>
#include <vector>

#include "parser/model_tree.h"

/// The model that these files describe together, read in this order. Everything wrong with it is told with
/// file, line and reason before the failure.
language::Model readModel(const std::vector<std::filesystem::path>& files);
