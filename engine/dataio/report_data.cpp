// What the reports after the simulation will read is looked for before it begins.

#include <algorithm>

#include "dataio/data_files.h"
#include "dataio/section.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// The header that will be read; null when nothing can be said of it yet.
const har::Header* findForReports(int file, const std::string& header) {
  if (file < 1 || rxinc5::flfm(file) != FileForm::HeaderArray || rxinc5::fltyp(file) == FileOrigin::New)
    return nullptr;
  if (trimmed(header).empty() || rxinc5::afn(file).original.empty()) return nullptr;
  const har::Header* const found = headerArrayFile(file).find(header);
  if (found) return found;
  say("\n %% The reports after the simulation need the header '{}',\b which isn't on the file '{}'.", header,
      rxinc5::afn(file).original);
  fail(filled("E-Header \"{}\" not found", header));
}

/// How many values a read takes; -1 while a set has no size.
std::int64_t valuesOf(const axs::DataStatement& s) {
  const auto hasNoSize = [](int set) { return rxinc5::ssz(set) < 0; };
  if (s.part == ArrayPart::Subsets || std::ranges::any_of(s.sets, hasNoSize)) return -1;
  return sectionOf(CoefficientNo{s.number}, {}, s.elements).count();
}

}  // namespace

void checkReportData() {
  Routine here{"KGOADF"};
  for (int set = 1; set <= rxinc5::numst(); ++set) {
    if (rxinc5::stpostsim(set)) findForReports(rxinc5::stelfn(set), rxinc5::stelhd(set));
  }
  for (int item = 1; item <= rxinc5::numig(); ++item) {
    if (!rxinc5::igpostsim(item) || rxinc5::igtp(item) != StatementKind::Read) continue;
    const axs::DataStatement& s = axs::dataStatement(item);
    if (s.onlyIfThere) continue;
    const har::Header* const header = findForReports(s.file, s.header);
    const std::int64_t wanted = valuesOf(s);
    if (!header || header->type == har::Type::Texts || wanted < 0 || header->sizes.product() == wanted)
      continue;
    say("\n %% The reports after the simulation need {} values at header '{}'\n  of the file \b'{}'\b, which"
        " has {} there.",
        wanted, s.header, rxinc5::afn(s.file).original, header->sizes.product());
    fail("E-Unexpected amount of data for the reports");
  }
}
