// The three loops of a simulation and the stages of a pass.

#include "driver/simulation.h"

#include <algorithm>

#include "closure/closure.h"
#include "closure/environment_file.h"
#include "closure/shocks.h"
#include "dataio/coefficient_files.h"
#include "dataio/data_files.h"
#include "dataio/data_versions.h"
#include "dialogue/dialogue.h"
#include "driver/run_position.h"
#include "eqsystem/condensation_file.h"
#include "eqsystem/equations_file.h"
#include "eqsystem/sizes.h"
#include "extra/extra_statements.h"
#include "manual/references.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "results/shock_check.h"
#include "setup/command_file.h"
#include "setup/pass_plan.h"
#include "solve/lu_file.h"
#include "statements/storage.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"

namespace {

/// Tells how long a stage took, if the user wants to know.
class StageTimer {
 public:
  StageTimer(bool reports, std::string stage) : reports_(reports), stage_(std::move(stage)) {}
  ~StageTimer() {
    if (!reports_ || std::uncaught_exceptions() > 0) return;
    say("[CPU for {} is {} seconds.]", stage_, ovcpu() - cpu_);
    ovrelaps(filled("Elapsed time for {} is:", stage_), start_);
  }

 private:
  bool reports_;
  std::string stage_;
  float cpu_ = ovcpu();
  Moment start_ = now();
};

void runAll(std::span<const Driver> drivers, Pass& pass) {
  for (const Driver driver : drivers) driver(pass);
}

}  // namespace

Simulation::Simulation(Options& options, const RunFiles& files)
    : options_(options), files_(files), subintervals_(options, files.progress) {
  if (!options.simulation) return;
  if (!files.solution.empty()) {
    solutionFile_.emplace(files.solution);
    coefficientFiles.timeStamp = solutionFile_->created();
  }
  if (!files.accuracy.empty()) accuracyFile_.emplace(files.accuracy, calculations(), options.method);
}

void Simulation::run() {
  preliminaryPass();
  kgpf1.calculations = static_cast<int>(options_.steps.size());
  if (!options_.simulation || options_.closureAnalysis != ClosureAnalysis::None) return readAndWrite();
  while (subintervals_.next()) solveSubinterval();
  if (options_.finalUpdates) writeUpdatedFiles(method());
  writeResults();
  if (complementarities_ && !isAltered()) complementarities_->finish(currentData());
  if (newtonVariable_ > 0) tellFinalErrors();
  runReports();
}

/// Runs the statements that sets and subsets depend on, and gives every array its room.
void Simulation::preliminaryPass() {
  say("\n --->  Beginning the preliminary pass (aimed at sets and subsets).");
  kgpf1 = {};
  kgpf1.preliminary = true;
  rxinc1::smnd.assign(rxinc1::numvc, 'y');
  if (startsFromEquations()) {
    startFromValues(files_.oldValues);
  } else {
    Pass pass = nextPass();
    kgrftd(kgpf1);
    formulas(pass);
    kgcdf();
  }
  kgpf1.preliminary = false;
  kgpreq();
  if (options_.simulation) kgapr2();
  if (!files_.condensation.empty()) kgcnsi(files_.condensation);
  ssalvc();
  ssaluc();
  variables_ = resultVariables();
}

/// All that a run does without solving anything.
void Simulation::readAndWrite() {
  kgpf1.subinterval = kgpf1.calculation = kgpf1.pass = 1;
  say("\n --->  Beginning the reads, formulas (etc).");
  Pass pass = nextPass();
  workOutCoefficients(pass);
  if (options_.closureAnalysis != ClosureAnalysis::None) showClosure();
  if (!files_.equations.empty()) equations(pass, {});
}

/// Writes the closure to the Solution file. The run then fails, so that nobody takes the zeros there for
/// results.
void Simulation::showClosure() {
  const std::string_view kind =
      options_.closureAnalysis == ClosureAnalysis::Alone ? "analyse-closure" : "policy-closure-analyse";
  say(" [This is \"simulation = {} ;\" run so skipping submatrices.]", kind);
  if (!files_.earlierClosure.empty()) showChangesAsShocks(files_.earlierClosure);
  const Solution nothing(static_cast<std::size_t>(componentsOf(variables_)));
  solutionFile_->write({.variables = variables_,
                        .method = method(),
                        .description = description_,
                        .retained = wanted_.retained,
                        .whole = nothing,
                        .onlyClosure = true});
  finishNewFiles();
  say("\n %% Have now completed the \"simulation = {} ;\" case.", kind);
  say("\n  Are about to end with a fatal error.");
  say("\n  You should be able to load the SL4 and SLC files into Probelyn.\n Good luck with sorting out your "
      "closure problem!");
  fail("E-Solution contains closure and zero endogenous values");
}

