// Tests values against the ranges of their coefficients.

#include "multistep/range_test.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "dataio/values.h"
#include "multistep/extrapolation.h"
#include "registry/assertions.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "setup/options.h"
#include "statements/storage.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/run_position.h"

namespace {

// Checks values of coefficients against their declared bounds and settles what a failure means for
// the run. areInRange goes through the coefficients, lets putOnBound mend rounding in updated
// values and hands them to kgcuv, which counts failures in rangeFailures and prints some of them.
// When the answer is false, goesOnOutOfRange ends the run or chooses between accepting the values
// and doing the subinterval again. putOnBound compares with startingData, which must be filled by
// then, and kgerwa sums up the counters at the end.
constexpr int mostShown = 5;

struct Kind {
  std::string_view name;
  Severity Options::*severity;
};
constexpr std::array<Kind, 3> kinds{{{"Initial", &Options::initialOutOfRange},
                                     {"Updated", &Options::updatedOutOfRange},
                                     {"Extrapolated", &Options::extrapolatedOutOfRange}}};

/// What the model asks of every value of a coefficient.
struct Range {
  std::string_view comparison, limit;
  float bound;
};
Range rangeOf(int coefficient) {
  // The text is a comparison of two letters, one character between, and the limit: "GE 0.5" gives
  // "GE" and "0.5". The limit is kept as text too, so that messages show it as it was written.
  const std::string_view range = rxinc1::csbound(coefficient), limit = range.substr(3);
  const auto bound = ovchtr(limit);
  require(bound.has_value(), "E-Not a real");
  return {range.substr(0, 2), limit, *bound};
}

using Place = std::span<const float>::iterator;

/// The first value from here on that doesn't keep to its bound; the end if all do.
Place firstOutside(Place here, Place end, const Range& range) {
  const auto& [comparison, limit, bound] = range;
  const auto first = [&](auto isOutside) { return std::find_if(here, end, isOutside); };
  // Each predicate is the opposite of its comparison, so a value equal to the bound is outside for
  // GT and LT but inside for GE and LE.
  if (comparison == "GE") return first([bound](float value) { return value < bound; });
  if (comparison == "GT") return first([bound](float value) { return value <= bound; });
  if (comparison == "LE") return first([bound](float value) { return value > bound; });
  require(comparison == "LT", "E-Unexpected OP:" + std::string(comparison));
  return first([bound](float value) { return value >= bound; });
}

/// How large the error by rounding can be by now, as a part of what a value was at the start: each pass may
/// have rounded half a unit in its last figure, and extrapolation magnifies that. Over many passes such
/// errors cancel out for the most part.
double mostRounding() {
  constexpr double most = 1e-4;
  // In subinterval 2 with 6 passes this counts 2 * 7 = 14 roundings. With a magnification of 1 and
  // half an epsilon of about 6e-8, the result is about 8.3e-7. The cap takes over when the product
  // grows beyond 1e-4.
  const double passes = 1.0 * kgpf1.subinterval * (kgpf1.passes + 1),
               magnification = extrapolation::magnification(extrapolation::calculationsOf(setup::options));
  return std::min(passes * magnification * std::numeric_limits<float>::epsilon() / 2, most);
}

}  // namespace

void putOnBound(int coefficient, std::span<float> values) {
  if (!rxinc1::csrange(coefficient) || !kgpf1.reachesEnd()) return;
  const Range range = rangeOf(coefficient);
  const bool isLeast = range.comparison.starts_with('G');
  const double rounding = mostRounding();
  const std::vector<float>& before = startingData.values(coefficient);
  for (std::size_t i = 0; i < values.size(); ++i) {
    // Positive only when the value lies on the wrong side, whichever way the range points: for a
    // least value of 0, -0.1 misses by 0.1, while 0.1 gives a negative number and is left alone.
    const double missing = isLeast ? range.bound - values[i] : values[i] - range.bound;
    // The allowance scales with the larger of the starting value and the bound, so a bound of 0
    // still gets one from the start. If rounding is 1e-6 and the value started at 2, a miss of
    // 1e-7 is moved to the bound, but one of 0.1 stays for kgcuv to report.
    if (missing > 0 && missing <= rounding * std::max(std::abs(before[i]), std::abs(range.bound)))
      values[i] = range.bound;
  }
}

