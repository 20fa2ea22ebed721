#pragma once
// How the sets of the model lie within each other.

#include <optional>
#include <vector>

/// The subset relations that lead from a set to one that holds all its elements, one after the other; empty
/// when both are the same, nothing when there is no way.
std::optional<std::vector<int>> klsmis(int small, int big);

/// Where each element of a set stands in a set that holds them all. Both must be known and the way must
/// exist.
std::vector<int> positionsIn(int small, int big);
