// Writes and displays: which quantity, which part of it, and where it goes.

#include <algorithm>

#include "parser/statements.h"
#include "registry/rxinc5.h"
#include "support/messages.h"

namespace language {

using Kind = Statement::Kind;

// Reads write and display statements token by token, filling a Statement and checking it on the
// way. Both start in outputHeading(), which takes the quantifiers and qualifiers; quantity() then
// takes the name and passes its sets to outputArguments(), which builds the list of arguments. The
// flag statement.postSimulation travels along this path: once on it stays on, and later checks use
// what earlier steps left in it, so the order of calls matters. Many mistakes are only noted and
// reading goes on, while others are thrown and end the reading at that point. A write also gets a
// place, which checkWrite() compares with the statements already in the model before add() takes
// the new one.
constexpr std::size_t mostArguments = 7;

// Takes quantifiers on both sides of the qualifiers and joins them into one list in reading order.
// The reader works on statement.indices, so a quantifier's index is a number in that list, counted
// from 1. The words found are returned for the caller to interpret; only "postsim" is handled
// here.
std::vector<std::string> StatementReader::outputHeading(Statement& statement,
                                                        std::initializer_list<std::string_view> allowed,
                                                        std::string_view otherWord, std::string_view noEnd) {
  ExpressionReader reader(model_, scanner_, statement.indices);
  statement.quantifiers = reader.quantifiers();
  std::vector<std::string> words = qualifiers(allowed, otherWord, noEnd);
  std::ranges::move(reader.quantifiers(), std::back_inserter(statement.quantifiers));
  // Must be set before the loop, because showSet() judges the set of a quantifier by this flag and
  // may turn it on.
  statement.postSimulation = inPostSimulation_ || has(words, "postsim");
  for (const Quantifier& quantifier : statement.quantifiers) {
    if (!quantifier.condition.empty()) note(scanner_.position(), " Conditionals not allowed here.");
    showSet(statement, numbered(statement.indices, quantifier.index).set, scanner_.position());
  }
  return words;
}

/// [(SET|ALLSETS|BY_ELEMENTS, POSTSIM)] quantifiers name [(arguments)] TO ... [#label#]
void StatementReader::write() {
  Statement statement;
  statement.kind = Kind::Write;
  const auto words = outputHeading(statement, {"set", "allsets", "by_elements", "postsim"},
                                   " Expecting a WRITE qualifier SET/ALLSETS/BY_ELEMENTS/POSTSIM.",
                                   " Expecting ')' to end WRITE qualifier SET.");
  const std::size_t position = scanner_.peek().position;
  const bool allSets = has(words, "allsets");
  statement.byElements = has(words, "by_elements");
  const bool ofSet = allSets || has(words, "set");
  if (ofSet) statement.quantity = Quantity::Set;
  // One type word is allowed, plus "postsim" if it was given. (SET, POSTSIM) makes 2 words against
  // a limit of 2 and passes; (SET, ALLSETS) makes 2 against 1 and is noted.
  if (words.size() > 1U + has(words, "postsim"))
    note(position, " WRITE type [SET or ALLSETS or BY_ELEMENTS] has already been specified.");
  if (ofSet && !statement.quantifiers.empty())
    note(position, " No quantifiers are allowed when writing a set.");
  // A set has no arguments, so only coefficients and variables go through quantity(), which reads
  // the name and the part in parentheses. For ALLSETS no name is read at all, and statement.number
  // is left untouched.
  if (!ofSet) quantity(statement);
  if (ofSet && !allSets) {
    statement.number = knownSet(" Looking for a quantifier or a coefficient name.");
    showSet(statement, statement.number, position);
    // Writing a set means writing its elements, so a set without declared names is noted even
    // though the set itself is known.
    if (numbered(model_.sets, statement.number).unnamed)
      note(position, " The elements of this set have not been specified.");
  }
  statement.place = location(allSets ? Access::WriteAllSets : Access::Write);
  // A write of all sets has no header of its own. This marker takes the place of one, and it must
  // be put in after location() has filled the place and before checkWrite() looks at it.
  if (allSets) statement.place.header = rxinc5::allSets;
  // Compares with the statements in model_.formulas, so it has to run while this statement is not
  // yet among them; otherwise it could be found to clash with itself.
  checkWrite(statement, position);
  label(statement.label);
  end(allSets ? " Expected labelling information or ';'.\n (Neither header nor long name allowed here.)"
              : " Expected information, ';' or 'LONGNAME'.");
  add(std::move(statement));
}

/// [(POSTSIM)] quantifiers name [(arguments)] [#label#]
void StatementReader::display() {
  Statement statement;
  statement.kind = Kind::Display;
  // The returned words can be dropped: "postsim" is the only one allowed, and outputHeading() has
  // already put it into statement.postSimulation.
  outputHeading(statement, {"postsim"}, " Expecting the DISPLAY qualifier POSTSIM.",
                " Expecting ')' to end a DISPLAY qualifier.");
  quantity(statement);
  label(statement.label);
  end(" Expected information or ';'.");
  add(std::move(statement));
}

std::string StatementReader::ofReports(std::string_view what, std::string_view name) {
  return filled(" This {} \"{}\" is a Postsim one, so is only allowed in Postsim statements.", what, name);
}

/// Notes what is known only after the simulation. A Command file can ask for it then.
void StatementReader::noteOfReports(std::size_t position, std::string message) {
  if (scanner_.dialect() == Dialect::CommandFile)
    message += "\n  [Put this statement between \"xpostsim (begin) ;\" and \"xpostsim (end) ;\".]";
  note(position, std::move(message));
}

/// Sets of the reports aren't known during the simulation.
void StatementReader::checkSet(int set, bool postSimulation, std::size_t position) {
  const SetDeclaration& declared = numbered(model_.sets, set);
  if (declared.postSimulation && !postSimulation) noteOfReports(position, ofReports("set", declared.name));
}

/// In a model's description what a statement shows tells whether it is one of the reports.
void StatementReader::showSet(Statement& statement, int set, std::size_t position) {
  // Raising the flag first means that checkSet() has nothing to complain of in a model. In the
  // other dialects the flag stays as it was, and a set of the reports is noted unless the
  // statement is already a Postsim one.
  if (scanner_.dialect() == Dialect::Model && numbered(model_.sets, set).postSimulation)
    statement.postSimulation = true;
  checkSet(set, statement.postSimulation, position);
}

// Serves reads as well as writes and displays, which is why it asks for the statement's kind. A
// token that is no name is thrown as a syntax error, but an unknown name is only noted.
void StatementReader::quantity(Statement& statement) {
  const Token name = scanner_.next();
  if (!name.isName()) throw syntaxError(name.position, " Looking for a quantifier or a coefficient name.");
  const std::optional<Named> array = arrayNamed(model_, name.text);
  if (!array) {
    note(name.position, " Unknown coefficient.");
    // The arguments are still read, so that the scanner ends up behind the closing parenthesis.
    // Without a list of sets their number and ranges can't be checked, but the use of the indices
    // still is.
    return outputArguments(statement, nullptr);
  }
  statement.quantity = array->kind;
  statement.number = array->number;
  // These checks come before the arguments because checkCoefficient() may turn on
  // statement.postSimulation, and the argument checks pass that flag on to subsetChain() and
  // mixedPeriods().
  if (array->isCoefficient()) {
    checkCoefficient(statement, name.position);
  } else {
    checkVariable(statement.number, statement.postSimulation, name.position);
  }
  outputArguments(statement, &declarationOf(model_, *array).sets);
  if (!array->isCoefficient()) return;
  const CoefficientDeclaration& coefficient = numbered(model_.coefficients, statement.number);
  // With three sets and whole numbers, a read is noted, a write is noted only if it has
  // quantifiers, and a display passes. Two sets are never too many.
  const bool isLarge = coefficient.type == DataType::Whole && coefficient.sets.size() > 2;
  if (statement.kind == Kind::Read && isLarge) {
    note(name.position, " Integer coefficients of dimension 3 or more can't be read.");
  } else if (statement.kind == Kind::Write && isLarge && !statement.quantifiers.empty()) {
    note(name.position,
         " Only simple writes are allowed from integer\n    coefficients of dimension 3 or more.");
  }
}

// Expects statement.number to be set already. It may turn statement.postSimulation on, so it takes
// the statement as changeable.
void StatementReader::checkCoefficient(Statement& statement, std::size_t position) {
  const CoefficientDeclaration& coefficient = numbered(model_.coefficients, statement.number);
  // After this line the complaint below can't arise in a model; it remains for the other dialects,
  // where the user has to mark the statement.
  if (scanner_.dialect() == Dialect::Model && coefficient.postSimulation) statement.postSimulation = true;
  if (coefficient.postSimulation && !statement.postSimulation)
    noteOfReports(position, ofReports("coefficient", coefficient.name));
  // A read is what gives a coefficient its values, so it isn't asked to have them beforehand.
  if (statement.kind != Kind::Read) checkValues(coefficient, position);
  if (!statement.byElements) return;
  // A codomain of 0 means that the coefficient is no set mapping. Returning here also keeps 0 from
  // being looked up as a set number.
  if (coefficient.codomain == 0) return note(position, " Only set mappings can be read/written BY_ELEMENTS.");
  const SetDeclaration& codomain = numbered(model_.sets, coefficient.codomain);
  if (codomain.unnamed) {
    note(position, filled(" Elements of codomain set \"{}\" are not known.\n"
                          "  Hence cannot read/write values of mapping BY_ELEMENTS.",
                          codomain.name));
  }
}

/// What has no values can't be shown.
void StatementReader::checkValues(const CoefficientDeclaration& coefficient, std::size_t position) {
  // The dialects differ for a coefficient with only some values: a model accepts it silently,
  // while an "extra" statement gets a warning and goes on. Having no values at all is noted in
  // both.
  if (scanner_.dialect() == Dialect::Model) {
    if (coefficient.assigned == Assigned::None)
      note(position, filled("'{}' is used before it has values.", coefficient.name));
  } else if (coefficient.assigned == Assigned::None) {
    note(position, filled(" Coefficient '{}' cannot be written or displayed in an \"extra\"\n"
                          "  statement since no values have been assigned to it.",
                          coefficient.name));
  } else if (coefficient.assigned == Assigned::Some) {
    warn("W-Only some values assigned to coefficient in \"extra\" write/display",
         "\n %%WARNING.  Only some values have been assigned to coefficient\n '{}' which is being written or "
         "displayed in an \"extra\" statement.\n",
         coefficient.name);
  }
}

/// Variables have results after the simulation, if the program solves for them.
void StatementReader::checkVariable(int variable, bool postSimulation, std::size_t position) {
  const VariableDeclaration& declared = numbered(model_.variables, variable);
  // Unlike a set or a coefficient of the reports, a variable doesn't turn a model's statement into
  // a Postsim one. The statement must be one already, through its qualifier, its surroundings or a
  // quantifier's set. Whether the variable was substituted out is asked only after that.
  if (!postSimulation) {
    noteOfReports(position, " A variable must not occur here.");
  } else if (declared.status == Status::Substituted || declared.status == Status::Omitted) {
    note(position, filled(" Sorry, there are no values of variable \"{}\"\n"
                          "  since it has been substituted out of the model.",
                          declared.name));
  }
}

/// None for the whole of it; else an index or an element for each of its sets, and each index once.
void StatementReader::outputArguments(Statement& statement, const std::vector<int>* sets) {
  // Kept before anything is consumed, so that complaints about the argument list as a whole point
  // to its start. Without parentheses it is the position of whatever follows the name.
  const std::size_t opening = scanner_.peek().position;
  if (scanner_.accept("(")) {
    do {
      const Token token = scanner_.next();
      const std::size_t place = statement.target.size();
      // The test is for equality, so the complaint comes once, at the eighth argument, where place
      // is 7. Further arguments are still read, to reach the closing parenthesis.
      if (place == mostArguments)
        note(token.position, filled(" Number of arguments must not exceed {}.", mostArguments));
      // Zero means that no particular set is wanted, either because the name is unknown or because
      // there are more arguments than sets. Both argument readers skip their set checks then.
      const int wanted = sets && place < sets->size() ? (*sets)[place] : 0;
      if (token.kind == Token::Kind::Quoted) {
        statement.target.push_back(elementArgument(token, wanted));
      } else if (token.isName()) {
        statement.target.push_back(indexArgument(statement, token, wanted));
      } else {
        throw syntaxError(token.position, " Expecting a set mapping, index or element name.");
      }
    } while (scanner_.accept(","));
    scanner_.expect(")", " Expecting ',' or ')' to end an argument.");
    // Only reached with parentheses, so a bare name stays valid as the whole quantity. A
    // coefficient over 2 sets given 1 argument is noted as expecting 2 and finding 1.
    if (sets && statement.target.size() != sets->size()) {
      note(opening, filled(" Expected {} argument(s), but found {}.", sets->size(), statement.target.size()));
    }
  }
  // Indices are numbered from 1, hence the i - 1 in the message. This also runs for a bare name:
  // with a quantifier over index c and no arguments, c is reported as missing.
  for (std::size_t i = 1; i <= statement.indices.size(); ++i) {
    const auto isIt = [i](const Argument& argument) { return argument.index == static_cast<int>(i); };
    if (std::ranges::any_of(statement.target, isIt)) continue;
    note(opening, filled(" ALL index '{}' expected in one argument.", statement.indices[i - 1].name));
  }
}

Argument StatementReader::indexArgument(const Statement& statement, const Token& name, int wantedSet) {
  const std::string_view what = statement.kind == Kind::Write  ? "Write statement"
                                : statement.kind == Kind::Read ? "Read statement"
                                                               : "Display statement";
  Argument argument;
  argument.index = placeOf(statement.indices, name.text, &Index::name);
  // Place 0 means that no quantifier has this index. The name of a coefficient or variable is
  // thrown, since a mapping's own arguments would follow and aren't read here. Another name is
  // noted and returned with index 0, which matches none of the numbers that outputArguments()
  // looks for.
  if (argument.index == 0) {
    if (arrayNamed(model_, name.text))
      throw Complaint{name.position, filled(" Set Mappings not allowed in {}.", what)};
    note(name.position, " Index is not active (or unknown set mapping).");
    return argument;
  }
  const auto isSame = [&argument](const Argument& other) { return other.index == argument.index; };
  // The caller appends the argument only after this method returns, so a match in statement.target
  // is an earlier argument, not this one.
  if (std::ranges::any_of(statement.target, isSame))
    note(name.position, " Repeated indices not allowed here.");
  if (scanner_.peek().is("+") || scanner_.peek().is("-"))
    throw Complaint{name.position, filled(" Index offsets not allowed in {}.", what)};
  const int set = numbered(statement.indices, argument.index).set;
  if (wantedSet != 0) {
    auto mixed = mixedPeriods(model_, set, wantedSet, filled("index \"{}\"", name.text), name.position,
                              statement.postSimulation);
    if (mixed) noted_.push_back(std::move(*mixed));
  }
  // Besides giving the answer, this call receives argument.subsets to hold the chain of subsets
  // from the index's set up to the wanted one. The records made from the statement copy that
  // chain, so the call can't be dropped as a mere check.
  if (wantedSet != 0 && !subsetChain(model_, set, wantedSet, argument.subsets, statement.postSimulation)) {
    note(name.position, filled(" Expected index \"{}\" to range over (a subset of) \"{}\".", name.text,
                               numbered(model_.sets, wantedSet).name));
  }
  return argument;
}

/// An element of a set that is read or derived is looked for when the program runs.
Argument StatementReader::elementArgument(const Token& name, int wantedSet) {
  Argument argument;
  argument.kind = Argument::Kind::Element;
  argument.name = name.text;
  if (trimmed(name.text).empty()) note(name.position, " Expected an element name between the quotes \"\".");
  if (scanner_.peek().is("+") || scanner_.peek().is("-"))
    throw Complaint{name.position, " Integer offset not allowed after set element."};
  // Without a wanted set there is nothing to look the name up in, so the argument keeps just its
  // text.
  if (wantedSet == 0) return argument;
  const SetDeclaration& set = numbered(model_.sets, wantedSet);
  if (set.source == SetDeclaration::Source::Periods) {
    note(name.position, " Intertemporal elements of intertemporal sets are not\n  allowed as arguments.",
         ovmanref::KnownTopic("ovd2.4.2.4"));
    return argument;
  }
  if (set.unnamed) note(name.position, filled(" No elements of the set '{}' have been declared.", set.name));
  // There is no list to search here, so argument.element keeps its initial value. The test for
  // unnamed avoids a second complaint about a set that was noted just above.
  if (!hasKnownElements(set)) {
    if (scanner_.dialect() == Dialect::Model && !set.unnamed)
      note(name.position, filled("Set {} has no listed element '{}'.", set.name, name.text));
    return argument;
  }
  // The place counts from 1, and 0 means not found: in a set of a, b and c, the name b gives 2.
  argument.element = placeOf(set.elements, name.text);
  if (!argument.element) note(name.position, filled(" Expected an element of the set '{}'.", set.name));
  return argument;
}

// Two statements must not put the same header on a file.

bool readsHeader(const Model& model, int file, std::string_view header) {
  const auto isIt = [&](const auto& one) {
    return one.place.file == file && sameName(one.place.header, header);
  };
  const auto readsIt = [&](const Statement& one) {
    return (one.kind == Kind::Read || one.kind == Kind::MappingRead) && isIt(one);
  };
  return std::ranges::any_of(model.formulas, readsIt) || std::ranges::any_of(model.sets, isIt) ||
         std::ranges::any_of(model.subsets, isIt);
}

void StatementReader::checkWrite(const Statement& statement, std::size_t position) {
  // Only positive numbers stand for declared files, so this must come before the lookup in
  // model_.files.
  if (statement.place.file <= 0) return;
  const FileDeclaration& file = numbered(model_.files, statement.place.file);
  if (file.form == FileForm::OtherSystem) checkForeignWrite(statement, position);
  // Headers exist only on header array files, so other forms can't hold the same one twice.
  if (file.form != FileForm::HeaderArray) return;
  checkTarget(statement, position);
}

/// Files for the other modelling system name all elements.
void StatementReader::checkForeignWrite(const Statement& statement, std::size_t position) {
  if (!statement.quantifiers.empty())
    note(position, " No ALL quantifiers are allowed in WRITEs to a GAMS file.");
  if (inPostSimulation_)
    note(position, " Writes to a GAMS file are not allowed in the Postsim of a KMD file.");
  // A set has no arguments to check, and number 0 is left when the name was unknown, which has
  // been noted already.
  if (statement.quantity == Quantity::Set || statement.number == 0) return;
  const ArrayDeclaration& array = declarationOf(model_, statement.array());
  for (const int set : array.sets) {
    if (!numbered(model_.sets, set).unnamed) continue;
    note(position, filled(" Elements have not been specified for the set '{}' over\n"
                          "  which one of the arguments of the coefficient '{}' range.",
                          numbered(model_.sets, set).name, array.name));
  }
}

/// The target of a write or a transfer. Who writes all sets writes the whole file.
void StatementReader::checkTarget(const Statement& statement, std::size_t position) {
  const auto isMany = [](const Statement& s) {
    return s.kind == Kind::Transfer &&
           (s.place.header == rxinc5::allUnread || s.place.header == rxinc5::allUnwritten);
  };
  const bool isUpdated = statement.toUpdated;
  const int target = statement.destination().file;
  const auto noteTwice = [&](std::string_view what) {
    note(position,
         filled(" A previous {} to the\n  same header \"{}\" on {} '{}'.", what, statement.place.header,
                isUpdated ? "updated file" : "this file", numbered(model_.files, target).name));
  };
  for (const Statement& other : model_.formulas) {
    const bool isTransfer = other.kind == Kind::Transfer;
    // A transfer clashes only if both go to the updated file or neither does. A plain write never
    // goes to an updated file, so it counts only when this statement doesn't either.
    const bool writesThere =
        isTransfer ? other.toUpdated == isUpdated : !isUpdated && other.kind == Kind::Write;
    if (!writesThere || other.destination().file != target) continue;
    if (statement.isOfAllSets()) {
      return note(position,
                  " Cannot WRITE(ALLSETS) to this file since is\n  an earlier write to this same file.");
    }
    if (other.isOfAllSets()) {
      return note(position,
                  " Cannot write again to this file since is an.\n  an earlier WRITE(ALLSETS) to this file.");
    }
    // Two such transfers between the same files overlap even when one takes the unread headers and
    // the other the unwritten ones, so both cases are noted, with different messages.
    if (isMany(statement) && isMany(other) && statement.place.file == other.place.file) {
      if (statement.place.header == other.place.header)
        return note(position, " A previous TRANSFER statement already does this.");
      const auto what = [](const Statement& s) {
        return s.place.header == rxinc5::allUnread ? "unread" : "unwritten";
      };
      return note(position,
                  filled(" This transfers all {} from file \"{}\" to file \"{}\".\n"
                         " A previous TRANSFER statement transfers all {}\n  between the same files. \n"
                         " Together these will produce duplicate headers on the new file.",
                         what(statement), numbered(model_.files, statement.place.file).name,
                         numbered(model_.files, target).name, what(other)));
    }
    // The header of a transfer of many is a marker, not a name on the file, so it can't be
    // compared with a real header. Such pairs are passed over.
    if (isMany(statement) || isMany(other) || !sameName(other.place.header, statement.place.header)) continue;
    return noteTwice(isTransfer ? "TRANSFER statement writes" : "WRITE statement writes");
  }
  // Data that is read from a file also goes to its updated version, so a transfer of the same
  // header there would put it on that file twice.
  if (isUpdated && readsHeader(model_, statement.place.file, statement.place.header))
    noteTwice("READ statement means is a write");
}

}  // namespace language
