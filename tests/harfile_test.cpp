// Header Array files: the bytes on the disk, and that every kind of array comes back as it was written.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <functional>
#include <numeric>
#include <random>
#include <sstream>

#include "harfile/header_array.h"
#include "harfile/record_file.h"
#include "longer_file.h"
#include "observed.h"
#include "support/allocation.h"
#include "support/failure.h"

using testing::ElementsAre;

namespace {

using ovbas1::Version2;

// Answers 1, 2, 3 and so on. No two values are equal, so a value that comes back in the wrong
// place is noticed. The numbers used here are small enough for a float to hold exactly.
std::vector<float> counting(std::size_t number) {
  std::vector<float> values(number);
  std::iota(values.begin(), values.end(), 1.0F);
  return values;
}

// An argument whose element names are known, as opposed to one that gives its set alone or a
// single element.
har::Argument known(std::string set, std::vector<std::string> elements) {
  return {.set = std::move(set), .kind = har::Argument::Kind::Known, .elements = std::move(elements)};
}

// A header with a coefficient and sets, which is stored with its labels. The arguments must follow
// the order of the sizes, one for each.
har::Header labelled(const Extents& sizes, std::vector<har::Argument> arguments) {
  return {.name = "MAKE",
          .longName = "make",
          .sizes = sizes,
          .coefficient = "MAKE",
          .arguments = std::move(arguments)};
}

// Has neither coefficient nor arguments, so the array is stored without labels, full or sparse as
// its values decide.
har::Header plain(const Extents& sizes) {
  return {.name = "PLAI", .sizes = sizes};
}

// Fixture for files on the disk. Tests write to path and then look at it in three ways: as raw
// bytes, as record lengths, or through a Reader.
class HeaderArrayFile : public testing::Test {
 protected:
  std::string bytes() const { return contentOf(path); }
  // Lengths without the frame around a record: a name counts 4, though it takes 12 bytes on the
  // disk. The loop ends when read finds no further record.
  std::vector<std::size_t> recordLengths() const {
    std::vector<std::size_t> lengths;
    RecordFile file(path, RecordFile::Mode::Read);
    for (std::string record; file.read(record);) lengths.push_back(record.size());
    return lengths;
  }

  /// One array of every type and storage, with all there is to know of arguments. Answers the labelled one.
  har::Header writeEveryType() const {
    // The arguments cover the special cases: elements known, a set without elements, a set
    // repeated in other letters, and a single element, the second of its set, with a size of 1.
    const har::Header make = labelled(
        extentsOf(2, 3, 2, 1),
        {known("COM", {"a", "b"}),
         {.set = "REG"},
         known("com", {"A", "b"}),
         {.set = "SOURCE", .kind = har::Argument::Kind::Element, .elements = {"imp"}, .position = 2}});
    har::Writer writer(path);
    writer.texts("NAMS", "names", {"one", "", "three"}, 5);
    writer.integers("INTS", "", {1, -2, 3, 4}, 2, 2);
    writer.matrix("MATR", "", {1.5F, 2.5F});
    writer.reals(make, counting(12));
    // One value of four isn't zero, few enough for sparse storage.
    writer.reals(plain(extentsOf(2, 1, 2)), {0, 0, 7, 0});
    writer.close();
    return make;
  }

  // A test may point this at another file, and the methods above then look at that one.
  std::filesystem::path path = "a.har";
};

}  // namespace

// Written down from the description of the format, byte by byte.
TEST_F(HeaderArrayFile, HoldsAMatrixInTheseBytes) {
  // The header record has 0x5c = 92 bytes: 4 blanks, 2 for the type, 4 for FULL, 70 for the long
  // name and 12 for three numbers. The data record has 0x38 = 56: 4 blanks, 28 for seven numbers
  // and 24 for six values.
  har::Writer writer(path);
  writer.matrix("ABCD", "x", {1, 2, 3, 4, 5, 6}, 2, 3);
  writer.close();
  // Needs the length, since the literals contain zero bytes, at which a plain conversion to a
  // string would stop.
  const auto text = [](const char* bytes, std::size_t length) { return std::string(bytes, length); };
  const std::string expected = text("\4\0\0\0ABCD\4\0\0\0", 12) +                          //
                               text("\x5c\0\0\0    2RFULLx", 15) + std::string(69, ' ') +  //
                               text("\2\0\0\0\2\0\0\0\3\0\0\0\x5c\0\0\0", 16) +            //
                               text("\x38\0\0\0    \1\0\0\0\2\0\0\0\3\0\0\0", 20) +        //
                               text("\1\0\0\0\2\0\0\0\1\0\0\0\3\0\0\0", 16) +              //
                               text("\0\0\x80\x3f\0\0\0\x40\0\0\x40\x40", 12) +            //
                               text("\0\0\x80\x40\0\0\xa0\x40\0\0\xc0\x40\x38\0\0\0", 16);
  EXPECT_EQ(bytes(), expected);
}

