// The table of new files, and how they take their names.

#include "support/new_files.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <list>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "support/failure.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/messages.h"

namespace fs = std::filesystem;

struct NewFileEntry {
  fs::path name;   ///< as the user has written it, or what a link there leads to
  fs::path real;   ///< the same, however it was written
  fs::path place;  ///< where the file lies until it has that name
  Progress progress = Progress::Written;
  pid_t maker = getpid();  ///< a copy of the run has the table too
  int lock = -1;           ///< handle that holds the lock of a lasting file; -1 for others

  bool isMine() const { return maker == getpid(); }
};

namespace {

constexpr int endingSignals[] = {SIGINT, SIGTERM, SIGHUP};

/// Lets the signals that end a run wait while the table changes, since they read it, and while results take
/// their names.
class SignalsWait {
 public:
  SignalsWait() {
    sigset_t ending;
    sigemptyset(&ending);
    for (const int number : endingSignals) sigaddset(&ending, number);
    sigprocmask(SIG_BLOCK, &ending, &before_);
  }
  ~SignalsWait() { sigprocmask(SIG_SETMASK, &before_, nullptr); }
  SignalsWait(const SignalsWait&) = delete;
  SignalsWait& operator=(const SignalsWait&) = delete;

 private:
  sigset_t before_{};
};

// Never destroyed: files may be closed at the very end.
std::list<NewFileEntry>& table() {
  static auto& files = *new std::list<NewFileEntry>;
  return files;
}
pid_t holder = 0;  // the process whose files wait for their names

extern "C" void deleteAndEnd(int number) {
  for (const NewFileEntry& file : table()) {
    if (file.isMine() && file.progress != Progress::Named) unlink(file.place.c_str());
  }
  signal(number, SIG_DFL);
  raise(number);
}

/// Creates an empty file and enters it; null when that can't be done or a file lies there.
NewFileEntry* create(const fs::path& place, const fs::path& name) {
  const SignalsWait wait;
  const int file = open(place.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (file < 0) return nullptr;
  close(file);
  return &table().emplace_back(NewFileEntry{.name = name, .real = realName(name), .place = place});
}

void erase(const NewFileEntry* entry) {
  const SignalsWait wait;
  if (entry->lock >= 0) close(entry->lock);
  table().remove_if([entry](const NewFileEntry& file) { return &file == entry; });
}

void removeFile(const NewFileEntry* entry) {
  std::error_code ignored;
  if (entry->isMine()) fs::remove(entry->place, ignored);
  erase(entry);
}

/// The name of the file itself where a link stands: that one stays.
fs::path behindLink(const fs::path& name) {
  std::error_code ignored;
  return fs::is_symlink(name, ignored) ? realName(name) : name;
}

/// run.sl4.unfinished, then run.sl4.unfinished2 and so on.
fs::path workingName(const fs::path& name, int number) {
  const std::string ending = ".unfinished" + (number == 1 ? "" : std::to_string(number));
  return withRoomFor(name, ending.size()) += ending;
}

/// Creates a file under the first working name that is free, and that no other file of the run will take.
NewFileEntry* createBeside(const fs::path& name) {
  for (int number = 1;; ++number) {
    const fs::path place = workingName(name, number);
    if (isEntered(place)) continue;
    NewFileEntry* const entry = create(place, name);
    if (entry || errno != EEXIST) return entry;
  }
}

/// Whether another run holds the lock of a lasting file.
bool isBeingWritten(const fs::path& place) {
  const int file = open(place.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  const bool isLocked = flock(file, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK;
  close(file);
  return isLocked;
}

std::string firstLine(const fs::path& name) {
  std::string line;
  std::ifstream file(name);
  std::getline(file, line);
  return line;
}

/// Two runs that name their results in the same folders take turns. Who else has locked a folder isn't waited
/// for long.
class Turn {
 public:
  explicit Turn(const std::set<fs::path>& folders) {
    for (const fs::path& folder : folders) {
      locks_.push_back(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
      for (int tries = 0; tries < 100 && flock(locks_.back(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
           ++tries)
        usleep(10'000);
    }
  }
  ~Turn() {
    for (const int lock : locks_) close(lock);
  }
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

 private:
  std::vector<int> locks_;
};

/// What became of a file that should take its name.
struct Naming {
  NewFileEntry* file;
  bool replaces;
  std::error_code error = {};
};

/// Brings a file to the disk, or the names in a folder.
std::error_code flush(const fs::path& place) {
  std::error_code error;
  const int file = open(place.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0 || (fsync(file) != 0 && errno != EINVAL))  // some systems can't do it
    error.assign(errno, std::generic_category());
  if (file >= 0) close(file);
  return error;
}

/// Gives all whole files their names, or tries to. They reach the disk first, so that after a power cut no
/// name stands for half a file.
std::vector<Naming> renameAll(const std::vector<NewFileEntry*>& files) {
  std::vector<Naming> namings;
  std::set<fs::path> folders;
  for (NewFileEntry* const file : files) {
    namings.push_back({file, false, flush(file->place)});
    folders.insert(file->real.parent_path());
  }
  {
    const Turn turn(folders);
    const SignalsWait wait;
    for (auto& [file, replaces, error] : namings) {
      if (error) continue;
      std::error_code ignored;
      replaces = fs::exists(file->name, ignored);
      fs::rename(file->place, file->name, error);
      if (!error) file->progress = Progress::Named;
    }
  }
  std::ranges::for_each(folders, flush);
  return namings;
}

std::vector<NewFileEntry*> wholeFiles() {
  std::vector<NewFileEntry*> files;
  for (NewFileEntry& file : table()) {
    if (file.isMine() && file.progress == Progress::Whole) files.push_back(&file);
  }
  return files;
}

void leaveAside(const NewFileEntry* file) {
  say("  The new file is \b'{}'.", file->place.string());
  erase(file);
}

void giveNames() {
  bool isAnyLeft = false;
  for (const auto& [file, replaces, error] : renameAll(wholeFiles())) {
    if (error) {
      tellNotOpened(file->name, true, error.value());
      leaveAside(file);
      isAnyLeft = true;
    } else if (replaces) {
      say("\n  (Existing file \b'{}'\b has been replaced.)", file->name.string());
    }
  }
  if (isAnyLeft) fail("E-Unable to create a new file");
}

}  // namespace

NewFile::NewFile(const fs::path& name) : name_(behindLink(name)) {
  struct stat there {};
  const bool exists = stat(name.c_str(), &there) == 0;
  if (exists && !S_ISREG(there.st_mode) && !S_ISDIR(there.st_mode)) return;
  if (exists) errno = S_ISDIR(there.st_mode) ? EISDIR : ENOENT;
  if (errno == ENOENT) entry_ = createBeside(name_);
  if (entry_) return;
  tellNotOpened(name, true, errno);
  fail("E-Unable to create a new file");
}

NewFile NewFile::at(const fs::path& place) {
  NewFile file;
  file.name_ = place;
  file.entry_ = create(place, place);
  return file;
}

void NewFile::swap(NewFile& other) noexcept {
  name_.swap(other.name_);
  std::swap(entry_, other.entry_);
}

const fs::path& NewFile::place() const {
  return entry_ ? entry_->place : name_;
}

void NewFile::keep() {
  if (!entry_) return;
  NewFileEntry* const file = std::exchange(entry_, nullptr);
  const auto earlier = std::ranges::find_if(table(), [file](const NewFileEntry& other) {
    return other.isMine() && other.progress == Progress::Whole && other.real == file->real;
  });
  if (earlier != table().end()) removeFile(&*earlier);
  file->progress = Progress::Whole;
  if (getpid() != holder) giveNames();
}

void NewFile::makeLasting() {
  if (!entry_) return;
  entry_->lock = open(entry_->place.c_str(), O_RDONLY | O_CLOEXEC);
  flock(entry_->lock, LOCK_EX | LOCK_NB);
}

void NewFile::keepIncomplete() {
  if (!entry_) return;
  fs::path place = entry_->place;
  const fs::path earlier = workingName(entry_->name, 1);
  const bool replaces = entry_->lock >= 0 && place != earlier && !isBeingWritten(earlier) &&
                        firstLine(place) == firstLine(earlier);
  if (replaces && !rename(earlier)) place = earlier;
  say("\n %%Information. Retained (possibly incomplete) file \b'{}'.", place.string());
  leave();
}

std::error_code NewFile::rename(const fs::path& name) {
  std::error_code error;
  fs::rename(place(), behindLink(name), error);
  if (!error) leave();
  return error;
}

void NewFile::leave() noexcept {
  if (entry_) erase(std::exchange(entry_, nullptr));
}

void NewFile::remove() noexcept {
  if (entry_) removeFile(std::exchange(entry_, nullptr));
}

void holdNewFiles() {
  holder = getpid();
}

void nameNewFiles(bool hasFailed) {
  holder = 0;
  const std::vector<NewFileEntry*> files = wholeFiles();
  for (const NewFileEntry* const file : files) {
    std::error_code ignored;
    if (!fs::exists(file->name, ignored) || !isNeeded(file->name, hasFailed)) continue;
    say("\n %% {} \b'{}'\b again, so that no new file takes its name.",
        hasFailed ? "The run has failed and needs" : "You may need", file->name.string());
    if (hasFailed) {
      std::ranges::for_each(files, leaveAside);
      return;
    }
    leaveAside(file);
  }
  giveNames();
}

std::optional<Progress> progressOf(const fs::path& name) {
  std::optional<Progress> progress;
  for (const fs::path real = realName(name); const NewFileEntry& file : table()) {
    if (file.real == real) progress = std::max(progress, std::optional(file.progress));
  }
  return progress;
}

fs::path placeOf(const fs::path& name) {
  const auto isWaiting = [](const NewFileEntry& file) { return file.progress == Progress::Whole; };
  if (std::ranges::none_of(table(), isWaiting)) return name;
  const auto found = std::ranges::find_if(table(), [&, real = realName(name)](const NewFileEntry& file) {
    return isWaiting(file) && file.real == real;
  });
  return found == table().end() ? name : found->place;
}

void deleteWorkingFilesOnSignals() {
  table();
  for (const int number : endingSignals) {
    if (signal(number, deleteAndEnd) == SIG_IGN) signal(number, SIG_IGN);  // as who started the run wants
  }
}
