#pragma once
// Files of the program: their names, and what the user is told of them.

#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>

#include "support/new_files.h"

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

/// The one name of a file, however it was written: links and directories are resolved, whether it exists or
/// not.
std::filesystem::path realName(const std::filesystem::path& name) noexcept;

/// A name, cut where so many more letters would make it longer than that of a file can be.
std::filesystem::path withRoomFor(const std::filesystem::path& name, std::size_t letters);

/// The first 512 bytes of a file, or as many as it has; a blank when it can't be read, none when it isn't
/// there or is no ordinary file.
std::string startOf(const std::filesystem::path& name);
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
