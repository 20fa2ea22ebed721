// The fields of each kind of record on the auxiliary statement file, in their order.

#include "registry/statement_layout.h"

#include <algorithm>
#include <cstdlib>

#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace axs {

// Moves the fields of each statement between memory and a record, in one order for both
// directions. A Fields holds either a reader or a writer, and each of its calls fills the value
// from the one or passes it to the other. The layout functions work out derived letters, flags and
// counts before these calls and turn them back into members afterwards, which matters only when
// reading. The order and widths of the calls are therefore the file format itself. A data
// statement spreads over several records, and the later ones rely on members that the earlier ones
// have set.
void Fields::text(std::string& value, int width) {
  if (from_) {
    value = withoutTrailingBlanks(from_->text(width));
  } else {
    to_->text(value, width);
  }
}

void Fields::refuseCode(const std::string& code) {
  say("\n %% A statement on the Auxiliary Statement file has the unknown letter '{}'.", code);
  // The caller, code, dereferences its empty optional right after this, so control must not come
  // back.
  fail("E-Auxiliary files don't agree");
}

void Fields::integer(int& value) {
  if (from_) {
    value = from_->integer();
  } else {
    to_->integer(value);
  }
}

void Fields::logical(bool& value) {
  if (from_) {
    value = from_->logical();
  } else {
    to_->logical(value);
  }
}

void Fields::integers(std::vector<int>& values) {
  for (int& value : values) integer(value);
}

void Fields::size(std::vector<int>& values) {
  int count = static_cast<int>(values.size());
  integer(count);
  if (!from_) return;
  // Checked before the list is sized, so a damaged count can't ask for huge memory. Entries take
  // four bytes: with 12 bytes left, a count of 3 passes and 4 is refused.
  require(count >= 0 && static_cast<std::size_t>(count) <= from_->left() / 4,
          "E-List longer than its record");
  values.resize(count);
}

// Set 3 gives -3 for every kind of statement; variable 5 gives -5 in a display but 5 in a read or
// write. The 0 for all sets stays 0.
int signedNumber(StatementKind kind, Quantity quantity, int number) {
  const bool isShown = kind == StatementKind::Display;
  return quantity == Quantity::Set || (quantity == Quantity::Variable && isShown) ? -number : number;
}

namespace {

/// The file tells a set's source twice: how its names arise, and how the set does.
char derivationOf(SetSource source) {
  switch (source) {
    case SetSource::Equal:
      return '=';
    case SetSource::Expression:
      return 'e';
    case SetSource::Product:
      return 'p';
    case SetSource::Ranked:
      return 'r';
    // Conditions also end up here; the separate flag byCondition tells them apart.
    default:
      return ' ';
  }
}

SetSource sourceOf(char derivation, bool byCondition) {
  // Comes first because the letter of a condition is the same blank as that of a listed set.
  if (byCondition) return SetSource::Condition;
  for (const SetSource source :
       {SetSource::Equal, SetSource::Expression, SetSource::Product, SetSource::Ranked}) {
    if (derivationOf(source) == derivation) return source;
  }
  return SetSource::Listed;
}

}  // namespace

void layout(Fields& record, SetStatement& s) {
  char namesFrom = s.unnamed ? 'u' : letterOf(s.source), derivation = derivationOf(s.source);
  bool byCondition = s.source == SetSource::Condition;
  record.integer(s.set);
  record.text(s.name, 12);
  record.integer(s.largest);
  record.code(s.type);
  record.code(s.sizeFrom);
  record.code(namesFrom);
  record.integer(s.file);
  record.text(s.header, 4);
  record.integer(s.first);
  record.integer(s.last);
  record.integer(s.sizeCoefficient);
  record.integer(s.firstCoefficient);
  record.integer(s.lastCoefficient);
  record.text(s.stem, 6);
  record.code(derivation);
  record.integer(s.setA);
  record.integer(s.setB);
  record.logical(byCondition);
  record.code(s.postSimulation);
  // For an unnamed set the letter 'u' takes the place of the source's own, so the source is
  // recovered from the derivation and the flag. An unnamed product comes back through its 'p'; a
  // source without a derivation letter comes back as Listed.
  s.unnamed = namesFrom == 'u';
  s.source = s.unnamed ? sourceOf(derivation, byCondition) : static_cast<SetSource>(namesFrom);
}

void layout(Fields& record, SubsetStatement& s) {
  record.integer(s.subset);
  record.integer(s.small);
  record.integer(s.big);
  record.code(s.source);
  record.integer(s.file);
  record.text(s.header, 4);
  record.text(s.smallName, 12);
  record.text(s.bigName, 12);
  record.code(s.postSimulation);
}

