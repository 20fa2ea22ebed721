// Help on commands, and finding the command in a line.

#include "dialogue/command_help.h"

#include <algorithm>

#include "support/messages.h"
#include "support/names.h"

// Splits a typed line into a command from a table and its arguments, and prints help from the same
// table, so that callers can compare the returned name with the spelling in the table however the
// user typed it.
std::string_view takeCommand(std::span<const Command> commands, std::string& line) {
  std::string_view rest = line;
  const std::string word(nextWord(rest, "?"));
  const auto command =
      std::ranges::find_if(commands, [&](const Command& c) { return sameName(c.name, word); });
  // The new string is complete before line is overwritten, which matters because rest still points
  // into it. The first word is gone even when it is no command.
  line = std::string(trimmed(rest));
  return command == commands.end() ? std::string_view() : command->name;
}

void showCommandHelp(std::span<const Command> commands, std::string_view list, std::string_view kind,
                     std::string_view purpose) {
  const auto show = [&](const Command& command, std::string_view text) {
    messages::write(text, {std::string(command.ofPurpose ? purpose : kind)});
  };
  const std::vector<std::string> wanted = wordsOf(list);
  if (wanted.empty()) {
    say("\nThe commands are:\n\nCOMMAND           MEANING");
    for (const Command& command : commands) show(command, command.summary);
  }
  for (const std::string& word : wanted) {
    const auto command =
        std::ranges::find_if(commands, [&](const Command& c) { return sameName(c.name, word); });
    if (command == commands.end()) {
      // An unknown word doesn't stop the help on the words after it.
      say("\n There is no command called '{}'.", word);
    } else if (!command->detail.empty()) {
      show(*command, command->detail);
    }
  }
}
