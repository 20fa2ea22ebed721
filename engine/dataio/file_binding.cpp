// Binds the model's logical files to real ones. All names are entered before anything is opened: what the run
// writes must not be a file it reads, nor be written twice.

#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "dataio/data_files.h"
#include "dataio/display_file.h"
#include "dataio/failed_values.h"
#include "dataio/history.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/answers.h"
#include "support/ask_file.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/report_file.h"
#include "support/settings.h"

namespace fs = std::filesystem;

namespace {

using setup::options;

/// A version of a logical file: what its statement is called, and what it is called in messages.
struct Role {
  std::string DataFileNames::*name;
  Phrase phrase;             ///< of the statement in the Command file
  std::size_t nameAt;        ///< which word of it is the logical name
  std::string_view version;  ///< in "Name of original version of file"
  std::string_view twice;
};
constexpr Role original{&DataFileNames::original, "file", 2, "original",
                        "E-Original file name specified twice"};
constexpr Role updated{&DataFileNames::updated, "updated file", 3, "updated",
                       "E-Updated file name specified twice"};

bool isUpdated(int file) {
  return rxinc5::fludst(file) || rxinc5::fltyp(file) == FileOrigin::ForUpdates;
}

/// The logical file that a statement names.
int logicalFile(const Instruction& statement, const Role& role) {
  const std::string& name = statement.word(role.nameAt);
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    if (sameName(rxinc5::fllnam(f), name)) return f;
  }
  reach(role.nameAt);
  refuse("E-Unknown logical file name", "\n %% Unknown logical file name '{}'.", name);
}

/// The name that a statement gives: file BASE = base.har ;
std::string nameIn(const Instruction& statement, const Role& role) {
  expectWord(statement, role.nameAt + 1, "=");
  std::string name = fileNameAt(statement, role.nameAt + 2);
  expectWord(statement, role.nameAt + 3, ";");
  return name;
}

void notNeeded(const Role& role, int file) {
  say("  Thus a statement of the form\n  \"{} {} = ... ;\"\n is not needed in your Command file.",
      role.phrase, rxinc5::fllnam(file));
}

/// Takes all statements of a kind, each of which names a version of a logical file. A dialogue drops those of
/// a file where one is wrong.
void takeEach(Phrase phrase, std::size_t nameAt, const std::function<void(const Instruction&)>& take) {
  while (const Instruction* const statement = cmgnck(phrase)) {
    if (accepted([&] { take(*statement); })) continue;
    const std::string words = filled("{} {}", phrase, statement->word(nameAt));
    say(" (What begins with \"{}\" is dropped.)", words);
    drop(words);
  }
}

/// Takes the names that the Command file gives for one version of the files.
void takeNames(const Role& role) {
  takeEach(role.phrase, role.nameAt, [&role](const Instruction& statement) {
    const int file = logicalFile(statement, role);
    const std::string& logicalName = rxinc5::fllnam(file);
    std::string& name = rxinc5::afn(file).*role.name;
    reach(role.nameAt);
    if (role.name == updated.name && rxinc5::fltyp(file) == FileOrigin::New) {
      refuse("E-Do not update NEW file",
             "\n %% Logical file '{}' is a NEW file so must not\n  produce updated version of it.",
             logicalName);
    }
    if (!name.empty()) {
      name.clear();  // a dialogue asks which it is
      refuse(role.twice,
             "\n %% Name of {} version of file '{}'\n  has been specified twice on the Command file.",
             role.version, logicalName);
    }
    name = nameIn(statement, role);
    if (role.name == original.name && rxinc5::fltyp(file) == FileOrigin::ForUpdates) {
      say("\n %% For information only. Logical file '{}' is only to hold updated values.", logicalName);
      notNeeded(role, file);
      name.clear();
    } else if (role.name == original.name && rxinc5::flstat(file) == NamedBy::Model) {
      warn(
          "W-Name of data file not used",
          "\n %%WARNING. The name '{}' isn't used: logical file '{}'\n  has the name '{}' from its declaration.",
          name, logicalName, rxinc5::flanam(file));
      notNeeded(role, file);
    } else if (role.name == updated.name && !isUpdated(file)) {
      say("\n %% For information only. Nothing read from logical file '{}' is\n"
          "  updated so an updated version of this file will not be produced.",
          logicalName);
      notNeeded(role, file);
      name.clear();
    }
  });
}

