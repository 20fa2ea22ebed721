#pragma once
// How a run fails. A failure travels as one exception; every routine whose name belongs in a traceback opens
// with a Routine, and the traceback prints itself, innermost first, while the exception passes.

#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

/// What ends a run. The code begins with "E"; the user has been told the details before it is thrown.
class Failure : public std::exception {
 public:
  explicit Failure(std::string code);
  const char* what() const noexcept override { return code_->c_str(); }
  const std::string& code() const { return *code_; }

 private:
  std::shared_ptr<const std::string> code_;  // the traceback knows it as long as the failure lives
};

/// Ends the run with an error that the user or the data caused, for example fail("E-Too many shocks").
[[noreturn]] void fail(std::string_view code);

/// Ends the run, also one whose user could be asked again: there are no more answers, or none to trust.
[[noreturn]] void failForGood(std::string_view code);

/// Ends the run with an error that only a fault of this program can cause: banner, exit status 4.
[[noreturn]] void failInternally(std::string_view code);

/// Checks what must hold if the program is right.
inline void require(bool holds, std::string_view code) {
  if (!holds) failInternally(code);
}

/// Names the routine that is running, in capitals as users know it. Adds its line to the traceback of a
/// failure.
class Routine {
 public:
  explicit Routine(const char* name) noexcept : name_(name), exceptions_(std::uncaught_exceptions()) {}
  ~Routine() {
    if (std::uncaught_exceptions() > exceptions_) trace();
  }
  Routine(const Routine&) = delete;
  Routine& operator=(const Routine&) = delete;

 private:
  void trace() const noexcept;
  const char* name_;
  int exceptions_;
};

/// Runs a piece of work and gives the code it failed with, empty when it went well. Whatever else it may
/// throw, such as lack of memory, is explained to the user and gets a code here.
std::string failureOf(const std::function<void()>& work);

/// The same for one of several pieces of work that are all done, whatever becomes of the others: the first
/// failure counts.
void keepFailureOf(const std::function<void()>& work, std::string& first);

/// Whether a piece of work went well that depends on the user's answers. When it fails he has been told why
/// and can be asked again, without a traceback. In a batch run, where nobody can, it ends the run.
bool accepted(const std::function<void()>& work);

/// Counts a warning that the user has been told of and keeps its code ("W-..."); the end of the run reports
/// both. warn() tells and counts in one.
void noteWarning(std::string_view code);

/// Ends the run: reports arithmetic problems, warnings and the time, deletes what the user wants deleted, and
/// closes the LOG file. The code is that of the failure that ended the run, empty for a good end. Gives the
/// exit status: 4 after a fault of the program, 2 for a code beginning "E2", 1 for any other failure, else 0.
int ovstop(std::string code);

namespace ovbas1 {
inline bool ovinternalerroroccurred = false;  ///< a fault of the program was reported: exit status 4
inline int warnings = 0;                      ///< that noteWarning has counted
inline std::string lastWarning;               ///< the code of the latest one
}  // namespace ovbas1
