// The closure by argument types: an equation over COM*REG usually determines a variable over COM*REG.

#include "closure/closure_report.h"

#include <algorithm>
#include <map>
#include <string>

#include "closure/choice.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

/// All variables and equations that range over the same sets in the same order.
struct ArgumentType {
  std::vector<int> sets;
  std::int64_t size = 1;
  std::vector<int> variables = {};
  int equations = 0;

  // One set of size 3 gives "COM  [Size: 3.]"; two sets of sizes 3 and 4 give "COM*REG  [Size:
  // 3x4=12.]". The product is added just for two or more sets, where it tells something new.
  std::string description() const {
    if (sets.empty()) return "SCALARS (ie MACROS)";
    std::string names, sizes;
    for (const int set : sets) {
      names += (names.empty() ? "" : "*") + rxinc5::stnm(set);
      sizes += (sizes.empty() ? "" : "x") + std::to_string(rxinc5::ssz(set));
    }
    if (sets.size() > 1) sizes += "=" + std::to_string(size);
    return names + "  [Size: " + sizes + ".]";
  }
};

// Types arise in the order in which they are first met, variables before equations. An equation
// whose sets no listed variable has still gets a type of its own, with no variables, and so shows
// up as doubtful.
std::vector<ArgumentType> argumentTypes(const std::vector<int>& variables) {
  std::vector<ArgumentType> types;
  // The reference points into the vector and a later call may move its elements, so each use must
  // end within its own statement, as the two below do.
  const auto typeOf = [&](Named named) -> ArgumentType& {
    const std::vector<int> sets = setsOf(named);
    const auto known = std::ranges::find(types, sets, &ArgumentType::sets);
    return known != types.end() ? *known : types.emplace_back(ArgumentType{sets, componentsOf(named)});
  };
  for (const int v : variables) typeOf(VariableNo{v}).variables.push_back(v);
  for (int e = 1; e <= rxinc1::numeq(); ++e) {
    // Equations of another status have no part in the system that is solved, and counting them
    // would upset the comparison with the endogenous variables.
    if (rxinc1::eqstat(e) == EquationStatus::System) ++typeOf(EquationNo{e}).equations;
  }
  // Puts scalars first, then types with one set, two sets and so on. Being stable, the sort keeps
  // types with equally many sets in the order in which they were met.
  std::ranges::stable_sort(types, {}, [](const ArgumentType& type) { return type.sets.size(); });
  return types;
}

// With outside the exogenous components are listed, otherwise the endogenous ones. A variable
// without such components is left out, and components are spelt out just where they are fewer than
// the whole variable.
void list(const ArgumentType& type, const Selection& exogenous, bool outside) {
  say("{}", outside ? "Exogenous" : "Endogenous");
  for (const int v : type.variables) {
    const std::vector<int> components = exogenous.chosen(v, outside);
    if (components.empty()) continue;
    say("{}", rxinc1::vcnam(v));
    if (static_cast<int>(components.size()) < exogenous.components(v)) sayComponents(components);
  }
  say(" ;");
}

/// Shows one type; answers whether its numbers can't match.
bool isDoubtful(const ArgumentType& type, const Selection& exogenous) {
  int whole = 0, partly = 0, components = 0, someOutside = 0;
  for (const int v : type.variables) {
    const int outside = exogenous.count(v), all = exogenous.components(v);
    // A partly exogenous variable counts in someOutside and in partly, but not in whole, so it
    // appears in both lists below. The variable components adds up just the endogenous components
    // of such variables.
    whole += outside == 0;
    someOutside += outside > 0;
    if (outside > 0 && outside < all) ++partly, components += all - outside;
  }
  say("\n! {}\n! {} equations\n! {} variables with ALL components endogenous", type.description(),
      type.equations, whole);
  // All variables of a type have the same size, so while none is split, comparing numbers of
  // equations and variables is as good as comparing components.
  bool doubtful = type.equations != whole;
  if (partly > 0) {
    // Split variables need a count by component. With size 12, 3 equations, 2 whole variables and
    // one variable with 5 endogenous components, 36 equations face 24 + 5 = 29 components, which
    // is doubtful; a further split variable with 7 would make it 36.
    const std::int64_t equations = type.size * type.equations, endogenous = type.size * whole + components;
    say("! {} var with SOME endog components. (Total these endog comps is {}.)", partly, components);
    say("! Total equations here is {}. Total endog comps here is {}.", equations, endogenous);
    doubtful = equations != endogenous;
  }
  if (doubtful) say(" ?? Possible closure problem here ??");
  if (whole + partly > 0) list(type, exogenous, false);
  if (someOutside > 0) list(type, exogenous, true);
  return doubtful;
}

}  // namespace

// This only reports: a doubtful type neither stops the run nor changes the selection. The manual
// is referred to when at least one type is doubtful.
void enecl(const Selection& exogenous) {
  Routine here{"ENECL"};
  say("\n  Current Closure on Command file:\n   [Variables are grouped according to their set arguments.]\n  "
      " [Only variables and equations in the condensed system\n     are mentioned in this report.]");
  std::vector<std::string> doubtful;
  for (const ArgumentType& type : argumentTypes(exogenous.variables())) {
    if (isDoubtful(type, exogenous)) doubtful.push_back(type.description());
  }
  if (doubtful.empty()) return;
  say("\n There may be a problem with the following {} argument types:", doubtful.size());
  for (const std::string& description : doubtful) say("  {}", description);
  say(" Of course there may be problems with other argument types.");
  ovmanref::manreftt("ovd3.5.2.6");
}
