#pragma once
// The linear system of a pass. Entries of endogenous components go to the left-hand side; those of shocked
// components, times their shocks, add up to the right-hand sides.

#include <functional>
#include <vector>

#include "eqsystem/whole_matrix.h"
#include "registry/selection.h"
#include "solve/solve.h"

/// The shocks that one pass applies, by column of the whole system: for the whole shock first, then for each
/// subtotal. Components without a shock have 0.
using PassShocks = std::vector<std::vector<float>>;

class LinearSystem : public EquationSystem {
 public:
  /// Gives every endogenous component its column.
  void setClosure(const Selection& exogenous);
  /// Forgets the last pass and takes the shocks of the next one. From then on only submatrices of variables
  /// that are endogenous or shocked are asked for (rxinc1::smnd).
  void begin(PassShocks shocks);
  /// The shocks of a pass that is over, for their room.
  PassShocks takeBackShocks() { return std::move(shocks_); }
  void receive(int equation, int variable, std::span<const Entry> entries) override;
  void tellReceived() const override;
  /// Takes equations that have been delivered before, or that stood on a file.
  void take(const WholeMatrix& matrix);

  /// Helps out a system that is structurally singular: each of these equations now says that one of these
  /// endogenous components doesn't change. Both are known by their places on the left-hand side.
  void kgsing(const std::vector<int>& rows, const std::vector<int>& columns);

  const LeftSide& left() const { return left_; }
  /// The right-hand sides, in the order of the shocks: the sums of coefficient times shock, which the
  /// solution then replaces.
  RightSides right();
  /// The solution for the whole shock.
  const std::vector<float>& solution() const { return right_.front(); }

  /// The changes of all components of the system in one part: what was solved, and what was shocked.
  void putIntoVariables(int part) const;

  /// How users know the rows and columns of the left-hand side.
  SystemNames names() const;
  /// The submatrices that some entries of the left-hand side belong to, with all positions that they can
  /// have. deliver brings the equations of the pass with their zeros.
  std::vector<LeftSide> kgsim3sm(const std::vector<int>& entries,
                                 const std::function<void(EquationSystem&)>& deliver) const;

 private:
  void place(int row, int column, float value);

  Store<int> leftColumn_;         ///< by column of the whole system: its place on the left-hand side, or 0
  std::vector<int> wholeColumn_;  ///< and back
  LeftSide left_;
  /// Entries of the last submatrix: on the left-hand side, and times a shock.
  int newLeft_ = 0, newShocked_ = 0;
  PassShocks shocks_;
  std::vector<std::vector<float>> right_;
};
