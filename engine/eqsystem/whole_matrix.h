#pragma once
// The linearised equations of a pass with the columns of all variables, whatever the closure. An Equations
// file holds them so; LinearSystem::take() applies a closure to them.

#include <limits>
#include <string_view>
#include <vector>

#include "statements/submatrix.h"

class WholeMatrix : public EquationSystem {
 public:
  /// Room for the entries of a system that is known to have so many.
  void reserve(std::size_t entries);
  void receive(int equation, int variable, std::span<const Entry> entries) override;
  void tellReceived() const override;
  /// An entry by its row and column in the whole system.
  void add(int row, int column, float value) { entries_.push_back({row, column, value}); }

  const std::vector<Entry>& entries() const { return entries_; }

 private:
  std::vector<Entry> entries_;
  std::size_t received_ = 0;  ///< entries of the last submatrix
};

namespace equations {
inline std::size_t mostEntries = std::numeric_limits<int>::max();  ///< tests lower it
}
/// Ends the run when a matrix gets more entries than can be counted.
void refuseTooManyEntries(std::size_t entries, std::string_view where);

/// Tells of equations that hold nothing, or only zeros, and of variables that no equation holds. True when an
/// equation holds nothing: then no closure can be solved.
bool eqrcz2(const WholeMatrix& matrix);