// Lengths of all records, from the same description.
TEST_F(HeaderArrayFile, CutsArraysIntoTheseRecords) {
  using Lengths = std::vector<std::size_t>;
  // Closes the file before measuring, because it appears under its name only then.
  const auto written = [&](const auto& write) {
    har::Writer writer(path);
    write(writer);
    writer.close();
    return recordLengths();
  };
  // The records of element names have 16 bytes and 12 more for each element: 40 for A and B, 52
  // for X, Y and Z. The last record holds six values of 4 bytes behind 8 others, which makes 32.
  const har::Header sales =
      labelled(extentsOf(2, 3), {known("SEC", {"A", "B"}), known("REG", {"X", "Y", "Z"})});
  EXPECT_EQ(written([&](har::Writer& to) { to.reals(sales, counting(6)); }),
            (Lengths{4, 112, 70, 40, 52, 40, 64, 32}));
  // A single value among ten is stored sparse, in fewer records than a full array would take.
  std::vector<float> oneOfTen(10);
  oneOfTen[6] = 1;
  EXPECT_EQ(written([&](har::Writer& to) { to.reals(plain(extentsOf(10)), oneOfTen); }),
            (Lengths{4, 112, 96, 24}));
  // The name of five letters needs the second version of the header, so IfNeeded switches to it.
  // The data record keeps its 56 bytes from the matrix test above.
  ovbas1::writehav2char = Version2::IfNeeded;
  EXPECT_EQ(written([&](har::Writer& to) { to.matrix("ABCDE", "x", counting(6), 2, 3); }),
            (Lengths{4, 88, 28, 20, 12, 9, 22, 5, 8, 56}));
}

// More values than one record holds, sizes of 0 and 1, every place at which a block can end.
TEST_F(HeaderArrayFile, ReadsBackArraysOfAnySize) {
  struct Case {
    Extents sizes;
    std::size_t records;  ///< with values and their bounds
  };
  // One record for the sizes, then two for each block of at most 7996 values. Blocks take whole
  // columns where these fit: 3000 by 5 gives two, two and one column, so 1 + 2 * 3 = 7. Columns of
  // 8000 are cut into 7996 and 4; four of them make 8 blocks and 17 records. An empty array still
  // has one block.
  const Case cases[] = {{extentsOf(3000, 5), 7},     {extentsOf(7996), 3},
                        {extentsOf(7997), 5},        {extentsOf(1500, 1, 1, 1, 1, 1, 9), 5},
                        {extentsOf(4000, 3, 2), 13}, {extentsOf(8000, 2, 1, 2), 17},
                        {extentsOf(3, 0, 2), 3},     {extentsOf(), 3}};
  for (const auto& [sizes, records] : cases) {
    const std::vector<float> values = counting(sizes.product());
    har::Writer writer(path);
    writer.reals(plain(sizes), values);
    writer.close();
    // The 2 are the name and the header record.
    EXPECT_EQ(recordLengths().size(), records + 2) << sizes(1) << " x " << sizes(2);
    EXPECT_EQ(har::Reader(path).reals("PLAI", sizes).values, values);
  }
  // A matrix has its bounds within the data record, which leaves room for 7991 values. One row
  // more cuts each of three columns in two, hence 6 records. Two columns of 4000 don't fit
  // together, so ten columns take ten records.
  const std::tuple<int, int, std::size_t> matrices[] = {
      {7991, 3, 3}, {7992, 3, 6}, {4000, 10, 10}, {5, 0, 1}, {0, 5, 1}};
  for (const auto& [rows, columns, records] : matrices) {
    const std::vector<float> values = counting(rows * columns);
    har::Writer writer(path);
    writer.matrix("MATR", "", values, rows, columns);
    writer.close();
    EXPECT_EQ(recordLengths().size(), records + 2) << rows << " x " << columns;
    EXPECT_EQ(har::Reader(path).reals("MATR").values, values);
  }
  // A record takes 3996 sparse values, as each brings its position along; one more opens a second
  // record, and none at all still writes one.
  const std::tuple<std::size_t, std::size_t> sparse[] = {{3996, 1}, {3997, 2}, {0, 1}};
  for (const auto& [stored, records] : sparse) {
    std::vector<float> values(20000);
    std::fill_n(values.begin() + 100, stored, 2.0F);
    har::Writer writer(path);
    writer.reals(plain(extentsOf(200, 100)), values);
    // Follows the sparse array to show that the reader finds the right end of it, after one record
    // or two.
    writer.texts("NAMS", "", std::vector<std::string>(2500, "abc"), 12);
    writer.close();
    // The array has 3 records besides those with its values, and the texts have 4.
    EXPECT_EQ(recordLengths().size(), records + 3 + 4);
    EXPECT_EQ(har::Reader(path).reals("PLAI").values, values);
    EXPECT_EQ(har::Reader(path).texts("NAMS").size(), 2500U);
  }
}

