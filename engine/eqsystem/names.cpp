// Rows and columns of the linear system by name. Equations and variables that aren't in the system take up no
// rows and columns.

#include "eqsystem/names.h"

#include <algorithm>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/failure.h"

int equationOfRow(int row) {
  // The last equation that begins before the row.
  const auto after = std::ranges::lower_bound(rxinc1::rowbf, row);
  const int e = static_cast<int>(after - rxinc1::rowbf.begin());
  require(e > 0 && row <= rxinc1::rowbf(e) + rxinc1::neq(e), "E-EQBLNO problem no 1");
  return e;
}

std::string oveqn0(int row) {
  Routine here{"OVEQN0"};
  const int e = equationOfRow(row);
  return kgcvac(EquationNo{e}, row - rxinc1::rowbf(e), ",", true);
}

ColumnPlace placeOfColumn(int column) {
  const auto after = std::ranges::lower_bound(rxinc1::colbf, column);
  const int v = static_cast<int>(after - rxinc1::colbf.begin());
  require(v > 0 && column <= rxinc1::totcol, "E-variable number not found");
  return {v, column - rxinc1::colbf(v)};
}

std::string eqdvlh(int column) {
  Routine here{"EQDVLH"};
  const auto [variable, component] = placeOfColumn(column);
  return kgcvac(VariableNo{variable}, component);
}
