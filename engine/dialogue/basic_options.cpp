// What each basic option does. Those that only change how files are written are statements of the Command
// file, and stand with the program's own options.

#include "dialogue/basic_options.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <optional>

#include "setup/start.h"
#include "support/answers.h"
#include "support/ask_file.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/report_file.h"
#include "support/settings.h"

namespace fs = std::filesystem;

namespace {

// Keeps a table of the basic options and switches one on or off by its code. ovpbop looks the code
// up and calls the function beside it, which asks for a file where one is needed, changes the
// settings, the log, the report or the source of answers, and returns the sentence that tells what
// came of it. The three flags are shared: beginBasicOptions sets two of them from the command
// line, startBatch and writeReport change theirs later, and basicMark reads isBatch for the menu.
bool isBatch = false, hasReport = false, logIsFixed = false;

/// Answers that are on a file, or go to one, can't be put right.
void startBatch(bool batch) {
  isBatch = batch;
  // Taking back batch is not enough to be asked again: while answers are being stored,
  // startBatch(false) still leaves askAgain false.
  settings.askAgain = !batch && answerSource() == AnswerSource::User && !areAnswersStored();
}

/// A file that the run deletes at its end. It can be one that the run reads, but none that it makes.
std::optional<std::string> askForFileToDelete() {
  return opsfl([](const std::string& name) {
    if (fs::is_regular_file(name))
      return accepted([&name] { enterFile(FileUse::Read, "the file to delete", name); });
    tellNotOpened(name, false, ENOENT);
    return false;
  });
}

/// Takes all further answers from a Stored-input file.
std::string takeInputs(bool goesOn) {
  if (answerSource() != AnswerSource::User) {
    say(" Input is already being taken from a Stored-input file.");
    fail("E-Unexpected input in non-recovery mode");
  }
  // This question has to come before takeAnswersFrom, while answers still come from the user;
  // afterwards the file would have to answer it. The reply takes effect once the file is open, so
  // a failed try leaves the terminal as it was.
  const bool onlyLog = isLogNamed() && !goesOn && askForLogOnly();
  say("\n STORED-INPUT FILE TO USE");
  if (!opsfl([goesOn](const std::string& name) { return takeAnswersFrom(name, goesOn); }))
    return "(Not taking inputs from a Stored-input file)";
  if (onlyLog) showOnlyEndOnTerminal();
  if (goesOn) dropStoredAnswers();
  startBatch(true);
  return goesOn ? "Adding to incomplete Stored-input file" : "Taking inputs from a Stored-input file";
}

std::string chooseInputs(bool select, bool goesOn) {
  if (select) return takeInputs(goesOn);
  // With the user as the source there is nothing to turn off. Otherwise answers are already being
  // read from the file, and the request is a failure.
  if (answerSource() == AnswerSource::User)
    return goesOn ? "Not adding to an incomplete Stored-input file"
                  : "Not taking inputs from a Stored-input file";
  say("\n Cannot turn off {}.", goesOn ? "adding to Stored-input file" : "Stored-input file input");
  fail("E-Unexpected input in non-recovery mode");
}

std::string storeInputs(bool select) {
  if (!select) {
    dropStoredAnswers();
    return "Not storing inputs on a file";
  }
  say("\n FILE TO STORE INPUTS ON");
  if (!opsfl(storeAnswers)) return "(Not storing inputs on a file)";
  startBatch(true);
  return "Storing inputs on a file";
}

std::string writeLog(bool select) {
  // A log from the command line can't be taken back. Choosing another one is refused further down,
  // by isLogNamed.
  if (!select && logIsFixed) return "Cannot turn off since -LOG or -LON was on command line";
  if (!select) {
    dropNamedLog();
    return "Not sending output to a log file";
  }
  if (isLogNamed()) {
    say(" There is already a log file in use.");
    refuseInBatch();
    return "";
  }
  // takeInputs asks the same question when the log was chosen first, so it comes up in either
  // order of the two options.
  const bool onlyLog = isBatch && askForLogOnly();
  say("\n FILE TO WRITE OUTPUT TO");
  const auto open = [onlyLog](const std::string& name) { return accepted([&] { openLog(name, onlyLog); }); };
  if (!opsfl(open)) return "(Not sending output to a log file)";
  return onlyLog ? "Sending output just to a log file" : "Sending output to a log file (and the terminal)";
}

std::string writeReport(bool select) {
  if (!select) {
    dropReport();
    hasReport = false;
    return "Not writing a Report file";
  }
  if (hasReport) return "Is already a report file open";
  say("\n FILE TO WRITE REPORTS TO");
  hasReport = opsfl(startReport).has_value();
  return hasReport ? "Writing a report file" : "(Not writing a report file)";
}

/// Notes a file that the end of the run deletes.
std::string deleteLater(fs::path& file, const char* code, const char* when, const char* heading) {
  // The first choice stands, since these options can't be taken back. The path is stored after a
  // name was accepted, so the option can be chosen again when the asking failed.
  if (!file.empty()) return std::string(code) + " already chosen";
  say("\n FILE TO DELETE IF RUN {}", heading);
  const auto name = askForFileToDelete();
  if (!name) return "(Could not open file to delete)";
  file = *name;
  return std::string("Deleting specified file if run ") + when;
}

// The function gets true to select and false to take back. One that ignores its argument needs
// canBeTakenBack set to false, so that ovpbop turns the request away before calling it.
struct BasicOption {
  std::string_view code;
  std::string (*choose)(bool select);
  bool canBeTakenBack = true;
};

constexpr BasicOption basicOptions[] = {
    {"bat",
     [](bool select) -> std::string {
       startBatch(select);
       return select ? "Running in batch" : "Not running in batch";
     }},
    {"bpr",
     [](bool select) -> std::string {
       // The setting is the reverse of the option: choosing brief prompts makes fullPrompts false.
       settings.fullPrompts = !select;
       return select ? "Brief prompts" : "Full prompts";
     }},
    {"sti", [](bool select) { return chooseInputs(select, false); }},
    {"asi", [](bool select) { return chooseInputs(select, true); }},
    {"sif", storeInputs},
    {"log", writeLog},
    {"rpt", writeReport},
    {"klg",
     [](bool select) -> std::string {
       settings.keepTemporaryLog = select;
       return select ? "Keeping temporary log file" : "Not keeping temporary log file";
     }},
    {"dro", [](bool) { return deleteLater(settings.deleteAfterSuccess, "DRO", "ok", "OK"); }, false},
    {"dre", [](bool) { return deleteLater(settings.deleteAfterError, "DRE", "with error", "WITH ERROR"); },
     false},
};

}  // namespace

