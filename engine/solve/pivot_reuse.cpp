// Factorisation of the left-hand side of a pass. Finding good pivots takes much longer than using them, so
// the pivots of an earlier pass serve again whenever all positions of the new left-hand side were there
// before; a position without an entry this time counts as zero. Some new positions can be added to the known
// ones: those above the diagonal blocks and those inside a block that is factorised anyway. Otherwise the
// left-hand side is analysed afresh, together with all positions seen so far, so that later passes are more
// likely to fit.
//
// The older method is the same one on the transpose, with pivots that are sought everywhere and no full
// matrices. It has its own rules for new positions and its own lines in the LOG.

#include <algorithm>
#include <cfenv>

#include "solve/block_report.h"
#include "solve/pass_system.h"
#include "solve/positions.h"
#include "solve/store_report.h"
#include "support/allocation.h"
#include "support/arithmetic.h"
#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

/// From here on a factor that a pivot row is multiplied by costs more accuracy than refinement can win back.
constexpr float mostGrowth = 1e4F;

/// What ended a reuse of pivots, as the LOG file tells it.
constexpr int noPivot = 2, weakPivots = -7;               // INFO(1)
constexpr int olderNoPivot = -2, olderNewPosition = -13;  // IFLAG; a weak pivot is told by its row

/// Processor time and elapsed time of a piece of work.
class Times {
 public:
  explicit Times(bool told) : told_(told) {}
  /// The beginnings of both lines end with what they are about.
  void tell(std::string_view cpuIndent, std::string_view elapsedIndent, std::string_view what) const {
    if (!told_) return;
    say("{}[CPU time for {} is {} seconds.]", cpuIndent, what, ovcpu() - cpu_);
    ovrelaps(filled("{}Elapsed time for {} is:", elapsedIndent, what), began_);
  }

 private:
  bool told_;
  float cpu_ = ovcpu();
  Moment began_ = now();
};

class Factorisation {
 public:
  Factorisation(const PassSystem& system, SolverMemory::Content& memory, SolveReport& report)
      : system_(system), at_(system.at), settings_(system.settings), memory_(memory), report_(report) {}

  void run() {
    announce();
    report_.reused = reuse();
    if (!report_.reused) analyse();
    finish();
  }

  void runAfresh() {
    std::feclearexcept(FE_ALL_EXCEPT);  // nothing of the attempt with known pivots is used
    tellFailure(settings_.older ? memory_.weakest : weakPivots);
    report_.reused = false;
    analyse();
    finish();
  }

 private:
  void announce() const {
    if (debugs<47>() && !settings_.older) tellRules();
    say("\n (Calculating the LU decomposition.)");
    say(" [KSTEPA={}, NPASSA={}]", at_.solution(), at_.passes);
    if (memory_.room.timesGrown() > 0) {
      say(" [Have been {} extra reallocations of MMNZ,MMNZ1. This may be\n   slowing down this sim considerably. A "
          "suitable\n   \"start with MMNZ = <value> ;\" statement\n    may speed things up.]",
          memory_.room.timesGrown());
      ovmanref::manreftt("ovd3.13.3");
    }
    if (settings_.tellProgress) {
      say(" [Completed {} percent of the whole sim. Subint {} will do {}.]", 100 * at_.done, at_.subinterval,
          100 * at_.length);
    }
  }

  void tellRules() const {
    if (keepsAdding()) {
      say(" [Release 10 reuse of pivots idea - always increase\n    set of entries sent to MA48A - now in force.]");
    } else if (settings_.modify == SolveSettings::Modify::No) {
      say(" ** KeepAddingToRUPivLHSMA48 and MayModifyPivotInfo are false\n  so get Rel 9 reuse of pivots strategy. **");
    } else {
      say(" ** KeepAddingToRUPivLHSMA48 is false. **");
    }
  }

  void finish() {
    if (report_.singular) return;
    report_.blocks = static_cast<int>(memory_.factors.order.blocks.size());
    if (at_.solution() == 1 && at_.calculation == 1) memory_.first = memory_.latest;
    all_.tell(" ", " ", "LU decomposition");
  }

