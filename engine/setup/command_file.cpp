// Fetching statements of the Command file, and what users are told when a value isn't as it should be.

#include "setup/command_file.h"

#include <algorithm>

#include "setup/options.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

/// The statement in hand, and the place in its text that was reached.
struct {
  // A copy and not a pointer, because takeUpList takes up a list that is local to it.
  Instruction statement;
  // Counted from 0 in the text of the statement; cmsep adds 1 when it tells the user.
  std::size_t place = 0;
} inHand;

// Exactly one blank stands between two words. reach relies on this when it works out a place from
// the lengths of the words.
std::string joined(const std::vector<std::string>& words) {
  std::string text;
  for (const std::string& word : words) text += text.empty() ? word : ' ' + word;
  return text;
}

/// Where a word goes on after the first ")" that isn't part of a name in quotes; its length when there is
/// none.
std::size_t endOfBracket(std::string_view word) {
  // For "p(1),q" the answer is 4, the place of the comma. A ")" between double quotes doesn't
  // count.
  bool quoted = false;
  for (std::size_t i = 0; i < word.size(); ++i) {
    if (word[i] == '"') quoted = !quoted;
    if (word[i] == ')' && !quoted) return i + 1;
  }
  return word.size();
}

// A word shorter than the letters is compared whole, so it doesn't match.
bool begins(std::string_view word, std::string_view letters) {
  return sameName(word.substr(0, letters.size()), letters);
}

// Compares word by word, so the phrase has to end where a word ends. The test of the sizes keeps
// the comparison from running past a short statement.
bool begins(const Instruction& statement, const std::vector<std::string>& phrase) {
  return phrase.size() <= statement.words.size() &&
         std::equal(phrase.begin(), phrase.end(), statement.words.begin(), sameName);
}

/// The value of the first statement that begins with a phrase.
struct Value {
  const Instruction* statement = nullptr;  ///< null when it is absent
  std::size_t place = 0;                   ///< the value's word
  const std::string& word() const { return statement->word(place); }
};

// Takes the statement and finds its value, with or without a "=": after a phrase of two words the
// value is word 3, or word 4 if word 3 is "=". The place is marked at once, so that a later
// refusal points at the value.
Value findValue(Phrase phrase) {
  Value value{cmgnck(phrase), wordsOf(phrase).size() + 1};
  if (!value.statement) return value;
  if (value.word() == "=") ++value.place;
  reach(value.place);
  return value;
}

[[noreturn]] void refuseValue(Phrase phrase, std::string_view kind) {
  refuse(filled("E-Expected {} in Command file statement", kind), "Expected {} after \b\"{}\".", kind,
         phrase);
}

/// A single value is followed by ";", and its statement stands once.
void endValue(const Value& value, Phrase phrase) {
  if (const std::string& next = value.statement->word(value.place + 1); next != ";") {
    reach(value.place + 1);
    refuse("E-Error in Command file statement", " Expected ';' but found '{}'.", next);
  }
  // The first statement is taken already, so anything found now is a second one. The search also
  // takes it up, which puts the repeated statement in hand for the message.
  if (cmgnck(phrase)) {
    refuse("E-Repeated command not allowed here",
           "%% Found more than one command beginning with \n '{}'\n This should not happen.", phrase);
  }
}

/// The value of a statement that offers a choice of words.
Value findOption(Phrase phrase) {
  // The word ";" in the place of the value means that there is none. It has to be refused before
  // endValue looks at the word behind it.
  const Value value = findValue(phrase);
  if (value.statement && value.word() == ";") refuseValue(phrase, "word");
  if (value.statement) endValue(value, phrase);
  return value;
}