// 40 of 100 values are sparse, 41 aren't.
TEST_F(HeaderArrayFile, StoresFewValuesSparse) {
  for (int stored : {40, 41}) {
    std::vector<float> values(100);
    std::fill_n(values.begin(), stored, 1.0F);
    har::Writer writer(path);
    writer.reals(plain(extentsOf(100)), values);
    writer.close();
    EXPECT_EQ(har::Reader(path).find("PLAI")->sparse, stored == 40);
  }
}

// Runs the same test with both versions of the header; what is read may not depend on the version.
class EveryVersion : public HeaderArrayFile, public testing::WithParamInterface<Version2> {};
INSTANTIATE_TEST_SUITE_P(Headers, EveryVersion, testing::Values(Version2::Never, Version2::Always));

TEST_P(EveryVersion, ReadsBackEveryType) {
  // Has to be set before anything is written, as the writer consults it for its headers.
  ovbas1::writehav2char = GetParam();
  const har::Header make = writeEveryType();
  har::Reader reader(path);
  // Names are found whatever the case of their letters.
  EXPECT_THAT(reader.texts("nams"), ElementsAre("one", "", "three"));
  EXPECT_THAT(reader.integers("INTS", 2, 2).values, ElementsAre(1, -2, 3, 4));
  EXPECT_THAT(reader.reals("MATR").values, ElementsAre(1.5F, 2.5F));
  EXPECT_EQ(reader.reals("make").values, counting(12));
  // Written as 2 by 1 by 2: sizes of 1 don't count when the sizes asked for are compared.
  EXPECT_THAT(reader.reals("PLAI", extentsOf(2, 2)).values, ElementsAre(0, 0, 7, 0));

  const har::Header& read = *reader.find("MAKE");
  EXPECT_EQ(read.longName, "make");
  EXPECT_EQ(read.coefficient, "MAKE");
  EXPECT_EQ(read.sizes, make.sizes);
  ASSERT_EQ(read.arguments.size(), 4U);
  // Written as "A" and "b". The set is the same as the first one but for its letters, so the
  // elements of the first are given for both.
  EXPECT_THAT(read.arguments[2].elements, ElementsAre("a", "b"));
  EXPECT_EQ(read.arguments[1].set, "REG");
  // The set was written without elements, and reading must not make up any.
  EXPECT_EQ(read.arguments[1].kind, har::Argument::Kind::Unknown);
  EXPECT_THAT(read.arguments[3].elements, ElementsAre("imp"));
  EXPECT_EQ(read.arguments[3].position, 2);

  // Copying goes through the reader, so equal bytes show that nothing of any type is lost on the
  // way.
  har::Writer again("b.har");
  for (const har::Header& header : reader.headers()) again.copy(reader, header.name);
  again.close();
  const std::string first = bytes();
  // bytes() reads what path names, so the first file's content must be kept before this.
  path = "b.har";
  EXPECT_EQ(bytes(), first);
}

