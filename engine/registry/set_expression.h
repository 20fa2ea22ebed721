#pragma once
// Sets defined by an expression over other sets.

#include <string>
#include <vector>

/// The element names of the set that an expression defines, in order. Terms are those of module kgbas1.
std::vector<std::string> kgstexp(int set);
