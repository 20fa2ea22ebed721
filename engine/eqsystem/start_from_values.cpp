// The start of a run from the coefficient-value file of an earlier one. The sets must be those with which
// that run built its equations, so they are taken from the file too.

#include <algorithm>

#include "dataio/coefficient_files.h"
#include "dataio/data_statements.h"
#include "dataio/fields.h"
#include "eqsystem/equations_file.h"
#include "harfile/header_array.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "setup/options.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// A list of whole numbers within limits: they are going to be used as positions.
std::vector<int> positions(har::Reader& file, std::string_view header, std::size_t least, int lowest) {
  // The list may be longer than needed, but not shorter, and no value may be below the lowest. An
  // empty list passes when least is 0.
  std::vector<int> values = file.integers(header).values;
  if (values.size() >= least && std::ranges::all_of(values, [lowest](int value) { return value >= lowest; }))
    return values;
  say("\n %% The list at header \"{}\" is damaged.", header);
  fail("E-Not current BCV file");
}

void checkCompatible(har::Reader& file) {
  if (!file.has("VRNO") || file.integers("VRNO").values != std::vector{coefficientFileVersion}) {
    say("\n %% This BCV file cannot be used. It must have been\n  written by a different release of "
        "Orvane.\n Rerun this program and create new Equations/BCV files.\n");
    fail("E-Not current BCV file");
  }
  const auto sets = file.texts("STNM");
  const int subsets = static_cast<int>(file.integers("SSLS").values.size());
  // The model's sets must open the file's list in the same order, because sets are known by their
  // numbers from here on. Further sets at the end of the file are accepted, and so are further
  // subsets.
  const auto [own, other] = std::ranges::mismatch(rxinc5::stnm, sets, sameName);
  const bool hasOtherSets = own != rxinc5::stnm.end();
  if (!hasOtherSets && subsets >= rxinc5::numss()) return;
  say("\n The BCV file you are reading is not compatible with the model Auxiliary files.");
  // The file's list ended before the model's did, so there is no name of its own to show at that
  // place.
  if (hasOtherSets && other == sets.end()) {
    say(" The BCV file has {} sets but the model has {}.", sets.size(), rxinc5::numst());
  } else if (hasOtherSets) {
    say(" The BCV file has set '{}' where the model has '{}'.", *other, *own);
  }
  if (subsets < rxinc5::numss())
    say(" The BCV file has {} subsets but the model has {}.", subsets, rxinc5::numss());
  say("\n Rerun this, creating the Equations and BCV files from scratch.\n");
  fail("E-Incompatible BCV file");
}

/// Where the element names of each set begin; 0 for sets without any. A file needn't tell.
std::vector<int> elementStarts(har::Reader& file, const std::vector<int>& sizes) {
  // Without ELAD the starts follow from the sizes, as the names stand one set after another. Sizes
  // 3, 2 and 4 with status k, u and k give the starts 1, 0 and 4. An empty set gets 0 as well.
  if (file.has("ELAD")) return positions(file, "ELAD", sizes.size(), 0);
  const std::vector<std::string> status = file.texts("ELST", static_cast<int>(sizes.size()));
  std::vector<int> starts;
  int next = 1;
  for (std::size_t s = 0; s < sizes.size(); ++s) {
    if (status[s] != "k" && status[s] != "u") fail("E-Unexpected STELST:" + status[s]);
    const int names = status[s] == "k" ? std::max(sizes[s], 0) : 0;  // the reports' sets may not be known
    starts.push_back(names > 0 ? next : 0);
    next += names;
  }
  return starts;
}

/// Sizes and element names of the sets. Those of the reports get theirs after the simulation.
void readSets(har::Reader& file) {
  const auto sets = static_cast<std::size_t>(rxinc5::numst());
  const std::vector<int> sizes = positions(file, "SSZ", sets, -1), starts = elementStarts(file, sizes);
  const std::vector<std::string> names = file.texts("STEL");
  const std::vector<int> firstPeriods = file.integers("SIST", static_cast<int>(sizes.size()), 1).values;
  Store<std::string> all;
  for (int s = 1; s <= rxinc5::numst(); ++s) {
    const int i = s - 1;
    const bool ofReports = rxinc5::stpostsim(s);
    // Read before elad is set to 0 below, since a set of the reports takes its old beginning from
    // there.
    const int first = ofReports ? rxinc5::elad(s) : starts[i], size = ofReports ? rxinc5::szub(s) : sizes[i];
    const std::vector<std::string>& from = ofReports ? rxinc3::stel.all() : names;
    if (!ofReports) {
      rxinc5::ssz(s) = rxinc5::szub(s) = size;
      rxinc5::stist(s) = firstPeriods[i];
    }
    rxinc5::elad(s) = 0;
    // A set without names keeps elad 0, even if its size is known.
    if (first == 0) continue;
    // The size may be -1 on the file, which is accepted only for a set without names. The sum is
    // formed in std::size_t, where a large start and size can't overflow as they could in int.
    if (size < 0 || static_cast<std::size_t>(first - 1) + static_cast<std::size_t>(size) > from.size()) {
      say("\n %% The elements of set '{}' are damaged.", rxinc5::stnm(s));
      fail("E-Not current BCV file");
    }
    // The beginning in the new list, which can differ from the one on the file because the sets
    // are packed anew.
    rxinc5::elad(s) = all.size() + 1;
    for (int k = 0; k < size; ++k) all.push_back(from[first - 1 + k]);
  }
  rxinc3::stel = std::move(all);
}

