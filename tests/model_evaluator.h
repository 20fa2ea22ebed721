/*
 * Walks the expression trees recursively and keeps the results in plain arrays of floats. For each
 * statement or equation, bind() sets up the indices, forAll() steps them through their sets, and
 * real() and holds() work out numbers and conditions at the current positions. Sums and the like
 * step their own indices in the same shared list. Set sizes come from rxinc5, so they must be
 * known before an evaluator is made. Statements must run in the order of the model, because values
 * and zero-divide defaults carry over from one to the next.
 */
#pragma once
// Works out the statements of a model straight from its tree, one element at a time. It shares nothing with
// the code that the translator writes, so that both can be held against each other to the last bit.

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <stdexcept>
#include <vector>

#include "parser/model_tree.h"
#include "registry/rxinc5.h"
#include "statements/submatrix.h"

class ModelEvaluator {
 public:
  // An array without sets has no sizes and holds a single value.
  struct Values {
    std::vector<int> sizes;
    std::vector<float> values;
  };
  std::vector<Values> coefficients, variables, changes;  ///< by number, from 0

  explicit ModelEvaluator(const language::Model& model) {
    for (const auto& c : model.coefficients) coefficients.push_back(blank(c.sets));
    for (const auto& v : model.variables) variables.push_back(blank(v.sets));
    // An update writes its result here and leaves the coefficient itself as it was; the shapes are
    // therefore the same.
    changes = coefficients;
  }

  /// Works out a formula, a backsolve or the change of an update; takes in the default of a division by zero.
  void run(const language::Statement& s) {
    using Kind = language::Statement::Kind;
    // A default stays in force until another such statement replaces it; the flags of a later
    // statement decide whether it is used.
    if (s.kind == Kind::ZeroDivide) (s.zeroByZero ? zeroByZero_ : nonzeroByZero_) = std::stof(s.value);
    if (s.kind != Kind::Formula && s.kind != Kind::Backsolve && s.kind != Kind::Update) return;
    rule_ = s.zeroDivide;
    bind(s.indices);
    auto& arrays = s.kind == Kind::Formula ? coefficients : s.kind == Kind::Backsolve ? variables : changes;
    // Starting from a copy also keeps the old value of each element that the conditions leave out.
    Values result = arrays[s.number - 1];  // the formula uses the values from before it
    forAll(s.quantifiers, 0, [&] { element(result, s.target) = real(s.expression); });
    arrays[s.number - 1] = std::move(result);
  }

  /// What an equation holds of a variable, row by row, without zeros.
  std::vector<Entry> entries(const language::Equation& equation, const language::Submatrix& part) {
    std::vector<Entry> result;
    // Clears the rule that the last statement left behind, so that a division by zero in a
    // coefficient does not follow it.
    rule_ = {};
    bind(equation.indices);
    int row = 0;
    const Values& columns = variables[part.variable - 1];
    forAll(equation.rows, 0, [&] {
      // Only rows that pass their conditions are counted, so the row numbers run from 1 without
      // gaps.
      ++row;
      forAll(part.over, 0, [&] {
        const float value = real(part.coefficient);
        if (value != 0) result.push_back({row, static_cast<int>(offset(columns, part.arguments)) + 1, value});
      });
    });
    return result;
  }

 private:
  void bind(const std::vector<language::Index>& indices) {
    bound_ = indices;
    // Indices are numbered from 1, hence the extra place; place 0 stays unused.
    indices_.assign(indices.size() + 1, 0);
  }

  /// Calls the action for all elements that the quantifiers allow, outermost loop first. A condition may ask
  /// for an index of a loop inside.
  void forAll(const std::vector<language::Quantifier>& loops, std::size_t depth,
              const std::function<void()>& action) {
    // Conditions are tested only here, when all loops have a position. With no loops at all the
    // action runs once, which serves statements for a single value; an empty set means that it
    // never runs.
    if (depth == loops.size()) {
      const auto isAllowed = [this](const language::Quantifier& loop) {
        return loop.condition.empty() || holds(loop.condition[0]);
      };
      if (std::ranges::all_of(loops, isAllowed)) action();
      return;
    }
    const int place = loops[depth].index;
    for (int i = 1; i <= sizeOf(place); ++i) {
      at(place) = i;
      forAll(loops, depth + 1, action);
    }
  }

