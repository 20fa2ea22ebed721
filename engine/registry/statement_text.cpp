// The words of a statement on the auxiliary statement file stand in the order in which it was written. They
// turn into pieces of text. To find an operation that failed, the statement is put together again from its
// operands; these are shown with the brackets that they need where they stand, and no others.

#include "registry/statement_text.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "registry/assertions.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/numbers.h"

namespace {

enum class Role { Value, Prefix, Infix, Open, Close };

/// How an expression holds together: a term never needs brackets, a product needs them as a divisor.
enum class Hold { Term, Product, Sum };

/// What an operator looks like, how tightly it binds, and what it makes.
struct Operator {
  std::string_view word, text;
  Role role;
  int rank = 0;
  Hold result = Hold::Sum;
};
constexpr Operator operators[] = {{"OBFM", "", Role::Open},
                                  {"OEFM", "", Role::Close},
                                  {"OBUD", "", Role::Open},
                                  {"OEUD", "", Role::Close},
                                  {"OBEQ", "", Role::Open},
                                  {"OEEQ", "", Role::Close},
                                  {"OALL", "(ALL,", Role::Open},
                                  {"XEAL", "", Role::Close},
                                  {"O(", "(", Role::Open},
                                  {"O)", ")", Role::Close},
                                  {"XRSU", "SUM(", Role::Open},
                                  {"XESU", ")", Role::Close},
                                  {"XRPR", "PROD(", Role::Open},
                                  {"XEPR", ")", Role::Close},
                                  {"XMAX", "MAXS(", Role::Open},
                                  {"XEMA", ")", Role::Close},
                                  {"XMIN", "MINS(", Role::Open},
                                  {"XEMI", ")", Role::Close},
                                  {"OBCE", " IF(", Role::Open},
                                  {"OECE", ")", Role::Close},
                                  {"XBCO", " ", Role::Open},
                                  {"XECO", " , ", Role::Close},
                                  {"O:=", " = ", Role::Infix, 0},
                                  {"OOR", " OR  ", Role::Infix, 1},
                                  {"OAND", " AND ", Role::Infix, 2, Hold::Product},
                                  {"ONOT", " NOT ", Role::Prefix, 3},
                                  {"OLT", " LT ", Role::Infix, 4, Hold::Term},
                                  {"OGT", " GT ", Role::Infix, 4, Hold::Term},
                                  {"OLE", " LE ", Role::Infix, 4, Hold::Term},
                                  {"OGE", " GE ", Role::Infix, 4, Hold::Term},
                                  {"OEQ", " EQ ", Role::Infix, 4, Hold::Term},
                                  {"ONE", " NE ", Role::Infix, 4, Hold::Term},
                                  {"OR+", " + ", Role::Infix, 5},
                                  {"OR-", " - ", Role::Infix, 5},
                                  {"O*", " * ", Role::Infix, 6, Hold::Product},
                                  {"O/", " / ", Role::Infix, 6, Hold::Product},
                                  {"ORN", "-", Role::Prefix, 7},
                                  {"O^", "^", Role::Infix, 8}};
constexpr Operator call{"f", "", Role::Open}, endOfCall{"XEFA", ")", Role::Close};

/// Text that stays in one line. Brackets get their form when they are shown.
struct Piece {
  std::string text;
  int depth = 0;  ///< 1 an opening bracket, -1 a closing one
};
using Text = std::vector<Piece>;
const Piece opening{"(", 1}, closing{")", -1};

/// A value, or an operator with all that belongs to it, such as the index of a sum.
struct Token {
  Text text;
  const Operator* sign = nullptr;  ///< of an operator
  std::string function = {};       ///< that it calls

  bool isValue() const { return sign == nullptr; }
};

void append(Text& text, const Text& more) {
  text.insert(text.end(), more.begin(), more.end());
}

/// The words of one statement as tokens, and the quantities that it uses.
class Statement {
 public:
  explicit Statement(const std::vector<std::string>& words) : words_(words) {
    while (next_ < words_.size()) read();
  }
  const std::vector<Token>& tokens() const { return tokens_; }
  Text text() const {
    Text all;
    for (const Token& token : tokens_) append(all, token.text);
    return all;
  }
  /// Coefficients by number, then variables by number.
  std::vector<Named> used() const { return {used_.begin(), used_.end()}; }

 private:
  char kind() const { return next_ < words_.size() ? words_[next_].front() : ' '; }
  bool isNext(std::string_view word) const { return next_ < words_.size() && words_[next_] == word; }

  /// The text behind the letter of a word, with what goes on in the next ones.
  std::string characters() {
    std::string text = words_[next_++].substr(1);
    while (kind() == '*') text += words_[next_++].substr(1);
    return text;
  }
  int number() {
    std::string digits = words_[next_++].substr(1);
    if (digits.ends_with('*')) digits.replace(digits.size() - 1, 1, words_[next_++]);
    const std::optional<int> value = ovctai(digits);
    require(value.has_value(), "E-Number expected in a statement");
    return *value;
  }

