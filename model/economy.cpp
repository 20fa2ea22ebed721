// Makes up a country. Goods belong to classes (farming, mining, ... public services) that share their
// technology, their buyers and their trade; chance varies each good a little. Output follows from final
// demand through the input table, capital income is what remains of sales after all other costs, and incomes
// are handed out to household groups. So the accounts balance by construction.

#include "economy.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <deque>
#include <numeric>
#include <random>
#include <stdexcept>

#include "country_facts.h"

namespace {

// The second subscript of the tables by source: 0 for home goods, 1 for imports.
enum Source { Home, Import };

/// Splits a total over parts in proportion to their weights.
std::vector<double> shared(double total, std::vector<double> weights) {
  // The parts add up to the total: 10 shared by weights 1 and 3 gives 2.5 and 7.5. The weights
  // must not add up to 0, which would make every part useless.
  const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
  for (double& weight : weights) weight *= total / sum;
  return weights;
}

/// What is bought and made, at basic values; one entry a good.
struct Production {
  // Home goods and imports together; produce() splits them by source.
  std::vector<double> household, government, investment;  ///< budgets
  // Entry c + n * i, so that all the goods one industry buys lie side by side.
  std::vector<double> input;                              ///< per unit of output of industry i: good c
  std::vector<double> output;
};

/// What factors earn in a year.
struct FactorIncome {
  std::vector<double> ofGroups;  ///< wages and their part of the surplus
  // The surplus that enterprises get, and the rent of land. handOutIncomes() passes the land rent
  // and a part of the profits on to the groups.
  double profits = 0, land = 0;
};

// The constructor does all the work, in a fixed order: households, names and mappings, the plan of
// output, the flows of goods, factor income, household income, spending, the survey and the
// elasticities. The steps hand results on through economy.tables, by name, and through the vectors
// per household group, so none can move ahead of a step whose results it reads. Goods and
// industries share one numbering, the position in goods_; household groups are numbered as in
// people_.
class Country {
 public:
  explicit Country(const EconomySize& size);
  Economy economy;

 private:
  void nameSets();
  void mapSets();
  Production planProduction();
  void meetDemand(Production& plan) const;
  void produce(const Production& plan);
  void payFactors();
  void makeHouseholds();
  FactorIncome handOutFactorIncome();
  void handOutIncomes();
  void consume();
  void surveyHouseholds();
  double povertyLine(const std::vector<double>& income, const char* places, const char* areas) const;
  void setElasticities();

  // Makes the table anew with zeros, which sums built with += rely on. Callers hold several of
  // these references while they add more tables, so economy.tables has to leave its elements in
  // place as it grows.
  Table& table(const std::string& name, std::vector<int> sizes) {
    Table& t = economy.tables[name];
    std::size_t count = 1;
    for (int s : sizes) count *= s;
    t.values.assign(count, 0.0);
    t.sizes = std::move(sizes);
    return t;
  }
  /// Splits a total over the household groups by their people, each with the weight of its group.
  std::vector<double> shareOut(double total, auto weight) const {
    std::vector<double> weights(people_);
    for (std::size_t h = 0; h < weights.size(); ++h) weights[h] *= weight(h);
    return shared(total, std::move(weights));
  }
  Table& at(const char* name) { return economy.tables.at(name); }
  // A factor between .8 and 1 / .8, on average 1.025. Each call takes the next number from the one
  // generator, so an added, dropped or moved call changes everything drawn after it, even with the
  // same seed.
  double about(double value) { return value * std::uniform_real_distribution<double>(.8, 1.25)(chance_); }
  const ClassFacts& fact(int c) const { return facts[goods_[c].kind]; }

