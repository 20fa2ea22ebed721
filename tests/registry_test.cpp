// The registry of a tiny model: what the translator writes, what the program finds, and how sets behave in a
// run.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <fstream>
#include <sstream>

#include "observed.h"
#include "registry/assertions.h"
#include "registry/auxiliary_files.h"
#include "registry/components.h"
#include "registry/model_description.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "registry/tables.h"
#include "support/failure.h"
#include "support/names.h"
#include "support/settings.h"
#include "tables.h"

using namespace language;
using testing::ElementsAre;

namespace {

// Shorthand for trees.
Argument at(int index) {
  // The index is a number into the list of indices of the statement or equation that holds the
  // argument, counted from 1.
  Argument argument;
  argument.index = index;
  return argument;
}
Expression value(Expression::Kind kind, int number, std::vector<Argument> arguments) {
  Expression e;
  e.kind = kind;
  e.number = number;
  e.arguments = std::move(arguments);
  return e;
}
Expression coefficient(int number, std::vector<Argument> arguments = {}) {
  return value(Expression::Kind::Coefficient, number, std::move(arguments));
}
// The constant is kept as text, so that "1.0" and "100" reach the file as they were written.
Expression constant(std::string text) {
  Expression e;
  e.text = std::move(text);
  return e;
}
// The index matters for a sum, where it names the one that runs; operators without a running index
// leave it at 0.
Expression apply(Expression::Kind kind, Expressions operands, int index = 0) {
  Expression e;
  e.kind = kind;
  e.index = index;
  e.operands = std::move(operands);
  return e;
}
// The item is the place of the statement in the model and appears in records such as "rd<5>"; the
// number tells which set, coefficient or other object it is about.
Statement statement(Statement::Kind kind, int item, int number) {
  Statement s;
  s.kind = kind;
  s.item = item;
  s.number = number;
  return s;
}

void listedSet(Model& m, std::string name, std::vector<std::string> elements) {
  declare(m.sets, std::move(name)).elements = std::move(elements);
  m.sets.back().size = static_cast<int>(m.sets.back().elements.size());
}

/// Two goods, industries from a file, MAKE(COM,IND) read and updated, SALES its sum over industries, and one
/// equation over industries with a coefficient summed over goods and a constant.
Model tinyModel() {
  Model m;
  m.name = "tiny";
  m.indexNames = {"c", "i"};
  listedSet(m, "COM", {"food", "tools"});
  SetDeclaration& industries = declare(m.sets, "IND");
  industries.source = SetDeclaration::Source::Read;
  // The elements of IND are not known yet, so 9 is a declared size; in the registry the set later
  // has no start among the element names, unlike COM and FARM.
  industries.size = 9;
  industries.place.file = 1;
  industries.place.header = "IND";
  listedSet(m, "FARM", {"food"});
  SubsetDeclaration& farm = m.subsets.emplace_back();
  // FARM is the third set and COM the first, so this makes FARM a subset of COM.
  farm.number = 1, farm.small = 3, farm.big = 1;
  declare(m.files, "MDATA");
  CoefficientDeclaration& make = declare(m.coefficients, "MAKE");
  make.label = "make matrix";
  make.sets = {1, 2};
  make.updated = true;
  declare(m.coefficients, "SALES").sets = {1};
  CoefficientDeclaration& mapped = declare(m.coefficients, "COM2IND");
  mapped.type = DataType::Whole;
  mapped.sets = {1};
  // The mapping has one whole number for each element of COM, which points to an element of IND.
  mapped.domain = 1, mapped.codomain = 2;
  declare(m.variables, "x").sets = {1, 2};
  declare(m.variables, "v").sets = {2};

  m.formulas.push_back(statement(Statement::Kind::Set, 1, 1));
  m.formulas.push_back(statement(Statement::Kind::Set, 2, 2));
  m.formulas.push_back(statement(Statement::Kind::Set, 3, 3));
  m.formulas.push_back(statement(Statement::Kind::Subset, 4, 1));
  Statement read = statement(Statement::Kind::Read, 5, 1);
  read.place.file = 1;
  read.place.header = "MAKE";
  m.formulas.push_back(read);
  Statement mapping = statement(Statement::Kind::MappingRead, 6, 3);
  mapping.place.file = 1;
  mapping.place.header = "CMAP";
  m.formulas.push_back(mapping);
  Statement sales = statement(Statement::Kind::Formula, 7, 2);  // SALES(c) = SUM(i,IND, MAKE(c,i)) / 100
  // The indices are numbered by this list: at(1) is c and at(2) is i in this statement.
  sales.indices = {{"c", 1}, {"i", 2}};
  sales.quantifiers = {{1, {}}};
  sales.target = {at(1)};
  sales.expression =
      apply(Expression::Kind::Divide,
            {apply(Expression::Kind::Sum, {coefficient(1, {at(1), at(2)})}, 2), constant("100")});
  m.formulas.push_back(sales);
  m.formulas.push_back(statement(Statement::Kind::Display, 8, 2));

  Equation& e = declare(m.equations, "E_v");
  // Here i comes first, the other way round than in the formula. The arguments at(2), at(1) below
  // therefore mean MAKE(c,i) and x(c,i), and the sum over index 2 is the one over goods.
  e.indices = {{"i", 2}, {"c", 1}};
  e.rows = {{1, {}}};
  // The list gets its full length before the two references into it are taken.
  e.submatrices.resize(2);
  Submatrix &x = e.submatrices[0], &v = e.submatrices[1];
  x.variable = 1;
  x.arguments = {at(2), at(1)};
  x.over = {{2, {}}};
  x.coefficient = coefficient(1, {at(2), at(1)});
  v.variable = 2;
  v.arguments = {at(1)};
  v.coefficient = apply(Expression::Kind::Negate, {constant("1.0")});

  // The item is 10 because 9 is left to no statement; the registry is expected to show None at
  // that place.
  Statement update = statement(Statement::Kind::Update, 10, 1);  // MAKE(c,i) = x(c,i) / 100 * MAKE(c,i)
  update.indices = {{"c", 1}, {"i", 2}};
  update.quantifiers = {{2, {}}, {1, {}}};
  update.target = {at(1), at(2)};
  update.expression = apply(Expression::Kind::Multiply,
                            {apply(Expression::Kind::Divide,
                                   {value(Expression::Kind::Variable, 1, {at(1), at(2)}), constant("100")}),
                             coefficient(1, {at(1), at(2)})});
  m.updates.push_back(update);
  Statement write = statement(Statement::Kind::Write, 5, 1);  // by the number of the read
  write.place.file = 1;
  write.place.header = "MAKE";
  write.updated = true;
  m.updates.push_back(write);
  return m;
}

// The creation text is what ties the files to each other and to a program; tests that vary it
// provoke refusals.
const translation::Origin origin{"at 10:00:00 on 31-DEC-2026", "tiny.kmd"};

class AuxiliaryFiles : public testing::Test {
 protected:
  const std::filesystem::path stem = "tiny";
};

/// Every record from the marker on as text: letters as they are, each whole number (recognised by a zero byte
/// at its end) in pointed brackets. Written from the layout of the file alone, without the code that reads
/// it.
std::vector<std::string> dump(const std::filesystem::path& path, std::string_view marker) {
  const std::string bytes = contentOf(path);
  std::vector<std::string> records;
  for (std::size_t at = 0; at < bytes.size();) {
    std::int32_t length = 0;
    std::memcpy(&length, bytes.data() + at, 4);
    const std::string record = bytes.substr(at + 4, static_cast<std::size_t>(length));
    at += static_cast<std::size_t>(length) + 8;
    // Records before the marker are dropped; once one has been kept, the rest follow whatever they
    // begin with.
    if (records.empty() && !record.starts_with(marker)) continue;
    std::string text = std::to_string(length) + ":";
    for (std::size_t i = 0; i < record.size(); ++i) {
      // A byte below the blank is taken as the start of a whole number. Only its first byte is
      // printed, so the numbers in the tiny model have to stay below 32; larger ones would look
      // like letters.
      if (record[i] >= ' ') {
        text += record[i];
      } else {
        text += "<" + std::to_string(record[i]) + ">";
        // Together with the step of the loop this passes over the four bytes of the number.
        i += 3;
      }
    }
    records.push_back(text);
  }
  return records;
}

}  // namespace

