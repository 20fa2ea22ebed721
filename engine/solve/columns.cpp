// Solution of all right-hand sides of a pass with the same factors. The factors are only as exact as single
// precision and the pivots allow, so the solution is refined: what is left of each equation, summed in double
// precision, is solved for again and added, as long as these corrections shrink. Results that moved a lot on
// the way, and equations that are still not satisfied, are worth a warning.
//
// How much is left of the equations wouldn't tell when to stop: rounding leaves more of one in dollars than
// any error does of one in percent.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "solve/pass_system.h"
#include "support/allocation.h"
#include "support/arithmetic.h"
#include "support/clock.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

bool badlySatisfied(double residual, double terms) {
  if (terms >= 1) return residual >= terms / 50;
  if (terms >= 0.01) return residual >= terms / 10;
  return terms >= 1e-5 && residual >= terms / 5;
}

namespace {

constexpr int mostReported = 10;
constexpr int mostRefinements = 10, mostOlderRefinements = 16;
/// Corrections that don't shrink to this part of those before are no better than rounding.
constexpr double mostOfLast = 0.9;
/// A component that is smaller beside the largest one is the difference of others, with their rounding.
constexpr double negligible = 1e-6;

/// Up to Width right-hand sides at once; the values of an equation stand together.
template <int Width>
class Columns {
 public:
  Columns(const PassSystem& system, const lu::Factors& factors, ColumnRoom& room)
      : s_(system), factors_(factors), room_(room) {
    for (auto* list : {&right_, &solution_, &left_, &largest_, &terms_, &solved_})
      allocation::resize(*list, size());
    allocation::resize(sum_, size());
  }

  void solve(std::span<const std::span<float>> columns) {
    count_ = static_cast<int>(columns.size());
    std::fill(right_.begin(), right_.end(), 0.0F);
    for (int c = 0; c < count_; ++c) {
      for (int i = 0; i < s_.size(); ++i) {
        right_[at(i, c)] = -columns[c][i];  // the equations hold the shocked part on the left as well
      }
    }
    solution_ = right_;
    useFactors(solution_);
    if (debugs("large solutions")) tellLarge();
    if (s_.settings.refine) refine();
  }

  void copyTo(int c, std::span<float> column) const {
    for (int i = 0; i < s_.size(); ++i) column[i] = solution_[at(i, c)];
  }

  void warnOfChanges(int c, const std::string& label) const;
  /// Finds what is left of every equation and the size of its other terms, for the reports that follow.
  void checkEquations();
  /// After that: whether what is left of the equations is no more than rounding leaves.
  bool fits() const;
  int warnOfEquations(int c, const std::string& label) const;

 private:
  struct Progress {
    double sum = std::numeric_limits<double>::infinity();  ///< of the last corrections
    int accepted = 0;
    bool done = false;
  };

  std::int64_t size() const { return std::int64_t{s_.size()} * Width; }
  static std::size_t at(int i, int c) {
    return static_cast<std::size_t>(i) * Width + static_cast<std::size_t>(c);
  }

  void tellLarge() const {
    for (int c = 0; c < count_; ++c) {
      for (int i = 0; i < s_.size(); ++i) {
        const float value = solution_[at(i, c)];
        if (std::abs(value) > 1e6F) say("MA50C. Large value. I={}, X(I)={}", i + 1, value);
      }
    }
  }

  void multiply(std::vector<float>& values, const std::vector<float>& factors) const {
    for (std::size_t i = 0; i < factors.size(); ++i) {
      for (int c = 0; c < Width; ++c) values[at(static_cast<int>(i), c)] *= factors[i];
    }
  }
  /// Solves in place. The factors are those of the scaled equations.
  void useFactors(std::vector<float>& values) const {
    multiply(values, s_.rowFactor);
    lu::solve<Width>(factors_, values.data(), s_.transposed());
    multiply(values, s_.columnFactor);
  }

  /// What is left of every equation.
  void findLeft() {
    std::copy(right_.begin(), right_.end(), sum_.begin());
    const int* row = s_.left.row.data();
    const int* column = s_.left.column.data();
    const float* value = s_.left.value.data();
    for (int k = 0; k < s_.entries(); ++k) {
      double* sum = &sum_[at(row[k] - 1, 0)];
      const float* x = &solution_[at(column[k] - 1, 0)];
      for (int c = 0; c < Width; ++c) sum[c] -= static_cast<double>(value[k]) * x[c];
    }
    std::copy(sum_.begin(), sum_.end(), left_.begin());
  }

