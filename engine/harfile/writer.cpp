// Writes Header Array files. Everything goes to a file of a working name beside the one wanted, which takes
// its place when it is whole.

#include <algorithm>
#include <utility>

#include "harfile/layout.h"
#include "harfile/record_file.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace har {

Blocks::Blocks(const Extents& sizes) {
  const std::int64_t total = sizes.product();
  if (total == 0) {
    whole = 7;
    return;
  }
  const std::int64_t most = std::min<std::int64_t>(blockLimit, total);
  std::int64_t values = 1;
  while (whole < 7 && values * sizes(whole + 1) <= most) values *= sizes(++whole);
  if (whole == 7) return;
  slices = static_cast<int>(most / values);
  number = (sizes(whole + 1) - 1) / slices + 1;
  for (int k = whole + 2; k <= 7; ++k) number *= sizes(k);
}

struct Writer::File {
  explicit File(const std::filesystem::path& path)
      : target(path), records(path.string() + ".part", RecordFile::Mode::Create) {}
  ~File() {
    if (kept) return;
    std::error_code ignored;
    std::filesystem::remove(records.path(), ignored);
  }

  void writeHeader(const Header& header);
  void writeLabels(const Header& header);
  void writeTexts(const std::vector<std::string>& values, int width);
  template <class T>
  void writeMatrix(const std::vector<T>& values, int rows, int columns);
  void writeFull(const Extents& sizes, const std::vector<float>& values);
  RecordWriter& start(std::int64_t left);

  std::filesystem::path target;
  RecordFile records;
  std::vector<std::string> names;
  RecordWriter record;
  bool kept = false;  ///< the file has its own name
};

/// Begins a record with values: blanks, and how many are still to come.
RecordWriter& Writer::File::start(std::int64_t left) {
  record.clear();
  return record.text(blanks, blanks.size()).integer(left);
}

void Writer::File::writeHeader(const Header& header) {
  Routine here{"WriteR2HA7"};
  const std::string_view name = withoutTrailingBlanks(header.name);
  if (trimmed(name.substr(0, 4)).empty()) fail("E-First 4 characters in header are blank");
  const char* reason = name.size() > 4                                      ? "header is too long"
                       : withoutTrailingBlanks(header.longName).size() > 70 ? "long name is too long"
                                                                            : nullptr;
  if (reason != nullptr) {
    say("%% Cannot write this header since {}.\n  (Header is {}, file is {}.)", reason, name,
        target.string());
    fail("E-Cannot write version 2 header here");
  }
  const auto type = std::ranges::find(typeCodes, header.type, &TypeCode::type);
  require(type != typeCodes.end(), "E-Unexpected DataType");
  record.clear();
  records.write(record.text(name, 4));
  record.clear();
  record.text(blanks, 4)
      .text(type->code, 2)
      .text(header.sparse ? "SPSE" : "FULL", 4)
      .text(header.longName, 70);
  record.integer(type->dimensions);
  for (int k = 1; k <= type->dimensions; ++k) record.integer(header.sizes(k));
  records.write(record);
  names.emplace_back(name);
}

void Writer::File::writeTexts(const std::vector<std::string>& values, int width) {
  require(width >= 1, "E 1 110");
  const std::size_t most = static_cast<std::size_t>(std::max(textLimit / width, 1));
  std::size_t next = 0;
  for (std::size_t left = values.empty() ? 1 : (values.size() - 1) / most + 1; left > 0; --left) {
    const std::size_t here = std::min(most, values.size() - next);
    start(static_cast<std::int64_t>(left));
    record.integer(static_cast<std::int64_t>(values.size())).integer(static_cast<std::int64_t>(here));
    for (std::size_t i = 0; i < here; ++i) record.text(values[next++], static_cast<std::size_t>(width));
    records.write(record);
  }
}

