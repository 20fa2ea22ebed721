#pragma once
// What the program asks of the operating system beyond std::filesystem: its own path, the suite's directory,
// and processes running beside it.

#include <sys/types.h>

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>

/// Opens the null device in the place of each standard stream that is closed; else the next files would take
/// their places, and lines for the terminal would go into them.
void openStandardStreams();

/// Signals that end a run delete its working files first. A closed pipe and a limit on the size of files are
/// failures of the write that meets them.
void takeSignals();

std::filesystem::path programPath();

/// Bytes that the system can still give, its swap space included.
std::int64_t freeMemory();

/// The suite's directory from the environment variable OVDIR as it was when first asked for; empty when it
/// isn't set.
const std::filesystem::path& getovdir();

/// A copy of this process that runs beside it. It is stopped when its object is dropped.
class ChildProcess {
 public:
  ChildProcess() = default;
  /// The copy goes on with a piece of work and ends with the exit status that the work answers. It doesn't
  /// outlive this process.
  explicit ChildProcess(const std::function<int()>& work);
  ~ChildProcess() { stop(); }
  ChildProcess(ChildProcess&& other) noexcept { *this = std::move(other); }
  ChildProcess& operator=(ChildProcess&& other) noexcept;

  bool running();  ///< false once it has ended, however it ended
  int wait();      ///< waits for its end and gives its exit status; 128 and more: by a signal
  std::optional<int> exitStatus() const { return status_; }
  void stop() noexcept;

 private:
  void ended(int status);
  pid_t process_ = 0;
  std::optional<int> status_;
};

/// A file in memory that has no name, for a process and its copies: what a copy has written, this process
/// reads from the start.
using SharedFile = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;
SharedFile sharedFile();
