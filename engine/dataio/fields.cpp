// Texts and numbers in columns of a fixed width.

#include "dataio/fields.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

// Formats reals and texts for columns, so that a value never widens its field: a number that is
// too long becomes asterisks, a text is cut. Reals take fixed-point form where their size allows
// and otherwise go through a shared routine that chooses between fixed-point and exponent form.
std::string rightIn(const std::string& text, int width) {
  return std::ssize(text) > width ? std::string(width, '*') : rightAligned(text, width);
}

/// With this many digits, and an exponent where the value is below 0.1 or has more digits before its point.
std::string general(float value, int width, int digits, int exponentDecimals) {
  constexpr int exponentRoom = 4;
  if (!std::isfinite(value))
    return rightIn(std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity", width);
  const int exponent = exponentOf(value, std::max(digits - 1, 0));
  if (exponent < -1 || exponent >= digits) return rightIn(withExponent(value, exponentDecimals), width);
  // In realField 12.5 has exponent 1, hence 8 - 1 - 1 = 6 decimals: 12.500000 in 11 places, then
  // four blanks where an exponent would stand.
  return rightIn(withDecimals(value, digits - 1 - exponent), width - exponentRoom) +
         std::string(exponentRoom, ' ');
}

}  // namespace

std::string ovptcs(Alignment position, std::string_view text, std::size_t width) {
  require(width > 2, "E-WIDTH too small");
  text = withoutTrailingBlanks(text);
  if (text.size() > width) return std::string(text.substr(0, width - 2)) + "..";
  const std::size_t free = width - text.size();
  // An odd blank goes to the right when centring: "ab" in 5 places gets one before and two after.
  const std::size_t before = position == Alignment::Left ? 0 : position == Alignment::Right ? free : free / 2;
  return padded(std::string(before, ' ') + std::string(text), width);
}

std::string realField(float value) {
  return general(value, 15, 8, 8);
}

void sayReals(std::span<const float> values) {
  std::string line;
  for (std::size_t i = 0; i < values.size(); ++i) {
    line += (line.empty() ? "" : " ") + realField(values[i]);
    if (i % 5 == 4 || i + 1 == values.size()) say("{}", line), line.clear();
  }
}

std::string tableField(float value, int width, int decimals) {
  // For width 10 and 3 decimals the limit is 999999. Negative values must stay above -99999.9, as
  // the sign takes a place. NaN and infinities fail the test and go on to general.
  const double limit = std::pow(10.0, width - decimals - 1) - 1;
  if (value < limit && value > -limit / 10) return rightIn(withDecimals(value, decimals), width);
  return general(value, width, decimals, std::max(decimals - 1, 0));
}

std::string exponentField(float value) {
  // One digit before the point becomes none, and the power of ten one more.
  std::string text = withExponent(value, 11);
  const bool negative = text.front() == '-';
  if (negative) text.erase(0, 1);
  // 1.5 has exponent 0, so it becomes 0.15 with E+01; zero keeps E+00.
  const int exponent = value == 0 ? 0 : exponentOf(value, 11) + 1;
  const std::string power = (exponent < 0 ? "E-" : "E+") + fourDigits(std::abs(exponent)).substr(2);
  return rightIn((negative ? "-0." : "0.") + text.substr(0, 1) + text.substr(2, 11) + power, 20);
}

std::string fourDigits(int number) {
  return withZeros(number, 4);
}
