// The register of a run's files.

#include "support/file_register.h"

#include <unistd.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "support/failure.h"
#include "support/files.h"
#include "support/log.h"
#include "support/messages.h"

namespace fs = std::filesystem;

namespace {

// Keeps the files of a run in one list, each with its use, purpose and resolved name, and refuses
// a file whose purposes don't go together. enterFile tests a new entry against the earlier ones
// with findConflict, then tries whether a file to be written can be, and only then appends it. A
// refusal is told to the user, takes the name from the LOG file if it was chosen for that, and
// ends in fail. Questions such as areShocksWritten and isNeeded are answered from what has been
// entered or refused so far.
struct Entry {
  FileUse use;
  Renewed renewed;
  std::string purpose;
  // The name must stand before real, which is worked out from it. Links are followed when the
  // entry is made; later changes to them aren't seen.
  fs::path name, real = realName(name);
  fs::file_time_type changed = {};  ///< when it was entered; the default for a file that wasn't there
};
std::vector<Entry> entries;
std::vector<fs::path> refusedInputs;  ///< that would have become results

fs::file_time_type timeOf(const fs::path& name) {
  std::error_code none;
  const fs::file_time_type time = fs::last_write_time(name, none);
  return none ? fs::file_time_type() : time;
}

/// A device takes what several files would hold.
bool isDevice(const fs::path& name) {
  std::error_code ignored;
  const fs::file_status there = fs::status(name, ignored);
  return fs::exists(there) && !fs::is_regular_file(there) && !fs::is_directory(there);
}

bool isWritten(const Entry& entry) {
  return entry.use == FileUse::Written;
}

bool canStandTogether(const Entry& a, const Entry& b) {
  if (a.purpose == b.purpose || (!isWritten(a) && !isWritten(b))) return true;
  if (a.use == FileUse::NotMade || b.use == FileUse::NotMade) return true;
  // Here at least one of the two writes and neither is NotMade. A Read and a Written that are both
  // Environment pass; the same pair with Never fails, and so do two writers of different purposes.
  return a.use != b.use && a.renewed == b.renewed && a.renewed != Renewed::Never;
}

/// An entry that keeps the file from having this purpose too; null when there is none.
const Entry* findConflict(const Entry& entry) {
  const auto found = std::ranges::find_if(entries, [&entry](const Entry& other) {
    std::error_code none;
    // Purposes are compared first, so the disk is asked only about entries that would clash.
    // equivalent also finds hard links, whose resolved names differ.
    return !canStandTogether(other, entry) &&
           (other.real == entry.real || fs::equivalent(other.name, entry.name, none));
  });
  return found == entries.end() ? nullptr : &*found;
}

[[noreturn]] void refuse(const Entry& earlier, const Entry& later) {
  const Entry &written = isWritten(earlier) ? earlier : later, &other = isWritten(earlier) ? later : earlier;
  const std::string name = later.name.string();
  giveUpLogName(name);  // it would take the place of a file that the user needs
  if (isWritten(other)) {
    say("\n %% \b'{}' can't become both {}\b and {}.", name, written.purpose, other.purpose);
  } else {
    // isNeeded looks here, so the input is still known as one after the later entry was turned
    // down.
    refusedInputs.push_back(name);
    say("\n %% \b'{}' can't become {}:\b it is {}.", name, written.purpose, other.purpose);
  }
  fail("E-File name conflict");
}

/// Proves that a file can be written, and leaves nothing behind.
void tryToWrite(const Entry& entry) {
  std::error_code none;
  const fs::file_status there = fs::status(entry.name, none);
  constexpr fs::perms writers = fs::perms::owner_write | fs::perms::group_write | fs::perms::others_write;
  // Root passes access() even where no write bit is set, so the bits are tested too.
  if (fs::is_regular_file(there) &&
      ((there.permissions() & writers) == fs::perms::none || access(entry.name.c_str(), W_OK) != 0)) {
    say("\n %% \b'{}' can't become {}:\b it is write-protected.", entry.name.string(), entry.purpose);
    fail("E-File is write-protected");
  }
  const NewFile trial(entry.name);
}

bool isRead(const fs::path& name) {
  return std::ranges::any_of(entries, [&name](const Entry& entry) {
    return entry.use == FileUse::Read && isSameFile(entry.name, name);
  });
}

}  // namespace

