// Arithmetic problems of the model's statements. The processor keeps a flag for each kind of floating-point
// problem until it is asked; guarded integer arithmetic keeps one of its own.

#include "support/arithmetic.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>

#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

constexpr int problemsShown = 20;  // in a run where they are warnings

int overflowed() {
  ovbas1::intarithproblem = true;
  return 1;
}

/// The power, or the first one on the way to it that is too large for an integer.
std::int64_t power(int base, int exponent) {
  if (base == 1 || exponent == 0) return 1;
  if (base == -1) return exponent % 2 == 0 ? 1 : -1;
  if (base == 0 || exponent < 0) return 0;
  std::int64_t result = 1;
  while (exponent-- > 0 && std::llabs(result) <= std::numeric_limits<int>::max()) result *= base;
  return result;
}

/// What the running statement does, or its update.
std::string doing(bool completingUpdate) {
  return (completingUpdate ? "while completing " : "while calculating ") + aritherror::currentaction;
}

/// Tells of the problems noted since the last check, if there are any. True when they should end the run.
/// ofStatement: the arithmetic error report follows then, which tells when they arose.
bool ovapw3(std::string_view when, std::string_view where, std::string& problem, bool ofStatement = false) {
  if (!arithmeticProblem() && !ovbas1::intarithproblem) return false;
  problem = ovaprb();
  const int found = ++ovbas1::numberarithmeticproblemsfound;
  const bool fatal = ovbas1::arithmeticproblemfatal;
  const std::string code = filled("W-Arithmetic problem - {}", problem);
  if (fatal || found <= problemsShown) {
    if (fatal && ofStatement) say("\n    Arithmetic error report\n    -----------------------");
    if (fatal) {
      say("\n %% Have encountered the following arithmetic problem(s)\n   {}", problem);
    } else {
      warn(code, "\n %%WARNING. Have encountered the following arithmetic problem(s)\n   {}", problem);
    }
    if (!fatal || !ofStatement) {
      say(" This problem occurred\b {}", when);
      if (!where.empty()) say(" {}", where);
      ovmanref::manreftt("ovd9.7.4");
    }
  }
  if (!fatal && found > problemsShown) noteWarning(code);
  return fatal;
}

}  // namespace

int ovintop(char op, int a, int b) {
  if (ovbas1::intarithproblem) return 1;
  std::int64_t result = 0;
  switch (op) {
    case '+':
      result = std::int64_t{a} + b;
      break;
    case '-':
      result = std::int64_t{a} - b;
      break;
    case '*':
      result = std::int64_t{a} * b;
      break;
    case '^':
      if (a == 0 && b < 0) return overflowed();
      result = power(a, b);
      break;
    default:
      failInternally(filled("E-Unexpected OpType: {}", op));
  }
  return result == static_cast<int>(result) ? static_cast<int>(result) : overflowed();
}

std::string ovaprb() {
  struct Problem {
    int flag;
    const char* name;
  };
  constexpr Problem problems[] = {{FE_OVERFLOW, "arithmetic overflow"},
                                  {FE_DIVBYZERO, "division by zero"},
                                  {FE_INVALID, "invalid operation"}};
  const int flags = std::fetestexcept(FE_OVERFLOW | FE_DIVBYZERO | FE_INVALID);
  std::string text;
  for (const Problem& problem : problems) {
    if (flags & problem.flag) text += (text.empty() ? "" : ", ") + std::string(problem.name);
  }
  if (ovbas1::intarithproblem) text += text.empty() ? "integer overflow" : ", integer overflow";
  std::feclearexcept(FE_ALL_EXCEPT);
  ovbas1::intarithproblem = false;
  return text;
}

void tellNoNumber(std::string_view name, std::string_view what, std::string_view where) {
  if (ovbas1::arithmeticproblemfatal) {
    say("\n %% The value of {}\b {} {}.", name, where, what);
    fail("E-Arithmetic problem - value on a data file");
  }
  ++ovbas1::numberarithmeticproblemsfound;
  warn("W-Arithmetic problem - value on a data file",
       "\n %%WARNING. This is an arithmetic problem: the value of {}\b {} {}.", name, where, what);
}

void ovaprw() {
  if (!arithmeticProblem() && !ovbas1::intarithproblem) return;
  ovaprw(filled("before calculating {}", aritherror::currentaction), aritherror::currentaction2);
}

void ovaprw(std::string_view when, std::string_view where) {
  std::string problem;
  if (!ovapw3(when, where, problem)) return;
  Routine here{"OVAPRW"};
  fail(filled("E-Arithmetic problem - {}", problem));
}

bool ovapw2(std::string_view when, std::string_view where) {
  std::string problem;
  return ovapw3(when, where, problem);
}

void ovaprw2(bool completingUpdate) {
  if (!arithmeticProblem() && !ovbas1::intarithproblem) return;
  std::string problem;
  if (!ovapw3(doing(completingUpdate), aritherror::currentaction2, problem, true)) return;
  Routine here{"OVAPRW2"};
  aritherror::first = {};
  kgier(completingUpdate);
}