  EconomySize size_;
  std::mt19937 chance_;
  std::vector<Good> goods_;
  // The names in goods_ point into these strings. A deque leaves them in place when it grows; a
  // vector would move them and leave the pointers dangling.
  std::deque<std::string> numbered_;  // names of goods beyond those that are known
  std::vector<int> marginGoods_;      // trade and transport, by position
  int n_, occupations_, groups_, margins_;
  // Number of people; wealth relative to about 1; closeness to farm work, 1 in the country and .08
  // in town; people in one household.
  std::vector<double> people_, wealth_, rural_, persons_;  // per household group
  // Income after taxes and other payments, set by handOutIncomes() and used by consume().
  std::vector<double> disposable_;
};

Country::Country(const EconomySize& size)
    : size_(size),
      chance_(size.seed),
      n_(size.goods),
      occupations_(size.occupations),
      groups_(size.householdGroups) {
  // Nine goods reach past trade and transport, the fifth and sixth known ones, so marginGoods_ is
  // never empty and margins_ can be a divisor. Energy and business goods come only with the tenth
  // and eleventh.
  if (n_ < 9 || n_ > 600) throw std::invalid_argument("goods: 9 to 600");
  if (occupations_ < 2 || occupations_ > 10) throw std::invalid_argument("occupations: 2 to 10");
  // Twelve groups make one full round in makeHouseholds(); the survey's minimum below is the same,
  // so it too meets every region and kind of place.
  if (groups_ < 12 || groups_ > 50000) throw std::invalid_argument("household groups: 12 to 50000");
  if (size.surveyHouseholds < 12 || size.surveyHouseholds > groups_) {
    throw std::invalid_argument("survey households: 12 to the number of household groups");
  }
  for (int c = 0; c < n_; ++c) {
    // Sixty goods are known, so good 60 is "crops" of round 2 and is called "crops2". Names are
    // cut to 10 letters first; since 600 goods take 10 rounds, no numbered name is longer than 12.
    const int known = static_cast<int>(std::size(goodsKnown)), round = c / known + 1;
    Good good = goodsKnown[c % known];
    if (round > 1)
      good.name =
          numbered_.emplace_back(std::string(good.name).substr(0, 10) + std::to_string(round)).c_str();
    goods_.push_back(good);
  }
  // Puts goods of a class side by side, which payFactors() needs to find a neighbour, and keeps
  // the order of the list within a class. From here on positions must not change, since every
  // table is numbered by them.
  std::stable_sort(goods_.begin(), goods_.end(),
                   [](const Good& a, const Good& b) { return a.kind < b.kind; });
  for (int c = 0; c < n_; ++c) {
    const std::string name = goods_[c].name;
    // Only the plain names count, so "trade2" is an ordinary good and there are two margin goods,
    // trade before transport.
    if (name == "trade" || name == "transport") marginGoods_.push_back(c);
  }
  margins_ = static_cast<int>(marginGoods_.size());
  makeHouseholds();
  nameSets();
  mapSets();
  Production plan = planProduction();
  meetDemand(plan);
  produce(plan);
  payFactors();
  handOutIncomes();
  consume();
  surveyHouseholds();
  setElasticities();
}

constexpr const char* regions[] = {"north", "coast", "south"};

/// Household groups differ by region, town or country, and the income of their district; twelve make one
/// round. Every region and every kind of district has a group that lives in poverty.
void Country::makeHouseholds() {
  auto& names = economy.sets["HOU"];
  for (int h = 0; h < groups_; ++h) {
    // Region changes fastest, then town, then rich. Group 7 has region 1, town 0 and rich 1 in
    // round 0, and is called "cofarmtop1". mapSets() works out the same division from h and must
    // be changed along with it.
    const int region = h % 3, town = h / 3 % 2, rich = h / 6 % 2, round = h / 12;
    const std::string name = std::string(regions[region]).substr(0, 2) + (town ? "town" : "farm") +
                             (rich ? "top" : "low") + std::to_string(round + 1);
    // The parts before the number take 9 letters, so names fit up to round 999; group 11988,
    // counted from 0, is the first to be called by its number, "group11989".
    names.push_back(name.size() <= 12 ? name : "group" + std::to_string(h + 1));
    const int place = h % 12;
    // These four places cover all three regions and all four pairings of town or country with low
    // or high income. povertyLine() relies on a poor group in each of them.
    const bool needy = place == 0 || place == 4 || place == 8 || place == 9;
    people_.push_back(about(rich ? 0.6 : 1.2) * (town ? 0.9 : 1.0));
    wealth_.push_back(about(needy ? 0.45 : rich ? 2.2 : 1.1) * (town ? 1.1 : 1.0));
    rural_.push_back(town ? 0.08 : 1.0);
    persons_.push_back(std::round(about(needy ? 5.8 : 4.4) * 10) / 10);
  }
  // Until here these were only weights; now they are people, 12 million in all.
  people_ = shared(12e6, people_);
}

void Country::nameSets() {
  for (const Good& good : goods_) {
    economy.sets["COM"].push_back(good.name);
    economy.sets["IND"].push_back(good.name);
    economy.sets[good.kind == Farm ? "FARMIND" : "OTHIND"].push_back(good.name);
  }
  // In the order of marginGoods_, which is also the last subscript of the margin tables.
  for (int m : marginGoods_) economy.sets["MAR"].push_back(goods_[m].name);
  for (int o = 0; o < occupations_; ++o) economy.sets["OCC"].push_back(occupationsKnown[o].name);
  economy.sets["GEN"] = {"women", "men"};
  economy.sets["REG"] = economy.sets["NDEC"] = {regions[0], regions[1], regions[2]};
  economy.sets["URB"] = {"country", "town"};
  economy.sets["INC"] = {"low", "high"};
  economy.sets["URBIN"] = {"countrylow", "countryhigh", "townlow", "townhigh"};
  economy.sets["IND04"] = economy.sets["COM04"] = {"farming", "mining", "making", "services"};
  economy.sets["IND03"] = economy.sets["COM03"] = {"farming", "industry", "services"};
  economy.sets["IND02"] = {"farming", "other"};
  economy.sets["LINES"] = {"national", "food"};
  economy.sets["HOUATTR"] = {"size", "weight"};
  // The names in this set, SIND and EAKAP must match those that mapSets() writes letter for
  // letter, since surveyHouseholds() finds positions by comparing them.
  economy.sets["SCOM"] = {"foodstuffs", "goods", "services"};
  economy.sets["SIND"] = {"farming", "industry", "services"};
  economy.sets["EAKAP"] = {"farms", "firms"};
  const auto& groups = economy.sets["HOU"];
  // The survey takes the first groups, so a surveyed group has the same number in both sets.
  economy.sets["NHOU"].assign(groups.begin(), groups.begin() + size_.surveyHouseholds);
}

void Country::mapSets() {
  // Each mapping gets one entry a good, in the order of goods_, so an entry's position tells which
  // good it belongs to.
  for (const Good& good : goods_) {
    const ClassFacts& f = facts[good.kind];
    for (const char* kind : {"INDto", "COMto"}) {
      // "INDto" gives "INDtoIND04" and "INDtoIND03", and "COMto" likewise.
      const std::string to = kind, group = to.substr(0, 3);
      economy.mappings[to + group + "04"].push_back(f.four);
      economy.mappings[to + group + "03"].push_back(f.three);
    }
    economy.mappings["INDtoIND02"].push_back(good.kind == Farm ? "farming" : "other");
    const bool eaten = good.kind == Farm || good.kind == Food;
    // One side is made a string because two plain pointers would compare addresses instead of
    // letters.
    economy.mappings["COMtoSCOM"].push_back(eaten                                ? "foodstuffs"
                                            : f.three == std::string("services") ? "services"
                                                                                 : "goods");
    economy.mappings["INDtoSIND"].push_back(f.three);
    economy.mappings["INDtoEAKAP"].push_back(good.kind == Farm ? "farms" : "firms");
  }
  for (int h = 0; h < groups_; ++h) {
    // Twelve groups further on, the sum in the last term is greater by 12 + 4 + 1 = 17, so the
    // same kind of place changes between women and men from round to round.
    const bool town = h / 3 % 2, rich = h / 6 % 2, man = (h + h / 3 + h / 12) % 2;
    const std::string urban = std::string(town ? "town" : "country") + (rich ? "high" : "low");
    const auto note = [&](const char* mapping, const std::string& element) {
      economy.mappings[mapping].push_back(element);
    };
    note("HOU2GEN", man ? "men" : "women");
    note("HOU2REG", regions[h % 3]);
    note("HOU2URB", town ? "town" : "country");
    note("HOU2INC", rich ? "high" : "low");
    note("HOU2URBIN", urban);
    if (h < size_.surveyHouseholds) {
      note("NHOU2REG", regions[h % 3]);
      note("NHOU2URBIN", urban);
    }
  }
  // Works because NDEC holds the same names as REG.
  economy.mappings["NHOU2DEC"] = economy.mappings["NHOU2REG"];
}

Production Country::planProduction() {
  const std::size_t n = n_;
  std::vector<double> variation(n);
  std::array<double, Classes> ofClass{};
  // The sum of a class's variations divides each of them later, so a class keeps its weight
  // however many goods it has. Two farm goods with variations 1.2 and .8 split the household
  // weight 12 into 7.2 and 4.8.
  for (std::size_t c = 0; c < n; ++c) ofClass[goods_[c].kind] += variation[c] = about(1);
  const auto spread = [&](double ClassFacts::*weight, double total) {  // a budget over all goods
    std::vector<double> budget(n);
    for (std::size_t c = 0; c < n; ++c)
      budget[c] = facts[goods_[c].kind].*weight * variation[c] / ofClass[goods_[c].kind];
    return shared(total, budget);
  };
  // Budgets are in thousands, as the survey's conversion to single households needs: 6.1e6 for 12
  // million people is about 508 a head. The output of 1e5 is only where the rounds of meetDemand()
  // begin.
  Production plan{.household = spread(&ClassFacts::household, 6.1e6),
                  .government = spread(&ClassFacts::government, 1.5e6),
                  .investment = spread(&ClassFacts::investment, 2.2e6),
                  .input = std::vector<double>(n * n),
                  .output = std::vector<double>(n, 1e5)};
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t c = 0; c < n; ++c) {
      // Turns percent into a share of output and splits it over the goods of the selling class.
      // All farm goods together thus make up about .36 of a food industry's output, give or take
      // chance.
      plan.input[c + n * i] =
          about(inputs[goods_[c].kind][goods_[i].kind] / 100) * variation[c] / ofClass[goods_[c].kind];
    }
  }
  return plan;
}