TEST_F(AuxiliaryFiles, HoldTheseStatementRecords) {
  translation::writeAuxiliaryFiles(tinyModel(), stem, origin);
  // Fields have fixed widths, so the expected texts are filled up from these blanks: a label takes
  // 80 characters, and the constant "1.0" with 37 blanks makes a field of 40.
  const std::string blanks(80, ' ');
  // The number before the colon is the record's length in bytes, where each bracket counts as 4.
  // The subset record thus has 4 blanks, three numbers, a letter, a number, 4 blanks, two names of
  // 12 and a letter: 4 + 12 + 1 + 4 + 4 + 24 + 1 = 50.
  EXPECT_THAT(
      dump(stem.string() + ".axs", "BCBC"),
      ElementsAre(
          "36:BCBC<1><2><3><4><5><6><7><8>",                                                  //
          "6:    st", "75:    <1>COM         <2>nff<0>    <0><0><0><0><0>       <0><0><0>n",  //
          "6:    st", "75:    <2>IND         <9>ner<1>IND <0><0><0><0><0>       <0><0><0>n",  //
          "6:    st", "75:    <3>FARM        <1>nff<0>    <0><0><0><0><0>       <0><0><0>n",  //
          "6:    ss", "50:    <1><3><1>e<0>    FARM        COM         n",                    //
          "10:    rd<5>",
          "162:    s<1><2><1><2><1><1>hMAKEMAKE<0>r<0>MAKE           <0>yrow,<1>y" +
              ("make matrix" + blanks).substr(0, 80) + "n<0>n",
          "10:    rd<6>",
          "158:    s<3><1><1><1><1>hCMAPCMAP<0>i<0>COM2IND        <0>yrow,<2>n" + blanks + "n<0>n",
          "88:    <1><18><18>OBFMOALLI1  S1  C2  I1  O:= XRSUI2  S2  C1  I1  I2  XESUO/  R100XEALOEFM",
          "10:    ds<8>",
          "158:    s<2><1><1><0><0>h        <0>r<0>SALES          <0>yrow,<0>n" + blanks + "n<0>n",  //
          "12:BEQS<1><2>",                                                                           //
          "6:    sf",
          "130:    +cf<0>" + blanks.substr(40) +
              "<1><1><2><2><1><0>x              <2><5><1><1><2><2><5><1><1><2>",
          "6:    sf",
          "102:    -cn<3>1.0" + blanks.substr(43) + "<1><0><1><2><0>v              <1><1><2><0>",  //
          "4:BBSL",                                                                                //
          "12:BUPD<10><5>",
          testing::StartsWith(
              "108:    <1><23><23>OBUDOALLI1  S1  OALLI2  S2  C1  I1  I2  O:= V1  I1  I2  O/  R100O*  "),
          "10:    wr<5>",
          "162:    s<1><2><1><2><1><1>hMAKEMAKE<0>r<0>MAKE           <1>yrow,<1>y" +
              ("make matrix" + blanks).substr(0, 80) + "n<0>n",
          "4:    "));
}