  /// Periods that an index or a mapping is moved by: +1.
  std::string offset() {
    const int periods = number();
    return (periods > 0 ? "+" : "") + std::to_string(periods);
  }

  std::string argument() {
    if (kind() == 'm' || kind() == 'n') {
      const bool isMoved = kind() == 'n';
      const int mapping = number();
      used_.insert(CoefficientNo{mapping});
      const std::string moved = isMoved ? offset() : "";
      return rxinc1::csnam(mapping) + '(' + argument() + ')' + moved;
    }
    if (kind() == 'I') return rxinc5::innam(number());
    if (kind() == 'J') {
      const std::string& index = rxinc5::innam(number());
      return index + offset();
    }
    const int element = number();
    return '"' + rxinc5::elementName(number(), element) + '"';
  }

  /// A line can end behind each argument.
  void addValue(std::string name, std::size_t arguments) {
    Text text;
    for (std::size_t k = 1; k <= arguments; ++k) {
      name += (k == 1 ? "(" : "") + argument() + (k == arguments ? ")" : ",");
      text.push_back({std::exchange(name, "")});
    }
    if (arguments == 0) text.push_back({name});
    tokens_.push_back({text});
  }

  /// A coefficient or variable. What an assertion or the condition of a set makes has no number.
  void quantity(bool variable) {
    const int which = number();
    if (which <= 0)
      return addValue(aritherror::currentigtp == StatementKind::Set ? "Data dependent set" : "Assertion",
                      -which);
    used_.insert({variable ? Quantity::Variable : Quantity::Coefficient, which});
    if (variable) return addValue(rxinc1::vcnam(which), rxinc1::vcstn(which).size());
    addValue(rxinc1::csnam(which), rxinc1::csstn(which).size());
  }

  void operation() {
    const std::string& word = words_[next_++];
    if (word == endOfCall.word) {
      ++next_;  // its bracket
      tokens_.push_back({{closing}, &endOfCall});
      return;
    }
    const auto* const found = std::ranges::find(operators, word, &Operator::word);
    require(found != std::end(operators), filled("E-Unknown word in a statement: {}", word));
    std::string text(found->text);
    const bool isQuantifier = word == "OALL";
    if (kind() == 'I' && found->role == Role::Open) {  // the index and the set that it runs over
      text += rxinc5::innam(number());
      text += ',' + rxinc5::stnm(number());
      text += isNext("XBCO") ? ":" : isQuantifier ? ") " : ",";
    }
    if (word == "XBCO") conditions_.push_back(tokens_.back().sign->word == "OALL" ? " ) " : " , ");
    if (word == "XECO") {
      text = conditions_.back();
      conditions_.pop_back();
    }
    if (word == "O:=") used_.clear();  // what it makes isn't what it uses
    const int depth = word == "O(" ? 1 : word == "O)" ? -1 : 0;
    tokens_.push_back({text.empty() ? Text() : Text{{text, depth}}, found});
  }

  void read() {
    switch (kind()) {
      case 'O':
      case 'X':
        return operation();
      case 'C':
      case 'V':
        return quantity(kind() == 'V');
      case 'f': {
        const std::string name = characters();
        next_ += 2;  // the bracket, and the word that begins an argument
        tokens_.push_back({{{name}, opening}, &call, name});
        return;
      }
      case 'p': {
        ++next_;
        const std::string place = argument();
        tokens_.push_back({{{"$POS(" + place + " , " + rxinc5::stnm(number()) + " )"}}});
        return;
      }
      default:  // R: a constant
        tokens_.push_back({{{characters()}}});
    }
  }

  const std::vector<std::string>& words_;
  std::size_t next_ = 0;
  std::vector<std::string> conditions_;  // how those that are open will end
  std::vector<Token> tokens_;
  std::set<Named> used_;
};

/// Puts a statement together until it meets the operation that failed.
class Search {
 public:
  /// By the word of a division or power or the name of a function, and its number among those.
  Search(std::string_view operation, int number) : operation_(operation), number_(number) {}

  /// The operands of the operation; none if it isn't there.
  std::vector<Text> operands(const std::vector<Token>& tokens) {
    for (const Token& token : tokens) {
      if (token.isValue()) {
        values_.push_back({token.text, Hold::Term});
        continue;
      }
      const Operator& sign = *token.sign;
      if (sign.role == Role::Infix || sign.role == Role::Close) {
        while (waiting_.back().sign->role != Role::Open &&
               (sign.role == Role::Close || waiting_.back().sign->rank >= sign.rank)) {
          if (apply()) return found_;
        }
      }
      if (sign.role != Role::Close) {
        waiting_.push_back(token);
      } else if (close(token)) {
        return found_;
      }
    }
    return {};
  }

 private:
  struct Value {
    Text text;
    Hold hold;
    bool isCondition = false;
  };

  bool isWanted(std::string_view operation) { return operation == operation_ && --number_ == 0; }

