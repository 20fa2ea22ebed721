// How the simulation is solved: method, steps and subintervals, which must fit together, and what is checked
// on the way.

#include <algorithm>
#include <functional>
#include <limits>

#include "plan/option_table.h"
#include "plan/read_options.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "results/subtotals.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/constants.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

using setup::options;

// Settles how a simulation is solved and refuses combinations that don't fit together. kgondf()
// drives it: it first decides whether there are equations and a simulation at all, then reads
// tables of options, the method with its steps and subintervals, and last checks what depends on
// several of them. The results go to the shared options, which later steps read back, so the order
// of the calls matters: automatic accuracy must be known before the steps, and the steps before
// subintervals, SSL, SUP and servants. Most checks end the run with a message.
constexpr std::size_t mostCalculations = 3;

/// The least relative size of a pivot. That of an old LU file comes with its pivots.
void readPivotThreshold() {
  // An old LU file brings its own threshold, so a statement about it isn't read in that case.
  if (isGiven("use lu file")) return;
  float& threshold = options.solving.threshold;
  const float wanted = takeReal("Harwell parameter =").value_or(threshold);
  // A value outside the range is moved to the nearer end with a warning and doesn't stop the run:
  // 0 becomes 0.01 and 2 becomes 1, while 0.5 stays.
  threshold = std::clamp(wanted, 0.01F, 1.0F);
  if (threshold != wanted) {
    warn("W-U must be between 0.01 and one", " %%WARNING:  value of U must be between 0.01 and one.");
  }
  say("\n (Value of Harwell parameter U to be used is  {}.)", threshold);
}

// Read before the other tables, because kgondf() looks at automaticAccuracy only if the switch
// here has turned automatic accuracy on.
const Option scalingAndAccuracy[] = {
    readPivotThreshold,
    Switch{"scale equations", &options.solving.scale, true, "The equations will be scaled before solving",
           "The equations will not be scaled before solving"},
    Switch{"automatic accuracy", &options.automatic.on, true, "Automatic accuracy testing will be done",
           "Automatic accuracy testing will not be done"},
};

/// Subintervals that the command line has done again.
void readDeemedInaccurate() {
  // A missing key gives 0 for these two numbers.
  options.automatic.refusedOnce = takeInteger("aaflsi =").value_or(0);
  options.automatic.refusedAttempt = takeInteger("aaflsia =").value_or(0);
  options.automatic.refusesLast = takeWord("aafllast =").has_value();
  // No calculation number comes with this key, so 4 is stored, one more than the highest that a
  // calculation can have.
  if (const std::optional<int> subinterval = takeInteger("csifludexsi ="))
    options.automatic.brokenOff.emplace_back(*subinterval, mostCalculations + 1);
  // The third word is the first after the "=". So "csiflud = 5 2" adds the pair of 5 and 2.
  if (const Instruction* const statement = cmgnck("csiflud =")) {
    const std::vector<std::string> place = statement->wordsFrom(3);
    options.automatic.brokenOff.emplace_back(*ovctip(place[0]), *ovctip(place[1]));
  }
}

