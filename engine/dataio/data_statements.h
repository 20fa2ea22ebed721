#pragma once
// The data statements of the model: reads, writes and displays of coefficients, variables, set mappings and
// sets.

#include "statements/pass.h"

namespace axs {
struct DataStatement;
}

/// Carries out a data statement if this pass wants it. Generated code calls it at its place in model order.
void kgscrs(const Pass& pass, int item);
/// The same for a statement that isn't the model's own, as a Command file may add them.
void kgscrs(const Pass& pass, const axs::DataStatement& statement);

/// Which array of its text file a read takes, by its number. The file holds its arrays in the order of the
/// model's reads, whether these run or not.
int placeOnFile(int read);

/// Whether a data statement has anything to do on a pass. isPlanned: what rxinc5::doig says of it.
/// wasRead: the run has read these data already.
bool isDue(const axs::DataStatement& statement, bool isPlanned, const Pass& pass, bool wasRead);

/// Coefficients with values from an earlier run have them already: the simulation doesn't read these data
/// again.
void skipReads();
