// Coefficient-value files. Their information part is one table of headers, each with the column of the
// registry that it holds.

#include "dataio/coefficient_files.h"

#include <algorithm>
#include <filesystem>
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

using Texts = std::vector<std::string>;
using Integers = std::vector<int>;

/// The first entries of a column, or those of the first coefficients.
template <class T>
std::vector<T> firstOf(std::vector<T> entries, int number) {
  // Works on its own copy, so the registry keeps its length. A column shorter than the number is
  // filled up with zeros or empty texts.
  entries.resize(number);
  return entries;
}

/// The sets of the arguments of the first coefficients.
Integers argumentsOf(int last) {
  // The lists follow each other without gaps, and the lengths under CSNI tell where each one ends:
  // lengths 2, 0, 1 divide three entries among three coefficients.
  Lists<int> sets = rxinc1::csstn;
  sets.resize(last);
  return joined(sets);
}

/// How far each small set begins behind its big set, when they are intertemporal.
Integers offsets(int) {
  // The unnamed parameter is there to fit the function type in InformationRow.
  Integers offsets;
  for (int s = 1; s <= rxinc5::numss(); ++s) offsets.push_back(periodsBefore(s));
  return offsets;
}

/// A header, and what it tells of the registry. last: the last coefficient that may be on the file.
struct InformationRow {
  const char* header;
  const char* longName;
  // The return type of the function decides which alternative is held, and write() chooses between
  // integers and texts by it.
  std::variant<Integers (*)(int last), Texts (*)(int last)> values;
  int width = 1;  ///< of texts
};

// These rows describe sets and small sets, and none of them depends on the last coefficient. They
// form a table of their own because describeSets() may write them later than the rest.
const InformationRow setRows[] = {
    {"SZUB", "SZUB", [](int) { return rxinc5::szub.all(); }},
    {"SSZ ", "SSZ - set sizes", [](int) { return rxinc5::ssz.all(); }},
    {"SIST", "STIST - intertemporal set start positions", [](int) { return rxinc5::stist.all(); }},
    {"STNM", "STNM - set names", [](int) { return rxinc5::stnm.all(); }, 12},
    {"STTP", "STTP - set types: i (intertemporal) or n (non-intertemporal)",
     [](int) { return codesOf(rxinc5::sttp); }},
    {"STIM", "STISTM - intertemporal set element stems", [](int) { return rxinc5::stistm.all(); }, 6},
    {"ELST", "STELST", [](int) { return codesOf(rxinc5::stelst); }},
    {"STLB", "STLB", [](int) { return rxinc5::stlb.all(); }, 80},
    {"ELAD", "ELAD", [](int) { return rxinc5::elad.all(); }},
    {"STEL", "STEL", [](int) { return rxinc3::stel.all(); }, 12},
    {"SSMP", "SSMAP", [](int) { return rxinc6::ssmp.all(); }},
    {"SSIO", "SSIOS", offsets},
    {"SSMS", "SSMPST", [](int) { return firstOf(rxinc5::ssmpst.all(), rxinc5::numss() + 1); }},
    {"SSLS", "SSLTSN", [](int) { return rxinc5::ssltsn.all(); }},
    {"SSBS", "SSBGSN", [](int) { return rxinc5::ssbgsn.all(); }},
    {"STPS", "STPOSTSIM", [](int) { return codesOf(rxinc5::stpostsim); }},
    {"SSPS", "SSPOSTSIM", [](int) { return codesOf(rxinc5::sspostsim); }},
};
const InformationRow readRows[] = {
    {"RDTX", "RDTXOR", [](int) { return codesOf(rxinc1::rdtxor); }},
    {"RDLN", "RDLNM", [](int) { return rxinc1::rdlnm.all(); }, 70},
};
// Columns by coefficient are cut at the last one that may be on the file, which LCNH records. IGPS
// and CSCL are written at full length.
const InformationRow coefficientRows[] = {
    {"CSNM", "CSNAM", [](int last) { return firstOf(rxinc1::csnam.all(), last); }, 12},
    {"CSNI", "CSNIND", [](int last) { return firstOf(lengthsOf(rxinc1::csstn), last); }},
    {"CSSN", "CSSTN", argumentsOf},
    {"CSLB", "CSLB", [](int last) { return firstOf(rxinc1::cslb.all(), last); }, 80},
    {"CSTP", "CSTP", [](int last) { return firstOf(codesOf(rxinc1::cstp), last); }},
    {"CSMD", "CSMPDM", [](int last) { return firstOf(rxinc1::csmpdm.all(), last); }},
    {"CSMC", "CSMPCD", [](int last) { return firstOf(rxinc1::csmpcd.all(), last); }},
    {"CSPS", "CSPOSTSIM", [](int last) { return firstOf(codesOf(rxinc1::cspostsim), last); }},
    {"IGPS", "IGPOSTSIM", [](int) { return codesOf(rxinc5::igpostsim); }},
    {"CSCL", "CSCALC", [](int) { return codesOf(rxinc1::cscalc); }},
};

