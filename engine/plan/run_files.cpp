// Names of the run's own files. All but a few are named after the Solution file, and that after the Command
// file.

#include "plan/run_files.h"

#include <array>
#include <cerrno>
#include <vector>

#include "closure/shocks.h"
#include "dataio/coefficient_files.h"
#include "dataio/display_file.h"
#include "dataio/model_identity.h"
#include "extra/extra_statements.h"
#include "registry/assertions.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "results/closure_analysis.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/files.h"
#include "support/log.h"
#include "support/names.h"
#include "support/report_file.h"

namespace fs = std::filesystem;

namespace {

using setup::options;

// Works out what a run's output files are called, enters them and the earlier files it reads in
// the register, and at the end tells which were made. nameRunFiles() drives the naming: equations
// files first, then the Solution file, whose name without its ending is the root for the files
// beside it. The names land in runFiles, coefficientFiles and displayFile. namedFiles() gathers
// them afresh when it is called, once to enter them and again in kgcmf() to report them. The
// options must be settled before, as they decide which names stay empty.
struct NamedFile {
  std::string_view what;
  fs::path name;
  std::string_view label = what;  ///< in the report file; empty when the file is there already
  Renewed renewed = Renewed::Never;
};

/// What the run writes beside its data.
std::vector<NamedFile> namedFiles() {
  // The names are copied as they stand now, so a call before nameRunFiles() has set them gives
  // empty ones. The empty label of the Solution file keeps kgcmf() from adding a line for it to
  // the report file.
  return {{"New Equations file", runFiles.equations, "equations file"},
          {"Condensation information file", runFiles.condensation},
          {"Pivot work file", runFiles.pivots},
          {"Solution file", runFiles.solution, "", Renewed::Results},
          {"Extrapolation accuracy file", runFiles.accuracy, "XAC file"},
          {"SLC file", coefficientFiles.slc},
          {"UDC file", coefficientFiles.udc},
          {"AVC file", coefficientFiles.avc},
          {"CVL file", coefficientFiles.cvl},
          {"Display file", displayFile.name, "display file"},
          {"Automatic accuracy log", runFiles.progress}};
}

/// The name in a statement, or else that of the Command file.
std::string nameOf(std::string_view what, Phrase phrase, std::string_view suffix) {
  // A statement wins over the Command file's name. The result carries no ending of its own:
  // callers append it, so "solution file = base" leads to base.sl4.
  if (const std::optional<std::string> given = takeWord(phrase)) return fileNameIn(*given, suffix);
  if (const std::optional<std::string> root = kgcmrt()) return *root;
  say("\n %% {} name has not been specified.\n (Put a statement of the form\n  \"{} <file_name> ;\"\n"
      " in your Command file.)\n(Alternatively, change Command file name suffix to \".CMF\".\n"
      " Then {} will be given same name as the Command file.)",
      what, phrase, what);
  fail(filled("E-{} name not specified", what));
}

/// Refuses the statement in hand when a file of an earlier run that it names can't be used.
void expectEarlier(const fs::path& name, std::string_view code) {
  // A directory of that name is refused just like a missing file; both are told as ENOENT.
  if (fs::is_regular_file(name)) return;
  cmsep();
  tellNotOpened(name, false, ENOENT);
  fail(code);
}

/// The linear system that the run starts from, or the one that it keeps.
void nameEquationsFiles() {
  const std::optional<std::string> old = takeWord("use equations file");
  if (!old && cmgnck("use slc file")) {
    warn("W-SLC file not used",
         "\n %%WARNING. \"use slc file\" has no effect without \"use equations file\".");
  }
  if (old) {
    constexpr std::string_view code = "E-Cannot do sim so cannot use Eq file";
    if (!rxinc1::pgdsim()) {
      refuse(
          code,
          "\n %% This program is not capable of doing simulations\n (perhaps because there are no UPDATE statements in "
          "the model),\n   so cannot use Equations file.");
    }
    if (!options.simulation) refuse(code, "\n %% An Equations file can only be used for a simulation.");
    if (isGiven("use bcv file")) {
      say("%% Sorry, \"use bcv file\" no longer supported.\n   It was replaced by \"use slc file\".");
      fail("E-Use BCV file no longer supported");
    }
    const std::string root = fileNameIn(*old, ovsuf("eq"));
    runFiles.oldEquations = root + std::string(ovsuf("eq"));
    expectEarlier(runFiles.oldEquations, "E-Could not open Equations file");
    // Without a "use slc file" statement the values are looked for beside the equations: "use
    // equations file = base" leads to base.slc.
    runFiles.oldValues = fileNameIn(takeWord("use slc file").value_or(root), ".slc") + ".slc";
    expectEarlier(runFiles.oldValues, "E-Could not open existing SLC file");
    oviefn("Using existing Equations file", runFiles.oldEquations);
    oviefn("Using existing SLC file", runFiles.oldValues);
    // limitServants() has already cut this number to what the run can use, so a servants statement
    // that was ignored there doesn't cause this failure.
    if (options.servants > 0) fail("E-Cannot be a master since are using existing EQ/BCV files");
    if (hasExtraStatements()) {
      say("\n Using existing BCV file is not compatible with\n"
          "  extra Kelmar-like statements on Command file.");
      fail("E-BCV and extra statements not compatible");
    }
  } else if (const std::optional<std::string> made = takeWord("equations file =")) {
    // kgondf() keeps the equations of a run without a simulation just when this statement is
    // there, so a run that needs nothing else can still write the file.
    if (!options.equations) {
      say("\n %% An Equations file can't be written since the run does no equations.");
      fail("E-No equations for Equations file");
    }
    runFiles.equations = fileNameIn(*made, ovsuf("eq")) + std::string(ovsuf("eq"));
    oviefn("New Equations file is", runFiles.equations);
  }
}

/// The simulation whose closure this one's is compared with.
void nameEarlierClosure() {
  // Other kinds of closure analysis need no second closure, so the statement is not looked for
  // then.
  if (options.closureAnalysis != ClosureAnalysis::Changes) return;
  const std::optional<std::string> given = takeWord("base analyse-closure file =");
  if (!given) {
    say(" %% Expect statement of the form \"base analyse-closure file = * ;\"\n"
        "   but did not find one on the Command file.");
    failForGood("E-Base analyse-closure file not specified");
  }
  runFiles.earlierClosure = fileNameIn(*given, ovsuf("sln")) + std::string(ovsuf("sln"));
  checkEarlierSolution(runFiles.earlierClosure);
}

// Without statements the answers are yes for SLC and no for UDC and AVC. nameEquationsFiles() must
// come before, because the clash with the old SLC file is judged by runFiles.oldValues.
void nameCoefficientFiles(const std::string& root) {
  const bool slc = cmpyn("slc file", "Will produce SLC file", "Will not produce SLC file").value_or(true);
  const bool udc = cmpyn("UDC file", "Will produce UDC file", "Will not produce UDC file").value_or(false);
  const bool avc = cmpyn("AVC file", "Will produce AVC file", "Will not produce AVC file").value_or(false);
  // This goes by the answers alone: an SLC file that the debug switch below brings about doesn't
  // make up for a "no".
  if (avc && !(slc && udc)) {
    say("\n %% Can only write AVC file if producing both SLC and UDC files.\n");
    fail("E-AVC/SLC/UDC problem");
  }
  if (slc || debugs("work files stay")) coefficientFiles.slc = root + ".slc";
  // The old SLC file is input to this run, so the new one must not take its place. With "use
  // equations file = base" and "solution file = base" both would be base.slc, and the run fails
  // here.
  if (!coefficientFiles.slc.empty() && !runFiles.oldValues.empty() &&
      isSameFile(coefficientFiles.slc, runFiles.oldValues)) {
    say("\n %% You are using an old SLC file which has the same name\n"
        "   as the one you are about to create. Please change \n          one of these names.");
    fail("E-Old/new SLC name clash");
  }
  if (udc) coefficientFiles.udc = root + ".udc";
  coefficientFiles.withReports = options.postSimulation && rxinc5::hasReports();
  if (avc) coefficientFiles.avc = root + ".avc";
}

/// A run without a simulation can write the values of its coefficients to a file of its own.
void nameOtherValues() {
  const std::optional<std::string> given = takeWord("CVL file =");
  if (!given) return;
  if (options.simulation) return say("\n Ignoring request to write CVL file since are doing simulation.\n");
  say("\n (Will write CVL file)");
  // The answer "yes" is no name, so "<cmf>" stands in for it; another answer is the name itself.
  coefficientFiles.cvl = fileNameIn(sameName(*given, "yes") ? "<cmf>" : *given, ".cvl") + ".cvl";
}

// Comes when the names of all files in namedFiles() are settled, since what is entered is the name
// of that moment. The files of failed assertions are not among them: nameRunFiles() enters those
// once their name is made.
void enterRunFiles() {
  enterFile(FileUse::Read, "the earlier Solution file to compare with", runFiles.earlierClosure);
  enterFile(FileUse::Read, "the Equations file that the run starts from", runFiles.oldEquations);
  enterFile(FileUse::Read, "the SLC file that the run starts from", runFiles.oldValues);
  for (const NamedFile& file : namedFiles())
    enterFile(FileUse::Written, filled("the {}", file.what), file.name, file.renewed);
  if (runFiles.solution.empty()) return;
  // For base.sl4 these are base.slc, base.udc, base.avc and base.xac. All four are entered here,
  // whatever the answers on the Command file were.
  for (const std::string kind : {"slc", "udc", "avc", "xac"}) {
    const fs::path name = fs::path(runFiles.solution).replace_extension(kind);
    enterFile(FileUse::NotMade, filled("the {} file", upperCase(kind)), name);
  }
}

/// The files that take the values of failed assertions, those of servants too.
std::array<fs::path, 3> failedValues() {
  // Taking off the ending lets the servants' marks go before it: base-assert-arith-fail.har also
  // gives base-assert-arith-fail-ms2.har and base-assert-arith-fail-ms3.har. Two are enough, as
  // there are at most three calculations and this program does the first.
  const fs::path stem = fs::path(kgbas1::assertfailfilename).replace_extension();
  return {stem.string() + ".har", stem.string() + "-ms2.har", stem.string() + "-ms3.har"};
}

}  // namespace

