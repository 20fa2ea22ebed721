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
std::string typedName(const WantedFile& file, const std::string& defaultName) {
  if (file.suffix.empty()) {
    say("\n Input the full name (INCLUDING suffix) of this file.");
  } else {
    say("\n Input the full name (excluding suffix) of this file.\n"
        "  (The suffix '{}' will be appended automatically to your input.)",
        file.suffix);
  }
  if (!defaultName.empty()) say("   Enter a CARRIAGE-RETURN to use the name \b   '{}'.", defaultName);
  const std::string typed(withoutQuotes(ovincs()));
  if (typed.empty() && !defaultName.empty()) return defaultName;
  if (typed.empty() || typed.front() == ' ') {
    say(" Filenames should not begin with a blank character.");
    return {};
  }
  if (typed.size() + file.suffix.size() <= constants::longestInput) return typed;
  say(" Filenames are restricted to {} characters.", constants::longestInput);
  return {};
}

}  // namespace

bool ovdfnm() {
  say("\n Do you wish to enter a different file name?    [Y/n]");
  if (ansck(" yn") != 'n') return true;
  say("  (Not attempting again to open the file.)");
  return false;
}

std::optional<std::string> opsfl(const WantedFile& file,
                                 const std::function<bool(const std::string&)>& open) {
  Routine here{"OPSFL"};
  std::string defaultName = file.defaultName;
  while (true) {
    std::string name = file.name.empty() ? typedName(file, defaultName) : file.name;
    if (name == defaultName) defaultName.clear();  // it is offered once
    if (!name.empty()) {
      name = withSuffix(name, file.suffix);
      if (open(name)) return name;
    }
    if (file.essential) fail("E-Unable to open an essential file");
    if (!settings.askAgain) fail("E-Unexpected input in non-recovery mode");
    if (!file.name.empty() || !ovdfnm()) return std::nullopt;
  }
}
