// Check on read. All discrepancies are gathered in the order of the arguments; the first that is fatal ends
// the run, else the first that deserves a warning gets one.

#include "dataio/label_check.h"

#include <algorithm>
#include <vector>

#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

// Compares the set, element and coefficient names read with an array to those of the Section that
// the model expects. The LabelCheck constructor picks the arguments to be compared on both sides;
// compare then pairs them and gathers discrepancies in a list, on whose order the choice in kgcse
// rests. The settings in kgchel decide how severe a discrepancy is and whether arguments of size 1
// take part, so they must be set before kgcse is called.
struct Discrepancy {
  Severity severity;
  std::string_view what;
  std::string detail;
};

/// The model's names have 12 characters; those on files may go on.
std::string_view asInModel(std::string_view onFile) {
  return onFile.substr(0, 12);
}

// Keeps a reference to the header and pointers into its arguments, so the header must outlive it.
// compare moves the list out, so one object serves for one call.
class LabelCheck {
 public:
  LabelCheck(const har::Header& found, const Section& expected) : found_(found) {
    if (!found.labelled) return;
    for (int k = 1; k <= expected.rank; ++k) {
      // Without exact, arguments of size 1 are left out here and on the file's side below.
      // Expected sizes 5, 1, 3 and file sizes 5, 3 then still pair up, 5 with 5 and 3 with 3.
      if (kgchel.exact || expected.sizes(k) > 1) expected_.push_back(expected.argument(k));
    }
    for (std::size_t i = 0; i < found.arguments.size(); ++i) {
      const har::Argument& argument = found.arguments[i];
      const bool isElement = argument.kind == har::Argument::Kind::Element;
      // This also looks at sets of size 1, which the filter below drops when exact is off.
      if (!kgchel.exact && !isElement && rxinc5::setNumber(asInModel(argument.set)) == 0) {
        note(kgchel.sets, "Set",
             filled("\n %% Unexpected set \"{}\" on the file.\n"
                    "   Unexpected since this set is not in the KMD file.",
                    argument.set));
      }
      if (kgchel.exact || (!isElement && found.sizes.value[i] > 1)) arguments_.push_back(&argument);
    }
  }

  std::vector<Discrepancy> compare(std::string_view coefficient) {
    // Whatever the constructor noted is given up here too.
    if (!found_.argumentsKnown) return {};
    if (found_.labelled) compareArguments();
    if (!sameName(found_.coefficient, coefficient)) {
      note(kgchel.coefficients, "Coefficient",
           filled("\n%% Coefficient name on file is '{}' but expected '{}'.", found_.coefficient,
                  coefficient));
    }
    return std::move(discrepancies_);
  }

 private:
  void note(Severity severity, std::string_view what, std::string detail) {
    // Nothing ignored gets into the list, so in kgcse a list that isn't empty holds at least a
    // warning.
    if (severity != Severity::Ignore) discrepancies_.push_back({severity, what, std::move(detail)});
  }

  void compareArguments() {
    if (arguments_.size() != expected_.size()) {
      // A different count is reported in exact mode alone. Otherwise the surplus arguments are
      // passed over: of 3 and 2, the first 2 are compared.
      note(kgchel.exact ? kgchel.sets : Severity::Ignore, "Number of arguments",
           filled("\n%% Number of arguments on file is {}, expected {}.", arguments_.size(),
                  expected_.size()));
    }
    const std::size_t common = std::min(arguments_.size(), expected_.size());
    for (std::size_t i = 0; i < common; ++i) compareArgument(i + 1, *arguments_[i], expected_[i]);
    // A loop of its own, so that a wrong set at argument 2 is listed before a wrong name inside
    // the set at argument 1.
    for (std::size_t i = 0; i < common; ++i) compareElements(i + 1, *arguments_[i], expected_[i]);
  }

