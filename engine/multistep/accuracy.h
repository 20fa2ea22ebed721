#pragma once
// How far the results of a simulation can be trusted. Three multi-step calculations give every extrapolated
// value a verdict; the verdicts are counted, shown as summaries and condensed into "face" numbers from 0
// to 10.

#include <array>
#include <string>
#include <vector>

#include "multistep/extrapolation.h"
#include "support/text_file.h"

/// How many values got which verdict.
struct AccuracyTally {
  using Figures = std::array<int, extrapolation::machineFigures + 1>;

  AccuracyTally() { leastFigures.fill(extrapolation::machineFigures); }
  void add(const extrapolation::Verdict& verdict);
  void add(const AccuracyTally& other);
  bool empty() const;

  std::array<int, 18> values{};        ///< with each extrapolation::Convergence
  std::array<int, 18> leastFigures{};  ///< in which any of them agrees
  Figures figures{};                   ///< values that agree in 0, 1 ... 6 figures
  Figures levelsFigures{};             ///< the same for the levels behind percentage changes
};

/// A summary that the Solution file keeps.
struct AccuracySummary {
  std::string title;
  std::vector<std::string> lines;
};
namespace ovaccsum {
inline AccuracySummary variables, data;
}

/// Shows a line on the terminal and, if there is one, in the Extrapolation Accuracy file.
void tellBoth(TextFile* file, std::string_view line);

/// Shows how many values have which verdict, on the terminal and, if there is one, in the Extrapolation
/// Accuracy file. Answers the lines shown.
std::vector<std::string> kgwexs(const AccuracyTally& tally, bool levels, TextFile* file = nullptr);

/// The face of values that agree in so many figures; -1 when there are none.
int faceNumber(const AccuracyTally::Figures& figures);

/// Shows the faces of the variables and of the updated data. Too low a face ends the run; at its end only
/// once all files are written. With automatic accuracy a subinterval is judged elsewhere.
void kgface(const AccuracyTally::Figures& variables, const AccuracyTally::Figures& data, bool endOfRun);
/// The end of the run, after everything else: fails if a face was too low.
void refuseLowAccuracy();

/// Warns at the end of the run that solutions didn't satisfy their equations accurately; ends it with an
/// error when that happened often. Warnings in subintervals that were done again don't matter.
void uxrens(int warnings, int inAccepted);
