// Submatrices without code of their own. Their record tells which index ranges to walk and which of them each
// argument of the variable and of the coefficient follows; every range moves both by a fixed distance.

#include "statements/submatrix.h"

#include <algorithm>
#include <charconv>
#include <utility>
#include <vector>

#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "statements/pass.h"
#include "statements/storage.h"
#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

/// One index range: its length, and how far a step in it moves within the variable and within the
/// coefficient.
struct Range {
  int size = 1;
  int column = 0;
  std::ptrdiff_t value = 0;
};

/// The ranges of the rows come first, the outermost first.
struct Walk {
  std::vector<Range> ranges;
  std::size_t rowRanges = 0;
  bool negative = false;
  Entries& entries;
  int row = 0;

  void go(std::size_t depth, int column, const float* value) {
    if (depth == rowRanges) ++row;
    if (depth == ranges.size()) return entries.add(row, column, negative ? -*value : *value);
    const Range range = ranges[depth];
    for (int i = 0; i < range.size; ++i) go(depth + 1, column + i * range.column, value + i * range.value);
  }

  /// Tells the ranges how far they move within a variable or coefficient with these arguments; answers the
  /// offset of the fixed elements.
  template <class Distance>
  Distance follow(const std::vector<int>& indices, const std::vector<int>& sets, Distance Range::*distance) {
    Distance offset = 0, step = 1;
    for (std::size_t k = 0; k < indices.size(); ++k) {
      if (indices[k] > 0) {
        const int range = indices[k] - 1;
        const bool isOfRows = range < axs::mostRanges;
        ranges.at(isOfRows ? range : rowRanges + range - axs::mostRanges).*distance += step;
      } else {
        offset += step * (-indices[k] - 1);
      }
      step *= rxinc5::ssz(sets[k]);
    }
    return offset;
  }
};

}  // namespace

void Entries::addUp() {
  std::ranges::stable_sort(entries_, {}, [](const Entry& e) { return std::pair(e.row, e.column); });
  std::vector<Entry> sums;
  for (const Entry& entry : entries_) {
    const bool isSame = !sums.empty() && sums.back().row == entry.row && sums.back().column == entry.column;
    if (isSame) {
      sums.back().value += entry.value;
    } else {
      sums.push_back(entry);
    }
  }
  if (!keepZeros_) std::erase_if(sums, [](const Entry& entry) { return entry.value == 0; });
  entries_ = std::move(sums);
}

void kgcsm2(const Pass& pass, int equation, int variable, int place, int coefficient) {
  if (pass.system == nullptr || !rxinc1::smnd(variable)) return;
  Routine here{"KGCSM2"};
  const axs::SubmatrixRecord& record = axs::submatrix(place);
  const float start = ovcpu();
  if (pass.echo) say("    Submatrix for variable '{}'", record.variable);
  Entries entries(pass.keepZeros);
  Walk walk{{}, record.rowSets.size(), record.sign == '-', entries};
  for (const std::vector<int>* sets : {&record.rowSets, &record.furtherSets}) {
    for (int set : *sets) walk.ranges.push_back({rxinc5::ssz(set)});
  }
  const int firstColumn = 1 + walk.follow(record.variableIndices, record.variableSets, &Range::column);
  float constant = 0;
  const float* values = &constant;
  if (record.isCoefficient) {
    values = ssctp(coefficient).reals() +
             walk.follow(record.coefficientIndices, record.coefficientSets, &Range::value);
  } else {
    const char* const end = record.constant.data() + record.constant.size();
    require(std::from_chars(record.constant.data(), end, constant).ptr == end, "E-Conversion to real failed");
  }
  walk.go(0, firstColumn, values);
  pass.system->receive(equation, variable, entries.all());
  if (!pass.echo) return;
  pass.system->tellReceived();
  if (debugs("time of submatrices")) say(" [CPU time is {} seconds.]", ovcpu() - start);
}
