// The updated versions of the data files: what was read from a file, in its final state, under the same
// headers or in the same order. Data typed in by the user and data that the model made at first go to files
// of their own.

#include <algorithm>

#include "dataio/array_output.h"
#include "dataio/data_files.h"
#include "dataio/data_statements.h"
#include "dataio/transfers.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "support/failure.h"
#include "support/names.h"

using axs::DataStatement;

namespace {

/// Where data come from: a logical file, or one of these.
constexpr int typed = -1, madeByModel = 0;

ArrayToWrite arrayOf(const DataStatement& s) {
  ArrayToWrite array{.section = sectionOf(CoefficientNo{s.number}, s.over, s.elements), .header = s.header};
  array.asNames = s.kind == StatementKind::MappingWrite && s.byElements;
  if (s.read > 0) array.longName = rxinc1::rdlnm(s.read);
  if (trimmed(array.longName).empty()) array.longName = rxinc1::cslb(s.number).substr(0, 70);
  array.label = array.longName;
  return array;
}

/// Writes a Header Array file. Several reads may take the same header; it is written once, as updates have
/// left it, unless they may have made its values differ.
class UpdatedArrays {
 public:
  UpdatedArrays(const std::string& name, const SimulationMethod& simulation) : out_(name) {
    beginFile(out_, FileKind::UpdatedData, simulation);
  }

  void sets(int file) {
    const bool hasOriginal = !rxinc5::afn(file).original.empty();
    if (hasOriginal) transferToUpdated(file, out_);
    for (int s = 1; s <= rxinc5::numst; ++s) {
      const std::string& header = rxinc5::stelhd(s);
      if (rxinc5::stelfn(s) != file || !isNew(header)) continue;
      if (hasOriginal && rxinc5::stpostsim(s)) {  // the reports fix their sets later
        out_.copy(headerArrayFile(file), header);
      } else {
        kgwse(out_, s, header, setLongName(s));
      }
    }
    for (int s = 1; s <= rxinc5::numss; ++s) {
      const std::string& header = rxinc5::ssenhd(s);
      if (hasOriginal && rxinc5::ssenfn(s) == file && isNew(header)) out_.copy(headerArrayFile(file), header);
    }
  }

  /// Data that the simulation doesn't know, such as those of the reports after it, stay as they are.
  void rest(int file) {
    if (rxinc5::afn(file).original.empty()) return;  // it only holds updated values, or nothing was read
    har::Reader& original = headerArrayFile(file);
    for (int r = 1; r <= rxinc1::numrd; ++r) {
      const std::string& header = rxinc1::rdhd(r);
      if (rxinc1::rdfln(r) == file && original.has(header) && isNew(header)) out_.copy(original, header);
    }
  }

  void data(int source) {
    const auto& writes = axs::updateWrites();
    for (const DataStatement& s : writes) {
      if (s.file != source) continue;
      const bool givesWay = !s.updated && std::ranges::any_of(writes, [&](const DataStatement& other) {
        return other.updated && other.file == source && sameName(other.header, s.header);
      });
      if (!givesWay && (isNew(s.header) || s.updated)) writeArray(out_, arrayOf(s));
    }
  }

  /// What no Header Array file held, under headers made from the numbers of coefficients where it had none.
  void extraData() {
    for (const DataStatement& s : axs::updateWrites()) {
      if (!hasNoArrayFile(s)) continue;
      ArrayToWrite array = arrayOf(s);
      if (trimmed(array.header).empty())
        array.header = "X" + std::to_string(1000 + s.number % 1000).substr(1);
      if (isNew(array.header)) writeArray(out_, array);
    }
  }

  void close() { out_.close(); }

 private:
  bool isNew(std::string_view header) {
    if (trimmed(header).empty()) return false;
    const std::string name = upperCase(withoutTrailingBlanks(header));
    if (std::ranges::find(headers_, name) != headers_.end()) return false;
    headers_.push_back(name);
    return true;
  }

  har::Writer out_;
  std::vector<std::string> headers_;
};

/// Copies an array of a text file as it stands there.
void copyText(int file, int array, TextFile& out) {
  TextFile& original = textFile(file, array);
  readTextArray(original);
  const auto end = original.line();
  textFile(file, array);
  for (std::string line; original.line() < end && original.readLine(line);) {
    if (!line.empty()) out.writeLine(line);
  }
}

void writeText(const std::string& name, int source, const SimulationMethod& simulation) {
  TextFile file;
  if (!file.open(name, TextFile::Mode::Create)) fail("E-New text file not opened");
  const TextOutput out(file);
  beginFile(out, FileKind::UpdatedData, simulation);
  // In the order of the reads, so that the next run finds each array in its place.
  std::vector<const DataStatement*> writes;
  for (const DataStatement& s : axs::updateWrites()) {
    if (s.file == source) writes.push_back(&s);
  }
  std::ranges::stable_sort(writes, {}, &DataStatement::read);
  int next = 1;  // read
  const bool hasOriginal = source > 0 && !rxinc5::afn(source).original.empty();
  const auto keepBefore = [&](int read) {  // what only the reports read keeps its place too
    for (; next < read; ++next) {
      if (hasOriginal && rxinc1::rdfln(next) == source) copyText(source, placeOnFile(next), file);
    }
    next = std::max(next, read + 1);
  };
  for (const DataStatement* s : writes) {
    keepBefore(s->read);
    ArrayToWrite array = arrayOf(*s);
    const char order = s->read > 0 ? rxinc1::rdtxor(s->read) : 'r';
    array.style.order = order == 'c'   ? TextOrder::Columns
                        : order == 's' ? TextOrder::Spreadsheet
                                       : TextOrder::Rows;
    writeArray(out, array);
  }
  keepBefore(rxinc1::numrd + 1);
  file.close();
}

void writeArrays(const std::string& name, int file, const SimulationMethod& simulation) {
  UpdatedArrays out(name, simulation);
  out.sets(file);
  out.data(file);
  out.rest(file);
  out.close();
}

}  // namespace

bool hasNoArrayFile(const DataStatement& write) {
  return write.file <= 0 || rxinc5::flfm(write.file) != FileForm::HeaderArray;
}

void writeUpdatedFiles(const SimulationMethod& simulation, int calculation) {
  Routine here{"KGUDEX"};
  for (int f = 1; f <= rxinc5::numfl; ++f) {
    const std::string& name = rxinc5::afn(f).after(calculation);
    if (name.empty()) continue;
    if (rxinc5::flfm(f) == FileForm::HeaderArray) {
      writeArrays(name, f, simulation);
    } else {
      writeText(name, f, simulation);
    }
  }
  if (calculation > 0) {
    const std::string& name = otherUpdatedData.calculations.at(static_cast<std::size_t>(calculation) - 1);
    if (name.empty()) return;
    UpdatedArrays extra(name, simulation);
    extra.extraData();
    return extra.close();
  }
  if (!otherUpdatedData.typed.empty()) writeText(otherUpdatedData.typed, typed, simulation);
  if (otherUpdatedData.initial.empty()) return;
  UpdatedArrays initial(otherUpdatedData.initial, simulation);
  initial.data(madeByModel);
  initial.close();
}
