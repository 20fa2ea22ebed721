#pragma once
// The model as the registry holds it, for statements that refer to it.

#include "parser/model_tree.h"

/// Its sets, subsets, files, coefficients and variables, and its reads and writes as far as they say what
/// stands on which file.
language::Model registeredModel();
