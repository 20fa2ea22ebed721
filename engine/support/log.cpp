// Where the lines of messages go: the terminal, the LOG file or both.

#include "support/log.h"

#include <cerrno>
#include <cstdio>
#include <fstream>
#include <memory>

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
fs::path name;
bool temporary = false;  // the LOG file still has its temporary name
bool endOnly = false;    // the terminal shows no more than the end of the run
bool silent = false;     // nor that

/// Writes each line at once, so that the LOG file tells the story of a run that breaks off.
Stream byLines(std::FILE* stream) {
  if (stream) std::setvbuf(stream, nullptr, _IOLBF, 1 << 14);
  return Stream(stream);
}

Stream openLog(const fs::path& path) {
  return byLines(std::fopen(path.c_str(), "w"));
}

bool terminalShowsLines() {
  return !logFile || !(silent || endOnly);
}

/// Ends the LOG file first, so that the report reaches the terminal.
[[noreturn]] void failToWrite() {
  logFile.reset();
  ovwerr(name);
}

void writeHeader() {
  const std::vector<std::string> lines = messages::lines(
      "\n This Orvane log file was created {} by the program\n  {}\n"
      " which accesses some of the routines in the Orvane software release\n  {}\n",
      {ovtdc(), settings.program, std::string(constants::release)}, constants::lineWidth);
  for (const std::string& line : lines) std::fprintf(logFile.get(), "%s\n", line.c_str());
}

/// Gives the LOG file another name. On another disk, and where no ordinary file lies, its lines are copied.
bool moveLog(const fs::path& path) {
  std::error_code error;
  const fs::file_status there = fs::status(path, error);
  if (!fs::exists(there) || fs::is_regular_file(there)) {
    fs::rename(name, path, error);
    if (!error) return true;
    if (error != std::errc::cross_device_link) {
      errno = error.value();
      return false;
    }
  }
  Stream moved = openLog(path);
  if (!moved) return false;
  std::ifstream lines(name);
  for (std::string line; std::getline(lines, line);) std::fprintf(moved.get(), "%s\n", line.c_str());
  logFile = std::move(moved);
  fs::remove(name);
  return true;
}

}  // namespace

void showLine(std::string_view line) {
  line = withoutTrailingBlanks(line);
  const char* margin = line == "\f" ? "" : " ";
  const int length = static_cast<int>(line.size());
  if (terminalShowsLines()) std::printf("%s%.*s\n", margin, length, line.data());
  if (logFile && std::fprintf(logFile.get(), "%s%.*s\n", margin, length, line.data()) < 0) failToWrite();
}

void divertLines(std::FILE* stream) {
  logFile = byLines(stream);
  endOnly = true;
}

void addLines(std::string_view lines, bool onTerminal) {
  if (onTerminal && terminalShowsLines()) std::fwrite(lines.data(), 1, lines.size(), stdout);
  if (logFile && std::fwrite(lines.data(), 1, lines.size(), logFile.get()) < lines.size()) failToWrite();
}

void ovtlog() {
  Routine here{"OVTLOG"};
  name = ovtmpn(ovsuf("log"));
  if (!name.empty()) logFile = openLog(name);
  if (!logFile) fail("E-Unable to open temporary log file");
  temporary = true;
  writeHeader();
}

bool ovplog(const fs::path& path, bool onlyToLog) {
  Routine here{"OVPLOG"};
  std::error_code ignored;
  const bool replaces = fs::is_regular_file(path, ignored) && realName(path) != realName(name);
  const bool hadLog = logFile != nullptr;
  if (!hadLog) logFile = openLog(path);
  if (hadLog ? !moveLog(path) : !logFile) {
    tellNotOpened(path, true, errno);
    return false;
  }
  name = path;
  if (!hadLog) writeHeader();
  if (replaces) say("\n  (Existing file \b'{}'\b has been deleted.)", path.string());
  temporary = false;
  endOnly = onlyToLog;
  return true;
}

void ovtlg(bool keep) {
  if (temporary && !keep) dropLog();
  temporary = false;
}

void dropLog() {
  logFile.reset();
  std::error_code ignored;
  fs::remove(name, ignored);
}

void showOnlyEndOnTerminal() {
  endOnly = true;
}

void silenceTerminal() {
  silent = true;
}
void showEndOnTerminal() {
  endOnly = false;
}
fs::path logName() {
  return logFile ? name : fs::path();
}

void closeLog() {
  if (!logFile) return;
  std::fprintf(logFile.get(), " \n  This run ended %s\n", ovtdc().c_str());
  logFile.reset();
  if (!silent) oviefn("Output has also been written to log file", name);
}
