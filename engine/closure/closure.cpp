// The closure from the Command file: its statements exogenous, endogenous, swap and rest, alone or upon the
// closure of an earlier run.

#include "closure/closure.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <string>

#include "closure/choice.h"
#include "closure/closure_files.h"
#include "closure/closure_from_solution.h"
#include "closure/closure_report.h"
#include "closure/complementarity_closure.h"
#include "closure/component_values.h"
#include "closure/environment_file.h"
#include "closure/information_file.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// Statements that build up a closure, and those that can change a complete one.
const std::initializer_list<Phrase> closureKeywords{"exogenous", "endogenous", "swap", "rest"},
    changingKeywords{"exogenous", "endogenous", "swap"};

/// Of a component while statements build up the closure.
enum class ClosureStatus { Undecided, Exogenous, Endogenous };
using enum ClosureStatus;

// Undecided would read as "endogenous" here, so checkSide() deals with undecided components before
// it asks for a name.
const char* statusName(ClosureStatus status) {
  return status == Exogenous ? "exogenous" : "endogenous";
}

/// The closure while statements build it up: a component may still have no status.
class ClosureBuilder {
 public:
  /// modifies: the closure is complete, and statements change it.
  explicit ClosureBuilder(bool modifies) : modifies_(modifies) {
    // A new closure starts with a fresh selection for both sides. A closure to be modified is
    // already in closure::exogenous, put there by takeOldClosure(), and everything that it doesn't
    // hold is endogenous, so no component is undecided then.
    if (!modifies) exogenous_ = Selection(condensedVariables());
    endogenous_ = modifies ? exogenous_.others() : exogenous_;
    if (!modifies) kgcpbc(exogenous_, endogenous_);
  }

  // Only "swap" and "rest" are told apart here. Whatever else arrives is taken for "exogenous" or
  // "endogenous", which holds because enini() collects statements by these keywords alone.
  void carryOut(const Instruction& given) {
    const Instruction statement = takeUpList(given);
    const std::string& keyword = statement.word(1);
    if (keyword == "swap") {
      encksw(statement);
    } else if (keyword == "rest") {
      giveRest(statement.word(2) == "exogenous");
    } else {
      giveStatus(statement, keyword == "exogenous");
    }
  }
  void finish() const;

 private:
  void giveStatus(const Instruction& statement, bool outside);
  void giveRest(bool outside);
  void encksw(const Instruction& statement);
  void checkSide(const Choice& side, const char* name, ClosureStatus expected) const;
  // The exogenous selection is asked first, so the answer is right only while no component is in
  // both selections.
  ClosureStatus statusOf(int v, int c) const {
    return exogenous_.has(v, c) ? Exogenous : endogenous_.has(v, c) ? Endogenous : Undecided;
  }
  // Writes both selections together, which keeps them disjoint. Undecided would clear the
  // component in both.
  void setStatus(int v, int c, ClosureStatus status) {
    exogenous_.set(v, c, status == Exogenous);
    endogenous_.set(v, c, status == Endogenous);
  }

  // A reference to the closure of the whole run: each statement changes that at once, and there is
  // no result to hand over at the end. The endogenous side lives only as long as the builder.
  Selection& exogenous_ = closure::exogenous;
  Selection endogenous_;
  bool modifies_;
};

