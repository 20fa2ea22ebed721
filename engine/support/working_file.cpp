// Working files: their locks, and how they go when a signal ends the run.

#include "support/working_file.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <climits>
#include <cstring>
#include <utility>

namespace fs = std::filesystem;

/// What a signal deletes. Entries stay for good, since a signal may come while one is read; they are used
/// again.
struct Doomed {
  std::atomic<bool> isUsed = false;
  char name[PATH_MAX] = {};
  Doomed* next = nullptr;
};

namespace {

constexpr int endingSignals[] = {SIGINT, SIGTERM, SIGHUP};

/// Lets the signals that end a run wait. One that came between a file's creation and its entry would leave
/// the file behind.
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

std::atomic<Doomed*> allDoomed = nullptr;
pid_t run = 0;  // the process whose working files go

Doomed* doom(const fs::path& name) {
  std::error_code failed;
  const std::string full = fs::absolute(name, failed).string();
  if (failed || full.size() >= PATH_MAX) return nullptr;
  Doomed* entry = allDoomed;
  while (entry && entry->isUsed) entry = entry->next;
  if (!entry) {
    entry = new Doomed;
    entry->next = allDoomed;
    allDoomed = entry;
  }
  std::memcpy(entry->name, full.c_str(), full.size() + 1);
  entry->isUsed = true;
  return entry;
}

void spare(Doomed*& entry) {
  if (entry) entry->isUsed = false;
  entry = nullptr;
}

extern "C" void deleteAndEnd(int number) {
  for (const Doomed* entry = getpid() == run ? allDoomed.load() : nullptr; entry; entry = entry->next) {
    if (entry->isUsed) unlink(entry->name);
  }
  signal(number, SIG_DFL);
  raise(number);
}

/// Whether the open file still has this name: its writer may just have given it another.
bool hasName(int file, const fs::path& name) {
  struct stat opened {
  }, there{};
  return fstat(file, &opened) == 0 && lstat(name.c_str(), &there) == 0 && opened.st_ino == there.st_ino &&
         opened.st_dev == there.st_dev;
}

/// Locks an open file. Where a disk knows no locks, a file that this run has made will do.
bool lock(int file, bool isNew) {
  return flock(file, LOCK_EX | LOCK_NB) == 0 || (isNew && errno != EWOULDBLOCK);
}

/// Opens and locks an empty file; -1 when it can't be had.
int openLocked(const fs::path& name) {
  while (true) {
    int file = open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    const bool isNew = file >= 0;
    if (!isNew && errno != EEXIST) return -1;
    if (!isNew) file = open(name.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW);
    if (file < 0 && errno == ENOENT) continue;
    if (file >= 0 && lock(file, isNew)) {
      if (hasName(file, name) && ftruncate(file, 0) == 0) return file;
      close(file);
      continue;
    }
    if (file >= 0) close(file);
    errno = EEXIST;
    return -1;
  }
}

}  // namespace

WorkingFile::WorkingFile(const fs::path& name) : name_(name) {
  const SignalsWait wait;
  lock_ = openLocked(name);
  if (lock_ >= 0) doomed_ = doom(name);
}

void WorkingFile::swap(WorkingFile& other) noexcept {
  name_.swap(other.name_);
  std::swap(lock_, other.lock_);
  std::swap(doomed_, other.doomed_);
}

void WorkingFile::rename(const fs::path& name, std::error_code& error) {
  fs::rename(name_, name, error);
  if (!error) leave();
}

void WorkingFile::leave() noexcept {
  if (lock_ >= 0) {
    flock(lock_, LOCK_UN);  // copies of this process have the file open too
    close(lock_);
  }
  lock_ = -1;
  spare(doomed_);
}

void WorkingFile::remove() noexcept {
  if (lock_ < 0) return;
  std::error_code ignored;
  fs::remove(name_, ignored);
  leave();
}

void deleteWorkingFilesOnSignals() {
  run = getpid();
  for (const int number : endingSignals) {
    if (signal(number, deleteAndEnd) == SIG_IGN) signal(number, SIG_IGN);  // as who started the run wants
  }
}

bool isCopyOfRun() {
  return run != 0 && getpid() != run;
}
