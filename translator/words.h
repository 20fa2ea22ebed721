#pragma once
// A generated statement in full words, as the report of an arithmetic error shows it: items of four
// characters, a letter for the kind and up to three characters of its name or number.

#include "parser/model_tree.h"
#include "registry/statement_layout.h"

namespace translation {

axs::Words wordsOf(const language::Model& model, const language::Statement& statement);
axs::Words wordsOf(const language::Model& model, const language::Equation& equation,
                   const language::Submatrix& submatrix);

}  // namespace translation