// A list that misses a coefficient would let the program skip its formula without a word.
TEST_F(AuxiliaryFiles, GiveTheProgramTheSameRegistry) {
  using List = std::vector<int>;
  translation::writeAuxiliaryFiles(tinyModel(), stem, origin);
  // The registry is shared by the whole test program. It is emptied so that what is found
  // afterwards comes from the files.
  axt::clear();
  settings.program = "<tiny 31-DEC-2026 (a Kelmar-generated program)>";
  EXPECT_EQ(loadAuxiliaryFiles(stem, origin.creation), "<tiny 31-DEC-2026> [tiny.kmd]");

  EXPECT_THAT(rxinc1::csnam.all(), ElementsAre("MAKE", "SALES", "COM2IND"));
  EXPECT_THAT(rxinc1::csstn.all(), ElementsAre(List{1, 2}, List{1}, List{1}));
  EXPECT_THAT(rxinc1::csnud.all(), ElementsAre(true, false, false));  // by the update
  // The second entry is 3 because the mapping is read into COM2IND, the third coefficient.
  EXPECT_THAT(rxinc1::rdcsn.all(), ElementsAre(1, 3));
  EXPECT_THAT(rxinc1::rdhd.all(), ElementsAre("MAKE", "CMAP"));
  // Unused places among the seven arguments are filled with 0.
  EXPECT_EQ(rxinc1::rdarg(1), (Extents{{1, 2, 0, 0, 0, 0, 0}}));

  using enum StatementKind;
  EXPECT_THAT(rxinc5::igtp.all(),
              ElementsAre(Set, Set, Set, Subset, Read, Read, Formula, Display, None, Update));
  const List none;
  // The entries go by item. The formula, item 7, lists its target SALES before MAKE, which it
  // uses, while the update, item 10, has an empty list here.
  EXPECT_THAT(rxinc5::csrig.all(),
              ElementsAre(none, none, none, none, List{1}, List{3}, List{2, 1}, List{2}, none, none));
  EXPECT_THAT(rxinc3::stel.all(), ElementsAre("food", "tools", "food"));
  // Element names of the sets stand one behind the other: COM starts at 1 and FARM at 3, whereas 0
  // marks IND, whose names are read later.
  EXPECT_THAT(rxinc5::elad.all(), ElementsAre(1, 0, 3));

  // The submatrix of x holds MAKE, that of v a constant.
  EXPECT_THAT(rxinc1::csmvc.all(), ElementsAre(List{1}, none));
  // The update uses coefficient 1 and variable 1, and the sign keeps the two apart in one list.
  EXPECT_THAT(rxinc1::udcvi.all(), ElementsAre(List{1, -1}));
  EXPECT_THAT(rxinc1::eqstn.all(), ElementsAre(List{2}));
  EXPECT_TRUE(rxinc1::pgdsim());

  EXPECT_EQ(axs::dataStatement(5).header, "MAKE");
  EXPECT_EQ(axs::subsetStatement(4).bigName, "COM");
  EXPECT_EQ(axs::submatrix(2).constant, "1.0");
  EXPECT_THAT(axs::submatrix(1).furtherSets, ElementsAre(1));
  // This agrees with the count of 23 in the update's record in the test above.
  EXPECT_EQ(axs::words(axs::Stage::Updates, 10).size(), 23U);
  // An assertion that stops the test is needed, since the next line uses the first entry.
  ASSERT_EQ(axs::updateWrites().size(), 1U);
  EXPECT_TRUE(axs::updateWrites()[0].updateMode);
}

