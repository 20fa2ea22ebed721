#pragma once
// Runs of the sample economy, with the files and the closure of its Command file.

#include "run_test.h"

class EconomyRun : public RunTest {
 protected:
  static void makeEconomy(const std::vector<std::string>& options = {}) {
    std::vector<std::string> words{std::filesystem::path(PROGRAM).string(), "."};
    words.insert(words.end(), options.begin(), options.end());
    ASSERT_EQ(ChildProcess(ECONOMY, words, "economy.out").wait(), 0) << contentOf("economy.out");
  }

  /// What the sample's Command file says before its shocks, followed by other ones.
  static std::string commands(const std::string& shocks) {
    const std::string sample = contentOf(SAMPLE);
    return sample.substr(0, sample.find("\nshock ")) + "\nverbal description = A test;\n" + shocks;
  }
};
