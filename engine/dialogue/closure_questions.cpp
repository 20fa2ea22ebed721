// The closure by questions: taken from an earlier run or built up by answers, then changed by commands until
// it fits the equations. What comes of it is a few statements.

#include <algorithm>
#include <optional>
#include <string>

#include "closure/choice.h"
#include "closure/closure.h"
#include "closure/closure_files.h"
#include "closure/closure_from_solution.h"
#include "closure/environment_file.h"
#include "dialogue/command_help.h"
#include "dialogue/component_menu.h"
#include "dialogue/dialogue.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "support/answers.h"
#include "support/ask_file.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

// Leads the user to a closure and hands it on as statements. askClosure gets a first selection of
// exogenous components from beginClosure, lets judgeClosure ask what to do with it, and runs
// ClosureEditor on it as often as the user wants changes. Just the exogenous components are held;
// the endogenous ones are the rest of the same variables. An accepted closure goes to
// readStatements as text, either naming the file it came from or listing its components, and
// askToSave then offers to keep it.
constexpr Command commands[] = {
    {"sx", "sx  <list>        Set eXogenous   all components of all variables in the list.",
     "\nTo set ALL components of a variable exogenous.\n"
     "---------------------------------------------\n\n"
     "Command: sx <list>  (for 'Setting all eXogenous')\n\n"
     "  <list> Is the variables which are to have all\n"
     "         components set exogenous."},
    {"sn", "sn  <list>        Set eNdogenous  all components of all variables in the list.",
     "\nTo set ALL components of a variable endogenous.\n"
     "----------------------------------------------\n\n"
     "Command: sn <list>  (for 'Setting all eNdogenous')\n\n"
     "  <list> Is the variables which are to have all\n"
     "         components set endogenous."},
    {"sxs", "sxs <list>        Set eXogenous  Some components of the variables in the list.",
     "\nTo set SOME components of a variable exogenous.\n"
     "----------------------------------------------\n\n"
     "Command: sxs <list>  (for 'Setting eXogenous Some')\n\n"
     "  <list> Is the variables which are to have some\n"
     "         components set exogenous.\n\n  Prompted for: The number of components to be set.\n"
     "                The ACTUAL components."},
    {"sns", "sns <list>        Set eNdogenous Some components of the variables in the list.",
     "\nTo set SOME components of a variable endogenous.\n"
     "-----------------------------------------------\n\n"
     "Command: sns <list>  (for 'Setting eNdogenous Some')\n\n"
     "  <list> Is the variables which are to have some\n"
     "         components set endogenous.\n\n  Prompted for: The number of components to be set.\n"
     "                The ACTUAL components."},
    {"sw", "sw <v1> <v2>      SWap v1 and v2 (two variables).",
     "\nTo SWAP two variables.\n---------------------\n\nCommand: sw <v1> <v2>  (for 'SWap two variables')\n"
     "\n<v1> and <v2> are variables.\n\nRules for use:\n"
     "      - Variables v1 and v2 must have the same number of components.\n"
     "      - Both variables must either have all components being exogenous,\n"
     "        or all components being endogenous.\n"
     "      - If v1 has all components being exogenous, then v2 must have\n"
     "        all components being endogenous (and vice-versa)."},
    {"wx",
     "wx                Which components of all variables are eXogenous?\n"
     "wx <list>         Which components of the listed variables are eXogenous?",
     "\nTo see which components of variables are "
     "exogenous.\n--------------------------------------------------\n"
     "\nCommands: wx\n          wx <list>  (for 'Which variables are eXogenous')\n"
     "\n   <list> Is the variables which are to be viewed.\n"
     "   (Note if NO list is specified all variables are shown.)"},
    {"wn",
     "wn                Which components of all variables are eNdogenous?\n"
     "wn <list>         Which components of the listed variables are eNdogenous?",
     "\nTo see which components of variables are "
     "endogenous.\n---------------------------------------------------\n"
     "\nCommands: wn\n          wn <list>  (for 'Which variables are eNdogenous')\n"
     "\n   <list> Is the variables which are to be viewed.\n"
     "   (Note if NO list is specified all variables are shown.)"},
    {"save", "save              SAVE the current closure.",
     "\nTo save a closure.\n-----------------\nCommand: save  (for 'SAVE a closure')\n"
     "\nPrompted for:  The name of the file to be saved.\n\nRules for use:\n"
     "      - Must have the correct numbers of exogenous and\n        endogenous variables."},
    {"?", "?                 Help.\n?  <list>         Detailed help for the specified commands.", ""},
    {"f", "f                 Finish.",
     "\nTo finish modification.\n----------------------\n\nCommand: f    (for 'Finish')\n\nRules for use:\n"
     "      - Must have the correct numbers of exogenous and\n        endogenous variables."},
    {"a", "a                 Abort (Give up this attempt to specify closure).",
     "\nTo abort an attempt at specifying a closure.\n-------------------------------------------\n"
     "\nCommand: a    (for 'Abort')\n\n(Note that if you abort you will lose any changes you have\n"
     "made, and you will have to start again from Step 1.)"},
};

