#pragma once
// From the results of the multi-step calculations to those of the simulation, with their accuracy.

#include <span>
#include <vector>

#include "multistep/accuracy.h"
#include "multistep/accuracy_file.h"
#include "multistep/calculation.h"
#include "multistep/solution.h"
#include "registry/selection.h"

struct AccuracyPlan {
  extrapolation::Calculations calculations;
  Selection followed;            ///< components that are judged
  bool followsSome = false;      ///< the user has chosen them
  AccuracyFile* file = nullptr;  ///< the Extrapolation Accuracy file, if there is one
};

class SolutionAccuracy {
 public:
  /// kgpf1 must know already how many subintervals there are.
  SolutionAccuracy(const std::vector<ResultVariable>& variables, AccuracyPlan plan);

  /// Notes how far the components moved in a pass.
  void kgsmv(const Solution& pass);

  /// Extrapolates the results of the calculations of a subinterval and carries them on to the start of the
  /// simulation. before: the results of the earlier subintervals, empty in the first one.
  SolutionParts kgpext(std::span<const SolutionParts> made, const SolutionParts& before);

  /// The face numbers of a subinterval, after its kgpext.
  void judgeSubinterval(const AccuracyTally& data) const;
  /// How many figures are right in the results of the subinterval.
  const AccuracyTally::Figures& figures() const { return subinterval_.levelsFigures; }

  /// At the end of a subinterval that isn't done again: reports components that moved much further than
  /// before, and remembers what was found.
  void kgcrmv();

  /// The accuracy over all subintervals.
  void kgwoas() const;
  /// Lists the components that moved too far, at the end of the run.
  void kgwmve() const;

 private:
  /// What is remembered of a component from one subinterval to the next, if there can be several.
  struct Component {
    /// What is said of it over all of them, with the fewest figures.
    extrapolation::Verdict before{{}, extrapolation::machineFigures, extrapolation::machineFigures}, now;
    bool diverges = false;  ///< in this subinterval
    int problem = 0;        ///< subinterval of its latest convergence problem
  };
  /// How fast each component moved: its change for each unit of the simulation.
  struct Movement {
    std::vector<float> largest, mean, earlierMean;
  };

  Solution kgrext(std::span<const SolutionParts> made, std::size_t part);
  void note(std::size_t component, const extrapolation::Verdict& verdict);
  void kgexsl(std::span<const SolutionParts> made, std::size_t part, const Solution& extrapolated);
  AccuracyTally tellResults(std::span<const SolutionParts> made, std::size_t part,
                            const Solution& extrapolated);
  void tellCoverage() const;
  std::string name(std::size_t component) const;
  TextFile* text() const { return plan_.file ? &plan_.file->text() : nullptr; }

  const std::vector<ResultVariable>& variables_;
  AccuracyPlan plan_;
  AccuracyTally subinterval_;
  std::vector<extrapolation::Convergence> convergence_;  ///< of the whole results of this subinterval
  std::vector<Component> components_;
  Movement movement_;
};