/// Whole columns as many as fit, or parts of one column.
template <class T>
void Writer::File::writeMatrix(const std::vector<T>& values, int rows, int columns) {
  const int height = std::min(rows, matrixLimit);
  const int width = rows == 0 || rows > matrixLimit ? 1 : matrixLimit / rows;
  const bool empty = rows == 0 || columns == 0;
  std::int64_t left = empty ? 1 : std::int64_t{(rows - 1) / height + 1} * ((columns - 1) / width + 1);
  const T* next = values.data();
  for (int column = 1, row = 1; left > 0; --left) {
    const int lastRow = empty ? rows : std::min(row + height - 1, rows);
    const int lastColumn = empty ? columns : std::min(column + width - 1, columns);
    start(left).integer(rows).integer(columns).integer(row).integer(lastRow).integer(column).integer(
        lastColumn);
    const std::size_t here =
        static_cast<std::size_t>(lastRow - row + 1) * static_cast<std::size_t>(lastColumn - column + 1);
    records.write(record.copy(next, here * sizeof(T)));
    next += here;
    row = lastRow == rows ? 1 : lastRow + 1;
    if (row == 1) column = lastColumn + 1;
  }
}

/// Blocks of whole leading dimensions and some slices of the next: their values lie together in the array.
void Writer::File::writeFull(const Extents& sizes, const std::vector<float>& values) {
  const Blocks blocks(sizes);
  std::int64_t left = 2 * blocks.number + 1;
  start(left).integer(7);
  for (int size : sizes.value) record.integer(size);
  records.write(record);
  Extents from, to;
  for (int k = 1; k <= blocks.whole; ++k) to(k) = sizes(k);
  const int sliced = blocks.whole + 1;
  const float* next = values.data();
  while (--left > 0) {
    if (sliced <= 7) to(sliced) = std::min(from(sliced) + blocks.slices - 1, sizes(sliced));
    start(left);
    std::int64_t here = 1;
    for (int k = 1; k <= 7; ++k) {
      record.integer(from(k)).integer(to(k));
      here *= to(k) - from(k) + 1;
    }
    records.write(record);
    records.write(start(--left).copy(next, static_cast<std::size_t>(here) * sizeof(float)));
    next += here;
    int k = sliced;
    for (; k <= 7 && to(k) == sizes(k); ++k) from(k) = to(k) = 1;
    if (k <= 7) from(k) = to(k) = to(k) + 1;
  }
}

void Writer::File::writeLabels(const Header& header) {
  Routine here{"WriteSetEltInfo"};
  const auto& arguments = header.arguments;
  std::vector<const Argument*> groups;
  std::vector<const Argument*> single;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const Argument& argument = arguments[i];
    const int size = header.sizes.value[i];
    if (argument.kind == Argument::Kind::Element) {
      require(argument.elements.size() == 1, "E-Unexpected ELAD");
      single.push_back(&argument);
      continue;
    }
    require(argument.kind == Argument::Kind::Unknown || std::cmp_equal(argument.elements.size(), size),
            "E-Size problem (known elements case)");
    const auto same = std::find_if(
        arguments.begin(), arguments.begin() + static_cast<std::ptrdiff_t>(i), [&](const Argument& earlier) {
          return earlier.kind != Argument::Kind::Element && sameName(earlier.set, argument.set);
        });
    if (same == arguments.begin() + static_cast<std::ptrdiff_t>(i)) {
      if (argument.kind == Argument::Kind::Known) groups.push_back(&argument);
      continue;
    }
    const int first = header.sizes.value[static_cast<std::size_t>(same - arguments.begin())];
    if (first != size) {
      say("\n %% Two arguments corresponding to set \"{}\" have\n    different sizes, namely {} and {}.\n"
          "    That is not allowed.",
          argument.set, first, size);
      fail("E-Size mismatch for arguments over same set");
    }
    if (argument.kind == Argument::Kind::Known && same->kind == Argument::Kind::Known &&
        !std::ranges::equal(argument.elements, same->elements, sameName)) {
      say("\n %% Sets corresponding to arguments number {} and {}\n   are both called \"{}\". But the sets "
          "over "
          "which these\n   arguments range have different elements.",
          same - arguments.begin() + 1, i + 1, argument.set);
      fail("E-Set has different elements in 2 places");
    }
  }
  record.clear();
  record.text(blanks, 4).integer(static_cast<std::int64_t>(groups.size())).logical(header.argumentsKnown);
  record.integer(static_cast<std::int64_t>(arguments.size())).text(header.coefficient, 12).logical(true);
  for (const Argument& argument : arguments) record.text(argument.set, 12);
  for (const Argument& argument : arguments) {
    record.text(argument.kind == Argument::Kind::Known     ? "k"
                : argument.kind == Argument::Kind::Unknown ? "u"
                                                           : "e",
                1);
  }
  for (const Argument& argument : arguments) record.integer(argument.position);
  record.integer(static_cast<std::int64_t>(single.size()));
  for (const Argument* argument : single) record.text(argument->elements[0], 12);
  records.write(record);
  for (const Argument* argument : groups) writeTexts(argument->elements, 12);
}

