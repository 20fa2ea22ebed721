// Expressions of the model language. One reader takes all operators by their ranks and gives a number or a
// condition; whoever wanted the other one complains. What is read stays in the order in which it was written.

#include "parser/expressions.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "registry/subsets.h"
#include "support/failure.h"
#include "support/messages.h"

namespace language {
namespace {

using Kind = Expression::Kind;

// Builds an inner node of the tree. The operands are moved in, so whole branches change their
// owner without being copied.
Expression node(Kind kind, Expressions operands) {
  Expression result;
  result.kind = kind;
  result.operands = std::move(operands);
  return result;
}

constexpr std::size_t mostActive = 10;  ///< indices that a report of an arithmetic error can name

/// How tightly operators bind, the loosest first. NOT and signs stand before what they belong to.
enum Rank { EitherOf = 1, BothOf, Denial, Comparison, Sum, Product, Sign, Power };

struct Operator {
  std::string_view word;
  Rank rank;
  Kind kind;
};
// If a kind has two words, the first is the one that wordOf gives back: "=" and "EQ" both make
// Equal, which is shown as "EQ". The order of the entries matters only for that.
constexpr Operator operators[]{{"OR", EitherOf, Kind::Or},
                               {"AND", BothOf, Kind::And},
                               {"LT", Comparison, Kind::Less},
                               {"GT", Comparison, Kind::Greater},
                               {"LE", Comparison, Kind::LessOrEqual},
                               {"GE", Comparison, Kind::GreaterOrEqual},
                               {"EQ", Comparison, Kind::Equal},
                               {"=", Comparison, Kind::Equal},
                               {"NE", Comparison, Kind::NotEqual},
                               {"+", Sum, Kind::Add},
                               {"-", Sum, Kind::Subtract},
                               {"*", Product, Kind::Multiply},
                               {"/", Product, Kind::Divide},
                               {"^", Power, Kind::Power}};

// This rests on the order of the enumeration: Less and all kinds behind it are conditions, those
// before it are numbers. A new kind must be put on the right side. Brackets say nothing
// themselves, so the test goes on to what they hold.
bool isCondition(const Expression& e) {
  return e.kind == Kind::Bracket ? isCondition(e.operands[0]) : e.kind >= Kind::Less;
}

// A bare index and $POS of it share one kind. The text tells them apart: unjoined fills it for
// $POS, and named leaves it empty.
bool isIndex(const Expression& e) {
  return e.kind == Kind::Position && e.text.empty();
}

/// An index can be compared, but isn't a number: maybe it hides the coefficient that is meant.
void requireNumber(const Expression& e, std::size_t position, bool isCompared = false) {
  if (isCondition(e)) throw Complaint{position, "A condition can't stand for a number."};
  if (e.kind == Kind::Bracket) return requireNumber(e.operands[0], position);
  if (isIndex(e) && !isCompared)
    throw Complaint{position, "This is an index here; $POS of it is its position."};
}
// The position is the one behind the expression, because that is where the missing comparison
// should have come.
void requireCondition(const Expression& e, std::size_t behind) {
  if (!isCondition(e)) throw syntaxError(behind, "Expecting a comparison.");
}

/// What an operator of this rank can join.
void requireOperand(Rank rank, const Expression& e, std::size_t begin, std::size_t behind) {
  // OR, AND and NOT rank below comparisons and work on conditions, while the tighter operators
  // work on numbers. Only for a comparison itself may an operand be a bare index.
  if (rank < Comparison) return requireCondition(e, behind);
  requireNumber(e, begin, rank == Comparison);
}

struct Word {
  std::string_view word;
  Kind kind;
};
constexpr Word aggregates[]{
    {"SUM", Kind::Sum}, {"PROD", Kind::Product}, {"MAXS", Kind::Largest}, {"MINS", Kind::Smallest}};
constexpr Word functions[]{{"IF", Kind::If},           {"ABS", Kind::Abs},   {"ID01", Kind::Id01},
                           {"SQRT", Kind::SquareRoot}, {"LOGE", Kind::Loge}, {"LOG10", Kind::Log10}};

// Works for both kinds of table, as each entry has a word. The result points into the table, or is
// null if the token isn't in it.
template <class Entry, std::size_t size>
const Entry* entryOf(const Token& token, const Entry (&words)[size]) {
  const Entry* const found =
      std::ranges::find_if(words, [&](const Entry& one) { return token.is(one.word); });
  return found == std::end(words) ? nullptr : found;
}

}  // namespace

// The chain holds the relations on the way. It is emptied when there is no way, so callers must go
// by the returned value and not by whether the chain is empty.
bool subsetChain(const Model& model, int from, int to, std::vector<int>& chain, bool inReports) {
  const auto way = wayBetween(from, to, static_cast<int>(model.subsets.size()), [&](int relation) {
    const SubsetDeclaration& one = numbered(model.subsets, relation);
    // A relation of the reports is hidden from the simulation by giving its smaller set as 0, a
    // number that no set has. The search then can't start from it, yet the numbering of relations
    // stays as it is.
    return std::pair(one.postSimulation && !inReports ? 0 : one.small, one.big);
  });
  chain = way.value_or(std::vector<int>());
  return way.has_value();
}

// Gives the complaint back instead of throwing it, and nothing if the sets go together. It looks
// first at whether both are intertemporal, then at the stems of counted periods, and last at sets
// of listed periods. Passing here doesn't yet mean that one set is a subset of the other.
std::optional<Complaint> mixedPeriods(const Model& model, int from, int to, const std::string& what,
                                      std::size_t position, bool inReports) {
  const SetDeclaration &own = numbered(model.sets, from), &wanted = numbered(model.sets, to);
  if (own.intertemporal != wanted.intertemporal) {
    const char *const right = wanted.intertemporal ? "intertemporal" : "non-intertemporal",
                      *const wrong = own.intertemporal ? "intertemporal" : "non-intertemporal";
    return Complaint{position,
                     filled(" Expected {} to range over {} set\n    (either \"{}\" or a subset of \"{}\")\n"
                            "    but it is ranging over {} set \"{}\".",
                            what, right, wanted.name, wanted.name, wrong, own.name)};
  }
  // Both sets agree in this by now, so here neither is intertemporal and periods play no part.
  if (!own.intertemporal) return {};
  const ovmanref::KnownTopic topic("ovd2.7.4");
  const bool isCounted = own.source == SetDeclaration::Source::Periods,
             wantsCounted = wanted.source == SetDeclaration::Source::Periods;
  // Stems matter only where both sets are counted by periods.
  if (isCounted && wantsCounted && !sameName(own.stem, wanted.stem)) {
    return Complaint{
        position,
        filled(" Expected {} to range over a set with intertemporal element\n"
               "  stem \"{}\" (the intertemporal element stem for set \"{}\")\n"
               "   but it is ranging over the set \"{}\" with intertemporal element stem \"{}\".",
               what, wanted.stem, wanted.name, own.name, own.stem),
        topic};
  }
  std::vector<int> chain;
  // A counted set accepts what has got so far. A listed one needs a set that is listed as well and
  // leads to it by declared subsets; counted periods don't fit into fixed elements.
  if (wantsCounted || (!isCounted && subsetChain(model, from, to, chain, inReports))) return {};
  return Complaint{position,
                   filled(" Expected {}\n  to range over \"{}\" or a subset of \"{}\"\n"
                          "   since set \"{}\" has fixed elements.",
                          what, wanted.name, wanted.name, wanted.name),
                   topic};
}

// A coefficient is found before a variable of the same name. Numbers count from 1, so 0 means that
// there is none.
std::optional<Named> arrayNamed(const Model& model, std::string_view name) {
  if (const int coefficient = numberOf(model.coefficients, name)) return CoefficientNo{coefficient};
  if (const int variable = numberOf(model.variables, name)) return VariableNo{variable};
  return {};
}

bool isFunction(std::string_view name) {
  return std::ranges::any_of(functions, [name](const Word& one) { return sameName(one.word, name); });
}

// Turns a kind back into its word for messages. Functions and operators are searched, aggregates
// aren't, so asking for the word of a Sum ends in the failure below.
std::string_view wordOf(Kind operation) {
  const auto* const function = std::ranges::find(functions, operation, &Word::kind);
  if (function != std::end(functions)) return function->word;
  const auto* const sign = std::ranges::find(operators, operation, &Operator::kind);
  require(sign != std::end(operators), "E-Unknown kind of expression");
  return sign->word;
}

// Gives a value only if the whole text is one integer that fits: "12" gives 12, "1.5" stops at the
// point and gives nothing, and so does a number too large for an int. A plain 0 is a value too, so
// callers must not mistake it for none.
std::optional<int> wholeNumber(const Expression& number) {
  int value = 0;
  const char* const end = number.text.data() + number.text.size();
  const auto [last, problem] = std::from_chars(number.text.data(), end, value);
  if (number.kind != Kind::Number || last != end || problem != std::errc{}) return {};
  return value;
}

int ExpressionReader::setNamed(const Token& name) const {
  if (const int set = numberOf(model_.sets, name.text)) return set;
  throw Complaint{name.position, " Unknown set."};
}

// Only active indices are searched. Those of finished aggregates stay in indices_, but their names
// no longer count. Since bind refuses a name that is active, at most one can match.
int ExpressionReader::indexNamed(std::string_view name) const {
  for (auto place = active_.rbegin(); place != active_.rend(); ++place) {
    if (sameName(numbered(indices_, *place).name, name)) return *place;
  }
  return 0;
}

// Gives an index its lasting number and makes it active. The caller has to end its activity:
// aggregate takes it off active_ again, whereas quantifiers leaves its indices active for the
// expression that follows.
int ExpressionReader::bind(const Token& name, int set) {
  if (indexNamed(name.text)) {
    throw Complaint{name.position, " Index is already active.\n  [Give this one another name.]"};
  }
  if (!std::isalpha(static_cast<unsigned char>(name.text[0])))
    throw Complaint{name.position, " Index names must begin with a letter."};
  if (name.text.size() > 12) throw Complaint{name.position, " Indices are limited to 12 characters."};
  // Ten can be active together; the eleventh is refused. Indices that follow each other in
  // separate sums don't add up.
  if (active_.size() == mostActive) throw Complaint{name.position, "Too many indices at once."};
  indices_.push_back({name.text, set});
  // The number is the size after adding, so it counts from 1 and leaves 0 free for "no index".
  active_.push_back(static_cast<int>(indices_.size()));
  return active_.back();
}

std::vector<Quantifier> ExpressionReader::quantifiers() {
  std::vector<Quantifier> result;
  // Each round tries a copy of the scanner, and the real one moves only after both "(" and "ALL"
  // were found. A bracket that begins an ordinary expression is thus left unread.
  for (Scanner ahead = scanner_; ahead.accept("(") && ahead.accept("ALL"); ahead = scanner_) {
    scanner_ = ahead;
    const std::string_view comma = " Expecting ',' as part of a quantifier.";
    scanner_.expect(",", comma);
    const Token index = scanner_.name(" Expecting 'index name' as part of a quantifier.");
    scanner_.expect(",", comma);
    Quantifier quantifier;
    // Binding comes before the condition is read, so a condition can use its own index and those
    // of the quantifiers to its left, but not those to its right.
    quantifier.index = bind(index, setNamed(scanner_.name(" Expecting 'set name' as part of a quantifier.")));
    const Token colon = scanner_.peek();
    if (scanner_.accept(":")) {
      if (scanner_.dialect() == Dialect::CommandFile)
        throw Complaint{colon.position, " Conditionals not allowed here."};
      quantifier.condition.push_back(condition());
    }
    scanner_.expect(")", " Expecting ')' as part of a quantifier.");
    result.push_back(std::move(quantifier));
  }
  // The last one written comes first in the result: (ALL,i,A)(ALL,j,B) is handed over as j, i.
  std::ranges::reverse(result);
  return result;
}

/// The set that an index or a mapping in a comparison leads to; 0 for numbers, and so for $POS.
int ExpressionReader::setOf(const Expression& position) const {
  if (isIndex(position)) return numbered(indices_, position.index).set;
  if (position.kind != Kind::Coefficient) return 0;
  return numbered(model_.coefficients, position.number).codomain;
}

Expression ExpressionReader::expression() {
  // The position is kept from before the reading, so that a complaint points at the start of the
  // expression.
  const std::size_t position = scanner_.peek().position;
  // Starting at Sum leaves comparisons, AND and OR unread for the caller. A condition in brackets
  // still gets through to here, and is refused by requireNumber.
  Expression result = joined(Sum);
  requireNumber(result, position);
  return result;
}

Expression ExpressionReader::condition() {
  // The loosest rank takes in all operators.
  Expression result = joined(EitherOf);
  requireCondition(result, scanner_.peek().position);
  return result;
}

/// An operand, and all that operators of this rank or a tighter one join to it.
Expression ExpressionReader::joined(int rank) {
  constexpr int mostJoined = 5000;  // each makes the tree deeper
  std::size_t begin = scanner_.peek().position;
  // The first operand gets the rank too, as it decides whether NOT may stand here and how far a
  // minus reaches.
  Expression left = operand(rank);
  for (int count = 1;; ++count) {
    const Token sign = scanner_.peek();
    const Operator* const found = entryOf(sign, operators);
    // A looser operator belongs to a caller further up, so it is left unread. In a * b + c the "+"
    // ends the reading of a * b and is then found by the loop that reads sums.
    if (!found || found->rank < rank) return left;
    if (count > mostJoined) throw Complaint{sign.position, "This expression is too long."};
    // The left side is checked before the operator is consumed. In a < b < c the left side of the
    // second "<" is already a condition, so the chain is refused here.
    requireOperand(found->rank, left, begin, sign.position);
    scanner_.next();
    begin = scanner_.peek().position;
    // The right side takes only tighter operators, so equal ranks group from the left: a - b - c
    // is (a - b) - c, and a ^ b ^ c is (a ^ b) ^ c. Comparisons go their own way, since an element
    // or an index needs more care there.
    Expression right = found->rank == Comparison ? compared(left) : joined(found->rank + 1);
    requireOperand(found->rank, right, begin, scanner_.peek().position);
    // Only the text "2" counts. x^2 becomes a Square with one operand, while x^2.0 stays a Power
    // with two.
    const bool isSquare = found->kind == Kind::Power && right.kind == Kind::Number && right.text == "2";
    left = isSquare ? node(Kind::Square, {std::move(left)})
                    : node(found->kind, {std::move(left), std::move(right)});
  }
}

/// Relations that lead an index from one set to another. Those of the reports come last, since the simulation
/// doesn't know them.
bool ExpressionReader::leads(int from, int to, std::vector<int>& chain) const {
  // The second search overwrites the chain of the first, so the chain belongs to the search that
  // succeeded.
  return subsetChain(model_, from, to, chain, false) || subsetChain(model_, from, to, chain);
}

/// Makes of an index or a mapping the position of its element in another set, if that holds all of its own.
bool ExpressionReader::findIn(int set, Expression& position) const {
  Argument found;
  // What is built here is an argument with nothing but an index. Comparing the mapping's own
  // argument with it shows whether that has an offset, a subset or anything else besides.
  found.index = position.index;
  if (!isIndex(position)) {
    found.index = position.arguments[0].index;
    if (position.arguments[0] != found) return false;  // only an index over all that it maps
    found.mapping = position.number;
  }
  // Until here the position is untouched, so a caller can try the other side of the comparison
  // after a failure.
  if (!leads(setOf(position), set, found.subsets)) return false;
  // setOf has been asked already, since the new node no longer holds the index or mapping that it
  // needs. The old one lives on in the argument.
  position = node(Kind::Element, {});
  position.number = set;
  position.arguments.push_back(std::move(found));
  return true;
}

/// The right side of a comparison. An index or a mapping can be compared with an element by name, a mapping
/// also with a number. Where one set holds the other, elements are looked for in the larger one.
Expression ExpressionReader::compared(Expression& left) {
  // This is 0 if the left side is neither an index nor a mapping, and then it can't be compared
  // with an element.
  const int set = setOf(left);
  const Token first = scanner_.peek();
  if (first.kind == Token::Kind::Quoted) {
    if (!set) throw Complaint{first.position, "Only an index or a mapping can be compared with an element."};
    Expression element = node(Kind::Element, {});
    element.number = set;
    element.arguments.push_back(elementOf(set, scanner_.next()));
    return element;
  }
  // The right side is read as a sum, so a further comparison or an AND stays for the caller.
  Expression right = joined(Sum);
  const int other = setOf(right);
  const bool areElements = set && other;
  // Equal sets need no change, and two plain numbers pass here as well, both having 0. A mapping
  // against a number passes too, since neither side is a bare index. An index against a number
  // goes on to the complaint.
  if (set == other || !(areElements || isIndex(left) || isIndex(right))) return right;
  // The left side is looked for in the set of the right one first, and the right side is tried
  // only if that fails. Just one side is rewritten; the left one is the caller's own, which is why
  // it comes by reference.
  if (areElements && (findIn(other, left) || findIn(set, right))) return right;
  throw Complaint{first.position,
                  "An index can be compared only with elements of its set or of a subset,\n"
                  "  which \"Subset A is subset of B;\" declares. $POS of it is a number.\n"
                  "  A mapping needs an index over all that it maps."};
}

Expression ExpressionReader::operand(int rank) {
  // Brackets, signs, NOT and functions all come back through here, so this one count limits how
  // deep the recursion can go, not only the brackets.
  if (++depth_ > mostOpen) throw tooManyBrackets(scanner_.peek().position);
  Expression result = unjoined(rank);
  --depth_;
  return result;
}

Expression ExpressionReader::unjoined(int rank) {
  // NOT is known only where a condition can stand; behind a "+" the rank is too high, and the word
  // is taken as a name. It reaches over one comparison: NOT a = b AND c = d denies just a = b.
  if (rank <= Denial && scanner_.accept("NOT")) {
    Expression denied = joined(Denial);
    requireCondition(denied, scanner_.peek().position);
    return node(Kind::Not, {std::move(denied)});
  }
  if (scanner_.accept("-")) {
    const std::size_t position = scanner_.peek().position;
    // A minus reaches over powers but not over products: -a^2 is -(a^2), and -a * b is (-a) * b.
    // Behind "^" the rank is higher still, so in a^-b^c the sign takes only b, which gives
    // (a^(-b))^c.
    Expression positive = joined(std::max<int>(rank, Sign));
    requireNumber(positive, position);
    return node(Kind::Negate, {std::move(positive)});
  }
  const Token token = scanner_.next();
  if (token.kind == Token::Kind::Integer || token.kind == Token::Kind::Real) {
    Expression number;
    // A number keeps its text as written; wholeNumber and the test for a square rely on that.
    number.text = token.text;
    return number;
  }
  constexpr std::string_view opening = "([{", closing = ")]}";
  if (token.kind == Token::Kind::Operator && token.text.size() == 1) {
    // The place in one string gives the partner in the other, so "[" must be closed by "]".
    // Inside, the reading starts at the loosest rank again, so a bracket can hold a number or a
    // condition, and the user of it checks which.
    if (const auto bracket = opening.find(token.text[0]); bracket != std::string_view::npos) {
      Expression inner = node(Kind::Bracket, {joined(EitherOf)});
      scanner_.expect(closing.substr(bracket, 1));
      return inner;
    }
  }
  if (token.kind == Token::Kind::Position) {
    scanner_.expect("(");
    const Token index = scanner_.name("Expecting an index.");
    scanner_.expect(")");
    Expression position;
    position.kind = Kind::Position;
    // The text marks this as the number of the position and not the bare index, which isIndex
    // would otherwise see.
    position.text = token.text;
    position.index = indexNamed(index.text);
    if (!position.index) throw Complaint{index.position, filled("Unknown index '{}'.", index.text)};
    return position;
  }
  if (const Word* const word = entryOf(token, aggregates)) return aggregate(word->kind);
  // IF is asked for by its word as well, so that it gets to called even if the scanner doesn't
  // count it among the names.
  if (token.is("IF") || token.isName()) return called(token);
  throw syntaxError(token.position, "Expecting a number, a name or a bracket.");
}

// Reads SUM(i, S: condition, expression) and its relatives. The index is active from its binding
// until the closing bracket, so the condition and the expression can both use it.
Expression ExpressionReader::aggregate(Kind kind) {
  scanner_.expect("(");
  const Token index = scanner_.name("Expecting the name of an index.");
  scanner_.expect(",");
  Expression result;
  result.kind = kind;
  result.index = bind(index, setNamed(scanner_.name("Expecting a set.")));
  Expressions condition;
  // The condition is read first but stored last: the expression must be the first operand with or
  // without a condition, and a second operand exists only if there is one.
  if (scanner_.accept(":")) condition.push_back(this->condition());
  scanner_.expect(",");
  result.operands.push_back(expression());
  scanner_.expect(")");
  // From here on the name is free again, and a later sum can use it for another index. The entry
  // in indices_ stays, since the tree refers to it by number.
  active_.pop_back();
  // True for a sum over a whole number, such as SUM(i, S, 1), which counts elements. SUM(i, S,
  // 1.0) isn't one of these.
  result.countsInIntegers = kind == Kind::Sum && wholeNumber(result.operands[0]);
  if (!condition.empty()) result.operands.push_back(std::move(condition[0]));
  return result;
}

/// A function with its arguments; any other word names an index, a coefficient or a variable.
Expression ExpressionReader::called(const Token& word) {
  // The words of functions come first, so an index or coefficient with such a name can't be
  // reached here.
  const Word* const function = entryOf(word, functions);
  if (!function) return named(word);
  scanner_.expect("(");
  Expression result = node(function->kind, {});
  // Only IF has two operands: the condition comes first, and the value behind the comma is read
  // like the argument of the other functions.
  if (function->kind == Kind::If) {
    result.operands.push_back(condition());
    scanner_.expect(",");
  }
  result.operands.push_back(expression());
  scanner_.expect(")");
  return result;
}

Expression ExpressionReader::named(const Token& name) {
  Expression result;
  // Without a bracket an active index wins over a coefficient or variable of the same name. With a
  // bracket it can't be meant, as indices have no arguments.
  if (!scanner_.peek().is("(")) {
    if ((result.index = indexNamed(name.text))) {
      result.kind = Kind::Position;
      return result;
    }
  }
  const std::optional<Named> array = arrayNamed(model_, name.text);
  if (!array) throw Complaint{name.position, filled("Unknown name '{}'.", name.text)};
  result.kind = array->isCoefficient() ? Kind::Coefficient : Kind::Variable;
  result.number = array->number;
  result.arguments = arguments(declarationOf(model_, *array).sets, name);
  return result;
}

std::vector<Argument> ExpressionReader::arguments(const std::vector<int>& sets, const Token& name) {
  std::vector<Argument> result;
  // Made in advance because four places below throw it; it names how many arguments the
  // declaration asks for.
  const Complaint wrongNumber{name.position, filled("'{}' has {} arguments.", name.text, sets.size())};
  if (sets.empty()) {
    if (scanner_.peek().is("(")) throw wrongNumber;
    return result;
  }
  if (!scanner_.accept("(")) throw wrongNumber;
  do {
    // This is asked before reading on, since the next line takes the set that belongs to the new
    // argument from the list.
    if (result.size() == sets.size()) throw wrongNumber;
    result.push_back(argument(sets[result.size()]));
  } while (scanner_.accept(","));
  if (result.size() < sets.size()) throw wrongNumber;
  scanner_.expect(")");
  return result;
}

// Reads one argument, which is an element in quotes, an index or a mapping of an index, the last
// two with an offset if wanted, and finds the chain of subsets that leads it to the wanted set.
Argument ExpressionReader::argument(int wantedSet) {
  const Token token = scanner_.next();
  if (token.kind == Token::Kind::Quoted) {
    const Argument element = elementOf(wantedSet, token);
    // The sign is looked for here to give a clear message; otherwise the caller would only miss a
    // comma or a bracket.
    if (!scanner_.peek().is("+") && !scanner_.peek().is("-")) return element;
    throw Complaint{token.position, " Integer offset not allowed after set element."};
  }
  Argument result;
  int set = 0;
  std::string_view index = token.text;
  Token inner;
  if (scanner_.accept("(")) {
    result.mapping = numberOf(model_.coefficients, token.text);
    // An unknown name gives 0, and a coefficient that maps nothing has 0 as its codomain. In both
    // cases the set stays 0, and the same complaint follows.
    if (result.mapping) set = numbered(model_.coefficients, result.mapping).codomain;
    if (!set) throw Complaint{token.position, filled("'{}' is not a set mapping.", token.text)};
    inner = scanner_.name("Expecting an index.");
    index = inner.text;
    scanner_.expect(")");
  }
  result.index = indexNamed(index);
  if (!result.index) throw Complaint{token.position, filled("Unknown index '{}'.", index)};
  const int indexSet = numbered(indices_, result.index).set;
  if (!result.mapping) {
    set = indexSet;
  } else if (numbered(model_.coefficients, result.mapping).domain != indexSet) {
    const int domain = numbered(model_.coefficients, result.mapping).domain;
    throw Complaint{token.position,
                    filled("'{}' maps elements of {}, and index '{}' runs over {}.", token.text,
                           numbered(model_.sets, domain).name, index, numbered(model_.sets, indexSet).name)};
  }
  const std::string what = result.mapping ? "index expression" : filled("index \"{}\"", index);
  // This goes before the search for subsets, because it can say more exactly what is wrong when
  // periods are mixed with other elements.
  if (const auto mixed = mixedPeriods(model_, set, wantedSet, what, token.position)) throw *mixed;
  if (leads(set, wantedSet, result.subsets)) {
    // Behind a mapping the set is given as 0: where the mapping leads is known only when the
    // program runs, so the ends can't be compared now.
    result.offset = offset(result.mapping ? 0 : set, wantedSet, std::string(index));
    return result;
  }
  throw Complaint{
      token.position,
      filled("{} '{}' {} {}, which isn't declared as a subset of {}.", result.mapping ? "Mapping" : "Index",
             token.text, result.mapping ? "leads to" : "runs over", numbered(model_.sets, set).name,
             numbered(model_.sets, wantedSet).name)};
}

/// How many periods an index is moved by: t+1, t-2. What is known of the ends of both sets must not speak
/// against it; the rest is checked when the program runs. The set is 0 behind a mapping.
int ExpressionReader::offset(int set, int wantedSet, const std::string& index) {
  const Token sign = scanner_.peek();
  if (!sign.is("+") && !sign.is("-")) return 0;
  scanner_.next();
  // The sign is already consumed as a token of its own, so the number is read without it and gets
  // it here.
  const int number = scanner_.integer("Expecting the number of periods.") * (sign.is("-") ? -1 : 1);
  const SetDeclaration& wanted = numbered(model_.sets, wantedSet);
  if (!wanted.intertemporal)
    throw Complaint{sign.position,
                    filled("Only periods can be counted on: set '{}' isn't intertemporal.", wanted.name)};
  if (set == 0) return number;
  const SetDeclaration& own = numbered(model_.sets, set);
  bool leaves = false;
  // Ends can be compared only if they count from the same parameter. If the index runs from p + 1
  // and the wanted set from p, then t-1 reaches p and is fine, while t-2 would reach p - 1 and
  // leaves the set.
  if (own.source == SetDeclaration::Source::Periods && wanted.source == own.source) {
    leaves =
        (own.first.parameter == wanted.first.parameter && own.first.number + number < wanted.first.number) ||
        (own.last.parameter == wanted.last.parameter && own.last.number + number > wanted.last.number);
  } else if (!own.elements.empty() && !wanted.elements.empty()) {
    // Listed sets are compared by place, counted from 1. If the index runs over places 1 to 4 of a
    // set of 5, then t+1 ends at 5 and is fine, while t+2 would end at 6.
    leaves = placeOf(wanted.elements, own.elements.front()) + number < 1 ||
             placeOf(wanted.elements, own.elements.back()) + number > std::ssize(wanted.elements);
  }
  if (!leaves) return number;
  throw Complaint{sign.position, filled("'{}{}{}' leaves the set '{}' while '{}' runs over '{}'.", index,
                                        sign.text, std::abs(number), wanted.name, index, own.name)};
}

/// An element by name. A one-element subset that stands for it is asked when the program runs; else its place
/// in the listed set is fixed.
Argument ExpressionReader::elementOf(int set, const Token& name) const {
  const SetDeclaration& wanted = numbered(model_.sets, set);
  Argument result;
  // This is 0 if the set doesn't list the name, which isn't an error yet: a one-element subset may
  // still supply it.
  result.element = placeOf(wanted.elements, name.text);
  for (const SubsetDeclaration& relation : model_.subsets) {
    const SetDeclaration& small = numbered(model_.sets, relation.small);
    // Only subsets declared directly of this set are considered, and the single element must have
    // the wanted name. The first that fits is taken.
    if (relation.big != set || small.elements.size() != 1 || !sameName(small.elements[0], name.text))
      continue;
    if (relation.postSimulation && result.element) continue;  // its place is known earlier
    // The argument then refers to the first element of that subset through the relation, and its
    // kind tells this apart from a fixed place.
    result.kind = Argument::Kind::First;
    result.subsets = {relation.number};
    return result;
  }
  // This comes after the search, so an element of a counted set can be named if a one-element
  // subset stands for it, but not otherwise.
  if (wanted.source == SetDeclaration::Source::Periods) {
    throw Complaint{name.position,
                    " Intertemporal elements of intertemporal sets are not\n  allowed as arguments.",
                    ovmanref::KnownTopic("ovd2.4.2.4")};
  }
  if (!result.element) {
    throw Complaint{name.position, filled("Set {} has no listed element '{}'.", wanted.name, name.text)};
  }
  result.kind = Argument::Kind::Element;
  return result;
}

}  // namespace language
