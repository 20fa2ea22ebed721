#pragma once
// Texts and numbers in columns of a fixed width.

#include <span>
#include <string>
#include <string_view>

enum class Alignment { Left, Centre, Right };

/// Places a text in a field. One that is too long is cut, marked by "..".
std::string ovptcs(Alignment position, std::string_view text, std::size_t width);

/// A real with eight digits in 15 places, as text files hold it. Tiny and large ones have nine and an
/// exponent.
std::string realField(float value);
/// Tells reals in such fields, five to a line.
void sayReals(std::span<const float> values);
/// A real in fixed-point form with this many decimals, or, if it is too large for that, with an exponent when
/// needed.
std::string tableField(float value, int width, int decimals);
/// A real as 0.150000000000E+01, in 20 places.
std::string exponentField(float value);

/// A number as it stands in the names of headers: 0018.
std::string fourDigits(int number);
