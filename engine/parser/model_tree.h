#pragma once
// A model as a tree: declarations, and statements whose every index, set and number is resolved. It is read
// from a description, or taken from the registry for the statements that a Command file adds. Sets,
// coefficients, variables and statements are known by their numbers, from 1.

#include <optional>
#include <string>
#include <vector>

#include "registry/components.h"
#include "registry/letters.h"

namespace language {

/// Where a statement stands in the model's description.
struct SourceLine {
  std::string file;
  int line = 0;
};

/// One index of a statement. Quantifiers and sums bind them; arguments refer to them by their place in
/// Statement::indices.
struct Index {
  std::string name;
  int set = 0;
};

/// One argument of a coefficient or a variable.
struct Argument {
  enum class Kind {
    Index,    ///< the element that an index stands at
    Element,  ///< a fixed element of the wanted set
    First     ///< the one element of a one-element subset, found through its relation when the program runs
  };
  Kind kind = Kind::Index;
  int index = 0;             ///< Index: its place in Statement::indices
  int element = 0;           ///< Element, First: its position in the wanted set; 0 until the program runs
  std::string name;          ///< Element of a write or display: its name
  std::vector<int> subsets;  ///< Index, First: relations that lead to the wanted set, one after the other
  int mapping = 0;  ///< a set mapping (its coefficient) that the element goes through first; 0 for none
  int offset = 0;   ///< Index: so many periods later, or earlier where it is negative