[[noreturn]] void failUnnamed(std::string_view what, std::string_view statement, std::string_view code) {
  say("\n %% No name has been given to {}.", what);
  say(" (Put a statement of the form\n  \"{} = <file_name> ;\"\n in your Command file.)", statement);
  fail(code);
}

/// A version of a logical file that this run reads or writes.
struct UsedFile {
  enum class Version { Original, New, Updated, Intermediate };
  Version version;
  std::string logicalName;  ///< or what stands in its place when no logical file holds the data
  std::string purpose;      ///< as in "it is the data file BASE"
  std::string kind;         ///< as in "The name of the original file with logical name 'BASE'"
  Renewed renewed = Renewed::Never;
  bool isText = false;
};

/// Shocks can come from a new file when the ordinary writes of the run make all of it. It may replace what an
/// earlier run has made, but no shocks that somebody has written himself.
bool canHoldShocks(int file) {
  if (isUsersOwn(rxinc5::afn(file).original)) return false;
  for (int item = 1; item <= rxinc5::numig(); ++item) {
    if (rxinc5::igtp(item) == StatementKind::Write && rxinc5::wrfln(rxinc5::igtbn(item)) == file)
      return !isWrittenLater(file);
  }
  return false;
}

UsedFile versionOf(int file, UsedFile::Version version) {
  constexpr std::string_view purposes[] = {"the data file ", "the new data file ", "the updated version of ",
                                           "the intermediate version of "};
  constexpr std::string_view kinds[] = {"original", "output", "updated", "intermediate"};
  const std::string& name = rxinc5::fllnam(file);
  const auto which = static_cast<std::size_t>(version);
  return {version,
          name,
          std::string(purposes[which]) + name,
          filled("{} file with logical name '{}'", kinds[which], name),
          version == UsedFile::Version::New && canHoldShocks(file) ? Renewed::ShockData : Renewed::Never,
          rxinc5::flfm(file) != FileForm::HeaderArray};
}

UsedFile originalOf(int file) {
  const bool isNew = rxinc5::fltyp(file) == FileOrigin::New;
  return versionOf(file, isNew ? UsedFile::Version::New : UsedFile::Version::Original);
}

/// The data file that the register knows by this purpose.
std::optional<UsedFile> fileFor(const std::string& purpose) {
  using enum UsedFile::Version;
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    for (const UsedFile::Version version : {Original, New, Updated, Intermediate}) {
      UsedFile file = versionOf(f, version);
      if (file.purpose == purpose) return file;
    }
  }
  return {};
}

/// A name without its suffix.
std::string stemOf(const std::string& name) {
  return fs::path(name).replace_extension().string();
}

