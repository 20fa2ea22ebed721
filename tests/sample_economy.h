#pragma once
// The whole model on the data of a sample economy, after its first pass.

#include <filesystem>
#include <string>
#include <vector>

#include "eqsystem/sizes.h"
#include "model_run.h"
#include "run_program.h"
#include "tarsalo/program.h"

/// Writes the data of a sample economy and answers where.
inline std::filesystem::path sampleData(const std::vector<std::string>& size) {
  std::vector<std::string> words{TARSALO_MODEL, "."};
  words.insert(words.end(), size.begin(), size.end());
  EXPECT_EQ(runProgram(ECONOMY_PROGRAM, words, "log"), 0);
  return std::filesystem::current_path();
}

class EconomyTest : public ModelRun {
 protected:
  explicit EconomyTest(const std::vector<std::string>& size)
      : ModelRun(tarsalo_model::program, TARSALO_MODEL, sampleData(size)) {
    kgpreq();
  }
};
