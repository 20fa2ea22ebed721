// The auxiliary statement file as a whole: a header of counts, then for each stage a marker record and the
// records of its statements. Behind its four letters the marker lists the key of every statement, in order,
// so that each one is found by its number and none depends on how those before it were read.

#include <algorithm>
#include <functional>

#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/selection.h"
#include "registry/statement_layout.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"

namespace axs {
namespace {

constexpr std::string_view stageMarkers[] = {"BCBC", "BEQS", "BBSL", "BUPD"};

/// A number in the header. Where it is the length of a list of the registry, a program that reads it makes
/// the list as long, and the table file must have as many entries. For the others it has no use.
struct Count {
  Count(int (*count)()) : number(count) {}
  template <class T>
  Count(Store<T>& list) : number([&list] { return list.size(); }), take([&list](int n) { list.resize(n); }) {}

  std::function<int()> number;
  std::function<void(int)> take = [](int) {};
};

/// The records of the header that hold counts; some stand behind a marker.
struct CountRecord {
  std::string_view marker;
  std::vector<Count> counts;
};

// What such programs never have or do, and what they always do.
int no() {
  return 0;
}
int yes() {
  return 1;
}

template <const Lists<int>& lists>
int entries() {
  return entriesOf(lists);
}

template <std::vector<int> (*variables)()>
int argumentsOf() {
  int arguments = 0;
  for (const int v : variables()) arguments += static_cast<int>(rxinc1::vcstn(v).size());
  return arguments;
}

std::vector<CountRecord> countRecords() {
  using namespace rxinc1;
  using namespace rxinc5;
  return {{"BENF", {cvctp, argumentsOf<condensedVariables>, bvctp, argumentsOf<solutionVariables>}},
          {"", {igtp, entries<csrig>, entries<csmvc>}},
          {"", {innam}},
          {"", {numfm}},
          {"", {no, no}},
          {"RXEN", std::vector<Count>(8, no)},
          {"BPNF", {yes, yes, yes, yes, yes, no, no, yes, no, no, no, no, no, yes, yes, yes, yes}},
          {"",
           {csnam, vcnam, eqnam, fllnam, stnm, ssltsn, rdfln, wrfln, numds, entries<vcstn>, entries<eqstn>,
            entries<csstn>, numas, trfln1, rxcomp::cpchar}},
          {"", {numeq, numds, numwr, no, numceq}}};
}

class File {
 public:
  File(const std::filesystem::path& path, RecordFile::Mode mode) : records_(path, mode) {}

  /// Writes or reads one record of fields.
  template <class Layout>
  void put(Layout layout) {
    RecordWriter record;
    Fields fields(record);
    layout(fields);
    records_.write(record);
  }
  template <class Layout>
  void get(Layout layout) {
    next();
    RecordReader record = reader();
    Fields fields(record);
    layout(fields);
  }

  void marker(std::string_view letters, const std::vector<int>& keys = {}) {
    RecordWriter record;
    record.text(letters, 4);
    for (int key : keys) record.integer(key);
    records_.write(record);
  }
  std::vector<int> find(std::string_view letters) {
    next();
    RecordReader record = reader();
    if (record.text(4) != letters) fail(filled("E-Header \"{}\" not found", letters));
    std::vector<int> keys(record.left() / 4);
    for (int& key : keys) key = record.integer();
    return keys;
  }

  const std::string& next() {
    if (!records_.read(bytes_)) oveofe(records_.path());
    return bytes_;
  }
  RecordReader reader() const { return {bytes_, records_.path()}; }
  void close() { records_.close(); }

