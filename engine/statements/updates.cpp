// Combines the change of a step with the values before it. The coefficients themselves keep their values
// until the next pass reads the updated ones.

#include "statements/updates.h"

#include <vector>

#include "statements/storage.h"
#include "support/failure.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

std::vector<std::vector<float>> earlier;  // by coefficient number: values at the start of the step before

template <class NewValue>
void combine(float* change, const float* value, std::int64_t count, bool staysPositive, NewValue newValue) {
  for (std::int64_t i = 0; i < count; ++i) {
    const float result = newValue(value[i], change[i], i);
    change[i] = !staysPositive || result >= 0 ? result : value[i] / 100.0F;
  }
}

}  // namespace

Combination combinationFor(std::string_view method, int pass, int steps) {
  if (pass <= 1 || !(sameName(method, "gragg") || sameName(method, "midpt"))) return Combination::Euler;
  return pass > steps ? Combination::GraggEnd : Combination::Midpoint;
}

void kguda(int coefficient, char kind, Combination combination) {
  Routine here{"KGUDA"};
  const View values = ssctp(coefficient), changes = ssutp(coefficient);
  const std::int64_t count = values.count();
  const bool staysPositive = kind == 'p' && kgdebg::debg[11];
  const auto place = static_cast<std::size_t>(coefficient);
  if (combination == Combination::Euler) {
    combine(changes.reals(), values.reals(), count, staysPositive,
            [](float x, float d, std::int64_t) { return x + d; });
    return;
  }
  require(place < earlier.size() && std::int64_t(earlier[place].size()) == count, "E-Sizes not as expected");
  const float* before = earlier[place].data();
  if (combination == Combination::Midpoint) {
    combine(changes.reals(), values.reals(), count, staysPositive,
            [before](float, float d, std::int64_t i) { return (d + d) + before[i]; });
  } else {
    combine(changes.reals(), values.reals(), count, staysPositive,
            [before](float x, float d, std::int64_t i) { return ((before[i] + x) + d) * 0.5F; });
  }
}

void kgwdwk() {
  Routine here{"KGWDWK"};
  for (const StorageRow& row : model().updatedValues) {
    const auto place = static_cast<std::size_t>(row.number);
    if (place >= earlier.size()) earlier.resize(place + 1);
    const View values = ssctp(row.number);
    earlier[place].assign(values.reals(), values.reals() + values.count());
  }
}
