// Creation information and history of the program's files.

#include "dataio/history.h"

#include <algorithm>

#include "registry/kgbas1.h"
#include "registry/rxinc5.h"
#include "registry/tables.h"
#include "setup/command_file.h"
#include "statements/storage.h"
#include "support/clock.h"
#include "support/constants.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

// Puts together what a file says of its own origin: program, release, time, Command file and, for
// some kinds, the method of solution. A file of results starts with beginFile, which runs wrcref
// and then adds the lines of kgwhs; the other functions write further headers. The content comes
// from shared state such as settings, setup::options, ovcm and kgbas1, which must be filled
// beforehand. The bare layout packs the creation data into one record and has no history.
constexpr std::size_t lineLength = 60, creationLength = 70;

std::string_view nameOf(FileKind kind) {
  switch (kind) {
    case FileKind::UpdatedData:
      return "updated data";
    case FileKind::Equations:
      return "Equations";
    case FileKind::Results:
      return "Solution";
    case FileKind::CoefficientValues:
      return "SLC";
    case FileKind::OtherValues:
      return "CVL";
  }
  return {};
}

/// A 3,5-step simulation using ...
std::string methodLine(const SimulationMethod& simulation) {
  // Newton's method corrects the steps of Euler's, and Johansen's is one of them.
  const bool isNewtons = setup::options.newton.on && !setup::options.newton.corrections;
  // The steps must be exactly {1}: Euler's method with {2} or {1,3} gets the general sentence
  // below.
  if (!isNewtons && simulation.method == Method::Euler && simulation.steps == std::vector{1})
    return "Simulation used Johansen's method.";
  std::string steps;
  for (int n : simulation.steps) steps += (steps.empty() ? "" : ",") + std::to_string(n);
  return filled("A {}-step simulation using {}.", steps,
                isNewtons ? "Newton's method" : nameOf(simulation.method).phrase);
}

/// The lines of the history of a file.
std::vector<std::string> kgwhs(FileKind kind, const SimulationMethod& simulation) {
  std::vector<std::string> lines{filled("This {} file was created", nameOf(kind)),
                                 " " + ovtdc() + " by the program",
                                 "  " + std::string(withoutTrailingBlanks(settings.signature)) + "."};
  // The other kinds get no such line, so their simulation argument has no effect on the text.
  if (kind == FileKind::UpdatedData || kind == FileKind::Results) lines.push_back(methodLine(simulation));
  const std::string commandFile = ovcm::commandFile.string();
  // The words and quotes around the name take 19 characters, so a name of 41 just fills
  // lineLength. Longer ones go below a heading in pieces: a path of 130 characters gives lines of
  // 60, 60 and 10.
  if (!commandFile.empty() && commandFile.size() <= 41) {
    lines.push_back("Command file was \"" + commandFile + "\"");
  } else if (!commandFile.empty()) {
    lines.emplace_back("Command file was:");
    for (std::size_t at = 0; at < commandFile.size(); at += lineLength)
      lines.push_back(commandFile.substr(at, lineLength));
  }
  // A long signature can push its line past 60, the width that beginFile gives the header. What
  // lies beyond is dropped, the closing full stop included.
  for (std::string& line : lines) line = line.substr(0, lineLength);
  return lines;
}

}  // namespace

har::Layout resultLayout() {
  if (!debugs("bare layout")) return har::Layout::HeaderArray;
  // Sets up to number 999 aren't looked at. From 1000 on, a set stops the run if its elements have
  // names.
  for (int s = 1000; s <= rxinc5::numst(); ++s) {
    if (!rxinc5::hasNames(s)) continue;
    say("Unable to write header Eddd for set {}", s);
    fail("E - too many sets");
  }
  return har::Layout::Bare;
}

void wrcref(har::Writer& out) {
  const std::string program = settings.signature.substr(0, creationLength), release(constants::release);
  if (out.layout() == har::Layout::Bare) {
    RecordWriter record;
    // The record has no labels inside, so program, release and time are told apart by their order
    // and the fixed width of 70.
    for (const std::string& text : {program, release, ovtdc()}) record.text(text, creationLength);
    out.bare("CREI").record(record);
    return;
  }
  constexpr std::string_view longName = "CREATION INFORMATION";
  out.texts("XXCR", longName, {program, release}, creationLength);
  out.texts("XXCD", longName, {ovtdc()}, creationLength);
  out.texts("XXCP", "Compiler used to build the program which created this file", {"GF64"}, 6);
}

