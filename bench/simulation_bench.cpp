// Where the time of a whole simulation goes, and how it grows with the economy: three calculations of 2, 4
// and 6 steps. Most passes use pivots that are known; the first ones, which find them, are told apart. KLU's
// new factors and solution of the same linear system are the yardstick.
//
// A national survey has thousands of households, and each can be a group of its own: economies grow in two
// directions.
//
//   simulation_bench [GOODS[xGROUPS]...]   such as 60 or 12x16000

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <regex>

#include "../tests/run_program.h"
#include "closure/closure.h"
#include "driver/run.h"
#include "eqsystem/equations_file.h"
#include "eqsystem/linear_system.h"
#include "klu.h"
#include "registry/rxinc1.h"
#include "tarsalo/program.h"

namespace {

/// The instructions of the sample, with a small change of all tariffs and a report of the times.
void writeInstructions(const std::string& name, const std::string& more) {
  std::ifstream sample(SAMPLE_INSTRUCTIONS);
  std::ofstream large(name + ".cmf");
  for (std::string line; std::getline(sample, line);) {
    if (line.starts_with("log file")) line = "log only = " + name + ".log ;\n" + more;
    if (line.starts_with("method")) line = "shock t0imp = uniform -2 ;\n" + line;
    if (!line.starts_with("shock t0imp(")) large << line << '\n';
  }
}

double median(std::vector<double> values) {
  if (values.empty()) return 0;
  const auto middle = values.begin() + values.size() / 2;
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

/// Milliseconds of every stage: on the first pass, and in the middle of the passes with known pivots.
struct Stage {
  double first = 0;
  std::vector<double> later;
};

std::map<std::string, Stage> stagesOf(const std::string& log) {
  std::map<std::string, Stage> stages;
  std::map<std::string, double> pass;  // the current one
  int number = 0;
  const auto endPass = [&] {
    const bool isKnown = !pass.contains("  pivots");
    for (const auto& [stage, time] : pass) {
      if (number == 1) stages[stage].first = time;
      if (number > 1 && isKnown && pass.contains("  new factors")) stages[stage].later.push_back(time);
    }
    pass.clear();
  };
  const std::map<std::string, std::string> names{{"MA48A", "  pivots"},
                                                 {"MA48B", "  new factors"},
                                                 {"MA48C/MA28I", "  solution"},
                                                 {"solution accuracy check", "  check"},
                                                 {"reads, formulas etc", "formulas"},
                                                 {"equations", "equations"},
                                                 {"simulation", "linear solution"},
                                                 {"backsolve", "backsolves"},
                                                 {"update", "updates"}};
  const std::regex time(R"(\[CPU (?:time )?for (.*) is (\S+) seconds.*)");
  std::ifstream lines(log);
  std::smatch parts;
  for (std::string line; std::getline(lines, line);) {
    if (line.find("Beginning pass number") != std::string::npos) endPass(), ++number;
    if (line.find("Beginning the extrapolation") != std::string::npos) endPass();
    if (!std::regex_search(line, parts, time)) continue;
    const auto name = names.find(parts[1]);
    if (name != names.end()) pass[name->second] += 1000 * std::stod(parts[2]);
  }
  return stages;
}

/// Milliseconds that KLU takes for the system of the first pass.
double timeOfKlu() {
  LinearSystem system;
  system.setClosure(closure::exogenous);
  system.begin({std::vector<float>(rxinc1::totcol)});
  system.take(rdeq4("equations.eq4"));
  const LeftSide& left = system.left();
  lu::Matrix matrix;
  matrix.size = left.size;
  std::vector<std::vector<std::pair<int, float>>> columns(left.size);
  for (int k = 1; k <= left.value.size(); ++k)
    columns[left.column(k) - 1].emplace_back(left.row(k) - 1, left.value(k));
  for (const auto& column : columns) {
    matrix.start.push_back(static_cast<int>(matrix.row.size()));
    for (const auto& [row, value] : column) matrix.row.push_back(row), matrix.value.push_back(value);
  }
  matrix.start.push_back(static_cast<int>(matrix.row.size()));

  Klu klu(matrix);
  klu.analyse();
  std::vector<double> times;
  for (int round = 0; round < 20; ++round) {
    const auto start = std::chrono::steady_clock::now();
    klu.factoriseAgain(), klu.solve();
    times.push_back(
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  return median(times);
}

struct Size {
  int goods, groups = 100;
  std::string name() const { return std::to_string(goods) + 'x' + std::to_string(groups); }
};

/// One economy. Its process ends with it, since the engine's data live as long; the times go to a file.
int measure(const Size& size) {
  const int economy = runProgram(ECONOMY_PROGRAM,
                                 {TARSALO_MODEL, ".", "--goods", std::to_string(size.goods), "--households",
                                  std::to_string(size.groups), "--survey", "100"},
                                 "economy.out");
  if (economy != 0) return 1;
  writeInstructions("large", "CPU = yes ;");
  writeInstructions("equations", "equations file = <cmf> ;\nsimulation = no ;");
  if (runProgram(TARSALO_MODEL, {"-cmf", "equations.cmf"}, "equations.out") != 0) return 1;
  std::string program = "tarsalo", key = "-cmf", file = "large.cmf";
  char* words[] = {program.data(), key.data(), file.data()};
  if (run(tarsalo_model::program, TARSALO_MODEL, 3, words) != 0) return 1;
  std::ofstream times("times");
  for (const auto& [stage, time] : stagesOf("large.log"))
    times << stage << '\t' << time.first << '\t' << median(time.later) << '\n';
  times << "  KLU: factors, solution\t0\t" << timeOfKlu() << '\n';
  return times.good() ? 0 : 1;
}

/// Measures economies of growing size and tells how the times grow with them.
bool compare(const std::vector<Size>& sizes) {
  const auto place = std::filesystem::temp_directory_path() / "simulation_bench";
  std::map<std::string, std::vector<std::pair<double, double>>> all;
  for (const Size& size : sizes) {
    const auto folder = place / size.name();
    std::filesystem::create_directories(folder);
    ChildProcess measurement([&] {
      std::filesystem::current_path(folder);
      return measure(size);
    });
    if (measurement.wait() != 0) return false;
    std::ifstream times(folder / "times");
    for (std::string stage; std::getline(times, stage, '\t');) {
      std::pair<double, double> time;
      times >> time.first >> time.second;
      times.ignore();
      all[stage].push_back(time);
    }
  }
  for (const bool first : {false, true}) {
    std::printf("\n%-26s", first ? "First pass, ms" : "Known pivots, median ms");
    for (const Size& size : sizes) std::printf("%10s", size.name().c_str());
    std::printf("   grows with the size to the power of\n");
    for (const auto& [stage, times] : all) {
      const auto of = [first](const std::pair<double, double>& time) {
        return first ? time.first : time.second;
      };
      if (times.size() != sizes.size() || of(times.front()) == 0) continue;
      std::printf("%-26s", stage.c_str());
      for (const auto& time : times) std::printf("%10.1f", of(time));
      for (std::size_t k = 1; k < sizes.size(); ++k) {
        const double growth =
            1.0 * sizes[k].goods / sizes[k - 1].goods * sizes[k].groups / sizes[k - 1].groups;
        std::printf("%6.1f", std::log(of(times[k]) / of(times[k - 1])) / std::log(growth));
      }
      std::printf("\n");
    }
  }
  return true;
}

}  // namespace

int main(int count, char** words) {
  if (count == 1) {
    const bool measured =
        compare({{60}, {120}, {240}, {480}}) && compare({{12, 2000}, {12, 4000}, {12, 8000}, {12, 16000}});
    return measured ? 0 : 1;
  }
  std::vector<Size> sizes;
  for (int i = 1; i < count; ++i) {
    Size& size = sizes.emplace_back();
    std::sscanf(words[i], "%dx%d", &size.goods, &size.groups);
  }
  return compare(sizes) ? 0 : 1;
}