/// Finds the output that meets all demand, also for what goes into the output itself.
void Country::meetDemand(Production& plan) const {
  const std::size_t n = n_;
  auto& [household, government, investment, input, output] = plan;
  // Each round works out demand from the output of the round before and replaces all outputs at
  // once, so the order of the goods doesn't matter. The shares for imports, exports, margins and
  // stocks must stay those that produce() applies.
  for (int round = 0; round < 400; ++round) {
    std::vector<double> demand(n);
    double carried = 0;
    for (std::size_t c = 0; c < n; ++c) {
      const ClassFacts& f = facts[goods_[c].kind];
      double used = household[c] + government[c] + investment[c] + 0.004 * output[c];
      for (std::size_t i = 0; i < n; ++i) used += input[c + n * i] * output[i];
      // Takes imports off, then adds exports as a share of output. Of 100 used of a heavy good 54
      // are made at home; with .16 exported, output is 54 / .84 = 64.3, of which 10.3 goes abroad.
      demand[c] = (used * (1 - f.imported)) / (1 - f.exported);
      // Margins fall on imports and exports too, but not on government use or on the 0.004 of
      // output that goes into stocks.
      carried += f.margin * (used - government[c] - 0.004 * output[c] + f.exported * demand[c]);
    }
    // Margin services come wholly from home, so no import share is taken off; the divisor leaves
    // room for the margin good's own exports.
    for (int m : marginGoods_) demand[m] += carried / margins_ / (1 - fact(m).exported);
    output = demand;
  }
}

