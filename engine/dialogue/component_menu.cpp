// The menu by which components are chosen, and the small command language behind its letter L.

#include "dialogue/component_menu.h"

#include <algorithm>

#include "closure/choice.h"
#include "dialogue/basic_options.h"
#include "dialogue/command_help.h"
#include "dialogue/whole_number.h"
#include "registry/rxinc1.h"
#include "support/answers.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

// Lets the user choose components of variables, by a menu of letters, by questions about each
// variable or by typed commands, and turns a selection into the text of a statement. chss runs a
// ComponentMenu, whose rounds each start from an empty selection and end when a permitted number
// has been chosen. The ways of choosing meet in chooseItem, and chgcn serves both the questions
// and the commands where component numbers have to be asked for. chasl can also be called from
// outside, to add a list of items to an existing selection.
void add(Selection& to, const Selection& more) {
  more.forEach([&to](int v, int c) { to.set(v, c); });
}

/// Lists the chosen components variable by variable.
void tell(const Selection& selection, std::string_view heading) {
  say("\n  TOTAL NUMBER OF {} IS {}.\n    THEY ARE AS FOLLOWS:\n", heading, selection.total());
  for (const int v : selection.variables()) {
    const int chosen = selection.count(v);
    if (chosen == 0) continue;
    if (selection.hasAll(v)) {
      say(" All {} components of '{}'", chosen, rxinc1::vcnam(v));
    } else {
      say(" Just {} of the {} components of '{}'\n -- namely components:", chosen, selection.components(v),
          rxinc1::vcnam(v));
      sayComponents(selection.chosen(v));
    }
  }
}

/// Adds the components that a single item names.
void chooseBy(const Instruction& item, std::string_view purpose, const Candidates& candidates,
              Selection& chosen) {
  std::size_t word = 1;
  // The work is done on a copy, so that a failure in the item, or something left over behind it,
  // leaves the caller's selection unchanged.
  Selection all = chosen;
  chooseItem(item, word, purpose, candidates, all);
  expectWord(item, word, ";");
  chosen = all;
}

/// Asks for as many component numbers of a variable as the user wants to choose.
void chgcn(int v, const Candidates& candidates, std::string_view purpose, Selection& chosen) {
  Routine here{"CHGCN"};
  const std::string& name = rxinc1::vcnam(v);
  say("\n Type in the NUMBER of components of '{}' you wish to set {}.", name, purpose);
  // At least one and at most as many as can be chosen of this variable, which may be fewer than it
  // has.
  const int wanted = ovbet(1, candidates.components.count(v));
  say("\n Type in the {} ACTUAL COMPONENT(S) of '{}' you wish to set {}.", wanted, name, purpose);
  // The text begins with the name and grows by each line typed, and is read again from the start
  // each time. With three wanted, "1 4" gives two and asks on; a following "6" makes it three and
  // the item is chosen, while "6 7" would make four and fail.
  for (std::string text = name;;) {
    text += ' ' + ovincs();
    if (text.ends_with('-')) continue;  // a range ends in the next line
    const Instruction item = typedList(text);
    const Choice choice = readChoice(item, 1);
    expectWord(item, choice.next, ";");
    const int found = static_cast<int>(choice.components.size());
    if (found == wanted) return chooseBy(item, purpose, candidates, chosen);
    if (found < wanted && text.find_first_of(";\"") == text.npos) continue;  // no number counts behind those
    say(" Expecting {} component numbers but found {}.", wanted, found);
    // Nothing has been added to chosen at this point, so callers can simply ask for the variable
    // again.
    fail("E- can not find components.");
  }
}

// One run of the menu. It refers to the candidates, purpose and letters of its caller without
// copying them, so these must last as long as the object does.
class ComponentMenu {
 public:
  ComponentMenu(const Candidates& candidates, std::string_view purpose, std::string_view letters)
      : candidates_(candidates), purpose_(purpose), letters_(letters) {}

  Selection choose();

