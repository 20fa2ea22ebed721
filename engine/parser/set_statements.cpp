// SET statements: elements that are listed or read, and sets made from others.

#include <algorithm>
#include <cctype>

#include "parser/statements.h"
#include "support/messages.h"
#include "support/sorting.h"

namespace language {
namespace {

using Source = SetDeclaration::Source;

constexpr std::size_t longestElement = 12, longestStem = 6;
constexpr long mostElements = 1'000'000;

/// Operators of set expressions, as kgbas1::setexparray has them from -1 down.
enum Term : int {
  Open = -1,
  Close = -2,
  Union = -3,
  Intersect = -4,
  Plus = -5,
  Minus = -6,
  Without = -7,
  Single = -20
};
constexpr std::pair<std::string_view, Term> setOperators[]{
    {"UNION", Union}, {"INTERSECT", Intersect}, {"+", Plus}, {"-", Minus}, {"\\", Without}};

bool isDigit(char c) {
  return c >= '0' && c <= '9';
}

}  // namespace

void StatementReader::set() {
  const auto words = qualifiers({"postsim", "intertemporal", "non_intertemporal"},
                                "a SET qualifier 'INTERTEMPORAL' or 'NON_INTERTEMPORAL'");
  const std::size_t position = scanner_.peek().position;
  const std::string name = newName(names::set, " Expecting set name or '('.");
  int number = numberOf(model_.sets, name);
  if (number != 0 && scanner_.dialect() == Dialect::CommandFile)
    note(position, " This has already been used as a set.");
  SetDeclaration set;
  if (number != 0) set = numbered(model_.sets, number);  // a model's description has named its sets before
  set.name = name;
  set.postSimulation = inPostSimulation_ || has(words, "postsim");
  set.intertemporal = has(words, "intertemporal");
  label(set.label);
  Statement condition;
  if (scanner_.accept("=")) {
    setFromSets(set, condition);
  } else {
    setBody(set);
  }
  checkIntertemporal(set, has(words, "non_intertemporal"), position);
  end(" Expecting \";\" to end a SET statement.");
  if (number == 0) {
    number = set.number = static_cast<int>(model_.sets.size()) + 1;
    model_.sets.emplace_back();
  }
  numbered(model_.sets, number) = set;
  if (set.source == Source::Condition) {
    condition.kind = Statement::Kind::SetFormula;
    condition.number = number;
    condition.postSimulation = set.postSimulation;
    add(std::move(condition));
  }
  Statement statement;
  statement.kind = Statement::Kind::Set;
  statement.number = number;
  statement.postSimulation = set.postSimulation;
  add(std::move(statement));
  addImpliedSubsets(set);
}

/// What a definition says about its sets: one made of others holds them, one taken from another lies in it.
void StatementReader::addImpliedSubsets(const SetDeclaration& set) {
  const bool isSame = (set.source == Source::Equal || set.source == Source::Ranked) &&
                      set.intertemporal == numbered(model_.sets, set.setA).intertemporal;
  if (isSame) addSubset(set.setA, set.number);
  if (isSame || set.source == Source::Condition) addSubset(set.number, set.setA);
  if (set.source == Source::Condition)
    numbered(model_.sets, set.number).subset = static_cast<int>(model_.subsets.size());
  if (set.source != Source::Expression) return;

  std::vector<int> sets, operators;
  for (const int term : set.terms) {
    if (term > 0) sets.push_back(term);
    if (term <= Union && term >= Without) operators.push_back(term);
  }
  const auto gathers = [](int term) { return term == Union || term == Plus; };
  if (std::ranges::all_of(operators, gathers)) {
    for (const int part : sets) addSubset(part, set.number);
  } else if (std::ranges::all_of(operators, [](int term) { return term == Intersect; })) {
    for (const int whole : sets) addSubset(set.number, whole);
  } else if (set.terms.size() == 3 && set.terms[0] > 0) {
    addSubset(set.number, set.terms[0]);
  } else if (set.terms.back() > 0 && operators.back() == Intersect) {
    addSubset(set.number, set.terms.back());
  } else if (set.terms.back() > 0 && gathers(operators.back())) {
    addSubset(set.terms.back(), set.number);
  }
}

/// Periods are listed, or counted from a first to a last one. Only a copy can turn them into other elements.
void StatementReader::checkIntertemporal(const SetDeclaration& set, bool isDenied, std::size_t position) {
  if (set.intertemporal && (set.source == Source::Read || isUnnamed(set))) {
    return note(position, " Intertemporal sets must have fixed elements or intertemporal elements.");
  }
  std::vector<int> origins = set.terms;
  origins.insert(origins.end(), {set.setA, set.setB});
  const auto isIntertemporal = [this](int origin) {
    return origin > 0 && numbered(model_.sets, origin).intertemporal;
  };
  const bool fromPeriods = std::ranges::any_of(origins, isIntertemporal);
  if (set.source == Source::Equal && fromPeriods && !isDenied) {
    note(position,
         " Intertemporal sets are only allowed in SET statements\n  of the form \"set1 = set2 ;\" with the "
         "qualifier \"(NON_INTERTEMPORAL)\".");
  } else if (set.source != Source::Equal && set.source != Source::Listed &&
             (fromPeriods || set.intertemporal)) {
    note(position,
         " Intertemporal sets are not allowed in SET\n"
         "   union/intersect/prod/complement/ranked statements.");
  }
}

/// SIZE n, MAXIMUM SIZE n, READ ELEMENTS FROM FILE f HEADER "h", or the elements themselves.
void StatementReader::setBody(SetDeclaration& set) {
  if (scanner_.peek().is("(")) return elements(set);
  const bool maximum = scanner_.accept("MAXIMUM");
  if (maximum || scanner_.peek().is("SIZE")) {
    scanner_.expect("SIZE", " Expecting 'SIZE'.");
    const std::size_t position = scanner_.peek().position;
    set.size = scanner_.integer(maximum ? " Expecting set maximum size." : " Expecting set size.");
    set.exactSize = !maximum;
    if (set.size == 0) note(position, " At present, size zero is not allowed.");
    if (set.intertemporal && scanner_.peek().is("(")) {
      const int size = set.size;
      elements(set);
      if (set.size == size) return;
      return note(position, filled(" Number of elements {} does not agree with set size {} specified.",
                                   set.size, size));
    }
  }
  if (set.exactSize && !scanner_.peek().is("READ")) return;
  scanner_.expect("READ", set.size == 0 ? " Looking for information, 'MAXIMUM', 'SIZE' or '('."
                                        : " Expecting 'READ ELEMENTS FROM ...'.");
  scanner_.expect("ELEMENTS");
  set.source = Source::Read;
  Statement place;
  location(place, Access::ReadElements);
  set.file = place.file;
  set.header = place.header;
}

/// (a, b, c1 - c12): names, and ranges of numbered names
void StatementReader::elements(SetDeclaration& set) {
  scanner_.expect("(");
  const std::size_t opening = scanner_.position();
  Scanner ahead = scanner_;
  ahead.next();
  if (set.intertemporal && ahead.accept("[")) return periods(set);
  while (!scanner_.accept(")")) {
    if (!set.elements.empty())
      scanner_.expect(",", " Expecting ',' or '-' or ')' as part of list of fixed set elements.");
    set.elements.push_back(element(set.elements.empty()).text);
    const std::size_t dash = scanner_.peek().position;
    if (scanner_.accept("-")) range(set, element(false).text, dash);
  }
  set.size = static_cast<int>(set.elements.size());
  if (const auto twice = ovcda(set.elements)) {
    note(opening,
         filled(" The same name (ignoring case) \"{}\" has been used for\n"
                "  element numbers {} and {} in this set.",
                set.elements[static_cast<std::size_t>(twice->first - 1)], twice->first, twice->second));
  }
}

Token StatementReader::element(bool isFirst) {
  Token name = scanner_.next();
  const bool isWord =
      name.kind == Token::Kind::Operator && std::isalpha(static_cast<unsigned char>(name.text[0]));
  if (!name.isName() && name.kind != Token::Kind::Integer && !isWord) {
    throw Complaint{name.position, isFirst ? " Expecting a set element name [or \")\" if defining empty set]."
                                           : " Expecting a set element name."};
  }
  if (const std::string wrong = ovchname(names::setElement, name.text); !wrong.empty())
    note(name.position, " " + wrong);
  return name;
}

/// Adds the numbered names that follow the set's last one up to this one: c1 - c3 adds c2 and c3, c01 - c03
/// adds c02 and c03.
void StatementReader::range(SetDeclaration& set, const std::string& last, std::size_t position) {
  const std::string first = set.elements.back();
  auto stem = static_cast<std::size_t>(std::ranges::mismatch(first, last).in1 - first.begin());
  if (stem == 0) return note(position, " Element names before and after this have no common stem.");
  while (stem > 0 && isDigit(first[stem - 1])) --stem;
  const std::string from = first.substr(stem), to = last.substr(stem);
  if (from.empty() || to.empty()) {
    return note(position, " Expected at least one digit after common stem in names before and after this.");
  }
  if (!std::ranges::all_of(from + to, isDigit) || std::max(first.size(), last.size()) > longestElement)
    return note(position, " Expected digits only after common stem in names before and after this.");
  const long begin = std::stol(from), end = std::stol(to);
  if (end - begin >= mostElements) return note(position, " Too many elements.");
  if (begin >= end)
    return note(position, " After the common stem, expected first integer to be less than the second.");
  const bool isPadded = from.size() > 1 && from[0] == '0';
  if (to.size() < from.size() || (to.size() > from.size() && (isPadded || to[0] == '0')))
    return note(position, " Digits before and after the common stem do not match.");
  for (long number = begin + 1; number <= end; ++number) {
    const std::string digits = std::to_string(number);
    const std::size_t zeros = from.size() == to.size() ? from.size() - digits.size() : 0;
    set.elements.push_back(first.substr(0, stem) + std::string(zeros, '0') + digits);
  }
}

/// t[0] - t[9]): a stem with each number of a range
void StatementReader::periods(SetDeclaration& set) {
  const std::size_t position = scanner_.peek().position;
  std::string stem, lastStem;
  const long first = period(stem);
  long last = first;
  if (scanner_.accept("-")) {
    last = period(lastStem);
    if (!sameName(stem, lastStem)) note(position, " Intertemporal elements stems are different.");
  }
  scanner_.expect(")", " Expecting '-' or ')' as part of intertemporal element specification.");
  if (last - first >= mostElements) return note(position, " Too many elements.");
  const std::size_t digits = std::max(std::to_string(first).size(), std::to_string(last).size());
  const bool hasRoom = stem.size() + digits + 2 <= longestElement;
  if (stem.size() + digits > longestElement)
    return note(position, " Intertemporal element names are too long.");
  for (long number = first; number <= last; ++number) {
    const std::string text = std::to_string(number);
    set.elements.push_back(stem + (hasRoom ? "[" + text + "]" : text));
  }
  set.size = static_cast<int>(set.elements.size());
}

int StatementReader::period(std::string& stem) {
  const Token name = scanner_.name(" Expecting intertemporal element stem.");
  stem = name.text;
  if (stem.size() > longestStem) {
    note(name.position,
         filled(" Intertemporal element stem names are restricted to {} characters.", longestStem));
  }
  scanner_.expect("[", " Expecting '[' as part of intertemporal element specification.");
  const int sign = scanner_.accept("-") ? -1 : 1;
  const int number = scanner_.integer(" Expecting integer as part of intertemporal element.");
  scanner_.expect("]", " Expecting ']' as part of intertemporal element specification.");
  return sign * number;
}

/// = set; = set x set; = set RANKED UP|DOWN BY values; = (ALL, i, set: condition); = expression
void StatementReader::setFromSets(SetDeclaration& set, Statement& condition) {
  Scanner ahead = scanner_;
  if (ahead.accept("(") && ahead.accept("ALL")) {
    if (scanner_.dialect() == Dialect::CommandFile) {
      throw Complaint{
          scanner_.peek().position,
          " At present, sets defined by a condition are not\n  allowed in \"extra\" statements (that is, "
          "those on a Command file)."};
    }
    ExpressionReader reader(model_, scanner_, condition.indices);
    condition.quantifiers = reader.quantifiers();
    if (condition.quantifiers.size() != 1 || condition.quantifiers[0].condition.empty())
      throw Complaint{scanner_.position(), " Expecting one index with a condition."};
    set.source = Source::Condition;
    set.setA = condition.indices[0].set;
    condition.expression = std::move(condition.quantifiers[0].condition[0]);
    condition.quantifiers[0].condition.clear();
    return;
  }
  ahead = scanner_;
  const bool beginsWithSet = ahead.next().isName();
  const Token second = ahead.next();
  const bool isProduct = second.is("X"), isRanked = second.is("RANKED");
  if (!beginsWithSet || !(second.is(";") || isProduct || isRanked)) return setExpression(set);
  set.source = isProduct ? Source::Product : isRanked ? Source::Ranked : Source::Equal;
  set.setA = definingSet(set);
  if (isProduct || isRanked) scanner_.next();
  if (isProduct) set.setB = definingSet(set);
  if (isRanked) rankedSet(set);
}

/// A set that another one is made from.
int StatementReader::definingSet(const SetDeclaration& set) {
  const std::size_t position = scanner_.peek().position;
  const int number = knownSet(" Expecting set name or element or ( as part of set expression.");
  checkSet(number, set.postSimulation, position);
  if (isUnnamed(numbered(model_.sets, number))) {
    note(position,
         filled(" Sets in set expression statements must have element names.\n   But this set '{}' has "
                "unknown elements.",
                numbered(model_.sets, number).name));
  }
  return number;
}

/// Sets and single elements with operators between them; all have the same rank, and brackets group them.
void StatementReader::setExpression(SetDeclaration& set) {
  set.source = Source::Expression;
  int open = 0;
  const std::size_t position = scanner_.peek().position;
  while (true) {
    for (; scanner_.accept("("); ++open) set.terms.push_back(Open);
    if (scanner_.peek().kind == Token::Kind::Quoted) {
      set.elements.push_back(scanner_.next().text);
      set.terms.push_back(Single - static_cast<int>(set.elements.size()));
    } else {
      set.terms.push_back(definingSet(set));
    }
    for (; open > 0 && scanner_.accept(")"); --open) set.terms.push_back(Close);
    const Token word = scanner_.peek();
    if (word.is(")")) throw Complaint{word.position, " Is no earlier matching \"(\""};
    if (word.is(";")) break;
    const auto* const known =
        std::ranges::find_if(setOperators, [&word](const auto& one) { return word.is(one.first); });
    if (known == std::end(setOperators))
      throw Complaint{word.position, " Expecting set operator or ) as part of set expression."};
    scanner_.next();
    set.terms.push_back(known->second);
  }
  if (open > 0) note(scanner_.peek().position, " Bracket mismatch problem in set expression.");
  std::vector<int> chain;
  if (set.terms.size() == 3 && set.terms[1] == Minus && set.terms[0] > 0 && set.terms[2] > 0 &&
      !subsetChain(model_, set.terms[2], set.terms[0], chain, set.postSimulation)) {
    note(position, filled(" Set '{}' is not a subset of set '{}'.", numbered(model_.sets, set.terms[2]).name,
                          numbered(model_.sets, set.terms[0]).name));
  }
}

/// UP|DOWN BY a coefficient or variable that ranges over the set.
void StatementReader::rankedSet(SetDeclaration& set) {
  set.rising = scanner_.accept("UP");
  if (!set.rising) scanner_.expect("DOWN", " Expecting \"UP\" or \"DOWN\" as part of Set Ranked statement.");
  scanner_.expect("BY");
  const Token name =
      scanner_.name(" Expecting Coefficient or Variable name as part of Set Ranked statement.");
  const int coefficient = numberOf(model_.coefficients, name.text);
  const int variable = coefficient ? 0 : numberOf(model_.variables, name.text);
  set.rankedBy = coefficient ? coefficient : -variable;
  if (set.rankedBy == 0) return note(name.position, " Unknown coefficient or variable.");
  const char* const kind = coefficient ? "coefficient" : "variable";
  if (coefficient == 0) {
    checkVariable(variable, set.postSimulation, name.position);
  } else if (numbered(model_.coefficients, coefficient).postSimulation && !set.postSimulation) {
    note(name.position,
         filled(" This coefficient \"{}\" is a Postsim one, so is only allowed in Postsim statements.",
                name.text));
  } else if (numbered(model_.coefficients, coefficient).type != 'r') {
    note(name.position,
         filled(" This Coefficient \"{}\" is not a REAL Coefficient so is not allowed here.", name.text));
  }
  const auto& sets = coefficient ? numbered(model_.coefficients, coefficient).sets
                                 : numbered(model_.variables, variable).sets;
  if (sets.size() != 1) {
    return note(name.position,
                filled(" Only {}s with one argument are allowed here, but\n  this {} has {} arguments.", kind,
                       kind, sets.size()));
  }
  if (sets[0] != set.setA) {
    note(name.position, filled(" The argument of this {} does not range over the set \"{}\".", kind,
                               numbered(model_.sets, set.setA).name));
  }
}

}  // namespace language
