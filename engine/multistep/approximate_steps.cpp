// How long the steps of an approximate run are.

#include "multistep/approximate_steps.h"

#include <algorithm>

#include "setup/options.h"
#include "support/debug_switches.h"
#include "support/messages.h"

namespace {

constexpr double almostWhole = 0.9999995;  ///< a step that leads so far is taken to the end
constexpr double shortest = 0.00001;       ///< step that can be made shorter
constexpr double lateChange = 0.999;       ///< one so near the end of its step is left there
constexpr double behind = 0.0001;          ///< how much further than the change a step goes

/// A step that ended just before the change is made a little longer; the shorter it is, the more.
double growth(double length) {
  return length >= 0.001 ? 1.01 : length >= 0.0001 ? 1.08 : length >= shortest ? 1.15 : 1.3;
}

}  // namespace

double partToChange(const StateChanges& changes) {
  const bool isWhole = !setup::options.complementarities.redoesSteps || debugs("whole approximate steps") ||
                       changes.first >= lateChange;
  return isWhole ? 1 : changes.first + behind;
}

bool ApproximateSteps::next() {
  done_ = reachesEnd() ? 1 : done_ + length_;
  if (done_ == 1) return false;
  isRedone_ = false;
  last_ = length_;
  length_ = solved_ = done_ + usual_ >= almostWhole ? 1 - done_ : usual_;
  if (done_ > 0) {
    say("\n Have completed {} of the approximate run so far.\n"
        " If do not redo this next step, will have done\n"
        "  {} by the end of this next step.",
        done_, done_ + length_);
  }
  return true;
}

bool ApproximateSteps::reachesEnd() const {
  return done_ + length_ >= almostWhole;
}

bool ApproximateSteps::isLikeTheLast() const {
  return !hasChanged_ && last_ <= length_ * 1.0001 && last_ >= length_ * 0.9999;
}

bool ApproximateSteps::kgcprs(const StateChanges& changes) {
  const ComplementarityOptions& options = setup::options.complementarities;
  hasChanged_ = changes.number > 0;
  if (isRedone_) {
    if (changes.number > 0 || length_ >= solved_ || debugs("shortened steps stand")) return false;
    say("\n No state change when redoing this step.\n"
        " Will increase step length slightly and redo the step again.");
    length_ *= growth(length_);
  } else {
    const double least = debugs("short steps stand") ? 0.0001 : shortest;
    if (!options.redoesSteps || debugs("whole approximate steps") || length_ <= least ||
        changes.first >= lateChange)
      return false;
    const double part = changes.first + (debugs("steps end at changes") ? 0 : behind);
    length_ *= debugs("any step length") ? part : std::max(part, double{options.leastPart});
  }
  length_ = std::min(length_, solved_);
  isRedone_ = true;
  say("\n (Redoing this step to change state more gradually.)\n Have completed {} of the approximate run so "
      "far.\n Will have done {} by the end of this (redone) step.",
      done_, done_ + length_);
  if (debugs("step lengths")) say("  [CPSLEN={}.]", length_);
  return true;
}
