// Which way of factorising suits a left-hand side best.

#include "solve/comparison.h"

#include <string>
#include <utility>
#include <vector>

#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

// Times each way of factorising on the left-hand side and on its transpose, and prints the results
// side by side. It works only under its debug switch and then finishes the run through fail, even
// when all went well, so no solution follows. Each measurement has settings and memory of its own,
// and the caller's system stays as it was.
struct Way {
  std::string_view name;
  bool older, everywhere;
};
constexpr Way ways[] = {
    {"MA48", false, false}, {"MA28", true, false}, {"MA48 with Markowitz pivots", false, true}};

/// Factorises once; tells how, and returns the line for the comparison.
std::string measure(const PassSystem& system, const Way& way, std::string_view matrix) {
  say("\n ---> LU decomposing {} by {}", matrix, way.name);
  SolveSettings solving = system.settings;
  // Each way has to find its pivots itself, or the times couldn't be compared.
  solving.reusePivots = false;
  solving.reportTimes = true;
  solving.room.packing = lu::Packing::Never;
  solving.older = way.older;
  solving.markowitz = way.everywhere;
  PassSystem once{system.at, system.left, solving, system.names, system.scaledValue, {}, {}};
  // Fresh for each measurement, so the size reported below is due to this way alone.
  SolverMemory memory;
  SolveReport report;
  const float start = ovcpu();
  factorise(once, memory.content(), report);
  // A singular matrix ends the comparison here, before the table is printed.
  if (report.singular) fail(report.failure);
  return filled(" {} by {}: {} seconds, minimum size {}", matrix, way.name, ovcpu() - start,
                storeUse(memory).factors);
}

}  // namespace

void compareFactorisations(const PassSystem& system) {
  if (!debugs("compare factorisations")) return;
  say(" Setting TestLUAlternatives true");
  if (system.settings.transpose) fail("E-LUDecomposeTranspose must not be true when DEBG(177) is set");
  LeftSide turned = system.left;
  // Exchanging the two lists in the copy transposes it: an entry at (2, 5) moves to (5, 2), while
  // its value keeps its place.
  std::swap(turned.row, turned.column);
  const PassSystem transpose{system.at, turned, system.settings, system.names, system.scaledValue, {}, {}};
  std::vector<std::string> lines;
  // The lines are kept until the end because each measurement prints messages of its own in
  // between; three ways on two matrices give six.
  for (const Way& way : ways) {
    lines.push_back(measure(system, way, "the LHS matrix"));
    lines.push_back(measure(transpose, way, "its transpose"));
  }
  say("\n CPU times and minimum sizes of MMNZ:");
  for (const std::string& line : lines) say("{}", line);
  fail("E-Run ends after comparing LU decompositions");
}
