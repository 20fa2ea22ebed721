// Data of a tiny model on their way between files and memory.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <sstream>

#include "dataio/array_output.h"
#include "dataio/coefficient_files.h"
#include "dataio/data_files.h"
#include "dataio/data_statements.h"
#include "dataio/data_versions.h"
#include "dataio/display_file.h"
#include "dataio/fields.h"
#include "dataio/label_check.h"
#include "dataio/number_input.h"
#include "dataio/sets.h"
#include "dataio/text_array.h"
#include "dataio/transfers.h"
#include "observed.h"
#include "read_model.h"
#include "registry/auxiliary_files.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "setup/command_file.h"
#include "statements/storage.h"
#include "support/answers.h"
#include "support/failure.h"
#include "support/run_position.h"
#include "support/settings.h"
#include "tables.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// These arrays hold the values of the tiny model. The storage rows below tie them to coefficient
// numbers, and MAKE has a second array for its updated values, so both versions can exist at once.
Array<float, 2> makeValues, makeUpdated;
Array<float, 1> totalValues;
Array<int, 1> countValues, mapValues;

// The numbers are positions, counted from 1, in the registry vectors. They hold only if the
// registry starts empty and DataTest calls addSet in exactly this order.
constexpr int com = 1, src = 2, tradeable = 3, local = 4;      // sets
// As with the sets, these follow the order of the addCoefficient calls in DataTest. A coefficient
// added in between would shift the later ones.
constexpr int make = 1, total = 2, counted = 3, comToSrc = 4;  // coefficients
// A row gives the coefficient number, the name, the number of dimensions and the sets it runs
// over. TOTAL has no sets in the registry, yet stands here with one dimension over set number 0,
// because its single value lives in a one-dimensional array.
const StorageRow coefficientRows[] = {{make, "MAKE", false, 2, {{com, 0}, {src, 0}}, makeValues},
                                      {total, "TOTAL", false, 1, {{0, 0}}, totalValues},
                                      {counted, "COUNT", false, 1, {{com, 0}}, countValues},
                                      {comToSrc, "COM2SRC", false, 1, {{com, 0}}, mapValues}};
// MAKE is the one coefficient that the fixture registers as updated, so it alone needs a row here.
const StorageRow updatedRows[] = {{make, "MAKE", false, 2, {{com, 0}, {src, 0}}, makeUpdated}};
const Model tiny{"tiny", "", {}, 0, 0, {}, {}, {}, coefficientRows, {}, updatedRows};

// Registers a set by appending one entry to each of the parallel vectors of the registry. A vector
// left out here would put later sets out of step with their numbers.
void addSet(const std::string& name, const std::string& label, const std::vector<std::string>& elements) {
  // The start of the set's elements in the common element list, counted from 1, so it must be
  // taken before the elements are appended. With COM, SRC, TRAD and LOCAL added in turn, the
  // starts are 1, 5, 7 and 10, which makes stel(2) "tools" and stel(6) "imp".
  rxinc5::elad.push_back(rxinc3::stel.size() + 1);
  for (const std::string& element : elements) rxinc3::stel.push_back(element);
  rxinc5::stnm.push_back(name);
  rxinc5::stlb.push_back(label);
  rxinc5::ssz.push_back(static_cast<int>(elements.size()));
  rxinc5::szub.push_back(static_cast<int>(elements.size()));
  rxinc5::stelst.push_back('k');
  rxinc5::sttp.push_back(SetType::Ordinary);
  rxinc5::stpostsim.push_back(false);
  rxinc5::stelhd.push_back("");
  rxinc5::stelfn.push_back(0);
  rxinc5::stistm.push_back("");
  rxinc5::stist.push_back(0);
}

// Records that one set lies within another. The positions count from 1 in the bigger set: {1, 2,
// 4} picks food, tools and cars out of COM. They go to one shared list, and ssmpst keeps where
// each subset's stretch starts, here 1 and then 4.
void addSubset(int small, int big, const std::vector<int>& positions) {
  rxinc5::ssltsn.push_back(small);
  rxinc5::ssbgsn.push_back(big);
  rxinc5::ssmpst.push_back(rxinc6::ssmp.size() + 1);
  for (int position : positions) rxinc6::ssmp.push_back(position);
  rxinc5::ssenhd.push_back("");
  rxinc5::ssenfn.push_back(0);
  rxinc5::sspostsim.push_back(false);
}

// Appends a coefficient to the parallel vectors of the registry. The argument updated is a flag
// kept as a char, so callers pass true or false.
void addCoefficient(const std::string& name, const std::string& label, DataType type,
                    const std::vector<int>& sets, char updated) {
  rxinc1::csnam.push_back(name);
  rxinc1::cslb.push_back(label);
  rxinc1::csstn.push_back(sets);
  rxinc1::cstp.push_back(type);
  rxinc1::csiufm.push_back(updated);
  rxinc1::cscalc.push_back(true);
  rxinc1::cspostsim.push_back(false);
  // COM2SRC is a mapping: its domain is COM and its codomain SRC, so its whole numbers are element
  // positions in SRC. Other coefficients get 0 in both places.
  rxinc1::csmpdm.push_back(name == "COM2SRC" ? com : 0);
  rxinc1::csmpcd.push_back(name == "COM2SRC" ? src : 0);
}

// Sets up the tiny model directly in the global registry, without model text or auxiliary files.
// The tests change that registry and write files with fixed names into the working directory, so
// they rely on starting from a clean state.
class DataTest : public testing::Test {
 protected:
  DataTest() {
    settings.askAgain = false;
    setModel(tiny);
    addSet("COM", "Commodities", {"food", "tools", "rent", "cars"});
    addSet("SRC", "", {"dom", "imp"});
    addSet("TRAD", "", {"food", "tools", "cars"});
    addSet("LOCAL", "", {"tools"});
    // The second subset is defined within the first: position 2 of TRAD is tools, which is also
    // position 2 of COM. Getting from LOCAL to COM therefore takes two steps.
    addSubset(tradeable, com, {1, 2, 4});
    addSubset(local, tradeable, {2});
    addCoefficient("MAKE", "make matrix", DataType::Real, {com, src}, true);
    addCoefficient("TOTAL", "", DataType::Real, {}, false);
    addCoefficient("COUNT", "", DataType::Whole, {com}, false);
    addCoefficient("COM2SRC", "", DataType::Whole, {com}, false);
    // Comes last, when the sizes of the sets and the list of coefficients are complete.
    ssalac();
  }

  // Puts values straight into MAKE, in memory order: the first argument runs fastest, so the first
  // four belong to "dom" and the last four to "imp".
  static void fill(const std::vector<float>& values) { kg1datcv(CoefficientNo{make}, values); }
  static void write(const fs::path& file, std::string_view text) { std::ofstream(file) << text; }
};

