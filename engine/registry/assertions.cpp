// Assertions that don't hold, and what other statements report about themselves.

#include "registry/assertions.h"

#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {
// Reports assertions that fail, saves the values they used, and tells how many divisions by zero
// took a default. For one assertion kgasf1() is called at each failing position and kgasf2() after
// them to sum up, save the values through writeUsedValues(), and fail or count a warning. They
// share the counters and limits in kgbas1, which keep the output short.
constexpr int mostHeaders = 9999;  // a header has four digits
}

// The header number runs on from call to call, so values of different assertions never share a
// header. When 9999 are used up the rest are left out, but those already written are still
// reported.
void writeUsedValues(const std::vector<Named>& used, std::string_view longNameEnd, std::string_view kind) {
  using namespace kgbas1;
  if (!writevalues) return;
  std::string firstHeader, lastHeader;
  int coefficients = 0, variables = 0;
  for (const Named item : used) {
    if (numheadassertfailwritten >= mostHeaders) {
      say(" [Sorry unable to write values of \"{}\" - have run out of headers]", nameOf(item));
      break;
    }
    const std::string header = withZeros(++numheadassertfailwritten, 4);
    writevalues(item, header, padded("Values of " + nameOf(item) + std::string(longNameEnd), 70));
    if (firstHeader.empty()) firstHeader = header;
    lastHeader = header;
    ++(item.isCoefficient() ? coefficients : variables);
  }
  if (firstHeader.empty()) return;
  // An empty kind is worked out from what was written: two variables and no coefficient give
  // "Variable", a mixture "Coeff/Variable".
  if (kind.empty()) kind = coefficients == 0 ? "Variable" : variables == 0 ? "Coefficient" : "Coeff/Variable";
  if (firstHeader == lastHeader) {
    say(" [Have written {} values to header \"{}\"\n  of file \"{}\".]", kind, firstHeader,
        assertfailfilename);
  } else {
    say(" [Have written {} values to headers \"{}\" to \"{}\"\n  of file \"{}\".]", kind, firstHeader,
        lastHeader, assertfailfilename);
  }
}

void kgasf1(std::string_view assertion, int quantifiers, const std::function<std::string()>& position) {
  using namespace kgbas1;
  ++numassfailpos;
  // The position is counted before this return, so that kgasf2() can tell how many were left out:
  // with a limit of 10 and 13 failures it reports 3.
  if (numassfailpos > mxassfailpos || (doasch == Severity::Warn && naswn >= mxaswn)) return;
  if (assertion.empty()) {
    say("\n %% The assertion at line number {} does not hold (KMD file \"{}\")", aritherror::currentline,
        aritherror::currentfile);
  } else {
    say("\n %% Assertion \"{}\" does not hold", assertion);
  }
  // position() is called just when a message is shown, so suppressed positions don't cost the
  // making of their text.
  if (quantifiers > 0)
    say("  when {} {}.", quantifiers == 1 ? "quantifier is" : "quantifiers are", position());
}

void kgasf2(std::string_view assertion, const std::vector<Named>& used) {
  using namespace kgbas1;
  Routine here{"KGASF2"};
  const bool warning = doasch == Severity::Warn;
  // Once the limit of warnings is reached kgasf1() shows no positions at all, so a count of the
  // suppressed ones would mislead.
  if (numassfailpos > mxassfailpos && !(warning && naswn >= mxaswn)) {
    say("\n [Suppressed another {} positions where assertion failed.]", numassfailpos - mxassfailpos);
  }
  if (assertion.empty()) {
    say("\n Assertion at line number {} does not hold. KMD file is\b  \"{}\".", aritherror::currentline,
        aritherror::currentfile);
  } else {
    say("\n Assertion \"{}\" does not hold.", assertion);
    say(" This Assertion is at line number {} in the KMD file\b  \"{}\".", aritherror::currentline,
        aritherror::currentfile);
  }
  // Must come before fail(), or a fatal assertion would leave no values to look at.
  writeUsedValues(used, " in assertion " + std::string(assertion), "coeff/var");
  if (!warning) fail("E-Assertion does not hold");
  // Counts assertions, not positions, so the limit of warnings can't cut in halfway through one.
  ++naswn;
}

// The two kinds are told apart because each has its own default value. A count of 0 gives no
// message.
void kledz(int zeroByZero, float zeroByZeroValue, int nonzeroByZero, float nonzeroByZeroValue) {
  if (zeroByZero > 0) {
    say(" (Number of ZERO DIVIDED BY ZERO operations was {}.)\n   ( Default value used was {}. )", zeroByZero,
        zeroByZeroValue);
  }
  if (nonzeroByZero > 0) {
    say("  < Number of NONZERO DIVIDED BY ZERO operations was {}. >\n   < Default value used was {}. >",
        nonzeroByZero, nonzeroByZeroValue);
  }
}
