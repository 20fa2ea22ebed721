// Opening a file whose name comes from the user.

#include "support/ask_file.h"

#include "support/answers.h"
#include "support/constants.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

/// The name that the user types, empty when it can't be one.
std::string typedName(std::string_view suffix) {
  if (suffix.empty()) {
    say("\n Input the full name (INCLUDING suffix) of this file.");
  } else {
    say("\n Input the full name (excluding suffix) of this file.\n"
        "  (The suffix '{}' will be appended automatically to your input.)",
        suffix);
  }
  const std::string typed(withoutQuotes(ovincs()));
  // The test for empty comes first because front() needs at least one character. An empty answer
  // gets the same message as a leading blank.
  if (typed.empty() || typed.front() == ' ') {
    say(" Filenames should not begin with a blank character.");
    return {};
  }
  // The suffix counts even if the user typed it: with a suffix of 4 characters, a typed name may
  // have at most 508 of the 512.
  if (typed.size() + suffix.size() <= constants::longestInput) return typed;
  say(" Filenames are restricted to {} characters.", constants::longestInput);
  return {};
}

}  // namespace

bool ovdfnm() {
  say("\n Do you wish to enter a different file name?    [Y/n]");
  // A blank answer counts as yes, as the capital Y in the prompt promises.
  if (ansck(" yn") != 'n') return true;
  say("  (Not attempting again to open the file.)");
  return false;
}

std::optional<std::string> opsfl(const std::function<bool(const std::string&)>& open,
                                 std::string_view suffix) {
  Routine here{"OPSFL"};
  do {
    std::string name = typedName(suffix);
    if (!name.empty()) {
      name = withSuffix(name, suffix);
      if (open(name)) return name;
    }
    // Reached after a refused name as well as after a failed open(). Without recovery the run ends
    // here, so ovdfnm() isn't asked.
    if (!settings.askAgain) fail("E-Unexpected input in non-recovery mode");
  } while (ovdfnm());
  return std::nullopt;
}
