// Finding good pivots takes much longer than using them, so the pivots of an earlier pass serve again
// whenever all positions of the new left-hand side were there before; a position without an entry this time
// counts as zero. Some new positions can be added to the known ones: those above the diagonal blocks and
// those inside a block that is factorised anyway. The older method has its own rule for new positions, and
// finds out about them while it factorises.

#include "solve/pivot_reuse.h"

#include <algorithm>
#include <utility>

#include "support/allocation.h"
#include "support/debug_switches.h"
#include "support/messages.h"

namespace {

bool keepsAdding(const SolveSettings& settings) {
  return settings.keepAdding && !settings.older && !debugs("fresh positions only");
}

void tellRules(const SolveSettings& settings) {
  if (keepsAdding(settings)) {
    say(" [Release 10 reuse of pivots idea - always increase\n    set of entries sent to MA48A - now in force.]");
  } else if (settings.modify == SolveSettings::Modify::No) {
    say(" ** KeepAddingToRUPivLHSMA48 and MayModifyPivotInfo are false\n  so get Rel 9 reuse of pivots strategy. **");
  } else {
    say(" ** KeepAddingToRUPivLHSMA48 is false. **");
  }
}

bool mayReuse(const PassSystem& system, const SolverMemory::Content& memory) {
  if (memory.latest == nullptr) return false;
  const bool isLater = system.at.solution() > 1 ||
                       (debugs("known pivots serve later subintervals") && system.at.subinterval > 1);
  return memory.fromFile || (system.settings.reusePivots && isLater);
}

/// Whether the second pass of a later calculation starts from the pivots of the first pass of all, not from
/// those of the last pass before.
bool startsOver(const RunPosition& at, const SolveSettings& settings) {
  if (at.solution() != 2 || at.calculation < 2) return false;
  if (!keepsAdding(settings) || debugs("first pivots again")) return true;
  const bool first = settings.likeServant1 && at.calculation == at.calculations;
  if (first) say(" LikeServ1 set so starting this KMSTSL at PIV1, LH1");
  if (settings.likeServant2) say(" LikeServ2 set so starting this KMSTSL at PIV1, LH1");
  return first || settings.likeServant2;
}

/// The usual case: the positions of the last pass, entry by entry, and factors laid out for them.
bool isAsBefore(const LeftSide& left, const SolverMemory::Content& memory) {
  return memory.laidOut == memory.latest && left.row.all() == memory.row &&
         left.column.all() == memory.column;
}

/// Makes the known pivots serve the new positions, if they can.
PivotPlan planReuse(const PassSystem& system, SolverMemory::Content& memory) {
  PivotPlan plan{Reuse::AsKnown, {}, {}};
  if (isAsBefore(system.left, memory)) return plan;
  const std::shared_ptr<const KnownPivots> known = memory.latest;
  plan.at = locate(positionsOf(system), known->pattern);
  if (newOnes(plan.at).empty()) return plan;
  if (debugs("every new position")) tellNewPositions(system, plan.at, known->order);
  if (system.settings.older) return plan;

  plan.reuse = takeIn(system, plan.at, known->order);
  if (plan.reuse == Reuse::Impossible) {
    if (system.entries() > std::ssize(known->pattern.row)) {
      say("(Unable to reuse pivots - more LHS entries this time)");
    } else {
      say("(Unable to reuse pivots - one entry in new position)");
    }
    return plan;
  }
  KnownPivots wider{widen(known->pattern, positionsOf(system), plan.at), known->order};
  if (debugs("open triangular blocks")) openBlocks(wider.order, wider.pattern);
  say(" (Increased number of entries on left hand side\n"
      "    from {} to {} as part of modifying pivots for reuse.)",
      system.entries(), wider.pattern.row.size());
  memory.latest = std::make_shared<const KnownPivots>(std::move(wider));
  return plan;
}

/// Adds whatever later passes may bring in the submatrices of new entries.
void addSubmatrices(const PassSystem& system, const std::vector<int>& entries, lu::Matrix& pattern) {
  const std::size_t before = pattern.row.size();
  for (const LeftSide& submatrix : system.names.submatrices(entries)) {
    const Positions positions = positionsOf(submatrix, system.transposed());
    std::vector<int> at = locate(positions, pattern);
    const auto added = std::ranges::count(at, -1);
    if (added == 0) continue;
    pattern = widen(pattern, positions, at);
    if (debugs("every new position")) say(" [Added an extra {} entries from this submatrix.]", added);
  }
  say("NumberNewEntries2={}", pattern.row.size() - before);
}

}  // namespace

PivotPlan planPivots(const PassSystem& system, SolverMemory::Content& memory) {
  if (debugs("reuse rules") && !system.settings.older) tellRules(system.settings);
  if (mayReuse(system, memory)) {
    memory.fromFile = false;
    if (startsOver(system.at, system.settings) && memory.first != nullptr) memory.latest = memory.first;
    if (memory.latest->pattern.size == system.size()) {
      PivotPlan plan = planReuse(system, memory);
      if (plan.reuse != Reuse::Impossible) return plan;
    }
  }
  return planAnalysis(system, memory);
}

PivotPlan planAnalysis(const PassSystem& system, const SolverMemory::Content& memory) {
  const RunPosition& at = system.at;
  const bool isLater = at.solution() > 1 || (at.subinterval > 1 && !at.approximateRun && !at.accurateRun);
  PivotPlan plan;
  if (!isLater || !system.settings.reusePivots || !keepsAdding(system.settings) || memory.latest == nullptr ||
      memory.latest->pattern.size != system.size()) {
    Sorted sorted = sortByColumn(system);
    plan.pattern = std::move(sorted.matrix);
    plan.at = std::move(sorted.at);
    return plan;
  }
  plan.at = locate(positionsOf(system), memory.latest->pattern);
  const std::vector<int> entries = newOnes(plan.at);
  plan.pattern = widen(memory.latest->pattern, positionsOf(system), plan.at);
  if (debugs("whole new submatrices") && !entries.empty() && system.names.submatrices) {
    addSubmatrices(system, entries, plan.pattern);
    plan.at = locate(positionsOf(system), plan.pattern);
  }
  const auto positions = std::ssize(plan.pattern.row);
  allocation::assign(plan.pattern.value, positions, 0.0F);
  for (int k = 0; k < system.entries(); ++k) plan.pattern.value[plan.at[k]] = system.valueToFactorise()[k];
  if (positions > system.entries()) {
    say(" (Increased number of entries on left hand side\n    from {} to {} to assist in reusing pivots.)",
        system.entries(), positions);
  }
  return plan;
}
