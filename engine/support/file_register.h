#pragma once
// The register of a run's files. Whoever learns the name of a file enters it at once with what it is for, so
// that a slip in a name is refused before any file is opened for writing.

#include <cstddef>
#include <filesystem>
#include <string_view>

enum class FileUse {
  Read,         ///< must stay as it is
  ReadAtFirst,  ///< a result of an earlier run that is read whole before this run's results take their names
  ReadLater,    ///< it may be one of the new data files
  NewData,      ///< written before anything of the kind above is read
  Written
};

/// Enters a file, for example enterFile(FileUse::Read, "the Command file", name). Fails when the file has
/// another purpose too and one of them is to write it, and when a file that is to be written can't be. No
/// name, no entry.
void enterFile(FileUse use, std::string_view purpose, const std::filesystem::path& name);

/// Enters a text file that is written before the run knows what else it needs. It can take the place only of
/// one of its own kind, which begins with these words.
void enterEarlyFile(std::string_view purpose, const std::filesystem::path& name, std::string_view start);

/// Results that a run hasn't made anew are those of an earlier one. Tells of them beside new ones.
void tellOlderFiles();

/// Whether two names mean the same file, also through links and other directories.
bool isSameFile(const std::filesystem::path& a, const std::filesystem::path& b);

// Answers that are refused take their entries with them.
std::size_t enteredFiles();
void forgetFilesAfter(std::size_t entered);
