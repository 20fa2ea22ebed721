// The part of an LU file that the solver writes. For N rows, NB diagonal blocks and NE entries of the
// left-hand side it holds the threshold (UVAL), the factors by which equations and variables were scaled if
// they were (RSCL, CSCL), and the matrix in pivot order (MA48 values, IR48 rows as pivot positions): column
// by column first what stands inside the diagonal blocks, then what stands above them. The keep array (IK48)
// tells the rest:
//
// - N words: pivot position of each row
// - N words: column at each pivot position
// - 2N words that aren't needed: the factors follow from the rest
// - N + 1 words: where each column's part inside its diagonal block begins, and the end
// - N + 1 words: the same for the part above the block
// - 3 NB words: of each block its size, its pivots eliminated one by one (minus its size if it is
//   triangular), and 0, but for the first block the number of blocks
//
// In the bare layout MA48 is followed by the number of values, the values, the rows and the keep array, and
// SCAL by the factors for scaling.
//
// Earlier programs let the factors follow the NE entries; they aren't needed either. What is read is checked
// before it is used.

#include "solve/lu_file.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "harfile/record_file.h"
#include "solve/pass_system.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"

namespace {

struct StoredPivots {
  std::vector<int> keep, rows;
  std::vector<float> values;
};

std::size_t keepLength(std::size_t size, std::size_t blocks) {
  return 6 * size + 3 * blocks + 2;
}

StoredPivots store(const lu::Factors& factors) {
  const lu::Order& order = factors.order;
  const auto n = static_cast<std::size_t>(factors.size);
  StoredPivots stored;
  stored.keep.assign(keepLength(n, order.blocks.size()), 0);
  int* const keep = stored.keep.data();
  for (std::size_t p = 0; p < n; ++p) {
    keep[order.row[p]] = static_cast<int>(p) + 1;
    keep[n + p] = order.column[p] + 1;
  }
  const auto next = [&stored] { return static_cast<int>(stored.rows.size()) + 1; };
  for (const bool above : {false, true}) {
    int* const begin = keep + (above ? 5 * n + 1 : 4 * n);
    for (const lu::Block& block : order.blocks) {
      for (int p = block.first; p < block.end(); ++p) {
        begin[p] = next();
        for (int k = factors.start[p]; k < factors.start[p + 1]; ++k) {
          if ((factors.row[k] < block.first) != above) continue;
          stored.rows.push_back(factors.row[k] + 1);
          stored.values.push_back(factors.value[k]);
        }
      }
    }
    begin[n] = next();
  }
  int* word = keep + 6 * n + 2;
  for (const lu::Block& block : order.blocks) {
    *word++ = block.size;
    *word++ = block.triangular ? -block.size : block.sparse;
    *word++ = 0;
  }
  keep[6 * n + 4] = static_cast<int>(order.blocks.size());
  return stored;
}

bool isOrder(const int* words, int size) {
  std::vector<char> seen(static_cast<std::size_t>(size), 0);
  return std::all_of(words, words + size, [&](int word) {
    return word >= 1 && word <= size && !std::exchange(seen[word - 1], 1);
  });
}

/// The diagonal blocks; empty when the words don't describe any.
std::vector<lu::Block> blocksOf(const std::vector<int>& keep, int size) {
  std::vector<lu::Block> blocks;
  int first = 0;
  for (std::size_t word = 6 * static_cast<std::size_t>(size) + 2; word < keep.size(); word += 3) {
    lu::Block block;
    block.first = first;
    block.size = keep[word];
    block.triangular = keep[word + 1] < 0;
    if (block.size < 1 || block.size > size - first || std::abs(std::int64_t{keep[word + 1]}) > block.size)
      return {};
    block.sparse = block.triangular ? block.size : keep[word + 1];
    first += block.size;
    blocks.push_back(block);
  }
  return first == size ? blocks : std::vector<lu::Block>();
}

/// The pivot order; its rows and columns are known to be orders.
lu::Order orderOf(const std::vector<int>& keep, int size) {
  const auto n = static_cast<std::size_t>(size);
  lu::Order order;
  order.blocks = blocksOf(keep, size);
  order.row.resize(n);
  order.column.resize(n);
  for (std::size_t i = 0; i < n; ++i) {
    order.row[keep[i] - 1] = static_cast<int>(i);
    order.column[i] = keep[n + i] - 1;
  }
  return order;
}

/// The positions of the left-hand side. Each column's lie inside its diagonal block or above it.
lu::Matrix patternOf(const lu::Order& order, const std::vector<int>& rows, const int* inside,
                     const int* above) {
  std::vector<int> positionOf(order.column.size());  // of each column
  for (std::size_t i = 0; i < order.column.size(); ++i) positionOf[order.column[i]] = static_cast<int>(i);
  lu::Matrix pattern;
  pattern.size = static_cast<int>(order.column.size());
  pattern.start.push_back(0);
  for (const int p : positionOf) {
    for (const int* part : {inside, above}) {
      for (int k = part[p]; k < part[p + 1]; ++k) pattern.row.push_back(order.row[rows[k - 1] - 1]);
    }
    pattern.start.push_back(static_cast<int>(pattern.row.size()));
  }
  return pattern;
}

/// The pivots that were stored, which must be those of a left-hand side with as many rows and entries.
std::shared_ptr<const KnownPivots> restore(const std::vector<int>& keep, const std::vector<int>& rows,
                                           const LeftSide& left, const std::filesystem::path& file) {
  const auto check = [&](bool holds) {
    if (!holds) failDamaged(file, "E-NIKeep1Read error");
  };
  const int size = left.size;
  const auto n = static_cast<std::size_t>(size);
  check(keep.size() >= 6 * n + 5 && keep[6 * n + 4] >= 1 && keep[6 * n + 4] <= size &&
        keep.size() == keepLength(n, static_cast<std::size_t>(keep[6 * n + 4])));
  check(isOrder(keep.data(), size) && isOrder(keep.data() + n, size));
  const lu::Order order = orderOf(keep, size);
  check(!order.blocks.empty());
  const int* const inside = keep.data() + 4 * n;
  const int* const above = keep.data() + 5 * n + 1;
  const int entries = left.value.size();
  if (above[n] != entries + 1) {
    say("\n %% Cannot use this LU file since the number of LHS nonzeros when\n  LU decomp was calculated is "
        "different from the \n   current number of LHS nonzeros.");
    oviefn("LU file is", file);
    fail("E-LHSNZ mismatch on LU file");
  }
  check(std::ssize(rows) >= entries && inside[0] == 1 && std::is_sorted(inside, above + n + 1) &&
        above[0] == inside[n]);

  for (const lu::Block& block : order.blocks) {
    for (int p = block.first; p < block.end(); ++p) {
      const int last = block.triangular ? p + 1 : block.end();
      const auto belongs = [&](int row) { return row > block.first && row <= last; };
      const int* const begin = rows.data() + inside[p] - 1;
      const int* const end = rows.data() + inside[p + 1] - 1;
      check(std::all_of(begin, end, belongs) && (!block.triangular || std::find(begin, end, p + 1) != end));
      check(std::all_of(rows.data() + above[p] - 1, rows.data() + above[p + 1] - 1,
                        [&](int row) { return row >= 1 && row <= block.first; }));
    }
  }
  return std::make_shared<const KnownPivots>(KnownPivots{patternOf(order, rows, inside, above), order});
}

/// The threshold that the pivots had to reach.
float uxusp(har::Reader& file) {
  Routine here{"UXUSP"};
  const float threshold = file.layout() == har::Layout::Bare
                              ? file.bare("UVAL").record().real()
                              : file.reals("UVAL", extentsOf(1)).values.front();
  if (!(threshold >= 0.01F && threshold <= 1)) failDamaged(file.path());
  say("\n Value of U from old LU file is {}", threshold);
  return threshold;
}

void followScaling(const har::Reader& file, SolveSettings& solving) {
  const bool scaled = file.has("RSCL") || file.has("SCAL");
  if (scaled == solving.scale) return;
  solving.scale = scaled;
  if (scaled) {
    say("\n (Will scale the equations since this was done when producing the LU file.)\n");
  } else {
    say("\n (Will not scale the equations since this happened when producing the LU file.)\n");
  }
}

}  // namespace

