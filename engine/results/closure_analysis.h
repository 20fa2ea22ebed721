#pragma once
// A run can show its closure without solving anything: its Solution file holds the closure, the shocks and
// results of zero. That helps to find out what is wrong with a closure.

#include <filesystem>

/// Replaces the shocks by values that show how closure and shocks differ from those of an earlier simulation.
void showChangesAsShocks(const std::filesystem::path& earlierSolution);
