// Results of an approximate run, for somebody who looks for the reason of a strange one.

#include "multistep/approximate_reports.h"

#include <string>

#include "dataio/fields.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

void list(const Solution& solution) {
  std::string line;
  for (std::size_t i = 0; i < solution.size(); ++i) {
    line += (line.empty() ? "" : " ") + realField(solution[i]);
    if (i % 5 == 4 || i + 1 == solution.size()) say("{}", line), line.clear();
  }
}

void show(const SolutionParts& results, std::string_view when) {
  say("Cumulative solution, {}.", when);
  list(results.front());
  if (results.size() == 1) return;
  say("Subtotal number 1, {}.", when);
  list(results[1]);
}

}  // namespace

void reportStep(const SolutionParts& results) {
  if (debugs("approximate steps")) show(results, "after this step");
  if (!debugs("approximate subtotal") || results.size() == 1) return;
  bool differ = false;
  for (std::size_t i = 0; i < results.front().size(); ++i) {
    if (results[0][i] == results[1][i]) continue;
    say("Cum and subtotal 1 differ in position {}.", i + 1);
    differ = true;
  }
  if (differ) fail("E-cum and subtotal 1 different");
}

void reportApproximateRun(const SolutionParts& results) {
  if (debugs("approximate run")) show(results, "after approx run");
}
