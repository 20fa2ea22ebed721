// Texts and numbers in columns of a fixed width.

#include "dataio/fields.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "support/failure.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

std::string printed(const char* format, int decimals, float value) {
  char text[128];
  std::snprintf(text, sizeof text, format, decimals, static_cast<double>(value));
  return text;
}

/// The power of ten of a value that is rounded to this many digits.
int exponentOf(float value, int digits) {
  if (value == 0) return 0;
  const std::string text = printed("%.*E", digits - 1, value);
  return std::atoi(text.c_str() + text.find('E') + 1);
}

std::string rightIn(std::string text, int width) {
  const auto room = static_cast<std::size_t>(width);
  if (text.size() > room) return std::string(room, '*');
  return std::string(room - text.size(), ' ') + text;
}

/// With this many digits, and an exponent where the value is below 0.1 or has more digits before its point.
std::string general(float value, int width, int digits, int exponentDecimals) {
  constexpr int exponentRoom = 4;
  if (!std::isfinite(value))
    return rightIn(std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity", width);
  const int exponent = exponentOf(value, std::max(digits, 1));
  if (exponent < -1 || exponent >= digits) return rightIn(printed("%.*E", exponentDecimals, value), width);
  return rightIn(printed("%#.*f", digits - 1 - exponent, value), width - exponentRoom) +
         std::string(exponentRoom, ' ');
}

}  // namespace

std::string ovptcs(Alignment position, std::string_view text, std::size_t width) {
  require(width > 2, "E-WIDTH too small");
  text = withoutTrailingBlanks(text);
  if (text.size() > width) return std::string(text.substr(0, width - 2)) + "..";
  const std::size_t free = width - text.size();
  const std::size_t before = position == Alignment::Left ? 0 : position == Alignment::Right ? free : free / 2;
  return padded(std::string(before, ' ') + std::string(text), width);
}

std::string realField(float value) {
  return general(value, 15, 8, 8);
}

std::string tableField(float value, int width, int decimals) {
  const double limit = std::pow(10.0, width - decimals - 1) - 1;
  if (value < limit && value > -limit / 10) return rightIn(printed("%#.*f", decimals, value), width);
  return general(value, width, decimals, std::max(decimals - 1, 0));
}

std::string exponentField(float value) {
  // One digit before the point becomes none, and the power of ten one more.
  std::string text = printed("%.*E", 11, value);
  const bool negative = text.front() == '-';
  if (negative) text.erase(0, 1);
  const int exponent = value == 0 ? 0 : std::atoi(text.c_str() + text.find('E') + 1) + 1;
  const std::string power = (exponent < 0 ? "E-" : "E+") + fourDigits(std::abs(exponent)).substr(2);
  return rightIn((negative ? "-0." : "0.") + text.substr(0, 1) + text.substr(2, 11) + power, 20);
}

std::string fourDigits(int number) {
  return withZeros(number, 4);
}
