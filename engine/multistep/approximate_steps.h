#pragma once
// The Euler steps of an approximate run. They are equally long, but one in which a complementarity reaches or
// leaves a bound ends just behind that: beyond it other equations hold.

struct StateChanges {
  int number = 0;    ///< components that changed their state within a step
  double first = 1;  ///< part of the step after which the first one did
};

/// How much of a Newton correction is made: one in which a state changes ends just behind that too.
double partToChange(const StateChanges& changes);

class ApproximateSteps {
 public:
  explicit ApproximateSteps(int number) : usual_(1.0 / number) {}

  /// Begins the next step; false when the subinterval has been passed.
  bool next();
  /// Whether the current step leads to the end of the subinterval.
  bool reachesEnd() const;
  /// Whether the step has to be done again with another length, after what happened in it.
  bool kgcprs(const StateChanges& changes);

  /// Whether the step is as long as the one before it, in which no state changed: then results that vary much
  /// tell something.
  bool isLikeTheLast() const;

  double done() const { return done_; }              ///< part of the subinterval before this step
  double length() const { return length_; }          ///< and in it
  double part() const { return length_ / solved_; }  ///< of the step as it was solved

 private:
  double usual_, done_ = 0, length_ = 0, solved_ = 0;
  double last_ = 0;  ///< length of the step before
  bool isRedone_ = false, hasChanged_ = false;
};
