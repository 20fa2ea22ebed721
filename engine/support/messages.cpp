// Messages to the user: values as text, and the breaking of a message into lines. Where the lines go is in
// log.cpp.

#include "support/messages.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <utility>

#include "support/held_messages.h"
#include "support/log.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

constexpr int terminalWidth = 79;  // after the blank that begins each line

/// How many letters a text has. One that isn't English takes several bytes.
std::size_t letters(std::string_view text) {
  return static_cast<std::size_t>(
      std::ranges::count_if(text, [](char c) { return (static_cast<unsigned char>(c) & 0xC0) != 0x80; }));
}

/// How many bytes the first letters of a text take.
std::size_t bytesOf(std::string_view text, std::size_t wanted) {
  std::size_t end = 0;
  while (end < text.size() && letters(text.substr(0, end + 1)) <= wanted) ++end;
  return end;
}

/// Builds the lines of one message piece by piece. A piece that doesn't fit begins a new line; one that is
/// longer than a line is broken at a blank in the second half of the line, if there is one.
class LineBreaker {
 public:
  explicit LineBreaker(int width) : width_(std::max(width, 4)) {}

  void add(std::string_view piece) {
    endsInBreak_ = false;
    if (!fits(piece) && best_ > 0) {
      const std::string rest = line_.substr(best_);
      line_.resize(best_);
      finishLine();
      if (comment_) line_ = " !";
      line_ += rest;
    }
    if (!fits(piece) && !line_.empty()) piece = withoutMarks(piece);
    if (piece.empty()) return;
    if (!fits(piece) && !line_.empty()) continueOnNewLine();
    while (!fits(piece)) {
      const std::size_t room = bytesOf(piece, width_ - letters(line_));
      const std::size_t blank = piece.rfind(' ', room - 1);
      const std::size_t cut = blank == std::string_view::npos || blank + 1 < width_ / 2 ? room : blank + 1;
      line_ += piece.substr(0, cut);
      piece.remove_prefix(cut);
      continueOnNewLine();
    }
    line_ += piece;
  }

  /// A name is never cut: one that is too long for a line has a longer one.
  void addWhole(std::string_view name) {
    if (fits(name)) return add(name);
    endsInBreak_ = false;
    if (!withoutTrailingBlanks(line_).empty()) continueOnNewLine();
    line_ += name;
  }

  void bestBreak() { best_ = line_.size(); }

  void lineBreak() {
    finishLine();
    comment_ = false;
    endsInBreak_ = true;
    plain_ = false;
  }

  void newPage() {
    if (!line_.empty()) finishLine();
    lines_.push_back("\f");
    comment_ = endsInBreak_ = plain_ = false;
  }

  std::vector<std::string> finish() {
    if (!line_.empty() || endsInBreak_ || plain_) finishLine();
    return std::move(lines_);
  }

 private:
  bool fits(std::string_view piece) const {
    constexpr std::size_t longestLetter = 4;  // the rest of a long piece needn't be counted
    return letters(line_) + letters(piece.substr(0, longestLetter * width_ + 1)) <= width_;
  }

  /// No line begins with a mark that closes a word or a sentence: it stays behind the word, or takes it along
  /// to the next line. Answers what follows the marks.
  std::string_view withoutMarks(std::string_view piece) {
    const std::size_t end = std::min(piece.find_first_not_of(".,;:)]'\""), piece.size());
    if (end == 0) return piece;
    if (!fits(piece.substr(0, end))) {
      const std::size_t word = line_.find_last_of(' ');
      if (word != std::string::npos && word >= width_ / 2) {
        const std::string last = line_.substr(word + 1);
        line_.resize(word);
        continueOnNewLine();
        line_ += last;
      }
    }
    line_ += piece.substr(0, end);
    return piece.substr(end);
  }

  void finishLine() {
    comment_ = line_.starts_with('!') || line_.starts_with(" !");
    lines_.emplace_back(withoutTrailingBlanks(line_));
    line_.clear();
    best_ = 0;
  }
  void continueOnNewLine() {
    finishLine();
    if (comment_) line_ = "!";
  }

