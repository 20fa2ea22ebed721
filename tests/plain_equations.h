/*
 * Turns equations written as text into linear forms, one for each combination of set elements: a
 * constant plus multiples of columns. The constructor sorts the texts into equations, definitions
 * and backsolves. On request a Reader parses a text once into nested functions, and run calls them
 * with the positions of the loops. A variable met in an expression is fetched through variable,
 * which recurses into its definition and keeps the result. Sets, variables and coefficient values
 * must therefore be in the registry before forms are asked for, and no definition may lead back to
 * itself.
 */
#pragma once
// Reads the plain equations in the model's description, as an economist writes them before any variable is
// substituted out. Works out what each holds of the variables of the linear system: those that the system
// leaves out are replaced by their definitions. Nothing here is shared with the translator.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "registry/components.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "statements/storage.h"

namespace plain {

/// A number with the size of what it was made from, by which its rounding errors are judged.
struct Amount {
  double value = 0, size = 0;
  // A bare number converts implicitly, so doubles can be mixed with amounts in the operators
  // below; its size is then its own magnitude.
  Amount(double v = 0) : value(v), size(std::abs(v)) {}
  Amount(double v, double s) : value(v), size(s) {}
};
// Sizes add up even where values cancel: 5 + (-5) has the value 0 but the size 10, which shows how
// large a rounding error may be.
inline Amount operator+(Amount a, Amount b) {
  return {a.value + b.value, a.size + b.size};
}
inline Amount operator-(Amount a) {
  return {-a.value, a.size};
}
inline Amount operator*(Amount a, Amount b) {
  return {a.value * b.value, a.size * b.size};
}
// The divisor's own cancellation enlarges the size: 6 / (4 - 2) has the value 3 and the size 6 * 6
// / 4 = 9.
inline Amount operator/(Amount a, Amount b) {
  if (b.value == 0) throw std::runtime_error("division by zero");
  return {a.value / b.value, a.size * b.size / (b.value * b.value)};
}

/// A constant and multiples of the components of the system.
struct Form {
  Amount constant;
  std::map<int, Amount> terms;  ///< by column

  // A column not yet present starts as a zero amount. The sign turns the value only, since
  // multiplying by 1 or -1 leaves the size as it was.
  void add(const Form& other, double sign = 1) {
    constant = constant + other.constant * sign;
    for (const auto& [column, amount] : other.terms) terms[column] = terms[column] + amount * sign;
  }
  // A term scaled to 0 stays in the map, so the form still counts as one that holds variables when
  // term looks for products of variables.
  void scale(Amount factor) {
    constant = constant * factor;
    for (auto& [column, amount] : terms) amount = amount * factor;
  }
};

using Positions = std::vector<int>;  ///< of the indices that are in force
using Evaluate = std::function<Form(Positions&)>;
using Test = std::function<bool(Positions&)>;
using Place = std::function<int(Positions&)>;

class Equations {
 public:
  /// files: the model's description, with commas between them.
  explicit Equations(const std::string& files) {
    std::istringstream list(files);
    for (std::string file; std::getline(list, file, ',');) read(file);
  }

  /// The rows of an equation, the last loop running fastest.
  std::vector<Form> rowsOf(const std::string& name) {
    // The name must be that of an equation that was read, because the result of the search is used
    // directly.
    const Text& text = *std::ranges::find(equations_, name, &Text::name);
    std::vector<Form> rows;
    Reader reader(*this, text.expression);
    // The loops take the first slots of the positions, in this order; indices of sums inside the
    // expression come behind them.
    for (const auto& [index, set] : text.loops) reader.addIndex(index, rxinc5::setNumber(set));
    const auto loops = reader.indices();
    const Evaluate value = reader.expression();
    reader.end();
    run(loops, [&](Positions& at) { rows.push_back(value(at)); });
    return rows;
  }

  /// All components of a variable in terms of the system.
  const std::vector<Form>& variable(int v) {
    // Working out the forms may enter other variables into this map meanwhile; the reference
    // survives because insertion into a std::map does not move its elements. Kept forms hold the
    // coefficient values of the time they were made, so they do not follow later changes of the
    // data.
    std::vector<Form>& forms = variables_[v];
    if (forms.empty()) forms = formsOf(v, definitions_);
    return forms;
  }
  /// The same as its backsolve works them out.
  std::vector<Form> backsolved(int v) { return formsOf(v, backsolves_); }

 private:
  struct Text {
    std::string name, expression;
    std::vector<std::pair<std::string, std::string>> loops = {};  ///< index and set
  };

