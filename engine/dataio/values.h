#pragma once
// Values of coefficients and variables by number, as lists in the order of their components. Who only wants
// to look at them where they lie takes a View (ssctp, ssvtp, ssutp).

#include <optional>
#include <span>
#include <vector>

#include "dataio/section.h"

/// Which values of a coefficient: those of this pass, or those that its update has made.
enum class ValueKind { Current, Updated };

/// The values of a coefficient or variable, or of a part of it. Whole numbers become reals.
std::vector<float> kgcuvtv(Named array, ValueKind which = ValueKind::Current);
std::vector<float> kgcuvtv(const Section& section, ValueKind which = ValueKind::Current);

/// The levels values that belong to a variable as the data are now; nothing when it has none.
std::optional<std::vector<float>> levelsOf(int variable);

/// The values of an integer coefficient or set mapping.
std::vector<int> integerValues(const Section& section);
/// Whole numbers where the section has them, else reals.
SectionValues valuesOf(const Section& section);

/// Sets all values of a real coefficient or a variable. As many values as it has components must be given.
void kg1datcv(Named array, std::span<const float> values);
