// The whole system and what can be said of it before a closure is chosen.

#include "eqsystem/whole_matrix.h"

#include "eqsystem/names.h"
#include "manual/references.h"
#include "registry/rxinc1.h"
#include "support/assertions.h"
#include "support/failure.h"
#include "support/messages.h"

void WholeMatrix::reserve(std::size_t entries) {
  entries_.reserve(entries);
}

void WholeMatrix::receive(int equation, int variable, std::span<const Entry> entries) {
  const int rows = rxinc1::rowbf(equation), columns = rxinc1::colbf(variable);
  for (const Entry& entry : entries) add(rows + entry.row, columns + entry.column, entry.value);
  received_ = entries.size();
}

void WholeMatrix::tellReceived() const {
  klecnz(static_cast<int>(received_));
}

namespace {

/// What is known of one row or column.
enum class Content : char { Nothing, Zeros, Values };

/// Names the rows or columns with this content under a heading; answers whether there are any.
bool name(const std::vector<Content>& all, Content content, messages::Text<> heading,
          std::string (*nameOf)(int)) {
  bool found = false;
  for (std::size_t i = 0; i < all.size(); ++i) {
    if (all[i] != content) continue;
    if (!found) say(heading);
    found = true;
    say("   {}", nameOf(static_cast<int>(i) + 1));
  }
  return found;
}

void sayImpossible(const char* how) {
  say("  This makes it IMPOSSIBLE TO CARRY OUT A SIMULATION\n   using this Equations file since any LHS "
      "Matrix will be\n   {}",
      how);
  ovmanref::manreftt("ovd3.15.1");
  ovmanref::manreftt("ovd3.15.2");
}

void sayExogenous() {
  say("  In a simulation, the corresponding components of the\n   relevant variables must be made "
      "EXOGENOUS.");
}

}  // namespace

bool eqrcz2(const WholeMatrix& matrix) {
  Routine here{"EQRCZ2"};
  std::vector<Content> rows(static_cast<std::size_t>(rxinc1::totrow)),
      columns(static_cast<std::size_t>(rxinc1::totcol));
  for (const Entry& entry : matrix.entries()) {
    const Content content = entry.value == 0 ? Content::Zeros : Content::Values;
    for (Content* line : {&rows[static_cast<std::size_t>(entry.row - 1)],
                          &columns[static_cast<std::size_t>(entry.column - 1)]})
      *line = std::max(*line, content);
  }

  const bool emptyRow =
      name(rows, Content::Nothing,
           "\n %% SERIOUS PROBLEM.\n  Each of the following equations has no coefficients shown:", oveqn0);
  if (emptyRow) sayImpossible("structurally singular.");
  if (name(rows, Content::Zeros,
           "\n %% SERIOUS PROBLEM.\n  In each of the following equations, the\n   only coefficients shown "
           "are zero.",
           oveqn0)) {
    sayImpossible("numerically singular and may be structurally singular.");
  }
  const bool emptyColumn =
      name(columns, Content::Nothing,
           "\n FOR INFORMATION ONLY\n  Each of the following columns has no coefficients shown.", eqdvlh);
  if (emptyColumn) sayExogenous();
  const bool zeroColumn = name(columns, Content::Zeros,
                               "\n FOR INFORMATION ONLY\n  In each of the following columns,\n   the only "
                               "coefficients shown are zero.",
                               eqdvlh);
  if (zeroColumn) sayExogenous();
  return emptyRow;
}
