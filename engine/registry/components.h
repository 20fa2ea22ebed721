#pragma once
// Components of coefficients, variables and equations: numbered from 1, the first argument fastest.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// What a number stands for.
enum class Quantity { Coefficient, Variable, Set };

struct Named {
  Quantity kind;
  int number;
};
/// The coefficient of this name in whatever case, else the variable; nothing when there is neither.
std::optional<Named> klsmcv(std::string_view name);

/// How many components it has with the sets as they are now. Refuses arrays larger than the largest integer.
std::int64_t kgcvsiz(Quantity kind, int number);
/// Ends the run because of an array that has more values than the largest integer.
[[noreturn]] void refuseLargeArray(std::string_view array);

/// The positions of the arguments for one component.
std::vector<int> ovcnta(std::int64_t component, const std::vector<int>& sizes);

/// The name of a component as users see it: V(wheat,north). Component 0 is the whole array: V(COM,REG).
std::string kgcvac(Quantity kind, int number, std::int64_t component, std::string_view separator = ",",
                   bool quoted = false);

/// The sizes of the arguments.
std::vector<int> argumentSizes(Quantity kind, int number);
