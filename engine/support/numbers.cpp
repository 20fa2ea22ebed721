// Numbers as text, and text as numbers.

#include "support/numbers.h"

#include <algorithm>
#include <cfenv>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <limits>

#include "support/failure.h"
#include "support/names.h"

namespace {

/// Tables hold many numbers, which this writes faster than printf.
std::string shown(double value, std::chars_format format, int decimals) {
  char text[400];
  return {text, std::to_chars(text, std::end(text), value, format, decimals).ptr};
}

}  // namespace

std::string rightAligned(const std::string& number, int width) {
  // The difference is signed, so a number wider than the field gets no blanks and is never cut.
  return std::string(std::max<std::int64_t>(0, width - std::ssize(number)), ' ') + number;
}

std::string rightAligned(std::int64_t value, int width) {
  return rightAligned(std::to_string(value), width);
}

std::string withDecimals(double value, int decimals) {
  return shown(value, std::chars_format::fixed, decimals) + (decimals == 0 ? "." : "");
}

std::string withExponent(double value, int decimals) {
  return upperCase(shown(value, std::chars_format::scientific, decimals));
}

int exponentOf(double value, int decimals) {
  const std::string text = shown(value, std::chars_format::scientific, decimals);
  return std::atoi(text.c_str() + text.find('e') + 1);
}

std::string withZeros(int value, std::size_t width) {
  const std::string digits = std::to_string(value);
  return std::string(width - std::min(width, digits.size()), '0') + digits;
}

std::string letteredNumber(char first, int value) {
  // The letters form a ring of 25 without R and S, with [ after Z. From U, 7012 is seven letters
  // on: A012; from T, 1000 wraps round to U000.
  constexpr std::string_view letters = "UVWXYZ[ABCDEFGHIJKLMNOPQT";
  const std::size_t thousands = value / 1000;
  require(thousands < letters.size(), "E-Not enough headers");
  return letters[(letters.find(first) + thousands) % letters.size()] + withZeros(value % 1000, 3);
}

std::optional<int> ovctip(std::string_view text, std::string* refusal) {
  const auto refuse = [&](const std::string& reason) {
    if (refusal) *refusal = reason;
    return std::nullopt;
  };
  text = withoutTrailingBlanks(text);
  if (text.empty()) return refuse("found no digit");
  const std::size_t odd = text.find_first_not_of("0123456789");
  if (odd != std::string_view::npos)
    return refuse(std::string("found ") + text[odd] + " which is not a digit");
  int value = 0;
  // Only digits are left here, so the one way to fail is a value too large for an int, such as
  // 2147483648.
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc()) return value;
  return refuse("largest integer allowed is " + std::to_string(std::numeric_limits<int>::max()));
}

// What follows the minus must pass ovctip() by itself, so "-" and "--5" are refused, and so is
// -2147483648, whose digits alone exceed the largest int.
std::optional<int> ovctai(std::string_view text) {
  if (!text.starts_with('-')) return ovctip(text);
  const std::optional<int> value = ovctip(text.substr(1));
  return value ? std::optional(-*value) : std::nullopt;
}

// The form is checked before strtof() sees it, as that would also take "inf", hexadecimal numbers
// and blanks in front. 1.5D3 becomes 1.5E3 and gives 1500.
std::optional<float> ovchtr(std::string_view text) {
  std::string number(withoutTrailingBlanks(text));
  bool digits = false, point = false, exponent = false;
  for (std::size_t i = 0; i < number.size(); ++i) {
    char& c = number[i];
    if (c >= '0' && c <= '9') {
      digits = true;
    } else if (c == '.' && !point && !exponent) {
      point = true;
    } else if (std::string_view("EeDd").find(c) != std::string_view::npos && digits && !exponent) {
      // strtof() doesn't know D, and the test of signs below looks for E alone.
      c = 'E';
      exponent = true;
      digits = false;  // an exponent needs its own
    } else if (!((c == '+' || c == '-') && (i == 0 || number[i - 1] == 'E'))) {
      return std::nullopt;
    }
  }
  if (!digits) return std::nullopt;
  const float value = std::strtof(number.c_str(), nullptr);
  if (std::isfinite(value)) return value;
  std::feclearexcept(FE_OVERFLOW);  // no problem of the model's arithmetic
  return std::nullopt;
}

std::optional<std::vector<int>> ovpli(std::string_view text) {
  text = withoutTrailingBlanks(text);
  // ovctip() drops blanks at the end of each piece, so without this test "1 ,5" would pass.
  if (text.find(' ') != std::string_view::npos) return std::nullopt;
  std::vector<int> values;
  while (true) {
    const std::size_t comma = text.find(',');
    // An empty piece has no digit, so 1,,5 and a comma at the end are refused, as is an empty
    // text.
    const std::optional<int> value = ovctip(text.substr(0, comma));
    if (!value) return std::nullopt;
    values.push_back(*value);
    if (comma == std::string_view::npos) return values;
    text.remove_prefix(comma + 1);
  }
}
