// Data of a tiny model on their way between files and memory.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "dataio/array_output.h"
#include "dataio/coefficient_files.h"
#include "dataio/data_files.h"
#include "dataio/data_statements.h"
#include "dataio/data_versions.h"
#include "dataio/display_file.h"
#include "dataio/label_check.h"
#include "dataio/number_input.h"
#include "dataio/text_array.h"
#include "dataio/transfers.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/settings.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

Array<float, 2> makeValues, makeUpdated;
Array<float, 1> totalValues;
Array<int, 1> countValues, mapValues;

constexpr int com = 1, src = 2, tradeable = 3, local = 4;      // sets
constexpr int make = 1, total = 2, counted = 3, comToSrc = 4;  // coefficients
const StorageRow coefficientRows[] = {{make, "MAKE", 'r', false, 2, {{com, 0}, {src, 0}}, makeValues},
                                      {total, "TOTAL", 'r', false, 1, {{0, 0}}, totalValues},
                                      {counted, "COUNT", 'i', false, 1, {{com, 0}}, countValues},
                                      {comToSrc, "COM2SRC", 'i', false, 1, {{com, 0}}, mapValues}};
const StorageRow updatedRows[] = {{make, "MAKE", 'r', false, 2, {{com, 0}, {src, 0}}, makeUpdated}};
const Model tiny{"tiny", "", {}, 0, 0, {}, {}, {}, coefficientRows, {}, updatedRows};

void addSet(const std::string& name, const std::string& label, const std::vector<std::string>& elements) {
  rxinc5::elad.push_back(rxinc3::stel.size() + 1);
  for (const std::string& element : elements) rxinc3::stel.push_back(element);
  ++rxinc5::numst;
  rxinc5::stnm.push_back(name);
  rxinc5::stlb.push_back(label);
  rxinc5::ssz.push_back(static_cast<int>(elements.size()));
  rxinc5::szub.push_back(static_cast<int>(elements.size()));
  rxinc5::stelst.push_back('k');
  rxinc5::sttp.push_back('n');
  rxinc5::stpostsim.push_back('n');
  rxinc5::stelhd.push_back("");
  rxinc5::stelfn.push_back(0);
  rxinc5::stistm.push_back("");
  rxinc5::stisin.push_back(0);
}

void addSubset(int small, int big, const std::vector<int>& positions) {
  ++rxinc5::numss;
  rxinc5::ssltsn.push_back(small);
  rxinc5::ssbgsn.push_back(big);
  rxinc5::ssmpst.push_back(rxinc6::ssmp.size() + 1);
  for (int position : positions) rxinc6::ssmp.push_back(position);
  rxinc5::ssenhd.push_back("");
  rxinc5::ssenfn.push_back(0);
  rxinc5::sspostsim.push_back('n');
}

void addCoefficient(const std::string& name, const std::string& label, char type,
                    const std::vector<int>& sets, char updated) {
  ++rxinc1::numcs;
  rxinc1::csnam.push_back(name);
  rxinc1::cslb.push_back(label);
  rxinc1::csnind.push_back(static_cast<int>(sets.size()));
  rxinc1::csstnp.push_back(rxinc1::csstn.size() + 1);
  for (int set : sets) rxinc1::csstn.push_back(set);
  rxinc1::cstp.push_back(type);
  rxinc1::csiufm.push_back(updated);
  rxinc1::cscalc.push_back('y');
  rxinc1::cspostsim.push_back('n');
  rxinc1::csmpdm.push_back(name == "COM2SRC" ? com : 0);
  rxinc1::csmpcd.push_back(name == "COM2SRC" ? src : 0);
}

class DataTest : public testing::Test {
 protected:
  DataTest() {
    fs::create_directories(folder);
    fs::current_path(folder);
    settings.askAgain = false;
    setModel(tiny);
    addSet("COM", "Commodities", {"food", "tools", "rent", "cars"});
    addSet("SRC", "", {"dom", "imp"});
    addSet("TRAD", "", {"food", "tools", "cars"});
    addSet("LOCAL", "", {"tools"});
    addSubset(tradeable, com, {1, 2, 4});
    addSubset(local, tradeable, {2});
    addCoefficient("MAKE", "make matrix", 'r', {com, src}, 'y');
    addCoefficient("TOTAL", "", 'r', {}, 'n');
    addCoefficient("COUNT", "", 'i', {com}, 'n');
    addCoefficient("COM2SRC", "", 'i', {com}, 'n');
    ssalac();
  }
  ~DataTest() override {
    fs::current_path("/");
    fs::remove_all(folder);
  }

