// Finds the arrays of a file, and reads what stands before the values of one: in both versions of the Header
// Array layout and in the bare one, with the names of sets and elements that come with labelled arrays.
// Nothing an array says of itself is believed before it is checked: its sizes are ones that its records can
// hold.

#include "harfile/header_index.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "harfile/layout.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace har {

// Steps over the records of a file to list its arrays, and reads what precedes the values of one
// when that is asked for. A record that doesn't begin with four blanks starts a new array, and its
// place runs up to the next such record. readHeader goes to a place and has HeaderReader fill a
// Header, which leaves the file at the first record with values, where Part and readTexts go on.
// The position of the file is shared by these steps, so their order matters. A check that doesn't
// hold prints the file and the reason, then fails with the given code.
void expect(bool holds, const RecordFile& file, std::string_view code, std::string_view reason) {
  if (holds) return;
  say("\n %% An array on the file {}\n    {}.", file.path().string(), reason);
  fail(code);
}

// The reader works on the caller's buffer, which the next call with the same buffer overwrites.
// Take what is needed out of one record before asking for the next.
RecordReader nextRecord(RecordFile& file, std::string& bytes) {
  expect(file.read(bytes), file, "E--END OF FILE DURING READ");
  RecordReader record(bytes, file.path());
  expect(record.take(blanks.size()) == blanks, file, "E-Expected blanks not found");
  return record;
}

RecordReader Part::next() {
  RecordReader record = nextRecord(file_, bytes_);
  const int left = record.integer();
  // The first record may give any count from 1 up, and later ones must go down by one, as in 3, 2,
  // 1. A left_ of 0 can only mean that nothing has been read yet, since a count below 1 is
  // refused.
  expect(left >= 1 && (left_ == 0 || left == left_ - 1), file_, "E-NREC not as expected");
  left_ = left;
  return record;
}

std::vector<std::string> readTexts(RecordFile& file, int number, int width) {
  std::vector<std::string> texts;
  Part part(file);
  do {
    RecordReader record = part.next();
    const int total = record.integer();
    const int here = record.integer();
    // Without a number from the caller the first record's total is taken, and the later records
    // are held to it. A negative total doesn't get through, because no count of texts fits under
    // it in the next check.
    if (number < 0) number = total;
    expect(total == number && here >= 0 && here <= number - static_cast<int>(texts.size()), file);
    // Without a given width the rest of the record is shared out evenly: 36 bytes for 3 texts make
    // 12 each. The max keeps an empty record from dividing by zero.
    const std::size_t length =
        width > 0 ? static_cast<std::size_t>(width) : record.left() / std::max(here, 1);
    // A length of 0 would let a record claim many texts without having a byte for them, so it
    // passes only when the record holds no texts.
    expect(length > 0 || here == 0, file);
    for (int i = 0; i < here; ++i) texts.emplace_back(withoutTrailingBlanks(record.take(length)));
  } while (part.more());
  // No record can bring more texts than were still due, so this finds a part that ended too early.
  expect(static_cast<int>(texts.size()) == number, file);
  return texts;
}

namespace {

// An empty text passes too. In read() it then fails the comparison with "02", since it sorts
// before it.
bool areDigits(std::string_view text) {
  return text.find_first_not_of("0123456789") == std::string_view::npos;
}

/// The whole name of an array with a header of version 2, in whose third record the file stands. Empty when
/// it isn't where it should be.
std::string wholeName(RecordFile& file) {
  std::string record;
  const auto next = [&] {
    // Reads no more than the four blanks and the longest name, which is enough for the numbers
    // wanted here as well.
    return file.read(record, blanks.size() + longestName) && record.starts_with(blanks);
  };
  // The integer at this place behind the blanks, counted from 0: place 1 is at bytes 8 to 11. A
  // record too short for it gives 0, which the callers treat as no length or no further records.
  const auto number = [&](std::size_t place) {
    std::int32_t value = 0;
    const std::size_t at = blanks.size() + place * sizeof value;
    if (record.size() >= at + sizeof value) std::memcpy(&value, record.data() + at, sizeof value);
    return value;
  };
  if (!next()) return {};
  // The first integer counts the lengths that follow, so the second is the length of the name.
  const int length = number(1);
  // Passes over the record with the counts of sets and elements, and stops at the one that tells
  // how many further records precede the name.
  if (!next() || !next()) return {};
  for (int further = number(0); further > 0; --further) {
    if (!next()) return {};
  }
  // The name's record is read first, then the length is checked, so that substr gets a length from
  // 1 to 40.
  if (!next() || length < 1 || length > longestName) return {};
  return std::string(withoutTrailingBlanks(record.substr(blanks.size(), length)));
}

/// Reads what stands between the name of an array and its values.
class HeaderReader {
 public:
  HeaderReader(RecordFile& file, Header& header) : file_(file), header_(header) {}
  void read();

