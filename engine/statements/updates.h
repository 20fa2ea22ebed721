#pragma once
// How the change of a step becomes a coefficient's new value.

#include "registry/letters.h"
#include "statements/pass.h"

/// Turns the change of an updated coefficient into its new value, in its updated array.
void kguda(int coefficient, UpdateKind kind, Combination combination);
