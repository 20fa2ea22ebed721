#pragma once
// Servants do multi-step calculations of a subinterval at the same time as this program, their master, does
// others. A servant is a copy of the running program: it goes on from all that the master has in memory after
// the first solution of the subinterval, does one calculation and hands its results back. It writes no files
// but that of failing statements, and what it tells joins the LOG file when its results are collected.

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "dataio/data_versions.h"
#include "multistep/solution.h"
#include "support/system.h"

/// What a multi-step calculation has come to.
struct FinishedCalculation {
  SolutionParts results;
  DataVersion data;
  bool inRange = true;  ///< no updated value left the range of its coefficient
};

class Servants {
 public:
  /// Nothing when the calculation can't be finished in a subinterval of this length.
  using Outcome = std::optional<FinishedCalculation>;

  /// The servants' part is added to the number of inaccurate equations.
  explicit Servants(int& inaccurateEquations);

  /// Leaves a calculation to a servant, which does this work.
  void start(int calculation, const std::function<Outcome()>& work);
  /// Looks after the servants, so that nobody works on for nothing: ends the run if one has failed; false if
  /// one can't finish.
  bool check();
  /// Waits for the servant that does a calculation.
  Outcome collect(int calculation);
  /// Stops those still at work, because the subinterval is done again.
  void stop();

 private:
  struct Servant {
    int calculation;
    SharedFile report, lines;
    SharedFile values;  ///< that its failing statements have used
    ChildProcess process;
  };
  using Counters = std::array<int*, 4>;

  static void kgaslf(const Servant& servant, bool endedEarly, std::string_view end = {});
  void endAll();
  int serve(const Servant& self, const std::function<Outcome()>& work);
  [[noreturn]] void endRun(Servant failed);
  Outcome kgrslo(const Servant& servant);

  Counters counters_;  ///< what is counted to the end of the run
  std::vector<Servant> servants_;
};
