// Results of an approximate run, for somebody who looks for the reason of a strange one.

#include "multistep/approximate_reports.h"

#include <string_view>

#include "dataio/fields.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

void show(const SolutionParts& results, std::string_view when) {
  say("Cumulative solution, {}.", when);
  sayReals(results.front());
  // The first solution is the whole one and subtotals follow it, so results[1] exists only from a
  // size of 2 on.
  if (results.size() == 1) return;
  say("Subtotal number 1, {}.", when);
  sayReals(results[1]);
}

}  // namespace

void reportStep(const SolutionParts& results) {
  if (debugs("approximate steps")) show(results, "after this step");
  // Without a subtotal there is nothing to compare with the whole solution.
  if (!debugs("approximate subtotal") || results.size() == 1) return;
  bool differ = false;
  for (std::size_t i = 0; i < results.front().size(); ++i) {
    // The comparison is exact, without any tolerance: even a difference in the last bit counts.
    if (results[0][i] == results[1][i]) continue;
    say("Cum and subtotal 1 differ in position {}.", i + 1);
    differ = true;
  }
  // Failing only after the loop lets every differing position, counted from 1, be shown first.
  if (differ) fail("E-cum and subtotal 1 different");
}

void reportApproximateRun(const SolutionParts& results) {
  if (debugs("approximate run")) show(results, "after approx run");
}
