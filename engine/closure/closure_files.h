#pragma once
// The files that the closure and the shocks come from, and those that keep or describe the closure.

#include <filesystem>

namespace closure {
// To be written; empty for those that the run doesn't write.
inline std::filesystem::path newLuFile;         ///< keeps the closure with the pivots of the first solution
inline std::filesystem::path newEnvironment;    ///< keeps the closure
inline std::filesystem::path information;       ///< describes it
inline std::filesystem::path setsAndVariables;  ///< describes what can be chosen
}  // namespace closure

/// Enters an Environment file that this run makes. It can be saved more than once.
void enterNewEnvironment(const std::filesystem::path& name);

/// Takes the names from the Command file and enters all these files in the register. Comes while the run is
/// set up, and once more when the closure is due, since the user's answers may have named others.
void nameClosureFiles();
