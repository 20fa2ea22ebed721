// Writes Header Array files. Everything goes to a file of a working name beside the one wanted, which takes
// its place when it is whole.

#include <algorithm>
#include <map>
#include <utility>

#include "harfile/array_records.h"
#include "harfile/echo.h"
#include "harfile/header_index.h"
#include "harfile/layout.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"
#include "support/sorting.h"

namespace har {

// The part of a writer that is hidden from its header. Array calls check shapes and settle the
// type and storage before the header record goes out, then stream the values into the same record
// file. Names gather on the way, for has() and for the check on duplicates. Nothing here puts the
// result in its place until close() has shut the records and called keep() on the output.
struct Writer::File {
  File(const std::filesystem::path& path, Layout wanted)
      : output(path), records(output.place(), RecordFile::Mode::Create), layout(wanted) {}

  void writeHeader(const Header& header);
  template <class T>
  void writeMatrix(std::string_view name, std::string_view longName, Type type, const std::vector<T>& values,
                   int rows, int columns);

  // Must stay ahead of records: members are built in this order, and records opens the place that
  // output gives. Destruction runs the other way, so the stream closes before output goes.
  NewFile output;
  RecordFile records;
  Layout layout;
  // Every header begun so far, in file order and in either layout. The index plus one is the
  // position that the duplicate report shows.
  std::vector<std::string> names;
};

void Writer::File::writeHeader(const Header& header) {
  names.push_back(header.name);
  har::writeHeader(records, header, output.name());
}

template <class T>
void Writer::File::writeMatrix(std::string_view name, std::string_view longName, Type type,
                               const std::vector<T>& values, int rows, int columns) {
  // A negative row count asks for it to be worked out: 12 values in 3 columns give 4 rows. The max
  // keeps a column count of 0 from dividing by zero.
  if (rows < 0) rows = static_cast<int>(std::ssize(values) / std::max(columns, 1));
  // Also catches what the division dropped: 13 values in 3 columns give 4 rows, and 12 isn't 13.
  // The product is taken in 64 bits, since two ints can overflow 32.
  require(std::int64_t{rows} * columns == std::ssize(values), "E 1 140");
  Header header{.name = std::string(name), .longName = std::string(longName), .type = type};
  header.sizes = extentsOf(rows, columns);
  writeHeader(header);
  har::writeMatrix(records, values, rows, columns);
  echo(header, "written");
}

Writer::Writer(const std::filesystem::path& path, Layout layout)
    : file_(std::make_unique<File>(path, layout)) {
  tellOpened("Opened new header file", path);
}
// Defaulted here because File is a complete type only in this source, and destroying or replacing
// it needs that.
Writer::~Writer() = default;
Writer::Writer(Writer&&) noexcept = default;
Writer& Writer::operator=(Writer&&) noexcept = default;

Layout Writer::layout() const {
  return file_->layout;
}

void Writer::texts(std::string_view name, std::string_view longName, const std::vector<std::string>& values,
                   int width) {
  Routine here{"PUTCV"};
  // Width 0 means as wide as the longest value, so "USA" and "AUST" give 4. Starting from 1 keeps
  // an empty list, or one of empty strings, at a valid width. A negative width fails below.
  if (width == 0) {
    width = 1;
    for (const std::string& value : values) width = std::max(width, static_cast<int>(value.size()));
  }
  require(width >= 1, "E 1 110");
  Header header{.name = std::string(name), .longName = std::string(longName), .type = Type::Texts};
  header.sizes = extentsOf(static_cast<int>(values.size()), width);
  file_->writeHeader(header);
  writeTexts(file_->records, values, width, width);
  echo(header, "written");
}

void Writer::integers(std::string_view name, std::string_view longName, const std::vector<int>& values,
                      int rows, int columns) {
  Routine here{"PUTIV"};
  file_->writeMatrix(name, longName, Type::Integers, values, rows, columns);
}

void Writer::matrix(std::string_view name, std::string_view longName, const std::vector<float>& values,
                    int rows, int columns) {
  Routine here{"PUTRV"};
  file_->writeMatrix(name, longName, Type::Matrix, values, rows, columns);
}

namespace {
/// At most two values in five aren't 0: any more take less room when all are written. Positions are stored in
/// 32 bits.
bool isSparse(const std::vector<float>& values) {
  if (!ovbas1::writesparseha || values.empty() || !std::in_range<std::int32_t>(values.size())) return false;
  // 64 bits, because five times a count that fits 32 bits may not fit them.
  std::int64_t stored = 0;
  // By pieces, since most arrays show early that they are full.
  for (std::size_t at = 0; at < values.size(); at += blockLimit) {
    const std::size_t end = std::min<std::size_t>(at + blockLimit, values.size());
    stored += std::count_if(values.data() + at, values.data() + end, [](float value) { return value != 0; });
    // The count only grows, so once it is over the limit for the whole array the answer is final.
    // Of 10 values, 4 that aren't 0 give 20 against 20 and stay sparse; 5 give 25 and are written
    // in full.
    if (5 * stored > 2 * std::ssize(values)) return false;
  }
  return true;
}
}  // namespace

void Writer::reals(const Header& given, const std::vector<float>& values) {
  Routine here{"PUT7RE"};
  require(given.sizes.product() == std::ssize(values), "E-Size mismatch");
  Header header = given;
  // Arguments alone make an array labelled, whatever type the caller gave; without them only the
  // labelled type itself is kept, and any other becomes plain.
  const bool labelled = header.type == Type::LabelledReals || !header.arguments.empty();
  header.type = labelled ? Type::LabelledReals : Type::PlainReals;
  // Settled before the header is written, since the header goes out ahead of the values and has to
  // agree with the branch below. What the caller set here is overwritten.
  header.sparse = isSparse(values);
  file_->writeHeader(header);
  if (header.sparse) {
    if (ovbas1::echosparseheaderreadswrites) say(" [Writing sparse header \"{}\".]", header.name);
    writeSparse(file_->records, values);
  } else {
    writeFull(file_->records, header.sizes, values);
  }
  echo(header, "written");
}

void Writer::list(std::string_view name, std::string_view longName, const std::vector<std::string>& values,
                  int width) {
  // Only a Header Array file takes the long name; in the other layout it is dropped and the list
  // follows a bare name.
  if (layout() == Layout::HeaderArray) return texts(name, longName, values, width);
  bare(name).list(values, width);
}

void Writer::list(std::string_view name, std::string_view longName, const std::vector<int>& values) {
  if (layout() == Layout::HeaderArray) return integers(name, longName, values);
  bare(name).list(values);
}

void Writer::list(std::string_view name, std::string_view longName, const std::vector<float>& values) {
  if (layout() == Layout::HeaderArray) return matrix(name, longName, values);
  bare(name).list(values);
}

// Writes the name as a record by itself and hands back a writer for what follows. That writer
// refers to this file's records, so it mustn't be used after the Writer is gone.
BareWriter Writer::bare(std::string_view name) {
  require(name.size() == blanks.size(), "E-HEADER problem");
  file_->names.emplace_back(name);
  file_->records.write(name);
  return BareWriter(file_->records);
}

BareWriter& BareWriter::record(const RecordWriter& content) {
  // Blanks and content form one record, passed as two pieces to save joining them. Empty content
  // still gives a record of blanks.
  file_.write(blanks, content.bytes());
  return *this;
}
BareWriter& BareWriter::list(const std::vector<std::string>& texts, int width) {
  writeTexts(file_, texts, width, width);
  return *this;
}
BareWriter& BareWriter::list(const std::vector<int>& values) {
  writeList(file_, values);
  return *this;
}
BareWriter& BareWriter::list(const std::vector<float>& values) {
  writeList(file_, values);
  return *this;
}

bool Writer::has(std::string_view name) const {
  return std::ranges::any_of(file_->names, [&](const std::string& other) { return sameName(other, name); });
}

// The kind of values held decides first, and the header's type only separates a matrix from other
// reals. Only reals() receives the whole header; the other calls build a new one from the names
// and the shape.
void Writer::write(const Array& array) {
  const Header& header = array.header;
  if (const auto* strings = std::get_if<std::vector<std::string>>(&array.values)) {
    texts(header.name, header.longName, *strings, header.sizes(2));
  } else if (const auto* matrix = std::get_if<Integers>(&array.values)) {
    integers(header.name, header.longName, matrix->values, matrix->rows, matrix->columns);
  } else if (header.type == Type::Matrix) {
    this->matrix(header.name, header.longName, std::get<Reals>(array.values).values, header.sizes(1),
                 header.sizes(2));
  } else {
    reals(header, std::get<Reals>(array.values).values);
  }
}

void Writer::copy(Reader& from, std::string_view name) {
  Routine here{"OVTRHD"};
  const std::vector<std::string> names = from.names();
  const auto found =
      std::ranges::find_if(names, [&](const std::string& other) { return sameName(other, name); });
  // Tested before anything is written, so a missing header adds nothing to the new file. With
  // duplicates in the source, the first is copied.
  if (found == names.end()) {
    say("\n %% while searching the file {},\n unable to find header \"{}\".\n", from.path().string(), name);
    fail(filled("E-header \"{}\" not found", name));
  }
  write(from.array(found - names.begin()));
}

namespace {

/// Lists the headers that a reader couldn't tell apart. False when there are none.
bool tellDoubleHeaders(const std::vector<std::string>& names) {
  // Also false when the settings ignore duplicates, even if there are some; close() then keeps the
  // file without a report.
  if (settings.doubleHeaders == Settings::DoubleHeaders::Ignore || !ovcda(names)) return false;
  warn("W-Duplicate headers",
       "\n %%WARNING.   This Header Array file contains two or more\n"
       "  different arrays with headers which are identical (apart\n"
       "   from possible differences between upper and lower case\n    letters).");
  say("\n NOTE that a Header Array file should not contain two such\n"
      "  headers because results of reading data from such a file\n   are unpredictable.\n\n"
      " Details of such duplicate headers are displayed below.");
  std::map<std::string, std::vector<std::size_t>> places;  // of each header in capitals
  const auto key = [](const std::string& name) { return upperCase(withoutTrailingBlanks(name)); };
  for (std::size_t i = 0; i < names.size(); ++i) places[key(names[i])].push_back(i);
  // Goes through the names again rather than the map, so that groups appear in file order, not
  // alphabetically.
  for (std::size_t i = 0; i < names.size(); ++i) {
    const std::vector<std::size_t>& same = places[key(names[i])];
    // Reports a group only at its first member. For AAAA, BBBB, aaaa the places are 0 and 2 for
    // the first and third: it is shown at 0, as positions 1 and 3, and passed over at 2.
    if (same.size() == 1 || same.front() != i) continue;
    say("\n\n **** Below are details of two (or more) identical headers. ***");
    say("\n   POSITION ON FILE        HEADER\n");
    for (const std::size_t j : same) say("       {}                  {}", j + 1, names[j]);
  }
  say("**** END OF WARNING about duplicate headers.  ********\n");
  return true;
}

}  // namespace

// Has to be called for the file to be kept. An earlier failure leaves before keep() is reached.
void Writer::close() {
  Routine here{"CLNWHF"};
  NewFile& output = file_->output;
  // Comes first: closing flushes what is still buffered, so the file is whole on disk before it is
  // looked at or kept, and a failure to store it stops here.
  file_->records.close();
  if (tellDoubleHeaders(file_->names)) {
    oviefn("Headers above are on file", output.name());
    try {
      // A failure from this call is what lets the settings choose between keeping and deleting. If
      // it returns normally, the file is kept below.
      ovdphs(output.name());
    } catch (const Failure&) {
      if (settings.doubleHeaders == Settings::DoubleHeaders::KeepFile) {
        say("This new Header Array file kept despite the above errors.");
        output.keep();
      } else {
        say("This new Header Array file deleted because of the above errors.");
        output = {};
      }
      // Passed on in both cases, so the caller sees a failure even when the file was kept.
      throw;
    }
  }
  output.keep();
}

}  // namespace har