  bool keepsAdding() const { return settings_.keepAdding && !debugs<98>(); }

  bool mayReuse() const {
    if (memory_.latest == nullptr) return false;
    const bool isLater = at_.solution() > 1 || (debugs<120>() && at_.subinterval > 1);
    return memory_.fromFile || (settings_.reusePivots && isLater);
  }

  /// Whether the second pass of a later calculation starts from the pivots of the first pass of all, not from
  /// those of the last pass before.
  bool startsOver() const {
    if (at_.solution() != 2 || at_.calculation < 2) return false;
    if (settings_.older || !keepsAdding() || debugs<160>()) return true;
    const bool first = settings_.likeServant1 && at_.calculation == at_.calculations;
    if (first) say(" LikeServ1 set so starting this KMSTSL at PIV1, LH1");
    if (settings_.likeServant2) say(" LikeServ2 set so starting this KMSTSL at PIV1, LH1");
    return first || settings_.likeServant2;
  }

  bool reuse() {
    if (!mayReuse()) return false;
    memory_.fromFile = false;
    if (startsOver() && memory_.first != nullptr) memory_.latest = memory_.first;
    if (memory_.latest->pattern.size != system_.size()) return false;
    Reuse how = Reuse::Above;
    const bool asKnown = knownPositions();
    const std::size_t positions = memory_.latest->pattern.row.size();
    if (!asKnown) how = fit();
    if (how == Reuse::Impossible) return false;
    const bool widened = memory_.latest->pattern.row.size() > positions;

    if (how == Reuse::Inside) {
      say(" [Calling MA48B with JOB=1 - partial reuse of pivots]");
    } else {
      say(" (Calculating the LU decomposition reusing pivots.)");
    }
    const Times times(settings_.reportTimes);
    sayCalling();
    ovaprw(settings_.older ? "before call to MA28B" : "before call to MA48B");
    setValues();
    if (widened) reportPositions(memory_.factors);
    const lu::Outcome outcome = lu::factorise(memory_.factors);
    memory_.weakest = outcome.weakest + 1;
    const bool hasPivots = outcome.rank == system_.size(), pretends = hasPivots && isToFail(how);
    if (pretends && debugs<38>()) say("\n DEBG(38). Pretending reuse in MA48B failed. Setting INFO(1)=-7.\n");
    if (!hasPivots || pretends || outcome.growth > mostGrowth || arithmeticProblem()) {
      std::feclearexcept(FE_ALL_EXCEPT);  // nothing of this attempt is used
      if (!settings_.older) {
        tellFailure(hasPivots ? weakPivots : noPivot);
        times.tell("  ", "  ", "(unsuccessful) MA48B");
        return false;
      }
      if (!hasPivots) {
        say("\n (Cannot reuse pivots - singularity detected by MA30B in row {}.)",
            outcome.idleColumns.empty() ? 0 : outcome.idleColumns.front() + 1);
      }
      tellFailure(hasPivots ? memory_.weakest : olderNoPivot);
      return false;
    }
    if (settings_.older) {
      times.tell(" ", "", "MA28B");
      return true;
    }
    times.tell(" ", "  ", "MA48B");
    if (widened) tellSize();
    return true;
  }

  /// Debug switches have known pivots fail: always, at the same positions, with new ones inside blocks.
  static bool isToFail(Reuse how) {
    return debugs<38>() || (how == Reuse::Inside ? debugs<33>() : debugs<31>());
  }

  void sayCalling() const {
    if (!settings_.older) say(" [Calling {}.]", settings_.plain ? "MA48B" : "MA48BG");
  }