/// Explains why a data file can't have this name, where there is more to say than what else has it.
void kgntds(const UsedFile& file, const std::string& name, const std::string& conflict) {
  Routine here{"KGNTDS"};
  using enum UsedFile::Version;
  if (conflict == "the Display file") {
    say("\n %% The name of the {}\n  must be different from the name \b'{}'\b of the Display file.\n"
        " You must change one of these names and rerun this.",
        file.kind, name);
    fail("E-Display file is same as for another file");
  }
  const std::optional<UsedFile> other = fileFor(conflict);
  if (!other) return;
  const UsedFile::Version version = other->version;
  if (file.version == version && (version == Updated || version == Intermediate)) {
    const std::string_view part = version == Updated ? "" : " excluding suffix";
    say("\n %% Names{} for updated data files must\n  be different for different logical files.", part);
    say(" But you have used the same name{} '{}'\n  for logical files '{}' and '{}'.", part,
        version == Updated ? name : stemOf(name), other->logicalName, file.logicalName);
    messages::write(ovcm::isBeingMade
                        ? " Please enter your answer again."
                        : " Please re-run the program and choose different names for one of these.",
                    {});
    fail(version == Updated ? "E-Update file name problem" : "E-Intermediate file name problem");
  }
  if ((file.version == Original && version == New) || (file.version == New && version == Original)) {
    say("\n %% The same name has been given for files with\n  logical names '{}' and '{}'.", file.logicalName,
        other->logicalName);
    say(" You must change one of these since one is for\n  an existing file and the other for a new file.");
    fail("E-File name conflict");
  }
}

/// Enters a file that the run uses, unless its name has another use.
void enter(const UsedFile& file, const std::string& name) {
  const FileUse use = file.version == UsedFile::Version::Original ? FileUse::Read : FileUse::Written;
  kgntds(file, name, conflictOf(use, file.purpose, name, file.renewed));
  try {
    enterFile(use, file.purpose, name, file.renewed);
  } catch (const Failure& failure) {
    if (file.version != UsedFile::Version::Updated || failure.code() != "E-Unable to create a new file")
      throw;
    fail("E-Unable to open updated data file");
  }
}

/// Tells the report file of the data files, which it counts behind the Display file. Other programs look for
/// their form, use and logical name at fixed places of the line.
class DataFileReport {
 public:
  void add(std::string_view form, std::string_view use, std::string_view logicalName,
           const std::string& name) {
    reportLine(padded(filled("Lfile {} =", ++number_), 14) + padded(form, 5) + padded(use, 8) +
               std::string(logicalName));
    report(filled("File {}", number_), name);
  }
  void end() const { report("Number of IOU files", std::to_string(number_)); }

 private:
  int number_ = displayFile.name.empty() ? 0 : 1;
};

void tellHeading(std::string_view what, const std::string& logicalName) {
  const std::string heading = filled("{} DATA FILE WITH LOGICAL NAME '{}'", what, logicalName);
  say("\n {}\n {}", heading, std::string(heading.size(), '-'));
}

/// Data for a text file, or from one, may be left to the terminal.
std::string textFileOrTerminal(const std::function<bool(const std::string&)>& canUse) {
  do {
    say(" Please input the full name (including suffix) of this file, or\n"
        "  enter a carriage-return to make this the terminal.");
    const std::string name(withoutQuotes(ovincs()));
    if (name.empty() || canUse(name)) return name;
    say("\n Unable to open this.");
  } while (ovdfnm());
  fail("E-File not opened");
}

/// Proves that the run can use a file of this name beside those it has.
void tryFile(const UsedFile& wanted, const std::string& name) {
  enter(wanted, name);
  if (wanted.version != UsedFile::Version::Original) return;
  std::error_code ignored;  // what comes through a pipe comes once
  if (!wanted.isText) {
    har::Reader trial(name);
  } else if (!fs::is_fifo(name, ignored) && !TextFile().open(name, TextFile::Mode::Read)) {
    fail("E-File not opened");
  }
}

