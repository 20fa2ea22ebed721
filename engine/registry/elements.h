#pragma once
// Element names of sets, and the search among them.

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

/// The element names of a set; good until the next SET statement.
std::span<const std::string> elementNames(int set);

/// Tells the user which elements a set has, of a large set the first ones.
void sayElements(int set);

/// The names of periods: t[3], or t3 where that is too long for one of them. None when even that is.
std::vector<std::string> periodNames(const std::string& stem, int first, int last);

/// Names for a copy of a set. As elements of a set that isn't intertemporal, t[3] becomes t3.
std::vector<std::string> copiedNames(std::span<const std::string> names, bool ofPeriods);

/// Finds the place, from 1, of many names in one list, whatever their case.
class NameIndex {
 public:
  explicit NameIndex(std::span<const std::string> names);
  int position(std::string_view name) const;  ///< of the first that matches; 0 when there is none

 private:
  std::unordered_map<std::string, int> places_;
};
