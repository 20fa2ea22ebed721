#pragma once
// Coefficient-value files: all coefficients with what a reader needs to label them, before the simulation
// (SLC file), after it (UDC file) and on average (AVC file). A run without a simulation can write its values
// to a CVL file.

#include <string>

#include "dataio/history.h"
#include "harfile/header_array.h"

/// Of their layout; a run starts from no other.
inline constexpr int coefficientFileVersion = 6;

/// Their names, empty for those that this run doesn't write. Written while the run is set up.
struct CoefficientFiles {
  std::string slc = {}, udc = {}, avc = {}, cvl = {};
  std::string timeStamp = {};  ///< that the Solution file carries too
  bool withReports = false;    ///< whose sets and coefficients are added after the simulation
};
inline CoefficientFiles coefficientFiles;

/// Writes what is due after the formulas of a pass: values before the simulation on the first pass, updated
/// values and those of the reports on the passes after it.
void kgwacv();

/// Writes the values that a calculation ends with to a file of their own, beside the UDC file.
void writeReachedCoefficients(int calculation);

/// Adds an array to the file of the values before the simulation, if this run writes one.
void addToCoefficientFile(const har::Header& header, const std::vector<float>& values);

/// Finishes the files at the end of a run and works out the averages.
void finishCoefficientFiles();
