// Splits a text of the model language into its words, numbers, operators and quoted texts.

#include "parser/scanner.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <utility>

#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace language {
namespace {

constexpr std::size_t longestWord = 80;
constexpr std::string_view operators = ",()+-*/=[]{}^:<>&\\;";
constexpr std::array<std::string_view, 12> operatorWords{"LT", "LE", "GT",  "GE",  "EQ",  "NE",
                                                         "OR", "IF", "AND", "NOT", "SUM", "PROD"};
constexpr std::array<std::string_view, 2> extremes{"MAXS", "MINS"};

// The two-character signs stand before "<" and ">", because next() takes the first one that fits:
// with "<" in front, "<=" would come out as LT followed by "=". A sign yields the text of its
// word, so readers ask for "LE" and needn't ask for "<=" too.
constexpr std::pair<std::string_view, std::string_view> comparisonSigns[]{
    {"<=", "LE"}, {"<>", "NE"}, {">=", "GE"}, {"<", "LT"}, {">", "GT"}};

bool isWordCharacter(char c) {
  return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '@';
}

bool isOperatorWord(std::string_view word) {
  auto same = [word](std::string_view other) { return sameName(word, other); };
  return std::ranges::any_of(operatorWords, same) || std::ranges::any_of(extremes, same);
}

}  // namespace

// Quoted texts, labels and numbers don't match whatever they hold, so a quoted ";" can't pass for
// the end of a statement.
bool Token::is(std::string_view word) const {
  return (kind == Kind::Operator || kind == Kind::Name) && sameName(text, word);
}

Complaint tooManyBrackets(std::size_t position) {
  return {position, filled(" More than {} brackets or signs are open at once.", mostOpen)};
}

void tell(const Complaint& complaint) {
  sayLines(complaint.message);
  if (complaint.topic) ovmanref::manreftt(*complaint.topic);
}

void Scanner::skipBlanks() {
  while (at_ < text_.size()) {
    if (std::isspace(static_cast<unsigned char>(text_[at_]))) {
      ++at_;
    } else if (text_[at_] == '!' && dialect_ == Dialect::Model) {
      // Without a further line end, find gives npos, which min turns into the end of the text. The
      // line end itself is then skipped as a blank.
      at_ = std::min(text_.find('\n', at_), text_.size());
    } else {
      return;
    }
  }
}

Token Scanner::next() {
  skipBlanks();
  Token token;
  token.position = at_;
  // At the end of the text the token keeps its default kind, End, and its empty text; asking again
  // gives the same.
  if (at_ >= text_.size()) return token;
  const char c = text_[at_];
  if (c == '"' || c == '#') return enclosed(c);
  if (isWordCharacter(c) || c == '$' || c == '.') return word();
  if (c == '!') throw syntaxError(at_, " Kelmar-like comments are not allowed in \"extra\" statements.");
  if (operators.find(c) == std::string_view::npos) {
    std::size_t end = at_ + 1;
    while ((at(end) & 0xC0) == 0x80) ++end;  // a letter that isn't English takes several bytes
    throw syntaxError(
        at_, filled(" Unexpected character '{}'.\n   [ICHAR value is {}.]", text_.substr(at_, end - at_),
                    static_cast<int>(static_cast<unsigned char>(c))));
  }
  token.kind = Token::Kind::Operator;
  for (const auto& [sign, word] : comparisonSigns) {
    if (text_.substr(at_, sign.size()) != sign) continue;
    token.text = std::string(word);
    at_ += sign.size();
    return token;
  }
  token.text = std::string(1, c);
  ++at_;
  return token;
}

Token Scanner::enclosed(char quote) {
  const std::size_t opening = at_, end = text_.find(quote, opening + 1);
  // The place moves behind the closing quote even when the text is too long, so skipStatement()
  // goes on after it and a ";" inside doesn't end the statement. Without a closing quote the place
  // stays, and reading resumes one character after the opening one.
  if (end != std::string_view::npos) at_ = end + 1;
  if (end == std::string_view::npos || end - opening - 1 > longestWord) {
    throw syntaxError(opening, filled(" Expected '{}'.\n  [At most {} characters can stand before it.]",
                                      quote, longestWord));
  }
  return {quote == '"' ? Token::Kind::Quoted : Token::Kind::Label,
          std::string(text_.substr(opening + 1, end - opening - 1)), opening};
}

