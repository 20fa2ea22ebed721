// Items that name components of a variable, by numbers or by the sets and elements of its arguments.

#include "closure/choice.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <optional>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

bool beginsWithDigit(const std::string& word) {
  return std::isdigit(static_cast<unsigned char>(word.front())) != 0;
}

/// The numbers of a list such as "1-3 , 7 9". They may come spread over several words.
class NumberList {
 public:
  NumberList(const Statement& statement, std::size_t word, int variable)
      : statement_(statement), variable_(variable) {
    for (next_ = word; next_ <= statement.words.size(); ++next_) {
      const std::string& piece = statement.word(next_);
      if (piece.find_first_not_of("0123456789-,") != std::string::npos) break;
      text_ += piece + ' ';
    }
  }

  std::vector<int> read() {
    std::vector<int> numbers;
    while (skipBlanks()) {
      const int first = number(), last = take('-') ? number() : first;
      if (last < first) refuse(" Input of the form M - N is only accepted if M is less than or equal to N.");
      if (last > rxinc1::ncp(variable_)) {
        say("\n You have specified at least {} components of\n variable '{}' but this only has {} "
            "components.",
            last, rxinc1::vcnam(variable_), rxinc1::ncp(variable_));
        fail("E-Too many components specified");
      }
      for (int n = first; n <= last; ++n) {
        if (std::ranges::find(numbers, n) != numbers.end()) refuse(filled(" Number {} is duplicated.", n));
        numbers.push_back(n);
      }
      take(',');
    }
    return numbers;
  }
  std::size_t next() const { return next_; }

 private:
  bool skipBlanks() {
    at_ = std::min(text_.find_first_not_of(' ', at_), text_.size());
    return at_ < text_.size();
  }
  bool take(char wanted) {
    if (!skipBlanks() || text_[at_] != wanted) return false;
    ++at_;
    return true;
  }
  int number() {
    skipBlanks();
    int value = 0;
    const auto [end, error] = std::from_chars(text_.data() + at_, text_.data() + text_.size(), value);
    if (error != std::errc()) refuse(" Expecting an integer.");
    at_ = static_cast<std::size_t>(end - text_.data());
    if (value < 1) refuse(" Components are numbered from 1.");
    return value;
  }
  [[noreturn]] void refuse(const std::string& why) {
    say("{}\n{}?\n{}", text_, std::string(std::min(at_, text_.size() - 1), ' '), why);
    fail("E- can not find components.");
  }

  const Statement& statement_;
  int variable_;
  std::size_t next_ = 0, at_ = 0;
  std::string text_;
};

/// The arguments between the brackets of x(COM,"wheat"), each a set or an element in quotes.
std::vector<std::string> argumentsIn(const std::string& text) {
  std::vector<std::string> arguments(1);
  bool quoted = false;
  for (const char c : text) {
    if (c == '"') quoted = !quoted;
    if (c == ',' && !quoted) {
      arguments.emplace_back();
    } else if (c != ' ' || quoted) {
      arguments.back() += c;
    }
  }
  return arguments;
}

/// Positions in the wanted set that an argument stands for.
std::vector<int> positionsOf(const std::string& argument, int number, int variable) {
  const int wanted = rxinc1::variableSet(variable, number);
  const std::string& name = rxinc1::vcnam(variable);
  if (argument.size() > 2 && argument.front() == '"') {
    const std::string element = argument.substr(1, argument.size() - 2);
    const int position = element.size() <= 12 ? rxinc5::elementPosition(wanted, element) : 0;
    if (position > 0) return {position};
    say("\n Argument number {} of variable '{}' is '{}'.\n  This is not an element of the required set '{}'.",
        number, name, argument, rxinc5::stnm(wanted));
  } else if (const int set = rxinc5::setNumber(argument); set == 0) {
    say("Unknown set name '{}'.", argument);
  } else if (klsmis(set, wanted)) {
    return positionsIn(set, wanted);
  } else {
    say("\n Argument number {} of variable '{}' is '{}'.\n  This is not a subset of the required set '{}'.",
        number, name, argument, rxinc5::stnm(wanted));
  }
  fail("E-Unexpected input in non-recovery mode");
}

/// The components that arguments pick, the first argument running fastest.
std::vector<int> componentsAt(const std::vector<std::vector<int>>& positions, int variable) {
  std::vector<int> components{1};
  int stride = 1;
  for (std::size_t argument = 0; argument < positions.size(); ++argument) {
    std::vector<int> next;
    for (const int position : positions[argument]) {
      for (const int component : components) next.push_back(component + stride * (position - 1));
    }
    components = std::move(next);
    stride *= rxinc5::ssz(rxinc1::variableSet(variable, static_cast<int>(argument) + 1));
  }
  return components;
}

