#pragma once
// Set expressions: union, intersection, sum, difference.

#include <functional>
#include <span>
#include <string>
#include <vector>

/// The terms of the expression that defines a set.
std::span<const int> termsOf(int set);

/// The element names that the expression of a set gives.
std::vector<std::string> kgstexp(int set);

namespace setexpression {

/// The terms of an expression that aren't numbers of sets. Its single elements take numbers from Single down.
enum Term : int {
  Open = -1,
  Close = -2,
  Union = -3,
  Intersect = -4,
  Plus = -5,
  Minus = -6,
  Without = -7,
  Single = -20
};

/// Why an expression can't be worked out: the code of the failure, and what the user is told.
struct Fault {
  std::string code;
  std::vector<std::string> lines;
};

/// Works an expression out from its terms, as kgbas1::setexparray has them, and its single elements. The
/// functions tell the elements of a set and its name. Throws a Fault.
std::vector<std::string> evaluate(std::span<const int> terms, std::span<const std::string> singles,
                                  const std::function<std::span<const std::string>(int)>& elementsOf,
                                  const std::function<std::string(int)>& nameOf);

}  // namespace setexpression