/// The same records with the packed lengths of older programs.
std::string withPackedLengths(const std::string& file) {
  // The low two bits of the first byte tell how many bytes follow, its upper six hold the lowest
  // part of the length, and the rest follows from low to high. 4 becomes the single byte 16; 92
  // becomes 28 * 4 + 1 = 113 and then 1.
  const auto packed = [](std::size_t length) {
    // Six bits reach to 63, and with one more byte to 64 * 256 - 1 = 16383.
    const std::size_t more = length < 64 ? 0 : length < 16384 ? 1 : 2;
    std::string bytes(1, static_cast<char>(length % 64 * 4 + more));
    for (std::size_t k = 0, rest = length / 64; k < more; ++k, rest /= 256)
      bytes += static_cast<char>(rest % 256);
    return bytes;
  };
  std::string result = "\xFD";
  for (std::size_t at = 0; at < file.size();) {
    std::uint32_t length = 0;
    std::memcpy(&length, &file[at], sizeof length);
    // The length behind a record also counts the packed length before it: a record of 92 has 2
    // bytes before it and packs 94 behind. Its bytes are turned round, so that it can be read
    // backwards from the end.
    const std::string before = packed(length), after = packed(length + before.size());
    result += before + file.substr(at + 4, length) + std::string(after.rbegin(), after.rend());
    // Skips the record and its two plain lengths of 4 bytes.
    at += length + 8;
  }
  return result;
}

TEST_F(HeaderArrayFile, IsReadFromOlderProgramsToo) {
  // Fills records longer than 16383 bytes, so that packed lengths of three bytes occur as well as
  // short ones.
  const std::vector<float> many = counting(20000);
  har::Writer writer(path);
  writer.texts("NAMS", "names", {"one", "two"}, 3);
  writer.matrix("MANY", "", many);
  writer.close();
  const std::string old = withPackedLengths(bytes());
  // The name has 4 bytes, packed as 4 * 4 = 0x10.
  EXPECT_EQ(old.substr(0, 6), "\xFD\x10NAMS");
  std::ofstream(path, std::ios::binary) << old;
  har::Reader reader(path);
  EXPECT_THAT(reader.texts("NAMS"), ElementsAre("one", "two"));
  EXPECT_EQ(reader.reals("MANY").values, many);

  // An older file can also be added to: what it held is still there beside the new array.
  har::Writer more = longer(path);
  more.integers("MORE", "", {5});
  more.close();
  har::Reader whole(path);
  EXPECT_EQ(whole.reals("MANY").values, many);
  EXPECT_THAT(whole.integers("MORE").values, ElementsAre(5));
}

/// Every file cut off anywhere and with any byte changed is read or refused with the file's name. Run under
/// the sanitizers this also shows that nothing outside the records is read or written.
class DamagedFile : public HeaderArrayFile {
 protected:
  /// Reads all there is on the file; answers how it failed, if it did.
  std::string failure() {
    // Limits each request for memory to the size of the file, so a damaged size can't claim more
    // room than there is data. sound must be set before, since the limit comes from it. Failure
    // alone is caught; another exception would end the test.
    try {
      har::Reader reader(path);
      for (const har::Header& header : reader.headers()) {
        // Only a sparse array may ask for more room than the file takes.
        allocation::largestRequest = header.sparse ? 100'000 : std::ssize(sound);
        if (header.type == har::Type::Texts) reader.texts(header.name);
        if (header.type == har::Type::Integers) reader.integers(header.name);
        if (header.type > har::Type::Integers) reader.reals(header.name);
      }
    } catch (const Failure& failure) {
      return failure.code();
    }
    return {};
  }

  // Damage may go unnoticed, for instance inside a value. If it is noticed, the message must name
  // the file and, beyond the first name, the header too.
  void tryCopy(const std::string& damaged, std::size_t at) {
    std::filesystem::remove(path);  // writing over an old file would wait for the disk
    std::ofstream(path, std::ios::binary) << damaged;
    std::string code;
    const std::string told = shownBy([&] { code = failure(); });
    if (code.empty()) return;
    ++refused;
    // Running out of the allowed memory needs no file name in its message.
    if (code == "E-Insufficient memory") return;
    // The first 12 bytes are the first name with its frame. If they are damaged, there may be no
    // header yet that could be named.
    const bool inFirstName = at < 12;
    ASSERT_NE(told.find(path.filename().string()), std::string::npos) << "byte " << at << ": " << code;
    ASSERT_TRUE(inFirstName || told.find("eader ") != std::string::npos) << "byte " << at << ": " << code;
  }

