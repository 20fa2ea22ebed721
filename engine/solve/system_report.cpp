// The linear system in figures, for somebody who wants to solve it in another way.

#include "solve/system_report.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string>

#include "support/debug_switches.h"
#include "support/messages.h"

namespace {

// Shows five values a line. The line is written after every fifth value and after the last one, so
// 7 values give lines of 5 and 2, and no values give no line.
void list(std::span<const float> values) {
  std::string line;
  for (std::size_t i = 0; i < values.size(); ++i) {
    line += " " + messages::shown(values[i]);
    if (i % 5 == 4 || i + 1 == values.size()) say("{}", line), line.clear();
  }
}

// The factors must not be empty, as both iterators are dereferenced. Positions count from 1. Among
// equal values the first least and the last greatest are named: 2, 0.5, 2 runs from 0.5 (row 2) to
// 2 (row 3).
void tellRange(std::string_view what, std::string_view line, const std::vector<float>& factors) {
  const auto [least, most] = std::ranges::minmax_element(factors);
  say(" [{} from {} ({} {}) to {} ({} {}).]", what, *least, line, least - factors.begin() + 1, *most, line,
      most - factors.begin() + 1);
}

}  // namespace

void reportSystem(const PassSystem& system, const RightSides& right) {
  if (debugs("reach of scaling") && !system.rowFactor.empty()) {
    tellRange("Equation row scalings vary", "row", system.rowFactor);
    tellRange("Equation column scalings vary", "col", system.columnFactor);
  }
  if (debugs("scaling factors") && !system.rowFactor.empty()) {
    say("\n RSCAL values:");
    list(system.rowFactor);
    say("\n CSCAL values:");
    list(system.columnFactor);
  }
  if (debugs("left-hand side")) {
    const LeftSide& left = system.left;
    say("LHSNZ={}, TOTROW={}. Nonzeros in LHS follow\nwith the row and the column of each.",
        left.value.size(), left.size);
    for (int k = 1; k <= left.value.size(); ++k) say(" {} {} {}", left.value(k), left.row(k), left.column(k));
  }
  // The columns are listed as they stand at the time of the call. Since kgsim solves them in
  // place, a call after it would show solutions instead.
  if (!debugs("right-hand sides")) return;
  say("DEBG(206). CUMCOL (RHS entries) going to KGS3C follow");
  for (const std::span<float> column : right) list(column);
}