// True stands for exogenous wherever this file passes a flag called outside.
const char* statusName(bool outside) {
  return outside ? "exogenous" : "endogenous";
}

/// Changes a closure by typed commands.
class ClosureEditor {
 public:
  explicit ClosureEditor(Selection& exogenous) : exogenous_(exogenous) {}

  /// False when the user gives up.
  bool enmod();

 private:
  void set(std::string_view list, bool some, bool outside);
  void enswp(const std::string& list);
  void enwxn(const std::string& list, bool outside) const;
  void endec(int v, bool outside) const;
  void save() const;
  int variableIn(const std::string& name) const;

  // Belongs to the caller and is changed in place by each command. There is no copy to go back to,
  // so after an abort askClosure throws the selection away and begins anew.
  Selection& exogenous_;
};

/// In a batch run nobody can put a wrong command right.
void refuseCommand() {
  if (!settings.askAgain) fail("E - Error in non-recovery mode");
}

bool ClosureEditor::enmod() {
  Routine here{"ENMOD"};
  say("(Starting modifying your current closure.)");
  while (true) {
    // Worked out afresh before each command, since the one before may have changed the split. The
    // commands save and f depend on it.
    const bool valid = ensum(exogenous_);
    say("\n > Next command (or ? for help)\n");
    std::string line = ovincs();
    if (line.empty()) continue;
    // takeCommand cuts the command off, so from here on line holds just what was typed after it.
    const std::string_view command = takeCommand(commands, line);
    if (command.empty()) {
      say("\nThis is not one of the expected commands.");
      refuseCommand();
      say("(Enter '?' for a list of legal commands)");
    } else if (command == "?") {
      showCommandHelp(commands, line);
    } else if (command == "sw") {
      // This test must stand before the next one, which would take sw for a setting command. That
      // branch reads the letters of the name: sxs has three, so some components are asked for, and
      // its x makes them exogenous; sn has two and sets all components endogenous.
      enswp(line);
    } else if (command.front() == 's' && command != "save") {
      set(line, command.size() == 3, command[1] == 'x');
    } else if (command.front() == 'w') {
      enwxn(line, command == "wx");
    } else if (command == "save" && valid) {
      save();
    } else if (command == "save") {
      say("(Your current closure cannot be used,\n  and will NOT be saved to an Environment file.)");
      refuseCommand();
    } else if (command == "f" && valid) {
      say("(Finished specifying closure.)");
      return true;
    } else if (command == "f") {
      say("(Because your current closure is invalid,\n"
          " you must use the 'a' command to finish closure selection.)");
      refuseCommand();
    } else {
      // Of the commands in the table only a is left here.
      say("\nWARNING - If you abort you will have lost all the changes you made\n"
          "and will have to specify the closure from the start.");
      say("{}", settings.askAgain ? "Do you still wish to abort?  [Y/n]" : "(Aborting in non-recovery mode)");
      // A batch run gives up without asking. A user must type n to stay; a blank counts as yes.
      if (!settings.askAgain || ansck(" yn") != 'n') {
        say("(Giving up attempt to specify closure.)");
        return false;
      }
      say("\n(Continuing to modify your current closure.)");
    }
  }
}

void ClosureEditor::set(std::string_view list, bool some, bool outside) {
  // A copy that covers the same variables, with all components then chosen. So the user may name
  // any component of them, whatever its status is now; the closure itself is not touched by
  // setAll.
  Candidates all{exogenous_, {}};
  all.components.setAll();
  // chasl adds to a selection, so to make components endogenous it is given the endogenous ones,
  // and the result is turned round again. With components 1 and 2 of three exogenous, the others
  // are 3; adding 2 gives 2 and 3, and turned round just 1 stays exogenous.
  Selection chosen = outside ? exogenous_ : exogenous_.others();
  chasl(list, some, all, statusName(outside), chosen);
  exogenous_ = outside ? chosen : chosen.others();
}