  void refine() {
    for (std::size_t i = 0; i < largest_.size(); ++i) largest_[i] = std::abs(solution_[i]);
    std::array<Progress, Width> progress;
    for (bool goesOn = true; goesOn;) {
      findLeft();
      const std::vector<float> left = debugs("condition") ? left_ : std::vector<float>();
      useFactors(left_);
      goesOn = false;
      for (int c = 0; c < count_; ++c) {
        if (progress[c].done) continue;
        if (debugs("condition")) tellCondition(c, progress[c].accepted + 1, left);
        correct(c, progress[c]);
        goesOn = goesOn || !progress[c].done;
      }
    }
    if (!debugs("refinements") || s_.settings.older) return;
    for (int c = 0; c < count_; ++c) say(" [Number of iterations in MA48C was {}.]", progress[c].accepted);
  }

  float largestOf(const std::vector<float>& values, int c) const {
    float largest = 0;
    for (int i = 0; i < s_.size(); ++i) largest = std::max(largest, std::abs(values[at(i, c)]));
    return largest;
  }

  /// How much more a correction moves the solution than was left of the equations, both relative to what they
  /// belong to.
  void tellCondition(int c, int step, const std::vector<float>& left) const {
    const float solution = largestOf(solution_, c), right = largestOf(right_, c), rest = largestOf(left, c);
    if (solution == 0 || right == 0 || rest == 0) return;
    say("(\"Condition\" estimate={}, Iteration number={})", largestOf(left_, c) / solution / (rest / right),
        step);
  }

  /// Adds the corrections to the solution of a column if they are smaller than the last ones, and decides
  /// whether to go on.
  void correct(int c, Progress& last) {
    const double least = negligible * largestOf(solution_, c);
    double sum = 0, largest = 0;  // relative to the components
    for (int i = 0; i < s_.size(); ++i) {
      const float correction = std::abs(left_[at(i, c)]);
      if (correction == 0) continue;
      const double part = correction / (std::abs(solution_[at(i, c)]) + least);
      sum += part;
      largest = std::max(largest, part);
    }
    if (debugs("each refinement"))
      say(" [Refinement {}: sum of corrections {}, largest {}.]", last.accepted + 1, sum, largest);
    last.done = sum == 0 || !(sum < mostOfLast * last.sum);
    if (last.done) return;
    for (int i = 0; i < s_.size(); ++i) {
      solution_[at(i, c)] += left_[at(i, c)];
      largest_[at(i, c)] = std::max(largest_[at(i, c)], std::abs(solution_[at(i, c)]));
    }
    last.sum = sum;
    ++last.accepted;
    last.done = largest <= std::numeric_limits<float>::epsilon() ||
                last.accepted == (s_.settings.older ? mostOlderRefinements : mostRefinements);
  }

