#pragma once
// The files that a run writes beside its data: how they are named, and what is told of them at the end. Each
// appears under its name when it is whole, so a run that fails leaves the files of an earlier one as they
// were.

#include <filesystem>
#include <string_view>

/// Names that no other record holds; empty when the run doesn't write the file.
struct RunFiles {
  std::filesystem::path solution;
  std::filesystem::path accuracy;      ///< the Extrapolation Accuracy file
  std::filesystem::path progress;      ///< with automatic accuracy, a line for each subinterval
  std::filesystem::path equations;     ///< keeps the linear system of the first pass
  std::filesystem::path pivots;        ///< what passes tell later ones of their pivots
  std::filesystem::path condensation;  ///< a text on what condensation made of the model

  std::filesystem::path earlierClosure;  ///< the Solution file whose closure this one's is compared with

  // A run can start from the linear system of an earlier one and the values of coefficients there.
  std::filesystem::path oldEquations, oldValues;
};
inline RunFiles runFiles;

/// Gives each file that this run writes its name, from the Command file or after the Solution file, and hands
/// it to the room that writes it. Comes after kgondf().
void nameRunFiles();

/// The values of an earlier run's failed assertions would look like this one's. They go when all files of the
/// run are known.
void dropOldFailedValues();

/// The end of a run, good or bad: names the files that it has made.
void kgcmf(bool hasFailed);
