// Reads the values of the arrays on a Header Array file. A file's numbers decide where values go only after
// they have been compared with the sizes of the array.

#include <algorithm>
#include <array>

#include "harfile/echo.h"
#include "harfile/header_index.h"
#include "harfile/layout.h"
#include "support/allocation.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace har {

// Keeps an open file with the index of its arrays, and reads headers and values on demand. A
// request goes from a name to a place in the index, then to the header, which at() reads once and
// remembers with the position of the values. read() seeks there and runs the reader that suits the
// type, which compares the sizes in the records with those of the header. The vectors run in
// parallel, one entry for each array, and the readers share one file position, so each request
// starts with a seek. BareReader keeps a position of its own instead.
struct Reader::File {
  explicit File(const std::filesystem::path& path)
      : records(path, RecordFile::Mode::Read),
        places(readIndex(records)),
        headers(places.size()),
        values(places.size()) {
    // A file with bytes in it has either given arrays or failed in readIndex, so what remains here
    // has no bytes at all.
    if (!places.empty() || records.size() > 0) return;
    say("\n %% The file {}\n    is empty.", path.string());
    fail("E--END OF FILE DURING READ");
  }

  std::size_t placeOf(std::string_view name) const {
    // A name that isn't there gives places.size(), for which the callers test. Of several arrays
    // with one name the first is found.
    return std::ranges::find_if(places, [&](const Place& p) { return sameName(p.name, name); }) -
           places.begin();
  }
  /// What the array at this place is; it is looked at when somebody first asks for it.
  const Header& at(std::size_t place);
  /// An array that must be there and hold one kind of data.
  const Header& header(std::string_view name, std::string_view kind, std::string_view code = {});
  /// Reads the values of an array; a failure tells its name.
  template <class Read>
  auto read(const Header& header, Read values);
  void tell(std::string_view name) const {
    say("  ** Unable to read the data with header '{}'\n     on the file {}.", name, records.path().string());
  }

  // Members are initialised in the order they stand in here: the index needs the open file, and
  // the two last vectors need the length of the index.
  RecordFile records;
  std::vector<Place> places;
  // Keeps its length after construction, so references to its elements stay valid while the File
  // lives, and read() can work out an index from one.
  std::vector<Header> headers;       ///< of the arrays that have been looked at
  // The 0 can serve as a mark because the values come behind at least the record with the name.
  std::vector<std::int64_t> values;  ///< where they begin; 0 for the others
};

namespace {

std::string_view kindOf(Type type) {
  // A list would count as real here, which is why header() tests for lists before it compares
  // kinds.
  return type == Type::Texts ? "character" : type == Type::Integers ? "integer" : "real";
}

/// Part of an array, from one corner to the other.
struct Block {
  Extents from, to;

