// The stages of a pass: coefficients, closure and shocks, equations, solution, backsolves, updates.

#include <algorithm>

#include "closure/closure.h"
#include "closure/closure_files.h"
#include "closure/environment_file.h"
#include "closure/information_file.h"
#include "closure/shocks.h"
#include "dataio/coefficient_files.h"
#include "dataio/data_files.h"
#include "dataio/data_versions.h"
#include "dataio/set_report.h"
#include "dialogue/dialogue.h"
#include "driver/simulation.h"
#include "driver/stage_timer.h"
#include "eqsystem/equations_file.h"
#include "extra/extra_statements.h"
#include "plan/pass_plan.h"
#include "registry/rxinc1.h"
#include "solve/lu_file.h"
#include "solve/store_report.h"
#include "statements/storage.h"
#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/run_position.h"

using setup::options;

namespace {

void runAll(std::span<const StatementGroup> groups, Pass& pass) {
  for (const StatementGroup group : groups) group(pass);
}

/// Says in which subinterval, if there are several.
void tellSubinterval(std::string_view name) {
  if (kgpf1.subintervals > 1) say(" ({} {}.)", name, kgpf1.subinterval);
}

/// After how many of the statements' groups something is due in this pass.
struct Due {
  static constexpr int never = -1;
  int closure = never, shocks = never;
};

/// all: so many there are with the user's own statements. These may write files that closure or shocks are
/// read from.
Due dueInFormulas(int all) {
  Due due;
  if (!kgpf1.isFirstPass()) return due;
  const bool hasShocks = options.simulation || (isClosureGiven() && areShocksGiven()),
             waits = extraFilesForSimulation() || areShocksWritten();
  if (hasShocks || kgclos()) due.closure = waits ? all : model().closureAfter;
  if (hasShocks) due.shocks = !waits && shocksNeedCoefficients() ? model().shocksAfter : due.closure;
  return due;
}

void tellBacksolve() {
  say("\n (Beginning the backsolve after pass {} of this {}-pass calculation.)", kgpf1.pass, kgpf1.passes);
  tellSubinterval("Subinterval number");
}

}  // namespace

/// The statements of a pass that lead to its equations. The first pass may take their results from an earlier
/// run.
void Simulation::workOutCoefficients(Pass& pass) {
  formulasAndEquations_.emplace(options.solving.reportTimes && options.simulation && !kgpf1.repeated,
                                "formulas and equations");
  if (newtonVariable_ > 0) rxinc1::smnd(newtonVariable_) = true;
  if (kgpf1.isFirstPass() && startsFromEquations()) {
    chooseEnvironment();
    gatherShocks();
  } else {
    formulas(pass);
  }
  kgwacv();
  if (kgpf1.isFirstPass()) {
    if (options.simulation) startingData = currentData();
    goesOn(Tested::Initial);
  }
  if (newtonVariable_ > 0 && options.simulation) tellErrors(pass);
}

/// Sets, reads, formulas, writes and displays, in model order; the user's own statements come last. On the
/// first pass closure and shocks are set as soon as what they need is known.
void Simulation::formulas(Pass& pass) {
  const StageTimer timer(options.solving.reportTimes && pass.kind != PassKind::Sets && !kgpf1.repeated,
                         "reads, formulas etc");
  if (debugs("sets and elements") && (kgpf1.isFirstPass() || pass.kind == PassKind::Reports)) reportSets();
  rxinc1::zdzval = rxinc1::ndzval = 0;
  kgrftd();
  const std::span<const StatementGroup> groups = model().formulas;
  const auto all = static_cast<int>(groups.size()) + 1;
  const Due due = dueInFormulas(all);
  const bool echo = std::exchange(pass.echo, pass.echo && !kgpf1.repeated);
  for (int done = 0; done <= all; ++done) {
    if (done == all) kgcdf();
    if (done == due.closure) chooseEnvironment();
    if (done == due.shocks) gatherShocks();
    if (done == all) break;
    std::optional<har::Unnoticed> quietly;  // arrays are told with their statements
    if (!pass.echo) quietly.emplace();
    done + 1 < all ? groups[done](pass) : kgdeac(pass);
  }
  pass.echo = echo;
}

void Simulation::chooseEnvironment() {
  const auto choose = [] { withAnswers(askClosure, kgen); };
  if (options.closureAnalysis == ClosureAnalysis::Alone) {  // a closure that is wrong is shown too
    const std::string failure = failureOf(choose);
    if (failure.empty()) return;
    if (closure::exogenous.variables().empty()) fail(failure);
    // Without this file the others are still worth having, and the run ends with an error in any case.
    if (!closure::information.empty()) failureOf([] { kgwcli(closure::information, &closure::exogenous); });
    return say(
        "\n %% Since you have \"simulation = analyse-closure ;\" in your Command file,\n"
        "   will ignore the above errors and continue to write\n"
        " out SLC and Solution files you can load into Probelyn.");
  }
  choose();
  system_.setClosure(closure::exogenous);
}

