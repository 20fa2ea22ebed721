#pragma once
// Names and words of the model: compared without regard to case, kept without trailing blanks.

#include <string>
#include <string_view>
#include <vector>

/// Whether two names are the same, whatever their case and trailing blanks.
bool sameName(std::string_view a, std::string_view b);

std::string upperCase(std::string_view text);
std::string lowerCase(std::string_view text);

/// Without blanks at the end, or at both ends.
std::string_view withoutTrailingBlanks(std::string_view text);
std::string_view trimmed(std::string_view text);

/// Padded or cut to exactly this length, as fixed-width records want it.
std::string padded(std::string_view text, std::size_t length);

/// The words of a text, split at blanks.
std::vector<std::string> wordsOf(std::string_view text);
