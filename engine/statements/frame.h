#pragma once
// The one frame that every generated statement runs in. The frame decides whether the statement is due,
// describes it for error reports, looks for arithmetic problems before and after it, and reports what its
// arithmetic can't do. The statement itself is its loops and its formula.

#include <array>
#include <cmath>
#include <initializer_list>
#include <span>

#include "registry/letters.h"
#include "statements/pass.h"
#include "statements/submatrix.h"
#include "support/arithmetic.h"

namespace frame {

/// Which divisions by zero give their default values in a statement; others are errors.
enum class ByZero { Fault, ZeroByZero, NonzeroByZero, Both };

/// What a statement tells of itself.
struct Facts {
  const char* routine;    ///< S00011
  const char* name;       ///< what it computes: a coefficient, variable or set; the text of an assertion
  int item;               ///< its number among the statements; of a submatrix its place in the equations
  const char* file = "";  ///< of the model's description, and the line where it stands there
  int line = 0;
  ByZero byZero = ByZero::Fault;
  bool initial = false;    ///< runs on the first pass only
  bool condensed = false;  ///< introduced during condensation
};

/// One operation of a statement that can fail: which one of its kind it is, and the indices that are in force
/// there.
struct Operation {
  struct Index {
    const char* name;
    int set;
  };
  int number;
  std::array<Index, 10> indices{};
};

/// Carries out the operations of one statement that can fail. One that does counts as 1; the loops go on, and
/// the first one is reported when they are done.
class Arithmetic {
 public:
  explicit Arithmetic(ByZero byZero) : byZero_(byZero) {}

  template <class... Positions>
  float divide(float a, float b, const Operation& division, Positions... positions) {
    if (b != 0) [[likely]]
      return a / b;
    return quotientByZero(a, b, division, {positions...});
  }
  template <class... Positions>
  float power(float base, float exponent, const Operation& power, Positions... positions) {
    const Fault fault = faultOfPower(base, exponent);
    if (fault == Fault::None) [[likely]]
      return std::pow(base, exponent);
    return fails(fault, base, exponent, power, {positions...});
  }
  /// The same in whole numbers.
  template <class... Positions>
  int wholePower(int base, int exponent, const Operation& power, Positions... positions) {
    const auto a = static_cast<float>(base), b = static_cast<float>(exponent);
    Fault fault = faultOfPower(a, b);
    if (fault == Fault::None && exponent < 0) fault = Fault::IntegerToNegative;
    if (fault == Fault::None) [[likely]]
      return ovintop('^', base, exponent);
    return static_cast<int>(fails(fault, a, b, power, {positions...}));
  }
  template <class... Positions>
  float squareRoot(float x, const Operation& root, Positions... positions) {
    return x >= 0 ? std::sqrt(x) : fails(Fault::SquareRoot, x, 0, root, {positions...});
  }
  template <class... Positions>
  float loge(float x, const Operation& logarithm, Positions... positions) {
    return x > 0 ? std::log(x) : fails(Fault::Loge, x, 0, logarithm, {positions...});
  }
  template <class... Positions>
  float log10(float x, const Operation& logarithm, Positions... positions) {
    return x > 0 ? std::log10(x) : fails(Fault::Log10, x, 0, logarithm, {positions...});
  }
  int faults() const { return faults_; }
  void tellDefaults() const;

 private:
  using Positions = std::initializer_list<int>;
  static Fault faultOfPower(float base, float exponent) {
    if (base > 0 || (base == 0 && exponent > 0)) return Fault::None;
    if (base == 0) return exponent == 0 ? Fault::ZeroToZero : Fault::ZeroToNegative;
    if (exponent == 0) return Fault::NegativeToZero;
    return exponent == std::trunc(exponent) ? Fault::None : Fault::NegativeToFraction;
  }
  [[gnu::cold, gnu::noinline]] float quotientByZero(float a, float b, const Operation& division,
                                                    Positions positions);
  [[gnu::cold, gnu::noinline]] float fails(Fault fault, float value1, float value2,
                                           const Operation& operation, Positions positions);
  ByZero byZero_;
  int faults_ = 0;
  int zeroByZero_ = 0, nonzeroByZero_ = 0;
};

/// Collects the positions where an assertion fails.
class Assertion {
 public:
  Assertion(const char* text, std::span<const int> sets, const Arithmetic& arithmetic)
      : text_(text), sets_(sets), arithmetic_(arithmetic) {}

  /// A position whose test can't be worked out fails, whatever the test says.
  template <class... Positions>
  void holds(bool test, Positions... positions) {
    if (test && arithmetic_.faults() == faultsBefore_) [[likely]]
      return;
    fails({positions...});
  }
  bool failed() const { return failed_; }

 private:
  [[gnu::cold, gnu::noinline]] void fails(std::initializer_list<int> positions);
  const char* text_;
  std::span<const int> sets_;
  const Arithmetic& arithmetic_;
  int faultsBefore_ = 0;
  bool failed_ = false;
};

using Compute = void (*)(Arithmetic& arithmetic);

/// A formula for a coefficient.
void formula(const Pass& pass, const Facts& facts, Compute compute);
/// An assertion; the sets are those of its quantifiers as written.
void assertion(const Pass& pass, const Facts& facts, std::initializer_list<int> sets,
               void (*test)(Assertion& assertion, Arithmetic& arithmetic));
/// A condition that chooses elements of a set. The flags, one an element, are what the SET statement that
/// follows makes the set and its subset relation from.
void setFormula(const Pass& pass, const Facts& facts, int subset, int bigSet,
                void (*choose)(int* flags, Arithmetic& arithmetic));
/// A variable that was substituted out of the system.
void backsolve(const Pass& pass, const Facts& facts, const char* equation, Compute compute);
/// The change of a coefficient, which then becomes its new value.
void update(const Pass& pass, const Facts& facts, int coefficient, UpdateKind kind, Compute compute);

/// Says which equation comes next.
void equation(const Pass& pass, const char* name);
/// What an equation holds of one variable; the facts name the variable.
void submatrix(const Pass& pass, const Facts& facts, const char* equationName, int equation, int variable,
               void (*compute)(Entries& entries, Arithmetic& arithmetic));

/// Gives coefficients their arrays, each in the one pass that does so.
void allocate(const Pass& pass, std::initializer_list<int> coefficients);
void allocateForReports(const Pass& pass, std::initializer_list<int> coefficients);
/// Empties a coefficient before the first of several statements that give parts of it, so that none finds
/// what the last pass left. Data get their values on the first pass only.
void startAnew(const Pass& pass, int item, int coefficient, bool isData);
/// Sets what divisions by zero give from here to the end of the pass.
void defaultForZeroByZero(const Pass& pass, float value);
void defaultForNonzeroByZero(const Pass& pass, float value);

}  // namespace frame
