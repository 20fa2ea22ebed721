// New positions are no trouble above the diagonal blocks of the known pivots, where entries are used as they
// come. Inside a block they change its factors, and below the blocks they would join them.

#include "solve/positions.h"

#include <algorithm>
#include <limits>
#include <map>

#include "support/allocation.h"
#include "support/debug_switches.h"
#include "support/manual/references.h"
#include "support/messages.h"

Sorted sortByColumn(const PassSystem& system) {
  return sortByColumn(system.left, system.valueToFactorise(), system.transposed());
}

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
  for (int k = 0; k < entries; ++k) ++matrix.start[column[k]];
  for (int j = 0; j < n; ++j) matrix.start[j + 1] += matrix.start[j];
  std::vector<int> next(matrix.start.begin(), matrix.start.end() - 1);
  for (int k = 0; k < entries; ++k) {
    const int place = next[column[k] - 1]++;
    matrix.row[place] = row[k] - 1;
    matrix.value[place] = values[k];
    sorted.at[k] = place;
  }
  return sorted;
}

std::vector<int> locate(const lu::Matrix& matrix, const lu::Matrix& pattern) {
  std::vector<int> found, at;
  allocation::assign(found, static_cast<std::int64_t>(matrix.row.size()), -1);
  allocation::assign(at, matrix.size, -1);
  for (int j = 0; j < matrix.size; ++j) {
    for (int k = pattern.start[j]; k < pattern.start[j + 1]; ++k) at[pattern.row[k]] = k;
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      const int place = at[matrix.row[k]];
      if (place >= pattern.start[j]) found[k] = place;
    }
  }
  return found;
}

lu::Matrix unite(const lu::Matrix& pattern, const lu::Matrix& matrix, const std::vector<int>& found) {
  lu::Matrix united;
  united.size = matrix.size;
  const auto fresh = std::count(found.begin(), found.end(), -1);
  const std::int64_t entries = static_cast<std::int64_t>(pattern.row.size()) + fresh;
  if (entries > std::numeric_limits<int>::max()) allocation::refuse(entries);
  united.start.assign(1, 0);
  allocation::reserve(united.row, entries);
  allocation::assign(united.value, entries, 0.0F);
  for (int j = 0; j < matrix.size; ++j) {
    const int begin = static_cast<int>(united.row.size());
    united.row.insert(united.row.end(), pattern.row.begin() + pattern.start[j],
                      pattern.row.begin() + pattern.start[j + 1]);
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      const int place =
          found[k] >= 0 ? begin + found[k] - pattern.start[j] : static_cast<int>(united.row.size());
      if (found[k] < 0) united.row.push_back(matrix.row[k]);
      united.value[place] = matrix.value[k];
    }
    united.start.push_back(static_cast<int>(united.row.size()));
  }
  return united;
}

