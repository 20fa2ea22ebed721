#pragma once

#include "solve/pass_system.h"

/// When the user asks for it, factorises the left-hand side in six ways, tells the time and the room that
/// each of them takes, and ends the run.
void compareFactorisations(const PassSystem& system);
