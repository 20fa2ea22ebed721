#pragma once
// What the parts of the linear solution share with one another: the system of the pass and what is remembered
// of earlier ones.

#include <memory>
#include <string>
#include <vector>

#include "solve/lu/lu.h"
#include "solve/solve.h"

/// The left-hand side and, when the user wants the equations scaled, what its rows and columns are multiplied
/// by before it is factorised. Whatever judges a solution works with the entries as they came.
struct PassSystem {
  const RunPosition& at;
  const LeftSide& left;
  const SolveSettings& settings;
  const SystemNames& names;
  std::vector<float> scaledValue;  ///< empty without scaling, as are the factors
  std::vector<float> rowFactor, columnFactor;

  /// The older method looks for pivots row by row: it factorises the transpose.
  bool transposed() const { return settings.transpose || settings.older; }
  int size() const { return left.size; }
  int entries() const { return left.value.size(); }
  const float* valueToFactorise() const {
    return scaledValue.empty() ? left.value.data() : scaledValue.data();
  }
};

/// Positions of a left-hand side and the pivots found for it.
struct KnownPivots {
  lu::Matrix pattern;  ///< without values
  lu::Order order;
};

/// What the solution of the right-hand sides works with: some of them together, the values of an equation
/// side by side.
struct ColumnRoom {
  std::vector<float> right, solution;
  std::vector<float> left;     ///< what the solution leaves of the equations, then its correction
  std::vector<float> largest;  ///< largest value that each component has had
  std::vector<float> terms;    ///< of each equation: sum of the sizes of its terms
  std::vector<float> solved;   ///< and the largest solution in it
  std::vector<double> sum;
};

struct SolverMemory::Content {
  /// Of the first pass of the run, and of the latest analysis.
  std::shared_ptr<const KnownPivots> first, latest;
  lu::Factors factors;
  std::shared_ptr<const KnownPivots> laidOut;  ///< the pivots that the factors are laid out for

  // Entry by entry the last left-hand side, and where its values go in the factors: most passes bring the
  // same positions.
  std::vector<int> row, column, place;

  bool fromFile = false;  ///< the latest pivots come from an LU file: they serve on the first pass already
  /// Of the last left-hand side. Once one has been scaled, all later ones are.
  std::vector<float> rowFactor, columnFactor;

  ColumnRoom columns;
  int weakest = 0;  ///< row of the left-hand side with the weakest of the known pivots, in the older method
  lu::Room room;    ///< for entries while pivots are chosen
  std::int64_t largestFactors = 0, largestRoom = 0;

  float size = 0;  ///< of the last solution
  int newtonCorrections = 0;
};

StoreUse useOf(const SolverMemory::Content& memory);

/// Entries of the factors and of the blocks above them, as the older method counts them.
std::int64_t entriesOfOlderFactors(const lu::Factors& factors);

/// Explains why the left-hand side can't be solved: it has positions for too few pivots, or values.
void reportSingular(const PassSystem& system, lu::Analysis structural, SolveReport& report);
void reportSingular(const PassSystem& system, const lu::Outcome& numerical, SolveReport& report);

/// Tells of rows and columns without any entry other than zero. Returns whether one has no entry at all.
bool reportEmpty(const PassSystem& system);

/// Finds the factors that bring all entries as close to magnitude 1 as they can, from those of the pass
/// before if there are any.
void scale(PassSystem& system);

/// Factorises the left-hand side, with known pivots where they fit. The factors stay in memory. A singular
/// left-hand side is explained to the user and noted in the report; one that only looks so is scaled.
void factorise(PassSystem& system, SolverMemory::Content& memory, SolveReport& report);

/// The same without known pivots, after those that served have turned out not to fit.
void factoriseAfresh(PassSystem& system, SolverMemory::Content& memory, SolveReport& report);

/// Solves all right-hand sides and warns of results and equations that aren't accurate. Solves nothing and
/// returns false when known pivots have served and don't fit well enough.
bool solveColumns(const PassSystem& system, SolverMemory::Content& memory, const RightSides& right,
                  SolveReport& report);

/// Whether an equation is satisfied badly: its residual against the sum of the absolute values of all its
/// terms.
bool badlySatisfied(double residual, double terms);
