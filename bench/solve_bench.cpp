// The solver against KLU on the same systems: a first solution (analysis, factors, solution), and a later
// one, which has new values in known positions. A simulation does the first once and the other a dozen times.
//
// The systems are random ones of many diagonal blocks and one shaped like a national economy. SYSTEM=file
// adds one from a text file: its size and number of entries, then row, column and value of every entry.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <new>
#include <numeric>
#include <random>

#include "klu.h"

namespace {
// The operators below keep these up to date. What KLU takes by malloc itself isn't counted.
std::size_t inUse = 0, peak = 0;  // bytes of the whole program
}

// Replaces the global operator for the whole program. It counts the usable size of the block,
// which can exceed the size asked for, because delete can find out that same number again and the
// two then cancel exactly.
[[gnu::noinline]] void* operator new(std::size_t size) {
  void* memory = std::malloc(size);
  if (memory == nullptr) throw std::bad_alloc();
  inUse += malloc_usable_size(memory);
  peak = std::max(peak, inUse);
  return memory;
}
// The size has to be read before the block is freed. Null changes nothing: its usable size is 0,
// and free ignores it.
[[gnu::noinline]] void operator delete(void* memory) noexcept {
  inUse -= malloc_usable_size(memory);
  std::free(memory);
}
// The given size is ignored, since it can be smaller than the usable size that was added.
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
  operator delete(memory);
}

namespace {

// Row and column count from 0.
struct Entry {
  int row, column;
  float value;
};

// Collects entries in any order and turns them into a matrix by columns. Its random numbers come
// from a fixed seed, so that a system is the same in every run and for both solvers.
class System {
 public:
  explicit System(unsigned seed) : random_(seed) {}

  float between(float least, float most) { return std::uniform_real_distribution(least, most)(random_); }
  // A number from 0 to end - 1; end must be at least 1.
  int below(int end) { return std::uniform_int_distribution(0, end - 1)(random_); }
  void add(int row, int column, float value) { entries_.push_back({row, column, value}); }

  /// By columns, with rows and columns in random order.
  lu::Matrix matrix(int size) {
    std::vector<int> rows(size), columns(size);
    std::iota(rows.begin(), rows.end(), 0);
    std::iota(columns.begin(), columns.end(), 0);
    std::shuffle(rows.begin(), rows.end(), random_);
    std::shuffle(columns.begin(), columns.end(), random_);
    // Renumbers the collected entries in place: rows[r] is the new number of row r. Shuffling
    // hides the block structure, which the solver then has to find for itself.
    for (Entry& entry : entries_) entry = {rows[entry.row], columns[entry.column], entry.value};
    const auto place = [](const Entry& entry) { return std::pair(entry.column, entry.row); };
    std::sort(entries_.begin(), entries_.end(),
              [&](const Entry& a, const Entry& b) { return place(a) < place(b); });
    const auto same = [&](const Entry& a, const Entry& b) { return place(a) == place(b); };
    // Entries at the same place are reduced to one, not added up. They do occur: a block of one
    // row in blocks() puts all four of its own entries on the diagonal. Sorting first is needed,
    // since unique compares neighbours only.
    entries_.erase(std::unique(entries_.begin(), entries_.end(), same), entries_.end());
    lu::Matrix result;
    result.size = size;
    result.start.assign(size + 1, 0);
    for (const Entry& entry : entries_) {
      // Counts one position further on, so that the running sum turns counts into starts. Columns
      // with 2, 0 and 3 entries give 0, 2, 0, 3 and then 0, 2, 2, 5: column k occupies start[k] up
      // to start[k + 1].
      ++result.start[entry.column + 1];
      result.row.push_back(entry.row);
      result.value.push_back(entry.value);
    }
    std::partial_sum(result.start.begin(), result.start.end(), result.start.begin());
    return result;
  }

