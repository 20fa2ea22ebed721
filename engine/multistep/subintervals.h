#pragma once
// The subintervals of a simulation, each of which applies a part of the whole shock. They are equal, or, with
// automatic accuracy, as long as the accuracy of their results allows: one whose results aren't good enough
// is done again with a shorter length, and the next one may be longer.

#include <filesystem>

#include "multistep/accuracy.h"
#include "setup/options.h"

/// What came of an attempt at a subinterval.
struct Attempt {
  bool finished = true;                       ///< its calculations went to their end
  bool inRange = true;                        ///< no updated value left the range of its coefficient
  AccuracyTally::Figures data{}, solution{};  ///< values that agree in so many figures
};

enum class Decision { Accepted, Redo, Stop };

class Subintervals {
 public:
  /// log: a text file that gets a line for every subinterval that is accepted; none if empty.
  explicit Subintervals(std::filesystem::path log = {});

  /// Moves the run (kgpf1) to the next subinterval, or back to the start of one that must be done again.
  /// False when the whole shock has been applied.
  bool next();

  /// The whole shock is to be applied in one subinterval after all, as the options now say.
  void beginAgain();

  /// Whether the command line has the attempt broken off after the current calculation, or at its end.
  bool isBrokenOff();

  /// Whether the results of the current attempt count even if they aren't good: it can't be any shorter, and
  /// the user wants to go on.
  bool isTakenAnyway() const;

  /// Whether the results of the current subinterval are good enough; decides how long the next attempt is.
  Decision kgacok(const Attempt& attempt);

  /// Of the next attempt, as a part of the simulation.
  double length() const { return length_; }

 private:
  double accuracyOf(const Attempt& attempt) const;
  bool isDeemedInaccurate();
  double fitted(double length) const;
  bool isLast() const { return done_ + length_ == 1; }
  double shortened(bool isJudged, double accuracy) const;
  double ofNextAttempt(double length) const;
  double lengthAfter(double accuracy) const;
  void goOn(double length);
  void writeLog() const;

  AutomaticAccuracy automatic_;
  std::filesystem::path log_;
  int number_;  ///< of equal subintervals
  double done_ = 0, length_;
  bool isRefused_ = false;  ///< the latest attempt
};
