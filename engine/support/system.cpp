// The operating system's services.

#include "support/system.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <limits>
#include <string>
#include <utility>

#include "support/failure.h"
#include "support/messages.h"
#include "support/new_files.h"

// Wraps what the program needs from Linux: standard streams, signals, free memory, its own path
// and environment, forked copies of itself and nameless files in memory. A ChildProcess keeps the
// id of its copy in process_, which is 0 when there is nothing to await. running() and wait()
// collect an ended copy and leave its status through ended(); stop() ends and collects it without
// a status. Clearing the id each time keeps later calls from signalling a process that is gone.
void openStandardStreams() {
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
    if (fcntl(stream, F_GETFD) < 0 && errno == EBADF)
      open("/dev/null", O_RDWR);  // takes the first free place
  }
}

void takeSignals() {
  signal(SIGPIPE, SIG_IGN);
  signal(SIGXFSZ, SIG_IGN);
  deleteWorkingFilesOnSignals();
}

std::filesystem::path programPath() {
  return std::filesystem::read_symlink("/proc/self/exe");
}

std::int64_t freeMemory() {
  std::ifstream file("/proc/meminfo");  // lines such as "MemAvailable:   20345678 kB"
  std::int64_t total = 0, kilobytes = 0;
  // Takes name and number, then the rest of the line, so lines without a unit pass too. With 1000
  // kB available and 500 kB of free swap the sum is 1,536,000 bytes.
  for (std::string name, unit; file >> name >> kilobytes && std::getline(file, unit);) {
    if (name == "MemAvailable:" || name == "SwapFree:") total += kilobytes * 1024;
  }
  // When neither line could be read, the answer is the largest number, as if there were no limit.
  return total > 0 ? total : std::numeric_limits<std::int64_t>::max();
}

const std::filesystem::path& getovdir() {
  static const char* const value = std::getenv("OVDIR");
  static const std::filesystem::path directory = value ? value : "";
  return directory;
}

ChildProcess::ChildProcess(const std::function<int()>& work) {
  // Whoever started the program may have left it deaf to the ends of its children, which couldn't be awaited.
  signal(SIGCHLD, SIG_DFL);
  std::fflush(stdout);  // what waits there is told once
  const pid_t parent = getpid();
  process_ = fork();
  if (process_ > 0) return;
  if (process_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // If the parent ended before the prctl call, its end sends no signal any more; the changed
    // parent id shows it.
    if (getppid() != parent) _exit(1);
    // Stands when the work fails before it answers.
    int status = 4;
    failureOf([&] { status = work(); });
    _exit(status);  // at once: open files and their buffers are the parent's
  }
  process_ = 0;
  say("\n %% Unable to start another process: {}.", std::strerror(errno));
  fail("E-Unable to start a process");
}

ChildProcess& ChildProcess::operator=(ChildProcess&& other) noexcept {
  // The process held here before goes to the other object, which stops it when dropped.
  std::swap(process_, other.process_);
  std::swap(status_, other.status_);
  return *this;
}

void ChildProcess::ended(int status) {
  // An end by SIGKILL, number 9, gives 137.
  status_ = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  process_ = 0;
}

bool ChildProcess::running() {
  int status = 0;
  if (process_ != 0 && waitpid(process_, &status, WNOHANG) == process_) ended(status);
  return process_ != 0;
}

int ChildProcess::wait() {
  int status = 0;
  while (process_ != 0) {
    // A wait that a signal interrupts is begun again.
    if (waitpid(process_, &status, 0) == process_) ended(status);
  }
  return status_.value_or(0);
}

void ChildProcess::stop() noexcept {
  if (process_ == 0) return;
  kill(process_, SIGTERM);
  int status = 0;
  while (waitpid(process_, &status, 0) < 0 && errno == EINTR) {
  }
  process_ = 0;
}

SharedFile sharedFile() {
  const int memory = memfd_create("shared", MFD_CLOEXEC);
  SharedFile file(memory < 0 ? nullptr : fdopen(memory, "w+"), std::fclose);
  if (file) return file;
  say("\n %% Unable to create a file in memory: {}.", std::strerror(errno));
  fail("E-Unable to create a new file");
}
