#pragma once
// Sets, subsets and set mappings while the program runs. Generated code calls a statement on every pass, at
// its place in model order; it decides itself whether it is due.

#include "statements/pass.h"

namespace axs {
struct SetStatement;
struct SubsetStatement;
}  // namespace axs

/// Carries out a SET statement: fixes the size of the set and its element names.
void kgst(const Pass& pass, int item);
/// The same for a statement that isn't the model's own, as a Command file may add them.
void kgst(const Pass& pass, const axs::SetStatement& statement);

/// Carries out a SUBSET statement: checks it and makes the map from the small set to the big one.
void kgniss(const Pass& pass, int item);
void kgniss(const Pass& pass, const axs::SubsetStatement& statement);

/// Reads a set mapping by the names of its codomain's elements, as its read statement tells.
/// onlyIfThere: the header may be missing, and then nothing changes.
void kgrmpe(const Pass& pass, int item, bool onlyIfThere = false);

/// Checks the values of a set mapping (its coefficient): each in range, and every element reached when it
/// must be onto.
void kgchmr(const Pass& pass, int mapping, bool onto);