// Goes through the items of the statement up to the semicolon. Each is added to the selection of
// the wanted status and then taken out of the opposite one.
void ClosureBuilder::giveStatus(const Instruction& statement, bool outside) {
  Selection &to = outside ? exogenous_ : endogenous_, &from = outside ? endogenous_ : exogenous_;
  const char* const what = outside ? "exogenous" : "endogenous";
  for (std::size_t word = 2; statement.word(word) != ";";) {
    Choice choice;
    // A "=" right after the name means that the components are picked by their values. When none
    // qualifies, the user is told and the item is passed over; without moving on to choice.next
    // the loop would read the same item again.
    if (statement.word(word + 1) == "=") {
      choice = choiceByValues(statement, word);
      if (choice.components.empty()) {
        say("\n (No components of '{}' set {}.)", rxinc1::vcnam(choice.variable), what);
        word = choice.next;
        continue;
      }
    } else {
      choice = readChoice(statement, word);
    }
    word = choice.next;
    // While a closure is built up, "exogenous x 1-3" followed by "exogenous x 3-5" is refused,
    // since component 3 is already there. When a complete closure is modified, giving a component
    // the status that it has does no harm.
    if (cai1v2(choice, what, to).already > 0 && !modifies_) {
      refuse("E-NOTNEW > 0 after CHAI1V called.",
             "\n %% Some components of '{}' have been specified more than once.",
             rxinc1::vcnam(choice.variable));
    }
    // Takes whatever the receiving selection now holds of this variable out of the other one.
    // Without this, a component just made endogenous could stay in both selections, and statusOf()
    // would still call it exogenous.
    for (int c = 1; c <= to.components(choice.variable); ++c) {
      if (to.has(choice.variable, c)) from.set(choice.variable, c, false);
    }
  }
}

// Touches undecided components only, so what earlier statements gave stays. The place of the
// statement matters: after "rest endogenous", naming x as exogenous moves it over, but naming it
// as endogenous is refused as a repetition.
void ClosureBuilder::giveRest(bool outside) {
  for (const int v : exogenous_.variables()) {
    for (int c = 1; c <= exogenous_.components(v); ++c) {
      if (statusOf(v, c) == Undecided) setStatus(v, c, outside ? Exogenous : Endogenous);
    }
  }
}

/// One side of a swap, with the numbers of all its components.
Choice swapSide(const Instruction& statement, std::size_t word, const Selection& closure) {
  // A number out of range doesn't end the run here but is kept in the choice, so that encksw() can
  // name both variables in its message.
  Choice side = readAnyChoice(statement, word);
  if (!closure.offers(side.variable)) {
    cmsep();
    say("\n There is no variable called '{}'.", rxinc1::vcnam(side.variable));
    tellFate(side.variable);
    fail("E-Swap failed");
  }
  // A variable named without a list gets its numbers 1 to n written out. From here on encksw() and
  // checkSide() can treat both forms of a side alike and compare their lengths.
  if (!side.all) return side;
  for (int c = 1; c <= closure.components(side.variable); ++c) side.components.push_back(c);
  return side;
}

/// Both sides of a swap must be as long, and each of one status throughout; they then change places.
void ClosureBuilder::encksw(const Instruction& statement) {
  Routine here{"ENCKSW"};
  const Choice left = swapSide(statement, 2, exogenous_);
  expectWord(statement, left.next, "=");
  const Choice right = swapSide(statement, left.next + 1, exogenous_);
  expectWord(statement, right.next, ";");
  const std::string &leftName = rxinc1::vcnam(left.variable), &rightName = rxinc1::vcnam(right.variable);
  // Waits until both sides and the punctuation have been read. If both have a number out of range,
  // the left one is reported.
  for (const Choice* side : {&left, &right}) {
    if (!side->outOfRange) continue;
    reach(side->outOfRange->word, side->outOfRange->letter);
    refuse(
        "E-Swap failed",
        "\n Swap of components of variables '{}'\n and '{}' failed because:\n Component {} is not in range of "
        "valid components for {}.",
        leftName, rightName, side->outOfRange->number, rxinc1::vcnam(side->variable));
  }
  // Only the lengths are compared; components aren't paired with each other. With "x 1-3 = y 4-6"
  // three components leave the exogenous side and three join it, so their number stays what it
  // was.
  const std::size_t size = left.components.size();
  if (size != right.components.size()) {
    reach(right.word);
    refuse("E-Swap failed",
           "\n Number of components to be swapped between '{}'\n"
           "  and '{}' not compatible.\n This is because the number of swap components ({}) on the left hand "
           "side\n is not equal to the number ({}) on the right hand side.",
           leftName, rightName, size, right.components.size());
  }
  // The first component on the left sets the status for the whole left side, and the right side
  // needs the opposite. Empty sides have no first component; either status will do then, as the
  // loops below have nothing to go through.
  const ClosureStatus leftStatus = size == 0 ? Exogenous : statusOf(left.variable, left.components.front());
  const ClosureStatus rightStatus = leftStatus == Exogenous ? Endogenous : Exogenous;
  // Both sides are checked before anything changes. The left comes first because the message about
  // the right side takes it for granted that all on the left are of one status.
  checkSide(left, "LHS", leftStatus);
  checkSide(right, "RHS", rightStatus);
  for (const int c : left.components) setStatus(left.variable, c, rightStatus);
  for (const int c : right.components) setStatus(right.variable, c, leftStatus);
  say(" (Swapped {} component(s) of '{}' and '{}'.)", size, leftName, rightName);
}

