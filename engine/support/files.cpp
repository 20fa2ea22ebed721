// Files of the program: names, new files under a working name, and what the user is told of files.

#include "support/files.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <map>
#include <set>

#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace fs = std::filesystem;

namespace {

/// Creates an empty file that isn't there yet; 0 or errno.
int create(const fs::path& name) {
  std::FILE* file = std::fopen(name.c_str(), "wx");
  if (!file) return errno;
  std::fclose(file);
  return 0;
}

/// Working names of the files being written, by their real names. Never destroyed: files may be closed later.
std::map<fs::path, fs::path>& beingWritten() {
  static auto& names = *new std::map<fs::path, fs::path>;
  return names;
}

std::set<fs::path>& finished() {
  static auto& names = *new std::set<fs::path>;
  return names;
}

std::map<fs::path, std::string> claimed;  ///< what each file of the run is

fs::path doubleHeadersFirst;  // first file with double headers
bool doubleHeaders = false;

}  // namespace

std::string withSuffix(std::string_view name, std::string_view suffix) {
  name = withoutTrailingBlanks(name);
  const bool there =
      name.size() >= suffix.size() && sameName(name.substr(name.size() - suffix.size()), suffix);
  return std::string(name) + std::string(there ? "" : suffix);
}

fs::path ovtmpn(std::string_view suffix) {
  for (int i = 1; i <= 99; ++i) {
    const fs::path name = filled("{}{}{}", i < 10 ? "ovxx" : "ovx", i, suffix);
    const int error = create(name);
    if (error == 0) return name;
    if (error != EEXIST) break;
  }
  return {};
}

NewFile::NewFile(const fs::path& name) : name_(name) {
  std::error_code ignored;  // a name that can't be one is refused when the file is created
  if (fs::is_symlink(name, ignored)) name_ = realName(name);
  const fs::file_status there = fs::status(name_, ignored);
  if (fs::exists(there) && !fs::is_regular_file(there) && !fs::is_directory(there)) {
    workingName_ = name_;  // a device takes what is written as it comes
    return;
  }
  int error = fs::is_directory(there) ? EISDIR : EEXIST;
  for (int i = 1; i <= 99 && error == EEXIST; ++i) {
    workingName_ = filled("{}.new{}", name_.string(), i == 1 ? "" : std::to_string(i));
    error = create(workingName_);
  }
  if (error != 0) {
    tellNotOpened(name, true, error);
    fail("E-Unable to create a new file");
  }
  beingWritten()[realName(name_)] = workingName_;
}

void NewFile::swap(NewFile& other) noexcept {
  name_.swap(other.name_);
  workingName_.swap(other.workingName_);
}

void NewFile::keep(bool goesOn) {
  if (workingName_.empty() || workingName_ == name_) return;
  const bool replaces = fs::exists(name_);
  std::error_code error;
  fs::rename(workingName_, name_, error);
  if (error) {
    tellNotOpened(name_, true, error.value());
    fail("E-Unable to create a new file");
  }
  beingWritten().erase(realName(name_));
  finished().insert(realName(name_));
  workingName_.clear();
  if (replaces && !goesOn) say("\n  (Existing file \b'{}'\b has been deleted.)", name_.string());
}

void NewFile::keepIncomplete() {
  if (workingName_.empty()) return;
  say("\n %%Information. Retained (possibly incomplete) file \b'{}'.", workingName_.string());
  beingWritten().erase(realName(name_));
  workingName_.clear();
}

void NewFile::discard() noexcept {
  if (workingName_.empty() || workingName_ == name_) return;
  std::error_code ignored;
  fs::remove(workingName_, ignored);
  beingWritten().erase(realName(name_));
  workingName_.clear();
}

fs::path realName(const fs::path& name) noexcept {
  std::error_code failed;
  const fs::path full = fs::absolute(name, failed), real = fs::weakly_canonical(full, failed);
  return failed ? full : real;
}

bool isFinished(const fs::path& name) {
  return !name.empty() && finished().contains(realName(name));
}

fs::path placeOf(const fs::path& name) {
  const auto found = beingWritten().find(realName(name));
  return found == beingWritten().end() ? name : found->second;
}

void noteName(std::string_view what, const fs::path& name) {
  if (!name.empty()) claimed.emplace(realName(name), what);
}

void claimName(std::string_view what, const fs::path& name) {
  const auto [other, isNew] = claimed.emplace(realName(name), what);
  if (isNew || other->second == what) return;
  say("\n %% The name of the {}\n  must be different from the name \b'{}'\b of the {}.\n"
      " You must change one of these names and rerun this.",
      other->second, name.string(), what);
  fail(filled("E-{} is same as for another file", what));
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
  if (!doubleHeaders || settings.doubleHeaders == DeleteFile || settings.doubleHeaders == KeepFile) return;
  say("\n%%WARNING. There have been duplicate headers on at least one file.\n"
      "First such file is \b{}\nSee the LOG file (if is one) for details.\n",
      doubleHeadersFirst.string());
  noteWarning("W-Have been duplicate headers");
}