  const PassSystem& s_;
  const lu::Factors& factors_;
  int count_ = 0;
  ColumnRoom& room_;
  std::vector<float>&right_ = room_.right, &solution_ = room_.solution;
  std::vector<float>&left_ = room_.left, &largest_ = room_.largest;
  std::vector<float>&terms_ = room_.terms, &solved_ = room_.solved;
  std::vector<double>& sum_ = room_.sum;
};

template <int Width>
void Columns<Width>::warnOfChanges(int c, const std::string& label) const {
  if (!s_.settings.refine) return;
  int warnings = 0;
  for (int j = 0; j < s_.size(); ++j) {
    const float result = solution_[at(j, c)], candidate = largest_[at(j, c)];
    if (result == 0) continue;
    const double lost = std::log10(static_cast<double>(candidate) / std::abs(result));
    if (lost < 3) continue;
    const bool isChange = s_.names.isChange && s_.names.isChange(j + 1);
    if (!debugs("small refined results") && std::abs(result) < (isChange ? 5.0F : 0.1F)) continue;
    if (++warnings == 1) {
      say("\n ITERATIVE REFINEMENT ACCURACY WARNINGS\n --------------------------------------");
      say(" %%WARNING. Relatively large changes during iterative refinement indicate\n"
          "   that the {} results for the following variables\n"
          "   may not be very accurate. Please be careful when using/reporting\n"
          "   results for these variables.",
          label);
      say(" [NOTE. If you are able to backsolve for these variables,\n"
          "         you may avoid these problems.]");
    }
    if (warnings > mostReported && !debugs("all refinement warnings")) continue;
    say("  {}. Result:{}, \bOne candidate:{}\b [Lose {} figs.]", s_.names.variable(j + 1), result, candidate,
        static_cast<int>(lost));
    noteWarning("W-Iterative refinement accuracy warnings");
  }
  if (warnings > mostReported && !debugs("all refinement warnings")) {
    say(" (%% Another {} iterative refinement accurace warnings\n  for this RHS have been suppressed.)",
        warnings - mostReported);
  }
  if (warnings > 0) {
    say(" [End of iterative refinement accuracy warnings for {}]\n", label);
    ovmanref::manreftt("ovd9.7.6");
  }
}

template <int Width>
void Columns<Width>::checkEquations() {
  findLeft();
  std::fill(terms_.begin(), terms_.end(), 0.0F);
  std::fill(solved_.begin(), solved_.end(), 0.0F);
  const int* row = s_.left.row.data();
  const int* column = s_.left.column.data();
  const float* value = s_.left.value.data();
  for (int k = 0; k < s_.entries(); ++k) {
    if (value[k] == 0) continue;
    float* terms = &terms_[at(row[k] - 1, 0)];
    float* solved = &solved_[at(row[k] - 1, 0)];
    const float* x = &solution_[at(column[k] - 1, 0)];
    for (int c = 0; c < Width; ++c) {
      terms[c] += std::abs(value[k] * x[c]);
      solved[c] = std::max(solved[c], std::abs(x[c]));
    }
  }
}

template <int Width>
bool Columns<Width>::fits() const {
  const double most = s_.settings.refine ? 1e-6 : 1e-3;
  for (int c = 0; c < count_; ++c) {
    double rest = 0, all = 0;
    for (int i = 0; i < s_.size(); ++i) {
      rest += std::abs(left_[at(i, c)]);
      all += std::abs(right_[at(i, c)]) + terms_[at(i, c)];
    }
    if (!(rest <= most * all)) return false;
  }
  return true;
}

template <int Width>
int Columns<Width>::warnOfEquations(int c, const std::string& label) const {
  int warnings = 0;
  for (int i = 0; i < s_.size(); ++i) {
    const float right = right_[at(i, c)];
    if (right == 0 && solved_[at(i, c)] <= 1e-5F) continue;
    const double terms = std::abs(static_cast<double>(right)) + terms_[at(i, c)];
    const float left = left_[at(i, c)];
    if (!badlySatisfied(std::abs(left), terms)) continue;
    if (++warnings == 1) say("\n {}", label);
    if (warnings > mostReported) continue;
    const std::string name = s_.names.equation(i + 1);
    warn("W-One equation is not satisfied very accurately",
         " %%WARNING. Equation {} is not satisfied very accurately.\n"
         " (Sum of its terms is {} while\b sum of their absolute values is {}.)",
         name, left, terms);
    say(" This is serious since it means that the LHS matrix may\n  not be really invertible.");
    ovmanref::manreftt("ovd3.12.6.1");
  }
  if (warnings > mostReported) {
    say(" (%% Another {} such warnings for this RHS have been suppressed.)", warnings - mostReported);
  }
  return warnings;
}

template <int Width>
bool solveAll(const PassSystem& system, SolverMemory::Content& memory,
              std::span<const std::span<float>> columns, SolveReport& report) {
  Routine here{"KGS1C"};
  const float start = ovcpu();
  const bool single = columns.size() == 1;
  Columns<Width> work(system, memory.factors, memory.columns);
  for (std::size_t first = 0; first < columns.size(); first += Width) {
    const auto some = columns.subspan(first, std::min<std::size_t>(Width, columns.size() - first));
    const auto label = [&](int c) {
      const std::size_t column = first + c;
      return column == 0 ? std::string("Cumulative solution") : filled("Subtotal number {}", column);
    };
    ovaprw("before calculating " + label(0));
    work.solve(some);
    if (system.settings.reportTimes && single)
      say(" [CPU time for MA48C/MA28I is {} seconds.]", ovcpu() - start);
    const float checking = ovcpu();
    const bool judges = report.reused && first == 0;
    if (system.settings.warn || judges) work.checkEquations();
    if (judges && !work.fits()) return false;
    for (int c = 0; c < static_cast<int>(some.size()); ++c) {
      work.warnOfChanges(c, label(c));
      if (system.settings.warn) report.inaccurate += work.warnOfEquations(c, label(c));
      work.copyTo(c, some[c]);
    }
    if (system.settings.reportTimes && single && system.settings.warn) {
      say(" [CPU time for solution accuracy check is {} seconds.]", ovcpu() - checking);
    }
    ovaprw("while calculating " + label(0));
  }
  if (system.settings.reportTimes && !single) {
    say(" [CPU time for solving all RH sides is {} seconds.]", ovcpu() - start);
  }
  return true;
}

}  // namespace

bool solveColumns(const PassSystem& system, SolverMemory::Content& memory, const RightSides& right,
                  SolveReport& report) {
  Routine here{"KGS3C"};
  require(!right.empty(), "E-Unexpected number of RH sides");
  const bool solved = right.size() == 1 ? solveAll<1>(system, memory, right, report)
                                        : solveAll<lu::together>(system, memory, right, report);
  if (!solved) return false;
  say(" (Cumulative solution obtained.)");
  if (system.at.solution() == 1 && system.at.calculation == 1 && !system.at.approximateRun) {
    // The other calculations begin with a part of it.
    if (system.at.calculations > 1) say(" (Second cumulative solution obtained.)");
    if (system.at.calculations > 2) say(" (Third cumulative solution obtained.)");
  }
  return true;
}