/// Applies the part of the shock that belongs to the current subinterval. What comes out counts if it is
/// accurate enough; otherwise the subinterval will be done again.
void Simulation::solveSubinterval() {
  const StageTimer timer(options_.solving.reportTimes && kgpf1.subintervals > 1,
                         filled("subinterval number {}", kgpf1.subinterval));
  const int inaccurateBefore = inaccurateEquations_;
  attempt_ = {};
  made_.clear();
  madeData_.clear();
  if (findsStates()) attempt_.finished = approximateRun();
  for (kgpf1.calculation = static_cast<int>(made_.size()) + 1;
       attempt_.finished && kgpf1.calculation <= kgpf1.calculations; ++kgpf1.calculation) {
    const bool isServed = kgpf1.calculation > kgpf1.calculations - options_.servants;
    std::optional<FinishedCalculation> finished =
        isServed ? servants_.collect(kgpf1.calculation) : solveCalculation();
    attempt_.finished = finished && !subintervals_.isBrokenOff();
    if (attempt_.finished) keep(std::move(*finished));
  }
  servants_.stop();
  SolutionParts reached;
  if (attempt_.finished) reached = extrapolate();
  const Verdict verdict = subintervals_.kgacok(attempt_);
  if (verdict == Verdict::Redo) {
    if (accuracyFile_) accuracyFile_->redoSubinterval(subintervals_.length());
    return;
  }
  accuracy_->kgcrmv();
  if (verdict == Verdict::Stop) fail("E-Insufficient accuracy");
  results_ = std::move(reached);
  start_.reset();
  inaccurateInAccepted_ += inaccurateEquations_ - inaccurateBefore;
}

/// Finds where the calculations of a subinterval point to: the results up to its end, and its new data.
SolutionParts Simulation::extrapolate() {
  const bool isNeeded = made_.size() > 1;
  const StageTimer timer(options_.solving.reportTimes && isNeeded, "extrapolation");
  if (isNeeded) say("\n ---> Beginning the extrapolation.");
  SolutionParts reached = accuracy_->kgpext(made_, results_);
  const ExtrapolatedData updated = kgudex(calculations(), madeData_);
  useData(updated.data);
  if (kgpf1.accurateRun) finishAccurateRun(reached, updated.data);
  attempt_.data = updated.accuracy.figures;
  attempt_.solution = accuracy_->figures();
  if (subintervals_.isBrokenOff()) attempt_.finished = false;
  if (!attempt_.finished || !goesOn(updated.inRange, Tested::Extrapolated)) return {};
  accuracy_->judgeSubinterval(updated.accuracy);
  kgcshs(variables_, reached.front(), {0, kgpf1.done + kgpf1.length});
  return reached;
}

/// One multi-step calculation of the subinterval. Nothing if it can't be finished with a subinterval of this
/// length.
std::optional<FinishedCalculation> Simulation::solveCalculation() {
  kgpf1.steps = options_.steps[static_cast<std::size_t>(kgpf1.calculation - 1)];
  const StageTimer timer(options_.solving.reportTimes,
                         filled("all of this {}-step calculation", kgpf1.steps));
  Calculation calculation(variables_, options_.method, kgpf1.steps);
  kgpf1.passes = calculation.passes();
  if (start_) useData(start_->data);
  for (kgpf1.pass = 1; kgpf1.pass <= kgpf1.passes; ++kgpf1.pass) {
    if (kgpf1.pass > 1) takeUpdatedData();
    if (!servants_.check() || !solvePass(calculation)) return {};
  }
  return FinishedCalculation{calculation.results(), updatedData(), attempt_.inRange};
}

void Simulation::keep(FinishedCalculation calculation) {
  attempt_.inRange &= calculation.inRange;
  kgcshs(variables_, calculation.results.front(), {kgpf1.done, kgpf1.length});
  made_.push_back(std::move(calculation.results));
  madeData_.push_back(std::move(calculation.data));
  if (options_.sup == 'n') return;
  useData(madeData_.back());
  writeUpdatedFiles(method(), kgpf1.calculation);
}