bool isSameFile(const fs::path& a, const fs::path& b) {
  std::error_code none;
  return fs::equivalent(a, b, none) || realName(a) == realName(b);
}

void enterFile(FileUse use, std::string_view purpose, const fs::path& name, Renewed renewed) {
  if (name.empty() || isDevice(name) || (use == FileUse::NotMade && isEntered(name))) return;
  Entry entry{
      .use = use, .renewed = renewed, .purpose = std::string(purpose), .name = name, .changed = timeOf(name)};
  if (const Entry* const other = findConflict(entry)) refuse(*other, entry);
  // The renewal isn't compared: a repeated entry leaves the first one as it is, and spares a
  // second trial of writing.
  const auto isSame = [&entry](const Entry& other) {
    return other.use == entry.use && other.purpose == entry.purpose && other.real == entry.real;
  };
  if (std::ranges::any_of(entries, isSame)) return;
  if (isWritten(entry)) tryToWrite(entry);
  entries.push_back(std::move(entry));
}

std::string conflictOf(FileUse use, std::string_view purpose, const fs::path& name, Renewed renewed) {
  if (name.empty() || isDevice(name)) return {};
  const Entry* const other =
      findConflict({.use = use, .renewed = renewed, .purpose = std::string(purpose), .name = name});
  return other ? other->purpose : "";
}

bool areShocksWritten() {
  return std::ranges::any_of(entries, [](const Entry& entry) {
    return isWritten(entry) && entry.renewed == Renewed::ShockData && isRead(entry.name);
  });
}

bool isNeeded(const fs::path& name, bool hasFailed) {
  return (hasFailed && isRead(name)) || std::ranges::any_of(refusedInputs, [&name](const fs::path& input) {
           return isSameFile(input, name);
         });
}

bool isEntered(const fs::path& name) {
  return std::ranges::find(entries, realName(name), &Entry::real) != entries.end();
}

void enterEarlyFile(std::string_view purpose, const fs::path& name, std::string_view start) {
  if (isOtherFile(name, start)) {
    say("\n %% \b'{}' can't become {}:\b something else stands there.", name.string(), purpose);
    fail("E-File name conflict");
  }
  enterFile(FileUse::Written, purpose, name);
}

void tellOlderFiles() {
  const auto isNew = [](const Entry& entry) {
    return isWritten(entry) && progressOf(entry.name) == Progress::Named;
  };
  if (std::ranges::none_of(entries, isNew)) return;
  bool isFirst = true;
  for (const Entry& entry : entries) {
    // What remains are results without a new version that exist, have kept the time they had when
    // entered, and aren't needed as input.
    if (entry.use == FileUse::Read || progressOf(entry.name) == Progress::Named || !fs::exists(entry.name) ||
        timeOf(entry.name) != entry.changed || isNeeded(entry.name))
      continue;
    if (std::exchange(isFirst, false))
      say("\n %% This run has made new files, but these beside them are of an earlier run:");
    say("   \b'{}' ({})", entry.name.string(), entry.purpose);
  }
}

void forgetPurpose(std::string_view purpose) {
  std::erase_if(entries, [purpose](const Entry& entry) { return entry.purpose == purpose; });
}

std::size_t enteredFiles() {
  return entries.size();
}

// The count is a mark from enteredFiles; as entries are appended, cutting the tail drops the later
// ones. If forgetPurpose has left only 3 for a mark of 5, min keeps those 3 instead of adding
// blank entries. refusedInputs isn't cut.
void forgetFilesAfter(std::size_t entered) {
  entries.resize(std::min(entered, entries.size()));
}
