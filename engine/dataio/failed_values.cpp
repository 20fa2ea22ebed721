// Values of failing statements on their way to the user.

#include "dataio/failed_values.h"

#include <algorithm>
#include <map>
#include <span>
#include <utility>

#include "dataio/array_output.h"
#include "registry/assertions.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/names.h"

namespace {

// Routes the arrays that failing statements have used into header array files. One of two handlers
// is installed in kgbas1::writevalues: one writes straight to a file, the other sends a fixed-size
// record and the raw values down a stream. takeFailedValues reads such a stream back and writes
// through the same function as the first handler. The writers stay open in one map, keyed by name,
// until finishFailedValues closes them.
struct ValuesFile {
  har::Writer out;
  int headers = 0;
};
std::map<std::string, ValuesFile> files;  // by name

void write(const std::string& name, Named used, const std::string& header, const std::string& longName) {
  auto file = files.find(name);
  if (file == files.end()) {
    file = files.emplace(name, ValuesFile{har::Writer(name)}).first;
    kgbas1::assertfailfiles.push_back(name);
  }
  const Section section = sectionOf(used);
  writeArray(file->second.out, {.section = section, .header = header, .longName = longName});
  ++file->second.headers;
}

View valuesOf(Named used) {
  const View view = used.isCoefficient() ? ssctp(used.number) : ssvtp(used.number);
  require(view.values != nullptr, "E-Values not in memory");
  return view;
}

/// What a servant sends before the values of an array.
struct Sent {
  Named array{Quantity::Coefficient, 0};
  std::array<char, 4> header{};
  std::array<char, 70> longName{};
};
// Values are held untyped and moved in units of sizeof(float), so integer arrays fit the same
// transfer only while both sizes agree.
static_assert(sizeof(float) == sizeof(int));

}  // namespace

void keepFailedValues() {
  kgbas1::writevalues = [](Named used, const std::string& header, const std::string& longName) {
    write(kgbas1::assertfailfilename, used, header, longName);
  };
}

void sendFailedValues(const std::string& name, std::FILE* master) {
  const auto known = files.find(name);
  kgbas1::numheadassertfailwritten = known == files.end() ? 0 : known->second.headers;
  kgbas1::assertfailfilename = name;
  kgbas1::writevalues = [master](Named used, const std::string& header, const std::string& longName) {
    Sent sent{.array = used};
    header.copy(sent.header.data(), sent.header.size());
    padded(longName, sent.longName.size()).copy(sent.longName.data(), sent.longName.size());
    const View view = valuesOf(used);
    const auto count = static_cast<std::size_t>(view.count());
    // Flushing after each array lets the master read it even if the servant ends abruptly later.
    if (std::fwrite(&sent, sizeof sent, 1, master) != 1 ||
        std::fwrite(view.values, sizeof(float), count, master) != count || std::fflush(master) != 0)
      fail("E-Unable to hand over the values of a failing statement");
  };
}

void takeFailedValues(const std::string& name, std::FILE* servant) {
  std::rewind(servant);
  for (Sent sent; std::fread(&sent, sizeof sent, 1, servant) == 1;) {
    // The count comes from the master's own array, not from the record: 10 values mean 40 bytes to
    // read.
    const View view = valuesOf(sent.array);
    std::string values(sizeof(float) * static_cast<std::size_t>(view.count()), ' ');
    // An incomplete array is dropped before the master's storage is touched; those before it are
    // already written.
    if (std::fread(values.data(), 1, values.size(), servant) != values.size()) return;
    // They are written as if they were the master's own.
    const std::span own(static_cast<char*>(view.values), values.size());
    std::ranges::swap_ranges(values, own);
    write(name, sent.array, {sent.header.data(), sent.header.size()},
          {sent.longName.data(), sent.longName.size()});
    // During the write the buffer held the master's values; this second swap puts them back.
    std::ranges::swap_ranges(values, own);
  }
}

void finishFailedValues() {
  // The map is emptied first, so a second call finds nothing to close.
  for (auto& [name, file] : std::exchange(files, {})) file.out.close();
}
