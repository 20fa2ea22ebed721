// The course of a run: instructions, model, data, simulation, results. A failure anywhere ends it; what had
// been written before stands, what was half written doesn't appear.

#include "driver/run.h"

#include <malloc.h>

#include <limits>

#include "closure/closure.h"
#include "closure/closure_files.h"
#include "dataio/data_files.h"
#include "dataio/display_file.h"
#include "dataio/failed_values.h"
#include "dialogue/dialogue.h"
#include "driver/simulation.h"
#include "extra/extra_statements.h"
#include "multistep/accuracy_file.h"
#include "plan/pass_plan.h"
#include "plan/read_options.h"
#include "plan/run_files.h"
#include "registry/auxiliary_files.h"
#include "registry/kgbas1.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "setup/options.h"
#include "setup/start.h"
#include "statements/storage.h"
#include "support/clock.h"
#include "support/early_checks.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/settings.h"
#include "support/system.h"

namespace {

constexpr const char* identification = "<Tarsalo-kw 29-NOV-2013 (a Kelmar-generated program)>";

void describeProgram() {
  const std::string line(50, '+');
  say("\n{}\n This program was written by the Orvane program Kelmar \n as described in the Information file\n '{}'",
      line, kgbas1::kmdfilename);
  say("\n This run of the Kelmar-generated program");
  klcdpd(kgclos());
  say("\n{}", line);
}

/// The model's reports come from the results and the updated data of a simulation.
void tellMissingReports() {
  if (setup::options.simulation || !rxinc5::hasReports()) return;
  if (!rxinc1::pgdsim()) {
    return warn("W-Postsim actions will be ignored (no Eq etc)",
                "%%WARNING. \n    There are no EQUATIONs or UPDATEs so the postsim\n     statements will be "
                "ignored.");
  }
  warn("W-Postsim actions will be ignored (not doing sim)",
       "%%WARNING. \n    Are not doing a simulation so the postsim\n     statements will be ignored.");
}

void setUp(const std::filesystem::path& auxiliaryStem, const std::vector<std::string>& words) {
  CommandLine line = ovstrt(words, identification);
  askForCommandFile(line);
  readInstructions(line);
  withAnswers(nullptr, kgopcf);
  settings.signature = loadAuxiliaryFiles(auxiliaryStem, model().creation, model().checksums);
  withAnswers(nullptr, kgpeac);
  describeProgram();
  withAnswers(askSolution, [] {
    kgondf();
    nameRunFiles();
    nameClosureFiles();
  });
  tellMissingReports();
  kgoadf(!runFiles.oldEquations.empty());
  dropOldFailedValues();
  if (setup::options.simulation && setup::options.postSimulation) checkEarly(checkReportData);
  ovplog();
  if (!setup::options.simulation) writeCommandFile();
}

void carryOut() {
  Simulation simulation(runFiles);
  simulation.run();
  if (setup::options.solving.reportTimes) say(" [Total CPU is {} seconds.]", ovcpu());
  finishNewFiles();
  tellUseless();
  simulation.tellWarnings();
}

/// Every pass needs the same large arrays again: what was freed stays with the program.
void keepMemory() {
#ifdef __GLIBC__
  constexpr int most = 32 << 20;  // the largest request that needn't go to the system, as large as it can be
  mallopt(M_MMAP_THRESHOLD, most);
  mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
#endif
}

}  // namespace

int run(const Model& program, const std::filesystem::path& auxiliaryStem, int count, char** words) {
  keepMemory();
  openStandardStreams();
  takeSignals();
  std::string failure = failureOf([&] {
    Routine here{"KGPROG"};
    setModel(program);
    setUp(auxiliaryStem, {words + 1, words + count});
    holdNewFiles();
    carryOut();
  });
  // Each of these comes, whatever else has failed.
  keepFailureOf(keepAnswers, failure);
  keepFailureOf(keepAccuracyFile, failure);
  keepFailureOf(keepDisplayFile, failure);
  keepFailureOf(finishFailedValues, failure);
  keepFailureOf([&] { nameNewFiles(!failure.empty()); }, failure);
  keepFailureOf([&] { kgcmf(!failure.empty()); }, failure);
  return ovstop(failure);
}
