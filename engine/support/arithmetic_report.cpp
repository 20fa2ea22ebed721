// The arithmetic error report: which statement failed, in which operation, for which elements and with which
// values.

#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

// Ties a fault to its texts. The number of {} in values must equal the number of flags that are
// true, as describe() hands over just the flagged values, value1 before value2. ZeroToNegative,
// for example, has one {} and only showsSecond, so the power fills it; NegativeToFraction has two
// and sets both.
struct Description {
  Fault fault;
  const char* heading;
  const char* values;  // takes value1 and value2, or one of them
  bool showsFirst, showsSecond;
  const char* code;
};

// A new Fault needs a row here. Without one, describe() tells nothing of it and the run ends with
// the general code. The order of the rows doesn't matter, since they are searched by fault.
constexpr Description descriptions[] = {
    {Fault::DivisionByZero, "Division by zero when this is not allowed.", "numerator={}", true, false,
     "E-Division by zero"},
    {Fault::ZeroByZero, "Division of zero by zero when this is not allowed.", nullptr, false, false,
     "E-Unexpected division of zero by zero"},
    {Fault::NonzeroByZero, "Division of a nonzero by zero when this is not allowed.", "nonzero numerator={}",
     true, false, "E-Unexpected division of nonzero by zero"},
    {Fault::ZeroToZero, "Zero raised to the power zero.", nullptr, false, false,
     "E-Zero raised to power zero"},
    {Fault::ZeroToNegative, "Zero raised to a negative power.", "power = {}", false, true,
     "E-Zero raised to negative power"},
    {Fault::NegativeToZero, "Negative number raised to the power zero.", "negative number = {}", true, false,
     "E-Negative number raised to power zero"},
    {Fault::NegativeToFraction, "Negative number raised to non-integer power.",
     "negative = {}, non-integer power= {}", true, true, "E-Negative raised to non-integer power"},
    {Fault::IntegerToNegative, "Integer raised to negative power in an integer expression.",
     "integer = {}, negative power = {}", true, true, "E-integer raised to negative power in int expression"},
    {Fault::SquareRoot, "Attempt to take square root of a negative number.",
     "value of square root argument is {}", true, false, "E-square root of a negative number"},
    {Fault::Loge, "Attempt to take LOGE of zero or of a negative number.", "value of LOGE argument is {}",
     true, false, "E-loge of zero or of a negative number"},
    {Fault::Log10, "Attempt to take LOG10 of zero or of a negative number.", "value of LOG10 argument is {}",
     true, false, "E-log10 of zero or of a negative number"},
};

/// Tells of the forbidden operation and gives its code.
const char* describe(const aritherror::FirstFault& first) {
  for (const Description& d : descriptions) {
    if (d.fault != first.fault) continue;
    say("\n    {}\n    This occurred first when:\n", d.heading);
    std::vector<std::string> values;
    if (d.showsFirst) values.push_back(messages::shown(first.value1));
    if (d.showsSecond) values.push_back(messages::shown(first.value2));
    // ZeroByZero and ZeroToZero have a null text: the heading says everything, and a null pointer
    // must not reach std::string.
    if (d.values) messages::write("    " + std::string(d.values), values);
    if (first.indices.size() == 1) say("    (There is 1 active index)");
    if (first.indices.size() > 1) say("    (There are {} active indices)", first.indices.size());
    for (const aritherror::Index& index : first.indices) {
      say("    index \"{}\" from set \"{}\", value \"{}\" (element {})", index.name, index.set, index.element,
          index.position);
    }
    return d.code;
  }
  // Reached with Fault::None, which has no row. That is the usual case after ovaprw2, which
  // empties first before it calls kgier.
  return "E-Arithmetic error";
}

}  // namespace

void kgier(bool completingUpdate) {
  using namespace aritherror;
  Routine here{"KGIER"};
  if (completingUpdate) {
    say("\n   This occurred while completing {}.", currentaction);
  } else if (first.fault == Fault::None) {
    // No heading here: ovapw3 has written it already when ovaprw2 found a problem that the
    // processor noted. A statement that calls kgier itself comes with a fault set, and gets the
    // heading in the next branch.
    say("\n   This occurred doing {},\n    {}.", currentaction, currentaction2);
  } else {
    say("\n    Arithmetic error report\n    -----------------------\n\n %% Error doing {},\n    {}.",
        currentaction, currentaction2);
  }
  // Prints the fault and its indices as well as giving the code, so it must stay between the
  // opening lines and the values that explain adds.
  const char* const code = describe(first);
  // An empty std::function would throw when called, and that would replace the failure being
  // reported.
  if (explain) explain(!completingUpdate);
  if (!completingUpdate) say("\n    This occurred doing {},\n    {}.", currentaction, currentaction2);
  ovmanref::manreftt("ovd9.7.4");
  say("\n    If you have a log file search for \"Arithmetic error report\" to locate the\n"
      "    start of the report.\n\n    End of arithmetic error report\n    ------------------------------");
  // The code points to a string literal, so it is still valid here. fail() throws, which keeps the
  // promise of [[noreturn]].
  fail(code);
}
