// Where the time of a whole simulation goes: a large economy, three calculations of 2, 4 and 6 steps. KLU's
// new factors and solution of the same linear system are the yardstick.
//
//   simulation_bench [DIRECTORY]   keeps the files there

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <regex>

#include "closure/closure.h"
#include "driver/run.h"
#include "eqsystem/equations_file.h"
#include "eqsystem/linear_system.h"
#include "klu.h"
#include "registry/rxinc1.h"
#include "support/system.h"
#include "tarsalo/program.h"

namespace {

constexpr const char* name = "large.cmf";

/// The instructions of the sample, with a small change of all tariffs and a report of the times.
void writeInstructions() {
  std::ifstream sample(SAMPLE_INSTRUCTIONS);
  std::ofstream large(name);
  for (std::string line; std::getline(sample, line);) {
    if (line.starts_with("log file")) line = "log only = large.log ;\nCPU = yes ;\nequations file = <cmf> ;";
    if (line.starts_with("method")) line = "shock t0imp = uniform -2 ;\n" + line;
    if (!line.starts_with("shock t0imp(")) large << line << '\n';
  }
}

struct Stage {
  double seconds = 0;
  int times = 0;
};

std::map<std::string, Stage> stages() {
  std::map<std::string, Stage> found;
  std::ifstream log("large.log");
  const std::regex time(
      R"(\[CPU for (?!all of this)(.*) is (\S+) seconds.*)");  // stages, not what holds them
  std::smatch parts;
  for (std::string line; std::getline(log, line);) {
    if (!std::regex_search(line, parts, time)) continue;
    Stage& stage = found[parts[1]];
    stage.seconds += std::stod(parts[2]);
    ++stage.times;
  }
  return found;
}

/// Seconds that KLU takes for the system of the first pass.
double timeOfKlu() {
  LinearSystem system;
  system.setClosure(closure::exogenous);
  system.begin({std::vector<float>(static_cast<std::size_t>(rxinc1::totcol))});
  system.take(rdeq4("large.eq4"));
  const LeftSide& left = system.left();
  lu::Matrix matrix;
  matrix.size = left.size;
  std::vector<std::vector<std::pair<int, float>>> columns(static_cast<std::size_t>(left.size));
  for (int k = 1; k <= left.value.size(); ++k)
    columns[static_cast<std::size_t>(left.column(k) - 1)].emplace_back(left.row(k) - 1, left.value(k));
  for (const auto& column : columns) {
    matrix.start.push_back(static_cast<int>(matrix.row.size()));
    for (const auto& [row, value] : column) matrix.row.push_back(row), matrix.value.push_back(value);
  }
  matrix.start.push_back(static_cast<int>(matrix.row.size()));
  std::cout << "Linear system: " << left.size << " equations, " << matrix.row.size() << " entries\n";

  Klu klu(matrix);
  klu.analyse();
  constexpr int rounds = 20;
  const auto start = std::chrono::steady_clock::now();
  for (int round = 0; round < rounds; ++round) klu.factoriseAgain(), klu.solve();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / rounds;
}

}  // namespace

int main(int count, char** words) {
  const std::filesystem::path place = count > 1 ? std::filesystem::path(words[1])
                                                : std::filesystem::temp_directory_path() / "simulation_bench";
  std::filesystem::create_directories(place);
  std::filesystem::current_path(place);
  ChildProcess economy(ECONOMY_PROGRAM,
                       {TARSALO_MODEL, ".", "--goods", "60", "--households", "100", "--survey", "100"},
                       "economy.out");
  if (economy.wait() != 0) return 1;
  writeInstructions();
  std::string program = "tarsalo", key = "-cmf", file = name;
  char* run1[] = {program.data(), key.data(), file.data()};
  if (run(tarsalo_model::program, TARSALO_MODEL, 3, run1) != 0) return 1;

  double all = 0;
  auto found = stages();
  for (const auto& [stage, time] : found) all += time.seconds;
  const Stage solution = found["simulation"];
  std::cout << "\nStage                     share   ms each\n";
  for (const auto& [stage, time] : found) {
    std::printf("%-24s %5.0f%%  %8.2f\n", stage.c_str(), 100 * time.seconds / all,
                1000 * time.seconds / time.times);
  }
  std::printf("All but the solution: %.2f ms a pass.  KLU, known pivots: %.2f ms\n",
              1000 * (all - solution.seconds) / solution.times, 1000 * timeOfKlu());
}
