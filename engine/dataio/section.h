#pragma once
// A section: the part of a coefficient or variable that a statement names. Each argument runs over its whole
// set, over a subset of it, or stands at one element. One pair of copies serves partial reads, writes,
// displays and updates.

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "registry/components.h"
#include "statements/array.h"

struct Section {
  Named array{Quantity::Coefficient, 0};  ///< that it is a part of
  int rank = 0;
  Extents full;   ///< sizes of the arguments' own sets
  Extents sizes;  ///< how many positions of each are shown
  bool isWhole = true;

  struct Argument {
    int set = 0;                 ///< that it runs over: its own or a subset
    int element = 0;             ///< where it stands at one: its position in its own set; else 0
    std::vector<int> positions;  ///< in the full array; empty for a whole argument

    bool hasNames() const;
    /// The element at one of the positions that are shown: its name, or its number where it has none.
    std::string elementName(int position) const;
  };
  std::array<Argument, 7> arguments;
  /// From 1, as sizes count them.
  const Argument& argument(int k) const { return arguments[k - 1]; }

  std::int64_t count() const { return sizes.product(); }
};

/// The whole array.
Section sectionOf(Named array);
/// A part of it. over: the set each argument runs over, 0 for its own; elements: the one element, 0 for none.
/// Each may be shorter than the arguments are many. A set that is no subset of the argument's own is a fault
/// of the program.
Section sectionOf(Named array, const std::vector<int>& over, const std::vector<int>& elements);

/// Reals, or the whole numbers of an integer coefficient.
using SectionValues = std::variant<std::vector<float>, std::vector<int>>;

/// The values of a section, taken out of the full array one after the other, first argument fastest.
template <class T>
std::vector<T> valuesIn(const Section& section, const T* full);
/// Puts them back in their places; the others stay as they are.
template <class T>
void putInto(const Section& section, const T* values, T* full);

/// The arguments as users see them: (COM,"imp",IND).
std::string ovses2(const Section& section, std::string_view separator = ",");
/// Sizes as users see them: 23x2x5, 1 for a single number.
std::string ovcxsz(const Section& section);
