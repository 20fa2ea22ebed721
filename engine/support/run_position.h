#pragma once
// Where the run is: which subinterval, which multi-step calculation, which pass. Everyone reads it;
// only the driver, and for its subintervals multistep/subintervals, write it.

/// What a pass is for, in the order of a run.
enum class PassKind {
  Sets,         ///< the preliminary pass: fixes sets and subsets and gives arrays their room
  Simulation,   ///< every pass until the results are there
  UpdatedData,  ///< all formulas on the updated data
  ReportSets,   ///< fixes the sets of the reports
  Reports
};
constexpr bool isForReports(PassKind kind) {
  return kind >= PassKind::ReportSets;
}

struct RunPosition {
  int subinterval = 0;   ///< current subinterval, from 1
  int subintervals = 1;  ///< how many; with automatic accuracy one more than now until the last one
  int attempt = 1;       ///< subintervals that the run has begun, those done again counted again
  double done = 0;       ///< part of the whole shock that was applied before this subinterval
  double length = 1;     ///< part of it that this subinterval applies
  int calculation = 0;   ///< current multi-step calculation; one more than there are closes the subinterval
  int calculations = 1;  ///< how many, 1 to 3
  int pass = 0;          ///< current pass of the calculation; 0 on the preliminary pass
  int steps = 0;         ///< steps of the current calculation
  int passes = 0;        ///< passes of the current calculation: for Gragg's method one more than steps

  int correction = 0;  ///< Newton correction after this pass; 0 on the pass itself
  PassKind kind = PassKind::Simulation;
  bool approximateRun = false;  ///< the approximate run of a model with complementarities is under way
  bool accurateRun = false;     ///< the accurate run that follows it
  bool repeated = false;        ///< the pass begins like an earlier one: there is nothing new to show
  bool isComparable = true;     ///< the step is like the one before it; false only in an approximate run

  /// Number of the linear solution within its calculation: a Newton correction is one more.
  int solution() const { return pass + correction; }

  bool isFirstPass() const {
    return subinterval == 1 && attempt <= 1 && !accurateRun && calculation == 1 && pass == 1 &&
           correction == 0 && kind == PassKind::Simulation;
  }

  /// Whether the updates of this pass lead the data to the end of the whole shock.
  bool reachesEnd() const { return done + length == 1 && pass >= steps; }
};

inline RunPosition kgpf1;
