// One table of headers writes the description of a model and reads it back.

#include "registry/model_description.h"

#include <algorithm>
#include <optional>
#include <variant>

#include "registry/components.h"
#include "registry/elements.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

using Description = ModelDescription;

/// Where a column stands in the bare layout.
enum class Place {
  OwnName,     ///< a list behind its own name
  NameBefore,  ///< a list behind that of the column before it
  Array        ///< as in the other layout
};

// Ties a header to the member of ModelDescription that it carries. write and readModelDescription
// walk through the same columns, so what is written under a header is read back into the same
// member.
struct Column {
  Part part;
  std::string_view header;
  std::variant<Description::Texts Description::*, Description::Numbers Description::*> values;
  int width;  ///< of texts
  std::string_view longName;
  Place place = Place::OwnName;
  // The long name then gets whichVariables at its end, as in "Names of the variables (condensed
  // only)".
  bool tellsWhichVariables = false;
};

// The order is part of the bare layout. A column with NameBefore goes on with the list that the
// last OwnName column has opened, as SSBS, SSIO and SSMS do behind SSLS. It must follow that
// column and share its part, because write passes over other parts and would have no list open.
const Column columns[] = {
    {Part::Sets, "STNM", &Description::setNames, 12, "STNAM(NUMST) - names of the sets"},
    {Part::Sets, "SSZ", &Description::setSizes, 0, "SSZ(NUMST) - sizes of the sets"},
    {Part::Sets, "STLB", &Description::setLabels, 80, "STLB(NUMST) - labelling information for the sets"},
    {Part::Elements, "ELST", &Description::elementStatus, 1,
     "STELST(NUMST) - whether sets have known elements (k means known)"},
    {Part::Elements, "STEL", &Description::elements, 12, "STEL array", Place::Array},
    {Part::Elements, "ELAD", &Description::elementStarts, 0, "ELAD array", Place::Array},
    {Part::Subsets, "STTP", &Description::setTypes, 1,
     "STTP(NUMST) - set types (n=nonintertemporal, i=intertemporal)"},
    {Part::Subsets, "SSLS", &Description::smallSets, 0, "SSLTSN(NUMSS) - Subsets. Small set numbers"},
    {Part::Subsets, "SSBS", &Description::bigSets, 0, "SSBGSN(NUMSS) - Subsets. Big set numbers",
     Place::NameBefore},
    {Part::Subsets, "SSIO", &Description::offsets, 0,
     "SSIOS(NUMSS) - Subsets. Offsets when sets are intertemporal", Place::NameBefore},
    {Part::Subsets, "SSMS", &Description::mapStarts, 0,
     "SSMPST(NUMSS) - Start position in SSMP of subset mappings", Place::NameBefore},
    {Part::Subsets, "SSMP", &Description::maps, 0,
     "SSMP(NSSMP) - Values of subset mappings - starts at header SSMS"},
    {Part::Variables, "VARS", &Description::variables, 15, "Names of the variables ", Place::OwnName, true},
    {Part::Variables, "VNCP", &Description::components, 0, "Number of components of variables at header VARS",
     Place::NameBefore},
    {Part::Arguments, "VCNA", &Description::argumentCounts, 0, "VCNIND - number of arguments for variables ",
     Place::OwnName, true},
    {Part::Arguments, "VCAR", &Description::argumentSets, 0, "VCSTN - arguments for variables ",
     Place::OwnName, true},
    {Part::Arguments, "VCLB", &Description::variableLabels, 80, "VCLB - labelling information for variables ",
     Place::OwnName, true},
    {Part::Status, "VCST", &Description::variableStatus, 1,
     "VCSTAT(NUMBVC) c=condensed b=backsolved [condensed+backsolve var only]"},
    {Part::Equations, "EQNM", &Description::equations, 20, "Equation block names"},
    {Part::Equations, "EQSZ", &Description::equationSizes, 0, "Number of equations in each block"},
    {Part::Equations, "EQNA", &Description::quantifierCounts, 0,
     "Number of all quantifiers in each equation block"},
    {Part::Equations, "EQAR", &Description::quantifierSets, 0,
     "Set numbers equation block quantifiers range over"},
    {Part::Equations, "EQLB", &Description::equationLabels, 80, "Equation block labelling information"}};

