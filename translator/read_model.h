#pragma once
// Reads a model's description into a checked tree.

#include <filesystem>
#include <vector>

#include "parser/model_tree.h"

/// The model that these files describe together, read in this order. Everything wrong with it is told with
/// file, line and reason before the failure. For Newton's method it gets the variable $del_Newton, by which
/// every equation in levels tells how far it is from being fulfilled.
language::Model readModel(const std::vector<std::filesystem::path>& files, bool forNewton = false);
