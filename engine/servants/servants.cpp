// Servants: how they begin, how their results come back, and what is told of them.

#include "servants/servants.h"

#include <signal.h>

#include <algorithm>
#include <cstring>
#include <type_traits>

#include "dataio/failed_values.h"
#include "multistep/range_test.h"
#include "registry/assertions.h"
#include "setup/options.h"
#include "support/clock.h"
#include "support/failure.h"
#include "support/log.h"
#include "support/messages.h"
#include "support/run_position.h"

namespace {

// How a servant ends.
constexpr int hasReported = 0, hasFailed = 1, hasStopped = 3, hasFault = 4, bySignal = 128;

// What a servant hands to its master through a file. The counts are what the servant has added,
// not totals, and an absent outcome means that the calculation couldn't be finished.
struct Report {
  Servants::Outcome outcome;
  std::array<int, 4> counted{};
  std::string lastWarning;
};

/// The way of a report: what a servant puts in, its master takes out in the same order.
class Passage {
 public:
  enum class Direction { In, Out };
  Passage(std::FILE* file, Direction direction) : file_(file), direction_(direction) {}

  // One method serves both directions, so the order of writing and reading can't drift apart. A
  // new member of the report has to be carried here, at the same place for both.
  void carry(Report& report) {
    carry(report.counted.data(), report.counted.size());
    carry(report.lastWarning);
    // When writing, this tells whether an outcome follows; when reading, the value set here is
    // replaced by the one from the file. An unfinished calculation ends the report at this point.
    bool isFinished = report.outcome.has_value();
    carry(&isFinished, 1);
    if (!isFinished) return;
    // Only a reader can get here without an outcome. It needs an empty one to fill.
    if (!report.outcome) report.outcome.emplace();
    for (Solution& part : sized(report.outcome->results)) carry(part);
    for (std::vector<float>& values : sized(report.outcome->data.values.all())) carry(values);
    carry(&report.outcome->inRange, 1);
  }

 private:
  template <class Item>
  void carry(Item* items, std::size_t count) {
    // The items travel as raw bytes, which would be meaningless for one that holds pointers of its
    // own.
    static_assert(std::is_trivially_copyable_v<Item>);
    if (count == 0) return;
    const std::size_t carried = direction_ == Direction::In ? std::fwrite(items, sizeof(Item), count, file_)
                                                            : std::fread(items, sizeof(Item), count, file_);
    if (carried != count) fail("E-Unable to hand over the results of a servant");
  }
  template <class Items>
  Items& sized(Items& items) {
    // When writing, the size is put in and the resize changes nothing. When reading, the size from
    // the file replaces that of the empty vector, so there is room before the items are carried.
    std::size_t size = items.size();
    carry(&size, 1);
    items.resize(size);
    return items;
  }
  template <class Items>
  void carry(Items& items) {
    sized(items);
    carry(items.data(), items.size());
  }

  std::FILE* file_;
  Direction direction_;
};

/// The file with the values that a servant's failing statements have used.
std::string valuesFileOf(int calculation) {
  std::filesystem::path name = kgbas1::assertfailfilename;
  // The number goes between stem and extension: "fails.har" becomes "fails-ms2.har" for
  // calculation 2. Servants at work together thus have separate files.
  return name.replace_filename(
      filled("{}-ms{}{}", name.stem().string(), calculation, name.extension().string()));
}

/// The files of the master are not the servant's to write.
void keepApart() {
  if (!setup::options.outputsAtAllSteps || !setup::options.displays) return;
  setup::options.displays = false;
  say("\n [This servant program will not do Displays at all steps\n"
      "   though the master program will do so for steps it carries out.\n"
      "  However this program will do writes to the terminal\n"
      "  for all steps it carries out.]\n");
}

}  // namespace

