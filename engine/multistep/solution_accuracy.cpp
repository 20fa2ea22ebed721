// The results of a simulation at the end of each subinterval, and what is remembered of their accuracy.

#include "multistep/solution_accuracy.h"

#include <algorithm>
#include <cmath>

#include "closure/shocks.h"
#include "registry/components.h"
#include "setup/options.h"
#include "support/arithmetic.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"

using extrapolation::Convergence;
using extrapolation::Verdict;

namespace {

// Turns the results of one to three calculations of a subinterval into extrapolated ones and keeps
// a record of how well each component converged. kgsmv is fed the passes; kgpext then
// extrapolates, judges and carries the results on; kgcrmv closes a subinterval that is accepted.
// Until then the findings stand apart in each record, so a repeated subinterval replaces them.
// kgwoas and kgwmve report at the end from what kgcrmv has stored.
constexpr float muchFurther = 20;  ///< than before: a component that moves so many times as far isn't trusted

/// What is said of a component over several subintervals, from what was said so far and of the latest one.
Convergence combined(Convergence before, Convergence now) {
  using enum Convergence;
  // Pairs count the same in either order, so it doesn't matter which subinterval came first.
  const auto either = [&](Convergence a, Convergence b) {
    return (before == a && now == b) || (before == b && now == a);
  };
  const auto isVeryClose = [](Convergence c) {
    return c == MonotonicClose || c == OscillatingClose || c == OscillatingNearZero;
  };
  if (either(ExtrapolationsEqual, Zero) || either(ExtrapolationsAgree, Zero)) return Confident;
  if (either(ExtrapolationsEqual, NearlyZero) || either(ExtrapolationsAgree, NearlyZero))
    return FairlyConfident;
  // This and the last line compare enumerators by their order, so moving one in Convergence
  // changes the outcome here.
  if ((now <= FairlyConfident && isVeryClose(before)) || (before <= FairlyConfident && isVeryClose(now)))
    return FairlyConfident;
  if (either(MonotonicClose, MonotonicNearZero)) return MonotonicClose;
  if (either(MonotonicNearZero, OscillatingClose) || either(MonotonicClose, OscillatingNearZero) ||
      either(OscillatingClose, OscillatingNearZero))
    return OscillatingClose;
  // Pairs without a rule of their own get the later enumerator of the two; two equal codes stay as
  // they are.
  return std::max(before, now);
}

/// How a subtotal is extrapolated: like the whole result, so that subtotals add up. Only where the whole
/// results lie so close together that their mean was taken, those of a subtotal may not.
Convergence convergenceOfPart(Convergence whole) {
  return isClose(whole) ? Convergence::Confident : whole;
}

/// What the calculations gave for one component.
std::array<float, 3> resultsOf(std::span<const SolutionParts> made, std::size_t part, std::size_t component) {
  // There is room for three calculations and made must not hold more. With two, the third number
  // stays 0 and kgrext doesn't use it.
  std::array<float, 3> results{};
  for (std::size_t k = 0; k < made.size(); ++k) results[k] = made[k][part][component];
  return results;
}

}  // namespace

SolutionAccuracy::SolutionAccuracy(const std::vector<ResultVariable>& variables, AccuracyPlan plan)
    : variables_(variables), plan_(std::move(plan)) {
  // Without several subintervals there is nothing to compare or combine. components_ stays empty
  // then, and the other methods take that as the sign to keep no records.
  if (kgpf1.subintervals == 1 && !setup::options.automatic.on) return;
  const int components = componentsOf(variables);
  components_.resize(components);
  for (auto* rates : {&movement_.largest, &movement_.mean, &movement_.earlierMean}) rates->resize(components);
}

std::string SolutionAccuracy::name(std::size_t component) const {
  const auto i = static_cast<int>(component);
  // Finds the first variable that starts after i; the one before it holds the component. With
  // starts 0, 4 and 7, component 5 leads to 7 and back to 4, so it is number 2 of that variable.
  // Of variables with the same start, the last is taken, which passes over empty ones.
  const auto next = std::ranges::upper_bound(variables_, i, {}, &ResultVariable::start);
  const ResultVariable& variable = *std::prev(next);
  return kgcvac(VariableNo{variable.number}, i - variable.start + 1);
}

