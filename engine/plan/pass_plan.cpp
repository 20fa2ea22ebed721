// The plan of a pass: what it must deliver is marked first; then the statements are gone through backwards,
// and each that makes a marked coefficient runs and marks what it uses itself.

#include "plan/pass_plan.h"

#include <algorithm>
#include <span>

#include "registry/assertions.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "setup/options.h"
#include "statements/pass.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/run_position.h"
#include "support/settings.h"

namespace {

using setup::options;

// Works out which statements run in the pass that kgpf1 describes and which coefficients they
// need. The constructor clears rxinc5::doig and rxinc1::cscalc, and the other steps only add to
// them. kgrftd keeps the order: markProducts sets the first marks, chooseStatements spreads them
// to what is used, and chooseEarlyUsers, run only while sets are being fixed, reads the finished
// marks. klcdpd stands apart from the plan and tells from the options and counts what the run can
// do.
class PassPlan {
 public:
  PassPlan()
      : pass_{.kind = kgpf1.kind, .first = kgpf1.isFirstPass()},
        forReports_(isForReports(pass_.kind)),
        all_(debugs("all coefficients") && pass_.kind != PassKind::Sets) {
    rxinc5::doig.assign(rxinc5::numig(), false);
    rxinc1::cscalc.assign(rxinc1::numcs(), false);
  }

  /// Works out only what sets are made from.
  bool fixesSets() const { return pass_.fixesSets(forReports_); }

  void markProducts();
  void chooseStatements();
  void chooseEarlyUsers();

 private:
  using List = std::span<const int>;

  static void mark(int coefficient) { rxinc1::cscalc(coefficient) = true; }
  static void mark(List coefficients) {
    for (const int c : coefficients) {
      // Entries of zero or below are no coefficient numbers and are skipped: a list of 12, -3, 0,
      // 7 marks 12 and 7.
      if (c > 0) mark(c);
    }
  }
  static bool isMarked(int coefficient) { return rxinc1::cscalc(coefficient); }
  // The test for c > 0 comes first because c is then used as an index.
  static bool isMapping(int c) { return c > 0 && rxinc1::csmpdm(c) > 0 && rxinc1::csmpcd(c) > 0; }

  bool mappingsRun() const { return pass_.takesMappings(forReports_); }

  bool runs(int statement, List list) const;
  bool readRuns(int c) const;
  bool formulaRuns(int c) const;
  bool outputRuns(int statement) const;
  static bool writesCoefficient(int statement);
  static void markUsed(int statement);

  template <class Action>
  void forEach(Action action) const;

