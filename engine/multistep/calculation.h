#pragma once
// One multi-step calculation: the solutions of its passes, each for a part of the shock and from the data as
// they then stand, add up to the result of a subinterval.

#include "multistep/solution.h"
#include "setup/options.h"

class Calculation {
 public:
  Calculation(const std::vector<ResultVariable>& variables, Method method, int steps)
      : variables_(variables), method_(method), steps_(steps) {}

  /// Takes in the solutions of the next pass. Each starts from the levels that the whole shock has led to so
  /// far.
  void kgcbsl(const SolutionParts& pass);

  /// The last pass of Gragg's method solves the equations that hold at the end. Where these have no solution,
  /// rounding alone decides how large the results become, and all calculations can agree in it. Answers a
  /// variable with such results; 0 if there is none.
  int variableWithoutEnd() const;

  int steps() const { return steps_; }
  int passes() const { return passesOf(method_, steps_); }
  const SolutionParts& results() const { return results_; }

 private:
  /// Adds the changes of one variable, for the whole shock or for a subtotal. False when the run must end.
  bool add(const Solution& pass, std::size_t part, const ResultVariable& variable);

  const std::vector<ResultVariable>& variables_;
  Method method_;
  int steps_;
  int pass_ = 0;
  SolutionParts results_;
  SolutionParts before_;  ///< midpoint and Gragg: the results one pass earlier
};

/// Carries the result of one subinterval on to the start of the simulation. whole: the change for the whole
/// shock before this subinterval, which percentage changes compound with.
void kgcbs2(const std::vector<ResultVariable>& variables, const Solution& whole, const Solution& subinterval,
            Solution& total);
