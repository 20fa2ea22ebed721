// translate DESCRIPTION... --out FOLDER [--files N] [--newton]: writes the model's half of the program and
// its two auxiliary files from its description. The folder has the name of the model.

#include <algorithm>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>
#include <vector>

#include "code.h"
#include "read_model.h"
#include "registry/auxiliary_files.h"
#include "registry/kgbas1.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "tables.h"

namespace {

using Files = std::vector<std::filesystem::path>;

/// When the description was last changed, so that the same description gives the same program.
std::string creationOf(const Files& description) {
  // Starts at the earliest possible time, so the first file replaces it.
  std::filesystem::file_time_type newest = std::filesystem::file_time_type::min();
  for (const std::filesystem::path& file : description) newest = std::max(newest, last_write_time(file));
  // The clock of the file system may count from another epoch, hence the conversion; fractions of
  // a second are dropped.
  const std::time_t seconds = std::chrono::system_clock::to_time_t(
      time_point_cast<std::chrono::seconds>(std::chrono::file_clock::to_sys(newest)));
  const auto part = [&seconds](const char* form) {
    // Room for the longer form, 11 characters and the closing zero. strftime returns the length it
    // wrote, which becomes that of the string.
    char text[20];
    // gmtime gives UTC, so the time zone of the computer has no influence on the text.
    return std::string(text, std::strftime(text, sizeof text, form, std::gmtime(&seconds)));
  };
  return "at " + part("%H:%M:%S") + " on " + upperCase(part("%d-%b-%Y"));
}

/// All lines of the description, each file's behind a remark that names it.
std::vector<std::string> linesOf(const Files& description) {
  std::vector<std::string> lines;
  for (const std::filesystem::path& name : description) {
    lines.push_back("! " + name.filename().string());
    std::ifstream file(name);
    for (std::string line; std::getline(file, line);) lines.emplace_back(withoutTrailingBlanks(line));
  }
  return lines;
}

// Reads and checks the model before it creates or writes anything. The auxiliary files must come
// before the code, which carries their checksums.
void translate(const Files& description, const std::filesystem::path& folder, int files, bool forNewton) {
  const language::Model model = readModel(description, forNewton);
  // The last part of the path has to be the name; a slash at the end would leave it empty.
  const std::string wanted = folder.filename().string();
  if (!sameName(model.name, wanted)) {
    say(" %% The description calls its model '{}', but the build wants '{}'.", model.name, wanted);
    fail("E-Model of another name");
  }
  const translation::Origin origin{creationOf(description), description.front().filename().string()};
  // A global list, filled before either of the writers runs.
  kgbas1::kmdlines = linesOf(description);
  create_directories(folder);
  // A model ABC gets files whose path begins with ABC/abc.
  const std::filesystem::path stem = folder / lowerCase(model.name);
  translation::writeAuxiliaryFiles(model, stem, origin);
  translation::writeCode(model, {origin.creation, checksumsOfAuxiliaryFiles(stem)}, folder, files);
}

}  // namespace

int main(int count, char** words) {
  Files description;
  std::filesystem::path folder;
  int files = 1;
  bool forNewton = false;
  // Options may stand anywhere among the files. The order of the files matters, as the first one
  // gives its name to the origin.
  for (int i = 1; i < count; ++i) {
    const std::string_view word = words[i];
    if (word == "--out" && i + 1 < count) {
      folder = words[++i];
    } else if (word == "--files" && i + 1 < count) {
      // atoi gives 0 for a word that isn't a number, which becomes one file, as do negative
      // numbers.
      files = std::max(1, std::atoi(words[++i]));
    } else if (word == "--newton") {
      forNewton = true;
    } else {
      // Whatever isn't an option with its value is taken for a file of the description.
      description.emplace_back(word);
    }
  }
  if (description.empty() || folder.empty()) {
    say("translate DESCRIPTION... --out FOLDER [--files N] [--newton]");
    return 2;
  }
  // An empty text means success. The exit code is 1 for a failed translation and 2 for a wrong
  // call.
  return failureOf([&] { translate(description, folder, files, forNewton); }).empty() ? 0 : 1;
}
