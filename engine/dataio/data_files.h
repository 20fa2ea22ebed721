#pragma once
// The model's data files. Each logical file of the model is bound once to a real file; the run reads data
// files and never changes one. What the run writes appears under its name when it is whole.
//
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

#include "harfile/header_array.h"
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

/// Binds the logical files to real ones from the Command file or by asking, once before the first pass, and
/// opens each to prove that it can be used. The names stand in rxinc5::afn: 1 the file itself, 2 its updated
/// version.
void kgoadf();

/// The Header Array file behind a logical file, open for reading.
har::Reader& headerArrayFile(int file);

/// Ends the reads and writes of a pass, after its formulas and extra statements: the next pass reads text
/// files from their start, and new files that nothing more is written to are finished.
void kgcdf();

/// Writes the updated version of every data file that has one: the values in the update arrays, and all else
/// that was read from it as it is now.
void writeUpdatedFiles();

/// Finishes the new files that the run has written. Without this call, as in a run that fails, they don't
/// appear.
void finishNewFiles();
