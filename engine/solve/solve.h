#pragma once
// One linear solution: the system of a pass goes in, the changes of all endogenous components come out, for
// the whole shock and for every subtotal. The pivots of earlier passes serve again as long as they fit.

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "solve/lu/room.h"
#include "support/run_position.h"
#include "support/store.h"

/// The left-hand side of a pass, entry by entry in any order, no position twice. The solver only reads it.
struct LeftSide {
  int size = 0;            ///< equation components = endogenous components
  Store<int> row, column;  ///< from 1 to size
  Store<float> value;
};

/// The right-hand sides of a pass, each as long as the left-hand side and solved in place. On entry a column
/// holds the sum of coefficient times shock of every equation, on return the solution. The whole shock comes
/// first, then its subtotals.
using RightSides = std::vector<std::span<float>>;

struct SolveSettings {
  bool reusePivots = true;  ///< cleared by option NRP
  bool keepAdding = true;   ///< "pivots keep adding MA48": a fresh analysis covers all positions seen so far
  enum class Modify { No, Above, Yes };
  Modify modify = Modify::Yes;  ///< "pivots modify MA48": which new positions the known pivots may take in
  bool refine = true;           ///< cleared by option NIR
  bool warn = true;             ///< cleared by option NWE: say which equations aren't satisfied accurately
  bool reportTimes = false;     ///< option CPU
  bool keepsEquations = false;  ///< the run writes an Equations file, whose users know other words
  bool tellProgress = false;    ///< automatic accuracy: tell how much of the simulation is done
  /// The last calculation, or every later one, starts from the pivots of the first pass, as in a servant.
  bool likeServant1 = false, likeServant2 = false;
  bool scale = false;        ///< "scale equations"
  bool transpose = false;    ///< command-line key -tr: factorise the transpose
  bool markowitz = false;    ///< "Markowitz pivots in MA48": search rows too, and without limit
  float threshold = 0.1f;    ///< "Harwell parameter": a pivot's least size relative to its column, 0.01 to 1
  float fullDensity = 0.6f;  ///< what is left of a block is eliminated as a full matrix from this density on
  lu::RoomSettings room;     ///< "start with", "ma48 compress" and "ma48 increase_mmnz"
  /// Option M28: pivots by row, no full matrices, the lines and the LU file of the older method.
  bool older = false;
  bool plain = false;  ///< "ma48 use_original": known pivots take in new positions above the blocks only
};

/// How the user knows the rows and columns of the left-hand side, and what else the solver can ask about
/// them.
struct SystemNames {
  std::function<std::string(int)> equation;  ///< of a row
  std::function<std::string(int)> variable;  ///< of a column
  std::function<bool(int)> isChange;  ///< a column's variable is an ordinary change; absent: percentages
  /// The submatrices that some entries belong to, with a position for every entry that they can ever have.
  std::function<std::vector<LeftSide>(const std::vector<int>& entries)> submatrices = {};
};

struct SolveReport {
  bool singular = false;                   ///< not solved; the user has been told why
  std::string failure;                     ///< the code to end the run with then
  std::vector<int> idleRows, idleColumns;  ///< structurally singular: equations that have no use, and as many
                                           ///< variables that can't be solved for
  bool reused = false;  ///< known pivots served, else the left-hand side was analysed afresh
  int blocks = 0;       ///< diagonal blocks
  int inaccurate = 0;   ///< equations not satisfied very accurately, over all right-hand sides
  float size = 0;       ///< sum of the absolute values of the solution for the whole shock
};

/// What lives from pass to pass: positions seen so far, their pivots and the structure of the factors, for
/// the first pass of the run and for the latest one.
class SolverMemory {
 public:
  SolverMemory();
  ~SolverMemory();
  SolverMemory(SolverMemory&&) noexcept;
  SolverMemory& operator=(SolverMemory&&) noexcept;

  /// Gives back all memory but what storeUse tells. Nothing is solved after that.
  void release();

  struct Content;
  Content& content() { return *content_; }
  const Content& content() const { return *content_; }

 private:
  std::unique_ptr<Content> content_;
};

/// What room for entries the linear solutions of the run have needed.
struct StoreUse {
  std::int64_t factors = 0;   ///< MMNZ and MMNZ1: entries of the largest factors, or of the analysis
  std::int64_t analysis = 0;  ///< MMNZ2: most entries while pivots were chosen
  std::int64_t size = 0;      ///< what there is place for now; 0 when it was given back
  std::int64_t largest = 0;   ///< the most that there was place for
  int timesGrown = 0, timesPacked = 0;
  double growing = 0, packing = 0;  ///< seconds that it took
  bool packs = false;
};
StoreUse storeUse(const SolverMemory& memory);

/// Solves the linear system of one pass for all its right-hand sides.
[[nodiscard]] SolveReport kgsim(const RunPosition& at, const LeftSide& left, const RightSides& right,
                                const SolveSettings& settings, const SystemNames& names,
                                SolverMemory& memory);

/// Compares the size of a solution for the whole shock with that of the last pass and warns when it varies
/// too much. kgsim does so itself; a first pass whose solution was found together with that of another
/// calculation asks for it here. Returns the sum of its absolute values.
float compareSolution(const RunPosition& at, std::span<const float> solution, SolverMemory& memory);
