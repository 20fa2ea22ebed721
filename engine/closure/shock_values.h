#pragma once
// Where the values of a shock statement come from, and what they say.

#include <vector>

#include "closure/choice.h"
#include "closure/component_values.h"

/// What the values of a statement say of a variable.
enum class Meaning { Shock, FinalLevel, Change, PercentChange, Rate };

/// The value part of a shock statement: uniform 5, a list, a file or a coefficient.
struct ValuePart {
  const Instruction& statement;  ///< in hand
  std::size_t word;              ///< where it begins
  const Choice& choice;          ///< the components that are shocked
  bool selecting;  ///< "select from": values for the whole variable, of which the shocked ones are picked
  std::size_t expected;  ///< how many values there must be
  bool mayBeRate;        ///< "rate%" is allowed
  OpenFile& file;        ///< that the statement before has read
};

struct ShockValues {
  std::vector<float> values;
  bool isRate = false;  ///< rate%: percentage changes of an ad valorem rate
};
ShockValues readShockValues(const ValuePart& part);

/// Turns what the statement in hand says about a level into the shock of its variable. level: before the
/// simulation.
float asShock(Meaning meaning, int variable, int component, double value, double level);

/// The levels of all components of a variable before the simulation; refuses variables that have none.
std::vector<float> levelsBefore(int variable, Meaning meaning);
