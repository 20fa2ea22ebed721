#pragma once
// What the generated half of the program tells the engine: one constant table. The engine calls no generated name.

#include <span>

#include "statements/array.h"

struct Pass;

/// Runs one group of generated statements in model order.
using Driver = void (*)(Pass& pass);

/// One extent of an array: the size of a set, or a number that is fixed in the model.
struct Extent {
  int set = 0;
  int fixed = 0;
};

/// One coefficient, variable or updated value: its name, its shape and the calls that reach its array.
struct StorageRow {
  int number;
  const char* name;
  char type;  ///< 'r' or 'i'
  bool postSimulation;
  int rank;
  Extent extents[7];
  void (*allocate)(const Extents& sizes, float fill);
  void (*release)();
  View (*view)();
};

struct Model {
  const char* name;      ///< the program's name, and the stem of its two auxiliary files
  const char* creation;  ///< time stamp that the auxiliary files must carry too
  std::span<const Driver> formulas;
  int closureAfter;  ///< closure can be set when this many formula drivers have run, the shocks too if they are plain
  int shocksAfter;   ///< shocks taken from coefficients can be set when this many have run
  std::span<const Driver> equations;
  std::span<const Driver> backsolves;
  std::span<const Driver> updates;
  std::span<const StorageRow> coefficients;
  std::span<const StorageRow> variables;
  std::span<const StorageRow> updatedValues;
};
