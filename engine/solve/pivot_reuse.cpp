// Factorisation of the left-hand side of a pass. Finding good pivots takes much longer than using them, so
// the pivots of an earlier pass serve again whenever all positions of the new left-hand side were there
// before; a position without an entry this time counts as zero. Some new positions can be added to the known
// ones: those above the diagonal blocks and those inside a block that is factorised anyway. Otherwise the
// left-hand side is analysed afresh, together with all positions seen so far, so that later passes are more
// likely to fit.

#include <algorithm>
#include <cfenv>

#include "solve/pass_system.h"
#include "support/allocation.h"
#include "support/arithmetic.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/run_position.h"

namespace {

/// From here on a factor that a pivot row is multiplied by costs more accuracy than refinement can win back.
constexpr float mostGrowth = 1e4F;

/// The left-hand side by columns, and where each of its entries went.
struct Sorted {
  lu::Matrix matrix;
  std::vector<int> at;
};

Sorted sortByColumn(const PassSystem& system) {
  const int n = system.size(), entries = system.entries();
  const bool transpose = system.settings.transpose;
  const int* row = (transpose ? system.left.column : system.left.row).data();
  const int* column = (transpose ? system.left.row : system.left.column).data();
  Sorted sorted;
  lu::Matrix& matrix = sorted.matrix;
  matrix.size = n;
  allocation::assign(matrix.start, n + 1, 0);
  allocation::resize(matrix.row, entries);
  allocation::resize(matrix.value, entries);
  allocation::resize(sorted.at, entries);
  for (int k = 0; k < entries; ++k) ++matrix.start[column[k]];
  for (int j = 0; j < n; ++j) matrix.start[j + 1] += matrix.start[j];
  std::vector<int> next(matrix.start.begin(), matrix.start.end() - 1);
  for (int k = 0; k < entries; ++k) {
    const int place = next[column[k] - 1]++;
    matrix.row[place] = row[k] - 1;
    matrix.value[place] = system.valueToFactorise()[k];
    sorted.at[k] = place;
  }
  return sorted;
}

/// Where each entry of a matrix stands in a pattern; -1 for a new position.
std::vector<int> locate(const lu::Matrix& matrix, const lu::Matrix& pattern) {
  std::vector<int> found, at;
  allocation::assign(found, static_cast<std::int64_t>(matrix.row.size()), -1);
  allocation::assign(at, matrix.size, -1);
  for (int j = 0; j < matrix.size; ++j) {
    for (int k = pattern.start[j]; k < pattern.start[j + 1]; ++k) at[pattern.row[k]] = k;
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      const int place = at[matrix.row[k]];
      if (place >= pattern.start[j]) found[k] = place;
    }
  }
  return found;
}

/// A pattern with the new positions of a matrix, and the values of the matrix.
lu::Matrix unite(const lu::Matrix& pattern, const lu::Matrix& matrix, const std::vector<int>& found) {
  lu::Matrix united;
  united.size = matrix.size;
  const auto fresh = std::count(found.begin(), found.end(), -1);
  const std::int64_t entries = static_cast<std::int64_t>(pattern.row.size()) + fresh;
  if (entries > std::numeric_limits<int>::max()) allocation::refuse(entries);
  united.start.assign(1, 0);
  allocation::request<int>(entries, [&] { united.row.reserve(static_cast<std::size_t>(entries)); });
  allocation::assign(united.value, entries, 0.0F);
  for (int j = 0; j < matrix.size; ++j) {
    const int begin = static_cast<int>(united.row.size());
    united.row.insert(united.row.end(), pattern.row.begin() + pattern.start[j],
                      pattern.row.begin() + pattern.start[j + 1]);
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      const int place =
          found[k] >= 0 ? begin + found[k] - pattern.start[j] : static_cast<int>(united.row.size());
      if (found[k] < 0) united.row.push_back(matrix.row[k]);
      united.value[place] = matrix.value[k];
    }
    united.start.push_back(static_cast<int>(united.row.size()));
  }
  return united;
}

/// Where the new positions lie relative to the diagonal blocks of the known pivots.
struct Additions {
  int above = 0, in = 0, below = 0;
  int spoilt = 0;  ///< number of a triangular block that one of them would make another one
};

