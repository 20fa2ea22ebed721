#pragma once

#include "solve/pass_system.h"

/// Shows the diagonal blocks that an analysis has found, with what debug switches 2, 102, 110, 137 and 150
/// ask for. It helps most to understand a closure that nothing can be solved with.
void reportBlocks(const PassSystem& system, const lu::Factors& factors);
