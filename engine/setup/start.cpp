// The command line is read in two steps. Its standard keys name files; the others stand for statements of the
// Command file, and win over them.

#include "setup/start.h"

#include <algorithm>

#include "setup/command_file.h"
#include "setup/keys.h"
#include "support/answers.h"
#include "support/constants.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/held_messages.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"
#include "support/system.h"
#include "support/text_file.h"

namespace fs = std::filesystem;

namespace {

/// The name of the LOG file: %cmf is the Command file's with the ending .log, #cmf.txt with this ending; %sti
/// and #sti likewise.
fs::path logNameFrom(const std::string& name, const CommandLine& line) {
  // Only the first four characters are compared, in lower case, so %CMF works as well. The key is
  // cut out behind the sign: "%cmf" gives "cmf". The std::min is for an empty name, where a substr
  // from 1 would throw; start[0] is then the terminating zero, and the name goes back as it is.
  const std::string start = lowerCase(name.substr(0, 4)),
                    key = start.substr(std::min<std::size_t>(1, start.size()));
  if ((start[0] != '%' && start[0] != '#') || (key != "cmf" && key != "sti")) return name;
  fs::path result = key == "cmf" ? line.commandFile : line.storedInput;
  // The field is filled only if its key stood further left, because the command line is taken from
  // left to right: "-cmf run.cmf -log %cmf" works, "-log %cmf -cmf run.cmf" ends here.
  if (result.empty()) {
    say("\n %% \"-log {}\" can only appear after \"-{}\" part of the command line.", name, key);
    fail(filled("E-Need \"-{}\" first", key));
  }
  // The ending goes first, then text is joined on without a dot of its own. With run.cmf, "%cmf"
  // becomes run.log, "#cmf.txt" becomes run.txt and "#cmf-2.log" becomes run-2.log. Behind %cmf
  // further characters have no effect.
  return result.replace_extension() += start[0] == '%' ? ".log" : name.substr(4);
}

/// Takes the standard keys, and leaves the others for later.
CommandLine ovpcml(const std::vector<std::string>& words) {
  Routine here{"OVPCML"};
  CommandLine line;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    const std::string key = lowerCase(word);
    const bool isLog = key == "-log" || key == "-lon" || key == "-los";
    for (const std::string start : {"-in=", "-out="}) {
      if (!key.starts_with(start)) continue;
      say(" %% Found {} on the Command line", word);
      fail(filled("E-No {}<filename> allowed on the Command line here", start));
    }
    // Kept as typed and in their order; readInstructions hands them to checkKeys, which is where
    // an unknown one is found.
    if (!isLog && key != "-cmf" && key != "-sti") {
      line.keys.push_back(word);
      continue;
    }
    // The step to the next word happens inside this test, so the loop never sees the file name as
    // a key, even if it begins with a hyphen.
    if (++i == words.size() || words[i].empty()) {
      say("\n %% Expected a file name to follow '{}' on the command line.", key);
      fail("E-File name missing on command line");
    }
    fs::path& file = isLog ? line.logFile : key == "-cmf" ? line.commandFile : line.storedInput;
    // A name that is already there comes from an earlier log key, and onlyLog still tells of which
    // kind that was. This must come before the test for repeated keys, which would catch the same
    // case with a less exact message. -lon and -los count as one kind, so the two together are
    // told as a repetition.
    if (isLog && !file.empty() && line.onlyLog != (key != "-log")) {
      say("\n %% Both \"-log\" and \"-lon\" appear on the command line.");
      fail("E-log and lon both on command line");
    }
    if (!file.empty()) {
      say("\n %% \"{}\" appears twice on the command line.", key);
      fail("E-Repeated key on command line");
    }
    if (isLog) {
      file = logNameFrom(words[i], line);
      // -log leaves both fields false, -lon sets onlyLog alone, and -los sets both.
      line.silent = key == "-los";
      line.onlyLog = key != "-log";
    } else {
      file = words[i];
    }
    // Tested after each file name, so it makes no difference which of the two keys comes first.
    if (line.commandFile.empty() || line.storedInput.empty()) continue;
    say("\n %% Both \"-sti\" and \"-cmf\" appear on the command line.");
    fail("E-sti and cmf both on command line");
  }
  return line;
}

