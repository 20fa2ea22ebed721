// The files behind the model's logical files, while the run reads and writes them.

#include "dataio/data_files.h"

#include <map>
#include <optional>
#include <set>

#include "dataio/coefficient_files.h"
#include "dataio/display_file.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

struct OpenFile {
  std::optional<har::Reader> arrays;
  TextFile text;
  int arraysRead = 0;  ///< of the text file
  std::optional<har::Writer> newArrays;
  TextFile newText;

  /// What was written to it is whole.
  void finish() {
    if (newArrays) newArrays->close();
    newArrays.reset();
    if (newText.isOpen()) newText.close();
  }
};

std::map<int, OpenFile> files;  // by logical file

const std::string& nameOf(int file) {
  require(file >= 1 && file <= rxinc5::numfl(), "E-ARG1 problem");
  const std::string& name = rxinc5::afn(file).original;
  if (name.empty()) {  // a run from an Equations file may do without
    say("\n %% The run needs the data file with logical name '{}'.\n (Put a statement of the form\n"
        "  \"file {} = <file_name> ;\"\n in your Command file.)",
        rxinc5::fllnam(file), rxinc5::fllnam(file));
    fail("E-One data file not named");
  }
  return name;
}

/// Of two arrays under one header the first is used.
void tellDoubleHeaders(const har::Reader& file) {
  if (settings.doubleHeaders == Settings::DoubleHeaders::Ignore) return;
  std::set<std::string> seen;
  for (const std::string& name : file.names()) {
    if (seen.insert(upperCase(name)).second) continue;
    warn("W-Duplicate header on a data file",
         "\n%%WARNING. The header '{}' stands twice on the file\b '{}'.\n  The first array is used.", name,
         file.path().string());
  }
}

/// What a text file for another modelling system begins with, so that it takes our comments.
void txtbgf(TextFile& file) {
  for (const char* line :
       {"*", "* In what follows, any part of a line beginning with !", "* is treated as a comment.",
        "* [This is the Orvane comment style.]", "*", " ", "$offeolcom", "$eolcom !", " "}) {
    file.writeLine(line);
  }
}

}  // namespace

bool isWrittenLater(int file) {
  for (int item = 1; item <= rxinc5::numig(); ++item) {
    if (rxinc5::igtp(item) != StatementKind::Write) continue;
    const int w = rxinc5::igtbn(item);
    if (rxinc5::wrfln(w) != file) continue;
    if (rxinc5::igpostsim(item) || rxinc5::wrhd(w) == rxinc5::allSets) return true;
  }
  return false;
}

har::Reader& headerArrayFile(int file) {
  std::optional<har::Reader>& reader = files[file].arrays;
  if (!reader) {
    reader.emplace(nameOf(file));
    tellDoubleHeaders(*reader);
  }
  return *reader;
}

TextFile& textFile(int file, int array) {
  OpenFile& open = files[file];
  if (!open.text.isOpen() && !open.text.open(nameOf(file), TextFile::Mode::Read)) fail("E-File not opened");
  if (open.arraysRead >= array) {
    open.text.rewind();
    open.arraysRead = 0;
  }
  for (; open.arraysRead + 1 < array; ++open.arraysRead) readTextArray(open.text);
  open.arraysRead = array;
  return open.text;
}

har::Writer& newHeaderArrayFile(int file) {
  std::optional<har::Writer>& writer = files[file].newArrays;
  if (!writer) {
    writer.emplace(nameOf(file));
    wrcref(*writer);
  }
  return *writer;
}

TextFile& newTextFile(int file) {
  TextFile& text = files[file].newText;
  if (!text.isOpen()) {
    if (!text.open(nameOf(file), TextFile::Mode::Create)) fail("E-File not opened");
    if (rxinc5::flfm(file) == FileForm::OtherSystem) txtbgf(text);
    wrcref(TextOutput(text));
  }
  return text;
}

void kgcdf() {
  Routine here{"KGCDF"};
  for (auto& [number, file] : files) {
    if ((file.newArrays || file.newText.isOpen()) && !isWrittenLater(number)) file.finish();
  }
}

void finishNewFiles() {
  // One that nothing was written to is there too, unless that would cost an older one.
  for (int f = 1; f <= rxinc5::numfl(); ++f) {
    const std::string& name = rxinc5::afn(f).original;
    if (rxinc5::fltyp(f) != FileOrigin::New || name.empty() || std::filesystem::exists(placeOf(name)))
      continue;
    if (rxinc5::flfm(f) == FileForm::HeaderArray) {
      newHeaderArrayFile(f);
    } else {
      newTextFile(f);
    }
  }
  OneByOne all;
  for (auto& [number, file] : files) all.write([&file] { file.finish(); });
  all.write(finishDisplayFile);
  all.write(finishCoefficientFiles);
  all.end();
}

void OneByOne::write(const std::function<void()>& file) {
  keepFailureOf(file, failure_);
}

void OneByOne::end() const {
  if (!failure_.empty()) fail(failure_);
}
