#pragma once
// What the generated half of the program tells the engine: one constant table. The engine calls no generated
// name.

#include <array>
#include <cstdint>
#include <span>

#include "statements/array.h"

struct Pass;

/// Runs one group of generated statements in model order.
using StatementGroup = void (*)(const Pass& pass);

/// One extent of an array: the size of a set, which the model may have fixed.
struct Extent {
  int set = 0;    ///< 0: the one element of a coefficient or variable without arguments
  int fixed = 0;  ///< size that the statements rely on; 0 when they take any
};

/// One coefficient, variable or updated value: its name, its shape and its array.
struct StorageRow {
  int number;
  const char* name;
  bool postSimulation;
  int rank;  ///< at least 1
  Extent extents[7];
  Storage& array;
};

/// Every list of rows goes by rising numbers. Variables without values have no row.
struct Model {
  const char* name;      ///< the program's name, and the stem of its two auxiliary files
  const char* creation;  ///< time stamp that the auxiliary files must carry too
  std::span<const StatementGroup> formulas;
  int closureAfter;  ///< closure can be set when this many groups of formulas have run, the shocks too if
                     ///< they are plain
  int shocksAfter;   ///< shocks taken from coefficients can be set when this many have run
  std::span<const StatementGroup> equations;
  std::span<const StatementGroup> backsolves;
  std::span<const StatementGroup> updates;
  std::span<const StorageRow> coefficients;
  std::span<const StorageRow> variables;
  std::span<const StorageRow> updatedValues;
  std::array<std::uint64_t, 2> checksums = {};  ///< of the auxiliary files, the statement file first
};
