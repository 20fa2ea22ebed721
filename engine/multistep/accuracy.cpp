// Counts, summaries and faces of the verdicts on extrapolated values.

#include "multistep/accuracy.h"

#include <algorithm>
#include <numeric>

#include "registry/assertions.h"
#include "setup/options.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/run_position.h"

using extrapolation::convergenceCodes;

namespace {

// A face of 4 takes a score of at least 33 in faceNumber, that is a mean of at least 3.25 figures.
constexpr int lowestFace = 4;  ///< below it results aren't worth having
// Exactly 100 warnings in accepted subintervals still pass in uxrens; 101 make the run fail.
constexpr int mostUnsatisfied = 100;

// Set by kgface and read by refuseLowAccuracy. Nothing here clears it, so good faces in later
// subintervals don't undo a low one.
bool faceTooLow = false;  ///< in a subinterval that was allowed to finish

/// Whether results are zero, or nearly: their figures say nothing.
bool isZero(extrapolation::Convergence convergence) {
  using enum extrapolation::Convergence;
  return convergence == Zero || convergence == NearlyZero;
}

void addFigures(std::vector<std::string>& lines, const AccuracyTally::Figures& figures) {
  for (std::size_t f = 0; f < figures.size(); ++f) {
    // Counts of zero get no line, so figures without any values leave just the blank lines that
    // kgwexs puts around them.
    if (figures[f] > 0)
      lines.push_back(filled("  {} results are judged accurate to {} figures.", figures[f], f));
  }
}

}  // namespace

void AccuracyTally::add(const extrapolation::Verdict& verdict) {
  const auto code = static_cast<std::size_t>(verdict.convergence);
  ++values[code];
  // The constructor fills leastFigures with machineFigures, so the minimum is right from the first
  // verdict with this code on.
  leastFigures[code] = std::min(leastFigures[code], verdict.figures);
  // A negative number of figures can't be an index. Such a verdict counts in values but not in
  // figures, so faceNumber leaves it out of its mean.
  if (verdict.figures >= 0) ++figures[verdict.figures];
  ++levelsFigures[verdict.levelsFigures];
}

// Counts are added, but least figures take the minimum. An empty tally therefore changes nothing:
// its counts are 0 and its least figures are still machineFigures.
void AccuracyTally::add(const AccuracyTally& other) {
  const auto plus = [](auto& to, const auto& from) {
    std::ranges::transform(to, from, to.begin(), std::plus());
  };
  plus(values, other.values);
  plus(figures, other.figures);
  plus(levelsFigures, other.levelsFigures);
  for (std::size_t c = 0; c < leastFigures.size(); ++c) {
    leastFigures[c] = std::min(leastFigures[c], other.leastFigures[c]);
  }
}

// Looking at values is enough, since each verdict adds one there, even if it has no figures to
// count.
bool AccuracyTally::empty() const {
  return std::ranges::count(values, 0) == std::ssize(values);
}

std::vector<std::string> kgwexs(const AccuracyTally& tally, bool levels, TextFile* file) {
  std::vector<std::string> lines{
      std::string(6, ' ') + " SUMMARY OF CONVERGENCE RESULTS" + std::string(17, ' ') +
          " Number   Min Figs Agree",
      std::string(7, ' ') + std::string(30, '-') + std::string(18, ' ') + "------   --------------"};
  // The same index stands for the Convergence, its row in convergenceCodes and its place in the
  // tally, so all three must keep the same order.
  for (std::size_t c = 0; c < tally.values.size(); ++c) {
    if (tally.values[c] == 0) continue;
    // Blanks, code and meaning take 2 + 3 + 2 + 47 = 54 places, so the count ends in column 61,
    // just below the end of "Number" in the heading. Change these widths and those of the heading
    // together.
    lines.push_back("  " + padded(convergenceCodes[c].letters, 3) + "  " +
                    padded(convergenceCodes[c].meaning, 47) + rightAligned(tally.values[c], 7));
    if (!isZero(static_cast<extrapolation::Convergence>(c)))
      lines.back() += rightAligned(tally.leastFigures[c], 10);
  }
  lines.emplace_back();
  addFigures(lines, tally.figures);
  lines.emplace_back();
  if (levels) {
    lines.emplace_back(" Above is for linearised variables.");
    lines.emplace_back(" Below are for levels values of percent-change and change results.");
    lines.emplace_back();
    addFigures(lines, tally.levelsFigures);
  }
  // This blank line only sets the summary off from what was shown before; it isn't among the lines
  // that are returned.
  tellBoth(file, "");
  for (const std::string& line : lines) tellBoth(file, line);
  return lines;
}

void tellBoth(TextFile* file, std::string_view text) {
  say("{}", text);
  if (file) file->say("{}", text);
}

// Condenses the counts into a mean number of figures and answers how many of the ascending
// thresholds it reaches, which gives 0 to 10.
int faceNumber(const AccuracyTally::Figures& figures) {
  constexpr std::array thresholds{9, 17, 25, 33, 40, 46, 51, 55, 58, 60};
  std::int64_t values = 0, total = 0;
  for (std::size_t f = 0; f < figures.size(); ++f) {
    values += figures[f];
    total += figures[f] * static_cast<std::int64_t>(f);
  }
  // Without values there is no mean, and the division below would be by zero. Callers tell -1 from
  // a real face of 0.
  if (values == 0) return -1;
  // Adding half the divisor before the integer division rounds to the nearest. Three values with 2
  // figures and one with 3 give a total of 9 and (180 + 4) / 8 = 23, which reaches 9 and 17: face
  // 2.
  const std::int64_t score = (total * 20 + values) / (2 * values);  // ten times the mean, rounded
  return static_cast<int>(
      std::ranges::count_if(thresholds, [&](int threshold) { return score >= threshold; }));
}

