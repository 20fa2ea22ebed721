// Statements about sets and data.

#include "parser/statements.h"

#include <algorithm>
#include <cctype>

#include "support/messages.h"

namespace language {

namespace {

constexpr std::size_t longestElement = 12;

bool isDigit(char c) {
  return c >= '0' && c <= '9';
}

/// The numbered names that follow the first one up to the last: c1 - c3 adds c2 and c3, c01 - c03 adds c02
/// and c03.
std::vector<std::string> namesAfter(const std::string& first, const std::string& last, std::size_t position) {
  auto stem = static_cast<std::size_t>(std::ranges::mismatch(first, last).in1 - first.begin());
  while (stem > 0 && isDigit(first[stem - 1])) --stem;
  const std::string from = first.substr(stem), to = last.substr(stem);
  const bool areNumbers = !from.empty() && !to.empty() && std::ranges::all_of(from + to, isDigit);
  if (!areNumbers || first.size() > longestElement || last.size() > longestElement) {
    throw Complaint{position, " Expected digits only after common stem in names before and after this."};
  }
  const long begin = std::stol(from), end = std::stol(to);
  if (begin >= end) {
    throw Complaint{position, " After the common stem, expected first integer to be less than the second."};
  }
  const bool isPadded = from.size() > 1 && from[0] == '0';
  if (to.size() < from.size() || (to.size() > from.size() && (isPadded || to[0] == '0'))) {
    throw Complaint{position, " Digits before and after the common stem do not match."};
  }
  std::vector<std::string> names;
  for (long number = begin + 1; number <= end; ++number) {
    const std::string digits = std::to_string(number);
    const std::size_t zeros = from.size() == to.size() ? from.size() - digits.size() : 0;
    names.push_back(first.substr(0, stem) + std::string(zeros, '0') + digits);
  }
  return names;
}

}  // namespace

std::vector<std::string> StatementReader::qualifiers(std::initializer_list<std::string_view> allowed) {
  std::vector<std::string> result;
  Scanner ahead = scanner_;
  if (!ahead.accept("(") || ahead.peek().is("ALL")) return result;
  do {
    const Token word = ahead.name("Expecting a qualifier.");
    if (std::ranges::none_of(allowed, [&word](std::string_view other) { return word.is(other); })) {
      throw Complaint{word.position, filled("Qualifier '{}' is not allowed here.", word.text)};
    }
    result.push_back(lowerCase(word.text));
    if (!word.is("ORIG_LEVEL")) continue;
    ahead.expect("=");
    result.push_back(ahead.name("Expecting a coefficient.").text);
  } while (ahead.accept(","));
  ahead.expect(")");
  scanner_ = ahead;
  return result;
}

bool StatementReader::has(const std::vector<std::string>& words, std::string_view word) {
  return std::ranges::find(words, word) != words.end();
}

void StatementReader::label(std::string& label) {
  if (scanner_.peek().kind == Token::Kind::Label) label = trimmed(scanner_.next().text);
}

std::string StatementReader::newName(std::string_view kind, std::size_t longest) {
  const Token name = scanner_.next();
  if (!name.isName()) throw Complaint{name.position, filled("Expecting the name of a {}.", kind)};
  if (!std::isalpha(static_cast<unsigned char>(name.text[0])) || name.text.size() > longest) {
    throw Complaint{name.position,
                    filled("'{}' can't be the name of a {}: it must begin with a letter and have at "
                           "most {} characters.",
                           name.text, kind, longest)};
  }
  return name.text;
}

std::vector<int> StatementReader::end() {
  std::vector<int> numbers;
  if (scanner_.accept("@")) {
    do numbers.push_back(scanner_.integer("Expecting a number."));
    while (scanner_.peek().kind == Token::Kind::Integer);
  }
  scanner_.expect(";");
  return numbers;
}

/// A statement without numbers of its own follows the one before it.
void StatementReader::place(Statement& statement, const std::vector<int>& numbers) {
  numbered_ = numbered_ || !numbers.empty();
  lastItem_ = statement.item = numbers.empty() ? lastItem_ + 1 : numbers[0];
  lastLine_ = statement.line = numbers.size() > 1 ? numbers[1] : numbered_ ? lastLine_ + 1 : line_;
}

Statement& StatementReader::add(Statement statement, const std::vector<int>& numbers) {
  place(statement, numbers);
  model_.formulas.push_back(std::move(statement));
  return model_.formulas.back();
}

void StatementReader::addSubset(int small, int big, const std::vector<int>& numbers) {
  SubsetDeclaration relation;
  relation.number = static_cast<int>(model_.subsets.size()) + 1;
  relation.small = small;
  relation.big = big;
  relation.postSimulation =
      numbered(model_.sets, small).postSimulation || numbered(model_.sets, big).postSimulation;
  model_.subsets.push_back(relation);
  Statement statement;
  statement.kind = Statement::Kind::Subset;
  statement.number = relation.number;
  statement.postSimulation = relation.postSimulation;
  add(std::move(statement), numbers);
}

int StatementReader::known(std::string_view what) {
  const Token name = scanner_.name(filled("Expecting a {}.", what));
  const int number = what == "set" ? numberOf(model_.sets, name.text) : numberOf(model_.files, name.text);
  if (!number) throw Complaint{name.position, filled("Unknown {} '{}'.", what, name.text)};
  return number;
}

void StatementReader::set() {
  const auto words = qualifiers({"postsim"});
  const std::string name = newName("set", 12);
  int number = numberOf(model_.sets, name);
  if (!number) {
    number = static_cast<int>(model_.sets.size()) + 1;
    model_.sets.emplace_back().number = number;
    model_.sets.back().name = name;
  }
  SetDeclaration set = numbered(model_.sets, number);
  set.postSimulation = inPostSimulation_ || has(words, "postsim");
  label(set.label);
  Statement condition;
  if (scanner_.accept("=")) {
    setFromSets(set, condition);
  } else {
    setBody(set);
  }
  auto numbers = end();
  numbered(model_.sets, number) = set;
  if (set.source == SetDeclaration::Source::Condition) {
    condition.kind = Statement::Kind::SetFormula;
    condition.number = number;
    condition.postSimulation = set.postSimulation;
    add(std::move(condition), numbers);
    numbers.clear();
  }
  Statement statement;
  statement.kind = Statement::Kind::Set;
  statement.number = number;
  statement.postSimulation = set.postSimulation;
  add(std::move(statement), numbers);
  addImpliedSubsets(set);
}

/// What a definition says about its sets: one made of others holds them, one taken from another lies in it.
void StatementReader::addImpliedSubsets(const SetDeclaration& set) {
  using Source = SetDeclaration::Source;
  const bool isExpression = set.source == Source::Expression;
  const bool gathers = isExpression && (set.operation == 'u' || set.operation == '+');
  const bool isSame = set.source == Source::Equal || set.source == Source::Ranked;
  if (isSame || gathers) addSubset(set.setA, set.number);
  if (gathers) addSubset(set.setB, set.number);
  if (isSame || set.source == Source::Condition || (isExpression && !gathers))
    addSubset(set.number, set.setA);
  if (isExpression && set.operation == 'i') addSubset(set.number, set.setB);
  if (set.source == Source::Condition) {
    numbered(model_.sets, set.number).subset = static_cast<int>(model_.subsets.size());
  }
}

/// SIZE n, MAXIMUM SIZE n, READ ELEMENTS FROM FILE f HEADER "h", or the elements themselves.
void StatementReader::setBody(SetDeclaration& set) {
  if (scanner_.peek().is("(")) return elements(set);
  const bool maximum = scanner_.accept("MAXIMUM");
  if (maximum || scanner_.peek().is("SIZE")) {
    scanner_.expect("SIZE");
    set.size = scanner_.integer("Expecting set size.");
    set.exactSize = !maximum;
  }
  if (set.exactSize && !scanner_.peek().is("READ")) return;
  scanner_.expect("READ", "Expecting ';' or 'READ ELEMENTS FROM ...'.");
  scanner_.expect("ELEMENTS");
  scanner_.expect("FROM");
  scanner_.expect("FILE");
  set.source = SetDeclaration::Source::Read;
  set.file = known("file");
  scanner_.expect("HEADER");
  set.header = scanner_.quoted("Expecting a header.");
}

/// (a, b, c1 - c12): names, and ranges of numbered names
void StatementReader::elements(SetDeclaration& set) {
  scanner_.expect("(");
  while (!scanner_.accept(")")) {
    if (!set.elements.empty()) {
      scanner_.expect(",", "Expecting ',' or '-' or ')' as part of list of fixed set elements.");
    }
    const Token first = element();
    addElement(set, first.text, first.position);
    const std::size_t dash = scanner_.position();
    if (!scanner_.accept("-")) continue;
    for (const std::string& name : namesAfter(first.text, element().text, dash)) addElement(set, name, dash);
  }
  set.size = static_cast<int>(set.elements.size());
}

Token StatementReader::element() {
  Token name = scanner_.next();
  const bool isWord =
      name.kind == Token::Kind::Operator && std::isalpha(static_cast<unsigned char>(name.text[0]));
  const bool fits = name.isName() || name.kind == Token::Kind::Integer || isWord;
  if (!fits || name.text.size() > longestElement)
    throw Complaint{name.position, "Expecting a set element name."};
  return name;
}

void StatementReader::addElement(SetDeclaration& set, const std::string& name, std::size_t position) {
  for (const std::string& other : set.elements) {
    if (!sameName(other, name)) continue;
    throw Complaint{position, filled("The name \"{}\" is used twice in this set.", name)};
  }
  set.elements.push_back(name);
}

/// = set; = set op set; = set x set; = set RANKED UP|DOWN BY values; = (ALL, i, set: condition)
void StatementReader::setFromSets(SetDeclaration& set, Statement& condition) {
  using Source = SetDeclaration::Source;
  if (scanner_.peek().is("(")) {
    ExpressionReader reader(model_, scanner_, condition.indices);
    condition.quantifiers = reader.quantifiers();
    if (condition.quantifiers.size() != 1 || condition.quantifiers[0].condition.empty()) {
      throw Complaint{scanner_.position(), "Expecting one index with a condition."};
    }
    set.source = Source::Condition;
    set.setA = condition.indices[0].set;
    condition.expression = std::move(condition.quantifiers[0].condition[0]);
    condition.quantifiers[0].condition.clear();
    return;
  }
  set.setA = known("set");
  const Token word = scanner_.peek();
  if (word.is(";") || word.is("@")) {
    set.source = Source::Equal;
    return;
  }
  scanner_.next();
  if (!word.is("RANKED")) {
    constexpr std::string_view signs[]{"UNION", "INTERSECT", "+", "-", "\\", "X"};
    constexpr std::string_view letters = "ui+-\\x";
    const auto sign = std::ranges::find_if(signs, [&word](std::string_view other) { return word.is(other); });
    if (sign == std::end(signs))
      throw Complaint{word.position, "Expecting set operator as part of set expression."};
    set.operation = letters[static_cast<std::size_t>(sign - std::begin(signs))];
    set.source = set.operation == 'x' ? Source::Product : Source::Expression;
    set.setB = known("set");
    std::vector<int> chain;
    if (set.operation == '-' && !subsetChain(model_, set.setB, set.setA, chain)) {
      throw Complaint{word.position,
                      filled(" Set '{}' is not a subset of set '{}'.", numbered(model_.sets, set.setB).name,
                             numbered(model_.sets, set.setA).name)};
    }
    return;
  }
  set.source = Source::Ranked;
  set.rising = scanner_.accept("UP");
  if (!set.rising) scanner_.expect("DOWN", "Expecting \"UP\" or \"DOWN\" as part of Set Ranked statement.");
  scanner_.expect("BY");
  const Token name = scanner_.name("Expecting Coefficient or Variable name as part of Set Ranked statement.");
  const int coefficient = numberOf(model_.coefficients, name.text);
  const int variable = coefficient ? 0 : numberOf(model_.variables, name.text);
  if (!coefficient && !variable) throw Complaint{name.position, " Unknown coefficient or variable."};
  const auto& sets = coefficient ? numbered(model_.coefficients, coefficient).sets
                                 : numbered(model_.variables, variable).sets;
  if (sets != std::vector{set.setA})
    throw Complaint{name.position, filled("'{}' must range over the ranked set.", name.text)};
  set.rankedBy = coefficient ? coefficient : -variable;
}

void StatementReader::subset() {
  const int small = known("set");
  scanner_.expect("IS");
  scanner_.expect("SUBSET");
  scanner_.expect("OF");
  const std::size_t position = scanner_.position();
  const int big = known("set");
  const auto& elements = numbered(model_.sets, big).elements;
  for (const std::string& name : numbered(model_.sets, small).elements) {
    const auto isSame = [&name](const std::string& other) { return sameName(other, name); };
    if (elements.empty() || std::ranges::any_of(elements, isSame)) continue;
    throw Complaint{position, filled(" Element '{}' of the first set is not in this set.", name)};
  }
  addSubset(small, big, end());
}

void StatementReader::file() {
  const auto words = qualifiers({"old", "new", "for_updates", "header", "text"});
  FileDeclaration file;
  file.number = static_cast<int>(model_.files.size()) + 1;
  file.name = newName("file", 20);
  if (numberOf(model_.files, file.name))
    throw Complaint{scanner_.position(), "This has already been used as a file."};
  if (has(words, "new")) file.kind = "new";
  if (has(words, "for_updates")) file.kind = "wuv";
  if (has(words, "text")) file.form = 't';
  label(file.label);
  end();
  model_.files.push_back(file);
}

/// FROM FILE f HEADER "h", or TO FILE.
void StatementReader::from(Statement& statement) {
  scanner_.expect("FILE");
  statement.file = known("file");
  const bool hasHeaders = numbered(model_.files, statement.file).form == 'h';
  if (!hasHeaders) return;
  scanner_.expect("HEADER");
  const Token header = scanner_.peek();
  statement.header = scanner_.quoted("Expecting a header.");
  if (statement.header.size() > 4) throw Complaint{header.position, "A header has at most 4 characters."};
}

/// The coefficient, variable or set that a data statement is about.
Token StatementReader::object(Statement& statement) {
  const Token name = scanner_.name("Expecting the name of a coefficient, variable or set.");
  if ((statement.number = numberOf(model_.coefficients, name.text))) {
    statement.postSimulation = numbered(model_.coefficients, statement.number).postSimulation;
  } else if ((statement.number = numberOf(model_.variables, name.text))) {
    statement.ofVariable = true;
  } else if ((statement.number = numberOf(model_.sets, name.text))) {
    statement.ofSet = true;
  } else {
    throw Complaint{name.position, filled("Unknown name '{}'.", name.text)};
  }
  return name;
}

void StatementReader::write() {
  Statement statement;
  statement.kind = Statement::Kind::Write;
  const auto words = qualifiers({"postsim", "set"});
  object(statement);
  statement.postSimulation = statement.postSimulation || inPostSimulation_ || has(words, "postsim");
  scanner_.expect("TO");
  from(statement);
  if (scanner_.accept("LONGNAME")) statement.label = scanner_.quoted("Expecting a long name.");
  const auto numbers = end();
  add(std::move(statement), numbers);
}

void StatementReader::display() {
  Statement statement;
  statement.kind = Statement::Kind::Display;
  const auto words = qualifiers({"postsim"});
  object(statement);
  statement.postSimulation = statement.postSimulation || inPostSimulation_ || has(words, "postsim");
  label(statement.label);
  const auto numbers = end();
  add(std::move(statement), numbers);
}

void StatementReader::postSimulationSection() {
  const auto words = qualifiers({"begin", "end"});
  if (words.size() != 1) throw Complaint{scanner_.position(), "Expecting '(BEGIN)' or '(END)'."};
  inPostSimulation_ = words[0] == "begin";
  end();
}

}  // namespace language