void nameRunFiles() {
  Routine here{"KGONDF"};
  // This root serves runs without a simulation; with one, the name of the Solution file replaces
  // it below.
  std::string root = kgcmrt().value_or(ovcm::commandFile.string());
  nameEquationsFiles();
  if (options.equations) takeModelIdentity(runFiles.oldEquations);
  if (const auto name = takeWord("condensation information file ="))
    runFiles.condensation = fileNameIn(*name);
  nameEarlierClosure();
  if (options.simulation) {
    root = nameOf("Solution file", "solution file =", ".sl4");
    runFiles.solution = root + ".sl4";
    nameCoefficientFiles(root);
    // Accuracy is judged by comparing calculations, so a single one leaves nothing to ask about
    // unless the debug switch is on.
    if ((options.steps.size() > 1 || debugs("results of each pass")) &&
        cmpsoc("extrapolation accuracy file =", "yn") == 'y') {
      runFiles.accuracy = root + ".xac";
    }
    if (options.automatic.on) runFiles.progress = root + ".aal";
    if (debugs("work files stay") && options.solving.reusePivots) runFiles.pivots = root + ".pwk";
  }
  nameOtherValues();
  if (options.displays && rxinc5::numds() > 0) {
    // Looked up before nameOf() takes the statement. A name that was given is used as it stands,
    // while one that comes from the Command file gets the ending .dis.
    const bool isGivenName = isGiven("display file");
    displayFile.name = nameOf("Display file", "display file =", "") + (isGivenName ? "" : ".dis");
  } else if (const auto stem = kgcmrt()) {
    enterFile(FileUse::NotMade, "the Display file", *stem + ".dis");
  }
  enterRunFiles();
  // The longest of the three names that failedValues() makes. Room is kept for it, not just for
  // the shorter one set here, so that the servants' files keep the same stem.
  constexpr std::string_view longestEnding = "-assert-arith-fail-ms2.har";
  kgbas1::assertfailfilename = withRoomFor(root, longestEnding.size()).string() + "-assert-arith-fail.har";
  for (const fs::path& file : failedValues())
    enterFile(FileUse::Written, "the file with the values of failed assertions", file);
  // Must stay behind the naming, as an empty name is what tells that no SLC or CVL file is wanted.
  // Shocks can need the coefficients even when neither file is written.
  options.allCoefficients = !coefficientFiles.slc.empty() || !coefficientFiles.cvl.empty() ||
                            (options.simulation && shocksNeedCoefficients());
}

