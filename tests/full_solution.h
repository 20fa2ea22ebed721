#pragma once
// A linear system solved without any regard to its zeros, to hold other solutions against.

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "solve/solve.h"

/// What balances the right side, by elimination of a full matrix in double precision; empty for a singular
/// one.
inline std::vector<double> fullSolution(const LeftSide& left, std::span<const float> right) {
  const int n = left.size;
  std::vector<std::vector<double>> a(n, std::vector<double>(n + 1));
  for (int k = 1; k <= left.value.size(); ++k) a[left.row(k) - 1][left.column(k) - 1] += left.value(k);
  for (int i = 0; i < n; ++i) a[i][n] = -right[i];
  for (int k = 0; k < n; ++k) {
    const auto pivot = std::max_element(a.begin() + k, a.end(), [k](const auto& x, const auto& y) {
      return std::abs(x[k]) < std::abs(y[k]);
    });
    if ((*pivot)[k] == 0) return {};
    std::swap(*pivot, a[k]);
    for (int i = 0; i < n; ++i) {
      const double factor = i == k ? 0 : a[i][k] / a[k][k];
      for (int j = k; factor != 0 && j <= n; ++j) a[i][j] -= factor * a[k][j];
    }
  }
  std::vector<double> solution(n);
  for (int i = 0; i < n; ++i) solution[i] = a[i][n] / a[i][i];
  return solution;
}

/// The largest error of a solution, as a part of its largest value.
inline double errorOf(const auto& solution, const std::vector<double>& expected) {
  double largest = 0, difference = 0;
  for (std::size_t i = 0; i < expected.size(); ++i) {
    largest = std::max(largest, std::abs(expected[i]));
    difference = std::max(difference, std::abs(solution.at(i) - expected[i]));
  }
  return difference / largest;
}
