#pragma once
// What a piece of the model makes use of. The program runs a formula only when something needs its
// coefficient, so a coefficient missing here means stale values without any message.

#include <vector>

#include "parser/model_tree.h"

namespace translation {

/// Coefficients, variables and subset relations, each once, in the order in which they are met. Set mappings
/// are coefficients too.
struct Uses {
  std::vector<int> coefficients, variables, subsets;

  void add(const language::Expression& expression);
  void add(const std::vector<language::Argument>& arguments);
  void add(const std::vector<language::Quantifier>& quantifiers);
  void add(const language::Submatrix& submatrix);
  /// Everything that a generated statement uses beside the value that it makes.
  void add(const language::Statement& statement);
};

/// The coefficients whose values an expression works with. Conditions only choose among them, anew in every
/// pass.
std::vector<int> valuesIn(const language::Expression& expression);

}  // namespace translation
