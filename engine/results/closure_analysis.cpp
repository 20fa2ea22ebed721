// Compares two closures component by component.

#include "results/closure_analysis.h"

#include <map>

#include "closure/closure.h"
#include "closure/closure_from_solution.h"
#include "closure/shocks.h"
#include "registry/model_description.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

// What a shock of this value says of a component:
constexpr float newlyExogenous = 111, newlyExogenousAndShocked = 222, shockedBoth = 333;

using Values = std::map<std::pair<int, int>, float>;  // by variable and component

// Reads the earlier file's shocks into a map. SHCK says which components are shocked and SHOC
// holds their values in a row, so the two match by position alone; unequal counts fail before any
// value is indexed.
Values shocksOf(const std::filesystem::path& solution) {
  har::Reader file(solution);
  const std::vector<float> values = file.reals("SHOC").values;
  const Selection shocked = rptrd(file, "SHCK", solutionVariables());
  if (shocked.total() != static_cast<int>(values.size())) fail("E-Count mismatch");
  Values shocks;
  // The right side of an assignment is evaluated first, so the map's size is still the number of
  // entries stored before: the first component takes values[0], the second values[1].
  shocked.forEach([&](int v, int c) { shocks[{v, c}] = values[shocks.size()]; });
  return shocks;
}

}  // namespace

// The names must agree in number and order, not just as a set. Without SHCK or VARS the list found
// stays empty and is refused by the same comparison.
void checkEarlierSolution(const std::filesystem::path& name) {
  std::vector<std::string> expected, found;
  for (const int v : solutionVariables()) expected.push_back(rxinc1::vcnam(v));
  const std::string code = failureOf([&] {
    const har::Unnoticed quiet;
    har::Reader file(name);
    if (file.has("SHCK") && file.has("VARS")) found = file.texts("VARS");
  });
  if (code.empty() && found == expected) return;
  if (code.empty()) say("\n %% The file '{}' is not a Solution file of this model.", name.string());
  fail("E-Cannot open Base analyse-closure file");
}

// The present shocks are copied into a map first, because closure::shocks is emptied before the
// loop refills it. Components that are endogenous now aren't visited, so they get no value even if
// they were exogenous earlier.
void showChangesAsShocks(const std::filesystem::path& earlierSolution) {
  Routine here{"KGSSIM"};
  const Selection earlierExogenous = rdensl(earlierSolution);
  const Values earlier = shocksOf(earlierSolution);
  Values now;
  for (const Shock& shock : closure::shocks) now[{shock.variable, shock.component}] = shock.value;

  closure::shocks = Shocks(condensedVariables());
  closure::exogenous.forEach([&](int v, int c) {
    const auto own = now.find({v, c});
    const auto before = earlier.find({v, c});
    const bool isShocked = own != now.end(), wasShocked = before != earlier.end();
    float value = 0;
    // For a component shocked by 5 now: endogenous earlier gives 222, shocked earlier as well
    // gives 333, exogenous but unshocked earlier gives 5. If it was shocked by 3 only earlier, it
    // gets 3.
    if (!earlierExogenous.has(v, c)) {
      value = isShocked ? newlyExogenousAndShocked : newlyExogenous;
    } else if (isShocked) {
      value = wasShocked ? shockedBoth : own->second;
    } else if (wasShocked) {
      value = before->second;
    } else {
      return;
    }
    closure::shocks.add({v, c, value});
  });
}
