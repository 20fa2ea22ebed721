// Turns declarations into entries of the registry, and statements about sets and data into records.

#include "parser/registration.h"

#include <algorithm>

#include "registry/kgbas1.h"
#include "registry/rxinc5.h"
#include "support/names.h"

namespace language {
namespace {

using Kind = Statement::Kind;
using Source = SetDeclaration::Source;

// Carries declarations and statements over into the tables and records that a run uses. The enter
// functions append one value to each of several parallel columns, so an entry's number is its
// place in them, and a column left out would shift later entries. The record functions build
// self-contained records from the model, but setRecord() and dataRecord() also read some columns
// back by number, so the set or file must have been entered first. dataRecord() fills its record
// in steps, using describeCoefficient() and describePart(), which rely on fields set before them.
void describeCoefficient(axs::DataStatement& record, const CoefficientDeclaration& coefficient) {
  record.type = coefficient.type;
  record.updated = coefficient.updated;
  // A domain of 0 means no mapping. Only a write gets a kind of its own for mappings; reads and
  // displays of a mapping keep theirs.
  if (record.kind != StatementKind::Write || coefficient.domain == 0) return;
  record.kind = StatementKind::MappingWrite;
  record.mappingName = coefficient.name;
  record.domain = coefficient.domain;
  record.codomain = coefficient.codomain;
}

/// The part of a quantity that a statement names: some arguments run over subsets or stand at one
/// element.
void describePart(axs::DataStatement& record, const Statement& statement) {
  if (statement.target.empty()) return;
  record.part = ArrayPart::Elements;
  for (std::size_t k = 0; k < statement.target.size(); ++k) {
    const Argument& argument = statement.target[k];
    const int own = record.sets[k];
    // An element argument doesn't run over anything, so it counts as standing in the quantity's
    // own set and never makes the part one of subsets.
    const int set =
        argument.kind == Argument::Kind::Index ? numbered(statement.indices, argument.index).set : own;
    record.over.push_back(set);
    record.elements.push_back(argument.element);
    // The chains are stored end to end, and the lengths tell where to cut them. Chains (4, 7), ()
    // and (9) give lengths 2, 0, 1 and the numbers 4, 7, 9.
    record.chainLengths.push_back(static_cast<int>(argument.subsets.size()));
    record.chain.insert(record.chain.end(), argument.subsets.begin(), argument.subsets.end());
    // One index over a smaller set is enough to change the part for the whole record; later
    // arguments don't change it back.
    if (set != own) record.part = ArrayPart::Subsets;
  }
}

}  // namespace

void enter(const SetDeclaration& set) {
  using namespace rxinc5;
  const bool isListed = set.source == Source::Listed && !set.unnamed;
  stnm.push_back(set.name);
  stlb.push_back(set.label);
  // A listed set is as large as its list; for others the declared size is taken.
  szub.push_back(isListed ? static_cast<int>(set.elements.size()) : set.size);
  // The place of the set's first element in the common list, counted from 1, with 0 for a set that
  // has no list. It must be taken before the elements are appended below: with 10 elements there
  // already, this set starts at 11.
  elad.push_back(isListed ? rxinc3::stel.size() + 1 : 0);
  stelst.push_back(set.unnamed ? 'u' : letterOf(set.source));
  sttp.push_back(set.intertemporal ? SetType::Intertemporal : SetType::Ordinary);
  stpostsim.push_back(set.postSimulation);
  stelhd.push_back(set.place.header);
  stelfn.push_back(set.place.file);
  stistm.push_back(set.stem);
  stiscn.push_back(set.first.parameter);
  stisin.push_back(set.first.number);
  stiecn.push_back(set.last.parameter);
  stiein.push_back(set.last.number);
  if (isListed) rxinc3::stel.all().insert(rxinc3::stel.end(), set.elements.begin(), set.elements.end());

  // These two tables are numbered like the set columns above, so they get an entry for each set
  // too, even if it is empty.
  kgbas1::setexparray.push_back(set.terms);
  kgbas1::setsingletonarray.push_back(set.singles);
}

void enter(const SubsetDeclaration& subset) {
  using namespace rxinc5;
  // Both sets are kept by number, the same numbers by which subsetRecord() finds them in the
  // model.
  ssltsn.push_back(subset.small);
  ssbgsn.push_back(subset.big);
  ssenfn.push_back(subset.place.file);
  ssenhd.push_back(subset.place.header);
  sspostsim.push_back(subset.postSimulation);
}

void enter(const FileDeclaration& file) {
  using namespace rxinc5;
  fllnam.push_back(file.name);
  fltyp.push_back(file.origin);
  // A file without an actual name in the model is left for the user to name.
  flstat.push_back(file.actualName.empty() ? NamedBy::User : NamedBy::Model);
  flanam.push_back(file.actualName);
  flfm.push_back(file.form);
  fltoo.push_back(file.order);
  flspsp.push_back(file.separator);
  // Inserting before the last entry keeps a file's flag at the file's own number: flags for files
  // 1, 2 and the terminal become 1, 2, 3 and the terminal. The list must therefore hold the
  // terminal's entry from the start.
  fludst.all().insert(fludst.end() - 1, false);  // the last one is for data from the terminal
}

void enterWrite(const Statement& statement) {
  using namespace rxinc5;
  wrfln.push_back(statement.place.file);
  wrhd.push_back(statement.place.header);
  wrvltp.push_back(statement.quantity == Quantity::Coefficient ? Written::Coefficient : Written::Other);
}

void enterTransfer(const Statement& statement) {
  using namespace rxinc5;
  trhd.push_back(statement.place.header);
  trfln1.push_back(statement.place.file);
  // The sign tells the two targets apart: a transfer from file 3 to its updated version gives -3,
  // one to file 5 gives 5.
  trfln2.push_back(statement.toUpdated ? -statement.place.file : statement.otherPlace.file);
  trifheaderexists.push_back(statement.onlyIfThere);
}

std::vector<int> parametersOf(const SetDeclaration& set) {
  std::vector<int> used;
  for (const int coefficient : {set.sizeParameter, set.first.parameter, set.last.parameter, set.rankedBy}) {
    // Zero stands for no coefficient. Repeats are dropped and the order is kept: size 4, first 0,
    // last 4 and ranking 7 give 4, 7.
    if (coefficient > 0 && std::ranges::count(used, coefficient) == 0) used.push_back(coefficient);
  }
  return used;
}

StatementKind kindOf(const Statement& statement) {
  switch (statement.kind) {
    case Kind::Set:
      return StatementKind::Set;
    case Kind::Subset:
      return StatementKind::Subset;
    case Kind::Read:
    case Kind::MappingRead:
      return StatementKind::Read;
    // A write of a mapping is a plain write here too; only describeCoefficient() changes the kind,
    // in the record. So subjectNumber() works with the plain kind.
    case Kind::Write:
      return StatementKind::Write;
    case Kind::Display:
      return StatementKind::Display;
    case Kind::ZeroDivide:
      return StatementKind::ZeroDivide;
    case Kind::Transfer:
      return StatementKind::Transfer;
    case Kind::Formula:
    case Kind::Assertion:
    case Kind::SetFormula:
      return StatementKind::Formula;
    case Kind::Update:
      return StatementKind::Update;
    default:
      return StatementKind::None;
  }
}

int subjectNumber(const Statement& statement) {
  return axs::signedNumber(kindOf(statement), statement.quantity, statement.number);
}

axs::SetStatement setRecord(const SetDeclaration& set) {
  axs::SetStatement record;
  record.set = set.number;
  record.name = set.name;
  record.largest = rxinc5::szub(set.number);
  record.type = rxinc5::sttp(set.number);
  // The length of a set of periods is fixed if both ends use the same parameter or neither uses
  // one, since then no coefficient can change the distance between them.
  const bool isFixed = set.source == Source::Periods ? set.first.parameter == set.last.parameter
                                                     : set.source == Source::Listed || set.exactSize;
  // The first match wins, so a size given by a coefficient goes before the rest, even for a set
  // that would count as fixed.
  record.sizeFrom = set.sizeParameter > 0           ? SizeSource::Coefficient
                    : isFixed                       ? SizeSource::Fixed
                    : set.source == Source::Periods ? SizeSource::Periods
                                                    : SizeSource::Elements;
  record.source = set.source;
  record.unnamed = set.unnamed;
  record.file = set.place.file;
  record.header = set.place.header;
  record.postSimulation = set.postSimulation;
  record.sizeCoefficient = set.sizeParameter;
  record.setA = set.setA;
  record.setB = set.setB;
  // Some fields are reused depending on the source. A set made by a condition puts its subset's
  // number over the setB copied above, and a ranked set keeps its source set and ranking
  // coefficient in first and last, with the direction as "u" or "d" in the stem.
  switch (set.source) {
    case Source::Periods:
      record.first = set.first.number;
      record.last = set.last.number;
      record.firstCoefficient = set.first.parameter;
      record.lastCoefficient = set.last.parameter;
      record.stem = set.stem;
      break;
    case Source::Condition:
      record.setB = set.subset;
      break;
    case Source::Ranked:
      record.first = set.setA;
      record.last = set.rankedBy;
      record.stem = set.rising ? "u" : "d";
      break;
    default:
      break;
  }
  return record;
}

axs::SubsetStatement subsetRecord(const Model& model, const SubsetDeclaration& subset) {
  const SetDeclaration &small = numbered(model.sets, subset.small), &big = numbered(model.sets, subset.big);
  axs::SubsetStatement record;
  record.subset = subset.number;
  record.small = subset.small;
  record.big = subset.big;
  // The subset must be the very one that the small set's condition refers to; another subset with
  // the same small set falls through to the later cases.
  const bool isChosen = small.source == Source::Condition && small.subset == subset.number;
  const bool isRest = small.unnamed && small.source == Source::Expression && subset.place.file == 0;
  record.source = isChosen                 ? SubsetSource::Set
                  : subset.place.file != 0 ? SubsetSource::Numbers
                  : isRest                 ? SubsetSource::Rest
                                           : SubsetSource::Names;
  record.file = subset.place.file;
  record.header = subset.place.header;
  record.smallName = small.name;
  record.bigName = big.name;
  record.postSimulation = subset.postSimulation;
  return record;
}

axs::DataStatement dataRecord(const Model& model, const Statement& statement) {
  axs::DataStatement record;
  record.kind = kindOf(statement);
  record.item = statement.item;
  record.quantity = statement.quantity;
  record.number = statement.number;
  const Place& place = statement.place;
  record.file = record.updateFile = place.file;
  record.header = record.updateHeader = place.header;
  record.postSimulation = statement.postSimulation;
  // Only positive numbers have entries in the file tables. A negative one is treated as text, and
  // 0 leaves the form, order and separator at their initial values.
  if (place.file > 0) {
    record.fileForm = rxinc5::flfm(place.file);
    record.order = rxinc5::fltoo(place.file);
    record.separator = rxinc5::flspsp(place.file);
  } else if (place.file < 0) {
    record.fileForm = FileForm::Text;
  }
  if (record.fileForm != FileForm::HeaderArray) record.updateFile = 0;
  if (statement.quantity == Quantity::Set) {
    // A write of all sets names no single set, so the name is filled in only when there is a
    // number to look up.
    if (statement.number > 0) record.name = numbered(model.sets, statement.number).name;
  } else {
    const ArrayDeclaration& array = declarationOf(model, statement.array());
    record.sets = array.sets;
    record.name = array.name;
    record.label = array.label;
  }
  if (statement.quantity == Quantity::Coefficient) {
    describeCoefficient(record, numbered(model.coefficients, statement.number));
    record.byElements = statement.byElements;
    record.onlyIfThere = statement.onlyIfThere;
  }
  // Comes after the quantity's own label was copied, so that a label on the statement replaces it.
  if (!statement.label.empty()) record.label = statement.label;
  record.longName = place.longName.value_or("");
  // Tells a blank long name from none at all, which the text alone can't: without one the text is
  // empty and this is false, with one made of spaces it is true.
  record.longNameBlank = place.longName && trimmed(record.longName).empty();
  // Stands after the copying of array.sets, against which the arguments are compared. A set has no
  // arguments, so nothing happens for it.
  describePart(record, statement);
  return record;
}

}  // namespace language
