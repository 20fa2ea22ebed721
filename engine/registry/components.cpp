// Components of arrays over sets: their numbers, positions and names.

#include "registry/components.h"

#include <limits>

#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

// Translates the numbers of coefficients, variables, equations and sets into names, argument sets,
// sizes and components, which it looks up in the registry at each call. setsOf calls nameOf for
// its range checks, so argumentSizes, componentsOf, kgcvsiz and kgcvac get them too. kgcvac turns
// a component into text by way of ovcnta, which undoes the numbering with the first argument
// fastest.
std::int64_t product(const std::vector<int>& sizes) {
  std::int64_t total = 1;
  for (int size : sizes) {
    total *= size;
    // Stopping at the first total above the largest integer keeps the product within 64 bits.
    // Later sizes no longer count then, not even a 0: 100000, 100000 and 0 give 10000000000.
    if (total > std::numeric_limits<int>::max()) return total;
  }
  return total;
}

}  // namespace

std::optional<Named> klsmcv(std::string_view name) {
  for (int c = 1; c <= rxinc1::numcs(); ++c) {
    if (sameName(rxinc1::csnam(c), name)) return CoefficientNo{c};
  }
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (sameName(rxinc1::vcnam(v), name)) return VariableNo{v};
  }
  return std::nullopt;
}

const std::string& nameOf(Named named) {
  const int number = named.number;
  switch (named.kind) {
    case Quantity::Coefficient:
      require(number >= 1 && number <= rxinc1::numcs(), "E - csno out of range");
      return rxinc1::csnam(number);
    case Quantity::Variable:
      require(number >= 1 && number <= rxinc1::numvc(), "E - vcno out of range");
      return rxinc1::vcnam(number);
    case Quantity::Equation:
      return rxinc1::eqnam(number);
    case Quantity::Set:
      return rxinc5::stnm(number);
  }
  failInternally("E-Unexpected quantity");
}

const std::vector<int>& setsOf(Named named) {
  nameOf(named);  // checks the number
  // Without this a set would fall through to the equations below.
  require(named.kind != Quantity::Set, "E-Unexpected quantity");
  return named.kind == Quantity::Coefficient ? rxinc1::csstn(named.number)
         : named.kind == Quantity::Variable  ? rxinc1::vcstn(named.number)
                                             : rxinc1::eqstn(named.number);
}

std::vector<int> argumentSizes(Named named) {
  std::vector<int> sizes;
  for (const int set : setsOf(named)) {
    sizes.push_back(rxinc5::ssz(set));
    require(sizes.back() >= 0, "E-Set size should not be negative");
  }
  return sizes;
}

std::int64_t componentsOf(Named named) {
  return product(argumentSizes(named));
}

std::int64_t kgcvsiz(Named named) {
  Routine here{"KGCVSIZ"};
  const std::int64_t total = componentsOf(named);
  // Up to this limit the count is exact, since product has not stopped early.
  if (total <= std::numeric_limits<int>::max()) return total;
  say("\n %% It seems that the array for {} {} has size\n"
      "   larger than {}. At present Orvane does not allow such arrays.",
      named.isCoefficient() ? "Coefficient" : "Variable", nameOf(named), std::numeric_limits<int>::max());
  ovmanref::manreftt("ovd9.4.1.1");
  fail("E-One array too large");
}

std::vector<int> ovcnta(std::int64_t component, const std::vector<int>& sizes) {
  Routine here{"OVCNTA"};
  require(component >= 1 && component <= product(sizes), "E-CMPNO too big");
  std::vector<int> positions;
  std::int64_t rest = component - 1;
  for (int size : sizes) {
    // Sizes 3 and 2, component 5: the rest 4 gives position 4 % 3 + 1 = 2 and leaves 1, which
    // gives 1 % 2 + 1 = 2.
    positions.push_back(static_cast<int>(rest % size) + 1);
    rest /= size;
  }
  return positions;
}

std::string kgcvac(Named named, std::int64_t component, std::string_view separator, bool quoted) {
  Routine here{"KGCVAC"};
  const std::vector<int> sets = setsOf(named);
  // Without arguments the component is not looked at, so no number is refused here.
  if (sets.empty()) return nameOf(named);
  const std::vector<int> positions =
      component == 0 ? std::vector<int>() : ovcnta(component, argumentSizes(named));
  std::string text = nameOf(named) + "(";
  for (std::size_t k = 0; k < sets.size(); ++k) {
    // The whole array is written with commas whatever the separator.
    if (k > 0) text += component == 0 ? "," : separator;
    if (component == 0) {
      text += rxinc5::stnm(sets[k]);
    } else if (quoted && rxinc5::hasNames(sets[k])) {
      // Only names get quotes; in a set without names the element's number stands bare.
      text += '"' + rxinc5::elementName(sets[k], positions[k]) + '"';
    } else {
      text += rxinc5::elementName(sets[k], positions[k]);
    }
  }
  return text + ")";
}
