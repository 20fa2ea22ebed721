// The Condensation Information file: a table of the equations and one of the variables, each in two parts:
// what stays in the system, then what left it.

#include "eqsystem/condensation_file.h"

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/sorting.h"
#include "support/text_file.h"

namespace {

// Writes a report of how condensation left the model, from the registry's names, sizes and
// statuses, which it reads and doesn't change. kgcnsi lays out the file and its headings and
// gathers the sizes; the write template sorts and prints either table, with a textOf overload to
// put each status into words. The totals go through tell, so they reach the log as well as the
// file.
constexpr const char* inSystem = "In condensed system";

std::string textOf(EquationStatus status) {
  switch (status) {
    case EquationStatus::System:
      return inSystem;
    case EquationStatus::Eliminated:
      return "ELIMINATED from system";
    case EquationStatus::Backsolving:
      return "Used for BACKSOLVING";
  }
  // Reached only by a value outside the enumeration, as each case above returns.
  failInternally(filled("E-Invalid equation status value: {}", letterOf(status)));
}

std::string textOf(Status status) {
  switch (status) {
    case Status::System:
      return inSystem;
    case Status::Substituted:
      return "SUBSTITUTED out";
    case Status::Backsolved:
      return "BACKSOLVED for";
    case Status::Omitted:
      return "OMITTED";
  }
  failInternally(filled("E-Invalid variable status value: {}", letterOf(status)));
}

/// One table. The columns of names differ in their width, and a little in how they are set.
template <class T>
struct Table {
  // With the leading blank and the separator it must match the heading: 1 + 20 + 1 puts the first
  // bar of the equations after 22 characters, 1 + 15 + 1 that of the variables after 17.
  std::size_t width;  ///< of names
  const char* between;
  const Store<std::string>& names;
  const Store<T>& status;
  // Entry i - 1 belongs to number i of names and status, so there must be one for each, in their
  // order.
  std::vector<std::int64_t> sizes;
};

template <class T>
void write(TextFile& file, const Table<T>& table) {
  // Floats serve only for sorting: above 2^24 neighbouring sizes can become equal keys, but the
  // size printed is the exact integer.
  std::vector<float> keys(table.sizes.begin(), table.sizes.end());
  const std::vector<int> order = ovqsort(keys, true);
  // Two walks through the same order keep each part sorted by size within itself.
  for (const bool stays : {true, false}) {
    for (const int i : order) {
      if ((table.status(i) == T::System) != stays) continue;
      const std::string size = rightAligned(table.sizes[i - 1], 10);
      file.writeLine(' ' + padded(table.names(i), table.width) +
                     (stays ? " | " + size + " |" : " |[" + size + "]|") + table.between +
                     textOf(table.status(i)));
    }
  }
}

/// A line for the file that the user sees at once too.
template <class... Values>
void tell(TextFile& file, messages::Text<std::type_identity_t<Values>...> text, const Values&... values) {
  say(text, values...);
  file.say(text, values...);
}

}  // namespace

void kgcnsi(const std::filesystem::path& name) {
  Routine here{"KGCNSI"};
  TextFile file;
  if (!file.open(name, TextFile::Mode::Create)) fail("E-Unable to open Condensation Info file");

  file.writeLine(std::string(52, '='));
  file.writeLine("Final status of Equations (in decreasing size order)");
  file.writeLine(std::string(52, '='));
  file.writeLine("      Equation name   |   Size     | Status of equation");
  file.writeLine("----------------------|------------|--------------------");
  write(file, Table<EquationStatus>{
                  20, "", rxinc1::eqnam, rxinc1::eqstat, {rxinc1::neq.begin(), rxinc1::neq.end()}});
  tell(file, "\n Number of equations in condensed system is {}", rxinc1::totrow);

  std::vector<std::int64_t> sizes;
  std::int64_t condensed = 0, backsolved = 0;
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    // Omitted and substituted variables need their entry too, or later sizes would slip to the
    // wrong names.
    sizes.push_back(kgcvsiz(VariableNo{v}));
    // Sizes 100 in the system, 40 backsolved and 25 omitted give 100 and 40; the 25 counts in
    // neither.
    if (rxinc1::vcstat(v) == Status::System) condensed += sizes.back();
    if (rxinc1::vcstat(v) == Status::Backsolved) backsolved += sizes.back();
  }
  file.writeLine(std::string(46, '='));
  file.writeLine("Status of Variables (in decreasing size order)");
  file.writeLine(std::string(46, '='));
  file.writeLine("    Variable     |  Size      | Status of variable");
  file.writeLine("-----------------|------------|--------------------");
  write(file, Table<Status>{15, " ", rxinc1::vcnam, rxinc1::vcstat, sizes});
  tell(file, "\n\n Number of variables in condensed system is {}", condensed);
  if (backsolved > 0) tell(file, " Number of extra variables from backsolving is {}\n ", backsolved);
  file.close();
}
