#pragma once
// The simulation itself. Three loops: the shock is applied over one or more subintervals; each is solved by
// one, two or three multi-step calculations of different accuracy; each of these takes several passes. A pass
// works out the model's formulas from the data as they are, solves the linearised equations for its part of
// the shock, and updates the data.

#include <optional>
#include <vector>

#include "closure/choice.h"
#include "closure/shock_shares.h"
#include "driver/stage_timer.h"
#include "eqsystem/linear_system.h"
#include "multistep/accuracy_file.h"
#include "multistep/complementarities.h"
#include "multistep/newton.h"
#include "multistep/range_test.h"
#include "multistep/solution_accuracy.h"
#include "multistep/subintervals.h"
#include "multistep/updated_data.h"
#include "plan/run_files.h"
#include "results/solution_file.h"
#include "results/wanted_results.h"
#include "servants/servants.h"
#include "setup/options.h"
#include "solve/solve.h"
#include "statements/pass.h"

class Simulation {
 public:
  /// Creates the Solution file and the Extrapolation Accuracy file, if the run writes them.
  explicit Simulation(const RunFiles& files);

  /// Fixes sets and subsets, then solves subinterval after subinterval until the whole shock is applied.
  void run();
  /// What is told when all files are written; low accuracy ends the run here.
  void tellWarnings() const;

 private:
  // The loops:
  void preliminaryPass();
  void readAndWrite();
  void solveSubinterval();
  void doCalculations();
  void takeOneStep();
  SolutionParts extrapolate();
  std::optional<FinishedCalculation> solveCalculation();
  void keep(FinishedCalculation calculation);
  void writeUpdates(int calculation = 0);
  void findReachedCoefficients();
  void startServants();
  static void tellPass();
  bool solvePass(Calculation& calculation);
  void addStep(Calculation& calculation, const SolutionParts& step);
  bool goesOn(Tested values);
  bool goesOnAnyway(Tested values);

  // What the simulation leaves behind:
  [[noreturn]] void showClosure();
  void giveSolverMemoryBack();
  void writeResults();
  void writeSolutionFile();
  void runReports();

  // The stages of a pass:
  void workOutCoefficients(Pass& pass);
  void formulas(Pass& pass);
  static void deliver(Pass& pass, EquationSystem& system);
  static void deliver(Pass& pass, EquationSystem& system, Store<bool> variables);
  WholeMatrix keepEquations(Pass& pass);
  std::optional<WholeMatrix> wholeMatrix(Pass& pass);
  void equations(Pass& pass, PassShocks shocks);
  void chooseEnvironment();
  bool startsFromEquations() const { return !files_.oldEquations.empty(); }
  bool keepsEquations() const { return kgpf1.isFirstPass() && !files_.equations.empty(); }
  void gatherShocks();
  std::optional<SolutionParts> solve(Pass& pass, PassShocks shocks);
  SolveReport solveSystem(Pass& pass);
  void takeOldPivots();
  void saveLuFile() const;
  void alterEquations(const SolveReport& singular);
  /// The equations have no solution, and are altered so that one step can show why.
  bool isAltered() const { return !singular_.idleRows.empty(); }
  Alterations alterations() const;
  SolutionParts firstStepAgain();
  SolutionParts backsolve(Pass& pass);
  void update(Pass& pass);
  PassShocks shocksOfStep(const ShockShare& share);
  PassShocks shocksOf(const ShockShare& share);

  // Only in models for Newton's method:
  PassShocks withCorrection(PassShocks shocks) const;
  bool correct(Calculation& calculation, bool isLastStep);
  void forgetCorrection(SolutionParts& step) const;
  void tellErrors(Pass& pass);
  void tellFinalErrors();
  EquationErrors collectErrors(Pass& pass);

  // Only in models with complementarities:
  bool findsStates() const;
  void noteStates();
  std::span<const Subtotal> subtotalsNow() const;
  bool approximateRun();
  bool solveApproximately(Calculation& calculation, ApproximateSteps& steps, DataVersion& start);
  SolutionParts takePart(Pass& pass, const SolutionParts& whole, double part, const DataVersion& before);
  void finishAccurateRun(SolutionParts& reached, const DataVersion& data);

  SimulationMethod method() const;
  Pass nextPass() const;

  const RunFiles& files_;
  std::optional<SolutionFile> solutionFile_;
  std::optional<AccuracyFile> accuracyFile_;
  std::vector<ResultVariable> variables_;
  LinearSystem system_;
  SolverMemory solverMemory_;
  std::vector<Subtotal> subtotals_;
  WantedResults wanted_;
  std::vector<std::string> description_;
  std::optional<SolutionAccuracy> accuracy_;
  Levels levels_;
  SolveReport singular_;  ///< of a first pass whose equations must be altered; empty otherwise

  /// Where a subinterval starts. All its calculations begin there, and all attempts at it. From the same data
  /// a shock that is smaller has results that are smaller by as much, so only one first step is worked out.
  struct Start {
    DataVersion data;
    double share = 1;             ///< of the whole shock in the first step
    SolutionParts step;           ///< its results
    std::vector<float> solution;  ///< what the linear system gave for it
  };
  std::optional<Start> start_;
  SolutionParts lastStep_;           ///< the next step uses its room
  Attempt attempt_;                  ///< at the current subinterval
  std::vector<SolutionParts> made_;  ///< by its calculations
  std::vector<DataVersion> madeData_;

  Subintervals subintervals_;
  SolutionParts results_;                              ///< over all subintervals so far
  int newtonVariable_ = variableNamed("$del_Newton");  ///< tells what equations lack; 0 in most models
  std::optional<Complementarities> complementarities_;
  SolutionParts approximate_;  ///< results of their approximate run
  std::string lostData_;       ///< why updated data couldn't be written
  int inaccurateEquations_ = 0, inaccurateInAccepted_ = 0;
  Moment subintervalStart_, firstSolved_;  ///< the first solution of a calculation
  std::optional<StageTimer> formulasAndEquations_;
  bool isServant_ = false;
  Servants servants_{inaccurateEquations_};  ///< do the last calculations, if the user wants that
};