bool isBasicOption(std::string_view code) {
  return std::ranges::find(basicOptions, code, &BasicOption::code) != std::end(basicOptions);
}

std::optional<std::string> ovpbop(std::string_view code, bool select) {
  Routine here{"OVPBOP"};
  const BasicOption* const option = std::ranges::find(basicOptions, code, &BasicOption::code);
  if (option == std::end(basicOptions) || (!select && !option->canBeTakenBack)) return {};
  return option->choose(select);
}

std::string_view basicMark(std::string_view code) {
  // The answer source tells sti from asi: File marks the first and FileThenUser the second, so the
  // two are not marked together.
  const bool inEffect = code == "bat"   ? isBatch
                        : code == "bpr" ? !settings.fullPrompts
                        : code == "sti" ? answerSource() == AnswerSource::File
                        : code == "asi" ? answerSource() == AnswerSource::FileThenUser
                        : code == "sif" ? areAnswersStored()
                                        : isLogNamed();
  return inEffect ? "-->" : "   ";
}

void refuseInBatch() {
  // Comes back when the user can answer again, so callers must go on with a refusal or a new
  // question of their own.
  if (!settings.askAgain) fail("E-Unexpected input in non-recovery mode");
}

bool askForLogOnly() {
  say(" Do you want output to go both to the terminal and the log file   [B]\n"
      "  or just to the log file  [L]?  ([B] is the default)");
  return ansck("bl ") == 'l';
}

void beginBasicOptions(const CommandLine& line) {
  logIsFixed = !line.logFile.empty();
  isBatch = !line.storedInput.empty();
}
