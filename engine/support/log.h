#pragma once
// The LOG file: a copy of all that the terminal shows, from the first line of the run on. It begins as a
// temporary file (ovxx1.log) and takes its name when the names of all files of the run are known, so that it
// never takes the place of one that is needed.

#include <cstdio>
#include <filesystem>
#include <string_view>

/// How each begins.
inline constexpr std::string_view startOfLog = " This Orvane log file";

/// Writes one line to the terminal and the LOG file as they are set. Never breaks it. Fails when it can't be
/// written; a terminal that has gone (a closed pipe) doesn't matter where the LOG file has the line.
void showLine(std::string_view line);

/// Begins the temporary LOG file.
void ovtlog();
/// Chooses the name that the LOG file will have.
void chooseLogName(const std::filesystem::path& name);
/// It won't have it after all, and the terminal shows what follows.
void forgetLogName();
/// The same if this is its name.
void giveUpLogName(const std::filesystem::path& name);
/// Gives the LOG file the name that was chosen, if it doesn't have it yet.
void ovplog();
/// The same at the end of a run that may have failed before it knew the names of its files: it could have
/// needed the one that lies there, so that only an earlier LOG file is replaced.
void placeUnfinishedLog();
/// Ends the temporary LOG file of a run without a LOG file of its own. A kept one goes on under its temporary
/// name.
void ovtlg(bool keep);

/// Shows nothing on the terminal to the end of the run, as long as there is a LOG file with a name. What must
/// be told without one goes to standard error.
void silenceTerminal();
/// Shows no more than the end of the run on the terminal.
void showOnlyEndOnTerminal();
/// Lets the terminal show the end of the run, unless it is silent.
void showEndOnTerminal();
/// While one of these lives the terminal shows everything: the user must answer there.
class TerminalShowsAll {
 public:
  TerminalShowsAll();
  ~TerminalShowsAll();
  TerminalShowsAll(const TerminalShowsAll&) = delete;
  TerminalShowsAll& operator=(const TerminalShowsAll&) = delete;

 private:
  bool endOnly_, silent_;
};
/// Hands over to the terminal what waits for it. Fails like showLine.
void flushTerminal();
/// The LOG file in use, under the name that it will have at last; empty when none will stay.
std::filesystem::path logName();
/// Ends the LOG file with the time and names it on the terminal.
void closeLog();

/// In a copy of the process that works beside this one: lines go to this stream alone.
void divertLines(std::FILE* stream);
/// Adds the lines of such a copy to the LOG file, and shows them on the terminal if the user must see them.
void addLines(std::string_view lines, bool onTerminal);
