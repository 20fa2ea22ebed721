#pragma once
// The small model of tests/trade.model as a run has it before its first pass: registry, values and sizes. The
// Command file is a text.

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "driver/run_position.h"
#include "eqsystem/sizes.h"
#include "registry/auxiliary_files.h"
#include "registry/rxinc1.h"
#include "setup/command_file.h"
#include "setup/pass_plan.h"
#include "statements/pass.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "trade/program.h"

/// Runs the formulas of the model: first to fix its sets, then for their values.
inline void runFormulas(const Model& program, const char* auxiliaryFiles) {
  loadAuxiliaryFiles(auxiliaryFiles, program.creation);
  setModel(program);
  rxinc1::smnd.assign(rxinc1::numvc, 'y');
  for (const bool preliminary : {true, false}) {
    kgpf1 = preliminary ? RunPosition{.preliminary = true}
                        : RunPosition{.subinterval = 1, .calculation = 1, .pass = 1};
    kgrftd(kgpf1);
    const Pass pass{.preliminary = preliminary, .first = !preliminary};
    for (const Driver driver : program.formulas) driver(pass);
  }
  kgpreq();
  ssalvc();
}

class TradeEconomy : public testing::Test {
 protected:
  enum Variable { x = 1, p, t, y, delB, f, w };

  TradeEconomy() {
    std::filesystem::create_directories(folder_);
    std::filesystem::current_path(folder_);
    runFormulas(trade::program, TRADE_MODEL);
    rxinc1::vclev(p) = 2;  // PRICE
    rxinc1::vclev(t) = 4;  // TAX
    rxinc1::vclev(delB) = -1;
    rxinc1::vclevc(delB) = "50";
  }
  ~TradeEconomy() override {
    std::filesystem::current_path("/");
    std::filesystem::remove_all(folder_);
  }

  /// Does something with a Command file; gives the code of the failure, if any. What the user was told is
  /// kept.
  std::string with(const std::string& commandFile, const std::function<void()>& work) {
    std::ofstream("run.cmf") << commandFile;
    testing::internal::CaptureStdout();
    const std::string code = failureOf([&] {
      kgrcmf("run.cmf");
      work();
    });
    std::fflush(stdout);
    told = testing::internal::GetCapturedStdout();
    return code;
  }

  std::string told;

 private:
  std::filesystem::path folder_ =
      std::filesystem::temp_directory_path() / ("trade" + std::to_string(getpid()));
};
