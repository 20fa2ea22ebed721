// Declarations, formulas, assertions and updates.

#include "read_model_statements.h"

#include <algorithm>
#include <set>

#include "facts.h"
#include "parser/registration.h"
#include "support/messages.h"
#include "support/numbers.h"
#include "uses.h"

using namespace language;
using translation::givesAll, translation::runsOverAll;

// Dispatches each statement by its first word through a table with one reader for each round: sets
// get their names first, then coefficients, variables and mappings are declared, and last come the
// statements that compute. A null reader means that the round passes the statement over. Readers
// throw a Complaint at the first thing that doesn't fit. In the last round formulas and assertions
// join model_.formulas, while valued_, checked_ and zeroDivide_ hold what is true at the point
// reached, so statements must be read in the order of the text.
struct ModelReader::Keyword {
  using Reader = void (ModelReader::*)();
  std::string_view word;
  Reader sets, declarations, statements;  ///< what each round does with it, if anything
};

// Returns a reference to one table, which statement() relies on: it compares an iterator from one
// call with end() from another. CONDENSED has two readers because its text is read twice, once to
// declare the coefficient and once as the formula that computes it. POSTSIM has one in both rounds
// because coefficient() and assertion(), which run in different rounds, both depend on being
// inside that section.
const std::vector<ModelReader::Keyword>& ModelReader::keywords() {
  using M = ModelReader;
  static const std::vector<Keyword> table{
      {"MODEL", &M::modelName, nullptr, nullptr},
      {"SET", &M::setName, nullptr, &M::definedSet},
      {"FILE", &M::file, nullptr, nullptr},
      {"COEFFICIENT", nullptr, &M::coefficient, nullptr},
      {"VARIABLE", nullptr, &M::variable, &M::levelsUpdate},
      {"MAPPING", nullptr, &M::mapping, nullptr},
      {"CONDENSED", nullptr, &M::condensed, &M::formula},
      {"SUBSET", nullptr, nullptr, &M::subset},
      {"READ", nullptr, nullptr, &M::read},
      {"WRITE", nullptr, nullptr, &M::write},
      {"DISPLAY", nullptr, nullptr, &M::display},
      {"TRANSFER", nullptr, nullptr, &M::transfer},
      {"POSTSIM", nullptr, &M::postSimulationSection, &M::postSimulationSection},
      {"FORMULA", nullptr, nullptr, &M::formula},
      {"ASSERTION", nullptr, nullptr, &M::assertion},
      {"ZERODIVIDE", nullptr, nullptr, &M::zeroDivide},
      {"READY", nullptr, nullptr, &M::ready},
      {"GROUP", nullptr, nullptr, &M::group},
      {"EQUATION", nullptr, nullptr, &M::equation},
      {"BACKSOLVE", nullptr, nullptr, &M::backsolve},
      {"UPDATE", nullptr, nullptr, &M::update},
      {"COMPLEMENTARITY", nullptr, nullptr, &M::complementarity},
  };
  return table;
}

// Reads one statement in one round. An unknown first word is an error in whichever round meets it,
// even if that round would have nothing to do.
void ModelReader::statement(Round round, const SourceLine& source) {
  source_ = source;
  const Token word = scanner_.next();
  const auto keyword =
      std::ranges::find_if(keywords(), [&word](const Keyword& one) { return word.is(one.word); });
  if (keyword == keywords().end())
    throw Complaint{word.position, filled("Unknown statement '{}'.", word.text)};
  // The round's value is the index here, so these three must stand in the order of the enumerators
  // of Round.
  const Keyword::Reader readers[]{keyword->sets, keyword->declarations, keyword->statements};
  if (const Keyword::Reader reader = readers[static_cast<int>(round)]) {
    (this->*reader)();
  } else {
    // The rest must still be consumed, or the next call would take a word from the middle of this
    // statement for its keyword.
    scanner_.skipStatement();
  }
}

void ModelReader::modelName() {
  model_.name = newName({"Model", 8});
  end();
}