/// Every flow of goods at basic values, with its margins and taxes.
void Country::produce(const Production& plan) {
  const std::size_t n = n_;
  const auto& [household, government, investment, input, output] = plan;
  Table& v1bas = table("V1BAS", {n_, 2, n_});
  Table& v2bas = table("V2BAS", {n_, 2, n_});
  Table& v3bas = table("V3BAS", {n_, 2});
  Table& v4bas = table("V4BAS", {n_});
  Table& v5bas = table("V5BAS", {n_, 2});
  Table& v6bas = table("V6BAS", {n_, 2});
  Table& v1mar = table("V1MAR", {n_, 2, n_, margins_});
  Table& v2mar = table("V2MAR", {n_, 2, n_, margins_});
  Table& v3mar = table("V3MAR", {n_, 2, margins_});
  Table& v4mar = table("V4MAR", {n_, margins_});
  table("V5MAR", {n_, 2, margins_});  // the accounts have no place for margins on government use: all zero
  Table& v1tax = table("V1TAX", {n_, 2, n_});
  Table& v2tax = table("V2TAX", {n_, 2, n_});
  Table& v3tax = table("V3TAX", {n_, 2});
  Table& v4tax = table("V4TAX", {n_});
  Table& v5tax = table("V5TAX", {n_, 2});
  Table& v0tar = table("V0TAR", {n_});

  std::vector<double> builds(n);  // industries invest in proportion to their output
  // Industries where labour earns less of factor income get more of the investment. Since the
  // parts are then scaled to add up to 1, V2BAS summed over industries gives back the whole budget
  // of a good.
  for (std::size_t i = 0; i < n; ++i) builds[i] = about(output[i]) * (1 - facts[goods_[i].kind].labour);
  builds = shared(1, builds);

  for (int c = 0; c < n_; ++c) {
    const ClassFacts& f = fact(c);
    for (int s : {Home, Import}) {
      // Each margin good carries an equal part of the good's margin.
      const double part = s == Home ? 1 - f.imported : f.imported, carried = f.margin / margins_;
      for (int i = 0; i < n_; ++i) {
        v1bas(c, s, i) = part * input[c + n * i] * output[i];
        v2bas(c, s, i) = part * investment[c] * builds[i];
        // Firms pay 0.3 of the tax rate on inputs and 0.6 on investment, government pays 0.2,
        // households the full rate. Exports are taxed for mining goods only.
        v1tax(c, s, i) = 0.3 * f.tax * v1bas(c, s, i);
        v2tax(c, s, i) = 0.6 * f.tax * v2bas(c, s, i);
        for (int m = 0; m < margins_; ++m) {
          v1mar(c, s, i, m) = carried * v1bas(c, s, i);
          v2mar(c, s, i, m) = carried * v2bas(c, s, i);
        }
      }
      v3bas(c, s) = part * household[c];
      v3tax(c, s) = f.tax * v3bas(c, s);
      v5bas(c, s) = part * government[c];
      v5tax(c, s) = 0.2 * f.tax * v5bas(c, s);
      v6bas(c, s) = part * 0.004 * output[c];
      for (int m = 0; m < margins_; ++m) v3mar(c, s, m) = carried * v3bas(c, s);
    }
    v4bas(c) = f.exported * output[c];
    v4tax(c) = goods_[c].kind == Mining ? 0.02 * v4bas(c) : 0;
    for (int m = 0; m < margins_; ++m) v4mar(c, m) = f.margin / margins_ * v4bas(c);
    double imports = v3bas(c, Import) + v5bas(c, Import) + v6bas(c, Import);
    for (int i = 0; i < n_; ++i) imports += v1bas(c, Import, i) + v2bas(c, Import, i);
    // The import flows include the tariff, so it is taken out of them: 110 at a rate of .10 holds
    // a tariff of 10.
    v0tar(c) = imports * f.tariff / (1 + f.tariff);
  }
}

