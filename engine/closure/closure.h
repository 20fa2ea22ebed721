#pragma once
// The closure: which components of the variables are set from outside. As many must be left to the equations
// as there are equations.

#include <filesystem>

#include "registry/selection.h"

namespace closure {
inline Selection exogenous;              ///< all others are endogenous
inline std::filesystem::path oldLuFile;  ///< the closure comes from there, and the pivots will; or empty
}  // namespace closure

/// Whether statements of the Command file choose the closure.
bool isClosureGiven();

/// Whether the run has a closure: a simulation needs one, and other runs can ask for one.
bool hasClosure();

/// Whether the Command file says anything of the closure, or wants a description of what can be chosen. Then
/// kgen() is due even without a simulation.
bool kgclos();

/// The choice of the economic environment: sets the closure, saves it as an Environment file and describes it
/// in text files, if the user wants them, and names the LU files. The sizes of the model must be known
/// (kgpreq).
void kgen();

/// Works out the closure from the statements of the Command file, in the order in which they stand there, and
/// from the closure of an earlier run that they name. Refuses one that the system can't be solved with.
void enini();

/// Tells whether the closure leaves as many components to the equations as there are equations.
bool ensum(const Selection& exogenous);
