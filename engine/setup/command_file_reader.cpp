// Reading the Command file: lines become words, and words are matched one by one against the known forms of
// statements. A mistake spoils its own statement only, so that all of them are told in one run.

#include <algorithm>
#include <sstream>

#include "setup/command_file.h"
#include "setup/start.h"
#include "setup/statement_forms.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/line_check.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/text_file.h"

namespace {

constexpr std::size_t longestLine = 500;  ///< without its comment
constexpr std::size_t descriptionWidth = 79;

/// The keyword that a word stands for at a place of a form, or the word itself where any may stand. Nothing
/// when it doesn't fit, or fits two keywords.
std::optional<std::string> cmmat(std::string_view word, std::string_view place) {
  if (place == "*" || place == "...") return std::string(word);
  std::optional<std::string> found;
  while (!place.empty()) {
    const std::string_view keyword = phrases::take(place, '|');
    if (!sameName(keyword.substr(0, word.size()), word)) continue;
    if (found) return {};
    found = keyword;
  }
  return found;
}

/// Breaks the lines of a description where they are too long, best at a blank.
void breakLine(std::string& line) {
  for (std::size_t start = 0; line.size() - start > descriptionWidth;) {
    const std::size_t blank = line.rfind(' ', start + descriptionWidth - 1);
    if (blank != std::string::npos && blank >= start + 49) {
      line[blank] = '\n';
      start = blank + 1;
    } else {
      start += beginning(std::string_view(line).substr(start), descriptionWidth).size();
      line.insert(start++, 1, '\n');
    }
  }
}

class InstructionReader {
 public:
  void line(std::string_view text);
  void end();
  bool ok() const { return firstMistake_.empty(); }
  const std::string& firstMistake() const { return firstMistake_; }

 private:
  void word(std::string_view word);
  void begin(std::string_view word);
  void complete();
  void mistake(std::string_view what, std::string_view word);
  /// The open statement is a description of the simulation, past its "=".
  bool inDescription() const { return open_ && words().front() == "verbal" && words().size() >= 3; }
  void joinDescription();
  const std::vector<std::string>& words() const { return statement_.words; }

