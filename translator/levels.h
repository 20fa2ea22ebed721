#pragma once
// Linearises equations that are written in levels.

#include <vector>

#include "parser/model_tree.h"

namespace translation {

/// left - right, or left alone if the right side is 0.
language::Expression difference(language::Expression left, language::Expression right);

/// What a small change of each variable adds to an expression. A variable that stands in it by itself, not by
/// its level, is a change. Sums that get copied are given indices of their own. What can't be linearised is a
/// Complaint.
std::vector<language::Submatrix> changesOf(const language::Model& model, const language::Expression& levels,
                                           std::vector<language::Index>& indices);

/// The value of the expression before anything changes.
language::Expression valueOf(language::Expression levels);

}  // namespace translation
