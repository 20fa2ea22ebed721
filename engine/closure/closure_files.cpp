// Names of the files that have to do with the closure and the shocks.

#include "closure/closure_files.h"

#include <algorithm>
#include <optional>
#include <span>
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

/// Where statements name a file that closure or shocks are read from: behind this word and "file".
struct ReadFile {
  // The word right before "file", which tells what kind of file follows.
  std::string_view before;
  Renewed renewed;
  std::string_view suffix = {};
};
constexpr ReadFile oldClosures[] = {{"solution", Renewed::Results, ovsuf("sln")},
                                    {"environment", Renewed::Environment, ovsuf("env")},
                                    {"lu", Renewed::Lu, ovsuf("lu")}};
constexpr ReadFile values[] = {{"on", Renewed::ShockData},     // exogenous x = zero value on file f
                               {"=", Renewed::ShockData},      // shock x = file f
                               {"from", Renewed::ShockData}};  // shock x = select from file f

/// What a statement may read, by its keyword. The others have free text, or files with an owner of their own.
std::span<const ReadFile> filesReadBy(std::string_view keyword) {
  // The spans point into the constant tables above, so they stay valid after the return.
  if (keyword == "use" || keyword == "take" || keyword == "modify") return oldClosures;
  const std::span all(values);
  // The first entry is "on", for choices by value; the last two, "=" and "from", belong to shocks.
  // The calls depend on this order in the table.
  if (keyword == "exogenous" || keyword == "endogenous") return all.first(1);
  for (const std::string_view end : {"shock", "level", "change"}) {
    if (keyword.ends_with(end)) return all.last(2);
  }
  return {};
}

void enterFilesOf(const Instruction& statement) {
  const std::span<const ReadFile> files = filesReadBy(statement.word(1));
  // Word 3 is the earliest place for "file", as in "use lu file f". The search goes on after a
  // find, so a statement can enter several files.
  for (std::size_t word = 3; !files.empty() && word < statement.words.size(); ++word) {
    if (!sameName(statement.word(word), "file")) continue;
    const auto file = std::ranges::find_if(
        files, [&](const ReadFile& read) { return sameName(read.before, statement.word(word - 1)); });
    // A word "file" that doesn't follow one of the expected words isn't taken as naming a file.
    if (file == files.end()) continue;
    const std::string name = withSuffix(fileNameAt(statement, word + 1, file->suffix), file->suffix);
    forStatement([&] {
      enterFile(FileUse::Read, filled("a file that a \"{}\" statement reads", statement.word(1)), name,
                file->renewed);
    });
  }
}

/// The new LU file. Its pivots must be those that a later run can use.
void nameNewLuFile() {
  const std::optional<std::string> wanted = takeWord("save LU file");
  // Without the statement the stored path stays untouched, which also keeps a name set by an
  // earlier call.
  if (!wanted) return;
  const Options& options = setup::options;
  if (isGiven("use lu file")) {
    refuse("E-Cannot save LU file if using one", "\n Cannot save an LU file when are using one.");
  }
  // The pivots to be kept come from the first solution, so there must be a simulation that gets as
  // far as solving.
  if (!options.simulation || options.closureAnalysis != ClosureAnalysis::None) {
    refuse("E-Cannot save LU file when no sim", "\n Cannot save an LU file when are not doing a simulation.");
  }
  // The counterpart of the test in takeOldClosure(), which refuses to use an LU file when the
  // transpose is decomposed.
  if (options.solving.transpose) {
    refuse("E-Cannot save LU file when LU decompose transpose",
           "\n Cannot save an LU file when are LU decomposing transpose of LHS Matrix.");
  }
  const std::string name = withSuffix(fileNameIn(*wanted, ovsuf("lu")), ovsuf("lu"));
  enterFile(FileUse::Written, "the new LU file", name, Renewed::Lu);
  closure::newLuFile = name;
}

void nameNewEnvironment() {
  const std::optional<std::string> wanted = takeWord("save environment file");
  if (!wanted) return;
  // Completes the new and the old name in the same way, so that they compare as equal even if only
  // one was written with its suffix.
  const auto fullName = [](std::string_view name) {
    return withSuffix(fileNameIn(name, ovsuf("env")), ovsuf("env"));
  };
  const std::string name = fullName(*wanted);
  for (const Instruction& statement : ovcm::statements) {
    // Words 4 and 6 are the kind and the name in "modify closure from environment file f", the
    // same places as in oldClosureForms in closure.cpp; the two must change together.
    if (statement.word(1) != "modify" || !sameName(statement.word(4), "environment")) continue;
    if (!isSameFile(fullName(statement.word(6)), name)) continue;
    refuse("E-Modify/Save Environment file must not have same name",
           "\n %% Cannot save a new Environment file with same name as "
           "the old Environment file being modified.");
  }
  enterNewEnvironment(name);
  closure::newEnvironment = name;
}

void nameDescription(Phrase phrase, std::string_view purpose, std::filesystem::path& file) {
  const std::optional<std::string> wanted = takeWord(phrase);
  if (!wanted) return;
  // No suffix is added here, unlike for the Environment and LU files.
  const std::string name = fileNameIn(*wanted);
  enterFile(FileUse::Written, purpose, name);
  file = name;
}

}  // namespace

void enterNewEnvironment(const std::filesystem::path& name) {
  enterFile(FileUse::Written, "the new Environment file", name, Renewed::Environment);
}

void nameClosureFiles() {
  Routine here{"KGEN"};
  // Goes through all statements and enters the files to be read before those to be written.
  std::ranges::for_each(ovcm::statements, enterFilesOf);
  nameNewLuFile();
  nameNewEnvironment();
  nameDescription("SVI file", "the Set/Variable Information file", closure::setsAndVariables);
  // Must follow nameNewEnvironment(), because wanting a new Environment file is one of the reasons
  // for which hasClosure() says yes.
  if (hasClosure())
    nameDescription("closure information file", "the Closure Information file", closure::information);
}