/// Asks for a file that the run can use, and makes the answer a statement in the place of one that was wrong.
/// The terminal has none.
void askForName(const std::string& phrase, const UsedFile& wanted) {
  drop(phrase);
  const bool isRead = wanted.version == UsedFile::Version::Original;
  const auto canUse = [&wanted](const std::string& answer) {
    return accepted([&] { tryFile(wanted, fileNameIn(quotedName(answer))); });
  };
  const bool mayBeTerminal = wanted.isText && (isRead || wanted.version == UsedFile::Version::New);
  const std::string name = mayBeTerminal ? textFileOrTerminal(canUse) : opsfl(canUse).value_or("");
  if (name.empty() && mayBeTerminal) {
    const std::size_t place = ovcm::statements.size() + 1;
    ovcm::remarks.push_back(
        {place, isRead
                    ? "These data were typed in. To run this file, write them on a text file and name it:"
                    : "These data were shown on the terminal. To run this file, name a text file for them:"});
    ovcm::remarks.push_back({place, phrase + " = data.txt ;"});
    return;
  }
  if (name.empty())
    fail(isRead ? "E-Unable to open original data file" : "E-Unable to open updated data file");
  readStatements(phrase + " = " + quotedName(name) + " ;");
}

/// Sees to it that a dialogue has a name for a version of a file. That of a statement is tried while another
/// can be asked for.
void settleName(const Role& role, int file, const UsedFile& wanted) {
  std::string& name = rxinc5::afn(file).*role.name;
  if (!name.empty() && (!settings.askAgain || accepted([&] { tryFile(wanted, name); }))) return;
  name.clear();
  askForName(filled("{} {}", role.phrase, wanted.logicalName), wanted);
  takeNames(role);
}

/// The reports after the simulation read their items or sets from this file, or write to it.
bool isUsedByReports(int file) {
  if (!options.postSimulation) return false;
  for (int set = 1; set <= rxinc5::numst(); ++set) {
    if (rxinc5::stpostsim(set) && rxinc5::stelfn(set) == file) return true;
  }
  for (int item = 1; item <= rxinc5::numig(); ++item) {
    if (!rxinc5::igpostsim(item)) continue;
    const int number = rxinc5::igtbn(item);
    if (rxinc5::igtp(item) == StatementKind::Read && rxinc1::rdfln(number) == file) return true;
    if (rxinc5::igtp(item) == StatementKind::Write && rxinc5::wrfln(number) == file) return true;
  }
  return false;
}

void bindOriginals(bool startsFromEquations) {
  takeNames(original);
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    std::string& name = rxinc5::afn(f).original;
    const bool isNew = rxinc5::fltyp(f) == FileOrigin::New;
    if (rxinc5::fltyp(f) == FileOrigin::ForUpdates) continue;
    if (isNew && (!options.writes || (startsFromEquations && !isUsedByReports(f)))) {
      name.clear();  // nothing is written to it, so a file of that name stays as it is
      continue;
    }
    const std::string& logicalName = rxinc5::fllnam(f);
    if (rxinc5::flstat(f) == NamedBy::Model) {
      name = rxinc5::flanam(f);
    } else if (ovcm::isBeingMade) {
      tellHeading(isNew ? "NEW" : "ORIGINAL", logicalName);
      settleName(original, f, originalOf(f));
      if (name.empty()) continue;
    }
    if (name.empty() && startsFromEquations && !isNew && !isUsedByReports(f)) continue;
    if (name.empty()) {
      failUnnamed(filled("data file with logical name '{}'", logicalName), "file " + logicalName,
                  "E-One data file not named");
    }
    enter(originalOf(f), name);
  }
}

/// Data that no file held, and the statement that names a file for their updated version.
struct OtherData {
  Phrase phrase;
  std::string_view what, heading;
  std::string_view none;  ///< why there are none
  std::string_view code;  ///< when they have no file
};
constexpr OtherData typedData{
    "updated terminal data", "data read initially from the terminal", "READ INITIALLY FROM THE TERMINAL",
    "Nothing read from the terminal is updated\n  so an updated version of terminal data",
    "E-Updated terminal data file not named"};
constexpr OtherData initialData{
    "updated formula initial data", "data set initially via FORMULA(INITIAL)s",
    "SET INITIALLY VIA FORMULA(INITIAL)s",
    "There are no updated versions of data set initially\n  via FORMULA(INITIAL)s, so that such a file",
    "E-Updated formula initial data file not named"};

