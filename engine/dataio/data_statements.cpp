// Carries out data statements. Values go straight between the arrays of the model and the files.
//
// Data are read in the preliminary pass and in the first one; later passes find them in their places.

#include "dataio/data_statements.h"

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <map>
#include <optional>

#include "dataio/array_output.h"
#include "dataio/data_files.h"
#include "dataio/display_file.h"
#include "dataio/label_check.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "statements/storage.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/names.h"

using axs::DataStatement;

namespace {

constexpr int terminal = -1;

std::map<int, TextArray> typedData;  // by read number: the user is asked once
Store<bool> alreadyRead;             // by read number

Section sectionOf(const DataStatement& s) {
  return sectionOf(Named{s.quantity, s.number}, s.over, s.elements);
}

void put(const Section& section, const TextArray& array, const View& target) {
  if (target.type == DataType::Real) {
    putInto(section, array.reals.data(), target.reals());
  } else {
    putInto(section, array.integers.data(), target.integers());
  }
}

/// Takes the values from a Header Array file, if they are there or must be.
void readHeaderArray(const DataStatement& s, const Section& section, const View& target, const Pass& pass) {
  har::Reader& file = headerArrayFile(s.file);
  const har::Header* header = file.find(s.header);
  if (header == nullptr && s.onlyIfThere) {
    if (pass.echo) say("  [Header \"{}\" does not exist so nothing read.]", s.header);
    return;
  }
  if (target.type == DataType::Real) {
    const har::Reals found = file.reals(s.header, section.sizes);
    if (pass.kind != PassKind::Sets) kgcse(*header, file.path(), s.name, section);
    putInto(section, found.values.data(), target.reals());
  } else {
    require(section.rank <= 2, "E-Int coeffs read must have dim at most 2 here");
    int rows = section.sizes(1), columns = section.sizes(2);
    // A single row may stand on the file as a column, and the other way round.
    if (header != nullptr && std::min(rows, columns) == 1 && header->sizes(rows == 1 ? 2 : 1) == 1)
      std::swap(rows, columns);
    putInto(section, file.integers(s.header, rows, columns).values.data(), target.integers());
  }
  rxinc1::rdlnm(s.read) = header->longName;
}

/// A value that isn't a number is told where it is read, before a formula is blamed for it.
void refuseNoNumbers(const DataStatement& s, const View& target) {
  const float* const values = target.reals();
  const auto isBad = [](float value) { return !std::isfinite(value); };
  const std::int64_t place = std::find_if(values, values + target.count(), isBad) - values;
  if (place == target.count()) return;
  const std::string name = kgcvac(CoefficientNo{s.number}, place + 1);
  const std::string where =
      s.fileForm == FileForm::HeaderArray
          ? filled("at header '{}' of file '{}'", s.header, rxinc5::afn(s.file).original)
          : filled("on file '{}'", s.file == terminal ? "" : rxinc5::afn(s.file).original);
  tellNoNumber(name, std::isnan(values[place]) ? "isn't a number" : "is infinite", where);
}

/// A text file without a name is the terminal.
bool isAtTerminal(const DataStatement& s) {
  return s.fileForm != FileForm::HeaderArray && (s.file == terminal || rxinc5::afn(s.file).original.empty());
}

void readText(const DataStatement& s, const Section& section, const View& target) {
  if (isAtTerminal(s)) {
    if (!typedData.contains(s.read)) typedData[s.read] = askForArray(target.type, section);
    put(section, typedData[s.read], target);
    rxinc1::rdtxor(s.read) = codeOf(typedData[s.read].order).front();
  } else {
    TextArray array;
    const std::string problem = failureOf(
        [&] { array = readTextArray(textFile(s.file, placeOnFile(s.read)), target.type, section); });
    if (!problem.empty())
      fail(filled("E-Stop because of {} error", target.type == DataType::Whole ? "RWI2TX" : "RWR7TX"));
    put(section, array, target);
    rxinc1::rdtxor(s.read) = codeOf(array.order).front();
  }
}

void read(const DataStatement& s, const Pass& pass) {
  const Section section = sectionOf(s);
  const View target = ssctp(s.number);
  if (s.fileForm == FileForm::HeaderArray) {
    readHeaderArray(s, section, target, pass);
  } else {
    readText(s, section, target);
  }
  if (target.type == DataType::Real) refuseNoNumbers(s, target);
  alreadyRead(s.read) = true;
}

/// What is shown or written is no arithmetic of the model: problems there are forgotten.
class ForgetsProblems {
 public:
  ForgetsProblems() { std::fegetexceptflag(&before_, FE_ALL_EXCEPT); }
  ~ForgetsProblems() { std::fesetexceptflag(&before_, FE_ALL_EXCEPT); }
  ForgetsProblems(const ForgetsProblems&) = delete;
  ForgetsProblems& operator=(const ForgetsProblems&) = delete;