bool kgcuv(int coefficient, std::span<const float> values, Tested which) {
  Routine here{"KGCUV"};
  const auto tested = static_cast<std::size_t>(which);
  const Kind& kind = kinds[tested];
  const Options& options = setup::options;
  const Severity severity = options.*kind.severity;
  if (!rxinc1::csrange(coefficient) || severity == Severity::Ignore) return true;
  const Range range = rangeOf(coefficient);
  Place outside = firstOutside(values.begin(), values.end(), range);
  if (outside == values.end()) return true;
  while (outside != values.end()) {
    // The counter goes up before the test, so failures that aren't shown are counted as well. The
    // sixth of a kind is silent unless automatic accuracy or the debug switch asks for it.
    if (++rangeFailures[tested] <= mostShown || options.automatic.on || debugs("all out of range")) {
      say("\n %% Test that {} values of {} {} {} fails since", lowerCase(kind.name),
          rxinc1::csnam(coefficient), range.comparison, range.limit);
      say("   {}={}", kgcvac(CoefficientNo{coefficient}, outside - values.begin() + 1), *outside);
    }
    // Leaving here keeps the count at one for each coefficient and call; initial values go on to
    // the next failure.
    if (which != Tested::Initial && !debugs("all out of range")) break;
    outside = firstOutside(outside + 1, values.end(), range);
  }
  // Reached only with values outside. A severity of Warn lets the caller carry on as if all were
  // well, though the failures stay counted.
  return severity == Severity::Warn;
}

bool areInRange(Tested which) {
  const bool isInitial = which == Tested::Initial;
  bool all = true;
  for (int c = 1; c <= rxinc1::numcs(); ++c) {
    if (!rxinc1::csrange(c) || !(isInitial ? rxinc1::cscalc(c) : rxinc1::csiufm(c))) continue;
    if (isInitial) {
      // The &= doesn't short-circuit, so kgcuv still runs for later coefficients after a failure
      // and their messages appear too.
      all &= kgcuv(c, kgcuvtv(CoefficientNo{c}), which);
    } else {
      const View updated = ssutp(c);
      const std::span values(updated.reals(), updated.count());
      // This has to come before the test, or a value that only rounding pushed out would fail. The
      // span covers the stored values themselves, so the correction lasts beyond the test.
      putOnBound(c, values);
      all &= kgcuv(c, values, which);
    }
  }
  return all;
}

bool goesOnOutOfRange(Tested which, bool isTakenAnyway) {
  if (which == Tested::Initial) {
    say("\n Values of at least one coefficient are not in the required range.\n (See the earlier message.)");
    fail("E-Coeff out of range");
  }
  if (setup::options.automatic.on) {
    // At the minimum length the subinterval can't be made shorter, so doing it again isn't an
    // option and the values are accepted.
    if (isTakenAnyway) {
      say("(But continuing since subinterval length is minimum.)");
      return true;
    }
    if (which == Tested::Updated) {
      say(" Redoing this subinterval.\n");
    } else {
      say(" (Will redo this subinterval.)");
    }
    return false;
  }
  if (which == Tested::Updated) {
    say("\n Updated values of at least one coefficient are \n  not in the required range.\n (See the earlier "
        "message(s) referring to \"test that updated value\".)");
    fail("E-Updated value out of range");
  }
  say("\n Extrapolated values of at least one coefficient are \n"
      "  not in the required range.\n (See the earlier message(s) "
      "referring to \"test that extrapolated value\".)");
  fail("E-Extrap value out of range");
}

void kgerwa() {
  int failures = 0;
  std::string names;
  for (std::size_t tested = 0; tested < kinds.size(); ++tested) {
    failures += rangeFailures[tested];
    if (rangeFailures[tested] > 0) names += " " + std::string(kinds[tested].name);
  }
  // One warning covers all kinds together: 2 initial and 3 updated failures are told as 5, with
  // both names listed below.
  if (failures > 0) {
    warn(
        "W-Range-check warnings",
        "\n %%WARNING. There have been {} range-check warnings.\n  [Search for '%% Test that ' in your log \n"
        "    file to see the first few of each type of these warnings.]",
        failures);
    say("  These warnings relate to the following types of values:\n{}", names);
  }
  if (kgbas1::naswn == 0) return;
  warn("W-Assertions failed",
       "\n %%WARNING. There have been {} warnings that an assertion failed.\n"
       "  [Search for \"%% Assertion \", \"%% The assertion\" or \"%% This assertion\"\n"
       " in your log file to see the first few of these warnings.]",
       kgbas1::naswn);
  if (kgbas1::assertfailfiles.empty()) return;
  say(" The values of the Coefficients and Variables involved in\n"
      "  these assertion failures are in Header Array file");
  for (const std::string& file : kgbas1::assertfailfiles)
    say("  \"{}\"{}", file, file == kgbas1::assertfailfiles.back() ? "." : ",");
}