Additions classify(const lu::Matrix& matrix, const std::vector<int>& found, const lu::Order& order) {
  std::vector<int> rowAt(order.row.size()), columnAt(order.row.size()), blockOf(order.row.size());
  for (std::size_t p = 0; p < order.row.size(); ++p) {
    rowAt[order.row[p]] = static_cast<int>(p);
    columnAt[order.column[p]] = static_cast<int>(p);
  }
  for (std::size_t b = 0; b < order.blocks.size(); ++b) {
    std::fill_n(blockOf.begin() + order.blocks[b].first, order.blocks[b].size, static_cast<int>(b));
  }
  Additions additions;
  for (int j = 0; j < matrix.size; ++j) {
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      if (found[k] >= 0) continue;
      const int row = rowAt[matrix.row[k]], column = columnAt[j], block = blockOf[row];
      if (blockOf[column] > block) {
        ++additions.above;
      } else if (blockOf[column] < block) {
        ++additions.below;
      } else {
        ++additions.in;
        if (row > column && order.blocks[block].triangular) additions.spoilt = block + 1;
      }
    }
  }
  return additions;
}

/// Whether the known pivots can take in the new positions; tells the user why not.
bool canTakeIn(const lu::Matrix& matrix, const std::vector<int>& found, const lu::Order& order,
               SolveSettings::Modify modify) {
  if (modify == SolveSettings::Modify::No) return false;
  const Additions additions = classify(matrix, found, order);
  if (additions.spoilt > 0) {
    say("\n [Not reusing pivots since otherwise triangular diagonal\n"
        "  block number {} would be no longer triangular.]",
        additions.spoilt);
    ovmanref::manreftt("ovd9.5.4");
    return false;
  }
  say("Are {} \"new\" entries above the diagonal blocks.", additions.above);
  say("Are {} \"new\" entries in the diagonal blocks.", additions.in);
  say("Are {} \"new\" entries below the diagonal blocks.", additions.below);
  if (additions.below > 0) return false;
  if (additions.in > 0 && modify == SolveSettings::Modify::Above) {
    say("\n [Not reusing pivots since are \"new\" entries in\n   the diagonal blocks.]");
    ovmanref::manreftt("ovd9.5.2");
    return false;
  }
  return true;
}

class Factorisation {
 public:
  Factorisation(const PassSystem& system, SolverMemory::Content& memory, SolveReport& report)
      : system_(system), memory_(memory), report_(report) {}

  void run() {
    say("\n (Calculating the LU decomposition.)");
    say(" [KSTEPA={}, NPASSA={}]", kgpf1.solution(), kgpf1.passes);
    report_.reused = reuse();
    if (!report_.reused) analyse();
    finish();
  }

  void runAfresh() {
    std::feclearexcept(FE_ALL_EXCEPT);  // nothing of the attempt with known pivots is used
    tellFailure(-7);
    report_.reused = false;
    analyse();
    finish();
  }

 private:
  void finish() {
    if (report_.singular) return;
    report_.blocks = static_cast<int>(memory_.factors.order.blocks.size());
    if (kgpf1.solution() == 1 && kgpf1.calculation == 1) memory_.first = memory_.latest;
  }

  bool mayReuse() const {
    if (memory_.latest == nullptr) return false;
    return memory_.fromFile || (system_.settings.reusePivots && kgpf1.solution() > 1);
  }

  bool reuse() {
    if (!mayReuse()) return false;
    memory_.fromFile = false;
    const bool backToFirst = !system_.settings.keepAdding && kgpf1.solution() == 2 && kgpf1.calculation > 1;
    if (backToFirst && memory_.first != nullptr) memory_.latest = memory_.first;
    if (memory_.latest->pattern.size != system_.size()) return false;
    if (!knownPositions() && !fit()) return false;

    say(" (Calculating the LU decomposition reusing pivots.)");
    const float start = ovcpu();
    ovaprw("before call to MA48B");
    setValues();
    const lu::Outcome outcome = lu::factorise(memory_.factors);
    const bool good = outcome.rank == system_.size() && outcome.growth <= mostGrowth;
    if (!good || arithmeticProblem()) {
      std::feclearexcept(FE_ALL_EXCEPT);  // nothing of this attempt is used
      tellFailure(outcome.rank < system_.size() ? 2 : -7);
      if (system_.settings.reportTimes)
        say("  [CPU time for (unsuccessful) MA48B is {} seconds.]", ovcpu() - start);
      return false;
    }
    if (system_.settings.reportTimes) say(" [CPU time for MA48B is {} seconds.]", ovcpu() - start);
    return true;
  }

