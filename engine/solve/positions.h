#pragma once
// Positions of entries: the left-hand side of a pass by columns, held against the positions that known pivots
// were found for.

#include <vector>

#include "solve/lu/lu.h"
#include "solve/pass_system.h"

/// The left-hand side by columns, and where each of its entries went.
struct Sorted {
  lu::Matrix matrix;
  std::vector<int> at;
};
Sorted sortByColumn(const LeftSide& left, const float* values, bool transpose);
Sorted sortByColumn(const PassSystem& system);  ///< as it is factorised

/// Where each entry of a matrix stands in a pattern; -1 for a new position.
std::vector<int> locate(const lu::Matrix& matrix, const lu::Matrix& pattern);

/// A pattern with the new positions of a matrix, and the values of the matrix.
lu::Matrix unite(const lu::Matrix& pattern, const lu::Matrix& matrix, const std::vector<int>& found);

/// Whether nothing stands below the diagonal blocks of an order, and something on its diagonal wherever a
/// block is triangular.
bool suits(const lu::Matrix& matrix, const lu::Order& order);

/// Triangular blocks with an entry below their diagonal become ones that have factors.
void openBlocks(lu::Order& order, const lu::Matrix& pattern);

/// What new positions mean for known pivots.
enum class Reuse {
  Impossible,
  Above,  ///< they lie above the diagonal blocks, which stay as they are
  Inside  ///< some lie in the blocks, whose factors change their shape
};

/// Tells the equation and the variable of every new position, and where it lies: in pivot order when the
/// known pivots may take them in.
void tellNewPositions(const PassSystem& system, const lu::Matrix& matrix, const std::vector<int>& found,
                      const lu::Order& order);

/// Whether the known pivots can take in the new positions; tells the user why not.
Reuse takeIn(const lu::Matrix& matrix, const std::vector<int>& found, const lu::Order& order,
             const SolveSettings& settings);

/// The same in the older method: new entries have to stand where the factors have theirs.
Reuse takeInOlder(const lu::Matrix& matrix, const std::vector<int>& found, const lu::Factors& factors);
