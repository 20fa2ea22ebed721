// Makes declarations of the model language from the tables of the registry.

#include "extra/registered_model.h"

#include "registry/rxinc1.h"
#include "registry/rxinc5.h"

namespace {

// Goes through the sets by number from 1, so that their order in the model is that of the
// registry. Other tables refer to sets by these numbers, and enterNew() relies on the registered
// ones standing first.
void declareSets(language::Model& model) {
  using namespace rxinc5;
  using Source = language::SetDeclaration::Source;
  for (int s = 1; s <= numst(); ++s) {
    language::SetDeclaration& set = declare(model.sets, stnm(s));
    set.postSimulation = stpostsim(s);
    set.intertemporal = sttp(s) == SetType::Intertemporal;
    set.size = szub(s);
    set.unnamed = stelst(s) == 'u';
    set.place = {stelfn(s), stelhd(s)};
    const bool isKnown = elad(s) > 0 || set.unnamed;  // others get their elements in the run
    set.source = isKnown ? Source::Listed : Source::Read;
    // The names of a set stand one behind another from elad(s) on: with 101 there and a size of 3
    // they are 101, 102 and 103. The test of elad(s) keeps a set without stored names from reading
    // any.
    for (int i = 0; elad(s) > 0 && i < szub(s); ++i) set.elements.push_back(rxinc3::stel(elad(s) + i));
    // A set with a stem overrides the source chosen above, so this must come after it. Its
    // elements follow from the stem and the two ends.
    if (stistm(s).empty()) continue;
    set.source = Source::Periods;
    set.stem = stistm(s);
    set.first = {stiscn(s), stisin(s)};
    set.last = {stiecn(s), stiein(s)};
  }
  for (int s = 1; s <= numss(); ++s)
    model.subsets.push_back({s, ssltsn(s), ssbgsn(s), sspostsim(s) != 0, {ssenfn(s), ssenhd(s)}});
}

void declareFiles(language::Model& model) {
  using namespace rxinc5;
  // Must keep the number order too, since reads, writes and transfers name their file by number.
  for (int f = 1; f <= numfl(); ++f) {
    language::FileDeclaration& file = declare(model.files, fllnam(f));
    file.form = flfm(f);
    file.origin = fltyp(f);
    file.updated = fludst(f);
  }
  // Adds a formula with little more than its kind and place. Such formulas are there to be looked
  // up; kgpeac() gives them no source, so they are not entered again.
  const auto uses = [&model](language::Statement::Kind kind, int file, const std::string& header) {
    language::Statement& statement = model.formulas.emplace_back();
    statement.kind = kind;
    statement.place = {file, header};
    // This header stands for sets as a whole, not for one array.
    if (header == allSets) statement.quantity = Quantity::Set;
  };
  for (int r = 1; r <= rxinc1::numrd(); ++r)
    uses(language::Statement::Kind::Read, rxinc1::rdfln(r), rxinc1::rdhd(r));
  for (int w = 1; w <= numwr(); ++w) uses(language::Statement::Kind::Write, wrfln(w), wrhd(w));
  for (int t = 1; t <= numtr(); ++t) {
    uses(language::Statement::Kind::Transfer, trfln1(t), trhd(t));
    // The sign of trfln2 tells the target: -1 means the updated file and leaves the other file 0,
    // while 4 means file 4 and no updated one.
    model.formulas.back().toUpdated = trfln2(t) < 0;
    model.formulas.back().otherPlace.file = std::max(0, trfln2(t));
  }
}

void declareQuantities(language::Model& model) {
  using namespace rxinc1;
  for (int c = 1; c <= numcs(); ++c) {
    language::CoefficientDeclaration& coefficient = declare(model.coefficients, csnam(c));
    coefficient.label = cslb(c);
    coefficient.type = cstp(c);
    coefficient.postSimulation = cspostsim(c);
    coefficient.domain = csmpdm(c);
    coefficient.codomain = csmpcd(c);
    coefficient.updated = csiufm(c);
    coefficient.parameter = csdif(c) == 0;
    coefficient.assigned = csas(c);
    // The number is wrapped in a type of its own, so that coefficients and variables can't be
    // mixed up when asking for sets.
    coefficient.sets = setsOf(CoefficientNo{c});
  }
  for (int v = 1; v <= numvc(); ++v) {
    language::VariableDeclaration& variable = declare(model.variables, vcnam(v));
    variable.label = vclb(v);
    variable.status = vcstat(v);
    variable.sets = setsOf(VariableNo{v});
  }
}

}  // namespace

language::Model registeredModel() {
  language::Model model;
  declareSets(model);
  declareFiles(model);
  declareQuantities(model);
  return model;
}
