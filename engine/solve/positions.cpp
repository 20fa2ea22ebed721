// New positions are no trouble above the diagonal blocks of the known pivots, where entries are used as they
// come. Inside a block they change its factors, and below the blocks they would join them.

#include "solve/positions.h"

#include <algorithm>
#include <limits>
#include <map>
#include <utility>

#include "support/allocation.h"
#include "support/debug_switches.h"
#include "support/manual/references.h"
#include "support/messages.h"

// Holds the entries of a pass against a stored column-wise pattern and decides whether the pivots
// found for it can serve again. Each entry is tied to a place in the pattern, or to -1 when it has
// none: locate finds these places, widen creates the missing ones, and takeIn, takeInOlder and
// tellNewPositions consider just the entries marked -1. The judgement therefore has to come before
// widen, which overwrites the marks. Positions count rows and columns from 1, whereas lu::Matrix
// and lu::Order count from 0, so indices shift by 1 where the two meet.
Sorted sortByColumn(const PassSystem& system) {
  return sortByColumn(system.left, system.valueToFactorise(), system.transposed());
}

// A counting sort: count the entries of each column, sum the counts to column starts, then drop
// each entry into the next free place. Entries of one column keep their order, and duplicates keep
// separate places. With n = 2 and columns 2, 1, 2 the starts become 0, 1, 3 and the entries go to
// places 1, 0, 2. Transposing merely exchanges the two index arrays.
Sorted sortByColumn(const LeftSide& left, const float* values, bool transpose) {
  const int n = left.size, entries = left.value.size();
  const int* row = (transpose ? left.column : left.row).data();
  const int* column = (transpose ? left.row : left.column).data();
  Sorted sorted;
  lu::Matrix& matrix = sorted.matrix;
  matrix.size = n;
  allocation::assign(matrix.start, n + 1, 0);
  allocation::resize(matrix.row, entries);
  allocation::resize(matrix.value, entries);
  allocation::resize(sorted.at, entries);
  // The column number from 1 puts the count of column j, from 0, into start[j + 1], so that the
  // running sum below yields the starts without another shift.
  for (int k = 0; k < entries; ++k) ++matrix.start[column[k]];
  for (int j = 0; j < n; ++j) matrix.start[j + 1] += matrix.start[j];
  // The fill advances a copy, because start itself has to keep the column beginnings for the
  // caller.
  std::vector<int> next(matrix.start.begin(), matrix.start.end() - 1);
  for (int k = 0; k < entries; ++k) {
    const int place = next[column[k] - 1]++;
    matrix.row[place] = row[k] - 1;
    matrix.value[place] = values[k];
    sorted.at[k] = place;
  }
  return sorted;
}

Positions positionsOf(const PassSystem& system) {
  return positionsOf(system.left, system.transposed());
}

// The spans look into the index vectors of the left-hand side, so the result is usable only as
// long as those vectors live and aren't reallocated.
Positions positionsOf(const LeftSide& left, bool transpose) {
  const std::vector<int>&row = left.row.all(), &column = left.column.all();
  return transpose ? Positions{column, row} : Positions{row, column};
}

// Chains the entries of each column into a linked list, then walks the pattern once, so the work
// grows with the entries plus the size and not with their product. Duplicate entries get the same
// place.
std::vector<int> locate(const Positions& positions, const lu::Matrix& pattern) {
  const int count = static_cast<int>(positions.row.size());
  std::vector<int> at, next, first, placeOf;
  allocation::assign(at, count, -1);
  allocation::resize(next, count);
  allocation::assign(first, pattern.size, -1);  // of each column, which leads to its next one
  allocation::assign(placeOf, pattern.size, -1);
  for (int k = 0; k < count; ++k) next[k] = std::exchange(first[positions.column[k] - 1], k);
  for (int j = 0; j < pattern.size; ++j) {
    for (int p = pattern.start[j]; p < pattern.start[j + 1]; ++p) placeOf[pattern.row[p]] = p;
    for (int k = first[j]; k >= 0; k = next[k]) {
      const int place = placeOf[positions.row[k] - 1];
      // placeOf isn't cleared between columns; places left by earlier columns, and the initial -1,
      // are recognised by being less than the start of this one. If row 2 was last seen at place 1
      // and this column starts at place 2, the entry is new.
      if (place >= pattern.start[j]) at[k] = place;
    }
  }
  return at;
}

