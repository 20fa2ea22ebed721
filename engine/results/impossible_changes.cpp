/*
 * Scans the percentage results for values below -100, counts them and keeps the lowest with its
 * component's name for a single warning; without any it stays silent.
 */
#include "results/impossible_changes.h"

#include "registry/components.h"
#include "support/messages.h"

void tellImpossibleChanges(const std::vector<ResultVariable>& variables, const Solution& result) {
  constexpr float all = -100;
  int found = 0;
  float worst = all;
  std::string name;
  for (const ResultVariable& variable : variables) {
    for (int c = 1; variable.type == Measure::Percent && c <= variable.components; ++c) {
      const float change = result[variable.start + c - 1];
      if (!(change < all)) continue;  // or it isn't a number, as arithmetic problems have told
      ++found;
      // The first value found is below the starting -100, so the name gets filled. Of -120, -150
      // and -130 the second is kept, with a count of 3.
      if (change >= worst) continue;
      worst = change;
      name = kgcvac(VariableNo{variable.number}, c);
    }
  }
  if (found == 0) return;
  warn("W-Changes below -100 per cent",
       "\n%%WARNING. Falls of more than 100 per cent are among the results: {}.\n  The worst is \b{}={}.\n"
       "  That can be where a value changes its sign, as taxes that become subsidies do.\n"
       "  Otherwise use more steps or subintervals, or smaller shocks.\n",
       found, name, worst);
}