namespace {

/// The pivot positions of rows and columns, and the block of each position.
struct Places {
  std::vector<int> ofRow, ofColumn, blockOf;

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
  int spoilt = 0;              ///< number of a triangular block that one of them would make another one
};

Additions classify(const lu::Matrix& matrix, const std::vector<int>& found, const lu::Order& order) {
  const Places places(order);
  Additions additions;
  for (int j = 0; j < matrix.size; ++j) {
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      if (found[k] >= 0) continue;
      const int row = places.ofRow[matrix.row[k]], column = places.ofColumn[j], block = places.blockOf[row];
      if (places.blockOf[column] > block) {
        ++additions.above;
      } else if (places.blockOf[column] < block) {
        ++additions.below;
      } else {
        ++additions.in;
        ++additions.inBlock[block];
        if (row > column && order.blocks[block].triangular) additions.spoilt = block + 1;
      }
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

bool suits(const lu::Matrix& matrix, const lu::Order& order) {
  const Places places(order);
  for (int j = 0; j < matrix.size; ++j) {
    const int column = places.ofColumn[j], block = places.blockOf[column];
    const bool isTriangular = order.blocks[block].triangular;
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
      lu::Block& block = order.blocks[places.blockOf[row]];
      if (row <= column || !block.triangular) continue;
      block.triangular = false;
      say("Block number {} no longer triangular [2]", places.blockOf[row] + 1);
    }
  }
}

Reuse takeIn(const lu::Matrix& matrix, const std::vector<int>& found, const lu::Order& order,
             const SolveSettings& solving) {
  using Modify = SolveSettings::Modify;
  if (solving.modify == Modify::No) return Reuse::Impossible;
  const Additions additions = classify(matrix, found, order);
  if (additions.below > 0) return Reuse::Impossible;
  if (additions.spoilt > 0 && !debugs<169>()) {
    say("\n [Not reusing pivots since otherwise triangular diagonal\n"
        "  block number {} would be no longer triangular.]",
        additions.spoilt);
    ovmanref::manreftt("ovd9.5.4");
    return Reuse::Impossible;
  }
  say("Are {} \"new\" entries above the diagonal blocks.", additions.above);
  say("Are {} \"new\" entries in the diagonal blocks.", additions.in);
  say("Are {} \"new\" entries below the diagonal blocks.", additions.below);
  if (additions.in == 0) return Reuse::Above;
  if (debugs<153>()) tellBlocks(additions, order);
  if (solving.modify == Modify::Yes && !solving.plain) return Reuse::Inside;
  say("\n [Not reusing pivots since are \"new\" entries in\n   the diagonal blocks.]");
  ovmanref::manreftt("ovd9.5.2");
  return Reuse::Impossible;
}

void tellNewPositions(const PassSystem& system, const lu::Matrix& matrix, const std::vector<int>& found,
                      const lu::Order& order) {
  const Places places(order);
  const bool asPivots = system.settings.modify != SolveSettings::Modify::No || debugs<92>();
  for (int p = 0; p < matrix.size; ++p) {
    const int j = asPivots ? order.column[p] : p;
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      if (found[k] >= 0) continue;
      const int row = places.blockOf[places.ofRow[matrix.row[k]]],
                column = places.blockOf[places.ofColumn[j]];
      const int equation = system.transposed() ? j : matrix.row[k],
                variable = system.transposed() ? matrix.row[k] : j;
      say("[KGSIM3. \"New\" entry {} in row {}, col {} ({}).]\n [Eq: {}. Var: {}.]", matrix.value[k],
          matrix.row[k] + 1, j + 1,
          column > row   ? "above"
          : column < row ? "below"
                         : "in",
          system.names.equation(equation + 1), system.names.variable(variable + 1));
    }
  }
}

Reuse takeInOlder(const lu::Matrix& matrix, const std::vector<int>& found, const lu::Factors& factors) {
  const Places places(factors.order);
  const auto holds = [](const std::vector<int>& rows, std::int64_t begin, std::int64_t end, int row) {
    return std::find(rows.begin() + begin, rows.begin() + end, row) != rows.begin() + end;
  };
  for (int j = 0; j < matrix.size; ++j) {
    for (int k = matrix.start[j]; k < matrix.start[j + 1]; ++k) {
      if (found[k] >= 0) continue;
      const int row = places.ofRow[matrix.row[k]], column = places.ofColumn[j], block = places.blockOf[row];
      const bool isTriangular = factors.order.blocks[block].triangular;
      if (places.blockOf[column] > block || (isTriangular && row <= column)) continue;
      // The factors are those of the transpose.
      if (places.blockOf[column] < block || isTriangular) {
        say("\n (Is nonzero {}, {} in zero off-diagonal block.)", j + 1, matrix.row[k] + 1);
        return Reuse::Impossible;
      }
      const bool known =
          row == column ||
          (row < column
               ? holds(factors.upperRow, factors.upperStart[column], factors.upperStart[column + 1], row)
               : holds(factors.lowerRow, factors.lowerStart[column], factors.lowerStart[column + 1], row));
      if (known) continue;
      say("\n (Element {}, {} was not in L/U pattern.)", j + 1, matrix.row[k] + 1);
      return Reuse::Impossible;
    }
  }
  return Reuse::Above;
}
