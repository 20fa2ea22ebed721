#pragma once
// What the user asks of a run, from the Command file and the command line. What a field holds here is what a
// run does when the user says nothing. Options of single rooms stand in their own records (displayFile,
// kgchel, settings ...).

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "solve/solve.h"
#include "support/severity.h"

enum class Method { Euler, Midpoint, Gragg };

struct MethodName {
  std::string_view word;     ///< in the Command file
  std::string_view onFiles;  ///< on files
  std::string_view phrase, heading;
};
constexpr std::array<MethodName, 3> methodNames{
    {{"euler", "euler", "Euler's method", "Euler's Method"},
     {"midpoint", "midpt", "the midpoint method", "Midpoint Method"},
     {"gragg", "gragg", "Gragg's method", "Gragg's Method"}}};
constexpr const MethodName& nameOf(Method method) {
  return methodNames[static_cast<std::size_t>(method)];
}
/// Gragg's method smooths its result with one pass more than it has steps.
constexpr int passesOf(Method method, int steps) {
  return method == Method::Gragg ? steps + 1 : steps;
}

/// A run can show its closure without solving anything.
enum class ClosureAnalysis {
  None,
  Alone,   ///< "simulation = analyse-closure": even one that nothing can be solved with
  Changes  ///< "policy-closure-analyse": what differs from the closure of an earlier simulation
};

/// Automatic accuracy: subintervals are made shorter until enough results are accurate enough.
struct AutomaticAccuracy {
  bool on = false;
  int figures = 4;                                 ///< in which a result must agree
  float percent = 80;                              ///< of the results that must do so
  bool judgesData = true, judgesSolution = false;  ///< the updated data, the solution
  float shortest = 1.0E-6F;                        ///< subinterval, as a part of the simulation
  bool continuesAtShortest = false;                ///< even if the shortest one isn't accurate enough

  // To see what happens then, subintervals can be done again that nothing is wrong with:
  std::vector<std::pair<int, int>> brokenOff;  ///< once after this subinterval and calculation, 4 for its end
  int refusedOnce = 0;                         ///< this subinterval, the first time
  int refusedAttempt = 0;                      ///< or this attempt, counted over the whole run
  bool refusesLast = false;                    ///< the one that would end the simulation, once
};

/// When the run tells how well the equations are fulfilled; each also when those before it do.
enum class ErrorReports { Never, AtStart, AtStartAndEnd, EachSubinterval, EachStep };

/// Newton corrections make up for what the linear steps leave over.
struct NewtonMethod {
  bool on = false;           ///< method = newton
  bool corrections = false;  ///< option NWT: Euler's method is corrected too
  bool inShocks = true;      ///< the correction is added to the shocks of each step
  int perStep = 2;           ///< corrections after each step
  int extraAtEnd = 4;        ///< and so many more after the last one
  float leastError = 0;      ///< smallest that is reported
  ErrorReports reports = ErrorReports::AtStart;
};

/// The two runs of a subinterval with complementarities: the first finds out which of them end it at a bound,
/// the second holds them there.
enum class ComplementarityRun { Approximate, Accurate };

/// Where the whole result of the approximate run stands among the subtotals.
enum class SubtotalPlace { Nowhere, First, Last };

struct ComplementarityOptions {
  bool approximateRun = true, accurateRun = true;
  int steps = 0;             ///< of the approximate run; 0 as many as the calculations have together
  bool redoesSteps = true;   ///< a step ends where one of them reaches or leaves a bound
  float leastPart = 0.005F;  ///< of a step that is made shorter
  bool reportsChanges = true;
  bool errorsAreFatal = true;                                      ///< results that break a bound end the run
  ComplementarityRun subtotals = ComplementarityRun::Approximate;  ///< on which run they are worked out
  std::optional<SubtotalPlace> approximateAsSubtotal;              ///< unsaid: the first if there are any
  bool automaticShock = true;                                      ///< gaps to the bounds are closed
};

/// Of which single calculations something is kept.
enum class Kept { None, Last, All };

struct Options {
  // What the run does.
  bool simulation = true;
  ClosureAnalysis closureAnalysis = ClosureAnalysis::None;  ///< instead of solving anything
  bool equations = true;
  bool displays = true, writes = true;
  bool finalUpdates = true;
  bool postSimulation = true;      ///< the model's reports are worked out after the simulation
  bool outputsAtAllSteps = false;  ///< displays, and writes to the terminal, happen on every pass
  std::optional<bool> echo;  ///< tell of every statement that runs; unsaid: when it runs for the first time
  bool allCoefficients = true;  ///< the first pass works out all coefficients, as some files and shocks need

  // How it is solved.
  Method method = Method::Gragg;
  std::vector<int> steps{2, 4, 6};  ///< of each multi-step calculation; several are extrapolated
  int subintervals = 1;
  int servants = 0;         ///< of these calculations, how many other processes do at the same time
  int requiredFigures = 0;  ///< of agreement between extrapolated results
  AutomaticAccuracy automatic;
  NewtonMethod newton;
  ComplementarityOptions complementarities;
  SolveSettings solving;
  bool solvesSingular = false;  ///< a structurally singular system is altered until it can be solved
  bool keepZerosStep1 = false;  ///< entries of the system that are zero stay in it on the first step
  bool keepZerosLater = false;  ///< the same for the other steps

  // Values outside the range of their coefficient.
  Severity initialOutOfRange = Severity::Warn;
  Severity updatedOutOfRange = Severity::Warn;
  Severity extrapolatedOutOfRange = Severity::Warn;

  // What it leaves behind.
  bool levelsResults = true;
  Kept ssl = Kept::None;            ///< results of the single calculations
  Kept sup = Kept::None;            ///< the same for their updated data
  bool saveUpdatedInitial = false;  ///< updated data that the model itself made at first
};

namespace setup {
inline Options options;
}
