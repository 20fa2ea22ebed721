/*
 * Sets up the global registries for one model and calls its statement groups directly. The
 * constructor runs the formulas twice, first as a pass of kind Sets and then as pass 1, with
 * ssalvc() and ssaluc() in between. Tests derived from the fixture then run further groups with
 * the same pass.
 */
#pragma once
// Runs the statements of a model in a test, without the rest of a simulation.

#include <gtest/gtest.h>

#include <filesystem>
#include <vector>

#include "plan/pass_plan.h"
#include "registry/auxiliary_files.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "setup/options.h"
#include "statements/pass.h"
#include "statements/storage.h"
#include "statements/submatrix.h"
#include "support/names.h"
#include "support/run_position.h"

/// All values of an array as reals.
inline std::vector<float> valuesOf(const View& view) {
  // Whole numbers are converted one by one; beyond 2^24 a float may round them.
  if (view.type == DataType::Whole) return {view.integers(), view.integers() + view.count()};
  return {view.reals(), view.reals() + view.count()};
}

/// A model after its first pass.
class ModelRun : public testing::Test {
 protected:
  ModelRun(const Model& program, const char* files, const std::filesystem::path& data = {}) {
    loadAuxiliaryFiles(files, program.creation);
    setModel(program);
    // A file named ABC is sought as abc.har in the data folder, or in the working folder if none
    // is given.
    for (int f = 1; f <= rxinc5::numfl(); ++f)
      rxinc5::afn(f).original = data / (lowerCase(rxinc5::fllnam(f)) + ".har");
    setup::options.displays = setup::options.writes = false;
    rxinc1::smnd.assign(rxinc1::numvc(), true);
    kgpf1.kind = pass.kind = PassKind::Sets;
    runFormulas();
    ssalvc();
    ssaluc();
    kgpf1 = {.subinterval = 1, .calculation = 1, .pass = 1};
    pass = {.first = true};
    runFormulas();
    pass.first = false;
  }

  void runFormulas() {
    kgrftd();
    run(model().formulas);
  }
  void run(std::span<const StatementGroup> groups) {
    for (const StatementGroup group : groups) group(pass);
  }
  void deliverTo(EquationSystem& system) {
    // The pointer stays in the pass after the call, so the system must outlive later runs.
    pass.system = &system;
    run(model().equations);
  }

  Pass pass;
};
