// Pivots on files. Both files keep them as one list of words, the keep array. For N rows and NB diagonal
// blocks it holds:
//
// - N words: pivot position of each row
// - N words: column at each pivot position
// - 2N words that aren't needed: the factors follow from the rest
// - N + 1 words: where each column's part inside its diagonal block begins in the list of rows, and the end
// - N + 1 words: the same for the part above the block
// - 3 NB words: of each block its size, its pivots eliminated one by one (minus its size if it is
//   triangular), and 0, but for the first block the number of blocks
//
// The list of rows holds the rows of all entries as pivot positions. What is read is checked before it is
// used, since both files come from outside this process.

#include "solve/pivot_files.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "solve/pass_system.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

struct StoredPivots {
  std::vector<int> keep;
  std::vector<int> rows;
  std::vector<int> map;  ///< of each entry in column order its place in the list of rows, from 1
};

std::size_t keepLength(std::size_t size, std::size_t blocks) {
  return 6 * size + 3 * blocks + 2;
}

StoredPivots store(const KnownPivots& pivots) {
  const lu::Matrix& pattern = pivots.pattern;
  const lu::Order& order = pivots.order;
  const auto n = static_cast<std::size_t>(pattern.size);
  StoredPivots stored;
  stored.keep.assign(keepLength(n, order.blocks.size()), 0);
  stored.rows.resize(pattern.row.size());
  stored.map.resize(pattern.row.size());
  int* const keep = stored.keep.data();
  for (std::size_t p = 0; p < n; ++p) {
    keep[order.row[p]] = static_cast<int>(p) + 1;
    keep[n + p] = order.column[p] + 1;
  }
  int next = 1;
  for (const bool above : {false, true}) {
    int* const begin = keep + (above ? 5 * n + 1 : 4 * n);
    for (const lu::Block& block : order.blocks) {
      for (int p = block.first; p < block.end(); ++p) {
        begin[p] = next;
        for (int k = pattern.start[order.column[p]]; k < pattern.start[order.column[p] + 1]; ++k) {
          const int row = keep[pattern.row[k]];
          if ((row <= block.first) != above) continue;
          stored.rows[next - 1] = row;
          stored.map[k] = next++;
        }
      }
    }
    begin[n] = next;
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

/// The pivots that were stored. Failing when the words can't be those of a left-hand side of this size.
std::shared_ptr<const KnownPivots> restore(const std::vector<int>& keep, const std::vector<int>& rows,
                                           int size, const std::filesystem::path& file) {
  const auto check = [&](bool holds) {
    if (!holds) failDamaged(file, "E-NIKeep1Read error");
  };
  const auto n = static_cast<std::size_t>(size);
  check(keep.size() >= 6 * n + 5 && keep[6 * n + 4] >= 1 && keep[6 * n + 4] <= size &&
        keep.size() == keepLength(n, static_cast<std::size_t>(keep[6 * n + 4])));
  check(isOrder(keep.data(), size) && isOrder(keep.data() + n, size));
  auto pivots = std::make_shared<KnownPivots>();
  lu::Order& order = pivots->order;
  order.blocks = blocksOf(keep, size);
  check(!order.blocks.empty());
  order.row.resize(n);
  order.column.resize(n);
  std::vector<int> positionOf(n);  // of each column
  for (std::size_t i = 0; i < n; ++i) {
    order.row[keep[i] - 1] = static_cast<int>(i);
    order.column[i] = keep[n + i] - 1;
    positionOf[order.column[i]] = static_cast<int>(i);
  }
  const int* const inside = keep.data() + 4 * n;
  const int* const above = keep.data() + 5 * n + 1;
  const int entries = static_cast<int>(rows.size());
  check(inside[0] == 1 && std::is_sorted(inside, above + n + 1) && above[0] == inside[n] &&
        above[n] == entries + 1);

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
  lu::Matrix& pattern = pivots->pattern;
  pattern.size = size;
  pattern.start.push_back(0);
  for (int column = 0; column < size; ++column) {
    const int p = positionOf[column];
    for (const int* part : {inside, above}) {
      for (int k = part[p]; k < part[p + 1]; ++k) pattern.row.push_back(order.row[rows[k - 1] - 1]);
    }
    pattern.start.push_back(static_cast<int>(pattern.row.size()));
  }
  return pivots;
}

// Records of the pivot work file: four characters, or four blanks and a part of an array.

constexpr std::size_t mostInRecord = 7996;

void writeMark(RecordFile& file, std::string_view mark) {
  file.write(RecordWriter().text(mark, 4));
}

void writeArray(RecordFile& file, const std::vector<int>& values) {
  std::size_t left = values.empty() ? 1 : (values.size() - 1) / mostInRecord + 1;
  for (std::size_t first = 0; left > 0; --left, first += mostInRecord) {
    const std::size_t count = std::min(mostInRecord, values.size() - first);
    file.write(RecordWriter()
                   .text("", 4)
                   .integer(static_cast<std::int64_t>(left))
                   .integer(static_cast<std::int64_t>(values.size()))
                   .integer(static_cast<std::int64_t>(count))
                   .copy(values.data() + first, count * sizeof(int)));
  }
}

/// Reads the next record, which must be this mark.
void readMark(RecordFile& file, std::string_view mark) {
  std::string bytes;
  if (!file.read(bytes) || bytes != mark) failDamaged(file.path(), filled("E-THEAD should be {}", mark));
}

std::vector<int> readArray(RecordFile& file) {
  std::vector<int> values;
  std::string bytes;
  for (int left = 0; left != 1;) {
    if (!file.read(bytes)) failDamaged(file.path());
    RecordReader record(bytes, file.path());
    const bool blank = record.text(4).find_first_not_of(' ') == std::string::npos;
    const int before = left;
    left = record.integer();
    const int total = record.integer(), count = record.integer();
    const auto known = static_cast<std::int64_t>(values.size());
    if (!blank || left < 1 || (before != 0 && left != before - 1) || count < 0 || known + count > total ||
        record.left() != static_cast<std::size_t>(count) * sizeof(int)) {
      failDamaged(file.path());
    }
    values.resize(values.size() + static_cast<std::size_t>(count));
    if (count > 0) record.copy(values.data() + known, static_cast<std::size_t>(count) * sizeof(int));
    if (left == 1 && known + count != total) failDamaged(file.path());
  }
  return values;
}

void writeGroup(RecordFile& file, const KnownPivots& pivots, char group) {
  const StoredPivots stored = store(pivots);
  std::vector<int> rows = pivots.pattern.row,
                   starts(pivots.pattern.start.begin(), pivots.pattern.start.end() - 1);
  for (std::vector<int>* list : {&rows, &starts}) {
    for (int& value : *list) ++value;
  }
  writeMark(file, std::string("LH") + group);
  writeArray(file, rows);
  writeArray(file, starts);
  writeMark(file, std::string("PIV") + group);
  writeMark(file, "MA48");
  writeArray(file, stored.rows);
  writeArray(file, stored.map);
  writeMark(file, std::string("IKP") + group);
  writeArray(file, stored.keep);
}

/// The group whose first mark has been read.
std::shared_ptr<const KnownPivots> readGroup(RecordFile& file, char group, int size) {
  for (int array = 0; array < 2; ++array) readArray(file);  // the pivots tell the same
  readMark(file, std::string("PIV") + group);
  readMark(file, "MA48");
  const std::vector<int> rows = readArray(file);
  readArray(file);
  readMark(file, std::string("IKP") + group);
  return restore(readArray(file), rows, size, file.path());
}

}  // namespace

void writePivots(const SolverMemory& memory, RecordFile& file) {
  const SolverMemory::Content& known = memory.content();
  file.rewind();
  if (known.latest == nullptr) return file.truncate();
  writeGroup(file, known.first != nullptr ? *known.first : *known.latest, '1');
  if (known.latest != known.first && known.first != nullptr) {
    writeGroup(file, *known.latest, '2');
  } else {
    writeMark(file, "LH2 ");
  }
}

SolverMemory readPivots(RecordFile& file, int size) {
  SolverMemory memory;
  SolverMemory::Content& known = memory.content();
  file.rewind();
  readMark(file, "LH1 ");
  known.first = known.latest = readGroup(file, '1', size);
  readMark(file, "LH2 ");
  if (file.position() < file.size()) known.latest = readGroup(file, '2', size);
  return memory;
}

void uxwlu(har::Writer& file, const SolverMemory& memory, const SolveSettings& solving) {
  Routine here{"UXWLU"};
  const SolverMemory::Content& known = memory.content();
  require(known.latest != nullptr && known.laidOut == known.latest, "E-LUNZ,DimA,DimIRN error");
  const StoredPivots stored = store(*known.latest);
  std::vector<float> values(stored.rows.size());
  for (std::size_t k = 0; k < values.size(); ++k)
    values[stored.map[k] - 1] = known.factors.value[known.factors.place[k]];
  file.matrix("UVAL", "Value of Harwell U parameter", {solving.threshold});
  file.matrix("MA48", "A array - entries", values);
  file.integers("IR48", "IRN array - row positions", stored.rows);
  file.integers("IK48", "IKEEP1 array", stored.keep);
  if (!solving.scale) return;
  file.matrix("RSCL", "RSCAL array - row scaling values", known.rowFactor);
  file.matrix("CSCL", "CSCAL array - column scaling values", known.columnFactor);
}

SolverMemory uxrlu(har::Reader& file, const LeftSide& left, SolveSettings& solving) {
  Routine here{"UXRLU"};
  if (!file.has("MA48")) failDamaged(file.path(), "E-LU file problem");
  const std::vector<int> rows = file.integers("IR48").values;
  if (rows.size() != static_cast<std::size_t>(left.value.size())) {
    say("\n %% Cannot use this LU file since the number of LHS nonzeros when");
    say("\n  LU decomp was calculated is different from the \n   current number of LHS nonzeros.");
    fail("E-LHSNZ mismatch on LU file");
  }
  SolverMemory memory;
  SolverMemory::Content& known = memory.content();
  known.latest = restore(file.integers("IK48").values, rows, left.size, file.path());
  known.fromFile = true;
  say("\n  (Old LU decomposition read.)");
  const bool scaled = file.has("RSCL");
  if (scaled) say("  (Equations are scaled.)");
  if (scaled != solving.scale) {
    if (scaled) {
      say("\n (Will scale the equations since this was done when producing the LU file.)\n");
    } else {
      say("\n (Will not scale the equations since this happened when producing the LU file.)\n");
    }
    solving.scale = scaled;
  }
  return memory;
}

float uxusp(har::Reader& file) {
  Routine here{"UXUSP"};
  const std::vector<float> values = file.reals("UVAL").values;
  if (values.size() != 1) failDamaged(file.path());
  say("\n Value of U from old LU file is {}", values[0]);
  return values[0];
}