Writer::Writer(const std::filesystem::path& path) : file_(std::make_unique<File>(path)) {}
Writer::~Writer() = default;
Writer::Writer(Writer&&) noexcept = default;

void Writer::texts(std::string_view name, std::string_view longName, const std::vector<std::string>& values,
                   int width) {
  Routine here{"PUTCV"};
  Header header{.name = std::string(name), .longName = std::string(longName), .type = Type::Texts};
  header.sizes(1) = static_cast<int>(values.size());
  header.sizes(2) = width;
  file_->writeHeader(header);
  file_->writeTexts(values, width);
}

namespace {
/// The header of a matrix, whose sizes must fit its values.
Header matrixHeader(std::string_view name, std::string_view longName, Type type, std::size_t values, int rows,
                    int columns) {
  Header header{.name = std::string(name), .longName = std::string(longName), .type = type};
  header.sizes(1) = rows < 0 ? static_cast<int>(values) / std::max(columns, 1) : rows;
  header.sizes(2) = columns;
  require(std::cmp_equal(header.sizes.product(), values), "E 1 140");
  return header;
}
}  // namespace

void Writer::integers(std::string_view name, std::string_view longName, const std::vector<int>& values,
                      int rows, int columns) {
  Routine here{"PUTIV"};
  const Header header = matrixHeader(name, longName, Type::Integers, values.size(), rows, columns);
  file_->writeHeader(header);
  file_->writeMatrix(values, header.sizes(1), columns);
}

void Writer::matrix(std::string_view name, std::string_view longName, const std::vector<float>& values,
                    int rows, int columns) {
  Routine here{"PUTRV"};
  const Header header = matrixHeader(name, longName, Type::Matrix, values.size(), rows, columns);
  file_->writeHeader(header);
  file_->writeMatrix(values, header.sizes(1), columns);
}

void Writer::reals(const Header& given, const std::vector<float>& values) {
  Routine here{"PUT7RE"};
  Header header = given;
  const bool labelled = header.type == Type::LabelledReals || !header.arguments.empty();
  header.type = labelled ? Type::LabelledReals : Type::PlainReals;
  header.sparse = false;
  require(std::cmp_equal(header.sizes.product(), values.size()), "E-Size mismatch");
  file_->writeHeader(header);
  if (labelled) file_->writeLabels(header);
  file_->writeFull(header.sizes, values);
}

void Writer::copy(Reader& from, std::string_view name) {
  Routine here{"OVTRHD"};
  const Header* header = from.find(name);
  if (header == nullptr) {
    say("\n %% while searching the file {}\n unable to find header \"{}\".\n", from.path().string(), name);
    fail(filled("E-header \"{}\" not found", name));
  }
  if (header->type == Type::Texts) {
    texts(header->name, header->longName, from.texts(name), header->sizes(2));
  } else if (header->type == Type::Integers) {
    const Integers integerValues = from.integers(name);
    integers(header->name, header->longName, integerValues.values, integerValues.rows, integerValues.columns);
  } else if (header->type == Type::Matrix) {
    matrix(header->name, header->longName, from.reals(name).values, header->sizes(1), header->sizes(2));
  } else {
    reals(*header, from.reals(name).values);
  }
}

void Writer::close() {
  Routine here{"CLNWHF"};
  for (auto name = file_->names.begin(); name != file_->names.end(); ++name) {
    if (std::none_of(file_->names.begin(), name,
                     [&](const std::string& other) { return sameName(other, *name); })) {
      continue;
    }
    say("\n %% The file {}\n    would have two headers \"{}\".", file_->target.string(), *name);
    fail("E-Duplicate headers");
  }
  file_->records.close();
  std::filesystem::rename(file_->records.path(), file_->target);
  file_->kept = true;
}

}  // namespace har