  // Makes five copies for each byte of the file: one cut off there and four with that byte
  // changed. More refusals than bytes are expected.
  void damageEverywhere() {
    // Comes before the first call of failure(), which takes its memory limit from it.
    sound = bytes();
    const har::Unnoticed quietly;
    // The undamaged file must pass under the same limit, or the refusals below would prove
    // nothing.
    ASSERT_EQ(failure(), "");
    for (std::size_t at = 0; at < sound.size(); ++at) {
      tryCopy(sound.substr(0, at), at);
      // Changes the lowest bit, the bit between small and capital letters, the highest bit, and
      // all eight at once.
      for (int change : {1, 0x20, 0x80, 0xff}) {
        std::string damaged = sound;
        damaged[at] = static_cast<char>(damaged[at] ^ change);
        tryCopy(damaged, at);
      }
    }
    EXPECT_GT(refused, std::ssize(sound));
    // Faults that make up for each other: small numbers in places of others.
    std::minstd_rand random(1);
    // Puts three numbers from -4 to 4 at places that are multiples of 4. The last place is left
    // out, so a write stays inside: with 100 bytes, places run from 0 to 92. The fixed seed gives
    // the same copies in every run.
    for (int copy = 0; copy < 3000; ++copy) {
      std::string damaged = sound;
      for (int i = 0; i < 3; ++i) {
        const std::int32_t number = static_cast<std::int32_t>(random() % 9) - 4;
        std::memcpy(&damaged[random() % (sound.size() / 4 - 1) * 4], &number, sizeof number);
      }
      // Passes 0, since the damage is spread over the file and a header can't be demanded in the
      // message.
      tryCopy(damaged, 0);
    }
  }

  std::string sound;
  // Counts over all calls of tryCopy within a test.
  int refused = 0;
};

// Sound files of both header versions are damaged in turn, as their records differ in number and
// length.
TEST_F(DamagedFile, IsRefusedByName) {
  for (const Version2 version : {Version2::Never, Version2::Always}) {
    ovbas1::writehav2char = version;
    writeEveryType();
    damageEverywhere();
  }
}

// Here the changed bytes also hit lengths of one to three bytes, whose low bits say how many
// belong to them.
TEST_F(DamagedFile, IsRefusedInThePackedLayoutToo) {
  writeEveryType();
  const std::string old = withPackedLengths(bytes());
  std::ofstream(path, std::ios::binary) << old;
  damageEverywhere();
}

// Without types in the file, a reader has less to check a record against, yet the same rules for
// refusals hold.
TEST_F(DamagedFile, IsRefusedInTheBareLayoutToo) {
  har::Writer writer(path, har::Layout::Bare);
  writer.list("INTS", "", std::vector{1, 2, 3});
  writer.list("PLAI", "", counting(4));
  writer.close();
  damageEverywhere();
}

// Bounds that fit the number of values but not the array.
TEST_F(DamagedFile, PutsNoValueOutsideTheArray) {
  har::Writer writer(path);
  writer.reals(plain(extentsOf(4, 3)), counting(12));
  writer.close();
  sound = bytes();
  // Adds up the name, header and sizes records with their frames, the length before the bounds
  // record and 8 bytes within it: 12 + 120 + 48 + 4 + 8 = 192.
  const std::size_t firstPair = 4 + 8 + 112 + 8 + 40 + 8 + 4 + 8;
  // First and last index for three dimensions of an array of 4 by 3. {1, 4, 1, 3, 2, 2} spans 4 *
  // 3 * 1 = 12 values, the right number, but in a second layer that doesn't exist. Others begin at
  // 0, end at 5, or end before they begin.
  const std::array<std::int32_t, 6> bounds[] = {{1, 1, 1, 1, 1, -5}, {1, 4, 1, 3, 2, 2},  {0, 3, 1, 3, 1, 1},
                                                {2, 5, 1, 3, 1, 1},  {1, 4, 1, -2, 1, 0}, {5, 4, 1, 3, 1, 1}};
  for (const auto& pairs : bounds) {
    std::string damaged = sound;
    std::memcpy(&damaged[firstPair], pairs.data(), sizeof pairs);
    tryCopy(damaged, firstPair);
  }
  // None of them may be read, not even those with the right number of values.
  EXPECT_EQ(refused, std::ssize(bounds));
}