/// After the first solution all is known that the other calculations of the subinterval start from.
void Simulation::startServants() {
  for (int k = kgpf1.calculations - options_.servants + 1; k <= kgpf1.calculations; ++k) {
    servants_.start(k, [this, k] {
      kgpf1.calculation = k;
      return solveCalculation();
    });
  }
}

/// One pass. False if the calculation can't go on.
bool Simulation::solvePass(Calculation& calculation) {
  if (kgpf1.subintervals == 1) {
    say("\n --->  Beginning pass number {} of {}-pass calculation.", kgpf1.pass, kgpf1.passes);
  } else {
    say("\n --->  Beginning pass number {} of {}-pass calculation, subinterval {}.", kgpf1.pass, kgpf1.passes,
        kgpf1.subinterval);
  }
  Pass pass = nextPass();
  workOutCoefficients(pass);
  if (rxcomp::numcp > 0) noteStates();
  const std::optional<SolutionParts> step =
      start_ && kgpf1.pass == 1 ? firstStepAgain() : solve(pass, shocksOfPass());
  if (!step) return false;
  if (!start_) start_ = {currentData(), kgpf1.length / kgpf1.steps, *step, system_.solution()};
  if (kgpf1.calculation == 1 && kgpf1.pass == 1) startServants();
  accuracy_->kgsmv(step->front());
  calculation.kgcbsl(*step);
  update(pass);
  if (!goesOn(areInRange(Tested::Updated), Tested::Updated)) return false;
  return !options_.newton.on || correct(calculation);
}

/// Whether the attempt goes on when values may have left their ranges.
bool Simulation::goesOn(bool inRange, Tested which) {
  if (inRange) return true;
  attempt_.inRange = false;
  attempt_.finished = goesOnOutOfRange(which);
  return attempt_.finished;
}

/// The statements of a pass that lead to its equations. The first pass may take their results from an earlier
/// run.
void Simulation::workOutCoefficients(Pass& pass) {
  if (newtonVariable_ > 0) rxinc1::smnd(newtonVariable_) = 'y';
  if (kgpf1.isFirstPass() && startsFromEquations()) {
    chooseEnvironment();
    gatherShocks();
  } else {
    kgrftd(kgpf1);
    formulas(pass);
  }
  kgcdf();
  kgwacv();
  if (kgpf1.isFirstPass() && !areInRange(Tested::Initial)) goesOnOutOfRange(Tested::Initial);
  if (newtonVariable_ > 0 && options_.simulation) tellErrors(pass);
}

/// Sets, reads, formulas, writes and displays, in model order. On the first pass closure and shocks are set
/// as soon as what they need is known.
void Simulation::formulas(Pass& pass) {
  const StageTimer timer(options_.solving.reportTimes && !pass.preliminary, "reads, formulas etc");
  rxinc1::zdzval = rxinc1::ndzval = 0;
  const std::span<const Driver> drivers = model().formulas;
  std::size_t done = 0;
  const auto runUntil = [&](int mark) {
    runAll(drivers.subspan(done, static_cast<std::size_t>(mark) - done), pass);
    done = static_cast<std::size_t>(mark);
  };
  const bool choosesClosure = kgpf1.isFirstPass() && (options_.simulation || kgclos());
  const bool waits = extraFilesForSimulation();
  if (choosesClosure && !waits) {
    runUntil(model().closureAfter);
    chooseEnvironment();
    if (options_.simulation && !shocksNeedCoefficients()) gatherShocks();
    runUntil(model().shocksAfter);
    if (options_.simulation && shocksNeedCoefficients()) gatherShocks();
  }
  runUntil(static_cast<int>(drivers.size()));
  kgdeac(pass);
  if (choosesClosure && waits) {
    kgcdf();
    chooseEnvironment();
    if (options_.simulation) gatherShocks();
  }
}

void Simulation::chooseEnvironment() {
  const auto choose = [] { withAnswers(askClosure, kgen); };
  if (options_.closureAnalysis == ClosureAnalysis::Alone) {  // a closure that is wrong is shown too
    const std::string failure = failureOf(choose);
    if (failure.empty()) return;
    if (closure::exogenous.variables().empty()) fail(failure);
    return say(
        "\n %% Since you have \"simulation = analyse-closure ;\" in your Command file,\n   will ignore the "
        "above errors and "
        "continue to write\n out SLC and Solution files you can load into Probelyn.");
  }
  choose();
  system_.setClosure(closure::exogenous);
}