/// The variable of this name that the closure covers; 0 when there is none, which the user is told.
int ClosureEditor::variableIn(const std::string& name) const {
  const int v = variableNamed(name);
  // A variable that exists but is not covered by the closure gets the same reply as an unknown
  // name.
  if (v > 0 && exogenous_.offers(v)) return v;
  say("\nThere is no variable called '{}'.", name);
  return 0;
}

// Makes all its checks before the first change, so a refused swap leaves the closure as it was.
// Names after the second are ignored.
void ClosureEditor::enswp(const std::string& list) {
  const std::vector<std::string> names = wordsOf(list);
  const auto refuse = [] { say("(No change made.)"); };
  if (names.size() < 2) {
    say("{}", names.empty() ? "No variables specified." : "Only one variable specified.");
    return refuse();
  }
  // Both names are looked up before either is judged, so the user hears of two wrong names at
  // once.
  const int first = variableIn(names[0]), second = variableIn(names[1]);
  if (first == 0 || second == 0) return refuse();
  // With equal sizes the number of exogenous components stays the same: if five become endogenous,
  // five others become exogenous.
  if (exogenous_.components(first) != exogenous_.components(second)) {
    say("\n'{}' does not have the same number of components as '{}'.", names[0], names[1]);
    return refuse();
  }
  for (const int v : {first, second}) {
    // A variable passes when it lies wholly on one side, with either all or none of its components
    // exogenous.
    if (exogenous_.hasAll(v) || exogenous_.count(v) == 0) continue;
    say("\nComponents of '{}' are a mixture of exogenous/endogenous.", rxinc1::vcnam(v));
    return refuse();
  }
  const bool outside = exogenous_.hasAll(first);
  // Also catches the same variable given twice, as its status equals itself. Past this point one
  // variable is wholly exogenous and the other wholly endogenous.
  if (outside == exogenous_.hasAll(second)) {
    say("\nBoth variables are all {}.", statusName(outside));
    return refuse();
  }
  for (const int v : {first, second}) {
    // Each variable is turned over from its own status, so one pass moves the two in opposite
    // directions.
    const bool now = !exogenous_.hasAll(v);
    exogenous_.setAll(v, now);
    say("\n All {} component(s) of variable '{}' set {}.", exogenous_.components(v), rxinc1::vcnam(v),
        statusName(now));
  }
}

void ClosureEditor::endec(int v, bool outside) const {
  const std::vector<int> chosen = exogenous_.chosen(v, outside);
  const std::size_t all = exogenous_.components(v);
  const std::string& name = rxinc1::vcnam(v);
  // None and all are told in a single sentence; a list of numbers follows just for a mixture.
  if (chosen.empty() || chosen.size() == all) {
    return say(" {} of the {} component(s) of '{}' are {}.", chosen.empty() ? "None" : "All", all, name,
               statusName(outside));
  }
  say("The following component(s) of '{}' are {}.", name, statusName(outside));
  sayComponents(chosen);
}

void ClosureEditor::enwxn(const std::string& list, bool outside) const {
  Routine here{"ENWXN"};
  const std::vector<std::string> names = wordsOf(list);
  if (names.empty()) {
    // No list means all variables that the closure covers. The loop below then has nothing to do.
    for (const int v : exogenous_.variables()) endec(v, outside);
  }
  for (const std::string& name : names) {
    if (const int v = variableIn(name)) {
      endec(v, outside);
    } else {
      // variableIn has already told the user about the name; here it remains to stop a batch run.
      refuseCommand();
    }
  }
}

void ClosureEditor::save() const {
  say("\nENVIRONMENT FILE TO BE SAVED\n----------------------------");
  // The file is written while its name is being tried, so a failure in writing counts against the
  // name. If entering the name fails, wren4 is not reached.
  const auto write = [this](const std::string& name) {
    return accepted([&] {
      enterNewEnvironment(name);
      wren4(name, exogenous_);
    });
  };
  const auto name = opsfl(write, ovsuf("env"));
  say("{}", name ? "(Environment saved.)" : "(Current closure NOT saved to an Environment file.)");
}