// As values of MAKE these tell their own position: element c of COM and s of SRC has c + 4(s - 1).
// So (food,imp) is 5 and (cars,imp) is 8, and a swapped order shows at once.
const std::vector<float> eight{1, 2, 3, 4, 5, 6, 7, 8};

// ---- Sections

TEST_F(DataTest, SectionsFollowSubsetsAndElements) {
  // One way to choose a part of MAKE: over gives the set that each argument runs over, and
  // elements fixes an argument at one element, with 0 for an argument that runs. Empty lists mean
  // the whole array.
  struct Case {
    std::vector<int> over, elements;
    std::vector<float> values;
    std::string text;
  };
  // TRAD takes positions 1, 2 and 4 of each column of four, hence 1, 2, 4 and 5, 6, 8. LOCAL leads
  // through TRAD to tools, hence 2 and 6. Fixing the second argument at 2 leaves the "imp" column.
  const Case cases[] = {{{}, {}, eight, "(COM,SRC)"},
                        {{tradeable, src}, {}, {1, 2, 4, 5, 6, 8}, "(TRAD,SRC)"},
                        {{local, src}, {}, {2, 6}, "(LOCAL,SRC)"},  // a subset of a subset
                        {{com, src}, {0, 2}, {5, 6, 7, 8}, "(COM,\"imp\")"},
                        {{tradeable, src}, {0, 1}, {1, 2, 4}, "(TRAD,\"dom\")"}};
  for (const Case& c : cases) {
    const Section section = sectionOf(CoefficientNo{make}, c.over, c.elements);
    EXPECT_EQ(ovses2(section), c.text);
    EXPECT_EQ(valuesIn(section, eight.data()), c.values) << c.text;
    // The reverse way starts from an array full of -1, a value that no case contains. Reading the
    // section back proves that the values went to their places, and counting the remaining -1
    // proves that nothing else was touched: six values must leave two.
    std::vector<float> full(8, -1);
    putInto(section, c.values.data(), full.data());
    EXPECT_EQ(valuesIn(section, full.data()), c.values) << c.text;
    EXPECT_EQ(std::ranges::count(full, -1), 8 - std::ssize(c.values)) << c.text;
  }
  // SRC is no subset of COM, so it cannot stand as the first argument of MAKE.
  EXPECT_THROW(sectionOf(CoefficientNo{make}, {src, src}, {}), Failure);
}

// ---- Text arrays

LineSource linesOf(std::vector<std::string> lines) {
  // The closure owns its copy of the lines and its position, so the source stays valid after this
  // function returns. When the lines run out it returns false and leaves the caller's string as it
  // was.
  return {[lines, at = std::size_t{0}](std::string& line) mutable {
            if (at == lines.size()) return false;
            line = lines[at++];
            return true;
          },
          false};
}

TEST_F(DataTest, NumbersAreReadWithRepeatCounts) {
  // A count before the star repeats the value, and a count of 0 adds nothing. Blanks around a
  // comma belong to the separator, and a comma at the end of a line does not create an empty
  // value.
  const std::pair<std::vector<std::string>, std::vector<int>> good[] = {{{"3*7 2"}, {7, 7, 7, 2}},
                                                                        {{"3*7 , 2"}, {7, 7, 7, 2}},
                                                                        {{"1", "-2 3,", "4"}, {1, -2, 3, 4}},
                                                                        {{"0*5 1 2 3 4"}, {1, 2, 3, 4}}};
  for (const auto& [lines, values] : good) EXPECT_EQ(ovini2(linesOf(lines), 4), values);
  EXPECT_EQ(ovinra(linesOf({"2*0.5 1e1 -3"}), 4), (std::vector<float>{0.5F, 0.5F, 10, -3}));
  // The last one doesn't write before or behind the values that were asked for.
  for (const char* line :
       {"1 2 3 4 5", "1,,2 3 4", "*5", "4*", "x*5", "1.5", "+1", "2147483648", "2000000000*7 2000000000*7"}) {
    // The lines hold in turn too many values, an empty one, a repeat without its count or value, a
    // count that is no number, a fraction and a plus sign where whole numbers are read, and
    // 2147483648, one more than a 32-bit integer can hold. The last line has two counts whose sum
    // is beyond such an integer too.
    EXPECT_THROW(ovini2(linesOf({line}), 4), Failure) << line;
  }
  EXPECT_THROW(ovini2(linesOf({std::string(501, '1')}), 1), Failure);
}

// Different layouts of one array must give the same memory order. The first file names neither
// type nor order and is read as real numbers by rows; the second goes by columns and ignores line
// ends; the third is a spreadsheet whose extra size of 1 does not count against the 4x2 shape.
TEST_F(DataTest, TextArraysAreReadInAnyOrder) {
  const Section whole = sectionOf(CoefficientNo{make});
  const char* const files[] = {
      "! values by goods\n4 2 ;\n1 5\n2 6 ! tools\n3 7\n4 8\n",
      "4 2 REAL col_order header \"ABCD\" longname \"a, b; c\" ;\n1 2\n 3 4\n5 6 7 8\n",
      "4 1 2\n real spreadsheet ;\n1, 5,\n2,6\n3 7\n4,8,\n"};
  for (const char* text : files) {
    write("data.txt", text);
    TextFile file;
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
    // By rows the first file says 1 5 2 6 3 7 4 8, and the reader has to rearrange that to 1 to 8.
    // In the second file the semicolon and the comma within the quoted long name must not end the
    // heading.
    EXPECT_EQ(readTextArray(file, DataType::Real, whole).reals, eight) << text;
  }
  // Here a heading is absent, unfinished, misspelt or in the wrong order, the shape or type
  // differs from MAKE, or values are lacking. In the spreadsheet an empty cell is an error and not
  // a zero. The last heading has eight sizes, one more than the seven that an array can have.
  const char* const bad[] = {"",
                             "4 2",
                             "2 4 ;\n",
                             "1 2 3 integer ;",
                             "4 2 rea ;",
                             "real 4 ;",
                             "header \"\" 4 2 ;",
                             "4 2 ;\n1 2\n",
                             "4 2 integer ;\n1 2 3 4 5 6 7 8",
                             "4 2 real spreadsheet ;\n1,,5\n2,6\n3,7\n4,8\n",
                             "1 1 1 1 1 1 1 1 ;"};
  for (const char* text : bad) {
    write("data.txt", text);
    TextFile file;
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
    EXPECT_THROW(readTextArray(file, DataType::Real, whole), Failure) << text;
  }
  // Sizes whose product no array can have.
  write("data.txt", "2147483647 2147483647 2147483647 2147483647 ;\n1\n");
  TextFile file;
  ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
  // No section is passed, so there is no expected shape that could reject the heading first. The
  // reader itself has to notice that the product of the sizes is beyond a 64-bit integer before it
  // makes room for the values.
  EXPECT_THROW(readTextArray(file, DataType::Real), Failure);
}

