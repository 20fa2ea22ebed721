// The words of a statement on the auxiliary statement file stand in the order in which it was written. They
// turn into pieces of text; brackets, signs and their ranks tell which pieces a division divides.

#include "registry/statement_text.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "support/arithmetic.h"
#include "support/assertions.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/numbers.h"

namespace {

enum class Role { Text, Value, Prefix, Infix, Open, Close };

/// What an operator looks like, and how tightly it binds.
struct Operator {
  std::string_view word, text;
  Role role;
  int rank = 0;
};
constexpr Operator operators[] = {{"OBFM", "", Role::Open},          {"OEFM", "", Role::Close},
                                  {"OBUD", "", Role::Open},          {"OEUD", "", Role::Close},
                                  {"OBEQ", "", Role::Open},          {"OEEQ", "", Role::Close},
                                  {"O(", "(", Role::Open},           {"O)", ")", Role::Close},
                                  {"XRSU", "SUM", Role::Open},       {"XESU", ")", Role::Close},
                                  {"OBCE", " IF(", Role::Open},      {"OECE", ")", Role::Close},
                                  {"XBCO", " ", Role::Open},         {"XECO", " , ", Role::Close},
                                  {"OALL", "(ALL", Role::Text},      {"XEAL", "", Role::Text},
                                  {"XBFA", "", Role::Text},          {"XEFA", "", Role::Text},
                                  {"O:=", " = ", Role::Infix, 0},    {"OOR", " OR  ", Role::Infix, 1},
                                  {"OAND", " AND ", Role::Infix, 2}, {"ONOT", " NOT ", Role::Prefix, 3},
                                  {"OLT", " LT ", Role::Infix, 4},   {"OGT", " GT ", Role::Infix, 4},
                                  {"OLE", " LE ", Role::Infix, 4},   {"OGE", " GE ", Role::Infix, 4},
                                  {"OEQ", " EQ ", Role::Infix, 4},   {"ONE", " NE ", Role::Infix, 4},
                                  {"OR+", " + ", Role::Infix, 5},    {"OR-", " - ", Role::Infix, 5},
                                  {"O*", " * ", Role::Infix, 6},     {"O/", " / ", Role::Infix, 6},
                                  {"ORN", "-", Role::Prefix, 7},     {"O^", "^", Role::Infix, 8}};
constexpr int functionRank = 9;

struct Piece {
  std::string text;
  Role role = Role::Text;
  int rank = 0;
  std::string_view word = {};  ///< of an operator
};

/// The words of one statement as pieces, and the quantities that it uses.
class Statement {
 public:
  explicit Statement(const std::vector<std::string>& words) : words_(words) {
    while (next_ < words_.size()) read();
  }
  const std::vector<Piece>& pieces() const { return pieces_; }
  const std::vector<UsedValue>& used() const { return used_; }

 private:
  char kind() const { return next_ < words_.size() ? words_[next_].front() : ' '; }

