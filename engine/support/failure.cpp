// Failures, their traceback, and the end of the run.

#include "support/failure.h"

#include <cstdio>
#include <filesystem>
#include <new>
#include <stdexcept>
#include <utility>

#include "support/answers.h"
#include "support/arithmetic.h"
#include "support/clock.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/numbers.h"
#include "support/report_file.h"
#include "support/settings.h"

namespace {

// A weak pointer, so that a code dies with its Failure: one that was caught and dropped can't turn
// up in the traceback of a later failure.
std::weak_ptr<const std::string> untold;  // the code of a failure on its way whose traceback has not begun
bool canAskAgain = false;                 // a failure on its way leads to the question again

void ovpger() {
  // Makes ovstop return 4, whatever the code.
  ovbas1::ovinternalerroroccurred = true;
  constexpr std::string_view banner = "%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%%";
  say("\n  {}\n  A fatal error has occurred while running this program.\n"
      " This is probably the result of an internal program error.\n"
      " Please report it by email to the suppliers of this program.\n"
      " Please keep a copy of all relevant files EXACTLY as they\n"
      "  are now in case they are needed to reproduce the error.\n"
      "  (Ideally ZIP them into a single ZIP file now\n"
      "   and attach that ZIP file to your email.)\n"
      "  {}\n",
      banner, banner);
}

/// Deletes one of the files that the user wants deleted after a good or a bad end.
void deleteAtEnd(const std::filesystem::path& name, std::string_view how) {
  if (name.empty()) return;
  say("\n(Ran {} so deleting specified file)\n(Specified file is \b{})", how, name.string());
  std::error_code error;
  // With an error_code, remove doesn't throw, and a file that doesn't exist is no error.
  std::filesystem::remove(name, error);
  if (error) warn("W-Unable to delete file", " %%WARNING. Unable to delete it: {}.", error.message());
}

void reportArithmetic(std::string& code) {
  // ovaprb also clears what it finds, so a problem is told once.
  if (const std::string problem = ovaprb(); !problem.empty()) {
    if (ovbas1::arithmeticproblemfatal) {
      say("%% Have encountered the arithmetic problem:\n{}", problem);
      // An earlier failure keeps its code; a run that seemed good becomes a failed one.
      if (code.empty()) code = "E-Arithmetic problem";
    } else {
      warn("W-Arithmetic problem", "%%WARNING. Have encountered the arithmetic problem:\n{}", problem);
    }
  }
  const int found = ovbas1::numberarithmeticproblemsfound;
  if (ovbas1::arithmeticproblemfatal || found == 0) return;
  warn("W-Have been arithmetic problems", "\n %%WARNING. There have been {} arithmetic problems.",
       rightAligned(found, found > 9999 ? 9 : 4));
  // The 20 goes with problemsShown in arithmetic.cpp, beyond which ovapw3 only notes its warnings;
  // change both together.
  if (found <= 20) {
    say(" Search for \"arithmetic problem\" in your LOG file to see them.");
  } else {
    say(" Search for \"arithmetic problem\" in your LOG file\n  to see the first   20 of these.");
  }
}

}  // namespace

Failure::Failure(std::string code) : code_(std::make_shared<const std::string>(std::move(code))) {
  untold = code_;
}

void fail(std::string_view code) {
  throw Failure(std::string(code));
}

void failForGood(std::string_view code) {
  // Makes accepted() pass the failure on, and lets trace() speak.
  canAskAgain = false;
  fail(code);
}

void failInternally(std::string_view code) {
  ovpger();
  failForGood(code);
}

void Routine::trace() const noexcept {
  // The question will be asked again, so this is no error to trace.
  if (canAskAgain) return;
  try {
    const auto code = untold.lock();
    // The first routine to trace shows the code and clears it here; those after it show just their
    // names.
    untold.reset();
    if (code) {
      say("\n  (ERROR RETURN FROM ROUTINE: {})\n  ({})", name_, *code);
    } else {
      say("  (ERROR RETURN FROM ROUTINE: {})", name_);
    }
  } catch (...) {  // the failure that is being reported matters more than a line that can't be written
  }
}

