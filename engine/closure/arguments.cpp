// Reading sets and elements that stand in brackets after the name of a variable or coefficient.

#include "closure/arguments.h"

#include <cctype>

#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

constexpr std::size_t mostArguments = 7, longestElement = 12;

class ArgumentReader {
 public:
  explicit ArgumentReader(std::string text) : text_(std::move(text)), rest_(text_) {}

  std::vector<NamedArguments::Argument> read() {
    next();  // the "("
    do {
      takeArgument(next());
    } while (separator() == ",");
    if (wrong_) fail("E-Error reading set arguments");
    return std::move(arguments_);
  }

 private:
  std::string_view next() {
    const std::string_view word = nextWord(rest_, "(),", true);
    at_ = word.empty() ? text_.size() : static_cast<std::size_t>(word.data() - text_.data());
    return word;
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
      if (word.size() <= 2) refuse("Element name must begin and end with \" and contain no spaces.");
      if (argument.element.size() > longestElement) show("Element names are restricted to 12 characters.");
    } else if (word.empty() || !std::isalpha(static_cast<unsigned char>(word.front()))) {
      refuse("Expecting a set name");
    } else if (argument.set = rxinc5::setNumber(word); argument.set == 0) {
      show(filled("Unknown set name '{}'.", word));
    }
    if (arguments_.size() == mostArguments) refuse("Too many arguments. At most 7 are allowed.");
    arguments_.push_back(argument);
  }

  /// Shows what is wrong under the word. After a wrong name the others are still looked at.
  void show(std::string_view message) {
    say("{}\n{}\n{}", text_, std::string(at_, ' ') + '?', message);
    wrong_ = true;
  }
  [[noreturn]] void refuse(std::string_view message) {
    show(message);
    fail("E-Error reading set arguments");
  }

  std::string text_;
  std::string_view rest_;
  std::size_t at_ = 0;
  bool wrong_ = false;
  std::vector<NamedArguments::Argument> arguments_;
};

}  // namespace

NamedArguments cmgas(const Instruction& statement, std::size_t word) {
  Routine here{"CMGAS"};
  const std::string& first = statement.word(word);
  std::string text = first.substr(first.find('('));
  NamedArguments arguments;
  arguments.next = word + 1;
  while (text.find(')') == std::string::npos && arguments.next < statement.words.size())
    text += ' ' + statement.word(arguments.next++);
  arguments.list = ArgumentReader(std::move(text)).read();
  return arguments;
}

std::string shownArgument(const NamedArguments::Argument& argument) {
  return argument.set > 0 ? rxinc5::stnm(argument.set) : '"' + argument.element + '"';
}
