// Retained and followed results, and the description of a simulation.

#include "results/wanted_results.h"

#include "closure/closure.h"
#include "closure/retained.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/run_position.h"

namespace {

// Settles which results of a simulation are kept and judged, and puts together the lines that
// describe it. kgssim offers the components that endogenousResults finds by taking the exogenous
// ones out of the full set. uxvdcf splits the user's text into lines and lets vbdsce add the
// method and the Command file. This length bounds the lines that both of them store.
constexpr std::size_t lineLength = 79;

/// Tells how the simulation is solved, and by which Command file.
void vbdsce(std::vector<std::string>& lines, const SimulationMethod& method) {
  std::string line = filled("[Solution method is {}. Steps = ", nameOf(method.method).onFiles);
  for (std::size_t k = 0; k < method.steps.size(); ++k)
    line += (k > 0 ? "," : "") + std::to_string(method.steps[k]);
  // Automatic accuracy comes first: when it is on, the number of subintervals isn't told, even if
  // there are several.
  line += setup::options.automatic.on ? ". Automatic accuracy.]"
          : kgpf1.subintervals > 1    ? filled(". {} subintervals.]", kgpf1.subintervals)
                                      : ".]";
  lines.push_back(line.substr(0, lineLength));
  if (ovcm::commandFile.empty()) return;
  line = "[CMF file: " + ovcm::commandFile.string() + "]";
  // What was just stored is cut from the rest, so a long file name goes on in further lines.
  for (std::string_view rest = line; !rest.empty(); rest.remove_prefix(lines.back().size()))
    lines.emplace_back(beginning(rest, lineLength));
}

}  // namespace

Candidates endogenousResults() {
  Candidates endogenous{Selection(solutionVariables()), "endogenous"};
  endogenous.components.setAll();
  closure::exogenous.forEach([&](int v, int c) { endogenous.components.set(v, c, false); });
  return endogenous;
}

WantedResults kgssim(int calculations) {
  Routine here{"KGSSIM"};
  const Candidates endogenous = endogenousResults();
  Candidates all{endogenous.components, {}};
  all.components.setAll();

  say("\n CUMULATIVELY-RETAINED ENDOGENOUS\n --------------------------------\n");
  WantedResults wanted;
  wanted.retained = cmchss("cumulatively-retained endogenous", endogenous, endogenous.components);
  // isGiven sees only statements that aren't taken yet, so this is asked before the choice below
  // is read.
  wanted.followsSome = isGiven("XAC-retained");
  if (calculations > 1 || debugs("results of each pass"))
    wanted.followed = cmchss("XAC-retained", all, endogenous.components);
  return wanted;
}

std::vector<std::string> uxvdcf(const SimulationMethod& method) {
  Routine here{"UXVDCF"};
  const auto descriptions = takeAll({"verbal description ="});
  if (descriptions.empty()) {
    say("\n Verbal description missing.\n"
        " %% Tell in the Command file what is simulated: \"verbal description = ... ;\"");
    fail("E-no verbal description");
  }
  if (descriptions.size() > 1) {
    say("\n Found at least two lots of verbal description.\n  This is not allowed.");
    fail("E-Repeated verbal description");
  }
  std::vector<std::string> lines;
  const std::string text = descriptions.front()->textFrom(4);
  // A text without a line break gives one line, since end is then npos and the loop is left after
  // its first turn. A line of more than 79 characters is cut there, not continued.
  for (std::size_t at = 0, end = 0; end != std::string::npos; at = end + 1) {
    end = text.find('\n', at);
    lines.push_back(text.substr(at, std::min(end - at, lineLength)));
  }
  vbdsce(lines, method);
  say("\n VERBAL DESCRIPTION IS AS FOLLOWS:\n");
  for (const std::string& line : lines) say("{}", line);
  return lines;
}