/// Adds what a servant has told to the LOG file, and the end of it. If it explains why the servant ended
/// early, the terminal shows it too.
void Servants::kgaslf(const Servant& servant, bool endedEarly, std::string_view end) {
  // This comes before the return below, so the values are taken in even when there is no LOG file.
  takeFailedValues(valuesFileOf(servant.calculation), servant.values.get());
  if (logName().empty() && !endedEarly) return;
  const int calculation = servant.calculation;
  std::FILE* const lines = servant.lines.get();
  std::fseek(lines, 0, SEEK_END);
  // The position at the end of the file gives the size of the text. After reading, the text is cut
  // to what was really got.
  std::string text(std::ftell(lines), ' ');
  std::rewind(lines);
  text.resize(std::fread(text.data(), 1, text.size(), lines));
  say("Appending servant log from KMSTSL={} to master log file", calculation);
  say("\n &&& SERVANT LOG && Begin servant log file for multi-step calculation number {}.\n", calculation);
  addLines(text, endedEarly);
  addLines(end, endedEarly);
  say("\n &&& SERVANT LOG && End of servant log file for multi-step calculation number {}.\n", calculation);
}

// The order matters: kgrslo takes the last counter for the range failures, and the counts in a
// report are matched to these by place.
Servants::Servants(int& inaccurateEquations)
    : counters_{&inaccurateEquations, &ovbas1::warnings, &kgbas1::naswn,
                &rangeFailures[static_cast<std::size_t>(Tested::Updated)]} {}

void Servants::start(int calculation, const std::function<Outcome()>& work) {
  Routine here{"KGSTSL"};
  Servant servant{calculation, sharedFile(), sharedFile(), sharedFile(), {}};
  // The shared files have to exist before the process begins, so that both sides hold the same
  // ones. From here on the servant's messages go to its own file and not among those of the
  // master.
  servant.process = ChildProcess([&] {
    divertLines(servant.lines.get());
    return serve(servant, work);
  });
  servants_.push_back(std::move(servant));
  say(" [Servant to do multi-step calculation {} started {}.]", calculation, ovtdc());
}

/// The life of a servant; answers its exit status.
int Servants::serve(const Servant& self, const std::function<Outcome()>& work) {
  const Moment start = now();
  Report report;
  // What the master has counted is no news to it.
  std::ranges::transform(counters_, report.counted.begin(), [](const int* counter) { return -*counter; });
  const std::string failure = failureOf([&] {
    keepApart();
    sendFailedValues(valuesFileOf(self.calculation), self.values.get());
    // A warning inherited from the master would otherwise be reported back as the servant's own.
    ovbas1::lastWarning.clear();
    {
      Routine here{"KGPROG"};  // so that the code of a failure is told
      report.outcome = work();
    }
    for (std::size_t i = 0; i < counters_.size(); ++i) report.counted[i] += *counters_[i];
    report.lastWarning = ovbas1::lastWarning;
    Passage(self.report.get(), Passage::Direction::In).carry(report);
    // What is still in the buffer would be missing when the master reads. Being inside failureOf,
    // a failure here also makes the exit status a failed one.
    if (std::fflush(self.report.get()) != 0) fail("E-Unable to hand over the results of a servant");
  });
  ovrelaps(filled("Elapsed time for servant to do this {}-pass calculation is:", kgpf1.passes), start);
  // An internal error outranks an ordinary failure, because endRun passes this status on to the
  // master's own flag.
  if (ovbas1::ovinternalerroroccurred) return hasFault;
  return !failure.empty() ? hasFailed : report.outcome ? hasReported : hasStopped;
}

// Servants still running are passed over, so this never waits. One that has stopped without an
// outcome stays in the list, for collect or endAll to take in its report.
bool Servants::check() {
  bool allGoOn = true;
  for (Servant& servant : servants_) {
    if (servant.process.running()) continue;
    const int status = *servant.process.exitStatus();
    if (status != hasReported && status != hasStopped) endRun(std::move(servant));
    allGoOn &= status == hasReported;
  }
  return allGoOn;
}