void kgface(const AccuracyTally::Figures& variables, const AccuracyTally::Figures& data, bool endOfRun) {
  Routine here{"KGFACE"};
  const int ofVariables = faceNumber(variables), ofData = faceNumber(data);
  if (ofVariables >= 0) say("\n Variable accuracy \"face\" number is {} (out of 10).", ofVariables);
  if (ofData >= 0) say("\n Data accuracy \"face\" number is {} (out of 10).", ofData);
  if (ofVariables >= 0 || ofData >= 0) say("");
  // With automatic accuracy the faces within the run are only shown; those at its end are still
  // judged below.
  if (!endOfRun && setup::options.automatic.on) return;
  // Missing data faces don't count against the run, but without a face for the variables nothing
  // is judged, however low that of the data is.
  if (ofVariables < 0 || (ofVariables >= lowestFace && (ofData < 0 || ofData >= lowestFace))) return;

  // Returns before faceTooLow is set, so refuseLowAccuracy doesn't end the run later either.
  if (debugs("low accuracy ends no run")) return;
  // In an earlier subinterval the run fails at once, as more computing would be wasted on poor
  // results. In the last one little is left to do, so the failure is put off.
  if (endOfRun || kgpf1.subinterval == kgpf1.subintervals || debugs("low accuracy ends runs late")) {
    warn("W-Accuracy too low",
         "\n %%WARNING. Accuracy is too low - see the\n    latest \"face\" number(s) and the\n"
         "  accuracy summaries just above.");
    say("Since this is the last subinterval, will continue to the end\n"
        "  to complete all files, but will then end with a fatal error.\n");
    // The failure itself is left to refuseLowAccuracy, which must therefore be called once the
    // files are complete.
    faceTooLow = true;
    // Data this inaccurate need not balance; an assertion that ends the run now would hide the reason.
    if (kgbas1::doasch == Severity::Fatal) kgbas1::doasch = Severity::Warn;
    return;
  }
  say("\n %% Stopping because accuracy is too low.\n  Check the latest \"face\" number(s) and the\n"
      "  accuracy summaries just above.\n");
  fail("E-Accuracy too low");
}

void refuseLowAccuracy() {
  Routine here{"KGFACE"};
  if (!faceTooLow) return;
  // With this switch kgface also lets earlier subintervals go on, so the low face need not belong
  // to the final one and the messages must not say so.
  const bool mayBeAny = debugs("low accuracy ends runs late");
  say("\n %% Stopping with a fatal error since accuracy\n  was too low at the end of {} subinterval.",
      mayBeAny ? "one" : "the final");
  say(" Check the \"face\" numbers and the accuracy summaries\n  at the end of {} subinterval.",
      mayBeAny ? "each" : "the final");
  fail("E-Accuracy too low");
}

void uxrens(int warnings, int inAccepted) {
  Routine here{"UXRENS"};
  if (warnings == 0) return;
  // Every warning came from a subinterval that was redone, so this ends with information only and
  // can't reach the limit below.
  if (inAccepted == 0) {
    say("\n %%INFORMATION. Although there have been {} warnings about\n  equations not being satisfied very "
        "accurately, all\n  such warnings were in subintervals which were redone.",
        warnings);
    say(" So you can ignore all of these warnings since redone\n  subintervals do not affect the solution.");
    return ovmanref::manreftt("ovd3.12.6.1");
  }
  constexpr std::string_view code = "W-Equations not satisfied very accurately";
  // No warning came from a redone subinterval, so there is no need to tell the two kinds apart.
  if (inAccepted == warnings) {
    warn(code,
         "\n %%WARNING. There have been {} warnings about\n  equations not being satisfied very accurately.",
         warnings);
  } else {
    warn(code,
         "\n %%WARNING. There have been {} warnings about\n   equations not being satisfied very accurately "
         "in\n   subintervals which were not redone.",
         inAccepted);
    // The total includes the accepted ones: of 130 warnings with 100 in accepted subintervals, 30
    // are reported here as harmless.
    say("\n There were also {} such warnings in subintervals which\n"
        "  were redone. You can ignore warnings in these\n"
        "  redone subintervals since redone subintervals do not affect the solution.",
        warnings - inAccepted);
  }
  say("\n The more of these not satisfied warnings there are,\n"
      "   the more likely it is that the solution is not valid,\n"
      "  indeed that one or more of the LHS matrices is not really invertible.");
  ovmanref::manreftt("ovd3.12.6.1");
  // Only warnings in accepted subintervals count towards the limit, so many redone ones alone
  // don't make the run fail.
  if (inAccepted <= mostUnsatisfied) return;
  say("\n %% Because of the large number of not satisfied\n"
      "   warnings, this program is ending with a fatal error.\n"
      "  However ALL output files have been generated, so\n"
      "   otherwise it is as if no error occurred.");
  say(" %% We suggest you check your results VERY CAREFULLY\n"
      "   since it is possible (even likely) they are not meaningful.");
  fail("E-Too many equations not well satisfied");
}