/// Length of the number that stands here: digits with at most one point, and in a model's description an
/// exponent.
std::size_t Scanner::numberLength() const {
  std::size_t end = at_;
  while (isDigit(at(end)) || at(end) == '.') ++end;
  const std::string_view digits = text_.substr(at_, end - at_);
  if (digits == ".") throw syntaxError(at_, " Not a real number. (No digit before or after dot.)");
  if (std::ranges::count(digits, '.') > 1) throw syntaxError(at_, " Two decimal points.");
  if (dialect_ == Dialect::Model && (at(end) == 'E' || at(end) == 'e')) {
    std::size_t exponent = end + 1;
    if (at(exponent) == '-' || at(exponent) == '+') ++exponent;
    // An E counts only with a digit behind it or behind its sign: "2e-3" has length 4, while "2em"
    // gives length 1 and word() reads it as a name.
    if (isDigit(at(exponent))) {
      while (isDigit(at(exponent))) ++exponent;
      return exponent - at_;
    }
  }
  return end - at_;
}

Token Scanner::word() {
  Token token{Token::Kind::Name, {}, at_};
  std::size_t end = at_;
  if (isDigit(text_[at_]) || text_[at_] == '.') {
    end += numberLength();
    const std::string_view digits = text_.substr(at_, end - at_);
    const bool whole = std::ranges::all_of(digits, isDigit);
    if (dialect_ == Dialect::Model && !ovchtr(digits)) throw syntaxError(at_, "This number is too large.");
    // Digits with letters right behind them are a name, such as "12a", but a number with a point
    // ends with its digits, so "1.5a" gives 1.5 and then the name a. In a Command file "12e5" is a
    // name as well, since numberLength() takes no exponent there.
    if (!whole || !isWordCharacter(at(end))) {
      token.kind = whole ? Token::Kind::Integer : Token::Kind::Real;
      token.text = digits;
      at_ = end;
      return token;
    }
  }
  if (at(end) == '$') ++end;
  while (isWordCharacter(at(end))) ++end;
  token.text = text_.substr(at_, end - at_);
  if (token.text.size() > longestWord) throw syntaxError(at_, " This word is too long.");
  if (token.text[0] == '$') {
    if (!sameName(token.text, "$POS")) throw syntaxError(at_, " Unexpected word.");
    token.kind = Token::Kind::Position;
    token.text = "$POS";
  } else if (isOperatorWord(token.text)) {
    token.kind = Token::Kind::Operator;
  }
  at_ = end;
  return token;
}

bool Scanner::accept(std::string_view word) {
  // Works on a copy, so the scanner stays where it was when another word follows or next() throws.
  Scanner ahead = *this;
  if (!ahead.next().is(word)) return false;
  *this = ahead;
  return true;
}

void Scanner::expect(std::string_view word, std::string_view message) {
  // The token is used up even when it is the wrong one. The complaint carries the place where it
  // starts, not where the scanner stands by then.
  const Token token = next();
  if (token.is(word)) return;
  throw syntaxError(token.position,
                    message.empty() ? filled(" Expecting '{}'.", word) : std::string(message));
}

Token Scanner::name(std::string_view message) {
  Token token = next();
  if (token.kind == Token::Kind::Name ||
      (token.kind == Token::Kind::Operator && std::isalpha(static_cast<unsigned char>(token.text[0])))) {
    return token;
  }
  throw syntaxError(token.position, std::string(message));
}

int Scanner::integer(std::string_view message) {
  const Token token = next();
  int value = 0;
  const char* end = token.text.data() + token.text.size();
  // from_chars reports a number too large for int as an error, so it meets the same complaint as a
  // wrong word. A sign is a token of its own, hence the result can't be negative.
  if (token.kind == Token::Kind::Integer &&
      std::from_chars(token.text.data(), end, value).ec == std::errc{}) {
    return value;
  }
  throw syntaxError(token.position, std::string(message));
}

std::string Scanner::quoted(std::string_view message) {
  Token token = next();
  if (token.kind == Token::Kind::Quoted) return std::move(token.text);
  throw syntaxError(token.position, std::string(message));
}

void Scanner::skipStatement() {
  while (at_ < text_.size()) {
    try {
      const Token token = next();
      if (token.is(";") || token.kind == Token::Kind::End) return;
    } catch (const Complaint& complaint) {
      // next() may throw without having moved, for instance at an unexpected character. Going at
      // least one character past the complaint keeps the loop from standing still.
      at_ = std::max(at_, complaint.position + 1);
    }
  }
}

}  // namespace language
