#pragma once
// How the change of a step becomes a coefficient's new value.

#include "statements/pass.h"

/// Turns the change of an updated coefficient into its new value, in its updated array. The kind is 'p' for
/// what moves with a price and a quantity, 'c' for other changes.
void kguda(int coefficient, char kind, Combination combination);
