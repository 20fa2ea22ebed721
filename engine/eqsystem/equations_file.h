#pragma once
// The Equations file keeps the linear system of a run's first pass, for other programs and for runs that
// start from it. The driver's calls:
//
//   a run that writes one     WholeMatrix matrix; the equations of the first pass are delivered to it;
//                             kgoreq(name, matrix); system.begin(shocks); system.take(matrix);
//   a run that starts from    startFromValues(slcFile) in place of the preliminary pass;
//   one, with the values of   on the first pass no formulas and no equations run:
//   the run that wrote it     system.begin(shocks); system.take(rdeq4(name));

#include <filesystem>

#include "eqsystem/whole_matrix.h"

/// Writes the file. It is kept although the run then fails when an equation holds nothing, since it helps to
/// find out why.
void kgoreq(const std::filesystem::path& name, const WholeMatrix& matrix);

/// Reads the matrix. Refuses a file of another model, or of the same one with other sets.
WholeMatrix rdeq4(const std::filesystem::path& name);

/// Takes the sets and the values of all coefficients from the coefficient-value (SLC) file of an earlier run.
void startFromValues(const std::filesystem::path& slcFile);
