#pragma once
// The kinds of the model's statements, and the two letters by which files tell them.

#include <array>
#include <string_view>

enum class StatementKind : char {
  None,  ///< in the list of statements: backsolves, which go by their variables
  Set,
  Subset,
  Read,
  Write,
  MappingWrite,  ///< of a set mapping, on the statement file only
  Display,
  Formula,  ///< in the list of statements: assertions too, and formulas that choose the elements of a set
  Assertion,
  ZeroDivide,
  Transfer,
  Submatrix,
  Backsolve,
  Update
};

inline constexpr std::array<std::string_view, 14> statementKinds{"",   "st", "ss", "rd", "wr", "wm", "ds",
                                                                 "fm", "as", "zd", "tr", "sm", "bs", "ud"};