/// Ends the run, if the user means it: without a closure nothing can be solved.
void giveUp() {
  // Returns when the user answers n, so callers need a way to go on. In a batch run it ends at
  // once, without the question.
  if (settings.askAgain) say("\nAre you sure?   [Y/n]");
  if (!settings.askAgain || ansck(" yn") != 'n') failForGood("E-No closure has been specified");
}

/// A closure, and the statement that takes it from a file as it is.
struct Beginning {
  Selection exogenous;
  // When empty, askClosure writes the closure out component by component. It must be emptied once
  // the selection is changed, because the file then no longer describes it.
  std::string statement = {};
};

/// An LU file also holds what speeds up the first solution.
bool wantsPivots() {
  // With a transposed solution or a new LU file named, the question is left out and just the
  // closure is taken.
  if (setup::options.solving.transpose || !closure::newLuFile.empty()) return false;
  say("\n Do you want to use\n    both the closure AND LU decomposition on this file?  [B]\n"
      "               or just take the closure from this file?  [c]");
  return ansck(" bc") != 'c';
}

/// The closure of an earlier run; nothing when no file can be used.
std::optional<Beginning> closureOnFile() {
  say("\nIs the closure on an ENVIRONMENT file [e],\na SOLUTION file [s], or on a LU file [l]?");
  const char kind = ansck("esl");
  const std::string word = kind == 'e' ? "ENVIRONMENT" : kind == 's' ? "SOLUTION" : "LU";
  const std::string_view suffix = kind == 'e' ? ovsuf("env") : kind == 's' ? ovsuf("sln") : ovsuf("lu");
  // The 16 are the characters of " FILE TO BE USED", so the line is as long as the heading: 11 +
  // 16 = 27 dashes for ENVIRONMENT.
  say("\n{} FILE TO BE USED\n{}", word, std::string(word.size() + 16, '-'));
  Beginning beginning;
  const auto read = [&](const std::string& name) {
    // The closure is read as part of trying the name, so once opsfl returns one, the selection is
    // already filled. Environment and LU files go through the same reader.
    return accepted([&] { beginning.exogenous = kind == 's' ? closureOfSimulation(name) : rden4(name); });
  };
  const auto name = opsfl(read, suffix);
  if (!name) return {};
  // Asked after the file has been read, and just for an LU file. The reply changes the statement,
  // not the selection: "use LU file" in place of "take closure from LU file".
  const bool withPivots = kind == 'l' && wantsPivots();
  beginning.statement =
      (withPivots ? "use LU file " : "take closure from " + word + " file ") + quotedName(*name) + " ;";
  return beginning;
}

/// Asks how the closure begins; nothing when that failed or the user gives up.
std::optional<Beginning> beginClosure() {
  say("\nHow do you want to start specifying your closure ?");
  if (settings.fullPrompts) {
    say("    From an EXISTING closure (which you may modify if you wish)?   [e]\n"
        "    By responding to PROMPTS about the variables one at a time?    [p]\n"
        "    By setting all components of all variables EXOGENOUS?          [x]\n"
        "    By setting all components of all variables ENDOGENOUS?         [n]\n"
        "    GIVE UP trying to specify a closure                            [g]\n\n"
        "Please enter your choice now.   ");
  } else {
    say(" E(xisting) P(rompts) X(exogenous) N(endogenous) G(ive up)");
  }
  // A new selection has nothing chosen, which means that all components are endogenous. The answer
  // n can therefore return it unchanged.
  Beginning beginning{Selection(condensedVariables())};
  Candidates all{beginning.exogenous, {}};
  all.components.setAll();
  switch (ansck("epxng")) {
    case 'e':
      return closureOnFile();
    case 'p':
      // With s as the sole letter the menu skips its own question and goes through the variables
      // one by one. As n is not among the letters, at least one component has to be chosen.
      beginning.exogenous = chss(all, "exogenous", "s");
      return beginning;
    case 'x':
      beginning.exogenous = all.components;
      return beginning;
    case 'n':
      return beginning;
    default:
      // Comes back if the user thinks better of it; the empty result then makes askClosure put the
      // question again.
      giveUp();
      return {};
  }
}