  static void fill(const std::vector<float>& values) { kg1datcv(Quantity::Coefficient, make, values); }
  static std::string contentOf(const fs::path& file) {
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
  }
  static void write(const fs::path& file, std::string_view text) { std::ofstream(file) << text; }

  const fs::path folder = fs::temp_directory_path() / ("dataio" + std::to_string(getpid()));
};

const std::vector<float> eight{1, 2, 3, 4, 5, 6, 7, 8};

// ---- Sections

TEST_F(DataTest, SectionsFollowSubsetsAndElements) {
  struct Case {
    std::vector<int> over, elements;
    std::vector<float> values;
    std::string text;
  };
  const Case cases[] = {{{}, {}, eight, "(COM,SRC)"},
                        {{tradeable, src}, {}, {1, 2, 4, 5, 6, 8}, "(TRAD,SRC)"},
                        {{local, src}, {}, {2, 6}, "(LOCAL,SRC)"},  // a subset of a subset
                        {{com, src}, {0, 2}, {5, 6, 7, 8}, "(COM,\"imp\")"},
                        {{tradeable, src}, {0, 1}, {1, 2, 4}, "(TRAD,\"dom\")"}};
  for (const Case& c : cases) {
    const Section section = sectionOf(Quantity::Coefficient, make, c.over, c.elements);
    EXPECT_EQ(ovses2(section), c.text);
    EXPECT_EQ(valuesIn(section, eight.data()), c.values) << c.text;
    std::vector<float> full(8, -1);
    putInto(section, c.values.data(), full.data());
    EXPECT_EQ(valuesIn(section, full.data()), c.values) << c.text;
    EXPECT_EQ(std::ranges::count(full, -1), 8 - std::ssize(c.values)) << c.text;
  }
  EXPECT_THROW(sectionOf(Quantity::Coefficient, make, {src, src}, {}), Failure);
}

// ---- Text arrays

LineSource linesOf(std::vector<std::string> lines) {
  return {[lines, at = std::size_t{0}](std::string& line) mutable {
            if (at == lines.size()) return false;
            line = lines[at++];
            return true;
          },
          false};
}

TEST_F(DataTest, NumbersAreReadWithRepeatCounts) {
  const std::pair<std::vector<std::string>, std::vector<int>> good[] = {{{"3*7 2"}, {7, 7, 7, 2}},
                                                                        {{"3*7 , 2"}, {7, 7, 7, 2}},
                                                                        {{"1", "-2 3,", "4"}, {1, -2, 3, 4}},
                                                                        {{"0*5 1 2 3 4"}, {1, 2, 3, 4}}};
  for (const auto& [lines, values] : good) EXPECT_EQ(ovini2(linesOf(lines), 4), values);
  EXPECT_EQ(ovinra(linesOf({"2*0.5 1e1 -3"}), 4), (std::vector<float>{0.5F, 0.5F, 10, -3}));
  // The last one doesn't write before or behind the values that were asked for.
  for (const char* line :
       {"1 2 3 4 5", "1,,2 3 4", "*5", "4*", "x*5", "1.5", "+1", "2147483648", "2000000000*7 2000000000*7"}) {
    EXPECT_THROW(ovini2(linesOf({line}), 4), Failure) << line;
  }
  EXPECT_THROW(ovini2(linesOf({std::string(501, '1')}), 1), Failure);
}

TEST_F(DataTest, TextArraysAreReadInAnyOrder) {
  const Section whole = sectionOf(Quantity::Coefficient, make);
  const char* const files[] = {
      "! values by goods\n4 2 ;\n1 5\n2 6 ! tools\n3 7\n4 8\n",
      "4 2 REAL col_order header \"ABCD\" longname \"a, b; c\" ;\n1 2\n 3 4\n5 6 7 8\n",
      "4 1 2\n real spreadsheet ;\n1, 5,\n2,6\n3 7\n4,8,\n"};
  for (const char* text : files) {
    write("data.txt", text);
    TextFile file;
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
    EXPECT_EQ(readTextArray(file, 'r', whole).reals, eight) << text;
  }
  const char* const bad[] = {"",
                             "4 2",
                             "2 4 ;\n",
                             "1 2 3 integer ;",
                             "4 2 rea ;",
                             "real 4 ;",
                             "header \"\" 4 2 ;",
                             "4 2 ;\n1 2\n",
                             "4 2 integer ;\n1 2 3 4 5 6 7 8",
                             "1 1 1 1 1 1 1 1 ;"};
  for (const char* text : bad) {
    write("data.txt", text);
    TextFile file;
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
    EXPECT_THROW(readTextArray(file, 'r', whole), Failure) << text;
  }
  // Sizes whose product no array can have.
  write("data.txt", "2147483647 2147483647 2147483647 2147483647 ;\n1\n");
  TextFile file;
  ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
  EXPECT_THROW(readTextArray(file, 'r'), Failure);
}

