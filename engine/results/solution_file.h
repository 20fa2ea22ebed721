#pragma once
// The Solution file: what was simulated and what came out. It is created before the first pass, so that a
// name that can't be used is told at once, and appears under its name when it is written whole. The driver's
// calls:
//
//   before the first pass           SolutionFile file(name)
//   closure and shocks are known    subtotals = uxuist(), wanted = kgssim(...)
//   end of the simulation           file.write({...})

#include <filesystem>
#include <string>
#include <vector>

#include "closure/selection.h"
#include "harfile/header_array.h"
#include "multistep/solution.h"
#include "results/levels.h"
#include "results/subtotals.h"

/// How a simulation was solved.
struct SolutionMethod {
  std::string method = "gragg";  ///< euler, midpt or gragg
  std::vector<int> steps;        ///< of each multi-step calculation
  int subintervals = 1;
};

/// Which results the user wants.
struct WantedResults {
  Selection retained;  ///< on the Solution file
  Selection followed;  ///< in the report on accuracy
};

/// Reads from the Command file which endogenous results are kept, and which are followed if there are several
/// calculations.
WantedResults kgssim(int calculations);

/// The user's words on the simulation, from the Command file, and lines that tell how it was solved.
std::vector<std::string> uxvdcf(const SolutionMethod& method);

/// Results beside those for the whole shock: a subtotal, or what one multi-step calculation gave.
struct PartialResult {
  std::string description;
  const Selection* components;  ///< whose shocks it sums over
  const Solution* solution;
};

struct SimulationResults {
  const std::vector<ResultVariable>& variables;
  const SolutionMethod& method;
  const std::vector<std::string>& description;
  const Selection& retained;
  const Solution& whole;
  std::vector<PartialResult> parts;
  const Levels* levels = nullptr;  ///< none when the user doesn't want them
  float pivotThreshold = 0.1f;
};

class SolutionFile {
 public:
  explicit SolutionFile(const std::filesystem::path& name);
  /// When it was created: files that belong to it carry the same time.
  const std::string& created() const { return created_; }
  void write(const SimulationResults& results);

 private:
  har::Writer file_;
  std::string created_;
};
