#pragma once
// What the generated code is written with, beside the arrays and the frame: the functions of the model
// language, and sizes and subsets as the loops of a statement need them.

#include <cmath>
#include <functional>
#include <vector>

#include "registry/rxinc5.h"
#include "statements/array.h"
#include "statements/frame.h"
#include "support/arithmetic.h"

/// The value, or 1 where it is 0.
template <class T>
T id01(T x) {
  return x == 0 ? 1 : x;
}
inline float square(float x) {
  return x * x;
}

/// MAXS and MINS: the largest or smallest of all values taken; 0 while there is none.
template <class T, class Better>
class Extreme {
 public:
  void take(T value) {
    if (!hasValue_ || Better()(value, value_)) value_ = value;
    hasValue_ = true;
  }
  T value() const { return value_; }

 private:
  T value_ = 0;
  bool hasValue_ = false;
};
template <class T>
using Largest = Extreme<T, std::greater<T>>;
template <class T>
using Smallest = Extreme<T, std::less<T>>;

/// Where the elements of a subset stand in its big set. Good until the next SET or SUBSET statement.
class Subset {
 public:
  explicit Subset(int relation) : positions_(rxinc6::ssmp.data() + rxinc5::ssmpst(relation) - 1) {}
  int operator()(int element) const { return positions_[element - 1]; }

 private:
  const int* positions_;
};

/// An index that a statement moves by some periods.
struct MovedIndex {
  const char* file;  ///< where the statement stands
  int line;
  const char* name;
  int set;      ///< that it runs over
  int mapping;  ///< that it goes through first; 0 for none
  std::vector<int> subsets;
  int wanted;  ///< set that it must not leave
  int offset;
  bool ofReports;
};
/// Refuses a statement whose index leaves the set, on the pass that fixes the sets.
void keepWithin(const Pass& pass, const MovedIndex& index);

/// The position of an element that is found as the only one of a subset.
int onlyElement(int relation);
