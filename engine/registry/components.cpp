// Components of arrays over sets: their numbers, positions and names.

#include "registry/components.h"

#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/constants.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// What the registry knows of one coefficient or variable.
struct Item {
  std::string name;
  std::vector<int> sets;
};

Item item(Quantity kind, int number) {
  const bool coefficient = kind == Quantity::Coefficient;
  if (coefficient) {
    require(number >= 1 && number <= rxinc1::numcs, "E - csno out of range");
  } else {
    require(number >= 1 && number <= rxinc1::numvc, "E - vcno out of range");
  }
  Item result{coefficient ? rxinc1::csnam(number) : rxinc1::vcnam(number), {}};
  const int arguments = coefficient ? rxinc1::csnind(number) : rxinc1::vcnind(number);
  for (int k = 1; k <= arguments; ++k) {
    result.sets.push_back(coefficient ? rxinc1::coefficientSet(number, k) : rxinc1::variableSet(number, k));
  }
  return result;
}

std::vector<int> sizesOf(const Item& item) {
  std::vector<int> sizes;
  for (int set : item.sets) {
    sizes.push_back(rxinc5::ssz(set));
    require(sizes.back() >= 0, "E-Set size should not be negative");
  }
  return sizes;
}

std::int64_t product(const std::vector<int>& sizes) {
  std::int64_t total = 1;
  for (int size : sizes) {
    total *= size;
    if (total > constants::largestInteger) return total;
  }
  return total;
}

}  // namespace

std::optional<Named> klsmcv(std::string_view name) {
  for (int c = 1; c <= rxinc1::numcs; ++c) {
    if (sameName(rxinc1::csnam(c), name)) return Named{Quantity::Coefficient, c};
  }
  for (int v = 1; v <= rxinc1::numvc; ++v) {
    if (sameName(rxinc1::vcnam(v), name)) return Named{Quantity::Variable, v};
  }
  return std::nullopt;
}

std::vector<int> argumentSizes(Quantity kind, int number) {
  return sizesOf(item(kind, number));
}

std::int64_t kgcvsiz(Quantity kind, int number) {
  Routine here{"KGCVSIZ"};
  const Item one = item(kind, number);
  const std::int64_t total = product(sizesOf(one));
  if (total <= constants::largestInteger) return total;
  refuseLargeArray(filled("{} {}", kind == Quantity::Coefficient ? "Coefficient" : "Variable", one.name));
}

void refuseLargeArray(std::string_view array) {
  say("\n %% It seems that the array for {} has size\n"
      "   larger than {}. At present Orvane does not allow such arrays.",
      array, constants::largestInteger);
  ovmanref::manreftt("ovd9.4.1.1");
  fail("E-One array too large");
}

std::vector<int> ovcnta(std::int64_t component, const std::vector<int>& sizes) {
  Routine here{"OVCNTA"};
  require(component >= 1 && component <= product(sizes), "E-CMPNO too big");
  std::vector<int> positions;
  std::int64_t rest = component - 1;
  for (int size : sizes) {
    positions.push_back(static_cast<int>(rest % size) + 1);
    rest /= size;
  }
  return positions;
}

std::string kgcvac(Quantity kind, int number, std::int64_t component, std::string_view separator,
                   bool quoted) {
  Routine here{"KGCVAC"};
  const Item one = item(kind, number);
  if (one.sets.empty()) return one.name;
  const std::vector<int> positions = component == 0 ? std::vector<int>() : ovcnta(component, sizesOf(one));
  std::string text = one.name + "(";
  for (std::size_t k = 0; k < one.sets.size(); ++k) {
    if (k > 0) text += component == 0 ? "," : separator;
    if (component == 0) {
      text += rxinc5::stnm(one.sets[k]);
    } else if (quoted && rxinc5::hasNames(one.sets[k])) {
      text += '"' + rxinc5::elementName(one.sets[k], positions[k]) + '"';
    } else {
      text += rxinc5::elementName(one.sets[k], positions[k]);
    }
  }
  return text + ")";
}