TEST_F(AuxiliaryFiles, MustBelongToTheProgram) {
  // Gives the code of the failure, or an empty text if the files are accepted, which none of the
  // expectations below allows.
  const auto refusal = [this](std::string_view programCreation) -> std::string {
    try {
      loadAuxiliaryFiles(stem, programCreation);
    } catch (const Failure& failure) {
      return failure.code();
    }
    return "";
  };
  // This has to come before anything is written, in a directory that holds no files of this name.
  EXPECT_EQ(refusal(origin.creation), "E-Unable to open Auxiliary Statement file");
  translation::writeAuxiliaryFiles(tinyModel(), stem, origin);
  EXPECT_EQ(refusal("at 09:00:00 on 31-DEC-2026"), "E-PG date problem");
  // The table file of 10:00 is set aside and put back beside a statement file of 11:00. The
  // program's time then agrees with the tables but not with the statements, which leads to a
  // different refusal than the one before.
  std::filesystem::copy(stem.string() + ".axt", "first");
  translation::writeAuxiliaryFiles(tinyModel(), stem, {"at 11:00:00 on 31-DEC-2026", "tiny.kmd"});
  std::filesystem::rename("first", stem.string() + ".axt");
  EXPECT_EQ(refusal(origin.creation), "E-AX date problem");

  std::fstream file(stem.string() + ".axs", std::ios::in | std::ios::out | std::ios::binary);
  file.seekp(12 + 8).put(61);  // behind the marker, the frame and the tag: the version
  // Closing brings the changed byte to the file before it is loaded. The times still disagree, so
  // the expected code also shows that the version is judged before the date.
  file.close();
  EXPECT_EQ(refusal(origin.creation), "E-Incompatible Auxiliary files");
}

/// Sets REG {north, south, west} and YEAR without names, and a variable over both.
class Components : public testing::Test {
 protected:
  void SetUp() override {
    using namespace rxinc5;
    stnm.all() = {"REG", "YEAR"};
    // One letter for each set: REG has element names, YEAR does not. Accordingly REG starts at 1
    // among the names and YEAR has 0.
    stelst.all() = {'k', 'u'};
    ssz.all() = {3, 4};
    elad.all() = {1, 0};
    rxinc3::stel.all() = {"north", "south", "west"};
    rxinc1::vcnam.all() = {"x"};
    rxinc1::vcstn.all() = {{1, 2}};
  }
};

