// Sets, subsets and set mappings of a model while it runs.

#include "dataio/sets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>

#include "harfile/header_array.h"
#include "registry/auxiliary_files.h"
#include "registry/elements.h"
#include "registry/kgbas1.h"
#include "registry/rxinc5.h"
#include "registry/set_expression.h"
#include "registry/subsets.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "tables.h"

using language::SetDeclaration;
using language::Statement;
using testing::ElementsAre;

namespace {

Array<float, 1> output;
Array<int, 1> homes;
const StorageRow rows[] = {{1, "OUTPUT", false, 1, {{1, 0}}, output}, {2, "HOME", false, 1, {{1, 0}}, homes}};

/// Goods {wheat, Rice, tools}, regions from a file, and sets of every other origin.
class SetsOfARun : public testing::Test {
 protected:
  using Source = SetDeclaration::Source;

  SetDeclaration& made(std::string name, Source source, int setA = 0, int setB = 0) {
    SetDeclaration& set = declare(model.sets, std::move(name));
    set.source = source;
    set.setA = setA;
    set.setB = setB;
    return set;
  }

  void listed(std::string name, std::vector<std::string> elements) {
    made(std::move(name), Source::Listed).elements = std::move(elements);
  }
  void add(Statement::Kind kind, int item, int number) {
    Statement& added = model.formulas.emplace_back();
    added.kind = kind;
    added.item = item;
    added.number = number;
  }

  void SetUp() override {
    model.name = "sets";
    listed("COM", {"wheat", "Rice", "tools"});
    SetDeclaration& regions = made("REG", Source::Read);
    regions.place.file = 1;
    regions.place.header = "REG";
    listed("FOOD", {"RICE", "wheat"});
    made("REST", Source::Expression).terms = {1, -6, 3};
    made("LARGE", Source::Condition, 1).subset = 2;
    made("PAIR", Source::Product, 2, 1);
    SetDeclaration& ranked = made("RANKED", Source::Ranked, 1);
    ranked.rankedBy = 1;
    ranked.postSimulation = true;
    for (int small : {3, 5}) {
      language::SubsetDeclaration& subset = model.subsets.emplace_back();
      subset.number = static_cast<int>(model.subsets.size());
      subset.small = small;
      subset.big = 1;
    }
    declare(model.files, "MDATA");
    declare(model.coefficients, "OUTPUT").sets = {1};
    language::CoefficientDeclaration& home = declare(model.coefficients, "HOME");
    home.type = DataType::Whole;
    home.sets = {1};
    home.domain = 1, home.codomain = 2;
    for (int s = 1; s <= 7; ++s) add(Statement::Kind::Set, s, s);
    for (int s = 1; s <= 2; ++s) add(Statement::Kind::Subset, 7 + s, s);
    add(Statement::Kind::MappingRead, 10, 2);
    model.formulas.back().place.file = 1;
    model.formulas.back().place.header = "HOME";
  }

  /// Loads the model with these texts on its data file, and makes its arrays.
  void start(const std::vector<std::string>& regions, const std::vector<std::string>& homesOfGoods) {
    const std::string creation = "at 10:00:00 on 31-DEC-2026";
    translation::writeAuxiliaryFiles(model, "sets", {creation, "sets.kmd"});
    loadAuxiliaryFiles("sets", creation);
    har::Writer data("data.har");
    data.texts("REG", "", regions, 12);
    data.texts("HOME", "", homesOfGoods, 12);
    data.close();
    rxinc5::afn(1).original = "data.har";
    program.coefficients = rows;
    setModel(program);
    pass.kind = PassKind::Sets;
    kgst(pass, 1);
    ssal1c(1);
    ssal1c(2);
  }

  static std::vector<std::string> elements(int set) {
    const auto names = elementNames(set);
    return {names.begin(), names.end()};
  }

  language::Model model;
  Model program{};
  Pass pass;
};

}  // namespace

