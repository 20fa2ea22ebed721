#pragma once
// Complementarities while a simulation runs. Each subinterval is solved twice: an approximate run finds out
// in which state each component will end it, then the accurate run holds them in these states.

#include <vector>

#include "closure/complementarity.h"
#include "closure/complementarity_closure.h"
#include "multistep/approximate_steps.h"
#include "multistep/solution.h"

class Complementarities {
 public:
  /// The data are those before the simulation.
  explicit Complementarities(DataVersion start);

  /// Closure and shocks are again those that the user has chosen.
  void release() const { chosen_.restore(); }
  /// Tells about the states at the start of a subinterval.
  void begin(const DataVersion& start) const;
  /// What happened to the states in a step; every change is told.
  StateChanges kgcpsc(const DataVersion& before, const DataVersion& after) const;
  /// Lists the states for a user whose system can't be solved.
  void tellStates(const DataVersion& data) const;

  void hold(const DataVersion& start, const DataVersion& end);
  /// Releases the components and looks whether they are in the states that they were held in, within their
  /// bounds. False when the subinterval has to be done again.
  bool agree(const DataVersion& end);
  /// Removes the changes of the variables that have let components go.
  void forgetReleases(const std::vector<ResultVariable>& variables, Solution& result) const;

  /// Sums up the whole simulation.
  void finish(const DataVersion& end);
  /// The end of the run: fails if results have broken the rules of a complementarity.
  void refuseProblems() const;

 private:
  void tellChanges(const Complementarity& one, const std::vector<Standing>& now) const;

  std::vector<Complementarity> all_;
  DataVersion start_;
  ChosenClosure chosen_;
  std::vector<std::vector<State>> held_;  ///< of each component, after the approximate run
  bool isBroken_ = false;
};
