#pragma once
// The Solution file: what was simulated and what came out. It is created before the first pass, so that a
// name that can't be used is told at once, and appears under its name when it is written whole.

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "dataio/history.h"
#include "harfile/header_array.h"
#include "multistep/solution.h"
#include "registry/selection.h"
#include "results/levels.h"
#include "results/subtotals.h"

/// Results beside those for the whole shock.
struct PartialResult {
  std::string description;
  const Selection& components;  ///< whose shocks it sums over
  const Solution& solution;
};
/// One for each subtotal, from the results of a simulation.
std::vector<PartialResult> subtotalResults(const std::vector<Subtotal>& subtotals,
                                           const SolutionParts& results);
/// What one multi-step calculation gave, which option SSL asks for.
PartialResult calculationResult(int steps, const Solution& result);

/// What had to be altered before the equations could be solved, by their names.
struct Alterations {
  std::vector<std::string> equations, variables;
};

struct SimulationResults {
  const std::vector<ResultVariable>& variables;
  SimulationMethod method;
  std::vector<std::string> description;
  const Selection& retained;
  const Solution& whole;
  std::vector<PartialResult> parts = {};
  const Levels* levels = nullptr;  ///< none when the user doesn't want them
  float pivotThreshold = 0.1f;
  Alterations alterations = {};
  bool onlyClosure = false;  ///< nothing was solved: the results are zeros
};

class SolutionFile {
 public:
  explicit SolutionFile(const std::filesystem::path& name);
  /// When it was created: files that belong to it carry the same time.
  const std::string& created() const { return created_; }
  /// Each time the whole file, in the place of what was written before.
  void write(const SimulationResults& results);

 private:
  std::filesystem::path name_;
  std::optional<har::Writer> file_;
  std::string created_;
};
