#pragma once
// What the user asks of a run, from the Command file and the command line. What a field holds here is what a
// run does when the user says nothing. Options of single rooms stand in their own records (displayFile,
// kgchel, settings ...); one table in options.cpp fills them all.

#include <string>
#include <vector>

#include "multistep/calculation.h"
#include "solve/solve.h"

/// Automatic accuracy: subintervals are made shorter until enough results are accurate enough.
struct AutomaticAccuracy {
  bool on = false;
  int figures = 4;           ///< in which a result must agree
  float percent = 80;        ///< of the results that must do so
  char judged = 'd';         ///< 'd' the updated data, 's' the solution, 'b' both
  float shortest = 1.0E-6F;  ///< subinterval, as a part of the simulation
  bool goesOn = false;  ///< with the shortest subinterval when it isn't accurate enough; else the run stops
};

/// Newton corrections make up for what the linear steps leave over.
struct NewtonMethod {
  bool on = false;           ///< method = newton
  bool corrections = false;  ///< option NWT: the other methods are corrected too
  bool inShocks = true;      ///< the correction is added to the shocks of each step
  int perStep = 2;           ///< corrections after each step
  int extraAtEnd = 4;        ///< and so many more after the last one
  float leastError = 0;      ///< smallest that is reported
  bool reportStart = true, reportSubintervals = false, reportEnd = false, reportAll = false;
};

/// Variables with bounds: an approximate run finds which bounds hold, an accurate one follows.
struct ComplementarityRuns {
  bool approximate = true, accurate = true;
  int steps = -1;                ///< of the approximate run; -1 the program decides
  bool redoSteps = true;         ///< when a bound begins or ceases to hold
  float leastFraction = 0.005F;  ///< of a step that is redone
  bool reportStates = true;
  bool errorsFatal = true;
  bool subtotalsApproximate = true;  ///< subtotals come from the approximate run
  char asSubtotal =
      ' ';  ///< the approximate solution is a subtotal: 'f' the first, 'l' the last, 'n' none, ' ' not said
};

struct Options {
  // What the run does.
  bool simulation = true;
  bool analyseClosure = false;        ///< it only makes the files for analysing the closure
  bool analysePolicyClosure = false;  ///< the same for the closure of a policy
  bool equations = true;
  bool displays = true, writes = true;
  bool finalUpdates = true;
  bool postSimulation = true;  ///< the model's reports are worked out after the simulation
  bool displaysAtAllSteps = false, writesAtAllSteps = false;  ///< displays; writes to the terminal
  bool allCoefficients =
      true;  ///< the first pass works out all coefficients, for files or for shocks that need them

  // How it is solved.
  Method method = Method::Gragg;
  std::vector<int> steps{2, 4, 6};  ///< of each multi-step calculation; several are extrapolated
  int subintervals = 1;
  int requiredFigures = 0;  ///< of agreement between extrapolated results
  AutomaticAccuracy automatic;
  NewtonMethod newton;
  ComplementarityRuns complementarities;
  SolveSettings solving;
  bool keepZerosStep1 = false,
       keepZerosLater = false;  ///< coefficients of equations that are zero stay in the system
  bool solveModified = false;   ///< a structurally singular system is solved with modified equations
  char rangeTestInitial =
      'w';  ///< coefficients outside their range: 'y' an error, 'w' a warning, 'n' nothing
  char rangeTestUpdated =
      'w';  ///< the same for 'u' updated or 'e' extrapolated values only, 'b' both; 'w', 'n'
  bool automaticShocks = true;
  bool shocksWithoutExogenous = false;  ///< "select from" a variable without exogenous components is no error

  // What it leaves behind.
  bool levelsResults = true;
  char ssl = 'n',
       sup = 'n';  ///< results of single calculations, updated data of them: 'a' all, 'l' the last, 'n' none
  bool saveUpdatedInitial = false;  ///< updated data that the model made at first
  bool elementLabels = true;        ///< on text files
  bool byColumns = false;           ///< writes to the terminal
  std::string model, identifier;    ///< the user's names for the Equations file
  int version = 1;
};

namespace setup {
inline Options options;
}

/// Reads the general options of the Command file, after it has been read.
void kgopcf();
/// Reads how the simulation is solved, and checks that it all fits together.
void kgondf();