  static void tellFailure(int code) {
    say(" (For information only - reusing pivots unsuccessful. INFO(1) = {}.)", code);
    say(" (Although reusing pivots was unsuccessful, we can continue the\n"
        "  simulation by recomputing the LU decomposition from scratch.)");
  }

  /// The usual case: the positions of the last pass, entry by entry, and factors laid out for them.
  bool knownPositions() const {
    const auto& row = system_.left.row.all();
    const auto& column = system_.left.column.all();
    return memory_.laidOut == memory_.latest && row == memory_.row && column == memory_.column;
  }

  /// Makes the known pivots serve the new positions, if they can.
  bool fit() {
    sort();
    const KnownPivots& known = *memory_.latest;
    std::vector<int> found = locate(sorted_.matrix, known.pattern);
    if (std::find(found.begin(), found.end(), -1) != found.end()) {
      if (!canTakeIn(sorted_.matrix, found, known.order, system_.settings.modify)) {
        if (sorted_.matrix.row.size() > known.pattern.row.size()) {
          say("(Unable to reuse pivots - more LHS entries this time)");
        } else {
          say("(Unable to reuse pivots - one entry in new position)");
        }
        return false;
      }
      auto wider = std::make_shared<KnownPivots>();
      wider->pattern = unite(known.pattern, sorted_.matrix, found);
      wider->order = known.order;
      say(" (Increased number of entries on left hand side\n"
          "    from {} to {} as part of modifying pivots for reuse.)",
          sorted_.matrix.row.size(), wider->pattern.row.size());
      found = locate(sorted_.matrix, wider->pattern);
      layOut(std::move(wider));
    } else if (memory_.laidOut != memory_.latest) {
      layOut(std::make_shared<KnownPivots>(known));
    }
    remember(found);
    return true;
  }

  void analyse() {
    sort();
    const bool widen =
        system_.settings.reusePivots && system_.settings.keepAdding && memory_.latest != nullptr &&
        memory_.latest->pattern.size == system_.size() &&
        (kgpf1.solution() > 1 || (kgpf1.subinterval > 1 && !kgpf1.approximateRun && !kgpf1.accurateRun));
    auto fresh = std::make_shared<KnownPivots>();
    if (widen) {
      const lu::Matrix& known = memory_.latest->pattern;
      fresh->pattern = unite(known, sorted_.matrix, locate(sorted_.matrix, known));
      if (fresh->pattern.row.size() > sorted_.matrix.row.size()) {
        say(" (Increased number of entries on left hand side\n"
            "    from {} to {} to assist in reusing pivots.)",
            sorted_.matrix.row.size(), fresh->pattern.row.size());
      }
    } else {
      fresh->pattern = std::move(sorted_.matrix);
      sorted_.matrix = {};
    }
    memory_.latest = memory_.laidOut = nullptr;
    memory_.factors = {};

    lu::Analysis analysis = findPivots(fresh->pattern);
    if (analysis.rank < system_.size()) return structurallySingular(std::move(analysis));
    fresh->order = std::move(analysis.order);
    layOut(std::move(fresh));
    const auto entries = static_cast<std::int64_t>(memory_.factors.row.size());
    say(" [MA48AG. Minimum value of MMNZ to analyse is {}.\n"
        "    Estimate of minimum value to factorise is {}.]",
        2 * entries, entries + memory_.factors.entries());
    remember(widen ? locate(sorted_.matrix, memory_.latest->pattern) : std::vector<int>());
    factoriseFresh();
  }

  lu::Controls controls() const {
    const SolveSettings& settings = system_.settings;
    lu::Controls controls;
    controls.threshold = std::clamp(settings.threshold, 0.01F, 1.0F);
    controls.fullDensity = settings.fullDensity;
    controls.searched = settings.searchedColumns;
    controls.everywhere = settings.markowitz;
    return controls;
  }

  lu::Analysis findPivots(const lu::Matrix& pattern) const {
    const float start = ovcpu();
    const Moment began = now();
    ovaprw("before call to MA48A");
    say(" [Calling MA48AG.]");
    lu::Analysis analysis = lu::analyse(pattern, controls());
    ovaprw("during call to MA48A");
    if (system_.settings.reportTimes) {
      say("  [CPU time for MA48A is {} seconds.]", ovcpu() - start);
      ovrelaps("  Elapsed time for MA48A is:", began);
    }
    return analysis;
  }

