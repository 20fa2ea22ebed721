// Elements that statements name, but whose places only the data tell.

#include "statements/generated.h"

#include "support/failure.h"
#include "support/messages.h"

int onlyElement(int relation) {
  const int set = rxinc5::ssltsn(relation);
  if (rxinc5::ssz(set) < 1) {
    say("\n %% Set {} must have an element.", rxinc5::stnm(set));
    fail("E-Set without the element that a statement names");
  }
  return Subset(relation)(1);
}
