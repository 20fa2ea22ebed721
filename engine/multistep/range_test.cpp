// Tests extrapolated values against the ranges of their coefficients.

#include "multistep/range_test.h"

#include <algorithm>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "setup/options.h"
#include "support/assertions.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/numbers.h"

namespace {

constexpr int mostShown = 5;
int failures = 0;  ///< coefficients out of range, over all subintervals

bool keepsTo(std::string_view comparison, float value, float bound) {
  if (comparison == "GE") return !(value < bound);
  if (comparison == "GT") return !(value <= bound);
  if (comparison == "LE") return !(value > bound);
  require(comparison == "LT", "E-Unexpected OP:" + std::string(comparison));
  return !(value >= bound);
}

}  // namespace

bool kgcuv(int coefficient, const std::vector<float>& values) {
  Routine here{"KGCUV"};
  const char mode = setup::options.rangeTestUpdated;
  if (rxinc1::csrange(coefficient) != 'y' || mode == 'u' || mode == 'n') return true;
  const std::string_view range = rxinc1::csbound(coefficient), comparison = range.substr(0, 2),
                         limit = range.substr(3);
  const auto bound = ovchtr(limit);
  require(bound.has_value(), "E-Not a real");
  const auto outside =
      std::ranges::find_if(values, [&](float value) { return !keepsTo(comparison, value, *bound); });
  if (outside == values.end()) return true;
  noteWarning("W-Extrapolated value out of range");
  if (++failures <= mostShown) {
    say("\n %% Test that extrapolated values of {} {} {} fails since", rxinc1::csnam(coefficient), comparison,
        limit);
    say("   {}={}", kgcvac(Quantity::Coefficient, coefficient, outside - values.begin() + 1), *outside);
  }
  return mode == 'w';
}

void kgerwa() {
  if (failures > 0) {
    say("\n %%WARNING. There have been {} range-check warnings.\n  [Search for '%% Test that ' in your log \n"
        "    file to see the first few of each type of these warnings.]",
        failures);
    say("  These warnings relate to the following types of values:\n Extrapolated");
  }
  if (kgbas1::naswn == 0) return;
  say("\n %%WARNING. There have been {} warnings that an assertion failed.\n  [Search for \"%% Assertion \" "
      "or "
      "\"%% This assertion\"\n in your log file to see the first few of these warnings.]",
      kgbas1::naswn);
  if (kgbas1::assertfailfilename.empty()) return;
  say(" The values of the Coefficients and Variables involved in\n  these assertion failures are in Header "
      "Array "
      "file\n  \"{}\".",
      kgbas1::assertfailfilename);
}