 private:
  std::fexcept_t before_;
};

/// The long name that the data had when the model read them, if it reads the same part from a file earlier.
std::string longNameRead(const DataStatement& s) {
  Extents arguments;
  arguments.value.fill(0);
  for (std::size_t k = 0; k < s.sets.size(); ++k) {
    const int element = k < s.elements.size() ? s.elements[k] : 0;
    arguments.value[k] = element > 0 ? -element : k < s.over.size() && s.over[k] > 0 ? s.over[k] : s.sets[k];
  }
  int r = 0;
  for (int item = 1; item < std::min(s.item, rxinc5::numig() + 1); ++item) {
    if (rxinc5::igtp(item) != StatementKind::Read) continue;
    ++r;
    if (rxinc1::rdcsn(r) == s.number && rxinc1::rdarg(r) == arguments && rxinc1::rdinit(r) &&
        rxinc1::rdfln(r) > 0 && rxinc5::flfm(rxinc1::rdfln(r)) == FileForm::HeaderArray &&
        !trimmed(rxinc1::rdlnm(r)).empty()) {
      return rxinc1::rdlnm(r);
    }
  }
  return {};
}

std::string longNameOf(const DataStatement& s, const Section& section) {
  if (s.longNameBlank || !trimmed(s.longName).empty()) return s.longName;
  if (s.kind == StatementKind::MappingWrite) return mappingLongName(s.mappingName, s.domain, s.codomain);
  const bool ofVariable = s.quantity == Quantity::Variable;
  if (!ofVariable) {
    if (std::string found = longNameRead(s); !found.empty()) return found;
  }
  const std::string label(trimmed(ofVariable ? rxinc1::vclb(s.number) : rxinc1::cslb(s.number)));
  if (s.part == ArrayPart::Whole && !label.empty()) return label.substr(0, 70);
  return (nameOf(section.array) + ovses2(section, ":") + (label.empty() ? "" : " " + label)).substr(0, 70);
}

void writeSet(const DataStatement& s, const Pass& pass) {
  if (s.isOfAllSets()) {
    require(s.fileForm == FileForm::HeaderArray, "E-Problem when CSTP=S");
    kgwase(newHeaderArrayFile(s.file), pass.kind == PassKind::Reports);
    return;
  }
  if (s.fileForm == FileForm::HeaderArray) {
    const bool given = s.longNameBlank || !trimmed(s.longName).empty();
    kgwse(newHeaderArrayFile(s.file), s.number, s.header, given ? s.longName : setLongName(s.number));
  } else if (isAtTerminal(s)) {
    kgwse(TextOutput(), s.number);
  } else if (s.fileForm == FileForm::OtherSystem) {
    kgwseg(TextOutput(newTextFile(s.file)), s.number);
  } else {
    kgwse(TextOutput(newTextFile(s.file)), s.number);
  }
}

void write(const DataStatement& s) {
  const Section section = sectionOf(s);
  ArrayToWrite array{.section = section, .header = s.header, .label = s.label};
  array.asNames = s.kind == StatementKind::MappingWrite && s.byElements;
  if (s.fileForm == FileForm::HeaderArray) {
    array.longName = longNameOf(s, section);
    writeArray(newHeaderArrayFile(s.file), array);
    return;
  }
  array.style.order = s.order;
  if (isAtTerminal(s))
    array.style.order = textLayout.terminalByColumns ? TextOrder::Columns : TextOrder::Rows;
  array.style.separator = std::string(1, s.separator);
  const TextOutput out = isAtTerminal(s) ? TextOutput() : TextOutput(newTextFile(s.file));
  if (s.fileForm == FileForm::OtherSystem) {
    kgwrig(out, array);
  } else {
    writeArray(out, array);
  }
}

void display(const DataStatement& s) {
  const Section section = sectionOf(s);
  kgdsp(section, valuesOf(section), s.label);
}

void tell(const DataStatement& s) {
  if (s.kind == StatementKind::Read) say("Reading '{}'", s.name);
  if (s.kind == StatementKind::Display) say("Displaying '{}'", s.name);
  if (!s.isWrite()) return;
  if (s.quantity != Quantity::Set) say("Writing '{}'", s.name);
  if (s.quantity == Quantity::Set && s.number > 0) say("Writing elements of set '{}'", s.name);
}

}  // namespace