void Simulation::gatherShocks() {
  if (!options.simulation) return kgshk();
  withAnswers(askShocks, [] {
    kgshk();
    refuseImpossibleShocks(options.steps, options.subintervals, options.method);
  });
  // Those of an accurate run are read once more when it begins, but mistakes in them are told now.
  withAnswers(nullptr, [this] {
    subtotals_ = uxuist(findsStates() && options.complementarities.subtotals == ComplementarityRun::Accurate);
    if (!options.newton.on || subtotals_.empty()) return;
    say("\n %% Newton's method has no subtotals.");
    fail("E-Subtotals and Newton's method not compatible");
  });
  withAnswers(askResults, [this] { wanted_ = kgssim(kgpf1.calculations); });
  withAnswers(askDescription, [this] { description_ = uxvdcf(method()); });
  writeCommandFile();
  accuracy_.emplace(variables_, AccuracyPlan{extrapolation::calculationsOf(options), wanted_.followed,
                                             wanted_.followsSome, accuracyFile_ ? &*accuracyFile_ : nullptr});
}

void Simulation::deliver(Pass& pass, EquationSystem& system) {
  pass.system = &system;
  runAll(model().equations, pass);
  pass.system = nullptr;
}

/// Delivers the submatrices of these variables, whichever the pass itself needs.
void Simulation::deliver(Pass& pass, EquationSystem& system, Store<bool> variables) {
  std::swap(rxinc1::smnd, variables);
  deliver(pass, system);
  std::swap(rxinc1::smnd, variables);
}

/// The first pass can keep its equations on a file, with the columns of all variables.
WholeMatrix Simulation::keepEquations(Pass& pass) {
  WholeMatrix matrix;
  deliver(pass, matrix, Store<bool>(rxinc1::numvc(), true));
  const StageTimer timer(options.solving.reportTimes, "organising equations");
  kgoreq(files_.equations, matrix);
  return matrix;
}

/// The equations of the pass as one matrix, where there is one.
std::optional<WholeMatrix> Simulation::wholeMatrix(Pass& pass) {
  if (keepsEquations()) return keepEquations(pass);
  WholeMatrix fromValues;
  if (kgpf1.isFirstPass() && startsFromEquations()) {
    WholeMatrix onFile = rdeq4(files_.oldEquations);
    deliver(pass, fromValues);
    compareEquations(onFile, fromValues);
    return onFile;
  }
  if (!debugs("whole matrix")) return {};
  deliver(pass, fromValues);
  return fromValues;
}

/// Fills the linear system of the pass.
void Simulation::equations(Pass& pass, PassShocks shocks) {
  system_.begin(std::move(shocks));
  const std::optional<WholeMatrix> matrix = wholeMatrix(pass);
  matrix ? system_.take(*matrix) : deliver(pass, system_);
  if (isAltered()) system_.kgsing(singular_.idleRows, singular_.idleColumns);
}

/// Solves the equations of the pass. Nothing if that is impossible, but may be possible in a shorter
/// subinterval.
std::optional<SolutionParts> Simulation::solve(Pass& pass, PassShocks shocks) {
  if (kgpf1.isFirstPass()) levels_ = kgorlv(variables_);
  {
    const StageTimer timer(options.solving.reportTimes, "equations");
    equations(pass, std::move(shocks));
  }
  formulasAndEquations_.reset();
  {
    const StageTimer timer(options.solving.reportTimes, "simulation");
    if (kgpf1.isFirstPass()) takeOldPivots();
    const SolveReport report = solveSystem(pass);
    inaccurateEquations_ += report.inaccurate;
    if (report.singular && options.automatic.on && kgpf1.pass > 1) {
      say("\n (Will redo this subinterval to try to avoid this singularity.)\n");
      return {};
    }
    if (report.singular && kgpf1.approximateRun) complementarities_->tellStates(currentData());
    if (!report.idleRows.empty() && kgpf1.isFirstPass()) {
      alterEquations(report);
      return {};
    }
    if (report.singular) fail(report.failure);
    if (kgpf1.isFirstPass()) {
      saveLuFile();
      kgtmem(MemoryReport::Now, storeUse(solverMemory_));
    }
  }
  if (kgpf1.calculation == 1 && kgpf1.pass == 1 && kgpf1.correction == 0 && !kgpf1.approximateRun)
    ovrelaps("Elapsed time to do up to first solve (this subinterval) is", subintervalStart_);
  SolutionParts step = backsolve(pass);
  if (options.newton.on) forgetCorrection(step);
  return step;
}

