// What the user is told when the left-hand side can't be solved: rows and columns without a value, equations
// and variables without a pivot.

#include "manual/references.h"
#include "solve/pass_system.h"
#include "support/messages.h"

void reportIdle(const PassSystem& system, int rank, const std::vector<int>& rows,
                const std::vector<int>& columns) {
  say("\n Structural rank is {}. Hence rank deficiency is {}.", rank, system.size() - rank);
  ovmanref::manreftt("ovd3.15.1");
  ovmanref::manreftt("ovd3.15.2");
  if (columns.size() == 1) {
    say("\n If the equations were used to solve for the other\n  {} endogenous variables, then it would not "
        "be possible\n"
        "  to solve for variable \"{}\".",
        rank, system.names.variable(columns[0] + 1));
  } else {
    say(" If the equations were used to solve for the other\n  {} endogenous variables, then it would not be "
        "possible\n"
        "  to solve for the following {} variables.",
        rank, columns.size());
    for (int column : columns) say("   {}", system.names.variable(column + 1));
  }
  if (rows.size() == 1) {
    say(" Equation \"{}\" would not be used.\n", system.names.equation(rows[0] + 1));
  } else {
    say("\n The following {} equations would not be used.", rows.size());
    for (int row : rows) say("  {}", system.names.equation(row + 1));
    say("");
  }
}

namespace {

/// How many entries the rows or columns have, and how many of them other than zero.
struct Tally {
  std::vector<int> entries, values;
  Tally(const PassSystem& system, const Store<int>& line)
      : entries(static_cast<std::size_t>(system.size())), values(static_cast<std::size_t>(system.size())) {
    for (int k = 1; k <= line.size(); ++k) {
      const auto i = static_cast<std::size_t>(line(k) - 1);
      ++entries[i];
      if (system.left.value(k) != 0) ++values[i];
    }
  }
  /// Names those without entries, or those whose entries are all zero, after a heading.
  template <class Heading, class Name>
  bool report(bool empty, Heading heading, const Name& name) const {
    bool found = false;
    for (std::size_t i = 0; i < entries.size(); ++i) {
      if (values[i] != 0 || (entries[i] == 0) != empty) continue;
      if (!found) heading();
      found = true;
      say("   {}", name(static_cast<int>(i) + 1));
    }
    return found;
  }
};

void sayImpossible(const char* how) {
  say("  This makes it IMPOSSIBLE TO CARRY OUT A SIMULATION\n   using this closure since the LHS Matrix is\n "
      "  {}",
      how);
  ovmanref::manreftt("ovd3.15.1");
  ovmanref::manreftt("ovd3.15.2");
}

}  // namespace

bool reportEmpty(const PassSystem& system) {
  const Tally rows(system, system.left.row), columns(system, system.left.column);
  const bool emptyRow = rows.report(
      true,
      [] {
        say("\n %% SERIOUS PROBLEM.\n  The endogenous part of each of the following equations has \n   no "
            "coefficients "
            "shown:");
      },
      system.names.equation);
  if (emptyRow) sayImpossible("structurally singular.");
  const bool zeroRow = rows.report(
      false,
      [] {
        say("\n %% SERIOUS PROBLEM.\n  In the endogenous part of each of the following equations, the\n   "
            "only "
            "coefficients shown are zero.");
      },
      system.names.equation);
  if (zeroRow) sayImpossible("numerically singular and may be structurally singular.");
  const bool emptyColumn = columns.report(
      true,
      [] {
        say("\n %% SERIOUS PROBLEM.\n  Each of the following columns in the LHS Matrix has no \n   "
            "coefficients shown.");
      },
      system.names.variable);
  if (emptyColumn) {
    say("  This means the LHS Matrix is structurally singular.");
    ovmanref::manreftt("ovd3.15.1");
    ovmanref::manreftt("ovd3.15.2");
  }
  const bool zeroColumn = columns.report(
      false,
      [] {
        say("\n %% SERIOUS PROBLEM.\n  In each of the following columns on the LHS,\n   the only "
            "coefficients shown are "
            "zero.");
      },
      system.names.variable);
  if (zeroColumn) {
    say("  This means the LHS Matrix is numerically singular, and may be structurally singular.");
    ovmanref::manreftt("ovd3.15.1");
    ovmanref::manreftt("ovd3.15.2");
  }
  return emptyRow || emptyColumn;
}
