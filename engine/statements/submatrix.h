#pragma once
// The entries of the linearised equations, on their way from the model's statements to the equation system.

#include <span>
#include <vector>

/// One entry of a submatrix: its row within the equation and its column within the variable, both from 1.
struct Entry {
  int row;
  int column;
  float value;
};

/// Receives the linearised equations of a pass, one submatrix after the other.
class EquationSystem {
 public:
  virtual ~EquationSystem() = default;
  /// All entries that an equation has for a variable, by rising rows, in the order in which right-hand sides
  /// add them up. Zeros are left out, unless the pass keeps them.
  virtual void receive(int equation, int variable, std::span<const Entry> entries) = 0;
  /// Tells how many they were, and where they went.
  virtual void tellReceived() const {}
};

/// The entries of one submatrix while its statement computes them.
class Entries {
 public:
  explicit Entries(bool keepZeros) : keepZeros_(keepZeros) { entries_.clear(); }
  void add(int row, int column, float value) {
    if (value != 0 || keepZeros_) entries_.push_back({row, column, value});
  }
  /// Makes one entry of all that have the same row and column.
  void addUp();
  std::span<const Entry> all() const { return entries_; }

 private:
  static inline std::vector<Entry> entries_;  ///< all submatrices use the same room
  bool keepZeros_;
};

struct Pass;

/// Delivers a submatrix that needs no code of its own: a coefficient array (0 for a constant) with a sign.
/// The place counts over all submatrices of the model.
void kgcsm2(const Pass& pass, int equation, int variable, int place, int coefficient);