/// In the bare layout two names are others.
std::string bareName(std::string_view header) {
  return header == "SSZ" ? "STSZ" : header == "SSLS" ? "SSI1" : std::string(header);
}

/// Describes the registry. Sets that are left out have no number.
class Describer {
 public:
  Describer(DescribedVariables which, bool withReportSets)
      : which_(which), withReportSets_(withReportSets), setNumbers_(rxinc5::numst()) {}

  // addSets has to come first: it fills setNumbers_, through which the other three translate the
  // registry's set numbers. The result is moved out, so a Describer can be used once.
  Description describe() {
    addSets();
    addSubsets();
    addVariables();
    addEquations();
    return std::move(model_);
  }

 private:
  void addSets() {
    for (int s = 1, number = 0; s <= rxinc5::numst(); ++s) {
      if (!withReportSets_ && rxinc5::stpostsim(s)) continue;
      // Numbers run on without gaps: when the second of three sets is left out, the third becomes
      // 2.
      setNumbers_(s) = ++number;
      model_.setNames.push_back(rxinc5::stnm(s));
      model_.setSizes.push_back(rxinc5::ssz(s));
      model_.setLabels.push_back(rxinc5::stlb(s));
      model_.setTypes.push_back(codeOf(rxinc5::sttp(s)));
      model_.elementStatus.emplace_back(1, rxinc5::stelst(s));
      // Starts count from 1 in the joint list: after a first set with 3 names the next starts at
      // 4. A set without names also gets a start, though it adds nothing to the list.
      model_.elementStarts.push_back(static_cast<int>(model_.elements.size()) + 1);
      if (!rxinc5::hasNames(s)) continue;
      const auto names = elementNames(s);
      model_.elements.insert(model_.elements.end(), names.begin(), names.end());
    }
  }

  void addSubsets() {
    for (int r = 1; r <= rxinc5::numss(); ++r) {
      const int small = rxinc5::ssltsn(r), big = rxinc5::ssbgsn(r), first = rxinc5::ssmpst(r);
      // A relation is kept only when the description has both of its sets.
      if (setNumbers_(small) == 0 || setNumbers_(big) == 0) continue;
      if (!withReportSets_ && rxinc5::sspostsim(r)) continue;
      model_.smallSets.push_back(setNumbers_(small));
      model_.bigSets.push_back(setNumbers_(big));
      model_.offsets.push_back(periodsBefore(r));
      // The registry's start is replaced by the place in the new list, because relations left out
      // would shift it; 0 stays 0 and adds no values. After a first mapping of 4 values the second
      // starts at 5.
      model_.mapStarts.push_back(first == 0 ? 0 : static_cast<int>(model_.maps.size()) + 1);
      if (first == 0) continue;  // the relation of a later pass
      for (int i = 0; i < rxinc5::ssz(small); ++i) model_.maps.push_back(rxinc6::ssmp(first + i));
    }
  }

  void addVariables() {
    const bool system = which_ == DescribedVariables::System;
    model_.whichVariables = system ? "(condensed only)" : "(condensed+backsolved)";
    for (int v : system ? condensedVariables() : solutionVariables()) {
      model_.variables.push_back(rxinc1::vcnam(v));
      model_.variableLabels.push_back(rxinc1::vclb(v));
      model_.variableStatus.emplace_back(1, letterOf(rxinc1::vcstat(v)));
      // kgcvsiz ends the run above the largest integer, so the cast loses nothing.
      model_.components.push_back(static_cast<int>(kgcvsiz(VariableNo{v})));
      model_.argumentCounts.push_back(static_cast<int>(rxinc1::vcstn(v).size()));
      // The sets of all variables stand in one list, to be divided by argumentCounts: with counts
      // 2, 0 and 1 the third entry belongs to the third variable. A set that was left out appears
      // as 0.
      for (const int set : setsOf(VariableNo{v})) model_.argumentSets.push_back(setNumbers_(set));
    }
  }

