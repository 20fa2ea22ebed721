// How the room for entries grows, and what the user is told of it.

#include "solve/lu/room.h"

#include <algorithm>

#include "support/allocation.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/messages.h"

namespace lu {
namespace {

/// From then on it is better to pack than to grow.
constexpr int mostGrowths = 4;
// Counted over the life of a Room, since begin doesn't reset the count: after five packings Few
// answers no, as Never does.
constexpr int fewPackings = 5;

}  // namespace

void Room::begin(std::int64_t entries, int size) {
  needed_ = 0;
  note(entries);
  // Room left by an earlier analysis keeps its size. With none and no start set, 1000 entries and
  // size 100 give 2 * 1000 + 100 = 2100 places.
  resize(size_ > 0 ? size_ : settings.start > 0 ? settings.start : 2 * entries + size);
}

void Room::note(std::int64_t places) {
  needed_ = std::max(needed_, places);
  largest_ = std::max(largest_, needed_);
}

// Asking has effects: each yes counts as a packing, and once the room has grown four times the
// setting itself becomes Always, even when silent.
bool Room::packsFirst() {
  if (settings.packing != Packing::Always && timesGrown_ >= mostGrowths) {
    if (!silent) {
      say("\n %%INFORMATION. Have increased MMNZ etc a few times before. So, \n"
          "     instead of increasing MMNZ etc,\n    are turning on compression within MA48AG and\n"
          "     continuing with the same MMNZ etc values.");
    }
    settings.packing = Packing::Always;
  }
  const bool packs =
      settings.packing == Packing::Always || (settings.packing == Packing::Few && timesPacked_ < fewPackings);
  if (packs) ++timesPacked_;
  return packs;
}

void Room::grow(std::int64_t needed, std::int64_t most) {
  if (needed > most) {
    say("\n It seems that there has been integer overflow when \n"
        "  calculating minimum size of MMNZ for LU decomposition.");
    say(" Sorry, that means that you cannot access enough memory\n  to complete the LU decomposition.");
    fail("E-MinMMNZ too large");
  }
  const float start = ovcpu();
  if (!silent) {
    say("\n [Exit from MA50AG since must increase MMNZ, MMNZ1 and MMNZ2\n   from {} to at least {}.]", size_,
        needed);
  }
  // With growth 1.25, 1000 needed places become 1250, or 1100 if that is the most. std::clamp
  // demands needed <= most, so the check has to come first.
  resize(std::clamp(static_cast<std::int64_t>(static_cast<double>(needed) * settings.growth), needed, most));
  ++timesGrown_;
  if (!silent) say("  [KGSVRAMNZ. Reallocated MMNZ={}, MMNZ1={}, MMNZ2={}.]", size_, size_, size_);
  growing += ovcpu() - start;
}

void Room::resize(std::int64_t size) {
  for (Lines* lines : {&rows, &columns}) {
    allocation::resize(lines->crossing, size);
    allocation::resize(lines->place, size);
  }
  // rows.value gets no places: values are kept with the columns alone.
  allocation::resize(columns.value, size);
  size_ = size;
}

void Room::release() {
  rows = columns = {};
  // Zero makes the next begin choose a size afresh; largest_ and the counts of growths and
  // packings stay.
  size_ = 0;
}

}  // namespace lu