// Uses the set sizes from readSets, so it has to follow it. Each subset's map gives, for every
// element of the smaller set, its position in the larger one, and the maps are packed into ssmp
// again.
void readSubsets(har::Reader& file) {
  const auto subsets = static_cast<std::size_t>(rxinc5::numss());
  const std::vector<int> starts = positions(file, "SSMS", subsets, 0), maps = positions(file, "SSMP", 0, 0);
  rxinc6::ssmp.clear();
  for (int r = 1; r <= rxinc5::numss(); ++r) {
    // Subsets of the reports are left with 0 and take nothing from the file.
    rxinc5::ssmpst(r) = 0;
    if (rxinc5::sspostsim(r)) continue;
    rxinc5::ssmpst(r) = rxinc6::ssmp.size() + 1;
    const int first = starts[r - 1], size = rxinc5::ssz(rxinc5::ssltsn(r));
    for (int i = 0; i < size; ++i) {
      const auto at = static_cast<std::size_t>(first - 1 + i);
      // With start 5 and size 3, the places 4 to 6 of maps must exist, and each value must lie
      // between 1 and the size of the larger set. A start of 0 is refused only if the subset has
      // elements.
      if (first < 1 || at >= maps.size() || maps[at] < 1 || maps[at] > rxinc5::ssz(rxinc5::ssbgsn(r))) {
        say("\n %% The subset '{}' of '{}' is damaged.", rxinc5::stnm(rxinc5::ssltsn(r)),
            rxinc5::stnm(rxinc5::ssbgsn(r)));
        fail("E-Not current BCV file");
      }
      rxinc6::ssmp.push_back(maps[at]);
    }
  }
}

/// No formula of the first pass runs: what its equations, backsolves and updates use must come from the file.
void requireValues() {
  const auto check = [](int c) {
    if (rxinc1::cscalc(c)) return;
    say("\n %% The SLC file that this run starts from has no values of coefficient '{}',\n   which this run "
        "needs. A simulation with the same data and options writes them.",
        rxinc1::csnam(c));
    fail("E-SLC file lacks values");
  };
  std::ranges::for_each(joined(rxinc1::csmvc), check);
  for (int c = 1; c <= rxinc1::numcs(); ++c) {
    if (rxinc1::csnud(c)) check(c);
  }
  // The levels of variables are needed only if levels results are asked for. An entry of 0 in
  // vclev names no coefficient.
  if (!setup::options.levelsResults) return;
  for (const int c : rxinc1::vclev) {
    if (c > 0) check(c);
  }
}

void readValues(har::Reader& file) {
  say("\n (Reading pre-sim values from the old SLC file.)");
  const std::vector<std::string> isThere = file.texts("CSCL");
  for (int c = 1; c <= rxinc1::numcs(); ++c) {
    const auto i = static_cast<std::size_t>(c - 1);
    // Sets cscalc anew for each coefficient. One beyond the end of the file's list counts as
    // having no values, and those with cspostsim are never taken from the file. Whether a gap
    // matters is left to requireValues.
    rxinc1::cscalc(c) = i < isThere.size() && isThere[i] == codeOf(true) && !rxinc1::cspostsim(c);
    if (!rxinc1::cscalc(c)) continue;
    const har::Header* const header = file.find(fourDigits(c));
    // A view of the storage itself, so the copies below write straight into the coefficient. Its
    // count comes from the sets just read.
    const View view = ssctp(c);
    const auto count = static_cast<std::size_t>(view.count());
    const auto failDamaged = [c] {
      say("\n %% The values of coefficient '{}' are damaged.", rxinc1::csnam(c));
      fail("E-Not current BCV file");
    };
    const auto put = [&](const auto& values, auto* to) {
      // Compared before copying, because a longer list would write past the coefficient's storage.
      if (values.size() != count) failDamaged();
      std::ranges::copy(values, to);
    };
    if (!header) failDamaged();
    if (view.type == DataType::Real) {
      put(file.reals(header->name).values, view.reals());
    } else if (header->type == har::Type::Integers) {
      put(file.integers(header->name).values, view.integers());
    } else {
      // A whole-number coefficient may stand on the file as reals. The conversion cuts off any
      // fraction, so 2.9 would become 2.
      const std::vector<float> values = file.reals(header->name).values;
      put(std::vector<int>(values.begin(), values.end()), view.integers());
    }
  }
}

/// How the data that the model reads were called and laid out.
void readColumns(har::Reader& file) {
  // Only the first letter is kept, and an empty text becomes a blank.
  std::ranges::transform(file.texts("RDTX", rxinc1::numrd()), rxinc1::rdtxor.begin(),
                         [](const std::string& text) { return text.empty() ? ' ' : text.front(); });
  std::ranges::copy(file.texts("RDLN", rxinc1::numrd()), rxinc1::rdlnm.begin());
}

}  // namespace

// The order matters. Compatibility comes first, since the rest goes by the numbers of sets and
// coefficients. Subsets need the set sizes, and the sizes must stand before ssalac and the values
// that are copied into storage. requireValues then judges what readValues found.
void startFromValues(const std::filesystem::path& slcFile) {
  Routine here{"KGRTB1"};
  const har::Unnoticed quiet;
  har::Reader file(slcFile);
  checkCompatible(file);
  readSets(file);
  readSubsets(file);
  ssalac();
  readValues(file);
  requireValues();
  readColumns(file);
  skipReads();
}
