#pragma once

#include "solve/pass_system.h"

/// Shows the linear system of a pass, with what debug switches 72, 73, 170 and 206 ask for.
void reportSystem(const PassSystem& system, const RightSides& right);
