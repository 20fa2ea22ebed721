// Items that name components of a variable, by numbers or by the sets and elements of its arguments.

#include "closure/choice.h"

#include <algorithm>
#include <optional>

#include "closure/arguments.h"
#include "registry/components.h"
#include "registry/elements.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

/// The numbers of a list such as "1-3 , 7 9". They may come spread over several words.
class NumberList {
 public:
  // Gathers words made up of digits, hyphens and commas only, and leaves choice.next at the first
  // other word. The blank after each piece keeps numbers of neighbouring words apart.
  NumberList(const Instruction& statement, std::size_t word, Choice& choice) : choice_(choice), word_(word) {
    choice.all = false;
    for (choice.next = word; choice.next <= statement.words.size(); ++choice.next) {
      const std::string& piece = statement.word(choice.next);
      if (piece.find_first_not_of("0123456789-,") != std::string::npos) break;
      text_ += piece + ' ';
    }
  }

  void read() {
    // One place more than there are components, because these count from 1.
    std::vector<bool> found(rxinc1::ncp(choice_.variable) + 1);
    while (skipBlanks()) {
      const int first = number(), last = take('-') ? number() : first;
      // Has to come before the loop, which would otherwise index found beyond its end. The caller
      // decides what to do about the number.
      if (choice_.outOfRange) return;
      if (last < first) {
        refuseNumber(" Input of the form M - N is only accepted if M is less than or equal to N.");
      }
      for (int n = first; n <= last; ++n) {
        if (found[n]) refuseNumber(filled(" Number {} is duplicated.", n));
        found[n] = true;
        choice_.components.push_back(n);
      }
      // The comma is optional: "1-3 , 7 9" gives 1, 2, 3, 7, 9.
      take(',');
    }
  }

 private:
  bool skipBlanks() {
    at_ = std::min(text_.find_first_not_of(' ', at_), text_.size());
    return at_ < text_.size();
  }
  // Skips blanks first, so that "1 - 3" spread over three words reads like "1-3".
  bool take(char wanted) {
    if (!skipBlanks() || text_[at_] != wanted) return false;
    ++at_;
    return true;
  }
  int number() {
    // Remembers where the number starts, for messages. At the end of the text it is the last
    // letter instead, so that there is still a place to point to.
    number_ = skipBlanks() ? at_ : text_.size() - 1;
    if (!skipBlanks() || !isDigit(text_[at_])) refuseNumber(" Expecting an integer.");
    at_ = std::min(text_.find_first_not_of("0123456789", at_), text_.size());
    const std::string digits = text_.substr(number_, at_ - number_);
    // Digits that can't be converted count as 0 and so are out of range as well. Only the first
    // such number is kept.
    const int value = ovctip(digits).value_or(0);
    if (!choice_.outOfRange && (value < 1 || value > rxinc1::ncp(choice_.variable))) {
      choice_.outOfRange = {digits, word_, number_};
    }
    return value;
  }
  /// Shows the number that was read last.
  [[noreturn]] void refuseNumber(const std::string& why) {
    reach(word_, number_);
    refuse("E- can not find components.", "{}", why);
  }

  Choice& choice_;
  std::size_t word_, at_ = 0, number_ = 0;
  std::string text_;
};

/// Positions in the wanted set that an argument stands for; nothing when it isn't in it.
std::optional<std::vector<int>> positionsOf(const NamedArguments::Argument& argument, int wanted) {
  // An element gives one position, a subset those of all its elements. An empty result is a
  // mistake of the user, which clcmpa reports.
  if (argument.set == 0) {
    const int position = rxinc5::elementPosition(wanted, argument.element);
    if (position > 0) return std::vector<int>{position};
  } else if (klsmis(argument.set, wanted, Relations::WithoutReports)) {
    return positionsIn(argument.set, wanted);
  }
  return std::nullopt;
}

