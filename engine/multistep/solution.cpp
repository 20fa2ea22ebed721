// Solutions and the arrays of the model's variables.

#include "multistep/solution.h"

#include <algorithm>
#include <span>

#include "registry/rxinc1.h"
#include "statements/storage.h"
#include "support/failure.h"

// Lays the components of the solved and backsolved variables end to end in one flat vector and
// moves values between it and the variables' own arrays. Variables with 4 and 3 components start
// at 0 and 4, and componentsOf finds the total 7 from the last one. The other functions rely on
// these offsets, so a solution must be used with the list it was sized for.
std::vector<ResultVariable> resultVariables() {
  std::vector<ResultVariable> variables;
  int start = 0;
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (rxinc1::vcstat(v) != Status::System && rxinc1::vcstat(v) != Status::Backsolved) continue;
    variables.push_back({v, start, rxinc1::ncp(v), rxinc1::vctp(v)});
    start += rxinc1::ncp(v);
  }
  return variables;
}

int componentsOf(const std::vector<ResultVariable>& variables) {
  return variables.empty() ? 0 : variables.back().start + variables.back().components;
}

SolutionParts shortened(const std::vector<ResultVariable>& variables, SolutionParts step, float part) {
  for (Solution& solution : step) {
    for (const ResultVariable& variable : variables) {
      // Values of type Latest aren't scaled with the shock and keep what the step gave.
      if (variable.type == Measure::Latest) continue;
      const auto values = std::span(solution).subspan(variable.start, variable.components);
      for (float& change : values) change *= part;
    }
  }
  return step;
}

void kgcmpv(const std::vector<ResultVariable>& variables, Solution& solution) {
  Routine here{"KGCMPV"};
  // copy_n doesn't make room itself, so the vector must have its full size first.
  solution.resize(componentsOf(variables));
  for (const ResultVariable& variable : variables) {
    std::copy_n(ssvtp(variable.number).reals(), variable.components, solution.begin() + variable.start);
  }
}

void putIntoVariables(const std::vector<ResultVariable>& variables, const Solution& solution) {
  for (const ResultVariable& variable : variables) {
    std::copy_n(solution.begin() + variable.start, variable.components, ssvtp(variable.number).reals());
  }
}
