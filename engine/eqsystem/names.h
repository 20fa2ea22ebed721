#pragma once
// How users know the rows and columns of the linear system: E_x(wheat,dom) and x(wheat,dom).

#include <string>

/// The equation that a row belongs to, and its name with the elements of the row.
int equationOfRow(int row);
std::string oveqn0(int row);

/// A component of a variable by its column in the whole system.
struct ColumnPlace {
  int variable, component;
};
ColumnPlace placeOfColumn(int column);
std::string eqdvlh(int column);
