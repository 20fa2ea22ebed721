// The results themselves on the Solution file. In the Header Array layout the parts of the shock stand side
// by side in arrays; in the bare one each has its records.

#include <algorithm>

#include "closure/closure.h"
#include "closure/shocks.h"
#include "registry/rxinc1.h"
#include "results/solution_content.h"
#include "support/debug_switches.h"
#include "support/messages.h"
#include "support/numbers.h"

namespace {

constexpr int descriptionWidth = 77;

/// A result that isn't for the whole shock: which shocks it sums over, and its values.
struct PartArrays {
  // The counts have one entry for each variable, and the component numbers of all variables follow
  // each other in one list.
  Selection::Lists shocks;
  std::vector<float> values;
};

// Picks the retained components out of a full solution, variable by variable. Components count
// from 1 while start is the place of the first one, hence the -1. Parts and the whole shock both
// go through here, so their rows agree.
std::vector<float> retained(const SimulationResults& results, const Solution& solution) {
  std::vector<float> values;
  for (const ResultVariable& variable : results.variables) {
    for (int c = 1; c <= variable.components; ++c) {
      if (!results.retained.has(variable.number, c)) continue;
      values.push_back(solution[variable.start + c - 1]);
    }
  }
  return values;
}

// The part's components are entered anew in a selection over all variables with results. Its
// counts then have the same length for every part, as the COMP array of writeParts needs.
PartArrays arraysOf(const SimulationResults& results, const PartialResult& part) {
  Selection shocks(solutionVariables());
  part.components.forEach([&](int v, int c) { shocks.set(v, c); });
  return {shocks.lists(), retained(results, part.solution)};
}

template <class T>
void append(std::vector<T>& all, const std::vector<T>& more) {
  all.insert(all.end(), more.begin(), more.end());
}

/// Three digits of a header number the parts up to 999, so that larger numbers of them share headers.
void writeParts(har::Writer& file, const SimulationResults& results) {
  const auto& parts = results.parts;
  // The caller makes sure that there is at least one part. Up to 999 parts give (999 - 1) / 999 +
  // 1 = 1 per header, 1000 give 2 and so 500 headers, 1999 give 3. The switch makes it at least 2,
  // so that sharing can be seen with few parts.
  const int number = static_cast<int>(parts.size()),
            together = std::max((number - 1) / 999 + 1, debugs("shared subtotal headers") ? 2 : 1),
            variables = static_cast<int>(results.variables.size()), rows = results.retained.total();
  file.integers("NS1A", "Number of subtotals in all dddS arrays (may be fewer in the last one)", {together});
  file.integers("STLS", "Number of subtotals and total number of cum-retained endog components",
                {number, rows});
  // Five parts with two per header make the groups 1 to 2, 3 to 4 and 5 alone, under 001, 002 and
  // 003. The last group is cut to what is left, so its arrays have fewer columns.
  for (int first = 1, group = 1; first <= number; first += together, ++group) {
    const int last = std::min(first + together - 1, number), columns = last - first + 1;
    std::vector<int> counts, components;
    std::vector<float> values;
    // Parts are numbered from 1 here but indexed from 0. Each adds a full run to the arrays, so
    // one part makes one column; the component lists differ in length and stay a plain row.
    for (int k = first; k <= last; ++k) {
      const PartArrays part = arraysOf(results, parts[k - 1]);
      append(counts, part.shocks.counts);
      append(components, part.shocks.components);
      append(values, part.values);
    }
    const std::string digits = withZeros(group, 3);
    const std::string which = columns == 1 ? filled("for subtotal number {}", first)
                                           : filled("for subtotal numbers {} to {}", first, last);
    file.integers(digits + "C", "COMP arrays " + which, counts, variables, columns);
    file.integers(digits + "L", "LIST arrays " + which, components);
    // The long name is cut to 70 characters: with "subtotal numbers 1000 to 1001" it would come to
    // 73 and loses its last three.
    file.matrix(digits + "S", ("Results " + which + " (cum-retained endog comps only)").substr(0, 70), values,
                rows, columns);
  }
}

// Both headers follow the order of results.parts, the same that numbers the columns of the S
// arrays. The lengths tell a reader where each part's piece of a shared LIST array ends, and are
// left out for a single part.
void describeParts(har::Writer& file, const SimulationResults& results) {
  std::vector<std::string> descriptions;
  std::vector<int> lengths;
  for (const PartialResult& part : results.parts) {
    descriptions.push_back(part.description);
    lengths.push_back(static_cast<int>(part.components.lists().components.size()));
  }
  file.texts("STDS", "Subtotal Descriptions", descriptions, descriptionWidth);
  if (lengths.size() > 1) file.integers("STNL", "Number in LIST arrays for all subtotals", lengths);
}

// Here all parts follow under one header instead of sharing numbered ones: first the number of
// parts and of retained components, then five records or lists for each part. The order is all
// that tells them apart, so a reader depends on it.
void writeBareParts(har::Writer& file, const SimulationResults& results) {
  har::BareWriter records = file.bare("STLS");
  records.record(RecordWriter().integer(std::ssize(results.parts)));
  records.record(RecordWriter().integer(results.retained.total()));
  for (std::size_t k = 0; k < results.parts.size(); ++k) {
    const PartArrays part = arraysOf(results, results.parts[k]);
    records.record(RecordWriter().integer(0).integer(static_cast<std::int64_t>(k) + 1))
        .record(RecordWriter().text(results.parts[k].description, descriptionWidth))
        .list(part.shocks.counts)
        .list(part.shocks.components)
        .list(part.values);
  }
}

/// What a list of levels has for one of the retained components.
enum class Shown { Before, After, Change };

// Gives one value for each retained component, in the order of retained(). Components of variables
// without levels get the filler 1.0E10, so that the list keeps its length.
std::vector<float> retainedLevels(const SimulationResults& results, Shown shown) {
  constexpr float none = 1.0E10F;
  std::vector<float> values;
  std::size_t level = 0;
  for (const ResultVariable& variable : results.variables) {
    const bool hasLevels = rxinc1::vclev(variable.number) != 0;
    for (int c = 1; c <= variable.components; ++c) {
      float value = none;
      if (hasLevels) {
        const float before = results.levels->before[level], after = results.levels->after[level];
        value = shown == Shown::Before ? before : shown == Shown::After ? after : after - before;
        // The stored levels cover all components of a variable, retained or not, so the index must
        // move before the test for retention. Moving it only for retained ones would give later
        // components the levels of others.
        ++level;
      }
      if (results.retained.has(variable.number, c)) values.push_back(value);
    }
  }
  return values;
}

/// All results in a row, and the levels of the retained components.
void writeBareLevels(har::Writer& file, const SimulationResults& results) {
  const Selection::Lists chosen = results.retained.lists();
  har::BareWriter records = file.bare("STLV");
  // The 3 is the number of lists that the loop below writes, one for each value of Shown; a
  // further list must raise it.
  records.record(RecordWriter().integer(3)).record(RecordWriter().integer(results.retained.total()));
  int number = 0;
  for (const auto& [shown, title] :
       {std::pair{Shown::Before, "Original (that is, pre-simulation) levels values"},
        {Shown::After, "Final (that is, post-simulation) levels values"},
        {Shown::Change, "Changes in levels values"}}) {
    records.record(RecordWriter().integer(0).integer(++number))
        .record(RecordWriter().text(title, descriptionWidth))
        .list(chosen.counts)
        .list(chosen.components)
        .list(retainedLevels(results, shown));
  }
}

}  // namespace

