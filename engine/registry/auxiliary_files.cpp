// Opens the auxiliary files and refuses those that don't belong to the program, before any work on the model
// starts.

#include "registry/auxiliary_files.h"

#include <algorithm>

#include "registry/kgbas1.h"
#include "registry/statement_file.h"
#include "registry/statement_text.h"
#include "registry/tables.h"
#include "support/arithmetic.h"
#include "support/checksum.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

// Makes sure that the two auxiliary files exist, belong to the program and suit this engine, then
// has them read into the registry. loadAuxiliaryFiles takes the steps in order: kgoaxf finds the
// files, their checksums are compared, the identity is read from the table file, kgipnv stores the
// sources and forms the signature, and kgcaxd and kgcgrn end the run when dates, releases,
// libraries or compilers disagree. The statements and the tables are read only after that.
struct Paths {
  std::filesystem::path statements, tables;
};

// The heading is printed before the file is looked for, so it also stands above the message of a
// failure. A folder of that name counts as missing.
void mustExist(const std::filesystem::path& path, std::string_view kind) {
  const std::string title = filled("Auxiliary {} File", kind);
  say("\n {}\n {}", title, std::string(title.size(), '-'));
  std::error_code ignored;
  if (std::filesystem::is_regular_file(path, ignored)) return;
  say("\n Unable to open Auxiliary {} file ({}).", kind, path.string());
  fail(filled("E-Unable to open Auxiliary {} file", kind));
}

// The suffixes are appended, not exchanged, so a stem such as model.v2 keeps what follows its
// point. Neither file is registered unless both exist.
Paths kgoaxf(const std::filesystem::path& stem) {
  Routine here{"KGOAXF"};
  Paths paths{stem, stem};
  paths.statements += ovsuf("axs");
  paths.tables += ovsuf("axt");
  mustExist(paths.statements, "Statement");
  mustExist(paths.tables, "Table");
  enterFile(FileUse::Read, "the Auxiliary Statement file", paths.statements);
  enterFile(FileUse::Read, "the Auxiliary Table file", paths.tables);
  return paths;
}

/// Cut to a width, with two points to tell that something is missing.
std::string fitted(const std::string& name, std::size_t width) {
  // At width 8 a name of 9 characters keeps 6 and gets the two points; at width 2 or less it is
  // just cut.
  return name.size() <= width ? name : width > 2 ? name.substr(0, width - 2) + ".." : name.substr(0, width);
}

/// The sources of the program in at most this many characters; nothing when that says too little.
std::string sourcesWithin(const std::string& description, const std::string& options, std::size_t room) {
  const std::string shortOptions = "<sti>";
  // A description of up to 7 characters must fit whole here; a longer one may be cut as long as
  // there is room for 7.
  if (options.empty())
    return room >= std::min<std::size_t>(description.size(), 7) ? fitted(description, room) : "";
  if (description.size() + 1 + options.size() <= room) return description + "," + options;
  if (description.size() + 1 + shortOptions.size() <= room) {
    // Room 30 and a description of 12 characters leave 17, enough for 15 characters of the options
    // and two points. When 9 or fewer are left, the short form is used, for which the test above
    // has made sure of the room.
    const std::size_t left = room - 1 - description.size();
    return description + "," + (left > 9 ? fitted(options, left) : shortOptions);
  }
  // The subtraction below is unsigned; this return keeps its result at 2 or more, as with room 8
  // it is 8 - 1 - 5.
  if (room <= 2 + shortOptions.size()) return "";
  return fitted(description, room - 1 - shortOptions.size()) + "," + shortOptions;
}

/// The line by which the program introduces itself, without what all programs of its kind say.
std::string abtpnv(std::string line) {
  constexpr std::string_view kind = " (a Kelmar-generated program)";
  if (const std::size_t at = line.find(kind); at != std::string::npos) line.erase(at, kind.size());
  return line;
}

std::string kgipnv(const axt::Identity& files) {
  Routine here{"KGIPNV"};
  kgbas1::kmdfilename = files.sources(1);
  kgbas1::kelmarstifilename = files.sources(2);
  say("[Kelmar file used here is \"{}\".]", kgbas1::kmdfilename);
  if (kgbas1::kelmarstifilename.empty()) {
    say("[No Kelmar STI file used when Kelmar was run.]");
  } else {
    say("[Kelmar STI file used here is \"{}\".]", kgbas1::kelmarstifilename);
  }
  constexpr std::size_t longest = 67;  // 70 with the brackets
  // Cutting the line to 67 characters keeps the subtraction below from going under zero. A line of
  // 40 leaves 27 for the sources.
  const std::string line = fitted(abtpnv(settings.program), longest);
  const std::string sources =
      sourcesWithin(std::filesystem::path(kgbas1::kmdfilename).filename(),
                    std::filesystem::path(kgbas1::kelmarstifilename).filename(), longest - line.size());
  return sources.empty() ? line : line + " [" + sources + "]";
}

