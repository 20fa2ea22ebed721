// Writes the values of arrays. They are cut into records of limited length, each of which tells how many are
// still to come; a reader takes any cut, this one is the cheapest.

#include "harfile/array_records.h"

#include <algorithm>

#include "harfile/layout.h"
#include "support/debug_switches.h"

namespace har {

namespace {

/// A record with values: blanks, and how many are still to come.
class Part : public RecordWriter {
 public:
  // The count includes the record itself, so the last one carries 1. Clearing lets one Part serve
  // for all records of an array.
  Part& start(std::int64_t left) {
    clear();
    text(blanks, blanks.size()).integer(left);
    return *this;
  }
};

/// Values as they stand in memory, for the end of a record.
template <class T>
std::string_view bytesOf(const T* values, std::int64_t number) {
  // Only a view: the values must stay where they are until the record is written.
  return {reinterpret_cast<const char*>(values), static_cast<std::size_t>(number) * sizeof(T)};
}

// Rounds up: with at most 100 in a record, 100 values take 1 and 101 take 2. No values still take
// one record, which tells a reader that there are none; they are set apart because 0 - 1 would
// wrap around in an unsigned type.
std::int64_t recordsFor(std::size_t values, std::size_t most) {
  return values == 0 ? 1 : static_cast<std::int64_t>((values - 1) / most + 1);
}

template <class T>
void writeItems(RecordFile& file, const std::vector<T>& values) {
  Part record;
  std::size_t next = 0;
  for (std::int64_t left = recordsFor(values.size(), blockLimit); left > 0; --left) {
    const std::size_t here = std::min<std::size_t>(blockLimit, values.size() - next);
    record.start(left).integer(std::ssize(values)).integer(static_cast<std::int64_t>(here));
    file.write(record.bytes(), bytesOf(values.data() + next, static_cast<std::int64_t>(here)));
    next += here;
  }
}

/// Whole columns as many as fit, or parts of one column.
template <class T>
void writeBlocks(RecordFile& file, const std::vector<T>& values, int rows, int columns) {
  const bool empty = rows == 0 || columns == 0;
  // If matrixLimit were 100, a matrix of 30 rows would go in blocks of 3 whole columns, 90 values
  // each. With 250 rows the width would be 1 and each column would be cut into parts of 100, 100
  // and 50. An empty matrix keeps its sizes and gets a single record without values, which also
  // avoids dividing by zero rows.
  const int height = empty ? rows : std::min(rows, matrixLimit);
  const int width = empty ? columns : std::max(matrixLimit / rows, 1);
  std::int64_t left = empty ? 1 : std::int64_t{(rows - 1) / height + 1} * ((columns - 1) / width + 1);
  Part record;
  // Can simply move on through the values: they stand column by column, and a block is either
  // whole columns or a piece of one, so it is always contiguous.
  const T* next = values.data();
  for (int column = 1, row = 1; left > 0; --left) {
    const int lastRow = std::min(row + height - 1, rows);
    const int lastColumn = std::min(column + width - 1, columns);
    record.start(left).integer(rows).integer(columns);
    record.integer(row).integer(lastRow).integer(column).integer(lastColumn);
    const std::int64_t here = std::int64_t{lastRow - row + 1} * (lastColumn - column + 1);
    file.write(record.bytes(), bytesOf(next, here));
    next += here;
    // Goes on down the same column until its last row is written; only then do the columns
    // advance.
    row = lastRow == rows ? 1 : lastRow + 1;
    if (row == 1) column = lastColumn + 1;
  }
}

/// Debug switches cut arrays into smaller blocks, which is a good test for their readers.
int mostWhole() {
  // 7 is the number of dimensions, so without a switch nothing is held back.
  return debugs("single elements")              ? 0
         : debugs("records of one argument")    ? 1
         : debugs("records of two arguments")   ? 2
         : debugs("records of three arguments") ? 3
         : debugs("records of four arguments")  ? 4
                                                : 7;
}

/// How an array is cut: the whole leading dimensions that fit in a record, and slices of the next dimension.
struct Blocks {
  // Suppose sizes 10x20x30 and a blockLimit of 1000. Two dimensions fit whole with 200 values, a
  // third would make 6000. So 1000 / 200 = 5 slices of the third go in a block, and 30 slices take
  // 6 blocks. Each further dimension multiplies that number.
  explicit Blocks(const Extents& sizes) {
    const std::int64_t total = sizes.product();
    const std::int64_t most = std::min<std::int64_t>(blockLimit, total);
    std::int64_t values = 1;
    while (whole < 7 && (total == 0 || values * sizes(whole + 1) <= most)) values *= sizes(++whole);
    // A debug switch may lower the whole dimensions, but the product of the longer run stays in
    // use below. The slices are then fewer than would fit, at least 1, and a block can't exceed
    // the limit.
    whole = total == 0 ? whole : std::min(whole, mostWhole());
    // Also the way out for an array without values: it counts as one block, and the division below
    // is never reached with a product of 0.
    if (whole == 7) return;
    slices = static_cast<int>(most / values);
    number = (sizes(whole + 1) - 1) / slices + 1;
    for (int k = whole + 2; k <= 7; ++k) number *= sizes(k);
  }
  int whole = 0, slices = 1;
  std::int64_t number = 1;
};

}  // namespace

void writeTexts(RecordFile& file, const std::vector<std::string>& values, int width, int holdingWidth) {
  // The holding width only settles how many texts share a record; they are written with their own
  // width. If a single text exceeds the limit, each still gets a record.
  const std::size_t most = static_cast<std::size_t>(std::max(textLimit / holdingWidth, 1));
  Part record;
  std::size_t next = 0;
  for (std::int64_t left = recordsFor(values.size(), most); left > 0; --left) {
    const std::size_t last = std::min(next + most, values.size());
    record.start(left).integer(std::ssize(values)).integer(static_cast<std::int64_t>(last - next));
    while (next < last) record.text(values[next++], width);
    file.write(record);
  }
}

void writeMatrix(RecordFile& file, const std::vector<int>& values, int rows, int columns) {
  writeBlocks(file, values, rows, columns);
}
void writeMatrix(RecordFile& file, const std::vector<float>& values, int rows, int columns) {
  writeBlocks(file, values, rows, columns);
}
void writeList(RecordFile& file, const std::vector<int>& values) {
  writeItems(file, values);
}
void writeList(RecordFile& file, const std::vector<float>& values) {
  writeItems(file, values);
}

void writeFull(RecordFile& file, const Extents& sizes, const std::vector<float>& values) {
  const Blocks blocks(sizes);
  // One record with the sizes, then two for each block: its position and its values. With 6 blocks
  // the count starts at 13 and ends at 1.
  std::int64_t left = 2 * blocks.number + 1;
  Part record;
  record.start(left).integer(7);
  for (int size : sizes.value) record.integer(size);
  file.write(record);

  Extents from, to;
  for (int k = 1; k <= blocks.whole; ++k) to(k) = sizes(k);
  const int sliced = blocks.whole + 1;
  const float* next = values.data();
  while (--left > 0) {
    // When all seven dimensions are whole there is no eighth to slice.
    if (sliced <= 7) to(sliced) = std::min(from(sliced) + blocks.slices - 1, sizes(sliced));
    record.start(left);
    std::int64_t here = 1;
    for (int k = 1; k <= 7; ++k) {
      record.integer(from(k)).integer(to(k));
      here *= to(k) - from(k) + 1;
    }
    file.write(record);
    file.write(record.start(--left).bytes(), bytesOf(next, here));
    next += here;
    int k = sliced;
    // Counts on like an odometer: a dimension that has reached its end goes back to 1 and the next
    // one moves. With 30 in slices of 5, the block up to 5 is followed by one from 6; after 30 the
    // slices start again at 1 and the dimension behind advances. The whole dimensions before the
    // sliced one stay untouched.
    for (; k <= 7 && to(k) == sizes(k); ++k) from(k) = to(k) = 1;
    if (k <= 7) from(k) = to(k) = to(k) + 1;
  }
}

void writeSparse(RecordFile& file, const std::vector<float>& values) {
  // Must use the same test for zero as the loop below, or the announced total and the number of
  // records would not agree with the entries written.
  const std::int64_t total = std::ssize(values) - std::ranges::count(values, 0.0F);
  RecordWriter first;
  file.write(first.text(blanks, blanks.size()).integer(total).integer(4).integer(4).text("", 80));
  Part record;
  std::vector<std::int32_t> positions;
  std::vector<float> entries;
  std::size_t next = 0;
  for (std::int64_t left = recordsFor(total, sparseLimit); left > 0; --left) {
    positions.clear();
    entries.clear();
    // next isn't reset between records: a full record stops the loop, and the following one goes
    // on from there. An array of zeros alone gives one record with no entries.
    for (; next < values.size() && positions.size() < sparseLimit; ++next) {
      if (values[next] == 0.0F) continue;
      // Positions count from 1 through the whole array, first argument fastest.
      positions.push_back(static_cast<std::int32_t>(next + 1));
      entries.push_back(values[next]);
    }
    record.start(left).integer(total).integer(std::ssize(positions));
    record.copy(positions.data(), positions.size() * sizeof(std::int32_t));
    file.write(record.bytes(), bytesOf(entries.data(), std::ssize(entries)));
  }
}

}  // namespace har