  Instruction statement_;          // the open one
  std::vector<std::string> form_;  // its form, by words
  std::size_t place_ = 0;          // of the next word in the form
  bool open_ = false;
  bool skipping_ = false;  // to the end of a statement with a mistake
  std::string firstMistake_;
  int line_ = 0;
};

void InstructionReader::line(std::string_view text) {
  ++line_;
  if (trimmed(text).empty() && !inDescription()) return;
  if (inDescription()) {
    std::string more(withoutTrailingBlanks(text));
    const bool last = more.ends_with(';');
    if (last) more = withoutTrailingBlanks(more.substr(0, more.size() - 1));
    breakLine(more);
    if (words().size() == 3) statement_.words.emplace_back();
    statement_.words.back() += more;
    return last ? complete() : statement_.words.back().push_back('\n');
  }
  const bool endsStatement = withoutTrailingBlanks(text).ends_with(';');
  for (const std::string_view whole = text; !trimmed(text).empty();) {
    if (inDescription() || !isQuoteLost(whole, text)) {
      word(nextWord(text, open_ ? "=;" : "=;(", !inDescription()));  // as in xwrite(set)
      continue;
    }
    mistake("No matching quote in line", std::to_string(line_));
    skipping_ = !endsStatement;
    break;
  }
  if (inDescription() && words().size() > 3) {  // it began beside its "="
    joinDescription();
    statement_.words.back() += '\n';
  }
}

void InstructionReader::word(std::string_view word) {
  if (skipping_) {
    skipping_ = word != ";";
    return;
  }
  if (!open_) return begin(word);
  const std::string place = form_[place_];
  const std::optional<std::string> found = cmmat(word, place);
  if (!found) return mistake("Unexpected input", word);
  if (word == ";") {
    if (inDescription()) joinDescription();
    return complete();
  }
  statement_.words.push_back(*found);
  if (place != "...") ++place_;
}

void InstructionReader::begin(std::string_view word) {
  std::optional<std::string> keyword;
  for (const auto& [form, about] : statementForms) {
    const std::optional<std::string> found = cmmat(word, form.substr(0, form.find(' ')));
    if (!found) continue;
    if (keyword) return mistake("Ambiguous keyword", word);
    keyword = found;
    form_ = wordsOf(form);
  }
  if (!keyword) return mistake("Unknown keyword", word);
  statement_ = {};
  statement_.line = line_;
  statement_.words = {*keyword};
  place_ = 1;
  open_ = true;
}

/// Makes all words after the "=" one.
void InstructionReader::joinDescription() {
  std::string text;
  for (std::size_t i = 3; i < words().size(); ++i) text += (i > 3 ? " " : "") + words()[i];
  breakLine(text);
  statement_.words.resize(3);
  statement_.words.push_back(text);
}

void InstructionReader::complete() {
  statement_.words.emplace_back(";");
  for (const std::string& word : words()) statement_.text += (statement_.text.empty() ? "" : " ") + word;
  statement_.number = static_cast<int>(ovcm::statements.size()) + 1;
  ovcm::statements.push_back(std::move(statement_));
  open_ = false;
}

void InstructionReader::mistake(std::string_view what, std::string_view word) {
  say(" %% {} '{}'", what, word);
  if (ok()) firstMistake_ = filled("Line {}: {} '{}'", line_, what, word);
  open_ = false;
  skipping_ = word != ";";
}

void InstructionReader::end() {
  if (open_) {
    mistake("Last command not complete", words().front());
    say("    [It begins in line {}.]", statement_.line);
  }
}

/// A line without its comment.
std::string ovisex(std::string_view line) {
  std::string kept = withoutComment(line);
  kept.resize(withoutTrailingBlanks(kept).size());
  if (kept.size() > longestLine) {
    say("\n %% This line of the Command file is too long.\n"
        "  At most {} characters are allowed in each line.\n\n The line in question ends with \n  '{}'.",
        longestLine, kept.substr(kept.size() - 41));
    fail("E-Line too long");
  }
  return kept;
}

}  // namespace

void kgrcmf(const std::filesystem::path& name) {
  Routine here{"KGRCMF"};
  TextFile file;
  ovcm::commandFile = name;
  ovcm::statements.clear();
  enterFile(FileUse::Read, "the Command file", name);
  ovcm::lines.clear();
  if (!file.open(name, TextFile::Mode::Read)) {
    openNamedLog();
    fail("E-Unable to open Command file");
  }
  say("\n --> Reading the Command file.\n");

  LineCheck check({.name = "Command file",
                   .place = "   at character position {} of line number {}.",
                   .code = "E-Control character in Command file"});
  InstructionReader reader;
  try {
    for (std::string line; file.readLine(line);) {
      ovcm::lines.emplace_back(withoutTrailingBlanks(line));
      check.clean(line);
      say("{}", line);
      reader.line(ovisex(line));
    }
  } catch (const Failure&) {  // the user looks for the reason in his LOG file
    openNamedLog();
    throw;
  }
  reader.end();
  say("\n (Finished reading the command file.)");
  if (reader.ok()) return;
  openNamedLog();

  say("\n There is at least one error in your Command file.\n %% {}", reader.firstMistake());
  if (const std::filesystem::path log = logName(); !log.empty()) {
    say(" To see the error(s), look at the LOG file\n '{}'\n (Search for %% in this LOG file.)",
        log.string());
  }
  fail("E-Error in command file input");
}

bool readStatements(const std::string& lines) {
  const std::size_t before = ovcm::statements.size();
  InstructionReader reader;
  std::istringstream text(lines);
  for (std::string line; std::getline(text, line);) reader.line(line);
  reader.end();
  for (std::size_t i = before; i < ovcm::statements.size(); ++i) ovcm::statements[i].line = 0;
  return reader.ok();
}