void Simulation::gatherShocks() {
  withAnswers(askShocks, [this] {
    kgshk();
    refuseImpossibleShocks(options_.steps, options_.subintervals, options_.method);
  });
  subtotals_ = uxuist();
  withAnswers(askResults, [this] { wanted_ = kgssim(kgpf1.calculations); });
  withAnswers(askDescription, [this] { description_ = uxvdcf(method()); });
  writeCommandFile();
  accuracy_.emplace(
      variables_, AccuracyPlan{calculations(), wanted_.followed, accuracyFile_ ? &*accuracyFile_ : nullptr});
}

void Simulation::deliver(Pass& pass, EquationSystem& system) {
  pass.system = &system;
  runAll(model().equations, pass);
  pass.system = nullptr;
}

/// Fills the linear system of the pass. That of the first pass may be kept, or be that of an earlier run.
void Simulation::equations(Pass& pass, PassShocks shocks) {
  WholeMatrix whole;
  const bool keeps = kgpf1.isFirstPass() && !files_.equations.empty();
  const bool takes = kgpf1.isFirstPass() && startsFromEquations();
  if (keeps) {
    deliver(pass, whole);
    kgoreq(files_.equations, whole);
  }
  if (!options_.simulation) return;
  system_.begin(std::move(shocks));
  if (takes) whole = rdeq4(files_.oldEquations);
  if (keeps || takes) {
    system_.take(whole);
  } else {
    deliver(pass, system_);
  }
}

/// Solves the equations of the pass. Nothing if that is impossible, but may be possible in a shorter
/// subinterval.
std::optional<SolutionParts> Simulation::solve(Pass& pass, PassShocks shocks) {
  if (kgpf1.isFirstPass()) levels_ = kgorlv(variables_);
  {
    const StageTimer timer(options_.solving.reportTimes, "equations");
    equations(pass, std::move(shocks));
  }
  {
    const StageTimer timer(options_.solving.reportTimes, "simulation");
    if (kgpf1.isFirstPass()) takeOldPivots();
    SolveReport report = solveSystem();
    if (report.singular && kgpf1.approximateRun) complementarities_->tellStates(currentData());
    if (!report.idleRows.empty() && kgpf1.isFirstPass()) {
      alterEquations(report);
      report = solveSystem();
    }
    inaccurateEquations_ += report.inaccurate;
    if (report.singular) {
      if (!options_.automatic.on || kgpf1.pass == 1) fail(report.failure);
      say("\n (Will redo this subinterval to try to avoid this singularity.)\n");
      return {};
    }
    if (kgpf1.isFirstPass()) saveLuFile();
  }
  SolutionParts step = backsolve(pass);
  if (options_.newton.on) forgetCorrection(step);
  return step;
}

SolveReport Simulation::solveSystem() {
  return kgsim(system_.left(), system_.right(), options_.solving, position(), system_.names(), solverMemory_);
}

/// The first pass can start with the pivots of an earlier run.
void Simulation::takeOldPivots() {
  if (closure::oldLuFile.empty()) return;
  const har::Unnoticed quiet;
  har::Reader file(closure::oldLuFile);
  solverMemory_ = uxrlu(file, system_.left(), options_.solving);
}

/// Keeps the closure and the pivots of the first pass for later runs, unless its equations had to be altered.
void Simulation::saveLuFile() const {
  if (closure::newLuFile.empty() || !alterations_.equations.empty()) return;
  {
    const har::Unnoticed quiet;
    har::Writer file(closure::newLuFile);
    writeClosure(file, "LU file", closure::exogenous);
    uxwlu(file, solverMemory_, options_.solving);
    file.close();
  }
  oviefn(" New LU file is", closure::newLuFile);
}