void wrcref(const TextOutput& out) {
  for (const std::string& line :
       {std::string(), " ! This file was created " + ovtdc() + " by the program", " !  " + settings.signature,
        std::string(" ! which accesses some of the routines in the Orvane software release"),
        " !  " + std::string(constants::release), std::string()}) {
    out.line(line);
  }
}

bool isUsersOwn(const std::filesystem::path& name) {
  const std::string start = startOf(name);
  // An empty start gives false. Otherwise the release text decides: both forms of wrcref write
  // constants::release, and without it there the program wouldn't know its own files again.
  return !start.empty() && start.find(constants::release) == std::string::npos;
}

void ovflwt(har::Writer& out) {
  out.texts("XXWT", "How this file is written - ha or 4b", {out.layout() == har::Layout::Bare ? "4b" : "ha"},
            2);
}

void writeLayout(har::Writer& out) {
  // beginFile puts four headers on a Header Array file, so right after it XXWT is the fifth and
  // still among the first six.
  ovflwt(out);
  out.integers("XXNB", "How many blanks before each non-header record on this file", {4});
}

void writeProgram(har::Writer& out, std::string_view file) {
  out.texts("XXPG", filled("Program which created this {} file", file), {"KGPROG"}, 6);
  out.integers("XXPR", "Program and Orvane Release version integers", {settings.version, axt::release});
  out.integers("XXVN", filled("{} file Version number", file), {1});
}

/// The lines of the Command file; the bare layout has a record for each.
static void writeCommandFileLines(har::Writer& out) {
  if (out.layout() == har::Layout::HeaderArray)
    return out.texts("CMDF", "Lines of the Command file", ovcm::lines);
  constexpr std::size_t mostOfLine = 256;
  // Starting from 1 keeps the record width positive when all lines are empty. With lines of 10,
  // 300 and 0 characters, longest becomes 300 and is then held to 256; the first record says 3 and
  // 256, and three records of that width follow.
  std::size_t longest = 1;
  for (const std::string& line : ovcm::lines) longest = std::max(longest, line.size());
  longest = std::min(longest, mostOfLine);
  har::BareWriter records = out.bare("CMDF");
  records.record(RecordWriter().integer(std::ssize(ovcm::lines)).integer(static_cast<std::int64_t>(longest)));
  for (const std::string& line : ovcm::lines) records.record(RecordWriter().text(line, longest));
}

// The names are written in any case, even when empty. withLines adds KMDF if there are KMD lines,
// and CMDF if a Command file is named.
void writeSources(har::Writer& out, bool withLines) {
  if (withLines && !kgbas1::kmdlines.empty()) out.texts("KMDF", kgbas1::kmdlinesLongName, kgbas1::kmdlines);
  out.texts("XXTT", "when Kelmar created MIN,AXT/RXT files", {std::string(model().creation)}, 40);
  out.texts("TSFN", "", {kgbas1::kmdfilename, kgbas1::kelmarstifilename}, 256);
  if (withLines && !ovcm::commandFile.empty()) writeCommandFileLines(out);
  out.texts("CMFN", "Name of the Command file", {ovcm::commandFile.string()}, 256);
}

void beginFile(har::Writer& out, FileKind kind, const SimulationMethod& simulation) {
  wrcref(out);
  if (out.layout() == har::Layout::Bare) return;
  out.texts("XXHS", "HISTORY OF THIS HEADER ARRAY FILE", kgwhs(kind, simulation), lineLength);
}

void beginFile(const TextOutput& out, FileKind kind, const SimulationMethod& simulation) {
  wrcref(out);
  out.line("");
  // The prefix comes after kgwhs has cut its lines, so they may reach 63 characters here.
  for (const std::string& line : kgwhs(kind, simulation)) out.line(" ! " + line);
  out.line("");
}
