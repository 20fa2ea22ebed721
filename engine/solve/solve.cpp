// The linear solution of one pass, from the left-hand side as assembled to the changes of all endogenous
// components.

#include "solve/solve.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "solve/block_report.h"
#include "solve/comparison.h"
#include "solve/pass_system.h"
#include "solve/positions.h"
#include "solve/system_report.h"
#include "support/allocation.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

// Solves the linear system of one pass and leaves the solution in place of the right-hand sides.
// kgsim leads through it: check the input, look for empty lines, scale if wanted, factorise with
// old or new pivots, solve, and compare the size of the solution with the pass before.
// SolverMemory carries pivots, factors, working room and scale factors between passes, so the same
// one has to be handed in each time for anything to be reused. A singular matrix ends the work
// early and is told through the report.
SolverMemory::SolverMemory() : content_(std::make_unique<Content>()) {}
// Defined here, where Content is a complete type, which destroying it through its pointer
// requires.
SolverMemory::~SolverMemory() = default;
// A memory that was moved from has no content left, so it must be assigned to before it is used
// again.
SolverMemory::SolverMemory(SolverMemory&&) noexcept = default;
SolverMemory& SolverMemory::operator=(SolverMemory&&) noexcept = default;

// On top of the usual count, adds for each pivot the stretch from above[p] to the end of its line:
// 3 more if above[p] is 9 and the next line starts at 12.
std::int64_t entriesOfOlderFactors(const lu::Factors& factors) {
  std::int64_t entries = factors.entries();
  for (int p = 0; p < factors.size; ++p) entries += factors.start[p + 1] - factors.above[p];
  return entries;
}

// Starts again with fresh content, which drops pivots, factors and scale factors. The room
// survives with its settings and counters, and so do the two maxima, so that storeUse can still
// report the peak of the run afterwards.
void SolverMemory::release() {
  auto empty = std::make_unique<Content>();
  content_->room.release();
  empty->room = std::move(content_->room);
  empty->largestFactors = content_->largestFactors;
  empty->largestRoom = content_->largestRoom;
  content_ = std::move(empty);
}

StoreUse storeUse(const SolverMemory& memory) {
  return useOf(memory.content());
}

StoreUse useOf(const SolverMemory::Content& content) {
  const lu::Room& room = content.room;
  // The recorded maximum may lag behind what the room has reached since, so the larger of the two
  // counts.
  return {.factors = std::max(content.largestFactors, room.largest()),
          .analysis = room.largest(),
          .size = room.size(),
          .largest = content.largestRoom,
          .timesGrown = room.timesGrown(),
          .timesPacked = room.timesPacked(),
          .growing = room.growing,
          .packing = room.packing,
          .packs = room.settings.packing != lu::Packing::Never};
}

namespace {

// Later code subtracts 1 from these indices and uses them unchecked, so they are tested here,
// once: rows and columns from 1 to the size, equally many of both and of values, and right-hand
// sides of full length.
void check(const LeftSide& left, const RightSides& right) {
  if (left.size == 0) {
    say("\n %% There is nothing to solve: with these data no equation has a component.");
    fail("E-Nothing to solve");
  }
  const int entries = left.value.size();
  require(left.row.size() == entries && left.column.size() == entries, "E-LHSNZ problem");
  const auto inside = [&](int line) { return line >= 1 && line <= left.size; };
  require(std::all_of(left.row.begin(), left.row.end(), inside) &&
              std::all_of(left.column.begin(), left.column.end(), inside),
          "E-Index out of range");
  for (std::span<float> column : right) {
    require(column.size() == static_cast<std::size_t>(left.size), "E-RHS length problem");
  }
}

void announce(const RunPosition& at, const LeftSide& left) {
  if (at.solution() > 1) {
    say(" (There are now {} nonzeros in those parts of\n   the equations calculated for this step.)",
        left.value.size());
  }
  if (at.subintervals > 1) {
    say("\n (Beginning simulation for pass number {} of a {}-pass simulation,\n   subinterval {}.)",
        at.solution(), at.passes, at.subinterval);
  } else if (at.passes > 1) {
    say("\n (Beginning simulation for pass number {} of a {}-pass simulation.)", at.solution(), at.passes);
  } else {
    say("\n (Beginning a simulation.)");
  }
  // The number of variables is told only at the very first solution of the run.
  if (at.solution() == 1 && at.calculation == 1 && at.subinterval == 1) {
    say("\n  (Total number of endogenous variables is {}.)", left.size);
  }
  say("  (Total number of nonzero entries \n   in the left hand side matrix is {}.)", left.value.size());
}

/// What follows from an empty row or column; returns the code to end the run with.
const char* tellEmpty(bool keepsEquations) {
  // The two codes differ in one letter, matrix against Matrix, so a comparison with either has to
  // match it exactly.
  if (keepsEquations) {
    say("\n  LHS matrix must be structurally singular, because \n   at least one row or column contains no entries.\n"
        "  See above for detailed information about which row(s)\n and/or column(s).");
    return "E-One row or column of LHS matrix has no entries";
  }
  say("\n  The LHS Matrix must be structurally singular because\n"
      "   at least one row or column contains no entries.");
  ovmanref::manreftt("ovd1.2.13.2");
  ovmanref::manreftt("ovd3.15.1");
  ovmanref::manreftt("ovd3.15.2");
  say("  See above for detailed information about the row(s)\n"
      "   and/or column(s) which show these problems.");
  return "E-One row or column of LHS Matrix has no entries";
}

}  // namespace