/// Sales decide output by industry; what other costs leave of it is shared by labour, land and capital.
void Country::payFactors() {
  Table& make = table("MAKE", {n_, n_});
  std::vector<double> output(n_);
  for (int c = 0; c < n_; ++c) {
    // Added up from the tables rather than taken from the plan, so that sales and costs balance
    // even by what the rounds of meetDemand() leave over.
    double sales = at("V3BAS")(c, Home) + at("V4BAS")(c) + at("V5BAS")(c, Home) + at("V6BAS")(c, Home);
    for (int i = 0; i < n_; ++i) sales += at("V1BAS")(c, Home, i) + at("V2BAS")(c, Home, i);
    for (int m = 0; m < margins_; ++m) {
      // A margin good also sells what it carries for every other good, at home, from abroad and
      // for export.
      if (marginGoods_[m] != c) continue;
      for (int k = 0; k < n_; ++k) {
        sales += at("V4MAR")(k, m);
        for (int s : {Home, Import}) {
          sales += at("V3MAR")(k, s, m);
          for (int i = 0; i < n_; ++i) sales += at("V1MAR")(k, s, i, m) + at("V2MAR")(k, s, i, m);
        }
      }
    }
    // A neighbour in the same class makes a little of the good too.
    const int other = c + 1 < n_ && &fact(c + 1) == &fact(c) ? c + 1 : c;
    make(c, c) = sales;
    // The neighbour's 4 percent comes off the main maker's part, so the row still adds up to
    // sales.
    if (other != c) make(c, other) = 0.04 * sales, make(c, c) -= make(c, other);
    for (int i = 0; i < n_; ++i) output[i] += make(c, i);
  }

  Table& capital = table("V1CAP", {n_});
  Table& land = table("V1LND", {n_});
  Table& labour = table("V1LAB", {n_, occupations_, 2});
  Table& workers = table("WORKERS", {n_, occupations_, 2});
  Table& productionTax = table("V1PTX", {n_});
  Table& otherCosts = table("V1OCT", {n_});
  for (int i = 0; i < n_; ++i) {
    const ClassFacts& f = fact(i);
    double left = output[i];
    productionTax(i) = 0.008 * left;
    otherCosts(i) = 0.004 * left;
    left -= productionTax(i) + otherCosts(i);
    for (int c = 0; c < n_; ++c) {
      for (int s : {Home, Import}) {
        left -= at("V1BAS")(c, s, i) + at("V1TAX")(c, s, i);
        for (int m = 0; m < margins_; ++m) left -= at("V1MAR")(c, s, i, m);
      }
    }
    // Taxes, inputs and margins have used up all sales; shares of what is left would be zero or
    // negative.
    if (left <= 0) throw std::logic_error("an industry has no income left for its factors");
    // The 0.002 gives every industry some land, and labour's share below is lowered by as much. A
    // heavy industry splits into .002 land, .498 labour and .5 capital.
    land(i) = (f.land + 0.002) * left;
    capital(i) = left - land(i);
    std::vector<double> needed;
    // Occupations weigh more the closer their skill is to that of the class: the same skill gives
    // 1, a distance of .5 gives exp(-1.5), about .22.
    for (int o = 0; o < occupations_; ++o)
      needed.push_back(std::exp(-6 * std::pow(occupationsKnown[o].skill - f.skill, 2)));
    needed = shared((f.labour - 0.002) * left, needed);
    for (int o = 0; o < occupations_; ++o) {
      const double wage = 0.7 + 2.2 * occupationsKnown[o].skill;  // thousands a year
      for (int g : {0, 1}) {
        labour(i, o, g) = needed[o] * (g == 0 ? f.women : 1 - f.women);
        // Women, 0 as in the set GEN, are counted at 85 percent of the wage, so the same wage bill
        // stands for more workers.
        workers(i, o, g) = labour(i, o, g) / (g == 0 ? 0.85 * wage : wage);
        // Capital began with everything but land, so after the last wage it holds just what
        // remains.
        capital(i) -= labour(i, o, g);
      }
    }
  }
}