// In a WholeWord the lists run side by side: the place of the word picks the value for each target
// and the message. For "solution", the second word, judgesData becomes false and judgesSolution
// true. A new word needs an entry in each list. The limits in the messages are written out, so
// they must be changed along with the bounds.
const Option automaticAccuracy[] = {
    Number{"accuracy figures =", &options.automatic.figures, 1, constants::mostAccuracyFigures,
           "(Accuracy figures set at {}.)", "\n %% Accuracy figures must be between 1 and 6",
           "E-Unexpected Accuracy figures", "(Using default accuracy figures value of {}.)"},
    Number{"accuracy percent =", &options.automatic.percent, 0, 100, "(Accuracy percent set at {}.)",
           "\n %% Accuracy percent must be positive and not more than 100.", "E-Unexpected Accuracy percent",
           "(Using default accuracy percent value of {}.)"},
    WholeWord{"accuracy criterion =",
              "data solution both",
              {{&options.automatic.judgesData, {true, false, true}},
               {&options.automatic.judgesSolution, {false, true, true}}},
              {"(Accuracy criterion is DATA.)", "(Accuracy criterion is the SOLUTION.)",
               "(Accuracy criterion is both DATA and the SOLUTION.)"},
              " %% Unexpected accuracy criterion - expect 'data', 'solution' or 'both'.",
              "E-Unexpected accuracy criterion",
              "(Using default accuracy criterion DATA.)"},
    Number{"minimum subinterval length =", &options.automatic.shortest, 0, std::numeric_limits<float>::max(),
           "(Minimum subinterval length set at {}.)", "\n %% Minimum subinterval length must be positive.",
           "E-Unexpected Min subinterval length", "(Using default minimum subinterval length of {}.)"},
    WholeWord{"minimum subinterval fails =",
              "stop continue",
              {{&options.automatic.continuesAtShortest, {false, true}}},
              {"(Will STOP if minimum subinterval length fails.)",
               "(Will CONTINUE if minimum subinterval length fails.)"},
              " %% Unexpected \"minimum subinterval fails =\" value - expect 'stop' or 'continue'.",
              "E-Unexpected min subint fails value",
              "(Will STOP - the default - if minimum subinterval length fails.)"},
    readDeemedInaccurate,
};

// Two targets are set by one word: "updated" makes values out of range fatal after an update and
// ignores extrapolated ones, "extrapolated" does the reverse, and "warn" stops for neither.
// kgondf() reads this after automatic accuracy has made both fatal, so a statement can still
// soften them.
const Option updatedRangeTest[] = {
    WholeWord{
        "range test updated values =",
        "updated extrapolated both no warn",
        {{&options.updatedOutOfRange,
          {Severity::Fatal, Severity::Ignore, Severity::Fatal, Severity::Ignore, Severity::Warn}},
         {&options.extrapolatedOutOfRange,
          {Severity::Ignore, Severity::Fatal, Severity::Fatal, Severity::Ignore, Severity::Warn}}},
        {"(Will only range test updated values.)", "(Will only range test extrapolated updated values.)",
         "(Will range test both updated and extrapolated values.)",
         "(Will range test neither updated nor extrapolated values.)",
         "(Range test of updated or extrapolated values will produce warnings.)"},
        " %% Unexpected \"range test updated values =\" value.\n"
        "   Expect 'updated', 'extrapolated', 'both', 'no' or 'warn'",
        "E-Unexpected range test upd values"},
};
// A table of its own because initial values are there without a simulation too: kgondf() reads it
// in either case, and the updated ones only for a simulation.
const Option initialRangeTest[] = {
    WholeWord{"range test initial values =",
              "yes no warn",
              {{&options.initialOutOfRange, {Severity::Fatal, Severity::Ignore, Severity::Warn}}},
              {"(Will range test initial values.)", "(Will not range test initial values.)",
               "(Range test of initial values will produce warnings.)"},
              " %% Unexpected \"range test initial values =\" value.\n    Expect 'yes' or 'no' or 'warn'",
              "E-Unexpected range test initial values"},
};

/// Shows the statement or key that gave the steps, if one did, says what is wrong with them and fails.
[[noreturn]] void refuseSteps(const Instruction* given, std::string_view reason, std::string_view code) {
  // There is no statement to show when the steps are the defaults of automatic accuracy. Otherwise
  // it is made the current one and reading moves to its third word, the first number, so that the
  // message appears with the right place.
  if (given) {
    takeUp(*given);
    reach(3);
    cmsep();
  }
  messages::write(reason, {});
  fail(code);
}