  void tellFailure(int code) const {
    say(" (For information only - reusing pivots unsuccessful. {} = {}.)",
        settings_.older ? "IFLAG" : "INFO(1)", code);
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
  Reuse fit() {
    sort();
    const KnownPivots& known = *memory_.latest;
    std::vector<int> found = locate(sorted_.matrix, known.pattern);
    if (debugs<147>()) tellNewPositions(system_, sorted_.matrix, found, known.order);
    const bool fits = std::find(found.begin(), found.end(), -1) == found.end();
    if (memory_.laidOut != memory_.latest && (fits || settings_.older))
      layOut(std::make_shared<KnownPivots>(known));
    Reuse how = Reuse::Above;
    if (!fits) {
      how = settings_.older ? takeInOlder(sorted_.matrix, found, memory_.factors)
                            : takeIn(sorted_.matrix, found, memory_.latest->order, settings_);
      if (how == Reuse::Impossible) {
        tellUnfit();
        return how;
      }
      const lu::Matrix& pattern = memory_.latest->pattern;
      auto wider = std::make_shared<KnownPivots>();
      wider->pattern = unite(pattern, sorted_.matrix, found);
      wider->order = memory_.latest->order;
      if (debugs<169>()) openBlocks(wider->order, wider->pattern);
      if (!settings_.older) {
        say(" (Increased number of entries on left hand side\n"
            "    from {} to {} as part of modifying pivots for reuse.)",
            sorted_.matrix.row.size(), wider->pattern.row.size());
      }
      found = locate(sorted_.matrix, wider->pattern);
      layOut(std::move(wider));
    }
    remember(found);
    return how;
  }

  void tellUnfit() const {
    if (settings_.older) {
      tellFailure(olderNewPosition);
    } else if (sorted_.matrix.row.size() > memory_.latest->pattern.row.size()) {
      say("(Unable to reuse pivots - more LHS entries this time)");
    } else {
      say("(Unable to reuse pivots - one entry in new position)");
    }
  }

  void analyse() {
    sort();
    const bool widen =
        settings_.reusePivots && keepsAdding() && !settings_.older && memory_.latest != nullptr &&
        memory_.latest->pattern.size == system_.size() &&
        (at_.solution() > 1 || (at_.subinterval > 1 && !at_.approximateRun && !at_.accurateRun));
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

    const Times times(settings_.reportTimes);
    lu::Analysis analysis = findPivots(fresh->pattern);
    if (analysis.rank < system_.size()) return structurallySingular(std::move(analysis));
    fresh->order = std::move(analysis.order);
    layOut(std::move(fresh));
    if (!settings_.older && !settings_.plain) {
      say(" [MA48AG. Minimum value of MMNZ to analyse is {}.\n"
          "    Estimate of minimum value to factorise is {}.]",
          memory_.room.needed(), sizeOfFactors());
    }
    remember(widen ? locate(sorted_.matrix, memory_.latest->pattern) : std::vector<int>());
    factoriseFresh(times);
  }

  lu::Controls controls() const {
    lu::Controls controls;
    controls.threshold = std::clamp(settings_.threshold, 0.01F, 1.0F);
    controls.fullDensity = debugs<140>() ? 1 : debugs<207>() ? 0.5F : settings_.fullDensity;
    controls.searched = settings_.searchedColumns;
    controls.everywhere = settings_.markowitz;
    controls.diagonal = debugs<154>() && !settings_.older;
    if (settings_.older) {
      controls.threshold = std::min(controls.threshold, 0.9999F);
      controls.everywhere = controls.sparseOnly = true;
    }
    return controls;
  }

  lu::Analysis findPivots(const lu::Matrix& pattern) {
    if (memory_.room.size() == 0 && memory_.room.timesGrown() == 0) memory_.room.settings = settings_.room;
    const std::string_view routine = settings_.older ? "MA28A" : "MA48A";
    const StoreUse before = useOf(memory_);
    const Times times(settings_.reportTimes && !settings_.older);
    ovaprw(filled("before call to {}", routine));
    if (!settings_.older) say(" [Calling {}.]", settings_.plain ? "MA48A" : "MA48AG");
    lu::Analysis analysis = lu::analyse(pattern, controls(), memory_.room);
    ovaprw(filled("during call to {}", routine));
    memory_.largestRoom = std::max(memory_.largestRoom, memory_.room.size());
    if (memory_.room.timesGrown() > before.timesGrown) kgtmem(MemoryReport::Now, useOf(memory_));
    tellRoomWork(before, useOf(memory_));
    times.tell("  ", "  ", routine);
    memory_.room.rows = memory_.room.columns = {};  // the next analysis makes as much room again
    return analysis;
  }

  void factoriseFresh(const Times& sinceAnalysis) {
    const Times times(settings_.reportTimes);
    sayCalling();
    setValues();
    lu::factorise(memory_.factors);
    if (isSingular()) return;
    ovaprw(settings_.older ? "during call to MA28A" : "during call to MA48B");
    if (settings_.older) {
      sinceAnalysis.tell(" ", "", "MA28A");
      say("\n (After LU decomposition by MA28A, the total number of\n"
          "   nonzero entries in the left hand side matrix is {}.)",
          entriesOfOlderFactors(memory_.factors));
    } else {
      times.tell(" ", "  ", "MA48B");
    }
    tellSize();
  }

  /// Of the left-hand side in pivot order and of its factors.
  std::int64_t sizeOfFactors() const {
    return static_cast<std::int64_t>(memory_.factors.row.size()) + memory_.factors.entries();
  }
  void tellSize() const {
    memory_.largestFactors = std::max(memory_.largestFactors, sizeOfFactors());
    if (settings_.older) return;
    say(" (Minimum size of MMNZ and MMNZ1 to allow LU decomposition by MA48 is {}.)", sizeOfFactors());
  }

  void structurallySingular(lu::Analysis analysis) {
    if (settings_.older) {
      const std::string rank = std::to_string(analysis.rank);
      say("Error return from MC23A since   MATRIX IS STRUCTURALLY SINGULAR, RANK = {}",
          std::string(6 - std::min<std::size_t>(rank.size(), 6), ' ') + rank);
      say(" Error return from MA28A because    ERROR RETURN FROM MC23A/AD");
    }
    say("\n  %% Left-hand-side matrix is STRUCTURALLY singular.");
    say("   This indicates that either the exogenous/endogenous split is not");
    say("    appropriate or else there is an error in the model implementation.");
    if (!settings_.older) say("   (Structural rank is {}.)", analysis.rank);
    say("\n Structural rank is {}. Hence rank deficiency is {}.", analysis.rank,
        system_.size() - analysis.rank);
    ovmanref::manreftt("ovd3.15.1");
    singular("E-LHS structurally singular", analysis.rank, analysis.idleRows, analysis.idleColumns);
    report_.idleRows = std::move(analysis.idleRows);
    report_.idleColumns = std::move(analysis.idleColumns);
    if (system_.transposed()) std::swap(report_.idleRows, report_.idleColumns);
    for (auto* idle : {&report_.idleRows, &report_.idleColumns}) {
      for (int& place : *idle) ++place;
    }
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
    if (settings_.older) {
      say(" ERROR RETURN FROM MA30A/AD BECAUSE MATRIX IS NUMERICALLY SINGULAR");
      say(" Error return from MA28A because    ERROR RETURN FROM MA30A/AD");
    }
    say("\n  %% Left-hand-side matrix is NUMERICALLY singular.");
    if (!settings_.older) say("  (Numerical rank seems to be {}.)", deficiency.rank);
    singular("E-LHS numerically singular", deficiency.rank, deficiency.idleRows, deficiency.idleColumns);
    if (deficiency.idleRows.size() == lu::mostIdle) {
      say(" (The search for such equations and variables ends after {}. There may be more.)", lu::mostIdle);
    }
    return true;
  }

  void singular(const char* code, int rank, const std::vector<int>& rows, const std::vector<int>& columns) {
    report_.singular = true;
    report_.failure = code;
    const bool transposed = system_.transposed();
    ovmanref::manreftt("ovd3.15.2");
    reportIdle(system_, rank, transposed ? columns : rows, transposed ? rows : columns);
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
  const RunPosition& at_;
  const SolveSettings& settings_;
  SolverMemory::Content& memory_;
  SolveReport& report_;
  Sorted sorted_;
  Times all_{settings_.reportTimes};
};

}  // namespace

void factorise(const PassSystem& system, SolverMemory::Content& memory, SolveReport& report) {
  Factorisation(system, memory, report).run();
}

void factoriseAfresh(const PassSystem& system, SolverMemory::Content& memory, SolveReport& report) {
  Factorisation(system, memory, report).runAfresh();
}