// Writes three arrays to one file and reads them back in the same order, once for each text order.
// Arrays in a text file are found by their sequence, so every read must stop exactly where the
// next array begins.
TEST_F(DataTest, TextArraysComeBackAsTheyWereWritten) {
  // The values mix zero, signs and very small and very large sizes, and the whole numbers go to
  // both ends of their range, since a fixed number of decimals or a narrow field would lose some
  // of them.
  const std::vector<float> values{0, -1.5F, 1e-20F, 3.25e30F, 12345.678F, 0.1F, -7, 1e8F};
  const std::vector<int> numbers{-2147483647, 0, 7, 2147483647};
  const Section whole = sectionOf(CoefficientNo{make}), vector = sectionOf(CoefficientNo{counted});
  const Section part = sectionOf(CoefficientNo{make}, {}, {0, 2});
  // Element 6 of the common list is "imp", the second element of SRC. Its new name has twelve
  // letters, and it must appear uncut in the remark looked for below.
  rxinc3::stel(6) = "twelveletter";
  for (const TextOrder order : {TextOrder::Rows, TextOrder::Columns, TextOrder::Spreadsheet}) {
    TextFile file;
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Create));
    const TextOutput out(file);
    const TextStyle style{.order = order, .header = "ABCD", .longName = "a \"quoted\" name!"};
    kghwct(out, "MAKE", whole, ",", "make matrix");
    writeValues(out, "MAKE", whole, values, style);
    writeValues(out, "COUNT", vector, numbers, style);
    writeValues(out, "MAKE", part, std::vector<float>{1, 2, 3, 4}, style);
    file.close();
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
    const TextArray back = readTextArray(file, DataType::Real, whole);
    // The tolerance is relative to the value, so 1e-20 and 3.25e30 are held to the same precision,
    // and 0 has to come back exactly.
    for (std::size_t i = 0; i < values.size(); ++i)
      EXPECT_NEAR(back.reals[i], values[i], std::abs(values[i]) * 1e-7) << codeOf(order);
    // The long name stands between double quotes in the file, so the quotes inside it come back as
    // single ones. The exclamation mark within it must not start a remark.
    EXPECT_EQ(back.longName, "a 'quoted' name!");
    EXPECT_EQ(readTextArray(file, DataType::Whole, vector).integers, numbers) << codeOf(order);
    EXPECT_THAT(readTextArray(file, DataType::Real, part).reals, ElementsAre(1, 2, 3, 4)) << codeOf(order);
    // After the third array txhmdf has to answer that nothing more follows, whatever the order.
    EXPECT_FALSE(txhmdf(file)) << codeOf(order);
    const bool hasRemark = contentOf("data.txt").find(" !%2=twelveletter\n") != std::string::npos;
    EXPECT_EQ(hasRemark, order == TextOrder::Columns);
  }
}

TEST_F(DataTest, EachDisplayCanHavePagesOfItsOwn) {
  displayFile = {.name = "out.dis",
                 .layout = {.width = 70, .length = 20, .decimals = 0, .newPageForEach = true}};
  // The section is taken while COM has no elements and keeps that empty shape after the size is
  // put back. The second display below thus has its four elements again.
  rxinc5::ssz(com) = 0;
  const Section none = sectionOf(CoefficientNo{counted});
  rxinc5::ssz(com) = 4;
  kgdsp(none, std::vector<int>{}, "");
  kgdsp(sectionOf(CoefficientNo{counted}), std::vector<int>{1, 2, 3, 2147483647}, "");
  finishNewFiles();
  std::string found = contentOf("out.dis");
  EXPECT_THAT(found, testing::StartsWith(" ! (This Display file is 'out.dis'.)"));
  // Cuts off the part before the first form feed, so that the counts below concern just the pages
  // of the two displays.
  found.erase(0, found.find('\f'));
  EXPECT_EQ(std::ranges::count(found, '\f'), 2);
  EXPECT_EQ(std::ranges::count(found, '\n'), 2 * 20);  // full pages
  EXPECT_THAT(found, HasSubstr("There is no data to show since one of the sets is empty."));
  // 1 + 2 + 3 + 2147483647 is 2147483653, which a sum kept in 32 bits could not show.
  EXPECT_THAT(found, HasSubstr("2147483653"));  // the total needs more than an integer
}

// ---- Data statements

constexpr int arrays = 1, plain = 2, newArrays = 3, newPlain = 4;  // logical files

// Registers a logical file together with the actual file behind it. The calls must follow the
// order of the constants arrays, plain, newArrays and newPlain, which are used as positions.
void addFile(const std::string& name, FileOrigin type, FileForm form, const std::string& actualName) {
  rxinc5::fllnam.push_back(name);
  rxinc5::fltyp.push_back(type);
  rxinc5::flfm.push_back(form);
  rxinc5::flstat.push_back(NamedBy::User);
  rxinc5::flanam.push_back("");
  rxinc5::fludst.push_back(type == FileOrigin::Old);
  rxinc5::afn.push_back({actualName});
}

// Adds four logical files to the tiny model and writes data.har for the tests to read. Statements
// are built by hand with reading and writing, and then carried out by kgscrs.
class StatementTest : public DataTest {
 protected:
  StatementTest() {
    addFile("ARRAYS", FileOrigin::Old, FileForm::HeaderArray, "data.har");
    addFile("TEXT", FileOrigin::Old, FileForm::Text, "data.txt");
    addFile("NEWARR", FileOrigin::New, FileForm::HeaderArray, "new.har");
    addFile("NEWTXT", FileOrigin::New, FileForm::Text, "new.txt");
    // There is room for three reads, all of the text file at first. The function reading uses
    // number 1 for MAKE and number 2 for the rest.
    rxinc1::rdfln.assign(3, plain);
    rxinc1::rdlnm.resize(3);
    rxinc1::rdtxor.resize(3);
    rxinc5::doig.assign(9, true);
    first.first = true;
    // MAKE has to hold the values while writeArray copies them to the file. At the end of the
    // constructor it is set to zeros, so that a later read which does nothing cannot pass for a
    // good one.
    fill(eight);
    har::Writer out("data.har");
    writeArray(out, {.section = sectionOf(CoefficientNo{make}), .header = "MAKE", .longName = "as read"});
    out.integers("CNT", "", {4, 3, 2, 1});
    // The same kind of data as CNT, but stored as one row of four instead of a column, to see
    // whether a vector can be read from it.
    out.integers("ROW", "", {1, 2, 3, 4}, 1, 4);
    out.reals({.name = "BARE",
               .sizes = extentsOf(4, 2),
               .rank = 2,
               .coefficient = "MAKE",
               .arguments = {{""}, {""}},
               .labelled = false},
              eight);
    // Holds just two values of MAKE, over SRC alone. It serves the test where the COM argument is
    // fixed and therefore absent from the file.
    out.reals({.name = "ONE",
               .sizes = extentsOf(2),
               .rank = 1,
               .coefficient = "MAKE",
               .arguments = {{"SRC", har::Argument::Kind::Known, {"dom", "imp"}}}},
              {7, 8});
    out.close();
    fill(std::vector<float>(8, 0));
  }

