// Factorisation of the left-hand side of a pass: with the pivots of an earlier pass where they serve, else
// with new ones. Known pivots that have become too small are given up on the way.
//
// The older method is the same one on the transpose, with pivots that are sought everywhere and no full
// matrices. Users know both by the names of their routines and by the codes that these end with.

#include <algorithm>
#include <cfenv>

#include "solve/block_report.h"
#include "solve/pass_system.h"
#include "solve/pivot_reuse.h"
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

struct Method {
  std::string_view pivots, factors, again;  ///< the routines that find pivots, use them, and use them again
  std::string_view indent;                  ///< of the line that tells how long factors took
  std::string_view code;                    ///< tells how a reuse of pivots ended
  int noPivot, weakPivots;                  ///< its values; 0: the row of the weakest pivot
};
constexpr Method current{"MA48A", "MA48B", "MA48B", "  ", "INFO(1)", 2, -7};
constexpr Method older{"MA28A", "MA28A", "MA28B", "", "IFLAG", -2, 0};
constexpr int olderNewPosition = -13;

/// Processor time and elapsed time of a piece of work.
class Times {
 public:
  explicit Times(bool told) : told_(told) {}
  void tell(std::string_view cpuIndent, std::string_view elapsedIndent, std::string_view what) const {
    if (!told_) return;
    say("{}", std::string(cpuIndent) + filled("[CPU time for {} is {} seconds.]", what, ovcpu() - cpu_));
    ovrelaps(std::string(elapsedIndent) + filled("Elapsed time for {} is:", what), began_);
  }

 private:
  bool told_;
  float cpu_ = ovcpu();
  Moment began_ = now();
};

class Factorisation {
 public:
  Factorisation(PassSystem& system, SolverMemory::Content& memory, SolveReport& report)
      : system_(system), at_(system.at), settings_(system.settings), memory_(memory), report_(report) {}

  void run() {
    PivotPlan plan = planPivots(system_, memory_);
    announce();
    report_.reused = plan.reuse != Reuse::Impossible && reuse(plan);
    if (!report_.reused) {
      if (plan.reuse != Reuse::Impossible) plan = planAnalysis(system_, memory_);
      analyse(std::move(plan));
    }
    finish();
  }

  void runAfresh() {
    tellFailure(weakPivots());
    report_.reused = false;
    analyse(planAnalysis(system_, memory_));
    finish();
  }

