// What stands before the values of an array on a text file: sizes, type, order, header, long name and
// coefficient, ended by ";". It may run over several lines.

#include <algorithm>
#include <cctype>

#include "dataio/number_input.h"
#include "dataio/text_array.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"

namespace {

// Measured after the comment and trailing blanks are gone, so a line of exactly 500 characters
// still passes. The second number caps how much of a refused line is shown.
constexpr std::size_t longestLine = 500, longestShown = 512;

std::string_view typeName(DataType type) {
  return type == DataType::Real ? "real" : type == DataType::Whole ? "integer" : "character";
}

// Takes the heading word by word through nextWord, which moves on to further lines by itself.
// Sizes come before type, order and quoted names. An object serves for one heading, since parse
// moves the array out.
class HeadingParser {
 public:
  HeadingParser(TextFile& file, std::optional<DataType> wanted) : file_(file), wanted_(wanted) {}

  std::optional<TextArray> parse() {
    while (true) {
      const std::string word = nextWord();
      // An empty word means the file ended before any word. Once one was read, the end of the file
      // fails in nextLine instead.
      if (word.empty()) return std::nullopt;
      if (word == ";") break;
      if (word != ",") takeItem(word);
    }
    complete();
    return std::move(array_);
  }

 private:
  void takeItem(const std::string& word) {
    const auto number = ovctip(word);
    if (number) {
      takeSize(*number);
    } else if (sameName(word, "strings") || sameName(word, "string")) {
      takeTexts();
    } else if (sameName(word, "real") || sameName(word, "integer")) {
      if (typeGiven_) refuse("type was specified twice");
      setType(sameName(word, "real") ? DataType::Real : DataType::Whole);
    } else if (const std::optional<TextOrder> order = orderOf(word)) {
      if (orderGiven_) refuse("order found specified twice");
      array_.order = *order;
      orderGiven_ = true;
    } else if (sameName(word, "header")) {
      array_.header = quoted(4, "found header name with more than 4 characters");
    } else if (sameName(word, "longname")) {
      array_.longName = quoted(70, "found a long name with more than 70 characters");
    } else if (sameName(word, "coefficient")) {
      takeCoefficient();
    } else if (array_.coefficient.empty()) {
      refuse("encoutered unexpected word '" + word + "'");
    }
  }

  static std::optional<TextOrder> orderOf(std::string_view word) {
    if (sameName(word, "row_order")) return TextOrder::Rows;
    if (sameName(word, "col_order")) return TextOrder::Columns;
    if (sameName(word, "spreadsheet")) return TextOrder::Spreadsheet;
    return {};
  }

  // The first type, order or quoted name closes the list of sizes, so "3 real 4" is refused. The
  // rank goes up before it is used, as sizes count from 1.
  void takeSize(int size) {
    if (typeGiven_ || orderGiven_ || namesGiven_) {
      refuse("found an integer after one of order, type etc was specified");
    }
    if (array_.rank == 7) refuse("found more than 7 sizes");
    array_.sizes(++array_.rank) = size;
  }

  void takeTexts() {
    if (typeGiven_) refuse("Type already specified in character case");
    // Set before the checks below, so that their messages show the format for texts. It also
    // closes the list of sizes.
    setType(DataType::Text);
    if (array_.rank == 0) refuse("no sizes were specified");
    if (array_.rank > 1) refuse("more than one size was given before the word 'strings'");
    if (!sameName(nextWord(), "length")) refuse("expecting 'length'");
    const auto length = ovctip(nextWord());
    if (!length) refuse("expecting integer to indicate length of each string");
    // The length becomes a second size: "5 strings length 12" gives sizes 5 and 12 and rank 2.
    array_.sizes(2) = *length;
    array_.rank = 2;
  }

  void takeCoefficient() {
    // With "(" as a mark the name ends there even when no blank stands between them.
    array_.coefficient = nextWord("(;");
    if (array_.coefficient == ";" || array_.coefficient == "(") refuse("no coefficient name was specified");
    const std::size_t open = line_.find_first_not_of(" \t", at_);
    if (open == std::string::npos || line_[open] != '(') return;
    const std::size_t close = line_.find(')', open);
    if (close == std::string::npos) refuse(" Expecting closing )");
    if (close == open + 1) refuse(" Did not expect adjacent brackets ()");
    // The bracketed part is shown but not kept. Moving past it stops parse from taking its
    // contents for items of the heading.
    say("\n Coefficient = {} {}.", array_.coefficient, line_.substr(open, close + 1 - open));
    at_ = close + 1;
  }

  void setType(DataType type) {
    typeGiven_ = true;
    array_.type = type;
    if (!wanted_ || wanted_ == type) return;
    say("\nExpected {} data but found {} data on the file.", typeName(*wanted_), typeName(type));
    refuseLine();
  }

  void complete() {
    // Real is the default, so "3 4 ;" is a real 3 by 4 matrix. Going through setType refuses it
    // when the caller wanted integers or texts.
    if (!typeGiven_) setType(DataType::Real);
    if (array_.rank == 0) refuse("no sizes were specified");
    if (array_.type == DataType::Whole && array_.rank > 2)
      refuse("more than 2 sizes were specified for integer data");
  }

