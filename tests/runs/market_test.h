#pragma once
// Runs of the small market and what must come out of them.

#include <cmath>

#include "run_test.h"

class MarketTest : public RunTest {
 protected:
  struct Good {
    std::string name;
    double price, sold, slope, elasticity, stock;
  };

  MarketTest() { writeMarket("market.har", goods); }

  static void writeMarket(const std::string& file, const std::vector<Good>& market) {
    har::Writer out(file);
    const auto column = [&](const char* header, double Good::*member) {
      std::vector<float> values;
      for (const Good& good : market) values.push_back(static_cast<float>(good.*member));
      har::Header array;
      array.name = header;
      array.longName = "As measured";
      array.sizes(1) = static_cast<int>(market.size());
      out.reals(array, values);
    };
    std::vector<std::string> names;
    for (const Good& good : market) names.push_back(good.name);
    out.texts("GOOD", "goods", names, 12);
    column("PRIC", &Good::price);
    column("SOLD", &Good::sold);
    column("SLOP", &Good::slope);
    column("ELAS", &Good::elasticity);
    column("STOK", &Good::stock);
    out.close();
  }

  /// What every run of the market says, followed by statements of its own.
  static std::string commands(const std::string& more) {
    return "file DATA = market.har ;\nupdated file DATA = after.har ;\nexogenous need capacity delStock side "
           ";\n"
           "rest endogenous ;\nverbal description = A market;\n" +
           more;
  }

  static inline const std::vector<Good> goods{{"apples", 1, 60, 40, 1, 5}, {"bread", 2, 80, 10, 1, 20}};

  /// Changes in percent of what the market finds out, when both goods get the same shocks. Supply must rise
  /// in proportion to the price.
  static std::map<std::string, std::vector<double>> truth(double need, double capacity, double side) {
    std::map<std::string, std::vector<double>> changes;
    const auto note = [&changes](const std::string& variable, double factor) {
      changes[variable].push_back(100 * (factor - 1));
    };
    double before = 0, after = 0;
    for (const Good& good : goods) {
      const double wanted = (good.sold + good.slope * good.price) * (1 + need / 100),
                   supply = good.sold / good.price * (1 + capacity / 100),  // at a price of 1
          price = wanted / (good.slope + supply), sold = supply * price;
      note("p", price / good.price);
      note("x", sold / good.sold);
      note("w", price * sold / (good.price * good.sold));
      before += good.price * good.sold;
      after += price * sold;
    }
    note("wtot", after / before);
    note("area", std::pow(1 + side / 100, 2));
    return changes;
  }
};
