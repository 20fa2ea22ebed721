// Ways from set to set through the subset relations of the model.

#include "registry/subsets.h"

#include <algorithm>
#include <numeric>

#include "registry/rxinc5.h"
#include "support/failure.h"

namespace {

// Mapped asks for a map start above 0, which is what reserveSubsetMap gives a relation. The other
// choice leaves out the relations that sspostsim marks.
bool counts(int relation, Relations which) {
  return which == Relations::Mapped ? rxinc5::ssmpst(relation) > 0 : !rxinc5::sspostsim(relation);
}

}  // namespace

std::optional<std::vector<int>> wayBetween(int from, int to, int relations,
                                           const std::function<std::pair<int, int>(int)>& setsOf) {
  // A search in breadth that visits each set once: relations may lead in circles.
  std::vector<std::pair<int, std::vector<int>>> reached{{from, {}}};
  // The list grows while it is walked, hence the index. Ways stand in it by length, so the first
  // one that arrives is among the shortest.
  for (std::size_t next = 0; next < reached.size(); ++next) {
    if (reached[next].first == to) return reached[next].second;
    for (int relation = 1; relation <= relations; ++relation) {
      const auto [small, big] = setsOf(relation);
      if (small != reached[next].first) continue;
      if (std::ranges::any_of(reached, [&](const auto& known) { return known.first == big; })) continue;
      // Copied before the list grows, since emplace_back can move the entries.
      std::vector<int> way = reached[next].second;
      way.push_back(relation);
      reached.emplace_back(big, std::move(way));
    }
  }
  return std::nullopt;
}

std::optional<std::vector<int>> klsmis(int small, int big, Relations which) {
  return wayBetween(small, big, rxinc5::numss(), [which](int relation) {
    // A small set of 0 matches no set number from 1, so the search passes over the relation.
    return std::pair(counts(relation, which) ? rxinc5::ssltsn(relation) : 0, rxinc5::ssbgsn(relation));
  });
}

std::vector<int> positionsIn(int small, int big) {
  const auto way = klsmis(small, big, Relations::Mapped);
  require(way.has_value(), "E-No way from set to set");
  std::vector<int> positions(rxinc5::ssz(small));
  std::iota(positions.begin(), positions.end(), 1);
  for (const int relation : *way) {
    // Each map leads into the set where the next relation starts, so the order of the way matters.
    // If the first map has 5 for position 2, the second is asked for 5.
    for (int& position : positions) position = positionInBigSet(relation, position);
  }
  return positions;
}

int reserveSubsetMap(int subset, int set) {
  int& first = rxinc5::ssmpst(subset);
  if (first == 0) {
    // Starts count from 1, as 0 means no map. With 10 entries there already, the new map begins at
    // 11, and its position 3 is entry 13.
    first = rxinc6::ssmp.size() + 1;
    rxinc6::ssmp.resize(rxinc6::ssmp.size() + rxinc5::ssz(set));
  }
  return first;
}

int positionInBigSet(int subset, int position) {
  return rxinc6::ssmp(rxinc5::ssmpst(subset) + position - 1);
}

int periodsBefore(int subset) {
  const int small = rxinc5::ssltsn(subset);
  const bool isKnown = rxinc5::ssmpst(subset) > 0 && rxinc5::ssz(small) > 0;
  return rxinc5::sttp(small) == SetType::Intertemporal && isKnown ? positionInBigSet(subset, 1) - 1 : 0;
}