TEST_F(Components, GoByNumberPositionsAndName) {
  const std::vector<int> sizes{3, 4};
  EXPECT_THAT(ovcnta(1, sizes), ElementsAre(1, 1));
  // The first position runs fastest: after the three components (1,1), (2,1) and (3,1), number 4
  // is (1,2). There are 3 * 4 = 12 in all, so 13 is refused.
  EXPECT_THAT(ovcnta(4, sizes), ElementsAre(1, 2));
  EXPECT_THAT(ovcnta(12, sizes), ElementsAre(3, 4));
  EXPECT_THROW(ovcnta(13, sizes), Failure);
  // Component 6 is 5 when counted from 0: 5 modulo 3 is 2, hence the third element west, and 5 / 3
  // is 1, hence the second year. A set without names shows the bare position.
  EXPECT_EQ(kgcvac(VariableNo{1}, 6), "x(west,2)");
  EXPECT_EQ(kgcvac(VariableNo{1}, 6, ", ", true), "x(\"west\", 2)");
  // Component 0 stands for the variable as a whole and shows its sets.
  EXPECT_EQ(kgcvac(VariableNo{1}, 0), "x(REG,YEAR)");
  // Neither capitals nor trailing blanks matter when an element is looked up.
  EXPECT_EQ(rxinc5::elementPosition(1, "South "), 2);
}

TEST_F(Components, AreNoMoreThanTheLargestInteger) {
  // The square of 46340 still fits below 2147483647, while 65536 * 32768 is 2147483648, one more
  // than the largest integer.
  rxinc5::ssz.all() = {46340, 46340};
  EXPECT_EQ(kgcvsiz(VariableNo{1}), 2147395600);
  rxinc5::ssz.all() = {65536, 32768};
  EXPECT_THROW(kgcvsiz(VariableNo{1}), Failure);
}

TEST(TableFile, RefusesLettersThatNobodyKnows) {
  const std::filesystem::path path = "letters.axt";
  for (const std::string letter : {"b", "x", " "}) {
    har::Writer out(path);
    out.texts("VCNM", "", {"p", "q"}, 15);
    out.texts("VCST", "", {"c", letter}, 1);
    out.close();
    rxinc1::vcnam.resize(2);
    har::Reader in(path);
    // Reading throws for the letter "b" too, as the file ends after these two headers. The
    // exception therefore proves nothing by itself, and the message has to show whether the letter
    // was the reason.
    const std::string told = shownBy([&] { EXPECT_THROW(kgrxt2(in), std::exception); });
    const bool refused =
        told.find("Header 'VCST' of the Auxiliary Table file has the unknown") != std::string::npos;
    EXPECT_EQ(refused, letter != "b") << told;
  }
}

// Between two ordinary sets stands one that only reports use: files without it number the others anew.
TEST_F(AuxiliaryFiles, TellResultFilesOfTheModel) {
  Model m;
  listedSet(m, "COM", {"food", "tools"});
  listedSet(m, "TABLE", {"before", "after"});
  m.sets.back().postSimulation = true;
  listedSet(m, "MADE", {"tools"});
  SubsetDeclaration& made = m.subsets.emplace_back();
  made.number = 1, made.small = 3, made.big = 1;
  declare(m.variables, "x").sets = {3, 1};
  declare(m.variables, "y").status = Status::Backsolved;
  Equation& e = declare(m.equations, "E_x");
  e.indices = {{"c", 1}};
  e.rows = {{1, {}}};
  translation::writeAuxiliaryFiles(m, stem, origin);
  loadAuxiliaryFiles(stem, origin.creation);
  // Sizes and the subset's mapping are set by hand: the single element of MADE, tools, is the
  // second element of COM.
  rxinc5::ssz.all() = {2, 2, 1};
  rxinc5::ssmpst(1) = 1;
  rxinc6::ssmp.all() = {2};

  for (const har::Layout layout : {har::Layout::HeaderArray, har::Layout::Bare}) {
    har::Writer out("result", layout);
    // The file states its own layout in two letters, so it must be written before the parts of the
    // description.
    out.texts("XXWT", "", {layout == har::Layout::Bare ? "4b" : "ha"}, 2);
    const ModelDescription described = describeModel(DescribedVariables::Solved, false);
    for (Part part :
         {Part::Sets, Part::Elements, Part::Subsets, Part::Variables, Part::Arguments, Part::Equations}) {
      write(out, described, part);
    }
    out.close();
    har::Reader in("result");
    // The long name is checked in the one layout only; the contents below must be the same in
    // both.
    if (layout == har::Layout::HeaderArray) {
      EXPECT_EQ(in.find("VARS")->longName, "Names of the variables (condensed+backsolved)");
    }
    const ModelDescription found = readModelDescription(in);
    // TABLE drops out and MADE moves from number 3 to 2. The later lists have to follow: its
    // elements start at 3, behind the two of COM, and the arguments of x become 2 and 1.
    EXPECT_THAT(found.setNames, ElementsAre("COM", "MADE"));
    EXPECT_THAT(found.elements, ElementsAre("food", "tools", "tools"));
    EXPECT_THAT(found.elementStarts, ElementsAre(1, 3));
    EXPECT_THAT(found.smallSets, ElementsAre(2));
    EXPECT_THAT(found.maps, ElementsAre(2));
    EXPECT_THAT(found.variables, ElementsAre("x", "y"));
    // x has 1 * 2 components, over MADE and COM; y has no arguments and counts as one.
    EXPECT_THAT(found.components, ElementsAre(2, 1));
    EXPECT_THAT(found.argumentSets, ElementsAre(2, 1));
    EXPECT_THAT(found.equationSizes, ElementsAre(2));
    EXPECT_THAT(found.variableStatus, ElementsAre());  // not on this file
  }
}