  // The steps build on each other: first the element or index, then the mapping, then the subset
  // relations, last the offset. With an index at 2, a mapping that holds 5 there, no relations and
  // an offset of 1, the result is 6.
  int position(const language::Argument& argument) {
    int result = argument.element;
    if (argument.kind == language::Argument::Kind::Index) result = at(argument.index);
    if (argument.kind == language::Argument::Kind::First) result = 1;
    if (argument.mapping != 0) {
      const Values& mapping = coefficients[argument.mapping - 1];
      result = static_cast<int>(mapping.values.at(result - 1));
    }
    // Each relation has its own stretch in the table. If it starts at 11, position 3 is looked up
    // in entry 13, and the next relation starts from what was found there.
    for (int relation : argument.subsets) result = rxinc6::ssmp(rxinc5::ssmpst(relation) + result - 1);
    return result + argument.offset;
  }

  float real(const language::Expression& e) {
    using Kind = language::Expression::Kind;
    const auto part = [&](std::size_t i) { return real(e.operands[i]); };
    switch (e.kind) {
      case Kind::Number:
        return std::stof(e.text);
      case Kind::Coefficient:
        return element(coefficients[e.number - 1], e.arguments);
      case Kind::Variable:
        return element(variables[e.number - 1], e.arguments);
      case Kind::Position:
        return static_cast<float>(at(e.index));
      case Kind::Element:
        return static_cast<float>(position(e.arguments[0]));
      case Kind::Bracket:
        return part(0);
      case Kind::Negate:
        return -part(0);
      case Kind::Abs:
        return std::fabs(part(0));
      case Kind::Id01: {
        const float x = part(0);
        return x == 0 ? 1 : x;
      }
      case Kind::Square: {
        const float x = part(0);
        return x * x;
      }
      case Kind::Power:
        return std::pow(part(0), part(1));
      case Kind::SquareRoot:
        return std::sqrt(part(0));
      case Kind::Loge:
        return std::log(part(0));
      case Kind::Log10:
        return std::log10(part(0));
      case Kind::If:
        // When the condition fails, the value is not worked out at all, so nothing in it can
        // divide by zero or reach outside an array.
        return holds(e.operands[0]) ? part(1) : 0;
      case Kind::Sum:
        return sum(e);
      case Kind::Product:
      case Kind::Largest:
      case Kind::Smallest:
        return chosen(e);
      // Both operands are worked out before the kind is known. A comparison that ends up here is
      // an error in the tree.
      default: {
        const float a = part(0), b = part(1);
        if (e.kind == Kind::Add) return a + b;
        if (e.kind == Kind::Subtract) return a - b;
        if (e.kind == Kind::Multiply) return a * b;
        if (e.kind == Kind::Divide) return quotient(a, b);
        throw std::logic_error("a condition stands for a number");
      }
    }
  }

  Values blank(const std::vector<int>& sets) const {
    Values result;
    std::size_t count = 1;
    for (int set : sets) {
      result.sizes.push_back(rxinc5::ssz(set));
      // A size below zero counts as zero, so one empty set leaves the array without values. Sizes
      // 3 and 2 give 6 zeros.
      count *= static_cast<std::size_t>(std::max(0, rxinc5::ssz(set)));
    }
    result.values.assign(count, 0);
    return result;
  }

  int& at(int place) { return indices_.at(place); }
  int sizeOf(int place) const { return rxinc5::ssz(bound_[place - 1].set); }