  void addEquations() {
    for (int e = 1; e <= rxinc1::numeq(); ++e) {
      if (rxinc1::eqstat(e) != EquationStatus::System) continue;
      for (const int set : setsOf(EquationNo{e})) model_.quantifierSets.push_back(setNumbers_(set));
      model_.equations.push_back(rxinc1::eqnam(e));
      model_.equationLabels.push_back(rxinc1::eqlb(e));
      model_.equationSizes.push_back(static_cast<int>(componentsOf(EquationNo{e})));
      model_.quantifierCounts.push_back(static_cast<int>(rxinc1::eqstn(e).size()));
    }
  }

  DescribedVariables which_;
  bool withReportSets_;
  Store<int> setNumbers_;  ///< in the description
  Description model_;
};

/// The header of the list that belongs to a header of counts.
std::string listHeader(std::string_view header) {
  std::string list(header);
  // Three letters are filled up and four lose the last: both ABC and ABCD give ABCL.
  list.resize(4, ' ');
  list[3] = 'L';
  // A header with L in the fourth place would give itself, and counts and components would share
  // one header.
  require(list != header, "E-Headers must not agree");
  return list;
}

}  // namespace

ModelDescription describeModel(DescribedVariables which, bool withReportSets) {
  return Describer(which, withReportSets).describe();
}

/// In the bare layout the elements of each set stand behind a name of their own too, those of the reports'
/// sets as well.
static void writeElements(har::Writer& file) {
  for (int s = 1; s <= rxinc5::numst(); ++s) {
    if (rxinc5::ssz(s) < 0 || !rxinc5::hasNames(s)) continue;
    const auto names = elementNames(s);
    // The name holds the registry's number, set 7 giving E007, even where the description numbers
    // the set otherwise because others were left out.
    file.bare("E" + withZeros(s, 3)).list({names.begin(), names.end()}, 12);
  }
}

void write(har::Writer& file, const ModelDescription& description, Part part) {
  const bool isBare = file.layout() == har::Layout::Bare;
  std::optional<har::BareWriter> lists;  // behind the last name
  for (const Column& column : columns) {
    if (column.part != part) continue;
    const bool isList = isBare && column.place != Place::Array;
    if (isList && column.place == Place::OwnName) lists.emplace(file.bare(bareName(column.header)));
    std::string longName(column.longName);
    if (column.tellsWhichVariables) longName += description.whichVariables;
    if (const auto* member = std::get_if<Description::Texts Description::*>(&column.values)) {
      // member points to a pointer to member: the first star belongs to the operator .* and the
      // second follows the pointer.
      const Description::Texts& texts = description.**member;
      if (isList) lists->list(texts, column.width);
      if (!isList) file.texts(column.header, longName, texts, column.width);
    } else {
      const Description::Numbers& numbers = description.*std::get<1>(column.values);
      if (isList) lists->list(numbers);
      if (!isList) file.integers(column.header, longName, numbers);
    }
    // These names come straight from the registry, not from the description, and stand between
    // ELST and STEL. readModelDescription takes the names from STEL and leaves these aside.
    if (isBare && column.header == "ELST") writeElements(file);
  }
}