void SolutionAccuracy::kgsmv(const Solution& pass) {
  if (components_.empty()) return;
  const double steps = kgpf1.steps, length = kgpf1.length;
  const float step = static_cast<float>(length / steps);
  const bool first = kgpf1.pass == 1 && kgpf1.calculation == 1;
  // The length that the mean already stands for, with earlier calculations counted in full. For
  // length 0.5, 4 steps, pass 3 of calculation 2 it is (2/4 + 1) * 0.5 = 0.75. As steps is a
  // double, the division keeps its fraction.
  const double covered = first ? 0 : ((kgpf1.pass - 1) / steps + (kgpf1.calculation - 1)) * length;
  for (std::size_t i = 0; i < pass.size(); ++i) {
    const float rate = std::abs(pass[i] / step);
    float &largest = movement_.largest[i], &mean = movement_.mean[i];
    largest = first ? rate : std::max(largest, rate);
    // A mean weighted by length: a mean of 2 over 0.75 and a rate of 4 over a step of 0.125 give
    // (0.5 + 1.5) / 0.875, about 2.29. The first pass overwrites both numbers, so nothing is left
    // from an earlier subinterval or attempt.
    mean = first ? rate : static_cast<float>((rate * double{step} + covered * mean) / (covered + step));
    // note sets this only for followed components and with three calculations, so an old mark has
    // to be cleared here.
    if (first) components_[i].diverges = false;
  }
}

SolutionParts SolutionAccuracy::kgpext(std::span<const SolutionParts> made, const SolutionParts& before) {
  Routine here{"KGPEXT"};
  // Starts the tally afresh, so that a subinterval done again isn't counted twice.
  subinterval_ = {};
  SolutionParts subinterval = made.front();
  if (made.size() > 1) {  // the subtotals need the codes of the whole, but are told before it
    // Part 0 must come first: it fills convergence_, which the later parts read.
    for (std::size_t part = 0; part < subinterval.size(); ++part) subinterval[part] = kgrext(made, part);
    for (std::size_t part = 1; part < subinterval.size(); ++part) kgexsl(made, part, subinterval[part]);
    kgexsl(made, 0, subinterval.front());
  }
  // In the first subinterval the results already count from the start of the simulation.
  if (before.empty()) return subinterval;
  SolutionParts results = before;
  for (std::size_t part = 0; part < subinterval.size(); ++part) {
    // Each part is combined with the whole of the earlier results, before.front(), and not just
    // with its own; results[part] begins as a copy of that part's earlier results.
    kgcbs2(variables_, before.front(), subinterval[part], results[part]);
  }
  return results;
}

Solution SolutionAccuracy::kgrext(std::span<const SolutionParts> made, std::size_t part) {
  Routine here{"KGREXT"};
  ovaprw("before calling subroutine KGREXT");
  Solution extrapolated(made.front()[part].size());
  // Later parts have the same size, so resizing leaves the codes from part 0 in place.
  convergence_.resize(extrapolated.size());
  bool problem = false;
  for (const ResultVariable& variable : variables_) {
    for (int c = 1; c <= variable.components; ++c) {
      const int i = variable.start + c - 1;
      const std::array<float, 3> results = resultsOf(made, part, i);
      // Only three results allow a verdict, and subtotals take over the code of the whole instead
      // of being judged.
      if (part == 0 && made.size() == 3) {
        const Verdict verdict =
            extrapolation::kgtds(plan_.calculations, results, variable.type == Measure::Percent);
        if (plan_.followed.has(variable.number, c)) note(i, verdict);
        convergence_[i] = verdict.convergence;
      }
      extrapolated[i] = static_cast<float>(
          made.size() == 2
              ? extrapolation::kgrex1(plan_.calculations, results[0], results[1])
              : extrapolation::kgrex1(plan_.calculations, results,
                                      part == 0 ? convergence_[i] : convergenceOfPart(convergence_[i])));
      // Problems are only gathered here, so the loop reaches every component before the run fails.
      problem |= ovapsc("while extrapolating multistep solutions", " for", [&] { return name(i); });
    }
  }
  if (problem) fail("E-Arithmetic problem encountered during routine KGREXT");
  ovaprw("while extrapolating in subroutine KGREXT");
  return extrapolated;
}

