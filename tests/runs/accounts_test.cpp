// After the tariff cut of the sample, the country's accounts must balance as they did before.

#include <optional>

#include "economy_run.h"

namespace {

// Arguments count from 1 as in the extents, so by(good, ...) keeps the first argument and adds up
// over the others.
constexpr int good = 1, source = 2;  // arguments of flows of goods
// Compared with a position plus one, because elements count from 1 here while positions start at
// 0.
constexpr int domestic = 1;

/// Adds up the updated data, whose arrays have their first argument fastest.
class Accounts {
 public:
  using Totals = std::vector<double>;  ///< by the element of one argument

  explicit Accounts(const std::string& file) : file_(file) {}

  // Sums the values of the headers over every argument but the given one. With fromSource, values
  // whose second argument is another element are left out, so each header must then have a source
  // as its second argument.
  Totals by(int argument, const std::vector<std::string>& headers, std::optional<int> fromSource = {}) {
    Totals totals;
    for (const std::string& header : headers) {
      const har::Reals array = file_.reals(header);
      // The first header makes the zeros. For later ones of the same size this changes nothing and
      // the sums go on; a smaller size would cut totals off.
      totals.resize(array.sizes(argument));
      for (std::size_t i = 0; i < array.values.size(); ++i) {
        if (fromSource && position(array.sizes, source, i) + 1 != *fromSource) continue;
        totals[position(array.sizes, argument, i)] += array.values[i];
      }
    }
    return totals;
  }
  std::vector<std::string> names(const std::string& header) { return file_.texts(header); }

 private:
  // Finds the place, from 0, that a value has along one argument by dividing away the faster
  // arguments. With sizes 3, 2 and 4, value 17 gives 17 / 3 = 5 and 5 % 2 = 1 for argument 2, and
  // 5 / 2 = 2 for argument 3.
  static int position(const Extents& sizes, int argument, std::size_t value) {
    auto rest = static_cast<int>(value);
    for (int k = 1; k < argument; ++k) rest /= sizes(k);
    return rest % sizes(argument);
  }

