#pragma once
// What the generated code is written with, beside the arrays and the frame: the functions of the model
// language, and sizes and subsets as the loops of a statement need them.

#include <cmath>

#include "registry/rxinc5.h"
#include "statements/array.h"
#include "statements/frame.h"
#include "support/arithmetic.h"

/// The value, or 1 where it is 0.
inline float id01(float x) {
  return x == 0 ? 1 : x;
}
inline float square(float x) {
  return x * x;
}

/// Where the elements of a subset stand in its big set. Good until the next SET or SUBSET statement.
class Subset {
 public:
  explicit Subset(int relation) : positions_(rxinc6::ssmp.data() + rxinc5::ssmpst(relation) - 1) {}
  int operator()(int element) const { return positions_[element - 1]; }

 private:
  const int* positions_;
};

/// The position of an element that is found as the only one of a subset.
int onlyElement(int relation);
