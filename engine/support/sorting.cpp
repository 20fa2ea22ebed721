// Sorting, and the search for names that occur twice. The sort is written out because results keep the order
// in which it leaves equal values.

#include "support/sorting.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

#include "support/names.h"

namespace {

struct Item {
  float value;
  int place;
};

bool less(const Item& a, const Item& b) {
  return std::isnan(b.value) ? !std::isnan(a.value) : a.value < b.value;
}

/// Sorts items lo to hi: a few by exchange, more in two parts around the middle item.
void sortRange(std::vector<Item>& items, int lo, int hi) {
  const auto at = [&](int i) -> Item& { return items[i]; };
  if (hi < lo + 6) {
    for (int i = lo; i < hi; ++i) {
      for (int j = i + 1; j <= hi; ++j) {
        if (less(at(j), at(i))) std::swap(at(i), at(j));
      }
    }
    return;
  }
  const Item pivot = at((lo + hi) / 2);
  int i = lo - 1, j = hi + 1;
  while (true) {
    do ++i;
    while (less(at(i), pivot));
    do --j;
    while (less(pivot, at(j)));
    if (i >= j) break;
    std::swap(at(i), at(j));
  }
  if (i == j) ++i;
  if (lo < j) sortRange(items, lo, j);
  if (i < hi) sortRange(items, i, hi);
}

}  // namespace

std::vector<int> ovqsort(std::span<float> values, bool descending) {
  std::vector<Item> items(values.size() + 1);  // counted from 1, which decides where the middle item is
  for (std::size_t k = 1; k < items.size(); ++k) items[k] = {values[k - 1], static_cast<int>(k)};
  sortRange(items, 1, static_cast<int>(values.size()));
  if (descending) std::reverse(items.begin() + 1, items.end());
  std::vector<int> places(values.size());
  for (std::size_t k = 0; k < places.size(); ++k) {
    values[k] = items[k + 1].value;
    places[k] = items[k + 1].place;
  }
  return places;
}

std::optional<std::pair<int, int>> ovcda(std::span<const std::string> names) {
  std::unordered_map<std::string, int> places;
  for (std::size_t k = 0; k < names.size(); ++k) {
    const int place = static_cast<int>(k) + 1;
    const auto [earlier, isNew] = places.try_emplace(upperCase(withoutTrailingBlanks(names[k])), place);
    if (!isNew) return std::pair(earlier->second, place);
  }
  return std::nullopt;
}
