#pragma once
// The Display file: values of coefficients and variables as labelled tables on pages.

#include <filesystem>
#include <string_view>

#include "dataio/printed_table.h"

/// Written while the run is set up.
struct DisplayFile {
  std::filesystem::path name;  ///< of the "display file" statement
  TableLayout layout;
};
inline DisplayFile displayFile;

/// Shows the values of a coefficient or variable, or of a part of it, under a heading that says what they
/// are. The first one creates the file.
void kgdsp(const Section& section, const SectionValues& values, std::string_view label);

/// Finishes the file.
void finishDisplayFile();
/// The run has failed: what it has shown so far stays under the working name.
void keepDisplayFile();
