#pragma once
// The whole model on the data of a sample economy, after its first pass.

#include <filesystem>
#include <string>
#include <vector>

#include "eqsystem/sizes.h"
#include "model_run.h"
#include "support/system.h"
#include "tarsalo/program.h"

/// Writes the data of a sample economy and answers where.
inline std::filesystem::path sampleData(const std::vector<std::string>& size) {
  const std::filesystem::path data =
      std::filesystem::temp_directory_path() / ("economy" + std::to_string(getpid()));
  std::vector<std::string> words{TARSALO_MODEL, data.string()};
  words.insert(words.end(), size.begin(), size.end());
  std::filesystem::create_directories(data);
  EXPECT_EQ(ChildProcess(ECONOMY_PROGRAM, words, data / "log").wait(), 0);
  std::filesystem::current_path(data);
  return data;
}

class EconomyTest : public ModelRun {
 protected:
  explicit EconomyTest(const std::vector<std::string>& size)
      : ModelRun(tarsalo_model::program, TARSALO_MODEL, sampleData(size)) {
    kgpreq();
  }
  ~EconomyTest() override {
    const std::filesystem::path data = std::filesystem::current_path();
    std::filesystem::current_path("/");
    std::filesystem::remove_all(data);
  }
};
