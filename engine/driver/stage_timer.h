#pragma once

#include <exception>
#include <string>

#include "support/clock.h"
#include "support/messages.h"

/// Tells how long a stage took, if the user wants to know.
class StageTimer {
 public:
  StageTimer(bool reports, std::string stage) : reports_(reports), stage_(std::move(stage)) {}
  ~StageTimer() {
    if (!reports_ || std::uncaught_exceptions() > 0) return;
    say("[CPU for {} is {} seconds.]", stage_, ovcpu() - cpu_);
    ovrelaps(filled("Elapsed time for {} is:", stage_), start_);
  }

 private:
  bool reports_;
  std::string stage_;
  float cpu_ = ovcpu();
  Moment start_ = now();
};
