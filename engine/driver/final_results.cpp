// What a simulation leaves behind: the Solution file, the reports of the model, the last warnings.

#include "closure/closure.h"
#include "closure/shocks.h"
#include "dataio/coefficient_files.h"
#include "dataio/data_files.h"
#include "driver/simulation.h"
#include "registry/rxinc5.h"
#include "results/closure_analysis.h"
#include "results/impossible_changes.h"
#include "results/shock_check.h"
#include "solve/lu_file.h"
#include "solve/store_report.h"
#include "statements/storage.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/run_position.h"

using setup::options;

/// Writes the closure to the Solution file. The run then fails, so that nobody takes the zeros there for
/// results.
void Simulation::showClosure() {
  // Any setting other than Alone is told as the policy variant.
  const std::string_view kind =
      options.closureAnalysis == ClosureAnalysis::Alone ? "analyse-closure" : "policy-closure-analyse";
  say(" [This is \"simulation = {} ;\" run so skipping submatrices.]", kind);
  if (!files_.earlierClosure.empty()) showChangesAsShocks(files_.earlierClosure);
  // It has a place for each component, so the file gets its usual layout although nothing was
  // solved; onlyClosure marks the difference.
  const Solution nothing(componentsOf(variables_));
  solutionFile_->write({.variables = variables_,
                        .method = method(),
                        .description = description_,
                        .retained = wanted_.retained,
                        .whole = nothing,
                        .onlyClosure = true});
  // This has to come before the deliberate failure at the end, since the user is told to load
  // these files afterwards.
  finishNewFiles();
  say("\n %% Have now completed the \"simulation = {} ;\" case.", kind);
  say("\n  Are about to end with a fatal error.");
  say("\n  You should be able to load the SL4 and SLC files into Probelyn.\n"
      " Good luck with sorting out your closure problem!");
  fail("E-Solution contains closure and zero endogenous values");
}

/// All is solved: the results are written without what the solver holds.
void Simulation::giveSolverMemoryBack() {
  // Memory use is measured while the solver still holds its store; after the release below the
  // figure would no longer show the peak.
  kgtmem(MemoryReport::Now, storeUse(solverMemory_));
  say(" [This is probably the most memory that will be used in this run.]\n");
  solverMemory_.release();
  say("[Deallocated MMNZ memory before KGCMST call ({}).]", options.automatic.on ? "KGRXEND1" : "KGRXBS1");
}

// The order matters. Pivots are written while solverMemory_ still holds them, and the exact shocks
// are taken before the levels and the Solution file draw on the same results. results_ must not be
// empty here.
void Simulation::writeResults() {
  if (!files_.pivots.empty()) writePivots(files_.pivots, solverMemory_, options.solving.older);
  giveSolverMemoryBack();
  takeExactShocks(variables_, results_.front());
  if (kgpf1.subintervals > 1) accuracy_->kgwoas();
  if (options.levelsResults) kgfnlv(variables_, results_.front(), levels_);
  if (accuracyFile_) accuracyFile_->close();
  writeSolutionFile();
}

// May run twice: after the solution, and again from runReports() once the sets of the reports are
// known. Without a Solution file it does nothing.
void Simulation::writeSolutionFile() {
  if (!solutionFile_) return;
  std::vector<PartialResult> parts = subtotalResults(subtotals_, results_);
  if (options.ssl != Kept::None) {
    // Unless all calculations are kept, only the last one is added. With three in made_, All gives
    // k = 0, 1, 2 and any other choice just k = 2. If made_ is empty, the unsigned subtraction
    // wraps to a huge start and the loop body never runs. Each k must also be a valid index into
    // options.steps.
    for (std::size_t k = options.ssl == Kept::All ? 0 : made_.size() - 1; k < made_.size(); ++k)
      parts.push_back(calculationResult(options.steps[k], made_[k].front()));
  }
  solutionFile_->write({.variables = variables_,
                        .method = method(),
                        .description = description_,
                        .retained = wanted_.retained,
                        .whole = results_.front(),
                        .parts = parts,
                        .levels = options.levelsResults ? &levels_ : nullptr,
                        .pivotThreshold = options.solving.threshold,
                        .alterations = alterations()});
}