/// Wages and the surplus of industries; households get their part by where they live and what they own.
FactorIncome Country::handOutFactorIncome() {
  Table& wages = table("V1LABINC", {n_, occupations_, groups_, 2});
  Table& surplus = table("VHOUGOSI", {groups_, n_});
  Table& governmentSurplus = table("VGOVGOSI", {n_});
  Table& enterpriseSurplus = table("VENTGOSI", {n_});
  FactorIncome income{std::vector<double>(groups_)};
  for (int i = 0; i < n_; ++i) {
    const bool farm = goods_[i].kind == Farm, state = goods_[i].kind == Public;
    // A country group weighs 1 for farm industries and .55 for others; a town group .08 and about
    // 1.1.
    const auto lives = [&](std::size_t h) { return farm ? rural_[h] : 1.15 - 0.6 * rural_[h]; };
    for (int o = 0; o < occupations_; ++o) {
      const auto earns = [&](std::size_t h) {
        // Wealth counts more the more skill the work asks. At wealth 2.2 it raises the weight for
        // labourers to about 1.07 and for professions to about 3.3.
        return lives(h) * std::pow(wealth_[h], 1.6 * occupationsKnown[o].skill);
      };
      for (int g : {0, 1}) {
        const auto part = shareOut(at("V1LAB")(i, o, g), earns);
        for (int h = 0; h < groups_; ++h) {
          wages(i, o, h, g) = part[h];
          income.ofGroups[h] += part[h];
        }
      }
    }
    const double capital = at("V1CAP")(i);
    // Households get what these two lines leave: 20 percent in public industries, 86 in farming
    // and 46 in the others.
    governmentSurplus(i) = (state ? 0.7 : 0.04) * capital;
    enterpriseSurplus(i) = (state ? 0.1 : farm ? 0.1 : 0.5) * capital;
    const auto part = shareOut(capital - governmentSurplus(i) - enterpriseSurplus(i),
                               [&](std::size_t h) { return lives(h) * wealth_[h]; });
    for (int h = 0; h < groups_; ++h) {
      surplus(h, i) = part[h];
      income.ofGroups[h] += part[h];
    }
    income.profits += enterpriseSurplus(i);
    income.land += at("V1LND")(i);
  }
  return income;
}

/// Factor income, transfers and taxes by household group.
void Country::handOutIncomes() {
  const std::size_t groups = groups_;
  const auto rich = [&](std::size_t h) { return wealth_[h]; };
  const auto even = [&](std::size_t) { return 1.0; };
  const auto fill = [&](const char* name, const std::vector<double>& values) {
    table(name, {groups_}).values = values;
  };
  const auto single = [&](const char* name, double value) { table(name, {1}).values = {value}; };

  const FactorIncome factors = handOutFactorIncome();
  const double profits = factors.profits;
  std::vector<double> income = factors.ofGroups;
  const auto receive = [&](const char* name, const std::vector<double>& values) {
    fill(name, values);
    // Every receipt raises income at once, so the order of the calls below decides what later sums
    // contain.
    for (std::size_t h = 0; h < groups; ++h) income[h] += values[h];
  };
  receive("VHOULND", shareOut(factors.land, [&](std::size_t h) { return rural_[h] * wealth_[h]; }));
  // Must stand after the land rent and before the transfers, which are shares of factor income
  // alone.
  const double factorIncome = std::accumulate(income.begin(), income.end(), 0.0);
  receive("VHOUENT", shareOut(0.62 * profits, [&](std::size_t h) { return wealth_[h] * wealth_[h]; }));
  receive("VHOUGOV", shareOut(0.02 * factorIncome, even));
  receive("VHOUROW", shareOut(0.03 * factorIncome, even));
  const auto gifts = shareOut(0.01 * factorIncome, [&](std::size_t h) { return 1 / wealth_[h]; });
  receive("VHOUGFT", gifts);

  disposable_ = income;
  const auto pay = [&](const char* name, double rate, double progression) {
    std::vector<double> paid(groups);
    // Payments go by the full income, not by what earlier payments left, so their order doesn't
    // matter. With progression 0 the rate is the same for all; with 0.7 a group of wealth 2 pays
    // 1.62 times the rate.
    for (std::size_t h = 0; h < groups; ++h) paid[h] = rate * std::pow(wealth_[h], progression) * income[h];
    fill(name, paid);
    for (std::size_t h = 0; h < groups; ++h) disposable_[h] -= paid[h];
  };
  pay("VTAXHOU", 0.035, 0.7);
  pay("VGOVHOU", 0.008, 0);
  pay("VENTHOU", 0.006, 0);
  pay("VROWHOU", 0.003, 0);
  // The same total that was received as gifts above, now paid mostly by the wealthy, so gifts
  // given and received agree.
  fill("VGFTHOU", shareOut(std::accumulate(gifts.begin(), gifts.end(), 0.0), rich));
  for (std::size_t h = 0; h < groups; ++h) disposable_[h] -= at("VGFTHOU").values[h];

  single("VENTROW", 0.02 * profits);
  single("VENTGOV", 0.01 * profits);
  single("VGOVENT", 0.03 * profits);
  single("VTAXENT", 0.16 * profits);
  single("VROWENT", 0.06 * profits);
  single("VGOVROW", 0.012 * factorIncome);
  single("VROWGOV", 0.006 * factorIncome);
  single("VGOSGOV", 0);  // the accounts have no place for it
  Table& governmentShare = table("GOVSHRINV", {n_});
  for (int i = 0; i < n_; ++i) governmentShare(i) = goods_[i].kind == Public ? 0.8 : 0.06;
}

