#pragma once
// The program options menu, with which a run begins. Its options stand for statements of the Command file.

#include "setup/start.h"

/// Shows the menu. Unless the command line has named a Command file, the user chooses options there, and may
/// name one.
void kgcop(CommandLine& line);

/// The title of an option, also of the menu for displays; empty when there is no such option.
std::string_view optionTitle(std::string_view code);

/// Ends the run: the options NSC and NSE are history.
[[noreturn]] void refuseRetiredOption();

namespace dialogue {
inline bool selectsFollowed = false;  ///< option SVX: the user chooses whose accuracy is reported
}
