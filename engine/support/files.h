#pragma once
// Files of the program: their names, and how a result appears under its name only when it is whole.

#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>

#include "support/working_file.h"

/// Endings by which the program names its own files.
struct Suffix {
  std::string_view key, suffix;
};
inline constexpr Suffix suffixes[] = {{"sln", ".sl4"}, {"eq", ".eq4"},  {"env", ".en4"}, {"lu", ".lu4"},
                                      {"axs", ".axs"}, {"axt", ".axt"}, {"log", ".log"}};

/// The suffix for a key, which the compiler checks: ovsuf("sln") is ".sl4".
consteval std::string_view ovsuf(std::string_view key) {
  for (const Suffix& s : suffixes) {
    if (s.key == key) return s.suffix;
  }
  throw std::logic_error("unknown kind of file");
}

/// A name with this suffix added, unless it has it already.
std::string withSuffix(std::string_view name, std::string_view suffix);
/// A file being written: it lies beside its final name under a working name (run.sl4.unfinished) until it is
/// whole. One that is dropped before is deleted.
class NewFile {
 public:
  NewFile() = default;
  /// Creates the empty working file. A failure names the file and the reason.
  explicit NewFile(const std::filesystem::path& name) : NewFile(name, 1) {}
  /// Proves that a file can be written, and leaves all as it was.
  static void tryToCreate(const std::filesystem::path& name) { NewFile(name, 0); }

  const std::filesystem::path& name() const { return name_; }
  const std::filesystem::path& workingName() const { return isDevice_ ? name_ : file_.name(); }
  /// The file is whole: it takes its name, and the place of an earlier file. The user is told of that unless
  /// the new file goes on with what the earlier one held.
  void keep(bool goesOn = false);
  /// It isn't, but may be useful: it stays under its working name, and the user is told.
  void keepIncomplete();

 private:
  NewFile(const std::filesystem::path& name, int number);
  std::filesystem::path name_;
  WorkingFile file_;
  bool isDevice_ = false;  ///< it takes what is written as it comes
};

/// From here on files that are whole wait for the end of the run before they take their names, so that
/// results of two runs never lie side by side.
void holdNewFiles();
/// All that are whole take their names together. Fails at last when one couldn't.
void nameNewFiles();

/// The one name of a file, however it was written: links and directories are resolved, whether it exists or
/// not.
std::filesystem::path realName(const std::filesystem::path& name) noexcept;

/// Where a file lies now: under its working name when this run has made it and it waits for its name.
std::filesystem::path placeOf(const std::filesystem::path& name);

/// Whether this run has made the file and finished it.
bool isFinished(const std::filesystem::path& name);

/// Whether something else lies there than a file that begins with these words.
bool isOtherFile(const std::filesystem::path& name, std::string_view start);

/// Tells of a file, for example tellOpened("Opened new header file", name), when the user wants to know.
void tellOpened(std::string_view what, const std::filesystem::path& name);
/// A line in brackets that ends with the name of a file.
void oviefn(std::string_view what, const std::filesystem::path& name);
/// Explains why a file could not be opened or created; the number is errno. The caller decides what it means.
void tellNotOpened(const std::filesystem::path& name, bool isNew, int reason);

/// Failures while a file is read or written.
[[noreturn]] void oveofe(const std::filesystem::path& name);
[[noreturn]] void ovrerr(const std::filesystem::path& name);
[[noreturn]] void ovwerr(const std::filesystem::path& name);

/// Notes that a Header Array file holds a header twice. Ends the run unless that is allowed.
void ovdphs(const std::filesystem::path& name);
/// Warns at the end of the run that there have been such files.
void reportDoubleHeaders();
