// How a simulation is corrected by Newton's method.

#include <algorithm>
#include <limits>

#include "plan/option_table.h"
#include "plan/read_options.h"
#include "registry/rxinc1.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

using setup::options;
// Reads the Newton statements into the shared options, rejects settings that cannot go with
// Newton's method, and later confirms that the model has the variable the method needs.
// readNewtonOptions settles newton.on first, from the method or from newton.corrections, and then
// either reads the table of statements or refuses those same statements. The method and the
// automatic accuracy option must be settled before it is called. checkNewtonOptions relies on
// newton.on from that step and on the variable names in rxinc1::vcnam.
NewtonMethod& newton = options.newton;
constexpr float unlimited = std::numeric_limits<float>::max();

void readNewtonShock() {
  const std::optional<std::string> answer = takeWord("newton shock =");
  if (!answer) return;
  const std::string word = lowerCase(*answer);
  // Set before the word is checked, so false means either a no or an unknown word; the next test
  // tells the two apart.
  newton.inShocks = word == "y" || word == "yes";
  if (!newton.inShocks && word != "n" && word != "no")
    refuse("E-Newton shock not = yes/no", "\n %% Expect yes or no after \"newton shock =\"");
  say("   ({}.)", newton.inShocks ? "Newton correction added to shocks for each euler step"
                                  : "Usual shocks for each euler step");
}

// The shock statement has its own function because its answer is a word that sets a flag. Extra
// steps may be negative here, since only their sum with the steps per euler is limited, once both
// are known.
const Option statements[] = {
    readNewtonShock,
    Number{"newton steps-per-euler =", &newton.perStep, 0, unlimited,
           "   (Newton steps-per-euler set at {}.)", "\n %% Newton steps-per-euler must > or = 0.",
           "E-Unexpected Newton steps-per-euler", "   (Using default Newton steps-per-euler of {}.)"},
    Number{"newton extra-steps-at-end =", &newton.extraAtEnd, -unlimited, unlimited,
           "   (Newton extra-steps-at-end set at {}.)", "", "",
           "   (Using default Newton extra-steps-at-end of {}.)"},
};

/// Other methods make no use of what these statements say.
void refuseNewtonStatements() {
  for (const std::string_view what : {"shock", "steps-per-euler", "extra-steps-at-end"}) {
    if (!cmgnck(Phrase::made(filled("newton {} =", what)))) continue;
    // This code is spelled "step-per-euler", unlike the statement, so the pattern used for the
    // other two words cannot produce it.
    refuse(what == "steps-per-euler" ? "E - wrong method for newton step-per-euler command"
                                     : filled("E - wrong method for newton {} command", what),
           "\n %% For Command file statement \"newton {} =...\"\n     method must be newton.", what);
  }
}

}  // namespace

void readNewtonOptions(bool isMethod) {
  if (isMethod && newton.corrections) {
    say("\n %% NWT = yes ; or NWT option can not be used with \"method = newton\" statement.");
    fail("E-NWT not needed with method=newton");
  }
  newton.on = isMethod || newton.corrections;
  if (!newton.on) return refuseNewtonStatements();
  if (options.automatic.on) {
    say("\n %% Automatic accuracy cannot be used with Newton's method.");
    fail("E-Aut acc and Newton incompatible");
  }
  // Reached with method=newton too, so options.method must already be Euler in that case as well.
  if (options.method != Method::Euler) {
    say("\n For Newton solution, you must select Newton's  method or Euler's method.");
    ovmanref::manreftt("ovd3.7.5");
    fail("E - Newton solution needs Euler method");
  }
  readOptions(statements);
  // The table sets no upper limit, so the larger of the two numbers is tested here.
  if (std::max(newton.perStep, newton.extraAtEnd) > mostSteps) {
    refuse("E-Too many Newton corrections", " %% At most 1000000 Newton corrections are allowed.");
  }
  // Negative extra steps take away from the usual ones after the last step: 3 per step with -3
  // extra leaves 0 and passes, while -4 gives -1 and is refused.
  if (newton.perStep + newton.extraAtEnd < 0) {
    refuse("E-Unexpected Newton extra-steps-at-end", "\n %% Newton steps after final step must be > or = 0.");
  }
}

void checkNewtonOptions() {
  if (!newton.on) return;
  const auto isNewtons = [](const std::string& name) { return sameName(name, "$del_Newton"); };
  if (std::ranges::none_of(rxinc1::vcnam, isNewtons)) {
    say("\n %% The Newton variable \"$del_Newton\" is not in the model\n"
        "   Did you use option NWT when you ran Kelmar?");
    ovmanref::manreftt("ovd3.7.5");
    (newton.corrections ? failForGood : fail)("E-Newton variable not found");  // no answer takes NWT back
  }
  say(" (Each euler step followed by {} newton corrections,\n"
      "  with {} extra newton corrections after the last step.)",
      newton.perStep, newton.extraAtEnd);
}
