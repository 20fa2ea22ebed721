// Where the entries of the equations go.

#include "eqsystem/linear_system.h"

#include <set>
#include <utility>

#include "eqsystem/names.h"
#include "registry/rxinc1.h"
#include "statements/storage.h"
#include "support/debug_switches.h"
#include "support/messages.h"

// Numbers the endogenous components from 1 in the order of the variables. If column 2 of 4 is
// exogenous, leftColumn_ becomes 1, 0, 2, 3 and wholeColumn_ becomes 1, 3, 4. Both must stay
// inverses of each other, since names() and kgsim3sm go back through the second.
void LinearSystem::setClosure(const Selection& exogenous) {
  leftColumn_.assign(rxinc1::totcol, 0);
  wholeColumn_.clear();
  for (const int v : exogenous.variables()) {
    for (int c = 1; c <= exogenous.components(v); ++c) {
      if (exogenous.has(v, c)) continue;
      const int column = rxinc1::colbf(v) + c;
      wholeColumn_.push_back(column);
      // The size after the push is the new component's place counted from 1, which leaves 0 free
      // to mean exogenous.
      leftColumn_(column) = static_cast<int>(wholeColumn_.size());
    }
  }
  left_.size = rxinc1::totrow;
  rxinc1::smnd.assign(rxinc1::numvc(), true);  // until the shocks are known too
}

// Needs the columns from setClosure and at least one set of shocks, because the first one decides
// what counts as shocked.
void LinearSystem::begin(PassShocks shocks) {
  shocks_ = std::move(shocks);
  right_.resize(shocks_.size());
  for (std::vector<float>& part : right_) part.assign(rxinc1::totrow, 0);
  left_.row.clear();
  left_.column.clear();
  left_.value.clear();
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    rxinc1::smnd(v) = false;
    // A variable outside the system shares its colbf with the next one that is in it, so looking
    // at its columns would read the shocks of another variable.
    if (rxinc1::vcstat(v) != Status::System) continue;
    // One endogenous or shocked component is enough to ask for the whole submatrix, so the loop
    // ends at the first.
    for (int c = 1; c <= rxinc1::ncp(v) && !rxinc1::smnd(v); ++c) {
      const int column = rxinc1::colbf(v) + c;
      if (leftColumn_(column) > 0 || shocks_.front()[column - 1] != 0) rxinc1::smnd(v) = true;
    }
  }
}

// An entry goes either to the left or into the right-hand sides. On the left it is appended even
// if its place is already taken; on the right it is added up. With value 3, a whole shock of 2 and
// a subtotal's shock of 0.5, the row gains 6 in the first part and 1.5 in the second.
void LinearSystem::place(int row, int column, float value) {
  if (const int left = leftColumn_(column); left > 0) {
    left_.row.push_back(row);
    left_.column.push_back(left);
    left_.value.push_back(value);
    ++newLeft_;
    return;
  }
  // Counted once per entry by the whole shock, however many subtotals there are.
  if (shocks_.front()[column - 1] != 0) ++newShocked_;
  for (std::size_t part = 0; part < shocks_.size(); ++part) {
    const float shock = shocks_[part][column - 1];
    if (shock != 0) right_[part][row - 1] += value * shock;
  }
}

void LinearSystem::receive(int equation, int variable, std::span<const Entry> entries) {
  // Counts all entries as if they went to the left, before any is placed. Those of exogenous
  // components are included, so this is an upper bound.
  refuseTooManyEntries(left_.value.all().size() + entries.size(), "on the LHS.");
  const int rows = rxinc1::rowbf(equation), columns = rxinc1::colbf(variable);
  // The counters start again with each submatrix, so tellReceived speaks of the latest one and has
  // to be called before the next arrives.
  newLeft_ = newShocked_ = 0;
  for (const Entry& entry : entries) place(rows + entry.row, columns + entry.column, entry.value);
}

namespace {

/// Nonzeros of a submatrix, by where they went.
void kgenz2(int leftHandSide, int shocks) {
  if (leftHandSide > 0 && shocks > 0) {
    say("    (There are {} nonzeros on the LHS and {} corresponding to shocks.)", leftHandSide, shocks);
  } else if (leftHandSide > 0) {
    say("    (Number of nonzeros is {}, all on the LHS.)", leftHandSide);
  } else if (shocks > 0) {
    say("    (Number of nonzeros is {}, all corresponding to shocks.)", shocks);
  } else {
    say("    (Number of nonzeros is 0.)");
  }
}

}  // namespace

void LinearSystem::tellReceived() const {
  kgenz2(newLeft_, newShocked_);
}

// These entries already have rows and columns of the whole system, so unlike in receive no offsets
// are added. The closure and the shocks must be set, as they decide where each entry goes.
void LinearSystem::take(const WholeMatrix& matrix) {
  for (const Entry& entry : matrix.entries()) place(entry.row, entry.column, entry.value);
}

