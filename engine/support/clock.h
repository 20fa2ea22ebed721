#pragma once
// Dates, elapsed time and processor time.

#include <chrono>
#include <string>
#include <string_view>

/// Now, for example "at 14:05:09 on 05-MAR-2013"; the time alone.
std::string ovtdc();
std::string ovtime();

using Moment = std::chrono::steady_clock::time_point;
inline Moment now() {
  return std::chrono::steady_clock::now();
}

std::int64_t secondsSince(Moment moment);

/// When the run started.
inline const Moment runStart = now();

/// A time as users see it: " 2 minutes,  5 seconds."
std::string elapsedText(std::int64_t seconds);
/// Tells how long it is since a moment; the label says of what, for example " Total elapsed time is:".
void ovrelaps(std::string_view label, Moment since);

/// Seconds of processor time that the program has used.
float ovcpu();
