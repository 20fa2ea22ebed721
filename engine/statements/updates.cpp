// Combines the change of a step with the values before it. Midpoint and Gragg steps go on from the values of
// one step earlier, so these are kept from pass to pass. The coefficients themselves keep their values until
// the next pass reads the updated ones.

#include "statements/updates.h"

#include <map>
#include <vector>

#include "statements/storage.h"
#include "support/debug_switches.h"
#include "support/failure.h"

namespace {

std::map<int, std::vector<float>> earlier;  // by coefficient: values at the start of the last step

template <class NewValue>
void combine(const View& changes, const View& values, bool staysPositive, NewValue newValue) {
  float* const change = changes.reals();
  const float* const value = values.reals();
  for (std::int64_t i = 0; i < values.count(); ++i) {
    const float result = newValue(value[i], change[i], i);
    change[i] = !staysPositive || result >= 0 ? result : value[i] / 100.0F;
  }
}

}  // namespace

void kguda(int coefficient, UpdateKind kind, Combination combination) {
  Routine here{"KGUDA"};
  const View values = ssctp(coefficient), changes = ssutp(coefficient);
  const bool staysPositive = kind == UpdateKind::Product && debugs("positive updates");
  std::vector<float>& before = earlier[coefficient];
  const std::size_t count = values.count();
  require(combination == Combination::Euler || before.size() == count, "E-Sizes not as expected");
  switch (combination) {
    case Combination::Euler:
      combine(changes, values, staysPositive, [](float x, float d, std::int64_t) { return x + d; });
      break;
    case Combination::Midpoint:
      combine(changes, values, staysPositive,
              [p = before.data()](float, float d, std::int64_t i) { return (d + d) + p[i]; });
      break;
    case Combination::GraggEnd:
      combine(changes, values, staysPositive,
              [p = before.data()](float x, float d, std::int64_t i) { return ((p[i] + x) + d) * 0.5F; });
  }
  before.assign(values.reals(), values.reals() + count);
}
