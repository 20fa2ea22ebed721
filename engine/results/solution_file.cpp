// One table holds the headers of the Solution file, in their order, and what fills each. Readers find a
// header by its name; what tells how the file is written must be among the first six.

#include "results/solution_file.h"

#include <algorithm>
#include <fstream>
#include <variant>

#include "closure/closure.h"
#include "closure/shocks.h"
#include "dataio/model_identity.h"
#include "multistep/accuracy.h"
#include "registry/model_description.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "setup/options.h"
#include "support/clock.h"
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

/// All that the headers are filled from.
struct Content {
  explicit Content(const SimulationResults& simulation, const std::string& creation)
      : results(simulation),
        created(creation),
        model(describeModel(DescribedVariables::Solved, true)),
        exogenous(solutionVariables()),
        endogenous(solutionVariables()),
        shocked(solutionVariables()) {
    for (const int v : endogenous.variables()) endogenous.setAll(v);
    closure::exogenous.forEach([this](int v, int c) {
      exogenous.set(v, c);
      endogenous.set(v, c, false);
    });
    for (const Shock& shock : closure::shocks) shocked.set(shock.variable, shock.component);
  }

  const SimulationResults& results;
  const std::string& created;
  ModelDescription model;
  Selection exogenous, endogenous, shocked;  ///< of all variables with results
};

using Block = void (*)(har::Writer& file, const Content& content);  ///< several headers at once

struct Row {
  std::string_view header, longName;
  std::variant<Texts (*)(const Content&), Integers (*)(const Content&), Reals (*)(const Content&), Block>
      values;
  int width = 0;  ///< of texts; 0 as long as the longest
};

template <class T>
Texts letters(const Store<T>& store) {
  Texts texts;
  for (const char letter : store) texts.emplace_back(1, letter);
  return texts;
}

/// A long text in pieces.
Texts pieces(std::string_view text, std::size_t length = 128) {
  Texts result;
  do {
    result.emplace_back(text.substr(0, length));
    text.remove_prefix(std::min(length, text.size()));
  } while (!text.empty());
  return result;
}

std::string commandLine() {
  std::ifstream file("/proc/self/cmdline");
  std::string line(std::istreambuf_iterator<char>(file), {});
  std::ranges::replace(line, '\0', ' ');
  return std::string(withoutTrailingBlanks(line));
}

int longest(const Texts& texts) {
  std::size_t length = 1;
  for (const std::string& text : texts) length = std::max(length, text.size());
  return static_cast<int>(length);
}

/// Where the components of each variable begin in a list of those chosen, from 1; 0 for variables without
/// any.
Integers startsOf(const Selection& chosen) {
  Integers starts;
  int next = 1;
  for (const int count : chosen.lists().counts) {
    starts.push_back(count > 0 ? next : 0);
    next += count;
  }
  return starts;
}

Reals shockValues(const Content&) {
  Reals values;
  for (const Shock& shock : closure::shocks) values.push_back(shock.value);
  return values;
}

/// The results of the retained components.
void addRetained(const SimulationResults& results, const Solution& solution, Reals& values) {
  for (const ResultVariable& variable : results.variables) {
    for (int c = 1; c <= variable.components; ++c) {
      if (!results.retained.has(variable.number, c)) continue;
      values.push_back(solution[static_cast<std::size_t>(variable.start + c - 1)]);
    }
  }
}

/// Subtotals and results of single calculations. The three digits of a header number them up to 999, so that
/// larger numbers of them share headers.
void writeParts(har::Writer& file, const Content& content) {
  const auto& parts = content.results.parts;
  if (parts.empty()) return;
  const int number = static_cast<int>(parts.size()), together = (number - 1) / 999 + 1,
            variables = static_cast<int>(content.results.variables.size()),
            retained = content.results.retained.total();
  file.integers("NS1A", "Number of subtotals in all dddS arrays (may be fewer in the last one)", {together});
  file.integers("STLS", "Number of subtotals and total number of cum-retained endog components",
                {number, retained});
  for (int first = 1, group = 1; first <= number; first += together, ++group) {
    const int last = std::min(first + together - 1, number), columns = last - first + 1;
    Integers counts, components;
    Reals values;
    for (int k = first; k <= last; ++k) {
      const PartialResult& part = parts[static_cast<std::size_t>(k - 1)];
      Selection chosen(solutionVariables());
      part.components.forEach([&](int v, int c) { chosen.set(v, c); });
      const Selection::Lists lists = chosen.lists();
      counts.insert(counts.end(), lists.counts.begin(), lists.counts.end());
      components.insert(components.end(), lists.components.begin(), lists.components.end());
      addRetained(content.results, part.solution, values);
      say("\n Subtotal {} written to Solution file.", k);
    }
    const std::string digits = std::to_string(1000 + group).substr(1);
    const std::string which = columns == 1 ? filled("for subtotal number {}", first)
                                           : filled("for subtotal numbers {} to {}", first, last);
    file.integers(digits + "C", "COMP arrays " + which, counts, variables, columns);
    file.integers(digits + "L", "LIST arrays " + which, components);
    file.matrix(digits + "S", ("Results " + which + " (cum-retained endog comps only)").substr(0, 70), values,
                retained, columns);
  }
}

