// Reads the values of the arrays on a Header Array file. A file's numbers decide where values go only after
// they have been compared with the sizes of the array.

#include <algorithm>
#include <array>

#include "harfile/header_index.h"
#include "harfile/layout.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace har {

struct Reader::File {
  explicit File(const std::filesystem::path& path)
      : records(path, RecordFile::Mode::Read), index(readIndex(records)) {}

  /// Finds a header that must hold one kind of data, and reads its values.
  template <class Read>
  auto read(std::string_view name, std::string_view kind, Read values);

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
  bool isWithin(const Extents& sizes) const {
    for (int k = 1; k <= 7; ++k) {
      if (from(k) < 1 || to(k) > sizes(k) || from(k) > std::max(to(k), 1)) return false;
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
  std::vector<T> values(static_cast<std::size_t>(sizes.product()));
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
  std::vector<float> values(static_cast<std::size_t>(sizes.product()));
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
  std::vector<float> values(static_cast<std::size_t>(sizes.product()));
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
  expect(sizes(2) == sizeof(T), file);
  std::vector<T> values;
  Part part(file);
  do {
    RecordReader record = part.next();
    expect(record.integer() == sizes(1), file);
    const int here = record.integer();
    expect(here >= 0 && static_cast<std::size_t>(here) <= record.left() / sizeof(T), file);
    values.resize(values.size() + static_cast<std::size_t>(here));
    record.copy(values.data() + values.size() - here, static_cast<std::size_t>(here) * sizeof(T));
  } while (part.more());
  expect(values.size() == static_cast<std::size_t>(sizes(1)), file, "E 4 260");
  return values;
}

}  // namespace

template <class Read>
auto Reader::File::read(std::string_view name, std::string_view kind, Read values) {
  const auto& headers = index.headers;
  const auto found = std::ranges::find_if(headers, [&](const Header& h) { return sameName(h.name, name); });
  if (found == headers.end()) {
    say("\n There is no header '{}' on the file.\n  (The file is {}.)", name, records.path().string());
    fail("E-HEADER NOT FOUND");
  }
  if (found->type != Type::Bare && kindOf(found->type) != kind) {
    say("\n Expected {} data, found {} data\n  at header '{}'.\n  (The file is {}.)", kind,
        kindOf(found->type), name, records.path().string());
    fail(filled("E-Expected {} data, found {} data", kind, kindOf(found->type)));
  }
  records.seek(index.places[static_cast<std::size_t>(found - headers.begin())].begin);
  try {
    return values(*found);
  } catch (const Failure&) {
    say("\n Error when header is: {}", name);
    throw;
  }
}

Reader::Reader(const std::filesystem::path& path) : file_(std::make_unique<File>(path)) {}
Reader::~Reader() = default;
Reader::Reader(Reader&&) noexcept = default;

const std::filesystem::path& Reader::path() const {
  return file_->records.path();
}
const std::vector<Header>& Reader::headers() const {
  return file_->index.headers;
}

const Header* Reader::find(std::string_view name) const {
  const auto found = std::ranges::find_if(headers(), [&](const Header& h) { return sameName(h.name, name); });
  return found == headers().end() ? nullptr : &*found;
}

std::vector<std::string> Reader::texts(std::string_view name) {
  Routine here{"GETCVC"};
  return file_->read(name, "character", [&](const Header& header) {
    return readTexts(file_->records, header.sizes(1), header.sizes(2));
  });
}

Integers Reader::integers(std::string_view name) {
  Routine here{"GETIVN"};
  return file_->read(name, "integer", [&](const Header& header) {
    if (header.type == Type::Bare)
      return Integers{header.sizes(1), 1, readList<int>(file_->records, header.sizes)};
    return Integers{header.sizes(1), header.sizes(2), readMatrix<int>(file_->records, header.sizes)};
  });
}

Reals Reader::reals(std::string_view name) {
  Routine here{"GRVADE"};
  return file_->read(name, "real", [&](const Header& header) {
    RecordFile& records = file_->records;
    if (header.type == Type::Bare) {
      return Reals{extentsOf(header.sizes(1)), readList<float>(records, header.sizes)};
    }
    const auto read = header.type == Type::Matrix ? readMatrix<float> : header.sparse ? readSparse : readFull;
    return Reals{header.sizes, read(records, header.sizes)};
  });
}

}  // namespace har