  bool operator==(const Argument&) const = default;
};

struct Expression;
using Expressions = std::vector<Expression>;

/// A piece of arithmetic as it was written. The order of operations is part of the model: nothing is
/// rearranged.
struct Expression {
  /// The order counts: aggregates, operations that can fail, and conditions each stand together.
  enum class Kind {
    Number,       ///< text holds it as written
    Coefficient,  ///< number and arguments
    Variable,     ///< number and arguments
    Position,     ///< the position of an index in its set, as a whole number
    Element,      ///< the position of an element (one argument) in a set, to compare it with others
    Bracket,      ///< one operand: keeps what it holds together, also within a SUM
    Negate,
    Add,
    Subtract,
    Multiply,
    Divide,
    Sum,       ///< operands: the term, then the condition if there is one; index is bound
    Product,   ///< PROD, MAXS and MINS have the same parts as a sum
    Largest,   ///< 0 over no element
    Smallest,  ///< the same
    If,        ///< operands: condition, value
    Abs,
    Id01,  ///< the value, or 1 where it is 0
    Square,
    Power,  ///< operands: what is raised, then the exponent; the first that can fail
    SquareRoot,
    Loge,
    Log10,  ///< the last that can fail
    Less,   ///< the first condition
    Greater,
    LessOrEqual,
    GreaterOrEqual,
    Equal,
    NotEqual,
    And,
    Or,
    Not
  };
  Kind kind = Kind::Number;
  std::string text;                 ///< Number: as written; Position: "$POS" if it is asked for as a number
  int number = 0;                   ///< Coefficient, Variable; Element: its set
  int index = 0;                    ///< Sum and its like: the index it binds; Position: the index asked for
  int ordinal = 0;                  ///< of what can fail: which one of its kind it is in the statement
  bool countsInIntegers = false;    ///< Sum: added up in whole numbers, then converted
  std::vector<Argument> arguments;  ///< Coefficient, Variable
  Expressions operands;
};

/// Whether it binds an index and runs over a set.
inline bool isAggregate(const Expression& e) {
  return e.kind >= Expression::Kind::Sum && e.kind <= Expression::Kind::Smallest;
}

/// (ALL, i, SET: condition) before a statement.
struct Quantifier {
  int index = 0;
  std::vector<Expression> condition;  ///< none or one; elements that fail it keep their value
};

/// Which divisions by zero have a default value in a statement; others are errors.
struct ZeroDivide {
  bool zeroByZero = false, nonzeroByZero = false;
  bool operator==(const ZeroDivide&) const = default;
};

/// Where a run of periods begins or ends: a number, on top of a parameter if there is one.
struct Period {
  int parameter = 0;  ///< its coefficient, 0 for none
  int number = 0;
};

/// Where an array stands on a file, or goes.
struct Place {
  int file = 0;  ///< -1 the terminal; 0 for none
  std::string header;
  std::optional<std::string> longName = {};  ///< of a write, if one is given, which may be blank
};

struct SetDeclaration {
  using Source = SetSource;
  int number = 0;
  std::string name, label;
  Source source = Source::Listed;
  bool unnamed = false;               ///< only its size is known, or its places in another set
  std::vector<std::string> elements;  ///< those known before the program runs
  std::vector<std::string> singles;   ///< Expression: the single elements in it
  int size = 0;                       ///< Listed, Read: as declared; 0 where none is
  int sizeParameter = 0;              ///< unnamed: the coefficient that gives its size, 0 for none
  bool exactSize = false;             ///< Read: the file must bring that many elements, if a size is declared
  Place place;                        ///< Read
  std::string stem;                   ///< Periods: what stands before their numbers
  Period first, last;                 ///< Periods
  int setA = 0, setB = 0;             ///< Equal, Product, Condition (setA), Ranked (setA)
  std::vector<int> terms;             ///< Expression: as kgbas1::setexparray has them
  int rankedBy = 0;                   ///< Ranked: coefficient, or minus a variable
  bool rising = false;                ///< Ranked
  int subset = 0;                     ///< Condition: its relation to setA
  bool intertemporal = false;         ///< its elements are periods
  bool postSimulation = false;
};

/// Whether the program need not run to tell the elements of a set.
inline bool hasKnownElements(const SetDeclaration& set) {
  return !set.elements.empty() || (set.source == SetDeclaration::Source::Listed && !set.unnamed);
}

struct SubsetDeclaration {
  int number = 0;
  int small = 0, big = 0;
  bool postSimulation = false;
  Place place;  ///< if it is given by numbers of elements: where they stand
};

struct FileDeclaration {
  int number = 0;
  std::string name, label;  ///< logical name
  FileForm form = FileForm::HeaderArray;
  FileOrigin origin = FileOrigin::Old;
  std::string actualName;             ///< empty when the user names it on the Command file
  TextOrder order = TextOrder::Rows;  ///< on a new text file
  char separator = ',';               ///< between them
  bool updated = false;               ///< the program writes an updated version of it
};

/// What coefficients and variables have in common.
struct ArrayDeclaration {
  int number = 0;
  std::string name, label;
  std::vector<int> sets;  ///< of its arguments
};

struct CoefficientDeclaration : ArrayDeclaration {
  DataType type = DataType::Real;
  bool postSimulation = false;
  bool condensation = false;     ///< introduced when variables were substituted out
  int domain = 0, codomain = 0;  ///< set mappings
  bool onto = false;             ///< set mapping that must reach every element
  bool updated = false;
  Assigned assigned = Assigned::None;
  bool parameter = false;  ///< no update can change it
  int levelsOf = 0;        ///< variable whose levels value it holds; 0 for none
  std::string range;       ///< that its values must keep to, for example "GE 0"; empty for any
};

struct VariableDeclaration : ArrayDeclaration {
  Measure kind = Measure::Percent;
  Status status = Status::System;
  int levels = 0;     ///< coefficient with its levels value; 0 for none, -1 for a number
  std::string level;  ///< that number, as written
};

/// One statement of the formula stage, or one backsolve or update.
struct Statement {
  enum class Kind {
    Set,
    Subset,
    Read,
    Write,
    Display,
    Transfer,
    MappingRead,
    MappingCheck,
    ZeroDivide,
    Formula,
    Assertion,
    SetFormula,
    Backsolve,
    Update
  };
  Kind kind = Kind::Formula;
  int item = 0;  ///< number of the statement in the model; 0 where it has none
  SourceLine source;
  int routine = 0;       ///< number of the generated routine; 0 for what the engine carries out itself
  int number = 0;        ///< set, subset, coefficient or variable that it makes, reads, shows or checks
  std::string label;     ///< assertions, writes and displays
  bool initial = false;  ///< only in the first pass
  bool postSimulation = false;
  Place place;               ///< Read, Write, MappingRead, Transfer; none for updated data that no file holds
  bool toUpdated = false;    ///< Transfer: to the updated version of the file that it comes from
  bool onlyIfThere = false;  ///< Read, Transfer: the header may be missing
  /// Read, Formula: where updated values go, if they don't go back. Transfer: the new file.
  Place otherPlace;
  Quantity quantity = Quantity::Coefficient;  ///< what number is, if it is an array; or a set to write
  bool byElements = false;                    ///< Read, Write: of a set mapping, as names of elements
  bool updated = false;                       ///< Write: puts values into the updated data after the updates
  bool zeroByZero = false;  ///< ZeroDivide: sets the default of 0/0, else that of anything else / 0
  std::string value;        ///< ZeroDivide: the default