  /// Takes the next pair of bounds out of a record.
  void read(RecordReader& record, int k) {
    from(k) = record.integer();
    to(k) = record.integer();
  }
  std::int64_t size() const {
    std::int64_t values = 1;
    // Both bounds belong to the block, hence the 1: from 2 to 3 are two values, and the bounds 1
    // and 0 make the whole block empty.
    for (int k = 1; k <= 7; ++k) values *= to(k) - from(k) + 1;
    return values;
  }
  /// Bounds that name positions of the array; an argument without positions has the bounds 1 and 0.
  bool isWithin(const Extents& sizes) const {
    for (int k = 1; k <= 7; ++k) {
      // The one case in which the upper bound may lie below the lower. With a size above 0 the
      // bounds 1 and 0 are refused.
      const bool none = sizes(k) == 0 && from(k) == 1 && to(k) == 0;
      if (!none && (from(k) < 1 || from(k) > to(k) || to(k) > sizes(k))) return false;
    }
    return true;
  }
};

/// Moves the values of a block to their places in the array, in runs as long as lie together there.
template <class T>
void place(RecordReader& record, const Block& block, const Extents& sizes, std::vector<T>& values) {
  // The loop below copies at least one run before it looks at the bounds, so an empty block has to
  // leave here.
  if (block.size() == 0) return;
  std::array<std::int64_t, 8> stride{1};
  // The distance between neighbours along each dimension, with the first running fastest. Sizes 3,
  // 4 and 2 give 1, 3, 12 and 24.
  for (std::size_t k = 0; k < 7; ++k) stride[k + 1] = stride[k] * sizes.value[k];
  // Moves to the first dimension that the block doesn't cover from end to end, or to the last one.
  // Up to there the values lie together and can be copied at once.
  int outer = 1;
  while (outer < 7 && block.from(outer) == 1 && block.to(outer) == sizes(outer)) ++outer;
  // With sizes 3, 4, 2 and a block of 1 to 3, 2 to 3 and 1 to 2, outer is 2 and a run has 3 * 2 =
  // 6 values. The runs begin at offsets 3 and 15.
  const std::int64_t run = stride[outer - 1] * (block.to(outer) - block.from(outer) + 1);
  Extents at = block.from;
  for (int k = 1; k <= 7;) {
    std::int64_t start = 0;
    for (std::size_t j = 0; j < 7; ++j) start += (at.value[j] - 1) * stride[j];
    record.copy(values.data() + start, static_cast<std::size_t>(run) * sizeof(T));
    // Counts on like an odometer in the dimensions beyond the run: those at their end go back to
    // the start, and the next one moves up. When all are at their end k becomes 8 and the loop
    // stops.
    for (k = outer + 1; k <= 7 && at(k) == block.to(k); ++k) at(k) = block.from(k);
    if (k <= 7) ++at(k);
  }
}

// For integer and real matrices. Each record repeats the sizes and gives the bounds of its own
// block, so that the blocks may divide the matrix in different ways.
template <class T>
std::vector<T> readMatrix(RecordFile& file, const Extents& sizes) {
  std::vector<T> values;
  allocation::resize(values, sizes.product());
  // Counts the values still due. It must come out at 0, so a part with too few or too many values
  // fails.
  std::int64_t left = sizes.product();
  Part part(file);
  do {
    RecordReader record = part.next();
    // The && keeps the two reads in the order of the file. After a mismatch the second isn't made,
    // but then the reading ends anyway.
    expect(record.integer() == sizes(1) && record.integer() == sizes(2), file);
    Block block;
    block.read(record, 1);
    block.read(record, 2);
    // Has to stand before place(), which computes addresses from the bounds without looking at
    // them again.
    expect(block.isWithin(sizes), file);
    place(record, block, sizes, values);
    left -= block.size();
  } while (part.more());
  expect(left == 0, file, "E 4 360");
  return values;
}

std::vector<float> readFull(RecordFile& file, const Extents& sizes) {
  std::vector<float> values;
  allocation::resize(values, sizes.product());
  std::int64_t left = sizes.product();
  Part part(file);
  // The first record of the part holds no values, just the number of dimensions and the sizes. It
  // must be used up before the next call, which overwrites its bytes.
  RecordReader first = part.next();
  expect(first.integer() == 7, file, "E-Unexpected value of DIM");
  for (int size : sizes.value) expect(first.integer() == size, file, "E-Size mismatch");
  // The rest comes in pairs, bounds and then values, so two blocks make five records with the
  // counts 5, 4, 3, 2, 1. A part that ended on bounds would fail in the second next(), since no
  // valid count follows 1.
  while (part.more()) {
    RecordReader bounds = part.next();
    Block block;
    for (int k = 1; k <= 7; ++k) block.read(bounds, k);
    expect(block.isWithin(sizes), file);
    // Replaces the bytes of the bounds, which have been copied into the block by now.
    RecordReader record = part.next();
    place(record, block, sizes, values);
    left -= block.size();
  }
  expect(left == 0, file, "E 4 360");
  return values;
}

std::vector<float> readSparse(RecordFile& file, const Extents& sizes) {
  std::string bytes;
  // Read without Part, because this record has no count of those to come; the counted records
  // begin behind it.
  RecordReader first = nextRecord(file, bytes);
  const int total = first.integer();
  // The header check lets sparse arrays be larger than their records, so the number of stored
  // values is compared with the size here.
  expect(total >= 0 && total <= sizes.product(), file);
  if (const int size = first.integer(); size != 4) {
    say(" Wrong KIND_INT = {} read from file.\n Integer KIND must equal 4.", size);
    fail("E - Wrong KIND_INT on file");
  }
  if (const int size = first.integer(); size != 4) {
    say(" Wrong KIND_REAL = {} read from file.\n Real KIND should equal 4.", size);
    fail("E - Wrong KIND_REAL on file");
  }
  std::vector<float> values;
  allocation::resize(values, sizes.product());
  std::vector<std::int32_t> positions;
  // Stays outside the loop, as positions must rise from one record to the next as well as within
  // one.
  std::int32_t last = 0;
  int left = total;
  Part part(file);
  do {
    RecordReader record = part.next();
    expect(record.integer() == total, file);
    const int here = record.integer();
    // An entry takes 8 bytes, a position and a value of 4 each: 3 entries need 24. Tested before
    // the vector is resized by a number from the file.
    expect(here >= 0 && here <= left && static_cast<std::size_t>(here) <= record.left() / 8, file);
    left -= here;
    positions.resize(here);
    // All positions of a record stand before its values, so they are copied out first and then
    // matched with the values one by one.
    record.copy(positions.data(), positions.size() * sizeof(std::int32_t));
    for (std::int32_t position : positions) {
      // Rising strictly from 0 keeps out duplicates and positions below 1 in one test. Positions
      // count from 1, hence the - 1 below.
      expect(position > last && position <= sizes.product(), file);
      last = position;
      values[position - 1] = record.real();
    }
  } while (part.more());
  expect(left == 0, file, "E 4 260");
  return values;
}

/// A list of the bare layout, as long as its records show.
template <class T>
std::vector<T> readList(RecordFile& file) {
  std::vector<T> values;
  int total = -1;
  Part part(file);
  do {
    RecordReader record = part.next();
    const int found = record.integer(), here = record.integer();
    if (total < 0) total = found;
    // The record must be filled exactly by its values: 4 integers leave 16 bytes, no more and no
    // fewer. This comes before the resize, so the memory taken follows what was really read.
    expect(found == total && here >= 0 && record.left() == static_cast<std::size_t>(here) * sizeof(T), file);
    values.resize(values.size() + here);
    record.copy(values.data() + values.size() - here, static_cast<std::size_t>(here) * sizeof(T));
  } while (part.more());
  // Also refuses a negative total, which no length can equal.
  expect(std::ssize(values) == total, file, "E 4 260");
  return values;
}

}  // namespace

