#pragma once
// Processor time of one diagonal block, for somebody who wonders which of them takes so long.

#include <string_view>

#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/messages.h"

namespace lu {

/// Tells at its end how long it has lived.
class BlockTime {
 public:
  BlockTime(std::string_view routine, int number, int size, bool told = true)
      : routine_(routine), number_(number), size_(size), told_(told && debugs("time of blocks")) {
    if (told_) start_ = ovcpu();
  }
  BlockTime(const BlockTime&) = delete;
  BlockTime& operator=(const BlockTime&) = delete;
  ~BlockTime() {
    if (!told_) return;
    say("{}. Block {}, size {} (non-triangular). CPU={} seconds", routine_, number_, size_, ovcpu() - start_);
  }

 private:
  std::string_view routine_;
  int number_, size_;
  bool told_;
  float start_ = 0;
};

}  // namespace lu
