#pragma once
// Positions of entries: the left-hand side of a pass held against the positions that known pivots were found
// for.

#include <span>
#include <vector>

#include "solve/lu/lu.h"
#include "solve/pass_system.h"

/// A left-hand side by columns, and where each of its entries went.
struct Sorted {
  lu::Matrix matrix;
  std::vector<int> at;
};
Sorted sortByColumn(const LeftSide& left, const float* values, bool transpose);
Sorted sortByColumn(const PassSystem& system);  ///< as it is factorised

/// Some positions of the matrix that is factorised: rows and columns, from 1.
struct Positions {
  std::span<const int> row, column;
};
Positions positionsOf(const LeftSide& left, bool transpose);
Positions positionsOf(const PassSystem& system);

/// Where each position stands in a pattern; -1 for a new one.
std::vector<int> locate(const Positions& positions, const lu::Matrix& pattern);

/// The entries with a new position, from 1.
std::vector<int> newOnes(const std::vector<int>& at);

/// The pattern with the new positions, each at the end of its column. All have their places in it then.
lu::Matrix widen(const lu::Matrix& pattern, const Positions& positions, std::vector<int>& at);

/// Whether nothing stands below the diagonal blocks of an order, and something on its diagonal wherever a
/// block is triangular.
bool suits(const lu::Matrix& matrix, const lu::Order& order);

/// Triangular blocks with an entry below their diagonal become ones that have factors.
void openBlocks(lu::Order& order, const lu::Matrix& pattern);

/// What new positions mean for known pivots.
enum class Reuse {
  Impossible,
  AsKnown,  ///< there are none
  Above,    ///< they lie above the diagonal blocks, which stay as they are
  Inside    ///< some lie in the blocks, whose factors change their shape
};

/// Tells the equation and the variable of every new position, and where it lies: in pivot order when the
/// known pivots may take them in.
void tellNewPositions(const PassSystem& system, const std::vector<int>& at, const lu::Order& order);

/// Whether the known pivots can take in the new positions; tells the user why not.
Reuse takeIn(const PassSystem& system, const std::vector<int>& at, const lu::Order& order);

/// The same in the older method: new entries have to stand where the factors have theirs.
bool takeInOlder(const PassSystem& system, const std::vector<int>& at, const lu::Factors& factors);
