// Coefficient-value files. Their information part is one table of headers, each with the column of the
// registry that it holds.

#include "dataio/coefficient_files.h"

#include <algorithm>
#include <optional>
#include <variant>

#include "dataio/array_output.h"
#include "dataio/fields.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/arithmetic.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/run_position.h"

namespace {

constexpr int slcVersion = 6;
constexpr char lettersAfter[] = "UVWXYZ[ABCDEFGHIJKLMNOPQT";  // for thousands of coefficients

/// How many entries of a column belong on the file.
enum class Length {
  Sets,
  Subsets,
  SubsetStarts,
  SubsetPositions,
  Reads,
  Coefficients,
  Statements,
  Elements,
  Arguments
};

using Column = std::variant<const Store<int>*, const Store<char>*, const Store<std::string>*>;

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
    {"SSMS", "SSMPST", Length::SubsetStarts, &rxinc5::ssmpst},
    {"SSLS", "SSLTSN", Length::Subsets, &rxinc5::ssltsn},
    {"SSBS", "SSBGSN", Length::Subsets, &rxinc5::ssbgsn},
    {"STPS", "STPOSTSIM", Length::Sets, &rxinc5::stpostsim},
    {"SSPS", "SSPOSTSIM", Length::Subsets, &rxinc5::sspostsim},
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
    {"CSCL", "CSCALC", Length::Coefficients, &rxinc1::cscalc},
};

int entriesOf(Length length) {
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
      return rxinc1::numcs;
    case Length::Statements:
      return rxinc5::numig;
    case Length::Elements:
      return rxinc3::stel.size();
    case Length::Arguments:
      return rxinc1::csstn.size();
  }
  return 0;
}

/// The entries of a column, filled up when the registry has fewer.
template <class To, class From>
std::vector<To> entries(const Store<From>& column, int number) {
  std::vector<To> result;
  for (int i = 1; i <= number; ++i) {
    if constexpr (std::is_same_v<From, char>) {
      result.emplace_back(1, i <= column.size() ? column(i) : ' ');
    } else {
      result.push_back(i <= column.size() ? column(i) : To());
    }
  }
  return result;
}

void writeRow(har::Writer& out, const InformationRow& row) {
  const int number = entriesOf(row.length);
  std::visit(
      [&](const auto* column) {
        using Entry = std::remove_cvref_t<decltype(*column->data())>;
        if constexpr (std::is_same_v<Entry, int>) {
          out.integers(row.header, row.longName, entries<int>(*column, number));
        } else {
          out.texts(row.header, row.longName, entries<std::string>(*column, number), row.width);
        }
      },
      row.column);
}

/// How far each small set begins behind its big set, when they are intertemporal.
std::vector<int> intertemporalOffsets() {
  std::vector<int> offsets;
  for (int s = 1; s <= rxinc5::numss; ++s) {
    const bool intertemporal = rxinc5::sttp(rxinc5::ssltsn(s)) == 'i' && rxinc5::ssmpst(s) > 0;
    offsets.push_back(intertemporal ? rxinc6::ssmp(rxinc5::ssmpst(s)) - 1 : 0);
  }
  return offsets;
}

/// A file that is being written, from its first values to the end of the run.
std::optional<har::Writer> before, after;

har::Writer begin(const std::string& name, const char* timeStampName) {
  har::Writer out(name);
  beginFile(out, FileKind::CoefficientValues, {});
  const std::string& made = coefficientFiles.timeStamp;
  out.texts("XXTD", timeStampName, {made.empty() ? ovtdc() : made}, 40);
  writeLayout(out);
  writeSources(out);
  if (made.empty()) writeCommandFileLines(out);  // no Solution file holds them
  return out;
}

constexpr const char* firstHeader = "VRNO";  ///< of what a reader needs to know about the values

void describeCoefficients(har::Writer& out) {
  out.integers(firstHeader, "SLC version number", {slcVersion});
  out.integers("LCNH", "Last coefficient number which may be here", {rxinc1::numcs});
  for (const InformationRow& row : coefficientRows) writeRow(out, row);
}

/// Its last headers are those of the sets, which may still grow after the simulation.
void finish(std::optional<har::Writer>& out) {
  if (!out) return;
  for (const InformationRow& row : setRows) writeRow(*out, row);
  out->integers("SSIO", "SSIOS", intertemporalOffsets());
  out->close();
  out.reset();
}

/// 0018; of updated values in the file of those before the simulation U018.
std::string headerOf(int coefficient, bool updated) {
  if (!updated) return fourDigits(coefficient);
  const auto thousands = static_cast<std::size_t>(coefficient / 1000);
  require(thousands < std::size(lettersAfter) - 1, "E-Not enough headers");
  return lettersAfter[thousands] + fourDigits(coefficient % 1000).substr(1);
}

/// Writes the values of all coefficients of the simulation, or of the reports after it.
void writeValues(har::Writer& out, bool ofReports, bool updated) {
  for (int c = 1; c <= rxinc1::numcs; ++c) {
    if ((rxinc1::cspostsim(c) == 'y') != ofReports || rxinc1::cscalc(c) == 'n') continue;
    ArrayToWrite array{
        .number = c, .section = sectionOf(Quantity::Coefficient, c), .header = headerOf(c, updated)};
    const std::string name =
        (updated ? "[Updated] " : "") + rxinc1::csnam(c) + (ofReports ? " [Postsim]" : "");
    array.longName = (name + " " + rxinc1::cslb(c)).substr(0, 70);
    writeArray(out, array);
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
    if (c > 0 && rxinc1::cspostsim(c) == 'y') continue;
    if (c == 0 || found.type == har::Type::Integers) {
      out.copy(c == 0 ? udc : slc, found.name);
      continue;
    }
    har::Reals values = slc.reals(found.name);
    const har::Reals later = udc.reals(found.name);
    require(values.sizes == later.sizes, "E-RDSZ() and N() differ");
    std::ranges::transform(values.values, later.values, values.values.begin(), [](float a, float b) {
      return static_cast<float>((static_cast<double>(a) + static_cast<double>(b)) * 0.5);
    });
    problem |= ovapsc("while working out average values", " of", [c] { return rxinc1::csnam(c); });
    har::Header header = found;
    header.longName = padded(rxinc1::csnam(c), 12) + "  (Average values)";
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
      say("\n (Writing the Coefficient Values (CVL) file.)");
    }
    before.emplace(begin(name, simulates ? "when SL4 and SLC files created" : "when CVL file created"));
    describeCoefficients(*before);
    writeValues(*before, false, false);
  } else if (kgpf1.postSimulation == 1 || kgpf1.postSimulation == 3) {
    const bool ofReports = kgpf1.postSimulation == 3;
    if (before && ofReports) say("\n (Completing the Solution Coefficients (SLC) file.)");
    if (before) writeValues(*before, ofReports, !ofReports);
    if (coefficientFiles.udc.empty()) return;
    say("\n (Writing post-simulation values of all Coefficients to UDC file.)\n");
    if (!after) {
      after.emplace(begin(coefficientFiles.udc, "when SL4 and UDC files created"));
      describeCoefficients(*after);
    }
    writeValues(*after, ofReports, false);
  }
}

void addToCoefficientFile(const har::Header& header, const std::vector<float>& values) {
  const har::Unnoticed unnoticed;
  if (before) before->reals(header, values);
}

void finishCoefficientFiles() {
  Routine here{"KGWACV"};
  const har::Unnoticed unnoticed;
  const bool both = before && after;
  finish(before);
  finish(after);
  if (both && !coefficientFiles.avc.empty()) kgwavc();
}
