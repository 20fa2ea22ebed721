#pragma once
// Small command languages, in which the user builds up a choice line by line, and their help.

#include <span>
#include <string>
#include <string_view>

struct Command {
  std::string_view name;
  std::string_view summary;  ///< {} stands for what is chosen from
  std::string_view detail;   ///< the same
  bool ofPurpose = false;    ///< {} stands for what it is chosen for
};

/// The command that a line begins with, in any case; nothing when there is none. The rest of the line stays.
std::string_view takeCommand(std::span<const Command> commands, std::string& line);

/// Explains all commands, or those that are listed.
void showCommandHelp(std::span<const Command> commands, std::string_view list, std::string_view kind = {},
                     std::string_view purpose = {});
