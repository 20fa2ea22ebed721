#pragma once
// Data files with arrays that a test adds.

#include "harfile/header_array.h"

/// Begins a file anew with all arrays that it has.
inline har::Writer longer(const std::filesystem::path& path) {
  har::Reader old(path);
  har::Writer file(path);
  for (const std::string& name : old.names()) file.copy(old, name);
  return file;
}
