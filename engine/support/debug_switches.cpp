// The answer to a user who sets debug switches.

#include "support/debug_switches.h"

#include "support/messages.h"

void setDebugSwitches(const std::vector<int>& numbers) {
  // A number given twice counts twice; one without a row doesn't count.
  say("({} debug options set.)", std::ranges::count_if(numbers, isDebugSwitch));
  for (const int number : numbers) {
    // Must come before the search below, whose result is used without a test for the end of the
    // table.
    if (!isDebugSwitch(number)) continue;
    kgdebg::debg.set(number);
    say(" [{}: {}]", number, std::ranges::find(debugSwitches, number, &DebugSwitch::number)->effect);
  }
  for (const int number : numbers) {
    if (!isDebugSwitch(number)) say(" (Debug option {} has no effect in this program.)", number);
  }
}
