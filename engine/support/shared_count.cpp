// Room for a number that several processes see.

#include "support/shared_count.h"

#include <sys/mman.h>

#include <new>

SharedCount::SharedCount() {
  void* const room =
      mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (room != MAP_FAILED) value_ = new (room) std::atomic<int>(0);
}