 private:
  std::mt19937 random_;
  std::vector<Entry> entries_;
};

/// Blocks of 1 to 1000 rows, mostly small ones, with neighbours more often connected than others.
lu::Matrix blocks(int size) {
  System system(1);
  // Spreads the logarithm evenly, which favours small numbers: with most = 1000 about half of the
  // results are below 32. With most = 1 the result is 1.
  const auto upTo = [&](int most) { return static_cast<int>(std::exp(system.between(0, std::log(most)))); };
  for (int first = 0; first < size;) {
    // Three in ten blocks are larger ones, the others single rows. The last block is cut to the
    // rows that are left.
    const int block = std::min(size - first, system.below(10) < 3 ? 1 + upTo(1000) : 1);
    for (int i = 0; i < block; ++i) {
      // Wraps round at the end of the block: in a block of 5, distance 1 from i = 4 leads back to
      // its first column.
      const auto within = [&](int distance) { return first + (i + distance) % block; };
      system.add(first + i, first + i, system.between(1, 3));
      // With the diagonal, this ring through all rows ties the block together, so that it can't
      // fall apart into smaller diagonal blocks.
      system.add(first + i, within(1), system.between(-1, 1));
      for (int k = 0; k < 2; ++k) system.add(first + i, within(upTo(block)), system.between(-1, 1));
      // Links lead only to columns of later blocks, which keeps the system block triangular before
      // the shuffle. The last block has no later ones, and below() couldn't draw from an empty
      // range.
      for (int k = 0; k < 2 && first + block < size; ++k) {
        system.add(first + i, first + block + system.below(size - first - block),
                   system.between(-0.1F, 0.1F));
      }
    }
    first += block;
  }
  return system.matrix(size);
}

/// Demand of industries and households for goods from home and abroad, prices, markets and incomes.
lu::Matrix economy(int goods, int industries, int households) {
  System system(1);
  int size = 0;
  // Reserves a run of unknowns and returns its first number. With 2 goods and 3 users demand
  // starts at 0 and takes 12, so composite starts at 12 and, after its 6, price at 18.
  const auto variable = [&](int count) { return std::exchange(size, size + count); };
  const int users = industries + households;
  const int demand = variable(2 * goods * users), composite = variable(goods * users),
            price = variable(2 * goods);
  const int total = variable(goods * users), output = variable(industries), cost = variable(industries);
  const int rent = variable(industries), income = variable(households), index = variable(1),
            imports = variable(goods);
  int row = 0;
  const auto some = [&](float most) { return system.between(0.1F * most, most); };
  for (int user = 0; user < users; ++user) {
    for (int good = 0; good < goods; ++good) {
      // Good runs fastest, then user. Demand and price have two places for each pair or good, one
      // for each source: 0 from home, 1 from abroad.
      const int pair = good + goods * user;
      for (int source = 0; source < 2; ++source, ++row) {  // demand by source
        system.add(row, demand + 2 * pair + source, 1);
        system.add(row, total + pair, -1);
        system.add(row, price + 2 * good + source, some(2));
        system.add(row, composite + pair, -some(2));
      }
      system.add(row, composite + pair, 1);  // price of the mix
      system.add(row, price + 2 * good, -0.7F);
      system.add(row++, price + 2 * good + 1, -0.3F);
      system.add(row, total + pair, 1);  // demand for the mix
      if (user < industries) {
        system.add(row++, output + user, -1);
      } else {
        system.add(row, income + user - industries, -some(1));
        system.add(row, composite + pair, some(1));
        system.add(row++, index, -some(0.2F));
      }
    }
  }
  // Three equations for each industry: its cost from inputs and rent, the price of its good from
  // the cost, and its rent from output and the index.
  for (int i = 0; i < industries; ++i, row += 3) {
    system.add(row, cost + i, 1);
    system.add(row, rent + i, -0.3F);
    system.add(row + 1, price + 2 * (i % goods), 1);
    system.add(row + 1, cost + i, -1);
    system.add(row + 2, rent + i, 1);
    system.add(row + 2, output + i, -some(1));
    system.add(row + 2, index, -1);
    for (int good = 0; good < goods; ++good) {
      system.add(row, composite + good + goods * i, -some(0.5F / static_cast<float>(goods)));
    }
  }
  for (int household = 0; household < households; ++household, ++row) {
    system.add(row, income + household, 1);
    for (int i = 0; i < industries; ++i) {
      system.add(row, rent + i, -some(0.5F / static_cast<float>(industries)));
      system.add(row, output + i, -some(0.5F / static_cast<float>(industries)));
    }
  }
  // Three equations for each good: the home market takes the demand for source 0 and the imports
  // that for source 1, while the third ties the import price to the imports.
  for (int good = 0; good < goods; ++good, row += 3) {  // markets
    system.add(row, output + good % industries, 1);
    system.add(row + 1, imports + good, 1);
    system.add(row + 2, price + 2 * good + 1, 1);
    system.add(row + 2, imports + good, -0.1F);
    for (int user = 0; user < users; ++user) {
      for (int source = 0; source < 2; ++source) {
        system.add(row + source, demand + 2 * (good + goods * user) + source,
                   -some(0.9F / static_cast<float>(users)));
      }
    }
  }
  system.add(row, index, 1);
  // Pairs from goods * industries onwards belong to households, so the index is a weighted mix of
  // their prices alone.
  for (int pair = goods * industries; pair < goods * users; ++pair) {
    system.add(row, composite + pair, -some(1 / static_cast<float>(goods * households)));
  }
  // Counts the last equation, the index, and checks that there are as many equations as unknowns.
  // For 60 goods, 60 industries and 100 households both are 4 x 60 x 160 + 180 + 180 + 100 + 1 =
  // 38,861.
  if (++row != size) std::abort();
  return system.matrix(size);
}

lu::Matrix fromFile(const char* name) {
  std::ifstream file(name);
  int size = 0, entries = 0;
  file >> size >> entries;
  System system(1);
  // The file counts from 1, the entries here from 0. The loop also ends when a read fails; entries
  // is then still above 0, which the check below takes for a broken file.
  for (Entry entry{}; entries > 0 && file >> entry.row >> entry.column >> entry.value; --entries) {
    system.add(entry.row - 1, entry.column - 1, entry.value);
  }
  if (entries > 0 || size < 1) {
    std::cerr << "Can't read a system from " << name << "\n";
    std::exit(1);
  }
  return system.matrix(size);
}

void first(benchmark::State& state, const lu::Matrix& matrix) {
  for ([[maybe_unused]] auto round : state) {
    // Restarts the peak at the present use, so that each round measures only its own memory.
    const std::size_t before = peak = inUse;
    lu::Factors factors = lu::prepare(matrix, lu::analyse(matrix, {}).order);
    lu::factorise(factors);
    // Taken before x exists, so that it holds what the factors keep and not the solution. The peak
    // is read later and covers the whole round.
    const std::size_t kept = inUse - before;
    std::vector<float> x(matrix.size, 1.0F);
    lu::solve<1>(factors, x.data());
    benchmark::DoNotOptimize(x.data());
    state.counters["factors"] = static_cast<double>(factors.entries());
    state.counters["peak/kept"] = static_cast<double>(peak - before) / static_cast<double>(kept);
  }
}

void again(benchmark::State& state, const lu::Matrix& matrix) {
  lu::Factors factors = lu::prepare(matrix, lu::analyse(matrix, {}).order);
  std::vector<float> x(matrix.size);
  for ([[maybe_unused]] auto round : state) {
    // place[k] tells where the k-th value of the matrix belongs in the factors. The values are put
    // in anew each round, while the order and structure from prepare stay outside the measured
    // loop.
    for (std::size_t k = 0; k < factors.place.size(); ++k) factors.value[factors.place[k]] = matrix.value[k];
    lu::factorise(factors);
    std::fill(x.begin(), x.end(), 1.0F);
    lu::solve<1>(factors, x.data());
    benchmark::DoNotOptimize(x.data());
  }
}

void firstKlu(benchmark::State& state, const lu::Matrix& matrix) {
  Klu klu(matrix);
  for ([[maybe_unused]] auto round : state) {
    klu.analyse();
    klu.solve();
    // Has to be read before release, which sets numeric to null. Releasing in every round is
    // needed too, since analyse overwrites both pointers.
    state.counters["factors"] = klu.numeric->lnz + klu.numeric->unz;
    klu.release();
  }
}

void againKlu(benchmark::State& state, const lu::Matrix& matrix) {
  Klu klu(matrix);
  klu.analyse();
  for ([[maybe_unused]] auto round : state) {
    klu.factoriseAgain();
    klu.solve();
  }
}

// Its initialiser registers the benchmarks while the program starts, before main runs.
const bool registered = [] {
  // Static, because the registered functions keep pointers to these matrices and run long after
  // this one has returned. All systems are added before the first pointer is taken, as growing the
  // vector could move them.
  static std::vector<std::pair<std::string, lu::Matrix>> systems;
  systems.emplace_back("economy", economy(60, 60, 100));
  for (int size : {10000, 50000, 200000}) systems.emplace_back("blocks" + std::to_string(size), blocks(size));
  if (const char* name = std::getenv("SYSTEM")) systems.emplace_back(name, fromFile(name));
  for (const auto& [name, matrix] : systems) {
    const lu::Matrix* const system = &matrix;
    const auto add = [&](const char* what, auto run) {
      benchmark::RegisterBenchmark((name + "/" + what).c_str(), [=](benchmark::State& state) {
        run(state, *system);
      })->Unit(benchmark::kMillisecond);
    };
    add("first", first);
    add("first/KLU", firstKlu);
    add("again", again);
    add("again/KLU", againKlu);
  }
  return true;
}();

}  // namespace