/// The components that the arguments pick, the first argument running fastest.
std::vector<int> clcmpa(const std::vector<NamedArguments::Argument>& arguments, int variable) {
  Routine here{"CLCMPA"};
  const std::vector<int>& sets = rxinc1::vcstn(variable);
  if (arguments.size() != sets.size()) {
    refuse("E-Unexpected input in non-recovery mode",
           "\n Expected {} arguments for variable '{}',\n but found {}.\n"
           " [An argument is one element or a set of them.]",
           sets.size(), rxinc1::vcnam(variable), arguments.size());
  }
  // Starts from component 1 and adds an offset for every argument. With sets of 3 and 2 elements,
  // the second element of the first and the whole second set: {1} becomes {2}, the stride 3, and
  // then {2, 5}. A variable without arguments keeps {1}.
  std::vector<int> components{1};
  int stride = 1;
  for (std::size_t k = 0; k < sets.size(); ++k) {
    const NamedArguments::Argument& argument = arguments[k];
    const int set = sets[k];
    const auto positions = positionsOf(argument, set);
    if (!positions) {
      cmsep();
      say("\n Argument number {} of variable '{}' is '{}'.\n  This is not {} of the required set '{}'.",
          k + 1, rxinc1::vcnam(variable), shownArgument(argument),
          argument.set == 0 ? "an element" : "a subset", rxinc5::stnm(set));
      if (argument.set == 0) sayElements(set);
      fail("E-Unexpected input in non-recovery mode");
    }
    std::vector<int> next;
    // Positions are the outer loop, so that components already found repeat in each step and the
    // first argument stays the fastest.
    for (const int position : *positions) {
      for (const int component : components) next.push_back(component + stride * (position - 1));
    }
    components = std::move(next);
    // Uses the size of the whole set of the variable, not of the chosen subset, since components
    // are numbered over the whole set.
    stride *= rxinc5::ssz(set);
  }
  return components;
}

int existingVariable(std::string_view name) {
  const int variable = variableNamed(name);
  if (variable > 0) return variable;
  refuse("E-Unknown variable", " '{}' is not one of the variables (linear or levels).", name);
}

Choice choiceByArguments(const Instruction& statement, std::size_t word) {
  const std::string& text = statement.word(word);
  const std::size_t open = text.find('(');
  // The word begins with the bracket, so a blank parted it from the name.
  if (open == 0) {
    refuse(
        "E-No variable name before '('",
        "\n Variable name expected immediately before '('.\n  (Check that you have not unintentionally left "
        "a \n   space between a variable name and its arguments\n   in the Command file.)");
  }
  const NamedArguments arguments = cmgas(statement, word);
  reach(word);
  Choice choice;
  choice.variable = existingVariable(std::string_view(text).substr(0, open));
  choice.all = false;
  choice.byArguments = true;
  choice.components = clcmpa(arguments.list, choice.variable);
  // Elements are left out, so sets can be shorter than the list of arguments.
  for (const auto& argument : arguments.list) {
    if (argument.set > 0) choice.sets.push_back(argument.set);
  }
  choice.word = word;
  choice.next = arguments.next;
  return choice;
}

/// What became of a variable that the system doesn't have.
const char* fateOf(int variable) {
  switch (rxinc1::vcstat(variable)) {
    case Status::System:
      return "";
    case Status::Omitted:
      return "omitted";
    case Status::Backsolved:
    case Status::Substituted:
      return "substituted out";
  }
  return "";
}

}  // namespace

// Linear names are all tried before any levels name, so that they win when both match. A levels
// name counts only if the two point at each other: vclev leads from v to it and csdif back to v.
// The result is 0 when nothing matches.
int variableNamed(std::string_view name) {
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (sameName(rxinc1::vcnam(v), name)) return v;
  }
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    const int levels = rxinc1::vclev(v);
    if (levels > 0 && rxinc1::csdif(levels) == v && sameName(rxinc1::csnam(levels), name)) return v;
  }
  return 0;
}

// Reads a name with arguments, a name with numbers, or a name alone. A number out of range isn't
// refused here but noted in outOfRange, which the caller has to examine; readChoice does so.
Choice readAnyChoice(const Instruction& statement, std::size_t word) {
  reach(word);
  if (statement.word(word).find('(') != std::string::npos) return choiceByArguments(statement, word);
  Choice choice;
  choice.variable = existingVariable(statement.word(word));
  choice.word = word;
  choice.next = word + 1;
  // Only a digit starts a list; any other word is left for the caller at choice.next.
  if (isDigit(statement.word(word + 1).front())) NumberList(statement, word + 1, choice).read();
  return choice;
}

Choice readChoice(const Instruction& statement, std::size_t word) {
  Choice choice = readAnyChoice(statement, word);
  if (!choice.outOfRange) return choice;
  reach(choice.outOfRange->word, choice.outOfRange->letter);
  refuse("E-Unexpected input in non-recovery mode",
         "\n Component number {} chosen is out of range.\n Variable '{}' only has {} components.",
         choice.outOfRange->number, rxinc1::vcnam(choice.variable), rxinc1::ncp(choice.variable));
}