// Turns what work throws into a code, and gives an empty one for success. A Failure must therefore
// not carry an empty code. The handlers for particular exceptions stand before std::exception,
// their base, which would otherwise report them as internal errors.
std::string failureOf(const std::function<void()>& work) {
  const auto explained = [](std::string_view code, std::string_view reason) {
    say("\n %% {}", reason);
    return std::string(code);
  };
  try {
    work();
    return {};
  } catch (const Failure& failure) {
    return failure.code();
  } catch (const std::bad_alloc&) {
    return explained("E-Insufficient memory", "Unable to allocate sufficient memory.");
  } catch (const std::length_error&) {
    // Containers throw this when asked for more than they could ever hold, so it counts as lack of
    // memory.
    return explained("E-Insufficient memory", "Unable to allocate sufficient memory.");
  } catch (const std::filesystem::filesystem_error& error) {
    return explained("E-File error", error.what());
  } catch (const std::exception& error) {
    ovpger();
    return explained("E-Unexpected failure", error.what());
  }
}

void keepFailureOf(const std::function<void()>& work, std::string& first) {
  const std::string code = failureOf(work);
  if (first.empty()) first = code;
}

// Runs work and answers false when it failed but the user may be asked again. Calls can be nested,
// so the previous canAskAgain is put back on leaving.
bool accepted(const std::function<void()>& work) {
  const bool before = std::exchange(canAskAgain, settings.askAgain);
  const std::size_t entered = enteredFiles();
  try {
    work();
  } catch (const Failure&) {
    // Either recovery is off or failForGood was called. canAskAgain stays false, so an enclosing
    // accepted() passes the failure on too.
    if (!canAskAgain) throw;
    canAskAgain = before;
    // Files entered by the failed attempt are dropped, so that the next one starts from the same
    // register.
    forgetFilesAfter(entered);
    return false;
  } catch (...) {
    canAskAgain = before;
    throw;
  }
  canAskAgain = before;
  return true;
}

void noteWarning(std::string_view code) {
  ++ovbas1::warnings;
  ovbas1::lastWarning = code;
}

int ovstop(std::string code) {
  const auto deleteFiles = [&] {
    if (code.empty()) {
      deleteAtEnd(settings.deleteAfterSuccess, "ok");
    } else {
      deleteAtEnd(settings.deleteAfterError, "with error");
    }
  };
  const auto tellEnd = [&] {
    showEndOnTerminal();
    say("\n (The program {})", code.empty() ? "has completed without error." : "terminated with an error.");
    if (ovbas1::warnings > 0) {
      say(" (There were {} warnings.)\n (If you have a LOG file, search for '%%W' to see them.)",
          rightAligned(ovbas1::warnings, 9));
      // Leaves out the "W-" in front: W-Arithmetic problem is shown as 'Arithmetic problem'.
      say(" (The last was:\n  '{}')", ovbas1::lastWarning.substr(2));
    }
  };
  const auto tellTime = [] {
    ovrelaps(" Total elapsed time is:", runStart);
    say("");
  };
  // The order matters. Arithmetic problems come before deleteFiles and reportEnd, since they can
  // give the run a code and so decide which file is deleted and which end is reported. The log is
  // closed after the steps that tell something.
  const std::function<void()> steps[] = {placeUnfinishedLog,
                                         [&] { reportArithmetic(code); },
                                         reportDoubleHeaders,
                                         tellStoredAnswers,
                                         deleteFiles,
                                         [&] { reportEnd(code); },
                                         tellOlderFiles,
                                         tellEnd,
                                         tellTime,
                                         flushTerminal,
                                         [] { ovtlg(settings.keepTemporaryLog); },
                                         closeLog,
                                         flushTerminal};
  // A step that fails doesn't keep the later ones from running, and its code counts only if there
  // was none. The lambdas hold code by reference, so they see such a change.
  for (const std::function<void()>& step : steps) keepFailureOf(step, code);
  if (ovbas1::ovinternalerroroccurred) return 4;
  // 0 is a good end, 2 a code that starts with E2, 1 another failure; the 4 for an internal error
  // goes before them.
  return code.starts_with("E2") ? 2 : code.empty() ? 0 : 1;
}
