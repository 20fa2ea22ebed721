// The Closure Information file and the Set/Variable Information file: tables in columns, each under a line
// that begins with "#". They differ only in the letters and lists that tell of the closure.

#include "closure/information_file.h"

#include <algorithm>

#include "registry/elements.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/text_file.h"

namespace {

// Writes one text file through a TextFile that the constructor opens and write() closes, so an
// object serves for a single call of it. write() fixes the order of the sections: sets, solution
// variables with their letters, subsets, and then the variables of other statuses. The Selection
// is borrowed and may be null; closureLetter() turns it into a letter for each solution variable,
// and that letter decides whether a list of components follows. Sets, subsets and both lists of
// variables come after their count, so count and entries must be taken from the same source.
class InformationFile {
 public:
  InformationFile(const std::filesystem::path& name, const Selection* exogenous) : exogenous_(exogenous) {
    if (!file_.open(name, TextFile::Mode::Create, 132)) fail("E-Unable to open Closure Info file");
  }

  void write() {
    writeSets();
    const std::vector<int> listed = solutionVariables();
    file_.writeLine("#VARIABLES");
    file_.writeLine(rightAligned(static_cast<int>(listed.size()), 10));
    for (std::size_t i = 0; i < listed.size(); ++i) {
      // The entry carries its place in this list, counted from 1. writeOtherVariables() passes the
      // variable's own number instead.
      writeVariable(static_cast<int>(i) + 1, listed[i], closureLetter(listed[i]));
      // X and N already tell about all components, so a list follows for x alone. Without a
      // Selection the letter is "?", which keeps writeComponents() from a null pointer.
      if (closureLetter(listed[i]) == 'x') writeComponents(listed[i]);
    }
    // Without variables these two headings are left out as well, while #VARIABLES still stands
    // above a count of 0.
    if (!listed.empty()) {
      writeLetters("#VCSTAT", listed, rxinc1::vcstat);
      writeLetters("#VCTP", listed, rxinc1::vctp);
    }
    writeSubsets();
    writeOtherVariables();
    file_.close();
  }

 private:
  void writeSets() {
    file_.writeLine("#SETS");
    file_.writeLine(rightAligned(rxinc5::numst(), 5));
    for (int s = 1; s <= rxinc5::numst(); ++s) {
      // Sizes below -1 are written as -1. Such a set gets no lines for elements, and neither does
      // an empty one.
      const int size = std::max(rxinc5::ssz(s), -1);
      write(rightAligned(s, 5) + ' ' + padded(rxinc5::stnm(s), 12) + rightAligned(size, 6) + "  " +
            rxinc5::stelst(s) + rxinc5::stlb(s));
      if (!rxinc5::hasNames(s) || size < 1) continue;
      for (const std::string& element : elementNames(s)) file_.writeLine(padded(element, 12));
    }
  }

  void writeVariable(int number, int v, char letter) {
    write(rightAligned(number, 5) + ' ' + padded(rxinc1::vcnam(v), 15) + ' ' +
          rightAligned(rxinc1::ncp(v), 10) + ' ' + rightAligned(std::ssize(rxinc1::vcstn(v)), 5) + ' ' +
          letter + rxinc1::vclb(v));
    std::string sets;
    for (const int set : rxinc1::vcstn(v)) sets += rightAligned(set, 5);
    if (!sets.empty()) file_.writeLine(sets);
  }

  /// X all components exogenous, N none, x some; ? when nothing is told of the closure.
  char closureLetter(int v) const {
    if (!exogenous_) return '?';
    // A variable that the Selection doesn't offer counts as having no component outside the model.
    // The test for X comes first, so a variable with 0 components gets X, not N.
    const int outside = exogenous_->offers(v) ? exogenous_->count(v) : 0;
    return outside == rxinc1::ncp(v) ? 'X' : outside == 0 ? 'N' : 'x';
  }

  /// The exogenous components, as runs from first to last.
  void writeComponents(int v) {
    file_.writeLine(rightAligned(exogenous_->count(v), 9));
    // Exogenous components 1, 2, 3 and 7 give the lines "1 3" and "7 7": the inner loop stretches
    // the run, and the outer one goes on behind it.
    for (int first = 1; first <= rxinc1::ncp(v); ++first) {
      if (!exogenous_->has(v, first)) continue;
      int last = first;
      while (last < rxinc1::ncp(v) && exogenous_->has(v, last + 1)) ++last;
      file_.writeLine(rightAligned(first, 9) + rightAligned(last, 9));
      first = last;
    }
    // Components are numbered from 1, so a pair of zeros can't be taken for a run and marks the
    // end of the list.
    file_.writeLine(rightAligned(0, 9) + rightAligned(0, 9));
  }

  template <class T>
  void writeLetters(std::string_view heading, const std::vector<int>& variables, const Store<T>& letters) {
    file_.writeLine(heading);
    std::string line;
    for (const int v : variables) {
      line += letterOf(letters(v));
      // A line is written once it holds 40 letters, so 85 variables give lines of 40, 40 and 5.
      // After exactly 40 nothing is left over, and no blank line follows.
      if (line.size() < 40) continue;
      file_.writeLine(line);
      line.clear();
    }
    if (!line.empty()) file_.writeLine(line);
  }

  void writeSubsets() {
    file_.writeLine("#SUBSETS");
    file_.writeLine(rightAligned(rxinc5::numss(), 6));
    for (int r = 1; r <= rxinc5::numss(); ++r) {
      file_.writeLine(rightAligned(r, 6) + rightAligned(rxinc5::ssltsn(r), 6) +
                      rightAligned(rxinc5::ssbgsn(r), 6));
    }
  }

  /// Those that condensation left without results.
  void writeOtherVariables() {
    std::vector<int> others;
    for (int v = 1; v <= rxinc1::numvc(); ++v) {
      if (rxinc1::vcstat(v) != Status::System && rxinc1::vcstat(v) != Status::Backsolved) others.push_back(v);
    }
    file_.writeLine("#NCVARIABLES");
    file_.writeLine(rightAligned(static_cast<int>(others.size()), 5));
    for (const int v : others) writeVariable(v, v, letterOf(rxinc1::vcstat(v)));
  }

  void write(const std::string& line) { file_.writeLine(withoutTrailingBlanks(line)); }

  const Selection* exogenous_;
  TextFile file_;
};

}  // namespace

void kgwcli(const std::filesystem::path& name, const Selection* exogenous) {
  Routine here{"KGWCLI"};
  InformationFile(name, exogenous).write();
  oviefn(exogenous ? "Closure Information file is" : "Set/Variable Information file is", name);
}