int variableNamed(const Statement& statement, std::size_t word, const std::string& name) {
  const int variable = klsmcv(name);
  if (variable > 0) return variable;
  cmsep(statement, word);
  say(" '{}' is not one of the variables (linear or levels).", name);
  fail("E-Unknown variable");
}

Choice choiceByArguments(const Statement& statement, std::size_t word) {
  std::string text = statement.word(word);
  Choice choice;
  choice.word = word;
  choice.next = word + 1;
  while (text.find(')') == std::string::npos && choice.next < statement.words.size())
    text += statement.word(choice.next++);
  const std::size_t open = text.find('('), close = text.find(')');
  if (open == 0) {
    cmsep(statement, word);
    say("\n Variable name expected immediately before '('.\n  (Check that you have not unintentionally left "
        "a \n"
        "   space between a variable name and its arguments\n   in the Command file.)");
    fail("E-No variable name before '('");
  }
  if (close == std::string::npos) {
    cmsep(statement, word, "Syntax");
    say("Expecting ')' to end arguments");
    fail("E-Error reading set arguments");
  }
  choice.variable = variableNamed(statement, word, text.substr(0, open));
  const auto arguments = argumentsIn(text.substr(open + 1, close - open - 1));
  const int expected = rxinc1::vcnind(choice.variable);
  if (static_cast<int>(arguments.size()) != expected) {
    cmsep(statement, word);
    say("\n Expected {} arguments for variable '{}',\n but found {}.", expected,
        rxinc1::vcnam(choice.variable), arguments.size());
    fail("E-Unexpected input in non-recovery mode");
  }
  std::vector<std::vector<int>> positions;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    positions.push_back(positionsOf(arguments[i], static_cast<int>(i) + 1, choice.variable));
  }
  choice.all = false;
  choice.components = componentsAt(positions, choice.variable);
  return choice;
}

}  // namespace

int klsmcv(std::string_view name) {
  for (int v = 1; v <= rxinc1::numvc; ++v) {
    if (sameName(rxinc1::vcnam(v), name)) return v;
  }
  for (int v = 1; v <= rxinc1::numvc; ++v) {
    if (rxinc1::vclev(v) > 0 && sameName(rxinc1::csnam(rxinc1::vclev(v)), name)) return v;
  }
  return 0;
}

Choice readChoice(const Statement& statement, std::size_t word) {
  if (statement.word(word).find('(') != std::string::npos) return choiceByArguments(statement, word);
  Choice choice;
  choice.variable = variableNamed(statement, word, statement.word(word));
  choice.word = word;
  choice.next = word + 1;
  if (beginsWithDigit(statement.word(word + 1))) {
    NumberList list(statement, word + 1, choice.variable);
    choice.all = false;
    choice.components = list.read();
    choice.next = list.next();
  }
  return choice;
}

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
    i = last;
  }
  if (!line.empty()) say("  {}", line);
}

Change cai1v2(const Statement& statement, const Choice& choice, std::string_view what, Selection& selection,
              const Selection* among, std::string_view amongWhat) {
  Routine here{"CAI1V2"};
  const int v = choice.variable;
  const std::string& name = rxinc1::vcnam(v);
  const auto refuse = [&] {
    say(" (No change made to components of '{}'.)", name);
    fail("E-Unexpected input in non-recovery mode");
  };
  if (!selection.offers(v)) {
    cmsep(statement, choice.word);
    say(" '{}' is not one of the variables.", name);
    refuse();
  }
  if (among && among->count(v) == 0 && selection.components(v) > 0) {
    cmsep(statement, choice.word);
    say("\n No components of '{}' are {}.\n Hence none can be chosen to be {}.", name, amongWhat, what);
    refuse();
  }

  std::vector<int> chosen = choice.components;
  if (choice.all) {
    for (int c = 1; c <= selection.components(v); ++c) {
      if (!among || among->has(v, c)) chosen.push_back(c);
    }
  }
  for (const int c : chosen) {
    if (!among || among->has(v, c)) continue;
    cmsep(statement, choice.word);
    say("\n {} [this is component number {}] is not {}\n  and so it cannot be chosen to be {}.",
        kgcvac(Quantity::Variable, v, c), c, amongWhat, what);
    refuse();
  }

  Change change{.chosen = static_cast<int>(chosen.size())};
  for (const int c : chosen) {
    change.already += selection.has(v, c);
    selection.set(v, c);
  }
  if (change.chosen == selection.components(v)) {
    say(" (All components of '{}' chosen to be {}.)", name, what);
  } else if (chosen.empty()) {
    say(" (Zero components of '{}' have been chosen to be {}.)", name, what);
  } else {
    say(" (The following components of '{}' have been chosen to be {} :", name, what);
    std::ranges::sort(chosen);
    sayComponents(chosen);
  }
  if (change.already > 0) say("\n ({} of these components were already {}.)", change.already, what);
  return change;
}
