// Header Array files: the bytes on the disk, and that every kind of array comes back as it was written.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <numeric>
#include <sstream>

#include "harfile/header_array.h"
#include "harfile/record_file.h"
#include "support/failure.h"

using testing::ElementsAre;

namespace {

/// A file in a folder of its own, which goes with it.
class HeaderArrayFile : public testing::Test {
 protected:
  void SetUp() override {
    folder = std::filesystem::temp_directory_path() / ("harfile" + std::to_string(::getpid()));
    std::filesystem::create_directories(folder);
    path = folder / "a.har";
  }
  void TearDown() override { std::filesystem::remove_all(folder); }

  std::string bytes() const {
    std::ostringstream all;
    all << std::ifstream(path, std::ios::binary).rdbuf();
    return all.str();
  }
  std::vector<std::size_t> recordLengths() const {
    std::vector<std::size_t> lengths;
    RecordFile file(path, RecordFile::Mode::Read);
    for (std::string record; file.read(record);) lengths.push_back(record.size());
    return lengths;
  }

  std::filesystem::path folder, path;
};

std::vector<float> counting(std::size_t number) {
  std::vector<float> values(number);
  std::iota(values.begin(), values.end(), 1.0F);
  return values;
}

har::Header labelled(const Extents& sizes, std::vector<har::Argument> arguments) {
  return {.name = "MAKE",
          .longName = "make",
          .sizes = sizes,
          .coefficient = "MAKE",
          .arguments = std::move(arguments)};
}

}  // namespace

// Written down from the description of the format, byte by byte.
TEST_F(HeaderArrayFile, HoldsAMatrixInTheseBytes) {
  har::Writer writer(path);
  writer.matrix("ABCD", "x", {1, 2, 3, 4, 5, 6}, 2, 3);
  writer.close();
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

TEST_F(HeaderArrayFile, ReadsBackEveryType) {
  const har::Header make = labelled(
      extentsOf(2, 3, 2), {{.set = "COM", .kind = har::Argument::Kind::Known, .elements = {"a", "b"}},
                           {.set = "REG"},
                           {.set = "com", .kind = har::Argument::Kind::Known, .elements = {"A", "b"}}});
  har::Writer writer(path);
  writer.texts("NAMS", "names", {"one", "", "three"}, 5);
  writer.integers("INTS", "", {1, -2, 3, 4}, 2, 2);
  writer.matrix("MATR", "", {1.5F, 2.5F});
  writer.reals(make, counting(12));
  writer.reals({.name = "PLAI", .sizes = extentsOf(2, 1, 2)}, counting(4));
  writer.close();

  har::Reader reader(path);
  EXPECT_THAT(reader.texts("nams"), ElementsAre("one", "", "three"));
  EXPECT_THAT(reader.integers("INTS").values, ElementsAre(1, -2, 3, 4));
  EXPECT_EQ(reader.integers("INTS").rows, 2);
  EXPECT_THAT(reader.reals("MATR").values, ElementsAre(1.5F, 2.5F));
  EXPECT_EQ(reader.reals("make").values, counting(12));
  EXPECT_EQ(reader.reals("PLAI").sizes, extentsOf(2, 1, 2));
  const har::Header& read = *reader.find("MAKE");
  EXPECT_EQ(read.longName, "make");
  ASSERT_EQ(read.arguments.size(), 3U);
  EXPECT_THAT(read.arguments[2].elements, ElementsAre("a", "b"));
  EXPECT_EQ(read.arguments[1].set, "REG");
  EXPECT_FALSE(reader.has("NONE"));
  EXPECT_THROW(reader.texts("NONE"), Failure);
  EXPECT_THROW(reader.integers("MATR"), Failure);
}