 private:
  char askForWay() const;
  bool carryOut(char way);
  void chfew(bool several);
  void chsome();
  void chooseSome(int v);
  void avlc(int v) const;
  bool chssl();

  std::string_view kind() const { return candidates_.what; }
  // The letters given by the caller decide which ways exist; n among them also permits an empty
  // choice.
  bool offers(char way) const { return letters_.find(way) != std::string_view::npos; }
  const Selection& offered() const { return candidates_.components; }

  const Candidates& candidates_;
  std::string_view purpose_, letters_;
  // Emptied at the start of each round in choose, so nothing of a failed try is carried over.
  Selection chosen_;
};

// The first {} of text is filled with the kind of the candidates and the second with the purpose.
// The brief form is strung together on one line.
struct Way {
  char letter;
  std::string_view text, brief;
};
constexpr Way ways[] = {
    {'a', "  a     ALL components of ALL {} \n         variables to be {}.", "A(ll) "},
    {'m', "  m     All {} MACRO\n           variables to be {}.", "M(acros) "},
    {'n', "  n     NO {}\n         variables to be {}.", "N(one) "},
    {'1', "  1     All components of ONE {} \n         variable to be {}.", "1(one) "},
    {'f', "  f     All components of a FEW {} \n         variables to be {}.", "F(ew) "},
    {'s', "  s     SOME components of SOME {} \n         variables to be {}.", "S(ome) "},
    {'w', "  w     WHICH are the {} variables.", "W(hich) "},
};

char ComponentMenu::askForWay() const {
  // A single way leaves nothing to ask, so the caller gets straight to it.
  if (letters_.size() == 1) return letters_.front();
  say(" Make ONE of the following choices:");
  std::string brief = offers('L') ? "  L(ists - the default) " : "  ";
  if (offers('L') && settings.fullPrompts)
    say("  L     LISTS of variables, all or some of whose\n         components are to be {}.", purpose_);
  for (const char letter : letters_) {
    const auto way = std::ranges::find(ways, letter, &Way::letter);
    // L has no entry in the table, as it is described above, ahead of the others.
    if (way == std::end(ways)) continue;
    brief += way->brief;
    if (settings.fullPrompts) messages::write(way->text, {std::string(kind()), std::string(purpose_)});
  }
  if (!settings.fullPrompts) {
    say("{}", brief);
  } else {
    say(" Enter your choice now.{}", offers('L') ? " ('L' is the default.)" : "");
  }
  // A blank is accepted just when L is offered, and then stands for it. With the letters "an", for
  // example, the user has to type one of the two.
  const char answer = ansck(offers('L') ? std::string(letters_) + ' ' : std::string(letters_));
  return answer == ' ' ? 'L' : answer;
}

Selection ComponentMenu::choose() {
  if (offered().total() == 0) {
    say("\n No components are {}.\n Hence none can be chosen to be {}.", kind(), purpose_);
    // Asking again could not help here, so the run ends even when a user is there.
    failForGood("E-Nothing to choose from");
  }
  while (true) {
    say("\n   CHOICE OF WHICH {} VARIABLES YOU WANT\n                TO BE {}.", kind(), purpose_);
    chosen_ = Selection(offered().variables());
    const char way = askForWay();
    if (way == 'w') {
      tell(offered(), filled("{} VARIABLES", kind()));
      say("\n You will now be asked again to choose the\n      {} variables.", purpose_);
      continue;
    }
    bool made = false;
    // There are two ways to fail: an error inside the chosen way, or a false from carryOut because
    // no macro was found or the user quit. Both lead to a new round, or to the end of a batch run.
    if (!accepted([&] { made = carryOut(way); }) || !made) {
      say("\n Please make your choice again.");
      refuseInBatch();
      continue;
    }
    const int total = chosen_.total();
    say("\n  Total number (of components) chosen to\n   be {} is {}.", purpose_, total);
    // An empty choice counts when the menu had n on it, whichever way was taken. The selection is
    // moved out, so choose is meant to be called once for each menu.
    if (total > 0 || offers('n')) return std::move(chosen_);
    say("This is not a valid choice since there must be at least one.\n   Please choose again. ");
    refuseInBatch();
  }
}