  // The first argument runs fastest: with sizes 3 and 2, element (2, 2) lies at 1 + 3 * 1 = 4.
  // Each position must lie within its own size, since the check in element() covers only the array
  // as a whole.
  std::size_t offset(const Values& array, const std::vector<language::Argument>& arguments) {
    std::size_t result = 0, step = 1;
    for (std::size_t k = 0; k < arguments.size(); ++k) {
      result += step * static_cast<std::size_t>(position(arguments[k]) - 1);
      step *= static_cast<std::size_t>(array.sizes[k]);
    }
    return result;
  }
  float& element(Values& array, const std::vector<language::Argument>& arguments) {
    return array.values.at(offset(array, arguments));
  }

  // Zero by zero and nonzero by zero have separate defaults. With a nonzero default of 2, 5 / 0
  // gives 2 if the statement's rule asks for it and otherwise 1.
  float quotient(float a, float b) {
    if (b != 0) return a / b;
    if (a == 0) return rule_.zeroByZero ? zeroByZero_ : 1;
    return rule_.nonzeroByZero ? nonzeroByZero_ : 1;
  }

  float sum(const language::Expression& e) {
    float total = 0;
    for (int i = 1; i <= sizeOf(e.index); ++i) {
      at(e.index) = i;
      // The condition is the second operand and may use the index just set.
      if (e.operands.size() > 1 && !holds(e.operands[1])) continue;
      total = added(total, e.operands[0]);
    }
    return total;
  }

  /// PROD, MAXS and MINS.
  float chosen(const language::Expression& e) {
    using Kind = language::Expression::Kind;
    std::vector<float> terms;
    for (int i = 1; i <= sizeOf(e.index); ++i) {
      at(e.index) = i;
      if (e.operands.size() == 1 || holds(e.operands[1])) terms.push_back(real(e.operands[0]));
    }
    if (e.kind == Kind::Product) return std::accumulate(terms.begin(), terms.end(), 1.0F, std::multiplies());
    // Without terms the largest and smallest are 0, while a product is 1. The test must come
    // first, as max and min need at least one term.
    if (terms.empty()) return 0;
    return e.kind == Kind::Largest ? std::ranges::max(terms) : std::ranges::min(terms);
  }

  /// The parts that + and - join go into the total one by one.
  float added(float total, const language::Expression& term) {
    using Kind = language::Expression::Kind;
    // Floats round at each step, so the order shows in the last bits and beyond: from a total of
    // 1e8, adding -1e8 and then 1 gives 1, but adding their rounded sum gives 0. A term in
    // brackets is not taken apart and goes in as one number.
    if (term.kind == Kind::Add) return added(total, term.operands[0]) + real(term.operands[1]);
    if (term.kind == Kind::Subtract) return added(total, term.operands[0]) - real(term.operands[1]);
    return total + real(term);
  }

  bool holds(const language::Expression& e) {
    using Kind = language::Expression::Kind;
    if (e.kind == Kind::Bracket) return holds(e.operands[0]);
    if (e.kind == Kind::Not) return !holds(e.operands[0]);
    // The right side is not worked out when the left one decides.
    if (e.kind == Kind::And) return holds(e.operands[0]) && holds(e.operands[1]);
    if (e.kind == Kind::Or) return holds(e.operands[0]) || holds(e.operands[1]);
    const float a = real(e.operands[0]), b = real(e.operands[1]);
    switch (e.kind) {
      case Kind::Less:
        return a < b;
      case Kind::Greater:
        return a > b;
      case Kind::LessOrEqual:
        return a <= b;
      case Kind::GreaterOrEqual:
        return a >= b;
      case Kind::Equal:
        return a == b;
      default:
        return a != b;
    }
  }

  std::vector<language::Index> bound_;
  std::vector<int> indices_;
  language::ZeroDivide rule_;
  // Unlike rule_ and the indices, these two outlive the statement.
  float zeroByZero_ = 0, nonzeroByZero_ = 0;
};
