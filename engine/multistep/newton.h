#pragma once
// Newton's method. Equations in levels tell by the variable $del_Newton how far they are from being
// fulfilled; a unit shock to it removes these errors, as far as a linear step can.

#include <string_view>
#include <vector>

#include "statements/submatrix.h"

/// Collects the errors from the column of the variable.
class EquationErrors : public EquationSystem {
 public:
  explicit EquationErrors(int variable);
  void receive(int equation, int variable, std::span<const Entry> entries) override;

  /// Lists the equations whose errors are larger than the user cares for, and sums all up. The heading
  /// says which data they are worked out from.
  void kgrele(std::string_view heading) const;

 private:
  int variable_;
  std::vector<float> errors_;  ///< by row
};