/// Replaces equations that make the system structurally singular, if the user wants that. The results can
/// only help to find out what is wrong, so one step for the whole shock will do.
void Simulation::alterEquations(const SolveReport& singular) {
  if (!options_.solvesSingular) {
    say("\n %% LHS Matrix is structurally singular. If you would\n  like this program to attempt to solve "
        "modified\n  equations, put the statement\n   \"structurally singular solve modified equations = yes "
        ";\"\n"
        "  into your Command file and run again.");
    ovmanref::manreftt("ovd3.15.2");
    fail(singular.failure);
  }
  for (const int row : singular.idleRows) alterations_.equations.push_back(system_.names().equation(row));
  for (const int column : singular.idleColumns)
    alterations_.variables.push_back(system_.names().variable(column));
  system_.kgsing(singular.idleRows, singular.idleColumns);
  system_.enlargeShocks(kgpf1.steps / kgpf1.length);

  options_.method = Method::Euler;
  options_.steps = {1};
  options_.subintervals = 1;
  options_.servants = 0;
  options_.automatic.on = false;
  subintervals_ = Subintervals(options_, {});
  kgpf1.steps = kgpf1.passes = kgpf1.calculations = kgpf1.subintervals = 1;
  kgpf1.length = 1;
  say("\n Have modified the {} equations above and will now\n  attempt to solve the modified system.\n "
      "Hopefully the "
      "solution to this modified system will\n  assist you to find the cause of the singularity.",
      singular.idleRows.size());
  ovmanref::manreftt("ovd3.15.2");
}

/// The first step of another calculation or attempt.
SolutionParts Simulation::firstStepAgain() {
  const auto part = static_cast<float>(kgpf1.length / kgpf1.steps / start_->share);
  const auto shorten = [part](std::vector<float>& changes) {
    for (float& change : changes) change *= part;
  };
  SolutionParts step = start_->step;
  std::ranges::for_each(step, shorten);
  putIntoVariables(variables_, step.front());
  std::vector<float> solution = start_->solution;
  shorten(solution);
  compareSolution(solution, position(), solverMemory_);
  return step;
}

/// The variables that condensation left out of the system, for each subtotal and at last for the whole shock,
/// which then stays in the variables' arrays for the updates.
SolutionParts Simulation::backsolve(Pass& pass) {
  const StageTimer timer(options_.solving.reportTimes, "backsolve");
  say("\n (Beginning the backsolve after pass {} of this {}-pass calculation.)", kgpf1.pass, kgpf1.passes);
  SolutionParts parts(subtotals_.size() + 1);
  const bool echo = pass.echo;
  for (std::size_t part = parts.size(); part-- > 0;) {
    pass.echo = echo && part == 0;
    system_.putIntoVariables(static_cast<int>(part));
    runAll(model().backsolves, pass);
    parts[part] = kgcmpv(variables_);
  }
  pass.echo = echo;
  return parts;
}

void Simulation::update(Pass& pass) {
  const StageTimer timer(options_.solving.reportTimes, "update");
  say("\n (Beginning the update after pass {} of this {}-pass calculation.)", kgpf1.pass, kgpf1.passes);
  const bool isEuler = kgpf1.pass == 1 || kgpf1.approximateRun || options_.method == Method::Euler;
  pass.combination = isEuler                    ? Combination::Euler
                     : kgpf1.pass > kgpf1.steps ? Combination::GraggEnd
                                                : Combination::Midpoint;
  runAll(model().updates, pass);
}

PassShocks Simulation::shocksOfPass() const {
  PassShocks shocks = shocksOf({kgpf1.done, kgpf1.length, kgpf1.pass, kgpf1.steps});
  return options_.newton.on && options_.newton.inShocks ? withCorrection(std::move(shocks)) : shocks;
}

PassShocks Simulation::shocksOf(const ShockShare& share) const {
  const std::vector<float> shocks = kgpshk(share);
  PassShocks parts(subtotals_.size() + 1, std::vector<float>(static_cast<std::size_t>(rxinc1::totcol)));
  for (std::size_t i = 0; i < shocks.size(); ++i) {
    const Shock& shock = closure::shocks[i];
    const auto column = static_cast<std::size_t>(rxinc1::colbf(shock.variable) + shock.component - 1);
    parts.front()[column] = shocks[i];
    for (std::size_t s = 0; s < subtotals_.size(); ++s) {
      if (subtotals_[s].components.has(shock.variable, shock.component)) parts[s + 1][column] = shocks[i];
    }
  }
  return parts;
}

SimulationMethod Simulation::method() const {
  const char* const names[] = {"euler", "midpt", "gragg"};
  return {names[static_cast<int>(options_.method)], options_.steps};
}

extrapolation::Calculations Simulation::calculations() const {
  extrapolation::Calculations calculations;
  std::ranges::copy(options_.steps, calculations.steps.begin());
  calculations.count = static_cast<int>(options_.steps.size());
  calculations.euler = options_.method == Method::Euler;
  calculations.requiredFigures = options_.requiredFigures;
  return calculations;
}

