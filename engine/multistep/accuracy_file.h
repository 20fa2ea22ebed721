#pragma once
// The Extrapolation Accuracy file: for every component that is followed, what the multi-step calculations
// gave in each subinterval, and what they point to. Summaries are added by those who make them.

#include <span>
#include <string>

#include "multistep/calculation.h"
#include "multistep/extrapolation.h"
#include "support/text_file.h"

class AccuracyFile {
 public:
  /// Creates the file and explains what it shows.
  AccuracyFile(const std::filesystem::path& name, const extrapolation::Calculations& calculations);
  /// A file with results that isn't closed, since the simulation has failed, waits for keepAccuracyFile().
  ~AccuracyFile();

  /// Begins the results of a subinterval (kgpf1): those of a subtotal, or the whole ones (0).
  void beginPart(std::size_t part, bool subtotals);
  /// The subinterval is done again, with this length: its results go.
  void redoSubinterval(double length);
  void beginVariable(int variable);
  /// The results of the calculations, the extrapolated value, and with three calculations what is said of
  /// them.
  void component(const std::string& name, std::span<const float> results, float extrapolated,
                 const extrapolation::Verdict& verdict, bool percentage);

  TextFile& text() { return file_; }
  void close() { file_.close(); }

 private:
  void tellContent(const extrapolation::Calculations& calculations);
  void explainCodes();

  TextFile file_;
  int attempt_ = 0;  ///< the subinterval (kgpf1.attempt) whose results come last
  long start_ = 0;   ///< where they begin; as long as there are none, where the heading ends
  int calculations_;
  Method method_;
};

/// The run has failed: what the file shows so far stays under the working name.
void keepAccuracyFile();

/// A real with six digits, or in exponent form with seven, in 15 places.
std::string accuracyField(float value);
