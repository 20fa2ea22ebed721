// Reading sets and elements that stand in brackets after the name of a variable or coefficient.

#include "closure/arguments.h"

#include <algorithm>
#include <cctype>

#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

constexpr std::size_t mostArguments = 7, longestElement = 12;

/// Reads the text of the arguments, which begins at a letter of a word of the statement in hand.
class ArgumentReader {
 public:
  // rest_ is a view of text_, the member, and not of the parameter, which has been moved from.
  // That needs text_ to be declared before rest_.
  ArgumentReader(std::string text, std::size_t word, std::size_t letter, bool elementsAllowed)
      : text_(std::move(text)),
        rest_(text_),
        word_(word),
        letter_(letter),
        elementsAllowed_(elementsAllowed) {}

  // Takes arguments as long as a comma follows. A wrong name only sets wrong_, so that later ones
  // are examined too, and the failure comes at the end.
  std::vector<NamedArguments::Argument> read() {
    next();  // the "("
    do {
      takeArgument(next());
    } while (separator() == ",");
    if (!rest_.empty()) {
      next();
      refuse("Nothing can follow the ')' here.");
    }
    if (wrong_) fail("E-Error reading set arguments");
    return std::move(arguments_);
  }

 private:
  std::string_view next() {
    const std::string_view blanks = " \t";
    // rest_ is always the tail of text_, so the difference in length is where it begins: in "(COM,
    // IND)" 9 of 10 letters are left after the bracket, and at_ becomes 1.
    at_ = text_.size() - rest_.size();
    at_ = std::min(text_.find_first_not_of(blanks, at_), text_.size() + 1);  // the next word, or the ";"
    // A quote that never closes is refused here, before the word is cut off.
    if (at_ < text_.size() && text_[at_] == '"' && text_.find('"', at_ + 1) == std::string::npos)
      refuse(unquoted);
    return nextWord(rest_, "(),", true);
  }

  std::string_view separator() {
    const std::string_view word = next();
    if (word.empty()) refuse("Expecting ')' to end arguments");
    if (word != "," && word != ")") refuse("Expected ',' or ')'.");
    return word;
  }

  void takeArgument(std::string_view word) {
    NamedArguments::Argument argument;
    if (word.starts_with('"')) {
      argument.element = withoutQuotes(word);
      if (word.size() <= 2) refuse(unquoted);
      if (!elementsAllowed_) show("Element names not allowed here");
      if (argument.element.size() > longestElement) show("Element names are restricted to 12 characters.");
    } else if (word.empty() || !std::isalpha(static_cast<unsigned char>(word.front()))) {
      refuse("Expecting a set name");
    } else if (argument.set = rxinc5::setNumber(word); argument.set == 0) {
      show(filled("Unknown set name '{}'.", word));
      if (elementsAllowed_) say(" [The name of an element stands between double quotes: \"{}\".]", word);
    }
    // Checked before adding, so the eighth argument is the one refused.
    if (arguments_.size() == mostArguments) refuse("Too many arguments. At most 7 are allowed.");
    arguments_.push_back(argument);
  }

  /// Shows what is wrong under the word. After a wrong name the others are still looked at.
  void show(std::string_view message) {
    // at_ counts from the bracket and letter_ is the bracket's place in its word: in "x(COM," they
    // are 1 and 1, which points to the C at 2.
    reach(word_, letter_ + at_);
    cmsep();
    say(" {}", message);
    wrong_ = true;
  }
  [[noreturn]] void refuse(std::string_view message) {
    show(message);
    fail("E-Error reading set arguments");
  }

  static constexpr std::string_view unquoted =
      "Element name must begin and end with \" and contain no spaces.";
  std::string text_;
  std::string_view rest_;
  std::size_t word_, letter_, at_ = 0;
  bool elementsAllowed_, wrong_ = false;
  std::vector<NamedArguments::Argument> arguments_;
};

}  // namespace

NamedArguments cmgas(const Instruction& statement, std::size_t word, bool elementsAllowed) {
  Routine here{"CMGAS"};
  const std::string& first = statement.word(word);
  const std::size_t open = first.find('(');
  // The word must contain a "(", or substr throws.
  std::string text = first.substr(open);
  NamedArguments arguments;
  arguments.next = word + 1;
  // Joins words with one blank until a ")" turns up: x(COM, and "wheat") become (COM, "wheat"),
  // and next ends two words after the first. If the words run out, the reader refuses the missing
  // ")".
  while (text.find(')') == std::string::npos && arguments.next < statement.words.size())
    text += ' ' + statement.word(arguments.next++);
  arguments.list = ArgumentReader(std::move(text), word, open, elementsAllowed).read();
  return arguments;
}

std::string shownArgument(const NamedArguments::Argument& argument) {
  return argument.set > 0 ? rxinc5::stnm(argument.set) : '"' + argument.element + '"';
}
