#pragma once
// Works out what a description leaves unsaid about the order in which the program runs its statements.

#include <vector>

#include "parser/model_tree.h"

/// Positions in the formula stage; -1 for those that the description doesn't set.
struct Marks {
  int closure = -1, shocks = -1;  ///< from here on closure and shocks can be set
  int checks = -1;                ///< here begin the checks of mappings that no formula uses
  std::vector<int> groups;        ///< the statements between two of them are one
};

/// Fills the routine numbers, the groups and the writes of updated data.
void arrange(language::Model& model, const Marks& marks);
