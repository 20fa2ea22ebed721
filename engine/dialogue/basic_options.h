#pragma once
// Options that say how the user is spoken to: in batch, with brief prompts, through Stored-input files and
// LOG files. Other programs of the suite have them too.

#include <optional>
#include <string>
#include <string_view>

#include "setup/start.h"

/// Some were chosen on the command line.
void beginBasicOptions(const CommandLine& line);

/// Whether this is the code of a basic option, in small letters.
bool isBasicOption(std::string_view code);

/// Selects a basic option or takes it back, and answers what came of it; nothing when there is no such
/// option. Some ask for a file.
std::optional<std::string> ovpbop(std::string_view code, bool select);

/// "-->" when a basic option of the menu is in effect, else blanks.
std::string_view basicMark(std::string_view code);

/// Ends a batch run after a choice that only a user could make good.
void refuseInBatch();

/// Asks whether output goes to the LOG file alone.
bool askForLogOnly();