  // Builds a read statement from the registry as it stands at the time of the call. Changes to the
  // file form or to the updated flag must be made before it.
  static axs::DataStatement reading(int number, int file, const std::string& header) {
    axs::DataStatement s;
    s.item = 1;
    s.number = number;
    s.name = rxinc1::csnam(number);
    s.file = file;
    s.fileForm = rxinc5::flfm(file);
    s.header = header;
    s.read = number == make ? 1 : 2;
    s.updated = rxinc1::csiufm(number);
    return s;
  }
  // Starts from a read of the same data and changes just the kind and the item, so a written
  // statement also takes its form from the registry.
  static axs::DataStatement writing(int number, int file, const std::string& header) {
    axs::DataStatement s = reading(number, file, header);
    s.kind = StatementKind::Write;
    s.item = 2;
    return s;
  }
  static std::vector<float> makeNow() { return kgcuvtv(CoefficientNo{make}); }

  Pass first;
};

TEST_F(StatementTest, TheSameDataComeFromTextAndHeaderArrayFiles) {
  // A text file has no headers to search for: MAKE comes first and COUNT second, and the reads
  // below keep to that order. The header names passed for the text file play no part.
  write("data.txt", "4 2 row_order ;\n1 5\n2 6\n3 7\n4 8\n\n4 integer;\n4 3 2 1\n");
  for (int file : {arrays, plain}) {
    fill(std::vector<float>(8, 0));
    kgscrs(first, reading(make, file, "MAKE"));
    kgscrs(first, reading(counted, file, "CNT"));
    EXPECT_EQ(makeNow(), eight);
    EXPECT_THAT(integerValues(sectionOf(CoefficientNo{counted})), ElementsAre(4, 3, 2, 1));
  }
  // The text file was read last but gives no long name, so the one from the Header Array file
  // remains.
  EXPECT_EQ(rxinc1::rdlnm(1), "as read");
  kgscrs(first, reading(make, plain, ""));  // going back in the file
  EXPECT_EQ(makeNow(), eight);
  kgscrs(first, reading(counted, arrays, "ROW"));
  EXPECT_THAT(integerValues(sectionOf(CoefficientNo{counted})), ElementsAre(1, 2, 3, 4));
}

TEST_F(StatementTest, APartIsReadIntoItsPlace) {
  axs::DataStatement s = reading(make, plain, "");
  // Three values go to TRAD by "imp". In the second column of MAKE these are positions 1, 2 and 4,
  // so 10, 20 and 30 land at 5, 6 and 8 in memory, while 7, the place of rent, keeps its 0.
  s.part = ArrayPart::Subsets;
  s.over = {tradeable, src};
  s.elements = {0, 2};
  write("data.txt", "3 ;\n10 20 30\n");
  kgscrs(first, s);
  EXPECT_THAT(makeNow(), ElementsAre(0, 0, 0, 0, 10, 20, 0, 30));
  // On the file an argument that stands at one element may be missing.
  kgchel.sets = Severity::Fatal;
  s = reading(make, arrays, "ONE");
  s.part = ArrayPart::Subsets;
  s.over = {com, src};
  // The first argument is fixed at tools and the second runs over SRC, so 7 and 8 go to memory
  // places 2 and 6. The earlier 10 and the two 30s and 0s around them stay.
  s.elements = {2, 0};
  kgscrs(first, s);
  EXPECT_THAT(makeNow(), ElementsAre(0, 7, 0, 0, 10, 8, 0, 30));
}

TEST_F(StatementTest, UpdatedValuesStayInMemory) {
  const axs::DataStatement s = reading(make, arrays, "MAKE");
  kgscrs(first, s);
  const DataVersion start = currentData();
  ssaluc();
  // Fills the storage of the updated values, which is apart from the current ones until
  // takeUpdatedData makes them current.
  std::ranges::fill_n(ssutp(make).reals(), 8, 7.0F);
  takeUpdatedData();
  kgscrs(Pass{}, s);  // a later pass doesn't go back to the file
  EXPECT_EQ(makeNow(), std::vector<float>(8, 7));
  // The version kept in start was not changed by the later values, so going back to it restores
  // what was read from the file.
  useData(start);
  EXPECT_EQ(makeNow(), eight);
}

// Checks the table of which statement runs on which pass. A letter in the expected text means that
// the statement is due and a dash that it is not, in the order read, read for reports, write,
// write to the terminal, display.
TEST(DataStatements, RunOnThePassesThatWantThem) {
  axs::DataStatement read, reportRead, write, toTerminal, display;
  reportRead.preread = false;
  write.kind = toTerminal.kind = StatementKind::Write;
  toTerminal.file = -1;
  display.kind = StatementKind::Display;
  const axs::DataStatement* const statements[] = {&read, &reportRead, &write, &toTerminal, &display};
  // Statements for the terminal and ordinary files differ: a write to a file runs on the first
  // pass and on that of the reports, while one to the terminal also runs on the passes for sets
  // and on later passes.
  const std::pair<Pass, std::string> passes[] = {{{.kind = PassKind::Sets}, "r--t-"},
                                                 {{.first = true}, "r-wtd"},
                                                 {{}, "---td"},
                                                 {{.kind = PassKind::UpdatedData}, "-----"},
                                                 {{.kind = PassKind::ReportSets}, "rR-t-"},
                                                 {{.kind = PassKind::Reports}, "rRwtd"}};
  for (const auto& [pass, expected] : passes) {
    std::string found;
    for (std::size_t i = 0; i < 5; ++i) {
      // The last argument of isDue is true on the passes after the first that are not for sets,
      // when values read earlier are already in memory.
      const bool isSet = pass.kind == PassKind::Sets,
                 due = isDue(*statements[i], true, pass, !isSet && !pass.first);
      found += due ? "rRwtd"[i] : '-';
      // With false as the second argument a statement is not due on any of these passes except
      // that for sets, which is left out of this check.
      EXPECT_FALSE(!isSet && isDue(*statements[i], false, pass, false));
    }
    EXPECT_EQ(found, expected);
  }
  // In the table this pass gives a dash for the same read. There the last argument was true; with
  // false the values are not in memory yet and have to be read after all.
  EXPECT_TRUE(isDue(read, true, {.kind = PassKind::UpdatedData}, false)) << "data that only the reports need";
}

