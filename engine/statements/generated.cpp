// Elements that statements name, but whose places only the data tell.

#include "statements/generated.h"

#include "statements/storage.h"
#include "support/failure.h"
#include "support/messages.h"

// Tries each element, not just the ends, since a mapping or subset can put positions in any order.
// With offset 1 and a wanted set of 5, position 5 becomes 6 and ends the run.
void keepWithin(const Pass& pass, const MovedIndex& index) {
  if (!pass.fixesSets(index.ofReports)) return;
  for (int i = 1; i <= rxinc5::ssz(index.set); ++i) {
    int position = index.mapping > 0 ? ssctp(index.mapping).integers()[i - 1] : i;
    // Each subset takes the position that the one before gave, so the order of the list matters.
    for (const int relation : index.subsets) position = Subset(relation)(position);
    position += index.offset;
    if (position >= 1 && position <= rxinc5::ssz(index.wanted)) continue;
    say("\n %% The statement at line {} in the KMD file \"{}\"\n  moves index '{}' by {}. Where '{}' is '{}',\n"
        "  this leaves the set '{}'.",
        index.line, index.file, index.name, index.offset, index.name, rxinc5::elementName(index.set, i),
        rxinc5::stnm(index.wanted));
    fail("E-Index offset leaves the set");
  }
}

int onlyElement(int relation) {
  const int set = rxinc5::ssltsn(relation);
  // Checked before the lookup, because an empty set has no first entry to read.
  if (rxinc5::ssz(set) < 1) {
    say("\n %% Set {} must have an element.", rxinc5::stnm(set));
    fail("E-Set without the element that a statement names");
  }
  return Subset(relation)(1);
}
