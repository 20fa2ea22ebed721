// The whole system and what can be said of it before a closure is chosen.

#include "eqsystem/whole_matrix.h"

#include "eqsystem/names.h"
#include "registry/rxinc1.h"
#include "solve/line_contents.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

// Gathers the coefficients of all equations as loose entries, placed by row and column of the
// whole system, and tells what is wrong with them whatever the closure. Submatrices come one at a
// time through receive(), which checks the limit, moves local positions to whole ones and keeps
// the size of the submatrix for tellReceived(). Once they are all in, eqrcz2() goes through the
// entries, tallies them by row and by column, and reports the lines that hold nothing or only
// zeros.
void refuseTooManyEntries(std::size_t entries, std::string_view where) {
  if (entries <= equations::mostEntries) return;
  say("\n %% It seems that there are more than {} nonzeros {}\n   At present Orvane does not allow this.",
      equations::mostEntries, where);
  ovmanref::manreftt("ovd9.4.1.1");
  fail("E-MMNZ too large");
}

void WholeMatrix::reserve(std::size_t entries) {
  entries_.reserve(entries);
}

void WholeMatrix::receive(int equation, int variable, std::span<const Entry> entries) {
  // Tested before the first add(), with the new entries counted in. A total equal to the limit
  // still passes.
  refuseTooManyEntries(entries_.size() + entries.size(), "in the Equations Matrix.");
  // Positions in a submatrix start anew for each one. If rowbf() gives 10, its row 3 becomes row
  // 13 of the system.
  const int rows = rxinc1::rowbf(equation), columns = rxinc1::colbf(variable);
  for (const Entry& entry : entries) add(rows + entry.row, columns + entry.column, entry.value);
  received_ = entries.size();
}

namespace {

/// Nonzeros of a submatrix.
void klecnz(int nonzeros) {
  say("    (Number of nonzeros is {}.)", nonzeros);
}

}  // namespace

void WholeMatrix::tellReceived() const {
  klecnz(static_cast<int>(received_));
}

namespace {

void sayImpossible(const char* how) {
  say("  This makes it IMPOSSIBLE TO CARRY OUT A SIMULATION\n   using this Equations file since any LHS "
      "Matrix will be\n   {}",
      how);
  ovmanref::manreftt("ovd3.15.1");
  ovmanref::manreftt("ovd3.15.2");
}

void sayExogenous() {
  say("  In a simulation, the corresponding components of the\n"
      "   relevant variables must be made EXOGENOUS.");
}

}  // namespace

bool eqrcz2(const WholeMatrix& matrix) {
  Routine here{"EQRCZ2"};
  // Sized by the totals, not by the entries: a line that no entry reaches can only be found when
  // it has a place of its own.
  LineContents rows(rxinc1::totrow), columns(rxinc1::totcol);
  for (const Entry& entry : matrix.entries()) {
    rows.add(entry.row, entry.value);
    columns.add(entry.column, entry.value);
  }

  const bool emptyRow = rows.tell(
      Content::Nothing,
      "\n %% SERIOUS PROBLEM.\n  Each of the following equations has no coefficients shown:", oveqn0);
  if (emptyRow) sayImpossible("structurally singular.");
  if (rows.tell(Content::Zeros,
                "\n %% SERIOUS PROBLEM.\n  In each of the following equations, the\n"
                "   only coefficients shown are zero.",
                oveqn0)) {
    sayImpossible("numerically singular and may be structurally singular.");
  }
  const bool emptyColumn = columns.tell(
      Content::Nothing, "\n FOR INFORMATION ONLY\n  Each of the following columns has no coefficients shown.",
      eqdvlh);
  // A column without coefficients is no error, since an exogenous variable leaves its column out
  // of the matrix to be solved.
  if (emptyColumn) sayExogenous();
  const bool zeroColumn =
      columns.tell(Content::Zeros,
                   "\n FOR INFORMATION ONLY\n  In each of the following columns,\n   the only "
                   "coefficients shown are zero.",
                   eqdvlh);
  if (zeroColumn) sayExogenous();
  // Rows of zeros have been told as well but don't make this true, because they do have entries.
  return emptyRow;
}
