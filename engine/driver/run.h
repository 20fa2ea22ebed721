#pragma once
// The program: the engine and one translated model.

#include <filesystem>

#include "statements/model.h"

/// Runs the program from its command line to its last message; answers the exit status. The two auxiliary
/// files of the model lie under this stem.
int run(const Model& model, const std::filesystem::path& auxiliaryStem, int count, char** words);
