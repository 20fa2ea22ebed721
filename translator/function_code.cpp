// Writes steps as C++ that gives the same results as the model's statement, to the last bit: every operation
// stays where it was written.

#include "function_code.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "facts.h"
#include "parser/expressions.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/numbers.h"

namespace translation {
namespace {

using language::Argument;
using language::Expression;
using Kind = Expression::Kind;

// Values that differ by element live in arrays of this length while a strip is worked on, so it
// bounds their memory: 512 floats of 4 bytes take 2048 bytes.
constexpr int stripLength = 512;

const char* cppType(ValueType type) {
  return type == ValueType::Real ? "float" : type == ValueType::Whole ? "int" : "bool";
}

/// How tightly an expression's text holds together: 1 sums, 2 products, 3 signs, 4 what needs no brackets.
int tightnessOf(const Expression& e) {
  switch (e.kind) {
    case Kind::Add:
    case Kind::Subtract:
      return 1;
    case Kind::Multiply:
      return 2;
    case Kind::Divide:
      return isWatched(e) ? 4 : 2;
    case Kind::Negate:
      return 3;
    default:
      return 4;
  }
}

/// Array 18 of a module is kw_c11::c00018.
std::string arrayName(const char* module, int number) {
  // Modules hold 300 arrays apiece. Number 18 gives 17 / 300 + 1 = 1, so kw_c11; number 300 is
  // still there, and 301 gives 300 / 300 + 1 = 2, so kw_c12::c00301.
  return filled("kw_{}1{}::{}{}", module, (number - 1) / 300 + 1, module, withZeros(number, 5));
}

}  // namespace

std::string coefficientArray(int number) {
  return arrayName("c", number);
}
std::string variableArray(int number) {
  return arrayName("v", number);
}
std::string updatedArray(int coefficient) {
  return arrayName("u", coefficient);
}

std::string realConstant(const std::string& number) {
  if (ovchtr(number) == 0.0F) return "0.0F";  // also what is too small for a real
  // 5 becomes 5.0F, and 1e3 becomes 1e3F. Without the F the constant would be a double, and the
  // operation around it would be done in double precision, with other last bits.
  return number + (number.find_first_of(".eE") == std::string::npos ? ".0F" : "F");
}

FunctionCode::FunctionCode(const language::Model& model, const std::vector<language::Index>& indices)
    : model_(model), indices_(indices) {
  std::map<std::string, std::string> names;  // indices of separate sums may share a name
  for (const language::Index& index : indices) {
    // Indices of one name get one C++ name here, made when the name is first met; writeTotal gives
    // a new one where two of them would be open at the same time.
    std::string& name = names[index.name];
    if (name.empty()) name = ofModel(index.name);
    indexNames_.push_back(name);
  }
}

std::string FunctionCode::unique(const std::string& wanted, const char* end) {
  std::string name = wanted + end;
  for (int i = 2; !taken_.insert(name).second; ++i) name = filled("{}_{}{}", wanted, i, end);
  return name;
}

/// Names of the model end in "_" here. So they are no words of C++, nor names that this code uses itself.
std::string FunctionCode::ofModel(std::string name) {
  for (char& c : name) {
    // Two names may become the same here, such as a-b and a@b; unique keeps them apart. The cast
    // is needed because isalnum isn't defined for negative characters.
    if (!std::isalnum(static_cast<unsigned char>(c))) c = '_';
  }
  return unique(name, "_");
}

std::string FunctionCode::local(const std::string& wantedName, const std::string& type,
                                const std::string& value) {
  // The value's text is the key, so the same value is declared once, whatever name was wanted. The
  // declaration goes to the head of the routine, so the value mustn't depend on a loop's index.
  // Locals that it names are there already, since its text was made before.
  std::string& name = locals_[value];
  if (name.empty()) {
    name = ofModel(wantedName);
    head_.push_back(filled("{} {} = {};", type, name, value));
  }
  return name;
}

std::string FunctionCode::size(int set) {
  return local(numbered(model_.sets, set).name, "const int", filled("rxinc5::ssz({})", set));
}

std::string FunctionCode::position(const Argument& argument) {
  std::string text =
      argument.kind == Argument::Kind::Index ? index(argument.index) : std::to_string(argument.element);
  auto relation = argument.subsets.begin();
  const auto setName = [this](int set) { return numbered(model_.sets, set).name; };
  // The first relation of such an argument leads to the set whose only element is meant. It is
  // used up here, and the loop below goes on with the next.
  if (argument.kind == Argument::Kind::First) {
    const int small = numbered(model_.subsets, *relation).small;
    text = local("the_" + setName(small), "const int", filled("onlyElement({})", *relation));
    ++relation;
  }
  // A mapping is looked up first, then the subsets carry the position into bigger sets, and the
  // offset is added last. With mapping M, A inside B and offset 1, index i gives A_in_B_(M_(i_)) +
  // 1.
  if (argument.mapping != 0) text = filled("{}({})", coefficient(argument.mapping, {}), text);
  for (; relation != argument.subsets.end(); ++relation) {
    const language::SubsetDeclaration& subset = numbered(model_.subsets, *relation);
    const std::string name = setName(subset.small) + "_in_" + setName(subset.big);
    text = filled("{}({})", local(name, "const Subset", filled("Subset({})", *relation)), text);
  }
  if (argument.offset != 0)
    text += filled(" {} {}", argument.offset < 0 ? "-" : "+", std::abs(argument.offset));
  return text;
}

std::string FunctionCode::element(const std::string& array, const std::vector<Argument>& arguments) {
  if (arguments.empty()) return array;
  std::string text = array + '(';
  for (const Argument& argument : arguments) {
    if (text.back() != '(') text += ", ";
    text += position(argument);
  }
  return text + ')';
}

/// Whether the formula's loops lead to this value at another time than they use it.
bool FunctionCode::mayBeReplaced(int number, const std::vector<Argument>& arguments) const {
  // X(i) = SUM(j, X(j)) reads elements that the loop over i may have overwritten, so it says yes;
  // X(i) = X(i) + 1 says no, as it reads what it is about to replace. Another period of the same
  // index says no at once, whatever the other arguments are.
  if (!formula_ || number != formula_->number) return false;
  bool isOther = arguments.empty();  // the whole array, of a mapping
  for (std::size_t k = 0; k < arguments.size(); ++k) {
    const Argument &given = formula_->target[k], &used = arguments[k];
    if (used.index == given.index && used.offset != given.offset) return false;  // of another period
    isOther |= given.kind == Argument::Kind::Index && used != given;
  }
  return isOther;
}

/// Without arguments a coefficient that has some stands for its array.
std::string FunctionCode::coefficient(int number, const std::vector<Argument>& arguments) {
  const language::CoefficientDeclaration& c = numbered(model_.coefficients, number);
  std::string array = coefficientArray(number);
  if (c.sets.empty())
    return local(c.name, c.type == DataType::Whole ? "const int" : "const float", array + ".value()");
  if (mayBeReplaced(number, arguments)) array = local(c.name + "_before", "auto", array);
  return element(local(c.name, "const auto", array + ".values()"), arguments);
}

std::string FunctionCode::component(const std::vector<int>& sets, const std::vector<Argument>& arguments) {
  if (arguments.empty()) return "1";
  std::size_t k = arguments.size() - 1;
  // Built from the last argument back to the first, which runs fastest; all counts start at 1. For
  // sizes 4 and 3, position (2, 3) is 2 + 4 * (3 - 1) = 10.
  std::string text = position(arguments[k]);
  while (k-- > 0) text = filled("{} + {} * ({} - 1)", position(arguments[k]), size(sets[k]), text);
  return text;
}

std::vector<std::string> FunctionCode::lines(const std::vector<Step>& steps) {
  write(steps);
  std::vector<std::string> all = std::move(head_);
  all.insert(all.end(), lines_.begin(), lines_.end());
  return all;
}

void FunctionCode::plainLine(std::string text) {
  lines_.push_back(std::move(text));
  endsWithElements_ = false;
}

/// In strips, lines that follow each other share the loop over the elements.
void FunctionCode::line(std::string text) {
  if (strips_ == 0) return plainLine(std::move(text));
  if (!endsWithElements_) {
    const std::string& name = index(strips_);
    // The closing bracket is written at once and lines go in before it, so the loop is complete
    // after any of them. The flag is set last, as plainLine clears it.
    plainLine(filled("for (int {} = first; {} <= last; ++{}) {", name, name, name));
    plainLine("}");
    endsWithElements_ = true;
  }
  lines_.insert(lines_.end() - 1, "  " + std::move(text));
}

void FunctionCode::block(const std::string& opening, const std::function<void()>& inner) {
  plainLine(opening + " {");
  const std::size_t begin = lines_.size();
  inner();
  for (std::size_t i = begin; i < lines_.size(); ++i) lines_[i].insert(0, "  ");
  plainLine("}");
}

std::string FunctionCode::loopOver(int place) {
  const std::string& name = index(place);
  return filled("for (int {} = 1; {} <= {}; ++{})", name, name, size(numbered(indices_, place).set), name);
}

/// In strips, what is the same for all elements is worked out once. What follows a test of single elements
/// goes into the same loop.
void FunctionCode::write(const std::vector<Step>& steps) {
  bool isTested = false;
  for (const Step& step : steps) {
    // A watched operation stays in the loop over elements even if its operands don't change, since
    // its call is given the position of the strip's index, which has a name only there.
    const bool isForEach = isTested || step.kind == Step::Kind::Line || !step.value ||
                           usesIndex(*step.value, strips_) || watchedOperations(*step.value) > 0;
    isTested = isTested || (isForEach && step.kind == Step::Kind::Skip);
    // With strips_ at 0 for the moment, line and newValue write plain code outside the element
    // loops. Where there are no strips it is 0 already, and this changes nothing.
    const int strips = std::exchange(strips_, isForEach ? strips_ : 0);
    write(step);
    strips_ = strips;
  }
}

void FunctionCode::write(const Step& step) {
  switch (step.kind) {
    case Step::Kind::Line:
      return line(step.before + (step.value ? text(*step.value, step.type) : "") + step.after);
    case Step::Kind::Loop:
      // An index counts as open while the inside of its loop is written: watched reports the open
      // ones, and writeTotal avoids their names.
      open_.push_back(step.index);
      block(loopOver(step.index), [&] { write(step.inner); });
      return open_.pop_back();
    case Step::Kind::Strips:
      return writeStrips(step);
    case Step::Kind::Skip:
      return line(filled("if ({}) continue;", condition(*step.value, true)));
    case Step::Kind::Result:
      // From here on, real, whole and condition give this name for the expression, which they know
      // by its address. So the tree has to stay where it is until the last step is written.
      made_[step.value] = newValue(step.type, "result", text(*step.value, step.type));
      return;
    case Step::Kind::Total:
      return writeTotal(step);
    case Step::Kind::Choice:
      return writeChoice(step);
  }
}

void FunctionCode::writeStrips(const Step& step) {
  const std::string end = size(numbered(indices_, step.index).set);
  open_.push_back(step.index);
  block(filled("for (int first = 1; first <= {}; first += {})", end, stripLength), [&] {
    // Written while strips_ is still 0, so it stands before the element loops that use it. For
    // 1200 elements the strips are 1 to 512, 513 to 1024 and 1025 to 1200.
    line(filled("const int last = std::min(first + {}, {});", stripLength - 1, end));
    strips_ = step.index;
    write(step.inner);
    strips_ = 0;
  });
  open_.pop_back();
}

/// A local for a value. In strips every element has its own.
std::string FunctionCode::newValue(ValueType type, const std::string& wantedName, const std::string& value) {
  std::string name = unique(wantedName);
  if (strips_ == 0) {
    line(filled("{} {} = {};", cppType(type), name, value));
    return name;
  }
  // The array stands at the head because one element loop may fill it and a later one read it.
  // Element i has place i - first, from 0 to 511.
  head_.push_back(filled("{} {}[{}];", cppType(type), name, stripLength));
  name += filled("[{} - first]", index(strips_));
  line(filled("{} = {};", name, value));
  return name;
}

void FunctionCode::writeTotal(const Step& step) {
  const Expression &e = *step.value, &term = e.operands[0];
  const bool isExtreme = e.kind == Kind::Largest || e.kind == Kind::Smallest, isSum = e.kind == Kind::Sum;
  std::string total;
  if (isExtreme) {
    total = unique(e.kind == Kind::Largest ? "largest" : "smallest");
    line(filled("{}<{}> {};", e.kind == Kind::Largest ? "Largest" : "Smallest", cppType(step.type), total));
  } else {
    total = newValue(step.type, isSum ? "sum" : "product", isSum ? "0" : "1");
  }
  // An index that has its name may be open: of a loop that a condition doesn't see yet.
  std::string& name = indexNames_[step.index - 1];
  // The new name stays in indexNames_, so that what is written later for this index uses it too.
  // For a sum over i in a loop over i, the inner one becomes i_2_ if that is free.
  if (std::ranges::any_of(open_, [&](int place) { return index(place) == name; }))
    name = ofModel(numbered(indices_, step.index).name);
  open_.push_back(step.index);
  block(loopOver(step.index), [&] {
    write(step.inner);
    if (isExtreme) {
      line(filled("{}.take({});", total, text(term, step.type)));
    } else if (step.type == ValueType::Whole) {
      line(filled("{} = ovintop('{}', {}, {});", total, isSum ? '+' : '*', total, whole(term)));
    } else if (isSum) {
      add(total, term);
    } else {
      line(filled("{} *= {};", total, real(term)));
    }
  });
  open_.pop_back();
  made_[&e] = isExtreme ? total + ".value()" : total;
}

/// The parts of the term that + and - join go into the total one after the other; brackets keep theirs
/// together.
void FunctionCode::add(const std::string& total, const Expression& term) {
  std::vector<std::pair<const char*, const Expression*>> parts;
  const Expression* left = &term;
  // Walks down the left sides, which gives the parts from last to first; the loop below turns them
  // round. For the total s, a - b + c becomes s = s + a - b + c, which C++ adds from the left.
  // Written as s += a - b + c, it could round differently.
  for (; left->kind == Kind::Add || left->kind == Kind::Subtract; left = &left->operands[0]) {
    parts.emplace_back(left->kind == Kind::Add ? " + " : " - ", &left->operands[1]);
  }
  std::string sum = parts.empty() ? total + " += " : total + " = " + total + " + ";
  sum += real(*left);
  for (auto part = parts.rbegin(); part != parts.rend(); ++part)
    sum += part->first + operand(*part->second, 2);
  line(sum + ';');
}

/// An IF is 0 where its condition doesn't hold. An AND or OR is what its left side says, unless that leaves
/// it open.
void FunctionCode::writeChoice(const Step& step) {
  const Expression &e = *step.value, &first = e.operands[0];
  const bool isIf = e.kind == Kind::If;
  const std::string left = condition(first),
                    value = newValue(step.type, isIf ? "part" : "test", isIf ? "0" : left);
  block(filled("if ({}{})", e.kind == Kind::Or ? "!" : "", isIf ? left : value), [&] {
    // Steps that the second operand needs, such as its sums, go inside the block, so they aren't
    // run, and can't fail, where the first operand has settled the matter.
    write(step.inner);
    line(filled("{} = {};", value, text(e.operands[1], step.type)));
  });
  made_[&e] = value;
}

std::string FunctionCode::text(const Expression& e, ValueType type) {
  return type == ValueType::Real ? real(e) : type == ValueType::Whole ? whole(e) : condition(e);
}

std::string FunctionCode::operand(const Expression& expression, int tightness) {
  const std::string text = real(expression);
  return tightnessOf(expression) < tightness ? '(' + text + ')' : text;
}

std::string FunctionCode::real(const Expression& e) {
  // A part that an earlier step worked out is a name by now. Looking for it first keeps it from
  // being written a second time.
  if (const auto made = made_.find(&e); made != made_.end())
    return e.countsInIntegers ? filled("static_cast<float>({})", made->second) : made->second;
  switch (e.kind) {
    case Kind::Number:
      return realConstant(e.text);
    case Kind::Coefficient: {
      const bool isWhole = numbered(model_.coefficients, e.number).type == DataType::Whole;
      const std::string text = coefficient(e.number, e.arguments);
      return isWhole ? filled("static_cast<float>({})", text) : text;
    }
    case Kind::Variable: {
      const std::string& name = numbered(model_.variables, e.number).name;
      const std::string array = variableArray(e.number);
      if (e.arguments.empty()) return local(name, "const float", array + ".value()");
      return element(local(name, "const auto", array + ".values()"), e.arguments);
    }
    case Kind::Position:
    case Kind::Element:
      return filled("static_cast<float>({})", whole(e));
    case Kind::Bracket:
      return '(' + real(e.operands[0]) + ')';
    case Kind::Negate:
      // Asking for 4 puts a second sign in brackets: -(-x), where --x would be a decrement.
      return '-' + operand(e.operands[0], 4);
    case Kind::Add:
    case Kind::Subtract:
    case Kind::Multiply: {
      const int tightness = tightnessOf(e);
      const char* const sign = e.kind == Kind::Add ? " + " : e.kind == Kind::Subtract ? " - " : " * ";
      // The left text gets a statement of its own because making text may add names and locals,
      // and C++ leaves open which side of a + it would do first. The right side asks for one more,
      // so a product on the right of a product keeps its brackets and its rounding.
      const std::string left = operand(e.operands[0], tightness);
      return left + sign + operand(e.operands[1], tightness + 1);
    }
    case Kind::Divide: {
      if (isWatched(e)) return watched(e, "divide", ValueType::Real);
      const std::string numerator = operand(e.operands[0], 2);
      return numerator + " / " + operand(e.operands[1], 3);
    }
    case Kind::If: {
      const std::string test = condition(e.operands[0]);
      // C++ works out only the chosen side, so a watched operation in the IF isn't called where
      // the condition fails. The brackets around it all let tightnessOf count an IF as 4.
      return filled("({} ? {} : 0.0F)", test, real(e.operands[1]));
    }
    case Kind::Abs:
      return filled("std::fabs({})", real(e.operands[0]));
    case Kind::Id01:
      return filled("id01({})", real(e.operands[0]));
    case Kind::Square:
      return filled("square({})", real(withoutBrackets(e.operands[0])));
    case Kind::Power:
      return watched(e, "power", ValueType::Real);
    case Kind::SquareRoot:
      return watched(e, "squareRoot", ValueType::Real);
    case Kind::Loge:
      return watched(e, "loge", ValueType::Real);
    case Kind::Log10:
      return watched(e, "log10", ValueType::Real);
    default:
      failInternally("E-A condition stands for a number");
  }
}

/// A watched operation is a call that knows the indices in force: those of the loops, then those of the sums,
/// the innermost first.
std::string FunctionCode::watched(const Expression& e, std::string_view action, ValueType type) {
  std::string call = filled("arithmetic.{}(", action);
  for (const Expression& operand : e.operands) call += text(withoutBrackets(operand), type) + ", ";
  // Places in reported_ come first, in its order, as far as their loops are open; the index of a
  // closed one has no position here. With reported_ 1, 2 and open_ 2, 1, 5, 6, the order is 1, 2,
  // 6, 5.
  std::vector<int> places = reported_;
  std::erase_if(places, [this](int place) { return std::ranges::count(open_, place) == 0; });
  std::copy_if(open_.rbegin(), open_.rend(), std::back_inserter(places),
               [this](int place) { return std::ranges::count(reported_, place) == 0; });
  std::string table, positions;
  for (int place : places) {
    const language::Index& one = numbered(indices_, place);
    if (!table.empty()) table += ", ";
    table += filled("{\"{}\", {}}", one.name, one.set);
    positions += ", " + index(place);
  }
  const std::string name = unique(filled("{}{}", action, e.ordinal));
  // The table lists names and sets in the same order as the positions in the call, because one
  // loop builds both. As a static constant it isn't built again when the routine runs.
  head_.push_back(filled("static constexpr frame::Operation {}{{}, {{{}}}};", name, e.ordinal, table));
  return call + name + positions + ')';
}

std::string FunctionCode::whole(const Expression& e) {
  if (const auto made = made_.find(&e); made != made_.end()) return made->second;
  switch (e.kind) {
    case Kind::Number:
      // Holds for whole numbers alone; condition asks realPart before it chooses this arithmetic.
      return std::to_string(language::wholeNumber(e).value());
    case Kind::Position:
      return index(e.index);
    case Kind::Element:
      return position(e.arguments[0]);
    case Kind::Coefficient:
      return coefficient(e.number, e.arguments);
    case Kind::Bracket:
      return whole(e.operands[0]);
    case Kind::Negate:
      return filled("ovintop('-', 0, {})", whole(e.operands[0]));
    case Kind::Add:
    case Kind::Subtract:
    case Kind::Multiply: {
      const char sign = e.kind == Kind::Add ? '+' : e.kind == Kind::Subtract ? '-' : '*';
      const std::string left = whole(e.operands[0]);
      return filled("ovintop('{}', {}, {})", sign, left, whole(e.operands[1]));
    }
    case Kind::Square:
      return filled("ovintop('^', {}, 2)", whole(withoutBrackets(e.operands[0])));
    case Kind::Power:
      return watched(e, "wholePower", ValueType::Whole);
    case Kind::Abs:
      return filled("std::abs({})", whole(e.operands[0]));
    case Kind::Id01:
      return filled("id01({})", whole(e.operands[0]));
    case Kind::If: {
      const std::string test = condition(e.operands[0]);
      return filled("({} ? {} : 0)", test, whole(e.operands[1]));
    }
    default:
      failInternally("E-Not a whole number");
  }
}

std::string FunctionCode::condition(const Expression& e, bool isDenied) {
  // A denied a < b is !(a < b) and not a >= b, since the two differ when a side is not a number.
  // For equality, != says the same as a denied ==.
  if (isDenied && e.kind != Kind::Equal) return "!(" + condition(e) + ')';
  if (const auto made = made_.find(&e); made != made_.end()) return made->second;
  static const std::map<Kind, const char*> signs = {{Kind::Less, " < "},
                                                    {Kind::Greater, " > "},
                                                    {Kind::LessOrEqual, " <= "},
                                                    {Kind::Equal, " == "},
                                                    {Kind::GreaterOrEqual, " >= "},
                                                    {Kind::NotEqual, " != "},
                                                    {Kind::And, " && "},
                                                    {Kind::Or, " || "}};
  if (e.kind == Kind::Bracket) return '(' + condition(e.operands[0]) + ')';
  if (e.kind == Kind::Not) return condition(e.operands[0], true);
  const std::string sign = isDenied ? " != " : signs.at(e.kind);
  if (e.kind == Kind::And || e.kind == Kind::Or) {
    const std::string left = '(' + condition(e.operands[0]) + ')';
    return left + sign + '(' + condition(e.operands[1]) + ')';
  }
  // One real part on either side makes both sides real: for a whole N, N < 3 compares integers and
  // N < 2.5 compares floats.
  const ValueType type = realPart(model_, e).empty() ? ValueType::Whole : ValueType::Real;
  const std::string left = text(e.operands[0], type);
  return left + sign + text(e.operands[1], type);
}

}  // namespace translation