// Reads every part at once. A member whose header is absent stays empty, and the checks at the end
// decide whether that is allowed for the counts they compare.
ModelDescription readModelDescription(har::Reader& file) {
  Description description;
  const bool isBare = file.layout() == har::Layout::Bare;
  std::optional<har::BareReader> lists;  // behind the last name
  for (const Column& column : columns) {
    const bool isList = isBare && column.place != Place::Array;
    if (isList && column.place == Place::OwnName) {
      // Closing the old list first leaves none open when the next name is absent, so columns with
      // NameBefore are then skipped too instead of reading from the wrong list.
      lists.reset();
      if (const std::string name = bareName(column.header); file.has(name)) lists.emplace(file.bare(name));
    }
    if (isList ? !lists : !file.has(column.header)) continue;
    if (const auto* texts = std::get_if<Description::Texts Description::*>(&column.values)) {
      description.** texts = isList ? lists->texts() : file.texts(column.header);
    } else {
      description.*std::get<1>(column.values) =
          isList ? lists->integers() : file.integers(column.header).values;
    }
  }
  const auto mustAgree = [&file](std::string_view what, std::size_t found, std::size_t expected,
                                 bool mayBeAbsent = true) {
    // With 5 names of sets, 5 sizes or none are accepted, but 4 are refused.
    if (found == expected || (found == 0 && mayBeAbsent)) return;
    say("\n %% File '{}' describes its model badly:\n  there are {} {} but should be {}.",
        file.path().string(), found, what, expected);
    fail("E-Model description not consistent");
  };
  mustAgree("set sizes", description.setSizes.size(), description.setNames.size());
  mustAgree("starts of elements", description.elementStarts.size(), description.setNames.size());
  // The one count here that may not be absent where there are variables.
  mustAgree("numbers of components", description.components.size(), description.variables.size(), false);
  mustAgree("numbers of arguments", description.argumentCounts.size(), description.variables.size());
  mustAgree("sizes of equations", description.equationSizes.size(), description.equations.size());
  return description;
}

void wrptr(har::Writer& file, std::string_view header, std::string_view longName, const Selection& chosen) {
  Routine here{"WRPTR"};
  const Selection::Lists lists = chosen.lists();
  if (file.layout() == har::Layout::Bare) {
    // Counts before components: rptrd reads them back in this order behind the one name.
    file.bare(header).list(lists.counts).list(lists.components);
    return;
  }
  file.integers(header, longName, lists.counts);
  // Cut to 70 characters including the words in front, so the end of a long name can be lost.
  file.integers(listHeader(header), ("LIST for " + std::string(longName)).substr(0, 70), lists.components);
}

Selection rptrd(har::Reader& file, std::string_view header, std::vector<int> variables) {
  Routine here{"RPTRD"};
  Selection::Lists lists;
  if (file.layout() == har::Layout::Bare) {
    har::BareReader bare = file.bare(header);
    lists.counts = bare.integers();
    lists.components = bare.integers();
  } else {
    lists = {file.integers(header).values, file.integers(listHeader(header)).values};
  }
  return Selection::from(std::move(variables), lists, file.path());
}

// Writes a line for each variable chosen, with a code, its name and what its levels are called. A
// link above 0 is a coefficient's number, below 0 the text in vclevc is used, and at 0 there is
// nothing to name.
void writeLevelsLinks(har::Writer& file, bool onlyOfSystem) {
  std::vector<std::string> lines;
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (onlyOfSystem && rxinc1::vcstat(v) != Status::System) continue;
    const int link = rxinc1::vclev(v);
    // lv needs a coefficient that points back to this variable through csdif; any other link but
    // 0, also a negative one, is ol.
    const char* const code = link == 0 ? "ln" : link > 0 && rxinc1::csdif(link) == v ? "lv" : "ol";
    const std::string levels = link > 0 ? rxinc1::csnam(link) : link < 0 ? rxinc1::vclevc(v) : "";
    const std::string line = std::string(" ") + code + ' ' + padded(rxinc1::vcnam(v), 15) + ' ' + levels;
    // Without levels the padding of the name would end the line in blanks.
    lines.emplace_back(withoutTrailingBlanks(line));
  }
  file.texts("VCLE", "Info about levels value of variables lv=levels var, ol=ORIG_LEV", lines);
}