TEST_F(StatementTest, DataThatDoNotFitEndTheRun) {
  // In turn: a header that the file lacks, a 4x2 array for a vector of four, whole numbers for a
  // real coefficient, and a text file that this test has not written.
  const std::vector<axs::DataStatement> bad{reading(make, arrays, "NONE"), reading(counted, arrays, "MAKE"),
                                            reading(make, arrays, "CNT"), reading(make, plain, "")};
  for (const axs::DataStatement& s : bad) EXPECT_THROW(kgscrs(first, s), Failure) << s.name << s.header;
  axs::DataStatement optional = reading(make, arrays, "NONE");
  optional.onlyIfThere = true;
  kgscrs(first, optional);
  // The zeros show two things: the optional read of an absent header changes nothing, and the
  // failed reads before it left no values behind either.
  EXPECT_EQ(makeNow(), std::vector<float>(8, 0));
  // An element that has another name now.
  rxinc3::stel(2) = "steel";
  EXPECT_THROW(kgscrs(first, reading(make, arrays, "MAKE")), Failure);
  // With a warning in place of an error the same mismatch is let through, and the values are taken
  // by position.
  kgchel.elements = Severity::Warn;
  kgscrs(first, reading(make, arrays, "MAKE"));
  EXPECT_EQ(makeNow(), eight);
}

TEST_F(StatementTest, LabelsAreCheckedAsTheUserWants) {
  // The change is applied before the read and is not undone afterwards. The cases therefore build
  // on each other and must stay in this order.
  struct Case {
    CheckOnRead check;
    std::function<void()> change;
    bool fails;
    std::string header = "MAKE";
  };
  const auto nothing = [] {};
  const auto renameSet = [] { rxinc5::stnm(src) = "SOURCE"; };
  const auto renameCoefficient = [] { rxinc1::csnam(make) = "MADE"; };
  // From the third case on SRC is called SOURCE, which no longer agrees with the label in
  // data.har. That is why the last two cases ignore sets: they are to depend on the name of the
  // coefficient alone.
  const Case cases[] = {
      {{.sets = Severity::Fatal, .coefficients = Severity::Fatal, .exact = true}, nothing, false},
      {{.sets = Severity::Fatal}, nothing, false, "BARE"},  // tells nothing of its sets
      {{.sets = Severity::Warn}, renameSet, false},
      {{.sets = Severity::Fatal}, renameSet, true},
      {{.sets = Severity::Fatal, .exact = true}, renameSet, true},
      {{.sets = Severity::Ignore, .coefficients = Severity::Ignore}, renameCoefficient, false},
      {{.sets = Severity::Ignore, .coefficients = Severity::Fatal}, renameCoefficient, true}};
  for (const Case& c : cases) {
    kgchel = c.check;
    c.change();
    if (c.fails) {
      EXPECT_THROW(kgscrs(first, reading(make, arrays, c.header)), Failure);
    } else {
      kgscrs(first, reading(make, arrays, c.header));
    }
  }
}

