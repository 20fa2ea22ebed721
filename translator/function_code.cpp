// Turns the arithmetic of a statement into C++ that gives the same results to the last bit: every operation
// stays where it was written. Sums become loops. One in which nothing can fail is worked out as soon as the
// loops that bind its indices are open, not again and again in the loops inside.

#include "function_code.h"

#include <algorithm>
#include <cctype>

#include "support/failure.h"
#include "support/messages.h"
#include "support/numbers.h"

namespace translation {
namespace {

using language::Argument;
using language::Expression;
using Kind = Expression::Kind;

const Expression& withoutBrackets(const Expression& e) {
  return e.kind == Kind::Bracket ? withoutBrackets(e.operands[0]) : e;
}

/// Neither ID01 nor a number but 0 is ever 0, so a division by them can't fail.
bool isWatched(const Expression& e) {
  if (e.kind != Kind::Divide) return e.kind >= Kind::Power && e.kind <= Kind::Log10;
  const Expression& divisor = withoutBrackets(e.operands[1]);
  return divisor.kind != Kind::Id01 && (divisor.kind != Kind::Number || ovchtr(divisor.text) == 0.0F);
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

bool uses(const Expression& e, int index) {
  const auto isAsked = [index](const Argument& one) {
    return one.kind == Argument::Kind::Index && one.index == index;
  };
  return (e.kind == Kind::Position && e.index == index) || std::ranges::any_of(e.arguments, isAsked) ||
         std::ranges::any_of(e.operands, [index](const Expression& part) { return uses(part, index); });
}

bool isWholeNumber(const Expression& e) {
  return e.kind == Kind::Number && e.text.find_first_of(".eE") == std::string::npos;
}

/// Words that can't name a local: of the language, and of what the generated code uses.
const std::set<std::string> reserved = {
    "NAN",     "NULL",     "EOF",      "INFINITY", "Subset", "Largest", "Smallest", "and",      "asm",
    "assert",  "auto",     "bool",     "break",    "case",   "catch",   "char",     "class",    "const",
    "default", "delete",   "do",       "double",   "else",   "enum",    "errno",    "explicit", "export",
    "extern",  "false",    "float",    "for",      "first",  "frame",   "friend",   "goto",     "id01",
    "if",      "inline",   "int",      "last",     "long",   "new",     "not",      "or",       "private",
    "public",  "register", "return",   "short",    "signed", "sizeof",  "square",   "static",   "std",
    "struct",  "switch",   "template", "this",     "throw",  "true",    "try",      "typeid",   "union",
    "using",   "virtual",  "void",     "while",    "xor"};

constexpr int stripLength = 512;

/// Array 18 of a module is kw_c11::c00018.
std::string arrayName(const char* module, int number) {
  return filled("kw_{}1{}::{}{}", module, (number - 1) / 300 + 1, module, withZeros(number, 5));
}

}  // namespace

int watchedOperations(const Expression& expression) {
  int total = isWatched(expression);
  for (const Expression& operand : expression.operands) total += watchedOperations(operand);
  return total;
}

std::string realPart(const language::Model& model, const Expression& e) {
  const auto named = [](const char* what, const std::string& name) {
    return filled("the {} '{}'", what, name);
  };
  switch (e.kind) {
    case Kind::Number:
      return isWholeNumber(e) ? "" : e.text;
    case Kind::Coefficient: {
      const auto& c = numbered(model.coefficients, e.number);
      return c.type == DataType::Whole ? "" : named("real coefficient", c.name);
    }
    case Kind::Variable:
      return named("variable", numbered(model.variables, e.number).name);
    case Kind::Divide:
      return "a division";
    case Kind::SquareRoot:
    case Kind::Loge:
    case Kind::Log10:
      return "a root or a logarithm";
    default:
      break;
  }
  const std::size_t first = e.kind == Kind::If ? 1 : 0, last = isAggregate(e) ? 1 : e.operands.size();
  for (std::size_t k = first; k < last; ++k) {
    if (std::string part = realPart(model, e.operands[k]); !part.empty()) return part;
  }
  return "";
}

bool gainsFromStrips(const Expression& e, int index) {
  bool hasSum = false, runsAlong = false;
  const auto isAggregateWithin = [](const auto& self, const Expression& one) -> bool {
    return isAggregate(one) ||
           std::ranges::any_of(one.operands, [&](const Expression& part) { return self(self, part); });
  };
  const auto fits = [&](const auto& self, const Expression& one, bool isInSum) -> bool {
    for (std::size_t k = 0; k < one.arguments.size(); ++k) {
      if (one.arguments[k].kind != Argument::Kind::Index || one.arguments[k].index != index) continue;
      if (k > 0) return false;
      runsAlong = true;
    }
    // A sum stays in the strips with all that is summed in it.
    const bool stays = isAggregate(one) && (isInSum || uses(one, index) || watchedOperations(one) > 0);
    if (stays) {
      hasSum = true;
      const bool hasCondition = one.operands.size() > 1;
      if (one.kind != Kind::Sum || (hasCondition && isAggregateWithin(isAggregateWithin, one.operands[0])))
        return false;
    }
    return std::ranges::all_of(one.operands,
                               [&](const Expression& part) { return self(self, part, isInSum || stays); });
  };
  return fits(fits, e, false) && hasSum && runsAlong;
}

bool failsForAll(const Expression& e, int index) {
  if (watchedOperations(e) == 0) return true;
  if (e.kind == Kind::If || e.kind == Kind::And || e.kind == Kind::Or) return false;
  if (isWatched(e) && uses(e.kind == Kind::Divide ? e.operands[1] : e, index)) return false;
  if (isAggregate(e) && e.operands.size() > 1 && uses(e.operands[1], index)) return false;
  return std::ranges::all_of(e.operands,
                             [index](const Expression& part) { return failsForAll(part, index); });
}

std::string coefficientArray(int number) {
  return arrayName("c", number);
}
std::string variableArray(int number) {
  return arrayName("v", number);
}
std::string updatedArray(int coefficient) {
  return arrayName("u", coefficient);
}

FunctionCode::FunctionCode(const language::Model& model, const std::vector<language::Index>& indices,
                           std::set<std::string> taken)
    : model_(model), indices_(indices), taken_(std::move(taken)), scopes_(1) {
  taken_.insert(reserved.begin(), reserved.end());
  std::map<std::string, std::string> names;  // indices of separate sums may share a name
  for (const language::Index& index : indices) {
    std::string& name = names[index.name];
    if (name.empty()) name = unique(index.name);
    indexNames_.push_back(name);
  }
}

std::string FunctionCode::unique(std::string name) {
  for (char& c : name) {
    if (!std::isalnum(static_cast<unsigned char>(c))) c = '_';
  }
  const std::string wanted = name;
  for (int i = 2; !taken_.insert(name).second; ++i) name = filled("{}_{}", wanted, i);
  return name;
}

std::string FunctionCode::local(const std::string& wantedName, const std::string& type,
                                const std::string& value) {
  std::string& name = locals_[value];
  if (name.empty()) {
    name = unique(wantedName);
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
  if (argument.kind == Argument::Kind::First) {
    const int small = numbered(model_.subsets, *relation).small;
    text = local("the_" + setName(small), "const int", filled("onlyElement({})", *relation));
    ++relation;
  }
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

/// Without arguments a coefficient that has some stands for its array.
std::string FunctionCode::coefficient(int number, const std::vector<Argument>& arguments) {
  const language::CoefficientDeclaration& c = numbered(model_.coefficients, number);
  const std::string array = coefficientArray(number);
  if (c.sets.empty())
    return local(c.name, c.type == DataType::Whole ? "const int" : "const float", array + ".value()");
  return element(local(c.name, "const auto", array + ".values()"), arguments);
}

std::string FunctionCode::component(const std::vector<int>& sets, const std::vector<Argument>& arguments) {
  if (arguments.empty()) return "1";
  std::size_t k = arguments.size() - 1;
  std::string text = position(arguments[k]);
  while (k-- > 0) text = filled("{} + {} * ({} - 1)", position(arguments[k]), size(sets[k]), text);
  return text;
}

void FunctionCode::open(const std::vector<language::Quantifier>& loops) {
  std::vector<const Expression*> tests;
  for (auto loop = loops.begin(); loop != loops.end(); ++loop) {
    const std::string& name = index(loop->index);
    const std::string end = size(numbered(indices_, loop->index).set);
    scopes_.push_back({filled("for (int {} = 1; {} <= {}; ++{})", name, name, end, name), loop->index, {}});
    for (const Expression& test : loop->condition) tests.insert(tests.begin(), &test);  // as written
    std::erase_if(tests, [&](const Expression* test) {
      const bool mustWait = std::any_of(loop + 1, loops.end(), [test](const language::Quantifier& inner) {
        return uses(*test, inner.index);
      });
      if (!mustWait) require(*test);
      return !mustWait;
    });
  }
}

void FunctionCode::openStrips(int place) {
  const std::string end = size(numbered(indices_, place).set);
  strips_ = {place, scopes_.size()};
  scopes_.push_back({filled("for (int first = 1; first <= {}; first += {})", end, stripLength), place, {}});
  plainLine(filled("const int last = std::min(first + {}, {});", stripLength - 1, end));
}

void FunctionCode::close() {
  const Scope inner = std::move(scopes_.back());
  scopes_.pop_back();
  plainLine(inner.opening + " {");
  for (const std::string& text : inner.lines) plainLine("  " + text);
  plainLine("}");
}

void FunctionCode::plainLine(std::string text) {
  scopes_.back().lines.push_back(std::move(text));
  scopes_.back().endsInStrip = false;
}

/// In strips, lines that follow each other share the loop over the elements.
void FunctionCode::line(std::string text) {
  if (!isInStrips()) return plainLine(std::move(text));
  Scope& scope = scopes_.back();
  if (!scope.endsInStrip) {
    const std::string& name = index(strips_.index);
    plainLine(filled("for (int {} = first; {} <= last; ++{}) {", name, name, name));
    plainLine("}");
    scope.endsInStrip = true;
  }
  scope.lines.insert(scope.lines.end() - 1, "  " + std::move(text));
}

/// Goes on with the loop only where the test holds. The parts of an AND are tested one after the other.
void FunctionCode::require(const Expression& test) {
  if (test.kind == Kind::And) {
    require(test.operands[0]);
    require(test.operands[1]);
    return;
  }
  if (test.kind == Kind::Equal) {
    Expression other = test;
    other.kind = Kind::NotEqual;
    line(filled("if ({}) continue;", condition(other)));
  } else {
    line(filled("if (!({})) continue;", condition(test)));
  }
}

std::string FunctionCode::operand(const Expression& expression, int tightness) {
  const std::string text = real(expression);
  return tightnessOf(expression) < tightness ? '(' + text + ')' : text;
}

std::string FunctionCode::real(const Expression& e) {
  switch (e.kind) {
    case Kind::Number:
      return e.text + (isWholeNumber(e) ? ".0F" : "F");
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
      return '-' + operand(e.operands[0], 4);
    case Kind::Add:
    case Kind::Subtract:
    case Kind::Multiply:
      return binary(e);
    case Kind::Divide:
      return quotient(e);
    case Kind::Sum:
      if (e.countsInIntegers) return filled("static_cast<float>({})", aggregate(e, true));
      return aggregate(e, false);
    case Kind::Product:
    case Kind::Largest:
    case Kind::Smallest:
      return aggregate(e, false);
    case Kind::If:
      return choice(e, false);
    case Kind::Abs:
      return filled("std::fabs({})", real(e.operands[0]));
    case Kind::Id01:
      return filled("id01({})", real(e.operands[0]));
    case Kind::Square:
      return filled("square({})", real(withoutBrackets(e.operands[0])));
    case Kind::Power: {
      const std::string base = real(withoutBrackets(e.operands[0]));
      return watched(e, "power", base + ", " + real(withoutBrackets(e.operands[1])), false);
    }
    case Kind::SquareRoot:
      return watched(e, "squareRoot", real(e.operands[0]), false);
    case Kind::Loge:
      return watched(e, "loge", real(e.operands[0]), false);
    case Kind::Log10:
      return watched(e, "log10", real(e.operands[0]), false);
    default:
      failInternally("E-A condition stands for a number");
  }
}

std::string FunctionCode::binary(const Expression& e) {
  const int tightness = tightnessOf(e);
  const char* const sign = e.kind == Kind::Add ? " + " : e.kind == Kind::Subtract ? " - " : " * ";
  const std::string left = operand(e.operands[0], tightness);
  return left + sign + operand(e.operands[1], tightness + 1);
}

std::string FunctionCode::quotient(const Expression& e) {
  if (!isWatched(e)) {
    const std::string numerator = operand(e.operands[0], 2);
    return numerator + " / " + operand(e.operands[1], 3);
  }
  const std::string numerator = real(withoutBrackets(e.operands[0]));
  return watched(e, "divide", numerator + ", " + real(withoutBrackets(e.operands[1])), false);
}

/// A watched operation is a call that knows the indices in force. Where there are several, each gets a line
/// of its own, since the order in which C++ works out the parts of an expression is open.
std::string FunctionCode::watched(const Expression& e, std::string_view action, const std::string& operands,
                                  bool inWhole) {
  std::vector<int> places = reported_;
  std::erase_if(places, [this](int place) { return std::ranges::count(scopes_, place, &Scope::index) == 0; });
  places.insert(places.end(), sums_.rbegin(), sums_.rend());
  std::string table, positions;
  for (int place : places) {
    const language::Index& one = numbered(indices_, place);
    if (!table.empty()) table += ", ";
    table += filled("{\"{}\", {}}", one.name, one.set);
    positions += ", " + index(place);
  }
  const std::string name = unique(filled("{}{}", action, e.ordinal));
  head_.push_back(filled("static constexpr frame::Operation {}{{}, {{{}}}};", name, e.ordinal, table));
  const std::string text = filled("arithmetic.{}({}, {}{})", action, operands, name, positions);
  if (watched_ == 1) return text;
  const char* const type = inWhole ? "int" : "float";
  std::string value = unique("result");
  if (isInStrips()) {
    value = forEachInStrip(type, value);
    line(filled("{} = {};", value, text));
  } else {
    line(filled("const {} {} = {};", type, value, text));
  }
  return value;
}

/// A local of which every element of a strip has its own.
std::string FunctionCode::forEachInStrip(const char* type, const std::string& name) {
  head_.push_back(filled("{} {}[{}];", type, name, stripLength));
  return filled("{}[{} - first]", name, index(strips_.index));
}

/// The innermost loop that binds an index of the sum; the innermost of all when the sum has to stay where it
/// is.
std::size_t FunctionCode::outermostScope(const Expression& sum) const {
  std::size_t depth = 0;
  const auto visit = [&](const auto& self, const Expression& e) -> void {
    const auto use = [&](int place) {
      for (std::size_t scope = scopes_.size(); scope-- > depth;) {
        if (scopes_[scope].index == place) depth = scope;
      }
    };
    if (e.kind == Kind::Position) use(e.index);
    if (e.kind == Kind::Coefficient && e.number == changed_) depth = scopes_.size() - 1;
    for (const Argument& argument : e.arguments) {
      if (argument.kind == Argument::Kind::Index) use(argument.index);
      if (argument.mapping != 0 && argument.mapping == changed_) depth = scopes_.size() - 1;
    }
    for (const Expression& operand : e.operands) self(self, operand);
  };
  visit(visit, sum);
  return watchedOperations(sum) > 0 ? scopes_.size() - 1 : depth;
}

std::string FunctionCode::aggregate(const Expression& e, bool inWhole) {
  const auto here = scopes_.begin() + static_cast<std::ptrdiff_t>(outermostScope(e)) + 1;
  std::vector<Scope> inner(std::make_move_iterator(here), std::make_move_iterator(scopes_.end()));
  scopes_.erase(here, scopes_.end());

  const char* const type = inWhole ? "int" : "float";
  const bool isExtreme = e.kind == Kind::Largest || e.kind == Kind::Smallest;
  std::string total = unique(e.kind == Kind::Sum       ? "sum"
                             : e.kind == Kind::Product ? "product"
                             : e.kind == Kind::Largest ? "largest"
                                                       : "smallest");
  if (isInStrips()) {
    total = forEachInStrip(type, total);
    line(total + " = 0;");
  } else if (isExtreme) {
    line(filled("{}<{}> {};", e.kind == Kind::Largest ? "Largest" : "Smallest", type, total));
  } else {
    line(filled("{} {} = {};", type, total, e.kind == Kind::Sum ? 0 : 1));
  }
  language::Quantifier loop{e.index, {}};
  if (e.operands.size() > 1) loop.condition.push_back(e.operands[1]);
  sums_.push_back(e.index);
  open({loop});
  const Expression& term = e.operands[0];
  if (isExtreme) {
    line(filled("{}.take({});", total, inWhole ? whole(term) : real(term)));
  } else if (inWhole) {
    line(filled("{} = ovintop('{}', {}, {});", total, e.kind == Kind::Sum ? '+' : '*', total, whole(term)));
  } else if (e.kind == Kind::Product) {
    line(filled("{} *= {};", total, real(term)));
  } else {
    addUp(total, term);
  }
  close();
  sums_.pop_back();
  scopes_.insert(scopes_.end(), std::make_move_iterator(inner.begin()), std::make_move_iterator(inner.end()));
  return isExtreme ? total + ".value()" : total;
}

/// The parts of the term that + and - join go into the total one after the other; brackets keep theirs
/// together.
void FunctionCode::addUp(const std::string& total, const Expression& term) {
  std::vector<std::pair<const char*, const Expression*>> parts;
  const Expression* left = &term;
  for (; left->kind == Kind::Add || left->kind == Kind::Subtract; left = &left->operands[0]) {
    parts.emplace_back(left->kind == Kind::Add ? " + " : " - ", &left->operands[1]);
  }
  std::string text = real(*left);
  const std::string first = parts.empty() ? total + " += " : total + " = " + total + " + ";
  for (auto part = parts.rbegin(); part != parts.rend(); ++part)
    text += part->first + operand(*part->second, 2);
  line(first + text + ';');
}

std::string FunctionCode::whole(const Expression& e) {
  switch (e.kind) {
    case Kind::Number:
      return e.text;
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
    case Kind::Power: {
      const std::string base = whole(withoutBrackets(e.operands[0]));
      return watched(e, "wholePower", base + ", " + whole(withoutBrackets(e.operands[1])), true);
    }
    case Kind::Abs:
      return filled("std::abs({})", whole(e.operands[0]));
    case Kind::Id01:
      return filled("id01({})", whole(e.operands[0]));
    case Kind::If:
      return choice(e, true);
    case Kind::Sum:
    case Kind::Product:
    case Kind::Largest:
    case Kind::Smallest:
      return aggregate(e, true);
    default:
      failInternally("E-Not a whole number");
  }
}

std::string FunctionCode::condition(const Expression& e) {
  static const std::map<Kind, const char*> signs = {{Kind::Less, " < "},
                                                    {Kind::Greater, " > "},
                                                    {Kind::LessOrEqual, " <= "},
                                                    {Kind::Equal, " == "},
                                                    {Kind::GreaterOrEqual, " >= "},
                                                    {Kind::NotEqual, " != "},
                                                    {Kind::And, " && "},
                                                    {Kind::Or, " || "}};
  if (e.kind == Kind::Bracket) return '(' + condition(e.operands[0]) + ')';
  if (e.kind == Kind::Not) return "!(" + condition(e.operands[0]) + ')';
  const std::string sign = signs.at(e.kind);
  if (e.kind == Kind::And || e.kind == Kind::Or) {
    if (watched_ > 1 && watchedOperations(e.operands[1]) > 0) return both(e);
    const std::string left = '(' + condition(e.operands[0]) + ')';
    return left + sign + '(' + condition(e.operands[1]) + ')';
  }
  const bool inWhole = realPart(model_, e).empty();
  const std::string left = inWhole ? whole(e.operands[0]) : real(e.operands[0]);
  return left + sign + (inWhole ? whole(e.operands[1]) : real(e.operands[1]));
}

/// An AND or OR whose right side needs lines of its own, which run only when the left side leaves it open.
std::string FunctionCode::both(const Expression& e) {
  const std::string test = unique("test");
  line(filled("bool {} = {};", test, condition(e.operands[0])));
  scopes_.push_back({filled("if ({}{})", e.kind == Kind::And ? "" : "!", test), 0, {}});
  line(filled("{} = {};", test, condition(e.operands[1])));
  close();
  return test;
}

std::vector<std::string> FunctionCode::lines() const {
  std::vector<std::string> all = head_;
  all.insert(all.end(), scopes_[0].lines.begin(), scopes_[0].lines.end());
  return all;
}

/// A value that can fail is only worked out where the condition holds.
std::string FunctionCode::choice(const Expression& e, bool inWhole) {
  const Expression& value = e.operands[1];
  const char* const zero = inWhole ? "0" : "0.0F";
  const auto text = [&] { return inWhole ? whole(value) : real(value); };
  const std::string test = condition(e.operands[0]);
  if (watchedOperations(value) == 0) return filled("({} ? {} : {})", test, text(), zero);
  const std::string part = unique("part");
  line(filled("{} {} = 0;", inWhole ? "int" : "float", part));
  scopes_.push_back({filled("if ({})", test), 0, {}});
  line(filled("{} = {};", part, text()));
  close();
  return part;
}

}  // namespace translation
