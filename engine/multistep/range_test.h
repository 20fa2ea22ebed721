#pragma once
// Ranges that the model declares for its coefficients, and what is told of values outside.

#include <array>
#include <span>

#include "dataio/data_versions.h"

/// Which values are tested.
enum class Tested {
  Initial,      ///< on the first pass of the run
  Updated,      ///< after a step
  Extrapolated  ///< at the end of a subinterval
};

/// How often values have been found outside in the run, by what was tested: every initial value counts, and
/// of the others the first of a coefficient.
inline std::array<int, 3> rangeFailures{};

/// The data that the simulation starts from.
inline DataVersion startingData;

/// What ends at its bound, such as a stock that is sold to the last piece, misses it by rounding. At the end
/// of the simulation this puts such values of a coefficient on their bound.
void putOnBound(int coefficient, std::span<float> values);

/// Tests values of a coefficient, if it has a range and the user wants that. False when they are outside and
/// the user doesn't take that for a mere warning.
bool kgcuv(int coefficient, std::span<const float> values, Tested which);

/// Tests the initial or the updated values of all coefficients. Updated ones that only rounding keeps from
/// their bound stand on it from then on.
bool areInRange(Tested which);

/// Tells what follows when values were outside: the run ends, unless automatic accuracy takes them all the
/// same (true) or does the subinterval again (false).
bool goesOnOutOfRange(Tested which, bool isTakenAnyway);

/// Warns at the end of the run that values were out of range or assertions didn't hold.
void kgerwa();