/// Fails unless all components of one side of a swap have the status that they need.
void ClosureBuilder::checkSide(const Choice& side, const char* name, ClosureStatus expected) const {
  const int v = side.variable;
  reach(side.word);
  const auto shown = [v](int c) {
    return filled("{} [this is component number {}]", kgcvac(VariableNo{v}, c), c);
  };
  constexpr std::string_view code = "E-Swap failed";
  for (const int c : side.components) {
    const ClosureStatus found = statusOf(v, c);
    // The expected status is itself Undecided if the first component on the left has none. Without
    // the second test, a left side that is undecided throughout would pass.
    if (found == expected && found != Undecided) continue;
    if (found == Undecided) {
      cmsep();
      say("\n {} on the {} of the swap\n  statement has not been specified as exogenous or endogenous.\n  "
          "[Remember that the order of exog/endog/swap statements is important.]",
          shown(c), name);
      ovmanref::manreftt("ovd3.5.2.4");
      fail(code);
    }
    // The view makes this a comparison of text, not of addresses. The first component can't fail
    // here, because its own status is the expected one, so the message always sets it against a
    // later one.
    if (std::string_view(name) == "LHS") {
      refuse(code,
             "\n {} and\n  {} on the LHS side of the swap\n  statement are of different exogenous/endogenous "
             "types.\n   [First is {} while the second is {}.]",
             shown(side.components.front()), shown(c), statusName(expected), statusName(found));
    }
    // What remains is a component on the right that has a status other than the expected one. With
    // Undecided ruled out, that is the status of the left side, so naming the one found names
    // both.
    refuse(
        code,
        "\n {} on the RHS side of the\n  swap statement is of the SAME exogenous/endogenous type as all\n  "
        "components on the LHS of the swap statement, namely {}.\n  [Those on RHS should be of opposite "
        "type from those on LHS.]",
        shown(c), statusName(found));
  }
}

// Only the exogenous selection outlives the builder, and everything outside it counts as
// endogenous. A forgotten component must therefore be caught here, while it can still be told from
// one made endogenous.
void ClosureBuilder::finish() const {
  bool complete = true;
  for (const int v : exogenous_.variables()) {
    // The selections are disjoint, so the difference is the number of undecided components: of 10
    // with 4 exogenous and 3 endogenous, 3 are unspecified.
    const int outside = exogenous_.count(v), inside = endogenous_.count(v), total = exogenous_.components(v);
    if (outside + inside == total) continue;
    // The heading is printed once, before the first variable with a gap. The loop then runs on, so
    // that the user sees all such variables before the run fails.
    if (complete) {
      say("\n %% Some components of the following variables have\n"
          "  not been specified exogenous or endogenous:");
      say("   Variable              Exog        Endog    Unspecified  Total");
    }
    complete = false;
    std::string line = "    " + padded(rxinc1::vcnam(v), 12);
    for (const int count : {outside, inside, total - outside - inside, total}) {
      const std::string text = std::to_string(count);
      // Sets the number to the right in 12 places: "250" gets 9 blanks. The minimum keeps the
      // unsigned difference from wrapping round when the text is longer.
      line += std::string(12 - std::min<std::size_t>(12, text.size()), ' ') + text;
    }
    say("{}", line);
  }
  if (!complete) {
    say("\n ? Maybe put \"rest endogenous ;\" in Command file?\n");
    fail("E-not all variables specified exogenous or endogenous");
  }
  say("(Finished specifying closure.)");
}

}  // namespace

