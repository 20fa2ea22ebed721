#pragma once
// Models that a test makes up without a text.

#include <string>
#include <vector>

/// Adds a declaration with the next number.
template <class Declaration>
Declaration& declare(std::vector<Declaration>& list, std::string name) {
  Declaration& added = list.emplace_back();
  added.number = static_cast<int>(list.size());
  added.name = std::move(name);
  return added;
}
