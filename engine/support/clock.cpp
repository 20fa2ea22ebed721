// Dates, elapsed time and processor time.

#include "support/clock.h"

#include <ctime>

#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {
std::string localTime(const char* format) {
  const std::time_t time = std::time(nullptr);
  std::tm parts{};
  localtime_r(&time, &parts);
  char text[64];
  // strftime gives the length written, or 0 when the text doesn't fit, which makes an empty
  // string.
  return {text, std::strftime(text, sizeof text, format, &parts)};
}

std::string ovdate() {
  return upperCase(localTime("%d-%b-%Y"));
}
}  // namespace

std::string ovtime() {
  return localTime("%H:%M:%S");
}

std::string ovtdc() {
  return "at " + ovtime() + " on " + ovdate();
}

std::string elapsedText(std::int64_t seconds) {
  // Negative times end here too.
  if (seconds < 1) return "less than one second.";
  struct Unit {
    std::int64_t seconds;
    int width;
    const char* name;
  };
  constexpr Unit units[] = {
      {86400, 4, " days, "}, {3600, 2, " hours, "}, {60, 2, " minutes, "}, {1, 2, " seconds."}};
  std::string text;
  // From the largest unit down, each takes its share and leaves the rest: 3725 gives no days, 1
  // hour with 125 left, 2 minutes with 5 left, so " 1 hours,  2 minutes,  5 seconds."
  for (const Unit& unit : units) {
    if (const std::int64_t count = seconds / unit.seconds; count > 0)
      text += rightAligned(count, unit.width) + unit.name;
    seconds %= unit.seconds;
  }
  return text;
}

std::int64_t secondsSince(Moment moment) {
  return std::chrono::duration_cast<std::chrono::seconds>(now() - moment).count();
}

void ovrelaps(std::string_view label, Moment since) {
  const std::string elapsed = elapsedText(secondsSince(since));
  // With the blank between them, 78 characters make a line of 79, which stays below the usual
  // width of 80.
  if (label.size() + elapsed.size() > 78) {
    say("{}\n  {}", label, elapsed);
  } else {
    say("{} {}", label, elapsed);
  }
}

float ovcpu() {
  // The cast comes before the division, which would otherwise drop fractions of a second.
  return static_cast<float>(std::clock()) / CLOCKS_PER_SEC;
}
