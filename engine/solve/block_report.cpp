// Diagonal blocks and pivots of the left-hand side, for somebody who looks for the reason of a strange
// result.

#include "solve/block_report.h"

#include <algorithm>
#include <set>
#include <string>
#include <utility>

#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

using lu::Block;

// Prints what a factorisation did to the left-hand side, each part only if its debug switch is on.
// The two report functions at the end read the switches and hand over to the helpers above them,
// which read none. Rows, columns and pivots are counted from 0 in the factors and from 1 in the
// output, so most numbers get 1 added on the way. Nothing here changes the factors; the one check
// that can fail is that of the shifted positions.
void tellEnds(const std::vector<Block>& blocks) {
  std::string ends;
  for (const Block& block : blocks) ends += " " + std::to_string(block.end());
  say(" \n There are {} diagonal blocks.\n Diagonal blocks end at rows:{}", blocks.size(), ends);
}

/// Pivots that the matrix has no entry for.
void tellMissingDiagonal(const PassSystem& system, const lu::Order& order) {
  const LeftSide& left = system.left;
  std::set<std::pair<int, int>> entries;
  // The left-hand side counts its rows and columns from 1, the order from 0. For a transposed
  // system the order's rows are the variables, so the pair is turned to match: the entry at row 3,
  // column 7 becomes (2, 6), then (6, 2). An entry stored with value 0 still counts as present.
  for (int k = 1; k <= left.value.size(); ++k) {
    std::pair entry{left.row(k) - 1, left.column(k) - 1};
    if (system.transposed()) std::swap(entry.first, entry.second);
    entries.insert(entry);
  }
  say("Beginning check on diag entries");
  for (std::size_t b = 0; b < order.blocks.size(); ++b) {
    const Block& block = order.blocks[b];
    say(" Block {}: size {}, rows {} to {}{}", b + 1, block.size, block.first + 1, block.end(),
        block.triangular ? ", triangular" : "");
    for (int k = block.first; k < block.end(); ++k) {
      if (!entries.contains({order.row[k], order.column[k]}))
        say("Diagonal entry not found in row/col {}", k + 1);
    }
  }
  say("Ended check on diag entries");
}

void tellPivots(const PassSystem& system, const lu::Order& order) {
  say(" Are {} diagonal blocks of which {} are non-triangular.", order.blocks.size(),
      std::ranges::count(order.blocks, false, &Block::triangular));
  const bool transposed = system.transposed();
  // The names belong to the equations and variables of the untransposed matrix, so for a
  // transposed system the two lists of the order change roles.
  const std::vector<int>&equations = transposed ? order.column : order.row,
        &variables = transposed ? order.row : order.column;
  for (std::size_t b = 0; b < order.blocks.size(); ++b) {
    for (int k = order.blocks[b].first; k < order.blocks[b].end(); ++k) {
      say("Block {}, pivot number {}. Eq: {}, Var: {}", b + 1, k + 1, system.names.equation(equations[k] + 1),
          system.names.variable(variables[k] + 1));
    }
  }
}

/// How many entries the factors of each block have.
void tellSizes(const lu::Factors& factors) {
  say("[Information about diagonal and off-diagonal blocks.] ----");
  for (std::size_t b = 0; b < factors.order.blocks.size(); ++b) {
    const Block& block = factors.order.blocks[b];
    if (block.triangular) continue;
    // Adds up the entries of L and U in the block's columns, the full square of rest() by rest(),
    // and one pivot for each sparse column. With 4 and 6 entries, rest() 2 and 3 sparse columns
    // that is 4 + 6 + 4 + 3 = 17. The square is taken in 64 bits, since a rest of 50000 already
    // gives 2500000000.
    const std::int64_t entries = factors.lowerStart[block.end()] - factors.lowerStart[block.first] +
                                 factors.upperStart[block.end()] - factors.upperStart[block.first] +
                                 std::int64_t{block.rest()} * block.rest() + block.sparse;
    say("MA48B. Number of nonzeros in LU decomp of block {} is {}.\nMA48B. Number of rows for block is {}. Number of "
        "full rows is {}.",
        b + 1, entries, block.size, block.rest());
  }
  say("[End of info about diagonal and off-diagonal blocks.] ----");
}

