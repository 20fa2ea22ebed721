// The updated versions of the data files: what was read from a file, in its final state, under the same
// headers or in the same order. Data typed in by the user and data that the model made at first go to files
// of their own.

#include <algorithm>
#include <map>
#include <set>
#include <variant>

#include "dataio/array_output.h"
#include "dataio/data_files.h"
#include "dataio/data_statements.h"
#include "dataio/transfers.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"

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

// Where an array of an updated Header Array file comes from: the original, a set, a text file, or the
// coefficients.
struct Copied {
  std::size_t place;  ///< on the original
};
struct Elements {
  int set;
};
struct TextRead {
  int number;  ///< of the read that takes it from a text file
};
using Source = std::variant<Copied, Elements, TextRead, const DataStatement*>;

struct UpdatedArray {
  std::string header;
  Source source;

  bool isUpdated() const {
    const auto* const data = std::get_if<const DataStatement*>(&source);
    return data && (*data)->updated;
  }
};

/// What will stand on the updated version of a Header Array file, in this order: what is transferred there,
/// and once whatever the model reads from the original.
class Contents {
 public:
  explicit Contents(int file) : file_(file) {
    addTransfers();
    addSets();
    for (const DataStatement& s : axs::updateWrites()) {
      if (s.file == file) add({s.header, &s});
    }
    // Data that the simulation doesn't know, such as those of the reports after it, stay as they are.
    for (int r = 1; r <= rxinc1::numrd(); ++r) {
      if (rxinc1::rdfln(r) == file) copy(rxinc1::rdhd(r));
    }
  }

  /// What couldn't be written is refused before anything is solved.
  std::vector<UpdatedArray> checked() && {
    refuseDoubles();
    const har::Unnoticed quietly;
    for (const UpdatedArray& array : arrays_) {
      const auto* const copied = std::get_if<Copied>(&array.source);
      if (copied) checkCopy(headerArrayFile(file_).array(copied->place));
    }
    return std::move(arrays_);
  }

 private:
  void addTransfers() {
    for (int t = 1; t <= rxinc5::numtr(); ++t) {
      if (rxinc5::trfln1(t) != file_ || rxinc5::trfln2(t) != -file_) continue;
      const std::vector<std::string> names = headerArrayFile(file_).names();
      for (const std::size_t place : placesTransferred(t)) arrays_.push_back({names[place], Copied{place}});
    }
    transferred_ = std::ssize(arrays_);
  }

  void addSets() {
    for (int s = 1; s <= rxinc5::numst(); ++s) {
      if (rxinc5::stelfn(s) != file_) continue;
      if (rxinc5::stpostsim(s)) {  // the reports fix their sets later
        copy(rxinc5::stelhd(s));
      } else {
        add({rxinc5::stelhd(s), Elements{s}});
      }
    }
    for (int s = 1; s <= rxinc5::numss(); ++s) {
      if (rxinc5::ssenfn(s) == file_) copy(rxinc5::ssenhd(s));
    }
  }

  /// Where an array stands among those that aren't transferred.
  std::vector<UpdatedArray>::iterator placeOf(const std::string& header) {
    return std::find_if(arrays_.begin() + transferred_, arrays_.end(),
                        [&](const auto& other) { return sameName(other.header, header); });
  }

  /// Several statements may read the same header. What updates change counts.
  void add(UpdatedArray array) {
    if (trimmed(array.header).empty()) return;
    const auto known = placeOf(array.header);
    if (known == arrays_.end() || (known->isUpdated() && array.isUpdated())) {
      arrays_.push_back(std::move(array));
    } else if (array.isUpdated()) {
      *known = std::move(array);
    }
  }

  /// The original is asked only for what nothing else gives: a run from an Equations file may do without it.
  void copy(const std::string& header) {
    if (placeOf(header) != arrays_.end()) return;
    const std::vector<std::string> names = headerArrayFile(file_).names();
    const auto found =
        std::ranges::find_if(names, [&](const std::string& name) { return sameName(name, header); });
    if (found != names.end()) add({*found, Copied{static_cast<std::size_t>(found - names.begin())}});
  }

  void refuseDoubles() const {
    using enum Settings::DoubleHeaders;
    if (settings.doubleHeaders == Warn || settings.doubleHeaders == Ignore) return;
    std::set<std::string> seen(std::begin(creationHeaders), std::end(creationHeaders));
    for (const UpdatedArray& array : arrays_) {
      if (seen.insert(upperCase(withoutTrailingBlanks(array.header))).second) continue;
      say("\n %% The header \"{}\" would stand twice on the updated version\n  of file '{}'.", array.header,
          rxinc5::fllnam(file_));
      fail("E-Duplicate headers");
    }
  }

  /// The settings may forbid an array on new files.
  void checkCopy(const har::Array& array) const {
    const std::string_view reason = har::reasonNotToWrite(array.header);
    if (reason.empty()) return;
    say("\n %% Header \"{}\" of file '{}' can't be transferred\n  since {}.\n"
        " (Put the statement\n  \"WriteHAV2 = IfNeeded ;\"\n in your Command file.)",
        array.header.name, rxinc5::fllnam(file_), reason);
    fail("E-Cannot write version 2 header here");
  }

