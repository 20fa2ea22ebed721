#pragma once
// Sparse LU factors of a square matrix P A Q = L U.
//
// A first analysis permutes the matrix to block upper triangular form and chooses the pivots of every
// diagonal block by their size and by the fill they cause. It leaves an Order: which row and column stand at
// each pivot position. From then on only the diagonal blocks have factors; what lies above them is used as it
// came. The same order serves every later matrix with the same pattern: prepare() lays out the factors once,
// factorise() computes them for new values.
//
//   Order order = analyse(matrix, controls).order;
//   Factors factors = prepare(matrix, order);
//   factorise(factors);             // again after new values
//   solve<1>(factors, x.data());
//
// All positions count from zero here. Values are single precision. Vectors grow through one gate, so that a
// lack of memory ends in a message.

#include <cstdint>
#include <limits>
#include <vector>

#include "solve/lu/room.h"

namespace lu {

/// A square matrix, entry by entry in column order.
struct Matrix {
  int size = 0;
  std::vector<int> start;  ///< of each column, and the end of the last one
  std::vector<int> row;
  std::vector<float> value;
};

/// A diagonal block: consecutive pivot positions.
struct Block {
  int first = 0;
  int size = 0;
  int sparse = 0;           ///< pivots eliminated one by one; the rest of the block is a full matrix
  bool triangular = false;  ///< a run of blocks of one pivot each: has no factors but its diagonal
  std::int64_t full = 0;    ///< where its full matrix begins in Factors::full
  int end() const { return first + size; }
  int rest() const { return size - sparse; }
};

/// The row and the column of the matrix that stand at each pivot position, and the diagonal blocks.
struct Order {
  std::vector<int> row, column;
  std::vector<Block> blocks;
};

struct Controls {
  float threshold = 0.1f;    ///< a pivot's least size relative to the largest entry of its column
  float fullDensity = 0.6f;  ///< what is left of a block is a full matrix from this density on
  bool everywhere = false;   ///< look at all lines that could hold a better pivot, not only at a few
  bool sparseOnly = false;   ///< all pivots are eliminated one by one, and each exceeds the threshold
  bool diagonal = false;     ///< only the entries that are on the diagonal already can be pivots
  std::int64_t mostEntries = std::numeric_limits<int>::max();  ///< while pivots are chosen
};

struct Analysis {
  Order order;
  int rank = 0;                            ///< structural: most entries a diagonal can have
  std::vector<int> idleRows, idleColumns;  ///< those left without an entry on it, in pairs
};

struct Factors {
  int size = 0;
  Order order;

  // The matrix in pivot order: of each column first the part inside its block, then the part above. In a
  // triangular block only the diagonal entry counts as inside.
  std::vector<int> start, above, row;
  std::vector<float> value;
  std::vector<int> place;  ///< where each entry of the matrix went

  // L without its diagonal of ones, U without its diagonal, by columns.
  std::vector<std::int64_t> lowerStart, upperStart;
  std::vector<int> lowerRow, upperRow;
  std::vector<float> lower, upper;
  std::vector<float> inverse;  ///< 1 / pivot; 0 where there is none

  std::vector<float> full;  ///< the full matrices by columns, factorised in place
  std::vector<int> swap;    ///< row exchanged with each row of a full matrix, counted within it

  mutable std::vector<float> work;  ///< room for one column, or for the right-hand sides of a solution

  std::int64_t entries() const;  ///< of all factors
};

struct Outcome {
  int rank = 0;
  float growth = 0;                        ///< largest factor a pivot row was multiplied by
  int weakest = -1;                        ///< column of the matrix whose pivot that was
  bool shrunk = false;                     ///< a pivot is far smaller than with the values before
  std::vector<int> idleRows, idleColumns;  ///< rows and columns of the matrix that found no pivot
};

/// Most entries of a matrix that can stand on its diagonal together: columnOf[row], or -1. Returns their
/// number.
int matchRows(const Matrix& matrix, std::vector<int>& columnOf);

/// Diagonal blocks of the matrix whose rows are matched with columns: the columns in block order, and where
/// blocks begin, with the end as one more. No entry lies below the blocks.
void findBlocks(const Matrix& matrix, const std::vector<int>& columnOf, std::vector<int>& columns,
                std::vector<int>& starts);

/// Pivots of one block by threshold and fill: the rows and columns in pivot order. Returns how many are
/// eliminated one by one; the rest has become a full matrix.
int choosePivots(const Matrix& block, const Controls& controls, Room& room, std::vector<int>& rows,
                 std::vector<int>& columns);

/// Finds the blocks and pivots of a matrix. Stops after the blocks when the structural rank is short.
Analysis analyse(const Matrix& matrix, const Controls& controls, Room& room);
/// The same with room of its own.
Analysis analyse(const Matrix& matrix, const Controls& controls);

/// Lays out the matrix and its factors in the given order, with the values of the matrix if it has any.
Factors prepare(const Matrix& matrix, Order order);

/// Computes the factors from the values in pivot order.
Outcome factorise(Factors& factors);

/// Factorises a full matrix by columns with its largest pivots in place; the row exchanged with each row goes
/// to swap. Columns without a pivot are listed. Returns the rank.
int factoriseFull(int size, float* matrix, int* swap, std::vector<int>& idleColumns);

/// How many refinements an error has to vanish in, and in how many ways values are moved meanwhile.
struct Trial {
  int refinements, ways;
};
constexpr Trial quick{3, 2}, thorough{10, 8};

/// Whether refinement with the factors makes an error vanish. With those of a singular matrix it never does,
/// with poor pivots not in a quick trial.
bool isSound(const Factors& factors, const Trial& trial);

/// The rows and columns that keep a matrix from being solved, in pairs: what is left without them can be
/// solved. Each pair takes an analysis, so that the search ends after this many.
constexpr int mostIdle = 20;
Outcome findDeficiency(Matrix matrix, const Controls& controls);

/// Right-hand sides that are solved together when there is more than one.
constexpr int together = 8;

/// Solves in place for one or for several right-hand sides, with the matrix or with its transpose. The values
/// stand row by row, one for each right-hand side. Width is 1 or together.
template <int Width>
void solve(const Factors& factors, float* values, bool transposed = false);

/// Logarithms of row and column factors that bring all entries as close to magnitude 1 as they can. Those of
/// a similar matrix are a good start; without them the lists are empty.
void findScaling(const Matrix& matrix, std::vector<float>& rowLogarithm, std::vector<float>& columnLogarithm);

}  // namespace lu