/// Household spending by good and group: what the groups have to spend, and what the goods sell for, must
/// both fit.
void Country::consume() {
  Table& spending = table("V3PURH_S", {n_, groups_});
  std::vector<double> bought(n_);
  double total = 0;
  for (int c = 0; c < n_; ++c) {
    double& value = bought[c];
    for (int s : {Home, Import}) {
      value += at("V3BAS")(c, s) + at("V3TAX")(c, s);
      for (int m = 0; m < margins_; ++m) value += at("V3MAR")(c, s, m);
    }
    // A good's whole value at buyers' prices: basic value, tax and margins.
    total += value;
    // Only a first guess at the pattern. At wealth 2 a good with luxury 1.4 weighs 1.32 times as
    // much as one with luxury 1, and a good with 0.6 only .76 times.
    for (int h = 0; h < groups_; ++h)
      spending(c, h) = value * disposable_[h] * std::pow(wealth_[h], fact(c).luxury - 1);
  }
  std::vector<double> saved(disposable_);
  // Richer groups spend a smaller part of what they have; wealth 2.2 gives a factor of about .91.
  // Scaled to total, the spending of all groups equals the sales of all goods; without that the
  // two sides could never both fit.
  for (std::size_t h = 0; h < saved.size(); ++h) saved[h] *= std::pow(wealth_[h], -0.12);
  const std::vector<double> spent = shared(total, saved);
  // Scales by turns the columns to what groups spend and the rows to what goods sell for. Goods
  // come last, so their totals are exact at the end, while those of the groups are as close as the
  // rounds have brought them.
  for (int round = 0; round < 100; ++round) {
    for (int h = 0; h < groups_; ++h) {
      double sum = 0;
      for (int c = 0; c < n_; ++c) sum += spending(c, h);
      for (int c = 0; c < n_; ++c) spending(c, h) *= spent[h] / sum;
    }
    for (int c = 0; c < n_; ++c) {
      double sum = 0;
      for (int h = 0; h < groups_; ++h) sum += spending(c, h);
      for (int h = 0; h < groups_; ++h) spending(c, h) *= bought[c] / sum;
    }
  }
}

/// Lies where every region and every kind of place has some poor; the mappings tell where groups live.
double Country::povertyLine(const std::vector<double>& income, const char* places, const char* areas) const {
  double line = 0;
  for (const char* division : {places, areas}) {
    std::map<std::string, double> poorest;
    for (std::size_t h = 0; h < income.size(); ++h) {
      const auto [at, isNew] = poorest.emplace(economy.mappings.at(division)[h], income[h]);
      if (!isNew) at->second = std::min(at->second, income[h]);
    }
    for (const auto& [place, least] : poorest) line = std::max(line, 1.04 * least);
  }
  return std::ceil(line / 10) * 10;
}

