// Coefficient-value files. Their information part is one table of headers, each with the column of the
// registry that it holds.

#include "dataio/coefficient_files.h"

#include <algorithm>
#include <filesystem>
#include <numeric>
#include <optional>
#include <span>
#include <utility>
#include <variant>

#include "dataio/array_output.h"
#include "dataio/fields.h"
#include "registry/letter_column.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "support/arithmetic.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/run_position.h"

namespace {

constexpr int slcVersion = 6;

/// How many entries of a column belong on the file.
enum class Length {
  Sets,
  Subsets,
  SubsetStarts,
  SubsetPositions,
  Reads,
  Coefficients,  ///< those that may be on the file
  AllCoefficients,
  Statements,
  Elements,
  Arguments  ///< of the coefficients
};

/// How far each small set begins behind its big set, when they are intertemporal.
std::vector<int> offsets() {
  std::vector<int> offsets;
  for (int s = 1; s <= rxinc5::numss; ++s) offsets.push_back(periodsBefore(s));
  return offsets;
}

using Column =
    std::variant<const Store<int>*, LetterColumn, const Store<std::string>*, std::vector<int> (*)()>;

struct InformationRow {
  const char* header;
  const char* longName;
  Length length;
  Column column;
  int width = 1;  ///< of texts
};

const InformationRow setRows[] = {
    {"SZUB", "SZUB", Length::Sets, &rxinc5::szub},
    {"SSZ ", "SSZ - set sizes", Length::Sets, &rxinc5::ssz},
    {"SIST", "STIST - intertemporal set start positions", Length::Sets, &rxinc5::stist},
    {"STNM", "STNM - set names", Length::Sets, &rxinc5::stnm, 12},
    {"STTP", "STTP - set types: i (intertemporal) or n (non-intertemporal)", Length::Sets, &rxinc5::sttp},
    {"STIM", "STISTM - intertemporal set element stems", Length::Sets, &rxinc5::stistm, 6},
    {"ELST", "STELST", Length::Sets, &rxinc5::stelst},
    {"STLB", "STLB", Length::Sets, &rxinc5::stlb, 80},
    {"ELAD", "ELAD", Length::Sets, &rxinc5::elad},
    {"STEL", "STEL", Length::Elements, &rxinc3::stel, 12},
    {"SSMP", "SSMAP", Length::SubsetPositions, &rxinc6::ssmp},
    {"SSIO", "SSIOS", Length::Subsets, offsets},
    {"SSMS", "SSMPST", Length::SubsetStarts, &rxinc5::ssmpst},
    {"SSLS", "SSLTSN", Length::Subsets, &rxinc5::ssltsn},
    {"SSBS", "SSBGSN", Length::Subsets, &rxinc5::ssbgsn},
    {"STPS", "STPOSTSIM", Length::Sets, &rxinc5::stpostsim},
    {"SSPS", "SSPOSTSIM", Length::Subsets, &rxinc5::sspostsim},
};

const InformationRow readRows[] = {
    {"RDTX", "RDTXOR", Length::Reads, &rxinc1::rdtxor},
    {"RDLN", "RDLNM", Length::Reads, &rxinc1::rdlnm, 70},
};

const InformationRow coefficientRows[] = {
    {"CSNM", "CSNAM", Length::Coefficients, &rxinc1::csnam, 12},
    {"CSNI", "CSNIND", Length::Coefficients, &rxinc1::csnind},
    {"CSSN", "CSSTN", Length::Arguments, &rxinc1::csstn},
    {"CSLB", "CSLB", Length::Coefficients, &rxinc1::cslb, 80},
    {"CSTP", "CSTP", Length::Coefficients, &rxinc1::cstp},
    {"CSMD", "CSMPDM", Length::Coefficients, &rxinc1::csmpdm},
    {"CSMC", "CSMPCD", Length::Coefficients, &rxinc1::csmpcd},
    {"CSPS", "CSPOSTSIM", Length::Coefficients, &rxinc1::cspostsim},
    {"IGPS", "IGPOSTSIM", Length::Statements, &rxinc5::igpostsim},
    {"CSCL", "CSCALC", Length::AllCoefficients, &rxinc1::cscalc},
};

/// last: the last coefficient that may be on the file.
int entriesOf(Length length, int last) {
  switch (length) {
    case Length::Sets:
      return rxinc5::numst;
    case Length::Subsets:
      return rxinc5::numss;
    case Length::SubsetStarts:
      return rxinc5::numss + 1;
    case Length::SubsetPositions:
      return rxinc6::ssmp.size();
    case Length::Reads:
      return rxinc1::numrd;
    case Length::Coefficients:
      return last;
    case Length::AllCoefficients:
      return rxinc1::numcs;
    case Length::Statements:
      return rxinc5::numig;
    case Length::Elements:
      return rxinc3::stel.size();
    case Length::Arguments:
      return std::accumulate(rxinc1::csnind.begin(), rxinc1::csnind.begin() + last, 0);
  }
  return 0;
}

/// The entries of a column, filled up when the registry has fewer.
template <class T>
std::vector<T> entries(const Store<T>& column, int number) {
  std::vector<T> result = column.all();
  result.resize(static_cast<std::size_t>(number));
  return result;
}

/// A file that is being written, from its first values to the end of the run.
struct ValuesFile {
  har::Writer out;
  int last;  ///< coefficient that may be there
  bool describesSets = false;

