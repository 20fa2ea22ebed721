#pragma once
// The C++ text of the model's statements and of the groups that call them in order.

#include <string>
#include <vector>

#include "parser/model_tree.h"

namespace translation {

using Lines = std::vector<std::string>;

/// One group with the routines that it calls.
struct GroupCode {
  std::string name;
  Lines routines;
  Lines steps;  ///< what the group does, in order
};

/// All groups of the model, stage by stage.
struct Groups {
  std::vector<GroupCode> formulas, equations, backsolves, updates;
};
Groups groupsOf(const language::Model& model);

/// A text as C++ writes it, in quotation marks.
std::string quoted(const std::string& text);

}  // namespace translation