// Registers the name alone and leaves the definition to definedSet() in the last round. A
// declaration in the round between can therefore refer to the set before its elements are worked
// out.
void ModelReader::setName() {
  setQualifiers();
  const std::size_t position = scanner_.position();
  const std::string name = newName(names::set);
  if (numberOf(model_.sets, name)) throw Complaint{position, " This has already been used as a set."};
  // The namespace is needed: inside the class, plain declare would find the member that takes a
  // coefficient.
  language::declare(model_.sets, name);
  scanner_.skipStatement();
}

/// A set can be made from values only where they are there.
void ModelReader::definedSet() {
  // set() may append statements to the formulas; remembering the old size lets the loop below
  // visit just the ones that come from this set.
  const std::size_t position = scanner_.position(), first = model_.formulas.size();
  set();
  for (std::size_t i = first; i < model_.formulas.size(); ++i) {
    Statement& statement = model_.formulas[i];
    if (statement.kind == Statement::Kind::SetFormula) {
      statement.zeroDivide = zeroDivide_;
      // Called for its complaints only. The mappings it returns get no check here and aren't
      // entered in checked_, so a later formula or checkOtherMappings() still takes care of them.
      uncheckedMappings(statement, position);
    } else if (statement.kind == Statement::Kind::Set) {
      for (const int used : parametersOf(numbered(model_.sets, statement.number)))
        requireValues(used, position);
    }
  }
}

// Gives the sets in the order of the arguments, not of the quantifiers: with quantifiers for c and
// then s, X(s,c) yields the set of s first. Without quantifiers no parenthesis is read at all.
std::vector<int> ModelReader::declaredSets(const std::vector<Index>& indices, const Token& name) {
  std::vector<int> sets, places;
  if (!indices.empty()) {
    scanner_.expect("(");
    do {
      const Token index = scanner_.name("Expecting an index.");
      const int bound = placeOf(indices, index.text, &Index::name);
      // A bound of 0 means that no quantifier has this name. The second test rejects an index that
      // is used twice, as in X(c,c).
      if (!bound || std::ranges::count(places, bound) > 0)
        throw Complaint{index.position, filled("Index '{}' doesn't fit.", index.text)};
      sets.push_back(numbered(indices, bound).set);
      places.push_back(bound);
    } while (scanner_.accept(","));
    scanner_.expect(")");
  }
  // Unknown and repeated indices are out by now, so a difference in size means that a quantifier's
  // index was left out, as with c and s before X(c).
  if (sets.size() != indices.size() || sets.size() > 7) {
    throw Complaint{name.position,
                    filled("'{}' needs each of its indices once, and at most 7 of them.", name.text)};
  }
  return sets;
}

void ModelReader::requireNew(std::string_view array, std::size_t position) const {
  if (arrayNamed(model_, array))
    throw Complaint{position, filled("'{}' is declared already. Capitals don't count.", array)};
  if (isFunction(array)) throw Complaint{position, filled("'{}' is the name of a function.", array)};
}

// Numbers start at 1 and equal the position in model_.coefficients plus one, which leaves 0 free
// to mean none, as in the tests of codomain and levels. Nothing may be removed from the list or
// reordered afterwards. The name is tested before anything is added, so a rejected declaration
// leaves the list as it was.
void ModelReader::declare(CoefficientDeclaration coefficient, const Token& name) {
  requireNew(name.text, name.position);
  coefficient.name = name.text;
  coefficient.number = static_cast<int>(model_.coefficients.size()) + 1;
  model_.coefficients.push_back(std::move(coefficient));
}

void ModelReader::coefficient() {
  const auto words = qualifiers({"integer", "real", "parameter", "postsim"});
  std::vector<Index> indices;
  // The quantifiers themselves are dropped; the call is made for the indices it fills, which
  // declaredSets() then matches with the arguments.
  ExpressionReader(model_, scanner_, indices).quantifiers();
  CoefficientDeclaration coefficient;
  coefficient.type = has(words, "integer") ? DataType::Whole : DataType::Real;
  coefficient.postSimulation = inPostSimulation_ || has(words, "postsim");
  coefficient.parameter = has(words, "parameter");
  const Token name = scanner_.peek();
  newName(names::coefficient);
  coefficient.sets = declaredSets(indices, name);
  coefficient.range = range();
  label(coefficient.label);
  end();
  // Comes last, so that a complaint about the arguments, the range or the end of the statement
  // leaves no half-read coefficient in the model.
  declare(std::move(coefficient), name);
}