void describeParts(har::Writer& file, const Content& content) {
  Texts descriptions;
  Integers lengths;
  for (const PartialResult& part : content.results.parts) {
    descriptions.push_back(part.description);
    lengths.push_back(static_cast<int>(part.components.lists().components.size()));
  }
  if (!descriptions.empty()) file.texts("STDS", "Subtotal Descriptions", descriptions, 77);
  if (lengths.size() > 1) file.integers("STNL", "Number in LIST arrays for all subtotals", lengths);
}

void writeSummaries(har::Writer& file, const Content&) {
  for (const auto& [header, summary] : {std::pair{"ACSV", &ovaccsum::variables}, {"ACSD", &ovaccsum::data}}) {
    if (!summary->lines.empty()) file.texts(header, summary->title, summary->lines, longest(summary->lines));
  }
}

void writeLevels(har::Writer& file, const Content& content) {
  const Levels* const levels = content.results.levels;
  if (!levels || levels->before.empty()) return;
  Texts available;
  for (const ResultVariable& variable : content.results.variables) {
    available.emplace_back(rxinc1::vclev(variable.number) != 0 ? "y" : "n");
  }
  file.integers("LV61", "No data here. Just a marker on the file.", {}, 0, 0);
  file.texts("LVOK", "VCLVC1(NUMBVC) - which var [header VARS] have levels results available", available, 1);
  file.matrix("LEVB", "Pre-sim levels results for all levels variables (cond+backs, inc exog)",
              levels->before);
  file.matrix("LEVA", "Post-sim levels results for all levels variables (cond+backs, inc exog",
              levels->after);
}

void writeAlterations(har::Writer& file, const Content& content) {
  const Alterations& altered = content.results.alterations;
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
  write(file, content.model, part);
}

using C = const Content&;