  /// A plain equation is a remark in lines that begin with "!   ", or else the statement that follows.
  void read(const std::string& file) {
    std::ifstream lines(file);
    std::string plain;
    for (std::string line; std::getline(lines, line);) {
      if (line.starts_with("!   ")) {
        // The prefix has four characters and three are cut off, so one blank remains to separate
        // joined lines.
        plain += line.substr(3);
        continue;
      }
      Text statement;
      if (line.starts_with("Equation ") || line.starts_with("Backsolve ")) {
        for (std::string more; line.back() != ';' && std::getline(lines, more);) line += more;
        statement = partsOf(line);
        // The backsolve's own text must be stored here, before a plain remark replaces the
        // expression below. The statement is then entered as a definition as well, so both
        // versions can be compared.
        if (line.starts_with("Backsolve ")) define(backsolves_, statement.expression);
      }
      // The exchange empties the remark, which keeps it from being attached to a second statement.
      // Lines with neither remark nor equation leave the expression empty and are passed over.
      if (!plain.empty()) statement.expression = std::exchange(plain, {});
      if (!statement.expression.empty()) enter(std::move(statement));
    }
  }

  /// Equation name # label # (all,i,IND)(all,c,COM) expression @ 12 3;
  static Text partsOf(const std::string& statement) {
    const std::size_t name = statement.find(' ') + 1, blank = statement.find(' ', name);
    std::size_t next = statement.find_first_not_of(' ', blank);
    // A label is skipped by going to its second # and on to the next character that is not blank.
    if (statement[next] == '#') next = statement.find_first_not_of(' ', statement.find('#', next + 1) + 1);
    Text parts{statement.substr(name, blank - name), {}};
    while (statement.compare(next, 5, "(all,") == 0) {
      const std::size_t comma = statement.find(',', next + 5), end = statement.find(')', comma);
      const std::string index = statement.substr(next + 5, comma - next - 5);
      // The first one runs fastest.
      parts.loops.insert(parts.loops.begin(), {index, statement.substr(comma + 1, end - comma - 1)});
      next = statement.find_first_not_of(' ', end + 1);
    }
    parts.expression = statement.substr(next, statement.find_first_of("@;", next) - next);
    return parts;
  }

  /// Some sum = 0, or the definition of a variable.
  void enter(Text text) {
    const std::string& all = text.expression;
    const std::size_t end = all.find_last_not_of(' ') + 1;
    if (all.substr(0, end).ends_with(" = 0")) {
      // Cuts off the four characters of " = 0" and what follows, leaving the sum. This also
      // changes the text that all refers to, hence the return before define could use it.
      text.expression.resize(end - 4);
      equations_.push_back(std::move(text));
      return;
    }
    define(definitions_, all);
  }

  using Definitions = std::map<std::string, Text>;  ///< by variable
  static void define(Definitions& definitions, const std::string& all) {
    // The first equals sign separates target and value; later ones belong to conditions. From
    // "p(c) = a(c)" comes the key "p" with the name "p(c)" and the expression "a(c)". A second
    // definition of the same variable replaces the first.
    const std::size_t start = all.find_first_not_of(' '), equals = all.find(" = ");
    const std::string target = all.substr(start, equals - start);
    definitions[target.substr(0, target.find('('))] = {target, all.substr(equals + 3)};
  }

  struct Index {
    std::string name;
    int set;
  };

  // Goes through all combinations of positions, counted from 1, by recursion over the loops.
  // Without loops the action runs once with no positions, and an empty set means it does not run
  // at all. Sums may push further positions during the action but must take them off again.
  static void run(const std::vector<Index>& loops, const std::function<void(Positions&)>& action) {
    Positions at;
    const std::function<void(std::size_t)> step = [&](std::size_t depth) {
      if (depth == loops.size()) return action(at);
      at.push_back(0);
      for (int i = 1; i <= rxinc5::ssz(loops[depth].set); ++i) {
        at[depth] = i;
        step(depth + 1);
      }
      at.pop_back();
    };
    step(0);
  }

  // A variable of the system stands for its own columns with the multiple 1. Any other is read
  // from the given definitions, and at throws if it has none there; variables inside that
  // definition go through definitions_, even when the outer one comes from the backsolves.
  std::vector<Form> formsOf(int v, const Definitions& definitions) {
    std::vector<Form> made(kgcvsiz(VariableNo{v}));
    if (rxinc1::vcstat(v) == Status::System) {
      for (std::size_t c = 0; c < made.size(); ++c)
        made[c].terms[rxinc1::colbf(v) + static_cast<int>(c) + 1] = 1;
    } else {
      const Text& text = definitions.at(rxinc1::vcnam(v));
      // Target and value are joined into one text, because reading the target first declares the
      // indices that the value refers to.
      Reader reader(*this, text.name + " " + text.expression);
      const Place target = reader.target(v);
      const auto loops = reader.indices();
      const Evaluate value = reader.expression();
      reader.end();
      run(loops, [&](Positions& at) { made[target(at)] = value(at); });
    }
    return made;
  }