/// What to do with a closure: u use it, m modify it, s start again, g give up.
char judgeClosure(bool valid) {
  // An invalid closure can't be used, so u is not among the answers and a blank means m. For a
  // valid one a blank means u. Callers may thus take u as a sign that the counts were right.
  if (!valid) {
    say("\nType a CARRIAGE RETURN (or [m]) if you wish\n"
        " to modify the current exogenous/endogenous split.\n"
        "(Alternatively, type [s] to start again\n                 or [g] "
        "to give up trying to specify a closure.)");
    const char answer = ansck(" msg");
    return answer == ' ' ? 'm' : answer;
  }
  if (settings.fullPrompts) {
    say("\nDo you wish to USE this closure?      [U]   (the default)\n"
        "                   or MODIFY it?      [m]\n(Alternatively, type [s] to start again\n"
        "                 or [g] to give up trying to specify a closure.)");
  } else {
    say("\n U(se) M(odify) S(tart again) G(ive up) ?");
  }
  const char answer = ansck(" musg");
  return answer == ' ' ? 'u' : answer;
}

void askNameToSave(const std::string& kind, std::string_view suffix) {
  const std::string question = "NAME OF " + kind + " FILE TO BE SAVED";
  say("\n  {}  \n  {}", question, std::string(question.size(), '-'));
  const auto canWrite = [](const std::string& file) {
    return accepted([&file] {
      // The result is dropped: the call is there to let a name that can't be quoted fail now,
      // while another can be given, and not when the statement is put together.
      quotedName(file);
      // Tries whether the file can be made. The object lives just to the end of this function; the
      // saving itself is left to the statement.
      const NewFile trial(file);
    });
  };
  const auto name = opsfl(canWrite, suffix);
  if (name) readStatements("save " + kind + " file " + quotedName(*name) + " ;");
}

void askToSave() {
  const auto saves = [](const Instruction& statement) { return statement.word(1) == "save"; };
  if (std::ranges::any_of(ovcm::statements, saves)) return;  // also one that has been taken
  // The statements of the closure have been read by now, so an LU file that was chosen a moment
  // ago in wantsPivots counts here as given.
  const bool offersLu = !isGiven("use LU file") && !setup::options.solving.transpose;
  if (!offersLu) {
    say("\n  Do you wish to save an Environment file  [e] or not [N]?");
  } else if (settings.fullPrompts) {
    say("\n  Do you wish to save an \n  LU file                     [l]\n\n"
        "  or an Environment file      [e]\n  or both of these            [b]\n\n"
        "  or neither of these?        [N] (the default)");
  } else {
    say("\n  Save E(nvironment file) L(U file) B(oth) N(one:default) ?");
  }
  // Without the LU offer, l and b are not among the accepted letters, so the second question below
  // can't come up. A blank saves nothing.
  const char answer = ansck(offersLu ? " lebn" : " en");
  if (answer == 'e' || answer == 'b') askNameToSave("ENVIRONMENT", ovsuf("env"));
  if (answer == 'l' || answer == 'b') askNameToSave("LU", ovsuf("lu"));
}

}  // namespace

void askClosure() {
  if (isClosureGiven()) return;
  say("\n CHOICE OF ECONOMIC ENVIRONMENT");
  if (rxcomp::numcp() > 0) {
    say("\n %% A Command file must be used when there are\n  Complementarity statements in the model.");
    failForGood("E-Command file must be used");
  }
  while (true) {
    std::optional<Beginning> closure = beginClosure();
    if (!closure) continue;
    // Starts as m just to enter the loop. The closure is judged before any change, and again after
    // each round of commands.
    char next = 'm';
    while (next == 'm') {
      next = judgeClosure(ensum(closure->exogenous));
      if (next != 'm') continue;
      // Dropped before the editor runs, whether or not a change is made, so an edited closure is
      // written out in full.
      closure->statement.clear();
      // An abort becomes s, which leaves the inner loop and starts again from beginClosure.
      if (!ClosureEditor(closure->exogenous).enmod()) next = 's';
    }
    // If the user takes giving up back, next is still g, so the line below starts the choice
    // again.
    if (next == 'g') giveUp();
    if (next != 'u') continue;
    const std::string items = asItems(closure->exogenous);
    if (!closure->statement.empty()) {
      readStatements(closure->statement);
    } else {
      // For components 1 to 3 of a variable x this gives "exogenous x 1-3 ;" and then "rest
      // endogenous ;". With nothing exogenous the first statement is left out and the second
      // covers all.
      readStatements((items.empty() ? "" : "exogenous" + items + " ;\n") + "rest endogenous ;");
    }
    return askToSave();
  }
}