/// False when the user wants to begin again.
bool ComponentMenu::carryOut(char way) {
  // For n there is nothing to do, since chosen_ is already empty.
  if (way == 'a') chosen_ = offered();
  if (way == 'm') {
    for (const int v : offered().variables()) {
      // A macro is here a variable with exactly one component, and that component must be among
      // the candidates.
      if (offered().components(v) == 1 && offered().has(v, 1)) chosen_.set(v, 1);
    }
    if (chosen_.total() == 0) say("\n  None of the {} variables are macros.", kind());
    return chosen_.total() > 0;
  }
  if (way == '1' || way == 'f') chfew(way == 'f');
  if (way == 's') chsome();
  // Just L can still give false here, when chssl was quit.
  return way != 'L' || chssl();
}

/// Variables by their names, one a line.
void ComponentMenu::chfew(bool several) {
  Routine here{"CHFEW"};
  int number = 1;
  if (several) {
    const auto has = [this](int v) { return offered().count(v) > 0; };
    say("\n  Type in the NUMBER of {} vector variables you\n   wish to be {}.", kind(), purpose_);
    // Counts variables with at least one component to choose, so the user can't be held to more
    // names than there are.
    number = ovbet(1, static_cast<int>(std::ranges::count_if(offered().variables(), has)));
  }
  if (number > 1) {
    say("\n  Type in the {} NAMES of the vectors you want\n   to be {}    (one per line).", number, purpose_);
  }
  for (int i = 1; i <= number; ++i) {
    say(" Enter the NAME of the{} vector to be {}.",
        number == 1   ? ""
        : i == 1      ? " first"
        : i == number ? " last"
                      : " next",
        purpose_);
    const std::string name = ovincs();
    // Each name is first read into a selection of its own, so that it can be compared with what is
    // chosen before being added.
    Selection named(offered().variables());
    chooseBy(typedList(name), purpose_, candidates_, named);
    bool repeated = false;
    // A single shared component is enough to make it a repetition. The failure then ends the whole
    // round, and names entered before it have to be typed again.
    named.forEach([&](int v, int c) { repeated = repeated || chosen_.has(v, c); });
    if (repeated) {
      say("\n   This is a repetition since vector '{}' has\n    already been chosen to be {}.", name,
          purpose_);
      fail("E - Error in non-recovery mode");
    }
    add(chosen_, named);
  }
}

/// Shows which components of a variable can be chosen.
void ComponentMenu::avlc(int v) const {
  const std::string& name = rxinc1::vcnam(v);
  const int all = offered().components(v);
  // Three cases: part of the components on offer, which are listed; all of them with no word for
  // their kind, as when the closure is built up by questions; and all of them with such a word.
  if (!offered().hasAll(v)) {
    say("\n Just {} of the {} components of '{}' are\n   {}. These are components numbered:",
        offered().count(v), all, name, kind());
    sayComponents(offered().chosen(v));
  } else if (trimmed(kind()).empty()) {
    say("\n Variable '{}' has {} components.", name, all);
  } else {
    say("\n All {} components of variable '{}' are\n     {}.", all, name, kind());
  }
  say("\n Now enter a response  (a/s/n)  for variable '{}'.", name);
}

void ComponentMenu::chooseSome(int v) {
  char answer = ansck("asnw");
  // Asking which components there are can be repeated; the answers a, s and n end the loop, and n
  // adds nothing.
  while (answer == 'w') {
    avlc(v);
    answer = ansck("asnw");
  }
  if (answer == 's') chgcn(v, candidates_, purpose_, chosen_);
  // The name alone, without numbers, is an item that stands for all components on offer.
  if (answer == 'a') chooseBy(typedList(rxinc1::vcnam(v)), purpose_, candidates_, chosen_);
}

