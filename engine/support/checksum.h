#pragma once
// Tells whether a file is still the one that somebody knew.

#include <cstdint>
#include <filesystem>

/// A number that any change of the file's bytes changes. Fails when the file can't be read.
std::uint64_t checksumOf(const std::filesystem::path& file);
