// Reading answers, and keeping them in Stored-input files.

#include "support/answers.h"

#include <cstdio>

#include "support/constants.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/line_check.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"
#include "support/text_file.h"

namespace fs = std::filesystem;

namespace {

constexpr std::size_t longestAnswer = 500;  ///< without its comment

constexpr LineCheck::Source source(std::string_view name) {
  return {.name = name,
          .place = "   at character position {} in line {}.",
          .code = "E-Control character in Stored-input file/terminal input",
          .showsLine = true};
}
LineCheck terminalCheck(source("terminal data (or input file)")), givenCheck(source("Stored-input file"));

TextFile given;       // the Stored-input file that answers for the user
bool goesOn = false;  // he goes on himself at its end
TextFile kept;        // the one that keeps his answers
constexpr std::string_view givenPurpose = "the Stored-input file", keptPurpose = "the new Stored-input file";

/// An incomplete Stored-input file has ended: the user answers himself, and his answers are added to it.
void letUserGoOn() {
  // The name is copied first, since the next line replaces the object that holds it. That also
  // leaves the file no longer open for reading before it is opened for appending, and sends later
  // calls of nextLine straight to the terminal.
  const fs::path name = given.name();
  given = {};
  oviefn("Finished reading incomplete Stored-input file", name);
  if (!kept.open(name, TextFile::Mode::Append, constants::longestInput)) failForGood("E-ENDSEQ failed");
  say("\n  Please respond to the previous prompt and to all that follow.\n"
      "  Your answers will be added to this Stored-input file.");
}

// The Stored-input file comes first, the terminal only when none is open or an incomplete one has
// ended. A line that its check turns down is dropped and the next one read.
std::string nextLine() {
  std::string line;
  while (given.isOpen() && given.readLine(line)) {
    if (givenCheck.clean(line)) return line;
  }
  if (given.isOpen() && !goesOn) {
    say("\n  ** END OF FILE reached during a read from\n    the Stored-input file\b '{}'.",
        given.name().string());
    failForGood("E--END OF FILE DURING READ");
  }
  if (given.isOpen()) letUserGoOn();
  std::fflush(stdout);  // the question may go through a pipe
  while (typedLine(line)) {
    if (terminalCheck.clean(line)) return line;
  }
  say("\n  **STOP since end of file reached during\n    a read statement from default input unit *.");
  failForGood("E--END OF FILE DURING READ");
}

}  // namespace

std::string ovincs() {
  Routine here{"OVINC2"};
  while (true) {
    const std::string line = nextLine();
    say("{}", line);
    // The line is kept as it came, with its comment and before it is judged, so lines of comment
    // alone reach the new file too.
    if (kept.isOpen()) kept.writeLine(line);
    const std::string answer(withoutTrailingBlanks(withoutComment(line)));
    // Both are tested to tell two cases apart: a blank line is an empty answer and is returned,
    // while a line with nothing but a comment is passed over.
    if (answer.empty() && !trimmed(line).empty()) continue;
    // Measured without comment and trailing blanks, so a long comment does no harm: 500 characters
    // pass, 501 end the run.
    if (answer.size() <= longestAnswer) return answer;
    say("\n %% Problem reading input from terminal (or STI file).\n"
        "  Maximum number of characters accepted is {} but\n"
        "   input line has at least {} non-comment characters.\n",
        longestAnswer, answer.size());
    failForGood("E-Terminal input too long");
  }
}

char ansck(std::string_view letters) {
  Routine here{"ANSCK"};
  while (true) {
    const std::string answer(trimmed(ovincs()));
    // Only the first character after leading blanks counts, so "yes" chooses the letter y.
    const std::string first = answer.substr(0, 1);  // RETURN alone is like a blank
    for (const char letter : letters) {
      if (sameName(first, {&letter, 1})) return letter;
    }
    say(" Your choice '{}' is not one of those expected.", answer);
    std::string shown;
    for (const char letter : letters) shown += std::string("  ") + letter;
    say(" Your choice must be one of the following:\n{}", shown);
    // Without askAgain a wrong choice ends the run here instead of taking the next line as a new
    // try.
    if (!settings.askAgain) fail("E-Unexpected choice in batch");
    say("Please enter your choice again.");
  }
}

AnswerSource answerSource() {
  // Once letUserGoOn has closed the file this answers User, although goesOn stays true; that flag
  // means something only while the file is open.
  if (!given.isOpen()) return AnswerSource::User;
  return goesOn ? AnswerSource::FileThenUser : AnswerSource::File;
}

fs::path answerFile() {
  return given.isOpen() ? fs::absolute(given.name()) : fs::path();
}

bool areAnswersStored() {
  return kept.isOpen();
}

void tellStoredAnswers() {
  if (goesOn && given.isOpen()) forgetPurpose(givenPurpose);  // it had all answers, and gets no more
  if (!kept.isOpen()) return;
  oviefn("Inputs are stored on file", kept.name());
  // Closing also makes areAnswersStored false, so a second call tells nothing.
  kept.close();
}

bool takeAnswersFrom(const fs::path& name, bool userGoesOn) {
  // Entered as written when the user goes on, because letUserGoOn will append to this file; it is
  // still opened just for reading below.
  const FileUse use = userGoesOn ? FileUse::Written : FileUse::Read;
  if (!accepted([&] { enterFile(use, givenPurpose, name); })) return false;
  // Set only after the name is accepted, so a refused name leaves the present source of answers as
  // it was.
  goesOn = userGoesOn;
  return given.open(name, TextFile::Mode::Read);
}

bool storeAnswers(const fs::path& name) {
  if (!accepted([&] { enterEarlyFile(keptPurpose, name, "bat "); })) return false;
  if (!kept.open(name, TextFile::Mode::Create)) return false;
  // This line is the first answer when the file is used later; the user's own follow it, from the
  // next call of ovincs on.
  kept.writeLine("bat  !  This runs the program in \"batch\" mode");
  return true;
}

void dropStoredAnswers() {
  // Takes back both steps of storeAnswers, the open file and the entry under its purpose; ovincs
  // then stops writing, as it looks whether the file is open.
  kept = {};
  forgetPurpose(keptPurpose);
}
