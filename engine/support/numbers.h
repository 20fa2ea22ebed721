#pragma once
// Numbers as text, and text as numbers.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// A number with blanks before it, at least this wide.
std::string rightAligned(const std::string& number, int width);
std::string rightAligned(std::int64_t value, int width);

/// A number with this many decimals, and always a point: 3.50, 3.
std::string withDecimals(double value, int decimals);
/// The same with one digit before the point and a power of ten: 3.50E+00.
std::string withExponent(double value, int decimals);
/// That power of ten.
int exponentOf(double value, int decimals);

/// A number that isn't negative, with zeros before it: 00018.
std::string withZeros(int value, std::size_t width);

/// A number below 25,000 in four characters, as headers have them: three digits behind a letter, which counts
/// the thousands from this one. After U999 comes V000.
std::string letteredNumber(char first, int value);

/// The number that a text holds; nothing else may stand in it, blanks included. The reason for a refusal
/// reads "found a which is not a digit".
std::optional<int> ovctip(std::string_view text, std::string* refusal = nullptr);  ///< zero or positive
std::optional<int> ovctai(std::string_view text);    ///< may begin with a minus sign
std::optional<float> ovchtr(std::string_view text);  ///< exponents after E or D

/// A list such as 1,5,12.
std::optional<std::vector<int>> ovpli(std::string_view text);
