#pragma once
// Transfer statements copy arrays as they stand from a data file: one by its name, all that the model doesn't
// read, or all that it doesn't write.

#include "harfile/header_array.h"
#include "statements/pass.h"

/// Carries out transfer statement t (its number in rxinc5::trhd) once, on the first pass. What goes to the
/// updated version of the file itself is copied when that is written.
void kgtrhd(const Pass& pass, int t);

/// Copies what the transfer statements send from a data file to its updated version.
void transferToUpdated(int file, har::Writer& out);