void kgcaxd(std::string_view program, std::string_view statements, std::string_view tables) {
  Routine here{"KGCAXD"};
  say("[This KG-program was created by Kelmar {}.]", program);
  // The files are compared with each other first, so that one of them can stand for both against
  // the program below. Trailing blanks make no difference.
  if (withoutTrailingBlanks(statements) != withoutTrailingBlanks(tables)) {
    say("\n %% Auxiliary files were created at different times.\n"
        " AXS file was created {} while\n AXT was created {}.",
        statements, tables);
    fail("E-AX date problem");
  }
  if (withoutTrailingBlanks(program) != withoutTrailingBlanks(statements)) {
    say("\n %% Program and Auxiliary files were created at different times.\n Program was created {} while\n"
        " AXS,AXT files were created {}.",
        program, statements);
    fail("E-PG date problem");
  }
}

/// The files must suit this engine, whatever their date.
void kgcgrn(const axt::Identity& files) {
  Routine here{"KGCGRN"};
  const axt::Identity own;
  if (files.releases(2) != own.releases(2)) {
    say("\n %% The Kelmar which wrote this Kelmar-generated program\n"
        "  was from a different Orvane release than\n"
        "   the Orvane libraries used to make this executable\n    version (.EXE file) of the KG-program.\n"
        "  [Kelmar Release number={}, KG-program Library Release number={}.]",
        files.releases(2), own.releases(2));
    say("\n Please run Kelmar and then Compile and Link (LKG) again,\n"
        "  ensuring that you use the same release of Orvane for each of these steps.\n");
    fail("E-Kelmar and libraries from different Orvane releases");
  }
  // This value gets a message of its own and is refused whatever the engine's own value is; any
  // other difference counts as an internal failure.
  if (files.libraries(1) == 'n') {
    say("\n %% The Kelmar which wrote this Kelmar-generated program wrote it for\n"
        "  the older kind of libraries, but it has been linked to the newer kind.");
    fail("E-Kelmar-generated program and libraries are of different kinds");
  }
  if (files.libraries(1) != own.libraries(1)) failInternally("E-Unexpected CH90CD");
  if (files.compiler(1) != own.compiler(1)) {
    say("\n %% The Kelmar which wrote this Kelmar-generated program\n  was built with compiler {},\n"
        "  but this Kelmar-generated program EXE was built with {}.",
        files.compiler(1), own.compiler(1));
    say("\n Please run Kelmar and then Compile and Link (LKG) again,\n"
        "  ensuring that you use the same compiler for each of these steps.\n");
    fail("E-Kelmar and EXE built with different compilers");
  }
}

}  // namespace

AuxiliaryChecksums checksumsOfAuxiliaryFiles(const std::filesystem::path& stem) {
  return {checksumOf(stem.string() + std::string(ovsuf("axs"))),
          checksumOf(stem.string() + std::string(ovsuf("axt")))};
}

std::string loadAuxiliaryFiles(const std::filesystem::path& stem, std::string_view programCreation,
                               const std::optional<AuxiliaryChecksums>& checksums) {
  const Paths paths = kgoaxf(stem);
  const har::Unnoticed quietly;
  // Without checksums from the caller, or with the debug switch on, nothing is compared and the
  // files count as the same.
  const bool mustBeSame = checksums && !debugs("any auxiliary files");
  const AuxiliaryChecksums found = mustBeSame ? checksumsOfAuxiliaryFiles(stem) : AuxiliaryChecksums();
  const bool areSame = !mustBeSame || found == *checksums;
  if (!areSame) {
    // Equal first checksums leave only the table file to blame; when both differ, the statement
    // file alone is named. The run goes on for now, so a wrong date or release ends it with its
    // own error before the general one below.
    say("\n %% The file \b'{}'\b isn't the one that was made with this program.",
        (found[0] == (*checksums)[0] ? paths.tables : paths.statements).string());
  }
  har::Reader tables(paths.tables);
  const axt::Identity identity = axt::readIdentity(tables);
  say("[Auxiliary Table File was created by Kelmar {}.]", identity.creation(1));
  const std::string signature = kgipnv(identity);
  // The switch lifts the comparison of dates, but not the check of releases, libraries and
  // compilers that follows.
  if (!debugs("any auxiliary files"))
    kgcaxd(programCreation, axs::creationOf(paths.statements), identity.creation(1));
  kgcgrn(identity);
  if (!areSame) fail("E-Auxiliary file has changed");
  axs::kgraxs(paths.statements);
  if (tables.has("KMDF")) kgbas1::kmdlines = tables.texts("KMDF");
  kgrxt1(tables);
  kgrxt2(tables);
  aritherror::explain = explainStatement;
  return signature;
}