SolveReport Simulation::solveSystem(Pass& pass) {
  SolveSettings solving = options.solving;
  solving.keepsEquations = keepsEquations();
  solving.tellProgress = options.automatic.on;
  SystemNames names = system_.names();
  names.submatrices = [&](const std::vector<int>& entries) {
    Pass again = pass;
    again.echo = false;
    again.keepZeros = true;
    return system_.kgsim3sm(entries, [&](EquationSystem& system) { deliver(again, system); });
  };
  SolveReport report = kgsim(kgpf1, system_.left(), system_.right(), solving, names, solverMemory_);
  if (debugs("singular second pass") && kgpf1.pass == 2 && kgpf1.attempt == 1) {
    report.singular = true;
    report.failure = "E-LHS numerically singular - DEBG(46)";
  }
  return report;
}

/// The first pass can start with the pivots of an earlier run.
void Simulation::takeOldPivots() {
  if (closure::oldLuFile.empty()) return;
  const har::Unnoticed quiet;
  har::Reader file(closure::oldLuFile);
  solverMemory_ = uxrlu(file, system_.left(), options.solving);
}

/// Keeps the closure and the pivots of the first pass for later runs, unless its equations had to be altered.
void Simulation::saveLuFile() const {
  if (closure::newLuFile.empty() || isAltered()) return;
  {
    const har::Unnoticed quiet;
    har::Writer file(closure::newLuFile, resultLayout());
    writeClosure(file, "LU file", closure::exogenous);
    uxwlu(file, solverMemory_, options.solving);
    file.close();
  }
  oviefn(" New LU file is", closure::newLuFile);
}

/// Notes equations that make the system structurally singular, if the user wants to solve it all the same:
/// from now on others stand in their place.
void Simulation::alterEquations(const SolveReport& singular) {
  if (!options.solvesSingular) {
    say("\n %% LHS Matrix is structurally singular. If you would\n"
        "  like this program to attempt to solve modified\n"
        "  equations, put the statement\n   \"structurally singular solve modified equations = yes ;\"\n"
        "  into your Command file and run again.");
    ovmanref::manreftt("ovd3.15.2");
    fail(singular.failure);
  }
  singular_ = singular;
  say("\n Have modified the {} equations above and will now\n"
      "  attempt to solve the modified system.\n Hopefully the solution to this modified system will\n"
      "  assist you to find the cause of the singularity.",
      singular.idleRows.size());
  ovmanref::manreftt("ovd3.15.2");
}

/// The first step of another calculation or attempt.
SolutionParts Simulation::firstStepAgain() {
  const auto part = static_cast<float>(kgpf1.length / kgpf1.steps / start_->share);
  tellBacksolve();
  SolutionParts step = shortened(variables_, start_->step, part);
  putIntoVariables(variables_, step.front());
  std::vector<float> solution = start_->solution;
  for (float& change : solution) change *= part;
  compareSolution(kgpf1, solution, solverMemory_);
  return step;
}

/// The variables that condensation left out of the system, for each subtotal and at last for the whole shock,
/// which then stays in the variables' arrays for the updates.
SolutionParts Simulation::backsolve(Pass& pass) {
  const StageTimer timer(options.solving.reportTimes, "backsolve");
  tellBacksolve();
  SolutionParts parts = std::move(lastStep_);
  parts.resize(subtotalsNow().size() + 1);
  const bool echo = pass.echo;
  for (std::size_t part = parts.size(); part-- > 0;) {
    pass.echo = echo && part == 0;
    system_.putIntoVariables(static_cast<int>(part));
    runAll(model().backsolves, pass);
    kgcmpv(variables_, parts[part]);
  }
  pass.echo = echo;
  return parts;
}

void Simulation::update(Pass& pass) {
  const StageTimer timer(options.solving.reportTimes, "update");
  say("\n (Beginning the update after pass {} of this {}-pass calculation.)", kgpf1.pass, kgpf1.passes);
  tellSubinterval("Subinterval");
  const bool isEuler = kgpf1.pass == 1 || kgpf1.approximateRun || options.method == Method::Euler;
  pass.combination = isEuler                    ? Combination::Euler
                     : kgpf1.pass > kgpf1.steps ? Combination::GraggEnd
                                                : Combination::Midpoint;
  runAll(model().updates, pass);
}

PassShocks Simulation::shocksOfStep(const ShockShare& share) {
  PassShocks shocks = shocksOf(share);
  if (options.newton.on && options.newton.inShocks) return withCorrection(std::move(shocks));
  return shocks;
}

PassShocks Simulation::shocksOf(const ShockShare& share) {
  const std::vector<float> shocks = kgpshk(share);
  PassShocks parts = system_.takeBackShocks();
  const std::span<const Subtotal> subtotals = subtotalsNow();
  parts.resize(subtotals.size() + 1);
  for (std::vector<float>& part : parts) part.assign(rxinc1::totcol, 0);
  for (std::size_t i = 0; i < shocks.size(); ++i) {
    const Shock& shock = closure::shocks[i];
    const int column = rxinc1::colbf(shock.variable) + shock.component - 1;
    parts.front()[column] = shocks[i];
    for (std::size_t s = 0; s < subtotals.size(); ++s) {
      if (subtotals[s].components.has(shock.variable, shock.component)) parts[s + 1][column] = shocks[i];
    }
  }
  return parts;
}