// Needs the name that nameRunFiles() sets, from which the three names are derived. A file that
// isn't there is no error, and one that can't be removed doesn't stop the run.
void dropOldFailedValues() {
  for (const fs::path& file : failedValues()) {
    std::error_code ignored;
    fs::remove(file, ignored);
  }
}

void kgcmf(bool hasFailed) {
  Routine here{"KGCMF"};
  for (const NamedFile& file : namedFiles()) {
    // Passes over files that were planned but didn't get as far as bearing their name, which is
    // what a failed run leaves.
    if (progressOf(file.name) != Progress::Named) continue;
    if (debugs("Equations file goes") && file.name == runFiles.equations) {
      fs::remove(file.name);
      oviefn("Deleted new Equations file", file.name);
      continue;
    }
    oviefn(filled("{} is", file.what), file.name);
    if (!file.label.empty()) report(file.label, fs::absolute(file.name).string());
  }
  // Without statements from a Command file, or while one is still being made, there are no inputs
  // to point to.
  if (ovcm::statements.empty() || ovcm::isBeingMade) return;
  if (!hasFailed) {
    say("\n (Inputs have been taken from the Command file\b '{}') ",
        fs::absolute(ovcm::commandFile).string());
    return;
  }
  showLine("");
  showLine("Inputs have been taken from the Command file");
  showLine(ovcm::commandFile.string());
}
