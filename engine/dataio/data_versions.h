#pragma once
// Versions of the data. The first pass of a run takes all data from the files. From then on the values that
// updates change stay in memory: after the updates of a pass they stand in the update arrays (ssutp), and the
// reads of the next pass fetch them from there. The driver moves between versions with three calls:
//
//   start of a subinterval, after the reads and formulas of its first pass    start = currentData()
//   end of multi-step calculation k, after its last updates                   made[k] = updatedData()
//   before calculation 2 and 3, and before a subinterval is done again        useData(start)
//   after the extrapolation: the next subinterval and the reports after the simulation go on from its result
//                                                                             useData(extrapolated)
//   after the last subinterval                                                writeUpdatedFiles()

#include <filesystem>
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
/// The next reads fetch these data.
void useData(const DataVersion& version);

/// A version as a file, for another process of the run.
void saveData(const DataVersion& version, const std::filesystem::path& file);
DataVersion loadData(const std::filesystem::path& file);
