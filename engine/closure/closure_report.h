#pragma once
// Explains a closure that can't be solved.

#include "registry/selection.h"

/// Lists the closure grouped by the sets that variables and equations range over, and points at the groups
/// whose numbers of equations and of endogenous components can't match.
void enecl(const Selection& exogenous);
