// Numbers from text files and from the user. Every item is checked before it is taken, and a line that goes
// wrong is shown with a mark under the place.

#include "dataio/number_input.h"

#include <algorithm>

#include "support/allocation.h"
#include "support/answers.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"

namespace {

// Turns lines of text into a requested count of integers or floats. readNumbers draws lines from a
// LineSource and hands them to Request::take, which splits them with wordsAndMarks, parses the
// words through Integer or Real and unfolds repeats into values. A bad line is shown with a mark;
// then the whole request starts again if the source is a terminal and settings.askAgain is on,
// else the run fails. Words are views into their line, on which showRefusal relies to find the
// column.
constexpr std::size_t longestLine = 500;

/// What is wrong with a word, and where in it (from 1).
struct Refusal {
  // Empty when the word was accepted; Request::take tests this and not the position.
  std::string message;
  std::size_t position = 0;
};

/// Whole numbers and reals differ in what an item may be and in a few words.
struct Integer {
  using Value = int;
  static constexpr const char* kind = "integer";
  static constexpr const char* kinds = "integers";
  static constexpr const char* again = "integer";

  static Refusal take(std::string_view word, int& repeat, int& value) {
    const std::size_t star = word.find('*');
    const bool repeated = star != std::string_view::npos;
    if (repeated && star > 0 && star + 1 == word.size()) return {"Expecting an integer. ", word.size()};
    if (repeated) {
      const auto count = ovctip(word.substr(0, star));
      if (star == 0 || !count) return {"Expecting a (positive) integer. ", 1};
      repeat = *count;
    }
    const std::size_t start = repeated ? star + 1 : 0;
    // For "2*7", star is 1 and start is 2, so the value is read from "7". In "2*x" the mark falls
    // on position 3.
    const auto number = ovctai(word.substr(start));
    if (!number) return {"Expecting an integer. ", start + 1};
    value = *number;
    return {};
  }
};

struct Real {
  using Value = float;
  static constexpr const char* kind = "real";
  static constexpr const char* kinds = "real numbers";
  static constexpr const char* again = "number";

  static Refusal take(std::string_view word, int& repeat, float& value) {
    const RepeatedReal item = ovctmr(word);
    if (!item.ok) return {"Expecting one or more real numbers. ", item.position};
    repeat = item.repeat;
    value = item.value;
    return {};
  }
};

void showMark(std::string_view text, std::size_t position) {
  std::string shown(text);
  // A tab can take several columns on the screen, which would push the text away from its mark.
  std::ranges::replace(shown, '\t', ' ');
  // The position counts from 1. With 0 the unsigned subtraction would wrap round to a huge length.
  say("\n{}\n{}", shown, std::string(position - 1, ' ') + "?");
}

/// Shows where a line goes wrong: the whole line, or of a long one on a file only the word.
void showRefusal(const LineSource& source, std::string_view line, std::string_view word,
                 const Refusal& refusal) {
  // The distance between the pointers is the word's offset, so word must be a view into line. A
  // word at offset 4 that is refused at its position 1 gives column 5.
  const std::size_t at = word.data() - line.data() + refusal.position;
  if (source.isTerminal || (at < 79 && withoutTrailingBlanks(line).size() < 80)) {
    showMark(line, at);
  } else {
    showMark(word, word.size());
  }
  say("{}", refusal.message);
  source.tellPlace();
}

void showTooLong(const LineSource& source, std::string_view line, std::string_view kind) {
  source.tellPlace();
  if (!source.isTerminal) say("\n (Reading {} data from a text file.)", kind);
  say(" %% Line is too long. Line length should not exceed {}.", longestLine);
  say(" Positions 1 to 70 in this line are \n '{}'", line.substr(0, 70));
  // The line must have at least 459 characters, since substr throws when it starts beyond the end;
  // take comes here with more than 500. Of a line of 505, this shows the last 46.
  say(" Positions {} to {} in this line are \n '{}'", 460, 510, line.substr(459, 51));
}

/// The numbers of one request as they come in.
template <class Kind>
struct Request {
  std::int64_t count = 0;
  std::int64_t found = 0;  ///< repeated values beyond the request count, but aren't kept
  std::vector<typename Kind::Value> values = {};

