// Names of the files that have to do with the closure and the shocks.

#include "closure/closure_files.h"

#include <algorithm>
#include <optional>
#include <string>

#include "closure/closure.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// Files of earlier runs, by the word before "file". Results of this run may take their place.
struct EarlierFile {
  std::string_view kind, suffix, purpose;
};
constexpr EarlierFile earlierFiles[] = {
    {"solution", ovsuf("sln"), "the Solution file that the closure comes from"},
    {"environment", ovsuf("env"), "the Environment file that the closure comes from"},
    {"lu", ovsuf("lu"), "the LU file that the closure comes from"}};

/// Enters every file that the statement names after the word "file": modify closure from lu file old ;
void enterFilesOf(const Instruction& statement) {
  for (std::size_t word = 2; word + 1 < statement.words.size(); ++word) {
    if (!sameName(statement.word(word), "file") || statement.word(word + 1) == "=") continue;
    const auto* const earlier = std::ranges::find_if(
        earlierFiles, [&](const EarlierFile& file) { return sameName(file.kind, statement.word(word - 1)); });
    if (earlier != std::end(earlierFiles)) {
      enterFile(FileUse::ReadAtFirst, earlier->purpose,
                withSuffix(fileNameAt(statement, word + 1, earlier->suffix), earlier->suffix));
    } else {
      enterFile(FileUse::ReadLater, filled("a file that a \"{}\" statement reads", statement.word(1)),
                fileNameAt(statement, word + 1));
    }
  }
}

/// The new LU file. Its pivots must be those that a later run can use.
void nameNewLuFile() {
  const std::optional<std::string> wanted = takeWord("save LU file");
  if (!wanted) return;
  const Options& options = setup::options;
  if (isGiven("use lu file")) {
    refuse("E-Cannot save LU file if using one", "\n Cannot save an LU file when are using one.");
  }
  if (!options.simulation || options.closureAnalysis != ClosureAnalysis::None) {
    refuse("E-Cannot save LU file when no sim", "\n Cannot save an LU file when are not doing a simulation.");
  }
  if (options.solving.transpose) {
    refuse("E-Cannot save LU file when LU decompose transpose",
           "\n Cannot save an LU file when are LU decomposing transpose of LHS Matrix.");
  }
  const std::string name = withSuffix(fileNameIn(*wanted, ovsuf("lu")), ovsuf("lu"));
  enterFile(FileUse::Written, "the new LU file", name);
  closure::newLuFile = name;
}

void nameNewEnvironment() {
  const std::optional<std::string> wanted = takeWord("save environment file");
  if (!wanted) return;
  const auto fullName = [](std::string_view name) {
    return withSuffix(fileNameIn(name, ovsuf("env")), ovsuf("env"));
  };
  const std::string name = fullName(*wanted);
  for (const Instruction& statement : ovcm::statements) {
    if (statement.word(1) != "modify" || !sameName(statement.word(4), "environment")) continue;
    if (!isSameFile(fullName(statement.word(6)), name)) continue;
    refuse("E-Modify/Save Environment file must not have same name",
           "\n %% Cannot save a new Environment file with same name as "
           "the old Environment file being modified.");
  }
  enterFile(FileUse::Written, "the new Environment file", name);
  closure::newEnvironment = name;
}

void nameDescription(std::string_view phrase, std::string_view purpose, std::filesystem::path& file) {
  const std::optional<std::string> wanted = takeWord(phrase);
  if (!wanted) return;
  const std::string name = fileNameIn(*wanted);
  enterFile(FileUse::Written, purpose, name);
  file = name;
}

}  // namespace

void nameClosureFiles() {
  Routine here{"KGEN"};
  // Statements whose files have an owner of their own, or logical names.
  constexpr std::string_view others[] = {"file", "updated", "intermediate", "save", "log", "verbal"};
  for (const Instruction& statement : ovcm::statements) {
    const std::string& keyword = statement.word(1);
    if (std::ranges::find(others, keyword) == std::end(others) && !keyword.starts_with('x'))
      enterFilesOf(statement);
  }
  nameNewLuFile();
  nameNewEnvironment();
  nameDescription("SVI file", "the Set/Variable Information file", closure::setsAndVariables);
  if (hasClosure())
    nameDescription("closure information file", "the Closure Information file", closure::information);
}
