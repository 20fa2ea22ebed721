#pragma once
// A run can show its closure without solving anything: its Solution file holds the closure, the shocks and
// results of zero. That helps to find out what is wrong with a closure.

#include <filesystem>

/// Refuses a file that isn't the Solution file of this model, while the run is set up.
void checkEarlierSolution(const std::filesystem::path& name);

/// Replaces the shocks by values that show how closure and shocks differ from those of an earlier simulation.
void showChangesAsShocks(const std::filesystem::path& earlierSolution);