[[noreturn]] void refuseOption(const Value& value, Phrase phrase) {
  // A statement with a key was given on the command line, so the message mustn't speak of the
  // Command file.
  if (!value.statement->key.empty()) {
    refuse(filled("E-Unexpected option {} on command line", value.word()),
           " This isn't one of the values that it can have.");
  }
  cmsep();
  say("\n %% Unexpected word number {} \"{}\" in Command file\n    statement beginning \"{}\".", value.place,
      value.word(), phrase);
  ovmanref::manreftt("ovd3.18");
  ovmanref::manreftt("ovd3.14");
  fail(filled("E-Unexpected option {} in Command file statement", value.word()));
}

}  // namespace

// Words count from 1 and the closing ";" is left out: from "a = b c ;" word 3 onwards gives "b"
// and "c". Where n is the ";" itself or lies beyond it, the answer is empty.
std::vector<std::string> Instruction::wordsFrom(std::size_t n) const {
  return n < words.size() ? std::vector<std::string>(words.begin() + n - 1, words.end() - 1)
                          : std::vector<std::string>();
}

std::string Instruction::textFrom(std::size_t n) const {
  return joined(wordsFrom(n));
}

// Makes a new statement count in place of those with the same phrase, which is the words before
// "=" or ";". The old ones aren't removed but taken, so later searches pass over them and the
// numbers of the others stay as they are.
void replaceStatement(const std::vector<std::string>& words, const std::string& key) {
  const auto value = std::ranges::find(words, "=");
  std::string phrase;
  for (auto word = words.begin(); word != value && *word != ";"; ++word) phrase += *word + ' ';
  while (cmgnck(Phrase::made(phrase))) continue;
  const int number = static_cast<int>(ovcm::statements.size()) + 1;
  ovcm::statements.push_back({words, joined(words), number, 0, key});
}

// A statement makes no difference if nothing has taken it, or if its kind of output is switched
// off. This is only meaningful after the statements for the run have been fetched.
void tellUseless() {
  const auto isIdle = [](const Instruction& statement) {
    using setup::options;
    const std::string& keyword = statement.word(1);
    if (!statement.taken) return true;
    if (keyword == "xdisplay") return !options.displays;
    // The last word is ";", so this looks at the second word before it.
    if (keyword == "xtransfer" && sameName(statement.word(statement.words.size() - 2), "updated"))
      return !options.simulation || !options.finalUpdates;
    return (keyword == "xwrite" || keyword == "xtransfer") && !options.writes;
  };
  for (const Instruction& statement : ovcm::statements) {
    if (isIdle(statement)) say(" (The {} makes no difference in this run.)", nameOf(statement));
  }
}

// Only the first line of the text is shown, cut at a blank if it has more than 50 characters. The
// dots appear whenever something was left out.
std::string nameOf(const Instruction& statement) {
  if (!statement.key.empty()) return filled("key \"{}\"", statement.key);
  constexpr std::size_t longest = 50;
  std::string text = statement.text.substr(0, statement.text.find('\n'));
  if (text.size() > longest) text.resize(text.rfind(' ', longest));
  return filled("statement \"{}{}\"", text, text == statement.text ? "" : " ...");
}

// The rest has to be the tail of the line, since the place comes from the difference of their
// lengths. With the line a "b and the rest from its blank on, it is 4 - 3 + 1 = 2, told as
// position 3.
bool isQuoteLost(std::string_view line, std::string_view rest) {
  const std::size_t start = rest.find_first_not_of(" \t");
  if (start == std::string_view::npos || rest[start] != '"' || closingQuote(rest, start) != rest.npos)
    return false;
  const std::size_t place = line.size() - rest.size() + start;
  say("\n{}\n{}\n\n %% No matching quote for quote in position {}.", line, std::string(place, ' ') + '?',
      place + 1);
  return true;
}

Instruction typedList(std::string_view text) {
  Instruction list;
  // nextWord moves the text onwards, so the whole line is kept for showing where a quote is lost.
  const std::string_view line = text;
  while (!trimmed(text).empty() && !isQuoteLost(line, text)) {
    const std::string_view word = nextWord(text, "=;", true);
    if (!word.empty()) list.words.emplace_back(word);
  }
  if (list.words.empty() || list.words.back() != ";") list.words.emplace_back(";");
  return takeUpList(list);
}

