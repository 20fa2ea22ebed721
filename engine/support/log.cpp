// Where the lines of messages go: the terminal, the LOG file or both.

#include "support/log.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <memory>
#include <utility>

#include "support/clock.h"
#include "support/constants.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace fs = std::filesystem;

namespace {

struct Closer {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using Stream = std::unique_ptr<std::FILE, Closer>;

Stream logFile;
fs::path name;      // where the LOG file lies
fs::path chosen;    // the name that it will take
NewFile temporary;  // until then

std::FILE* terminal = stdout;
bool isComplete = false;  // the LOG file, which holds the whole run
int terminalFault = 0;    // errno of the line that it didn't take
bool endOnly = false;     // the terminal shows no more than the end of the run
bool silent = false;      // nor that

/// Writes each line at once, so that the LOG file tells the story of a run that breaks off.
Stream byLines(std::FILE* stream) {
  if (stream) std::setvbuf(stream, nullptr, _IOLBF, 1 << 14);
  return Stream(stream);
}

/// Silence begins when the LOG file has a name. What is told before, or when it loses it, must reach the
/// user.
bool terminalShowsLines() {
  const bool isNamed = !chosen.empty() || !temporary.isOpen();
  return !logFile || !(endOnly || (silent && isNamed));
}

/// Ends the LOG file first, so that the report reaches the terminal.
[[noreturn]] void failToWrite() {
  logFile.reset();
  ovwerr(name);
}

/// Shows text on the terminal. One that has gone (a closed pipe) doesn't matter where the LOG file has the
/// text; else the run ends, and what it still tells goes to standard error.
void show(std::string_view text) {
  if (terminalFault == 0) {
    if (std::fwrite(text.data(), 1, text.size(), terminal) == text.size() && !std::ferror(terminal)) return;
    terminalFault = errno;
  }
  if (terminalFault == EPIPE && (logFile || isComplete)) return;
  if (terminal != stderr) {
    terminal = stderr;
    say("\n  **ERROR during write to unit *\n     ({}.)", std::strerror(terminalFault));
    fail("E-WRITE ERROR");
  }
  std::fwrite(text.data(), 1, text.size(), stderr);
}

std::string header() {
  const std::vector<std::string> lines = messages::lines(
      "\n This Orvane log file was created {} by the program\n  {}\n"
      " which accesses some of the routines in the Orvane software release\n  {}\n",
      {ovtdc(), settings.program, std::string(constants::release)}, constants::lineWidth);
  std::string text;
  for (const std::string& line : lines) text += line + '\n';
  return text;
}

/// The first of the names ovxx1.log, ovxx2.log ... that no file in a folder has. It isn't open when none can
/// be made; errno tells why.
NewFile temporaryIn(const fs::path& folder) {
  NewFile file;
  for (int i = 1; i <= 100 && !file.isOpen(); ++i) {
    file = NewFile::at(folder / (i == 100 ? "ovxxx.log" : filled("{}{}.log", i < 10 ? "ovxx" : "ovx", i)));
    if (!file.isOpen() && errno != EEXIST) break;
  }
  return file;
}

/// The LOG file of a run that starts in a write-protected folder lies with the temporary files of the system.
NewFile ovtmpn() {
  Routine here{"OVTMPN"};
  NewFile file = temporaryIn({});
  const int reason = errno;
  std::error_code ignored;
  if (!file.isOpen() && (reason == EACCES || reason == EROFS))
    file = temporaryIn(fs::temp_directory_path(ignored));
  if (file.isOpen()) return file;
  say("\n %% Unable to create a temporary log file in the folder\n  \b'{}':\b {}.",
      fs::current_path().string(),
      reason == EEXIST ? "all names up to 'ovxxx.log' are taken" : std::strerror(reason));
  fail("E-Unable to open temporary log file");
}

/// Gives the LOG file another name. On another disk, and where no ordinary file lies, its lines are copied.
/// Answers 0 or errno.
int moveLog(const fs::path& path) {
  std::error_code error;
  const fs::file_status there = fs::status(path, error);
  if (!fs::exists(there) || fs::is_regular_file(there)) {
    error = temporary.rename(path);
    if (!error) return 0;
    if (error != std::errc::cross_device_link) return error.value();
  }
  Stream moved = byLines(std::fopen(path.c_str(), "w"));
  if (!moved) return errno;
  std::ifstream lines(name);
  for (std::string line; std::getline(lines, line);) {
    if (std::fprintf(moved.get(), "%s\n", line.c_str()) < 0) return errno;
  }
  logFile = std::move(moved);
  temporary.remove();
  return 0;
}

}  // namespace

void showLine(std::string_view line) {
  line = withoutTrailingBlanks(line);
  std::string whole = line == "\f" ? "" : " ";
  whole.append(line) += '\n';
  // The LOG file first: it has the line even when the terminal can't take it.
  const bool onTerminal = terminalShowsLines();
  if (logFile && std::fwrite(whole.data(), 1, whole.size(), logFile.get()) < whole.size()) failToWrite();
  if (onTerminal) show(whole);
}

void divertLines(std::FILE* stream) {
  logFile = byLines(stream);
  endOnly = true;
}

void addLines(std::string_view lines, bool onTerminal) {
  if (lines.empty()) return;
  if (logFile && std::fwrite(lines.data(), 1, lines.size(), logFile.get()) < lines.size()) failToWrite();
  if (onTerminal && terminalShowsLines()) show(lines);
}

void ovtlog() {
  Routine here{"OVTLOG"};
  temporary = ovtmpn();
  name = temporary.place();
  logFile = byLines(std::fopen(name.c_str(), "w"));
  if (!logFile || std::fputs(header().c_str(), logFile.get()) < 0) failToWrite();
}

void chooseLogName(const fs::path& path) {
  chosen = path;
}

void forgetLogName() {
  chosen.clear();
  endOnly = false;
}

void giveUpLogName(const fs::path& path) {
  if (!chosen.empty() && realName(path) == realName(chosen)) forgetLogName();
}

void ovplog() {
  Routine here{"OVPLOG"};
  if (chosen.empty() || !temporary.isOpen()) return;
  const fs::path path = chosen;
  std::error_code ignored;
  const bool replaces = fs::is_regular_file(path, ignored) && realName(path) != realName(name);
  if (const int error = moveLog(path); error != 0) {
    forgetLogName();
    tellNotOpened(path, true, error);
    fail("E-Unable to open log file");
  }
  chosen.clear();
  name = path;
  if (replaces) say("\n  (Existing file \b'{}'\b has been replaced.)", path.string());
}

void placeUnfinishedLog() {
  if (temporary.isOpen() && isOtherFile(chosen, startOfLog)) {
    say("\n  ('{}' is no LOG file and stays as it is.\n   The LOG file of this run is '{}'.)",
        chosen.string(), name.string());
    forgetLogName();
    settings.keepTemporaryLog = true;
  }
  ovplog();
}

void ovtlg(bool keep) {
  if (keep || !chosen.empty() || !temporary.isOpen()) return;
  logFile.reset();
  temporary.remove();
}

void silenceTerminal() {
  silent = true;
  terminal = stderr;
}

TerminalShowsAll::TerminalShowsAll()
    : endOnly_(std::exchange(endOnly, false)), silent_(std::exchange(silent, false)) {}

TerminalShowsAll::~TerminalShowsAll() {
  endOnly = endOnly_;
  silent = silent_;
}

void showOnlyEndOnTerminal() {
  endOnly = true;
}

void showEndOnTerminal() {
  endOnly = false;
}

void flushTerminal() {
  if (std::fflush(terminal) == 0) return;
  terminalFault = errno;
  show("");
}

fs::path logName() {
  const bool isTemporary = temporary.isOpen() && chosen.empty() && !settings.keepTemporaryLog;
  return !logFile || isTemporary ? fs::path() : chosen.empty() ? name : chosen;
}

void closeLog() {
  if (!logFile) return;
  const bool written = std::fprintf(logFile.get(), " \n  This run ended %s\n", ovtdc().c_str()) >= 0;
  if (std::fclose(logFile.release()) != 0 || !written) ovwerr(name);
  temporary.leave();
  isComplete = true;
  if (!silent) oviefn("Output has also been written to log file", name);
}
