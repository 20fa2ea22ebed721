#pragma once
// The two files beside the program that describe its model to it: the statement file (.axs) and the table
// file (.axt).

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

/// Checksums of the statement file and the table file.
using AuxiliaryChecksums = std::array<std::uint64_t, 2>;
AuxiliaryChecksums checksumsOfAuxiliaryFiles(const std::filesystem::path& stem);

/// Loads both files into the registry. They must stem from the same translation as the program, whose
/// creation text is given, and be as they were then, when their checksums are given. The stem is the path
/// without the suffixes. Answers the line by which the program signs its files: its name, its date and the
/// model's description.
std::string loadAuxiliaryFiles(const std::filesystem::path& stem, std::string_view programCreation,
                               const std::optional<AuxiliaryChecksums>& checksums = {});
