// The definitions of subtotals.

#include "results/subtotals.h"

#include "closure/closure.h"
#include "closure/retained.h"
#include "closure/shocks.h"
#include "support/failure.h"
#include "support/messages.h"

std::vector<Subtotal> uxuist() {
  Routine here{"UXUIST"};
  const Candidates exogenous{closure::exogenous, "exogenous"};
  std::vector<Subtotal> subtotals;
  for (const Statement* statement : takeAll({"subtotal"})) {
    say("\n SHOCKED VARIABLES DEFINING SUBTOTAL NUMBER {} \n", subtotals.size() + 1);
    DescribedChoice choice = cmchss(*statement, exogenous);
    if (choice.components.total() == 0) {
      say(" No exogenous components chosen to be summed over.");
      fail("E-Nothing summed over");
    }
    Subtotal subtotal{std::move(choice.description), Selection(exogenous.components.variables())};
    choice.components.forEach(
        [&](int v, int c) { subtotal.components.set(v, c, closure::shocked.has(v, c)); });
    subtotals.push_back(std::move(subtotal));
  }
  if (!subtotals.empty()) say(" (Number of subtotal columns is {}.)", subtotals.size());
  return subtotals;
}
