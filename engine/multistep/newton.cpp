// Errors of equations in levels.

#include "multistep/newton.h"

#include <cmath>

#include "eqsystem/names.h"
#include "registry/rxinc1.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/messages.h"

// Gathers the entries that one variable has in the equations into a vector with one place for each
// row, then reports them. Rows that receive never fills keep the zero from construction, so kgrele
// counts them as fulfilled; it is of use only after the entries have come in.
EquationErrors::EquationErrors(int variable) : variable_(variable), errors_(rxinc1::totrow) {}

void EquationErrors::receive(int equation, int variable, std::span<const Entry> entries) {
  if (variable != variable_) return;
  for (const Entry& entry : entries) {
    // With 10 for rowbf and entry.row 3 the index is 12, which kgrele reads as row 13.
    errors_[rxinc1::rowbf(equation) + entry.row - 1] = entry.value;
  }
}

void EquationErrors::kgrele(std::string_view heading) const {
  Routine here{"KGRELE"};
  say("\n {}.", heading);
  float squares = 0, sum = 0, largest = 0;
  int worst = 0;
  for (int row = 1; row <= rxinc1::totrow; ++row) {
    const float error = errors_[row - 1], size = std::abs(error);
    if (size > setup::options.newton.leastError)
      say(" Newton error = {} in equation {}.", error, oveqn0(row));
    squares += error * error;
    sum += size;
    if (size > largest) largest = size, worst = row;
  }
  say("\n  The norm of this del_Newton terms vector is {}.\n"
      " Sum of absolute values of the del_Newton terms is {}.",
      std::sqrt(squares), sum);
  // No error was above zero, so there is no largest one, and errors_[worst - 1] would lie before
  // the vector.
  if (worst == 0) return;
  say(" Largest $del_Newton term is in equation {}.\n\n The $del_newton term in this is {}.", oveqn0(worst),
      errors_[worst - 1]);
}
