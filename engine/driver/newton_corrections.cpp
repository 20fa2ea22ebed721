// Simulations by Newton's method: each Euler step is followed by corrections, whose only shock removes what
// the equations lack after it.

#include <algorithm>
#include <cmath>
#include <span>

#include "closure/closure.h"
#include "closure/shocks.h"
#include "dataio/data_files.h"
#include "driver/simulation.h"
#include "multistep/newton.h"
#include "registry/rxinc1.h"
#include "results/levels.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"

using setup::options;

namespace {

/// Whether a correction still changes a level by more than a thousandth; where changes aren't in per cent, by
/// more than that of the largest level, since their own may be zero.
bool isLarge(const std::vector<ResultVariable>& variables, const Solution& correction) {
  float largest = 0;
  for (const float level : kgorlv(variables).before) largest = std::max(largest, std::abs(level));
  return std::ranges::any_of(variables, [&](const ResultVariable& variable) {
    if (variable.type == Measure::Latest) return false;  // always the same, however good the results are
    const float most = variable.type == Measure::Percent ? 0.1F : largest / 1000;
    const auto changes = std::span(correction).subspan(variable.start, variable.components);
    return std::ranges::any_of(changes, [most](float change) { return std::abs(change) > most; });
  });
}

/// The shocks that are whole in every pass, since they close the gaps that the one before has left.
PassShocks gapShocks() {
  PassShocks shocks(1, std::vector<float>(rxinc1::totcol));
  for (const Shock& shock : closure::shocks) {
    if (rxinc1::vctp(shock.variable) != Measure::Latest) continue;
    shocks.front()[rxinc1::colbf(shock.variable) + shock.component - 1] = shock.value;
  }
  return shocks;
}

}  // namespace

/// Adds the correction to the shocks of a pass.
PassShocks Simulation::withCorrection(PassShocks shocks) const {
  if (!closure::exogenous.has(newtonVariable_, 1)) {
    say("\n %% The Newton variable \"$del_Newton\" must be exogenous.");
    fail("E-Newton variable not exogenous");
  }
  if (closure::shocks.components().has(newtonVariable_, 1)) fail("E-Newton variable should not be shocked");
  shocks.front()[rxinc1::colbf(newtonVariable_)] = 1;
  return shocks;
}

/// False if the calculation can't go on.
bool Simulation::correct(Calculation& calculation, bool isLastStep) {
  const NewtonMethod& newton = options.newton;
  const int corrections = newton.perStep + (isLastStep ? newton.extraAtEnd : 0);
  for (kgpf1.correction = 1; kgpf1.correction <= corrections; ++kgpf1.correction) {
    say("\n  ---> Beginning Newton correction step number {} after {} Euler steps.", kgpf1.correction,
        kgpf1.pass);
    takeUpdatedData();
    Pass pass = nextPass();
    workOutCoefficients(pass);
    std::optional<SolutionParts> step = solve(pass, withCorrection(gapShocks()));
    if (!step) return false;
    if (isLastStep && kgpf1.correction == corrections && isLarge(variables_, step->front())) {
      warn("W-Newton corrections still large",
           "\n %%WARNING. The last Newton correction was still large. The results may be\n"
           "  far from a solution. Take more steps, or more corrections at the end\n"
           "  (newton extra-steps-at-end).");
    }
    update(pass);
    if (kgpf1.approximateRun) {
      const DataVersion before = currentData();
      const double part = partToChange(complementarities_->kgcpsc(before, updatedData()));
      if (part < 1) step = takePart(pass, *step, part, before);
    }
    addStep(calculation, *step);
    if (!goesOn(Tested::Updated)) return false;
  }
  kgpf1.correction = 0;
  return true;
}

/// The variable has done its work in this pass; it has no results.
void Simulation::forgetCorrection(SolutionParts& step) const {
  for (const ResultVariable& variable : variables_) {
    if (variable.number == newtonVariable_) step.front()[variable.start] = 0;
  }
}

/// Tells how well the equations are fulfilled, when the user wants to know.
void Simulation::tellErrors(Pass& pass) {
  const bool isStart = kgpf1.pass == 1 && kgpf1.correction == 0;
  const ErrorReports moment = !isStart || kgpf1.calculation > 1 ? ErrorReports::EachStep
                              : kgpf1.isFirstPass()             ? ErrorReports::AtStart
                                                                : ErrorReports::EachSubinterval;
  if (options.newton.reports >= moment) {
    collectErrors(pass).kgrele(
        kgpf1.correction > 0     ? "Newton error terms (as at the start of this Newton correction step)"
        : !isStart               ? "Newton error terms (as at the start of this simulation step)"
        : kgpf1.subinterval == 1 ? "Newton error terms (based on initial data)"
                                 : "Newton error terms (at the start of this subinterval)");
  }
}

EquationErrors Simulation::collectErrors(Pass& pass) {
  EquationErrors errors(newtonVariable_);
  Store<bool> variables(rxinc1::numvc());
  variables(newtonVariable_) = true;
  const bool echo = std::exchange(pass.echo, false);
  deliver(pass, errors, std::move(variables));
  pass.echo = echo;
  return errors;
}

/// The same after the simulation.
void Simulation::tellFinalErrors() {
  if (options.newton.reports < ErrorReports::AtStartAndEnd) return;
  rxinc1::smnd(newtonVariable_) = true;
  Pass pass = nextPass();
  formulas(pass);
  collectErrors(pass).kgrele("Final Newton error terms (based on updated data)");
}