TEST_F(HeaderArrayFile, TellsWhatIsWrong) {
  har::Writer writer(path);
  writer.integers("INTS", "", {1, 2, 3, 4}, 2, 2);
  writer.texts("NAMS", "", {"a", "b"}, 12);
  writer.reals(plain(extentsOf(3, 4)), counting(12));
  writer.close();
  har::Reader reader(path);
  // Two cases ask for the right number of values in another shape, 4 by 1 for 2 by 2 and 4 by 3
  // for 3 by 4, and are refused all the same. The last fails as soon as the reader is made.
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[&] { reader.texts("NONE"); }, "E-HEADER NOT FOUND"},
      {[&] { reader.integers("NAMS"); }, "E-Expected integer data, found character data"},
      {[&] { reader.texts("PLAI"); }, "E-Expected character data, found real data"},
      {[&] { reader.reals("INTS"); }, "E-Unexpected data type"},
      {[&] { reader.texts("NAMS", 3); }, "E-UNEXPECTED NUMBER OF STRINGS"},
      {[&] { reader.integers("INTS", 4, 1); }, "E-SIZES DO NOT MATCH"},
      {[&] { reader.reals("PLAI", extentsOf(4, 3)); }, "E-Unexpected amount of data"},
      {[&] { har::Reader("none.har"); }, "E-Unable to open file"}};
  for (const auto& [action, code] : cases) {
    // The inner call catches the failure and compares its code, while the outer one collects the
    // text, which must contain the file's name.
    EXPECT_THAT(shownBy([&] { EXPECT_EQ(failureOf(action), code); }), testing::HasSubstr(".har")) << code;
  }
}

// Long names are remarks, which may be cut; other names may not.
TEST_F(HeaderArrayFile, CutsLongNamesOnly) {
  const std::string longName(80, 'x');
  for (const Version2 version : {Version2::Never, Version2::IfNeeded}) {
    ovbas1::writehav2char = version;
    // The older header has 70 characters for a long name and 4 for a name. IfNeeded can change to
    // the newer one, so nothing is cut or refused.
    const bool cut = version == Version2::Never;
    har::Writer writer(path);
    writer.integers("INTS", longName, {1});
    // A refused name leaves the writer usable: the array before it is still written when the file
    // is closed.
    EXPECT_EQ(failureOf([&] { writer.integers("INTEGERS", "", {1}); }),
              cut ? "E-Cannot write version 2 header here" : "");
    writer.close();
    EXPECT_EQ(har::Reader(path).find("INTS")->longName.size(), cut ? 70U : 80U);
  }
}

// Readers don't expect a name without a letter.
TEST_F(HeaderArrayFile, StoresABlankLongNameAsOneBlank) {
  ovbas1::writehav2char = Version2::Always;
  std::string files[2];
  for (const bool isBlank : {false, true}) {
    har::Writer writer(path);
    writer.integers("INTS", isBlank ? "" : "x", {1});
    writer.close();
    // The flag serves as index: 0 for the file with "x", 1 for the blank one.
    files[isBlank] = bytes();
  }
  EXPECT_EQ(files[0].size(), files[1].size());
  // The blank file was written last and is the one on the disk. The stored blank isn't handed out
  // as part of the name.
  EXPECT_EQ(har::Reader(path).find("INTS")->longName, "");
}