  static void bracket(Value& value) {
    value.text.insert(value.text.begin(), opening);
    value.text.push_back(closing);
    value.hold = Hold::Term;
  }

  /// Applies the last operator that waits; true if it is the one that failed.
  bool apply() {
    const Token token = std::move(waiting_.back());
    waiting_.pop_back();
    const Operator& sign = *token.sign;
    Value right = std::move(values_.back());
    if (sign.role == Role::Prefix) {
      if (right.hold == Hold::Sum && !right.isCondition) bracket(right);
      right.text.insert(right.text.begin(), token.text.begin(), token.text.end());
      values_.back() = std::move(right);
      return false;
    }
    values_.pop_back();
    Value& left = values_.back();
    if (isWanted(sign.word)) {
      found_ = {left.text, right.text};
      return true;
    }
    const bool isPower = sign.word == "O^", isQuotient = sign.word == "O/", isProduct = sign.word == "O*";
    if (isPower || ((isProduct || isQuotient) && left.hold == Hold::Sum)) bracket(left);
    const bool isLoose = right.hold == Hold::Sum && (isProduct || sign.word == "OR-");
    if (isPower || isLoose || (isQuotient && right.hold != Hold::Term)) bracket(right);
    append(left.text, token.text);
    append(left.text, right.text);
    left.hold = sign.result;
    left.isCondition = sign.rank >= 1 && sign.rank <= 4;
    return false;
  }

  /// Ends what was opened last; true if it is the call that failed.
  bool close(const Token& end) {
    Token begin = std::move(waiting_.back());
    waiting_.pop_back();
    Value& inner = values_.back();
    if (!begin.function.empty() && isWanted(begin.function)) {
      found_ = {inner.text};
      return true;
    }
    if (begin.sign->word == "O(" && !inner.isCondition) return false;  // it gets those that it needs
    append(begin.text, inner.text);
    append(begin.text, end.text);
    if (end.sign->word == "XECO") {  // a condition belongs to what it stands in
      append(waiting_.back().text, begin.text);
      values_.pop_back();
    } else {
      inner = {std::move(begin.text), Hold::Term, inner.isCondition};
    }
    return false;
  }

  std::string_view operation_;
  int number_;
  std::vector<Value> values_;
  std::vector<Token> waiting_;  // operators, and what is open
  std::vector<Text> found_;
};

/// Shows pieces in lines of the terminal. Brackets change their form with their depth.
void klcndm2(const Text& text) {
  constexpr std::size_t width = 75, longPiece = 37;
  const std::string margin(5, ' ');
  std::string line = margin;
  std::size_t depth = 0;
  for (const Piece& piece : text) {
    std::string shown = piece.text;
    if (piece.depth > 0) shown = "{[("[depth++ % 3];
    if (piece.depth < 0) shown = "}])"[--depth % 3];
    if ((line.size() + shown.size() >= width || shown.size() > longPiece) && line != margin) {
      say(" {}", line);
      line = margin;
    }
    line += shown;
  }
  if (line != margin) say(" {}", line);
}

const std::vector<std::string>& wordsOfCurrent() {
  using namespace aritherror;
  const axs::Stage stage = currentigtp == StatementKind::Update      ? axs::Stage::Updates
                           : currentigtp == StatementKind::Backsolve ? axs::Stage::Backsolves
                           : currentigtp == StatementKind::Submatrix ? axs::Stage::Equations
                                                                     : axs::Stage::Formulas;
  return axs::words(stage, currentigno);
}

/// How the words of a statement name what failed, and what the operands are to it.
struct FailedOperation {
  std::string_view word;
  std::vector<std::string_view> operands;
};
FailedOperation operationOf(Fault fault) {
  if (fault <= Fault::NonzeroByZero) return {"O/", {"numerator", "the denominator"}};
  if (fault <= Fault::IntegerToNegative) return {"O^", {"value being raised to power", "the power"}};
  return {fault == Fault::SquareRoot ? "SQRT"
          : fault == Fault::Loge     ? "LOGE"
                                     : "LOG10",
          {"the function argument"}};
}

void showOperands(const aritherror::FirstFault& first, const Statement& statement) {
  const FailedOperation operation = operationOf(first.fault);
  const std::vector<Text> operands = Search(operation.word, first.number).operands(statement.tokens());
  if (operands.empty()) say(" [Extra info about the error not found in KLRWOV2]");
  for (std::size_t k = 0; k < operands.size(); ++k) {
    say("\n    Expression for {} is:\n", operation.operands[k]);
    klcndm2(operands[k]);
  }
}

}  // namespace

void explainStatement(bool withText) {
  const Statement statement(wordsOfCurrent());
  if (withText) {
    if (aritherror::first.fault != Fault::None) showOperands(aritherror::first, statement);
    say("\n    Expression being evaluated is:\n");
    klcndm2(statement.text());
  }
  writeUsedValues(statement.used(), "");
}
