// How complementarities are simulated, and how exactly they must hold.

#include <algorithm>
#include <optional>

#include "plan/option_table.h"
#include "plan/read_options.h"
#include "registry/rxcomp.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

using setup::options;
// Takes in what the Command file says of complementarities, in two stages.
// readComplementarityOptions runs the table of statements, which fills the fields behind asked and
// tells the user what was chosen. checkComplementarityOptions then works out the tolerances of
// each complementarity and stops the run where other options rule out what was asked. The order of
// the table counts, since its two plain functions read fields that entries above them fill. The
// second stage also reads options that this table does not set, such as the method and the final
// updates, so these must be settled before it.
ComplementarityOptions& asked = options.complementarities;

// Stands below both run switches in the table, because it reads their answers. The default is set
// before the statement is looked for, so subtotals has a value without one: approximate wherever
// that run is done, otherwise accurate.
void readSubtotals() {
  asked.subtotals = asked.approximateRun ? ComplementarityRun::Approximate : ComplementarityRun::Accurate;
  const std::optional<std::string> word = takeWord("complementarity subtotals =");
  if (!word) return;
  // The first two letters decide, in upper or lower case, since the two words part only at the
  // second: "approx" and "Accurate" both pass, while a lone "a" is refused.
  const std::string start = lowerCase(word->substr(0, 2));
  if (start != "ap" && start != "ac") {
    refuse("E-Unexpected input in non-recovery mode",
           "\n %% Invalid statement \"COMPLEMENTARITY SUBTOTALS = {}\"\n   [Should be \"APPROXIMATE\" or "
           "\"ACCURATE\" after \"=\".]",
           *word);
  }
  // The user's word counts only where there are two runs to choose from. With the approximate run
  // off, "approximate" leaves the default as it is, and the message below tells of the accurate
  // run.
  if (asked.approximateRun && asked.accurateRun) {
    asked.subtotals = start == "ap" ? ComplementarityRun::Approximate : ComplementarityRun::Accurate;
  }
  say("\n (Subtotals will be calculated on {} run.)",
      asked.subtotals == ComplementarityRun::Approximate ? "approximate" : "accurate");
}

/// Without an accurate run, or with subtotals of that alone, the approximate solution is no subtotal.
void passOverNeedlessPlace() {
  const bool matters =
      asked.approximateRun && asked.accurateRun && asked.subtotals == ComplementarityRun::Approximate;
  // Taking the statement here keeps the approx_as_subtot entry further down from finding it. That
  // needs subtotals to be settled, hence the place in the table between readSubtotals and that
  // entry.
  const Instruction* const statement = matters ? nullptr : cmgnck("complementarity approx_as_subtot =");
  if (statement) say("\n (The {} makes no difference in this run.)", nameOf(*statement));
}

// In a OneOf, the position of the letter picks both value and message: in "flyn" the y is third
// and gives First, just as f does.
const Option statements[] = {
    Switch{"complementarity do_approx_run", &asked.approximateRun, true,
           "Will do approx run for complementarities", "Will not do approx run for complementarities"},
    Switch{"complementarity report_state_changes", &asked.reportsChanges, true,
           "Will report state changes for complementarities",
           "Not reporting state changes for complementarities"},
    Number{"complementarity steps_approx_run =", &asked.steps, 1, 1e9F,
           "\n (Approximate run will use {} Euler steps.)", "",
           "E-Must be at least 1 Euler step in approx run"},
    Switch{"complementarity redo_steps", &asked.redoesSteps, true,
           "Will redo steps if state changes during approx run",
           "Will not redo steps if state changes during approx run"},
    Number{"complementarity redo_step_min_fraction =", &asked.leastPart, 0, 0.9F,
           "(Complmentarities: redo_step_min_fraction set at {}.)",
           "\n %% redo_step_min_fraction value must be between zero and 0.9.",
           "E-Unexpected redo_step_min_fraction"},
    OneOf{"complementarity state/bound_error =",
          "fw",
          {{&asked.errorsAreFatal, {true, false}}},
          {"(State/bound errors for complementarities will be fatal.)",
           "(State/bound errors for complementarities will not be fatal.)"}},
    Switch{"complementarity do_acc_run", &asked.accurateRun, true,
           "Will do accurate run for complementarities", "Will not do accurate run for complementarities"},
    readSubtotals,
    passOverNeedlessPlace,
    OneOf{"complementarity approx_as_subtot =",
          "flyn",
          {{&asked.approximateAsSubtotal,
            {SubtotalPlace::First, SubtotalPlace::Last, SubtotalPlace::First, SubtotalPlace::Nowhere}}},
          {"\n (Approximate solution will be first subtotal.)",
           "\n (Approximate solution will be last subtotal.)",
           "\n (Approximate solution will be first subtotal.)",
           "\n (Approximate solution will not be a subtotal.)"}},
    Switch{"auto_shocks", &asked.automaticShock, true, "Will appply any automatic shocks",
           "Will not appply any automatic shocks"},
};

/// A tolerance as a statement sets it: for all complementarities or for one.
struct Setting {
  // An empty field means that no statement set it, which differs from a tolerance of zero; kgcpbt
  // then turns to the next wider setting.
  std::optional<float> general, expression, variable;
};