/// One typical household of each surveyed group, in money of a year; the groups themselves as a whole.
void Country::surveyHouseholds() {
  const int surveyed = size_.surveyHouseholds;
  const auto elementOf = [&](const char* mapping, const char* set, int i) {
    const std::string& element = economy.mappings.at(mapping)[i];
    const auto& names = economy.sets.at(set);
    // The element must be in the set; otherwise the result would be the set's size, one past the
    // last subscript.
    return static_cast<int>(std::ranges::find(names, element) - names.begin());
  };
  Table& wages = table("HWAGEDATA", {surveyed, 3, occupations_, 2});
  Table& capital = table("HCAPINC", {surveyed, 2});
  Table& consumed = table("HOUCON", {surveyed, 3});
  Table& attributes = table("HATTRDATA", {surveyed, 2});
  Table& lines = table("POVLINE", {surveyed, 2});
  Table& groupAttributes = table("I_ATTRDATA", {groups_, 2});
  Table& groupLines = table("I_POVLINE", {groups_, 2});
  // The survey's table and the table of group totals that it is drawn from.
  const std::pair<const char*, const char*> single[] = {{"HLANDINC", "VHOULND"},
                                                        {"HENTINC_E", "VHOUENT"},
                                                        {"HINCGOV", "VHOUGOV"},
                                                        {"HGFTINC_G", "VHOUGFT"},
                                                        {"HCONAB_C", "VHOUROW"}};
  for (const auto& [name, source] : single) table(name, {surveyed});
  Table& pensions = table("HPNSNS_P", {surveyed});

  std::vector<double> surveyIncome, groupIncome;  // a head
  for (int h = 0; h < groups_; ++h) {
    // Turns thousands for a whole group into money for one household. 500,000 people in households
    // of 5 are 100,000 households, so the factor is .01 and a group income of 200,000 thousand
    // becomes 2000 each.
    const double households = people_[h] / persons_[h], each = 1000 / households;
    double income = 0;
    for (const char* source : {"VHOULND", "VHOUENT", "VHOUGOV", "VHOUGFT", "VHOUROW"})
      income += at(source)(h);
    for (int i = 0; i < n_; ++i) {
      income += at("VHOUGOSI")(h, i);
      for (int o = 0; o < occupations_; ++o)
        income += at("V1LABINC")(i, o, h, 0) + at("V1LABINC")(i, o, h, 1);
    }
    groupAttributes(h, 0) = people_[h] / 1000;  // income in thousands over people in thousands: a head
    groupAttributes(h, 1) = 1000;               // the survey counts people
    groupIncome.push_back(income / groupAttributes(h, 0));
    // Groups outside the survey still count for the group poverty line, so this comes after their
    // income is noted.
    if (h >= surveyed) continue;
    attributes(h, 0) = persons_[h];
    attributes(h, 1) = std::round(households);
    surveyIncome.push_back(income * each / persons_[h]);
    for (int i = 0; i < n_; ++i) {
      capital(h, elementOf("INDtoEAKAP", "EAKAP", i)) += each * at("VHOUGOSI")(h, i);
      consumed(h, elementOf("COMtoSCOM", "SCOM", i)) += each * at("V3PURH_S")(i, h);
      for (int o = 0; o < occupations_; ++o) {
        for (int g : {0, 1})
          wages(h, elementOf("INDtoSIND", "SIND", i), o, g) += each * at("V1LABINC")(i, o, h, g);
      }
    }
    for (const auto& [name, source] : single) at(name)(h) = each * at(source)(h);
    // Pensions are 70 percent of what the government pays, taken before the next line lowers that
    // amount; the sum of the two stays the same.
    pensions(h) = 0.7 * at("HINCGOV")(h);
    at("HINCGOV")(h) -= pensions(h);
  }

  const double surveyLine = povertyLine(surveyIncome, "NHOU2URBIN", "NHOU2REG"),
               groupLine = povertyLine(groupIncome, "HOU2URBIN", "HOU2REG");
  // The second line is the one for food, in the order of the set LINES.
  for (int h = 0; h < surveyed; ++h) lines(h, 0) = surveyLine, lines(h, 1) = 0.6 * surveyLine;
  for (int h = 0; h < groups_; ++h) groupLines(h, 0) = groupLine, groupLines(h, 1) = 0.6 * groupLine;
}

void Country::setElasticities() {
  const auto all = [&](const char* name, std::vector<int> sizes, double value) {
    Table& t = table(name, std::move(sizes));
    std::ranges::fill(t.values, value);
  };
  all("SIGMAGEN", {n_, occupations_}, 0.5);
  all("SIGMAOCC", {n_}, 0.35);
  all("SIGMAFAC", {n_}, 0.5);
  all("SIGMAOUT", {n_}, 0.5);
  all("EXPELASTGRP", {1}, -4);
  for (const char* name : {"SIGMASRC1", "SIGMASRC2", "SIGMASRC3", "EXPELAST", "EXPGROUP"}) table(name, {n_});
  Table& elasticity = table("EPS", {n_, groups_});
  Table& frisch = table("FRISCH", {groups_});
  for (int c = 0; c < n_; ++c) {
    const Class kind = goods_[c].kind;
    // Relies on the order of Class: from Building on come the services. The test for Light below
    // likewise takes in farming, mining, food and light goods.
    const double source = kind >= Building ? 1.5 : kind == Mining ? 3.5 : 2.2;
    for (const char* name : {"SIGMASRC1", "SIGMASRC2", "SIGMASRC3"}) at(name)(c) = source;
    at("EXPELAST")(c) = kind == Farm || kind == Mining ? -6 : -4;
    at("EXPGROUP")(c) = kind <= Light ? 1 : 0;  // the others share one export demand
  }
  for (int h = 0; h < groups_; ++h) {
    double total = 0, average = 0;
    for (int c = 0; c < n_; ++c) {
      total += at("V3PURH_S")(c, h);
      average += at("V3PURH_S")(c, h) * fact(c).luxury;
    }
    for (int c = 0; c < n_; ++c)
      elasticity(c, h) = size_.uniformGrowth ? 1 : fact(c).luxury * total / average;
    // Rises with wealth from near -4.5 and stops at -2.
    frisch(h) = size_.uniformGrowth ? -1 : -4.5 + std::min(2.5, wealth_[h]);
  }
}

}  // namespace

// Throws std::invalid_argument for sizes out of range, and std::logic_error when an industry can't
// pay its factors.
Economy makeEconomy(const EconomySize& size) {
  return Country(size).economy;
}