// Components stand in rising order. Another one is warned of, a repeated one useless.
TEST(Selection, TakesListsInAnOddOrder) {
  rxinc1::vcnam.resize(2);
  rxinc1::ncp.all() = {2, 4};
  // The second list holds the counts chosen, 2 and 3. Variable 1 has just 2 components, so it is
  // complete and needs no numbers; 1, 4, 2 all belong to variable 2 and come out sorted.
  const Selection odd = Selection::from({1, 2}, {{2, 3}, {1, 4, 2}}, "old.en4");
  EXPECT_THAT(odd.chosen(1), ElementsAre(1, 2));
  EXPECT_THAT(odd.chosen(2), ElementsAre(1, 2, 4));
  // Two of the four components of variable 2 are announced. The cases are a repeated number, one
  // beyond the fourth, one number too many and one too few.
  for (const auto& [components, code] : {std::pair{std::vector{3, 3}, "E-addition check failed"},
                                         {{3, 5}, "E-Count mismatch"},
                                         {{1, 2, 3}, "E-Count mismatch"},
                                         {{1}, "E-Count mismatch"}}) {
    EXPECT_EQ(failureOf([&] { Selection::from({1, 2}, {{0, 2}, components}, "old.en4"); }), code);
  }
}

TEST(Assertions, AreShownUpToALimitWhereTheyFail) {
  const auto fail25 = [] {
    // The count of failing positions starts anew for each assertion; without this the limit of 20
    // would span several of them.
    kgbas1::numassfailpos = 0;
    for (int i = 1; i <= 25; ++i) kgasf1("adds up", 1, [i] { return std::to_string(i); });
    kgasf2("adds up", {CoefficientNo{1}, VariableNo{1}});
  };
  rxinc1::csnam.all() = {"SALES"};
  rxinc1::vcnam.all() = {"p"};
  kgbas1::assertfailfilename = "failed.har";
  std::vector<std::string> written;
  // Replaces the writing of values by a list of what would be written, so that headers and long
  // names can be checked without a file.
  kgbas1::writevalues = [&](Named, const std::string& header, const std::string& longName) {
    written.push_back(header + std::string(withoutTrailingBlanks(longName)));
  };
  std::string code;
  // The failure is caught inside the captured work, so the messages printed before it are still
  // returned.
  std::string shown = shownBy([&] { code = failureOf(fail25); });
  EXPECT_EQ(code, "E-Assertion does not hold");
  EXPECT_EQ(countOf("when quantifier is ", shown), 20);
  EXPECT_THAT(shown, testing::HasSubstr("[Suppressed another 5 positions where assertion failed.]"));
  EXPECT_THAT(shown,
              testing::HasSubstr("values to headers \"0001\" to \"0002\"\n   of file \"failed.har\".]"));
  EXPECT_THAT(written, ElementsAre("0001Values of SALES in assertion adds up",
                                   "0002Values of p in assertion adds up"));

  // As a warning the assertion no longer ends the run, which lets fail25 be called repeatedly.
  kgbas1::doasch = Severity::Warn;
  shown = shownBy([&] {
    for (int i = 0; i < 6; ++i) fail25();
  });
  // Six assertions fail, but positions are listed for five: 5 * 20 = 100 lines and five notes on
  // the positions left out. The line of the assertion is still told all six times.
  EXPECT_EQ(countOf("when quantifier is ", shown), 5 * 20);
  EXPECT_EQ(countOf("Suppressed", shown), 5);
  EXPECT_EQ(countOf("This Assertion is at line", shown), 6);
}