/// >= 0: what the values must keep to.
std::string ModelReader::range() {
  for (const std::string comparison : {"GE", "GT", "LE", "LT"}) {
    if (!scanner_.accept(comparison)) continue;
    const std::string minus = scanner_.accept("-") ? "-" : "";
    const Token number = scanner_.next();
    const bool isNumber = number.kind == Token::Kind::Integer || number.kind == Token::Kind::Real;
    if (!isNumber || number.text.size() > 19) throw Complaint{number.position, "Expecting a number."};
    return comparison + " " + minus + number.text;
  }
  return {};
}

/// (ORIG_LEVEL = coefficient or number) tells what a variable's changes start from.
void ModelReader::originalLevel(const std::vector<std::string>& qualifiers,
                                language::VariableDeclaration& variable, std::size_t position) {
  const auto word = std::ranges::find(qualifiers, "orig_level");
  if (word == qualifiers.end()) return;
  constexpr std::size_t longestNumber = 16;
  if (ovchtr(word[1]) && word[1].size() <= longestNumber) {
    variable.levels = -1;
    variable.level = word[1];
    return;
  }
  variable.levels = numberOf(model_.coefficients, word[1]);
  if (variable.levels != 0) {
    const CoefficientDeclaration& level = numbered(model_.coefficients, variable.levels);
    // The sets are compared in order, so a coefficient over the same sets in another order is
    // refused. The variable's own sets must be filled before this call.
    if (level.type == DataType::Real && !level.postSimulation && level.sets == variable.sets) return;
  }
  throw Complaint{position, filled("The original level '{}' must be a number or a real coefficient with the "
                                   "same arguments.",
                                   word[1])};
}

// With "levels" one statement declares two things: for X as a percentage change, the variable p_X
// and a coefficient X for the level. Each holds the other's number, in levelsOf and in levels.
void ModelReader::variable() {
  const auto words = variableQualifiers();
  const bool hasLevels = has(words, "levels");
  std::vector<Index> indices;
  ExpressionReader(model_, scanner_, indices).quantifiers();
  const Token name = scanner_.peek();
  VariableDeclaration variable;
  variable.name = newName(hasLevels ? names::levelsVariable : names::variable);
  variable.kind = has(words, "change") ? Measure::Change : Measure::Percent;
  if (hasLevels) variable.name.insert(0, variable.kind == Measure::Change ? "c_" : "p_");
  // Must follow the prefix, since p_X or c_X is the name that could clash. The plain name is
  // tested by declare() when the level is added.
  requireNew(variable.name, name.position);
  variable.number = static_cast<int>(model_.variables.size()) + 1;
  variable.status = has(words, "omitted")       ? Status::Omitted
                    : has(words, "substituted") ? Status::Substituted
                                                : Status::System;
  variable.sets = declaredSets(indices, name);
  originalLevel(words, variable, name.position);
  label(variable.label);
  end();
  if (hasLevels) {
    CoefficientDeclaration level;
    level.sets = variable.sets;
    level.label = variable.label;
    level.levelsOf = variable.number;
    declare(std::move(level), name);
    // The level was appended just now, so it is the last one. This replaces whatever
    // originalLevel() put into levels.
    variable.levels = model_.coefficients.back().number;
  }
  model_.variables.push_back(std::move(variable));
}

// A mapping is stored as a coefficient of whole numbers with its domain as the only argument. A
// codomain other than 0 is what tells it from other coefficients later on, in read() and in the
// checks.
void ModelReader::mapping() {
  const auto words = qualifiers({"onto", "postsim"});
  const Token name = scanner_.peek();
  newName({"Mapping", 12});
  CoefficientDeclaration mapping;
  mapping.type = DataType::Whole;
  mapping.onto = has(words, "onto");
  mapping.postSimulation = inPostSimulation_ || has(words, "postsim");
  scanner_.expect("FROM");
  mapping.domain = knownSet();
  scanner_.expect("TO");
  mapping.codomain = knownSet();
  mapping.sets = {mapping.domain};
  label(mapping.label);
  end();
  declare(std::move(mapping), name);
}

