// SET statements: how a set is declared, its size, and elements that are listed, read or counted. Sets made
// from others are in derived_sets.cpp.

#include <algorithm>
#include <cctype>

#include "parser/registration.h"
#include "parser/statements.h"
#include "registry/elements.h"
#include "support/messages.h"
#include "support/sorting.h"

namespace language {
namespace {

using Source = SetDeclaration::Source;

// Nine digits make at most 999,999,999, which fits a 32-bit int, so declaredSize() can pass such a
// text to std::stoi.
constexpr std::size_t longestElement = 12, longestStem = 6, longestSize = 9;
constexpr long mostElements = 1'000'000;

}  // namespace

std::vector<std::string> StatementReader::setQualifiers() {
  // Looks ahead on a copy, because qualifiers() reads the list from its bracket on. An operator or
  // a number right after "(" gets its message here, before qualifiers() would call it an
  // unexpected qualifier.
  Scanner ahead = scanner_;
  if (ahead.accept("(") && !ahead.peek().isName())
    throw syntaxError(ahead.peek().position,
                      " Expecting a SET qualifier 'INTERTEMPORAL' or 'NON_INTERTEMPORAL'.");
  return qualifiers({"postsim", "intertemporal", "non_intertemporal"},
                    " Unexpected SET qualifier. Expected 'INTERTEMPORAL' or\n 'NON_INTERTEMPORAL'.",
                    " Expecting \")\" to end SET qualifier.");
}

// The declaration is gathered in a local copy. It is stored only after end(), which throws if
// anything was noted on the way, so a set with a noted mistake doesn't get its place, number or
// statements.
void StatementReader::set() {
  const auto words = setQualifiers();
  const std::size_t position = scanner_.peek().position;
  const std::string name =
      newName(names::set, words.empty() ? " Expecting set name or '('." : " Expecting set name.");
  int number = numberOf(model_.sets, name);
  if (number != 0 && scanner_.dialect() == Dialect::CommandFile)
    note(position, " This has already been used as a set.");
  SetDeclaration set;
  if (number != 0) set = numbered(model_.sets, number);  // a model's description has named its sets before
  set.name = name;
  set.postSimulation = inPostSimulation_ || has(words, "postsim");
  set.intertemporal = has(words, "intertemporal");
  // Asked before label() uses the token up; setBody() needs the answer to choose its message.
  const bool hasLabel = scanner_.peek().kind == Token::Kind::Label;
  label(set.label);
  Statement condition;
  if (scanner_.accept("=")) {
    setFromSets(set, condition, has(words, "non_intertemporal"));
  } else {
    setBody(set, hasLabel);
  }
  // Both checks need what the body has filled in, and must come before end() so that their notes
  // still stop the statement.
  checkPeriods(set, position);
  checkParameters(set, position);
  end(" Expecting \";\" to end a SET statement.");
  // A new set gets the next number, counted from 1, and an empty place in the list, so that the
  // assignment below serves new and already named sets alike.
  if (number == 0) {
    number = set.number = static_cast<int>(model_.sets.size()) + 1;
    model_.sets.emplace_back();
  }
  numbered(model_.sets, number) = set;
  // The condition's formula is added ahead of the set's own statement and so gets the lower item
  // number.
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

/// A Command file can use only what the model has given values to.
void StatementReader::checkParameters(const SetDeclaration& set, std::size_t position) {
  // After a note the statement is lost at end() anyway, and a parameter that wasn't found is kept
  // as number 0, which belongs to no coefficient.
  if (scanner_.dialect() == Dialect::Model || !noted_.empty()) return;
  for (const int number : parametersOf(set)) {
    const CoefficientDeclaration& used = numbered(model_.coefficients, number);
    // Without values the set is refused. With some of them a warning is enough, and the set is
    // still declared.
    if (used.assigned == Assigned::None) {
      note(position, filled(" Coefficient '{}' used in \"extra\" statement to define set '{}'.\n"
                            "%% Semantic problem. No values have been assigned to this coefficient.",
                            used.name, set.name));
    } else if (used.assigned == Assigned::Some) {
      warn("W-Only some values assigned to coefficient in \"extra\" set statement",
           "\n Coefficient '{}' used in \"extra\" statement to define set '{}'.\n"
           "%%WARNING Only some values have been assigned to this coefficient.",
           used.name, set.name);
    }
  }
}

/// What an intertemporal set holds must be periods, listed or counted, or those of another set.
void StatementReader::checkPeriods(const SetDeclaration& set, std::size_t position) {
  // A set of which just the size is given is unnamed and doesn't pass as listed: SIZE and a
  // parameter, for example, leave an intertemporal set without periods, and it is noted here.
  const bool isListed = set.source == Source::Listed && !set.unnamed;
  if (!set.intertemporal || isListed || set.source == Source::Periods || set.source == Source::Equal) return;
  note(position,
       " Intertemporal sets must have fixed elements or intertemporal elements.\n"
       "  Fixed elements should be specified as in case (1) of the reference\n  given here.\n"
       " Intertemporal elements should be specified as in case (5)\n  of the reference given here.",
       ovmanref::KnownTopic("ovd2.3.1"));
}

/// Whether "(" begins periods: (t[0] - t[9]).
bool StatementReader::beginsPeriods(const SetDeclaration& set) const {
  Scanner ahead = scanner_;
  if (!set.intertemporal || !ahead.accept("(")) return false;
  // Steps over what may be a stem. In (t[0] - t[9]) a "[" comes next, while in (t0, t1) it is a
  // comma, and elements() reads the list.
  ahead.next();
  return ahead.peek().is("[");
}

/// A size, elements, or both: SIZE n, MAXIMUM SIZE n, then SIZE and a parameter, READ ELEMENTS FROM FILE f
/// HEADER "h", or periods.
void StatementReader::setBody(SetDeclaration& set, bool hasLabel) {
  // Periods begin with "(" too, so they must be tried before elements() takes the bracket.
  if (beginsPeriods(set)) return periods(set, false);
  if (scanner_.peek().is("(")) return elements(set);
  const std::size_t position = scanner_.peek().position;
  const bool isMaximum = scanner_.accept("MAXIMUM");
  if (scanner_.accept("SIZE")) {
    // A name here is a parameter that holds the size. A number goes to declaredSize(), and
    // afterSize() judges what follows it.
    if (scanner_.peek().isName()) return parameterSize(set);
    set.size = declaredSize(isMaximum);
    set.exactSize = !isMaximum;
  } else if (isMaximum) {
    throw syntaxError(scanner_.peek().position, " Expecting 'SIZE'.");
  } else if (!scanner_.peek().isName()) {
    throw syntaxError(position, hasLabel ? " Expecting 'MAXIMUM', 'SIZE' or '('."
                                         : " Looking for information, 'MAXIMUM', 'SIZE' or '('.");
  }
  // Also reached without any size when a name comes next: afterSize() accepts READ and turns other
  // names down.
  afterSize(set, isMaximum);
}

// Decides by the word behind the size. An intertemporal set must go on with periods. Another set
// may read its elements, take its size from a parameter after a maximum, or stop after an exact
// SIZE.
void StatementReader::afterSize(SetDeclaration& set, bool isMaximum) {
  const Token word = scanner_.peek();
  if (set.intertemporal) {
    if (word.is("(")) return periods(set, isMaximum);
    if (word.is("READ")) {
      throw Complaint{word.position, " \"READ ELEMENTS\" is not allowed for intertemporal sets.",
                      ovmanref::KnownTopic("ovd2.3.1")};
    }
    throw syntaxError(word.position, isMaximum ? " Expecting '(', 'SIZE <coef>' or 'READ ELEMENTS FROM ...'."
                                               : " Expecting '(', ';' or 'READ ELEMENTS FROM ...'.");
  }
  if (scanner_.accept("READ")) {
    scanner_.expect("ELEMENTS");
    set.source = Source::Read;
    set.place = location(Access::ReadElements);
  } else if (isMaximum && scanner_.accept("SIZE")) {
    parameterSize(set);
  } else if (!isMaximum && set.exactSize && word.is(";")) {
    // The number of elements is known, but not their names. The ";" was just looked at and is left
    // for end().
    set.unnamed = true;
  } else {
    throw syntaxError(word.position, isMaximum ? " Expecting 'SIZE <coef>' or 'READ ELEMENTS FROM ...'."
                                               : " Expecting ';' or 'READ ELEMENTS FROM ...'.");
  }
}

int StatementReader::declaredSize(bool isMaximum) {
  const Token size = scanner_.next();
  if (size.kind == Token::Kind::Real)
    throw Complaint{size.position, " Set sizes cannot contain a decimal point."};
  if (size.kind != Token::Kind::Integer)
    throw syntaxError(size.position, isMaximum ? " Expecting set maximum size." : " Expecting set size.");
  // The length is tested before the conversion and counts leading zeros too. The 0 lets reading go
  // on, so further mistakes in the statement are found as well.
  if (size.text.size() > longestSize) {
    note(size.position, filled(" Set sizes are restricted to {} characters.", longestSize));
    return 0;
  }
  const int value = std::stoi(size.text);
  if (value == 0) note(size.position, " At present, size zero is not allowed.");
  return value;
}

/// A maximum before it doesn't bind.
void StatementReader::parameterSize(SetDeclaration& set) {
  set.size = 0;
  set.unnamed = true;
  // The message for variables is the same as for unknown names, so a variable isn't told apart
  // here.
  set.sizeParameter =
      parameter(scanner_.name(" Expecting integer coefficient name."), " Unknown coefficient.");
}

/// A whole number that stays what it is through the simulation, so that sizes of sets can hang on it.
int StatementReader::parameter(const Token& name, std::string_view ofVariable) {
  // An unknown name is noted and gives 0. A coefficient that doesn't qualify is noted with the
  // first reason that holds, but its number is still returned so that the caller can read on. In
  // the post-simulation section it needn't be a parameter, yet must be whole and without
  // arguments.
  const int number = numberOf(model_.coefficients, name.text);
  if (number == 0) {
    const bool isVariable = numberOf(model_.variables, name.text) != 0;
    note(name.position, std::string(isVariable ? ofVariable : " Unknown coefficient."));
    return 0;
  }
  const CoefficientDeclaration& coefficient = numbered(model_.coefficients, number);
  if (coefficient.postSimulation && !inPostSimulation_) {
    noteOfReports(name.position, ofReports("coefficient", coefficient.name));
  } else if (coefficient.type != DataType::Whole) {
    note(name.position, " This is not an integer coefficient.");
  } else if (!coefficient.sets.empty()) {
    note(name.position, " Set size coefficients must have no arguments.");
  } else if (!coefficient.parameter && !inPostSimulation_) {
    note(name.position, " Set size coefficients must be parameters.");
  }
  return number;
}

/// (a, b, c1 - c12): names, and ranges of numbered names
void StatementReader::elements(SetDeclaration& set) {
  scanner_.expect("(");
  const std::size_t opening = scanner_.position();
  // A ")" right after "(" ends the loop at once and leaves an empty set of size 0.
  while (!scanner_.accept(")")) {
    if (!set.elements.empty())
      scanner_.expect(",", " Expecting ',' or '-' or ')' as part of list of fixed set elements.");
    set.elements.push_back(element(set.elements.empty()).text);
    const std::size_t dash = scanner_.peek().position;
    // The name before the dash is already the last one in the list; range() takes it from there
    // and adds the rest.
    if (scanner_.accept("-")) range(set, element(false).text, dash);
  }
  set.size = static_cast<int>(set.elements.size());
  // Runs after the ranges are filled out, so that c2, c1 - c3 is caught too. ovcda counts places
  // from 1, hence the subtraction.
  if (const auto twice = ovcda(set.elements)) {
    note(opening, filled(" The same name (ignoring case) \"{}\" has been used for\n"
                         "  element numbers {} and {} in this set.",
                         set.elements[twice->first - 1], twice->first, twice->second));
  }
}

Token StatementReader::element(bool isFirst) {
  Token name = scanner_.next();
  const bool isWord =
      name.kind == Token::Kind::Operator && std::isalpha(static_cast<unsigned char>(name.text[0]));
  if (!name.isName() && name.kind != Token::Kind::Integer && !isWord) {
    throw syntaxError(name.position, isFirst
                                         ? " Expecting a set element name [or \")\" if defining empty set]."
                                         : " Expecting a set element name.");
  }
  if (const std::string wrong = ovchname(names::setElement, name.text); !wrong.empty())
    note(name.position, " " + wrong);
  return name;
}

/// Adds the numbered names that follow the set's last one up to this one: c1 - c3 adds c2 and c3, c01 - c03
/// adds c02 and c03.
void StatementReader::range(SetDeclaration& set, const std::string& last, std::size_t position) {
  const std::string first = set.elements.back();
  // The first difference may fall inside the digits: c10 and c12 agree up to "c1". Stepping back
  // over digits leaves the stem "c" and the numbers 10 and 12. The stems must agree in case as
  // well.
  std::size_t stem = std::ranges::mismatch(first, last).in1 - first.begin();
  if (stem == 0) return note(position, " Element names before and after this have no common stem.");
  while (stem > 0 && isDigit(first[stem - 1])) --stem;
  const std::string from = first.substr(stem), to = last.substr(stem);
  if (from.empty() || to.empty()) {
    return note(position, " Expected at least one digit after common stem in names before and after this.");
  }
  // Must come before std::stol, which would stop at a letter and convert just the digits in front
  // of it.
  if (!std::ranges::all_of(from + to, isDigit) || std::max(first.size(), last.size()) > longestElement)
    return note(position, " Expected digits only after common stem in names before and after this.");
  const long begin = std::stol(from), end = std::stol(to);
  // The first name counts too: c0 - c999999 has a difference of 999,999 and makes exactly a
  // million elements.
  if (end - begin >= mostElements) return note(position, " Too many elements.");
  if (begin >= end)
    return note(position, " After the common stem, expected first integer to be less than the second.");
  const bool isPadded = from.size() > 1 && from[0] == '0';
  // The numbers may differ in length only if neither is padded with zeros: c8 - c12 passes, but
  // c08 - c100, c8 - c012 and c01 - c3 don't.
  if (to.size() < from.size() || (to.size() > from.size() && (isPadded || to[0] == '0'))) {
    const std::string start = first.substr(0, stem), low = std::to_string(begin), high = std::to_string(end);
    std::string hint = filled("   Expected '{}{} - {}{}'", start, low, start, high);
    // For c8 - c012 the hint offers 'c8 - c12' and, padded to the longer number, 'c08 - c12'.
    // Numbers of equal length need just the first form.
    if (low.size() < high.size()) {
      hint +=
          filled(" or '{}{}{} - {}{}'", start, std::string(high.size() - low.size(), '0'), low, start, high);
    }
    return note(position, " Digits before and after the common stem do not match.\n" + hint.substr(0, 75));
  }
  for (long number = begin + 1; number <= end; ++number) {
    const std::string digits = std::to_string(number);
    // Equal lengths keep their width, so c08 - c12 adds c09, c10, c11 and c12. In c8 - c12 the
    // lengths differ and no zeros are put in: c9, c10, c11, c12.
    const std::size_t zeros = from.size() == to.size() ? from.size() - digits.size() : 0;
    set.elements.push_back(first.substr(0, stem) + std::string(zeros, '0') + digits);
  }
}

/// (t[0] - t[9]): a stem with each number of a range, whose ends may hang on parameters.
void StatementReader::periods(SetDeclaration& set, bool isMaximum) {
  const std::size_t position = scanner_.peek().position;
  scanner_.expect("(");
  set.source = Source::Periods;
  // A single period is both ends at once, so (t[0]) makes a set of size 1.
  set.first = set.last = period(set.stem);
  const std::string_view end = scanner_.peek().is("-")
                                   ? " Expecting ')' as part of intertemporal element specification."
                                   : " Expecting '-' or ')' as part of intertemporal element specification.";
  if (scanner_.accept("-")) {
    const std::size_t second = scanner_.peek().position;
    std::string stem;
    set.last = period(stem);
    if (!sameName(stem, set.stem)) note(second, " Intertemporal elements stems are different.");
  }
  scanner_.expect(")", end);
  const int declared = set.size;
  // The same parameter at both ends cancels out: t[N+1] - t[N+5] has 5 - 1 + 1 = 5 periods
  // whatever N is. Number 0 at both ends means plain numbers. Ends in reverse order, such as t[5]
  // - t[3], give size 0.
  const bool isFixed = set.first.parameter == set.last.parameter;
  const long size = std::max(0L, static_cast<long>(set.last.number) - set.first.number + 1);
  // A declared SIZE needs a fixed count that equals it. A MAXIMUM SIZE must equal the count too if
  // that is fixed; it has room to differ only when the ends hang on different parameters.
  if (declared > 0 && !isMaximum && !isFixed) {
    note(position,
         " Set size fixed but not a fixed number of elements.\n  [ Use 'MAXIMUM SIZE', not 'SIZE'. ]");
  } else if (declared > 0 && !isMaximum && size != declared) {
    note(position,
         filled(" Number of elements {} does not agree with set size {}\n specified.", size, declared));
  } else if (declared > 0 && isFixed && size != declared) {
    note(position,
         filled(" The fixed number {} of elements does not agree with the\n  MAXIMUM SIZE {} specified. "
                "[ Use just 'SIZE', not 'MAXIMUM SIZE'. ]",
                size, declared));
  }
  // Returns before periodNames() would build the oversized list.
  if (isFixed && size > mostElements) return note(position, " Too many elements.");
  // With a parameter in the ends the count may be fixed, but the names still depend on its value,
  // so none are made.
  if (isFixed && set.first.parameter == 0)
    set.elements = periodNames(set.stem, set.first.number, set.last.number);
  if (isFixed && size > 0 && set.first.parameter == 0 && set.elements.empty())
    note(position, " Intertemporal element names are too long.");
  set.size = isFixed ? static_cast<int>(size) : 0;
}

/// t[n], with a number, a parameter, or a parameter and a number more or less.
Period StatementReader::period(std::string& stem) {
  const Token name = scanner_.name(" Expecting intertemporal element stem.");
  stem = name.text.substr(0, longestStem);
  if (name.text.size() > longestStem) {
    note(name.position,
         filled(" Intertemporal element stem names are restricted to {} characters.", longestStem));
  }
  scanner_.expect("[", " Expecting '[' as part of intertemporal element specification.");
  Period result;
  std::string_view expected = " Expecting coefficient or integer as part of intertemporal element.";
  if (scanner_.peek().isName()) {
    result.parameter = parameter(scanner_.next(), " Variables are not expected here.");
    expected = " Expecting '+', '-' or ']' as part of intertemporal element.";
    if (scanner_.accept("]")) return result;
    if (!scanner_.peek().is("+") && !scanner_.peek().is("-"))
      throw Complaint{scanner_.peek().position, std::string(expected)};
  }
  // A plus is taken only behind a parameter, so t[+3] is refused while t[-3] gives the number -3.
  // In t[N-2] the parameter is N and the number -2.
  const bool isAdded = result.parameter != 0 && scanner_.accept("+"),
             isNegative = !isAdded && scanner_.accept("-");
  if (isAdded || isNegative) expected = " Expecting integer as part of intertemporal element.";
  result.number = scanner_.integer(expected) * (isNegative ? -1 : 1);
  scanner_.expect("]", " Expecting ']' as part of intertemporal element specification.");
  return result;
}

}  // namespace language
