// Numbers as text, and text as numbers.

#include "support/numbers.h"

#include <cfenv>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "support/constants.h"
#include "support/failure.h"
#include "support/names.h"

std::string rightAligned(std::int64_t value, int width) {
  char text[32];
  return {text, static_cast<std::size_t>(
                    std::snprintf(text, sizeof text, "%*lld", width, static_cast<long long>(value)))};
}

std::string kgr2dnc(float value, int decimals) {
  char text[64];
  return {text, static_cast<std::size_t>(
                    std::snprintf(text, sizeof text, "%.*f", decimals, static_cast<double>(value)))};
}

namespace {
/// A zero, the digits after the point and the exponent: 0.2E+07.
std::string exponentForm(double value, int decimals) {
  char text[64];
  std::snprintf(text, sizeof text, "%.*E", decimals - 1, std::fabs(value));
  const std::string_view all = text;
  const std::size_t e = all.find('E');
  std::string digits(all.substr(0, e));
  std::erase(digits, '.');
  char exponent[16];
  std::snprintf(exponent, sizeof exponent, "E%+03d", std::atoi(text + e + 1) + 1);
  return (value < 0 ? "-0." : "0.") + digits + exponent;
}
}  // namespace

std::string rtoch(float value, int width, int decimals) {
  require(decimals >= 0 && width >= decimals + 3, "E-NDEC too large");
  const auto room = static_cast<std::size_t>(width - 1);
  const double limit = 0.95 * std::pow(10.0, width - decimals - (value < 0 ? 3 : 2));
  std::string text;
  if (std::fabs(value) < limit) {
    text = kgr2dnc(value, decimals);
  } else if (std::isfinite(value) && decimals > 0) {
    text = exponentForm(value, decimals);
    if (text.size() == room + 1) text.erase(text.find('0'), 1);
  }
  if (text.empty() || text.size() > room) text = (value < 0 ? "-" : "+") + std::string(room - 1, '*');
  return std::string(room - text.size(), ' ') + text + (value == 0 ? '*' : ' ');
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
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec == std::errc()) return value;
  return refuse("largest integer allowed is " + std::to_string(constants::largestInteger));
}

std::optional<int> ovctai(std::string_view text) {
  if (!text.starts_with('-')) return ovctip(text);
  const std::optional<int> value = ovctip(text.substr(1));
  return value ? std::optional(-*value) : std::nullopt;
}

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
  if (text.find(' ') != std::string_view::npos) return std::nullopt;
  std::vector<int> values;
  while (true) {
    const std::size_t comma = text.find(',');
    const std::optional<int> value = ovctip(text.substr(0, comma));
    if (!value) return std::nullopt;
    values.push_back(*value);
    if (comma == std::string_view::npos) return values;
    text.remove_prefix(comma + 1);
  }
}
