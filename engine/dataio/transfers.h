#pragma once
// Transfer statements copy arrays as they stand from a data file: one by its name, all that the model doesn't
// read, or all that it doesn't write.

#include <vector>

#include "statements/pass.h"

/// The arrays that transfer statement t (its number in rxinc5::trhd) copies, by their places on the file: a
/// header may stand there twice.
std::vector<std::size_t> placesTransferred(int t);

/// Carries out transfer statement t once, on the first pass. What goes to the updated version of the file
/// itself is copied when that is written.
void kgtrhd(const Pass& pass, int t);