namespace {

void show(std::string_view title, const LeftSide& left) {
  if (!debugs("altered left-hand side")) return;
  say("{}", title);
  for (int k = 1; k <= left.value.size(); ++k) say(" {} {} {}", left.value(k), left.row(k), left.column(k));
}

}  // namespace

// Takes rows and columns in pairs. Each listed row loses its entries and gets a single 1 in its
// column, with 0 on the right, so that row 5 paired with column 7 comes to say that unknown 7 is
// 0.
void LinearSystem::kgsing(const std::vector<int>& rows, const std::vector<int>& columns) {
  show("Original LHS:", left_);
  std::vector<bool> isAltered(left_.size + 1);
  for (const int row : rows) isAltered[row] = true;
  // The list is rebuilt from the old one instead of being erased in place. The size has to be
  // carried over, since the number of equations stays the same.
  const LeftSide old =
      std::exchange(left_, LeftSide{.size = left_.size, .row = {}, .column = {}, .value = {}});
  const auto add = [this](int row, int column, float value) {
    left_.row.push_back(row);
    left_.column.push_back(column);
    left_.value.push_back(value);
  };
  for (int k = 1; k <= old.value.size(); ++k) {
    if (!isAltered[old.row(k)]) add(old.row(k), old.column(k), old.value(k));
  }
  for (std::size_t i = 0; i < rows.size(); ++i) {
    add(rows[i], columns[i], 1);
    // The row is cleared in the subtotals too, because they are solved with the same left-hand
    // side.
    for (std::vector<float>& part : right_) part[rows[i] - 1] = 0;
  }
  show("Modified LHS:", left_);
}

RightSides LinearSystem::right() {
  return {right_.begin(), right_.end()};
}

// Must run after the solution has replaced the sums in right_ and before takeBackShocks empties
// shocks_. Exogenous components get their shock, which is 0 where there is none.
void LinearSystem::putIntoVariables(int part) const {
  const auto& solution = right_[part];
  const auto& shocks = shocks_[part];
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (rxinc1::vcstat(v) != Status::System) continue;
    float* const values = ssvtp(v).reals();
    for (int c = 1; c <= rxinc1::ncp(v); ++c) {
      const int column = rxinc1::colbf(v) + c, left = leftColumn_(column);
      values[c - 1] = left > 0 ? solution[left - 1] : shocks[column - 1];
    }
  }
}

// Rows need no translation, as the left-hand side keeps the rows of the whole system; columns go
// back through wholeColumn_. The functions hold a pointer to this object, so it must outlive them
// and they follow its current closure.
SystemNames LinearSystem::names() const {
  const auto whole = [this](int column) { return wholeColumn_[column - 1]; };
  return {oveqn0, [whole](int column) { return eqdvlh(whole(column)); },
          [whole](int column) {
            return rxinc1::vctp(placeOfColumn(whole(column)).variable) != Measure::Percent;
          }};
}

namespace {

/// Keeps some submatrices of those that are delivered.
class Submatrices : public EquationSystem {
 public:
  using Place = std::pair<int, int>;  ///< equation, variable
  // Both arguments are kept by reference and have to live as long as this object.
  Submatrices(const std::set<Place>& wanted, const Store<int>& leftColumn)
      : wanted_(wanted), leftColumn_(leftColumn) {}

  void receive(int equation, int variable, std::span<const Entry> entries) override {
    if (!wanted_.contains({equation, variable})) return;
    LeftSide& submatrix = found.emplace_back();
    for (const Entry& entry : entries) {
      // Exogenous components have no column on the left and are left out. Zeros of the others are
      // kept, since their positions are what is wanted.
      const int column = leftColumn_(rxinc1::colbf(variable) + entry.column);
      if (column == 0) continue;
      submatrix.row.push_back(rxinc1::rowbf(equation) + entry.row);
      submatrix.column.push_back(column);
    }
    say("[New submatrix is of size {} by {}.]\n [Eq: {}. Var: {}.]", rxinc1::neq(equation),
        rxinc1::ncp(variable), rxinc1::eqnam(equation), rxinc1::vcnam(variable));
  }

  std::vector<LeftSide> found;

 private:
  const std::set<Place>& wanted_;
  const Store<int>& leftColumn_;
};

}  // namespace

// Each entry, a position from 1 on the left-hand side, is traced back to its equation and
// variable. The set merges entries of the same submatrix, so each is wanted once. The result comes
// in the order of delivery, not in that of the entries.
std::vector<LeftSide> LinearSystem::kgsim3sm(const std::vector<int>& entries,
                                             const std::function<void(EquationSystem&)>& deliver) const {
  Routine here{"KGSIM3SM"};
  std::set<Submatrices::Place> wanted;
  for (const int k : entries) {
    const int column = wholeColumn_[left_.column(k) - 1];
    wanted.emplace(equationOfRow(left_.row(k)), placeOfColumn(column).variable);
  }
  Submatrices submatrices(wanted, leftColumn_);
  deliver(submatrices);
  return std::move(submatrices.found);
}
