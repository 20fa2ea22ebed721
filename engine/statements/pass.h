#pragma once
// What generated statements know of the pass they run in. The driver sets it up before every pass.

#include "support/run_position.h"

class EquationSystem;

/// How the change of a step and the values before it become the new values.
enum class Combination {
  Euler,     ///< values + change; also the first step of the other methods
  Midpoint,  ///< values one step earlier + twice the change
  GraggEnd   ///< mean of the values one step earlier and values + change
};

struct Pass {
  PassKind kind = PassKind::Simulation;
  bool first = false;                ///< initial formulas run, data come from the files as given
  bool echo = false;                 ///< statements say what they do
  EquationSystem* system = nullptr;  ///< receives the entries of the equations, if the pass has any
  bool keepZeros = false;            ///< entries that are zero go into the system too
  Combination combination = Combination::Euler;  ///< how the updates of this pass end

  /// Sets, subsets and their arrays are fixed once, those of the reports on a pass of their own.
  bool fixesSets(bool ofReports) const { return kind == (ofReports ? PassKind::ReportSets : PassKind::Sets); }
  /// Mappings are read and checked with the sets, and once more before anything uses them.
  bool takesMappings(bool ofReports) const {
    return ofReports ? isForReports(kind) : first || kind == PassKind::Sets;
  }
};