/// Goes through the variables one at a time.
void ComponentMenu::chsome() {
  Routine here{"CHSOME"};
  say("\n What follows is a list of all the {} variables.", kind());
  if (settings.fullPrompts) {
    say("\n In each case type:     a, s or n     and RETURN\n"
        " depending on whether you wish  ALL, SOME or NONE  of the\n"
        " {} components of this variable to\n  be {}.",
        kind(), purpose_);
    say(" (Alternatively, type:   w   and RETURN  to find out  which are the \n"
        "  {} components of this variable.)\n",
        kind());
  } else {
    say("   In each case enter A(ll)/S(ome)/N(one)/W(hich) to say which \n     are to be {}.\n", purpose_);
  }
  for (const int v : offered().variables()) {
    if (offered().count(v) == 0) continue;
    say("{}", rxinc1::vcnam(v));
    // A mistake costs just the answers for this variable. What was chosen for earlier ones stays,
    // because chgcn and chooseBy add nothing until an item has been read to its end.
    while (!accepted([&] { chooseSome(v); })) {
      say(" Please enter the information for variable '{}' again.\n"
          " Begin by entering again the response (a/s/n/w) for this variable.",
          rxinc1::vcnam(v));
    }
  }
}

constexpr Command commands[] = {
    {"a", "a <list>         All  {} components of\n                 the variables in the list.",
     "\n TO CHOOSE ALL {} COMPONENTS OF A VARIABLE\n\n"
     " Command:  a <list>     (for 'choosing ALL components')\n\n"
     "  <list>  is the variables which are to have all components selected."},
    {"s", "s <list>         Some {} components of\n                 the variables in the list.",
     "\n TO CHOOSE SOME {} COMPONENTS OF A VARIABLE\n\n"
     " Command:  s <list>     (for 'choosing SOME components')\n\n"
     "  <list>  is the variables which are to have some components selected."},
    {"m", "m                Choose all {} MACRO variables.",
     "\n TO CHOOSE ALL {} MACRO VARIABLES\n\n Command:  m   (for 'MACRO')\n"
     "\n [Here, MACRO just means variables with exactly 1 component.]"},
    {"w", "w                Which are the {} variables?",
     "\n TO BE REMINDED OF WHICH COMPONENTS OF\n THE VARIABLES ARE {}\n\n Command:  w     (for 'WHICH')"},
    {"c", "c                Which are the {} variables (so far)?",
     "\n TO BE REMINDED OF WHICH COMPONENTS OF THE VARIABLES\n HAVE ALREADY BEEN CHOSEN AS {}\n"
     "\n Command:  c     (for 'CHOSEN?')",
     true},
    {"f", "f                Finish.",
     "\n TO FINISH SELECTING A SET OF VARIABLES\n\n Command:  f     (for 'FINISH')"},
    {"q", "q                Quit. (Give up this attempt\n                 to choose a set of variables.)",
     "\n TO QUIT THIS ATTEMPT AT CHOOSING A SET OF VARIABLES\n\n Command  q     (for 'QUIT')\n"
     "\n (Note that if you quit you will lose any changes you have made,\n"
     " and will be able to start choosing a set of variables again.)"},
    {"?", "?                Help.\n? <list>         Detailed help for the specified commands.", ""},
};

