// Richardson extrapolation and the judgement of its accuracy. Pure arithmetic on single values.

#include "multistep/extrapolation.h"

#include <algorithm>
#include <bit>
#include <cfenv>
#include <cmath>
#include <cstdint>
#include <utility>

#include "support/debug_switches.h"
#include "support/messages.h"

namespace extrapolation {
namespace {

/// What the error of a calculation with n steps falls with.
double fineness(const Calculations& calculations, int calculation) {
  const double n = calculations.steps[calculation - 1];
  return calculations.method == Method::Euler ? n : n * n;
}

/// The straight line through two results, carried on to infinitely many steps.
double fromTwo(double n1, double n2, double r1, double r2) {
  return n2 / (n2 - n1) * r2 - n1 / (n2 - n1) * r1;
}

/// Half a unit in each figure of a number between 1 and 10.
constexpr std::array<double, machineFigures> halfUnits{5 * 1e-1, 5 * 1e-2, 5 * 1e-3,
                                                       5 * 1e-4, 5 * 1e-5, 5 * 1e-6};

/// Brings numbers between 1 and 10. Looked up by the binary exponent, since millions of values are judged.
class DecimalScale {
 public:
  DecimalScale() {
    for (int e = lowest; e <= 128; ++e) {
      const double power = std::floor(e * std::log10(2.0));
      rows_[e - lowest] = {std::pow(10.0, power + 1), std::pow(10.0, -power), std::pow(10.0, -power - 1)};
    }
  }
  /// What a number is to be multiplied with. It must be a positive float.
  double operator()(double number) const {
    const auto exponent = static_cast<int>(std::bit_cast<std::uint64_t>(number) >> 52) - 1023;
    const Row& row = rows_[exponent - lowest];
    return number < row.nextPower ? row.scale : row.nextScale;
  }

