#pragma once
// Writes a model's C++ code: its arrays, a routine for each statement, the groups that call them in order,
// and the table that the engine knows the model by.

#include <filesystem>
#include <string>

#include "parser/model_tree.h"
#include "registry/auxiliary_files.h"

namespace translation {

/// By what the program knows its two auxiliary files.
struct AuxiliaryIdentity {
  std::string creation;  ///< the text that stands in both
  AuxiliaryChecksums checksums;
};

/// Writes program.h, program_table.cpp, and the groups with their statements to program_1.cpp and so on, in
/// as many files as asked for. All names stand in a namespace that is named for the model. A file that would
/// not change is left alone, so that it isn't compiled again.
void writeCode(const language::Model& model, const AuxiliaryIdentity& auxiliary,
               const std::filesystem::path& folder, int files);

}  // namespace translation
