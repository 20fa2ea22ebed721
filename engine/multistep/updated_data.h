#pragma once
// The updated data that two or three multi-step calculations point to.

#include <span>

#include "dataio/data_versions.h"
#include "multistep/accuracy.h"

struct ExtrapolatedData {
  DataVersion data;
  AccuracyTally accuracy;  ///< of all updated values, with three calculations
  bool inRange = true;     ///< no value left the range of its coefficient
};

/// Extrapolates the updated data of the calculations of a subinterval value by value and shows how accurate
/// they are. The data of a single calculation pass through.
ExtrapolatedData kgudex(const extrapolation::Calculations& calculations, std::span<const DataVersion> made);
