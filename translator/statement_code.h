#pragma once
// The C++ text of the model's statements and of the drivers that run them in order.

#include <string>
#include <vector>

#include "parser/model_tree.h"

namespace translation {

using Lines = std::vector<std::string>;

/// One driver with the routines that it calls.
struct DriverCode {
  std::string name;
  Lines routines;
  Lines steps;  ///< what the driver does, in order
};

/// All drivers of the model, stage by stage.
struct Drivers {
  std::vector<DriverCode> formulas, equations, backsolves, updates;
};
Drivers driversOf(const language::Model& model);

/// A text as C++ writes it, in quotation marks.
std::string quoted(const std::string& text);

}  // namespace translation