bool ensum(const Selection& exogenous) {
  int all = 0;
  for (const int v : exogenous.variables()) all += exogenous.components(v);
  // With 100 components and 60 equations, 40 must be exogenous; if 45 are, the user is asked for 5
  // more endogenous. This is a matter of counting only and doesn't show that the equations can be
  // solved.
  const int outside = exogenous.total(), required = all - rxinc1::totrow;
  if (outside == required) {
    say("\n [ Current closure is valid, namely,\n   there are {} exogenous and {} endogenous.]", outside,
        all - outside);
    return true;
  }
  say("\n [ Closure is not yet valid.\n   Current closure : {} exog, {} endog.\n   You require     : {} "
      "exog, {} endog.  ]",
      outside, all - outside, required, rxinc1::totrow);
  if (outside < required) {
    say("   (You require {} more exogenous.)", required - outside);
  } else {
    say("   (You require {} more endogenous.)", outside - required);
  }
  return false;
}

namespace {

/// A statement that names the closure of an earlier run.
struct OldClosureForm {
  Phrase phrase;
  // Words count from 1. In "take closure from environment file f" the kind is word 4 and the name
  // word 6; in "use environment file f" they are words 2 and 4.
  std::size_t kind, file;   ///< words of the statement: environment, solution or lu, and the name
  bool modifies = false;    ///< further statements change the closure
  bool withPivots = false;  ///< the pivots on an LU file serve too
};
constexpr OldClosureForm oldClosureForms[] = {{"use lu file", 2, 4, false, true},
                                              {"use environment file", 2, 4},
                                              {"take closure from", 4, 6},
                                              {"modify closure from", 4, 6, true}};

/// Refuses statements that can't stand beside one that has been taken.
void checkAlone(const OldClosureForm& form) {
  // takeOldClosure() has already taken one statement with this phrase, so any that turns up now is
  // a second one.
  if (cmgnck(form.phrase)) {
    refuse("E-Repeated command not allowed here",
           "%% Found more than one command beginning with \n '{}'\n This should not happen.", form.phrase);
  }
  const auto* const other = std::ranges::find_if(oldClosureForms, isGiven, &OldClosureForm::phrase);
  if (other != std::end(oldClosureForms)) {
    refuse("E-Error in command file input",
           " %% Error in command file syntax \n '{}' cannot be used with '{}'.\n"
           " A closure can be taken from one file only.",
           form.phrase, other->phrase);
  }
  // Statements that change single components go with "modify closure from" only. The other forms
  // take the old closure as it is.
  if (form.modifies || !(isGiven("exogenous") || isGiven("endogenous") || isGiven("swap"))) return;
  refuse("E-Error in command file input",
         " %% Error in command file syntax \n '{}' cannot be used with statements: \n"
         "  'exogenous...' 'endogenous...' 'swap...'\n To modify a existing closure, the statement is :\n"
         "  'modify closure from .....'",
         form.phrase);
}

Selection closureOf(const OldClosureForm& form, const Instruction& statement) {
  const std::string& kind = statement.word(form.kind);
  if (sameName(kind, "solution")) {
    say("\nSOLUTION FILE TO BE USED\n------------------------");
    return closureOfSimulation(withSuffix(fileNameAt(statement, form.file, ovsuf("sln")), ovsuf("sln")));
  }
  // Any kind other than a solution or an LU file is read as an Environment file. The numbers 18
  // and 27 are the lengths of the two headings, for the line beneath them.
  const bool isLu = sameName(kind, "lu");
  const std::string_view suffix = isLu ? ovsuf("lu") : ovsuf("env");
  say("\n{} FILE TO BE USED\n{}", isLu ? "LU" : "ENVIRONMENT", std::string(isLu ? 18 : 27, '-'));
  const std::string name = withSuffix(fileNameAt(statement, form.file, suffix), suffix);
  // Only "use lu file" remembers the file for its pivots. The other forms can name an LU file too,
  // but take just the closure from it.
  if (form.withPivots) {
    closure::oldLuFile = name;
  } else if (isLu) {
    say("\n (Will calculate LU decomposition of LHS matrix from scratch - not reading\n"
        "  it from the old LU file accessed.)");
  }
  return rden4(name);
}

/// Begins with the closure of an earlier run if the Command file names one; answers by which statement.
const OldClosureForm* takeOldClosure() {
  for (const OldClosureForm& form : oldClosureForms) {
    const Instruction* const statement = cmgnck(form.phrase);
    if (!statement) continue;
    // The pivots can't serve when the transpose is decomposed. Taking only the closure from the
    // same file stays possible with the other forms.
    if (form.withPivots && setup::options.solving.transpose) {
      refuse("E-Cannot use LU file", "\n Cannot use LU file here. Can only take closure from it.");
    }
    checkAlone(form);
    // Must be set before enini() makes a builder, which derives the endogenous side from it.
    closure::exogenous = closureOf(form, *statement);
    return &form;
  }
  return nullptr;
}

/// What is left can be given one status only.
void checkOneRest(const std::vector<const Instruction*>& statements) {
  const auto isRest = [](const Instruction* statement) { return statement->word(1) == "rest"; };
  if (std::ranges::count_if(statements, isRest) < 2) return;
  // Searches from the end, so that the last "rest" is the one taken up for the message.
  takeUp(**std::find_if(statements.rbegin(), statements.rend(), isRest));
  refuse("E-Repeated command not allowed here",
         "%% Found more than one command beginning with \n 'rest'\n This should not happen.");
}

/// Explains a closure that the system can't be solved with, and fails.
[[noreturn]] void refuseClosure() {
  enecl(closure::exogenous);
  say("\n End of Closure on Command file.\n\n %% E-Environment not ok for using.\n");
  ensum(closure::exogenous);
  // With 50 columns and 60 equations the number shown is -10, which no choice of exogenous
  // variables can meet, so the user is pointed to the model instead.
  if (rxinc1::totcol <= rxinc1::totrow) {
    say("NEQUAT={}, NCOL={}", rxinc1::totrow, rxinc1::totcol);
    say("\n %% Serious problem. You do not have more equations\n   than variables so do not have a valid "
        "model.\n [That is why required number of exog is shown as {}.]",
        rxinc1::totcol - rxinc1::totrow);
  }
  fail("E - Error in batch mode");
}

}  // namespace

