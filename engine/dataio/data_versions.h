#pragma once
// Versions of the data. The first pass of a run takes all data from the files. From then on data stay in
// memory: what no update changes keeps its place, and new values of the rest stand in the update arrays
// (ssutp) until the next pass takes them. The driver moves between versions.

#include <vector>

#include "support/store.h"

/// The values of all coefficients that updates change, at one moment of the run.
struct DataVersion {
  Store<std::vector<float>> values;  ///< by coefficient number, in component order; empty for the others
};

/// The data that this pass works with.
DataVersion currentData();
/// The data that the updates of this pass have made.
DataVersion updatedData();

/// The coefficients take the values of a version.
void useData(const DataVersion& version);
/// The coefficients take the values that the last updates have made.
void takeUpdatedData();
