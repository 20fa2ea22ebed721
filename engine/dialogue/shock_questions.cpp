// The shocks, and the results that are kept, by questions.

#include <algorithm>
#include <charconv>
#include <string>

#include "closure/closure.h"
#include "closure/shocks.h"
#include "dataio/number_input.h"
#include "dialogue/component_menu.h"
#include "dialogue/dialogue.h"
#include "dialogue/options_menu.h"
#include "plan/run_files.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "results/wanted_results.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/answers.h"
#include "support/ask_file.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/text_file.h"

namespace {

/// A number with all the digits that it needs.
std::string exactly(float value) {
  // The shortest digits that read back as the same float, so 0.1 stays "0.1" and 0.00001 becomes
  // "1E-05". They always fit in 32 characters; no terminating null is written, so the end comes
  // from ptr.
  char digits[32];
  return upperCase({digits, std::to_chars(digits, std::end(digits), value).ptr});
}

std::string askForFile() {
  say("\n  NAME OF FILE CONTAINING THE SHOCKS\n  ----------------------------------");
  const auto canRead = [](const std::string& file) {
    // Entering the file and opening it form one test, whose result opsfl uses to judge the name.
    return accepted([&file] {
      enterFile(FileUse::Read, "the file with the shocks", file);
      if (!TextFile().open(file, TextFile::Mode::Read)) fail("E-Shock file not opened");
    });
  };
  const auto name = opsfl(canRead);
  if (!name) fail("E-Shock file not opened");
  return "file " + quotedName(*name);
}

/// The value part of a shock statement for some components of a variable.
std::string askForValues(const std::string& name, int number) {
  // The form depends on the number: one component takes a bare value, several take "uniform 2.5",
  // a file, or a list with one value for each component.
  if (number == 1) {
    say(" Type in numerical shock for '{}'.", name);
    return exactly(ovinra(terminalLines(), 1).front());
  }
  say(" Do you want uniform shocks for '{}'  [y/n]?", name);
  if (ansck("yn") == 'y') {
    say(" Type in numerical uniform shock for '{}'.", name);
    return "uniform " + exactly(ovinra(terminalLines(), 1).front());
  }
  say("\n  Do you want to read the shocks for '{}'\n   from a file [f] or the terminal [t] ?", name);
  if (ansck("ft") == 'f') return askForFile();
  say(" Type in the {} numerical shocks for '{}'", number, name);
  std::string values;
  for (const float value : ovinra(terminalLines(), number)) values += exactly(value) + ' ';
  return values;
}

/// Asks which components a statement chooses, unless it is there.
void askForChoice(Phrase statement, const Candidates& candidates) {
  // A statement that was already given settles the matter, and no question is put.
  if (isGiven(statement)) return;
  const Selection chosen = chss(candidates, statement);
  // Equal totals mean that nothing was left out, so "%all" replaces the list, as in "XAC-retained
  // %all ;".
  const bool all = chosen.total() == candidates.components.total();
  readStatements(std::string(statement) + (all ? " %all" : asItems(chosen)) + " ;");
}

}  // namespace

void askShocks() {
  // Nothing is asked if shocks are given already or if the run only analyses the closure.
  if (areShocksGiven() || setup::options.closureAnalysis != ClosureAnalysis::None) return;
  Selection offered = closure::exogenous;  // but for what Newton's method and complementarities see to
  for (const int v : offered.variables()) {
    if (rxinc1::vcnam(v).starts_with('$')) offered.setAll(v, false);
  }
  for (int c = 1; c <= rxcomp::numcp(); ++c)
    offered.setAll(rxcomp::numberOf(c, rxcomp::Part::Release), false);
  const Selection shocked = chss({offered, "exogenous"}, "shocked");
  say("\n  Are all (repeat ALL) shocks equal to 1.0? [y/n]");
  const bool allOne = ansck("yn") == 'y';
  if (allOne) say(" All shocks equal 1%. \n Total number of components shocked is {}.", shocked.total());
  for (const int v : shocked.variables()) {
    const int number = shocked.count(v);
    // The selection may list variables of which no component was chosen; they get no statement.
    if (number == 0) continue;
    // Holds the components of this variable alone, so that the statement names no other. If all
    // shocks are 1 its value part is "uniform 1".
    Selection one(shocked.variables());
    for (int c = 1; c <= shocked.components(v); ++c) one.set(v, c, shocked.has(v, c));
    const std::string values = allOne ? "uniform 1" : askForValues(rxinc1::vcnam(v), number);
    // Each statement is read before the next variable's question is put.
    readStatements("shock" + asItems(one) + " = " + values + " ;");
  }
}

void askResults() {
  askForChoice("cumulatively-retained endogenous", endogenousResults());
  // The second question needs both option SVX and a file for the accuracy.
  if (!dialogue::selectsFollowed || runFiles.accuracy.empty()) return;
  Candidates all = endogenousResults();
  // Widens the offer from the candidates of the first question to every component.
  all.components.setAll();
  all.what = "all";
  askForChoice("XAC-retained", all);
}
