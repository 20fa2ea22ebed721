#pragma once
// The complementarities of the model, component by component: where each one stands at a moment of the run,
// and in which of three states that is. It rests at its lower bound while the expression is positive, lies
// between its bounds while the expression is zero, or rests at its upper bound while the expression is
// negative. A bound that there isn't lies infinitely far away.

#include <cmath>
#include <string>
#include <vector>

#include "dataio/data_versions.h"

struct Complementarity {
  struct Bound {
    float constant = 0;   ///< infinite when there is no bound
    int coefficient = 0;  ///< that holds it; 0 for a constant
    int variable = 0;     ///< whose level that is; 0 for none
    int distance = 0;     ///< variable that tells how far the complementarity's own moves away from it
    std::vector<int> places = {};  ///< of each component in the coefficient

    bool exists() const { return coefficient > 0 || std::isfinite(constant); }
  };
  std::string name;
  int variableLevel, variable;  ///< its level is a coefficient
  std::vector<int> places;      ///< of each component in this variable
  int expressionLevel, expression;
  int release;  ///< variable that lets a component go
  Bound lower, upper;
  float variableTolerance, expressionTolerance;

  int components() const { return static_cast<int>(places.size()); }
  /// A component as users know it: quota(tea).
  std::string nameOf(int component) const;
};

/// All of them, once the sizes of sets are known.
std::vector<Complementarity> complementaritiesOfModel();

enum class State { AtLower = 1, Between = 2, AtUpper = 3 };

/// The levels that one component depends on.
struct Standing {
  float variable, expression, lower, upper;

  State state() const;
  /// How far the component is from what a state demands.
  float gap(State state) const;
};

/// Where all components stand with a version of the data.
std::vector<Standing> standings(const Complementarity& complementarity, const DataVersion& data);
