#pragma once
// What a simulation gives results for: the components of all variables that are solved or backsolved, in
// model order, each variable's own with the first argument fastest.

#include <vector>

#include "registry/letters.h"

/// The changes of all these components.
using Solution = std::vector<float>;

/// Solutions for the whole shock, which comes first, and for each subtotal.
using SolutionParts = std::vector<Solution>;

struct ResultVariable {
  int number;  ///< in the model
  int start;   ///< where its components begin in a solution, from 0
  int components;
  Measure type;
};

/// The variables with results, once the sizes of their sets are known.
std::vector<ResultVariable> resultVariables();
int componentsOf(const std::vector<ResultVariable>& variables);

/// The results of a step with only a part of its shock: from the same data they are smaller by as much.
SolutionParts shortened(const std::vector<ResultVariable>& variables, SolutionParts step, float part);

/// Takes the solution that stands in the arrays of the variables after the backsolves of a pass.
void kgcmpv(const std::vector<ResultVariable>& variables, Solution& solution);
/// Puts a solution into these arrays, for formulas that read variables.
void putIntoVariables(const std::vector<ResultVariable>& variables, const Solution& solution);
