// Files of the program: names, new files under a working name, and what the user is told of files.

#include "support/files.h"

#include <cerrno>
#include <cstring>
#include <fstream>
#include <map>
#include <set>
#include <utility>

#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace fs = std::filesystem;

namespace {

// Never destroyed: files may be closed at the very end.
std::set<fs::path>& finished() {
  static auto& names = *new std::set<fs::path>;
  return names;
}

/// A whole file that waits for its name.
struct Waiting {
  fs::path name;
  WorkingFile file;
  bool goesOn;
};
bool areHeld = false;
std::map<fs::path, Waiting>& waiting() {  // by real name
  static auto& files = *new std::map<fs::path, Waiting>;
  return files;
}

/// The first one is number 1; what is created as a trial has number 0.
fs::path workingNameOf(const fs::path& name, int number) {
  return filled("{}.unfinished{}", name.string(), number == 1 ? "" : std::to_string(number));
}
constexpr int lastWorkingName = 99;

void giveName(WorkingFile file, const fs::path& name, bool goesOn) {
  const bool replaces = fs::exists(name);
  std::error_code error;
  file.rename(name, error);
  if (error) {
    tellNotOpened(name, true, error.value());
    fail("E-Unable to create a new file");
  }
  finished().insert(realName(name));
  for (int i = 0; i <= lastWorkingName; ++i) {  // what runs left that were broken off
    if (fs::exists(workingNameOf(name, i))) WorkingFile(workingNameOf(name, i)).remove();
  }
  if (replaces && !goesOn) say("\n  (Existing file \b'{}'\b has been replaced.)", name.string());
}

fs::path doubleHeadersFirst;  // first file with double headers
bool doubleHeaders = false;

}  // namespace

std::string withSuffix(std::string_view name, std::string_view suffix) {
  name = withoutTrailingBlanks(name);
  const bool there =
      name.size() >= suffix.size() && sameName(name.substr(name.size() - suffix.size()), suffix);
  return std::string(name) + std::string(there ? "" : suffix);
}

NewFile::NewFile(const fs::path& name, int number) : name_(name) {
  std::error_code ignored;  // a name that can't be one is refused when the file is created
  if (fs::is_symlink(name, ignored)) name_ = realName(name);
  const fs::file_status there = fs::status(name_, ignored);
  isDevice_ = fs::exists(there) && !fs::is_regular_file(there) && !fs::is_directory(there);
  if (isDevice_) return;
  errno = fs::is_directory(there) ? EISDIR : EEXIST;
  for (; number <= lastWorkingName && errno == EEXIST; ++number) {
    file_ = WorkingFile(workingNameOf(name_, number));
    if (file_.isOpen()) return;
  }
  tellNotOpened(name, true, errno);
  fail("E-Unable to create a new file");
}

void NewFile::keep(bool goesOn) {
  if (!file_.isOpen()) return;
  if (!areHeld || isCopyOfRun()) return giveName(std::move(file_), name_, goesOn);
  finished().insert(realName(name_));
  Waiting& place = waiting()[realName(name_)];
  const bool goesOnFromOld = goesOn && (place.name.empty() || place.goesOn);
  place = {name_, std::move(file_), goesOnFromOld};
}

void NewFile::keepIncomplete() {
  if (!file_.isOpen()) return;
  say("\n %%Information. Retained (possibly incomplete) file \b'{}'.", file_.name().string());
  file_.leave();
}

void holdNewFiles() {
  areHeld = true;
}

void nameNewFiles() {
  areHeld = false;
  std::string failure;
  for (auto& [key, file] : std::exchange(waiting(), {})) {
    const std::string failed = failureOf([&file] { giveName(std::move(file.file), file.name, file.goesOn); });
    if (failure.empty()) failure = failed;
  }
  if (!failure.empty()) fail(failure);
}

fs::path realName(const fs::path& name) noexcept {
  std::error_code failed;
  const fs::path full = fs::absolute(name, failed), real = fs::weakly_canonical(full, failed);
  return failed ? full : real;
}

bool isFinished(const fs::path& name) {
  return !name.empty() && finished().contains(realName(name));
}

bool isOtherFile(const fs::path& name, std::string_view start) {
  std::error_code ignored;
  if (!fs::is_regular_file(name, ignored) || fs::file_size(name, ignored) == 0) return false;
  std::string found(512, '\n');
  std::ifstream(name, std::ios::binary).read(found.data(), static_cast<std::streamsize>(found.size()));
  found.erase(0, found.find_first_not_of("\r\n"));
  return !found.starts_with(start);
}

fs::path placeOf(const fs::path& name) {
  const auto found = waiting().find(realName(name));
  return found == waiting().end() ? name : found->second.file.name();
}

void tellOpened(std::string_view what, const fs::path& name) {
  if (settings.echoOpenings) oviefn(what, name);
}

void oviefn(std::string_view what, const fs::path& name) {
  const std::string text = name.string();
  if (what.size() + text.size() < 72) {
    say("({} '{}'.)", what, text);
  } else {
    say("({}\n '{}'.)", what, text);
  }
}

void tellNotOpened(const fs::path& name, bool isNew, int reason) {
  if (isNew) {
    say("\n %% UNABLE TO CREATE NEW FILE \b'{}'.", name.string());
  } else {
    say("\n %% UNABLE TO OPEN EXISTING FILE \b'{}'.", name.string());
  }
  if (reason == ENOENT && !isNew) {
    say("  It seems that the file does not exist.");
  } else {
    say("  The reason is: {}.", std::strerror(reason));
  }
}

void oveofe(const fs::path& name) {
  say("\n  **STOP since end of file reached during\n    a read statement from file \b'{}'.", name.string());
  fail("E--END OF FILE DURING READ");
}

void ovrerr(const fs::path& name) {
  const int reason = errno;
  say("\n  **STOP since error during read from file \b'{}'.\n     ({}.)", name.string(),
      std::strerror(reason));
  fail("E-Read error");
}

void ovwerr(const fs::path& name) {
  const int reason = errno;
  say("\n  ** ERROR during write to file \b'{}'.\n     ({}.)\n Is the disk full?\n", name.string(),
      std::strerror(reason));
  fail("E-WRITE ERROR");
}

void ovdphs(const fs::path& name) {
  Routine here{"OVDPHS"};
  if (!doubleHeaders) doubleHeadersFirst = name;
  doubleHeaders = true;
  using enum Settings::DoubleHeaders;
  if (settings.doubleHeaders == DeleteFile || settings.doubleHeaders == KeepFile) fail("E-Duplicate headers");
}

void reportDoubleHeaders() {
  using enum Settings::DoubleHeaders;
  if (!doubleHeaders || settings.doubleHeaders != Warn) return;
  warn("W-Have been duplicate headers",
       "\n%%WARNING. There have been duplicate headers on at least one file.\n"
       "First such file is \b{}\nSee the LOG file (if is one) for details.\n",
       doubleHeadersFirst.string());
}