void enini() {
  Routine here{"ENINI"};
  const OldClosureForm* const old = takeOldClosure();
  // An old closure that no statement modifies is complete and skips the builder, but it still has
  // to pass the count below.
  if (!old || old->modifies) {
    ClosureBuilder builder(old != nullptr);
    const std::vector<const Instruction*> statements = takeAll(old ? changingKeywords : closureKeywords);
    checkOneRest(statements);
    // The order is that of the Command file: a swap needs components that already have a status,
    // and "rest" takes what is left at that point.
    for (const Instruction* statement : statements) builder.carryOut(*statement);
    builder.finish();
  }
  if (!ensum(closure::exogenous)) refuseClosure();
  say("\n(Completed specifying a closure.)");
}

bool isClosureGiven() {
  return std::ranges::any_of(oldClosureForms, isGiven, &OldClosureForm::phrase) ||
         std::ranges::any_of(closureKeywords, isGiven);
}

bool hasClosure() {
  return setup::options.simulation || isClosureGiven() || !closure::newEnvironment.empty();
}

bool kgclos() {
  // The SVI and Environment files are looked for both as statements and as names already stored,
  // so the answer holds before and after nameClosureFiles().
  return isClosureGiven() || isGiven("SVI file") || isGiven("save environment") || isGiven("save LU") ||
         !closure::setsAndVariables.empty() || !closure::newEnvironment.empty();
}

void kgen() {
  Routine here{"KGEN"};
  nameClosureFiles();
  // Comes before the test for a closure, because a description of what can be chosen is possible
  // without one. No selection is passed, as none has been made yet.
  if (!closure::setsAndVariables.empty()) kgwcli(closure::setsAndVariables, nullptr);
  if (!hasClosure()) return;
  say("\n CHOICE OF ECONOMIC ENVIRONMENT");
  enini();
  // Reached only with a valid closure, since enini() doesn't return from one that it refuses.
  if (!closure::newEnvironment.empty()) wren4(closure::newEnvironment, closure::exogenous);
  if (!closure::information.empty()) kgwcli(closure::information, &closure::exogenous);
}