/// A coefficient that condensation introduced is declared by its formula.
void ModelReader::condensed() {
  std::vector<Index> indices;
  ExpressionReader(model_, scanner_, indices).quantifiers();
  const Token name = scanner_.peek();
  newName(names::coefficient);
  CoefficientDeclaration coefficient;
  // prepare() looks at this mark to recognise the reciprocals of condensed equations.
  coefficient.condensation = true;
  coefficient.sets = declaredSets(indices, name);
  declare(std::move(coefficient), name);
  // The right side is left alone in this round; formula() reads the same text again in the last
  // one.
  scanner_.skipStatement();
}

/// [(IFHEADEREXISTS, BY_ELEMENTS)] quantifiers name [(arguments)] FROM ... [UPDATED TO FILE f HEADER "h"]
void ModelReader::read() {
  Statement statement;
  statement.kind = Statement::Kind::Read;
  const auto words = outputHeading(statement, {"ifheaderexists", "by_elements"},
                                   " Expecting the READ qualifier IFHEADEREXISTS or BY_ELEMENTS.", {});
  statement.onlyIfThere = has(words, "ifheaderexists");
  statement.byElements = has(words, "by_elements");
  const std::size_t position = scanner_.peek().position;
  quantity(statement);
  if (statement.quantity == Quantity::Variable) throw Complaint{position, " A variable must not occur here."};
  if (statement.byElements && !statement.target.empty())
    note(position, " Only whole set mappings can be read BY_ELEMENTS.");
  statement.place = location(Access::Read);
  if (statement.onlyIfThere && statement.place.header.empty())
    note(position, " Only a Header Array file can be read with the qualifier IFHEADEREXISTS.");
  updatedLocation(statement);
  end();
  // Changed only after the location and its updates are read. Under this kind the statement
  // doesn't count towards a full group.
  if (statement.byElements) statement.kind = Statement::Kind::MappingRead;
  CoefficientDeclaration& coefficient = numbered(model_.coefficients, statement.number);
  if (statement.postSimulation && !coefficient.postSimulation)
    throw Complaint{position,
                    filled(" '{}' is needed before there are sets of the reports.", coefficient.name)};
  statement.initial = coefficient.codomain != 0;
  // Entered even if only a part is read, or if the header may be absent: valued_ answers whether
  // some statement before gave values, while noteValues() keeps account of whether all are there.
  valued_.insert(statement.number);
  noteValues(statement);
  add(std::move(statement));
}

/// UPDATED TO FILE f [HEADER "h"]: updated values of data that have no place on a Header Array file of their
/// own.
void ModelReader::updatedLocation(Statement& statement) {
  const Token word = scanner_.peek();
  if (!scanner_.accept("UPDATED")) return;
  const bool hasPlace =
      statement.place.file > 0 && numbered(model_.files, statement.place.file).form == FileForm::HeaderArray;
  if (hasPlace)
    note(word.position, " Updated values of these data go to the header that they are read from.");
  statement.otherPlace = location(Access::Update);
  if (statement.otherPlace.file < 0)
    throw Complaint{word.position, " Updated values can't go to the terminal."};
}

/// Notes what a statement gives values to: all of a coefficient, or some. One that gets them element by
/// element has all when none is missing.
void ModelReader::noteValues(const Statement& statement) {
  CoefficientDeclaration& coefficient = numbered(model_.coefficients, statement.number);
  bool isWhole = !statement.onlyIfThere;
  std::pair<std::size_t, int> element{};  // argument that stands at one, and where
  for (std::size_t k = 0; k < statement.target.size(); ++k) {
    const Argument& one = statement.target[k];
    // Just the first argument fixed at an element gets this allowance; a further one has to pass
    // runsOverAll() like the rest.
    const bool isOnlyElement = one.element > 0 && element.second == 0;
    if (isOnlyElement) element = {k, one.element};
    isWhole = isWhole && (isOnlyElement || runsOverAll(statement, one));
  }
  if (isWhole && element.second > 0) {
    std::set<int>& reached = reached_[{statement.number, element.first}];
    reached.insert(element.second);
    const SetDeclaration& set = numbered(model_.sets, coefficient.sets[element.first]);
    isWhole = reached.size() == set.elements.size();
  }
  // Once All, a coefficient stays so, even if a later statement gives values to a part of it.
  if (coefficient.assigned != Assigned::All) coefficient.assigned = isWhole ? Assigned::All : Assigned::Some;
}