  har::Reader file_;
};

// The copy in a collects the sum. A shorter b makes at() throw, while further elements of a longer
// b would be ignored.
Accounts::Totals operator+(Accounts::Totals a, const Accounts::Totals& b) {
  for (std::size_t i = 0; i < a.size(); ++i) a[i] += b.at(i);
  return a;
}

// The tolerance is relative to b: 2000 may be missed by 0.02, and a zero must be met exactly.
void expectEqual(const Accounts::Totals& a, const Accounts::Totals& b, const char* what) {
  // Ends this function on unequal sizes, before the loop could read past the end of b.
  ASSERT_EQ(a.size(), b.size()) << what;
  for (std::size_t i = 0; i < a.size(); ++i)
    EXPECT_NEAR(a[i], b[i], 1e-5 * std::abs(b[i])) << what << " " << i + 1;
}

class TariffCut : public EconomyRun {
 protected:
  // The fixture is built anew for each test, so each has its own simulation. The added instruction
  // asks for the UDC file, which ChangesIncomeAndSpendingEqually reads as the state after the
  // shock.
  TariffCut() {
    makeEconomy();
    simulate(PROGRAM, contentOf(SAMPLE) + "UDC file = yes ;\n");
  }
};

TEST_F(TariffCut, LeavesAccountsThatBalance) {
  Accounts data("run-after.har");
  // Industry is the third argument of the first three headers, the first of the next five and the
  // second of MAKE, hence the different numbers.
  const Accounts::Totals cost =
      data.by(3, {"V1BS", "V1MR", "V1TX"}) + data.by(1, {"V1LB", "V1CP", "V1LN", "V1PT", "V1OC"});
  expectEqual(cost, data.by(2, {"MAKE"}), "cost and sales of industry");

  // Sales of domestic output leave out the other sources. V4BS is added without that filter.
  Accounts::Totals sales =
      data.by(good, {"V1BS", "V2BS", "V3BS", "V5BS", "V6BS"}, domestic) + data.by(good, {"V4BS"});
  const Accounts::Totals margins =
      data.by(4, {"V1MR", "V2MR"}) + data.by(3, {"V3MR", "V5MR"}) + data.by(2, {"V4MR"});
  const std::vector<std::string> goods = data.names("COM"), traders = data.names("MAR");
  // Margins are in the order of MAR and sales in that of COM, so they are matched by name. Every
  // name in MAR must be in COM too, since the result of the search is used as an index unchecked.
  for (std::size_t m = 0; m < traders.size(); ++m) {
    sales[std::ranges::find(goods, traders[m]) - goods.begin()] += margins[m];
  }
  expectEqual(sales, data.by(good, {"MAKE"}), "sales and output of good");

  expectEqual(data.by(good, {"V3BS", "V3MR", "V3TX"}), data.by(good, {"V3PH"}),
              "spending of households on good");
  expectEqual(data.by(1, {"V1LB"}), data.by(1, {"LINC"}), "wages paid and earned in industry");
  expectEqual(data.by(1, {"V1CP"}), data.by(2, {"HOGS"}) + data.by(1, {"GOGS", "ENGS"}),
              "surplus of industry");
}

TEST_F(TariffCut, ChangesIncomeAndSpendingEqually) {
  SolutionReader solution("run.sl4");
  har::Reader before("run.slc"), after("run.udc");
  // Looks a header up by the coefficient it holds, not by its own name, and throws if there is
  // none.
  const auto value = [](har::Reader& file, const std::string& coefficient) {
    for (const har::Header& header : file.headers()) {
      if (header.coefficient == coefficient) return file.reals(header.name).values;
    }
    throw std::out_of_range(coefficient);
  };
  // The percentage change of the first value: 200 before and 210 after give 5. The cast makes the
  // division one of doubles, so that a small change isn't lost in the rounding of a float.
  const auto change = [&](const std::string& coefficient) {
    return 100 * (static_cast<double>(value(after, coefficient)[0]) / value(before, coefficient)[0] - 1);
  };
  const double gdp = value(after, "V0GDPEXP")[0];
  EXPECT_NEAR(value(after, "V0GDPINC")[0], gdp, 1e-6 * gdp);
  EXPECT_THAT(value(after, "VMSAMCHECK"),
              testing::Each(testing::FloatNear(0, static_cast<float>(1e-6 * gdp))));
  // Income is held against the change of expenditure too, so the two variables must agree with
  // each other as well as with the data.
  for (const auto& [variable, expected] : {std::pair{"w0gdpexp", change("V0GDPEXP")},
                                           {"w0gdpinc", change("V0GDPEXP")},
                                           {"w0gdpdif", 0},
                                           {"x0gdpdif", 0},
                                           {"delSAMCHECK", 0}}) {
    EXPECT_NEAR(solution.changes(variable)[0], expected, 1e-4) << variable;
  }
}

TEST_F(TariffCut, HasTheEffectsThatEconomistsExpect) {
  SolutionReader solution("run.sl4");
  const std::vector<std::string> goods = har::Reader("basedata.har").texts("COM");
  // Results by good are in the order of COM, so this index serves x0imp, p0imp and x0com alike.
  const auto clothing = static_cast<std::size_t>(std::ranges::find(goods, "clothing") - goods.begin());
  for (const char* rises : {"x0gdpexp", "x3tot", "x4tot", "x0imp_c", "employ_i"}) {
    EXPECT_GT(solution.changes(rises)[0], 0.1) << rises;
  }
  for (const char* falls : {"p3tot", "p0gdpexp", "delV0tar_c"}) {
    EXPECT_LT(solution.changes(falls)[0], -0.1) << falls;
  }
  EXPECT_GT(solution.changes("x0imp")[clothing], 5);
  EXPECT_LT(solution.changes("p0imp")[clothing], -5);
  EXPECT_LT(solution.changes("x0com")[clothing], 0);
}

TEST_F(TariffCut, IsToldBySectorsThatTheDataName) {
  const std::size_t machines = 5;
  // Adds a group at the end of both lists of names and moves the sixth sector into it in the
  // mapping. The group has no other member, so its result must equal that sector's own.
  const auto addSector = [](const std::string& header, std::vector<std::string>& names) {
    if (header == "IN04" || header == "CO04") names.emplace_back("machinery");
    if (header == "M004") names[machines] = "machinery";
  };
  // Makes sure that index 5 still means machines before the mapping is changed there.
  ASSERT_EQ(har::Reader("basedata.har").texts("IND")[machines], "machines");
  rewrite(
      "groups.har", [](const auto&, const auto&) {}, addSector);
  // The fixture's simulation ran with the former groups, so the program has to run again to read
  // the rewritten file.
  SolutionReader solution = simulate(PROGRAM, contentOf(SAMPLE));
  const std::vector<float> sectors = solution.changes("x1tot_04");
  ASSERT_EQ(sectors.size(), 5U);
  EXPECT_FLOAT_EQ(sectors[4], solution.changes("x1tot")[machines]);
}

}  // namespace