// A sparse array takes no room until somebody reads it.
TEST_F(HeaderArrayFile, JudgesOnlyWhatIsAskedFor) {
  har::Writer writer(path);
  writer.reals(plain(extentsOf(200, 200)), std::vector<float>(40000));
  writer.reals(labelled(extentsOf(2, 2), {known("COM", {"a", "b"}), known("com", {"a", "b"})}), counting(4));
  writer.integers("GOOD", "", {7});
  writer.close();
  std::string file = bytes();
  // Checks the old number before replacing it, so a change in the layout fails here and doesn't
  // damage some other place.
  const auto change = [&file](std::size_t at, std::int32_t from, std::int32_t to) {
    ASSERT_EQ(std::memcmp(&file[at], &from, sizeof from), 0);
    std::memcpy(&file[at], &to, sizeof to);
  };
  // 100 bytes from the start of an array; the last 4 skip the number of sizes, so this is where
  // the first size stands.
  const std::size_t sizes = 12 + 4 + 4 + 2 + 4 + 70 + 4;  // behind the name, a frame and a long name
  // 20000 by 20000 would be 400 million values. Opening the file may not reserve room for them.
  change(sizes, 200, 20000);
  change(sizes + 4, 200, 20000);
  // Four bytes before the name its record begins; the second size is 4 behind the first. The set
  // com now has size 3 here and 2 in its other place.
  change(file.find("MAKE") - 4 + sizes + 4, 2, 3);
  std::ofstream(path, std::ios::binary) << file;

  har::Reader reader(path);
  EXPECT_THAT(reader.names(), ElementsAre("PLAI", "MAKE", "GOOD"));
  // The array behind the two changed ones can still be read, since opening doesn't judge them.
  EXPECT_THAT(reader.integers("GOOD").values, ElementsAre(7));
  EXPECT_EQ(reader.find("PLAI")->sizes, extentsOf(20000, 20000));
  EXPECT_THAT(shownBy([&] { EXPECT_THROW(reader.reals("MAKE"), Failure); }),
              testing::HasSubstr("set 'com' whose sizes differ"));
}

// New content becomes visible at close. Without it, or if close fails, the file keeps what it had.
TEST_F(HeaderArrayFile, AppearsWholeOrNotAtAll) {
  har::Writer first(path);
  first.integers("AAAA", "", {1});
  EXPECT_FALSE(std::filesystem::exists(path));
  first.close();
  {
    // Goes out of scope without a close, so BBBB must not turn up below.
    har::Writer dropped = longer(path);
    dropped.integers("BBBB", "", {2});
  }
  har::Writer twice = longer(path);
  // The same name in small letters counts as a duplicate, which is found when the file is closed.
  twice.integers("aaaa", "", {3});
  EXPECT_THROW(twice.close(), Failure);
  har::Writer second = longer(path);
  second.integers("CCCC", "", {4});
  second.close();
  har::Reader reader(path);
  // Neither the dropped writer nor the failed one has left anything behind.
  ASSERT_EQ(reader.headers().size(), 2U);
  EXPECT_EQ(reader.headers()[1].name, "CCCC");
  EXPECT_THAT(reader.integers("AAAA").values, ElementsAre(1));
}

// The first index runs fastest. For y, the second of three regions, the places are 3 and 4 in the
// first age and, 6 further on, 9 and 10 in the second.
TEST_F(HeaderArrayFile, GivesTheValuesOfOneElement) {
  har::Writer writer(path);
  writer.reals(labelled(extentsOf(2, 3, 2),
                        {known("SEC", {"a", "b"}), known("REG", {"x", "y", "z"}), known("AGE", {"b", "c"})}),
               counting(12));
  writer.close();
  har::Reader reader(path);
  const har::Slice slice = reader.slice("MAKE", "Y");
  EXPECT_EQ(slice.problem, "");
  EXPECT_EQ(slice.argument, 2);
  // The chosen argument stays as a size of 1, so the slice has as many dimensions as the array.
  EXPECT_EQ(slice.values.sizes, extentsOf(2, 1, 2));
  EXPECT_THAT(slice.values.values, ElementsAre(3, 4, 9, 10));
  // b belongs to SEC and to AGE, so it doesn't tell which argument is meant. This comes back as a
  // text in problem, not as a failure.
  EXPECT_EQ(reader.slice("MAKE", "b").problem, " Found two slice elements in header.");
  EXPECT_EQ(reader.slice("MAKE", "q").problem, " Slice element not found in header \"MAKE\".");
}

