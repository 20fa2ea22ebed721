// The command line is read in two steps. Its standard keys name files; the others stand for statements of the
// Command file, and win over them.

#include "setup/start.h"

#include <algorithm>

#include "setup/command_file.h"
#include "support/answers.h"
#include "support/constants.h"
#include "support/failure.h"
#include "support/file_register.h"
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
  const std::string start = lowerCase(name.substr(0, 4)),
                    key = start.substr(std::min<std::size_t>(1, start.size()));
  if ((start[0] != '%' && start[0] != '#') || (key != "cmf" && key != "sti")) return name;
  fs::path result = key == "cmf" ? line.commandFile : line.storedInput;
  if (result.empty()) {
    say("\n %% \"-log {}\" can only appear after \"-{}\" part of the command line.", name, key);
    fail(filled("E-Need \"-{}\" first", key));
  }
  return result.replace_extension(start[0] == '%' ? ".log" : name.substr(4));
}

/// Takes the standard keys, and leaves the others for later.
CommandLine ovpcml(const std::vector<std::string>& words) {
  Routine here{"OVPCML"};
  CommandLine line;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    const std::string key = lowerCase(word);
    const bool isLog = key == "-log" || key == "-lon" || key == "-los";
    if (!isLog && key != "-cmf" && key != "-sti") {
      line.keys.push_back(word);
      continue;
    }
    if (++i == words.size() || words[i].empty()) {
      say("\n %% Expected a file name to follow '{}' on the command line.", key);
      fail("E-File name missing on command line");
    }
    fs::path& file = isLog ? line.logFile : key == "-cmf" ? line.commandFile : line.storedInput;
    if (!file.empty()) {
      say("\n %% \"{}\" appears twice on the command line.", isLog ? "-log (or -lon, -los)" : key);
      fail("E-Repeated key on command line");
    }
    if (isLog) {
      file = logNameFrom(words[i], line);
      line.silent = key == "-los";
      line.onlyLog = key != "-log";
    } else {
      file = words[i];
    }
    if (line.commandFile.empty() || line.storedInput.empty()) continue;
    say("\n %% Both \"-sti\" and \"-cmf\" appear on the command line.");
    fail("E-sti and cmf both on command line");
  }
  return line;
}

bool logIsNamed = false;

}  // namespace