  void compareArgument(std::size_t number, const har::Argument& found, const Section::Argument& expected) {
    const std::string& set = rxinc5::stnm(expected.set);
    if (!sameName(asInModel(found.set), set)) {
      note(kgchel.sets, "Set",
           filled("\n%% Set at argument {} on file is '{}' but expected '{}'.", number, found.set, set));
    }
    const bool foundElement = found.kind == har::Argument::Kind::Element;
    const std::string element =
        expected.element > 0 ? rxinc5::elementName(expected.set, expected.element) : "";
    const std::string onFile = foundElement && !found.elements.empty() ? found.elements.front() : "";
    // std::max goes by the numeric order of Severity's values, so a change to that order changes
    // which of the two settings wins.
    const Severity either = std::max(kgchel.elements, kgchel.sets);
    if (foundElement && expected.element > 0) {
      // Elements of different sets aren't compared, as the set itself was dealt with above. An
      // empty onFile means that the header has no element name to compare.
      if (sameName(asInModel(found.set), set) && !onFile.empty() && !sameName(asInModel(onFile), element)) {
        note(kgchel.elements, "Element",
             filled("\n%% Element at argument {} on file is '{}' but\n  expected '{}'.", number, onFile,
                    element));
      }
    } else if (expected.element > 0) {
      note(either, "Set/Element",
           filled("\n%% Found set '{}' at argument {} on file but\n  expected element '{}'.", found.set,
                  number, element));
    } else if (foundElement) {
      note(either, "Set/Element",
           filled("\n%% Found element '{}' at argument {} on file but\n  expected set '{}'.", onFile, number,
                  set));
    }
  }

  void compareElements(std::size_t number, const har::Argument& found, const Section::Argument& expected) {
    if (found.kind != har::Argument::Kind::Known || !rxinc5::hasNames(expected.set)) return;
    if (!sameName(asInModel(found.set), rxinc5::stnm(expected.set))) return;
    // The smaller count keeps both indices in range: 12 elements in the model and 10 names on the
    // file give 10 comparisons.
    const int size = std::min(rxinc5::ssz(expected.set), static_cast<int>(found.elements.size()));
    for (int j = 1; j <= size; ++j) {
      const std::string& onFile = found.elements[j - 1];
      const std::string element = rxinc5::elementName(expected.set, j);
      if (sameName(asInModel(onFile), element)) continue;
      note(kgchel.elements, "Element",
           filled("\n%% Element number {} in set at argument {} on file\n"
                  "  is '{}' but expected '{}'.\n(Set is '{}'.)",
                  j, number, onFile, element, rxinc5::stnm(expected.set)));
      // One report for an argument is enough, since a single shifted element can make all those
      // after it differ too.
      return;
    }
  }

  const har::Header& found_;
  std::vector<Section::Argument> expected_;
  std::vector<const har::Argument*> arguments_;
  std::vector<Discrepancy> discrepancies_;
};

}  // namespace

void kgcse(const har::Header& found, const std::filesystem::path& file, std::string_view coefficient,
           const Section& expected) {
  Routine here{"KGCSE"};
  if (found.type != har::Type::LabelledReals) return;
  const std::vector<Discrepancy> discrepancies = LabelCheck(found, expected).compare(coefficient);
  // A fatal entry wins even over warnings that stand before it: with a warning for argument 1 and
  // a fatal one for argument 2, the user hears of the second alone.
  const auto fatal = std::ranges::find(discrepancies, Severity::Fatal, &Discrepancy::severity);
  if (fatal != discrepancies.end()) {
    sayLines(fatal->detail);
    say("({} information mismatch reading from header '{}')\n (The file is \b'{}'.)", fatal->what, found.name,
        file.string());
    say(" You can turn off check-on-read.");
    ovmanref::manreftt("ovd3.4.4");
    fail("E:Check-on-read fatal error");
  }
  if (discrepancies.empty()) return;
  warn("W-Check-on-read warning",
       "(%%WARNING. {} info mismatch reading from header '{}')\n (The file is \b'{}'.)",
       discrepancies.front().what, found.name, file.string());
  ovmanref::manreftt("ovd3.4.4");
}
