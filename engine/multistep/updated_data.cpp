// The update after the extrapolation: every value that updates change, judged and carried on to infinitely
// many steps.

#include "multistep/updated_data.h"

#include "dataio/section.h"
#include "multistep/range_test.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "setup/options.h"
#include "support/arithmetic.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"

namespace {

/// The logical files that a coefficient's updated values go to, each part to its own; one more than there are
/// for data that come from none, two more for those that the file of updated initial data takes.
std::vector<int> filesOf(CoefficientNo coefficient, std::size_t values) {
  // The fill stands for data that are written nowhere. The statements below overwrite it section
  // by section, so values that none of them covers keep it.
  std::vector<int> files(values, rxinc5::numfl() + 1);
  for (const axs::DataStatement& s : axs::updateWrites()) {
    if (s.number != coefficient.number) continue;
    const bool isInitial = s.file == 0 && setup::options.saveUpdatedInitial;
    const int file = s.file > 0 ? s.file : rxinc5::numfl() + (isInitial ? 2 : 1);
    // A statement may write just a part of the coefficient, so its file number goes only to the
    // elements of its section.
    const Section section = sectionOf(coefficient, s.over, s.elements);
    putInto(section, std::vector<int>(section.count(), file).data(), files.data());
  }
  return files;
}

/// Extrapolates the values of one coefficient. True when an arithmetic problem must end the run.
bool extrapolate(int coefficient, const extrapolation::Calculations& calculations,
                 std::span<const DataVersion> made, std::vector<float>& values, Store<AccuracyTally>& files) {
  values.resize(made.front().values(coefficient).size());
  // There is room for three calculations at most. With two, the last pointer stays null, and only
  // the branch for three reads it.
  std::array<const float*, 3> results{};
  for (std::size_t k = 0; k < made.size(); ++k) results[k] = made[k].values(coefficient).data();
  const std::vector<int> file = filesOf(CoefficientNo{coefficient}, values.size());
  bool problem = false;
  for (std::size_t i = 0; i < values.size(); ++i) {
    // Three results let kgtds judge how they converge, and its verdict steers the extrapolation.
    // Two are extrapolated without a verdict, so the tallies stay empty and no summary is shown.
    if (made.size() == 3) {
      const std::array three{results[0][i], results[1][i], results[2][i]};
      const extrapolation::Verdict verdict = extrapolation::kgtds(calculations, three, false);
      files(file[i]).add(verdict);
      if (debugs("updated values")) {
        say(" {}: {} figures agree, code {}.",
            kgcvac(CoefficientNo{coefficient}, static_cast<std::int64_t>(i) + 1), verdict.figures,
            codeOf(verdict.convergence).letters);
      }
      values[i] = static_cast<float>(extrapolation::kgrex1(calculations, three, verdict.convergence));
    } else {
      values[i] = static_cast<float>(extrapolation::kgrex1(calculations, results[0][i], results[1][i]));
    }
    // A problem doesn't stop the loop: the flag is only gathered, so later values are still worked
    // out before kgudex ends the run.
    if (!arithmeticProblem()) continue;
    problem |= ovapsc("while extrapolating to find updated values", " of",
                      [&] { return kgcvac(CoefficientNo{coefficient}, static_cast<std::int64_t>(i) + 1); });
    if (debugs("arithmetic of extrapolated data")) {
      std::string given;
      for (std::size_t k = 0; k < made.size(); ++k) given += " " + messages::shown(results[k][i]);
      say("\n ** Arith prob with comp {} of Coefficient \"{}\"\nNMSTSL={}. Results are{}.\nExtrapolated result is {}.",
          i + 1, rxinc1::csnam(coefficient), made.size(), given, values[i]);
    }
  }
  return problem;
}

// With a single subinterval each call replaces what ovaccsum::data holds, so the last summary
// shown is the one that stays: the overall one if several files had values, else that of the only
// file.
void showSummary(const AccuracyTally& tally, const char* title) {
  std::vector<std::string> lines = kgwexs(tally, false);
  if (kgpf1.subintervals == 1) ovaccsum::data = {title, std::move(lines)};
}

AccuracyTally showSummaries(const Store<AccuracyTally>& files) {
  AccuracyTally all;
  int shown = 0;
  for (int f = 1; f <= files.size(); ++f) {
    if (files(f).empty()) continue;
    if (f <= rxinc5::numfl()) {
      say("\n NEXT SUMMARY IS FOR UPDATED DATA FROM LOGICAL FILE {}\n", rxinc5::fllnam(f));
    } else if (f == rxinc5::numfl() + 2) {
      say("\n NEXT SUMMARY IS FOR UPDATED FORMULA INITIAL DATA FILE\n");
    } else {
      say("\n NEXT SUMMARY IS FOR UPDATED DATA READ FROM TERMINAL and/or\n"
          "  INITIALISED VIA FORMULA(INITIAL)s (not written elsewhere)\n");
    }
    showSummary(files(f), "Updated Data Accuracy Summary");
    all.add(files(f));
    ++shown;
  }
  // With one file the overall tally would only repeat the summary above.
  if (shown > 1) {
    say("\n NEXT SUMMARY IS FOR ALL UPDATED DATA\n");
    showSummary(all, "Overall Updated Data Accuracy Summary");
  }
  return all;
}

}  // namespace

// Takes the coefficients one by one: extrapolate, put on the bounds, test the range. A single
// calculation is handed back before that, with an empty tally and inRange still true. The sizes of
// the first calculation are used for all, so the others must have the same.
ExtrapolatedData kgudex(const extrapolation::Calculations& calculations, std::span<const DataVersion> made) {
  Routine here{"KGUDEX"};
  ovaprw("before calling subroutine KGUDEX");
  if (made.size() == 1) return {made.front(), {}};
  say("\n (Beginning the update after the extrapolation.)");
  ExtrapolatedData result;
  result.data.values.resize(made.front().values.size());
  Store<AccuracyTally> files(rxinc5::numfl() + 2);
  bool problem = false;
  for (int c = 1; c <= result.data.values.size(); ++c) {
    // A coefficient without values keeps its empty place in the result, so the numbers still match
    // those of the calculations.
    if (made.front().values(c).empty()) continue;
    problem |= extrapolate(c, calculations, made, result.data.values(c), files);
    // This comes before the range test, so that kgcuv judges the values as they are handed on.
    putOnBound(c, result.data.values(c));
    // There is no short circuit here: later coefficients are still extrapolated and tested after
    // one has failed.
    result.inRange &= kgcuv(c, result.data.values(c), Tested::Extrapolated);
  }
  result.accuracy = showSummaries(files);
  // The run ends only after the summaries, so that they can still be read.
  if (problem) fail("E-Arithmetic problem encountered during routine KGUDEX");
  ovaprw("while updating coefficients in subroutine KGUDEX");
  return result;
}
