#pragma once
// The records of each statement for the auxiliary statement file.

#include "parser/model_tree.h"
#include "registry/statement_layout.h"

namespace translation {

/// The letter that tells how the element names of a set arise.
char namesFrom(language::SetDeclaration::Source source);

/// What a read, write or display is about: a coefficient, a variable, minus a set, or in displays minus a
/// variable.
int quantityNumber(const language::Statement& statement);

/// All statements in the order of the model's drivers. The registry must be filled.
axs::Contents statementRecords(const language::Model& model);

}  // namespace translation
