#pragma once
// What the program asks of the operating system beyond std::filesystem: its own path, the suite's directory,
// and other programs running beside it.

#include <sys/types.h>

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

std::filesystem::path programPath();

/// The suite's directory from the environment variable OVDIR as it was when first asked for; empty when it
/// isn't set.
const std::filesystem::path& getovdir();

/// A program that runs beside this one. It is started without a shell, so a name is never read as a command.
/// One that is still running when its object is dropped is stopped.
class ChildProcess {
 public:
  ChildProcess() = default;
  /// Starts a program; its output goes to a file when one is named.
  ChildProcess(const std::filesystem::path& program, const std::vector<std::string>& arguments,
               const std::filesystem::path& output = {});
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