void writeThreshold(har::Writer& file, float threshold) {
  if (file.layout() == har::Layout::Bare) {
    file.bare("UVAL").record(RecordWriter().real(threshold));
  } else {
    file.matrix("UVAL", "Value of Harwell U parameter", {threshold});
  }
}

void uxwlu(har::Writer& file, const SolverMemory& memory, const SolveSettings& solving) {
  Routine here{"UXWLU"};
  const SolverMemory::Content& known = memory.content();
  require(known.latest != nullptr && known.laidOut == known.latest, "E-LUNZ,DimA,DimIRN error");
  const StoredPivots stored = store(known.factors);
  writeThreshold(file, solving.threshold);
  if (file.layout() == har::Layout::Bare) {
    file.bare("MA48")
        .record(RecordWriter().integer(std::ssize(stored.values)))
        .list(stored.values)
        .list(stored.rows)
        .list(stored.keep);
    if (solving.scale) file.bare("SCAL").list(known.rowFactor).list(known.columnFactor);
    return;
  }
  file.matrix("MA48", "A array - entries", stored.values);
  file.integers("IR48", "IRN array - row positions", stored.rows);
  file.integers("IK48", "IKEEP1 array", stored.keep);
  if (!solving.scale) return;
  file.matrix("RSCL", "RSCAL array - row scaling values", known.rowFactor);
  file.matrix("CSCL", "CSCAL array - column scaling values", known.columnFactor);
}

SolverMemory uxrlu(har::Reader& file, const LeftSide& left, SolveSettings& solving) {
  Routine here{"UXRLU"};
  solving.threshold = uxusp(file);
  followScaling(file, solving);
  SolverMemory memory;
  if (file.has("MA28")) {
    say("\n (This LU file comes from MA28 and only tells the closure here.\n  Will calculate the LU "
        "decomposition from scratch.)");
    return memory;
  }
  if (!file.has("MA48")) failDamaged(file.path(), "E-LU file problem");
  SolverMemory::Content& known = memory.content();
  if (file.layout() == har::Layout::Bare) {
    har::BareReader records = file.bare("MA48");
    records.record();  // how many entries
    records.reals();
    const std::vector<int> rows = records.integers(), keep = records.integers();
    known.latest = restore(keep, rows, left, file.path());
  } else {
    known.latest = restore(file.integers("IK48").values, file.integers("IR48").values, left, file.path());
  }
  known.fromFile = true;
  say("\n  (Old LU decomposition read.)");
  return memory;
}