void layout(Fields& record, SubmatrixRecord& s) {
  record.code(s.sign);
  std::string kind = s.isCoefficient ? "cf" : "cn";
  record.text(kind, 2);
  s.isCoefficient = kind == "cf";
  // Only written for the file's sake: a reader takes the constant from its text field and drops
  // this length.
  int length = static_cast<int>(s.constant.size());
  record.integer(length);
  record.text(s.constant, longestConstant);
  std::string unused;
  record.text(unused, 20);
  // When reading, this is 0 until the stored total replaces it; the total must then match both
  // list sizes, as 3 does for two own ranges and one further.
  int all = static_cast<int>(s.rowSets.size() + s.furtherSets.size());
  record.size(s.rowSets);
  record.size(s.furtherSets);
  record.integer(all);
  require(all == static_cast<int>(s.rowSets.size() + s.furtherSets.size()), "E-NALL problem");
  // Further ranges are numbered from 1 + mostRanges, that is from 5, so a fifth own range would
  // collide with the first of them.
  require(std::max(s.rowSets.size(), s.furtherSets.size()) <= mostRanges, "E-MMALL too small");
  record.integers(s.rowSets);
  record.integers(s.furtherSets);
  record.integer(s.newton);
  record.text(s.variable, 15);
  record.size(s.variableIndices);
  // The file holds one count for both lists of a pair, so a reader must give the second its length
  // before filling it.
  s.variableSets.resize(s.variableIndices.size());
  record.integers(s.variableIndices);
  record.integers(s.variableSets);
  record.size(s.coefficientIndices);
  s.coefficientSets.resize(s.coefficientIndices.size());
  record.integers(s.coefficientIndices);
  record.integers(s.coefficientSets);
  require(std::max(s.variableIndices.size(), s.coefficientIndices.size()) <= 7, "E-VCNIND/CSNIND problem");
}

// This record must stay 10 bytes long, 4 skipped, 2 for the kind and 4 for the item, because
// getEntry recognises a data statement by that length.
void headLayout(Fields& record, DataStatement& s) {
  record.code(s.kind);
  record.integer(s.item);
}

void mappingLayout(Fields& record, DataStatement& s) {
  char form = s.byElements ? 'c' : 'i';
  record.code(form);
  s.byElements = form == 'c';
  // A copy, so that reading leaves the member alone; the description record supplies the number.
  int mapping = s.number;
  record.integer(mapping);
  record.text(s.mappingName, 12);
  record.integer(s.domain);
  record.integer(s.codomain);
}

void descriptionLayout(Fields& record, DataStatement& s, int& longNameLength) {
  const bool ofSets = s.quantity == Quantity::Set;
  int number = signedNumber(s.kind, s.quantity, s.number);
  char type = !ofSets ? letterOf(s.type) : s.number == 0 ? 'S' : 's';
  bool ofVariable = s.quantity == Quantity::Variable;
  record.code(s.part);
  record.integer(number);
  record.size(s.sets);
  record.integers(s.sets);
  record.integer(s.file);
  record.integer(s.updateFile);
  record.code(s.fileForm);
  record.text(s.header, 4);
  record.text(s.updateHeader, 4);
  // Goes back to the caller, which needs it as the width of the long name in the next record.
  record.integer(longNameLength);
  record.code(type);
  bool ownWork = false;
  record.logical(ownWork);
  require(!ownWork, "E-Expect CSOW false");
  record.text(s.name, 15);
  record.logical(s.updateMode);
  record.code(s.preread);
  record.code(s.order);
  record.code(s.separator);
  record.integer(s.read);
  record.code(s.updated);
  record.text(s.label, 80);
  record.code(s.postSimulation);
  record.logical(ofVariable);
  record.code(s.onlyIfThere);
  // The sign can go, since the type letter and ofVariable tell the quantity: a displayed variable
  // stored as -5 becomes number 5 again.
  s.number = std::abs(number);
  s.quantity = type == 's' || type == 'S' ? Quantity::Set
               : ofVariable               ? Quantity::Variable
                                          : Quantity::Coefficient;
}

void argumentLayout(Fields& record, DataStatement& s) {
  const std::size_t arguments = s.sets.size();
  // No count is stored here; the length comes from sets, so descriptionLayout must have run
  // before.
  s.elements.resize(arguments);
  record.integers(s.elements);
  if (s.part == ArrayPart::Subsets) {
    s.over.resize(arguments);
    s.chainLengths.resize(arguments);
    record.integers(s.over);
    record.integers(s.chainLengths);
    // Unlike the lists above, the chain has a length of its own and brings its count along.
    record.size(s.chain);
    require(s.chain.size() <= 60, "E-MXMPSK too small");
    record.integers(s.chain);
  }
  // Keeps the field's place in the record; whatever is read into it is dropped.
  bool unused = false;
  record.logical(unused);
}

}  // namespace axs
