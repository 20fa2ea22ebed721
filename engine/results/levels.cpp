// Levels before and after a simulation.

#include "results/levels.h"

#include "dataio/values.h"
#include "registry/rxinc1.h"
#include "support/arithmetic.h"
#include "support/failure.h"

// Appends the levels in the order of the variables and skips those without. kgfnlv walks the same
// list with a running index, so both need the same variables in the same order.
Levels kgorlv(const std::vector<ResultVariable>& variables) {
  Routine here{"KGORLV"};
  Levels levels;
  for (const ResultVariable& variable : variables) {
    if (const auto values = levelsOf(variable.number))
      levels.before.insert(levels.before.end(), values->begin(), values->end());
  }
  return levels;
}

void kgfnlv(const std::vector<ResultVariable>& variables, const Solution& result, Levels& levels) {
  Routine here{"KGFNLV"};
  ovaprw("before working out final levels values in routine KGFNLV");
  levels.after.resize(levels.before.size());
  std::size_t level = 0;
  for (const ResultVariable& variable : variables) {
    // A variable skipped here must not move the index, since nothing was stored for it.
    if (rxinc1::vclev(variable.number) == 0) continue;
    for (int c = 0; c < variable.components; ++c, ++level) {
      const float before = levels.before[level], change = result[variable.start + c];
      // From 200, a percentage change of 10 gives 200 * (0.1 + 1) = 220, an ordinary change of 10
      // gives 210. The percentage is worked out in double and rounded once.
      levels.after[level] = variable.type == Measure::Percent
                                ? static_cast<float>(before * (change / 100.0 + 1))
                                : before + change;
    }
  }
  ovaprw("while working out final levels values in routine KGFNLV");
}