// True from the end of openLog until dropNamedLog. It is how openNamedLog knows that the command
// line has named a LOG file already, and that a statement can't name another.
bool logIsNamed = false;
// The register entry is made and forgotten under this text, so openLog and dropNamedLog must use
// the same one.
constexpr std::string_view logPurpose = "the LOG file";

}  // namespace

void openLog(const fs::path& name, bool onlyLog) {
  if (!isText(name)) {
    say("\n %% The LOG file can't take the place of \b'{}'\b, which isn't text.", name.string());
    fail("E-Unable to open log file");
  }
  // The choice rests on ovcm::commandFile, so whoever calls this must have set it before, as
  // ovstrt does.
  if (ovcm::commandFile.empty() || ovcm::isBeingMade) {  // the user will name the files of the run
    enterEarlyFile(logPurpose, name, startOfLog);
  } else {
    enterFile(FileUse::Written, logPurpose, name);
  }
  chooseLogName(name);
  logIsNamed = true;
  if (onlyLog) {
    say("\n (Writing output to log file only.)");
    showOnlyEndOnTerminal();
  } else {
    say("\n (Writing output to log file, and also to the terminal.)");
  }
}

bool isLogNamed() {
  return logIsNamed;
}

// Takes back what openLog did: the name, the entry in the register and the flag. After that
// openNamedLog accepts a log statement again. Without a named LOG file it does nothing, so a
// second call does no harm.
void dropNamedLog() {
  if (!logIsNamed) return;
  forgetLogName();
  forgetPurpose(logPurpose);
  logIsNamed = false;
}

namespace {

/// Debug switches that the Command file sets.
void cmdbop() {
  Routine here{"CMDBOP"};
  const Instruction* const statement = cmgnck("debug options =");
  if (!statement) return;
  // Places count from 1, and "debug", "options" and "=" are the first three, so the numbers begin
  // at place 4. The calls of reach below add the same 4 to the index, to point at the word that is
  // refused.
  const std::vector<std::string> words = statement->wordsFrom(4);
  std::vector<int> numbers;
  for (std::size_t i = 0; i < words.size(); ++i) {
    // A word that isn't an integer counts as 0 and so gets the same refusal as 0 or a negative
    // number. Place 0 of the table can't be chosen; with a table of 200 places, 1 to 199 would
    // pass.
    const int number = ovctip(words[i]).value_or(0);
    if (number >= 1 && number < static_cast<int>(kgdebg::debg.size())) {
      numbers.push_back(number);
      continue;
    }
    reach(i + 4);
    if (number > 0) {
      refuse("E-debug option too large", " %% Debug options cannot exceed {}.", kgdebg::debg.size() - 1);
    }
    refuse("E-integer debug options expected", " %% Positive integer debug options expected but not found.");
  }
  if (words.empty()) {
    reach(4);
    refuse("E-No debug options listed", " %% No debug options listed.");
  }
  // Set in one go after the whole list has passed, so a bad word further on doesn't leave half of
  // the switches set.
  setDebugSwitches(numbers);
  // This relies on the first call having taken its statement, so that one found now is a second.
  if (cmgnck("debug options")) {
    refuse("E-Two 'DEBUG OPTIONS =' statements",
           "\n %% Only one \"debug options = ... ;\" statement is allowed in a Command file.");
  }
}

/// Opens the LOG file of the command line. A user who is going to answer questions can do without it.
void openGivenLog(const CommandLine& line) {
  const HeldMessages wait;  // a silent terminal shows them only when there is no LOG file
  if (!line.logFile.empty() || !line.storedInput.empty()) say("\n (Processing command line options.)\n");
  if (line.logFile.empty()) return;
  say("\n (Opening log file '{}')", line.logFile.string());
  const auto open = [&line] { openLog(line.logFile, line.onlyLog); };
  // With a Command file or stored input nobody is there to ask, so a LOG file that can't be opened
  // ends the run. Otherwise accepted turns the failure into false, and the run goes on without
  // that file.
  if (!line.commandFile.empty() || !line.storedInput.empty()) return open();
  if (!accepted(open)) say("(Not sending output to a log file)\n");
}

}  // namespace

