#pragma once
// The model's data files. Each logical file of the model is bound once to a real file; the run reads data
// files and never changes one. What the run writes appears under its name when it is whole.

#include <array>
#include <functional>
#include <string>

#include "dataio/history.h"
#include "harfile/header_array.h"
#include "support/text_file.h"

namespace axs {
struct DataStatement;
}

/// Updated versions of data that no file held; empty when the run doesn't write them.
struct OtherUpdatedData {
  std::string typed;    ///< by the user
  std::string initial;  ///< made by the model's initial formulas
  /// All that no Header Array file held, after each calculation of a multi-step solution.
  std::array<std::string, 3> calculations;
};
inline OtherUpdatedData otherUpdatedData;

/// Binds the logical files to real ones from the Command file or by asking, once before the first pass, and
/// opens each to prove that it can be used. The names stand in rxinc5::afn and in otherUpdatedData. A run
/// that starts from an Equations file has its values from there and needs no file that it would only read.
void kgoadf(bool startsFromEquations = false);

/// Refuses data files that the reports after the simulation couldn't use. Comes when the sets are known.
void checkReportData();

/// Whether data that a run updates have no Header Array file of their own: they come from a text file, the
/// user or the model's initial formulas.
bool hasNoArrayFile(const axs::DataStatement& write);

/// Whether the reports after the simulation write to a new file too: by their own statements, or because what
/// writes all sets adds theirs.
bool isWrittenLater(int file);

/// Ends the writes of a pass, after its formulas and extra statements: new files that nothing more is written
/// to are finished.
void kgcdf();

/// Decides what will stand on the updated version of each Header Array file, and refuses what couldn't be
/// written there. A run that starts from an Equations file may lack originals: those that something is copied
/// from must be there. Comes when the files are bound.
void planUpdatedFiles(bool startsFromEquations);
/// Writes the updated version of every data file that has one: all that was read from it, with the values
/// that the coefficients have now. calculation: these are the data of one multi-step calculation, which are
/// written if the user wants them.
void writeUpdatedFiles(const SimulationMethod& simulation, int calculation = 0);

/// Finishes the new files that the run has written: data, displays and values of coefficients. Without this
/// call, as in a run that fails, they don't appear.
void finishNewFiles();

/// Files that are written one after the other. When one can't be, the next are worth having all the same; the
/// end fails as the first did.
class OneByOne {
 public:
  void write(const std::function<void()>& file);
  void end() const;

 private:
  std::string failure_;
};

// The files behind the logical ones. They are opened when they are first asked for.
har::Reader& headerArrayFile(int file);
/// A text file is asked for its array of this number, which is read next; 0 only opens it.
TextFile& textFile(int file, int array);
har::Writer& newHeaderArrayFile(int file);
TextFile& newTextFile(int file);