const Header& Reader::File::at(std::size_t place) {
  // Reads a header on the first request only. After a failure the mark stays 0, so the next
  // request tries again and fails with the same messages.
  if (values[place] == 0) {
    try {
      headers[place] = readHeader(records, places[place]);
    } catch (const Failure&) {
      say(" Error when header is: {}", places[place].name);
      throw;
    }
    // readHeader has left the file at the first record with values. Nothing may move it before
    // this line.
    values[place] = records.position();
  }
  return headers[place];
}

const Header& Reader::File::header(std::string_view name, std::string_view kind, std::string_view code) {
  const std::size_t place = placeOf(name);
  if (place == places.size()) {
    say("\n There is no header '{}' on the file.", name);
    tell(name);
    fail("E-HEADER NOT FOUND");
  }
  const Header& found = at(place);
  // A list doesn't tell what it holds, so it is accepted for whatever kind the caller expects.
  if (found.type != Type::List && kindOf(found.type) != kind) {
    say("\n Expected {} data, found {} data\n  at header '{}'.", kind, kindOf(found.type), name);
    tell(name);
    fail(code.empty() ? filled("E-Expected {} data, found {} data", kind, kindOf(found.type)) : code);
  }
  return found;
}

template <class Read>
auto Reader::File::read(const Header& header, Read read) {
  // The header must be the element of headers itself, not a copy, because its address gives the
  // index. It must also have been looked at, or the position would be 0.
  records.seek(values[&header - headers.data()]);
  // A lambda, so that the result can be set from its return value whatever its type, while a
  // failure still tells the name before it goes on.
  const auto readOrTell = [&] {
    try {
      return read();
    } catch (const Failure&) {
      tell(header.name);
      throw;
    }
  };
  auto result = readOrTell();
  echo(header, "read");
  return result;
}

Reader::Reader(const std::filesystem::path& path) : file_(std::make_unique<File>(path)) {
  tellOpened("Opened, as header, existing file", path);
  if (settings.echoOpenings) rcrepw(*this);
}
// These are defined here, where File is complete; a unique_ptr needs that to delete it.
Reader::~Reader() = default;
Reader::Reader(Reader&&) noexcept = default;
Reader& Reader::operator=(Reader&&) noexcept = default;

const std::filesystem::path& Reader::path() const {
  return file_->records.path();
}

std::vector<std::string> Reader::names() const {
  std::vector<std::string> names;
  for (const Place& place : file_->places) names.push_back(place.name);
  return names;
}

const std::vector<Header>& Reader::headers() const {
  // Reads the headers that haven't been asked for yet. One that can't be read makes the whole call
  // fail. It can be const because the cache lies behind the pointer.
  for (std::size_t i = 0; i < file_->places.size(); ++i) file_->at(i);
  return file_->headers;
}

bool Reader::has(std::string_view name) const {
  return file_->placeOf(name) < file_->places.size();
}

