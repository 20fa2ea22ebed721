#pragma once
// Runs a program in the folder of the test, as a user does, and reads what it leaves there.

#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "../observed.h"
#include "../run_program.h"
#include "../solution_reader.h"

/// How a run ended and what it said.
struct Ending {
  int status;
  std::string told;
};

class RunTest : public testing::Test {
 protected:
  /// The name of the run is that of its Command file and of the results.
  static Ending run(const std::string& program, const std::string& name, const std::string& commandFile) {
    write(name + ".cmf", commandFile);
    const int status = runProgram(program, {"-cmf", name + ".cmf"}, name + ".out");
    return {status, contentOf(name + ".out")};
  }
  /// A run whose user types these lines.
  static Ending answer(const std::string& program, const std::string& answers,
                       const std::string& words = {}) {
    write("answers", answers);
    const std::string command = "exec timeout 60 \"$0\" " + words + " < answers";
    const int status = runProgram("/bin/sh", {"-c", command, program}, "run.out");
    return {status, contentOf("run.out")};
  }
  /// The results of a run that must end well.
  static SolutionReader simulate(const std::string& program, const std::string& commandFile,
                                 const std::string& name = "run") {
    const Ending ending = run(program, name, commandFile);
    EXPECT_EQ(ending.status, 0) << commandFile << ending.told;
    return SolutionReader(name + ".sl4");
  }

  /// All files of the folder but those with these suffixes, which every run writes anew.
  static std::map<std::string, std::string> files(const std::set<std::string>& but = {".cmf", ".out",
                                                                                      ".log"}) {
    std::map<std::string, std::string> contents;
    for (const auto& entry : std::filesystem::directory_iterator(".")) {
      const std::string name = entry.path().filename();
      if (!but.contains(entry.path().extension())) contents[name] = contentOf(name);
    }
    return contents;
  }

  /// By variable, one number a component: in how many figures its result is right, as the Extrapolation
  /// Accuracy file of the run says.
  static std::map<std::string, std::vector<int>> claimedFigures() {
    std::map<std::string, std::vector<int>> claimed;
    std::ifstream text("run.xac");
    std::string component;
    for (std::string line; std::getline(text, line);) {
      const std::size_t numbers = std::min<std::size_t>(line.size(), 26);
      if (const std::string name = line.substr(0, line.find("  ", 1)); name.size() > 1) component = name;
      std::istringstream words(line.substr(numbers));
      double results[4];
      std::string code;
      for (double& result : results) words >> result;
      if (!(words >> code)) continue;
      int figures = 0;
      if (!(words >> figures)) figures = 6;  // none are given where the result is zero
      claimed[component.substr(1, component.find('(') - 1)].push_back(figures);
    }
    return claimed;
  }

  /// One unit of a number in its last right figure.
  static double lastUnit(double number, int figures) {
    return number == 0 ? 0 : std::pow(10, std::floor(std::log10(std::abs(number))) + 1 - figures);
  }

  static void write(const std::string& file, const std::string& text) { std::ofstream(file) << text; }

 private:
  har::Unnoticed quietly_;
};
