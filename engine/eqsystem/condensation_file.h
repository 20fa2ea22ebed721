#pragma once

#include <filesystem>

/// Writes the Condensation Information file, a text: what condensation made of every equation and variable,
/// the largest first.
void kgcnsi(const std::filesystem::path& name);