TEST_F(SetsOfARun, GetTheirElementsInAnyOrderOfStatements) {
  start({"north", "south"}, {"south", "NORTH", "south"});
  for (int set : {3, 4}) kgst(pass, set);
  const int map = reserveSubsetMap(2, 1);
  rxinc6::ssmp(map) = rxinc6::ssmp(map + 2) = 1;  // wheat and tools are large
  for (int item : {5, 2, 6, 8, 9}) item <= 7 ? kgst(pass, item) : kgniss(pass, item);

  EXPECT_THAT(elements(1), ElementsAre("wheat", "Rice", "tools"));
  EXPECT_THAT(elements(2), ElementsAre("north", "south"));
  EXPECT_THAT(elements(4), ElementsAre("tools"));
  EXPECT_THAT(elements(5), ElementsAre("wheat", "tools"));
  EXPECT_THAT(elements(6), ElementsAre("north_wheat", "south_wheat", "north_Rice", "south_Rice",
                                       "north_tools", "south_tools"));
  EXPECT_EQ(positionInBigSet(1, 1), 2);  // RICE in COM
  EXPECT_EQ(positionInBigSet(2, 2), 3);  // tools among the large ones

  // Sets of the reports wait for their own pass.
  kgst(pass, 7);
  EXPECT_EQ(rxinc5::ssz(7), -1);
  const float values[] = {2, 9, 5};
  std::ranges::copy(values, ssctp(1).reals());
  pass.kind = PassKind::ReportSets;
  kgst(pass, 7);
  EXPECT_THAT(elements(7), ElementsAre("Rice", "tools", "wheat"));
  EXPECT_THAT(elements(6).back(), "south_tools");
}

// Operators of one rank group from the left; the first form of a name stays.
TEST(SetExpressions, FollowTheOrderOfTheirTerms) {
  using namespace rxinc5;
  stnm.all() = {"A", "B", "C", "RESULT"};
  stelst.assign(4, 'k');
  rxinc3::stel.all() = {"a1", "X2", "x2", "b1", "b1"};
  ssz.all() = {2, 2, 1, -1};
  elad.all() = {1, 3, 5, 0};
  using enum setexpression::Term;
  const auto result = [](const std::vector<int>& terms) {
    kgbas1::setexparray.all() = {{}, {}, {}, terms};
    kgbas1::setsingletonarray.all() = {{}, {}, {}, {"extra"}};
    return kgstexp(4);
  };
  EXPECT_THAT(result({1, Union, 2}), ElementsAre("a1", "X2", "b1"));
  EXPECT_THAT(result({1, Intersect, 2}), ElementsAre("X2"));
  EXPECT_THAT(result({1, Union, 2, Intersect, 3}), ElementsAre("b1"));
  EXPECT_THAT(result({1, Union, Open, 2, Intersect, 3, Close}), ElementsAre("a1", "X2", "b1"));
  EXPECT_THAT(result({2, Without, 1, Plus, Single}), ElementsAre("b1", "extra"));
  EXPECT_THROW(result({1, Plus, 2}), Failure);
}

// A name has 12 characters: long ones are cut and tell their number instead.
TEST_F(SetsOfARun, ShortenTheNamesOfPairs) {
  model.sets[0].elements = {"north", "r2abcde"};
  model.sets[0].name = "REG";
  model.sets[2].elements = {"barley"};
  model.sets[5].setA = 1;
  model.sets[5].setB = 3;
  start({}, {});
  kgst(pass, 3);
  kgst(pass, 6);
  EXPECT_THAT(elements(6), ElementsAre("R1nort_F1bar", "R2abcd_F1bar"));
}

TEST_F(SetsOfARun, MapGoodsToRegionsByName) {
  start({"north", "south", "west"}, {"south", "NORTH", "south"});
  kgst(pass, 2);
  kgrmpe(pass, 10);
  EXPECT_THAT(std::vector<int>(ssctp(2).integers(), ssctp(2).integers() + 3), ElementsAre(2, 1, 2));
  kgchmr(pass, 2, false);
  EXPECT_EQ(failureOf([&] { kgchmr(pass, 2, true); }), "E-Mapping HOME         is not onto");
  ssctp(2).integers()[1] = 4;
  EXPECT_EQ(failureOf([&] { kgchmr(pass, 2, false); }), "E-Set mapping goes out of range");
}

TEST_F(SetsOfARun, RefuseAnElementThatIsNowhere) {
  model.sets[2].elements = {"rice", "bread"};
  start({"north", "so-uth"}, {"north", "east", "north"});
  EXPECT_EQ(failureOf([&] { kgst(pass, 2); }), "E-Illegal element name (Kelmar style)");
  kgbas1::kelmarelementstyle = false;
  kgst(pass, 2);
  EXPECT_EQ(failureOf([&] { kgrmpe(pass, 10); }), "E-Element not in codomain");
  kgst(pass, 3);
  EXPECT_EQ(failureOf([&] { kgniss(pass, 8); }), "E-Subset declaration not satisfied");
  EXPECT_EQ(failureOf([&] { kgst(pass, 4); }), "E-Error forming set complement");
}