TEST_F(DataTest, TextArraysComeBackAsTheyWereWritten) {
  const std::vector<float> values{0, -1.5F, 1e-20F, 3.25e30F, 12345.678F, 0.1F, -7, 1e8F};
  const std::vector<int> numbers{-2147483647, 0, 7, 2147483647};
  const Section whole = sectionOf(Quantity::Coefficient, make),
                vector = sectionOf(Quantity::Coefficient, counted);
  const Section part = sectionOf(Quantity::Coefficient, make, {}, {0, 2});
  for (const char* order : {"row", "col", "sso"}) {
    TextFile file;
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Create));
    const TextOutput out(file);
    const TextStyle style{.order = order, .header = "ABCD", .longName = "a \"quoted\" name!"};
    kghwct(out, "MAKE", whole, ",", "make matrix");
    rwr7tx(out, "MAKE", whole, values, style);
    rwi2tx(out, "COUNT", vector, numbers, style);
    rwr7tx(out, "MAKE", part, {1, 2, 3, 4}, style);
    file.close();
    ASSERT_TRUE(file.open("data.txt", TextFile::Mode::Read));
    const TextArray back = readTextArray(file, 'r', whole);
    for (std::size_t i = 0; i < values.size(); ++i)
      EXPECT_NEAR(back.reals[i], values[i], std::abs(values[i]) * 1e-7) << order;
    EXPECT_EQ(back.longName, "a 'quoted' name!");
    EXPECT_EQ(readTextArray(file, 'i', vector).integers, numbers) << order;
    EXPECT_THAT(readTextArray(file, 'r', part).reals, ElementsAre(1, 2, 3, 4)) << order;
    EXPECT_FALSE(txhmdf(file)) << order;
  }
}

// ---- Data statements

constexpr int arrays = 1, text = 2, newArrays = 3, newText = 4;  // logical files

void addFile(const std::string& name, const std::string& type, char form, const std::string& actualName) {
  ++rxinc5::numfl;
  rxinc5::fllnam.push_back(name);
  rxinc5::fltyp.push_back(type);
  rxinc5::flfm.push_back(form);
  rxinc5::flstat.push_back('u');
  rxinc5::flanam.push_back("");
  rxinc5::fludst.push_back(type == "old" ? 'y' : 'n');
  rxinc5::afn.push_back({actualName});
}

class StatementTest : public DataTest {
 protected:
  StatementTest() {
    addFile("ARRAYS", "old", 'h', "data.har");
    addFile("TEXT", "old", 't', "data.txt");
    addFile("NEWARR", "new", 'h', "new.har");
    addFile("NEWTXT", "new", 't', "new.txt");
    rxinc1::numrd = 3;
    rxinc1::rdlnm.resize(3);
    rxinc1::rdtxor.resize(3);
    rxinc5::doig.assign(9, 'q');
    first.first = true;
    fill(eight);
    har::Writer out("data.har");
    writeArray(out, {.number = make,
                     .section = sectionOf(Quantity::Coefficient, make),
                     .header = "MAKE",
                     .longName = "as read"});
    out.integers("CNT", "", {4, 3, 2, 1});
    out.close();
    fill(std::vector<float>(8, 0));
  }

  static axs::DataStatement reading(int number, int file, const std::string& header) {
    axs::DataStatement s;
    s.item = 1;
    s.number = number;
    s.name = rxinc1::csnam(number);
    s.type = rxinc1::cstp(number);
    s.file = file;
    s.fileForm = rxinc5::flfm(file);
    s.header = header;
    s.read = number == make ? 1 : 2;
    s.updated = rxinc1::csiufm(number);
    return s;
  }
  static axs::DataStatement writing(int number, int file, const std::string& header) {
    axs::DataStatement s = reading(number, file, header);
    s.kind = "wr";
    s.item = 2;
    rxinc5::doig(2) = 'y';
    return s;
  }
  static std::vector<float> makeNow() { return kgcuvtv(Quantity::Coefficient, make); }

  Pass first;
};