  /// One recursive function for each rule of the notation. Each gives a function that works out what it has
  /// read.
  class Reader {
   public:
    Reader(Equations& equations, std::string text) : equations_(equations), text_(std::move(text)) {}

    void addIndex(const std::string& name, int set) {
      if (set == 0) fail("unknown set");
      indices_.push_back({name, set});
    }
    Evaluate expression() {
      Evaluate sum = term();
      while (peek() == '+' || peek() == '-') {
        const double sign = text_[at_++] == '+' ? 1 : -1;
        // The right-hand term is parsed while the function is being built, but both sides are
        // evaluated later. Taking the sum so far as left operand makes a - b - c mean (a - b) - c.
        sum = [a = sum, b = term(), sign](Positions& at) {
          Form form = a(at);
          form.add(b(at), sign);
          return form;
        };
      }
      return sum;
    }

    const std::vector<Index>& indices() const { return indices_; }

    /// The component that a definition is for, counted from 0. Its arguments are the loops.
    Place target(int variable) {
      word();
      const std::size_t arguments = at_;
      bool isFirst = true;
      for (const int set : rxinc1::vcstn(variable)) {
        take(std::exchange(isFirst, false) ? '(' : ',');
        addIndex(word(), set);
      }
      // The arguments are read twice: first to declare them as loops over the variable's sets,
      // then, from the same place, as ordinary arguments that give the component.
      at_ = arguments;
      return component(VariableNo{variable});
    }

    void end() {
      if (peek() != '\0') fail("rest");
    }

   private:
    [[noreturn]] void fail(const std::string& what) const {
      throw std::runtime_error(what + " at " + text_.substr(at_));
    }
    char peek() {
      while (at_ < text_.size() && text_[at_] == ' ') ++at_;
      return at_ < text_.size() ? text_[at_] : '\0';
    }
    void take(char wanted) {
      if (peek() != wanted) fail(std::string("expected ") + wanted);
      ++at_;
    }
    std::string word() {
      peek();
      const std::size_t start = at_;
      while (at_ < text_.size() &&
             (std::isalnum(static_cast<unsigned char>(text_[at_])) || text_[at_] == '_'))
        ++at_;
      return text_.substr(start, at_ - start);
    }
    std::string quoted() {
      take('"');
      const std::size_t start = at_;
      at_ = text_.find('"', at_) + 1;
      return text_.substr(start, at_ - 1 - start);
    }

    /// i,IND
    void readIndex() {
      const std::string name = word();
      take(',');
      addIndex(name, rxinc5::setNumber(word()));
    }
    // The number found here is also the slot in the positions at evaluation, since sums push and
    // pop there in the same nesting as the parser does with indices_. Names in force together must
    // differ, because the outermost match is taken.
    int slotOf(const std::string& name) const {
      for (std::size_t i = 0; i < indices_.size(); ++i) {
        if (indices_[i].name == name) return static_cast<int>(i);
      }
      return -1;
    }

    Evaluate term() {
      Evaluate product = unary();
      while (peek() == '*' || peek() == '/') {
        const bool divides = text_[at_++] == '/';
        product = [a = product, b = unary(), divides](Positions& at) {
          Form left = a(at), right = b(at);
          // A product may have its variables on either side, so they are moved to the left and the
          // right becomes a plain factor. If variables remain on the right, both sides had them or
          // the expression divides by them.
          if (!divides && !right.terms.empty()) std::swap(left, right);
          if (!right.terms.empty()) throw std::runtime_error("not linear");
          left.scale(divides ? Amount(1) / right.constant : right.constant);
          return left;
        };
      }
      return product;
    }

    Evaluate unary() {
      const char next = peek();
      if (next == '-') {
        ++at_;
        return [a = unary()](Positions& at) {
          Form form = a(at);
          form.scale(-1);
          return form;
        };
      }
      if (next == '(') {
        take('(');
        Evaluate inside = expression();
        take(')');
        return inside;
      }
      if (std::isdigit(static_cast<unsigned char>(next))) {
        std::size_t length = 0;
        const double value = std::stod(text_.substr(at_), &length);
        at_ += length;
        return [value](Positions&) { return Form{value, {}}; };
      }
      const std::string name = word();
      if (name == "SUM") return sum();
      if (name == "IF") return conditional();
      if (name == "ID01" || name == "ABS") return function(name == "ABS");
      return array(name);
    }

