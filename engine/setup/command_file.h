#pragma once
// The statements of the Command file, and the calls by which the parts of the program fetch those they own.
// The file is read once; nobody reads it again. A statement that was taken is not found a second time.

#include <filesystem>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "setup/phrase.h"
#include "support/failure.h"
#include "support/held_messages.h"
#include "support/messages.h"

namespace ovcm {

/// One statement with its keywords spelled in full and its values as typed. Words count from one; "=" and the
/// final ";" are words, a text in double quotes is one word with its quotes. A verbal description keeps its
/// lines, as one word with '\n' between them.
struct Instruction {
  std::vector<std::string> words;
  std::string text;  ///< all words with one blank between them
  int number = 0;    ///< its place among the statements of the file, from one
  int line = 0;      ///< where it begins in the Command file; 0 when it doesn't stand there
  std::string key;   ///< the word of the command line that it stands for
  bool taken = false;
  bool mayBeLate = false;  ///< added when parts of the run had passed, and taken by none since

  /// Word n, ";" beyond the last.
  const std::string& word(std::size_t n) const { return n <= words.size() ? words[n - 1] : words.back(); }
  /// The words from word n up to the final ";", as one text or as a list.
  std::string textFrom(std::size_t n) const;
  std::vector<std::string> wordsFrom(std::size_t n) const;
};

inline std::vector<Instruction> statements;  ///< in the order of the file
inline std::filesystem::path commandFile;    ///< where they come from; empty when the run has no Command file
inline std::vector<std::string> lines;       ///< of the Command file as the run read it
inline bool isBeingMade = false;             ///< the user's answers make the Command file

/// A line of comment in the Command file that is being made, before the statement of this number.
struct Remark {
  std::size_t before;
  std::string line;
};
inline std::vector<Remark> remarks;
}  // namespace ovcm

using ovcm::Instruction;

/// Reads the Command file and checks every statement against the known forms. All mistakes are told before it
/// fails.
void kgrcmf(const std::filesystem::path& file);

/// Reads statements that the user has typed or that his answers make. False when one has a mistake, which has
/// been told.
bool readStatements(const std::string& lines);

/// Whether the rest of a line begins with a quote that has no partner; the user is told.
bool isQuoteLost(std::string_view line, std::string_view rest);

/// A list that the user has typed, in the form of a statement, for the readers of lists.
Instruction typedList(std::string_view text);

/// Adds the statement that a key of the command line stands for, by its words in full. It wins over those of
/// the file with the same keywords.
void replaceStatement(const std::vector<std::string>& words, const std::string& key);

/// Tells the statements that nobody has taken or that other options leave without effect. Called when all
/// that reads statements has run.
void tellUseless();

/// A statement as messages name it: the statement "cpu = yes ;", the key "-tr".
std::string nameOf(const Instruction& statement);

/// The next statement that begins with the phrase, now taken; null when there is none left.
const Instruction* cmgnck(Phrase phrase);

/// Every statement that begins with one of the phrases, in the order of the file, now taken.
std::vector<const Instruction*> takeAll(std::initializer_list<Phrase> phrases);

/// Statements that begin with the phrase can be taken once more.
void giveBack(Phrase phrase);

/// Removes refused statements from the Command file that is being made: by a test, or by their first words.
void drop(const std::function<bool(const Instruction&)>& isRefused);
void drop(const std::string& words);

/// Whether a statement that nobody has taken begins with the phrase.
bool isGiven(Phrase phrase);

// The value of a statement that may stand once and has one value: the word after the phrase and its "=".
// Nothing when the statement is absent; a second statement, a missing value or one of the wrong kind is an
// error.
std::optional<std::string> takeWord(Phrase phrase);
std::optional<int> takeInteger(Phrase phrase, bool mayBeNegative = false);
std::optional<float> takeReal(Phrase phrase);

/// The letter, one of those given, that the value begins with.
std::optional<char> cmpsoc(Phrase phrase, std::string_view letters);

/// The answer of a yes/no statement, told as "(yes text.)" or "(no text.)".
std::optional<bool> cmpyn(Phrase phrase, std::string_view yesText, std::string_view noText);

/// A file name from a statement: without its quotes, and with the name of the Command file in the place of
/// "<cmf>". A suffix that is given (".sl4") is taken off if it is there.
std::string fileNameIn(std::string_view value, std::string_view suffix = {});

/// The same for word n of a statement, which must be there.
std::string fileNameAt(const Instruction& statement, std::size_t n, std::string_view suffix = {});

/// A file name as it stands in a statement. One that no statement can hold is refused.
std::string quotedName(std::string_view name);

/// The name of the Command file without ".cmf"; nothing when it doesn't end so.
std::optional<std::string> kgcmrt();

/// Fails unless the statement says this at word n.
void expectWord(const Instruction& statement, std::size_t n, std::string_view wanted);

// The statement in hand is the one that was fetched last, or that a loop over several has taken up. Routines
// far below the one that carries it out know it, and the place in it that was reached, and so can refuse it.

void takeUp(const Instruction& statement);
/// The same for a statement of the file by its number.
void takeUp(int number);

/// Takes up a statement that lists components, and gives it with each item in words of its own: before a "=",
/// those that follow a bracket without a blank too, as in x("food"),y.
Instruction takeUpList(const Instruction& statement);

/// Goes on to a word of the statement in hand, and to one of its letters, counted from 0.
void reach(std::size_t word, std::size_t letter = 0);

/// Shows the statement in hand with a mark under the place reached, and tells its number and line. In a
/// dialogue it counts as taken from then on, so that it is dropped when the user is asked again.
void cmsep(std::string_view kind = "Semantic");

/// Shows the statement in hand, tells what is wrong there and fails:
/// refuse("E-Unknown variable", " '{}' is not one of the variables.", name).
template <class... Values>
[[noreturn]] void refuse(std::string_view code, messages::Text<std::type_identity_t<Values>...> text,
                         const Values&... values) {
  cmsep();
  say<Values...>(text, values...);
  fail(code);
}

/// Does a piece of work that knows nothing of statements, such as reading a file. If it fails, the statement
/// in hand is shown before all that the work has told.
template <class Work>
auto forStatement(const Work& work) {
  HeldMessages told;
  try {
    return work();
  } catch (const Failure&) {
    told.tellAfter([] { cmsep(); });
    throw;
  }
}