const Row rows[] = {
    {"XXTD", "when SL4 and SLC files created", [](C c) { return Texts{c.created}; }, 40},
    {"XXWT", "", [](har::Writer& file, C) { writeLayout(file); }},
    {"XXPG", "", [](har::Writer& file, C) { writeProgram(file, "Solution"); }},
    {"PGNM", "Full path name of program which wrote this file",
     [](C) { return pieces(programPath().string()); }, 128},
    {"WDIR", "Working directory when this file was written",
     [](C) { return pieces(std::filesystem::current_path().string()); }, 128},
    {"CMDL", "Command line when this file was written", [](C) { return pieces(commandLine()); }, 128},
    {"CMFN", "", [](har::Writer& file, C) { writeSources(file); }},
    {"CMDF", "", [](har::Writer& file, C) { writeCommandFileLines(file); }},

    {"VCNM", "VCNAM(NUMVC) - names of all the variables", [](C) { return rxinc1::vcnam.all(); }, 15},
    {"VCNI", "VCNIND(NUMVC) - how many arguments each variable has", [](C) { return rxinc1::vcnind.all(); }},
    {"VCSP", "VCSTNP(NUMVC) - pointers into VCSTN array for each variable",
     [](C) { return rxinc1::vcstnp.all(); }},
    {"VCSN", "VCSTN(NVCSTN) - set numbers arguments range over var1,var2 etc",
     [](C) { return rxinc1::vcstn.all(); }},
    {"VCS0", "VCSTAT(NUMVC) - c=condensed b=backsolved o=omitted s=subbed out",
     [](C) { return letters(rxinc1::vcstat); }, 1},
    {"VCT0", "VCTP(NUMVC) p=%-change, c=change", [](C) { return letters(rxinc1::vctp); }, 1},
    {"VCL0", "VCLB(NUMVC) - Labelling information for variables", [](C) { return rxinc1::vclb.all(); }, 80},
    {"MODL", modelIdentityLongName, [](C) { return modelIdentity(); }, 60},
    {"VDSC", "Verbal description of this simulation", [](C c) { return c.results.description; }, 79},

    {"VARS", "", describe<Part::Variables>},
    {"OREX", "",
     [](har::Writer& file, C c) {
       wrptr(file, "OREX", "Exogenous components (condensed+backsolved)", c.exogenous);
       wrptr(file, "ORND", "Endogenous components (condensed+backsolved)", c.endogenous);
     }},
    {"UVAL", "Value of Harwell U parameter", [](C c) { return Reals{c.results.pivotThreshold}; }},
    {"SHCK", "",
     [](har::Writer& file, C c) {
       wrptr(file, "SHCK", "Shocked components (condensed+backsolved)", c.shocked);
     }},
    {"PSHK", "Start pos of shocks for vars [header VARS] in shocks [header SHOC]",
     [](C c) { return startsOf(c.shocked); }},
    {"SHOC", "Shock values (nonzero ones only)", shockValues},
    {"CINA", "Cumulative answer (b=cum+subtotals, y=cum only) and Indiv col answer",
     [](C c) {
       return Texts{c.results.parts.empty() ? "y" : "b", "n"};
     },
     1},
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
    {"VCLE", "", [](har::Writer& file, C) { writeLevelsLinks(file, false); }},

    {"NS1A", "", writeParts},
    {"CUMS", "Cumulative solution (cum-retained endogenous components only)",
     [](C c) {
       Reals values;
       addRetained(c.results, c.results.whole, values);
       return values;
     }},
    {"STDS", "", describeParts},
    {"VCTP", "BVCTP(NUMBVC) p=%-change, c=change [condensed+backsolved var only]",
     [](C) { return letters(rxinc1::bvctp); }, 1},
    {"ACSV", "", writeSummaries},
    {"LEVB", "", writeLevels},
    {"STSE", "", writeAlterations},
    {"ANCL", "", markClosure},
};

/// What the file holds, for the program that started this one.
void reportContent(const SimulationResults& results) {
  const auto yesOrNo = [](bool yes) { return yes ? "yes" : "no"; };
  report("Cumulative solutions", "yes");
  report("Individual solutions", "no");
  report("Subtotal solutions", yesOrNo(!results.parts.empty()));
  report("Levels solutions", yesOrNo(results.levels != nullptr));
  report("Levels STLV", "yes");
  const std::vector<int>& steps = results.method.steps;
  report("Number multistep solutions", std::to_string(steps.size()));
  for (std::size_t k = 0; k < steps.size(); ++k)
    report(filled("Solution steps {}", k + 1), std::to_string(steps[k]));
  report("Number subintervals", std::to_string(kgpf1.subintervals));
  report("Solution method", std::string(nameOf(results.method.method).onFiles));
  report("Automatic accuracy", yesOrNo(setup::options.automatic.on));
}

}  // namespace

SolutionFile::SolutionFile(const std::filesystem::path& name) : file_(name), created_(ovtdc()) {}

void SolutionFile::write(const SimulationResults& results) {
  Routine here{"KGCMST"};
  const har::Unnoticed quietly;
  beginFile(file_, FileKind::Results, results.method);
  const Content content(results, created_);
  for (const Row& row : rows) {
    if (const auto* texts = std::get_if<0>(&row.values)) {
      const Texts values = (*texts)(content);
      file_.texts(row.header, row.longName, values, row.width > 0 ? row.width : longest(values));
    } else if (const auto* integers = std::get_if<1>(&row.values)) {
      file_.integers(row.header, row.longName, (*integers)(content));
    } else if (const auto* reals = std::get_if<2>(&row.values)) {
      file_.matrix(row.header, row.longName, (*reals)(content));
    } else {
      std::get<Block>(row.values)(file_, content);
    }
  }
  file_.close();
  reportContent(results);
  say("\n (Final solution written to Solution file.)");
}

std::vector<PartialResult> subtotalResults(const std::vector<Subtotal>& subtotals,
                                           const SolutionParts& results) {
  std::vector<PartialResult> parts;
  for (std::size_t s = 0; s < subtotals.size(); ++s) {
    parts.push_back({subtotals[s].description, subtotals[s].components, results[s + 1]});
  }
  return parts;
}

PartialResult calculationResult(int steps, const Solution& result) {
  return {filled("Results from the {}-step solution", steps), closure::shocked, result};
}