// Finds the first untaken statement that begins with the phrase, marks it as taken and puts it in
// hand. Repeated calls therefore go through all such statements until null is returned. The
// pointer leads into ovcm::statements, so it isn't to be held while drop or replaceStatement
// changes them.
const Instruction* cmgnck(Phrase phrase) {
  const std::vector<std::string> words = wordsOf(phrase);
  for (Instruction& statement : ovcm::statements) {
    if (statement.taken || !begins(statement, words)) continue;
    statement.taken = true;
    statement.mayBeLate = false;
    takeUp(statement);
    return &statement;
  }
  return nullptr;
}

std::vector<const Instruction*> takeAll(std::initializer_list<Phrase> phrases) {
  std::vector<const Instruction*> found;
  for (const Phrase phrase : phrases) {
    while (const Instruction* statement = cmgnck(phrase)) found.push_back(statement);
  }
  // Each phrase is searched through to the end before the next, so statements 2 and 5 of one and 3
  // of another arrive as 2, 5, 3. Sorting brings back the order in which the user gave them.
  std::ranges::sort(found, {}, &Instruction::number);
  return found;
}

// Lets statements be read again by clearing the mark of those that begin with the phrase; others
// keep theirs.
void giveBack(Phrase phrase) {
  const std::vector<std::string> words = wordsOf(phrase);
  for (Instruction& statement : ovcm::statements) statement.taken &= !begins(statement, words);
}

// The test is applied more than once to a statement, so it has to give the same answer each time.
void drop(const std::function<bool(const Instruction&)>& isRefused) {
  for (ovcm::Remark& remark : ovcm::remarks) {
    const auto end = ovcm::statements.begin() + static_cast<std::ptrdiff_t>(remark.before) - 1;
    // This has to happen while the old numbers still hold. A remark before statement 5, with 2 and
    // 4 refused, moves to 5 - 2 = 3.
    remark.before -= std::count_if(ovcm::statements.begin(), end, isRefused);
  }
  std::erase_if(ovcm::statements, isRefused);
  // The numbers again run from 1 without gaps, which is what replaceStatement and the remarks
  // count on.
  int number = 0;
  for (Instruction& statement : ovcm::statements) statement.number = ++number;
}

void drop(const std::string& words) {
  // The blank keeps a longer word that merely starts with the same letters from being dropped too.
  drop([&words](const Instruction& statement) { return begins(statement.text, words + ' '); });
}

// Looks without taking, so the answer is false once the statements have been fetched, until
// giveBack frees them.
bool isGiven(Phrase phrase) {
  return std::ranges::any_of(ovcm::statements, [words = wordsOf(phrase)](const Instruction& statement) {
    return !statement.taken && begins(statement, words);
  });
}

std::optional<std::string> takeWord(Phrase phrase) {
  Routine here{"CMPSC"};
  const Value value = findValue(phrase);
  if (!value.statement) return {};
  if (value.word() == ";") refuseValue(phrase, "word");
  endValue(value, phrase);
  return value.word();
}

std::optional<int> takeInteger(Phrase phrase, bool mayBeNegative) {
  Routine here{"CMPSC"};
  const Value value = findValue(phrase);
  if (!value.statement) return {};
  std::string refusal;
  const std::optional<int> number = mayBeNegative ? ovctai(value.word()) : ovctip(value.word(), &refusal);
  // A word of nothing but digits that couldn't be converted is told apart from one such as "12x",
  // which is refused below as no integer.
  if (!number && value.word().find_first_not_of("0123456789") == std::string::npos) {
    cmsep();
    say("  After \"{}\", {}.", phrase, refusal);
    ovmanref::manreftt("ovd9.4.1.1");
    fail("E-Integer is too large");
  }
  if (!number) refuseValue(phrase, "integer");
  endValue(value, phrase);
  return number;
}