 private:
  void readVersion2();
  void readTypeAndSizes(RecordReader& record, std::string_view code, std::string_view storage);
  // Takes the record by value: the integers it tries come out of a copy, and read() can still take
  // the type from the original when the answer is no.
  bool isList(RecordReader record);
  void readLabels();
  void readElements(int groups);
  std::string name(RecordReader& record, int width);

  RecordFile& file_;
  Header& header_;
  std::string bytes_;
  int setWidth_ = 12, elementWidth_ = 12, coefficientWidth_ = 12;  // version 2 gives others
};

std::string HeaderReader::name(RecordReader& record, int width) {
  return std::string(withoutTrailingBlanks(record.take(width)));
}

void HeaderReader::read() {
  // Kept because a list has no header of its own. Its second record already holds values and must
  // be read again by whoever reads the list.
  const std::int64_t second = file_.position();
  RecordReader record = nextRecord(file_, bytes_);
  if (isList(record)) {
    file_.seek(second);
    return;
  }
  const std::string code = record.text(2);
  const std::string storage = record.text(4);
  header_.longName = name(record, 70);
  if (areDigits(code)) {
    // Both codes have two digits, so comparing them as text orders them as numbers: "01" fails
    // here, and "03" fails in the next check with its own message.
    expect(code >= "02", file_, "E-Unexpected HA version");
    expect(code == "02", file_, "E-Too recent HA version",
           "has a header of version " + code + ", which is too recent for this program");
    readVersion2();
  } else {
    readTypeAndSizes(record, code, storage);
  }
  // Must come last: the labels follow the sizes on the file, and in version 2 their widths are
  // known only after readVersion2.
  if (header_.type == Type::LabelledReals) readLabels();
}

/// In the bare layout a list follows the name at once. The letters of a type and its storage, read
/// as a number of records, are more than any file holds.
bool HeaderReader::isList(RecordReader record) {
  if (record.left() < 12) return false;
  // Declarators are evaluated from left to right, so the three integers come in the order of the
  // file.
  const int records = record.integer(), total = record.integer(), here = record.integer();
  // A list record takes at least 16 bytes, four of blanks and twelve of integers. The letters
  // "REFU" read as a little-endian integer give 1430668626, for which a file would need almost 23
  // billion bytes.
  if (records < 1 || records > file_.size() / 16) return false;
  // Past the check above the array counts as a list, so numbers that disagree are an error and no
  // longer a sign of another layout. A first record without values is accepted only for a list of
  // length 0.
  expect(total >= 0 && here >= 0 && here <= total && (here > 0 || total == 0), file_);
  header_.type = Type::List;
  header_.rank = 1;
  header_.sizes(1) = total;
  return true;
}

void HeaderReader::readTypeAndSizes(RecordReader& record, std::string_view code, std::string_view storage) {
  const auto known = std::ranges::find(typeCodes, code, &TypeCode::code);
  expect(known != typeCodes.end(), file_, filled("E-UNEXPECTED DATA TYPE: {}", code),
         filled("has data type '{}', which this program doesn't know", code));
  header_.type = known->type;
  header_.rank = known->dimensions;
  // Sparse storage exists only for types with seven dimensions. "SPSE" on a matrix leaves this
  // false and is refused by the next check.
  header_.sparse = known->dimensions == 7 && storage == "SPSE";
  expect(header_.sparse || storage == "FULL", file_, "E-UNEXPECTED STORAGE METHOD",
         filled("is stored in a way '{}', which this program doesn't know", storage));
  expect(record.integer() == known->dimensions, file_, "E-DIM out of range");
  std::int64_t values = 1;
  for (int k = 1; k <= known->dimensions; ++k) {
    const int size = record.integer();
    expect(size >= 0, file_, "E-UNEXPECTED SIZE OF DATA");
    header_.sizes(k) = size;
    // A size of 0 counts as 1, so it can't hide others that are too large: 0 by 100000 by 100000
    // is refused. Both factors are below 2^31, so the product fits into 64 bits before it is
    // compared.
    values *= std::max(size, 1);
    expect(values <= std::numeric_limits<std::int32_t>::max(), file_, "E-UNEXPECTED SIZE OF DATA",
           "is too large for this program");
  }
  // The second size of texts is their width, and readTexts would take a width of 0 as a request to
  // work it out from the records.
  expect(header_.type != Type::Texts || header_.sizes(2) >= 1, file_, "E-UNEXPECTED SIZE OF DATA");
}

void HeaderReader::readVersion2() {
  const auto width = [&](RecordReader& record, int least, int most, std::string_view code) {
    const int length = record.integer();
    expect(length >= least && length <= most, file_, code);
    return length;
  };
  RecordReader lengths = nextRecord(file_, bytes_);
  // At least five lengths must follow. Further ones stay unread.
  expect(lengths.integer() >= 5, file_, "E-NINT too small [1]");
  const int nameWidth = width(lengths, 1, longestName, "E-MaxLenHeadHAFile is too small");
  const int longNameWidth = width(lengths, 0, longestLongName, "E-MaxLenLongNameHAFile is too small");
  setWidth_ = width(lengths, 1, longestName, "E-Unexpected length of names");
  elementWidth_ = width(lengths, 1, longestName, "E-Unexpected length of names");
  coefficientWidth_ = width(lengths, 0, longestName, "E-Unexpected length of names");

  RecordReader counts = nextRecord(file_, bytes_);
  expect(counts.logical(), file_, "E-Expect KnowNumSetAndElt to be true");
  expect(counts.integer() >= 2, file_, "E-NINT too small [2]");

  // Later versions may put more records here.
  for (int further = nextRecord(file_, bytes_).integer(); further > 0; --further) nextRecord(file_, bytes_);

  RecordReader whole = nextRecord(file_, bytes_);
  // Replaces the name from the index by the whole one.
  header_.name = name(whole, nameWidth);
  RecordReader sizes = nextRecord(file_, bytes_);
  // Taken in a statement of its own, because the order in which arguments of a call are evaluated
  // isn't fixed and the code stands before the storage.
  const std::string code = sizes.text(2);
  readTypeAndSizes(sizes, code, sizes.text(4));
  RecordReader longName = nextRecord(file_, bytes_);
  header_.longName = name(longName, longNameWidth);
  nextRecord(file_, bytes_);  // the size of one item, known from the type
}

void HeaderReader::readLabels() {
  RecordReader record = nextRecord(file_, bytes_);
  const int groups = record.integer();
  expect(groups >= 0, file_, "E 1 160");
  header_.argumentsKnown = record.logical();
  // The type gave a rank of 7; from here on it is the number of arguments the array really has.
  // The sizes keep all seven dimensions.
  header_.rank = record.integer();
  expect(header_.rank >= 0 && header_.rank <= 7, file_, "E-ACDIM problem");
  header_.coefficient = name(record, coefficientWidth_);
  header_.labelled = record.logical();
  header_.arguments.resize(header_.rank);
  for (Argument& argument : header_.arguments) argument.set = name(record, setWidth_);
  for (Argument& argument : header_.arguments) {
    // The letter is taken even when the array isn't labelled, since the positions behind it would
    // otherwise be read from the wrong place.
    const std::string kind = record.text(1);
    if (!header_.labelled) continue;
    expect(kind == "k" || kind == "u" || kind == "e", file_, filled("E-Unexpected RDELST {}", kind));
    argument.kind = kind == "k"   ? Argument::Kind::Known
                    : kind == "u" ? Argument::Kind::Unknown
                                  : Argument::Kind::Element;
  }
  for (Argument& argument : header_.arguments) argument.position = record.integer();
  int single = record.integer();
  for (Argument& argument : header_.arguments) {
    if (argument.kind != Argument::Kind::Element) continue;
    // Counts down the names of fixed elements, so that none is taken beyond the number the record
    // gives.
    expect(single-- > 0, file_, "E-NELTRD problem");
    argument.elements = {name(record, elementWidth_)};
  }
  expect(single == 0 || !header_.labelled, file_, "E-NELTRD problem");
  readElements(groups);
}

/// The names of a set stand once, for the first argument over it.
void HeaderReader::readElements(int groups) {
  for (int k = 1; k <= header_.rank; ++k) {
    Argument& argument = header_.arguments[k - 1];
    if (argument.kind == Argument::Kind::Element) continue;
    const int size = header_.sizes(k);
    int first = 1;
    // Looks for the first earlier argument over the same set, passing over those fixed at one
    // element. For arguments COM, REG, REG the third stops at 2 and copies from there; first == k
    // means there is none.
    while (first < k && !(header_.arguments[first - 1].kind != Argument::Kind::Element &&
                          sameName(header_.arguments[first - 1].set, argument.set))) {
      ++first;
    }
    if (first < k) {
      const Argument& same = header_.arguments[first - 1];
      expect(!header_.labelled || size == header_.sizes(first), file_, "E-Size problem (known elements case)",
             filled("has two arguments over set '{}' whose sizes differ", argument.set));
      argument.elements = same.elements;
      argument.kind = same.kind;
    } else if (argument.kind == Argument::Kind::Known) {
      argument.elements = readTexts(file_, size, elementWidth_);
      // A set whose names were read uses up one group. After the loop none may be left, or the
      // file would not stand at the values.
      --groups;
    }
  }
  expect(groups == 0, file_, "E 1 160");
}

/// Whether the records can hold what the header claims. Only sparse arrays may be larger than their records.
bool fits(const Header& header, std::int64_t room) {
  // Texts count one byte for a character. A list doesn't tell its type, so one byte for an item is
  // the least it can need; the others take four, so 10 by 5 reals need 200 bytes.
  const bool single = header.type == Type::Texts || header.type == Type::List;
  return header.sparse || header.sizes.product() * (single ? 1 : 4) <= room;
}

void findArrays(RecordFile& file, std::vector<Place>& places) {
  std::string start;  // in the second record of an array blanks and the type of its data
  for (std::int64_t at = file.position(); file.read(start, blanks.size() + 2); at = file.position()) {
    if (start.size() < blanks.size()) failDamaged(file.path());
    if (start.starts_with(blanks)) {
      // begin was set to the position behind the name, so it equals this position only for the
      // record right after the name.
      const bool isSecond = !places.empty() && places.back().begin == at;
      if (!isSecond || start.substr(blanks.size(), 2) != "02") continue;
      const std::int64_t third = file.position();
      if (std::string name = wholeName(file); !name.empty()) places.back().name = std::move(name);
      // wholeName has moved the file several records on. Going back lets the walk continue with
      // the third record as if nothing had been looked up.
      file.seek(third);
      continue;
    }
    // An array ends where the next one's name record begins, and the last one at the end of the
    // file.
    if (!places.empty()) places.back().end = at;
    places.push_back(
        {std::string(withoutTrailingBlanks(start.substr(0, blanks.size()))), file.position(), 0});
  }
  if (!places.empty()) places.back().end = file.position();
}

}  // namespace

std::vector<Place> readIndex(RecordFile& file) {
  // Lives outside the try, so that the handler can still name the array at which the walk stopped.
  std::vector<Place> places;
  try {
    findArrays(file, places);
  } catch (const Failure&) {
    if (!places.empty()) say(" Error when header is: {}", places.back().name);
    throw;
  }
  return places;
}

Header readHeader(RecordFile& file, const Place& place) {
  Header header{.name = place.name};
  file.seek(place.begin);
  HeaderReader(file, header).read();
  // Checked after the header has been read, so the room counted is what remains for values, and
  // before a value reader reserves memory by these sizes.
  expect(fits(header, place.end - file.position()), file, "E-UNEXPECTED SIZE OF DATA",
         "has fewer data than it should");
  return header;
}

}  // namespace har