struct ToleranceKind {
  const char* name;
  std::optional<float> Setting::*field;
};
constexpr ToleranceKind toleranceKinds[] = {{"tolerance", &Setting::general},
                                            {"expression_tolerance", &Setting::expression},
                                            {"variable_tolerance", &Setting::variable}};

// Words count from 1: the value is word 4, and word 5 is either the name of a complementarity or
// the closing ";". The settings need one place for each name in cpchar, besides place 0 for
// statements without a name.
void readTolerance(const Instruction& statement, const ToleranceKind& kind, std::vector<Setting>& settings) {
  takeUp(statement);
  reach(4);
  const std::optional<float> value = ovchtr(statement.word(4));
  if (!value) {
    refuse("E-real value complementarity tolerance not valid",
           " Expected real value for complementarity tolerance");
  }
  const std::string& name = statement.word(5);
  if (name != ";") expectWord(statement, 6, ";");
  std::size_t target = 0;
  if (name != ";") {
    const auto found = std::ranges::find_if(
        rxcomp::cpchar, [&name](const std::string& one) { return sameName(rxcomp::nameIn(one), name); });
    if (found == rxcomp::cpchar.end()) {
      reach(5);
      refuse("E-Complementarity name not found", " Complementarity name \"{}\" not in model", name);
    }
    // Place 0 is taken, so the third name in cpchar, at index 2, has its tolerances in
    // settings[3].
    target = static_cast<std::size_t>(found - rxcomp::cpchar.begin()) + 1;
  }
  Setting& setting = settings[target];
  const bool isGeneral = kind.field == &Setting::general;
  // For one target, a general tolerance can't stand beside a narrower one, whichever is read
  // first, but an expression and a variable tolerance can. A tolerance for all and one for a
  // single complementarity don't clash, as they lie in different places.
  if (setting.general || setting.*kind.field || (isGeneral && (setting.expression || setting.variable))) {
    const std::string what = target == 0 ? kind.name : filled("{} for complementarity {}", kind.name, name);
    reach(1);
    refuse("E-conflict in setting complementarity tolerance", " Complementarity {} has already been set.",
           what);
  }
  setting.*kind.field = value;
}

/// The tolerances that are said for one complementarity win over those for all.
void kgcpbt() {
  Routine here{"KGCPBT"};
  std::vector<Setting> settings(rxcomp::numcp() + 1);
  for (const ToleranceKind& kind : toleranceKinds) {
    for (const Instruction* statement : takeAll({Phrase::made(filled("complementarity {} =", kind.name))})) {
      readTolerance(*statement, kind, settings);
    }
  }
  const Setting& all = settings.front();
  const float usual = all.general.value_or(2.0E-5F);
  // Both lists are filled afresh, so that entry c - 1 belongs to complementarity c however often
  // this runs.
  rxcomp::cpeactol.clear();
  rxcomp::cpbactol.clear();
  for (std::size_t c = 1; c < settings.size(); ++c) {
    const auto tolerance = [&](std::optional<float> Setting::*field) {
      // With expression_tolerance 1E-4 for all and tolerance 1E-3 for one complementarity, that
      // one gets 1E-3 for both kinds, because its own general value comes before the narrower
      // value for all. The others get 1E-4 for expressions and 2.0E-5 for variables.
      return (settings[c].*field).value_or(settings[c].general.value_or((all.*field).value_or(usual)));
    };
    rxcomp::cpeactol.push_back(tolerance(&Setting::expression));
    rxcomp::cpbactol.push_back(tolerance(&Setting::variable));
  }
}

/// The accurate run can only be left out where one ordinary solution remains.
void checkAccurateRun() {
  if (asked.accurateRun) return;
  // Each condition rules out a further solution: three entries in steps are refused even with
  // Euler's method and one subinterval.
  const bool isPlain = options.steps.size() == 1 && options.method == Method::Euler &&
                       options.subintervals == 1 && !options.automatic.on;
  if (isPlain) return;
  say("\n \"complementarity do_acc_run = no ;\" is only allowed\n"
      "  if are doing single multi-step Euler solve over one\n"
      "  subinterval without automatic accuracy. Since this\n"
      "  not the case here, will not continue.");
  ovmanref::manreftt("ovd3.16.5.6");
  fail("E-Problem setting up not to do accurate run");
}

}  // namespace

void readComplementarityOptions() {
  readOptions(statements);
}

void checkComplementarityOptions() {
  kgcpbt();
  checkAccurateRun();
  // The refusals below hang on approximateRun alone, not on a count of complementarities. The
  // tolerances and the accurate run are checked in either case.
  if (!asked.approximateRun) return;
  if (cmgnck("use equations file")) {
    say("\n %% Cannot use existing Equations and BCV file\n   when model contains complementarities.");
    fail("E-Using old Eq/BCV not allowed with complementarities");
  }
  if (!options.finalUpdates) {
    say("\n %% You must do final updates for models containing Complementarity statements\n   [Remove \"nud "
        "= yes ;\" from your Command file if it is there.]");
    failForGood("E-Must do final updates when are complementarities");
  }
  if (!options.levelsResults) {
    say("\n %% You must calculate levels results \n   when model contains complementarities.\n  Remove "
        "\"levels results = no ;\" statement from CMF file.");
    failForGood("E-Ignoring levels results not allowed with complementarities");
  }
}
