#pragma once
// Subtotals: the part of the results that some of the shocks cause.

#include <string>
#include <vector>

#include "registry/selection.h"

struct Subtotal {
  std::string description;
  Selection components;  ///< the shocked components whose shocks it sums over
};

/// Reads the "subtotal" statements of the Command file, once the shocks are known. Every subtotal adds a
/// right-hand side to each pass. again: they are read once more, for a subinterval in which other components
/// may be exogenous; a choice may be empty then.
std::vector<Subtotal> uxuist(bool again = false);

/// Refuses subtotal statements without a description, before anything is computed.
void checkSubtotals();
