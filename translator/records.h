#pragma once
// The records of each statement for the auxiliary statement file.

#include "parser/model_tree.h"
#include "registry/statement_layout.h"

namespace translation {

/// All statements in the order of the model's drivers. The registry must be filled.
axs::Contents statementRecords(const language::Model& model);

}  // namespace translation
