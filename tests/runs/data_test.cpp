// The form of the data files makes no difference.

#include "market_test.h"

namespace {

// Two programs read the same numbers in different forms and write their coefficients to CVL files,
// which must then agree value by value.
TEST_F(MarketTest, TakesTheSameValuesFromTextAndHeaderArrayFiles) {
  std::string columns;
  // The text file has no names, so this order must be the order in which STALL reads its arrays.
  for (const auto member : {&Good::price, &Good::sold, &Good::slope, &Good::elasticity, &Good::stock}) {
    // The count is fixed, so the fixture must have exactly two goods.
    columns += "2 real ;\n";
    // std::to_string() writes six decimals. A good with a finer value, such as 0.0000001, would
    // reach the text file as 0 and the comparison would fail.
    for (const Good& good : goods) columns += std::to_string(good.*member) + " ";
    columns += "\n";
  }
  write("market.txt", columns);
  const std::string values = "simulation = no ;\nCVL file = yes ;\n";
  for (const auto& [program, name, data] :
       {std::tuple{MARKET, "arrays", "market.har"}, {STALL, "text", "market.txt"}}) {
    const Ending ending = run(program, name, values + "file DATA = " + data + " ;\n");
    EXPECT_EQ(ending.status, 0) << ending.told;
  }
  har::Reader arrays("arrays.cvl"), text("text.cvl");
  int compared = 0;
  for (const har::Header& header : arrays.headers()) {
    if (header.coefficient.empty()) continue;
    // The lookup goes by header name, so both programs must write a coefficient under the same
    // header. The values must be equal, not just close.
    EXPECT_EQ(text.reals(header.name).values, arrays.reals(header.name).values) << header.coefficient;
    ++compared;
  }
  // Without this count, a file in which no header has a coefficient would pass.
  EXPECT_EQ(compared, 10);
  EXPECT_THAT(text.reals("0006").values, testing::ElementsAre(100, 100));  // wanted at a price of 0
  EXPECT_THAT(text.reals("0010").values, testing::ElementsAre(0.25, 0.5, 0.75, 1));
}

TEST_F(MarketTest, TellsWhichValueIsNoNumber) {
  // A copy is spoilt, so the fixture's own goods stay as they are.
  std::vector<Good> spoilt = goods;
  spoilt[1].stock = std::nan("");
  writeMarket("market.har", spoilt);
  const Ending ending = run(MARKET, "run", "simulation = no ;\nfile DATA = market.har ;\n");
  EXPECT_EQ(ending.status, 1);
  EXPECT_THAT(ending.told, testing::ContainsRegex("STOCK\\(bread\\)\n.*isn't a number"));
}

TEST_F(MarketTest, TellsWhereATextFileLacksANumber) {
  for (const auto& [values, line] : {std::pair("1 two\n", 2), {"1\n", 3}}) {
    write("market.txt", std::string("2 real ;\n") + values);
    const Ending ending = run(STALL, "text", "simulation = no ;\nfile DATA = market.txt ;\n");
    EXPECT_EQ(ending.status, 1);
    EXPECT_THAT(ending.told,
                testing::HasSubstr("This is line " + std::to_string(line) + " of file 'market.txt'."));
    EXPECT_THAT(ending.told, testing::HasSubstr("(E-Stop because of RWR7TX error)"));
  }
}

}  // namespace