  /// A text in double quotes, all on one line.
  std::string quoted(std::size_t longest, std::string_view tooLong) {
    namesGiven_ = true;
    const std::string word = nextWord();
    if (!word.starts_with('"')) refuse("was expecting \"");
    // The word only serves to find the opening quote. The text itself is cut from the line, so
    // blanks and commas inside it stay.
    const std::size_t open = wordStart_;
    const std::size_t close = line_.find('"', open + 1);
    if (close == std::string::npos) refuse("was expecting closing \"");
    if (close == open + 1) refuse("did not expect two adjacent \"");
    // Quotes don't count: with the opening one at 10 and the closing one at 15, the text has 15 -
    // 10 - 1 = 4 characters, just enough for a header.
    if (close - open - 1 > longest) refuse(std::string(tooLong));
    at_ = close + 1;
    return line_.substr(open + 1, close - open - 1);
  }

  /// The next word, on the next line if need be; empty when the file ends before the first one.
  std::string nextWord(std::string_view marks = ",;") {
    while (true) {
      // The rest of the line is split afresh on each call, because the marks can differ from call
      // to call.
      const auto words = wordsAndMarks(std::string_view(line_).substr(std::min(at_, line_.size())), marks);
      if (!words.empty()) {
        // The words are views into line_, so the difference of the pointers is the word's place in
        // it. A copy is returned because the next line overwrites line_.
        wordStart_ = words.front().data() - line_.data();
        at_ = wordStart_ + words.front().size();
        anyWord_ = true;
        return std::string(words.front());
      }
      if (!nextLine()) return {};
    }
  }

  // False only when the file ends before the first word; later the heading is incomplete and the
  // read fails.
  bool nextLine() {
    std::string text;
    if (!file_.readLine(text)) {
      if (!anyWord_) return false;
      say("\n  End of file reached unexpectedly while reading data from a text file.");
      refuseLine();
    }
    line_ = withoutComment(text);
    // A carriage return doesn't count, as files with Windows line ends may leave one on each line.
    // The cast is needed because iscntrl isn't defined for negative values.
    const auto controls = std::ranges::count_if(
        line_, [](char c) { return std::iscntrl(static_cast<unsigned char>(c)) && c != '\r'; });
    if (controls > 0) {
      say("\n ?? The \"how much data\" line contains {} control characters.", controls);
      warn("W-Is this really a text file?",
           "\n %%WARNING. Is this really a text file (or perhaps a binary file)?\n");
    }
    at_ = 0;
    if (withoutTrailingBlanks(line_).size() <= longestLine) return true;
    say("\n %% Unable to read the file since the \n line below from the file has more than 500 characters.");
    say("\n  Please modify the file to break this line into shorter lines.");
    refuseLine();
  }

  [[noreturn]] void refuse(const std::string& message) {
    // Shows just the format that fits the wanted or given type, and both when neither is known.
    const bool isText = wanted_ == DataType::Text || (typeGiven_ && array_.type == DataType::Text);
    if (!isText) {
      say(" For real or integer data, the expected format is\n"
          "   <sizes>  <type>  <order>  <header>  <longname> ; \n"
          " where <sizes> is a list of 1 to 7 positive integers,");
      say("        <type> is either 'real' or 'integer', and\n"
          "        <order> is either 'row_order', 'col_order' or 'spreadsheet'.");
    }
    if (isText || (!wanted_ && !typeGiven_)) {
      say(" For character string data, the expected format is\n"
          "   <n1>  strings length <n2>  <header> <longname> ; \n"
          "      where <n1> and <n2> are positive integers specifying respectively");
      say("        the number of strings and the length of each string.");
    }
    say("  <header> and <longname> are optional.");
    say("\n They take the form HEADER \"....\" and LONGNAME \".....\" respectively");
    say(" In all cases a semicolon ';' is required at the end.");
    say(" The documentation has syntax details and examples.");
    ovmanref::manreftt("ovd4.6");
    say("\n  When reading \"amount of data\" information from a text file,\n  {}.", message);
    refuseLine();
  }

  // Shows only the line read last, even if the heading began earlier. The setting changes the
  // message, not the outcome. As this never returns, callers may rely on what they checked, such
  // as the length in takeTexts.
  [[noreturn]] void refuseLine() {
    say("Line: {} \n (File: {})", line_.substr(0, longestShown), file_.name().string());
    fail(settings.askAgain ? "E-Error reading how much data is on text file"
                           : "E-Unexpected input in non-recovery mode");
  }

  TextFile& file_;
  std::optional<DataType> wanted_;
  TextArray array_;
  std::string line_;
  // Both are offsets into line_: the first character not yet taken, and the start of the latest
  // word.
  std::size_t at_ = 0, wordStart_ = 0;
  bool anyWord_ = false, typeGiven_ = false, orderGiven_ = false, namesGiven_ = false;
};

}  // namespace

std::optional<TextArray> txhmdf(TextFile& file, std::optional<DataType> wanted) {
  Routine here{"TXHMDF"};
  // What follows ";" on its line is dropped with the parser, so the values must begin on a new
  // line.
  return HeadingParser(file, wanted).parse();
}