  int file_;
  std::vector<UpdatedArray> arrays_;
  std::ptrdiff_t transferred_ = 0;  ///< how many of them
};

std::map<int, std::vector<UpdatedArray>> planned;  // by logical file

/// Data that no Header Array file holds, after a single calculation: reads from text files and the terminal
/// may have no header, or one that others have too.
std::vector<UpdatedArray> extraData() {
  std::vector<UpdatedArray> arrays;
  std::set<std::string> taken;
  const auto add = [&](std::string_view wanted, int coefficient, Source source) {
    std::string header(trimmed(wanted));
    for (int n = coefficient; header.empty() || !taken.insert(upperCase(header)).second; ++n)
      header = letteredNumber('X', n);
    arrays.push_back({header, source});
  };
  std::set<int> written;
  for (const DataStatement& s : axs::updateWrites()) {
    written.insert(s.read);
    if (hasNoArrayFile(s)) add(s.header, s.number, &s);
  }
  for (int r = 1; r <= rxinc1::numrd(); ++r) {  // what stays as it was read
    const int file = rxinc1::rdfln(r), coefficient = rxinc1::rdcsn(r);
    if (file <= 0 || rxinc5::flfm(file) == FileForm::HeaderArray || rxinc5::afn(file).original.empty())
      continue;
    if (!written.contains(r) && !rxinc1::cspostsim(coefficient)) add("", coefficient, TextRead{r});
  }
  return arrays;
}

/// An array of a text file as it stands there.
har::Array textRead(int read) {
  TextArray text = readTextArray(textFile(rxinc1::rdfln(read), placeOnFile(read)));
  har::Array array{{.longName = text.longName, .sizes = text.sizes}, std::move(text.texts)};
  if (text.type == DataType::Real) array.values = har::Reals{text.sizes, std::move(text.reals)};
  if (text.type == DataType::Whole)
    array.values = har::Integers{text.sizes(1), text.sizes(2), std::move(text.integers)};
  return array;
}

/// Data that the model made at first.
std::vector<UpdatedArray> initialData() {
  std::vector<UpdatedArray> arrays;
  for (const DataStatement& s : axs::updateWrites()) {
    if (s.file == madeByModel) arrays.push_back({s.header, &s});
  }
  return arrays;
}

void writeArrays(const std::string& name, const std::vector<UpdatedArray>& arrays, int original,
                 const SimulationMethod& simulation) {
  har::Writer out(name);
  beginFile(out, FileKind::UpdatedData, simulation);
  for (const auto& [header, source] : arrays) {
    if (const auto* const copied = std::get_if<Copied>(&source)) {
      out.write(headerArrayFile(original).array(copied->place));
    } else if (const auto* const elements = std::get_if<Elements>(&source)) {
      kgwse(out, elements->set, header, setLongName(elements->set));
    } else if (const auto* const text = std::get_if<TextRead>(&source)) {
      har::Array array = textRead(text->number);
      array.header.name = header;
      out.write(array);
    } else {
      ArrayToWrite array = arrayOf(*std::get<const DataStatement*>(source));
      array.header = header;
      writeArray(out, array);
    }
  }
  out.close();
}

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

/// Whether the updated version of a text file takes arrays from it as they stand there.
bool copiesText(int file) {
  for (int r = 1; r <= rxinc1::numrd(); ++r) {
    const auto isItsWrite = [=](const DataStatement& s) { return s.file == file && s.read == r; };
    if (rxinc1::rdfln(r) == file && std::ranges::none_of(axs::updateWrites(), isItsWrite)) return true;
  }
  return false;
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
  keepBefore(rxinc1::numrd() + 1);
  file.close();
}

}  // namespace

bool hasNoArrayFile(const DataStatement& write) {
  return write.file <= 0 || rxinc5::flfm(write.file) != FileForm::HeaderArray;
}

void planUpdatedFiles(bool startsFromEquations) {
  planned.clear();
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    if (rxinc5::afn(f).updated.empty()) continue;
    if (rxinc5::flfm(f) == FileForm::HeaderArray) {
      planned[f] = Contents(f).checked();
    } else if (startsFromEquations && copiesText(f)) {
      textFile(f, 0);  // must be there
    }
  }
}

void writeUpdatedFiles(const SimulationMethod& simulation, int calculation) {
  Routine here{"KGUDEX"};
  OneByOne all;
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    const std::string& name = rxinc5::afn(f).after(calculation);
    if (name.empty()) continue;
    all.write([&] {
      if (rxinc5::flfm(f) == FileForm::HeaderArray) {
        writeArrays(name, planned.at(f), f, simulation);
      } else {
        writeText(name, f, simulation);
      }
    });
  }
  const OtherUpdatedData& other = otherUpdatedData;
  if (calculation > 0) {
    const std::string& name = other.calculations.at(calculation - 1);
    if (!name.empty()) all.write([&] { writeArrays(name, extraData(), 0, simulation); });
  } else {
    if (!other.typed.empty()) all.write([&] { writeText(other.typed, typed, simulation); });
    if (!other.initial.empty()) all.write([&] { writeArrays(other.initial, initialData(), 0, simulation); });
  }
  all.end();
}