  void write(std::span<const InformationRow> rows);
  void describeSets();
  void describeCoefficients();
};
std::optional<ValuesFile> before, after;

void ValuesFile::write(std::span<const InformationRow> rows) {
  for (const InformationRow& row : rows) {
    const int number = entriesOf(row.length, last);
    if (const auto* made = std::get_if<std::vector<int> (*)()>(&row.column)) {
      out.integers(row.header, row.longName, (*made)());
    } else if (const auto* integers = std::get_if<const Store<int>*>(&row.column)) {
      out.integers(row.header, row.longName, entries(**integers, number));
    } else if (const auto* letters = std::get_if<LetterColumn>(&row.column)) {
      std::vector<std::string> texts = letters->texts();
      texts.resize(static_cast<std::size_t>(number), " ");
      out.texts(row.header, row.longName, texts, row.width);
    } else {
      out.texts(row.header, row.longName, entries(*std::get<2>(row.column), number), row.width);
    }
  }
}

void ValuesFile::describeSets() {
  if (!std::exchange(describesSets, true)) write(setRows);
}

constexpr const char* firstHeader = "VRNO";  ///< of what a reader needs to know about the values

/// The sets come later when the reports are going to add theirs.
void ValuesFile::describeCoefficients() {
  out.integers(firstHeader, "SLC version number", {slcVersion});
  if (!coefficientFiles.withReports) describeSets();
  write(readRows);
  out.integers("LCNH", "Last coefficient number which may be here", {last});
  write(coefficientRows);
}

har::Writer begin(const std::string& name, const char* timeStampName) {
  har::Writer out(name);
  const std::string& made = coefficientFiles.timeStamp;
  if (name == coefficientFiles.slc) {
    beginFile(out, FileKind::CoefficientValues, {});
  } else if (name == coefficientFiles.cvl) {
    beginFile(out, FileKind::OtherValues, {});
  } else {
    wrcref(out);
  }
  out.texts("XXTD", timeStampName, {made.empty() ? ovtdc() : made}, 40);
  writeLayout(out);
  writeSources(out, name == coefficientFiles.cvl);  // no Solution file holds the lines
  return out;
}

void finish(std::optional<ValuesFile>& file) {
  if (!file) return;
  file->describeSets();
  file->out.close();
  file.reset();
}

/// Writes the values of all coefficients of the simulation, or of the reports after it.
void writeValues(ValuesFile& file, bool ofReports, bool updated) {
  for (int c = 1; c <= file.last; ++c) {
    if (rxinc1::cspostsim(c) != ofReports || !rxinc1::cscalc(c)) continue;
    ArrayToWrite array{.section = sectionOf(CoefficientNo{c}),
                       .header = updated ? letteredNumber('U', c) : fourDigits(c),
                       .isAskedFor = false};
    const std::string name =
        (updated ? "[Updated] " : "") + rxinc1::csnam(c) + (ofReports ? " [Postsim]" : "");
    array.longName = (name + " " + rxinc1::cslb(c)).substr(0, 70);
    writeArray(file.out, array);
  }
}

/// The mean of the values before and after; whole numbers as they were before. What else the file holds, the
/// one with the values after has too.
void kgwavc() {
  Routine here{"KGWAVC"};
  ovaprw("before calling subroutine KGWAVC");
  say("\n (Writing Average values of all Coefficients to AVC file.)");
  har::Reader slc(coefficientFiles.slc), udc(coefficientFiles.udc);
  har::Writer out = begin(coefficientFiles.avc, "when SL4 and AVC files created");
  bool problem = false;
  const auto first = std::ranges::find(udc.headers(), firstHeader, &har::Header::name);
  for (const har::Header& found : std::ranges::subrange(first, udc.headers().end())) {
    const int c = ovctip(found.name).value_or(0);
    if (c == 0) {
      out.copy(udc, found.name);
      continue;
    }
    if (rxinc1::cspostsim(c)) continue;
    har::Header header = found;
    header.longName = padded(rxinc1::csnam(c), 12) + "  (Average values)";
    if (found.type == har::Type::Integers) {
      const har::Integers values = slc.integers(found.name);
      out.integers(found.name, header.longName, values.values, values.rows, values.columns);
      continue;
    }
    har::Reals values = slc.reals(found.name);
    const har::Reals later = rxinc1::cstp(c) == DataType::Whole ? values : udc.reals(found.name);
    require(values.sizes == later.sizes, "E-RDSZ() and N() differ");
    std::ranges::transform(values.values, later.values, values.values.begin(), [](float a, float b) {
      return static_cast<float>((static_cast<double>(a) + static_cast<double>(b)) * 0.5);
    });
    problem |= ovapsc("while working out average values", " of", [c] { return rxinc1::csnam(c); });
    out.reals(header, values.values);
  }
  out.close();
  if (problem) fail("E-Arithmetic problem encountered during routine KGWAVC");
  ovaprw("while updating coefficients in subroutine KGWAVC");
}

}  // namespace

