// Where the entries of the equations go, and how rows and columns are called.

#include "eqsystem/linear_system.h"

#include <algorithm>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/messages.h"

void LinearSystem::setClosure(const Selection& exogenous) {
  leftColumn_.assign(rxinc1::totcol, 0);
  wholeColumn_.clear();
  for (const int v : exogenous.variables()) {
    for (int c = 1; c <= exogenous.components(v); ++c) {
      if (exogenous.has(v, c)) continue;
      const int column = rxinc1::colbf(v) + c;
      wholeColumn_.push_back(column);
      leftColumn_(column) = static_cast<int>(wholeColumn_.size());
    }
  }
  left_.size = rxinc1::totrow;
}

void LinearSystem::begin(PassShocks shocks) {
  shocks_ = std::move(shocks);
  right_.assign(shocks_.size(), std::vector<float>(static_cast<std::size_t>(rxinc1::totrow)));
  left_.row.clear();
  left_.column.clear();
  left_.value.clear();
}

void LinearSystem::receive(int equation, int variable, std::span<const Entry> entries) {
  const int rowsBefore = rxinc1::rowbf(equation), columnsBefore = rxinc1::colbf(variable);
  for (const Entry& entry : entries) {
    const int row = rowsBefore + entry.row, column = columnsBefore + entry.column;
    if (const int left = leftColumn_(column); left > 0) {
      left_.row.push_back(row);
      left_.column.push_back(left);
      left_.value.push_back(entry.value);
      continue;
    }
    for (std::size_t part = 0; part < shocks_.size(); ++part) {
      const float shock = shocks_[part][static_cast<std::size_t>(column - 1)];
      if (shock != 0) right_[part][static_cast<std::size_t>(row - 1)] += entry.value * shock;
    }
  }
}

RightSides LinearSystem::right() {
  return {right_.begin(), right_.end()};
}

void LinearSystem::putIntoVariables(int part) const {
  const auto& solution = right_[static_cast<std::size_t>(part)];
  const auto& shocks = shocks_[static_cast<std::size_t>(part)];
  for (int v = 1; v <= rxinc1::numvc; ++v) {
    if (rxinc1::vcstat(v) != 'c') continue;
    float* const values = ssvtp(v).reals();
    for (int c = 1; c <= rxinc1::ncp(v); ++c) {
      const int column = rxinc1::colbf(v) + c, left = leftColumn_(column);
      values[c - 1] = left > 0 ? solution[static_cast<std::size_t>(left - 1)]
                               : shocks[static_cast<std::size_t>(column - 1)];
    }
  }
}

LinearSystem::Component LinearSystem::componentAt(int column) const {
  const int whole = wholeColumn_[static_cast<std::size_t>(column - 1)];
  int variable = 0;
  for (int v = 1; v <= rxinc1::numvc && rxinc1::colbf(v) < whole; ++v) {
    if (rxinc1::vcstat(v) == 'c' && rxinc1::ncp(v) > 0) variable = v;
  }
  require(variable > 0, "E-variable number not found");
  return {variable, whole - rxinc1::colbf(variable)};
}

std::string LinearSystem::variableName(int column) const {
  const Component at = componentAt(column);
  return kgcvac(Quantity::Variable, at.variable, at.component);
}

bool LinearSystem::isChange(int column) const {
  return rxinc1::vctp(componentAt(column).variable) == 'c';
}

std::string LinearSystem::equationName(int row) const {
  for (int e = 1; e <= rxinc1::numeq; ++e) {
    if (rxinc1::eqstat(e) != 'c' || row <= rxinc1::rowbf(e) || row > rxinc1::rowbf(e) + rxinc1::neq(e))
      continue;
    std::string name = rxinc1::eqnam(e), separator = "(";
    int component = row - rxinc1::rowbf(e) - 1;
    for (int k = 1; k <= rxinc1::eqnind(e); ++k) {
      const int set = rxinc1::equationSet(e, k), size = rxinc5::ssz(set);
      name += separator + rxinc5::elementName(set, component % size + 1);
      component /= size;
      separator = ",";
    }
    return separator == "," ? name + ")" : name;
  }
  failInternally("E-EQBLNO problem no 1");
}

SystemNames LinearSystem::names() const {
  return {[this](int row) { return equationName(row); }, [this](int column) { return variableName(column); },
          [this](int column) { return isChange(column); }};
}