/// Entries of one column, each with its row.
void tellColumn(std::string_view what, int column, const std::vector<int>& row,
                const std::vector<float>& value, std::int64_t begin, std::int64_t end) {
  std::string entries;
  for (std::int64_t k = begin; k < end; ++k) entries += filled(" {}: {}", row[k] + 1, value[k]);
  // A column without entries in this part gets no line at all.
  if (begin < end) say(" {}, column {}:{}", what, column + 1, entries);
}

/// The matrix in pivot order and its factors, up to this column.
void tellColumns(const lu::Factors& factors, int end) {
  say("\n Leaving MA48B with the matrix in pivot order and its factors:");
  for (const lu::Block& block : factors.order.blocks) {
    // The full part is stored column after column, and this pointer runs on through it as they are
    // printed. It is set anew for each block, so a block cut short by the limit doesn't disturb
    // the next one.
    const float* full = factors.full.data() + block.full;
    for (int p = block.first; p < std::min(block.end(), end); ++p) {
      tellColumn("Matrix", p, factors.row, factors.value, factors.start[p], factors.start[p + 1]);
      tellColumn("L", p, factors.lowerRow, factors.lower, factors.lowerStart[p], factors.lowerStart[p + 1]);
      tellColumn("U", p, factors.upperRow, factors.upper, factors.upperStart[p], factors.upperStart[p + 1]);
      // Triangular blocks and the sparse columns of the others have a pivot of their own, kept as
      // its inverse. The remaining columns lie in the full part, with rest() values each.
      if (block.triangular || p < block.first + block.sparse) {
        say(" 1 / pivot {}: {}", p + 1, factors.inverse[p]);
        continue;
      }
      std::string values;
      for (int i = 0; i < block.rest(); ++i) values += " " + messages::shown(*full++);
      say(" Full matrix, column {}:{}", p + 1, values);
    }
  }
}

// Puts all values on one line, with the origin added: 1 for positions, which are stored from 0,
// and 0 for coefficients, which must be shown as they are.
template <class Value>
void list(const std::vector<Value>& values, int origin) {
  std::string line;
  for (const Value value : values) line += " " + messages::shown(value + static_cast<Value>(origin));
  say("{}", line);
}

}  // namespace

void reportPositions(const lu::Factors& factors) {
  const std::vector<int>& place = factors.place;
  if (debugs("shifted left-hand side")) {
    say("lhsnzPivot={}. New EQCOEF values are:", place.size());
    list(factors.value, 0);
    say("lhsnzPivot={}. New EQROW values are:", place.size());
    list(factors.row, 1);
    say("lhsnzPivot={}. New EQCOL values are:", place.size());
    list(place, 1);
  }
  if (!debugs("shifted positions")) return;
  say("Checking new EQCOL values are a permutation");
  // Sorts a copy, as the order in place itself must stay. A permutation then reads 0, 1, 2 and so
  // on; with 0, 2, 2 the check fails at k = 1, where it finds 2.
  std::vector<int> sorted = place;
  std::ranges::sort(sorted);
  for (std::size_t k = 0; k < sorted.size(); ++k)
    require(sorted[k] == static_cast<int>(k), "E-EQCOL is not a permutation");
}

void reportFactors(const PassSystem& system, const lu::Factors& factors, bool reused) {
  // If both switches are on, all columns win. The limit of 10 may exceed the size of the matrix,
  // because tellColumns also stops at the end of each block.
  if (debugs("first columns") || debugs("all columns"))
    tellColumns(factors, debugs("all columns") ? factors.size : 10);
  if (reused && debugs("reused pivots") && !system.settings.older)
    say("(Reusing pivots successful in MA48B.)");
  // What follows describes the order that an analysis has found, so it is left out when known
  // pivots have served again.
  if (reused) return;
  const lu::Order& order = factors.order;
  if (debugs("ends of blocks")) tellEnds(order.blocks);
  if (debugs("missing diagonal")) tellMissingDiagonal(system, order);
  if (debugs("every pivot")) tellPivots(system, order);
  if (debugs("factor sizes") || debugs("block sizes")) tellSizes(factors);
}