  // Formula, Assertion, SetFormula, Backsolve, Update:
  std::vector<Index> indices;           ///< all indices that the statement binds; place 1 comes first
  std::vector<Quantifier> quantifiers;  ///< outermost loop first
  std::vector<Argument> target;         ///< arguments of the coefficient or variable on the left
  Expression expression;                ///< right side; for assertions and set formulas the condition
  ZeroDivide zeroDivide;
  UpdateKind updateKind = UpdateKind::Product;
  int equation = 0;  ///< Backsolve: number of the equation that it solves

  /// The coefficient or variable that it makes, reads or shows.
  Named array() const { return {quantity, number}; }
  /// Where the data go: those of a write or a transfer, and the updated values of what is read or given at
  /// first.
  const Place& destination() const { return otherPlace.file != 0 ? otherPlace : place; }
  bool isOfAllSets() const { return quantity == Quantity::Set && number == 0; }
};

/// What one equation holds of one variable.
struct Submatrix {
  int variable = 0;
  int routine = 0;                  ///< number of its routine; counted for records too
  std::vector<Argument> arguments;  ///< of the variable
  std::vector<Quantifier> over;     ///< further loops beside the rows, outermost first
  Expression coefficient;
  std::vector<Submatrix> more;  ///< further terms of the variable
  bool meets = false;           ///< several values can fall on one place, where they are added up
};

struct Equation {
  int number = 0;
  SourceLine source;
  std::string name, label;
  EquationStatus status = EquationStatus::System;
  std::vector<Index> indices;
  std::vector<Quantifier> rows;        ///< outermost loop first: the last one runs fastest
  std::vector<Submatrix> submatrices;  ///< by rising variable number
};

/// A variable that stays at a bound while an expression isn't zero.
struct ComplementarityDeclaration {
  struct Bound {
    std::string text;     ///< as written; empty for none
    int coefficient = 0;  ///< that holds it; 0 for a constant
    int distance = 0;     ///< variable that tells how far the variable moves away from a bound that moves too
  };
  std::string name;
  int variable = 0, expression = 0;  ///< coefficients with their levels
  int release = 0;                   ///< variable that lets the complementarity go
  Bound lower, upper;
};

/// A group of generated statements: positions [first, last) in the list it belongs to.
struct GroupRange {
  std::string name;
  int first = 0, last = 0;
};

struct Model {
  std::string name;
  std::vector<std::string> indexNames;  ///< every index name of the model once
  std::vector<SetDeclaration> sets;
  std::vector<SubsetDeclaration> subsets;
  std::vector<FileDeclaration> files;
  std::vector<CoefficientDeclaration> coefficients;
  std::vector<VariableDeclaration> variables;
  std::vector<ComplementarityDeclaration> complementarities;
  std::vector<Statement> formulas;  ///< the whole formula stage in order, reads and displays included
  std::vector<Equation> equations;
  std::vector<Statement> backsolves;
  /// Each followed by the write of its new values; between them the writes of data that no update changes.
  std::vector<Statement> updates;
  std::vector<GroupRange> formulaGroups, equationGroups, backsolveGroups, updateGroups;
  int closureAfter = 0, shocksAfter = 0;  ///< groups of formulas after which closure and shocks can be set
};

/// The declaration with this number, from 1.
template <class Declaration>
Declaration& numbered(std::vector<Declaration>& declarations, int number) {
  return declarations.at(number - 1);
}
template <class Declaration>
const Declaration& numbered(const std::vector<Declaration>& declarations, int number) {
  return declarations.at(number - 1);
}
inline const ArrayDeclaration& declarationOf(const Model& model, Named array) {
  if (array.isCoefficient()) return numbered(model.coefficients, array.number);
  return numbered(model.variables, array.number);
}

/// Which set a relation puts in which.
inline std::string nameOf(const Model& model, const SubsetDeclaration& relation) {
  return numbered(model.sets, relation.small).name + " in " + numbered(model.sets, relation.big).name;
}

/// Adds a declaration with the next number.
template <class Declaration>
Declaration& declare(std::vector<Declaration>& declarations, std::string name) {
  Declaration& added = declarations.emplace_back();
  added.number = static_cast<int>(declarations.size());
  added.name = std::move(name);
  return added;
}

}  // namespace language
