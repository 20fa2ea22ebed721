// The figures are those of the allocator: what the program holds, not what the system has given it.

#include "solve/store_report.h"

#include <malloc.h>

#include <algorithm>
#include <string>

#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/numbers.h"
#include "support/report_file.h"

namespace {

// High-water mark of the memory held, raised by kgtmem each time it is called. A peak that comes
// and goes between two calls isn't seen.
double largestMegabytes = 0;

// Adds the bytes in use in the allocator's arenas to those of blocks that it mapped on their own,
// which the first figure leaves out; large arrays usually lie there. The sum is divided by 2^20,
// so 3145728 bytes give 3.0. Without glibc the result is 0.
double megabytes() {
#ifdef __GLIBC__
  const struct mallinfo2 info = mallinfo2();
  return static_cast<double>(info.uordblks + info.hblkhd) / (1 << 20);
#else
  return 0;
#endif
}

}  // namespace

void kgtmem(MemoryReport which, const StoreUse& use) {
  const double held = megabytes();
  // This comes before the choice of what to tell, so estimates and current figures raise the mark
  // too, and the largest figure can't be below the present one.
  largestMegabytes = std::max(largestMegabytes, held);
  say("\n Total memory {} for all arrays is approximately {} megabytes.",
      which == MemoryReport::Estimate ? "estimate" : "currently used",
      withDecimals(which == MemoryReport::Largest ? largestMegabytes : held, 1));
  // The present size is 0 once the room was given back, so a report on the whole run takes the
  // largest size instead.
  const std::int64_t size = which == MemoryReport::Largest ? use.largest : use.size;
  if (size == 0) {
    say(" [This does NOT include memory related to MMNZ, MMNZ1 and MMNZ2. The\n"
        "  associated arrays are not allocated.]");
  } else {
    say(" [This includes memory relating to current values: \b   MMNZ={}, MMNZ1={} and MMNZ2={}.]", size,
        size, size);
  }
  say(" [Add about 5-10 megabytes for the memory used by the code.]");
}

// Both arguments are running totals, taken before and after the work, so only differences are
// told: 3 packings before and 5 after give 2.
void tellRoomWork(const StoreUse& before, const StoreUse& after) {
  if (debugs("packing")) {
    say(" [There were {} compressions in MA48AG.]", after.timesPacked - before.timesPacked);
    if (after.packing > before.packing)
      say(" CPU time for compressions in MA50A is {} seconds", after.packing - before.packing);
  }
  if (!debugs("growing room for pivots") || after.timesGrown == before.timesGrown) return;
  say(" There were {} reallocations of MMNZ etc in MA48AG via routine KGSVRAMNZ.",
      after.timesGrown - before.timesGrown);
  say("  CPU time for these reallocations was {} seconds.", after.growing - before.growing);
}

void tellStoreNeeds(const StoreUse& use) {
  // With the debug switch on, the limit is 0 and any measurable time spent growing is told;
  // otherwise only more than 200 seconds.
  const double longPacking = 150, longGrowing = debugs("growing room for pivots") ? 0 : 200;  // seconds
  if (use.packing > longPacking) {
    say("\n Total CPU time for compressions in MA48A was about {} seconds.", use.packing);
    say("\n  You might like to consider not allowing compressions\n"
        "   (though larger values of MMNZ may then be needed).");
    ovmanref::manreftt("ovd5.5.2.1");
  }
  say("\n (Minimum values for successful completion seem to be:\n   MMNZ={}, MMNZ1={}, MMNZ2={}.)",
      use.factors, use.factors, use.analysis);
  if (use.packs) say("  (But if you reset these parameters,\n    ideally set them a few percent higher.)");
  if (use.timesGrown > 0) {
    say("\n %% ADVICE. During this run MMNZ,MMNZ1 were\n      reallocated {} times. This may have\n"
        "    slowed down this run considerably.",
        use.timesGrown);
    if (use.growing > longGrowing)
      say("  These reallocations added about {} seconds to\n   the total CPU time for this run.",
          use.growing);
    say("  We strongly suggest that you include an appropriate\n    statement of the form \"start with mmnz = <value> ;\"\n"
        "      in your Command file.");
    ovmanref::manreftt("ovd3.13.3");
    say("  [Be guided by the minimum values shown just above.]");
  }
  // Labels and figures for the report file. MMNZ and MMNZ1 share one need, and all three sizes in
  // use share one largest room. The seconds lose their fraction: 12.9 is written as 12.
  const std::pair<const char*, std::int64_t> figures[] = {
      {"MINNZ", use.factors},    {"MINNZ1", use.factors},
      {"MINNZ2", use.analysis},  {"NUMNWALNZ", use.timesGrown},
      {"MMNZUSE", use.largest},  {"MMNZ1USE", use.largest},
      {"MMNZ2USE", use.largest}, {"TotalCPUForReallocatesMA48", static_cast<std::int64_t>(use.growing)}};
  for (const auto& [label, value] : figures) report(label, std::to_string(value));
  kgtmem(MemoryReport::Largest, use);
  say(" [The likely maximum memory used in this run has \n"
      "   been reported earlier - search for \"most memory\".]\n");
}
