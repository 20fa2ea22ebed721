// One table holds the headers of the Solution file, in their order, and what fills each, for both layouts.
// Readers find a header by its name; what tells how the file is written must be among the first six.

#include <algorithm>
#include <fstream>
#include <variant>

#include "closure/closure.h"
#include "closure/shocks.h"
#include "dataio/model_identity.h"
#include "multistep/accuracy.h"
#include "registry/letter_column.h"
#include "registry/model_description.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "results/solution_content.h"
#include "setup/options.h"
#include "solve/lu_file.h"
#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/report_file.h"
#include "support/run_position.h"
#include "support/settings.h"
#include "support/system.h"

namespace {

using Texts = std::vector<std::string>;
using Integers = std::vector<int>;
using Reals = std::vector<float>;
using Content = SolutionContent;

using Block = void (*)(har::Writer& file, const Content& content);  ///< several headers at once

// The type of the function decides how a row is written. For texts and integers writeRow() writes
// the header with the values returned; a Block writes its own headers, so there the name only
// marks the place and the long name stays empty.
struct Row {
  std::string_view header, longName;
  std::variant<Texts (*)(const Content&), Integers (*)(const Content&), Block> values;
  int width = 0;        ///< of texts; 0 as long as the longest
  bool isList = false;  ///< in the bare layout; the others are arrays in both
};

/// A long text in pieces.
Texts pieces(std::string_view text, std::size_t length = 128) {
  Texts result;
  // The loop runs at least once, so an empty text still gives one empty piece and its header a
  // line. A text of 300 characters gives pieces of 128, 128 and 44; one of 256 gives two, with no
  // empty one behind.
  do {
    result.emplace_back(text.substr(0, length));
    // remove_prefix() mustn't take more than there is, which the last piece would otherwise do.
    text.remove_prefix(std::min(length, text.size()));
  } while (!text.empty());
  return result;
}

/// What the program was started with, each argument behind a blank.
std::string ovcml() {
  constexpr std::size_t longest = 1024;
  std::ifstream file("/proc/self/cmdline");
  std::string line = " ", argument;
  // The arguments in this file each end with a zero byte. The first read takes the program's own
  // name and drops it, and the loop starts with the argument after it. If the file can't be
  // opened, the line stays a single blank.
  for (std::getline(file, argument, '\0'); std::getline(file, argument, '\0');) {
    argument = withoutTrailingBlanks(argument);
    const bool hasBlank = argument.find(' ') != std::string::npos;
    // The arguments a and "b c" give two blanks, a, a blank and then "b c" in quotes: the line
    // begins with a blank and each argument brings its own. Trailing blanks are gone by now, so
    // they don't cause quotes.
    line += hasBlank ? " \"" + argument + '"' : ' ' + argument;
  }
  return line.substr(0, longest);
}

/// Where the components of each variable begin in a list of those chosen, from 1; 0 for variables without
/// any.
Integers startsOf(const Selection& chosen) {
  // Counts of 2, 0 and 3 give the starts 1, 0 and 3. The 0 can't be mistaken for a place, since
  // places begin at 1.
  Integers starts;
  int next = 1;
  for (const int count : chosen.lists().counts) {
    starts.push_back(count > 0 ? next : 0);
    next += count;
  }
  return starts;
}

/// Where the sets of each variable's arguments begin in the list of all, from 1.
Integers argumentStarts(const Content&) {
  // std::exchange returns the old start while it stores the next. Variables with 2, 0 and 1
  // arguments give 1, 3 and 3: unlike in startsOf(), one without arguments gets the place of the
  // next and not 0, so VCNI is needed to tell them apart.
  Integers starts;
  int next = 1;
  for (const int arguments : lengthsOf(rxinc1::vcstn))
    starts.push_back(std::exchange(next, next + arguments));
  return starts;
}

/// In the bare layout their values stand with the components.
void writeShocks(har::Writer& file, const Content& content) {
  // The values are in the order of closure::shocks and the components in that of the selection.
  // Both orders must agree, since a reader such as shocksOf() in the closure analysis pairs them
  // by position.
  Reals values;
  for (const Shock& shock : closure::shocks) values.push_back(shock.value);
  if (file.layout() == har::Layout::Bare) {
    const Selection::Lists lists = content.shocked.lists();
    file.bare("SHCK").list(lists.counts).list(lists.components).list(values);
    return;
  }
  wrptr(file, "SHCK", "Shocked components (condensed+backsolved)", content.shocked);
  // These places count within SHOC, whose values aren't split by variable. A variable without a
  // shock has 0.
  file.integers("PSHK", "Start pos of shocks for vars [header VARS] in shocks [header SHOC]",
                startsOf(content.shocked));
  file.matrix("SHOC", "Shock values (nonzero ones only)", values);
}

/// Whether there are results for parts of the shock, and for single columns.
void tellWhichResults(har::Writer& file, const Content& content) {
  // Without parts the two letters are "y" and "n", with parts "b" and "n". The bare layout has
  // them in one record of two characters, the other as two texts of one character each.
  const std::string cumulative = content.results.parts.empty() ? "y" : "b", individual = "n";
  if (file.layout() == har::Layout::Bare) {
    file.bare("CINA").record(RecordWriter().text(cumulative + individual, 2));
    return;
  }
  file.texts("CINA", "Cumulative answer (b=cum+subtotals, y=cum only) and Indiv col answer",
             {cumulative, individual}, 1);
}

void writeSummaries(har::Writer& file, const Content&) {
  // A summary without lines gets no header at all, so a reader must expect either to be absent.
  for (const auto& [header, summary] : {std::pair{"ACSV", &ovaccsum::variables}, {"ACSD", &ovaccsum::data}}) {
    if (!summary->lines.empty()) file.texts(header, summary->title, summary->lines);
  }
}

/// On request the results in one row, exogenous components included.
void writeLinearSolution(har::Writer& file, const Content& content) {
  // The switch alone isn't enough: the run must also have levels and a method with exactly three
  // step numbers.
  const bool isWanted = debugs("whole results under LINA") && content.results.levels &&
                        content.results.method.steps.size() == 3;
  if (isWanted)
    file.matrix("LINA", "Linear solution accumulated (including shocked components)", content.results.whole);
}

void writeAlterations(har::Writer& file, const Content& content) {
  const Alterations& altered = content.results.alterations;
  // The equations decide for both headers: without any, the variables aren't written either.
  if (altered.equations.empty()) return;
  file.texts("STSE", "Altered equations", altered.equations, 128);
  file.texts("STSV", "Altered variables", altered.variables, 128);
}

void markClosure(har::Writer& file, const Content& content) {
  if (content.results.onlyClosure) file.texts("ANCL", "This is an analyse-closure Solution file", {"y"}, 1);
}

/// Writes one part of the model's description.
template <Part part>
void describe(har::Writer& file, const Content& content) {
  // Being a template, this gives a separate plain function for each part, which is what a Row can
  // hold; a lambda that captured the part couldn't be stored there.
  write(file, content.model, part);
}

using C = const Content&;

// The order of the rows is the order on the file. None of the lambdas captures anything, so each
// turns into the one function type that fits its result. Some rows stand for several headers: SHCK
// also brings PSHK and SHOC, CUMS the parts and their descriptions, and LEVB everything that
// writeLevels() writes, LV61 first.
const Row rows[] = {
    {"XXTD", "when SL4 and SLC files created", [](C c) { return Texts{c.created}; }, 40},
    {"XXWT", "", [](har::Writer& file, C) { writeLayout(file); }},
    {"XXPG", "", [](har::Writer& file, C) { writeProgram(file, "Solution"); }},
    {"PGNM", "Full path name of program which wrote this file",
     [](C) { return pieces(programPath().string()); }, 128},
    {"WDIR", "Working directory when this file was written",
     [](C) { return pieces(std::filesystem::current_path().string()); }, 128},
    {"CMDL", "Command line when this file was written", [](C) { return pieces(ovcml()); }, 128},
    {"CMDF", "", [](har::Writer& file, C) { writeSources(file, true); }},

    {"VCNM", "VCNAM(NUMVC) - names of all the variables", [](C) { return rxinc1::vcnam.all(); }, 15},
    {"VCNI", "VCNIND(NUMVC) - how many arguments each variable has",
     [](C) { return lengthsOf(rxinc1::vcstn); }},
    {"VCSP", "VCSTNP(NUMVC) - pointers into VCSTN array for each variable", argumentStarts},
    {"VCSN", "VCSTN(NVCSTN) - set numbers arguments range over var1,var2 etc",
     [](C) { return joined(rxinc1::vcstn); }},
    {"VCS0", "VCSTAT(NUMVC) - c=condensed b=backsolved o=omitted s=subbed out",
     [](C) { return codesOf(rxinc1::vcstat); }, 1},
    {"VCT0", "VCTP(NUMVC) p=%-change, c=change", [](C) { return codesOf(rxinc1::vctp); }, 1},
    {"VCL0", "VCLB(NUMVC) - Labelling information for variables", [](C) { return rxinc1::vclb.all(); }, 80},
    {"MODL", "", [](har::Writer& file, C) { wmodel(file, modelIdentity); }},
    {"VDSC", "Verbal description of this simulation", [](C c) { return c.results.description; }, 79, true},

    {"VARS", "", describe<Part::Variables>},
    {"OREX", "",
     [](har::Writer& file, C c) {
       wrptr(file, "OREX", "Exogenous components (condensed+backsolved)", c.exogenous);
     }},
    {"ORND", "",
     [](har::Writer& file, C c) {
       wrptr(file, "ORND", "Endogenous components (condensed+backsolved)", c.endogenous);
     }},
    {"UVAL", "", [](har::Writer& file, C c) { writeThreshold(file, c.results.pivotThreshold); }},
    {"SHCK", "", writeShocks},
    {"CINA", "", tellWhichResults},
    {"CMND", "",
     [](har::Writer& file, C c) {
       wrptr(file, "CMND", "Cumulatively-retained endogenous components (condensed+backsolved)",
             c.results.retained);
     }},
    {"PCUM", "Start pos of results for vars [header VARS] in cum've or subtot sols",
     [](C c) { return startsOf(c.results.retained); }},

    {"STNM", "", describe<Part::Sets>},
    {"SIST", "STIST - intertemporal set start positions", [](C) { return rxinc5::stist.all(); }},
    {"STIM", "STISTM - intertemporal set element stems", [](C) { return rxinc5::stistm.all(); }, 6},
    {"STEL", "", describe<Part::Elements>},
    {"SSMP", "", describe<Part::Subsets>},
    {"VCAR", "", describe<Part::Arguments>},
    {"VCST", "", describe<Part::Status>},
    {"ANCL", "", markClosure},
    {"VCLE", "", [](har::Writer& file, C) { writeLevelsLinks(file, false); }},

    {"CUMS", "", writeSolutions},
    {"VCTP", "BVCTP(NUMBVC) p=%-change, c=change [condensed+backsolved var only]",
     [](C) { return codesOf(rxinc1::bvctp); }, 1, true},
    {"ACSV", "", writeSummaries},
    {"LINA", "", writeLinearSolution},
    {"LEVB", "", writeLevels},
    {"STSE", "", writeAlterations},
};

// The numbers 0 and 1 are the places of the alternatives in Row::values, so a change of their
// order there must be made here too. Width and isList matter for texts alone; integers are written
// as an array in both layouts.
void writeRow(har::Writer& file, const Row& row, const Content& content) {
  if (const auto* texts = std::get_if<0>(&row.values)) {
    const Texts values = (*texts)(content);
    return row.isList ? file.list(row.header, row.longName, values, row.width)
                      : file.texts(row.header, row.longName, values, row.width);
  }
  if (const auto* integers = std::get_if<1>(&row.values))
    return file.integers(row.header, row.longName, (*integers)(content));
  std::get<Block>(row.values)(file, content);
}

/// What the file holds, for the program that started this one.
void reportContent(const SimulationResults& results) {
  // Levels count as present only if some variable has them, the same test by which writeLevels()
  // decides whether to write. The two must stay alike, or the report would promise headers that
  // aren't there.
  const auto yesOrNo = [](bool yes) { return yes ? "yes" : "no"; };
  report("Cumulative solutions", "yes");
  report("Individual solutions", "no");
  report("Subtotal solutions", yesOrNo(!results.parts.empty()));
  report("Levels solutions", yesOrNo(results.levels && !results.levels->before.empty()));
  report("Levels STLV", "yes");
  const std::vector<int>& steps = results.method.steps;
  // The number of entries is the number of solutions, and each entry is the steps of one. Steps of
  // 2, 4 and 6 give a count of 3 and then "Solution steps 1" with 2, up to "Solution steps 3" with
  // 6.
  report("Number multistep solutions", std::to_string(steps.size()));
  for (std::size_t k = 0; k < steps.size(); ++k)
    report(filled("Solution steps {}", k + 1), std::to_string(steps[k]));
  report("Number subintervals", std::to_string(kgpf1.subintervals));
  report("Solution method", std::string(nameOf(results.method.method).onFiles));
  report("Automatic accuracy", yesOrNo(setup::options.automatic.on));
  report("Number complementarities", std::to_string(rxcomp::numcp()));
}

}  // namespace

