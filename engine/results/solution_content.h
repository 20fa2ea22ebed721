#pragma once
// What the headers of the Solution file are filled from, and those that hold results.

#include <string>

#include "harfile/header_array.h"
#include "registry/model_description.h"
#include "registry/selection.h"
#include "results/solution_file.h"

struct SolutionContent {
  SolutionContent(const SimulationResults& results, const std::string& created);

  const SimulationResults& results;
  const std::string& created;
  ModelDescription model;
  Selection exogenous, endogenous, shocked;  ///< of all variables with results
};

/// The results of the retained components: for the whole shock, and before that for its parts.
void writeSolutions(har::Writer& file, const SolutionContent& content);

/// The levels before and after the simulation, if the user wants them.
void writeLevels(har::Writer& file, const SolutionContent& content);