// Keeps references to the results and to the creation text, so both must outlive this object.
SolutionContent::SolutionContent(const SimulationResults& simulation, const std::string& creation)
    : results(simulation),
      created(creation),
      model(describeModel(DescribedVariables::Solved, true)),
      exogenous(solutionVariables()),
      endogenous(solutionVariables()),
      shocked(solutionVariables()) {
  // Everything starts as endogenous, and each exogenous component is then moved over. Variables
  // that aren't in closure::exogenous, such as backsolved ones, thus stay endogenous.
  endogenous.setAll();
  closure::exogenous.forEach([this](int v, int c) {
    exogenous.set(v, c);
    endogenous.set(v, c, false);
  });
  for (const Shock& shock : closure::shocks) shocked.set(shock.variable, shock.component);
}

void writeSolutions(har::Writer& file, const SolutionContent& content) {
  const SimulationResults& results = content.results;
  const bool isBare = file.layout() == har::Layout::Bare, hasParts = !results.parts.empty();
  // The parts come before the whole solution in both layouts, while their descriptions follow it
  // in the array layout. In the bare layout each description already stands with its part.
  if (hasParts) isBare ? writeBareParts(file, results) : writeParts(file, results);
  const std::vector<float> values = retained(results, results.whole);
  // A run that only shows its closure writes CUMS as a matrix even in the bare layout.
  if (isBare && !results.onlyClosure) {
    file.bare("CUMS")
        .record(RecordWriter().integer(std::ssize(values)))
        .record(RecordWriter().integer(0).integer(0))
        .list(values);
  } else {
    file.matrix("CUMS", "Cumulative solution (cum-retained endogenous components only)", values);
  }
  if (hasParts && !isBare) describeParts(file, results);
}

void writeLevels(har::Writer& file, const SolutionContent& content) {
  const SimulationResults& results = content.results;
  // Stops before any marker is written when no levels were asked for or no variable has any. The
  // bare levels read results.levels without a test of their own and rely on this one.
  if (!results.levels || results.levels->before.empty()) return;
  std::vector<std::string> available;
  for (const ResultVariable& variable : results.variables) {
    // One letter for each variable with results, in their order. LEVB and LEVA hold no places for
    // an "n", so a reader needs these letters to find where a variable's levels begin.
    available.emplace_back(rxinc1::vclev(variable.number) != 0 ? "y" : "n");
  }
  const bool isBare = file.layout() == har::Layout::Bare;
  if (isBare) {
    file.bare("LV61");
  } else {
    file.integers("LV61", "No data here. Just a marker on the file.", {}, 0, 0);
  }
  file.list("LVOK", "VCLVC1(NUMBVC) - which var [header VARS] have levels results available", available, 1);
  if (isBare) file.bare("LINS").list(results.whole);
  file.list("LEVB", "Pre-sim levels results for all levels variables (cond+backs, inc exog)",
            results.levels->before);
  file.list("LEVA", "Post-sim levels results for all levels variables (cond+backs, inc exog",
            results.levels->after);
  if (isBare) writeBareLevels(file, results);
}