// The writer is made here, before there are results, and the first write() uses it. The creation
// text is also fixed here, so XXTD says the same however often the file is written.
SolutionFile::SolutionFile(const std::filesystem::path& name)
    : name_(name), file_(har::Writer(name, resultLayout())), created_(ovtdc()) {}

// Can be called repeatedly, and each call writes the whole file from its first header. The writer
// is closed and dropped at the end, so its absence marks a later call: that one makes a new writer
// for the same name and reports nothing.
void SolutionFile::write(const SimulationResults& results) {
  Routine here{"KGCMST"};
  const har::Unnoticed quietly;
  const bool isFirst = file_.has_value();
  if (!isFirst) file_.emplace(name_, resultLayout());
  beginFile(*file_, FileKind::Results, results.method);
  // The content refers to the results and to created_ and lives only for this call. It is built
  // from the closure and the shocks as they are now, so these must be in their final state.
  const Content content(results, created_);
  for (const Row& row : rows) writeRow(*file_, row, content);
  file_->close();
  file_.reset();
  if (!isFirst) return;
  report("Solution file", std::filesystem::absolute(name_).string());
  reportContent(results);
  // With a closure alone the results are no solution, so the messages that name one are left out,
  // though the report above is still made.
  if (results.onlyClosure) return;
  for (std::size_t k = 1; k <= results.parts.size(); ++k) say("\n Subtotal {} written to Solution file.", k);
  say("\n (Final solution written to Solution file.)");
}

// The entry at 0 isn't taken: the first subtotal belongs to results[1], the second to results[2].
// There must be one more result than there are subtotals, as nothing checks the index here.
std::vector<PartialResult> subtotalResults(const std::vector<Subtotal>& subtotals,
                                           const SolutionParts& results) {
  std::vector<PartialResult> parts;
  for (std::size_t s = 0; s < subtotals.size(); ++s) {
    parts.push_back({subtotals[s].description, subtotals[s].components, results[s + 1]});
  }
  return parts;
}

// Puts the result of one calculation in the form of a part, so that it is written just as a
// subtotal is. Its components are those of all shocks at the time of the call, since it sums over
// the whole shock.
PartialResult calculationResult(int steps, const Solution& result) {
  return {filled("Results from the {}-step solution", steps), closure::shocks.components(), result};
}