std::vector<int> newOnes(const std::vector<int>& at) {
  std::vector<int> entries;
  for (std::size_t k = 0; k < at.size(); ++k) {
    // Counted from 1, as the accessors of LeftSide and the names of equations and variables
    // expect.
    if (at[k] < 0) entries.push_back(static_cast<int>(k) + 1);
  }
  return entries;
}

// Copies the old columns with gaps behind them and fills the gaps with the new positions in entry
// order. Values aren't carried over; a caller that needs them fills them in through at. Two
// entries marked -1 for the same position get a place each.
lu::Matrix widen(const lu::Matrix& pattern, const Positions& positions, std::vector<int>& at) {
  const int n = pattern.size;
  const std::int64_t entries = static_cast<std::int64_t>(pattern.row.size()) + std::ranges::count(at, -1);
  // Places are ints, so the total is formed in 64 bits and refused before anything is laid out.
  if (entries > std::numeric_limits<int>::max()) allocation::refuse(entries);
  lu::Matrix wider;
  wider.size = n;
  allocation::assign(wider.start, n + 1, 0);
  allocation::resize(wider.row, entries);
  for (std::size_t k = 0; k < at.size(); ++k) {
    if (at[k] < 0) ++wider.start[positions.column[k]];
  }
  std::vector<int> end;  // of each column so far
  allocation::resize(end, n);
  for (int j = 0; j < n; ++j) {
    const auto begin = pattern.row.begin() + pattern.start[j],
               old = pattern.row.begin() + pattern.start[j + 1];
    end[j] = static_cast<int>(std::copy(begin, old, wider.row.begin() + wider.start[j]) - wider.row.begin());
    // Until here start[j + 1] held only the number of new entries in column j. Adding the end of
    // the old ones makes it the start of the next column, which the next turn needs for its copy:
    // with 2 old entries and 1 new one in column 0, column 1 starts at 3.
    wider.start[j + 1] += end[j];
  }
  for (std::size_t k = 0; k < at.size(); ++k) {
    const int j = positions.column[k] - 1;
    if (at[k] >= 0) {
      // A known entry moves by as much as its column has, since the old entries stay in order at
      // the front.
      at[k] += wider.start[j] - pattern.start[j];
    } else {
      at[k] = end[j]++;
      wider.row[at[k]] = positions.row[k] - 1;
    }
  }
  return wider;
}

namespace {

/// The pivot positions of rows and columns, and the block of each position.
struct Places {
  // blockOf is indexed by pivot position, so a row or column has to go through ofRow or ofColumn
  // first.
  std::vector<int> ofRow, ofColumn, blockOf;

