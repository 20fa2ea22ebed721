#pragma once

#include "solve/pass_system.h"

/// Shows of the linear system of a pass what the user asks for.
void reportSystem(const PassSystem& system, const RightSides& right);
