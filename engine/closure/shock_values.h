#pragma once
// Where the values of a shock statement come from, and what they say.

#include <vector>

#include "closure/choice.h"

/// What the values of a statement say of a variable.
enum class Meaning { Shock, FinalLevel, Change, PercentChange, Rate };

struct ShockValues {
  std::vector<float> values;  ///< one for each component asked for
  bool isRate = false;        ///< rate%: percentage changes of an ad valorem rate
};

/// Reads the value part of a statement, from a word up to its ";": uniform 5, a list, a file or a
/// coefficient. expected: how many values there must be.
ShockValues readShockValues(const Statement& statement, std::size_t word, const Choice& choice,
                            bool selecting, std::size_t expected, bool plainShock);

/// Turns what is said about a level into the shock of its variable. level: before the simulation.
float asShock(Meaning meaning, int variable, int component, double value, double level);

/// The levels of all components of a variable before the simulation; refuses variables that have none.
std::vector<float> levelsBefore(int variable, Meaning meaning);
