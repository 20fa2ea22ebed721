#pragma once

#include <exception>
#include <string>

#include "support/clock.h"
#include "support/messages.h"

/// Tells how long a stage took, if the user wants to know.
class StageTimer {
 public:
  /// The elapsed time can have a name of its own.
  StageTimer(bool reports, const std::string& stage, std::string elapsed = {})
      : reports_(reports), stage_(stage), elapsed_(elapsed.empty() ? stage : std::move(elapsed)) {}
  ~StageTimer() {
    if (!reports_ || std::uncaught_exceptions() > 0) return;
    say("[CPU for {} is {} seconds.]", stage_, ovcpu() - cpu_);
    ovrelaps(filled("Elapsed time for {} is:", elapsed_), start_);
  }

 private:
  bool reports_;
  std::string stage_, elapsed_;
  float cpu_ = ovcpu();
  Moment start_ = now();
};
