#pragma once
// The Equations file keeps the linear system of a run's first pass, for other programs and for runs that
// start from it.

#include <filesystem>

#include "eqsystem/whole_matrix.h"

/// Writes the file. It is kept although the run then fails when an equation holds nothing, since it helps to
/// find out why.
void kgoreq(const std::filesystem::path& name, const WholeMatrix& matrix);

/// Reads the matrix. Refuses a file of another model, or of the same one with other sets.
WholeMatrix rdeq4(const std::filesystem::path& name);

/// Refuses an Equations file when the values that the run starts from give other equations.
void compareEquations(const WholeMatrix& onFile, const WholeMatrix& fromValues);

/// Takes the sets and the values of all coefficients from the coefficient-value (SLC) file of an earlier run.
/// No preliminary pass and no formulas of the first pass run then.
void startFromValues(const std::filesystem::path& slcFile);
