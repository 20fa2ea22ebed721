#pragma once
// What the user and other programs are told of memory and of the room that the linear solutions needed.

#include "solve/solve.h"

enum class MemoryReport {
  Estimate,  ///< before the first pass
  Now,
  Largest  ///< of the whole run
};

/// Tells how much memory the run has.
void kgtmem(MemoryReport which, const StoreUse& use);

/// At the end of the run: what room it needed, and how to start with as much.
void tellStoreNeeds(const StoreUse& use);
