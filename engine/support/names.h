#pragma once
// Names and words of the model: compared without regard to case, kept without trailing blanks.

#include <string>
#include <string_view>
#include <vector>

/// Whether two names are the same, whatever their case and trailing blanks.
bool sameName(std::string_view a, std::string_view b);

constexpr bool isDigit(char c) {
  return c >= '0' && c <= '9';
}

std::string upperCase(std::string_view text);
std::string lowerCase(std::string_view text);

/// Without blanks at the end, or at both ends.
std::string_view withoutTrailingBlanks(std::string_view text);
std::string_view trimmed(std::string_view text);

/// A line without its comment, which "!" begins; "!!" stands for the character itself.
std::string withoutComment(std::string_view line);

/// As much of a text's beginning as so many bytes hold. It ends with a whole letter.
std::string_view beginning(std::string_view text, std::size_t bytes);

/// Padded or cut to exactly this length, as fixed-width records want it.
std::string padded(std::string_view text, std::size_t length);

/// The words of a text, split at blanks.
std::vector<std::string> wordsOf(std::string_view text);

/// Where the text ends that a double quote of a line opens; npos when the quote has no partner. One in the
/// next statement is none: a text can hold a ";" only where it is a word of its own or the name of an
/// element.
std::size_t closingQuote(std::string_view line, std::size_t quote);

/// Takes the next word off a line; empty when there is none. Each of the separators is a word of its own.
/// With quotes a text between double quotes is one word, quotes included; one that isn't closed is shown to
/// the user and no word.
std::string_view nextWord(std::string_view& line, std::string_view separators = {}, bool quotes = false);

/// A text without the double quotes around it, if it has them and something between them.
std::string_view withoutQuotes(std::string_view text);

/// What the model gives names to, as messages call it, and the longest name allowed.
struct NameKind {
  const char* name;
  int longest;
};
namespace names {
inline constexpr NameKind coefficient{"Coefficient", 12}, variable{"Variable", 15},
    levelsVariable{"Levels variable", 12}, equation{"Equation", 20}, complementarity{"Complementarity", 10},
    set{"Set", 12}, setElement{"Set element", 12}, logicalFile{"Logical file", 20};
}

/// What is wrong with a name: "Set names must begin with a letter."; empty when nothing is.
std::string ovchname(const NameKind& kind, std::string_view name);