/// A file that is being written, from its first values to the end of the run.
struct ValuesFile {
  har::Writer out;
  // Coefficients above this number are neither described nor written. It differs between the
  // files: numcs() for the one before, nucs for the one after.
  int last;  ///< coefficient that may be there
  bool describesSets = false;

  void write(std::span<const InformationRow> rows);
  void describeSets();
  void describeCoefficients();
};
// Open across several passes: kgwacv() fills them in and finishCoefficientFiles() empties them. An
// empty one means that the file is not being written.
std::optional<ValuesFile> before, after;

void ValuesFile::write(std::span<const InformationRow> rows) {
  for (const InformationRow& row : rows) {
    // Index 0 of the variant is the function that returns integers, index 1 the one that returns
    // texts. Swapping the alternatives would break this.
    if (const auto* integers = std::get_if<0>(&row.values)) {
      out.integers(row.header, row.longName, (*integers)(last));
    } else {
      out.texts(row.header, row.longName, std::get<1>(row.values)(last), row.width);
    }
  }
}

void ValuesFile::describeSets() {
  // The flag is raised as it is read, so a second call writes nothing and callers need not know
  // whether the sets are there already.
  if (!std::exchange(describesSets, true)) write(setRows);
}

// kgwavc() copies from this header onwards, as begin() has already written what comes before it.
// describeCoefficients() must therefore write it first.
constexpr const char* firstHeader = "VRNO";  ///< of what a reader needs to know about the values

/// The sets come later when the reports are going to add theirs.
void ValuesFile::describeCoefficients() {
  out.integers(firstHeader, "SLC version number", {coefficientFileVersion});
  // If the sets are put off here, kgwacv() writes them in the reports pass, or finish() does at
  // the latest.
  if (!coefficientFiles.withReports) describeSets();
  write(readRows);
  out.integers("LCNH", "Last coefficient number which may be here", {last});
  write(coefficientRows);
}

// Opens a file and writes the part that comes before the information on coefficients. The name
// alone tells which kind it is; UDC and AVC files take the last branch.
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
  // A time stamp that is already set is used again, so that the files of one run carry the same
  // one. Otherwise the current time is taken.
  out.texts("XXTD", timeStampName, {made.empty() ? ovtdc() : made}, 40);
  writeLayout(out);
  writeSources(out, name == coefficientFiles.cvl);  // no Solution file holds the lines
  return out;
}

// Does nothing for a file that was never begun. Sets that are still owed are written before it is
// closed.
void finish(std::optional<ValuesFile>& file) {
  if (!file) return;
  file->describeSets();
  file->out.close();
  file.reset();
}

/// Writes the values of all coefficients of the simulation, or of the reports after it.
void writeValues(ValuesFile& file, bool ofReports, bool updated) {
  for (int c = 1; c <= file.last; ++c) {
    // Passes over coefficients of the other kind, simulation or reports, and those marked as not
    // calculated.
    if (rxinc1::cspostsim(c) != ofReports || !rxinc1::cscalc(c)) continue;
    // Updated values get the letter U before the number, so they can stand beside the first values
    // of the same coefficient in one file. Being not asked for, they bring no message about
    // integers written as reals.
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
  // Both files are opened anew by name, so they must have been finished and closed before.
  har::Reader slc(coefficientFiles.slc), udc(coefficientFiles.udc);
  har::Writer out = begin(coefficientFiles.avc, "when SL4 and AVC files created");
  bool problem = false;
  // What lies before this header has been written to the new file by begin(), and copying it too
  // would double it.
  const auto first = std::ranges::find(udc.headers(), firstHeader, &har::Header::name);
  for (const har::Header& found : std::ranges::subrange(first, udc.headers().end())) {
    // A header that is not that of a coefficient gives 0 and is copied as it is.
    const int c = ovctip(found.name).value_or(0);
    if (c == 0) {
      out.copy(udc, found.name);
      continue;
    }
    // Coefficients of the reports have no values from before the simulation, so there is no mean
    // to take.
    if (rxinc1::cspostsim(c)) continue;
    har::Header header = found;
    header.longName = padded(rxinc1::csnam(c), 12) + "  (Average values)";
    if (found.type == har::Type::Integers) {
      const har::Integers values = slc.integers(found.name);
      out.integers(found.name, header.longName, values.values, values.rows, values.columns);
      continue;
    }
    har::Reals values = slc.reals(found.name);
    // Whole numbers of more than two arguments are stored as reals and get past the integer branch
    // above. Averaging them with themselves leaves them as they were.
    const har::Reals later = rxinc1::cstp(c) == DataType::Whole ? values : udc.reals(found.name);
    require(values.sizes == later.sizes, "E-RDSZ() and N() differ");
    std::ranges::transform(values.values, later.values, values.values.begin(), [](float a, float b) {
      // Added in double precision, since the sum of two large floats, such as 3e38 and 3e38, would
      // overflow although their mean fits.
      return static_cast<float>((static_cast<double>(a) + static_cast<double>(b)) * 0.5);
    });
    // Gathers problems over all coefficients, so that each is reported by name and the file is
    // closed before the run fails.
    problem |= ovapsc("while working out average values", " of", [c] { return rxinc1::csnam(c); });
    out.reals(header, values.values);
  }
  out.close();
  if (problem) fail("E-Arithmetic problem encountered during routine KGWAVC");
  ovaprw("while updating coefficients in subroutine KGWAVC");
}

}  // namespace

