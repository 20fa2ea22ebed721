// The three loops of a simulation.

#include "driver/simulation.h"

#include <algorithm>

#include "closure/closure.h"
#include "closure/shock_shares.h"
#include "dataio/coefficient_files.h"
#include "dataio/data_files.h"
#include "dataio/data_versions.h"
#include "driver/stage_timer.h"
#include "eqsystem/condensation_file.h"
#include "eqsystem/equations_file.h"
#include "eqsystem/sizes.h"
#include "multistep/pass_results.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "results/shock_check.h"
#include "solve/store_report.h"
#include "statements/storage.h"
#include "support/debug_switches.h"
#include "support/early_checks.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"

using setup::options;

Simulation::Simulation(const RunFiles& files) : files_(files), subintervals_(files.progress) {
  if (!options.simulation) return;
  if (!files.solution.empty()) {
    solutionFile_.emplace(files.solution);
    coefficientFiles.timeStamp = solutionFile_->created();
  }
  if (!files.accuracy.empty()) accuracyFile_.emplace(files.accuracy, extrapolation::calculationsOf(options));
}

void Simulation::run() {
  preliminaryPass();
  kgpf1.calculations = static_cast<int>(options.steps.size());
  if (!options.simulation || options.closureAnalysis != ClosureAnalysis::None) return readAndWrite();
  while (subintervals_.next()) solveSubinterval();
  writeResults();
  if (options.finalUpdates) writeUpdates();
  if (complementarities_ && !isAltered()) complementarities_->finish(currentData());
  if (newtonVariable_ > 0) tellFinalErrors();
  runReports();
}

/// Runs the statements that sets and subsets depend on, and gives every array its room.
void Simulation::preliminaryPass() {
  say("\n --->  Beginning the preliminary pass (aimed at sets and subsets).");
  kgpf1 = {};
  kgpf1.kind = PassKind::Sets;
  rxinc1::smnd.assign(rxinc1::numvc(), true);
  if (startsFromEquations()) {
    startFromValues(files_.oldValues);
  } else {
    Pass pass = nextPass();
    formulas(pass);
  }
  kgpf1.kind = PassKind::Simulation;
  kgpreq();
  if (rxinc1::numeq() > 0 || kgclos()) kgapr2();
  if (!files_.condensation.empty()) kgcnsi(files_.condensation);
  ssalvc();
  ssaluc();
  variables_ = resultVariables();
  runEarlyChecks();
  kgtmem(MemoryReport::Estimate, storeUse(solverMemory_));
}

/// All that a run does without solving anything.
void Simulation::readAndWrite() {
  kgpf1.subinterval = kgpf1.calculation = kgpf1.pass = 1;
  say("\n --->  Beginning the reads, formulas (etc).");
  Pass pass = nextPass();
  workOutCoefficients(pass);
  if (keepsEquations()) keepEquations(pass);
  if (options.closureAnalysis != ClosureAnalysis::None) showClosure();
}

/// Applies the part of the shock that belongs to the current subinterval. What comes out counts if it is
/// accurate enough; otherwise the subinterval will be done again.
void Simulation::solveSubinterval() {
  subintervalStart_ = now();
  const StageTimer timer(options.solving.reportTimes && (kgpf1.subintervals > 1 || options.automatic.on),
                         filled("subinterval number {}", kgpf1.subinterval));
  const int inaccurateBefore = inaccurateEquations_;
  say("KGRXEI1. Reset NWENSStartThisSubint to {}", inaccurateBefore);
  doCalculations();
  if (isAltered() && !attempt_.finished) return takeOneStep();
  SolutionParts reached;
  if (attempt_.finished) reached = extrapolate();
  const Decision decision = subintervals_.kgacok(attempt_);
  if (decision == Decision::Redo) {
    if (accuracyFile_) accuracyFile_->redoSubinterval(subintervals_.length());
    if (start_ && debugs("new first step")) {
      useData(start_->data);
      start_.reset();
    }
    return;
  }
  accuracy_->kgcrmv();
  if (decision == Decision::Stop) fail("E-Insufficient accuracy");
  results_ = std::move(reached);
  start_.reset();
  inaccurateInAccepted_ += inaccurateEquations_ - inaccurateBefore;
  if (options.automatic.on) say("KGRXEI1. Updated NWENSAllOKSubint to {}", inaccurateInAccepted_);
}