void kgwacv() {
  Routine here{"KGWACV"};
  const har::Unnoticed unnoticed;
  const bool simulates = !coefficientFiles.slc.empty();
  if (kgpf1.isFirstPass()) {
    const std::string& name = simulates ? coefficientFiles.slc : coefficientFiles.cvl;
    if (name.empty()) return;
    if (simulates) {
      say("\n (Writing the Solution Coefficients (SLC) file.)");
    } else {
      oviefn("CVL (Coefficient Values) file [for Probelyn] is", name);
      say("\n (Writing the Coefficient Values (CVL) file.)");
    }
    before.emplace(begin(name, simulates ? "when SL4 and SLC files created" : "when CVL file created"),
                   rxinc1::numcs);
    before->describeCoefficients();
    writeValues(*before, false, false);
  } else if (kgpf1.kind == PassKind::UpdatedData || kgpf1.kind == PassKind::Reports) {
    const bool ofReports = kgpf1.kind == PassKind::Reports;
    if (before && ofReports) {
      say("\n (Completing the Solution Coefficients (SLC) file.)");
      before->describeSets();
    }
    if (before) writeValues(*before, ofReports, !ofReports);
    if (coefficientFiles.udc.empty()) return;
    say("\n (Writing post-simulation values of all Coefficients to UDC file.)\n");
    if (!after) {
      after.emplace(begin(coefficientFiles.udc, "when SL4 and UDC files created"), rxinc1::nucs);
      after->describeCoefficients();
    }
    if (ofReports) after->describeSets();
    writeValues(*after, ofReports, false);
  }
}

void writeReachedCoefficients(int calculation) {
  const har::Unnoticed unnoticed;
  say("\n (Writing Coefficient values to temporary UDC file.)\n");
  const std::string name = std::filesystem::path(coefficientFiles.udc)
                               .replace_extension(filled(".uc{}", calculation + 4))
                               .string();
  ValuesFile reached{har::Writer(name), rxinc1::nucs};
  writeValues(reached, false, false);
  reached.out.close();
}

void addToCoefficientFile(const har::Header& header, const std::vector<float>& values) {
  const har::Unnoticed unnoticed;
  if (before) before->out.reals(header, values);
}

void finishCoefficientFiles() {
  Routine here{"KGWACV"};
  const har::Unnoticed unnoticed;
  const bool both = before && after;
  finish(before);
  finish(after);
  if (both && !coefficientFiles.avc.empty()) kgwavc();
}