std::optional<float> takeReal(Phrase phrase) {
  Routine here{"CMPSC"};
  const Value value = findValue(phrase);
  if (!value.statement) return {};
  const std::optional<float> number = ovchtr(value.word());
  if (!number) refuseValue(phrase, "real number");
  endValue(value, phrase);
  return number;
}

// Only the first letter of the value decides, so the options of a statement must differ in it. The
// answer is the letter as the caller wrote it, and not as the user did.
std::optional<char> cmpsoc(Phrase phrase, std::string_view letters) {
  Routine here{"CMPSOC"};
  const Value value = findOption(phrase);
  if (!value.statement) return {};
  for (const char letter : letters) {
    if (begins(value.word(), std::string_view(&letter, 1))) return letter;
  }
  refuseOption(value, phrase);
}

std::optional<bool> cmpyn(Phrase phrase, std::string_view yesText, std::string_view noText) {
  Routine here{"CMPYN"};
  const Value value = findOption(phrase);
  if (!value.statement) return {};
  // The value is compared with the beginning of "yes", so "y" and "ye" do as well, but "yess"
  // doesn't.
  const bool yes = begins("yes", value.word());
  if (!yes && !begins("no", value.word())) refuseOption(value, phrase);
  say("\n ({}.)", yes ? yesText : noText);
  return yes;
}

void takeUp(const Instruction& statement) {
  // The place goes back to 0 with this, so reach has to come after takeUp.
  inHand = {statement};
}

void takeUp(int number) {
  const auto found = std::ranges::find(ovcm::statements, number, &Instruction::number);
  // An unknown number leaves the former statement in hand.
  if (found != ovcm::statements.end()) takeUp(*found);
}

// Splits words that were written together behind a bracket: "p(1),q(2)r" gives "p(1)", "q(2)" and
// "r". From "=" onwards the words stay whole, since a value may hold brackets and commas of its
// own.
Instruction takeUpList(const Instruction& statement) {
  Instruction list = statement;
  list.words.clear();
  bool isValue = false;
  for (std::string_view word : statement.words) {
    isValue = isValue || word == "=";
    const bool isBehindBracket = !list.words.empty() && list.words.back().ends_with(')');
    // A comma at the start of a word only separates it from the bracket before. A comma standing
    // alone becomes empty and is left out below.
    if (!isValue && word.starts_with(',') && isBehindBracket) word.remove_prefix(1);
    for (std::size_t end = endOfBracket(word); !isValue && end < word.size(); end = endOfBracket(word)) {
      list.words.emplace_back(word.substr(0, end));
      word.remove_prefix(word[end] == ',' ? end + 1 : end);
    }
    if (!word.empty()) list.words.emplace_back(word);
  }
  // The text is made anew from the split words, as places are counted by these.
  list.text = joined(list.words);
  takeUp(list);
  return list;
}

// The word counts from 1 and the letter from 0. In "a = bc ;" word 3 has two words before it, so
// its place is 2 blanks + 1 + 1 = 4. A number beyond the end means the last word.
void reach(std::size_t word, std::size_t letter) {
  const std::vector<std::string>& words = inHand.statement.words;
  const std::size_t before = std::min(word, words.size()) - 1;
  inHand.place = before + letter;  // one blank before each word
  for (std::size_t i = 0; i < before; ++i) inHand.place += words[i].size();
}

