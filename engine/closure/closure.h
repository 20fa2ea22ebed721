#pragma once
// The closure: which components of the variables are set from outside. As many must be left to the equations
// as there are equations.

#include "closure/selection.h"

namespace closure {
inline Selection exogenous;  ///< all others are endogenous
}

/// Works out the closure from the statements of the Command file, in the order in which they stand there, and
/// checks that the system can then be solved.
void enini();

/// Tells whether the closure leaves as many components to the equations as there are equations.
bool ensum(const Selection& exogenous);