// The log of the failed servant is added first, then the others are ended, and only then does the
// master fail, so that the cause is told before the consequences.
void Servants::endRun(Servant failed) {
  Routine here{"KGMSSE"};
  const int status = *failed.process.exitStatus();
  kgaslf(failed, true);
  endAll();
  // A status above 128 holds a signal: 139 stands for signal 139 - 128 = 11.
  if (status > bySignal) {
    say("\n %% Sorry, it seems that the servant running multi-step calculation {}\n   has terminated "
        "abnormally. (The reason is: {}.)",
        failed.calculation, strsignal(status - bySignal));
    constexpr std::string_view code = "E-Servant job has terminated abnormally";
    const int signal = status - bySignal;
    // These signals point to an error in the program itself and count as internal failures.
    // Others, such as SIGKILL, come from outside and end the run as ordinary ones.
    const bool crashed = signal == SIGSEGV || signal == SIGBUS || signal == SIGILL || signal == SIGABRT;
    crashed ? failInternally(code) : fail(code);
  }
  say("\n %% Servant running KMSTSL={} has had fatal error\n    so must stop.\n", failed.calculation);
  if (status == hasFault) ovbas1::ovinternalerroroccurred = true;
  fail("E-Stopping because a servant has stopped with fatal error");
}

Servants::Outcome Servants::collect(int calculation) {
  Routine here{"KGMWSF"};
  const auto servant = std::ranges::find(servants_, calculation, &Servant::calculation);
  require(servant != servants_.end(), "E-Servant job did not actually run");
  if (servant->process.running()) {
    say(" [Waiting for multi-step calculation {} to finish.]\n [Started waiting {} ]", calculation, ovtdc());
    const Moment start = now();
    servant->process.wait();
    say(" [Waiting finished {} ]", ovtdc());
    ovrelaps(" Elapsed time for this wait is:", start);
  } else {
    say(" [Servant doing multi-step calculation {} has already finished.]", calculation);
  }
  // A failed servant ends the run here, before its report is read, since it may not have written
  // one. The answer isn't needed: an unfinished calculation shows as an empty outcome.
  check();
  Outcome outcome = kgrslo(*servant);
  servants_.erase(servant);
  return outcome;
}

/// Takes in what a servant has told, counted and worked out.
Servants::Outcome Servants::kgrslo(const Servant& servant) {
  Routine here{"KGRSLO"};
  Report report;
  std::rewind(servant.report.get());
  Passage(servant.report.get(), Passage::Direction::Out).carry(report);
  for (std::size_t i = 0; i < counters_.size(); ++i) *counters_[i] += report.counted[i];
  if (!report.lastWarning.empty()) ovbas1::lastWarning = report.lastWarning;
  kgaslf(servant, !report.outcome);
  // The last count is that of updated values out of range, so a positive one explains why there is
  // no outcome.
  if (!report.outcome && report.counted.back() > 0) {
    say("\n %% Servant running KMSTSL={} has encountered \n     Coefficient out of range, so must stop.",
        servant.calculation);
  } else if (!report.outcome) {
    say("\n %% Servant running KMSTSL={} can't finish this subinterval.", servant.calculation);
  }
  return std::move(report.outcome);
}

void Servants::stop() {
  if (servants_.empty()) return;
  say(" [Master about to redo subint. Waiting for servants to finish.]");
  endAll();
}

// Running servants are stopped and only their logs are kept. Those that have reported go through
// kgrslo, so that their counts and warnings still reach the master, though their results are
// thrown away.
void Servants::endAll() {
  for (Servant& servant : servants_) {
    if (servant.process.running()) {
      say(" [Master telling servant doing multi-step calculation {} to stop ASAP.]", servant.calculation);
      servant.process.stop();
      kgaslf(servant, false,
             filled("  [Servant running KMSTSL={} has been told to stop by the master program.]\n",
                    servant.calculation));
    } else if (servant.process.exitStatus() == hasReported || servant.process.exitStatus() == hasStopped) {
      kgrslo(servant);
    }
  }
  servants_.clear();
}