const Header* Reader::find(std::string_view name) const {
  return has(name) ? &file_->at(file_->placeOf(name)) : nullptr;
}

Array Reader::array(std::size_t place) {
  const Header& header = file_->at(place);
  switch (header.type) {
    case Type::Texts:
      return {header, texts(header)};
    case Type::Integers:
      return {header, integers(header)};
    case Type::List:
      say("\n %% Header '{}' of the file\b '{}'\n  is a list that doesn't tell what it holds, so it can't be"
          " copied.",
          header.name, path().string());
      fail("E-unexpectedDTYPE");
    // The matrix and both seven-dimensional types of reals come here, and reals() chooses the way
    // to read them.
    default:
      return {header, reals(header)};
  }
}

Layout Reader::layout() {
  const std::vector<std::string> all = names();
  // Looks at no more than the first six arrays. A file with fewer gives a shorter range, and an
  // empty one an empty range.
  const auto begin = all.begin(), end = begin + std::min<std::ptrdiff_t>(6, std::ssize(all));
  if (std::find(begin, end, "XXWT") == end) return Layout::Bare;
  // Asking for exactly one text makes sure that front() has something to return.
  const std::vector<std::string> found = texts("XXWT", 1);
  if (found.front() == "ha") return Layout::HeaderArray;
  if (found.front() == "4b") return Layout::Bare;
  say("\n %% The file {}\n    is written in a way '{}', which this program doesn't know.", path().string(),
      found.front());
  fail("E-Unexpected WriteType:" + found.front());
}

BareReader Reader::bare(std::string_view name) {
  const std::size_t place = file_->placeOf(name);
  if (place == file_->places.size()) {
    say(" %% While searching the file {},\n  unable to find header '{}'.", path().string(), name);
    fail(filled("E-Header \"{}\" not found", name));
  }
  // Begins right behind the name, without reading a header, since the caller knows what the
  // records hold.
  return {file_->records, file_->places[place].begin};
}

template <class Read>
auto BareReader::take(Read read) {
  // Other reads may have moved the file since the last call, so the reader goes back to its own
  // place and notes the new one afterwards. When a read fails the place stays as it was.
  file_->seek(next_);
  auto result = read();
  next_ = file_->position();
  return result;
}

RecordReader BareReader::record() {
  // Uses the buffer of this object, so the record is good until the next call of record().
  return take([this] { return nextRecord(*file_, bytes_); });
}
std::vector<std::string> BareReader::texts() {
  return take([this] { return readTexts(*file_, -1, 0); });
}
std::vector<int> BareReader::integers() {
  return take([this] { return readList<int>(*file_); });
}
std::vector<float> BareReader::reals() {
  return take([this] { return readList<float>(*file_); });
}

std::vector<std::string> Reader::texts(const Header& header) {
  Routine here{"GETCVC"};
  return file_->read(header, [&] {
    // A list gives only the number of its texts; the width 0 has readTexts find it from the length
    // of a record.
    return readTexts(file_->records, header.sizes(1), header.type == Type::List ? 0 : header.sizes(2));
  });
}

Integers Reader::integers(const Header& header) {
  Routine here{"GETIVN"};
  RecordFile& records = file_->records;
  return file_->read(header, [&] {
    // A list becomes a single column.
    if (header.type == Type::List) return Integers{header.sizes(1), 1, readList<int>(records)};
    return Integers{header.sizes(1), header.sizes(2), readMatrix<int>(records, header.sizes)};
  });
}

Reals Reader::reals(const Header& header) {
  Routine here{"GRVADE"};
  RecordFile& records = file_->records;
  if (header.sparse && ovbas1::echosparseheaderreadswrites)
    say(" [Reading sparse header \"{}\".]", header.name);
  return file_->read(header, [&] {
    if (header.type == Type::List) return Reals{extentsOf(header.sizes(1)), readList<float>(records)};
    // The three functions have one signature, so the choice can be made here and the call below
    // stays the same. A matrix is settled first, as it has records of its own kind.
    const auto values = header.type == Type::Matrix ? readMatrix<float>
                        : header.sparse             ? readSparse
                                                    : readFull;
    return Reals{header.sizes, values(records, header.sizes)};
  });
}

std::vector<std::string> Reader::texts(std::string_view name) {
  return texts(file_->header(name, "character"));
}
Integers Reader::integers(std::string_view name) {
  return integers(file_->header(name, "integer"));
}
Reals Reader::reals(std::string_view name) {
  return reals(file_->header(name, "real", "E-Unexpected data type"));
}

