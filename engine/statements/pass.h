#pragma once
// What generated statements know of the pass they run in. The driver sets it up before every pass.

class EquationSystem;

/// How the change of a step and the values before it become the new values.
enum class Combination {
  Euler,     ///< values + change; also the first step of the other methods
  Midpoint,  ///< values one step earlier + twice the change
  GraggEnd   ///< mean of the values one step earlier and values + change
};

struct Pass {
  bool preliminary = false;  ///< the first pass of a run: sets and subsets are fixed, arrays get their room
  bool first = false;        ///< initial formulas and mapping reads run, data come from the files as given
  int postSimulation = 0;    ///< 1 all formulas on the updated data, 2 sets of the reports, 3 the reports
  bool echo = false;         ///< statements say what they do
  EquationSystem* system = nullptr;  ///< receives the entries of the equations, if the pass has any
  bool keepZeros = false;            ///< entries that are zero go into the system too
  Combination combination = Combination::Euler;  ///< how the updates of this pass end

  /// Sets, subsets and their arrays are fixed once: in the preliminary pass, or for reports in their own set
  /// pass.
  bool fixesSets(bool ofReports) const { return ofReports ? postSimulation == 2 : preliminary; }
};