int placeOnFile(int read) {
  const auto first = rxinc1::rdfln.begin();
  return static_cast<int>(std::count(first, first + read, rxinc1::rdfln(read)));
}

bool isDue(const DataStatement& s, bool isPlanned, const Pass& pass, bool wasRead) {
  if (!isPlanned) return false;
  if (s.kind == StatementKind::Read) {
    if (isForReports(pass.kind)) return true;
    return s.preread && (pass.kind == PassKind::Sets || pass.first || !wasRead);
  }
  const bool isDisplay = s.kind == StatementKind::Display, isFile = isDisplay || s.file != terminal;
  switch (pass.kind) {
    case PassKind::Sets:
    case PassKind::ReportSets:
      return !isFile;
    case PassKind::Simulation:
      return isDisplay || !isFile || pass.first;
    case PassKind::UpdatedData:
      return false;
    case PassKind::Reports:
      break;
  }
  return true;
}

void kgscrs(const Pass& pass, int item) {
  kgscrs(pass, axs::dataStatement(item));
}

void kgscrs(const Pass& pass, const DataStatement& s) {
  Routine here{"KGSCRS"};
  require(!s.updateMode, "E-Expect wr or wm in UPDMOD");
  if (s.kind == StatementKind::Read && alreadyRead.size() < rxinc1::numrd())
    alreadyRead.resize(rxinc1::numrd());
  require(s.kind != StatementKind::Read || (s.read >= 1 && s.read <= rxinc1::numrd()),
          "E-READNO out of range");
  // All sets are written whatever else the pass needs, if the run writes to their file at all.
  const bool isPlanned =
      s.isOfAllSets() ? !rxinc5::afn(s.file).original.empty() : static_cast<bool>(rxinc5::doig(s.item));
  if (!isDue(s, isPlanned, pass, s.kind == StatementKind::Read && alreadyRead(s.read))) return;
  std::optional<TerminalShowsAll> aloud;
  if (s.kind == StatementKind::Read && isAtTerminal(s) && !typedData.contains(s.read)) aloud.emplace();
  if (pass.echo) tell(s);
  if (s.kind == StatementKind::Read) return read(s, pass);
  const ForgetsProblems quiet;
  if (s.kind == StatementKind::Display) {
    display(s);
  } else if (s.quantity == Quantity::Set) {
    writeSet(s, pass);
  } else {
    write(s);
  }
}

void skipReads() {
  alreadyRead.resize(rxinc1::numrd());
  for (int r = 1; r <= rxinc1::numrd(); ++r) alreadyRead(r) = rxinc1::cscalc(rxinc1::rdcsn(r));
}