// The order matters. The register is emptied before the program itself is entered in it, the
// terminal is silenced before the temporary LOG file is begun, and ovcm::commandFile is set before
// openGivenLog, because openLog decides by it how the name is registered. The keys are only
// collected here; readInstructions carries them out.
CommandLine ovstrt(const std::vector<std::string>& words, const std::string& identification) {
  Routine here{"OVSTRT"};
  settings.program = settings.signature = identification;
  forgetFilesAfter(0);
  enterFile(FileUse::Read, "this program", programPath());
  const CommandLine line = ovpcml(words);
  if (line.silent) silenceTerminal();
  ovtlog();
  ovcm::commandFile = line.commandFile;
  openGivenLog(line);
  if (!line.storedInput.empty()) {
    say("\n (Opening Stored-input file '{}')", line.storedInput.string());
    // Answers that come from a file can't be corrected by asking once more.
    settings.askAgain = false;
    if (!takeAnswersFrom(line.storedInput)) fail("E-Unexpected input in non-recovery mode");
  }
  say("\n{}", identification);
  say("  This program accesses some of the routines in the Orvane software release\n{}\n",
      constants::release);
  say("\n Current directory is: {}\n", fs::current_path().string());
  say("\n Full path name of running EXE is: {}", programPath().string());
  say("GFUnix {}", __VERSION__);
  say(" Operating system is Unix");
  return line;
}

void readInstructions(const CommandLine& line) {
  if (line.commandFile.empty()) {
    openNamedLog();
    say("\n %% This program takes its instructions from a Command file. Start it as\n"
        "     {} -cmf <file_name>",
        programPath().filename().string());
    fail(line.keys.empty() ? "E-Must use Command file"
                           : "E-Options on command line allowed only if also have \"-cmf\"");
  }
  // Checked before the Command file is read, so a mistyped key ends the run early. They take
  // effect only further down, when the statements they replace are there.
  const std::vector<GivenKey> keys = checkKeys(line.keys);
  // When the dialogue is making the Command file there is none to read, and askAgain stays as it
  // is, since somebody can still answer.
  if (!ovcm::isBeingMade) {
    settings.askAgain = false;
    kgrcmf(line.commandFile);
  }
  // These yield to the file: a choice with the phrase "steps =" is left out if the file has a
  // steps statement. The keys are carried out after this loop, so they win over the choices as
  // well as over the file.
  for (const CommandLine::Choice& choice : line.choices) {
    if (!isGiven(Phrase::made(choice.phrase))) readStatements(choice.text);
  }
  // Can't come earlier, as the statements that name the LOG file must have been read by now.
  openNamedLog();
  for (const GivenKey& key : keys) carryOut(key);
  if (debugs("reuse rules")) say(" ** [Now using Release 10 reuse of pivots strategy.] **");
  cmdbop();
}

// Settles where the LOG file goes, once the statements are there. Both kinds of log statement are
// taken out first, so that having both can be told from having one. At most one LOG file gets a
// name, either from the command line or from a statement.
void openNamedLog() {
  const std::optional<std::string> both = takeWord("log file ="), only = takeWord("log only =");
  // Without a statement, a LOG file named on the command line stays as it is; only when there is
  // none either does ovtlg decide about the temporary one.
  if (!both && !only) return logIsNamed ? void() : ovtlg(settings.keepTemporaryLog);
  if (both && only) {
    say("\n \"LOG FILE =\" and \"LOG ONLY =\" cannot both occur.");
    fail("E-Unexpected input in non-recovery mode");
  }
  if (logIsNamed) {
    say("\n %% LOG file command invalid since a log file is already open.");
    fail("E-Log command invalid");
  }
  const std::string& name = both ? *both : *only;
  // Who is asked must see the questions.
  const bool onlyLog = only && (!ovcm::isBeingMade || answerSource() == AnswerSource::File);
  // The word yes, in any case that sameName lets pass, stands for the Command file's name and so
  // can't name a LOG file itself.
  if (!sameName(name, "yes")) return openLog(fileNameIn(name), onlyLog);
  // Empty when the Command file's name has another ending than .cmf, and then there is nothing to
  // derive from. For run.cmf the root is run, and the LOG file becomes run.log.
  const std::optional<std::string> root = kgcmrt();
  if (!root) {
    say("\n %% \"log {} = yes ;\" statement not allowed\n"
        "    because Command file name does not end with \".CMF\".",
        both ? "file" : "only");
    fail("E-\"Log=yes\" problem");
  }
  openLog(*root + ".log", onlyLog);
}