void ModelReader::requireWholeTarget(const Statement& statement, std::size_t position) const {
  if (givesAll(statement)) return;
  throw Complaint{position, filled("This gives values to a part of '{}' only.",
                                   declarationOf(model_, statement.array()).name)};
}

// Shared by formulas and updates. The target is read first because its declaration says which sets
// the arguments must fit. The kind of array wanted is taken from statement.quantity, so the caller
// must set that beforehand if the default won't do.
void ModelReader::assignment(Statement& statement) {
  ExpressionReader reader(model_, scanner_, statement.indices);
  statement.quantifiers = reader.quantifiers();
  const Token name = scanner_.name("Expecting a name.");
  const std::optional<Named> array = arrayNamed(model_, name.text);
  if (!array || array->kind != statement.quantity)
    throw Complaint{name.position, filled("Unknown name '{}'.", name.text)};
  statement.number = array->number;
  statement.target = reader.arguments(declarationOf(model_, *array).sets, name);
  scanner_.expect("=");
  statement.expression = reader.expression();
  // An index absent from the target would assign the same element again and again: with
  // quantifiers for c and s, X(c) = Y(c,s) would keep one s only.
  for (const Quantifier& quantifier : statement.quantifiers) {
    const bool isUsed = std::ranges::any_of(
        statement.target, [&quantifier](const Argument& one) { return one.index == quantifier.index; });
    if (isUsed) continue;
    throw Complaint{name.position, filled("Index '{}' is missing on the left side.",
                                          numbered(statement.indices, quantifier.index).name)};
  }
}

void ModelReader::requireValues(int coefficient, std::size_t position) const {
  if (valued_.contains(coefficient)) return;
  const std::string& name = numbered(model_.coefficients, coefficient).name;
  throw Complaint{position, filled("'{}' is used before it has values.", name)};
}

/// The mappings that a statement uses and that no statement before it did. All sets and values that it uses
/// must be there.
std::set<int> ModelReader::uncheckedMappings(const Statement& statement, std::size_t position) const {
  translation::Uses uses;
  uses.add(statement);
  std::set<int> mappings;
  for (const int coefficient : uses.coefficients) {
    requireValues(coefficient, position);
    const CoefficientDeclaration& used = numbered(model_.coefficients, coefficient);
    if (used.postSimulation && !statement.postSimulation)
      throw Complaint{position, ofReports("coefficient", used.name)};
    if (used.codomain && !checked_.contains(coefficient)) mappings.insert(coefficient);
  }
  for (const int relation : uses.subsets) {
    if (numbered(model_.subsets, relation).postSimulation && !statement.postSimulation)
      throw Complaint{position, ofReports("subset", nameOf(model_, numbered(model_.subsets, relation)))};
  }
  if (!uses.variables.empty() && !statement.postSimulation) {
    throw Complaint{position, filled("Variable '{}' has values only in the reports.",
                                     numbered(model_.variables, uses.variables[0]).name)};
  }
  for (const Index& index : statement.indices) {
    const SetDeclaration& set = numbered(model_.sets, index.set);
    if (set.postSimulation && !statement.postSimulation)
      throw Complaint{position, ofReports("set", set.name)};
  }
  return mappings;
}

// Must be called before the statement itself is added, because the checks are appended to the same
// list and have to run ahead of the statement that uses the mappings.
void ModelReader::prepare(const Statement& statement, std::size_t position) {
  const std::set<int> mappings = uncheckedMappings(statement, position);
  // The reciprocals that solve condensed equations for their variables come too late for a check of their
  // own.
  const bool isReciprocal = statement.kind == Statement::Kind::Formula &&
                            statement.expression.kind == Expression::Kind::Divide &&
                            numbered(model_.coefficients, statement.number).condensation;
  // The mappings stay out of checked_, so the next statement that uses them, or else
  // checkOtherMappings(), adds the check.
  if (isReciprocal) return;
  for (const int mapping : mappings) checkMapping(mapping);
}

