#pragma once
// Arithmetic problems of the model's statements: overflow, division by zero and what the model's language
// forbids. The processor notes floating-point problems without stopping; they are looked for before and after
// each statement.
//
// A generated statement describes itself in aritherror, calls ovaprw, computes and calls ovaprw2. When it
// meets a forbidden operation itself, it keeps the first one in aritherror::first and calls kgier instead of
// ovaprw2.

#include <cfenv>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "support/shared_count.h"
#include "support/statement_kind.h"

/// What the model's language does not allow.
enum class Fault {
  None,
  DivisionByZero,
  ZeroByZero,     ///< where the model gives a value for other divisions by zero only
  NonzeroByZero,  ///< where the model gives a value for zero by zero only
  ZeroToZero,
  ZeroToNegative,
  NegativeToZero,
  NegativeToFraction,
  IntegerToNegative,  ///< in an integer expression
  SquareRoot,
  Loge,
  Log10
};

/// Module aritherror: the statement that is running, and the first forbidden operation in it.
namespace aritherror {

struct Index {
  std::string name, set, element;
  int position = 0;
};

struct FirstFault {
  Fault fault = Fault::None;
  int number = 0;              ///< which division (or power, or LOGE ...) of the statement, counted from 1
  float value1 = 0;            ///< numerator, value raised to a power or argument of a function
  float value2 = 0;            ///< denominator or power
  std::vector<Index> indices;  ///< the ALL and SUM indices in force
};

inline std::string currentaction;  ///< what it does, for example: formula for coefficient "V1PUR"
/// Where it stands, for example: at line 220 in the KMD file "land.model".
inline std::string currentaction2;
inline int currentigno = 0;  ///< its number among the statements
inline StatementKind currentigtp = StatementKind::None;
inline int currentline = 0;      ///< its line in the KMD file
inline std::string currentfile;  ///< the name of that file
inline FirstFault first;

/// Adds the failing expression, the statement's text and the values it used to the error report; or only the
/// values, when the statement itself is done.
inline std::function<void(bool withText)> explain;

}  // namespace aritherror

namespace ovbas1 {
inline bool arithmeticproblemfatal = true;         ///< false: problems are warnings
inline SharedCount numberarithmeticproblemsfound;  ///< in the run, its servants included
inline bool intarithproblem = false;  ///< guarded integer arithmetic has overflowed since the last check
}  // namespace ovbas1

/// a op b for the operators + - * ^; 1 after an overflow, which the next check reports.
int ovintop(char op, int a, int b);

/// Looks for problems that earlier work has left, so that the running statement isn't blamed for them.
void ovaprw();
/// The same before or after other work; the texts say when and where ("before calling subroutine KGCBSL").
void ovaprw(std::string_view when, std::string_view where = {});
/// Looks for problems in the running statement, or in completing its update. Ends the run unless they are
/// warnings.
void ovaprw2(bool completingUpdate = false);

/// Looks for problems without ending the run. Answers whether they must end it.
bool ovapw2(std::string_view when, std::string_view where);

/// A value of the data that isn't a number, or is infinite, is a problem like others. The texts tell which
/// value, what it is and where it stands.
void tellNoNumber(std::string_view name, std::string_view what, std::string_view where);

/// Whether the processor has noted a problem. Cheap enough for inner loops.
inline bool arithmeticProblem() {
  return std::fetestexcept(FE_OVERFLOW | FE_DIVBYZERO | FE_INVALID) != 0;
}
/// Looks for a problem after each component of a long work, and names the component: "for x(food).". Answers
/// whether the run must end when all of them are done.
template <class Name>
bool ovapsc(std::string_view when, std::string_view where, Name name) {
  return arithmeticProblem() && ovapw2(when, std::string(where) + ' ' + name() + '.');
}
/// The names of the problems noted, which are forgotten; empty when there are none.
std::string ovaprb();

/// The arithmetic error report: on the fault in aritherror::first, or without one on problems that the
/// processor has noted. Ends the run.
[[noreturn]] void kgier(bool completingUpdate = false);