/// Typed commands. False when the user gives up.
bool ComponentMenu::chssl() {
  Routine here{"CHSSL"};
  while (true) {
    say("\n > Next command (or ? for help)");
    std::string line = ovincs();
    if (line.empty()) continue;
    // An unknown command gives an empty name and so falls to the last branch. So does one that
    // takes no list but has something behind it, such as "f x".
    const std::string_view command = takeCommand(commands, line);
    if (command == "?") {
      showCommandHelp(commands, line, kind(), purpose_);
    } else if (command == "a" || command == "s") {
      chasl(line, command == "s", candidates_, purpose_, chosen_);
    } else if (command == "m" && line.empty()) {
      // Goes through chasl like a typed list, so macros are added to what has been chosen so far.
      chasl("%macro", false, candidates_, purpose_, chosen_);
    } else if (command == "w" && line.empty()) {
      tell(offered(), filled("{} VARIABLES", kind()));
    } else if (command == "c" && line.empty()) {
      tell(chosen_, filled("{} VARIABLES (SO FAR)", purpose_));
    } else if (command == "f" && line.empty()) {
      return true;
    } else if (command == "q" && line.empty()) {
      if (settings.askAgain) say("\n Are you sure [y/n] ?   ");
      // Here quitting needs a clear y, and n goes on with the selection as it is. A batch run is
      // not asked.
      if (!settings.askAgain || ansck("yn") == 'y') return false;
    } else {
      say("\n This is not one of the expected commands.");
      if (!settings.askAgain) fail("E - Error in non-recovery mode");
      say(" Do you want a list of the legal commands?   [Y/n]");
      if (ansck(" yn") != 'n') showCommandHelp(commands, "", kind(), purpose_);
    }
  }
}

}  // namespace

Selection chss(const Candidates& candidates, std::string_view purpose, std::string_view letters) {
  Routine here{"CHSS"};
  return ComponentMenu(candidates, purpose, letters).choose();
}

void chasl(std::string_view text, bool some, const Candidates& candidates, std::string_view purpose,
           Selection& chosen) {
  Routine here{"CHASL"};
  const Instruction list = typedList(text);
  // A typed list ends in ";", so finding it as the first word means that nothing was typed. The
  // loop below then does not run.
  if (list.word(1) == ";") {
    say("\n No variables specified. (No change made.)");
    refuseInBatch();
  }
  for (std::size_t word = 1; list.word(word) != ";";) {
    const std::string& item = list.word(word);
    // Moves past the item as it is read. After a failure it may stand anywhere within the item and
    // is not used.
    std::size_t next = word;
    int asked = 0;  // the variable whose components the user is asked for
    const bool good = accepted([&] {
      const Choice choice = some ? readChoice(list, word) : Choice();
      // Numbers are asked for when the item is a variable with something to choose. Anything else
      // is left to chooseItem, which takes the item as a whole or fails with its own message.
      const bool canAsk = some && candidates.components.offers(choice.variable) &&
                          candidates.components.count(choice.variable) > 0;
      if (!canAsk) return chooseItem(list, next, purpose, candidates, chosen);
      asked = choice.variable;
      chgcn(asked, candidates, purpose, chosen);
      next = choice.next;
    });
    if (!good && asked > 0) say(" No change made to the variable '{}'.)", rxinc1::vcnam(asked));
    // After a failed item with a bracket there is no telling where the next one begins, so the
    // rest is dropped. Otherwise the list goes on with the next word: in "x y" a failure at x
    // still lets y be chosen.
    if (!good && item.find('(') != std::string::npos) {
      say("\n Ignoring the rest of this input line.");
      break;
    }
    word = good ? next : word + 1;
  }
}

std::string asItems(const Selection& selection) {
  std::string items;
  for (const int v : selection.variables()) {
    if (selection.count(v) == 0) continue;
    items += ' ' + rxinc1::vcnam(v);
    // A variable that is chosen as a whole is written as its bare name. Otherwise runs become
    // ranges: components 1, 2, 3, 5, 7 and 8 of a larger x give " x 1-3 5 7-8".
    for (int c = 1; c <= selection.components(v) && !selection.hasAll(v); ++c) {
      if (!selection.has(v, c)) continue;
      // The inner loop leaves c on the last component of the run, so the outer one goes on behind
      // it.
      const int first = c;
      while (c < selection.components(v) && selection.has(v, c + 1)) ++c;
      items += ' ' + std::to_string(first);
      if (c > first) items += '-' + std::to_string(c);
    }
  }
  return items;
}