// Multiplies each entry by the factors of its row and column: 8 with factors 0.5 and 0.25 becomes
// 1. The original values stay untouched in the left-hand side.
void scale(PassSystem& system) {
  ovaprw("before scaling equations in KGSIM2");
  const LeftSide& left = system.left;
  // Sorted without transposing, so that row factors belong to equations and column factors to
  // variables whatever the setting.
  const lu::Matrix matrix = sortByColumn(left, left.value.data(), false).matrix;
  for (std::vector<float>* factors : {&system.rowFactor, &system.columnFactor}) {
    // findScaling works with logarithms. Factors of an earlier pass go in as its starting point
    // and must be positive; without any, the vectors are empty and this loop does nothing.
    for (float& factor : *factors) factor = std::log(factor);
  }
  lu::findScaling(matrix, system.rowFactor, system.columnFactor);
  for (std::vector<float>* factors : {&system.rowFactor, &system.columnFactor}) {
    for (float& factor : *factors) factor = std::exp(factor);
  }
  allocation::resize(system.scaledValue, left.value.size());
  for (int k = 1; k <= left.value.size(); ++k) {
    system.scaledValue[k - 1] =
        left.value(k) * system.rowFactor[left.row(k) - 1] * system.columnFactor[left.column(k) - 1];
  }
  ovaprw("after scaling the equations");
}

float compareSolution(const RunPosition& at, std::span<const float> solution, SolverMemory& memory) {
  SolverMemory::Content& last = memory.content();
  // Summed in double, since many float terms would lose accuracy.
  double sum = 0, squares = 0;
  for (float value : solution) {
    sum += std::abs(static_cast<double>(value));
    squares += static_cast<double>(value) * value;
  }
  // Counts corrections in a row; an ordinary pass sets the count back to 0.
  last.newtonCorrections = at.correction > 0 ? last.newtonCorrections + 1 : 0;
  if (at.correction > 0) {
    say("\n [After Newton correction number {} after {} Euler steps.]", last.newtonCorrections, at.pass);
    say("\n The norm of this Newton correction vector is {}.\n", std::sqrt(squares));
    say(" Sum of absolute values of endogenous variables for Newton correction is {}.", sum);
    return static_cast<float>(sum);  // the next step is compared with the step before the corrections
  }
  // Warns when the sum has more than doubled or fallen below half. After 100, both 49 and 201
  // warn, but 50 and 200 don't.
  if (at.pass > 1 && at.isComparable && (sum < last.size / 2.0 || sum > last.size * 2.0)) {
    warn("W-Variation in solutions between passes",
         "\n %%WARNING. Variation in endogenous values between this\n"
         "   and the previous pass may indicate nonconvergence of the solutions.");
    say(" Sum of absolute values of the endogenous variables on pass {} is {}\n"
        "  while this sum was {} on the previous pass.",
        at.pass, sum, last.size);
    ovmanref::manreftt("ovd3.7");
  }
  // Stored even after a warning, so the next pass is compared with this one.
  return last.size = static_cast<float>(sum);
}

SolveReport kgsim(const RunPosition& at, const LeftSide& left, const RightSides& right,
                  const SolveSettings& settings, const SystemNames& names, SolverMemory& memory) {
  Routine here{"KGSIM"};
  check(left, right);
  announce(at, left);
  SolveReport report;
  SolverMemory::Content& known = memory.content();
  PassSystem system{at, left, settings, names, {}, known.rowFactor, known.columnFactor};
  if (reportEmpty(system)) {
    report.singular = true;
    report.failure = tellEmpty(settings.keepsEquations);
    return report;
  }
  // Factors already in memory mean that an earlier pass was scaled, so this one is scaled too even
  // if the setting is off.
  if (settings.scale || !system.rowFactor.empty()) scale(system);
  if (settings.transpose) say(" [Have formed transpose of LHS matrix.]");
  reportSystem(system, right);
  compareFactorisations(system);
  factorise(system, known, report);
  if (!report.singular) reportFactors(system, known.factors, report.reused);
  // If the solution with these factors isn't accepted, the matrix is factorised anew and solved
  // once more. The new factorisation may itself turn out singular, hence the second test.
  if (!report.singular && !solveColumns(system, known, right, report)) {
    factoriseAfresh(system, known, report);
    if (!report.singular) solveColumns(system, known, right, report);
  }
  if (report.singular) return report;
  // Reached only after a solution, so a singular pass leaves the scale factors in memory without
  // this update.
  known.rowFactor = std::move(system.rowFactor);
  known.columnFactor = std::move(system.columnFactor);
  // Only the first right-hand side enters the comparison between passes.
  report.size = compareSolution(at, right.front(), memory);
  return report;
}
