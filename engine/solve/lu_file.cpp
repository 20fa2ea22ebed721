// The part of an LU file that the solver writes. For N rows, NB diagonal blocks and NE entries of the
// left-hand side it holds the threshold (UVAL), the factors by which equations and variables were scaled if
// they were (RSCL, CSCL), and the matrix in pivot order (MA48 values, IR48 rows as pivot positions): column
// by column first what stands inside the diagonal blocks, then what stands above them. Behind the NE entries
// follow the factors of the blocks that aren't triangular, with rows counted from the block's first:
//
// - two words: 0 and, in IR48, the number m of rows of the full matrix
// - of each column its part of U, each value divided by the pivot of its row, with the sign changed; then,
//   unless it belongs to the full matrix, 1 / pivot and its part of L times the pivot
// - the full matrix by columns; in IR48 its m rows and the m rows exchanged with them
//
// The keep array (IK48) tells where all that is:
//
// - N words: pivot position of each row
// - N words: column at each pivot position
// - N words each: where the lower and where the upper part of a column ends, from the beginning of the
//   factors of its block; 0 in triangular blocks
// - N + 1 words: where each column's part inside its diagonal block begins, and the end
// - N + 1 words: the same for the part above the block
// - 3 NB words: of each block its size, its pivots eliminated one by one (minus its size if it is
//   triangular), and where its factors begin behind the entries; but for the first block the number of blocks
//
// The older method keeps rows instead (AE28 values, IC28 columns as pivot positions): first the parts outside
// the diagonal blocks, then from the place that MA28 tells the factors of each row, its part of L with the
// sign changed, the pivot and its part of U. IK28 holds five times N words: lengths of the factors, rows
// (negative at the end of a block but the last) and columns in pivot order, lengths of the parts of L and of
// those outside the blocks.
//
// In the bare layout MA48 is followed by the number of values, the values, the rows and the keep array, MA28
// by its first word and the same of the older method, and SCAL by the factors for scaling.
//
// What is read is checked before it is used. The factors are worked out anew.

#include "solve/lu_file.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <utility>

#include "harfile/record_file.h"
#include "solve/pass_system.h"
#include "solve/positions.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/new_files.h"

namespace {

struct StoredPivots {
  std::vector<int> keep, rows;
  std::vector<int> place;  ///< where each entry of the matrix went
  std::vector<float> values;

  void add(int row, float value) {
    rows.push_back(row);
    values.push_back(value);
  }
};

std::size_t keepLength(std::size_t size, std::size_t blocks) {
  return 6 * size + 3 * blocks + 2;
}

/// Appends the factors of a block; lowerEnd and upperEnd are words for each of its columns.
void storeFactors(const lu::Factors& f, const lu::Block& block, StoredPivots& stored, int* lowerEnd,
                  int* upperEnd) {
  const std::size_t begin = stored.rows.size();
  const auto words = [&] { return static_cast<int>(stored.rows.size() - begin); };
  const auto within = [&](int row) { return row - block.first + 1; };
  const int rest = block.rest(), sparseEnd = block.first + block.sparse;
  stored.add(0, 0);
  stored.add(rest, 0);
  for (int p = block.first; p < block.end(); ++p) {
    for (std::int64_t k = f.upperStart[p]; k < f.upperStart[p + 1]; ++k)
      stored.add(within(f.upperRow[k]), -f.upper[k] * f.inverse[f.upperRow[k]]);
    *upperEnd++ = words();
    if (p < sparseEnd) {
      stored.add(within(p), f.inverse[p]);
      for (std::int64_t k = f.lowerStart[p]; k < f.lowerStart[p + 1]; ++k)
        stored.add(within(f.lowerRow[k]), f.lower[k] / f.inverse[p]);
    }
    *lowerEnd++ = words();
  }
  const std::int64_t cells = std::int64_t{rest} * rest;
  for (std::int64_t k = 0; k < std::max<std::int64_t>(cells, 2 * rest); ++k) {
    const int row = k < rest       ? within(sparseEnd) + static_cast<int>(k)
                    : k < 2 * rest ? f.swap[sparseEnd + k - rest] + 1
                                   : 0;
    stored.add(row, k < cells ? f.full[block.full + k] : 0);
  }
}

StoredPivots store(const lu::Factors& factors) {
  const lu::Order& order = factors.order;
  const auto n = static_cast<std::size_t>(factors.size);
  StoredPivots stored;
  stored.keep.assign(keepLength(n, order.blocks.size()), 0);
  stored.place.resize(factors.place.size());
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
          stored.place[k] = next();
          stored.rows.push_back(factors.row[k] + 1);
          stored.values.push_back(factors.value[k]);
        }
      }
    }
    begin[n] = next();
  }
  const std::size_t entries = stored.rows.size();
  int* word = keep + 6 * n + 2;
  for (const lu::Block& block : order.blocks) {
    *word++ = block.size;
    *word++ = block.triangular ? -block.size : block.sparse;
    *word++ = static_cast<int>(stored.rows.size() - entries) + 1;
    if (!block.triangular)
      storeFactors(factors, block, stored, keep + 2 * n + block.first, keep + 3 * n + block.first);
  }
  require(stored.rows.size() <= std::numeric_limits<int>::max(), "E-LUNZ,DimA,DimIRN error");
  keep[6 * n + 4] = static_cast<int>(order.blocks.size());
  return stored;
}