  std::size_t width_;
  std::vector<std::string> lines_;
  std::string line_;
  std::size_t best_ = 0;      // where this line is best broken; 0 for nowhere
  bool comment_ = false;      // the line before this one is a comment that goes on
  bool endsInBreak_ = false;  // nothing has followed the last line break
  bool plain_ = true;         // no line break so far: an empty message is an empty line
};

/// Whether a place for a value stands there, between quotes.
bool isQuoted(std::string_view text, std::size_t place) {
  return place > 0 && place + 2 < text.size() && text[place] == '{' &&
         (text[place - 1] == '\'' || text[place - 1] == '"') && text[place + 2] == text[place - 1];
}

std::vector<std::string>* waiting = nullptr;  // lines that are told later

void tell(const std::string& line) {
  waiting ? waiting->push_back(line) : showLine(line);
}

}  // namespace

namespace messages {

std::string shown(double value) {
  return shown(static_cast<float>(value));
}

std::string shown(float value) {
  if (!std::isfinite(value)) return std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity";
  if (value == 0) return "0.0000000";
  const int power = exponentOf(value, 7);  // eight digits are all that a real has
  if (power >= -1 && power <= 7) return withDecimals(value, 7 - power);
  char digits[32];
  std::string text(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::scientific).ptr);
  const std::size_t exponent = text.find('e');
  std::string mantissa = text.substr(0, exponent);
  if (mantissa.find('.') == std::string::npos) mantissa += '.';
  mantissa.resize(mantissa.find('.') + 9, '0');
  return mantissa + upperCase(text.substr(exponent));
}

std::string shown(std::string_view text) {
  return std::string(withoutTrailingBlanks(text));
}

std::string fill(std::string_view text, const std::vector<std::string>& values) {
  std::string result;
  std::size_t next = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text.substr(i, 2) == "{}" && next < values.size()) {
      result += values[next++];
      ++i;
    } else {
      result += text[i];
    }
  }
  return result;
}

std::vector<std::string> lines(std::string_view text, const std::vector<std::string>& values, int width) {
  LineBreaker breaker(width);
  std::size_t next = 0;
  while (!text.empty()) {
    const std::size_t end = std::min({text.find_first_of("\n\f\b"), text.find("{}"), text.size()});
    if (next < values.size() && isQuoted(text, end)) {  // a name keeps its quotes
      if (end > 1) breaker.add(text.substr(0, end - 1));
      const std::string& value = values[next++];
      const std::string name = text[end - 1] + value + text[end - 1];
      const bool isName = value.find(' ') == std::string::npos || value.find('/') != std::string::npos;
      isName ? breaker.addWhole(name) : breaker.add(name);
      text.remove_prefix(end + 3);
      continue;
    }
    if (end > 0) breaker.add(text.substr(0, end));
    text.remove_prefix(end);
    if (text.empty()) break;
    switch (text.front()) {
      case '\n':
        breaker.lineBreak();
        break;
      case '\f':
        breaker.newPage();
        break;
      case '\b':
        breaker.bestBreak();
        break;
      default:
        breaker.add(next < values.size() ? values[next] : std::string_view());
        ++next;
        text.remove_prefix(1);
    }
    text.remove_prefix(1);
  }
  return breaker.finish();
}

void write(std::string_view text, const std::vector<std::string>& values) {
  std::vector<std::string> shownValues = values;
  int replaced = 0;
  for (std::string& value : shownValues) {
    for (char& c : value) {
      if (static_cast<unsigned char>(c) >= 32 && c != 127) continue;
      c = '?';
      ++replaced;
    }
  }
  for (const std::string& line : lines(text, shownValues, terminalWidth)) tell(line);
  if (replaced > 0) tell(fill("[[{} control characters replaced in above by ?]]", {shown(replaced)}));
}

}  // namespace messages

void sayLines(std::string_view text) {
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    say("{}", text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

HeldMessages::HeldMessages() : before_(std::exchange(waiting, &lines_)) {}

HeldMessages::~HeldMessages() {
  tellAfter([] {});
}

void HeldMessages::tellAfter(const std::function<void()>& first) {
  waiting = before_;
  first();
  for (const std::string& line : std::exchange(lines_, {})) tell(line);
}