/// How users know the equations that were altered, and the variables that no longer change.
Alterations Simulation::alterations() const {
  // The idle rows and columns are positions in the linear system, so they are turned into names
  // through system_. When nothing was altered, both lists stay empty.
  const SystemNames names = system_.names();
  Alterations altered;
  for (const int row : singular_.idleRows) altered.equations.push_back(names.equation(row));
  for (const int column : singular_.idleColumns) altered.variables.push_back(names.variable(column));
  return altered;
}

/// The reports of the model, from the updated data and the results of the whole simulation. The first pass
/// also finds what a UDC file holds.
void Simulation::runReports() {
  const bool reports = options.postSimulation && rxinc5::hasReports();
  // A UDC file alone is reason enough to go on, even if the model has no reports or they are
  // switched off.
  if (!reports && coefficientFiles.udc.empty()) return;
  // The order counts: the updated data must be known before the sets of the reports, and those
  // sets before the reports that use them.
  constexpr std::pair<PassKind, std::string_view> passes[] = {
      {PassKind::UpdatedData,
       "\n [On this pass, do all reads and formulas, starting from the updated data.\n"
       "  This finds the post-simulation values of all Coefficients.]\n"},
      {PassKind::ReportSets,
       "\n [On this pass, do all sets, subsets and mappings\n"
       "  defined in the PostSim part of the KMD file.]\n"},
      {PassKind::Reports,
       "\n [On this pass, carry out all actions (reads, formulas, writes etc)\n"
       "  in the PostSim part of the KMD file.]\n"}};
  say("\n ---> Starting the Post-sim Job");
  // The arrays get the results of the whole simulation, so that the statements of the reports
  // don't work with those of a single step.
  putIntoVariables(variables_, results_.front());
  kgpf1.pass = 0;
  for (const auto& [kind, task] : passes) {
    // Without reports the loop ends at the first kind that is meant for them, so a run that only
    // needs the UDC file does just the passes before it.
    if (isForReports(kind) && !reports) break;
    messages::write(task, {});
    kgpf1.kind = kind;
    // Counting starts from 0 and goes up before nextPass(), so the passes here are numbered 1, 2
    // and 3.
    ++kgpf1.pass;
    Pass pass = nextPass();
    formulas(pass);
    kgwacv();
    if (kind == PassKind::ReportSets) writeSolutionFile();  // again, now with the sets of the reports
  }
  kgpf1.kind = PassKind::Simulation;
  say("\n [Finished the Post-sim Job.]\n");
}

// Failures come last in the run, when the results are already written. The first one that applies
// ends it, so lost data is told ahead of low accuracy, and that ahead of an altered system.
void Simulation::tellWarnings() const {
  if (options.simulation) tellStoreNeeds(storeUse(solverMemory_));
  if (accuracy_) accuracy_->kgwmve();
  kgerwa();
  if (!options.simulation) return;
  // The check protects front(), as a simulation may get here without results.
  if (!results_.empty()) tellImpossibleChanges(variables_, results_.front());
  if (complementarities_) complementarities_->refuseProblems();
  if (!lostData_.empty()) {
    say("\n %% Stopping because updated data couldn't be written, as reported earlier.\n"
        "  All other files are complete.");
    fail(lostData_);
  }
  refuseLowAccuracy();
  // A solved but modified system still ends as an error, so that its results aren't mistaken for
  // those of the user's own equations.
  if (isAltered()) {
    say("\n %% LHS Matrix was structurally singular and have\n"
        "   modified one or more equations in order to solve the model.");
    ovmanref::manreftt("ovd3.15.2");
    say("  Check the LOG file to see the details.\n  Keep this in mind when looking at the simulation\n"
        "   results and updated data.\n");
    fail("E-LHS Structurally Singular");
  }
  // Reached only if none of the checks above has ended the run.
  if (options.solving.warn) uxrens(inaccurateEquations_, inaccurateInAccepted_);
  reportShockCheck();
}
