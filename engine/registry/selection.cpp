// Choices of components and the lists that files keep of them.

#include "registry/selection.h"

#include <algorithm>

#include "harfile/record_file.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/messages.h"

// Each flag list takes its length from rxinc1::ncp at this moment, so the component counts have to
// be known before a choice is made. Variables that aren't offered keep an empty list, for which
// components and count give 0.
Selection::Selection(std::vector<int> variables)
    : variables_(std::move(variables)), chosen_(rxinc1::numvc()) {
  for (const int v : variables_) chosen_(v).assign(rxinc1::ncp(v), false);
}

void Selection::setAll(int variable, bool chosen) {
  chosen_(variable).assign(chosen_(variable).size(), chosen);
}

void Selection::setAll() {
  for (const int v : variables_) setAll(v);
}

// Copies the choice and flips only the offered variables: with 2 of 5 components chosen, the other
// 3 come back.
Selection Selection::others() const {
  Selection others = *this;
  for (const int v : variables_) others.chosen_(v).flip();
  return others;
}

int Selection::count(int variable) const {
  return static_cast<int>(std::ranges::count(chosen_(variable), true));
}

std::vector<int> Selection::chosen(int variable, bool areChosen) const {
  std::vector<int> chosen;
  for (int c = 1; c <= components(variable); ++c) {
    if (has(variable, c) == areChosen) chosen.push_back(c);
  }
  return chosen;
}

int Selection::total() const {
  int total = 0;
  for (const int v : variables_) total += count(v);
  return total;
}

// With variables of 3 and 4 components, all of the first and components 2 and 4 of the second
// chosen, counts is {3, 2} and components {2, 4}. The first adds no numbers, as its count alone
// tells that it is complete.
Selection::Lists Selection::lists() const {
  Lists lists;
  for (const int v : variables_) {
    const std::vector<int> some = chosen(v);
    lists.counts.push_back(static_cast<int>(some.size()));
    if (!hasAll(v)) lists.components.insert(lists.components.end(), some.begin(), some.end());
  }
  return lists;
}

Selection Selection::from(std::vector<int> variables, const Lists& lists, const std::filesystem::path& file) {
  Selection selection(std::move(variables));
  if (lists.counts.size() != selection.variables_.size()) failDamaged(file, "E-Count mismatch");
  auto next = lists.components.begin();
  for (std::size_t i = 0; i < lists.counts.size(); ++i) {
    const int v = selection.variables_[i], chosen = lists.counts[i], components = selection.components(v);
    if (chosen < 0 || chosen > components) failDamaged(file, "E-Count mismatch");
    // A full variable has no numbers in the list, so next stays where it is. A variable without
    // components also ends here, since 0 equals 0.
    if (chosen == components) {
      selection.setAll(v);
      continue;
    }
    // Checked before the loop, which reads through next without looking for the end.
    if (chosen > lists.components.end() - next) failDamaged(file, "E-Count mismatch");
    for (int k = 1; k <= chosen; ++k, ++next) {
      if (*next < 1 || *next > components) failDamaged(file, "E-Count mismatch");
      selection.set(v, *next);
      // The last number is left out of the comparison, because next[1] would belong to the next
      // variable or lie behind the list.
      if (k == chosen || next[0] < next[1]) continue;
      warn("W-Components not in increasing order",
           "\n %%WARNING IN RPTRD\n Components in list for variable number  {}\n are not in strictly "
           "increasing order.\n When J= {}\n N3= {} and N4= {}\n",
           i + 1, k, next[0], next[1]);
    }
    // A repeated number sets the same flag twice: 2, 2 with a count of 2 leaves one flag set.
    // Wrong order only warns, but a repeat ends here.
    if (selection.count(v) == chosen) continue;
    Routine here{"OPPTR"};
    fail("E-addition check failed");
  }
  if (next != lists.components.end()) failDamaged(file, "E-Count mismatch");
  return selection;
}

std::vector<int> condensedVariables() {
  std::vector<int> variables;
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (rxinc1::vcstat(v) == Status::System) variables.push_back(v);
  }
  return variables;
}

std::vector<int> solutionVariables() {
  std::vector<int> variables;
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (rxinc1::vcstat(v) == Status::System || rxinc1::vcstat(v) == Status::Backsolved)
      variables.push_back(v);
  }
  return variables;
}
