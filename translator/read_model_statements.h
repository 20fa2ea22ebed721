#pragma once
// The statements that only a model's own description has: declarations, formulas, equations, backsolves,
// updates.

#include <map>
#include <set>
#include <string>
#include <vector>

#include "parser/statements.h"
#include "read_model_order.h"

class ModelReader : public language::StatementReader {
 public:
  using StatementReader::StatementReader;

  /// Names can be used before the place where they are declared, so a description is read in three rounds:
  /// the names of its sets, its other declarations, its statements.
  enum class Round { Sets, Declarations, Statements };
  /// Reads the statement that begins here, as far as the round needs it.
  void statement(Round round, const language::SourceLine& source);

  /// From here on equations in levels tell by this variable what they lack; it is declared when it is new.
  void tellGapsBy(const std::string& variable, Measure kind) { gapVariable_ = gapVariable(variable, kind); }

  /// Adds checks of the mappings that no formula uses.
  void checkOtherMappings();
  const Marks& marks() const { return marks_; }
  bool hasValues(int coefficient) const { return valued_.contains(coefficient); }
  /// Coefficients that equations in levels take for constant, and where one first does.
  const std::map<int, language::SourceLine>& constants() const { return constants_; }

 private:
  struct Keyword;
  static const std::vector<Keyword>& keywords();

  void modelName();
  void setName();
  void definedSet();
  void coefficient();
  std::string range();
  void variable();
  std::vector<std::string> variableQualifiers() {
    return qualifiers({"levels", "change", "omitted", "substituted", "orig_level"});
  }
  void originalLevel(const std::vector<std::string>& qualifiers, language::VariableDeclaration& variable,
                     std::size_t position);
  void levelsUpdate();
  void mapping();
  void condensed();
  void read();
  void updatedLocation(language::Statement& statement);
  void noteValues(const language::Statement& statement);
  void formula();
  void assertion();
  void zeroDivide();
  void ready();
  void group();
  void equation();
  void backsolve();
  void complementarity();
  language::ComplementarityDeclaration variableAndBounds();
  language::ComplementarityDeclaration::Bound bound();
  void update();

  /// The arguments of a thing that is being declared: every index that its quantifiers bind, in any order.
  std::vector<int> declaredSets(const std::vector<language::Index>& indices, const language::Token& name);
  void requireNew(std::string_view array, std::size_t position) const;
  void declare(language::CoefficientDeclaration coefficient, const language::Token& name);
  /// NAME(arguments) = expression, for a coefficient or a variable.
  void assignment(language::Statement& statement);
  /// Checks that all values a statement uses are there, and puts checks of mappings before their first use.
  void checkMapping(int mapping);
  void prepare(const language::Statement& statement, std::size_t position);
  std::set<int> uncheckedMappings(const language::Statement& statement, std::size_t position) const;
  void requireValues(int coefficient, std::size_t position) const;
  /// A backsolve gives its variable all values at once.
  void requireWholeTarget(const language::Statement& statement, std::size_t position) const;
  void requireWhole(const language::Expression& expression, const std::string& name,
                    std::size_t position) const;
  void collect(language::Equation& equation, const language::Expression& terms, bool negative,
               std::vector<language::Quantifier> over, std::size_t position);
  void linearise(language::Equation& equation, const language::Expression& levels, std::size_t position);
  /// The name and the label of an equation.
  void beginningOf(language::Equation& equation);
  /// The end of an equation, with its number behind "@" where it has one of its own.
  void endOf(language::Equation& equation);

  /// (all,c,COM) NAME(c), in pieces.
  struct Heading {
    std::string loops;
    language::Token name;
    std::string arguments;
    std::vector<int> sets;
  };
  Heading heading();
  /// Reads statements that another one stands for, in one round or several. gap: the variable by which their
  /// equations in levels tell what they lack.
  void expand(const std::string& statements, std::initializer_list<Round> rounds = {Round::Statements},
              int gap = 0);
  int gapVariable(const std::string& name, Measure kind);

  int gapVariable_ = 0;  ///< takes what equations in levels lack; 0 for none
  std::map<int, language::SourceLine> constants_;
  language::ZeroDivide zeroDivide_;
  std::set<int> valued_;  ///< coefficients that have got values
  /// Elements that have got them, by coefficient and argument.
  std::map<std::pair<int, std::size_t>, std::set<int>> reached_;
  std::set<int> checked_;  ///< mappings whose values have been checked
  Marks marks_;
};
