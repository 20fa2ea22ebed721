// The first analysis of a matrix: rows matched with columns, diagonal blocks, pivots of each block.

#include <algorithm>

#include "solve/lu/block_time.h"
#include "solve/lu/lu.h"
#include "support/allocation.h"
#include "support/debug_switches.h"
#include "support/messages.h"

namespace lu {
namespace {

/// Blocks of one pivot in a row become one triangular block.
std::vector<Block> gatherBlocks(const std::vector<int>& starts) {
  std::vector<Block> blocks;
  for (std::size_t b = 0; b + 1 < starts.size(); ++b) {
    const int size = starts[b + 1] - starts[b];
    // Starts of 0, 1, 2, 5, 6 give a triangular block of 2 at 0, a block of 3 at 2 and a
    // triangular block of 1 at 5: the larger block between them ends the run.
    if (size == 1 && !blocks.empty() && blocks.back().triangular) {
      ++blocks.back().size;
    } else {
      Block block;
      block.first = starts[b];
      block.size = size;
      block.triangular = size == 1;
      blocks.push_back(block);
    }
  }
  return blocks;
}

/// The part of the matrix inside a block, its rows and columns counted from the block's first.
Matrix cutOut(const Matrix& matrix, const Order& order, const std::vector<int>& positionOf,
              const Block& block) {
  Matrix part;
  part.size = block.size;
  part.start.reserve(block.size + 1);
  part.start.push_back(0);
  std::int64_t entries = 0;
  // Counts whole columns, with what lies above the block, so the room reserved may be more than
  // the part fills but is never less.
  for (int p = block.first; p < block.end(); ++p) {
    entries += matrix.start[order.column[p] + 1] - matrix.start[order.column[p]];
  }
  allocation::reserve(part.row, entries);
  allocation::reserve(part.value, entries);
  for (int p = block.first; p < block.end(); ++p) {
    const int column = order.column[p];
    for (int k = matrix.start[column]; k < matrix.start[column + 1]; ++k) {
      const int position = positionOf[matrix.row[k]];
      // Drops what lies above the block. Nothing lies below it in block order, so no check against
      // its end is needed.
      if (position < block.first) continue;
      part.row.push_back(position - block.first);
      part.value.push_back(matrix.value[k]);
    }
    part.start.push_back(static_cast<int>(part.row.size()));
  }
  return part;
}

/// Puts a stretch of rows or columns into a new order.
void reorder(std::vector<int>& all, int first, const std::vector<int>& order) {
  // Works from a copy, since places are overwritten before they are read: 7, 8, 9 with order 2, 0,
  // 1 becomes 9, 7, 8.
  std::vector<int> old(all.begin() + first, all.begin() + first + order.size());
  for (std::size_t i = 0; i < order.size(); ++i) all[first + i] = old[order[i]];
}

}  // namespace

Analysis analyse(const Matrix& matrix, const Controls& controls) {
  Room room;
  room.silent = true;
  return analyse(matrix, controls, room);
}

Analysis analyse(const Matrix& matrix, const Controls& controls, Room& room) {
  Analysis analysis;
  const int n = matrix.size;
  std::vector<int> columnOf;
  analysis.rank = matchRows(matrix, columnOf);
  // With a short rank the order stays empty, so callers have to look at the rank before they use
  // it.
  if (analysis.rank < n) {
    std::vector<char> matched(n, 0);
    for (int row = 0; row < n; ++row) {
      if (columnOf[row] >= 0) {
        matched[columnOf[row]] = 1;
      } else {
        analysis.idleRows.push_back(row);
      }
    }
    for (int column = 0; column < n; ++column) {
      if (!matched[column]) analysis.idleColumns.push_back(column);
    }
    return analysis;
  }

  Order& order = analysis.order;
  std::vector<int> starts;
  findBlocks(matrix, columnOf, order.column, starts);
  order.blocks = gatherBlocks(starts);
  allocation::resize(order.row, n);
  std::vector<int> positionOf, at;  // of each row; of each column
  allocation::resize(positionOf, n);
  allocation::resize(at, n);
  // Inverts the column order, so that each row can go where its matched column stands and every
  // diagonal place holds an entry. With column order 2, 0, 1, a row matched with column 1 goes to
  // position 2.
  for (int p = 0; p < n; ++p) at[order.column[p]] = p;
  for (int row = 0; row < n; ++row) {
    positionOf[row] = at[columnOf[row]];
    order.row[positionOf[row]] = row;
  }
  room.begin(static_cast<std::int64_t>(matrix.row.size()), n);
  std::vector<int> rows, columns;
  for (Block& block : order.blocks) {
    if (block.triangular) {
      // Leaves rest() at zero, so the block gets no full matrix.
      block.sparse = block.size;
      continue;
    }
    const int number = static_cast<int>(&block - order.blocks.data()) + 1;
    if (debugs("every search for pivots") && !room.silent)
      say(" [MA48AX. Calling MA50AX, JB={}, NR={}.]", number, block.size);
    const BlockTime time("MA48AG", number, block.size, !room.silent);
    block.sparse = choosePivots(cutOut(matrix, order, positionOf, block), controls, room, rows, columns);
    // The new order counts from the block's first position. positionOf isn't brought up to date,
    // and needn't be: rows move only within their own block, so later blocks still see them as
    // lying above.
    reorder(order.row, block.first, rows);
    reorder(order.column, block.first, columns);
  }
  return analysis;
}

}  // namespace lu
