// Files of the program: names, and what the user is told of files.

#include "support/files.h"

#include <cerrno>
#include <cstring>
#include <fstream>

#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace fs = std::filesystem;

namespace {

// Works out and compares names of files, looks at how a file begins, and words the messages about
// opening, reading and writing. realName gives the form in which names can be compared, and
// isOtherFile judges a file by what startOf has read of it. Failures of reading and writing are
// told to the user before fail is called. The two variables here carry duplicate headers from
// ovdphs to reportDoubleHeaders.
fs::path doubleHeadersFirst;  // first file with double headers
bool doubleHeaders = false;

}  // namespace

std::string withSuffix(std::string_view name, std::string_view suffix) {
  name = withoutTrailingBlanks(name);
  // The sizes come first, because for a name shorter than the suffix the start of substr would
  // wrap round. With \".sl4\", \"model\" becomes \"model.sl4\", and \"model.sl4\" stays.
  const bool there =
      name.size() >= suffix.size() && sameName(name.substr(name.size() - suffix.size()), suffix);
  return std::string(name) + std::string(there ? "" : suffix);
}

fs::path realName(const fs::path& name) noexcept {
  constexpr int mostLinks = 40;
  std::error_code failed;
  fs::path full = fs::absolute(name, failed);
  if (failed) return name;
  // The loop ends at the first name that is no link, since read_symlink fails there; the limit
  // stops links that lead in a circle. A relative target counts from the folder of its link, while
  // an absolute one replaces the whole path.
  for (int i = 0; i < mostLinks; ++i) {  // a link may lead to a file that isn't there yet
    const fs::path target = fs::read_symlink(full, failed);
    if (failed) break;
    full = full.parent_path() / target;
  }
  const fs::path real = fs::weakly_canonical(full, failed);
  return failed ? full : real;
}

fs::path withRoomFor(const fs::path& name, std::size_t letters) {
  constexpr std::size_t longest = 255;
  // Only the last part of the path is cut: room for 5 letters leaves 250. More than 255 letters
  // must not be asked for, as the unsigned difference would wrap.
  return name.parent_path() / beginning(name.filename().string(), longest - letters);
}

std::string startOf(const fs::path& name) {
  std::error_code ignored;
  if (!fs::is_regular_file(name, ignored)) return {};
  std::ifstream file(name, std::ios::binary);
  if (!file) return " ";
  std::string start(512, ' ');
  file.read(start.data(), std::ssize(start));
  start.resize(file.gcount());
  return start;
}

bool isOtherFile(const fs::path& name, std::string_view start) {
  std::string found = startOf(name);
  if (found.empty()) return false;
  // Line ends at the start don't count, as the LOG file's own header begins with an empty line.
  found.erase(0, found.find_first_not_of("\r\n"));
  return !found.starts_with(start);
}

void tellOpened(std::string_view what, const fs::path& name) {
  if (settings.echoOpenings) oviefn(what, name);
}

void oviefn(std::string_view what, const fs::path& name) {
  const std::string text = name.string();
  if (what.size() + text.size() < 72) {
    say("({} '{}'.)", what, text);
  } else {
    say("({}\n '{}'.)", what, text);
  }
}

void tellNotOpened(const fs::path& name, bool isNew, int reason) {
  if (isNew) {
    say("\n %% UNABLE TO CREATE NEW FILE \b'{}'.", name.string());
  } else {
    say("\n %% UNABLE TO OPEN EXISTING FILE \b'{}'.", name.string());
  }
  if (reason == ENOENT && !isNew) {
    say("  It seems that the file does not exist.");
  } else {
    say("  The reason is: {}.", std::strerror(reason));
  }
}

void oveofe(const fs::path& name) {
  say("\n  **STOP since end of file reached during\n    a read statement from file \b'{}'.", name.string());
  fail("E--END OF FILE DURING READ");
}

void ovrerr(const fs::path& name) {
  // Saved first, because the calls that build and tell the message may change errno.
  const int reason = errno;
  say("\n  **STOP since error during read from file \b'{}'.\n     ({}.)", name.string(),
      std::strerror(reason));
  fail("E-Read error");
}

void ovwerr(const fs::path& name) {
  const int reason = errno;
  say("\n  ** ERROR during write to file \b'{}'.\n     ({}.)\n Is the disk full?\n", name.string(),
      std::strerror(reason));
  fail("E-WRITE ERROR");
}

void ovdphs(const fs::path& name) {
  Routine here{"OVDPHS"};
  if (!doubleHeaders) doubleHeadersFirst = name;
  doubleHeaders = true;
  using enum Settings::DoubleHeaders;
  if (settings.doubleHeaders == DeleteFile || settings.doubleHeaders == KeepFile) fail("E-Duplicate headers");
}

void reportDoubleHeaders() {
  using enum Settings::DoubleHeaders;
  if (!doubleHeaders || settings.doubleHeaders != Warn) return;
  warn("W-Have been duplicate headers",
       "\n%%WARNING. There have been duplicate headers on at least one file.\n"
       "First such file is \b{}\nSee the LOG file (if is one) for details.\n",
       doubleHeadersFirst.string());
}
