// Elements by name and by position. All names stand in one store, set after set.

#include "registry/elements.h"

#include <algorithm>
#include <cstdint>

#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

// Finds the names of a set's elements in the common store and translates between names and
// positions. elad tells where a set's names begin, counted from 1, and ssz how many there are;
// elementNames makes a view of them without copying, on which sayElements and elementPosition
// work. It refuses a set without names, so these two ask hasNames first.
std::span<const std::string> elementNames(int set) {
  require(rxinc5::hasNames(set), "E-Unexpected STELST");
  const int size = std::max(rxinc5::ssz(set), 0);
  if (size == 0) return {};
  const std::span<const std::string> all(rxinc3::stel.all());
  return all.subspan(rxinc5::elad(set) - 1, size);
}

void sayElements(int set) {
  if (!rxinc5::hasNames(set)) return;
  constexpr std::size_t most = 30;
  const std::span<const std::string> names = elementNames(set);
  std::string list;
  for (const std::string& name : names.first(std::min(names.size(), most)))
    list += (list.empty() ? "" : ", ") + name;
  say("  Elements of '{}': {}{}", rxinc5::stnm(set), list, names.size() > most ? ", ..." : "");
}

std::vector<std::string> periodNames(const std::string& stem, int first, int last) {
  constexpr std::size_t longest = 12;
  // The longest number is at one of the ends, counting a minus sign. Stem period with 1 to 100 has
  // length 9, and 11 with brackets, which gives period[1]; with 1 to 100000 it is 12, which gives
  // period1.
  const std::size_t length =
      stem.size() + std::max(std::to_string(first).size(), std::to_string(last).size());
  std::vector<std::string> names;
  if (length > longest) return names;
  // 64 bits let the loop end even when last is the largest integer.
  for (std::int64_t number = first; number <= last; ++number) {
    const std::string text = std::to_string(number);
    names.push_back(stem + (length + 2 <= longest ? "[" + text + "]" : text));
  }
  return names;
}

std::vector<std::string> copiedNames(std::span<const std::string> names, bool ofPeriods) {
  std::vector<std::string> copies(names.begin(), names.end());
  // The first name speaks for all, as periodNames gives brackets to all or to none.
  if (!ofPeriods || names.empty() || names.front().find('[') == std::string::npos) return copies;
  for (std::string& name : copies) std::erase_if(name, [](char c) { return c == '[' || c == ']'; });
  return copies;
}

NameIndex::NameIndex(std::span<const std::string> names) {
  places_.reserve(names.size());
  int place = 0;
  // emplace keeps the first place of a repeated name, while the count goes on: in a, B, b, c the
  // name b is at 2 and c at 4.
  for (const std::string& name : names) places_.emplace(upperCase(withoutTrailingBlanks(name)), ++place);
}

int NameIndex::position(std::string_view name) const {
  const auto found = places_.find(upperCase(withoutTrailingBlanks(name)));
  return found == places_.end() ? 0 : found->second;
}

namespace rxinc5 {

std::string elementName(int s, int i) {
  if (!hasNames(s)) return std::to_string(i);
  require(i >= 1 && i <= ssz(s), "E-IEINT(INDREC) out of range");
  return rxinc3::stel(elad(s) + i - 1);
}

int elementPosition(int s, std::string_view name) {
  if (!hasNames(s)) return 0;
  const std::span<const std::string> names = elementNames(s);
  const auto found = std::ranges::find_if(names, [&](const std::string& n) { return sameName(n, name); });
  return found == names.end() ? 0 : static_cast<int>(found - names.begin()) + 1;
}

int setNumber(std::string_view name) {
  const auto found = std::ranges::find_if(stnm, [&](const std::string& n) { return sameName(n, name); });
  return found == stnm.end() ? 0 : static_cast<int>(found - stnm.begin()) + 1;
}

}  // namespace rxinc5