// The bare layout has no types: a list is read as what is asked for, and records by those who know them.
TEST_F(HeaderArrayFile, KeepsBareListsAndRecords) {
  har::Writer writer(path, har::Layout::Bare);
  // Tells readers which layout the file has.
  writer.texts("XXWT", "How this file is written - ha or 4b", {"4b"}, 2);
  // One more than a record takes, so the list must be joined again from two records.
  writer.list("INTS", "", std::vector<int>(7997, 5));
  writer.list("REAL", "", counting(4));
  writer.list("NAMS", "", {"ab", "c"}, 3);
  // Nothing in the file says what these records hold; they must be read in the order in which they
  // were written, as done at the end.
  writer.bare("MIXD").record(RecordWriter().real(0.5F)).list(std::vector{1, 2}).list({"one", "two"}, 4);
  writer.texts("ARRY", "", {"x"}, 1);
  writer.close();
  // Three records belong to XXWT, so the fourth is the name INTS, and the next is the first part
  // of its list: 16 bytes and 7996 numbers of 4 bytes.
  EXPECT_EQ(recordLengths()[3], 4U);
  EXPECT_EQ(recordLengths()[4], 16U + 4 * 7996);
  har::Reader reader(path);
  EXPECT_EQ(reader.layout(), har::Layout::Bare);
  EXPECT_EQ(reader.integers("INTS", 7997, 1).values.size(), 7997U);
  // A list carries no shape, so any sizes with the right product will do.
  EXPECT_EQ(reader.reals("REAL", extentsOf(2, 2)).values, counting(4));
  EXPECT_THAT(reader.texts("NAMS"), ElementsAre("ab", "c"));
  EXPECT_THAT(reader.texts("ARRY"), ElementsAre("x"));
  har::BareReader mixed = reader.bare("MIXD");
  EXPECT_EQ(mixed.record().real(), 0.5F);
  EXPECT_THAT(mixed.integers(), ElementsAre(1, 2));
  EXPECT_THAT(mixed.texts(), ElementsAre("one", "two"));
}

// Among the first six headers; otherwise the file counts as bare.
TEST_F(HeaderArrayFile, TellsItsLayout) {
  // With five arrays before it the mark is the sixth header and is seen; with six it is the
  // seventh and comes too late.
  for (const int before : {5, 6}) {
    har::Writer writer(path);
    for (int i = 0; i < before; ++i) writer.integers("AAA" + std::to_string(i), "", {i});
    writer.texts("XXWT", "", {"ha"}, 2);
    writer.close();
    EXPECT_EQ(har::Reader(path).layout(), before == 5 ? har::Layout::HeaderArray : har::Layout::Bare);
  }
  har::Writer writer(path);
  // A mark with an unknown value is refused and not taken for one of the two layouts.
  writer.texts("XXWT", "", {"5c"}, 2);
  writer.close();
  EXPECT_THROW(har::Reader(path).layout(), Failure);
}

// Texts in two headers of their own tell who made the file and when. The reader passes this on
// with the arrays it reports.
TEST_F(HeaderArrayFile, TellsWhoMadeIt) {
  har::Writer writer(path);
  writer.texts("XXCR", "", {"Tarsalo", "Release 11"}, 70);
  writer.texts("XXCD", "", {"at 14:05:09 on 05-MAR-2013"}, 70);
  writer.integers("INTS", "", {1});
  writer.close();
  const std::string told = shownBy([this] {
    har::Reader reader(path);
    reader.texts("XXCR");
    reader.integers("INTS");
    // Silences the second reader while it lives, which is why the line on INTS may occur just once
    // in told.
    const har::Unnoticed quietly;
    har::Reader(path).integers("INTS");
  });
  EXPECT_THAT(told, testing::HasSubstr("This file was created at 14:05:09 on 05-MAR-2013 by the program"));
  EXPECT_THAT(told, testing::HasSubstr("Release 11"));
  const std::string line = "(Integer matrix with 1 rows and 1 columns read. Header 'INTS')";
  EXPECT_NE(told.find(line), std::string::npos);
  // First and last occurrence are the same, so there is one and no more.
  EXPECT_EQ(told.find(line), told.rfind(line));
  // The header with the maker's name was read as well, but reading it isn't reported.
  EXPECT_EQ(told.find("XXCR"), std::string::npos);
}

// The bare layout has a record for it, which older programs end before the time.
TEST_F(HeaderArrayFile, TellsWhoMadeItInTheBareLayoutToo) {
  // The second round leaves out the third text, so the record ends after 140 bytes. The reader
  // must accept that and still tell the rest.
  for (const std::string time : {"at 14:05:09", ""}) {
    RecordWriter record;
    record.text("Tarsalo", 70).text("Release 11", 70);
    if (!time.empty()) record.text(time, 70);
    har::Writer writer(path, har::Layout::Bare);
    writer.bare("CREI").record(record);
    writer.close();
    // Opening the file is enough for the message; no array is read.
    const std::string told = shownBy([this] { har::Reader reader(path); });
    EXPECT_THAT(told, testing::HasSubstr("This file was created " + time));
    EXPECT_THAT(told, testing::HasSubstr("Release 11"));
  }
}