  /// Takes the items of one line. False when the user has been told what is wrong with it.
  bool take(const LineSource& source, std::string_view line) {
    if (withoutTrailingBlanks(line).size() > longestLine) {
      showTooLong(source, line, Kind::kind);
      return false;
    }
    const auto words = wordsAndMarks(line, ",");
    const bool begunAbove = found > 0;
    for (std::size_t i = 0; i < words.size(); ++i) {
      int repeat = 1;
      typename Kind::Value value{};
      const Refusal refusal = Kind::take(words[i], repeat, value);
      if (!refusal.message.empty()) {
        showRefusal(source, line, words[i], refusal);
        return false;
      }
      // An item may stand for more values than are still wanted. With count 5, found 3 and the
      // item "4*1", 2 values are stored while found rises to 7, which the test after the loop
      // refuses. Storing no more than that also keeps a huge repeat from claiming memory. The
      // lower bound of 0 is for further items once found has passed count.
      const std::int64_t taken = std::clamp<std::int64_t>(count - found, 0, repeat);
      const auto before = static_cast<std::ptrdiff_t>(values.size());
      allocation::resize(values, before + taken);
      std::fill(values.begin() + before, values.end(), value);
      found += repeat;
      // Steps over one comma after an item. In "1,,2" the second comma is taken as an item itself
      // and refused.
      if (i + 1 < words.size() && words[i + 1] == ",") ++i;
    }
    if (found <= count) return true;
    // found can't pass count without an item on this line, so words.back() exists.
    showRefusal(
        source, line, words.back(),
        {filled("Expecting {} {} but found (at least) {}.", count, Kind::kinds, found), words.back().size()});
    if (begunAbove) say("  [Or the lines above have too few.]");
    return false;
  }
};

template <class Kind>
std::vector<typename Kind::Value> readNumbers(const LineSource& source, std::int64_t count) {
  while (true) {
    // Each round begins with an empty request, so after a mistake the good lines before it are
    // dropped too. A count of 0 reads no line and returns nothing.
    Request<Kind> request{count};
    bool good = true;
    while (good && request.found < count) {
      std::string line;
      if (!source.next(line)) failAtEnd(source);
      good = request.take(source, line);
    }
    if (good) return std::move(request.values);
    if (!settings.askAgain) fail("E-Unexpected input in non-recovery mode");
    if (!source.isTerminal) fail("E-Unexpected input on a text file");
    if (count == 1) {
      say("\n Please input the {} again.", Kind::again);
    } else {
      say("\n Please input the {} {}s again.", count, Kind::again);
    }
  }
}

}  // namespace

LineSource terminalLines() {
  return {[](std::string& line) {
            do {
              // An empty answer isn't passed on as a line, and the source never reports an end.
              line = ovincs();
            } while (line.empty());
            return true;
          },
          true};
}

std::vector<float> ovinra(const LineSource& source, std::int64_t count) {
  Routine here{"OVINRA"};
  return readNumbers<Real>(source, count);
}

std::vector<int> ovini2(const LineSource& source, std::int64_t count) {
  Routine here{"OVINI2"};
  return readNumbers<Integer>(source, count);
}

void failAtEnd(const LineSource& source) {
  say("\n  End of file reached unexpectedly while reading data from a text file.");
  source.tellPlace();
  fail("E--END OF FILE DURING READ");
}

RepeatedReal ovctmr(std::string_view text) {
  // Blanks at the end must go first, or the test below for a star in last place would miss "3* ".
  text = withoutTrailingBlanks(text);
  const std::size_t star = text.find('*');
  RepeatedReal item;
  const auto refuse = [&](std::string message, std::size_t position) {
    item.message = std::move(message);
    item.position = position;
    return item;
  };
  std::size_t start = 0;
  if (star != std::string_view::npos) {
    if (star == 0) return refuse("Expecting a (positive) integer before the \"*\".", 1);
    if (star + 1 == text.size()) return refuse("Expecting a real number after the \"*\".", text.size());
    const auto count = ovctip(text.substr(0, star));
    if (!count) {
      return refuse(
          filled("Expecting a (positive) integer before \"*\" but found \"{}\".", text.substr(0, star)), 1);
    }
    // For "3*0.5", repeat becomes 3 and start 2, so the value is read from "0.5".
    item.repeat = *count;
    start = star + 1;
  }
  const auto value = ovchtr(text.substr(start));
  if (!value)
    return refuse(filled("Expecting a real number but found \"{}\".", text.substr(start)), start + 1);
  item.ok = true;
  item.value = *value;
  return item;
}

std::vector<std::string_view> wordsAndMarks(std::string_view line, std::string_view marks) {
  const std::string blanks = " \t\r", ends = blanks + std::string(marks);
  std::vector<std::string_view> words;
  for (std::size_t at = line.find_first_not_of(blanks); at < line.size();) {
    const bool isMark = marks.find(line[at]) != std::string_view::npos;
    // After the last word find_first_of gives npos, which min turns into the line's length. "1,
    // 2*3" with the mark "," yields "1", "," and "2*3"; a blank line yields nothing, as npos isn't
    // below its size.
    const std::size_t end = isMark ? at + 1 : std::min(line.find_first_of(ends, at), line.size());
    words.push_back(line.substr(at, end - at));
    at = line.find_first_not_of(blanks, end);
  }
  return words;
}
