#pragma once
// Element names of sets, and the search among them.

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

/// The element names of a set; good until the next SET statement.
std::span<const std::string> elementNames(int set);

/// Finds the place, from 1, of many names in one list, whatever their case.
class NameIndex {
 public:
  explicit NameIndex(std::span<const std::string> names);
  int position(std::string_view name) const;  ///< of the first that matches; 0 when there is none

 private:
  std::unordered_map<std::string, int> places_;
};