void SolutionAccuracy::note(std::size_t component, const Verdict& verdict) {
  subinterval_.add(verdict);
  if (components_.empty()) return;
  Component& record = components_[component];
  // Begins again from what was accepted last, not from an earlier attempt at this subinterval.
  // kgcrmv makes it permanent.
  record.now = record.before;
  record.now.convergence =
      kgpf1.subinterval == 1 ? verdict.convergence : combined(record.before.convergence, verdict.convergence);
  // A negative count gives no number of figures, so it is kept out of the minimum: 4 and then 3
  // gives 3, but 4 and then -1 stays 4.
  if (verdict.figures >= 0) record.now.figures = std::min(record.now.figures, verdict.figures);
  record.now.levelsFigures = std::min(record.now.levelsFigures, verdict.levelsFigures);
  record.diverges = verdict.convergence == Convergence::OscillatingDiverging && verdict.figures == 0;
}

void SolutionAccuracy::kgexsl(std::span<const SolutionParts> made, std::size_t part,
                              const Solution& extrapolated) {
  Routine here{"KGEXSL"};
  if (made.front().size() == 1) {
    say("\n (Extrapolating.)");
  } else if (part == 0) {
    say("\n (Extrapolating - Cumulative results.)");
  } else {
    say("\n (Extrapolating - Subtotal {}.)", part);
  }
  if (part > 0 && !debugs("accuracy of subtotals")) return;
  const AccuracyTally tally = tellResults(made, part, extrapolated);
  // With two calculations no verdicts were made, so there is nothing to sum up.
  if (made.size() < 3) return;
  std::vector<std::string> lines = kgwexs(tally, true, text());
  // With more subintervals this summary would speak for one of them only; kgwoas stores the
  // overall one.
  if (part == 0 && kgpf1.subintervals == 1)
    ovaccsum::variables = {"Variable Accuracy Summary", std::move(lines)};
  tellCoverage();
}

/// Judges the results of the calculations for the components that are followed, and shows them in the
/// Extrapolation Accuracy file.
AccuracyTally SolutionAccuracy::tellResults(std::span<const SolutionParts> made, std::size_t part,
                                            const Solution& extrapolated) {
  AccuracyTally tally;
  AccuracyFile* const file = plan_.file;
  // Without a file nothing has to be shown, and kgrext has already judged the followed components
  // of the whole through note.
  if (!file && part == 0) return subinterval_;
  if (file) file->beginPart(part, made.front().size() > 1);
  for (const ResultVariable& variable : variables_) {
    const int v = variable.number;
    const bool showsShocked = file && debugs("accuracy of shocked") && closure::shocks.components().offers(v);
    if (plan_.followed.count(v) == 0 && !(showsShocked && closure::shocks.components().count(v) > 0))
      continue;
    if (file) file->beginVariable(variable.number);
    const bool percentage = variable.type == Measure::Percent;
    for (int c = 1; c <= variable.components; ++c) {
      const bool isFollowed = plan_.followed.has(v, c);
      if (!isFollowed && !(showsShocked && closure::shocks.components().has(v, c))) continue;
      const int i = variable.start + c - 1;
      const std::array<float, 3> results = resultsOf(made, part, i);
      Verdict verdict;
      if (made.size() == 3) {
        verdict = extrapolation::kgtds(plan_.calculations, results, percentage);
        // Shocked components that are shown only for the debug switch don't enter the tally.
        if (isFollowed) tally.add(verdict);
      }
      if (!file) continue;
      file->component(name(i), std::span(results).first(made.size()), extrapolated[i], verdict, percentage);
    }
  }
  return tally;
}