  /// The text behind the letter of a word, with what goes on in the next ones.
  std::string text() {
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

  void use(int which, bool variable) {
    const std::string& name = variable ? rxinc1::vcnam(which) : rxinc1::csnam(which);
    const auto isSame = [&](const UsedValue& one) { return one.number == which && one.variable == variable; };
    if (std::ranges::none_of(used_, isSame)) used_.push_back({name, variable, which});
  }

  std::string argument() {
    if (kind() == 'm') {
      const int mapping = number();
      use(mapping, false);
      return rxinc1::csnam(mapping) + '(' + argument() + ')';
    }
    if (kind() == 'I') return rxinc5::innam(number());
    const int element = number();
    return '"' + rxinc5::elementName(number(), element) + '"';
  }

  std::string withArguments(std::string name, int arguments) {
    for (int k = 1; k <= arguments; ++k) name += (k == 1 ? "(" : ",") + argument();
    return name + (arguments > 0 ? ")" : "");
  }

  /// A coefficient or variable. What an assertion or the condition of a set makes has no number.
  void quantity(bool variable) {
    const int which = number();
    if (which <= 0) {
      const char* const made = aritherror::currentigtp == "st" ? "Data dependent set" : "Assertion";
      pieces_.push_back({withArguments(made, -which), Role::Value});
      return;
    }
    use(which, variable);
    pieces_.push_back({variable ? withArguments(rxinc1::vcnam(which), rxinc1::vcnind(which))
                                : withArguments(rxinc1::csnam(which), rxinc1::csnind(which)),
                       Role::Value});
  }

  void operation() {
    const std::string& word = words_[next_++];
    const auto* const found = std::ranges::find(operators, word, &Operator::word);
    require(found != std::end(operators), filled("E-Unknown word in a statement: {}", word));
    std::string text(found->text);
    if (word == "OALL" || word == "XRSU") {
      const std::string index = rxinc5::innam(number());
      const std::string loop = index + "," + rxinc5::stnm(number());
      const bool hasCondition = next_ < words_.size() && words_[next_] == "XBCO";
      text +=
          word == "OALL" ? "," + loop + (hasCondition ? ":" : ") ") : "(" + loop + (hasCondition ? ":" : ",");
      if (hasCondition) inCondition_ = word;
    }
    if (word == "XECO" && std::exchange(inCondition_, "") == "OALL") text = " ) ";
    if (word == "O:=") used_.clear();  // what it makes isn't what it uses
    pieces_.push_back({text, found->role, found->rank, found->word});
  }

  void read() {
    switch (kind()) {
      case 'O':
      case 'X':
        return operation();
      case 'C':
      case 'V':
        return quantity(kind() == 'V');
      case 'f':
        pieces_.push_back({text(), Role::Prefix, functionRank});
        return;
      case 'p': {
        ++next_;
        const std::string index = rxinc5::innam(number());
        pieces_.push_back({"$POS(" + index + " , " + rxinc5::stnm(number()) + " )", Role::Value});
        return;
      }
      default:  // R: a constant
        pieces_.push_back({text(), Role::Value});
    }
  }

  const std::vector<std::string>& words_;
  std::size_t next_ = 0;
  std::string inCondition_;  // what the condition that is read belongs to
  std::vector<Piece> pieces_;
  std::vector<UsedValue> used_;
};

struct Range {
  std::size_t first, last;
};

/// Finds the sides of a division by its number, counted in the order in which divisions are worked out.
std::optional<std::pair<Range, Range>> sidesOf(int wanted, const std::vector<Piece>& pieces) {
  std::vector<Range> values;
  std::vector<std::size_t> waiting;  // operators and open brackets
  int divisions = 0;
  const auto apply = [&] {
    const std::size_t place = waiting.back();
    waiting.pop_back();
    if (pieces[place].role == Role::Prefix) {
      values.back().first = place;
      return false;
    }
    if (pieces[place].word == "O/" && ++divisions == wanted) return true;
    const std::size_t last = values.back().last;
    values.pop_back();
    values.back().last = last;
    return false;
  };
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    const Piece& piece = pieces[i];
    if (piece.role == Role::Value) values.push_back({i, i});
    if (piece.role == Role::Infix || piece.role == Role::Close) {
      while (pieces[waiting.back()].role != Role::Open &&
             (piece.role == Role::Close || pieces[waiting.back()].rank >= piece.rank)) {
        if (apply()) return std::pair(values[values.size() - 2], values.back());
      }
    }
    if (piece.role == Role::Close) {
      if (piece.word == "XECO") {  // a condition is no part of the value
        values.pop_back();
      } else {
        values.back() = {waiting.back(), i};
      }
      waiting.pop_back();
    } else if (piece.role != Role::Value && piece.role != Role::Text) {
      waiting.push_back(i);
    }
  }
  return {};
}

/// Shows pieces in lines of the terminal. Brackets change their form with their depth.
void klcndm2(const std::vector<Piece>& pieces, Range range) {
  constexpr std::size_t width = 75;
  const std::string margin(5, ' ');
  std::string line = margin;
  std::size_t depth = 0;
  for (std::size_t i = range.first; i <= range.last; ++i) {
    std::string text = pieces[i].text;
    if (pieces[i].word == "O(") text = "{[("[depth++ % 3];
    if (pieces[i].word == "O)") text = "}])"[--depth % 3];
    if (line.size() + text.size() > width && line != margin) {
      say(" {}", line);
      line = margin;
    }
    line += text;
  }
  if (line != margin) say(" {}", line);
}

const std::vector<std::string>& wordsOfCurrent() {
  using namespace aritherror;
  const axs::Stage stage = currentigtp == "ud"   ? axs::Stage::Updates
                           : currentigtp == "bs" ? axs::Stage::Backsolves
                           : currentigtp == "sm" ? axs::Stage::Equations
                                                 : axs::Stage::Formulas;
  return axs::words(stage, currentigno);
}

}  // namespace

void explainStatement(bool withText) {
  const Statement statement(wordsOfCurrent());
  const std::vector<Piece>& pieces = statement.pieces();
  if (withText) {
    if (const auto sides = sidesOf(aritherror::first.number, pieces)) {
      say("\n    Expression for numerator is:\n");
      klcndm2(pieces, sides->first);
      say("\n    Expression for the denominator is:\n");
      klcndm2(pieces, sides->second);
    }
    say("\n    Expression being evaluated is:\n");
    klcndm2(pieces, {0, pieces.size() - 1});
  }
  writeUsedValues(statement.used(), "");
}
