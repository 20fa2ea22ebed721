#pragma once
// Opening a file whose name comes from the user.

#include <functional>
#include <optional>
#include <string>

struct WantedFile {
  std::string name = {};         ///< as it was given; empty: the user is asked
  std::string suffix = {};       ///< added unless the name has it
  std::string defaultName = {};  ///< offered to the user
  bool essential = false;        ///< the run can't go on without it
};

/// Whether the user wants to give another name after one that couldn't be opened.
bool ovdfnm();

/// Finds a name that open() can open, and gives it. A file that can't be opened ends a batch run, and any run
/// when it is essential; otherwise the user may give another name, or none.
std::optional<std::string> opsfl(const WantedFile& file, const std::function<bool(const std::string&)>& open);