 private:
  RecordFile records_;
  std::string bytes_;
};

// Each kind of statement: what is written for it, and how it is read back.

template <class Statement>
constexpr std::string_view letters;
template <>
constexpr std::string_view letters<SetStatement> = "st";
template <>
constexpr std::string_view letters<SubsetStatement> = "ss";
template <>
constexpr std::string_view letters<SubmatrixRecord> = "sf";

template <class Statement>
void put(File& file, Statement statement) {
  file.put([](Fields& f) {
    std::string kind(letters<Statement>);
    f.text(kind, 2);
  });
  file.put([&](Fields& f) { layout(f, statement); });
}

void put(File& file, DataStatement s) {
  std::string longName(s.longNameBlank ? blankLongName : std::string_view(s.longName));
  int length = static_cast<int>(longName.size());
  file.put([&](Fields& f) { headLayout(f, s); });
  if (s.kind == StatementKind::MappingWrite) file.put([&](Fields& f) { mappingLayout(f, s); });
  file.put([&](Fields& f) { descriptionLayout(f, s, length); });
  if (s.isWrite()) file.put([&](Fields& f) { f.text(longName, length); });
  if (s.part != ArrayPart::Whole) file.put([&](Fields& f) { argumentLayout(f, s); });
}

void put(File& file, const Words& words) {
  int records = std::max(1, static_cast<int>((words.size() + wordsInRecord - 1) / wordsInRecord));
  for (std::size_t at = 0; records > 0; --records) {
    int all = static_cast<int>(words.size()),
        here = static_cast<int>(std::min(words.size() - at, wordsInRecord));
    file.put([&](Fields& f) {
      f.integer(records);
      f.integer(all);
      f.integer(here);
      for (int i = 0; i < here; ++i) {
        std::string word = words[at++];
        f.text(word, 4);
      }
    });
  }
}

template <class T>
T getStatement(File& file) {
  T statement;
  file.get([&](Fields& f) { layout(f, statement); });
  return statement;
}

DataStatement getData(File& file) {
  DataStatement s;
  int length = 0;
  RecordReader head = file.reader();
  Fields fields(head);
  headLayout(fields, s);
  if (s.kind == StatementKind::MappingWrite) file.get([&](Fields& f) { mappingLayout(f, s); });
  file.get([&](Fields& f) { descriptionLayout(f, s, length); });
  if (s.isWrite()) file.get([&](Fields& f) { f.text(s.longName, std::max(length, 0)); });
  s.longNameBlank = s.longName == blankLongName;
  if (s.longNameBlank) s.longName.clear();
  if (s.part != ArrayPart::Whole) file.get([&](Fields& f) { argumentLayout(f, s); });
  return s;
}

Words getWords(File& file) {
  Words words;
  for (int expected = 0;;) {
    RecordReader record = file.reader();
    Fields fields(record);
    int left = 0, all = 0, here = 0;
    fields.integer(left);
    fields.integer(all);
    fields.integer(here);
    require(left >= 1 && (expected == 0 || left == expected), "E-Records of a statement out of order");
    for (int i = 0; i < here; ++i) fields.text(words.emplace_back(), 4);
    if (left == 1) return words;
    expected = left - 1;
    file.next();
  }
}

/// The first record of a statement tells its kind in two letters, or counts the records of a generated
/// statement.
Entry getEntry(File& file, int key) {
  const std::string& first = file.next();
  const std::string kind = first.substr(std::min<std::size_t>(4, first.size()), 2);
  if (first.size() > 10) return {key, getWords(file)};
  if (first.size() == 10) return {key, getData(file)};
  if (kind == letters<SetStatement>) return {key, getStatement<SetStatement>(file)};
  if (kind == letters<SubsetStatement>) return {key, getStatement<SubsetStatement>(file)};
  require(kind == letters<SubmatrixRecord>, filled("E-Unexpected IGTYPE:{}", kind));
  return {key, getStatement<SubmatrixRecord>(file)};
}

[[noreturn]] void refuseVersion(int found) {
  say(" [RQVNO={} but version number on AXS/RXS file is {}.]", version, found);
  say("\n %% This AXS/RXS file must have been written by a different version of Kelmar.\n"
      "   It is not compatible with the program you are running.");
  say("\n You need to rerun the current version of Kelmar first.");
  fail("E-Incompatible Auxiliary files");
}

/// Reads what precedes the statements. The registry takes the counts only when the file is the right one.
void readStart(File& file, Contents& contents, bool isRight) {
  if (file.next() != "XSVN") refuseVersion(0);
  int number = 0;
  file.get([&](Fields& f) { f.integer(number); });
  if (number != version) refuseVersion(number);
  for (const CountRecord& record : countRecords()) {
    if (!record.marker.empty()) file.find(record.marker);
    file.get([&](Fields& f) {
      for (const Count& count : record.counts) {
        int found = 0;
        f.integer(found);
        if (isRight) count.take(found);
      }
    });
  }
  file.get([&](Fields& f) { f.text(contents.description, 512); });
  file.get([&](Fields& f) { f.text(contents.creation, 40); });
}

}  // namespace

void write(const std::filesystem::path& path, const Contents& contents) {
  File file(path, RecordFile::Mode::Create);
  int number = version;
  std::string creation = contents.creation, description = contents.description;
  file.marker("XSVN");
  file.put([&](Fields& f) { f.integer(number); });
  for (const CountRecord& record : countRecords()) {
    if (!record.marker.empty()) file.marker(record.marker);
    file.put([&](Fields& f) {
      for (const Count& count : record.counts) {
        int value = count.number();
        f.integer(value);
      }
    });
  }
  file.put([&](Fields& f) { f.text(description, 512); });
  file.put([&](Fields& f) { f.text(creation, 40); });
  for (std::size_t stage = 0; stage < contents.stages.size(); ++stage) {
    const std::vector<Entry>& entries = contents.stages[stage];
    std::vector<int> keys(entries.size());
    std::ranges::transform(entries, keys.begin(), &Entry::key);
    file.marker(stageMarkers[stage], keys);
    for (const Entry& entry : entries) {
      std::visit([&file](const auto& statement) { put(file, statement); }, entry.statement);
    }
  }
  file.close();
}

std::string creationOf(const std::filesystem::path& path) {
  File file(path, RecordFile::Mode::Read);
  Contents contents;
  readStart(file, contents, false);
  return contents.creation;
}

Contents read(const std::filesystem::path& path) {
  File file(path, RecordFile::Mode::Read);
  Contents contents;
  readStart(file, contents, true);
  for (std::size_t stage = 0; stage < contents.stages.size(); ++stage) {
    for (int key : file.find(stageMarkers[stage])) contents.stages[stage].push_back(getEntry(file, key));
  }
  return contents;
}

}  // namespace axs
