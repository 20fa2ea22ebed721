// The lines of the Extrapolation Accuracy file.

#include "multistep/accuracy_file.h"

#include <cmath>
#include <utility>

#include "dataio/history.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/run_position.h"

namespace {

// A row with three results and the extrapolated one needs about 1 + 25 + 4 * 16 + 9 = 99 places,
// which fits.
constexpr int width = 132;
constexpr std::size_t nameWidth = 25;

// Takes over the open file from the destructor of AccuracyFile, so that it outlives that object
// until keepAccuracyFile decides to keep it.
TextFile leftBehind;  // by a simulation that has failed

/// On a disk that is nearly full the other files of the run need the room.
bool hasRoomToStay(const std::filesystem::path& name) {
  // If the space can't be found out, the library reports the largest possible number instead of
  // throwing, so the file then counts as having room. Otherwise more than 1048576 bytes must be
  // free.
  std::error_code ignored;
  return std::filesystem::space(realName(name).parent_path(), ignored).available > 1 << 20;
}

}  // namespace

std::string accuracyField(float value) {
  // Infinities and NaN have no usable exponent; 99 sends them to the exponent form below.
  const int power = std::isfinite(value) ? exponentOf(value, 5) : 99;
  // Decimals make up for the digits before the point: a power of 2 leaves 5 - 2 = 3 of them, as in
  // 123.456. The four blanks fill the field up to the 15 places of the other form.
  if (power >= -1 && power <= 5) return rightAligned(withDecimals(value, 5 - power), 11) + "    ";
  return rightAligned(withExponent(value, 6), 15);
}

AccuracyFile::AccuracyFile(const std::filesystem::path& name, const extrapolation::Calculations& calculations)
    : calculations_(calculations.count), method_(calculations.method) {
  if (!file_.open(name, TextFile::Mode::Create, width)) fail("E-Could not open XAC file");
  file_.makeLasting();
  tellContent(calculations);
  for (const std::string& line :
       {std::string(), " This Extrapolation Accuracy file is " + name.string(), std::string()}) {
    file_.writeLine(line);
  }
  wrcref(TextOutput(file_));
  // Marked after the whole heading, so the destructor can tell a file with results from one that
  // has only its heading.
  start_ = file_.mark();
}

AccuracyFile::~AccuracyFile() {
  // A file that was closed properly is no longer open and is left alone. One without anything
  // behind start_ isn't worth keeping.
  if (file_.isOpen() && file_.mark() > start_ && hasRoomToStay(file_.name())) leftBehind = std::move(file_);
}

void keepAccuracyFile() {
  if (leftBehind.isOpen()) leftBehind.keepIncomplete();
}

void AccuracyFile::tellContent(const extrapolation::Calculations& calculations) {
  // With a single calculation nothing is extrapolated, so there are no step numbers to list.
  if (calculations_ > 1) {
    std::string steps = "   ";
    for (int k = 0; k < calculations_; ++k) {
      if (k > 0) steps += ",  ";
      steps += std::to_string(calculations.steps[k]) + "-step";
    }
    file_.writeLine("");
    file_.writeLine("  Results shown in the extrapolation part of this file are");
    file_.writeLine(steps + "  and extrapolated results.");
  }
  if (!debugs("results of each pass")) return;
  file_.writeLine("");
  file_.writeLine(calculations_ > 1 ? "  (Partial results from each step are also shown here.)"
                                    : filled("  (Partial results from each of the {} steps are shown here.)",
                                             calculations.steps.front()));
}

void AccuracyFile::explainCodes() {
  for (const char* line : {"", "  CODE      MEANING", "  -----------------", "  "}) file_.writeLine(line);
  for (std::size_t c = 2; c < extrapolation::convergenceCodes.size(); ++c) {  // the first two are never given
    const auto& code = extrapolation::convergenceCodes[c];
    file_.writeLine("   " + padded(code.letters, 3) + "      " + code.meaning);
  }
}

void AccuracyFile::beginPart(std::size_t part, bool subtotals) {
  // Only the first part of an attempt moves the mark. Subtotals that follow in the same attempt
  // stay behind it, so redoSubinterval removes them all together.
  if (attempt_ != kgpf1.attempt) start_ = file_.mark();
  attempt_ = kgpf1.attempt;
  if (kgpf1.subinterval == 1) {
    file_.writeLine(filled("  {}.", nameOf(method_).heading));
    // Codes are printed by component only with three calculations, so only then are they
    // explained.
    if (calculations_ == 3) explainCodes();
  }
  file_.writeLine("");
  file_.writeLine(kgpf1.subintervals == 1
                      ? "  ---> EXTRAPOLATION RESULTS."
                      : filled("  ---> EXTRAPOLATION RESULTS for SUBINTERVAL number {}.", kgpf1.subinterval));
  if (subtotals) {
    file_.writeLine("");
    file_.writeLine(part == 0 ? "        Cumulative results." : filled("        SUBTOTAL number {}.", part));
  }
  file_.writeLine("");
}

void AccuracyFile::redoSubinterval(double length) {
  // If this attempt has written nothing yet, start_ still points to results of an earlier one, and
  // cutting there would lose them. This must run before kgpf1.attempt moves on.
  if (attempt_ == kgpf1.attempt && !debugs("refused subintervals stay")) file_.cutBack(start_);
  file_.writeLine(filled(" [Next subinterval was redone. Subinterval length reduced to {}.]", length));
  file_.writeLine("");
}

void AccuracyFile::beginVariable(int variable) {
  file_.writeLine("");
  file_.writeLine("  -->  Variable " + kgcvac(VariableNo{variable}, 0) + " " +
                  std::string(withoutTrailingBlanks(rxinc1::vclb(variable))));
}

void AccuracyFile::component(const std::string& name, std::span<const float> results, float extrapolated,
                             const extrapolation::Verdict& verdict, bool percentage) {
  std::string values;
  for (const float result : results) values += ' ' + accuracyField(result);
  values += ' ' + accuracyField(extrapolated);
  // Fewer than three calculations give no verdict to show, so the row has values only, without
  // name or code.
  if (calculations_ < 3) return file_.writeLine(values);

  // A name of 26 or more characters gets a line of its own, and blanks take its place in the row
  // so that the values stay in their columns.
  const bool isLong = name.size() > nameWidth;
  if (isLong) file_.writeLine(" " + name);
  std::string line = " " + padded(isLong ? "" : name, nameWidth) + values + " " +
                     padded(codeOf(verdict.convergence).letters, 3);
  // Two blanks stand for figures that don't exist and keep the levels figures in their column.
  line += verdict.figures >= 0 ? rightAligned(verdict.figures, 2) : "  ";
  if (percentage) line += " L" + std::to_string(verdict.levelsFigures);
  file_.writeLine(withoutTrailingBlanks(line));
}
