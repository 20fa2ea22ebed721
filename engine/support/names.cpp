// Names and words of the model.

#include "support/names.h"

#include <algorithm>
#include <cctype>

#include "support/messages.h"

namespace {
// The cast matters here and in the two functions below: where char is signed, bytes from 128 on
// are negative, and the functions of cctype are undefined for such values.
char lower(char c) {
  return static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
}
char upper(char c) {
  return static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
}
bool isLetter(char c) {
  return std::isalpha(static_cast<unsigned char>(c)) != 0;
}
}  // namespace

// Compares through lower on both sides without building new strings. Blanks at the front still
// count.
bool sameName(std::string_view a, std::string_view b) {
  a = withoutTrailingBlanks(a);
  b = withoutTrailingBlanks(b);
  return std::ranges::equal(a, b, {}, lower, lower);
}

std::string upperCase(std::string_view text) {
  std::string result(text);
  std::ranges::transform(result, result.begin(), upper);
  return result;
}

std::string lowerCase(std::string_view text) {
  std::string result(text);
  std::ranges::transform(result, result.begin(), lower);
  return result;
}

std::string_view withoutTrailingBlanks(std::string_view text) {
  // For a text of blanks alone, find_last_not_of gives npos, and adding 1 wraps it to 0: the
  // result is empty. Tabs are kept.
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::string_view trimmed(std::string_view text) {
  const auto first = text.find_first_not_of(' ');
  return first == std::string_view::npos ? std::string_view() : withoutTrailingBlanks(text.substr(first));
}

// A doubled "!!" stands for one "!" of the text, and a single one begins the comment: "a!!b ! c"
// gives "a!b ".
std::string withoutComment(std::string_view line) {
  std::string kept;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '!') {
      if (i + 1 == line.size() || line[i + 1] != '!') break;
      ++i;
    }
    kept += line[i];
  }
  return kept;
}

// Cuts without splitting a UTF-8 letter: if the first byte left out continues a letter, the cut
// moves back to where that letter begins. "né" cut to 2 bytes gives "n".
std::string_view beginning(std::string_view text, std::size_t bytes) {
  if (text.size() <= bytes) return text;
  std::size_t end = bytes;
  while (end > 0 && (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80) --end;
  // When the first letter alone is longer than the limit, it is split after all, so that the
  // result isn't empty.
  return text.substr(0, end > 0 ? end : bytes);
}

// The result has exactly this many bytes; where beginning stopped short of a split letter, blanks
// fill the gap.
std::string padded(std::string_view text, std::size_t length) {
  std::string result(beginning(text, length));
  result.resize(length, ' ');
  return result;
}

std::vector<std::string> wordsOf(std::string_view text) {
  std::vector<std::string> words;
  for (std::size_t at = text.find_first_not_of(' '); at != std::string_view::npos;) {
    const std::size_t end = std::min(text.find(' ', at), text.size());
    words.emplace_back(text.substr(at, end - at));
    at = text.find_first_not_of(' ', end);
  }
  return words;
}

std::size_t closingQuote(std::string_view line, std::size_t quote) {
  constexpr std::string_view before = " \t=;(,", behind = " \t=;),";
  const std::size_t closing = line.find('"', quote + 1);
  // A quote that closes before the next semicolon is accepted at once. With a semicolon between,
  // as in "a;b", both quotes must also stand at the edges of a word; in 5" x; y" the first one
  // follows a digit, so there is no closing quote.
  if (closing == std::string_view::npos || closing < line.find(';', quote)) return closing;
  const bool beginsWord = quote == 0 || before.find(line[quote - 1]) != std::string_view::npos;
  const bool endsWord =
      closing + 1 == line.size() || behind.find(line[closing + 1]) != std::string_view::npos;
  return beginsWord && endsWord ? closing : std::string_view::npos;
}

// Takes the word off the front of the line and returns a view into the same text. A separator is a
// word of its own: with "=" as separator, "a=b" gives "a", "=" and "b".
std::string_view nextWord(std::string_view& line, std::string_view separators, bool quotes) {
  const std::size_t start = std::min(line.find_first_not_of(" \t"), line.size());
  line.remove_prefix(start);
  if (line.empty()) return {};
  std::size_t length = 1;
  if (quotes && line.front() == '"') {
    // Without a closing quote npos + 1 wraps to 0; the rest of the line is then dropped, and the
    // caller gets an empty word as at the end of a line.
    length = closingQuote(line, 0) + 1;
    if (length == 0) {
      line = {};
      return {};
    }
  } else if (separators.find(line.front()) == std::string_view::npos) {
    const std::string ends = " \t" + std::string(separators);
    for (; length < line.size() && ends.find(line[length]) == std::string::npos; ++length) {
      if (!quotes || line[length] != '"') continue;
      const std::size_t closing = closingQuote(line, length);  // as in x("green tea"); 5" has none
      // Jumping to the closing quote keeps blanks and separators between the quotes in the word;
      // the loop then steps past it.
      if (closing != std::string_view::npos) length = closing;
    }
  }
  const std::string_view word = line.substr(0, length);
  line.remove_prefix(length);
  return word;
}

std::string_view withoutQuotes(std::string_view text) {
  const std::string_view whole = withoutTrailingBlanks(text);
  // Takes off just one pair around the whole text: "" and "a" "b" stay as they are. A text that
  // isn't quoted keeps its trailing blanks.
  const bool quoted = whole.size() > 2 && whole.front() == '"' && whole.find('"', 1) == whole.size() - 1;
  return quoted ? whole.substr(1, whole.size() - 2) : text;
}

// Answers with the message for the first rule that the name breaks, or with an empty text when it
// keeps them all. Trailing blanks don't count towards the length.
std::string ovchname(const NameKind& kind, std::string_view name) {
  name = withoutTrailingBlanks(name);
  if (name.empty() || !isLetter(name.front())) return filled("{} names must begin with a letter.", kind.name);
  if (name.size() > static_cast<std::size_t>(kind.longest)) {
    return filled("{} names are restricted to {} characters.", kind.name, kind.longest);
  }
  const auto allowed = [](char c) { return isLetter(c) || isDigit(c) || c == '_' || c == '@'; };
  if (std::ranges::all_of(name, allowed)) return {};
  return filled("{} names can contain only letters, digits, \"_\" or \"@\".", kind.name);
}