void ModelReader::checkMapping(int mapping) {
  const auto& declared = numbered(model_.coefficients, mapping);
  Statement check;
  check.kind = Statement::Kind::MappingCheck;
  check.number = mapping;
  check.postSimulation = declared.postSimulation;
  check.initial = !declared.postSimulation;
  // Entering it here limits each mapping to one check, however many statements use it.
  checked_.insert(mapping);
  model_.formulas.push_back(std::move(check));
}

// Belongs behind the last statement, when checked_ is complete. The mark makes groupFormulas()
// begin a new group at the first of these checks; if none is added, it equals the size of the list
// and has no effect.
void ModelReader::checkOtherMappings() {
  marks_.checks = static_cast<int>(model_.formulas.size());
  for (const auto& coefficient : model_.coefficients) {
    if (coefficient.codomain && !checked_.contains(coefficient.number)) {
      checkMapping(coefficient.number);
    }
  }
}

void ModelReader::requireWhole(const Expression& expression, const std::string& name,
                               std::size_t position) const {
  const std::string part = translation::realPart(model_, expression);
  if (part.empty()) return;
  throw Complaint{position, filled("'{}' holds whole numbers only: {} can't stand here.", name, part)};
}

void ModelReader::formula() {
  Statement statement;
  const auto words = qualifiers({"initial"});
  const std::size_t position = scanner_.position();
  statement.initial = has(words, "initial");
  assignment(statement);
  if (statement.initial) updatedLocation(statement);
  end();
  auto& coefficient = numbered(model_.coefficients, statement.number);
  noteValues(statement);
  // Coefficients of the reports are let through here, since the next test forbids "initial" for
  // them.
  if (coefficient.parameter && !statement.initial && !coefficient.postSimulation)
    throw Complaint{position, filled("'{}' is a parameter: only an initial formula can give it values.",
                                     coefficient.name)};
  statement.postSimulation = coefficient.postSimulation;
  if (statement.postSimulation && statement.initial)
    throw Complaint{position, filled("'{}' is worked out after the simulation, from the new values.\n"
                                     "  Leave out \"(initial)\"; or declare it without \"(postsim)\", to keep"
                                     " the first ones.",
                                     coefficient.name)};
  if (coefficient.type == DataType::Whole) requireWhole(statement.expression, coefficient.name, position);
  if (translation::usesLaterPeriods(statement))
    throw Complaint{position,
                    filled("'{}' has no new values yet for later periods.\n"
                           "  Give the result to a coefficient of its own, or add up later periods by SUM.",
                           coefficient.name)};
  // A copy of the settings in force here, so a later ZERODIVIDE doesn't reach back to this
  // formula.
  statement.zeroDivide = zeroDivide_;
  prepare(statement, position);
  // Only after prepare(): a first formula X = X + 1 must fail because X has no values yet.
  valued_.insert(statement.number);
  add(std::move(statement));
}

void ModelReader::assertion() {
  Statement statement;
  statement.kind = Statement::Kind::Assertion;
  const auto words = qualifiers({"initial", "postsim"});
  const std::size_t position = scanner_.position();
  statement.postSimulation = inPostSimulation_ || has(words, "postsim");
  // The reports win: with both qualifiers the assertion is not an initial one.
  statement.initial = has(words, "initial") && !statement.postSimulation;
  label(statement.label);
  ExpressionReader reader(model_, scanner_, statement.indices);
  statement.quantifiers = reader.quantifiers();
  statement.expression = reader.condition();
  end();
  statement.zeroDivide = zeroDivide_;
  prepare(statement, position);
  add(std::move(statement));
}

