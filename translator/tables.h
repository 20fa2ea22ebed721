#pragma once
// Writes the two auxiliary files of a program: the statement file (.axs) and the table file (.axt).

#include <filesystem>
#include <string>

#include "parser/model_tree.h"

namespace translation {

/// Where a program comes from. The program must carry the same creation text.
struct Origin {
  std::string creation;     ///< for example "at 22:10:23 on 29-NOV-2013"
  std::string description;  ///< the model's description file
};

/// Fills the registry from the model and writes STEM.axs and STEM.axt.
void writeAuxiliaryFiles(const language::Model& model, const std::filesystem::path& stem,
                         const Origin& origin);

}  // namespace translation
