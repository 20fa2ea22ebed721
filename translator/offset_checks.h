#pragma once
// An index can be moved by some periods, K(t-1), as long as that leads to a period of the wanted set. Where
// the ends of the sets come from data, only the program can tell.

#include "parser/model_tree.h"
#include "statement_code.h"

namespace translation {

/// Calls that check all moved indices of a statement on the pass that fixes the sets.
Lines offsetChecks(const language::Model& model, const language::Statement& statement);
Lines offsetChecks(const language::Model& model, const language::Equation& equation);

}  // namespace translation
