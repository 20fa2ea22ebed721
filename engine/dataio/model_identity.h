#pragma once
// What the user calls the model. Equations, Environment, LU and Solution files carry it.

#include <filesystem>
#include <string>

#include "harfile/header_array.h"

struct ModelIdentity {
  std::string name = {};
  int version = 1;
  std::string identifier = {};
};
inline ModelIdentity modelIdentity;  ///< of this run; written while it is set up

/// Takes it from the Equations file that the run starts from, or else from the Command file.
void takeModelIdentity(const std::filesystem::path& equationsFile);

void wmodel(har::Writer& file, const ModelIdentity& identity);
ModelIdentity rmodel(har::Reader& file);
