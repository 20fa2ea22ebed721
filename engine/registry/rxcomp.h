#pragma once
// Module rxcomp: the complementarities of the model. In each, a variable lies between its bounds while an
// expression is zero, or stays at a bound while the expression isn't.

#include <string>
#include <string_view>

#include "support/names.h"
#include "support/store.h"

namespace rxcomp {

/// The coefficients and variables of a complementarity, by their places among its numbers.
enum class Part {
  VariableLevel = 1,  ///< coefficients with the levels of the variable and the expression
  ExpressionLevel,
  Variable,
  Expression,  ///< variable of the expression's change
  Lower,       ///< coefficients with the bounds
  Upper,
  Release,            ///< variable that lets the complementarity go
  LowerDistance = 9,  ///< variables that tell how far the complementarity's own moves away from the bounds
  UpperDistance = 11
};
inline constexpr int numbers = 11;  ///< of each complementarity
inline Store<int> cpint;            ///< all of them, end to end; what there isn't is 0
inline int numberOf(int complementarity, Part part) {
  return cpint((complementarity - 1) * numbers + static_cast<int>(part));
}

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
