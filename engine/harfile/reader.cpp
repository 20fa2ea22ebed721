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

namespace har {

struct Reader::File {
  explicit File(const std::filesystem::path& path)
      : records(path, RecordFile::Mode::Read), index(readIndex(records)) {}

  const Header* find(std::string_view name) const;
  /// A header that must be there and hold one kind of data.
  const Header& header(std::string_view name, std::string_view kind) const;
  /// Reads the values of a header; a failure tells its name.
  template <class Read>
  auto read(const Header& header, Read values);
  void tell(std::string_view name) const {
    say("  ** Unable to read the data with header '{}'\n     on the file {}.", name, records.path().string());
  }

  RecordFile records;
  Index index;
};

namespace {

std::string_view kindOf(Type type) {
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
    for (int k = 1; k <= 7; ++k) values *= to(k) - from(k) + 1;
    return values;
  }
  /// Bounds that name positions of the array; an argument without positions has the bounds 1 and 0.
  bool isWithin(const Extents& sizes) const {
    for (int k = 1; k <= 7; ++k) {
      const bool none = sizes(k) == 0 && from(k) == 1 && to(k) == 0;
      if (!none && (from(k) < 1 || from(k) > to(k) || to(k) > sizes(k))) return false;
    }
    return true;
  }
};

/// Moves the values of a block to their places in the array, in runs as long as lie together there.
template <class T>
void place(RecordReader& record, const Block& block, const Extents& sizes, std::vector<T>& values) {
  if (block.size() == 0) return;
  std::array<std::int64_t, 8> stride{1};
  for (std::size_t k = 0; k < 7; ++k) stride[k + 1] = stride[k] * sizes.value[k];
  int outer = 1;
  while (outer < 7 && block.from(outer) == 1 && block.to(outer) == sizes(outer)) ++outer;
  const std::int64_t run =
      stride[static_cast<std::size_t>(outer - 1)] * (block.to(outer) - block.from(outer) + 1);
  Extents at = block.from;
  for (int k = 1; k <= 7;) {
    std::int64_t start = 0;
    for (std::size_t j = 0; j < 7; ++j) start += (at.value[j] - 1) * stride[j];
    record.copy(values.data() + start, static_cast<std::size_t>(run) * sizeof(T));
    for (k = outer + 1; k <= 7 && at(k) == block.to(k); ++k) at(k) = block.from(k);
    if (k <= 7) ++at(k);
  }
}

template <class T>
std::vector<T> readMatrix(RecordFile& file, const Extents& sizes) {
  std::vector<T> values;
  allocation::resize(values, sizes.product());
  std::int64_t left = sizes.product();
  Part part(file);
  do {
    RecordReader record = part.next();
    expect(record.integer() == sizes(1) && record.integer() == sizes(2), file);
    Block block;
    block.read(record, 1);
    block.read(record, 2);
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
  RecordReader first = part.next();
  expect(first.integer() == 7, file, "E-Unexpected value of DIM");
  for (int size : sizes.value) expect(first.integer() == size, file, "E-Size mismatch");
  while (part.more()) {
    RecordReader bounds = part.next();
    Block block;
    for (int k = 1; k <= 7; ++k) block.read(bounds, k);
    expect(block.isWithin(sizes), file);
    RecordReader record = part.next();
    place(record, block, sizes, values);
    left -= block.size();
  }
  expect(left == 0, file, "E 4 360");
  return values;
}

std::vector<float> readSparse(RecordFile& file, const Extents& sizes) {
  std::string bytes;
  RecordReader first = nextRecord(file, bytes);
  const int total = first.integer();
  expect(total >= 0 && total <= sizes.product(), file);
  expect(first.integer() == 4, file, "E - Wrong KIND_INT on file");
  expect(first.integer() == 4, file, "E - Wrong KIND_REAL on file");
  std::vector<float> values;
  allocation::resize(values, sizes.product());
  std::vector<std::int32_t> positions;
  int left = total;
  Part part(file);
  do {
    RecordReader record = part.next();
    expect(record.integer() == total, file);
    const int here = record.integer();
    expect(here >= 0 && here <= left && static_cast<std::size_t>(here) <= record.left() / 8, file);
    left -= here;
    positions.resize(static_cast<std::size_t>(here));
    record.copy(positions.data(), positions.size() * sizeof(std::int32_t));
    for (std::int32_t position : positions) {
      expect(position >= 1 && position <= sizes.product(), file);
      values[static_cast<std::size_t>(position - 1)] = record.real();
    }
  } while (part.more());
  expect(left == 0, file, "E 4 260");
  return values;
}

/// A list on a file of the bare layout.
template <class T>
std::vector<T> readList(RecordFile& file, const Extents& sizes) {
  std::vector<T> values;
  Part part(file);
  do {
    RecordReader record = part.next();
    expect(record.integer() == sizes(1), file);
    const int here = record.integer();
    expect(here >= 0 && record.left() == static_cast<std::size_t>(here) * sizeof(T), file);
    values.resize(values.size() + static_cast<std::size_t>(here));
    record.copy(values.data() + values.size() - here, static_cast<std::size_t>(here) * sizeof(T));
  } while (part.more());
  expect(values.size() == static_cast<std::size_t>(sizes(1)), file, "E 4 260");
  return values;
}

}  // namespace

const Header* Reader::File::find(std::string_view name) const {
  const auto& all = index.headers;
  const auto found = std::ranges::find_if(all, [&](const Header& h) { return sameName(h.name, name); });
  return found == all.end() ? nullptr : &*found;
}

const Header& Reader::File::header(std::string_view name, std::string_view kind) const {
  const Header* const found = find(name);
  if (found == nullptr) {
    say("\n There is no header '{}' on the file.", name);
    tell(name);
    fail("E-HEADER NOT FOUND");
  }
  if (found->type != Type::Bare && kindOf(found->type) != kind) {
    say("\n Expected {} data, found {} data\n  at header '{}'.", kind, kindOf(found->type), name);
    tell(name);
    fail(filled("E-Expected {} data, found {} data", kind, kindOf(found->type)));
  }
  return *found;
}

template <class Read>
auto Reader::File::read(const Header& header, Read values) {
  records.seek(index.places[static_cast<std::size_t>(&header - index.headers.data())].begin);
  try {
    auto result = values();
    echo(header, "read");
    return result;
  } catch (const Failure&) {
    tell(header.name);
    throw;
  }
}

Reader::Reader(const std::filesystem::path& path) : file_(std::make_unique<File>(path)) {
  tellOpened("Opened, as header, existing file", path);
  if (settings.echoOpenings) rcrepw(*this);
}
Reader::~Reader() = default;
Reader::Reader(Reader&&) noexcept = default;
Reader& Reader::operator=(Reader&&) noexcept = default;

const std::filesystem::path& Reader::path() const {
  return file_->records.path();
}
const std::vector<Header>& Reader::headers() const {
  return file_->index.headers;
}

const Header* Reader::find(std::string_view name) const {
  return file_->find(name);
}

std::vector<std::string> Reader::texts(std::string_view name) {
  Routine here{"GETCVC"};
  const Header& header = file_->header(name, "character");
  return file_->read(header, [&] {
    return readTexts(file_->records, header.sizes(1), header.type == Type::Bare ? 0 : header.sizes(2));
  });
}

std::vector<std::string> Reader::texts(std::string_view name, int number) {
  const Header& header = file_->header(name, "character");
  if (header.sizes(1) != number) {
    Routine here{"GETCVC"};
    say("\n  ** Unexpected number of strings.\n  Array on file contains {} strings but\n"
        "   number of strings specified is {}.",
        header.sizes(1), number);
    file_->tell(name);
    fail("E-UNEXPECTED NUMBER OF STRINGS");
  }
  return texts(name);
}

Integers Reader::integers(std::string_view name) {
  Routine here{"GETIVN"};
  const Header& header = file_->header(name, "integer");
  RecordFile& records = file_->records;
  return file_->read(header, [&] {
    if (header.type == Type::Bare) return Integers{header.sizes(1), 1, readList<int>(records, header.sizes)};
    return Integers{header.sizes(1), header.sizes(2), readMatrix<int>(records, header.sizes)};
  });
}

Integers Reader::integers(std::string_view name, int rows, int columns) {
  const Header& header = file_->header(name, "integer");
  if (header.sizes(1) != rows || header.sizes(2) != columns) {
    Routine here{"GETISC"};
    say("\n  The integer matrix on the file has\n    {} rows and {} columns.", header.sizes(1),
        header.sizes(2));
    say("  This does not match the specified size of\n    {} rows and {} columns.", rows, columns);
    file_->tell(name);
    fail("E-SIZES DO NOT MATCH");
  }
  return integers(name);
}

Reals Reader::reals(std::string_view name) {
  Routine here{"GRVADE"};
  const Header& header = file_->header(name, "real");
  RecordFile& records = file_->records;
  return file_->read(header, [&] {
    if (header.type == Type::Bare)
      return Reals{extentsOf(header.sizes(1)), readList<float>(records, header.sizes)};
    if (header.sparse && ovbas1::echosparseheaderreadswrites)
      say(" [Reading sparse header \"{}\".]", header.name);
    const auto values = header.type == Type::Matrix ? readMatrix<float>
                        : header.sparse             ? readSparse
                                                    : readFull;
    return Reals{header.sizes, values(records, header.sizes)};
  });
}

namespace {

/// Sizes of 1 don't count, wherever they stand.
std::vector<int> sizesThatCount(const Extents& sizes) {
  std::vector<int> result;
  std::ranges::copy_if(sizes.value, std::back_inserter(result), [](int size) { return size != 1; });
  return result;
}

}  // namespace

Reals Reader::reals(std::string_view name, const Extents& sizes) {
  const Header& header = file_->header(name, "real");
  const bool fits = header.type == Type::Bare ? header.sizes(1) == sizes.product()
                                              : sizesThatCount(header.sizes) == sizesThatCount(sizes);
  if (!fits) {
    Routine here{"FGR7CE"};
    say("\n Expecting data of size {} but found\n     data of size {} on the file.", sizeText(sizes, "x"),
        sizeText(header.sizes, "x"));
    say(" Amount of data at header '{}' is not as expected.", name);
    file_->tell(name);
    fail("E-Unexpected amount of data");
  }
  Reals result = reals(name);
  result.sizes = sizes;
  return result;
}

Slice Reader::slice(std::string_view name, std::string_view element) {
  Routine here{"GTRSLC"};
  const Header& header = file_->header(name, "real");
  const auto problem = [](std::string text) { return Slice{std::move(text), 0, {}}; };
  if (header.type != Type::LabelledReals || !header.labelled) {
    return problem(" Header must be of type 'RE' with full set and element labelling");
  }
  int argument = 0, position = 0;
  for (int k = 1; k <= header.rank; ++k) {
    const Argument& searched = header.arguments[static_cast<std::size_t>(k - 1)];
    if (searched.kind == Argument::Kind::Unknown) {
      return problem(filled(" All sets must have known elements but set {} does not", searched.set));
    }
    for (std::size_t i = 0; i < searched.elements.size(); ++i) {
      if (!sameName(searched.elements[i], element)) continue;
      if (argument != 0) return problem(" Found two slice elements in header.");
      argument = k;
      position = static_cast<int>(i);
    }
  }
  if (argument == 0) return problem(filled(" Slice element not found in header \"{}\".", name));

  // In storage order the slice is a run of values in every stretch that the argument's set takes.
  const Reals all = reals(name);
  std::size_t run = 1;
  for (int k = 1; k < argument; ++k) run *= static_cast<std::size_t>(all.sizes(k));
  const std::size_t stretch = run * static_cast<std::size_t>(all.sizes(argument));
  Slice result{{}, argument, {all.sizes, {}}};
  result.values.sizes(argument) = 1;
  for (std::size_t at = static_cast<std::size_t>(position) * run; at < all.values.size(); at += stretch) {
    const auto first = all.values.begin() + static_cast<std::ptrdiff_t>(at);
    result.values.values.insert(result.values.values.end(), first, first + static_cast<std::ptrdiff_t>(run));
  }
  return result;
}

}  // namespace har
