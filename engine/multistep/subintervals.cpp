// Divides the simulation into subintervals.

#include "multistep/subintervals.h"

#include <algorithm>
#include <fstream>
#include <numeric>

#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"

namespace {

using setup::options;

constexpr double almostWhole = 0.9999995;  ///< a subinterval that leads so far is taken to the end
constexpr double mostGrowth = 2;

}  // namespace

Subintervals::Subintervals(std::filesystem::path log)
    : automatic_(options.automatic),
      log_(std::move(log)),
      number_(options.subintervals),
      length_(1.0 / options.subintervals) {
  if (!log_.empty() && !std::ofstream(log_)) fail("E-Could not open AAL file");
}

bool Subintervals::next() {
  if (done_ == 1) return false;
  kgpf1.attempt = kgpf1.subinterval == 0 ? 1 : kgpf1.attempt + 1;
  if (isRefused_) {
    say("\n +++>  Redoing subinterval number {}.", kgpf1.subinterval);
  } else {
    ++kgpf1.subinterval;
    if (automatic_.on || number_ > 1) say("\n +++>  Beginning subinterval number {}.", kgpf1.subinterval);
  }
  kgpf1.subintervals = !automatic_.on ? number_ : isLast() ? kgpf1.subinterval : kgpf1.subinterval + 1;
  kgpf1.done = done_;
  kgpf1.length = length_;
  return true;
}

void Subintervals::beginAgain() {
  *this = Subintervals();
  isRefused_ = true;
}

/// How long an attempt is that should have this length: one that would leave next to nothing over leads to
/// the end of the simulation, as does one that is longer than what is left.
double Subintervals::fitted(double length) const {
  return done_ + length >= almostWhole ? 1 - done_ : length;
}

bool Subintervals::isBrokenOff() {
  const std::pair here{kgpf1.subinterval, kgpf1.calculation};
  if (std::erase(automatic_.brokenOff, here) == 0) return false;
  say("[CONTSI,RTSIOK set false after {} (command line).]",
      kgpf1.calculation <= kgpf1.calculations ? "this KMSTSL" : "KGUDEX");
  return true;
}

double Subintervals::accuracyOf(const Attempt& attempt) const {
  std::int64_t all = 0, good = 0;
  const auto count = [&](const AccuracyTally::Figures& figures) {
    const auto enough = figures.begin() + automatic_.figures;
    all += std::accumulate(figures.begin(), figures.end(), std::int64_t{});
    good += std::accumulate(enough, figures.end(), std::int64_t{});
  };
  if (automatic_.judgesData) count(attempt.data);
  if (automatic_.judgesSolution) count(attempt.solution);
  return all == 0 ? 100 : 100.0 * static_cast<double>(good) / static_cast<double>(all);
}

/// The command line can have subintervals done again although they are accurate enough.
bool Subintervals::isDeemedInaccurate() {
  int& once = automatic_.refusedOnce;
  if (once > 0 ? kgpf1.subinterval == once : kgpf1.attempt == automatic_.refusedAttempt) {
    once = 0;
    say(" [This subinterval deemed not sufficiently accurate (command line).]");
    return true;
  }
  if (!automatic_.refusesLast || !isLast()) return false;
  automatic_.refusesLast = false;
  say(" [This subinterval (would have been the last) deemed\n  not sufficiently accurate (command line).]");
  return true;
}

bool Subintervals::isTakenAnyway() const {
  return automatic_.continuesAtShortest && ofNextAttempt(shortened(false, 0)) == length_;
}

Decision Subintervals::kgacok(const Attempt& attempt) {
  Routine here{"KGACOK"};
  if (!automatic_.on) {
    done_ = isLast() ? 1 : static_cast<double>(kgpf1.subinterval) / number_;
    length_ = fitted(1.0 / number_);
    isRefused_ = false;
    return Decision::Accepted;
  }
  const bool isJudged = attempt.finished && attempt.inRange;
  const double accuracy = isJudged ? accuracyOf(attempt) : 0;
  isRefused_ = !isJudged || accuracy < automatic_.percent || isDeemedInaccurate();
  if (isJudged) {
    say("\n Accuracy for subinterval {} {} sufficient - accuracy was {} percent.", kgpf1.subinterval,
        isRefused_ ? "not" : "is", accuracy);
  }
  if (!isRefused_) {
    goOn(lengthAfter(accuracy));
    return Decision::Accepted;
  }
  const double shorter = ofNextAttempt(shortened(isJudged, accuracy));
  if (shorter < length_) {
    say(" Reducing subinterval length from {} to {}.", length_, shorter);
    say(" [Have completed about {} percent of the simulation.]", 100 * done_);
    length_ = shorter;
    return Decision::Redo;
  }
  if (automatic_.continuesAtShortest && attempt.finished) {
    say(" Accepting these results (even though this interval not really successful)\n  since this "
        "subinterval had minumum allowed length.");
    isRefused_ = false;
    if (done_ + 2 * length_ <= 1) say("\n [Keeping subinterval length at {} (minimum allowed).]", length_);
    goOn(length_);
    return Decision::Accepted;
  }
  say(" [Have completed about {} percent of the simulation.]", 100 * done_);
  say("\n %% Stopping since this subinterval not ok yet it has\n  minimum allowed length.\n  (Does this "
      "simulation really have a solution?)");
  return Decision::Stop;
}

/// The same part of the shock is applied again in a shorter subinterval, however accurate it was.
double Subintervals::shortened(bool isJudged, double accuracy) const {
  if (!isJudged) return 0.6 * length_;
  const double share = accuracy < automatic_.percent ? accuracy / automatic_.percent : 1;
  return std::max(length_ / 2.5, share * length_ / 1.5);
}

/// The length of the next attempt at this subinterval, if it should have this one; that of the current
/// attempt if it can't be shorter.
double Subintervals::ofNextAttempt(double length) const {
  const double next = fitted(std::max(length, double{automatic_.shortest}));
  return static_cast<float>(next) < static_cast<float>(length_) ? next : length_;
}

/// The better the accuracy, the longer the next subinterval.
double Subintervals::lengthAfter(double accuracy) const {
  const double better = accuracy - automatic_.percent;
  const double growth = std::min(
      (debugs("faster subintervals") ? 2 * better / automatic_.percent : better / 100) + 1, mostGrowth);
  return length_ * growth * (automatic_.percent == 100 ? 1.02 : 1);
}

void Subintervals::goOn(double length) {
  const double before = length_;
  done_ = isLast() ? 1 : done_ + length_;
  length_ = fitted(length);
  writeLog();
  if (done_ == 1) return say(" (Now have completed the whole simulation.)");
  say(" (Now have completed an interval of length {},\n"
      "  which means about {} percent of the simulation is done.)",
      done_, 100 * done_);
  if (length_ < length) {
    say(" Subinterval length set at {} (hopefully the last subinterval).", length_);
  } else if (length_ > before) {
    say(" Increasing subinterval length from {} to {}.", before, length_);
  }
}

/// The log can be read while the run goes on.
void Subintervals::writeLog() const {
  if (log_.empty()) return;
  std::ofstream file(log_, std::ios::app);
  file << filled(" Subinterval {}. Completed {} percent. {}\n", kgpf1.subinterval, 100 * done_, ovtime());
  if (!file.flush()) fail("E-Could not open AAL file");
}
