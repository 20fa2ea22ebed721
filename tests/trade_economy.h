#pragma once
// The small model of tests/trade.model as a run has it when the closure is chosen. The Command file is a
// text.

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "eqsystem/sizes.h"
#include "model_run.h"
#include "observed.h"
#include "setup/command_file.h"
#include "support/failure.h"
#include "trade/program.h"

class TradeEconomy : public ModelRun {
 protected:
  enum Variable { x = 1, p, t, y, delB, f, w };

  TradeEconomy() : ModelRun(trade_model::program, TRADE_MODEL) { kgpreq(); }

  /// Does something with a Command file; gives the code of the failure, if any. What the user was told is
  /// kept.
  std::string with(const std::string& commandFile, const std::function<void()>& work) {
    std::ofstream("run.cmf") << commandFile;
    std::string code;
    told = shownBy([&] {
      code = failureOf([&] {
        kgrcmf("run.cmf");
        work();
      });
    });
    return code;
  }

  std::string told;
};
