// The definitions of subtotals.

#include "results/subtotals.h"

#include <algorithm>

#include "closure/closure.h"
#include "closure/retained.h"
#include "closure/shocks.h"
#include "registry/rxcomp.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

// Turns the "subtotal" statements into a list of descriptions and component sets, to which the
// approximate run may be added at the front or the back. uxuist gives the statements back before
// it settles the place of that run, because the place can depend on whether untaken ones are
// found, and it takes them afterwards. What a statement chooses is then cut down to the shocked
// components. The numbers told to the user come from the length of the list so far, so they follow
// its order.
SubtotalPlace placeOfApproximateRun() {
  const ComplementarityOptions& options = setup::options.complementarities;
  const bool isLost = rxcomp::numcp() > 0 && options.approximateRun && options.accurateRun;
  if (!isLost || options.subtotals != ComplementarityRun::Approximate) return SubtotalPlace::Nowhere;
  if (options.approximateAsSubtotal) return *options.approximateAsSubtotal;
  if (!isGiven("subtotal")) return SubtotalPlace::Nowhere;
  say("\n (Approximate solution will be first subtotal.)");
  return SubtotalPlace::First;
}

void addApproximateRun(std::vector<Subtotal>& subtotals) {
  say("\n SUBTOTAL NUMBER {} will be the cumulative\n    solution from the approximate run.\n",
      subtotals.size() + 1);
  subtotals.push_back({"Cumulative solution from approximate run", closure::shocks.components()});
}

}  // namespace

void checkSubtotals() {
  for (const Instruction& statement : ovcm::statements) {
    // Without a "=" it is the last word that gets compared, so the error is placed at the end of
    // the statement.
    if (statement.word(1) == "subtotal" && std::ranges::find(statement.words, "=") == statement.words.end())
      expectWord(statement, statement.words.size(), "=");
  }
}

std::vector<Subtotal> uxuist(bool again) {
  Routine here{"UXUIST"};
  Candidates exogenous{closure::exogenous, "exogenous"};
  giveBack("subtotal");
  if (again) exogenous.components.setAll();
  std::vector<Subtotal> subtotals;
  const SubtotalPlace approximate = placeOfApproximateRun();
  if (approximate == SubtotalPlace::First) addApproximateRun(subtotals);
  for (const Instruction* statement : takeAll({"subtotal"})) {
    say("\n SHOCKED VARIABLES DEFINING SUBTOTAL NUMBER {} \n", subtotals.size() + 1);
    DescribedChoice choice = cmchss(*statement, exogenous);
    if (choice.components.total() == 0 && !again) {
      reach(2);
      refuse("E-Nothing summed over", " No exogenous components chosen to be summed over.");
    }
    Subtotal subtotal{std::move(choice.description), Selection(exogenous.components.variables())};
    // A chosen component without a shock stays out: of three chosen with two shocked, two remain.
    choice.components.forEach(
        [&](int v, int c) { subtotal.components.set(v, c, closure::shocks.components().has(v, c)); });
    subtotals.push_back(std::move(subtotal));
  }
  if (approximate == SubtotalPlace::Last) addApproximateRun(subtotals);
  if (!subtotals.empty()) say(" (Number of subtotal columns is {}.)", subtotals.size());
  return subtotals;
}