/// The factors row by row, as the older method has them: those of a matrix by rows are those of its transpose
/// by columns. `first` tells where they begin.
StoredPivots storeOlder(const lu::Factors& f, int& first) {
  StoredPivots stored;
  const auto n = static_cast<std::size_t>(f.size);
  stored.keep.assign(5 * n, 0);
  int* const lengths = stored.keep.data();
  int* const rows = lengths + n;
  int* const columns = rows + n;
  int* const lower = columns + n;
  int* const outside = lower + n;
  for (std::size_t p = 0; p < n; ++p) {
    for (int k = f.above[p]; k < f.start[p + 1]; ++k) stored.add(f.row[k] + 1, f.value[k]);
    outside[p] = f.start[p + 1] - f.above[p];
    rows[p] = f.order.column[p] + 1;
    columns[p] = f.order.row[p] + 1;
  }
  first = static_cast<int>(stored.rows.size()) + 1;
  for (const lu::Block& block : f.order.blocks) {
    for (int p = block.first; p < block.end(); ++p) {
      const std::size_t begin = stored.rows.size();
      for (std::int64_t k = f.upperStart[p]; k < f.upperStart[p + 1]; ++k)
        stored.add(f.upperRow[k] + 1, -f.upper[k] * f.inverse[f.upperRow[k]]);
      lower[p] = static_cast<int>(stored.rows.size() - begin);
      stored.add(p + 1, 1 / f.inverse[p]);
      for (std::int64_t k = f.lowerStart[p]; k < f.lowerStart[p + 1]; ++k)
        stored.add(f.lowerRow[k] + 1, f.lower[k] / f.inverse[p]);
      lengths[p] = static_cast<int>(stored.rows.size() - begin);
      const bool endsBlock = block.triangular || p + 1 == block.end();
      if (endsBlock && p + 1 < f.size) rows[p] = -rows[p];
    }
  }
  require(stored.rows.size() <= std::numeric_limits<int>::max(), "E-LUNZ,DimA,DimICN error");
  return stored;
}