void openLog(const fs::path& name, bool onlyLog) {
  if (!isText(name)) {
    say("\n %% The LOG file can't take the place of \b'{}'\b, which isn't text.", name.string());
    fail("E-Unable to open log file");
  }
  enterFile(FileUse::Written, "the LOG file", name);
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

void dropNamedLog() {
  if (logIsNamed) forgetLogName();
  logIsNamed = false;
}

namespace {

enum class Value { None, Whole, Real, Text, List };

/// A key and the statement that it stands for, with {} for its value.
struct Key {
  std::string_view name;
  Value value;
  std::string_view statement, told;
};

constexpr Key keys[] = {
    {"si", Value::Whole, "subintervals = {} ;", "[Using {} subintervals (command line)]"},
    {"meth", Value::Text, "method = {} ;", "[Method is \"{}\" (command line)]"},
    {"shm", Value::None, "share_memory yes ;", ""},
    {"nrp", Value::None, "NRP = yes ;", "[Will not reuse pivots (command line)]"},
    {"aa", Value::None, "automatic accuracy = yes ;", "[Doing automatic accuracy (command line)]"},
    {"ap", Value::Real, "accuracy percent = {} ;", "[Automatic accuracy percent set to {} (command line).]"},
    {"af", Value::Whole, "accuracy figures = {} ;", "[Automatic accuracy figures set to {} (command line).]"},
    {"ac", Value::Text, "accuracy criterion = {} ;",
     "[Automatic accuracy criterion set to {} (command line).]"},
    {"aaflsi", Value::Whole, "aaflsi = {} ;", ""},
    {"aaflsia", Value::Whole, "aaflsia = {} ;", ""},
    {"aafllast", Value::None, "aafllast = yes ;", ""},
    {"csifludexsi", Value::Whole, "csifludexsi = {} ;", " [CSIFLUDEXSI set to {} (command line)]"},
    {"csiflud", Value::List, "csiflud = {} ;", " [CSIFLUD set to KSINT,KMSTSL={} (command line)]"},
    {"tr", Value::None, "LU decompose transpose = yes ;", "[Will LU decompose transpose (command line)]"},
    {"m28", Value::None, "M28 = yes ;", ""},
    {"nosim", Value::None, "simulation = no ;", "[Not doing a simulation (command line)]"},
    {"nps", Value::None, "postsim = no ;", "[Postsim processing suppressed (from command line)]"},
    {"udc", Value::None, "UDC file = yes ;", "[Will produce UDC file (command line).]"},
    {"steps", Value::List, "steps = {} ;", " [Steps set as {} (from command line).]"},
    {"msc", Value::Text, "msc = {} ;", ""},
    {"deb", Value::Whole, "", "[DEBG({}) set (from command line)]"},
    {"serv1", Value::None, "servants = 1 ;", "[Will be master with 1 servants (from command line)]"},
    {"serv2", Value::None, "servants = 2 ;", "[Will be master with 2 servants (from command line)]"},
};

bool fits(Value kind, const std::string& value) {
  switch (kind) {
    case Value::Whole:
      return ovctip(value).has_value();
    case Value::Real:
      return ovchtr(value).has_value();
    case Value::List:
      return ovpli(value).has_value();
    default:
      return true;
  }
}

void setDebugSwitch(const std::string& value) {
  const int number = *ovctip(value);
  if (number < 1 || number >= static_cast<int>(kgdebg::debg.size())) fail("E-\"-deb=\" value out of range");
  kgdebg::debg.set(static_cast<std::size_t>(number));
}

void takeKey(const std::string& word) {
  if (!word.starts_with('-')) fail("E-Found unknown options on command line");
  const std::size_t sign = word.find('=');
  const bool hasValue = sign != std::string::npos;
  const std::string name = hasValue ? lowerCase(word.substr(1, sign - 1)) : word.substr(1);
  const std::string value = hasValue ? word.substr(sign + 1) : "";
  const Key* const key = std::ranges::find(keys, name, &Key::name);
  if (key == std::end(keys)) fail(filled("E-Unexpected option on command line: {}", name));
  if (!fits(key->value, value)) {
    say("\n %% The value \"{}\" of \"-{}=\" on the command line is not {}.", value, name,
        key->value == Value::List   ? "a list of whole numbers"
        : key->value == Value::Real ? "a number"
                                    : "a whole number");
    fail(filled("E-{} string not a positive integer", name));
  }
  if (!key->told.empty()) messages::write(key->told, {value});
  if (name == "deb") return setDebugSwitch(value);
  std::vector<std::string> words;
  for (const std::string& part : wordsOf(key->statement)) {
    if (part != "{}") {
      words.push_back(part);
    } else if (key->value == Value::List) {
      std::string list = value;
      std::ranges::replace(list, ',', ' ');
      for (const std::string& number : wordsOf(list)) words.push_back(number);
    } else {
      words.push_back(value);
    }
  }
  replaceStatement(words);
}

/// Debug switches that the Command file sets.
void cmdbop() {
  Routine here{"CMDBOP"};
  const Instruction* const statement = cmgnck("debug options =");
  if (!statement) return;
  const std::vector<std::string> words = statement->wordsFrom(4);
  for (std::size_t i = 0; i < words.size(); ++i) {
    const int number = ovctip(words[i]).value_or(0);
    if (number >= 1 && number < static_cast<int>(kgdebg::debg.size())) {
      kgdebg::debg.set(static_cast<std::size_t>(number));
      continue;
    }
    cmsep(*statement, i + 4);
    if (number > 0) {
      say(" %% Debug options cannot exceed {}.", kgdebg::debg.size() - 1);
      fail("E-debug option too large");
    }
    say(" %% Positive integer debug options expected but not found.");
    fail("E-integer debug options expected");
  }
  if (words.empty()) {
    cmsep(*statement, 4);
    say(" %% No debug options listed.");
    fail("E-No debug options listed");
  }
  say("({} debug options set.)", words.size());
  if (cmgnck("debug options")) {
    say("\n %% Only one \"debug options = ... ;\" statement is allowed in a Command file.");
    fail("E-Two 'DEBUG OPTIONS =' statements");
  }
}

}  // namespace

CommandLine ovstrt(const std::vector<std::string>& words, const std::string& identification) {
  Routine here{"OVSTRT"};
  settings.program = settings.signature = identification;
  forgetFilesAfter(0);
  const CommandLine line = ovpcml(words);
  if (line.silent) silenceTerminal();
  ovtlog();
  ovcm::commandFile = line.commandFile;
  if (!line.logFile.empty() || !line.storedInput.empty()) say("\n (Processing command line options.)\n");
  if (!line.logFile.empty()) {
    say("\n (Opening log file '{}')", line.logFile.string());
    openLog(line.logFile, line.onlyLog);
  }
  if (!line.storedInput.empty()) {
    say("\n (Opening Stored-input file '{}')", line.storedInput.string());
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
  if (!ovcm::isBeingMade) {
    settings.askAgain = false;
    kgrcmf(line.commandFile);
  }
  for (const CommandLine::Choice& choice : line.choices) {
    if (!isGiven(choice.phrase)) readStatements(choice.text);
  }
  openNamedLog();
  for (const std::string& word : line.keys) takeKey(word);
  cmdbop();
}

void openNamedLog() {
  const std::optional<std::string> both = takeWord("log file ="), only = takeWord("log only =");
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
  if (!sameName(name, "yes")) return openLog(fileNameIn(name), only.has_value());
  const std::optional<std::string> root = kgcmrt();
  if (!root) {
    say("\n %% \"log {} = yes ;\" statement not allowed\n"
        "    because Command file name does not end with \".CMF\".",
        both ? "file" : "only");
    fail("E-\"Log=yes\" problem");
  }
  openLog(*root + ".log", only.has_value());
}