/// The multi-step calculations of the subinterval, as far as the attempt gets. Servants do the last ones.
void Simulation::doCalculations() {
  attempt_ = {};
  made_.clear();
  madeData_.clear();
  if (findsStates()) attempt_.finished = approximateRun();
  for (kgpf1.calculation = static_cast<int>(made_.size()) + 1;
       attempt_.finished && kgpf1.calculation <= kgpf1.calculations; ++kgpf1.calculation) {
    const bool isServed = kgpf1.calculation > kgpf1.calculations - options.servants;
    std::optional<FinishedCalculation> finished =
        isServed ? servants_.collect(kgpf1.calculation) : solveCalculation();
    attempt_.finished = finished && !subintervals_.isBrokenOff();
    if (attempt_.finished) keep(std::move(*finished));
  }
  servants_.stop();
}

/// Altered equations are solved in one step for the whole shock: their results can only help to find out what
/// is wrong.
void Simulation::takeOneStep() {
  options.method = Method::Euler;
  options.steps = {1};
  options.subintervals = 1;
  options.servants = 0;
  options.automatic.on = false;
  kgpf1.calculations = 1;
  subintervals_.beginAgain();
}

/// Finds where the calculations of a subinterval point to: the results up to its end, and its new data.
SolutionParts Simulation::extrapolate() {
  const bool isNeeded = made_.size() > 1;
  const StageTimer timer(options.solving.reportTimes && isNeeded, "extrapolation");
  if (isNeeded) say("\n ---> Beginning the extrapolation.");
  SolutionParts reached = accuracy_->kgpext(made_, results_);
  const ExtrapolatedData updated = kgudex(extrapolation::calculationsOf(options), madeData_);
  useData(updated.data);
  if (kgpf1.accurateRun) finishAccurateRun(reached, updated.data);
  attempt_.data = updated.accuracy.figures;
  attempt_.solution = accuracy_->figures();
  if (subintervals_.isBrokenOff()) attempt_.finished = false;
  if (!attempt_.finished) return {};
  if (!updated.inRange && !goesOnAnyway(Tested::Extrapolated)) return {};
  accuracy_->judgeSubinterval(updated.accuracy);
  kgcshs(variables_, reached.front(), {0, kgpf1.done + kgpf1.length});
  return reached;
}

/// One multi-step calculation of the subinterval. Nothing if it can't be finished with a subinterval of this
/// length.
std::optional<FinishedCalculation> Simulation::solveCalculation() {
  kgpf1.steps = options.steps[kgpf1.calculation - 1];
  const StageTimer timer(options.solving.reportTimes, filled("all of this {}-step calculation", kgpf1.steps),
                         filled("all this {}-step calculation", kgpf1.steps));
  Calculation calculation(variables_, options.method, kgpf1.steps);
  kgpf1.passes = calculation.passes();
  if (start_) useData(start_->data);
  for (kgpf1.pass = 1; kgpf1.pass <= kgpf1.passes; ++kgpf1.pass) {
    if (kgpf1.pass > 1) takeUpdatedData();
    if (!servants_.check() || !solvePass(calculation)) return {};
  }
  // The first calculation tells: what only others miss is chance. A subinterval that can't be shorter is
  // asked only at the end of the simulation: before it a mere bend looks the same.
  const bool isAsked =
      kgpf1.calculation == 1 && (kgpf1.reachesEnd() || kgpf1.length > options.automatic.shortest);
  if (const int lost = isAsked ? calculation.variableWithoutEnd() : 0; lost > 0) {
    say("\n %% The equations have no solution where this calculation ends, or hardly one:\n"
        "  rounding decides how large {} is there. A smaller shock may have one.",
        rxinc1::vcnam(lost));
    if (!options.automatic.on) fail("E-No solution at the end");
    return {};
  }
  if (!isServant_) {
    ovrelaps(filled("Elapsed time {} after-first-LU-decomp part of this {}-pass calculation is:",
                    options.servants > 0 ? "for master to do" : "to do", kgpf1.passes),
             firstSolved_);
  }
  return FinishedCalculation{calculation.results(), updatedData(), attempt_.inRange};
}

void Simulation::keep(FinishedCalculation calculation) {
  if (rxcomp::numcp() > 0) say("Calling KGUCM567");
  attempt_.inRange &= calculation.inRange;
  kgcshs(variables_, calculation.results.front(), {kgpf1.done, kgpf1.length});
  made_.push_back(std::move(calculation.results));
  madeData_.push_back(std::move(calculation.data));
  if (debugs("reached coefficients") && !coefficientFiles.udc.empty()) findReachedCoefficients();
  if (options.sup == Kept::None) return;
  useData(madeData_.back());
  writeUpdates(kgpf1.calculation);
}

