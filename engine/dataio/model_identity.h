#pragma once
// What the user calls the model in the Command file. Equations, Environment and Solution files carry it.

#include <string>
#include <vector>

/// The name, the version number and the identifier of the model; "", "1" and "" when they aren't given.
const std::vector<std::string>& modelIdentity();

inline constexpr const char* modelIdentityLongName = "Model name, version number and model identifier";
