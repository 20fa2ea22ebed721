#pragma once
// Components of coefficients, variables and equations: numbered from 1, the first argument fastest.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// What a number stands for.
enum class Quantity { Coefficient, Variable, Equation, Set };

struct CoefficientNo {
  int number;
};
struct VariableNo {
  int number;
};
struct EquationNo {
  int number;
};
/// One of these three: what has components over sets.
struct Named {
  Quantity kind;
  int number;
  Named(Quantity what, int which) : kind(what), number(which) {}
  Named(CoefficientNo c) : Named(Quantity::Coefficient, c.number) {}
  Named(VariableNo v) : Named(Quantity::Variable, v.number) {}
  Named(EquationNo e) : Named(Quantity::Equation, e.number) {}
  bool isCoefficient() const { return kind == Quantity::Coefficient; }
  auto operator<=>(const Named&) const = default;
};
/// The coefficient of this name in whatever case, else the variable; nothing when there is neither.
std::optional<Named> klsmcv(std::string_view name);

const std::string& nameOf(Named named);
/// The sets of its arguments, and their sizes now.
const std::vector<int>& setsOf(Named named);
std::vector<int> argumentSizes(Named named);

/// How many components it has with the sets as they are now; a number above the largest integer may be too
/// low.
std::int64_t componentsOf(Named named);
/// The same, but refuses arrays larger than the largest integer.
std::int64_t kgcvsiz(Named named);

/// The positions of the arguments for one component.
std::vector<int> ovcnta(std::int64_t component, const std::vector<int>& sizes);

/// The name of a component as users see it: V(wheat,north). Component 0 is the whole array: V(COM,REG).
std::string kgcvac(Named named, std::int64_t component, std::string_view separator = ",",
                   bool quoted = false);
