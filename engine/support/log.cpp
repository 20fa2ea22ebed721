// Where the lines of messages go: the terminal, the LOG file or both.

#include "support/log.h"

#include <cerrno>
#include <cstdio>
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
std::unique_ptr<std::FILE, Closer> logFile;
fs::path name;
bool temporary = false;  // the LOG file still has its temporary name
bool onlyToLog = false;  // the terminal shows no more than the end of the run
bool silent = false;     // nor that

void openLog(const fs::path& path, const char* mode) {
  logFile.reset(std::fopen(path.c_str(), mode));
  if (!logFile) return;
  std::setvbuf(logFile.get(), nullptr, _IOLBF,
               1 << 14);  // so that it tells the story of a run that breaks off
  name = path;
}

void writeHeader() {
  const std::vector<std::string> lines = messages::lines(
      "\n This Orvane log file was created {} by the program\n  {}\n which accesses some of the routines in "
      "the Orvane "
      "software release\n  {}\n",
      {ovtdc(), settings.program, std::string(constants::release)}, constants::lineWidth);
  for (const std::string& line : lines) std::fprintf(logFile.get(), "%s\n", line.c_str());
}

/// Lets the temporary LOG file take its name, also when that is on another disk.
bool moveLog(const fs::path& path) {
  std::error_code error;
  fs::rename(name, path, error);
  if (error == std::errc::cross_device_link) {
    std::fflush(logFile.get());
    fs::copy_file(name, path, fs::copy_options::overwrite_existing, error);
    if (!error) {
      const fs::path old = name;
      openLog(path, "a");
      fs::remove(old);
    }
  }
  if (error || !logFile) {
    tellNotOpened(path, true, error ? error.value() : errno);
    return false;
  }
  name = path;
  return true;
}

}  // namespace

void showLine(std::string_view line) {
  line = withoutTrailingBlanks(line);
  const char* margin = line == "\f" ? "" : " ";
  const int length = static_cast<int>(line.size());
  if (!logFile || !(silent || onlyToLog)) std::printf("%s%.*s\n", margin, length, line.data());
  if (!logFile) return;
  if (std::fprintf(logFile.get(), "%s%.*s\n", margin, length, line.data()) >= 0) return;
  logFile.reset();  // so that the report reaches the terminal
  ovwerr(name);
}

void ovtlog() {
  Routine here{"OVTLOG"};
  const fs::path path = ovtmpn(ovsuf("log"));
  if (!path.empty()) openLog(path, "w");
  if (!logFile) fail("E-Unable to open temporary log file");
  temporary = true;
  writeHeader();
}

bool ovplog(const fs::path& path, bool noTerminal) {
  Routine here{"OVPLOG"};
  const bool replaces = fs::exists(path);
  if (logFile) {
    if (!moveLog(path)) return false;
  } else {
    openLog(path, "w");
    if (!logFile) {
      tellNotOpened(path, true, errno);
      return false;
    }
    writeHeader();
  }
  if (replaces) say("\n  (Existing file \b'{}'\b has been deleted.)", path.string());
  temporary = false;
  onlyToLog = noTerminal;
  return true;
}

void ovtlg(bool keep) {
  if (temporary && !keep) {
    logFile.reset();
    std::error_code ignored;
    fs::remove(name, ignored);
    name.clear();
  }
  temporary = false;
}

void silenceTerminal() {
  silent = true;
}
void showEndOnTerminal() {
  onlyToLog = false;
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
