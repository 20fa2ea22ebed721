#pragma once
// The LOG file: a copy of all that the terminal shows, from the first line of the run on. Its name is known
// late, so it begins as a temporary file (ovxx1.log) that takes its name when the user has given one.

#include <cstdio>
#include <filesystem>
#include <string_view>

/// Writes one line to the terminal and the LOG file as they are set. Never breaks it.
void showLine(std::string_view line);

/// Begins the temporary LOG file.
void ovtlog();
/// Gives the LOG file its name. With onlyToLog the terminal shows no more than the end of the run. False when
/// the file can't be created; the user has been told why and the temporary LOG file goes on.
bool ovplog(const std::filesystem::path& name, bool onlyToLog);
/// Ends the temporary LOG file of a run without a LOG file of its own. A kept one goes on under its temporary
/// name.
void ovtlg(bool keep);
/// Deletes the LOG file; the run goes on without one.
void dropLog();
/// Shows nothing on the terminal to the end of the run, as long as there is a LOG file.
void silenceTerminal();
/// Shows no more than the end of the run on the terminal.
void showOnlyEndOnTerminal();
/// Lets the terminal show the end of the run, unless it is silent.
void showEndOnTerminal();
/// The LOG file in use; empty when there is none.
std::filesystem::path logName();
/// Ends the LOG file with the time and names it on the terminal.
void closeLog();

/// In a copy of the process that works beside this one: lines go to this stream alone.
void divertLines(std::FILE* stream);
/// Adds the lines of such a copy to the LOG file, and shows them on the terminal if the user must see them.
void addLines(std::string_view lines, bool onTerminal);