void cmsep(std::string_view kind) {
  const auto& [statement, place] = inHand;
  if (!statement.key.empty()) {
    // The mark goes behind the "=", or on the last character if nothing follows it. Without a "=",
    // npos + 1 is 0 and the mark stands at the start.
    const std::size_t value = std::min(statement.key.find('=') + 1, statement.key.size() - 1);
    return say("\n {}\n {}\n %% Error in this key of the command line.", statement.key,
               std::string(value, ' ') + '?');
  }
  constexpr std::size_t width = 76, middle = 38;
  const std::string& text = statement.text;
  const std::size_t last = text.size() - std::min(width, text.size());
  // Keeps the place near the middle of the part shown, but never starts so late that the line
  // isn't filled. In a text of 200 characters, place 100 starts at 63 and place 190 at 124.
  const std::size_t start = std::min(place < middle ? 0 : place - middle + 1, last);
  say("\n {}\n {}", text.substr(start, width), std::string(place - start, ' ') + '?');
  if (ovcm::isBeingMade) {  // the user has just typed it
    // The statement in hand is a copy, so the one in the list is found by its number. Marking it
    // as taken keeps the wrong statement from being used.
    for (Instruction& one : ovcm::statements) one.taken |= one.number == statement.number;
    return;
  }
  say(" %% {} error in Command file statement number {} near\n      character number {}.", kind,
      statement.number, place + 1);
  if (statement.line == 0) return;
  say(" [The statement begins in line {} of \b'{}'.]", statement.line, ovcm::commandFile.string());
}

// The statement is taken up only when the word is wrong; otherwise what was in hand stays there.
void expectWord(const Instruction& statement, std::size_t n, std::string_view wanted) {
  if (sameName(statement.word(n), wanted)) return;
  takeUp(statement);
  reach(n);
  cmsep("Syntax");
  say("\n %% Expected '{}' but found '{}'.", wanted, statement.word(n));
  fail("E-Error in command file input");
}

std::optional<std::string> kgcmrt() {
  const std::string name = ovcm::commandFile.string();
  // A name that is nothing but ".cmf" has no root and gives nothing, like one with another ending.
  if (name.size() <= 4 || !sameName(name.substr(name.size() - 4), ".cmf")) return {};
  return name.substr(0, name.size() - 4);
}

std::string quotedName(std::string_view name) {
  if (name.find('"') == std::string_view::npos) return '"' + std::string(name) + '"';
  say("\n %% A file name in a Command file can't hold a double quote.");
  fail("E-Unexpected quote in a file name");
}

std::string fileNameIn(std::string_view value, std::string_view suffix) {
  Routine here{"OVREPS"};
  constexpr std::string_view key = "<cmf>";
  std::string name(withoutQuotes(value));
  if (name == "\"\"") refuse("E-File name missing", "\n %% Expected a file name but found {}.", name);
  for (std::size_t at = name.find('<'); at != std::string::npos; at = name.find('<', at)) {
    if (!sameName(std::string_view(name).substr(at, key.size()), key)) {
      // This "<" doesn't begin "<cmf>", so it stays in the name and the search goes on behind it.
      ++at;
      continue;
    }
    const std::optional<std::string> root = kgcmrt();
    if (!root) {
      say("\n %% You are not allowed to use \"<cmf>\" as a replacement string in your\n"
          "  Command file since its name does not end with \".cmf\"\n");
      fail("E-<cmf> replacement not allowed here");
    }
    name.replace(at, key.size(), *root);
    // Going on behind the inserted root keeps a "<" within it from being looked at again. With the
    // Command file run.cmf, "<cmf>-a.har" becomes "run-a.har", and "run-a" if the suffix is
    // ".har".
    at += root->size();
  }
  // A name that consists of the suffix alone is kept, as nothing would be left of it.
  if (name.size() > suffix.size() && sameName(name.substr(name.size() - suffix.size()), suffix)) {
    name.resize(name.size() - suffix.size());
  }
  return name;
}

std::string fileNameAt(const Instruction& statement, std::size_t n, std::string_view suffix) {
  takeUp(statement);
  reach(n);
  // The last word is the ";", so a file name has to come before it.
  if (n < statement.words.size()) return fileNameIn(statement.word(n), suffix);
  cmsep("Syntax");
  say("\n %% Expected a file name but found ';'.");
  fail("E-Error in command file input");
}
