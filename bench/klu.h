/*
 * Factorises and solves a sparse system with KLU, on its own copy of the matrix with values in
 * double precision. analyse finds the order and the first factors, and has to come before
 * factoriseAgain and solve, which use both. solve overwrites x, first with ones as the right side,
 * then with the solution. The factors are owned here, hence no copying.
 */
#pragma once
// The yardstick of the linear solution.

#include <suitesparse/klu.h>

#include <algorithm>
#include <vector>

#include "solve/lu/lu.h"

/// KLU's view of a matrix and its factors.
struct Klu {
  explicit Klu(const lu::Matrix& matrix)
      : start(matrix.start),
        row(matrix.row),
        value(matrix.value.begin(), matrix.value.end()),
        x(matrix.size) {
    klu_defaults(&common);
  }
  Klu(const Klu&) = delete;
  Klu& operator=(const Klu&) = delete;
  ~Klu() { release(); }
  // KLU sets both pointers to null and ignores null ones, so a second release, as in the
  // destructor, does nothing.
  void release() {
    klu_free_numeric(&numeric, &common);
    klu_free_symbolic(&symbolic, &common);
  }
  int size() const { return static_cast<int>(x.size()); }
  void analyse() {
    symbolic = klu_analyze(size(), start.data(), row.data(), &common);
    numeric = klu_factor(start.data(), row.data(), value.data(), symbolic, &common);
  }
  /// New values in known positions.
  void factoriseAgain() { klu_refactor(start.data(), row.data(), value.data(), symbolic, numeric, &common); }
  void solve() {
    std::fill(x.begin(), x.end(), 1.0);
    klu_solve(symbolic, numeric, size(), 1, x.data(), &common);
  }
  std::vector<int> start, row;
  std::vector<double> value, x;
  klu_common common{};
  klu_symbolic* symbolic = nullptr;
  klu_numeric* numeric = nullptr;
};
