#pragma once
// Module rxcomp: the complementarities of the model. In each, a variable lies between its bounds while an
// expression is zero, or stays at a bound while the expression isn't.

#include <string>
#include <string_view>

#include "support/names.h"
#include "support/store.h"

namespace rxcomp {

/// Eleven numbers of each, end to end: 1 coefficient with the levels of the variable, 2 of the expression,
/// 3 the variable, 4 the variable of the expression's change, 5 and 6 coefficients with the lower and the
/// upper bound, 7 a variable that lets the complementarity go, 9 and 11 how far the variable moves away from
/// the bounds. What there isn't is 0.
inline Store<int> cpint;
inline constexpr int numbers = 11;

/// "L", "U" or "B" for the bounds it has; for each bound "s" constant or "a" coefficient; its name in 20
/// characters; both constants, 20 characters each.
inline Store<std::string> cpchar;
inline int numcp() {
  return cpchar.size();
}
inline std::string_view nameIn(std::string_view description) {
  return trimmed(description.substr(3, 20));
}

inline Store<float> cpeactol, cpbactol;  ///< how far expression and variable may be from where they should be

}  // namespace rxcomp