 private:
  static constexpr int lowest = -149;
  struct Row {
    double nextPower, scale, nextScale;
  };
  std::array<Row, 278> rows_;
};
const DecimalScale decimalScale;

float levelBehind(float percentage) {
  return 0.5f * percentage + 50;
}

int leastAgreement(float a, float b, float c) {
  return std::min({kgnfa(a, b), kgnfa(b, c), kgnfa(c, a)});
}

/// Whether the second difference is what the first one makes expect, within a part of it.
bool follows(float first, float second, float expected, float part) {
  const float low = expected * (1 - part) * first, high = expected * (1 + part) * first;
  return (first > 0 && low <= second && second <= high) || (first < 0 && high <= second && second <= low);
}

// As functions of their own, since the library's have one for each type.
bool isFinite(float value) {
  return std::isfinite(value);
}
bool isInfinite(float value) {
  return std::isinf(value);
}

/// Once in a run.
void warnOfOverflow() {
  static bool isTold = false;
  if (std::exchange(isTold, true)) return;
  warn("W-Implied floating point overflow detected in routine KGNFA",
       "\n %%Warning. Implied floating point overflow detected while extrapolating.");
}

}  // namespace

Calculations calculationsOf(const Options& options) {
  Calculations calculations;
  std::ranges::copy(options.steps, calculations.steps.begin());
  calculations.count = static_cast<int>(options.steps.size());
  calculations.method = options.method;
  calculations.requiredFigures = options.requiredFigures;
  return calculations;
}

int kgnfa(float a, float b) {
  if (a == b) return machineFigures;
  if (!std::isfinite(a) || !std::isfinite(b)) return 0;
  const double reference = std::abs(b != 0 ? b : a), difference = std::abs(b - a);
  if (!(difference <= reference)) return 0;
  if (difference <= 0.5 * reference * 1e-6) return machineFigures;
  const double scaled = difference * decimalScale(reference);
  int figures = 0;
  for (const double half : halfUnits) figures += half > scaled;
  return figures;
}

Verdict kgtds(const Calculations& calculations, const std::array<float, 3>& results, bool percentage) {
  using enum Convergence;
  if (!std::ranges::all_of(results, isFinite)) {
    if (std::ranges::any_of(results, isInfinite)) warnOfOverflow();
    return {OscillatingDiverging, 0, 0};
  }
  constexpr int most = machineFigures;
  const double n1 = fineness(calculations, 1), n2 = fineness(calculations, 2), n3 = fineness(calculations, 3);
  const auto [r1, r2, r3] = results;
  const float e12 = static_cast<float>(fromTwo(n1, n2, r1, r2)),
              e23 = static_cast<float>(fromTwo(n2, n3, r2, r3)),
              e13 = static_cast<float>(fromTwo(n1, n3, r1, r3));
  const int agreement = leastAgreement(e12, e23, e13);
  const int levels =
      percentage ? leastAgreement(levelBehind(e12), levelBehind(e23), levelBehind(e13)) : agreement;
  const float largest = std::max({std::abs(r1), std::abs(r2), std::abs(r3)});

  if (agreement >= most) return {ExtrapolationsEqual, agreement, levels};
  if (calculations.requiredFigures >= 1 && agreement >= calculations.requiredFigures)
    return {ExtrapolationsAgree, agreement, levels};
  if (largest <= 1e-8f) return {Zero, -1, most};
  if (largest <= 1e-5f) return {NearlyZero, -1, most};

  const float first = r2 - r1, second = r3 - r2;
  const float expected = static_cast<float>(n1 * (n3 - n2) / (n3 * (n2 - n1)));
  for (const auto& [convergence, part] : {std::pair{Confident, 1.0f / 3}, std::pair{FairlyConfident, 0.6f}}) {
    if (follows(first, second, expected, part))
      return {agreement == 0 ? MonotonicConverging : convergence, agreement, levels};
  }

  const bool isMonotonic = (first >= 0 && second >= 0) || (first <= 0 && second <= 0);
  const int figures = kgnfa(r2, r3);
  if (figures >= most - 1 && kgnfa(r1, r2) >= most - 1)
    return {isMonotonic ? MonotonicClose : OscillatingClose, figures, levels};
  if (largest <= 1e-4f)
    return {isMonotonic ? MonotonicNearZero : OscillatingNearZero, figures, std::max(levels, most - 1)};
  if (std::abs(first) > std::abs(second))
    return {isMonotonic ? MonotonicConverging : OscillatingConverging, figures, levels};
  if (std::abs(second) <= 2 * std::abs(first))
    return {isMonotonic ? MonotonicUnclear : OscillatingUnclear, figures, levels};
  return {isMonotonic ? MonotonicDiverging : OscillatingDiverging, figures, levels};
}

double kgrex1(const Calculations& calculations, const std::array<float, 3>& results,
              Convergence convergence) {
  using enum Convergence;
  const double r1 = results[0], r2 = results[1], r3 = results[2];
  const bool isVague = convergence == MonotonicConverging || convergence == OscillatingConverging;
  const bool isKept = debugs("extrapolated always") ||
                      (!isClose(convergence) && (isVague ? debugs("extrapolated without pattern")
                                                         : debugs("extrapolated if diverging")));
  if (isClose(convergence) && !isKept) return (r1 + r2 + r3) / 3;
  if (!isFinite(results[2])) std::feraiseexcept(FE_OVERFLOW);  // no line leads on from there
  if (convergence > FairlyConfident && !isKept) return r3;
  const double n1 = fineness(calculations, 1), n2 = fineness(calculations, 2), n3 = fineness(calculations, 3);
  const double spread = (n3 - n1) * (n2 - n1) * (n3 - n2);
  return (n3 - n2) * n1 * n1 / spread * r1 + (n2 - n1) * n3 * n3 / spread * r3 -
         (n3 - n1) * n2 * n2 / spread * r2;
}

double kgrex1(const Calculations& calculations, float first, float second) {
  return fromTwo(fineness(calculations, 1), fineness(calculations, 2), first, second);
}

/// That value is a sum of the results with weights whose signs alternate, so errors that alternate too add
/// up.
double magnification(const Calculations& calculations) {
  if (calculations.count == 1) return 1;
  return calculations.count == 2 ? kgrex1(calculations, -1, 1)
                                 : kgrex1(calculations, {1, -1, 1}, Convergence::Confident);
}

}  // namespace extrapolation
