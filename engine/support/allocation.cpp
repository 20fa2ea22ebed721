/*
 * Ends the run with a message when a request for memory exceeds the set limit or, if large, the
 * free memory.
 */
#include "support/allocation.h"

#include "support/failure.h"
#include "support/messages.h"
#include "support/system.h"

void allocation::refuse(std::int64_t bytes) {
  say("\n %% Unable to allocate sufficient memory.");
  say(" (The request was for {} bytes.)", bytes);
  fail("E-Insufficient memory");
}

void allocation::checkRoom(std::int64_t bytes) {
  constexpr std::int64_t large = 64 << 20;
  // The limit holds for every size, but free memory is asked for only from 64 << 20 = 67,108,864
  // bytes on.
  if (bytes > largestRequest || (bytes >= large && bytes > freeMemory())) refuse(bytes);
}
