#pragma once
// The two files beside the program that describe its model to it: the statement file (.axs) and the table
// file (.axt).

#include <filesystem>
#include <string>
#include <string_view>

/// Loads both files into the registry. They must stem from the same translation as the program, whose
/// creation text is given; without the date check only from the same release. The stem is the path without
/// the suffixes. Answers the line by which the program signs its files: its name, its date and the model's
/// description.
std::string loadAuxiliaryFiles(const std::filesystem::path& stem, std::string_view programCreation,
                               bool checkDates = true);