// Gives one to three numbers or doesn't return, which checkSteps() relies on when it takes the
// first and the last. Their range and order are not looked at here. Serves both "steps =" and the
// key that replaces it.
std::vector<int> stepsOf(const Instruction* statement) {
  if (!statement) {
    // Three calculations, as checkSteps() demands with automatic accuracy, and all even, so that
    // they suit each method.
    if (options.automatic.on) return {2, 4, 6};
    say("\n %% Number of steps has not been specified.\n (Put a statement of the form\n"
        "  \"steps = ... ;\"\n in your Command file.)");
    fail("E-Number of steps not specified");
  }
  std::vector<int> steps;
  const std::vector<std::string> words = statement->wordsFrom(3);
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::optional<int> number = ovctip(words[i]);
    // Moves to the word in hand before anything is refused, so that the message points at it.
    // Numbers start at the third word, hence the 3.
    reach(i + 3);
    if (!number) refuse("E-integer steps expected", " %% Integer number of steps expected but not found.");
    // The places count from 0, so this strikes at the fourth number.
    if (i == mostCalculations)
      refuse("E-Too many solutions requested", " %% At most 3 separate solutions are allowed.");
    steps.push_back(*number);
  }
  if (steps.empty()) refuseSteps(statement, " %% No step numbers present.", "E-No step numbers");
  // The first statement has been taken by now, so what this finds is a second one.
  if (cmgnck("steps =")) {
    refuse("E-Two 'STEPS =' statements",
           "\n %% Only one \"steps = ... ;\" statement is allowed in a Command file.");
  }
  return steps;
}

/// Keeps the calculations that the key -msc names: 13 the first and the third.
void keepCalculations(std::vector<int>& steps, const Instruction& key) {
  const std::string& which = key.word(3);
  std::vector<int> kept;
  for (const char digit : which) {
    // A digit 0 gives -1, which turns into a huge place when unsigned. It then fails the test
    // below like a digit beyond the last calculation, and the differing lengths reveal it.
    const auto place = static_cast<std::size_t>(digit - '1');
    if (place < steps.size()) kept.push_back(steps[place]);
  }
  if (kept.size() != which.size())
    fail(filled("E-Unexpected value after \"msc=\" on command line:{}", which));
  // With steps 2, 4 and 6, "13" leaves 2 and 6. A repeated or reversed choice such as "11" or "31"
  // gets through here, but checkSteps() then refuses it since the numbers don't increase.
  steps = kept;
  if (kept.size() == 2) {
    say(" [Doing {} and {}-step solutions (from command line).]", kept[0], kept[1]);
  } else {
    say(" [Doing a single {}-step solution (from command line).]", kept[0]);
  }
}

// Judges the steps finally used, after a key has replaced or thinned them. The method and Newton's
// options must be set by then. The list must not be empty.
void checkSteps(const Instruction* statement, const std::vector<int>& steps) {
  // Holds for steps thinned by the command line too: keeping two of three calculations is refused
  // with automatic accuracy.
  if (options.automatic.on && steps.size() != mostCalculations) {
    refuseSteps(statement,
                " %% Three different step numbers are required if \n"
                "  you specify step numbers and automatic accuracy.",
                "E-Unexpected number of steps specified");
  }
  // Together with the check above this rules out Newton's method with automatic accuracy: one asks
  // for a single number, the other for three.
  if (options.newton.on && steps.size() > 1) {
    refuseSteps(
        statement,
        filled(" %% For Newton's method, only one number after steps is allowed, not {}.", steps.size()),
        "E-Newton's method and nmstsl > 1");
  }
  // Testing the last number here and the first below is enough, because the order is checked next:
  // 2000000 and 4 pass this line but are refused as not increasing.
  if (steps.back() > mostSteps) {
    refuseSteps(statement, " %% At most 1000000 steps are allowed.", "E-Too many steps");
  }
  if (steps.front() < 1)
    refuseSteps(statement, " %% Each answer must be at least one.", "E-integer steps expected");
  // With less_equal, equal neighbours count as unsorted, so 2 and 2 are refused as well. Two equal
  // calculations would leave nothing to extrapolate from.
  if (!std::ranges::is_sorted(steps, std::less_equal())) {
    refuseSteps(statement, " %% Numbers of steps must be in increasing order.",
                "E-Step numbers not in increasing order");
  }
  // Compared with the first number: 2, 4, 6 and 1, 3, 5 pass, 2, 4, 5 doesn't. Euler's method is
  // exempt.
  const auto differs = [&steps](int number) { return number % 2 != steps.front() % 2; };
  if (options.method != Method::Euler && std::ranges::any_of(steps, differs)) {
    refuseSteps(statement, " %% For this method, all step numbers must be even or all must be odd.",
                "E-Step numbers inconsistent");
  }
}

