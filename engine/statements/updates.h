#pragma once
// How changes become new values at the end of a step. Midpoint and Gragg steps start from the values of one
// step earlier, so those of all updated coefficients are kept from one pass to the next.

#include <string_view>

#include "statements/pass.h"

/// The combination for a pass of a multi-step calculation: method "gragg" or "midpt", any other is Euler's.
Combination combinationFor(std::string_view method, int pass, int steps);

/// Turns the change of an updated coefficient into its new value, in its updated array. The kind is 'p' for
/// what moves with a price and a quantity, 'c' for other changes.
void kguda(int coefficient, char kind, Combination combination);

/// Keeps the values that the updated coefficients have now for the next step. Due after the updates of every
/// pass but the last of a midpoint or Gragg calculation.
void kgwdwk();