/// 0/0 DEFAULT x, N/0 DEFAULT x: the value is set and used from here on. 0/0 ON uses the value as it stands,
/// 0/0 OFF makes such divisions errors again, OFF alone all of them.
void ModelReader::zeroDivide() {
  if (scanner_.accept("OFF")) {
    zeroDivide_ = {};
    return end();
  }
  Statement statement;
  statement.kind = Statement::Kind::ZeroDivide;
  statement.zeroByZero = !scanner_.accept("N");
  if (statement.zeroByZero) scanner_.integer("Expecting 0/0, N/0 or OFF.");
  scanner_.expect("/");
  scanner_.integer("Expecting 0/0, N/0 or OFF.");
  // Refers to the one setting that the statement is about, so 0/0 and N/0 are switched
  // independently of each other.
  bool& hasDefault = statement.zeroByZero ? zeroDivide_.zeroByZero : zeroDivide_.nonzeroByZero;
  hasDefault = !scanner_.accept("OFF");
  // OFF and ON change only how later statements are read and add nothing to the model. DEFAULT
  // adds a statement as well, because the value has to be set in sequence with the formulas.
  if (!hasDefault || scanner_.accept("ON")) return end();
  scanner_.expect("DEFAULT");
  const Token value = scanner_.next();
  if (value.kind != Token::Kind::Real && value.kind != Token::Kind::Integer) {
    throw Complaint{value.position, "Expecting a number."};
  }
  statement.value = value.text;
  end();
  add(std::move(statement));
}

/// READY CLOSURE; READY SHOCKS: what closure and shocks can refer to has been computed here.
void ModelReader::ready() {
  // The size is the position of the next statement: after 12 formulas the mark is 12, and
  // groupFormulas() ends a group between positions 11 and 12. A repeated READY replaces the
  // earlier mark.
  const auto here = static_cast<int>(model_.formulas.size());
  if (scanner_.accept("CLOSURE")) {
    marks_.closure = here;
  } else {
    scanner_.expect("SHOCKS", "Expecting CLOSURE or SHOCKS.");
    marks_.shocks = here;
  }
  end();
}

/// GROUP; begins a group of statements that run together up to the next one.
void ModelReader::group() {
  // The list only grows, so these positions are in ascending order, as groupFormulas() needs when
  // it takes the first and last for the bounds. With marks at 10 and 80, positions 10 to 79 aren't
  // split for being full; behind the last mark the limit applies again.
  marks_.groups.push_back(static_cast<int>(model_.formulas.size()));
  end();
}

void ModelReader::update() {
  Statement statement;
  statement.kind = Statement::Kind::Update;
  const auto words = qualifiers({"change", "product"});
  const std::size_t position = scanner_.position();
  statement.updateKind = has(words, "change") ? UpdateKind::Change : UpdateKind::Product;
  assignment(statement);
  end();
  auto& coefficient = numbered(model_.coefficients, statement.number);
  // A coefficient can have one update only, so changes to several parts have to be joined in a
  // single expression. The mark is set further down, after all tests have passed.
  if (coefficient.updated) {
    throw Complaint{
        position,
        filled("'{}' is updated already{}", coefficient.name,
               coefficient.levelsOf > 0
                   ? ": a level follows its variable by itself."
                   : ".\n  One update can add up all changes, also of parts: IF(condition, change),\n"
                     "  or SUM(s,SUBSET: s = c, change).")};
  }
  if (coefficient.parameter)
    throw Complaint{position, filled("'{}' is a parameter and can't be updated.", coefficient.name)};
  if (coefficient.type == DataType::Whole) {
    throw Complaint{position, filled("'{}' holds whole numbers, which can't be updated.", coefficient.name)};
  }
  if (!translation::isChange(statement.expression))
    throw Complaint{position,
                    "An update tells what is added, such as V*p/100 + V*x/100:\n"
                    "  one variable in each term, times coefficients."};
  // Tested for the product form only, since with "change" a bare percentage can be what is meant.
  // For V = 200 and p = 3, V*p/100 adds 6, whereas p alone would add 3.
  if (statement.updateKind == UpdateKind::Product &&
      translation::addsPercentages(model_, statement.expression))
    throw Complaint{position,
                    "This adds a percentage as it stands; V*p/100 adds that part of V.\n"
                    "  If the percentage itself is meant, write \"Update (change)\"."};
  coefficient.updated = true;
  place(statement);
  model_.updates.push_back(std::move(statement));
}