    Evaluate sum() {
      take('(');
      readIndex();
      const int set = indices_.back().set;
      const Test test = peek() == ':' ? (++at_, tests()) : Test();
      take(',');
      const Evaluate part = expression();
      take(')');
      // The index is in force for the condition and the summand only; afterwards its name may be
      // used again by another sum.
      indices_.pop_back();
      return [set, test, part](Positions& at) {
        Form total;
        at.push_back(0);
        // The slot is remembered as a number, because nested sums can make the vector grow and
        // move its contents.
        const std::size_t slot = at.size() - 1;
        for (int i = 1; i <= rxinc5::ssz(set); ++i) {
          at[slot] = i;
          // The condition is judged first, so a summand that would divide by zero is not evaluated
          // where the condition excludes it.
          if (!test || test(at)) total.add(part(at));
        }
        at.pop_back();
        return total;
      };
    }

    Evaluate conditional() {
      take('(');
      const Test test = tests();
      take(',');
      const Evaluate value = expression();
      take(')');
      return [test, value](Positions& at) { return test(at) ? value(at) : Form(); };
    }

    Evaluate function(bool absolute) {
      take('(');
      const Evaluate argument = expression();
      take(')');
      return [argument, absolute](Positions& at) {
        Form form = argument(at);
        if (absolute) form.constant.value = std::abs(form.constant.value);
        // ID01 turns 0 into 1 and leaves other values alone, which allows it to stand as a
        // divisor.
        if (!absolute && form.constant.value == 0) form.constant = 1;
        return form;
      };
    }

    Evaluate array(const std::string& name) {
      const auto found = klsmcv(name);
      if (!found) fail("unknown name " + name);
      const int number = found->number;
      const Place place = component(*found);
      if (found->kind == Quantity::Variable) {
        // The variable's forms are fetched at evaluation, not while parsing. The function captures
        // the equations rather than the reader, so it does not depend on the reader's state.
        return [number, place, &equations = equations_](Positions& at) {
          return equations.variable(number)[place(at)];
        };
      }
      return [number, place](Positions& at) {
        const View view = ssctp(number);
        return Form{
            view.type == DataType::Whole ? view.integers()[place(at)] : double{view.reals()[place(at)]}, {}};
      };
    }

    /// Where the arguments in brackets point, counted from 0.
    Place component(Named named) {
      const std::vector<int> sets = setsOf(named), sizes = argumentSizes(named);
      std::vector<Place> places;
      for (std::size_t k = 0; k < sizes.size(); ++k) {
        take(k == 0 ? '(' : ',');
        places.push_back(argument(sets[k]));
      }
      if (!sizes.empty()) take(')');
      return [places, sizes](Positions& at) {
        int result = 0;
        // The first argument runs fastest. With sizes 3 and 4, positions 3 and 2 give (2 - 1) * 3
        // + 3 - 1 = 5.
        for (std::size_t k = sizes.size(); k-- > 0;) result = result * sizes[k] + places[k](at) - 1;
        return result;
      };
    }

    Place argument(int wanted) {
      if (peek() == '"') {
        const int position = rxinc5::elementPosition(wanted, quoted());
        if (position == 0) fail("unknown element");
        return [position](Positions&) { return position; };
      }
      const std::string name = word();
      const int slot = slotOf(name);
      if (slot < 0) fail("unknown index " + name);
      const int set = indices_[slot].set;
      // The index may run over another set than the one wanted, so its position is translated
      // through a table made once while parsing.
      const std::vector<int> positions = positionsIn(set, wanted);
      return [slot, positions](Positions& at) { return positions[at[slot] - 1]; };
    }

    /// a = b and c = d ..: each side an index, an element or a mapping.
    Test tests() {
      Test all;
      do {
        // Both sides share this set: an index on the left fills it in, and an element on the right
        // is then looked up in it.
        int set = 0;
        const Place left = side(set);
        take('=');
        const Place right = side(set);
        all = [all, left, right](Positions& at) { return (!all || all(at)) && left(at) == right(at); };
      } while (peek() == 'a' && word() == "and");
      return all;
    }
    Place side(int& set) {
      if (peek() == '"') {
        const int position = rxinc5::elementPosition(set, quoted());
        if (position == 0) fail("unknown element");
        return [position](Positions&) { return position; };
      }
      const std::size_t start = at_;
      const int slot = slotOf(word());
      if (slot >= 0) {
        set = indices_[slot].set;
        return [slot](Positions& at) { return at[slot]; };
      }
      // The word is no index, so it is read again as the name of a mapping, whose value is a
      // position.
      at_ = start;
      return [value = array(word())](Positions& at) { return static_cast<int>(value(at).constant.value); };
    }

    Equations& equations_;
    std::string text_;
    std::size_t at_ = 0;
    std::vector<Index> indices_;
  };

  std::vector<Text> equations_;
  Definitions definitions_, backsolves_;
  std::map<int, std::vector<Form>> variables_;
};

}  // namespace plain
