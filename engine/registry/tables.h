#pragma once
// The auxiliary table file: the model's tables, each column under a header of its own. One list of headers
// writes the file from the registry and fills the registry from it.

#include <filesystem>
#include <string>

#include "harfile/header_array.h"
#include "support/constants.h"
#include "support/store.h"

namespace axt {

/// Of the translator and the engine; they must be the same.
inline constexpr int release = constants::releaseNumber;

/// Who wrote the file, and from what.
struct Identity {
  /// Must equal that of the statement file and the program.
  Store<std::string> creation = Store<std::string>(1);
  /// The model's description and the translator's option file.
  Store<std::string> sources = Store<std::string>(2);
  Store<int> releases = Store<int>(2, release);  ///< the second one counts
  Store<std::string> compiler = Store<std::string>(1, "GF64");
  Store<char> libraries = Store<char>(1, 'y');  ///< 'y': written for these libraries
};

/// Empties every table, so that a model can be entered row by row.
void clear();
void write(const std::filesystem::path& path, Identity identity);
Identity readIdentity(har::Reader& file);

}  // namespace axt

/// Fill the registry: statements, coefficients, sets, subsets, files, reads, writes and updates; then
/// variables and equations. How many there are of each is known from the statement file, which is read
/// before.
void kgrxt1(har::Reader& file);
void kgrxt2(har::Reader& file);
