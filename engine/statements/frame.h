#pragma once
// The one frame that every generated statement runs in. The frame decides whether the statement is due,
// describes it for error reports, looks for arithmetic problems before and after it, and reports its
// divisions by zero. The statement itself is its loops and its formula.

#include <array>
#include <initializer_list>
#include <span>

#include "statements/pass.h"
#include "statements/submatrix.h"

namespace frame {

/// What a division by zero does in a statement.
enum class ByZero {
  Fault,       ///< it is an error
  ZeroByZero,  ///< 0/0 gives the default value, anything else is an error
  Both         ///< both give their default values
};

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

/// One division of a statement: its number, and the indices that are in force there.
struct Division {
  struct Index {
    const char* name;
    int set;
  };
  int number;
  std::array<Index, 10> indices{};
};

/// Carries out the divisions of one statement. A division by zero that is an error counts as 1; the loops go
/// on, and the first one is reported when they are done.
class Divisions {
 public:
  explicit Divisions(ByZero byZero) : byZero_(byZero) {}

  template <class... Positions>
  float operator()(float a, float b, const Division& division, Positions... positions) {
    if (b != 0) [[likely]]
      return a / b;
    return byZero(a, b, division, {positions...});
  }
  int faults() const { return faults_; }
  void tellDefaults() const;

 private:
  [[gnu::cold, gnu::noinline]] float byZero(float a, float b, const Division& division,
                                            std::initializer_list<int> positions);
  ByZero byZero_;
  int faults_ = 0;
  int zeroByZero_ = 0, nonzeroByZero_ = 0;
};

/// Collects the positions where an assertion fails.
class Assertion {
 public:
  Assertion(const char* text, std::span<const int> sets, const Divisions& divide)
      : text_(text), sets_(sets), divide_(divide) {}

  /// A position whose test divides by zero fails, whatever the test says.
  template <class... Positions>
  void holds(bool test, Positions... positions) {
    if (test && divide_.faults() == faultsBefore_) [[likely]]
      return;
    fails({positions...});
  }
  bool failed() const { return failed_; }

 private:
  [[gnu::cold, gnu::noinline]] void fails(std::initializer_list<int> positions);
  const char* text_;
  std::span<const int> sets_;
  const Divisions& divide_;
  int faultsBefore_ = 0;
  bool failed_ = false;
};

using Compute = void (*)(Divisions& divide);

/// A formula for a coefficient.
void formula(const Pass& pass, const Facts& facts, Compute compute);
/// An assertion; the sets are those of its quantifiers as written.
void assertion(const Pass& pass, const Facts& facts, std::initializer_list<int> sets,
               void (*test)(Assertion& assertion, Divisions& divide));
/// A condition that chooses elements of a set. The flags, one an element, are what the SET statement that
/// follows makes the set and its subset relation from.
void setFormula(const Pass& pass, const Facts& facts, int subset, int bigSet,
                void (*choose)(int* flags, Divisions& divide));
/// A variable that was substituted out of the system.
void backsolve(const Pass& pass, const Facts& facts, const char* equation, Compute compute);
/// The change of a coefficient, which then becomes its new value.
void update(const Pass& pass, const Facts& facts, int coefficient, char kind, Compute compute);

/// Says which equation comes next.
void equation(const Pass& pass, const char* name);
/// What an equation holds of one variable; the facts name the variable.
void submatrix(const Pass& pass, const Facts& facts, const char* equationName, int equation, int variable,
               void (*compute)(Entries& entries, Divisions& divide));

/// Gives coefficients their arrays, each in the one pass that does so.
void allocate(const Pass& pass, std::initializer_list<int> coefficients);
void allocateForReports(const Pass& pass, std::initializer_list<int> coefficients);
/// Sets what divisions by zero give from here to the end of the pass.
void defaultForZeroByZero(const Pass& pass, float value);
void defaultForNonzeroByZero(const Pass& pass, float value);

}  // namespace frame
