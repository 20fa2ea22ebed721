// Reaches the model's arrays through the table that the generated code exports, and gives them their room:
// each extent is the size of a set at that moment. Statements rely on some sets having the size that the
// model fixes.

#include "statements/storage.h"

#include <algorithm>

#include "registry/components.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

// Only the address is kept, so the model handed to setModel must outlive every use of it here.
const Model* current = nullptr;

const StorageRow* find(std::span<const StorageRow> rows, int number) {
  // The binary search relies on rows by rising numbers. It stops at the first number that isn't
  // smaller, so the number is compared again: among rows 2 and 5, a search for 4 lands on 5 and
  // gives null.
  const auto row = std::ranges::lower_bound(rows, number, {}, &StorageRow::number);
  return row != rows.end() && row->number == number ? &*row : nullptr;
}

/// The row of a coefficient, which must be there.
const StorageRow& rowOf(std::span<const StorageRow> rows, int coefficient) {
  const StorageRow* row = find(rows, coefficient);
  require(row != nullptr, "E-Unexpected CSNO");
  return *row;
}

Extents sizesNow(const StorageRow& row) {
  Extents sizes;
  for (int k = 1; k <= row.rank; ++k) {
    const Extent& extent = row.extents[k - 1];
    const int size = extent.set == 0 ? 1 : rxinc5::ssz(extent.set);
    require(size >= 0, "E-Set size should not be negative");
    // A fixed size of 0 accepts any size; otherwise even a smaller set is refused, as statements
    // count on exactly that many elements.
    if (extent.fixed != 0 && size != extent.fixed) {
      say("\n %% Set {} has {} elements, but the model relies on {}.", rxinc5::stnm(extent.set), size,
          extent.fixed);
      fail("E-SIZE1 problem");
    }
    sizes(k) = size;
  }
  return sizes;
}

void allocate(Quantity kind, const StorageRow& row, float fill) {
  kgcvsiz({kind, row.number});  // what is too large is refused
  row.array.allocate(sizesNow(row), fill);
}

void allocateMissing(Quantity kind, std::span<const StorageRow> rows) {
  for (const StorageRow& row : rows) {
    // An array that exists is skipped whole: neither its values nor its extents are looked at
    // again.
    if (!row.array.view()) allocate(kind, row, 0);
  }
}

View viewOf(const StorageRow& row) {
  const View view = row.array.view();
  if (!view) {
    say("\n %% The values of {} are asked for before it has any.", row.name);
    failInternally("E-No room for the values of a coefficient or variable");
  }
  return view;
}

}  // namespace

const Model& model() {
  require(current != nullptr, "E-No model");
  return *current;
}

void setModel(const Model& m) {
  current = &m;
}

void ssal1c(int c) {
  Routine here{"SSAL1C"};
  const StorageRow& row = rowOf(model().coefficients, c);
  // Because of this check, ssalac can't run a second time over coefficients that still have their
  // arrays.
  require(!row.array.view(), "E-Coefficient has its array already");
  allocate(Quantity::Coefficient, row, kgincf::initialvalue);
}

void ssalac() {
  Routine here{"SSALAC"};
  for (const StorageRow& row : model().coefficients) {
    if (!row.postSimulation) ssal1c(row.number);
  }
}

void emptyCoefficient(int c) {
  // Allocates anew instead of just filling, so the extents follow the sets as they are now. Unlike
  // ssal1c, it accepts a coefficient that has its array already.
  allocate(Quantity::Coefficient, rowOf(model().coefficients, c), kgincf::initialvalue);
}

View ssctp(int c) {
  Routine here{"SSCTP"};
  return viewOf(rowOf(model().coefficients, c));
}

View ssvtp(int v) {
  Routine here{"SSVTP"};
  const StorageRow* row = find(model().variables, v);
  // A variable without a row is normal and gives the empty view, but one that has a row and no
  // array yet ends the run in viewOf.
  return row == nullptr ? View() : viewOf(*row);
}

View ssutp(int c) {
  Routine here{"SSUTP"};
  return viewOf(rowOf(model().updatedValues, c));
}

void ssalvc() {
  Routine here{"SSALVC"};
  allocateMissing(Quantity::Variable, model().variables);
}

void ssaluc() {
  Routine here{"SSALUC"};
  // Updated values go by the number of their coefficient, so their size is checked as a
  // coefficient's. They start from zero because they first hold a change.
  allocateMissing(Quantity::Coefficient, model().updatedValues);
}
