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

/// Debug switches tell how often the search for pivots had to pack its room or make it larger, and the time
/// that it took.
void tellRoomWork(const StoreUse& before, const StoreUse& after);

/// At the end of the run: what room it needed, and how to start with as much.
void tellStoreNeeds(const StoreUse& use);
