// Fills the registry from the tree of a model, as the program will have it, and writes the auxiliary files
// from there.

#include "tables.h"

#include <algorithm>
#include <map>

#include "parser/registration.h"
#include "records.h"
#include "registry/kgbas1.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/tables.h"
#include "support/names.h"
#include "uses.h"

namespace translation {
namespace {

using language::Statement;
using Kind = Statement::Kind;

void fillSetsAndFiles(const language::Model& model) {
  using namespace rxinc5;
  fludst.push_back(false);  // for data from the terminal
  for (const language::SetDeclaration& set : model.sets) language::enter(set);
  for (const language::SubsetDeclaration& subset : model.subsets) language::enter(subset);
  for (const language::FileDeclaration& file : model.files) language::enter(file);
}

// Each column gets one entry per coefficient, so a coefficient stands at the same place in all of
// them. A new column needs its push in this loop too.
void fillCoefficients(const language::Model& model) {
  using namespace rxinc1;
  for (const language::CoefficientDeclaration& coefficient : model.coefficients) {
    csnam.push_back(coefficient.name);
    cslb.push_back(coefficient.label);
    csstn.push_back(coefficient.sets);
    cstp.push_back(coefficient.type);
    csas.push_back(coefficient.assigned);
    csiufm.push_back(coefficient.updated);
    csrange.push_back(!coefficient.range.empty());
    csbound.push_back(coefficient.range);
    cspostsim.push_back(coefficient.postSimulation);
    // A parameter gives 0 even if levelsOf is set; otherwise levelsOf = 7 gives 7, and no levelsOf
    // gives -1.
    csdif.push_back(coefficient.parameter ? 0 : coefficient.levelsOf > 0 ? coefficient.levelsOf : -1);
    csmpdm.push_back(coefficient.domain);
    csmpcd.push_back(coefficient.codomain);
    csmptp.push_back(coefficient.domain != 0 ? "mp" : "");
    // Ends as the number of the last coefficient that isn't from condensation: of 1 to 5, with 4
    // and 5 from condensation, it is 3.
    if (!coefficient.condensation) nucs = coefficient.number;
  }

  Uses afterSolution;
  for (const std::vector<Statement>* stage : {&model.backsolves, &model.updates}) {
    for (const Statement& statement : *stage) {
      afterSolution.add(statement);
      // Uses::add leaves out what a statement makes, so the coefficient of an update is added by
      // hand. The number of a Backsolve is kept out of this list.
      if (statement.kind != Kind::Backsolve) afterSolution.coefficients.push_back(statement.number);
    }
  }
  // The reports may ask for it when it is too late to work it out.
  for (const Statement& statement : model.formulas) {
    if (statement.kind == Kind::Formula && statement.initial)
      afterSolution.coefficients.push_back(statement.number);
  }
  // All start as not needed. The list may name a coefficient twice, which does no harm, since the
  // flag is only ever set to true here.
  csnud.assign(numcs(), false);
  for (int c : afterSolution.coefficients) csnud(c) = true;
}

void fillVariables(const language::Model& model) {
  using namespace rxinc1;
  // Variables count from 1, so place 0 stays unused. The uses are gathered over all equations
  // first, because one variable can have submatrices in several of them.
  std::vector<Uses> submatrices(model.variables.size() + 1);
  for (const language::Equation& equation : model.equations) {
    for (const language::Submatrix& submatrix : equation.submatrices) {
      Uses& uses = submatrices[submatrix.variable];
      // The conditions on the equation's rows may use coefficients that the submatrix itself
      // doesn't mention.
      uses.add(equation.rows);
      uses.add(submatrix);
    }
  }
  for (const language::VariableDeclaration& variable : model.variables) {
    vcnam.push_back(variable.name);
    vclb.push_back(variable.label);
    vcstn.push_back(variable.sets);
    vcstat.push_back(variable.status);
    vcpgch.push_back(true);
    vctp.push_back(variable.kind);
    vclev.push_back(variable.levels);
    vclevc.push_back(variable.level);
    csmvc.push_back(submatrices[variable.number].coefficients);
    // From here on the columns are shorter than the others, and a place in them is not a variable
    // number. Three variables, one System, one Backsolved and one of another status, give three
    // entries in vctp, two in bvctp and one in cvctp.
    if (variable.status != Status::System && variable.status != Status::Backsolved) continue;
    bvctp.push_back(variable.kind);
    if (variable.status == Status::System) cvctp.push_back(variable.kind);
  }
}

/// The argument sets of a statement's loops: the last loop runs fastest, and so does the first argument.
std::vector<int> argumentSets(const std::vector<language::Index>& indices,
                              const std::vector<language::Quantifier>& loops) {
  // Each set goes to the front: loops over i and then j give the set of j first and the set of i
  // second.
  std::vector<int> sets;
  for (const language::Quantifier& loop : loops) {
    sets.insert(sets.begin(), numbered(indices, loop.index).set);
  }
  return sets;
}

void fillEquations(const language::Model& model) {
  using namespace rxinc1;
  for (const language::Equation& equation : model.equations) {
    eqnam.push_back(equation.name);
    eqlb.push_back(equation.label);
    eqstat.push_back(equation.status);
    eqpgch.push_back(equation.status != EquationStatus::Eliminated);
    eqnsubmat.push_back(static_cast<int>(equation.submatrices.size()));
    // The rows are stored as loops, outermost first, so argumentSets has to turn them round into
    // the order of the arguments.
    eqstn.push_back(argumentSets(equation.indices, equation.rows));
  }
}

/// What a statement makes and uses, as the choice of the statements of a pass wants it.
std::vector<int> usedBy(const language::Model& model, const Statement& statement) {
  // The result becomes the statement's row in csrig. Kinds without a case of their own get an
  // empty row.
  switch (statement.kind) {
    case Kind::Read:
    case Kind::MappingRead:
    case Kind::Write:
    case Kind::Display:
      return {language::subjectNumber(statement)};
    case Kind::Set:
      return language::parametersOf(numbered(model.sets, statement.number));
    case Kind::Formula:
    case Kind::Assertion:
    case Kind::SetFormula: {
      Uses uses;
      uses.add(statement);
      // The first entry is what the statement makes, or a marker if it makes no coefficient.
      // Coefficients follow as positive numbers and variables as negative ones: a formula for
      // coefficient 5 that uses coefficients 2 and 3 and variable 4 gives 5, 2, 3, -4. A formula
      // that reads its own coefficient has it twice.
      std::vector<int> list{statement.kind == Kind::Formula      ? statement.number
                            : statement.kind == Kind::SetFormula ? rxinc5::chooses
                                                                 : rxinc5::asserts};
      list.insert(list.end(), uses.coefficients.begin(), uses.coefficients.end());
      for (int variable : uses.variables) list.push_back(-variable);
      return list;
    }
    default:
      return {};
  }
}

/// The number of a file of the description, which is listed when it is new.
int descriptionFile(const std::string& name) {
  std::vector<std::string>& files = kgbas1::kmdfiles.all();
  const auto found = std::ranges::find(files, name);
  // The place is worked out before the push, which can make found invalid. Numbers start at 1: a
  // new name after two others has place 2 and gets number 3.
  const auto place = static_cast<int>(found - files.begin());
  if (found == files.end()) files.push_back(name);
  return place + 1;
}

void fillStatements(const language::Model& model) {
  using namespace rxinc5;
  // Items count from 1, so place 0 stays null. The three stages share one numbering, and the
  // statements are sorted by item here before the columns are filled.
  std::vector<const Statement*> byItem(1);
  for (const std::vector<Statement>* stage : {&model.formulas, &model.backsolves, &model.updates}) {
    for (const Statement& statement : *stage) {
      if (statement.updated) continue;  // it goes by the number of another one
      const std::size_t item = statement.item;
      if (item >= byItem.size()) byItem.resize(item + 1);
      byItem[item] = &statement;
    }
  }
  // All columns get their full length at once, one less than byItem because of its place 0: a
  // highest item of 7 means eight places there and seven entries in each column.
  const auto makeRoom = [&byItem](auto&... columns) { (columns.resize(std::ssize(byItem) - 1), ...); };
  makeRoom(igtp, igpostsim, iglno, igfile, igtbn, csrig);
  std::map<StatementKind, int> numbers;  // of the statements of each kind so far
  for (int item = 1; item <= numig(); ++item) {
    const Statement* statement = byItem[item];
    // A gap in the numbering keeps the values that resize gave it, so the later items stay at
    // their own places.
    if (!statement) continue;
    const StatementKind kind = language::kindOf(*statement);
    igtp(item) = kind;
    igpostsim(item) = statement->postSimulation;
    iglno(item) = statement->source.line;
    igfile(item) = descriptionFile(statement->source.file);
    // The count starts at 1 for each kind: two statements of one kind with another kind between
    // them get 1, 1 and 2.
    if (kind != StatementKind::None) igtbn(item) = ++numbers[kind];
    csrig(item) = usedBy(model, *statement);
  }
  innam.all() = model.indexNames;
}

void fillReadsAndWrites(const language::Model& model) {
  using namespace rxinc1;
  using namespace rxinc5;
  for (const Statement& statement : model.formulas) {
    if (statement.kind == Kind::Read || statement.kind == Kind::MappingRead) {
      const auto& coefficient = numbered(model.coefficients, statement.number);
      // There is room for seven arguments, and places beyond the coefficient's sets stay 0. A
      // coefficient with more sets would write past the end in the copy below.
      Extents arguments{{0, 0, 0, 0, 0, 0, 0}};
      std::ranges::copy(coefficient.sets, arguments.value.begin());
      // The declared sets are the default, which a read without written arguments keeps. Written
      // ones replace them, an index by its set and an element by its negative number: sets 3 and 4
      // with element 2 as the second argument give 3, -2 and then zeros.
      for (std::size_t k = 0; k < statement.target.size(); ++k) {
        const language::Argument& one = statement.target[k];
        arguments.value[k] = one.kind == language::Argument::Kind::Index
                                 ? numbered(statement.indices, one.index).set
                                 : -one.element;
      }
      rdfln.push_back(statement.place.file);
      rdarg.push_back(arguments);
      rdinit.push_back(true);
      rdhd.push_back(statement.place.header);
      rdlnm.push_back(coefficient.label);
      const int updatedFile = statement.destination().file;
      // Only coefficients that are updated mark a destination. Without a file the mark goes to the
      // terminal's entry, which is number 4 when numfl() is 3.
      if (coefficient.updated) fludst(updatedFile > 0 ? updatedFile : numfl() + 1) = true;
    } else if (statement.kind == Kind::Write) {
      language::enterWrite(statement);
    } else if (statement.kind == Kind::Transfer) {
      language::enterTransfer(statement);
    }
  }
}

void fillUpdates(const language::Model& model) {
  using namespace rxinc1;
  for (const Statement& update : model.updates) {
    if (update.kind != Kind::Update) continue;
    Uses uses;
    uses.add(update);
    udtp.push_back(update.updateKind);
    udlscn.push_back(update.number);
    udcvi.push_back(uses.coefficients);
    // This adds to the row pushed just above, so the two lines must stay in this order.
    // Coefficient 8 and variable 3 give the row 8, -3.
    for (const int variable : uses.variables) udcvi.all().back().push_back(-variable);
  }
}

void fillComplementarities(const language::Model& model) {
  using Bound = language::ComplementarityDeclaration::Bound;
  const auto levelsOf = [&model](int coefficient) {
    return language::numbered(model.coefficients, coefficient).levelsOf;
  };
  // A bound counts as absent when its text is empty. The coefficient number is looked at only
  // after that.
  const auto kind = [](const Bound& bound) {
    return bound.text.empty() ? ' ' : bound.coefficient > 0 ? 'a' : 's';
  };
  // A bound given by a coefficient leaves this field blank, since its number already stands in
  // cpint.
  const auto constant = [](const Bound& bound) {
    return padded(bound.coefficient > 0 ? std::string_view() : bound.text, 20);
  };
  for (const language::ComplementarityDeclaration& one : model.complementarities) {
    const Bound &lower = one.lower, &upper = one.upper;
    // Each complementarity takes eleven numbers in this fixed order, so the second one begins at
    // the twelfth entry. The two zeros hold their places and must stay.
    for (const int number :
         {one.variable, one.expression, levelsOf(one.variable), levelsOf(one.expression), lower.coefficient,
          upper.coefficient, one.release, 0, lower.distance, 0, upper.distance})
      rxcomp::cpint.push_back(number);
    // Only a lower bound gives L, only an upper one U, and both give B. A lower bound written as 0
    // with no upper one makes the text begin with L, s and a blank.
    const char bounds = upper.text.empty() ? 'L' : lower.text.empty() ? 'U' : 'B';
    rxcomp::cpchar.push_back(std::string{bounds, kind(lower), kind(upper)} + padded(one.name, 20) +
                             constant(lower) + constant(upper));
  }
}

}  // namespace

void writeAuxiliaryFiles(const language::Model& model, const std::filesystem::path& stem,
                         const Origin& origin) {
  // The fills append to their columns, so the registry has to be emptied before a second model is
  // entered.
  axt::clear();
  // This comes before fillReadsAndWrites, which sets entries of fludst and needs them to exist.
  fillSetsAndFiles(model);
  fillCoefficients(model);
  fillVariables(model);
  fillEquations(model);
  fillStatements(model);
  fillReadsAndWrites(model);
  fillUpdates(model);
  fillComplementarities(model);
  axs::Contents contents = statementRecords(model);
  contents.creation = origin.creation;
  contents.description = origin.description;
  axs::write(stem.string() + ".axs", contents);
  axt::Identity identity;
  // Both files get the same creation text from origin, so they can be matched with each other and
  // with the program.
  identity.creation(1) = origin.creation;
  identity.sources(1) = origin.description;
  axt::write(stem.string() + ".axt", identity);
}

}  // namespace translation