void SolutionAccuracy::tellCoverage() const {
  tellBoth(text(), "");
  // With a file, a choice by the user or automatic accuracy, the summary is told as covering the
  // retained variables only.
  tellBoth(text(), plan_.file || plan_.followsSome || setup::options.automatic.on
                       ? " (The summary above covers the XAC-retained variables.)"
                       : " (The summary above covers all endogenous variables.)");
  tellBoth(text(), "");
}

void SolutionAccuracy::judgeSubinterval(const AccuracyTally& data) const {
  kgface(subinterval_.levelsFigures, data.figures, false);
}

void SolutionAccuracy::kgcrmv() {
  Routine here{"KGCRMV"};
  const double length = kgpf1.length, done = kgpf1.done + length;
  for (std::size_t i = 0; i < components_.size(); ++i) {
    const float largest = movement_.largest[i], mean = movement_.mean[i];
    float& earlier = movement_.earlierMean[i];
    // From here on the findings count as accepted, and note builds on them in the next
    // subinterval.
    components_[i].before = components_[i].now;
    // There is no earlier movement to compare with yet, so the first mean becomes the yardstick.
    if (kgpf1.subinterval == 1) {
      earlier = mean;
      continue;
    }
    // Both signs are needed: the results diverge and the fastest pass is far above the earlier
    // mean. With an earlier mean of 0.5 the rate has to exceed 10.
    if (components_[i].diverges && largest > muchFurther * earlier) {
      say(" %%Convergence problem with {}.\n  [This subinterval moved by {}. Previous average is {}.]",
          name(i), largest, earlier);
      // A later problem overwrites an earlier one, so kgwmve names the latest subinterval for each
      // component.
      components_[i].problem = kgpf1.subinterval;
    }
    earlier = static_cast<float>((mean * length + earlier * done) / (done + length));
  }
}

void SolutionAccuracy::kgwoas() const {
  Routine here{"KGWOAS"};
  // No verdicts or no records means there is nothing to sum up over subintervals.
  if (plan_.calculations.count < 3 || components_.empty()) return;
  AccuracyTally overall;
  for (const ResultVariable& variable : variables_) {
    for (int c = 1; c <= variable.components; ++c) {
      if (!plan_.followed.has(variable.number, c)) continue;
      const Component& record = components_[variable.start + c - 1];
      // Reads before and not now, so kgcrmv must have run for the last subinterval or its findings
      // are left out.
      overall.add(record.before);
    }
  }
  tellBoth(text(), "");
  tellBoth(text(), std::string(53, '-'));
  tellBoth(text(), "");
  tellBoth(text(), " ACCURACY SUMMARY FOR OVERALL RESULTS");
  ovaccsum::variables = {"Overall Variable Accuracy Summary", kgwexs(overall, true, text())};
  ovaccsum::data = {};
  tellCoverage();
  kgface(overall.levelsFigures, {}, true);
  tellBoth(text(), " END OF ACCURACY SUMMARY FOR OVERALL RESULTS");
  tellBoth(text(), "");
  tellBoth(text(), std::string(54, '-'));
}

void SolutionAccuracy::kgwmve() const {
  Routine here{"KGWMVE"};
  bool any = false;
  for (std::size_t i = 0; i < components_.size(); ++i) {
    // Subintervals count from 1, so 0 stands for no problem.
    if (components_[i].problem == 0) continue;
    // The general warning is given once, ahead of the first component listed, and not at all if
    // there is none.
    if (!any) {
      warn("W-Convergence problems",
           " %%WARNING. One or more convergence problems have been reported;\n"
           " search for '%%Convergence problem' in your log file to see them.");
      any = true;
    }
    say(" %% {} in subinterval number {}.", name(i), components_[i].problem);
  }
}
