#pragma once
// The model's data files. Each logical file of the model is bound once to a real file; the run reads data
// files and never changes one. What the run writes appears under its name when it is whole.

#include "dataio/history.h"
#include "harfile/header_array.h"
#include "support/text_file.h"

/// Which versions of the data a run writes.
struct DataFileUse {
  bool newFiles = true;         ///< the files that write statements fill
  bool updatedFiles = true;     ///< the updated versions of the data read
  bool formulaInitial = false;  ///< the updated versions of data that the model itself made at first
};

/// Binds the logical files to real ones from the Command file or by asking, once before the first pass, and
/// opens each to prove that it can be used. The names stand in rxinc5::afn: 1 the file itself, 2 its updated
/// version.
void kgoadf(const DataFileUse& use);

/// Ends the reads and writes of a pass, after its formulas and extra statements: the next pass reads text
/// files from their start, and new files that nothing more is written to are finished.
void kgcdf();

/// Writes the updated version of every data file that has one: the values in the update arrays, and all else
/// that was read from it as it is now.
void writeUpdatedFiles(const SimulationMethod& simulation);

/// Finishes the new files that the run has written. Without this call, as in a run that fails, they don't
/// appear.
void finishNewFiles();

// The files behind the logical ones. They are opened when they are first asked for.
har::Reader& headerArrayFile(int file);
TextFile& textFile(int file);
har::Writer& newHeaderArrayFile(int file);
TextFile& newTextFile(int file);
