#pragma once
// The linear system of a pass. Entries of endogenous components go to the left-hand side; those of shocked
// components, times their shocks, add up to the right-hand sides.

#include <string>
#include <vector>

#include "closure/selection.h"
#include "solve/solve.h"
#include "statements/submatrix.h"

/// The shocks that one pass applies, by column of the whole system: for the whole shock first, then for each
/// subtotal. Components without a shock have 0.
using PassShocks = std::vector<std::vector<float>>;

class LinearSystem : public EquationSystem {
 public:
  /// Gives every endogenous component its column.
  void setClosure(const Selection& exogenous);
  /// Forgets the last pass and takes the shocks of the next one.
  void begin(PassShocks shocks);
  void receive(int equation, int variable, std::span<const Entry> entries) override;

  const LeftSide& left() const { return left_; }
  /// The right-hand sides, in the order of the shocks: the sums of coefficient times shock, which the
  /// solution then replaces.
  RightSides right();

  /// The changes of all components of the system in one part: what was solved, and what was shocked.
  void putIntoVariables(int part) const;

  std::string equationName(int row) const;
  std::string variableName(int column) const;
  bool isChange(int column) const;
  SystemNames names() const;

 private:
  struct Component {
    int variable, component;
  };
  Component componentAt(int column) const;

  Store<int>
      leftColumn_;  ///< by column of the whole system: its place on the left-hand side, 0 when exogenous
  std::vector<int> wholeColumn_;  ///< and back
  LeftSide left_;
  PassShocks shocks_;
  std::vector<std::vector<float>> right_;
};
