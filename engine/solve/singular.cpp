// What the user is told when the left-hand side can't be solved: rows and columns without a value, equations
// and variables without a pivot.

#include <algorithm>
#include <utility>

#include "solve/line_contents.h"
#include "solve/pass_system.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

// Tells the user why a left-hand side can't be solved and records the failure in the report. kgsim
// calls reportEmpty before it factorises, to catch rows and columns that have no entries; the two
// reportSingular overloads explain what the structural analysis or the numerical elimination
// found. Rows are named as equations and columns as variables, so idle lists of a transposed
// matrix are exchanged first. Those lists count from 0 and the names from 1.
void referToSingularity() {
  ovmanref::manreftt("ovd3.15.1");
  ovmanref::manreftt("ovd3.15.2");
}

/// Names the variables that can't be solved for and the equations that have no use. rank is the number of the
/// others.
void tellIdle(const PassSystem& system, int rank, std::vector<int> rows, std::vector<int> columns) {
  ovmanref::manreftt("ovd3.15.2");
  if (columns.empty()) return;  // values have overflown, which is told already
  // The lists were passed by value, so exchanging them here leaves those of the caller as they
  // were.
  if (system.transposed()) rows.swap(columns);
  if (columns.size() == 1) {
    say("\n If the equations were used to solve for the other\n"
        "  {} endogenous variables, then it would not be possible\n"
        "  to solve for variable \"{}\".",
        rank, system.names.variable(columns[0] + 1));
  } else {
    // The number shown is the length of the list, which can be less than the rank deficiency when
    // the numerical search ended early.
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

}  // namespace

// Takes the analysis by value so that its lists can move into the report at the end. tellIdle has
// to run before that, while they are still filled.
void reportSingular(const PassSystem& system, lu::Analysis structural, SolveReport& report) {
  const int rank = structural.rank;
  if (system.settings.older) {
    const std::string text = std::to_string(rank);
    say("Error return from MC23A since   MATRIX IS STRUCTURALLY SINGULAR, RANK = {}",
        std::string(6 - std::min<std::size_t>(text.size(), 6), ' ') + text);
    say(" Error return from MA28A because    ERROR RETURN FROM MC23A/AD");
  }
  say("\n  %% Left-hand-side matrix is STRUCTURALLY singular.");
  say("   This indicates that either the exogenous/endogenous split is not");
  say("    appropriate or else there is an error in the model implementation.");
  if (!system.settings.older) say("   (Structural rank is {}.)", rank);
  // With 100 equations and a structural rank of 97 the deficiency is 3.
  say("\n Structural rank is {}. Hence rank deficiency is {}.", rank, system.size() - rank);
  ovmanref::manreftt("ovd3.15.1");
  tellIdle(system, rank, structural.idleRows, structural.idleColumns);
  report.singular = true;
  report.failure = "E-LHS structurally singular";
  report.idleRows = std::move(structural.idleRows);
  report.idleColumns = std::move(structural.idleColumns);
  // From here on the report speaks of equations and variables, whichever way round the matrix was
  // factorised; the loop below then makes the places count from 1.
  if (system.transposed()) std::swap(report.idleRows, report.idleColumns);
  for (auto* idle : {&report.idleRows, &report.idleColumns}) {
    for (int& place : *idle) ++place;
  }
}

// Unlike the structural case, this one prints the idle equations and variables without storing
// them in the report, which gets just the flag and the failure code.
void reportSingular(const PassSystem& system, const lu::Outcome& numerical, SolveReport& report) {
  if (system.settings.older) {
    say(" ERROR RETURN FROM MA30A/AD BECAUSE MATRIX IS NUMERICALLY SINGULAR");
    say(" Error return from MA28A because    ERROR RETURN FROM MA30A/AD");
  }
  say("\n  %% Left-hand-side matrix is NUMERICALLY singular.");
  if (!system.settings.older) say("  (Numerical rank seems to be {}.)", numerical.rank);
  tellIdle(system, numerical.rank, numerical.idleRows, numerical.idleColumns);
  // A full list means that the search hit its limit, so the user is warned that the list may be
  // incomplete.
  if (numerical.idleRows.size() == lu::mostIdle) {
    say(" (The search for such equations and variables ends after {}. There may be more.)", lu::mostIdle);
  }
  report.singular = true;
  report.failure = "E-LHS numerically singular";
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

// Goes through the entries once, tallying rows and columns together, then makes four checks. None
// of them cuts the others short, so the user sees the problems of rows and columns in one run.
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
  // Rows whose entries are all zero are told apart from empty ones, because they have positions
  // and so may still be structurally sound.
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
  // Zero rows and columns don't count here: they are reported, but kgsim goes on and leaves the
  // verdict to the factorisation.
  return emptyRow || emptyColumn;
}
