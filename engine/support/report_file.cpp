// The report file: a few lines "label = value" about the run, for programs that started it.

#include "support/report_file.h"

#include "support/clock.h"
#include "support/constants.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/log.h"
#include "support/settings.h"
#include "support/system.h"
#include "support/text_file.h"

namespace {
// Shared by all functions here. Whether it is open tells if there is a report: without one, adding
// a line or the ending does nothing, so callers needn't ask.
TextFile file;
constexpr std::string_view purpose = "the report file";
}  // namespace

bool startReport(const std::filesystem::path& name) {
  constexpr std::string_view start = "[Result]";
  // The name is entered first, so that one refused there creates no file.
  if (!accepted([&] { enterEarlyFile(purpose, name, start); })) return false;
  if (!file.open(name, TextFile::Mode::Create)) return false;
  file.writeLine(start);
  report("OVVer Large", std::to_string(constants::releaseNumber));
  report("PRVer Integer", std::to_string(settings.version));
  report("Compiler", "GFUnix");
  return true;
}

void dropReport() {
  file = {};
  forgetPurpose(purpose);
}

void reportLine(std::string_view line) {
  if (file.isOpen()) file.writeLine(line);
}

void report(std::string_view label, std::string_view value) {
  if (file.isOpen()) file.writeLine(filled("{} = {}", label, value));
}

// An empty code means success: the status is ok and there is no Error line. Closing comes last,
// since report() drops whatever arrives once the file isn't open.
void reportEnd(std::string_view code) {
  if (!file.isOpen()) return;
  // A relative log name is completed from the current directory; without a log name the line is
  // left out.
  if (!logName().empty()) report("Log file", std::filesystem::absolute(logName()).string());
  report("Full path name of EXE known", "yes");
  report("Full path name of EXE", programPath().string());
  report("Current directory known", "yes");
  report("CurrentDirectory", std::filesystem::current_path().string());
  report("Internal error", ovbas1::ovinternalerroroccurred ? "yes" : "no");
  report("Status", code.empty() ? "ok" : "error");
  if (!code.empty()) report("Error", code);
  report("TotalElapsedSeconds", std::to_string(secondsSince(runStart)));
  file.close();
}
