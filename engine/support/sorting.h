#pragma once
// Sorting, and the search for names that occur twice.

#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

/// Sorts the values and gives the place, counted from 1, where each of them stood before. Equal values may
/// change their order, always in the same way. Values that are no numbers come last, or first when
/// descending.
std::vector<int> ovqsort(std::span<float> values, bool descending = false);

/// Places, counted from 1, of the first name that repeats an earlier one, in whatever case, and of the
/// earlier one: {earlier, later}.
std::optional<std::pair<int, int>> ovcda(std::span<const std::string> names);
