// What the user is told when the left-hand side can't be solved: rows and columns without a value, equations
// and variables without a pivot.

#include "solve/line_contents.h"
#include "solve/pass_system.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

void referToSingularity() {
  ovmanref::manreftt("ovd3.15.1");
  ovmanref::manreftt("ovd3.15.2");
}

}  // namespace

void reportIdle(const PassSystem& system, int rank, const std::vector<int>& rows,
                const std::vector<int>& columns) {
  if (columns.empty()) return;  // values have overflown, which is told already
  if (columns.size() == 1) {
    say("\n If the equations were used to solve for the other\n"
        "  {} endogenous variables, then it would not be possible\n"
        "  to solve for variable \"{}\".",
        rank, system.names.variable(columns[0] + 1));
  } else {
    say(" If the equations were used to solve for the other\n"
        "  {} endogenous variables, then it would not be possible\n"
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

void sayImpossible(const char* how) {
  say("  This makes it IMPOSSIBLE TO CARRY OUT A SIMULATION\n"
      "   using this closure since the LHS Matrix is\n"
      "   {}",
      how);
  referToSingularity();
}

}  // namespace

bool reportEmpty(const PassSystem& system) {
  LineContents rows(system.size()), columns(system.size());
  for (int k = 1; k <= system.entries(); ++k) {
    rows.add(system.left.row(k), system.left.value(k));
    columns.add(system.left.column(k), system.left.value(k));
  }
  const bool emptyRow = rows.tell(Content::Nothing,
                                  "\n %% SERIOUS PROBLEM.\n  The endogenous part of each of the following "
                                  "equations has \n   no coefficients shown:",
                                  system.names.equation);
  if (emptyRow) sayImpossible("structurally singular.");
  const bool zeroRow = rows.tell(Content::Zeros,
                                 "\n %% SERIOUS PROBLEM.\n  In the endogenous part of each of the following "
                                 "equations, the\n   only coefficients shown are zero.",
                                 system.names.equation);
  if (zeroRow) sayImpossible("numerically singular and may be structurally singular.");
  const bool emptyColumn = columns.tell(Content::Nothing,
                                        "\n %% SERIOUS PROBLEM.\n  Each of the following columns in the LHS "
                                        "Matrix has no \n   coefficients shown.",
                                        system.names.variable);
  if (emptyColumn) {
    say("  This means the LHS Matrix is structurally singular.");
    referToSingularity();
  }
  const bool zeroColumn = columns.tell(Content::Zeros,
                                       "\n %% SERIOUS PROBLEM.\n  In each of the following columns on the "
                                       "LHS,\n   the only coefficients shown are zero.",
                                       system.names.variable);
  if (zeroColumn) {
    say("  This means the LHS Matrix is numerically singular, and may be structurally singular.");
    referToSingularity();
  }
  return emptyRow || emptyColumn;
}
