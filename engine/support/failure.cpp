// Failures and their traceback.

#include "support/failure.h"

#include "support/messages.h"

namespace {
std::string untold;  // the code of a failure whose first traceback line is still to come
int warnings = 0;
std::string lastWarning;
}  // namespace

void fail(std::string_view code) {
  untold = code;
  throw Failure(std::string(code));
}

void failInternally(std::string_view code) {
  ovbas1::ovinternalerroroccurred = true;
  say("\n  A fatal error has occurred while running this program.\n This is probably the result of an internal "
      "program error.");
  fail(code);
}

Routine::~Routine() {
  if (std::uncaught_exceptions() <= exceptions_) return;
  if (untold.empty()) {
    say("  (ERROR RETURN FROM ROUTINE: {})", name_);
  } else {
    say("\n  (ERROR RETURN FROM ROUTINE: {})\n  ({})", name_, untold);
    untold.clear();
  }
}

void noteWarning(std::string_view code) {
  ++warnings;
  lastWarning = code;
}