/// Writes the updated data, or those of a single calculation. All else is worth having although they can't be
/// written: the run goes on, and fails at its end.
void Simulation::writeUpdates(int calculation) {
  keepFailureOf([&] { writeUpdatedFiles(method(), calculation); }, lostData_);
}

/// One more pass, from the data that a calculation ends with, finds what the coefficients are there.
void Simulation::findReachedCoefficients() {
  say("\n [Doing extra pass to get updated coefficient values\n   from this solution.]");
  useData(madeData_.back());
  kgpf1.pass = kgpf1.passes + 1;
  kgpf1.repeated = true;
  Pass pass = nextPass();
  formulas(pass);
  kgpf1.repeated = false;
  writeReachedCoefficients(kgpf1.calculation);
}

/// After the first solution all is known that the other calculations of the subinterval start from.
void Simulation::startServants() {
  for (int k = kgpf1.calculations - options.servants + 1; k <= kgpf1.calculations; ++k) {
    servants_.start(k, [this, k] {
      isServant_ = true;
      kgpf1.calculation = k;
      return solveCalculation();
    });
  }
}

void Simulation::tellPass() {
  if (kgpf1.subintervals == 1) {
    say("\n --->  Beginning pass number {} of {}-pass calculation.", kgpf1.pass, kgpf1.passes);
  } else {
    say("\n --->  Beginning pass number {} of {}-pass calculation, subinterval {}.", kgpf1.pass, kgpf1.passes,
        kgpf1.subinterval);
  }
  if (options.newton.on) say(" [This is actual Euler step number {}.]", kgpf1.pass);
}

/// One pass. False if the calculation can't go on.
bool Simulation::solvePass(Calculation& calculation) {
  tellPass();
  const StageTimer timer(options.solving.reportTimes, filled("step {}", kgpf1.pass));
  Pass pass = nextPass();
  // Steps that grow equally aren't smaller by as much as there are more of them.
  const bool isRepeated = start_ && kgpf1.pass == 1 && !stepsGrowEqually();
  kgpf1.repeated = isRepeated;
  workOutCoefficients(pass);
  kgpf1.repeated = false;
  if (rxcomp::numcp() > 0) noteStates();
  std::optional<SolutionParts> step =
      isRepeated ? firstStepAgain()
                 : solve(pass, shocksOfStep({kgpf1.done, kgpf1.length, kgpf1.pass, kgpf1.steps}));
  if (!step) return false;
  if (kgpf1.pass == 1) firstSolved_ = now();
  if (!start_) start_ = {currentData(), kgpf1.length / kgpf1.steps, *step, system_.solution()};
  if (kgpf1.calculation == 1 && kgpf1.pass == 1) startServants();
  accuracy_->kgsmv(step->front());
  addStep(calculation, *step);
  lastStep_ = std::move(*step);
  update(pass);
  if (!goesOn(Tested::Updated)) return false;
  return !options.newton.on || correct(calculation, kgpf1.pass == kgpf1.passes);
}

void Simulation::addStep(Calculation& calculation, const SolutionParts& step) {
  calculation.kgcbsl(step);
  // A servant would write what its master is about to write.
  if (accuracyFile_ && debugs("results of each pass") && !isServant_)
    kgesl(*accuracyFile_, variables_, wanted_.followed, step, calculation.results());
}

/// Tests values against their ranges. False when the attempt can't go on with them.
bool Simulation::goesOn(Tested values) {
  return areInRange(values) || goesOnAnyway(values);
}

/// The same where they have left them.
bool Simulation::goesOnAnyway(Tested values) {
  attempt_.inRange = false;
  return attempt_.finished = goesOnOutOfRange(values, subintervals_.isTakenAnyway());
}

SimulationMethod Simulation::method() const {
  return {options.method, options.steps};
}

Pass Simulation::nextPass() const {
  Pass pass;
  pass.kind = kgpf1.kind;
  pass.first = kgpf1.isFirstPass();
  const bool isNew = pass.first || pass.kind != PassKind::Simulation;
  const bool isWanted = options.simulation || pass.kind == PassKind::Sets || options.echo.value_or(true);
  pass.echo = options.echo.value_or(false) || (isNew && isWanted);
  pass.keepZeros = kgpf1.pass == 1 ? options.keepZerosStep1 : options.keepZerosLater;
  return pass;
}