  // Inverts the two permutations: order.row = 2, 0, 1 gives ofRow = 1, 2, 0. This relies on each
  // row and column occurring once in the order.
  explicit Places(const lu::Order& order)
      : ofRow(order.row.size()), ofColumn(order.row.size()), blockOf(order.row.size()) {
    for (std::size_t p = 0; p < order.row.size(); ++p) {
      ofRow[order.row[p]] = static_cast<int>(p);
      ofColumn[order.column[p]] = static_cast<int>(p);
    }
    for (std::size_t b = 0; b < order.blocks.size(); ++b) {
      std::fill_n(blockOf.begin() + order.blocks[b].first, order.blocks[b].size, static_cast<int>(b));
    }
  }
};

/// Where the new positions lie relative to the diagonal blocks of the known pivots.
struct Additions {
  int above = 0, in = 0, below = 0;
  std::map<int, int> inBlock;  ///< how many there are in each block that has some
  // Counts from 1, so that 0 can mean that no block is spoilt; with several, the last one found
  // stays.
  int spoilt = 0;              ///< number of a triangular block that one of them would make another one
};

// Compares the block of the column with that of the row. A row in block 0 with a column in block 2
// is above; the reverse is below.
Additions classify(const Positions& positions, const std::vector<int>& at, const lu::Order& order) {
  const Places places(order);
  Additions additions;
  for (std::size_t k = 0; k < at.size(); ++k) {
    if (at[k] >= 0) continue;
    const int row = places.ofRow[positions.row[k] - 1], column = places.ofColumn[positions.column[k] - 1],
              block = places.blockOf[row];
    if (places.blockOf[column] > block) {
      ++additions.above;
    } else if (places.blockOf[column] < block) {
      ++additions.below;
    } else {
      ++additions.in;
      ++additions.inBlock[block];
      // On or above the diagonal, a new entry leaves a triangular block triangular, so it counts
      // as inside without spoiling anything.
      if (row > column && order.blocks[block].triangular) additions.spoilt = block + 1;
    }
  }
  return additions;
}

void tellBlocks(const Additions& additions, const lu::Order& order) {
  int blocks = 0, size = 0;
  for (const auto& [number, count] : additions.inBlock) {
    const lu::Block& block = order.blocks[number];
    say("[Found {} \"new\" entries in {} block number {} size {}]", count,
        block.triangular ? "originally triangular" : "non-triangular", number + 1, block.size);
    if (block.triangular) continue;
    ++blocks;
    size += block.size;
  }
  say("Found \"new\" entries in {} non-triangular blocks of total size {}", blocks, size);
}

}  // namespace

// Checks the structure alone: a stored zero counts as an entry. The matrix and the order must have
// the same size.
bool suits(const lu::Matrix& matrix, const lu::Order& order) {
  const Places places(order);
  for (int j = 0; j < matrix.size; ++j) {
    const int column = places.ofColumn[j], block = places.blockOf[column];
    const bool isTriangular = order.blocks[block].triangular;
    // Only triangular blocks need an entry on the diagonal, so columns of other blocks start as
    // satisfied. An empty column in a triangular block fails.
    bool hasDiagonal = !isTriangular;
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      const int row = places.ofRow[matrix.row[k]];
      if (places.blockOf[row] > block || (isTriangular && row > column)) return false;
      hasDiagonal = hasDiagonal || row == column;
    }
    if (!hasDiagonal) return false;
  }
  return true;
}

void openBlocks(lu::Order& order, const lu::Matrix& pattern) {
  const Places places(order);
  for (int j = 0; j < pattern.size; ++j) {
    for (int k = pattern.start[j]; k < pattern.start[j + 1]; ++k) {
      const int row = places.ofRow[pattern.row[k]], column = places.ofColumn[j];
      // The block is looked up by row alone, which is right for the column too as long as nothing
      // lies below the blocks; takeIn refuses such positions beforehand.
      lu::Block& block = order.blocks[places.blockOf[row]];
      if (row <= column || !block.triangular) continue;
      block.triangular = false;
      say("Block number {} no longer triangular [2]", places.blockOf[row] + 1);
    }
  }
}

