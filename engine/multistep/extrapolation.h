#pragma once
// What two or three calculations of different accuracy tell about the true result. The error of a calculation
// falls with its steps (Euler) or with their square (midpoint, Gragg), so the results can be carried on to
// infinitely many steps; how well they agree tells how far to trust them.

#include <array>
#include <span>

#include "setup/options.h"

namespace extrapolation {

/// How the results of the calculations were made.
struct Calculations {
  std::array<int, 3> steps{};  ///< of each calculation, rising
  int count = 1;               ///< calculations done, 1 to 3
  Method method = Method::Gragg;
  int requiredFigures = 0;  ///< figures of agreement that the user asks for; 0 none
};
Calculations calculationsOf(const Options& options);

constexpr int machineFigures = 6;  ///< figures that a value carries

/// What is said of three results, roughly from the best to the worst.
enum class Convergence : signed char {
  ResultsEqual,
  ResultsAgree,
  ExtrapolationsEqual,
  ExtrapolationsAgree,
  Zero,
  NearlyZero,
  Confident,
  FairlyConfident,
  MonotonicClose,
  MonotonicNearZero,
  MonotonicConverging,
  MonotonicUnclear,
  MonotonicDiverging,
  OscillatingClose,
  OscillatingNearZero,
  OscillatingConverging,
  OscillatingUnclear,
  OscillatingDiverging
};

/// Shown by its letters, explained in full in the legend.
struct ConvergenceCode {
  const char* letters;
  const char* meaning;
};
constexpr std::array<ConvergenceCode, 18> convergenceCodes{{
    {"EMA", "Last two results equal to machine accuracy"},
    {"ERA", "Last two results equal to required accuracy"},
    {"XMA", "Three extrapolations equal to machine accuracy"},
    {"XRA", "Three extrapolations equal to required accuracy"},
    {"C0", "Confidence that the result is zero"},
    {"FC0", "Fair confidence that the result is zero"},
    {"CX", "Confidence in the extrapolated result"},
    {"FCX", "Fair confidence in the extrapolated result"},
    {"MVC", "Monotonic, results very close together"},
    {"MN0", "Monotonic, results near zero"},
    {"MC?", "Monotonic, appears to be converging"},
    {"MD?", "Monotonic, but may be diverging"},
    {"MD!", "Monotonic, but appears to be diverging"},
    {"OVC", "Oscillating, but results very close together"},
    {"ON0", "Oscillating, but results near zero"},
    {"OC?", "Oscillating, but appears to be converging"},
    {"OD?", "Oscillating and may be diverging"},
    {"OD!", "Oscillating and appears to be diverging"},
}};
constexpr const ConvergenceCode& codeOf(Convergence convergence) {
  return convergenceCodes[static_cast<std::size_t>(convergence)];
}
/// Results without a pattern that differ by so little that their mean is taken.
constexpr bool isClose(Convergence convergence) {
  using enum Convergence;
  return convergence == MonotonicClose || convergence == MonotonicNearZero ||
         convergence == OscillatingClose || convergence == OscillatingNearZero;
}

struct Verdict {
  Convergence convergence{};
  int figures = 0;        ///< figures in which the results agree; -1 where that says nothing
  int levelsFigures = 0;  ///< the same for the level behind a percentage change
};

/// In how many leading figures, up to six, two values agree.
int kgnfa(float a, float b);

/// Judges three results of one value.
Verdict kgtds(const Calculations& calculations, const std::array<float, 3>& results, bool percentage);

/// The value that two results point to.
double kgrex1(const Calculations& calculations, float first, float second);
/// The same for three results that have been judged. Where they show no pattern, it is their mean or the
/// last.
double kgrex1(const Calculations& calculations, const std::array<float, 3>& results, Convergence convergence);

/// How many times larger the rounding of the results can be in the value that they point to.
double magnification(const Calculations& calculations);

}  // namespace extrapolation
