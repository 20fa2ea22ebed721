#pragma once
// The base-year data of a made-up country, balanced in all its accounts.

#include <map>
#include <string>
#include <vector>

/// How large the country is described, and from which seed.
struct EconomySize {
  int goods = 12;  ///< industries are as many, each with its main product
  int occupations = 4;
  int householdGroups = 12;
  int surveyHouseholds = 12;  ///< no more than household groups
  unsigned seed = 1;
  bool uniformGrowth = false;  ///< all income elasticities 1: everything real can then grow together
};

/// The values of one coefficient: first argument fastest.
struct Table {
  std::vector<int> sizes;
  std::vector<double> values;

  template <class... Positions>
  double& operator()(Positions... positions) {
    return values[at({positions...})];
  }

 private:
  std::size_t at(std::initializer_list<int> positions) const {
    std::size_t offset = 0, stride = 1, k = 0;
    for (int position : positions) {
      offset += stride * static_cast<std::size_t>(position);
      stride *= static_cast<std::size_t>(sizes[k++]);
    }
    return offset;
  }
};

struct Economy {
  std::map<std::string, std::vector<std::string>> sets;  ///< element names of the sets that the data bring
  std::map<std::string, Table> tables;                   ///< values by coefficient
  /// Per element of the domain: an element of the codomain.
  std::map<std::string, std::vector<std::string>> mappings;
};

Economy makeEconomy(const EconomySize& size);