void bindOther(std::string& name, bool isWanted, const OtherData& data) {
  const std::string phrase(data.phrase), assignment = phrase + " =";
  const Phrase statement = Phrase::made(assignment);
  if (!isWanted) {
    if (!takeWord(statement)) return;
    return messages::write("\n %% For information only. " + std::string(data.none) +
                               " will not be produced. [Thus a statement of the form\n  \"" + phrase +
                               " = <file_name> ;\"\n is not needed in your Command file.]",
                           {});
  }
  messages::write("\n FILE TO CONTAIN UPDATED VERSIONS OF DATA\n  " + std::string(data.heading), {});
  const UsedFile file{UsedFile::Version::Updated, phrase, "the " + phrase,
                      "updated terminal or formula initial file"};
  const auto takeName = [&] {
    const std::optional<std::string> given = takeWord(statement);
    if (!given) failUnnamed(filled("the file to hold updated versions of {}", data.what), phrase, data.code);
    name = fileNameIn(*given);
    enter(file, name);
  };
  if (ovcm::isBeingMade && !isGiven(data.phrase)) askForName(phrase, file);
  if (accepted(takeName)) return;
  askForName(phrase, file);
  takeName();
}

void bindUpdated() {
  takeNames(updated);
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    if (rxinc5::fltyp(f) == FileOrigin::New || !isUpdated(f)) continue;
    const std::string& logicalName = rxinc5::fllnam(f);
    std::string& name = rxinc5::afn(f).updated;
    tellHeading("UPDATED VERSION OF", logicalName);
    if (ovcm::isBeingMade) settleName(updated, f, versionOf(f, UsedFile::Version::Updated));
    if (name.empty()) {
      failUnnamed(filled("updated data file with logical name '{}'", logicalName),
                  "updated file " + logicalName, "E-One updated data file not named");
    }
    enter(versionOf(f, UsedFile::Version::Updated), name);
  }
  bindOther(otherUpdatedData.typed, rxinc5::fludst(rxinc5::numfl() + 1), typedData);
  const bool hasInitialData =
      std::ranges::find(axs::updateWrites(), 0, &axs::DataStatement::file) != axs::updateWrites().end();
  const bool hasReports = options.postSimulation && rxinc5::hasReports();
  if (debugs("updated initial data stay") && hasReports) options.saveUpdatedInitial = true;
  if (options.saveUpdatedInitial && hasInitialData && hasReports && !isGiven("updated formula initial") &&
      !ovcm::isBeingMade) {
    const std::optional<std::string> root = kgcmrt();
    readStatements(
        "updated formula initial data = " + quotedName(root ? *root + "-suifil.ud0" : "OVXXX.ud0") + " ;");
  }
  bindOther(otherUpdatedData.initial, options.saveUpdatedInitial && hasInitialData, initialData);
}

/// The name of the first updated text file, or else one made from that of the Command file.
std::string stemOfExtraData(const std::vector<std::string>& taken) {
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    const std::string& name = rxinc5::afn(f).updated;
    if (name.empty() || rxinc5::flfm(f) == FileForm::HeaderArray) continue;
    if (std::ranges::find(taken, stemOf(name)) == taken.end()) return stemOf(name);
    break;
  }
  const std::optional<std::string> root = kgcmrt();
  return (root ? *root + "-" : "") + "OVXXX" + std::to_string(rxinc5::numfl() + 1);
}

