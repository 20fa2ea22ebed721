// Reads the descriptions of complementarities and the levels that decide on their states.

#include "closure/complementarity.h"

#include <limits>
#include <numeric>

#include "dataio/section.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/numbers.h"

namespace {

// Stands for a bound that there isn't. Compared with finite levels it never decides the state, so
// Standing needs no separate case for it.
constexpr float infinity = std::numeric_limits<float>::infinity();

/// Where the components of the complementarity are among those of a coefficient.
std::vector<int> placesIn(int coefficient, const std::vector<int>& sets, std::size_t components) {
  // A coefficient without arguments has a single value, which all components share, so each of
  // them gets place 1.
  if (rxinc1::csstn(coefficient).empty()) return std::vector<int>(components, 1);
  const Section section = sectionOf(CoefficientNo{coefficient}, sets, {});
  // Each element is filled with its own position, counted from 1, and the section is then taken
  // from these positions as if they were data. What comes out is the places themselves: a section
  // holding the second and third of four elements yields 2 and 3.
  std::vector<int> all(section.full.product());
  std::iota(all.begin(), all.end(), 1);
  std::vector<int> places = valuesIn(section, all.data());
  // standings() walks through the components and looks up the places of the variable and of the
  // bounds with the same index, so the lists must be equally long.
  require(places.size() == components, "E-NCOMP/ESIZE problem");
  return places;
}

/// A bound as its descriptor tells: kind 's' a constant in the text, 'a' a coefficient.
Complementarity::Bound boundOf(char kind, std::string_view text, int coefficient, int distance, float none) {
  // Any other kind leaves the bound at none, the infinite value that the caller passes for its
  // side.
  Complementarity::Bound bound{.constant = none};
  if (kind == 's') {
    const std::optional<float> value = ovchtr(trimmed(text));
    if (!value) fail("E-Error converting bound to real");
    bound.constant = *value;
  } else if (kind == 'a') {
    bound.coefficient = coefficient;
    // Zero means that the coefficient is not the level of a variable, so negative answers are
    // brought to zero as well.
    bound.variable = std::max(0, rxinc1::csdif(coefficient));
    bound.distance = distance;
  }
  return bound;
}

// The descriptor has fixed columns: characters 1 and 2, counted from 0, are the kinds of the lower
// and upper bound, and their texts fill 23 to 42 and 43 to 62. Padding to 63 characters makes sure
// that these columns exist even in a short descriptor.
Complementarity describe(int number) {
  using enum rxcomp::Part;
  const auto its = [number](rxcomp::Part part) { return rxcomp::numberOf(number, part); };
  const std::string text = padded(rxcomp::cpchar(number), 63);
  Complementarity one{
      .name = std::string(rxcomp::nameIn(text)),
      .variableLevel = its(VariableLevel),
      .variable = its(Variable),
      .places = {},
      .expressionLevel = its(ExpressionLevel),
      .expression = its(Expression),
      .release = its(Release),
      .lower = boundOf(text[1], text.substr(23, 20), its(Lower), its(LowerDistance), -infinity),
      .upper = boundOf(text[2], text.substr(43, 20), its(Upper), its(UpperDistance), infinity),
      .variableTolerance = rxcomp::cpbactol(number),
      .expressionTolerance = rxcomp::cpeactol(number)};
  // The expression's level sets the order and number of components. The places in the variable and
  // in the bounds are worked out against its sets, so index k means the same component in all
  // lists.
  const std::vector<int> sets = setsOf(CoefficientNo{one.expressionLevel});
  const auto components = static_cast<std::size_t>(kgcvsiz(CoefficientNo{one.expressionLevel}));
  one.places = placesIn(one.variableLevel, sets, components);
  for (Complementarity::Bound* bound : {&one.lower, &one.upper}) {
    if (bound->coefficient > 0) bound->places = placesIn(bound->coefficient, sets, components);
  }
  return one;
}

/// The values of a coefficient; what no update changes is the same in all versions.
const float* levelsIn(const DataVersion& data, int coefficient) {
  return rxinc1::csiufm(coefficient) ? data.values(coefficient).data() : ssctp(coefficient).reals();
}

}  // namespace

std::string Complementarity::nameOf(int component) const {
  // Puts the complementarity's name in place of the coefficient's: with a coefficient EXPR,
  // "EXPR(tea)" becomes "quota(tea)".
  const std::string text = kgcvac(CoefficientNo{expressionLevel}, component);
  return name + text.substr(rxinc1::csnam(expressionLevel).size());
}

std::vector<Complementarity> complementaritiesOfModel() {
  std::vector<Complementarity> all;
  for (int number = 1; number <= rxcomp::numcp(); ++number) all.push_back(describe(number));
  return all;
}

// With bounds 0 and 10, variable 0 and expression 2 differ by -2, below 0, so the state is
// AtLower; 4 and 0.5 give 3.5, Between; 10 and -1 give 11, AtUpper. A difference equal to a bound
// counts as Between.
State Standing::state() const {
  const float difference = variable - expression;
  return difference < lower ? State::AtLower : difference > upper ? State::AtUpper : State::Between;
}

// The gap is signed, and its negative is the change that closes it: variable 7 at a lower bound of
// 5 gives 2. For a bound that doesn't exist it is infinite.
float Standing::gap(State state) const {
  return state == State::Between ? expression : variable - (state == State::AtLower ? lower : upper);
}

std::vector<Standing> standings(const Complementarity& complementarity, const DataVersion& data) {
  const float *const variable = levelsIn(data, complementarity.variableLevel),
                     *const expression = levelsIn(data, complementarity.expressionLevel);
  std::vector<Standing> all;
  for (std::size_t k = 0; k < complementarity.places.size(); ++k) {
    const auto level = [&](const Complementarity::Bound& bound) {
      // Places count from 1, hence the -1. The expression below is indexed by k directly, since
      // its own order is that of the components.
      return bound.coefficient > 0 ? levelsIn(data, bound.coefficient)[bound.places[k] - 1] : bound.constant;
    };
    all.push_back({variable[complementarity.places[k] - 1], expression[k], level(complementarity.lower),
                   level(complementarity.upper)});
  }
  return all;
}
