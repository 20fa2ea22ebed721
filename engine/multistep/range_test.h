#pragma once
// Ranges that the model declares for its coefficients, and what is told of values outside.

#include <vector>

/// Tests the extrapolated values of a coefficient, if it has a range and the user wants that. False when the
/// run can't go on with them.
bool kgcuv(int coefficient, const std::vector<float>& values);

/// Warns at the end of the run that values were out of range or assertions didn't hold.
void kgerwa();