SolvePosition Simulation::position() const {
  SolvePosition position;
  position.pass = kgpf1.pass + kgpf1.correction;
  position.passes = kgpf1.passes;
  position.calculation = kgpf1.calculation;
  position.subinterval = kgpf1.subinterval;
  position.subintervals = kgpf1.subintervals;
  position.subtotals = static_cast<int>(subtotals_.size());
  position.firstSubinterval = kgpf1.subinterval == 1;
  position.newton = kgpf1.correction > 0;
  position.eulerSteps = kgpf1.pass;
  position.complementarityRun = kgpf1.approximateRun || kgpf1.accurateRun;
  position.compareSizes = !kgpf1.approximateRun;
  position.automaticAccuracy = options_.automatic.on;
  position.share = kgpf1.length;
  position.completed = kgpf1.done;
  return position;
}

Pass Simulation::nextPass() const {
  Pass pass;
  pass.preliminary = kgpf1.preliminary;
  pass.postSimulation = kgpf1.postSimulation;
  pass.first = kgpf1.isFirstPass();
  const bool isNew = pass.preliminary || pass.first || pass.postSimulation > 0;
  pass.echo = options_.echo == ' ' ? isNew : options_.echo == 'y';
  pass.keepZeros = kgpf1.pass == 1 ? options_.keepZerosStep1 : options_.keepZerosLater;
  return pass;
}

void Simulation::writeResults() {
  takeExactShocks(variables_, results_.front());
  if (kgpf1.subintervals > 1) accuracy_->kgwoas();
  if (options_.levelsResults) kgfnlv(variables_, results_.front(), levels_);
  if (accuracyFile_) accuracyFile_->close();
  if (!solutionFile_) return;
  std::vector<PartialResult> parts = subtotalResults(subtotals_, results_);
  for (std::size_t k = options_.ssl == 'a' ? 0 : made_.size() - 1; options_.ssl != 'n' && k < made_.size();
       ++k) {
    parts.push_back(calculationResult(options_.steps[k], made_[k].front()));
  }
  solutionFile_->write({.variables = variables_,
                        .method = method(),
                        .description = description_,
                        .retained = wanted_.retained,
                        .whole = results_.front(),
                        .parts = parts,
                        .levels = options_.levelsResults ? &levels_ : nullptr,
                        .pivotThreshold = options_.solving.threshold,
                        .alterations = alterations_});
}

/// The reports of the model, from the updated data and the results of the whole simulation. The first pass
/// also finds what a UDC file holds.
void Simulation::runReports() {
  const int passes = options_.postSimulation && hasReports() ? 3 : coefficientFiles.udc.empty() ? 0 : 1;
  if (passes == 0) return;
  constexpr std::string_view tasks[] = {
      "\n [On this pass, do all reads and formulas, starting from the updated data.\n"
      "  This finds the post-simulation values of all Coefficients.]\n",
      "\n [On this pass, do all sets, subsets and mappings\n  defined in the PostSim part of the KMD "
      "file.]\n",
      "\n [On this pass, carry out all actions (reads, formulas, writes etc)\n"
      "  in the PostSim part of the KMD file.]\n"};
  say("\n ---> Starting the Post-sim Job");
  putIntoVariables(variables_, results_.front());
  for (int pass = 1; pass <= passes; ++pass) {
    messages::write(tasks[pass - 1], {});
    kgpf1.postSimulation = kgpf1.pass = pass;
    Pass reports = nextPass();
    kgrftd(kgpf1);
    formulas(reports);
    kgcdf();
    kgwacv();
  }
  kgpf1.postSimulation = 0;
  say("\n [Finished the Post-sim Job.]\n");
}

void Simulation::tellWarnings() const {
  if (accuracy_) accuracy_->kgwmve();
  kgerwa();
  if (!options_.simulation) return;
  if (complementarities_) complementarities_->refuseProblems();
  refuseLowAccuracy();
  if (isAltered()) {
    say("\n %% LHS Matrix was structurally singular and have\n   modified one or more equations in order to "
        "solve "
        "the model.");
    ovmanref::manreftt("ovd3.15.2");
    say("  Check the LOG file to see the details.\n  Keep this in mind when looking at the simulation\n   "
        "results "
        "and updated data.\n");
    fail("E-LHS Structurally Singular");
  }
  if (options_.solving.warn) uxrens(inaccurateEquations_, inaccurateInAccepted_);
  reportShockCheck();
}
