#pragma once
// The register of a run's files. Whoever learns the name of a file enters it at once with what it is for, so
// that a slip in a name is refused before any file is opened for writing. Two purposes go together when
// neither writes the file, or when the run renews what it reads.

#include <cstddef>
#include <filesystem>
#include <string>
#include <string_view>

enum class FileUse {
  Read,
  Written,
  NotMade  ///< a result that this run doesn't make; an earlier run may have left one
};

/// Files that a run may read and replace by a new one of the same kind.
enum class Renewed {
  Never,
  Results,  ///< of a simulation: the earlier ones are read whole before the new ones take their name
  Environment,
  Lu,
  ShockData  ///< the new one is whole before closure and shocks are read, from it
};

/// Enters a file, for example enterFile(FileUse::Read, "the Command file", name). Fails when the file has
/// another purpose that doesn't go with this one, and when a file that is to be written can't be. No name, no
/// entry.
void enterFile(FileUse use, std::string_view purpose, const std::filesystem::path& name,
               Renewed renewed = Renewed::Never);

/// Enters a text file that is written before the run knows what else it needs. It can take the place only of
/// one of its own kind, which begins with these words.
void enterEarlyFile(std::string_view purpose, const std::filesystem::path& name, std::string_view start);

/// The purpose that keeps the file from having this one too; empty when there is none.
std::string conflictOf(FileUse use, std::string_view purpose, const std::filesystem::path& name,
                       Renewed renewed = Renewed::Never);

/// Whether closure or shocks are on a file that the run writes before.
bool areShocksWritten();

/// Whether no result may take the place of this file: the user wanted the run to read it, and was told that
/// it can't become one, or the run has failed and will read it again.
bool isNeeded(const std::filesystem::path& name, bool hasFailed = false);
/// Whether it has any purpose.
bool isEntered(const std::filesystem::path& name);

/// Results that a run hasn't made anew are those of an earlier one. Tells of them beside new ones.
void tellOlderFiles();

/// Whether two names mean the same file, also through links and other directories.
bool isSameFile(const std::filesystem::path& a, const std::filesystem::path& b);

/// The user has taken back what asked for a file of this purpose.
void forgetPurpose(std::string_view purpose);

// Answers that are refused take their entries with them.
std::size_t enteredFiles();
void forgetFilesAfter(std::size_t entered);