void tellSteps(std::string_view method, const std::vector<int>& steps) {
  say("\n (Method is {}.)", method);
  if (steps.size() == 3) {
    say(" (Extrapolating from {}, {} and {}-step solutions.)", steps[0], steps[1], steps[2]);
  } else if (steps.size() == 2) {
    say(" (Extrapolating from {} and {}-step solutions.)", steps[0], steps[1]);
  } else {
    say(" (Doing a single {}-step {} solution.)", steps[0], method);
  }
}

// Looks at options.steps, so it comes after the steps are settled. Without a statement the number
// stays as it was, except that automatic accuracy starts with 2.
void readSubintervals() {
  const std::optional<int> given = takeInteger("subintervals =");
  if (!given) {
    if (!options.automatic.on) return;
    options.subintervals = 2;
    return say("(Setting 2 subintervals initially, by default.)");
  }
  if (*given < 1) {
    refuse("E-Subinterval number problem", "  Number of subintervals must be at least 1.");
  }
  if (*given > mostSteps) refuse("E-Too many subintervals", " %% At most 1000000 subintervals are allowed.");
  // Each subinterval starts from extrapolated results of the one before, which a single
  // calculation can't supply.
  if (options.steps.size() == 1 && *given > 1) {
    refuse("E-Subinterval/steps problem",
           "\n %% You have specified {} subintervals but are only\n"
           "    doing a single multi-step calculation.\n"
           "  You must extrapolate from 2 or 3 multi-step \n"
           "   calculations when you specify more than one subinterval.",
           *given);
  }
  options.subintervals = *given;
  if (options.steps.size() > 1) say("\n (Number of subintervals is {}.)", *given);
  // Covers a number that was given. The 2 set by default for automatic accuracy returns earlier;
  // there kgcaa() refuses SSL and SUP.
  if (*given > 1 && (options.ssl != Kept::None || options.sup != Kept::None)) {
    say("\n %% Options SSL and SUP are not\n   allowed when you have more than one subinterval.");
    ovmanref::manreftt("ovd3.7.7.1");
    fail("E-SSL/SUP incompatible with more than one subinterval");
  }
}

void readMethod() {
  // Without a statement the letter is g, for Gragg's method.
  const char letter = cmpsoc("method =", "jemgn").value_or('g');
  if (letter == 'j') {  // one linear solution
    say("\n (Using Johansen's method.)");
    if (options.automatic.on) {
      refuse("E-Johansen and auto accuracy inconsistent",
             " %% Automatic accuracy cannot be used with Johansen's method");
    }
    // Johansen's method is treated as Euler's with one step. This branch returns before steps and
    // subintervals are read, so no statement about them has an effect on it.
    options.method = Method::Euler;
    options.steps = {1};
    if (options.newton.corrections) readNewtonOptions(false);
    return checkNewtonOptions();
  }
  const bool isNewton = letter == 'n';
  options.method = Method::Euler;  // which Newton's method corrects
  // Matches the letter with the first one of each method's word. Letters e and n match neither and
  // leave Euler's method in place.
  for (const Method method : {Method::Midpoint, Method::Gragg}) {
    if (nameOf(method).word.front() == letter) options.method = method;
  }
  // Must precede checkSteps(), which looks at options.newton.on.
  readNewtonOptions(isNewton);
  const Instruction* given = cmgnck("steps =");
  options.steps = stepsOf(given);
  // The steps of the Command file have been read and checked for form already, so mistakes there
  // still end the run. From here on the key is what refuseSteps() shows, since the numbers come
  // from it. If both keys are there, key-steps wins and msc isn't looked at.
  if (const Instruction* const others = cmgnck("key-steps =")) {
    given = others;
    options.steps = stepsOf(given);
  } else if (const Instruction* const kept = cmgnck("msc =")) {
    given = kept;
    keepCalculations(options.steps, *kept);
  }
  checkSteps(given, options.steps);
  tellSteps(isNewton ? "newton" : nameOf(options.method).onFiles, options.steps);
  checkNewtonOptions();
  readSubintervals();
}

