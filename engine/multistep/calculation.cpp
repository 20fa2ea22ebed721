// How the passes of a multi-step calculation, and later the subintervals, add up.

#include "multistep/calculation.h"

#include <cmath>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

/// A percentage change that starts far from where its variable began would better be a change. Answers
/// whether it said so.
bool kgwnch(const ResultVariable& variable, int component, double before, double step) {
  const double moved = std::abs(before) + std::abs(step);
  if (moved < 100 || std::abs(step * before) / 100 < 100 * moved) return false;
  const std::string& name = rxinc1::vcnam(variable.number);
  warn("W-Should " + name + " be a Change variable?",
       "%%WARNING. Should \"{}\" be a \"Variable (Change)\" in the Kelmar file?\n"
       "  [Warning generated from results for {}.]",
       name, kgcvac(Quantity::Variable, variable.number, component + 1));
  return true;
}

/// Looks for a problem in the arithmetic of a component. True when it must end the run.
bool failsIn(const ResultVariable& variable, int component) {
  return ovapsc("while combining multistep solutions", " for",
                [&] { return kgcvac(Quantity::Variable, variable.number, component + 1); });
}

}  // namespace

void Calculation::kgcbsl(const SolutionParts& pass) {
  Routine here{"KGCBSL"};
  ovaprw("before calling subroutine KGCBSL");
  ++pass_;
  if (pass_ == 1) {
    results_ = pass;
    if (method_ != Method::Euler) before_.assign(pass.size(), Solution(pass.front().size()));
    return;
  }
  bool problem = false;
  const bool smoothing = pass_ > steps_;
  // The whole shock comes last, since the others compound with its old result.
  for (std::size_t part = pass.size(); part-- > 0;) {
    for (const ResultVariable& variable : variables_) {
      bool warned = part > 0 || variable.type != Measure::Percent;
      for (int c = 0; c < variable.components; ++c) {
        const auto i = static_cast<std::size_t>(variable.start + c);
        const double reached = results_.front()[i], step = pass[part][i], result = results_[part][i];
        if (!warned) warned = kgwnch(variable, c, reached, step);
        double change = variable.type == Measure::Percent ? step + step * reached / 100 : step;
        if (method_ != Method::Euler) {
          const double before = before_[part][i];
          before_[part][i] = results_[part][i];
          change = smoothing ? (before + change - result) / 2 : before + 2 * change - result;
        }
        results_[part][i] =
            variable.type == Measure::Latest ? pass[part][i] : static_cast<float>(result + change);
        if (!std::isfinite(results_[part][i])) problem |= failsIn(variable, c);
      }
    }
  }
  if (problem) fail("E-Arithmetic problem encountered during routine KGCBSL");
  ovaprw("while combining solutions in subroutine KGCBSL");
}

void kgcbs2(const std::vector<ResultVariable>& variables, const Solution& whole, const Solution& subinterval,
            Solution& total) {
  Routine here{"KGCBS2"};
  ovaprw("before combining subtotal solutions", "in subroutine KGCBS2");
  bool problem = false;
  for (const ResultVariable& variable : variables) {
    for (int c = 0; c < variable.components; ++c) {
      const auto i = static_cast<std::size_t>(variable.start + c);
      const double change = subinterval[i];
      switch (variable.type) {
        case Measure::Percent:
          total[i] = static_cast<float>(change * whole[i] / 100 + (total[i] + change));
          break;
        case Measure::Change:
          total[i] += subinterval[i];
          break;
        case Measure::Latest:
          total[i] = subinterval[i];
      }
      if (!std::isfinite(total[i])) problem |= failsIn(variable, c);
    }
  }
  if (problem) fail("E-Arithmetic problem encountered during routine KGCBS2");
  ovaprw("while combining solutions in subroutine KGCBS2");
}
