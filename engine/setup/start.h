#pragma once
// The start of a run: who the program is, what its command line says, where its LOG file goes.

#include <filesystem>
#include <string>
#include <vector>

/// What the command line asks for, beside statements that take the place of those in the Command file.
struct CommandLine {
  std::filesystem::path commandFile, storedInput, logFile;
  bool onlyLog = false;           ///< the terminal shows no more than the end of the run
  bool silent = false;            ///< nor that
  std::vector<std::string> keys;  ///< all other words, such as -si=2
  /// Statements that the options menu adds, unless the Command file has others that begin alike.
  struct Choice {
    std::string phrase, text;
  };
  std::vector<Choice> choices;
};

/// Begins a run: the temporary LOG file, the command line (its words without the program's name), the banner
/// with the program's identification line.
CommandLine ovstrt(const std::vector<std::string>& words, const std::string& identification);

/// Reads the Command file, opens the LOG file that it names, and lets the keys of the command line take the
/// place of its statements. A run without a Command file ends here, and tells how to give one.
void readInstructions(const CommandLine& line);

/// Gives the LOG file its name; fails when that can't be.
void openLog(const std::filesystem::path& name, bool onlyLog);
bool isLogNamed();
/// The user doesn't want the LOG file that he named.
void dropNamedLog();

/// Opens the LOG file that a statement of the Command file names. A run that names none has no LOG file from
/// here on.
void openNamedLog();
