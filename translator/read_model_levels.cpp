// Statements in levels. Each is short for several others: a level is a coefficient whose updates follow a
// variable, and a complementarity is a few equations between levels. They are written out and read in their
// place.

#include <algorithm>
#include <utility>

#include "levels.h"
#include "read_model_statements.h"
#include "support/messages.h"
#include "uses.h"

using namespace language;

namespace {

/// The equations that a complementarity stands for, with their variables.
struct ComplementarityText {
  std::string expression;  ///< gives its expression a level
  std::string distances;   ///< tell how far the variable is from bounds that move
  std::string rule;        ///< holds the variable at a bound or the expression at zero, as the levels demand
};

/// value: the expression as written. loops and arguments: those of the complementarity.
ComplementarityText textOf(const Model& model, const ComplementarityDeclaration& made,
                           const std::string& loops, const std::string& arguments, const std::string& label,
                           const std::string& value) {
  const std::string& name = made.name;
  const std::string expression = name + "@E" + arguments, definition = filled("{} = {}", expression, value),
                    variable = numbered(model.coefficients, made.variable).name + arguments,
                    inner = filled("{} - {}", variable, expression);
  std::string atBounds, between, distances;
  const auto hold = [&](const ComplementarityDeclaration::Bound& bound, char letter, const char* outside,
                        const char* inside) {
    if (bound.text.empty()) return;
    const CoefficientDeclaration known =
        bound.coefficient ? numbered(model.coefficients, bound.coefficient) : CoefficientDeclaration{};
    const std::string limit = bound.text + (known.sets.empty() ? "" : arguments);
    atBounds += filled("IF({} {} {}, {} - {}) + ", inner, outside, limit, variable, limit);
    if (!between.empty()) between += " AND ";
    between += filled("{} {} {}", inner, inside, limit);
    if (known.levelsOf == 0) return;
    const std::string distance = filled("{}@{}", name, letter);
    distances += filled("Variable (change) {} {}{}; Equation (levels) {} {} {} - {} = {}{};", loops, distance,
                        arguments, distance, loops, variable, limit, distance, arguments);
  };
  hold(made.lower, 'L', "<", ">=");
  hold(made.upper, 'U', ">", "<=");
  return {filled("Variable (levels, change) {} {} #{}#; Formula (initial) {} {} Equation (levels) {}@E {} {}",
                 loops, expression, label, loops, definition, name, loops, definition),
          distances,
          filled("Variable (change) {} {}@D{}; Equation (levels) {} {} {}IF({}, {}) + {}@D{} = 0;", loops,
                 name, arguments, name, loops, atBounds, between, expression, name, arguments)};
}

}  // namespace

void ModelReader::expand(const std::string& statements, std::initializer_list<Round> rounds, int gap) {
  const Scanner outer = scanner_;
  const int outerGap = std::exchange(gapVariable_, gap);
  try {
    for (const Round round : rounds) {
      scanner_ = Scanner(statements, Dialect::Model);
      while (scanner_.peek().kind != Token::Kind::End) statement(round, source_);
    }
  } catch (Complaint& complaint) {
    complaint.position = outer.position() - 1;
    throw;
  }
  scanner_ = outer;
  gapVariable_ = outerGap;
}

ModelReader::Heading ModelReader::heading() {
  Heading heading;
  std::vector<Index> indices;
  std::size_t begin = scanner_.position();
  ExpressionReader(model_, scanner_, indices).quantifiers();
  heading.loops = scanner_.textSince(begin);
  heading.name = scanner_.name("Expecting a name.");
  begin = scanner_.position();
  heading.sets = declaredSets(indices, heading.name);
  heading.arguments = scanner_.textSince(begin);
  return heading;
}

/// A level moves with the variable that tells its changes.
void ModelReader::levelsUpdate() {
  const auto words = variableQualifiers();
  if (!has(words, "levels")) return scanner_.skipStatement();
  const Heading level = heading();
  scanner_.skipStatement();
  const std::string value = level.name.text + level.arguments;
  expand(has(words, "change") ? filled("Update (change) {} {} = c_{};", level.loops, value, value)
                              : filled("Update {} {} = {}*p_{}/100;", level.loops, value, value, value));
}