void tellFate(int variable) {
  const std::string_view fate = fateOf(variable);
  if (!fate.empty()) say("  [It was {}, so that it can't be exogenous.]", fate);
  if (rxinc1::vcstat(variable) == Status::Backsolved)
    say("  [To set it from outside write its Backsolve in the model as an Equation.]");
}

// Expects ascending numbers without duplicates. Three or more in a row are shown as a range, two
// as a pair: 1, 2, 3, 5, 7, 8 becomes "1 - 3, 5, 7, 8". A run that would take the line beyond 76
// letters starts a new one.
void sayComponents(const std::vector<int>& components) {
  std::string line;
  for (std::size_t i = 0; i < components.size(); ++i) {
    std::size_t last = i;
    while (last + 1 < components.size() && components[last + 1] == components[last] + 1) ++last;
    std::string run = std::to_string(components[i]);
    if (last > i) run += (last > i + 1 ? " - " : ", ") + std::to_string(components[last]);
    if (last + 1 < components.size()) run += ", ";
    if (line.size() + run.size() > 76) {
      say("  {}", line);
      line.clear();
    }
    line += run;
    // Continues after the run; the loop adds the 1.
    i = last;
  }
  if (!line.empty()) say("  {}", line);
}

namespace {

void tellChosen(const std::string& name, std::vector<int> chosen, int all, std::string_view what) {
  // Compares counts only, and comes first, so a variable without components is reported as chosen
  // completely.
  if (static_cast<int>(chosen.size()) == all) {
    say(" (All components of '{}' chosen to be\b {}.)", name, what);
  } else if (chosen.empty()) {
    say(" (Zero components of '{}' have been chosen to be\b {}.)", name, what);
  } else {
    say(" (The following components of '{}' have been chosen to be\b {} :", name, what);
    std::ranges::sort(chosen);
    sayComponents(chosen);
  }
}

}  // namespace

// Marks the chosen components in the selection, provided that they belong to among, if it is
// given. All checks come before the first change, so a refused choice leaves the selection as it
// was.
Change cai1v2(const Choice& choice, std::string_view what, Selection& selection, const Selection* among,
              std::string_view amongWhat) {
  Routine here{"CAI1V2"};
  const int v = choice.variable;
  const std::string& name = rxinc1::vcnam(v);
  reach(choice.word);
  // Ends in fail, so nothing after a call to it runs.
  const auto leaveUnchanged = [&] {
    say(" (No change made to components of '{}'.)", name);
    fail("E-Unexpected input in non-recovery mode");
  };
  if (!selection.offers(v)) {
    cmsep();
    say(" '{}' is not one of the variables.", name);
    tellFate(v);
    leaveUnchanged();
  }
  const bool isSubtotal = what == "summed over";  // which may name variables without shocks
  const bool needsSome = choice.all ? selection.components(v) > 0 && !isSubtotal : !choice.components.empty();
  const auto refuseWithWayOut = [&] {
    if (amongWhat == "exogenous" && !isSubtotal && !ovcm::isBeingMade)
      say(" [A \"swap\" can make it exogenous in place of another variable.]");
    leaveUnchanged();
  };
  // One message for the whole variable, in place of a complaint about its first component further
  // down.
  if (among && among->count(v) == 0 && needsSome) {
    cmsep();
    say("\n No components of '{}' are {}.\n Hence none can be chosen to be {}.", name, amongWhat, what);
    refuseWithWayOut();
  }

  std::vector<int> chosen = choice.components;
  // A choice of all means those that among has: if it holds 2 and 4 of 5 components, these two are
  // chosen without complaint. Components named one by one must all belong to it, which the next
  // loop checks.
  if (choice.all) {
    for (int c = 1; c <= selection.components(v); ++c) {
      if (!among || among->has(v, c)) chosen.push_back(c);
    }
  }
  for (const int c : chosen) {
    if (!among || among->has(v, c)) continue;
    cmsep();
    say("\n {} [this is component number {}] is not\b {}\n  and so it cannot be chosen to be {}.",
        kgcvac(VariableNo{v}, c), c, amongWhat, what);
    refuseWithWayOut();
  }

  Change change{.chosen = static_cast<int>(chosen.size())};
  for (const int c : chosen) {
    // Looks before setting, or every component would count as chosen already.
    change.already += selection.has(v, c);
    selection.set(v, c);
  }
  tellChosen(name, std::move(chosen), selection.components(v), what);
  if (change.already > 0) say("\n ({} of these components were already {}.)", change.already, what);
  return change;
}
