// Statements in levels. Each is short for several others: a level is a coefficient whose updates follow a
// variable, and a complementarity is a few equations between levels. They are written out and read in their
// place.

#include <algorithm>
#include <utility>

#include "levels.h"
#include "read_model_statements.h"
#include "support/messages.h"

using namespace language;

void ModelReader::expand(const std::string& statements) {
  const Scanner outer = std::exchange(scanner_, Scanner(statements, Dialect::Model));
  try {
    while (scanner_.peek().kind != Token::Kind::End) statement(round_, line_);
  } catch (Complaint& complaint) {
    complaint.position = outer.position() - 1;
    throw;
  }
  scanner_ = outer;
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

void ModelReader::tellGapsBy(const std::string& variable, char kind) {
  gapVariable_ = numberOf(model_.variables, variable);
  if (gapVariable_) return;
  VariableDeclaration gap;
  gap.name = variable;
  gap.kind = kind;
  gap.number = gapVariable_ = static_cast<int>(model_.variables.size()) + 1;
  model_.variables.push_back(gap);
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
  if (!gapVariable_) return;
  Submatrix& gap = equation.submatrices.emplace_back();
  gap.variable = gapVariable_;
  gap.coefficient = translation::valueOf(levels);
}