// New files are built out of sight and get their names when kgcdf closes them, so a run that stops
// halfway leaves no partial file under the wanted name.
TEST_F(StatementTest, NewFilesAppearWhenTheyAreWhole) {
  fill(eight);
  axs::DataStatement part = writing(make, newArrays, "PART");
  part.part = ArrayPart::Elements;
  part.elements = {0, 2};
  kgscrs(first, writing(make, newArrays, "MAKE"));
  kgscrs(first, part);
  axs::DataStatement set = writing(make, newArrays, "COM");
  // For a set, number means a set and not a coefficient, so it has to be replaced after writing
  // has filled it in.
  set.quantity = Quantity::Set;
  set.number = com;
  kgscrs(first, set);
  axs::DataStatement inText = writing(make, newPlain, "");
  kgscrs(first, inText);
  EXPECT_FALSE(fs::exists("new.har"));
  EXPECT_FALSE(fs::exists("new.txt"));
  kgcdf();
  har::Reader file("new.har");
  EXPECT_EQ(file.reals("MAKE").values, eight);
  EXPECT_EQ(file.find("MAKE")->longName, "make matrix");
  EXPECT_THAT(file.reals("PART").values, ElementsAre(5, 6, 7, 8));
  // The long name of a part is made from the part itself, followed by the label of the
  // coefficient, so the file tells which column was written.
  EXPECT_EQ(file.find("PART")->longName, "MAKE(COM:\"imp\") make matrix");
  EXPECT_THAT(file.texts("COM"), ElementsAre("food", "tools", "rent", "cars"));
  EXPECT_EQ(file.find("COM")->longName, "Set COM Commodities");
  EXPECT_THAT(contentOf("new.txt"), HasSubstr(R"(
 ! Values of MAKE(COM,SRC) - an array of size 4x2
 !------------------------
 !
 ! (Entries are written one "row" at a time - maximum of 5 per line.)
4 2 real row_order ;)"));
}

TEST_F(DataTest, ArraysAreDisplayedAsTables) {
  // With its sign, point and two decimals the number needs ten places, one more than the field
  // has. It must still come out as a number and not as a row of stars.
  EXPECT_THAT(tableField(-123456.78F, 9, 2), testing::Not(HasSubstr("*")));
  displayFile.name = "out.dis";
  displayFile.layout.decimals = 2;
  displayFile.layout.width = 80;
  // By rows this is 1 5, then three times 2 6. The second row is printed and the two after it
  // become one remark, yet they count in the totals: 1 + 2 + 2 + 2 = 7, 5 + 6 + 6 + 6 = 23, and 30
  // together.
  const std::vector<float> values{1, 2, 2, 2, 5, 6, 6, 6};
  rxinc3::stel(5) = "home";
  kgdsp(sectionOf(CoefficientNo{make}), values, "make matrix");
  // Just the first set is given here; the second argument is fixed at "imp", so three values are
  // shown and the heading names the part.
  kgdsp(sectionOf(CoefficientNo{make}, {tradeable}, {0, 2}), std::vector<float>{5, 5, 5}, "");
  finishNewFiles();
  EXPECT_THAT(contentOf("out.dis"), HasSubstr(R"(Display of (all of) 'MAKE(COM,SRC)'.
 This coefficient is of size 4x2.
make matrix


  COLUMN               1         2      ROW
  ROW                                   TOTALS
 No. Name           home      imp
   1 food             1.00      5.00      6.00
   2 tools            2.00      6.00      8.00
                      NEXT 2 ROWS ARE IDENTICAL WITH ROW 2.
   COLUMN
   TOTALS             7.00     23.00     30.00
)"));
  EXPECT_THAT(contentOf("out.dis"), HasSubstr(R"(Display of the MAKE(TRAD,"imp") part of
 'MAKE(COM,SRC)'. This part is of size 3x1.
)"));
}

// A table too wide for the page is split. In the last block the rows agree in the column shown,
// but their totals differ, and a row may be folded away only if the totals agree as well.
TEST_F(DataTest, RowsWithOtherTotalsAreNotIdentical) {
  addCoefficient("USE", "", DataType::Real, {src, com}, false);
  displayFile.name = "out.dis";
  displayFile.layout.width = 70;
  displayFile.layout.decimals = 10;  // three columns fit, then the last one and the totals
  // The values go by columns, so the rows are 1 3 4 5 and 2 3 4 5. The last column has 5 in both,
  // but the totals are 13 and 14. USE was registered last, so the size of the list is its number.
  kgdsp(sectionOf(CoefficientNo{rxinc1::csnam.size()}), std::vector<float>{1, 2, 3, 3, 4, 4, 5, 5}, "");
  finishNewFiles();
  EXPECT_THAT(contentOf("out.dis"), testing::Not(HasSubstr("IDENTICAL")));
}

TEST_F(StatementTest, OutputTakesTheFormOfItsFile) {
  // Just two values are not zero: the second is (tools,dom) and the seventh (rent,imp). These are
  // the two entries expected in the listing that leaves out zeros.
  fill({0, 1.5F, 0, 0, 0, 0, -2, 0});
  std::ranges::copy(std::vector{1, 2, 2, 1}, ssctp(comToSrc).integers());
  axs::DataStatement set = writing(make, newPlain, ""), mapping = writing(comToSrc, newPlain, ""),
                     part = writing(make, newPlain, "");
  set.quantity = Quantity::Set;
  set.number = tradeable;
  mapping.kind = StatementKind::MappingWrite;
  part.elements = {0, 1};
  part.order = TextOrder::Labelled;
  // The form of the file is changed before listed is built, so this statement takes it over. The
  // other three are set to text on purpose: one file then holds text arrays as well as a listing,
  // and its heading follows the form of the file.
  rxinc5::flfm(newPlain) = FileForm::OtherSystem;
  const axs::DataStatement listed = writing(make, newPlain, "");
  set.fileForm = mapping.fileForm = part.fileForm = FileForm::Text;
  for (const axs::DataStatement& s : {set, mapping, part, listed}) kgscrs(first, s);
  kgcdf();
  const std::string found = contentOf("new.txt");
  EXPECT_THAT(found, HasSubstr("$eolcom !\n"));
  EXPECT_THAT(found, HasSubstr(" 3 strings length 12 ;\nfood        \ntools       \ncars        \n"));
  EXPECT_THAT(found, HasSubstr(" 4 strings length 12 longname\n\"Mapping COM2SRC from COM(4) to SRC(2)\" ;\n"
                               "dom            ! food maps to dom\n"));
  EXPECT_THAT(found, HasSubstr(" food        ,  0.0000000    ,\n tools       ,  1.5000000    ,\n"));
  EXPECT_THAT(found, HasSubstr("PARAMETER MAKE( COM, SRC)  /\n\"tools\".\"dom\"    0.150000000000E+01\n"
                               "\"rent\".\"imp\"   -0.200000000000E+01\n\n/;\n"));
}

TEST_F(StatementTest, TheUserTypesDataOnce) {
  std::vector<std::string> answers{"c", "1 2 3 4", "4*5 ! imported", "none"};
  // Hands out the answers one by one. The function at throws once they are used up, so a second
  // round of questions in the loop below would fail the test.
  typedLine = [&answers, at = std::size_t{0}](std::string& line) mutable {
    line = answers.at(at++);
    return true;
  };
  axs::DataStatement s = reading(make, plain, "");
  s.file = -1;
  for (int pass = 1; pass <= 2; ++pass) {
    kgscrs(first, s);
    // The numbers fill MAKE column by column, 1 to 4 for "dom" and four times 5 for "imp". By rows
    // the result would be 1 3 5 5 2 4 5 5.
    EXPECT_THAT(makeNow(), ElementsAre(1, 2, 3, 4, 5, 5, 5, 5));
  }
}

TEST_F(StatementTest, TransfersCopyWhatTheModelDoesNotRead) {
  // Replaces the file of the fixture by one with four small arrays, since only the headers matter
  // here.
  har::Writer out("data.har");
  for (const char* header : {"READ", "OTHR", "ALSO", "XXCR"}) out.integers(header, "", {1});
  out.close();
  // The reads name the header in small letters, and it must still count as the READ of the file.
  // Otherwise it would be copied as if the model did not read it.
  rxinc1::rdhd.assign(3, "read");
  rxinc1::rdfln.assign(3, arrays);
  rxinc5::trfln1.assign(2, arrays);
  rxinc5::trfln2.assign(2, newArrays);
  rxinc5::trifheaderexists.assign(2, true);
  rxinc5::trhd.assign(2, " % r");
  rxinc5::trhd(2) = "also";
  for (int t : {1, 2}) {
    kgtrhd({}, t);  // only the first pass transfers
    kgtrhd(first, t);
  }
  kgcdf();
  har::Reader copied("new.har");
  EXPECT_TRUE(copied.has("OTHR") && copied.has("ALSO"));
  EXPECT_FALSE(copied.has("READ"));
  // Now the test is whether a header has been written to the new file, not whether it was read, so
  // READ is copied too.
  rxinc5::trhd(1) = rxinc5::allUnwritten;
  kgtrhd(first, 1);
  kgcdf();
  EXPECT_TRUE(har::Reader("new.har").has("READ"));
  rxinc5::trfln2(2) = -arrays;  // there is no updated version
  EXPECT_THROW(kgtrhd(first, 2), Failure);
}

// ---- A whole tiny model with its files

/// Goods whose use and tax rates are updated; the rates stand in a text file.
const std::string shop = R"(
Model SHOP;
File BASE;
File RATES;
Set COM # goods # maximum size 9 read elements from file BASE header "COM";
Set SRC (dom, imp);
Coefficient (all,c,COM)(all,s,SRC) USE(c,s) # use of goods #;
Coefficient (all,c,COM) STOCK(c);
Coefficient (all,c,COM)(all,s,SRC) RATE(c,s) # tax rates #;
Coefficient INDEX;
Variable (all,c,COM) x(c);
Read USE from file BASE header "USE";
Read STOCK from file BASE header "STCK";
Read RATE from file RATES header "RATE";
Formula (initial) INDEX = 1;
Equation E_x (all,c,COM) x(c) = 0;
Update (all,c,COM)(all,s,SRC) USE(c,s) = USE(c,s)*x(c)/100;
Update (all,c,COM)(all,s,SRC) RATE(c,s) = RATE(c,s)*x(c)/100;
Update INDEX = INDEX*SUM(c,COM, x(c))/100;
)";

// Takes a small model along the whole way: from its text to a description, to auxiliary files, and
// from there into the registry. The working directory then gets a Header Array file and a text
// file as its data.
class ShopTest : public testing::Test {
 protected:
  ShopTest() {
    settings.askAgain = false;
    settings.signature = "shop";
    write("shop.model", shop);
    language::Model description = readModel({"shop.model"});
    // The text of the model does not say that RATES is a text file, so the form is set in the
    // description. This must precede writing the auxiliary files, from which the registry is
    // loaded.
    description.files[1].form = FileForm::Text;
    // The mark "now" is written here, asked for on loading, and repeated in the model below, so
    // the three must be changed together.
    translation::writeAuxiliaryFiles(description, "shop", {"now", "shop.model"});
    loadAuxiliaryFiles("shop", "now");
    setModel(model);

    har::Writer out("base.har");
    out.texts("COM", "goods", {"food", "tools"}, 12);
    out.reals({.name = "USE", .longName = "as of 2026", .sizes = {{2, 2, 1, 1, 1, 1, 1}}}, {1, 2, 3, 4});
    out.reals({.name = "STCK", .sizes = {{2, 1, 1, 1, 1, 1, 1}}}, {5, 6});
    // An array that no statement reads, to see that it does not get into the updated file.
    out.texts("NOTE", "", {"not read by the model"}, 30);
    out.close();
    write("rates.txt", "2 2 real col_order;\n0.1 0.2\n0.3 0.4\n");
  }

  static void commandFile(std::string_view text) {
    write("run.cmf", text);
    kgrcmf("run.cmf");
  }
  /// The reads of the model, as on the first pass of a run.
  static void readData() {
    rxinc5::doig.assign(rxinc5::numig(), true);
    // Two rounds are needed: the first finds the elements of the sets, the second reads the data
    // as the first pass of a simulation does.
    for (const PassKind kind : {PassKind::Sets, PassKind::Simulation}) {
      const Pass pass{.kind = kind, .first = kind == PassKind::Simulation};
      for (int item = 1; item <= rxinc5::numig(); ++item) {
        if (rxinc5::igtp(item) == StatementKind::Set) kgst(pass, item);
        if (rxinc5::igtp(item) == StatementKind::Read) kgscrs(pass, item);
        // COM gets its elements from a file, so the size of the storage is known only after both
        // sets are done. The reads come later in the same round and need the storage.
        if (kind == PassKind::Sets && item == 2) ssalac();
      }
      kgcdf();
    }
  }
  static void write(const fs::path& file, std::string_view text) { std::ofstream(file) << text; }

  static inline Array<float, 2> use, useUpdated, rate, rateUpdated;
  static inline Array<float, 1> stock, index, indexUpdated;
  static inline const StorageRow coefficients[] = {{1, "USE", false, 2, {{1, 0}, {2, 0}}, use},
                                                   {2, "STOCK", false, 1, {{1, 0}}, stock},
                                                   {3, "RATE", false, 2, {{1, 0}, {2, 0}}, rate},
                                                   {4, "INDEX", false, 1, {{0, 0}}, index}};
  // STOCK has no Update statement and thus no row. The other numbers keep the gap, because they
  // are those of the coefficients.
  static inline const StorageRow updates[] = {{1, "USE", false, 2, {{1, 0}, {2, 0}}, useUpdated},
                                              {3, "RATE", false, 2, {{1, 0}, {2, 0}}, rateUpdated},
                                              {4, "INDEX", false, 1, {{0, 0}}, indexUpdated}};
  static inline const Model model{"shop", "now", {}, 0, 0, {}, {}, {}, coefficients, {}, updates};
};

const std::string shopFiles = "file BASE = base.har ;\nfile RATES = rates.txt ;\n";

TEST_F(ShopTest, UpdatedFilesServeAsDataOfTheNextRun) {
  commandFile(shopFiles +
              "updated file BASE = new.har ;\nupdated file RATES = new.txt ;\n"
              "updated formula initial data = initial.har ;\nintermediate extra data = extra ;\n");
  const std::string before = contentOf("base.har") + contentOf("rates.txt");
  setup::options.saveUpdatedInitial = true;
  setup::options.sup = Kept::Last;
  kgoadf();
  readData();
  DataVersion made;
  // Stands for the result of a simulation, with one entry per coefficient in order. The empty one
  // belongs to STOCK, which is not updated.
  for (const std::vector<float>& values :
       std::vector<std::vector<float>>{{10, 20, 30, 40}, {}, {0.3F, 0.4F, 0.5F, 0.6F}, {1.1F}}) {
    made.values.push_back(values);
  }
  useData(made);
  writeUpdatedFiles({.method = Method::Euler, .steps = {1}});
  // Intermediate files are numbered by calculation, and with Kept::Last each later one replaces
  // the one before. After three calculations the name ending in ud7 must be the only one of the
  // three left.
  for (const int calculation : {1, 2, 3}) writeUpdatedFiles({}, calculation);

  har::Reader file("new.har");
  EXPECT_THAT(file.reals("USE").values, ElementsAre(10, 20, 30, 40));
  // What the model does not know, such as this long name, is carried over from the original file.
  EXPECT_EQ(file.find("USE")->longName, "as of 2026");
  EXPECT_THAT(file.reals("STCK").values, ElementsAre(5, 6));
  EXPECT_THAT(file.texts("COM"), ElementsAre("food", "tools"));
  EXPECT_FALSE(file.has("NOTE"));
  EXPECT_THAT(file.texts("XXHS"), testing::Contains("Simulation used Johansen's method."));
  TextFile text;
  ASSERT_TRUE(text.open("new.txt", TextFile::Mode::Read));
  const TextArray rates = readTextArray(text, DataType::Real);
  EXPECT_THAT(rates.reals, ElementsAre(0.3F, 0.4F, 0.5F, 0.6F));
  EXPECT_EQ(rates.order, TextOrder::Columns);  // as it was
  // INDEX comes from an initial formula and not from a file, so it has no header of its own; C004
  // is made from its coefficient number.
  EXPECT_THAT(har::Reader("initial.har").reals("C004").values, ElementsAre(1.1F));
  EXPECT_THAT(har::Reader("new.ud7").reals("USE").values,
              ElementsAre(10, 20, 30, 40));  // of the third calculation
  EXPECT_FALSE(fs::exists("new.ud5") || fs::exists("new.ud6"));
  har::Reader extra("extra.ud7");  // what no Header Array file held
  EXPECT_THAT(extra.reals("RATE").values, ElementsAre(0.3F, 0.4F, 0.5F, 0.6F));
  EXPECT_THAT(extra.reals("C004").values, ElementsAre(1.1F));
  EXPECT_EQ(contentOf("base.har") + contentOf("rates.txt"), before);
}

TEST_F(ShopTest, NoDataFileIsEverWrittenOver) {
  fs::create_symlink("base.har", "link.har");
  const std::string updated = "updated file RATES = new.txt ;\n";
  // Apart from the first two, each text starts from good lines and adds a single mistake, so a
  // refusal can be traced to that mistake. The symbolic link shows that comparing names is not
  // enough to recognise the original.
  const std::string bad[] = {
      "",                                                            // names are missing
      shopFiles,                                                     // those of updated files too
      shopFiles + updated + "updated file BASE = base.har ;\n",      // the original
      shopFiles + updated + "updated file BASE = ./link.har ;\n",    // by another name
      shopFiles + updated + "updated file BASE = new.txt ;\n",       // the same file twice
      shopFiles + updated + "updated file BASE = none/new.har ;\n",  // no such folder
      shopFiles + updated + "updated file BASE = ;\n",               // no name
      shopFiles + updated + "updated file BASE new.har ;\n",         // no "="
      shopFiles + updated + "updated file BASE = new.har ;\nfile OTHER = x ;\n",  // no such logical file
      shopFiles + updated + "updated file BASE = new.har ;\nfile BASE = other.har ;\n",  // named twice
      "file BASE = none.har ;\nfile RATES = rates.txt ;\n" + updated +
          "updated file BASE = new.har ;\n",  // not there
  };
  const std::string before = contentOf("base.har") + contentOf("rates.txt");
  for (const std::string& text : bad) {
    // Stands outside the expectation below: the command file itself is accepted in every case, and
    // it is kgoadf, before any output, that has to refuse the names.
    commandFile(text);
    EXPECT_THROW(kgoadf(), Failure) << text;
    EXPECT_EQ(contentOf("base.har") + contentOf("rates.txt"), before) << text;
    EXPECT_FALSE(fs::exists("new.har") || fs::exists("new.txt")) << text;
  }
}

TEST_F(ShopTest, AFullDiskEndsTheRunAndLeavesNoHalfFile) {
  commandFile(shopFiles + "updated file BASE = new.har ;\nupdated file RATES = new.txt ;\n");
  write("new.har", "of an earlier run");
  kgoadf();
  readData();
  // By default this signal ends the process when a write goes beyond the size limit. When it is
  // ignored the write fails with an error instead, which the program can report.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  // Only the soft limit is lowered, since a process without privileges could not raise the hard
  // one again. 1000 bytes are too few for the Header Array file but enough for the small text
  // file.
  const rlimit small{.rlim_cur = 1000, .rlim_max = limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  EXPECT_THROW(writeUpdatedFiles({}), Failure);
  // Has to be put back at once, or later writes of this process would fail as well.
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(contentOf("new.har"), "of an earlier run");
  EXPECT_THAT(contentOf("new.txt"), HasSubstr("0.1"));           // there is room for this one
  // The count is exact, so the directory must be empty before the test. Six of the files are
  // shop.model, base.har, rates.txt, run.cmf, new.har and new.txt; a leftover temporary file would
  // make it nine.
  EXPECT_EQ(std::distance(fs::directory_iterator("."), {}), 8);  // nothing else is left behind
}

TEST_F(ShopTest, TheCoefficientValueFileHoldsEveryCoefficient) {
  commandFile(shopFiles);
  // Without a simulation there are no updated data, so the command file may leave out the names of
  // the updated files that kgoadf would otherwise demand.
  setup::options.simulation = false;
  kgoadf();
  readData();
  rxinc1::cscalc.assign(rxinc1::numcs(), true);
  coefficientFiles.cvl = "shop.cvl";
  kgpf1 = {.subinterval = 1, .calculation = 1, .pass = 1};
  kgwacv();
  finishNewFiles();
  har::Reader file("shop.cvl");
  EXPECT_THAT(file.texts("CSNM"), ElementsAre("USE", "STOCK", "RATE", "INDEX"));
  // The sizes 2 and 2 divide the joined list of elements below: the first two names belong to COM
  // and the next two to SRC.
  EXPECT_THAT(file.integers("SSZ").values, ElementsAre(2, 2));
  EXPECT_THAT(file.texts("STEL"), ElementsAre("food", "tools", "dom", "imp"));
  // Values are stored under the number of the coefficient in four digits, and its name goes to the
  // front of the long name.
  EXPECT_THAT(file.reals("0001").values, ElementsAre(1, 2, 3, 4));
  EXPECT_EQ(file.find("0001")->longName, "USE use of goods");
  EXPECT_THAT(file.reals("0003").values, ElementsAre(0.1F, 0.2F, 0.3F, 0.4F));
  EXPECT_TRUE(file.has("0002") && file.has("0004"));
}

TEST_F(ShopTest, ValuesBeforeAndAfterASimulationHaveTheirFiles) {
  commandFile(shopFiles);
  setup::options.simulation = false;  // no updated data are wanted
  kgoadf();
  readData();
  rxinc1::cscalc.assign(rxinc1::numcs(), true);
  coefficientFiles = {.slc = "shop.slc", .udc = "shop.udc", .avc = "shop.avc"};
  kgpf1 = {.subinterval = 1, .calculation = 1, .pass = 1};
  // The first call records the values at the start, 5 and 6 for STOCK. The second one, with the
  // pass for updated data, adds those at the end, so the order of the two calls matters.
  kgwacv();
  kg1datcv(CoefficientNo{2}, std::vector<float>{7, 8});
  // Switched off between the two calls, so USE is in the file of the starting values but can have
  // no average.
  rxinc1::cscalc(1) = false;  // only the equations use it
  kgpf1 = {.kind = PassKind::UpdatedData};
  kgwacv();
  finishNewFiles();
  har::Reader slc("shop.slc"), udc("shop.udc"), avc("shop.avc");
  EXPECT_THAT(slc.reals("0002").values, ElementsAre(5, 6));
  EXPECT_THAT(slc.reals("U002").values, ElementsAre(7, 8));
  EXPECT_THAT(udc.reals("0002").values, ElementsAre(7, 8));
  // The average of the values before and after: (5 + 7) / 2 = 6 and (6 + 8) / 2 = 7.
  EXPECT_THAT(avc.reals("0002").values, ElementsAre(6, 7));
  EXPECT_TRUE(slc.has("0001") && !avc.has("0001"));
}

}  // namespace
