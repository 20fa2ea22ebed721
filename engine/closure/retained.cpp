// Lists of components in statements of the Command file: variables with or without components, sets of
// arguments in brackets, and the commands %all, %none, %macro and %scalar.

#include "closure/retained.h"

#include "closure/arguments.h"
#include "closure/choice.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

// Turns lists of components in statements into a Selection. Both forms of cmchss() and
// chooseItem() build a ComponentChooser, which goes through the list item by item; the reader of
// each item answers which word comes next. Names and brackets go through choose(), which works on
// the Selection held in the chooser, whereas %all and %none replace that Selection, so the order
// of items matters. Both forms of cmchss() then check which word ended the list, and the Selection
// is moved out at the end.
constexpr std::size_t longestDescription = 77;

// The chooser keeps a view of the purpose and a reference to the candidates, so both must outlive
// it. It starts with nothing chosen, over the same variables as the candidates.
class ComponentChooser {
 public:
  /// mayRepeat: components may be chosen again.
  ComponentChooser(std::string_view what, const Candidates& candidates, bool mayRepeat = false)
      : what_(what),
        candidates_(candidates),
        chosen_(candidates.components.variables()),
        mayRepeat_(mayRepeat) {}

  /// Takes in a list that begins at a word and answers which word ends it: ";", or "=" before a description.
  std::size_t read(const Instruction& statement, std::size_t word) {
    while (statement.word(word) != ";" && statement.word(word) != "=") word = readItem(statement, word);
    return word;
  }
  /// Takes in one item of a list, and answers which word follows it.
  std::size_t readItem(const Instruction& statement, std::size_t word) {
    reach(word);
    const char first = statement.word(word).front();
    return first == '%'   ? carryOut(statement, word)
           : first == '(' ? chooseBySets(statement, word)
                          : chooseByName(statement, word);
  }

  Selection& chosen() { return chosen_; }

 private:
  std::size_t carryOut(const Instruction& statement, std::size_t word) {
    const std::string& command = statement.word(word);
    if (sameName(command, "%all")) {
      // This replaces what earlier items chose. A name behind %all then meets components that are
      // already chosen, which chooseByName() refuses unless mayRepeat_ is set.
      chosen_ = candidates_.components;
    } else if (sameName(command, "%none")) {
      chosen_ = Selection(candidates_.components.variables());
    } else if (sameName(command, "%macro") || sameName(command, "%scalar")) {
      // An empty list of sets matches the variables without arguments, which is what both commands
      // choose.
      if (!chooseWhere(word, {})) {
        refuse("E-No macros chosen", "\n There are no macro variables available for selection.");
      }
    } else {
      refuse("E-Unknown % command", "\n Unknown % command '{}',.", command);
    }
    return word + 1;
  }

  /// (COM,IND): all variables with just these arguments.
  std::size_t chooseBySets(const Instruction& statement, std::size_t word) {
    const NamedArguments arguments = cmgas(statement, word, false);
    std::vector<int> sets;
    std::string text;
    for (const NamedArguments::Argument& argument : arguments.list) {
      sets.push_back(argument.set);
      // For COM and IND the text becomes "(COM,IND"; the closing bracket stands in the message
      // below.
      text += (text.empty() ? '(' : ',') + shownArgument(argument);
    }
    if (chooseWhere(word, sets)) return arguments.next;
    reach(word);
    refuse("E-None chosen from set specification",
           "\n There are no variables of the form\n '{})'\n available for selection.", text);
  }

  bool chooseWhere(std::size_t word, const std::vector<int>& sets) {
    bool any = false;
    for (const int v : chosen_.variables()) {
      // The sets must agree in number and in order, so (COM,IND) doesn't match a variable over
      // (IND,COM). A variable without a candidate component is passed over and can't turn the
      // answer to true.
      if (setsOf(VariableNo{v}) != sets || candidates_.components.count(v) == 0) continue;
      Choice choice;
      choice.variable = v;
      choice.word = word;
      // What choose() answers is not looked at, so components chosen before are no reason to
      // refuse here, unlike in chooseByName().
      choose(choice);
      any = true;
    }
    return any;
  }

  std::size_t chooseByName(const Instruction& statement, std::size_t word) {
    const Choice choice = readChoice(statement, word);
    if (choose(choice).already == 0) return choice.next;
    const std::string& name = rxinc1::vcnam(choice.variable);
    if (!mayRepeat_) {
      refuse("E-NOTNEW > 0 after CHAI1V called.",
             "\n Some components of '{}' have been specified more than once.", name);
    }
    if (choice.byArguments) say("\n Some components of '{}' have been specified more than once.", name);
    return choice.next;
  }

  Change choose(const Choice& choice) {
    return cai1v2(choice, what_, chosen_, &candidates_.components, candidates_.what);
  }

  std::string_view what_;
  const Candidates& candidates_;
  Selection chosen_;
  bool mayRepeat_;
};

void tellTotal(std::string_view what, const Selection& chosen) {
  say("\n  Total number (of components) chosen to\n   be {} is {}.\n", what, chosen.total());
}

}  // namespace

Selection cmchss(Phrase purpose, const Candidates& candidates, const Selection& otherwise) {
  Routine here{"CMCHSS"};
  const auto statements = takeAll({purpose});
  ComponentChooser chooser(purpose, candidates);
  // The given components stand in only when there is no statement at all. A statement that says
  // %none leaves the Selection empty.
  if (statements.empty()) chooser.chosen() = otherwise;
  // All statements share one chooser, so a component named in two of them counts as repeated, just
  // as within one list.
  for (const Instruction* statement : statements) {
    const Instruction list = takeUpList(*statement);
    // Words count from 1, so after a purpose of two words the list begins at word 3. read() also
    // stops at "=", hence the check that ";" ended it.
    expectWord(list, chooser.read(list, wordsOf(purpose).size() + 1), ";");
  }
  tellTotal(purpose, chooser.chosen());
  return std::move(chooser.chosen());
}

void chooseItem(const Instruction& list, std::size_t& word, std::string_view purpose,
                const Candidates& candidates, Selection& chosen) {
  // The chooser works on a copy; the caller's word and Selection change only after readItem() has
  // come back.
  ComponentChooser chooser(purpose, candidates, true);
  chooser.chosen() = chosen;
  word = chooser.readItem(list, word);
  chosen = std::move(chooser.chosen());
}

DescribedChoice cmchss(const Instruction& statement, const Candidates& candidates) {
  Routine here{"CMCHSS"};
  constexpr std::string_view what = "summed over";
  ComponentChooser chooser(what, candidates);
  const Instruction subtotal = takeUpList(statement);
  // Word 1 is the keyword of the statement, so the list begins at word 2.
  const std::size_t end = chooser.read(subtotal, 2);
  expectWord(subtotal, end, "=");
  std::string description = subtotal.textFrom(end + 1);
  // A description of 77 characters still passes, and one of 78 is refused. The reach() points the
  // message at the first word behind the "=".
  if (description.size() > longestDescription) {
    reach(end + 1);
    refuse("E-Subtotal too long",
           "\n Subtotal description is too long.\n  (Subtotal descriptions cannot exceed {} characters.)",
           longestDescription);
  }
  say(" (Subtotal description is\b '{}'.)", description);
  tellTotal(what, chooser.chosen());
  // chosen() answers a reference, so without the move the Selection would be copied.
  return {std::move(chooser.chosen()), std::move(description)};
}
