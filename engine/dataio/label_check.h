#pragma once
// Check on read: whether the sets and elements that an array had when it was written are those of the model.

#include <string_view>

#include "dataio/section.h"
#include "harfile/header_array.h"
#include "support/severity.h"

/// What a discrepancy means. Written while the run is set up.
struct CheckOnRead {
  Severity sets = Severity::Warn;
  Severity elements = Severity::Fatal;
  Severity coefficients = Severity::Ignore;
  bool exact = false;  ///< arguments of size 1 and single elements must agree too
};
inline CheckOnRead kgchel;

/// Compares what stands with an array with what the model expects of it, and reports the first discrepancy
/// that matters.
void kgcse(const har::Header& found, const std::filesystem::path& file, std::string_view coefficient,
           const Section& expected);