/// Names the data of single multi-step calculations, if the user wants them. What else goes from pass to pass
/// stays in memory, so that other names of intermediate files aren't needed.
void bindIntermediate() {
  Store<std::string> stems(rxinc5::numfl());
  takeEach("intermediate file", updated.nameAt, [&stems](const Instruction& statement) {
    std::string& stem = stems(logicalFile(statement, updated));
    if (!stem.empty()) {
      stem.clear();
      reach(updated.nameAt);
      refuse(
          "E-Intermediate file name specified twice",
          "\n %% Name of intermediate version of file '{}'\n  has been specified twice on the Command file.",
          statement.word(updated.nameAt));
    }
    stem = nameIn(statement, updated);
  });
  const std::optional<std::string> extra = takeWord("intermediate extra data =");
  if (options.sup == Kept::None) return giveBack("intermediate");
  const auto calculations = options.steps.size();
  const auto name = [&](const std::string& stem, const UsedFile& file, std::array<std::string, 3>& names) {
    for (std::size_t k = options.sup == Kept::All ? 1 : calculations; k <= calculations; ++k) {
      names[k - 1] = stem + ".ud" + std::to_string(k + 4);
      enter(file, names[k - 1]);
    }
  };
  std::vector<std::string> taken;
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    auto& names = rxinc5::afn(f);
    if (names.updated.empty() || rxinc5::flfm(f) != FileForm::HeaderArray) continue;
    taken.push_back(stems(f).empty() ? stemOf(names.updated) : stems(f));
    name(taken.back(), versionOf(f, UsedFile::Version::Intermediate), names.calculations);
  }
  if (std::ranges::none_of(axs::updateWrites(), hasNoArrayFile)) return;
  const std::string stem = extra ? fileNameIn(*extra) : stemOfExtraData(taken);
  const std::string phrase = "intermediate extra data";
  name(stem, {UsedFile::Version::Intermediate, phrase, "the " + phrase, "intermediate extra file"},
       otherUpdatedData.calculations);
}

/// Opens what will be read, so that a wrong name doesn't end the run after hours.
void openOriginal(int file) {
  const std::string& name = rxinc5::afn(file).original;
  say("\n (Data file with logical name '{}')", rxinc5::fllnam(file));
  if (rxinc5::fltyp(file) == FileOrigin::New) return;
  if (access(name.c_str(), R_OK) != 0) {
    tellNotOpened(name, false, errno);
    fail("E-File not opened");
  }
  if (rxinc5::flfm(file) == FileForm::HeaderArray) {
    headerArrayFile(file);
  } else {
    textFile(file, 0);
  }
}

void openOriginals() {
  DataFileReport all;
  const auto formOf = [](int file) { return rxinc5::flfm(file) == FileForm::HeaderArray ? "HA" : "text"; };
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    const std::string& name = rxinc5::afn(f).original;
    if (name.empty()) continue;
    openOriginal(f);
    const bool isNew = rxinc5::fltyp(f) == FileOrigin::New;
    all.add(formOf(f), isNew ? "output" : "input", rxinc5::fllnam(f),
            isNew ? fs::absolute(name).string() : name);
  }
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    const std::string& name = rxinc5::afn(f).updated;
    if (!name.empty()) all.add(formOf(f), "updated", rxinc5::fllnam(f), fs::absolute(name).string());
  }
  const auto& [typed, initial, calculations] = otherUpdatedData;
  if (!typed.empty()) all.add("text", "updated", "", fs::absolute(typed).string());
  if (!initial.empty()) all.add("HA", "updated", "", fs::absolute(initial).string());
  all.end();
}

}  // namespace

void kgoadf(bool startsFromEquations) {
  Routine here{"KGOADF"};
  keepFailedValues();
  rxinc5::afn.assign(rxinc5::numfl(), {});
  otherUpdatedData = {};
  bindOriginals(startsFromEquations);
  const auto isNamed = [](const DataFileNames& names) { return !names.original.empty(); };
  if (startsFromEquations && std::ranges::any_of(rxinc5::afn, isNamed)) {
    say("\n (This run starts from an Equations file and takes the economy that it was\n"
        "  made with. The data files that are named serve at most for the reports\n"
        "  and the updated data.)");
  }
  if (options.simulation && options.finalUpdates) {
    bindUpdated();
    bindIntermediate();
  }
  openOriginals();
  planUpdatedFiles(startsFromEquations);
}