  void structurallySingular(lu::Analysis analysis) {
    say("\n  %% Left-hand-side matrix is STRUCTURALLY singular.");
    say("   This indicates that either the exogenous/endogenous split is not");
    say("    appropriate or else there is an error in the model implementation.");
    say("   (Structural rank is {}.)", analysis.rank);
    say("\n Structural rank is {}. Hence rank deficiency is {}.", analysis.rank,
        system_.size() - analysis.rank);
    ovmanref::manreftt("ovd3.15.1");
    singular("E-LHS structurally singular", analysis.rank, analysis.idleRows, analysis.idleColumns);
    report_.idleRows = std::move(analysis.idleRows);
    report_.idleColumns = std::move(analysis.idleColumns);
    if (system_.settings.transpose) std::swap(report_.idleRows, report_.idleColumns);
    for (auto* idle : {&report_.idleRows, &report_.idleColumns}) {
      for (int& place : *idle) ++place;
    }
  }

  void factoriseFresh() {
    const float start = ovcpu();
    say(" [Calling MA48BG.]");
    setValues();
    lu::factorise(memory_.factors);
    if (isSingular()) return;
    ovaprw("during call to MA48B");
    if (system_.settings.reportTimes) say(" [CPU time for MA48B is {} seconds.]", ovcpu() - start);
    say(" (Minimum size of MMNZ and MMNZ1 to allow LU decomposition by MA48 is {}.)",
        static_cast<std::int64_t>(memory_.factors.row.size()) + memory_.factors.entries());
  }

  /// Whether the factors are nothing but rounding somewhere; tells the user where.
  bool isSingular() {
    std::fenv_t noticed;
    std::feholdexcept(&noticed);
    const bool sound = lu::isSound(memory_.factors);
    std::fesetenv(&noticed);
    if (sound) return false;
    lu::Matrix matrix = memory_.latest->pattern;
    for (const int place : memory_.factors.place) matrix.value.push_back(memory_.factors.value[place]);
    const lu::Outcome deficiency = lu::findDeficiency(std::move(matrix), controls());
    std::feclearexcept(FE_ALL_EXCEPT);
    say("\n  %% Left-hand-side matrix is NUMERICALLY singular.");
    say("  (Numerical rank seems to be {}.)", deficiency.rank);
    singular("E-LHS numerically singular", deficiency.rank, deficiency.idleRows, deficiency.idleColumns);
    return true;
  }

  void singular(const char* code, int rank, const std::vector<int>& rows, const std::vector<int>& columns) {
    report_.singular = true;
    report_.failure = code;
    const bool transpose = system_.settings.transpose;
    ovmanref::manreftt("ovd3.15.2");
    reportIdle(system_, rank, transpose ? columns : rows, transpose ? rows : columns);
    memory_.latest = memory_.laidOut = nullptr;
    memory_.factors = {};
  }

  void sort() {
    if (sorted_.matrix.size == 0) sorted_ = sortByColumn(system_);
  }

  void layOut(std::shared_ptr<KnownPivots> pivots) {
    memory_.factors = {};
    memory_.factors = lu::prepare(pivots->pattern, pivots->order);
    pivots->pattern.value = {};
    memory_.latest = memory_.laidOut = std::move(pivots);
  }

  /// Keeps where the value of each entry goes. found: where the sorted entries stand in the pattern; empty
  /// when they are the pattern.
  void remember(const std::vector<int>& found) {
    memory_.row = system_.left.row.all();
    memory_.column = system_.left.column.all();
    allocation::resize(memory_.place, system_.entries());
    for (std::size_t k = 0; k < memory_.place.size(); ++k) {
      const int at = sorted_.at[k];
      memory_.place[k] = memory_.factors.place[found.empty() ? at : found[at]];
    }
  }

  void setValues() {
    std::vector<float>& value = memory_.factors.value;
    if (value.size() > memory_.place.size()) std::fill(value.begin(), value.end(), 0.0F);
    const float* entry = system_.valueToFactorise();
    for (int place : memory_.place) value[place] = *entry++;
  }

  const PassSystem& system_;
  SolverMemory::Content& memory_;
  SolveReport& report_;
  Sorted sorted_;
};

}  // namespace

void factorise(const PassSystem& system, SolverMemory::Content& memory, SolveReport& report) {
  Factorisation(system, memory, report).run();
}

void factoriseAfresh(const PassSystem& system, SolverMemory::Content& memory, SolveReport& report) {
  Factorisation(system, memory, report).runAfresh();
}