std::vector<std::string> Reader::texts(std::string_view name, int number) {
  const Header& header = file_->header(name, "character");
  // Compared with the header before a value is read, so a mismatch costs no reading.
  if (header.sizes(1) != number) {
    Routine here{"GETCVC"};
    say("\n  ** Unable to read character data with header '{}'.\n  (The file is {}.)", name, path().string());
    say("\n  ** Unexpected number of strings.\n  Array on file contains {} strings but\n"
        "   number of strings specified is {}.",
        header.sizes(1), number);
    fail("E-UNEXPECTED NUMBER OF STRINGS");
  }
  return texts(header);
}

Integers Reader::integers(std::string_view name, int rows, int columns) {
  const Header& header = file_->header(name, "integer");
  if (header.sizes(1) != rows || header.sizes(2) != columns) {
    Routine here{"GETISC"};
    say("\n  ** Unable to read matrix with header '{}'.\n  (The file is {}.)", name, path().string());
    say("  The integer matrix on the file has\n    {} rows and {} columns.", header.sizes(1),
        header.sizes(2));
    say("  This does not match the specified size of\n    {} rows and {} columns.", rows, columns);
    fail("E-SIZES DO NOT MATCH");
  }
  return integers(header);
}

Reals Reader::reals(std::string_view name, const Extents& sizes) {
  const Header& header = file_->header(name, "real", "E-Unexpected data type");
  // A list has no shape, so its length alone must fit: 12 values suit 3 by 4. Other arrays are
  // compared by what sizesThatCount makes of both.
  const bool fits = header.type == Type::List
                        ? header.sizes(1) == sizes.product()
                        : sizesThatCount(header.sizes.value) == sizesThatCount(sizes.value);
  if (!fits) {
    Routine here{"FGR7CE"};
    say("\n Expecting data of size {} but found\n     data of size {} on the file.", sizeText(sizes, "x"),
        sizeText(header.sizes, "x"));
    say(" Amount of data at header '{}' is not as expected.", name);
    file_->tell(name);
    fail("E-Unexpected amount of data");
  }
  Reals result = reals(header);
  // Gives the result the shape the caller asked for, which turns a list into an array with these
  // dimensions.
  result.sizes = sizes;
  return result;
}

Slice Reader::slice(std::string_view name, std::string_view element) {
  Routine here{"GTRSLC"};
  const Header& header = file_->header(name, "real", "E--UNEXPECTED DATA TYPE");
  // What is wrong with the request comes back as text in the result, while the checks in header()
  // and the reading of values still fail in the usual way.
  const auto problem = [](std::string text) { return Slice{std::move(text), 0, {}}; };
  if (header.type != Type::LabelledReals || !header.labelled) {
    return problem(" Header must be of type 'RE' with full set and element labelling");
  }
  int argument = 0, position = 0;
  for (int k = 1; k <= header.rank; ++k) {
    const Argument& searched = header.arguments[k - 1];
    // Without all names it couldn't be known whether the element occurs once, so the search stops
    // even if it was already found.
    if (searched.kind == Argument::Kind::Unknown) {
      return problem(filled(" All sets must have known elements but set {} does not", searched.set));
    }
    for (std::size_t i = 0; i < searched.elements.size(); ++i) {
      if (!sameName(searched.elements[i], element)) continue;
      // Two arguments over one set share their elements, so an element of that set is found twice
      // and has no single slice.
      if (argument != 0) return problem(" Found two slice elements in header.");
      argument = k;
      position = static_cast<int>(i);
    }
  }
  if (argument == 0) return problem(filled(" Slice element not found in header \"{}\".", name));

  // In storage order the slice is a run of values in every stretch that the argument's set takes.
  const Reals all = reals(header);
  // With sizes 3, 4, 2, argument 2 and position 1, a run has 3 values and a stretch 12. The runs
  // begin at 3 and 15, which gives 6 values in a slice of 3 by 1 by 2.
  std::size_t run = 1;
  for (int k = 1; k < argument; ++k) run *= all.sizes(k);
  const std::size_t stretch = run * all.sizes(argument);
  Slice result{{}, argument, {all.sizes, {}}};
  // The argument stays as a dimension of size 1, so the others keep their numbers.
  result.values.sizes(argument) = 1;
  // If another size is 0 there are no values, and the loop ends before a stretch of 0 could keep
  // it from moving on.
  for (std::size_t at = position * run; at < all.values.size(); at += stretch) {
    const auto first = all.values.begin() + at;
    result.values.values.insert(result.values.values.end(), first, first + run);
  }
  return result;
}

}  // namespace har