bool isOrder(const int* words, int size) {
  std::vector<char> seen(size, 0);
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

/// The same of the older method, whose file tells the order of pivots but not the positions of the left-hand
/// side.
std::shared_ptr<const KnownPivots> restoreOlder(std::vector<int> keep, const LeftSide& left,
                                                const SolveSettings& solving,
                                                const std::filesystem::path& file) {
  const auto n = static_cast<std::size_t>(left.size);
  const auto check = [&](bool holds) {
    if (!holds) failDamaged(file, "E-NIKeep1Read error");
  };
  check(keep.size() == 5 * n);
  int* const rows = keep.data() + n;
  auto pivots = std::make_shared<KnownPivots>();
  std::vector<lu::Block>& blocks = pivots->order.blocks;
  for (int p = 0, first = 0; p < left.size; ++p) {
    const bool endsBlock = rows[p] < 0 || p + 1 == left.size;
    check(rows[p] > std::numeric_limits<int>::min());
    rows[p] = std::abs(rows[p]);
    if (!endsBlock) continue;
    lu::Block block;
    block.first = first;
    block.size = block.sparse = p + 1 - first;
    block.triangular = block.size == 1;
    first = p + 1;
    if (block.triangular && !blocks.empty() && blocks.back().triangular) {
      blocks.back().sparse = ++blocks.back().size;
    } else {
      blocks.push_back(block);
    }
  }
  check(isOrder(rows, left.size) && isOrder(rows + n, left.size));
  for (std::size_t p = 0; p < n; ++p) {
    pivots->order.column.push_back(rows[p] - 1);
    pivots->order.row.push_back(rows[n + p] - 1);
  }
  const SystemNames nobody;
  lu::Matrix matrix = sortByColumn({RunPosition(), left, solving, nobody, {}, {}, {}}).matrix;
  if (!suits(matrix, pivots->order)) {
    say("\n %% Cannot use this LU file since it belongs to other equations.");
    oviefn("LU file is", file);
    fail("E-LHSNZ mismatch on LU file");
  }
  matrix.value = {};
  pivots->pattern = std::move(matrix);
  return pivots;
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
  const bool isScaled = !known.rowFactor.empty();
  int first = 0;
  const StoredPivots stored = solving.older ? storeOlder(known.factors, first) : store(known.factors);
  writeThreshold(file, solving.threshold);
  if (file.layout() == har::Layout::Bare) {
    file.bare(solving.older ? "MA28" : "MA48")
        .record(RecordWriter().integer(solving.older ? first : std::ssize(stored.values)))
        .list(stored.values)
        .list(stored.rows)
        .list(stored.keep);
    if (isScaled) file.bare("SCAL").list(known.rowFactor).list(known.columnFactor);
    return;
  }
  if (solving.older) {
    file.integers("MA28", "IDISP(1,2)", {first, static_cast<int>(stored.rows.size())});
    file.matrix("AE28", "A array - entries", stored.values);
    file.integers("IC28", "ICN array - column positions", stored.rows);
    file.integers("IK28", "IKEEP1 array", stored.keep);
  } else {
    file.matrix("MA48", "A array - entries", stored.values);
    file.integers("IR48", "IRN array - row positions", stored.rows);
    file.integers("IK48", "IKEEP1 array", stored.keep);
  }
  if (!isScaled) return;
  file.matrix("RSCL", "RSCAL array - row scaling values", known.rowFactor);
  file.matrix("CSCL", "CSCAL array - column scaling values", known.columnFactor);
}

namespace {

/// The left-hand side column by column, and its pivots in the bare layout with the place of each entry there.
/// The older method needs no left-hand side.
void writeGroup(RecordFile& file, const std::string& number, const KnownPivots& pivots, bool older) {
  lu::Factors factors = lu::prepare(pivots.pattern, pivots.order);  // as they are before any values come
  factors.inverse.assign(factors.inverse.size(), 1.0F);
  for (const lu::Block& block : factors.order.blocks)
    std::iota(&factors.swap[block.first] + block.sparse, &factors.swap[block.first] + block.size, 0);
  har::BareWriter behind(file);
  if (older) {
    int first = 0;
    const StoredPivots stored = storeOlder(factors, first);
    file.write("PIV" + number);
    file.write("MA28");
    behind.record(RecordWriter().integer(first)).list(stored.rows).list(stored.keep);
    return;
  }
  const StoredPivots stored = store(factors);
  std::vector<int> rows = pivots.pattern.row, columns = pivots.pattern.start, places = factors.place;
  columns.pop_back();
  for (std::vector<int>* positions : {&rows, &columns}) {
    for (int& position : *positions) ++position;
  }
  for (int& place : places) place = stored.place[place];
  file.write("LH" + number + " ");
  behind.list(rows).list(columns);
  file.write("PIV" + number);
  file.write("MA48");
  behind.list(stored.rows).list(places);
  file.write("IKP" + number);
  behind.list(stored.keep);
}

}  // namespace

void writePivots(const std::filesystem::path& name, const SolverMemory& memory, bool older) {
  const SolverMemory::Content& known = memory.content();
  NewFile output(name);
  RecordFile file(output.place(), RecordFile::Mode::Create);
  writeGroup(file, "1", *known.first, older);
  if (known.latest != known.first) {
    writeGroup(file, "2", *known.latest, older);
  } else {
    file.write(older ? "PIV2" : "LH2 ");
  }
  file.close();
  output.keep();
}

namespace {

/// Pivots of one method are no use to the other.
void refuseOtherMethod(const har::Reader& file, bool older) {
  const bool isOlder = !file.has("MA48");
  if (isOlder && !file.has("MA28")) failDamaged(file.path(), "E-LU file problem");
  if (isOlder == older) return;
  if (older) {
    say(" %% Old LU file comes from MA48. So please remove\n \"M28 = yes ;\" from your Command file and rerun this.");
    fail("E-LU from MA48 but asked to use MA28");
  }
  say(" %% Old LU file comes from MA28. So please add\n \"M28 = yes ;\" to your Command file and rerun this.");
  fail("E-LU from MA28 but asked to use MA48");
}

}  // namespace

SolverMemory uxrlu(har::Reader& file, const LeftSide& left, SolveSettings& solving) {
  Routine here{"UXRLU"};
  refuseOtherMethod(file, solving.older);
  solving.threshold = uxusp(file);
  followScaling(file, solving);
  SolverMemory memory;
  SolverMemory::Content& known = memory.content();
  std::vector<int> rows, keep;
  if (file.layout() == har::Layout::Bare) {
    har::BareReader records = file.bare(solving.older ? "MA28" : "MA48");
    records.record();  // how many entries, or where the factors begin
    records.reals();
    rows = records.integers();
    keep = records.integers();
  } else {
    if (!solving.older) rows = file.integers("IR48").values;
    keep = file.integers(solving.older ? "IK28" : "IK48").values;
  }
  known.latest = solving.older ? restoreOlder(std::move(keep), left, solving, file.path())
                               : restore(keep, rows, left, file.path());
  known.fromFile = true;
  say("\n  (Old LU decomposition read.)");
  if (solving.scale) say("  (Equations are scaled.)");
  return memory;
}
