#pragma once
// Help on the options of the menus.

#include <string_view>

enum class HelpFor { ProgramOptions, DisplayOptions };

/// Helps as the user asks behind a "?": with one option, or with all of them if he types another "?". Basic
/// options are explained with the program's own.
void showOptionHelp(std::string_view request, HelpFor menu);
