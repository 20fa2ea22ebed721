// Versions of the data, kept in memory while a run moves between them.

#include "dataio/data_versions.h"

#include <algorithm>

#include "dataio/values.h"
#include "registry/rxinc1.h"
#include "statements/storage.h"

namespace {

DataVersion dataOf(ValueKind which) {
  DataVersion version;
  version.values.resize(rxinc1::numcs());
  for (int c = 1; c <= rxinc1::numcs(); ++c) {
    if (rxinc1::csiufm(c)) version.values(c) = kgcuvtv(CoefficientNo{c}, which);
  }
  return version;
}

}  // namespace

DataVersion currentData() {
  return dataOf(ValueKind::Current);
}

DataVersion updatedData() {
  return dataOf(ValueKind::Updated);
}

void useData(const DataVersion& version) {
  ssaluc();
  for (int c = 1; c <= version.values.size(); ++c) {
    if (!rxinc1::csiufm(c)) continue;
    kg1datcv(CoefficientNo{c}, version.values(c));
    // The next changes start from zero: an update may leave some components as they are.
    std::fill_n(ssutp(c).reals(), ssutp(c).count(), 0.0F);
  }
}

void takeUpdatedData() {
  ssaluc();
  for (int c = 1; c <= rxinc1::numcs(); ++c) {
    if (!rxinc1::csiufm(c)) continue;
    const View updated = ssutp(c);
    std::copy_n(updated.reals(), updated.count(), ssctp(c).reals());
    std::fill_n(updated.reals(), updated.count(), 0.0F);  // where the next changes start from
  }
}
