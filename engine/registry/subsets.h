#pragma once
// How the sets of the model lie within each other.

#include <functional>
#include <optional>
#include <utility>
#include <vector>

/// Which subset relations count: those of the simulation but not of the reports after it, or those whose maps
/// are there.
enum class Relations { WithoutReports, Mapped };

/// Of the relations numbered from 1 the fewest that lead from one set to another, one after the other. A
/// function tells the small and the big set of each; the small set is 0 where it doesn't count.
std::optional<std::vector<int>> wayBetween(int from, int to, int relations,
                                           const std::function<std::pair<int, int>(int)>& setsOf);

/// The subset relations that lead from a set to one that holds all its elements, one after the other; empty
/// when both are the same, nothing when there is no way.
std::optional<std::vector<int>> klsmis(int small, int big, Relations which);

/// Where each element of a set stands in a set that holds them all. Both must be known and the way must
/// exist.
std::vector<int> positionsIn(int small, int big);

/// Makes room for the map of a subset, one entry for each element of the given set, if it has none yet;
/// answers where the map begins in rxinc6::ssmp. A set chosen by a condition gets 1 (chosen) or 0 for each
/// element of the big set there before its SET statement runs.
int reserveSubsetMap(int subset, int set);

/// Position of an element of the small set in the big set.
int positionInBigSet(int subset, int position);

/// How many periods of the big set come before those of the small one; 0 for other sets.
int periodsBefore(int subset);
