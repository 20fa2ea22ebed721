#pragma once
// How a run fails. A failure travels as one exception; every routine whose name belongs in a traceback opens with
// a Routine, and the traceback prints itself, innermost first, while the exception passes.

#include <exception>
#include <string>
#include <string_view>

/// What ends a run. The code begins with "E"; the user has been told the details before it is thrown.
class Failure : public std::exception {
 public:
  explicit Failure(std::string code) : code_(std::move(code)) {}
  const char* what() const noexcept override { return code_.c_str(); }
  const std::string& code() const { return code_; }

 private:
  std::string code_;
};

/// Ends the run with an error that the user or the data caused, for example fail("E-Too many shocks").
[[noreturn]] void fail(std::string_view code);

/// Ends the run with an error that only a fault of this program can cause: banner, exit status 4.
[[noreturn]] void failInternally(std::string_view code);

/// Checks what must hold if the program is right.
inline void require(bool holds, std::string_view code) {
  if (!holds) failInternally(code);
}

/// Names the routine that is running, in capitals as users know it. Adds its line to the traceback of a failure.
class Routine {
 public:
  explicit Routine(const char* name) noexcept : name_(name), exceptions_(std::uncaught_exceptions()) {}
  ~Routine();
  Routine(const Routine&) = delete;
  Routine& operator=(const Routine&) = delete;

 private:
  const char* name_;
  int exceptions_;
};

/// Counts a warning that the user has been told of and keeps its code ("W-..."); the end of the run reports both.
void noteWarning(std::string_view code);

namespace ovbas1 {
inline bool ovinternalerroroccurred = false;  ///< a fault of the program was reported: exit status 4
}