// Called in several passes. The first opens the file with the values before and fills it, the pass
// with updated data adds those values, and the reports pass adds the coefficients of the reports.
void kgwacv() {
  Routine here{"KGWACV"};
  const har::Unnoticed unnoticed;
  const bool simulates = !coefficientFiles.slc.empty();
  if (kgpf1.isFirstPass()) {
    // A run without a solution file for coefficients falls back on the CVL file, and with neither
    // name there is nothing to write.
    const std::string& name = simulates ? coefficientFiles.slc : coefficientFiles.cvl;
    if (name.empty()) return;
    if (simulates) {
      say("\n (Writing the Solution Coefficients (SLC) file.)");
    } else {
      oviefn("CVL (Coefficient Values) file [for Probelyn] is", name);
      say("\n (Writing the Coefficient Values (CVL) file.)");
    }
    before.emplace(begin(name, simulates ? "when SL4 and SLC files created" : "when CVL file created"),
                   rxinc1::numcs());
    before->describeCoefficients();
    writeValues(*before, false, false);
  } else if (kgpf1.kind == PassKind::UpdatedData || kgpf1.kind == PassKind::Reports) {
    const bool ofReports = kgpf1.kind == PassKind::Reports;
    if (before && ofReports) {
      say("\n (Completing the Solution Coefficients (SLC) file.)");
      // Before the values, now that the sets of the reports are known; if the sets are on the file
      // already, nothing happens.
      before->describeSets();
    }
    // Updated values go in under U headers, those of the reports under plain numbers.
    if (before) writeValues(*before, ofReports, !ofReports);
    if (coefficientFiles.udc.empty()) return;
    say("\n (Writing post-simulation values of all Coefficients to UDC file.)\n");
    // Opened by whichever of the two passes comes first; the other one adds to it.
    if (!after) {
      after.emplace(begin(coefficientFiles.udc, "when SL4 and UDC files created"), rxinc1::nucs);
      after->describeCoefficients();
    }
    if (ofReports) after->describeSets();
    // Not marked as updated, so a coefficient has the same header here as in the SLC file.
    // kgwavc() relies on this to pair the values.
    writeValues(*after, ofReports, false);
  }
}

void writeReachedCoefficients(int calculation) {
  const har::Unnoticed unnoticed;
  say("\n (Writing Coefficient values to temporary UDC file.)\n");
  // Takes the name of the UDC file with another ending: calculation 1 gives .uc5, calculation 2
  // gives .uc6.
  const std::string name = std::filesystem::path(coefficientFiles.udc)
                               .replace_extension(filled(".uc{}", calculation + 4))
                               .string();
  // Holds values alone, without any description of sets or coefficients, and is closed at once,
  // apart from the two files that stay open.
  ValuesFile reached{har::Writer(name), rxinc1::nucs};
  writeValues(reached, false, false);
  reached.out.close();
}

void addToCoefficientFile(const har::Header& header, const std::vector<float>& values) {
  const har::Unnoticed unnoticed;
  // Goes to the file with the values before, and is dropped silently when that file is not open.
  if (before) before->out.reals(header, values);
}

void finishCoefficientFiles() {
  Routine here{"KGWACV"};
  const har::Unnoticed unnoticed;
  // Must be asked first, because finish() empties both.
  const bool both = before && after;
  finish(before);
  finish(after);
  // Last, because the averages are read back from the two files just closed.
  if (both && !coefficientFiles.avc.empty()) kgwavc();
}