/// Automatic accuracy needs new data after each subinterval, and has no results of whole single calculations.
void kgcaa() {
  Routine here{"KGCAA"};
  if (!options.automatic.on) return;
  if (!options.finalUpdates) {
    say("\n %% Automatic accuracy cannot be used when not doing final updates.");
    fail("E-Aut acc and NUD incompatible");
  }
  // SSL and SUP keep results of single calculations over the whole simulation, which don't exist
  // when subintervals are added and redone on the way.
  if (options.ssl == Kept::None && options.sup == Kept::None) return;
  say("\n %% Automatic accuracy cannot be used when SUP or SSL are selected.");
  fail("E-Aut acc and SUP,SSL incompatible");
}

/// Servants need calculations to do while this program does the first one.
void limitServants() {
  if (options.servants == 0) return;
  // This program does one calculation itself, so steps 2, 4 and 6 leave work for two servants, 2
  // and 4 for one, and a single calculation or no simulation for none.
  const int others = options.simulation ? static_cast<int>(options.steps.size()) - 1 : 0;
  if (others == 0) {
    say("\n %% INFORMATION. Ignoring servants statement in Command\n"
        " file since {}.\n [Will not be a master.]",
        options.simulation ? "only doing 1 multi-step calculation" : "are not doing a simulation");
  } else if (options.servants > others) {
    say(" [Will only use one servant since only doing 2 multi-step calculations.]");
  }
  // nameEquationsFiles() later takes a number above 0 to mean that the run is a master, so
  // requests that can't be met must be gone by then.
  options.servants = std::min(options.servants, others);
}

}  // namespace

void kgondf() {
  Routine here{"KGONDF"};
  if (cmgnck("BCV file")) {
    say("%% BCV files are no longer produced so \"BCV file =\"\n"
        "    statements are no longer allowed on a Command file.\n     Please delete that statement.");
    fail("E-BCV files no longer produced");
  }
  // From here the flag is narrowed twice: first to models that can be simulated, then, once the
  // simulation is decided, to runs that use the equations. The closure analysis is checked in
  // between, while the flag still says whether equations are possible.
  options.equations = options.equations && rxinc1::pgdsim();
  if (options.closureAnalysis != ClosureAnalysis::None && !options.equations) {
    say("\n %% A closure can't be analysed without equations (\"NEQ = yes ;\").");
    failForGood("E-No equations for closure analysis");
  }
  options.simulation = options.simulation && options.equations;
  // Without a simulation they are only wanted for their own file.
  options.equations = options.simulation || (options.equations && isGiven("equations file ="));
  if (options.simulation) {
    readOptions(scalingAndAccuracy);
    if (options.automatic.on) {
      // Automatic accuracy makes values out of range fatal at first. It is set before the tables
      // of range tests are read, so that a statement there has the last word.
      options.initialOutOfRange = options.updatedOutOfRange = options.extrapolatedOutOfRange =
          Severity::Fatal;
      readOptions(automaticAccuracy);
      // A shorter subinterval would change nothing that a result can show, and the run would never end.
      options.automatic.shortest =
          std::max(options.automatic.shortest, std::numeric_limits<float>::epsilon());
    }
    readOptions(updatedRangeTest);
    readMethod();
    // Here a single calculation is the whole result. With two or more, SSL and SUP stay as asked.
    if (options.steps.size() == 1) {
      options.ssl = options.sup = Kept::None;  // they would repeat the whole result
      for (const Phrase phrase : std::initializer_list<Phrase>{"SSL", "SUP", "RQF"}) giveBack(phrase);
    }
    if (!options.finalUpdates) {
      options.sup = Kept::None;  // their files are named after the updated ones
      giveBack("SUP");
    }
    kgcaa();
    // Set behind readSubintervals() and kgcaa(), which would refuse SUP with several subintervals
    // or with automatic accuracy.
    if (debugs("data of calculations stay") && options.steps.size() > 1)
      options.sup = Kept::All;  // also with several subintervals
    checkSubtotals();
    if (rxcomp::numcp() > 0) {
      checkComplementarityOptions();
    } else {
      giveBack("complementarity");
      giveBack("auto_shocks");
    }
  }
  readOptions(initialRangeTest);
  // Comes last because it counts on the final steps and on whether there is a simulation.
  limitServants();
}
