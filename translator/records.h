#pragma once
// The records of each statement for the auxiliary statement file.

#include <optional>

#include "parser/model_tree.h"
#include "registry/statement_layout.h"

namespace translation {

/// What the record of a submatrix holds: a constant or an array of reals, with a sign, needs no arithmetic
/// when the program runs. Nothing for one that needs code of its own.
std::optional<axs::SubmatrixRecord> recordOf(const language::Model& model, const language::Equation& equation,
                                             const language::Submatrix& submatrix);

/// All statements in the order of the model's groups. The registry must be filled.
axs::Contents statementRecords(const language::Model& model);

}  // namespace translation
