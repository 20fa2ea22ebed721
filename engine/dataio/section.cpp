// Sections of arrays.

#include "dataio/section.h"

#include <algorithm>

#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "support/failure.h"

namespace {

/// Visits the places of a section in the full array, in the order of its values.
template <class Action>
void forEachPlace(const Section& section, Action action) {
  // An empty section ends here because the carry below compares after counting up, so a size of 0
  // would never be met. An empty subset also has no positions, which offset would take for a whole
  // argument.
  if (section.count() == 0) return;
  std::array<std::int64_t, 7> steps{};  // how far apart neighbours along each argument lie
  std::int64_t step = 1;
  for (std::size_t k = 0; k < 7; ++k) {
    steps[k] = step;
    step *= section.full.value[k];
  }
  // Positions count from 1, places from 0. In a full array of 4x3 the steps are 1 and 4, so a
  // second argument standing at element 3 gives 4 * (3 - 1) = 8, and a whole first argument then
  // runs over places 8 to 11.
  const auto offset = [&](std::size_t k, int i) {
    const std::vector<int>& positions = section.arguments[k].positions;
    return steps[k] * (positions.empty() ? i : positions[i] - 1);
  };
  std::array<int, 7> at{};
  while (true) {
    std::int64_t start = 0;
    for (std::size_t k = 1; k < 7; ++k) start += offset(k, at[k]);
    for (int i = 0; i < section.sizes(1); ++i) action(start + offset(0, i));
    // Counts like an odometer: an argument that reaches its size goes back to 0 and the next one
    // moves on. When the last has wrapped too, k is 7 and the walk is over.
    std::size_t k = 1;
    while (k < 7 && ++at[k] == section.sizes.value[k]) at[k++] = 0;
    if (k == 7) return;
  }
}

}  // namespace

bool Section::Argument::hasNames() const {
  return rxinc5::hasNames(set);
}

std::string Section::Argument::elementName(int position) const {
  return rxinc5::elementName(set, element > 0 ? element : position);
}

Section sectionOf(Named array) {
  return sectionOf(array, {}, {});
}

Section sectionOf(Named array, const std::vector<int>& over, const std::vector<int>& elements) {
  const std::vector<int> sets = setsOf(array);
  Section section;
  section.array = array;
  section.rank = static_cast<int>(sets.size());
  for (int k = 1; k <= section.rank; ++k) {
    const auto i = static_cast<std::size_t>(k - 1);
    const int own = sets[i];
    const int shown = i < over.size() && over[i] > 0 ? over[i] : own;
    const int element = i < elements.size() ? elements[i] : 0;
    section.full(k) = rxinc5::ssz(own);
    require(section.full(k) >= 0, "E-Unexpected SSZ");
    Section::Argument& argument = section.arguments[i];
    // An element is numbered in the argument's own set, so its name is looked up there even if
    // over names a subset.
    argument.set = element > 0 ? own : shown;
    argument.element = element;
    if (element > 0) {
      require(element <= section.full(k), "E-Invalid input ArgSet/EltNo information");
      argument.positions = {element};
    } else if (shown != own) {
      argument.positions = positionsIn(shown, own);
    }
    section.sizes(k) = element > 0 ? 1 : rxinc5::ssz(shown);
    // A subset as large as the own set still counts as a part, since its order may differ.
    if (element > 0 || shown != own) section.isWhole = false;
  }
  return section;
}

template <class T>
std::vector<T> valuesIn(const Section& section, const T* full) {
  if (section.isWhole) return {full, full + section.count()};
  std::vector<T> values;
  values.reserve(section.count());
  forEachPlace(section, [&](std::int64_t place) { values.push_back(full[place]); });
  return values;
}

template <class T>
void putInto(const Section& section, const T* values, T* full) {
  if (section.isWhole) {
    std::copy_n(values, section.count(), full);
    return;
  }
  // Takes the values in the order in which valuesIn lays them down, so a section goes back to the
  // places it came from.
  forEachPlace(section, [&](std::int64_t place) { full[place] = *values++; });
}

// The templates are defined here and not in the header, so another element type needs its own
// lines here to link.
template std::vector<float> valuesIn(const Section&, const float*);
template std::vector<int> valuesIn(const Section&, const int*);
template void putInto(const Section&, const float*, float*);
template void putInto(const Section&, const int*, int*);

std::string ovses2(const Section& section, std::string_view separator) {
  if (section.rank == 0) return {};
  std::string text;
  for (int k = 1; k <= section.rank; ++k) {
    const Section::Argument& argument = section.argument(k);
    text += k == 1 ? "(" : separator;
    if (argument.element == 0) {
      text += rxinc5::stnm(argument.set);
    } else if (argument.hasNames()) {
      // The 1 is a dummy: elementName ignores the position when the argument stands at one
      // element.
      text += "\"" + argument.elementName(1) + "\"";
    } else {
      text += std::to_string(argument.element);
    }
  }
  return text + ")";
}

std::string ovcxsz(const Section& section) {
  std::string text;
  for (int k = 1; k <= section.rank; ++k) text += (k == 1 ? "" : "x") + std::to_string(section.sizes(k));
  return text.empty() ? "1" : text;
}
