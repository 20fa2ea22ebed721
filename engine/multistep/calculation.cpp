// How the passes of a multi-step calculation, and later the subintervals, add up.

#include "multistep/calculation.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"

namespace {

// What hardly ever happens to a component stands apart, so that the loops over millions of them stay short.

/// A percentage change that starts far from where its variable began would better be a change. Answers
/// whether it said so.
[[gnu::cold, gnu::noinline]] bool kgwnch(const ResultVariable& variable, int component, double before,
                                         double step) {
  if (std::abs(step * before) / 100 < 100 * (std::abs(before) + std::abs(step))) return false;
  const std::string& name = rxinc1::vcnam(variable.number);
  warn("W-Should " + name + " be a Change variable?",
       "%%WARNING. Should \"{}\" be a \"Variable (Change)\" in the Kelmar file?\n"
       "  [Warning generated from results for {}.]",
       name, kgcvac(VariableNo{variable.number}, component + 1));
  return true;
}

/// Looks for a problem in the arithmetic of a component. True when it must end the run.
[[gnu::cold, gnu::noinline]] bool failsIn(const ResultVariable& variable, int component) {
  return ovapsc("while combining multistep solutions", " for",
                [&] { return kgcvac(VariableNo{variable.number}, component + 1); });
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
  // The whole shock comes last, since the others compound with its old result.
  for (std::size_t part = pass.size(); part-- > 0;) {
    for (const ResultVariable& variable : variables_) problem |= !add(pass[part], part, variable);
  }
  if (problem) fail("E-Arithmetic problem encountered during routine KGCBSL");
  ovaprw("while combining solutions in subroutine KGCBSL");
}

bool Calculation::add(const Solution& pass, std::size_t part, const ResultVariable& variable) {
  const float* const steps = pass.data() + variable.start;
  const float* const whole = results_.front().data() + variable.start;
  float* const results = results_[part].data() + variable.start;
  float* const before = method_ == Method::Euler ? nullptr : before_[part].data() + variable.start;
  const bool isPercent = variable.type == Measure::Percent, isLatest = variable.type == Measure::Latest;
  const bool smoothing = pass_ > steps_;
  bool warned = part > 0 || !isPercent, problem = false;
  for (int c = 0; c < variable.components; ++c) {
    const double reached = whole[c], step = steps[c], result = results[c];
    if (!warned && std::abs(reached) + std::abs(step) >= 100) warned = kgwnch(variable, c, reached, step);
    double change = isPercent ? step + step * reached / 100 : step;
    if (before != nullptr) {
      change = smoothing ? (before[c] + change - result) / 2 : before[c] + 2 * change - result;
      before[c] = results[c];
    }
    results[c] = isLatest ? steps[c] : static_cast<float>(result + change);
    if (!std::isfinite(results[c])) problem |= failsIn(variable, c);
  }
  return !problem;
}

int Calculation::variableWithoutEnd() const {
  if (method_ != Method::Gragg) return 0;
  // The last pass may move a result by so many levels before rounding of the shock counts for a hundredth of
  // one.
  const double most = 0.01 * kgpf1.length / steps_ / std::numeric_limits<float>::epsilon();
  const Solution &before = before_.front(), &reached = results_.front();
  // Percentage changes start from a level of 100. That of other changes isn't known: the largest of them so
  // far stands for it.
  double largest = 100;
  for (const ResultVariable& variable : variables_) {
    if (variable.type == Measure::Percent) continue;
    for (int i = variable.start; i < variable.start + variable.components; ++i)
      largest = std::max<double>(largest, std::abs(before[i]));
  }
  for (const ResultVariable& variable : variables_) {
    for (int i = variable.start; i < variable.start + variable.components; ++i) {
      if (before[i] == 0) continue;  // it begins with the last pass: nothing tells how large it may be
      const double level =
          variable.type == Measure::Percent ? std::max<double>(100, std::abs(before[i])) : largest;
      if (std::abs(reached[i] - before[i]) > most * level) return variable.number;
    }
  }
  return 0;
}

void kgcbs2(const std::vector<ResultVariable>& variables, const Solution& whole, const Solution& subinterval,
            Solution& total) {
  Routine here{"KGCBS2"};
  ovaprw("before combining subtotal solutions", "in subroutine KGCBS2");
  bool problem = false;
  for (const ResultVariable& variable : variables) {
    for (int c = 0; c < variable.components; ++c) {
      const int i = variable.start + c;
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