 private:
  void announce() const {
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

  void finish() {
    if (report_.singular) return;
    report_.blocks = static_cast<int>(memory_.factors.order.blocks.size());
    if (at_.solution() == 1 && at_.calculation == 1) memory_.first = memory_.latest;
    all_.tell(" ", " ", "LU decomposition");
  }

  bool reuse(PivotPlan& plan) {
    if (memory_.laidOut != memory_.latest) layOut(memory_.latest);
    if (plan.reuse == Reuse::Inside) {
      say(" [Calling MA48B with JOB=1 - partial reuse of pivots]");
    } else {
      say(" (Calculating the LU decomposition reusing pivots.)");
    }
    if (debugs("reused pivots")) {
      say("\n (Pivot info read from '{}', ready for {}.)", memory_.latest == memory_.first ? "PIV1" : "PIV2",
          method_.again);
    }
    const Times times(settings_.reportTimes);
    ovaprw(filled("before call to {}", method_.again));
    if (settings_.older && !takesInNewPositions(plan.at)) {
      tellFailure(olderNewPosition);
      return false;
    }
    if (!plan.at.empty()) remember(plan.at);
    sayCalling(method_.again);
    setValues();
    const bool widened = plan.reuse > Reuse::AsKnown;
    if (widened) reportPositions(memory_.factors);
    if (!usesKnownPivots(plan.reuse)) {
      if (!settings_.older) times.tell("  ", "  ", "(unsuccessful) MA48B");
      return false;
    }
    times.tell(" ", method_.indent, method_.again);
    if (widened) tellSize();
    return true;
  }

  /// New positions in the older method: the factors have to have entries there.
  bool takesInNewPositions(std::vector<int>& at) {
    if (std::ranges::find(at, -1) == at.end()) return true;
    if (!takeInOlder(system_, at, memory_.factors)) return false;
    const KnownPivots& known = *memory_.latest;
    layOut(std::make_shared<const KnownPivots>(
        KnownPivots{widen(known.pattern, positionsOf(system_), at), known.order}));
    return true;
  }

  /// Factorises with known pivots, unless one of them is missing or too small now. One that has shrunk may be
  /// rounding, where the equations have become singular; solutions don't always show it.
  bool usesKnownPivots(Reuse how) {
    const lu::Outcome outcome = lu::factorise(memory_.factors);
    memory_.weakest = outcome.weakest + 1;
    const bool hasPivots = outcome.rank == system_.size(), pretends = hasPivots && isToFail(how);
    if (hasPivots && !pretends && outcome.growth <= mostGrowth && !arithmeticProblem() &&
        (!outcome.shrunk || lu::isSound(memory_.factors, lu::quick)))
      return true;
    if (pretends && debugs("known pivots fail"))
      say("\n DEBG(38). Pretending reuse in MA48B failed. Setting INFO(1)=-7.\n");
    if (settings_.older && !hasPivots) {
      say("\n (Cannot reuse pivots - singularity detected by MA30B in row {}.)",
          outcome.idleColumns.empty() ? 0 : outcome.idleColumns.front() + 1);
    }
    tellFailure(hasPivots ? weakPivots() : method_.noPivot);
    return false;
  }

  /// Debug switches have known pivots fail: always, at the same positions, with new ones inside blocks.
  static bool isToFail(Reuse how) {
    return debugs("known pivots fail") ||
           (how == Reuse::Inside ? debugs("new positions fail") : debugs("known positions fail"));
  }

  int weakPivots() const { return method_.weakPivots == 0 ? memory_.weakest : method_.weakPivots; }

  void tellFailure(int code) const {
    std::feclearexcept(FE_ALL_EXCEPT);  // nothing of this attempt is used
    say(" (For information only - reusing pivots unsuccessful. {} = {}.)", method_.code, code);
    say(" (Although reusing pivots was unsuccessful, we can continue the\n"
        "  simulation by recomputing the LU decomposition from scratch.)");
  }

  void sayCalling(std::string_view routine) const {
    if (!settings_.older) say(" [Calling {}{}.]", routine, settings_.plain ? "" : "G");
  }

  void analyse(PivotPlan plan) {
    forget();
    Times times(settings_.reportTimes);
    lu::Analysis analysis = findPivots(plan.pattern);
    if (analysis.rank < system_.size()) return reportSingular(system_, std::move(analysis), report_);
    plan.pattern.value = {};
    layOut(
        std::make_shared<const KnownPivots>(KnownPivots{std::move(plan.pattern), std::move(analysis.order)}));
    if (!settings_.older) {
      if (!settings_.plain) {
        say(" [MA48AG. Minimum value of MMNZ to analyse is {}.\n"
            "    Estimate of minimum value to factorise is {}.]",
            memory_.room.needed(), sizeOfFactors());
      }
      times.tell("  ", "  ", method_.pivots);
      times = Times(settings_.reportTimes);
    }
    remember(plan.at);
    sayCalling(method_.factors);
    setValues();
    lu::factorise(memory_.factors);
    if (!lu::isSound(memory_.factors, careful_ ? lu::thorough : lu::quick)) return tryHarder();
    ovaprw(filled("during call to {}", method_.factors));
    times.tell(" ", method_.indent, method_.factors);
    tellSize();
  }

  lu::Controls controls() const {
    lu::Controls controls;
    controls.threshold = std::clamp(settings_.threshold, careful_ ? 0.5F : 0.01F, 1.0F);
    controls.fullDensity = debugs("full blocks only")   ? 1
                           : debugs("half-full blocks") ? 0.5F
                                                        : settings_.fullDensity;
    controls.everywhere = settings_.markowitz;
    controls.diagonal = debugs("diagonal pivots") && !settings_.older;
    if (settings_.older) {
      controls.threshold = std::min(controls.threshold, 0.9999F);
      controls.everywhere = controls.sparseOnly = true;
    }
    return controls;
  }

  lu::Analysis findPivots(const lu::Matrix& pattern) {
    if (memory_.room.size() == 0 && memory_.room.timesGrown() == 0) memory_.room.settings = settings_.room;
    const StoreUse before = useOf(memory_);
    ovaprw(filled("before call to {}", method_.pivots));
    sayCalling(method_.pivots);
    lu::Analysis analysis = lu::analyse(pattern, controls(), memory_.room);
    ovaprw(filled("during call to {}", method_.pivots));
    memory_.largestRoom = std::max(memory_.largestRoom, memory_.room.size());
    if (memory_.room.timesGrown() > before.timesGrown) kgtmem(MemoryReport::Now, useOf(memory_));
    tellRoomWork(before, useOf(memory_));
    memory_.room.rows = memory_.room.columns = {};  // the next analysis makes as much room again
    return analysis;
  }

  /// Of the left-hand side in pivot order and of its factors.
  std::int64_t sizeOfFactors() const {
    return static_cast<std::int64_t>(memory_.factors.row.size()) + memory_.factors.entries();
  }
  void tellSize() const {
    memory_.largestFactors = std::max(memory_.largestFactors, sizeOfFactors());
    if (settings_.older) {
      say("\n (After LU decomposition by MA28A, the total number of\n"
          "   nonzero entries in the left hand side matrix is {}.)",
          entriesOfOlderFactors(memory_.factors));
    } else {
      say(" (Minimum size of MMNZ and MMNZ1 to allow LU decomposition by MA48 is {}.)", sizeOfFactors());
    }
  }

  /// Small units of money can make sound pivots look weak, which scaling puts right. Where it doesn't, larger
  /// pivots may, though their factors have more entries.
  void tryHarder() {
    if (careful_) return refuse();
    std::feclearexcept(FE_ALL_EXCEPT);  // nothing of these factors is used
    const bool scales = system_.rowFactor.empty();
    if (scales) {
      scale(system_);
    } else {
      careful_ = true;
    }
    analyse(planAnalysis(system_, memory_));
    if (scales && !report_.singular)
      say("\n (Have scaled the equations since their values differ much in size.)\n");
  }

  /// Tells the user what makes the matrix singular.
  void refuse() {
    lu::Matrix matrix = memory_.latest->pattern;
    for (const int place : memory_.factors.place) matrix.value.push_back(memory_.factors.value[place]);
    forget();
    reportSingular(system_, lu::findDeficiency(std::move(matrix), controls()), report_);
    std::feclearexcept(FE_ALL_EXCEPT);
  }

  void forget() {
    memory_.latest = memory_.laidOut = nullptr;
    memory_.factors = {};
  }

  void layOut(std::shared_ptr<const KnownPivots> pivots) {
    memory_.factors = {};
    memory_.factors = lu::prepare(pivots->pattern, pivots->order);
    memory_.latest = memory_.laidOut = std::move(pivots);
  }

  /// Keeps where the value of each entry goes in the factors.
  void remember(const std::vector<int>& at) {
    memory_.row = system_.left.row.all();
    memory_.column = system_.left.column.all();
    allocation::resize(memory_.place, system_.entries());
    for (std::size_t k = 0; k < at.size(); ++k) memory_.place[k] = memory_.factors.place[at[k]];
  }

  void setValues() {
    std::vector<float>& value = memory_.factors.value;
    if (value.size() > memory_.place.size()) std::fill(value.begin(), value.end(), 0.0F);
    const float* entry = system_.valueToFactorise();
    for (int place : memory_.place) value[place] = *entry++;
  }

  PassSystem& system_;
  const RunPosition& at_;
  const SolveSettings& settings_;
  const Method& method_ = settings_.older ? older : current;
  SolverMemory::Content& memory_;
  SolveReport& report_;
  bool careful_ = false;  ///< only large pivots will do: others have failed in scaled equations
  Times all_{settings_.reportTimes};
};

}  // namespace

void factorise(PassSystem& system, SolverMemory::Content& memory, SolveReport& report) {
  Factorisation(system, memory, report).run();
}

void factoriseAfresh(PassSystem& system, SolverMemory::Content& memory, SolveReport& report) {
  Factorisation(system, memory, report).runAfresh();
}