TEST_F(StatementTest, TheSameDataComeFromTextAndHeaderArrayFiles) {
  write("data.txt", "4 2 row_order ;\n1 5\n2 6\n3 7\n4 8\n\n4 integer;\n4 3 2 1\n");
  for (int file : {arrays, text}) {
    fill(std::vector<float>(8, 0));
    kgscrs(first, reading(make, file, "MAKE"));
    kgscrs(first, reading(counted, file, "CNT"));
    EXPECT_EQ(makeNow(), eight);
    EXPECT_THAT(integerValues(counted), ElementsAre(4, 3, 2, 1));
  }
  EXPECT_EQ(rxinc1::rdlnm(1), "as read");
  // The next pass reads text files from their start.
  kgcdf();
  kgscrs(first, reading(make, text, ""));
  EXPECT_EQ(makeNow(), eight);
}

TEST_F(StatementTest, APartIsReadIntoItsPlace) {
  axs::DataStatement s = reading(make, text, "");
  s.form = 'S';
  s.over = {tradeable, src};
  s.elements = {0, 2};
  write("data.txt", "3 ;\n10 20 30\n");
  kgscrs(first, s);
  EXPECT_THAT(makeNow(), ElementsAre(0, 0, 0, 0, 10, 20, 0, 30));
}

TEST_F(StatementTest, LaterPassesFetchUpdatedValues) {
  const axs::DataStatement s = reading(make, arrays, "MAKE");
  kgscrs(first, s);
  const DataVersion start = currentData();
  ssaluc();
  std::ranges::fill_n(ssutp(make).reals(), 8, 7.0F);
  const Pass later;
  kgscrs(later, s);
  EXPECT_EQ(makeNow(), std::vector<float>(8, 7));
  saveData(start, "start.har");
  useData(loadData("start.har"));
  kgscrs(later, s);
  EXPECT_EQ(makeNow(), eight);
}

TEST_F(StatementTest, DataThatDoNotFitEndTheRun) {
  const std::vector<axs::DataStatement> bad{reading(make, arrays, "NONE"), reading(counted, arrays, "MAKE"),
                                            reading(make, arrays, "CNT"), reading(make, text, "")};
  for (const axs::DataStatement& s : bad) EXPECT_THROW(kgscrs(first, s), Failure) << s.name << s.header;
  axs::DataStatement optional = reading(make, arrays, "NONE");
  optional.onlyIfThere = 'y';
  kgscrs(first, optional);
  EXPECT_EQ(makeNow(), std::vector<float>(8, 0));
  // An element that has another name now.
  rxinc3::stel(2) = "steel";
  EXPECT_THROW(kgscrs(first, reading(make, arrays, "MAKE")), Failure);
  kgchel.elements = 'w';
  kgscrs(first, reading(make, arrays, "MAKE"));
  EXPECT_EQ(makeNow(), eight);
}

TEST_F(StatementTest, NewFilesAppearWhenTheyAreWhole) {
  fill(eight);
  axs::DataStatement part = writing(make, newArrays, "PART");
  part.form = 'c';
  part.elements = {0, 2};
  kgscrs(first, writing(make, newArrays, "MAKE"));
  kgscrs(first, part);
  axs::DataStatement set = writing(make, newArrays, "COM");
  set.type = 's';
  set.number = -com;
  kgscrs(first, set);
  axs::DataStatement inText = writing(make, newText, "");
  kgscrs(first, inText);
  EXPECT_FALSE(fs::exists("new.har"));
  EXPECT_FALSE(fs::exists("new.txt"));
  kgcdf();
  har::Reader file("new.har");
  EXPECT_EQ(file.reals("MAKE").values, eight);
  EXPECT_EQ(file.find("MAKE")->longName, "make matrix");
  EXPECT_THAT(file.reals("PART").values, ElementsAre(5, 6, 7, 8));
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
  displayFile.name = "out.dis";
  displayFile.layout.decimals = 2;
  displayFile.layout.width = 80;
  const std::vector<float> values{1, 2, 2, 2, 5, 6, 6, 6};
  kgdsp(Quantity::Coefficient, make, sectionOf(Quantity::Coefficient, make), values, "make matrix");
  kgdsp(Quantity::Coefficient, make, sectionOf(Quantity::Coefficient, make, {tradeable}, {0, 2}),
        std::vector<float>{5, 5, 5}, "");
  finishDisplayFile();
  EXPECT_THAT(contentOf("out.dis"), HasSubstr(R"(Display of (all of) 'MAKE(COM,SRC)'.
 This coefficient is of size 4x2.
make matrix


  COLUMN               1         2      ROW
  ROW                                   TOTALS
 No. Name           dom       imp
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

}  // namespace