  // Must stay declared before forReports_ and all_: members are initialized in the order of
  // declaration, and both are worked out from pass_.
  const Pass pass_;
  const bool forReports_, all_;
};

/// Goes through the statements that belong to this pass, the last one first.
template <class Action>
void PassPlan::forEach(Action action) const {
  // Going backwards lets one sweep suffice. If statement 9 uses coefficient 4 and statement 5
  // makes it, 9 marks 4 before 5 is asked; forwards, 5 would be passed over unmarked.
  for (int i = rxinc5::numig(); i >= 1; --i) {
    if (rxinc5::igpostsim(i) == forReports_) action(i, List(rxinc5::csrig(i)));
  }
}

void PassPlan::markProducts() {
  using namespace rxinc1;
  for (int c = 1; c <= numcs(); ++c) {
    const bool forReports = cspostsim(c);
    // On the first pass, coefficients outside the reports are wanted if they have a range to
    // check, or if the user asks for all, which covers numbers up to nucs.
    const bool wantedFirst = pass_.first && !forReports &&
                             ((options.initialOutOfRange != Severity::Ignore && csrange(c)) ||
                              (options.allCoefficients && c <= nucs));
    // Only mappings whose type has p as its second character are marked here, and only in a pass
    // of their own side, simulation or reports.
    const bool alwaysMapped =
        isMapping(c) && csmptp(c).substr(1, 1) == "p" && forReports == forReports_ && mappingsRun();
    const bool updatedMapping =
        pass_.kind == PassKind::UpdatedData && isMapping(c) && !forReports && c <= nucs;
    const bool updates = pass_.kind == PassKind::Simulation && options.simulation && csnud(c);
    if (wantedFirst || alwaysMapped || updatedMapping || updates) mark(c);
  }
  if (pass_.kind == PassKind::UpdatedData) {  // what the reports use, also of the equations' own coefficients
    for (int i = 1; i <= rxinc5::numig(); ++i) {
      if (rxinc5::igpostsim(i)) markUsed(i);
    }
  }
  // What follows marks what the equations need, so it applies only to simulation passes with
  // equations switched on.
  if (pass_.kind != PassKind::Simulation || !options.equations) return;
  for (int v = 1; v <= numvc(); ++v) {
    if (pass_.first && options.levelsResults && vclev(v) > 0) mark(vclev(v));
    if (smnd(v)) mark(List(csmvc(v)));
  }
}

bool PassPlan::readRuns(int c) const {
  // For a mapping this alone decides, even if it is marked. A mapping formula differs: when
  // mappings do not run it can still run through its mark.
  if (isMapping(c)) return mappingsRun();
  return all_ || (c > 0 && isMarked(c)) || pass_.kind == PassKind::UpdatedData ||
         pass_.kind == PassKind::Reports;
}

bool PassPlan::formulaRuns(int c) const {
  if (c == rxinc5::chooses) return fixesSets();
  // Assertions are left out while sets are being fixed, because chooseEarlyUsers then decides on
  // them one by one. chooses and asserts are both handled before the check that c is a real
  // coefficient number.
  if (c == rxinc5::asserts) return !fixesSets() && !kgpf1.repeated && kgbas1::doasch != Severity::Ignore;
  require(c > 0, "E-Unexpected CSNO here");
  if (isMapping(c) && mappingsRun()) return true;
  return all_ || isMarked(c) || pass_.kind == PassKind::Reports ||
         (pass_.kind == PassKind::UpdatedData && c <= rxinc1::nucs);
}

/// Displays and writes happen on the first pass, and on others if the user wants that.
bool PassPlan::outputRuns(int statement) const {
  const bool isDisplay = rxinc5::igtp(statement) == StatementKind::Display;
  if (!(isDisplay ? options.displays : options.writes)) return false;
  if (pass_.kind == PassKind::Reports) return true;
  // Simulation passes write once at most per step: a repeated pass gives nothing, and passes after
  // the first need outputsAtAllSteps.
  return pass_.kind == PassKind::Simulation && !kgpf1.repeated && (pass_.first || options.outputsAtAllSteps);
}

bool PassPlan::writesCoefficient(int statement) {
  return rxinc5::igtp(statement) == StatementKind::Write &&
         rxinc5::wrvltp(rxinc5::igtbn(statement)) == Written::Coefficient;
}

/// Marks the coefficients of a statement. A write can be of a set or a variable instead.
void PassPlan::markUsed(int statement) {
  // The list includes the coefficient that the statement itself makes, so marking it also lets
  // earlier formulas for the same coefficient run.
  if (rxinc5::igtp(statement) != StatementKind::Write || writesCoefficient(statement))
    mark(List(rxinc5::csrig(statement)));
}

bool PassPlan::runs(int statement, List list) const {
  const StatementKind kind = rxinc5::igtp(statement);
  // The lines below read list[0], so an empty list has to be turned away first.
  if (list.empty()) return false;
  if (kind == StatementKind::Read) return readRuns(list[0]);
  if (kind == StatementKind::Formula) return formulaRuns(list[0]);
  return (kind == StatementKind::Display || kind == StatementKind::Write) && outputRuns(statement);
}

void PassPlan::chooseStatements() {
  forEach([this](int i, List list) {
    const StatementKind kind = rxinc5::igtp(i);
    // Sets and defaults of divisions always run; they only tell what they use.
    if (kind == StatementKind::ZeroDivide || (kind == StatementKind::Set && fixesSets())) mark(list);
    if (!runs(i, list)) return;
    rxinc5::doig(i) = true;
    // Marks come after the decision and so affect only statements still to be visited, which stand
    // earlier in the model.
    markUsed(i);
  });
}

/// While sets are being fixed, assertions and writes run as far as their coefficients are worked out anyway.
void PassPlan::chooseEarlyUsers() {
  // Sets doig but adds no marks, so nothing extra is worked out for the sake of an assertion or a
  // write, and the order of the visits does not matter here.
  forEach([this](int i, List list) {
    if (writesCoefficient(i)) {
      if (options.writes && isMarked(list[0])) rxinc5::doig(i) = true;
      return;
    }
    const bool isChecked = rxinc5::isAssertion(i) && kgbas1::doasch != Severity::Ignore;
    const auto isKnown = [this](int c) {  // all but the reports' own is known after the simulation
      return (c > 0 && isMarked(c)) || (forReports_ && (c < 0 || !rxinc1::cspostsim(c)));
    };
    // The first entry identifies the statement as an assertion and is not something it uses, so it
    // is skipped. With entries asserts, 3, 8, both 3 and 8 must be known; with no entries after
    // the first, the test holds at once. The list must have at least one entry.
    if (isChecked && std::ranges::all_of(list.subspan(1), isKnown)) rxinc5::doig(i) = true;
  });
}

}  // namespace

void kgrftd() {
  Routine here{"KGRFTD"};
  PassPlan plan;
  plan.markProducts();
  plan.chooseStatements();
  if (plan.fixesSets()) plan.chooseEarlyUsers();
  if (!debugs("chosen statements")) return;
  std::string letters;
  for (const bool runs : rxinc5::doig) letters += letterOf(runs);
  say("DOIG values at end of KGRFTD:\n{}", letters);
}

void klcdpd(bool hasClosure) {
  Routine here{"KLCDPD"};
  struct Capability {
    int count;
    std::string_view does, what;
  };
  // A kind that is switched off counts as 0, so the loop below neither tells it nor takes it as
  // something to do.
  const int displays = options.displays ? rxinc5::numds() : 0, writes = options.writes ? rxinc5::numwr() : 0,
            transfers = options.writes ? rxinc5::numtr() : 0;
  const int assertions = kgbas1::doasch == Severity::Ignore ? 0 : rxinc5::numas();
  bool any = options.equations && rxinc1::numceq() > 0;
  if (any) {
    say("     o can create the Equations file{}",
        rxinc1::numceq() == rxinc1::numeq() ? "" : " (for the condensed system)");
  }
  for (const auto& [count, does, what] : {Capability{displays, "produce", "DISPLAYs"},
                                          {writes, "carry out", "WRITEs"},
                                          {assertions, "check", "ASSERTIONs"},
                                          {transfers, "carry out", "TRANSFERs"}}) {
    if (count > 0) say("     o can {} {} {}", does, count, what);
    any = any || count > 0;
  }
  // Returns before the test for nothing to do, so a run that can do multi-step simulations is
  // never stopped here.
  if (rxinc1::pgdsim() && options.simulation && options.equations)
    return say("     o can carry out multi-step simulations");
  if (any) return;
  say("     o can carry out no actions (as yet)");
  // A closure to check is reason enough to go on, though the user has already been told that there
  // are no actions.
  if (hasClosure) return;
  say("\n %% Stopping because are no actions to carry out.");
  fail("E-No actions to carry out");
}
