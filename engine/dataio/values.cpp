// Values of coefficients and variables by number.

#include "dataio/values.h"

#include <algorithm>

#include "registry/rxinc1.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

/// The array that holds the values. What isn't there to be had is a fault of the caller.
View viewOf(Named array, ValueKind which) {
  const int number = array.number;
  if (!array.isCoefficient()) {
    // Only coefficients have updated values, so for a variable just the current ones can be asked
    // for.
    require(which == ValueKind::Current, "E-Expect CS when are copying updated values");
    const Status status = rxinc1::vcstat(number);
    // Variables of any other status have no values to give here.
    if (status != Status::System && status != Status::Backsolved) {
      say(" Variable \"{}\" number {} is not in condensed model", rxinc1::vcnam(number), number);
      failInternally("E-Variable not in condensed model");
    }
    return ssvtp(number);
  }
  if (which == ValueKind::Current) return ssctp(number);
  // Updated values are there only for a real coefficient that is marked as updated and doesn't
  // belong to the calculations after the simulation.
  if (!rxinc1::csiufm(number) || rxinc1::cstp(number) != DataType::Real || rxinc1::cspostsim(number)) {
    say("Coefficient is \"{}\" - not updated", rxinc1::csnam(number));
    failInternally("E-Invalid CSNO");
  }
  return ssutp(number);
}

}  // namespace

std::vector<float> kgcuvtv(Named array, ValueKind which) {
  return kgcuvtv(sectionOf(array), which);
}

std::vector<float> kgcuvtv(const Section& section, ValueKind which) {
  Routine here{"KGCUVTV"};
  const View view = viewOf(section.array, which);
  // The view is fetched first, so a wrong request fails even for an empty section. The return has
  // to precede the test for null, as an empty array need not have any memory.
  if (section.count() == 0) return {};
  require(view.values != nullptr, "E-Values not in memory");
  // Places are worked out from the full sizes of the section, so a stored array of another size
  // would give the wrong values.
  require(view.count() == section.full.product(), "E-Values of another size");
  if (view.type == DataType::Real) return valuesIn(section, view.reals());
  const std::vector<int> whole = valuesIn(section, view.integers());
  // Whole numbers beyond 16777216 may be rounded, as a float can't hold all of them: 16777217
  // becomes 16777216.
  return {whole.begin(), whole.end()};
}

std::optional<std::vector<float>> levelsOf(int variable) {
  // Zero means that the variable has no levels, a positive number is the coefficient that holds
  // them, and a negative one says that they are a constant kept as text.
  const int coefficient = rxinc1::vclev(variable);
  if (coefficient == 0) return {};
  if (coefficient > 0) return kgcuvtv(CoefficientNo{coefficient});
  const auto value = ovchtr(trimmed(rxinc1::vclevc(variable)));
  require(value.has_value(), "E-VCLEVC conversion error");
  // The one constant is repeated for each component, so callers get the same shape as from a
  // coefficient.
  return std::vector<float>(rxinc1::ncp(variable), *value);
}

std::vector<int> integerValues(const Section& section) {
  Routine here{"KGCUVTV"};
  const View view = viewOf(section.array, ValueKind::Current);
  if (section.count() == 0) return {};
  // Unlike kgcuvtv this converts nothing: an array of reals is refused.
  require(view.values != nullptr && view.type == DataType::Whole, "E-Values not in memory");
  require(view.count() == section.full.product(), "E-Values of another size");
  return valuesIn(section, view.integers());
}

SectionValues valuesOf(const Section& section) {
  const Named of = section.array;
  // Variables and all coefficients that aren't whole numbers come back as floats, and this choice
  // later decides how writeValues sets them out.
  if (of.isCoefficient() && rxinc1::cstp(of.number) == DataType::Whole) return integerValues(section);
  return kgcuvtv(section);
}

void kg1datcv(Named array, std::span<const float> values) {
  Routine here{"KG1DATCV"};
  const View view = array.isCoefficient() ? ssctp(array.number) : ssvtp(array.number);
  // More values than needed are accepted and the rest ignored; fewer would make the copy read past
  // their end.
  require(view.type == DataType::Real && static_cast<std::int64_t>(values.size()) >= view.count(),
          "E-Not enough values in InRealArray");
  std::copy_n(values.begin(), view.count(), view.reals());
}