int ModelReader::gapVariable(const std::string& name, Measure kind) {
  if (const int known = numberOf(model_.variables, name)) return known;
  VariableDeclaration& gap = language::declare(model_.variables, name);
  gap.kind = kind;
  return gap.number;
}

/// The changes that keep an expression at 0. The variable of the gap, if there is one, tells how far it is
/// from that.
void ModelReader::linearise(Equation& equation, const Expression& levels, std::size_t position) {
  try {
    equation.submatrices = translation::changesOf(model_, levels, equation.indices);
  } catch (Complaint& complaint) {
    complaint.position = position;
    throw;
  }
  for (const int used : translation::valuesIn(levels)) {
    if (numbered(model_.coefficients, used).levelsOf == 0) constants_.insert({used, source_});
  }
  if (!gapVariable_) return;
  Submatrix& gap = equation.submatrices.emplace_back();
  gap.variable = gapVariable_;
  gap.coefficient = translation::valueOf(levels);
}

ComplementarityDeclaration::Bound ModelReader::bound() {
  ComplementarityDeclaration::Bound bound;
  if (scanner_.accept("-")) bound.text = "-";
  const Token value = scanner_.next();
  bound.text += value.text;
  if (value.kind == Token::Kind::Integer || value.kind == Token::Kind::Real) return bound;
  bound.coefficient = numberOf(model_.coefficients, bound.text);
  if (!bound.coefficient || numbered(model_.coefficients, bound.coefficient).type != DataType::Real)
    throw Complaint{value.position, "Expecting a number or a real coefficient."};
  return bound;
}

/// (VARIABLE = x, LOWER_BOUND = l, UPPER_BOUND = u), in any order.
ComplementarityDeclaration ModelReader::variableAndBounds() {
  ComplementarityDeclaration made;
  const std::size_t position = scanner_.position();
  scanner_.expect("(");
  do {
    const Token word = scanner_.name("Expecting VARIABLE, LOWER_BOUND or UPPER_BOUND.");
    scanner_.expect("=");
    if (word.is("LOWER_BOUND")) {
      made.lower = bound();
    } else if (word.is("UPPER_BOUND")) {
      made.upper = bound();
    } else if (word.is("VARIABLE")) {
      made.variable = numberOf(model_.coefficients, scanner_.name("Expecting a variable.").text);
    } else {
      throw Complaint{word.position, "Expecting VARIABLE, LOWER_BOUND or UPPER_BOUND."};
    }
  } while (scanner_.accept(","));
  scanner_.expect(")");
  if (!made.variable || numbered(model_.coefficients, made.variable).levelsOf == 0) {
    throw Complaint{position, "A complementarity needs a variable in levels."};
  }
  if (made.lower.text.empty() && made.upper.text.empty()) throw Complaint{position, "Expecting a bound."};
  return made;
}

/// COMPLEMENTARITY (VARIABLE = x, LOWER_BOUND = l, UPPER_BOUND = u) (ALL, ...) NAME(...) = expression;
/// One equation holds x at a bound or the expression at zero, as the levels of the pass demand. The variables
/// that come with it let the run hold it there whatever the levels say.
void ModelReader::complementarity() {
  ComplementarityDeclaration made = variableAndBounds();
  const Heading heading = this->heading();
  made.name = heading.name.text;
  if (made.name.size() > 10) throw Complaint{heading.name.position, "This name has over 10 characters."};
  std::string label;
  this->label(label);
  scanner_.expect("=");
  const std::size_t begin = scanner_.position();
  scanner_.skipStatement();
  const ComplementarityText text =
      textOf(model_, made, heading.loops, heading.arguments, label, scanner_.textSince(begin));
  const auto both = {Round::Declarations, Round::Statements};
  expand(text.expression, both, gapVariable_);
  expand(text.distances, both);
  expand(text.rule, both, gapVariable("$del_Comp", Measure::Latest));  // every pass closes the whole gap
  made.expression = numberOf(model_.coefficients, made.name + "@E");
  made.lower.distance = numberOf(model_.variables, made.name + "@L");
  made.upper.distance = numberOf(model_.variables, made.name + "@U");
  made.release = numberOf(model_.variables, made.name + "@D");
  model_.complementarities.push_back(std::move(made));
}
