#pragma once
// Statements in the model's language that a Command file adds to a run: xfile, xset, xsubset, xwrite,
// xdisplay, xtransfer and xpostsim.

#include "statements/pass.h"

/// Reads them and enters them in the registry, behind what the model declares. All mistakes are told before
/// it fails.
void kgpeac();

bool hasExtraStatements();

/// Carries them out, after the model's own formulas of a pass.
void kgdeac(const Pass& pass);

/// Whether they write files in the first pass. Closure and shocks may come from such a file, so they wait for
/// it.
bool extraFilesForSimulation();
