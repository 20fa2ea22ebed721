// Sets that are made from others: copies, products, ranked sets, expressions and choices by a condition.

#include <algorithm>

#include "parser/statements.h"
#include "registry/elements.h"
#include "registry/set_expression.h"
#include "support/messages.h"
#include "support/names.h"

namespace language {
namespace {

using Source = SetDeclaration::Source;
using setexpression::Term;
using enum Term;

// "-" and "\" have terms of their own because only Minus makes setExpression demand that the
// second set is a subset of the first.
constexpr std::pair<std::string_view, Term> setOperators[]{
    {"UNION", Union}, {"INTERSECT", Intersect}, {"+", Plus}, {"-", Minus}, {"\\", Without}};

// Gives a pointer into the table above, or null if the word is no set operator, so callers can use
// it as a test too.
const std::pair<std::string_view, Term>* setOperator(const Token& word) {
  const auto* const known =
      std::ranges::find_if(setOperators, [&word](const auto& one) { return word.is(one.first); });
  return known == std::end(setOperators) ? nullptr : known;
}

}  // namespace

/// = set; = set x set; = set RANKED UP|DOWN BY values; = (ALL, i, set: condition); = expression
void StatementReader::setFromSets(SetDeclaration& set, Statement& condition, bool isDenied) {
  // Looking ahead happens on a copy. The reader's own scanner hasn't moved when one of the forms
  // is chosen, so each method reads its form from the first token.
  Scanner ahead = scanner_;
  if (ahead.accept("(") && ahead.accept("ALL") && ahead.peek().is(",")) return chosenSet(set, condition);
  // The test for a condition may have consumed a bracket, so the copy starts again.
  ahead = scanner_;
  const Token first = ahead.next(), second = ahead.peek();
  // A quoted element or a bracket can only begin an expression; a name does so if an operator
  // follows. "a + b" goes this way, while "a x b" and "a RANKED UP BY c" go on below.
  if (first.kind == Token::Kind::Quoted || first.is("(") || (first.isName() && setOperator(second)))
    return setExpression(set);
  if (!first.isName())
    throw syntaxError(first.position, " Expecting first set name as part of set complement statement.");
  set.setA = knownSet();
  checkSet(set.setA, set.postSimulation, first.position);
  // The semicolon is only seen in the copy and is left in place for whoever reads the rest of the
  // statement.
  if (second.is(";")) return equalSet(set, isDenied, first.position);
  const bool isProduct = scanner_.accept("X");
  if (!isProduct && !scanner_.accept("RANKED"))
    throw syntaxError(second.position,
                      " Expecting \"x\", \"ranked\" or \";\"  in set product/ranked/equality.");
  const SetDeclaration& origin = numbered(model_.sets, set.setA);
  // A product may have a set without names: productSet then marks its result as unnamed. A ranked
  // set gets a complaint here instead.
  if (!isProduct && origin.unnamed) {
    note(first.position,
         filled(" Sets in set union/intersect/prod/complement/ranked\n    statements must have "
                "element names.\n   But the earlier set \"{}\" has unknown elements.",
                origin.name));
  }
  constexpr std::string_view forms = " in SET\n   union/intersect/prod/complement/ranked statements.";
  if (origin.intertemporal) note(first.position, filled(" Intertemporal sets are not allowed{}", forms));
  if (set.intertemporal)
    note(first.position, filled(" The set qualifier \"(INTERTEMPORAL)\" is not allowed{}", forms));
  // The qualifier has been complained about above if it was there. Clearing it lets the steps that
  // follow, addImpliedSubsets among them, see a plain set.
  set.intertemporal = false;
  isProduct ? productSet(set) : rankedSet(set);
}

// Reads the quantifier with the ordinary expression reader and then takes it apart: its set
// becomes setA, and its condition becomes the expression of the statement.
void StatementReader::chosenSet(SetDeclaration& set, Statement& condition) {
  if (scanner_.dialect() == Dialect::CommandFile) {
    throw Complaint{
        scanner_.peek().position,
        " At present, sets defined by a condition are not\n  allowed in \"extra\" statements (that is, "
        "those on a Command file)."};
  }
  ExpressionReader reader(model_, scanner_, condition.indices);
  condition.quantifiers = reader.quantifiers();
  // Exactly one quantifier is allowed, and it must have a condition; without one this would be a
  // mere copy of the set.
  if (condition.quantifiers.size() != 1 || condition.quantifiers[0].condition.empty())
    throw syntaxError(scanner_.position(), " Expecting one index with a condition.");
  set.source = Source::Condition;
  // The quantifier binds its index before its condition is read, so that index comes first in the
  // list even if a SUM in the condition adds others behind it. This needs a list that was empty at
  // the start.
  set.setA = condition.indices[0].set;
  condition.expression = std::move(condition.quantifiers[0].condition[0]);
  // What was moved out leaves an empty shell behind. It is removed, so that the quantifier doesn't
  // seem to have a condition of its own as well.
  condition.quantifiers[0].condition.clear();
}

/// A copy. Only one that isn't intertemporal can be made of periods.
void StatementReader::equalSet(SetDeclaration& set, bool isDenied, std::size_t position) {
  set.source = Source::Equal;
  const SetDeclaration& origin = numbered(model_.sets, set.setA);
  // A copy of an intertemporal set can't be intertemporal itself. One that isn't must say so with
  // the qualifier, which is what isDenied tells; without it the second complaint follows.
  if (origin.intertemporal && set.intertemporal) {
    note(position,
         " SET statements of the form \"SET (INTERTEMPORAL) set1 = set2 ;\"\n"
         "   where set2 is an intertemporal set are not allowed.");
  } else if (origin.intertemporal && !isDenied) {
    note(
        position,
        " Intertemporal sets are only allowed in SET statements\n  of the form \"set1 = set2 ;\" when an explicit "
        "qualifier\n   \"(INTERTEMPORAL)\" or \"(NON_INTERTEMPORAL)\" is included.");
  }
  if (origin.unnamed) {
    note(position,
         filled(" Sets in set equality statements must have element names.\n   But this set '{}' has unknown "
                "elements.",
                origin.name));
  }
  // The flag is true only if an intertemporal set is copied to one that isn't, the one case in
  // which periods become plain elements.
  set.elements = copiedNames(origin.elements, origin.intertemporal && !set.intertemporal);
}

/// All pairs of elements. They have no names when those of one set have none.
void StatementReader::productSet(SetDeclaration& set) {
  set.source = Source::Product;
  // The token is kept because knownSet moves past the name, and a complaint of checkSet should
  // point at it.
  const Token second = scanner_.peek();
  set.setB = knownSet(" Expecting second set name as part of set product statement.");
  checkSet(set.setB, set.postSimulation, second.position);
  set.unnamed = numbered(model_.sets, set.setA).unnamed || numbered(model_.sets, set.setB).unnamed;
}

/// Sets and single elements with operators between them; all have the same rank, and brackets group them.
void StatementReader::setExpression(SetDeclaration& set) {
  // Writes the expression as a flat list of terms in the order of the text. Sets stand there as
  // their positive numbers, and single elements count down from Single: a + "x" becomes the number
  // of a, Plus, Single - 1, with x as the first of the singles. Brackets keep their own terms, as
  // the list isn't a tree.
  set.source = Source::Expression;
  int open = 0;
  const std::size_t position = scanner_.peek().position;
  while (true) {
    for (; scanner_.accept("("); ++open) set.terms.push_back(Open);
    // The count is of brackets open at the same time, so a long expression with many closed pairs
    // isn't refused.
    if (open > mostOpen) throw tooManyBrackets(scanner_.peek().position);
    if (scanner_.peek().kind == Token::Kind::Quoted) {
      const Token single = scanner_.next();
      if (single.text.size() > static_cast<std::size_t>(names::setElement.longest))
        note(single.position,
             filled(" Set element names are restricted to {} characters.", names::setElement.longest));
      set.singles.push_back(single.text);
      // The element has just been added, so the size is its number counted from 1; the first one
      // is Single - 1.
      set.terms.push_back(Single - static_cast<int>(set.singles.size()));
    } else {
      set.terms.push_back(setInExpression(set));
    }
    // Any number of brackets can close behind one operand, but none that wasn't opened: with open
    // at 0 the complaint comes at once.
    for (; scanner_.peek().is(")"); --open) {
      const Token bracket = scanner_.next();
      if (open == 0) throw Complaint{bracket.position, " Is no earlier matching \"(\""};
      set.terms.push_back(Close);
    }
    const Token word = scanner_.peek();
    // One lone term isn't an expression: for = "x"; the semicolon falls through to the complaint
    // about a missing operator. With brackets, ("x") has three terms and passes.
    if (word.is(";") && set.terms.size() > 1) break;
    const auto* const known = setOperator(word);
    if (!known) throw syntaxError(word.position, " Expecting set operator or ) as part of set expression.");
    scanner_.next();
    set.terms.push_back(known->second);
  }
  if (open > 0) note(scanner_.peek().position, " Bracket mismatch problem in set expression.");
  std::vector<int> chain;
  // Only the plain form a - b is checked, where b must be a subset of a. The terms must be
  // positive, so single elements are exempt, and so are longer expressions. The chain itself isn't
  // used, just whether there is one.
  const bool isDifference =
      set.terms.size() == 3 && set.terms[1] == Minus && set.terms[0] > 0 && set.terms[2] > 0;
  if (isDifference && !subsetChain(model_, set.terms[2], set.terms[0], chain, set.postSimulation)) {
    note(position, filled(" Set '{}' is not a subset of set '{}'.", numbered(model_.sets, set.terms[2]).name,
                          numbered(model_.sets, set.terms[0]).name));
  }
  // This comes last, since workOut needs the full list of terms and gives up if anything has been
  // noted before.
  workOut(set, position);
}

/// A set without names can only be taken away from one that has some: the rest has none either.
int StatementReader::setInExpression(SetDeclaration& set) {
  const std::size_t position = scanner_.peek().position;
  const int number = knownSet(" Expecting set name or element or ( as part of set expression.");
  checkSet(number, set.postSimulation, position);
  const SetDeclaration& part = numbered(model_.sets, number);
  if (part.intertemporal) {
    note(position,
         " Intertemporal sets are not allowed in SET statements\n  of the form \"set1 = set2 <etc> ;\".");
  }
  if (!part.unnamed) return number;
  // The caller adds this set to the terms only after the return. For a - b; the list therefore
  // holds just a and Minus when b is looked at, and the semicolon must come next. In any other
  // place a set without names is complained about.
  set.unnamed = set.terms.size() == 2 && set.terms[0] > 0 && set.terms[1] == Minus &&
                scanner_.peek().is(";") && !numbered(model_.sets, set.terms[0]).unnamed;
  if (!set.unnamed) {
    note(position,
         filled(" Sets in set expression statements must have element names.\n   But this set '{}' has "
                "unknown elements.",
                part.name));
  }
  return number;
}

/// An expression of sets whose elements are known is worked out at once, so that a mistake is told here.
void StatementReader::workOut(SetDeclaration& set, std::size_t position) {
  // Only positive terms are sets; brackets, operators and single elements have nothing to look up.
  const auto isOpen = [this](int term) { return term > 0 && !hasKnownElements(numbered(model_.sets, term)); };
  // If a set isn't known yet, the elements simply stay empty here.
  if (!noted_.empty() || std::ranges::any_of(set.terms, isOpen)) return;
  try {
    set.elements = setexpression::evaluate(
        set.terms, set.singles,
        [this](int s) -> std::span<const std::string> { return numbered(model_.sets, s).elements; },
        [this](int s) { return numbered(model_.sets, s).name; });
  } catch (const setexpression::Fault& fault) {
    std::string message;
    for (const std::string& line : fault.lines) message += line + '\n';
    note(position, message);
  }
}

/// What a definition says about its sets: one made of others holds them, one taken from another lies in it.
void StatementReader::addImpliedSubsets(const SetDeclaration& set) {
  // A copy or a ranked set has the same elements as its origin, so each is a subset of the other.
  // That doesn't hold when just one of them is intertemporal.
  const bool isSame = (set.source == Source::Equal || set.source == Source::Ranked) &&
                      set.intertemporal == numbered(model_.sets, set.setA).intertemporal;
  // The smaller set comes first, the larger one second.
  if (isSame) addSubset(set.setA, set.number);
  if (isSame || set.source == Source::Condition) addSubset(set.number, set.setA);
  // The relation added just above is the last in the list, and numbers count from 1, so the size
  // of the list is its number.
  if (set.source == Source::Condition)
    numbered(model_.sets, set.number).subset = static_cast<int>(model_.subsets.size());
  if (set.source != Source::Expression) return;

  std::vector<int> sets, operators;
  for (const int term : set.terms) {
    if (term > 0) sets.push_back(term);
    // The operators lie between Without and Union in the enumeration, and brackets and single
    // elements must stay outside that range. A new operator has to be put inside it.
    if (term <= Union && term >= Without) operators.push_back(term);
  }
  const auto gathers = [](int term) { return term == Union || term == Plus; };
  // If operators only gather, each set lies in the result, whatever the brackets. This also covers
  // (a), which has no operator at all.
  if (std::ranges::all_of(operators, gathers)) {
    for (const int part : sets) addSubset(part, set.number);
  } else if (std::ranges::all_of(operators, [](int term) { return term == Intersect; })) {
    // With nothing but intersections the result lies in each of the sets.
    for (const int whole : sets) addSubset(set.number, whole);
  } else if (set.terms.size() == 3 && set.terms[0] > 0) {
    addSubset(set.number, set.terms[0]);
  } else if (set.terms.back() > 0 && operators.back() == Intersect) {
    // Operators work from left to right, and a set as the last term isn't inside a bracket, so the
    // last operator acts on all that stands before it. The result of a UNION b INTERSECT c
    // therefore lies in c.
    addSubset(set.number, set.terms.back());
  } else if (set.terms.back() > 0 && gathers(operators.back())) {
    // By the same reasoning the last set was added whole: c lies in a INTERSECT b UNION c. Other
    // mixtures, such as a - b - c, imply nothing here.
    addSubset(set.terms.back(), set.number);
  }
}

/// UP|DOWN BY a coefficient or variable that ranges over the set.
void StatementReader::rankedSet(SetDeclaration& set) {
  set.source = Source::Ranked;
  // UP is tried first; if it isn't there, DOWN must be, so rising is false only for a written DOWN
  // or after a complaint.
  set.rising = scanner_.accept("UP");
  if (!set.rising) scanner_.expect("DOWN", " Expecting \"UP\" or \"DOWN\" as part of Set Ranked statement.");
  scanner_.expect("BY");
  const Token name =
      scanner_.name(" Expecting Coefficient or Variable name as part of Set Ranked statement.");
  const std::optional<Named> by = arrayNamed(model_, name.text);
  if (!by) return note(name.position, " Unknown coefficient or variable.");
  // The sign tells the kind: a coefficient keeps its number, a variable gets it negated. Both
  // count from 1, so they can't be confused.
  set.rankedBy = by->isCoefficient() ? by->number : -by->number;
  const char* const kind = by->isCoefficient() ? "coefficient" : "variable";
  // These cases form one chain, so a name gets at most one of these complaints. A coefficient of
  // the reports that isn't REAL either is told only about the first.
  if (!by->isCoefficient()) {
    if (!set.postSimulation) {
      return noteOfReports(name.position,
                           filled(" This variable \"{}\" is only allowed in Postsim statements.", name.text));
    }
    checkVariable(by->number, true, name.position);
  } else if (numbered(model_.coefficients, by->number).postSimulation && !set.postSimulation) {
    noteOfReports(name.position, ofReports("coefficient", name.text));
  } else if (numbered(model_.coefficients, by->number).type != DataType::Real) {
    note(name.position,
         filled(" This Coefficient \"{}\" is not a REAL Coefficient so is not allowed here.", name.text));
  }
  const std::vector<int>& sets = declarationOf(model_, *by).sets;
  // The return also guards the next check, which reads the first argument.
  if (sets.size() != 1) {
    return note(name.position,
                filled(" Only {}s with one argument are allowed here, but\n  this {} has {} arguments.", kind,
                       kind, sets.size()));
  }
  // The sets must be the very same one; an argument over a subset or a larger set is refused too.
  if (sets[0] != set.setA) {
    note(name.position, filled(" The argument of this {} does not range over the set \"{}\".", kind,
                               numbered(model_.sets, set.setA).name));
  }
}

}  // namespace language