Reuse takeIn(const PassSystem& system, const std::vector<int>& at, const lu::Order& order) {
  using Modify = SolveSettings::Modify;
  if (system.settings.modify == Modify::No) return Reuse::Impossible;
  const Additions additions = classify(positionsOf(system), at, order);
  // Refused without a message of its own; planReuse tells the user in general terms.
  if (additions.below > 0) return Reuse::Impossible;
  // With the switch on, a spoilt block is accepted here because planReuse then calls openBlocks,
  // which gives it factors.
  if (additions.spoilt > 0 && !debugs("open triangular blocks")) {
    say("\n [Not reusing pivots since otherwise triangular diagonal\n"
        "  block number {} would be no longer triangular.]",
        additions.spoilt);
    ovmanref::manreftt("ovd9.5.4");
    return Reuse::Impossible;
  }
  if (additions.in > 0 && (system.settings.modify == Modify::Above || system.settings.plain)) {
    say("\n [Not reusing pivots since are \"new\" entries in\n   the diagonal blocks.]");
    ovmanref::manreftt("ovd9.5.2");
    return Reuse::Impossible;
  }
  say("Are {} \"new\" entries above the diagonal blocks.", additions.above);
  say("Are {} \"new\" entries in the diagonal blocks.", additions.in);
  say("Are {} \"new\" entries below the diagonal blocks.", additions.below);
  if (additions.in == 0) return Reuse::Above;
  if (debugs("new positions by block")) tellBlocks(additions, order);
  return Reuse::Inside;
}

void tellNewPositions(const PassSystem& system, const std::vector<int>& at, const lu::Order& order) {
  const Places places(order);
  const Positions positions = positionsOf(system);
  std::vector<int> entries = newOnes(at);
  const bool asPivots = system.settings.modify != SolveSettings::Modify::No || debugs("pivot order");
  // The sort is stable, so new entries of one column stay in the order in which they were
  // assembled.
  std::ranges::stable_sort(entries, {}, [&](int k) {
    const int column = positions.column[k - 1] - 1;
    return asPivots ? places.ofColumn[column] : column;
  });
  for (const int k : entries) {
    const int row = positions.row[k - 1], column = positions.column[k - 1];
    const int rowBlock = places.blockOf[places.ofRow[row - 1]],
              columnBlock = places.blockOf[places.ofColumn[column - 1]];
    // Row and column are those of the matrix as factorised, perhaps transposed, while the names
    // are looked up with the indices of the left-hand side itself.
    say("[KGSIM3. \"New\" entry {} in row {}, col {} ({}).]\n [Eq: {}. Var: {}.]",
        system.valueToFactorise()[k - 1], row, column,
        columnBlock > rowBlock   ? "above"
        : columnBlock < rowBlock ? "below"
                                 : "in",
        system.names.equation(system.left.row(k)), system.names.variable(system.left.column(k)));
  }
}

// Stops at the first new entry that has no room in the existing factors. Entries above the blocks,
// and those on or above the diagonal of a triangular block, need none.
bool takeInOlder(const PassSystem& system, const std::vector<int>& at, const lu::Factors& factors) {
  const Places places(factors.order);
  const Positions positions = positionsOf(system);
  const auto holds = [](const std::vector<int>& rows, std::int64_t begin, std::int64_t end, int row) {
    return std::find(rows.begin() + begin, rows.begin() + end, row) != rows.begin() + end;
  };
  for (std::size_t k = 0; k < at.size(); ++k) {
    if (at[k] >= 0) continue;
    const int row = places.ofRow[positions.row[k] - 1], column = places.ofColumn[positions.column[k] - 1],
              block = places.blockOf[row];
    const bool isTriangular = factors.order.blocks[block].triangular;
    if (places.blockOf[column] > block || (isTriangular && row <= column)) continue;
    // The factors are those of the transpose.
    if (places.blockOf[column] < block || isTriangular) {
      say("\n (Is nonzero {}, {} in zero off-diagonal block.)", positions.column[k], positions.row[k]);
      return false;
    }
    // The diagonal is taken as present; other entries are searched for among the upper or lower
    // factor entries of their column, by pivot position.
    const bool known =
        row == column ||
        (row < column
             ? holds(factors.upperRow, factors.upperStart[column], factors.upperStart[column + 1], row)
             : holds(factors.lowerRow, factors.lowerStart[column], factors.lowerStart[column + 1], row));
    if (known) continue;
    say("\n (Element {}, {} was not in L/U pattern.)", positions.column[k], positions.row[k]);
    return false;
  }
  return true;
}
