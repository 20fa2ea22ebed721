// Simulations with complementarities. Which equations hold in a subinterval depends on the states that the
// complementarities take in it, and a change of states in the midst of a step would spoil the extrapolation.
// So an approximate run goes ahead in Euler steps that end where a state changes; the accurate run then
// covers the subinterval with all of them held in the states that they have at its end.

#include <algorithm>
#include <numeric>

#include "driver/simulation.h"
#include "multistep/approximate_reports.h"
#include "registry/rxcomp.h"
#include "results/shock_check.h"
#include "support/messages.h"
#include "support/run_position.h"

using setup::options;

bool Simulation::findsStates() const {
  return rxcomp::numcp() > 0 && options.complementarities.approximateRun && !isAltered();
}

void Simulation::noteStates() {
  if (!complementarities_) complementarities_.emplace(currentData());
}

/// The subtotals that a pass works out. Where a subinterval is solved twice, only one of the two runs does.
std::span<const Subtotal> Simulation::subtotalsNow() const {
  const auto run = kgpf1.approximateRun ? ComplementarityRun::Approximate : ComplementarityRun::Accurate;
  if (findsStates() && options.complementarities.subtotals != run) return {};
  return subtotals_;
}

/// False if it can't be finished with a subinterval of this length.
bool Simulation::approximateRun() {
  const int wanted = options.complementarities.steps;
  const int number = wanted > 0 ? wanted : std::accumulate(options.steps.begin(), options.steps.end(), 0);
  say("\n ===> Beginning approximate complementarity run ({}-step Euler).", number);
  kgpf1.approximateRun = true;
  kgpf1.accurateRun = false;
  kgpf1.calculation = 1;
  kgpf1.steps = kgpf1.passes = number;
  if (complementarities_) {
    complementarities_->release();
    system_.setClosure(closure::exogenous);
  }
  if (start_) useData(start_->data);
  start_.reset();

  DataVersion start;
  Calculation calculation(variables_, Method::Euler, number);
  ApproximateSteps steps(number);
  for (kgpf1.pass = 1; steps.next(); ++kgpf1.pass) {
    kgpf1.passes = std::max(kgpf1.pass, kgpf1.passes);
    tellPass();
    if (kgpf1.pass > 1) takeUpdatedData();
    if (!solveApproximately(calculation, steps, start)) {
      useData(start);
      return false;
    }
  }
  kgpf1.approximateRun = false;
  if (!options.complementarities.accurateRun) {
    keep({calculation.results(), updatedData()});
    return true;
  }
  approximate_ = calculation.results();
  reportApproximateRun(approximate_);
  kgcshs(variables_, approximate_.front(), {kgpf1.done, kgpf1.length});
  complementarities_->hold(start, updatedData());
  system_.setClosure(closure::exogenous);
  useData(start);
  kgpf1.accurateRun = true;
  // On this run they can also sum over the bounds that are held in the subinterval.
  if (options.complementarities.subtotals == ComplementarityRun::Accurate)
    subtotals_ = uxuist(kgpf1.attempt > 1);
  say("\n ===> Beginning accurate complementarity calculation.\n");
  return true;
}

/// One step, as long as the states allow.
bool Simulation::solveApproximately(Calculation& calculation, ApproximateSteps& steps, DataVersion& start) {
  const StageTimer timer(options.solving.reportTimes, filled("step {}", kgpf1.pass));
  Pass pass = nextPass();
  workOutCoefficients(pass);
  noteStates();
  const DataVersion before = currentData();
  if (kgpf1.pass == 1) complementarities_->begin(start = before);
  kgpf1.isComparable = steps.isLikeTheLast();
  const std::optional<SolutionParts> solved =
      solve(pass, shocksOfStep({kgpf1.done + kgpf1.length * steps.done(), kgpf1.length * steps.length()}));
  kgpf1.isComparable = true;
  if (!solved) return false;
  SolutionParts step = *solved;
  update(pass);
  while (steps.kgcprs(complementarities_->kgcpsc(before, updatedData()))) {
    step = takePart(pass, *solved, steps.part(), before);
  }
  addStep(calculation, step);
  reportStep(calculation.results());
  if (!goesOn(Tested::Updated)) return false;
  const bool isLast = steps.reachesEnd();
  if (!options.newton.on || (isLast && options.complementarities.accurateRun)) return true;
  return correct(calculation, isLast);
}

/// Updates the data once more, by a part of a step.
SolutionParts Simulation::takePart(Pass& pass, const SolutionParts& whole, double part,
                                   const DataVersion& before) {
  SolutionParts step = shortened(variables_, whole, static_cast<float>(part));
  putIntoVariables(variables_, step.front());
  useData(before);
  update(pass);
  return step;
}

/// Gives the closure back to the user and completes the results. With automatic accuracy a subinterval that
/// has broken the rules of a complementarity is done again.
void Simulation::finishAccurateRun(SolutionParts& reached, const DataVersion& data) {
  kgpf1.accurateRun = false;
  if (!complementarities_->agree(data)) attempt_.inRange = false;
  complementarities_->forgetReleases(variables_, reached.front());
  system_.setClosure(closure::exogenous);
  for (std::size_t part = 1; part < approximate_.size(); ++part) {
    if (results_.empty()) {
      reached.push_back(approximate_[part]);
    } else {
      kgcbs2(variables_, results_.front(), approximate_[part], reached[part]);
    }
  }
}
