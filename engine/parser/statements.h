#pragma once
// Statements that a model's description and a Command file share: sets, subsets, files, writes, displays and
// transfers.

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "parser/expressions.h"
#include "parser/model_tree.h"
#include "parser/scanner.h"
#include "support/names.h"

namespace language {

/// Whether the model reads this header of a file, which then stands on the updated version too.
bool readsHeader(const Model& model, int file, std::string_view header);

/// Reads one statement after another into a model; the scanner stands behind the keyword.
class StatementReader {
 public:
  StatementReader(Model& model, Scanner& scanner) : model_(model), scanner_(scanner) {}

  /// Reads a statement and gives what is wrong with it. One with mistakes adds nothing to the model.
  std::vector<Complaint> mistakesIn(const std::function<void()>& statement);

  void set();
  void subset();
  void file();
  void write();
  void display();
  void transfer();
  void postSimulationSection();

 protected:
  /// A mistake that the rest of the statement can be read with, so that it may tell of several. end() refuses
  /// the statement then.
  void note(std::size_t position, std::string message, std::optional<ovmanref::KnownTopic> topic = {}) {
    noted_.push_back({position, std::move(message), topic});
  }
  /// Words in brackets before a statement, as in (initial), each once. The messages refuse another word, and
  /// what stands in place of ")". What follows (orig_level = stands behind it.
  std::vector<std::string> qualifiers(std::initializer_list<std::string_view> allowed,
                                      std::string_view otherWord = " Expecting a qualifier.",
                                      std::string_view noEnd = {});
  std::vector<std::string> setQualifiers();
  static bool has(const std::vector<std::string>& words, std::string_view word);
  /// Text between # signs, if there is one here.
  void label(std::string& label);
  /// A name that is new and well formed.
  std::string newName(const NameKind& kind, std::string_view message = {});
  /// The ";" at the end of a statement.
  void end(std::string_view message = {});
  /// Gives a statement its place in the model's numbering and adds it to the formula stage.
  Statement& add(Statement statement);
  void place(Statement& statement);
  int knownSet(std::string_view message = " Expecting a set.");

  /// What a statement does with a file. Elements of sets are read from Header Array files only, and all sets
  /// are written there together, under headers of their own.
  enum class Access { Read, ReadElements, Write, WriteAllSets, Update };
  /// FROM FILE f HEADER "h", TO FILE f HEADER "h" LONGNAME "text", or the terminal.
  Place location(Access access);

  /// Qualifiers of a read, write or display, with quantifiers before or behind them.
  std::vector<std::string> outputHeading(Statement& statement,
                                         std::initializer_list<std::string_view> allowed,
                                         std::string_view otherWord, std::string_view noEnd);
  /// The coefficient or variable, and the part of it: what its arguments stand at or run over.
  void quantity(Statement& statement);
  /// Why nothing but a statement of the reports can use this "set" or "coefficient".
  static std::string ofReports(std::string_view what, std::string_view name);
  void noteOfReports(std::size_t position, std::string message);

  Model& model_;
  Scanner& scanner_;
  SourceLine source_;              ///< where the statement stands
  bool inPostSimulation_ = false;  ///< between the two statements that enclose a section of reports

 private:
  void fileQualifiers(FileDeclaration& file);
  void actualName(FileDeclaration& file);
  void separator(FileDeclaration& file, std::size_t position);
  int setOfRelation(bool byNumbers, std::string_view message);
  void checkRelation(const SubsetDeclaration& relation, bool byNumbers, std::size_t position);
  void checkEnds(const SetDeclaration& small, const SetDeclaration& big, std::size_t position);
  void transferredHeaders(Statement& statement);
  int transferFile(FileOrigin wanted, std::string_view message);
  std::string header();
  int knownFile(std::string_view message);

  void checkSet(int set, bool postSimulation, std::size_t position);
  void showSet(Statement& statement, int set, std::size_t position);
  void checkValues(const CoefficientDeclaration& coefficient, std::size_t position);
  void checkForeignWrite(const Statement& statement, std::size_t position);
  void checkCoefficient(Statement& statement, std::size_t position);
  void checkVariable(int variable, bool postSimulation, std::size_t position);
  void outputArguments(Statement& statement, const std::vector<int>* sets);
  Argument indexArgument(const Statement& statement, const Token& name, int wantedSet);
  Argument elementArgument(const Token& name, int wantedSet);
  void checkWrite(const Statement& statement, std::size_t position);
  void checkTarget(const Statement& statement, std::size_t position);

  void setBody(SetDeclaration& set, bool hasLabel);
  void afterSize(SetDeclaration& set, bool isMaximum);
  int declaredSize(bool isMaximum);
  void parameterSize(SetDeclaration& set);
  int parameter(const Token& name, std::string_view ofVariable);
  void elements(SetDeclaration& set);
  Token element(bool isFirst);
  void range(SetDeclaration& set, const std::string& last, std::size_t position);
  bool beginsPeriods(const SetDeclaration& set) const;
  void periods(SetDeclaration& set, bool isMaximum);
  Period period(std::string& stem);
  void checkParameters(const SetDeclaration& set, std::size_t position);
  void checkPeriods(const SetDeclaration& set, std::size_t position);

  void setFromSets(SetDeclaration& set, Statement& condition, bool isDenied);
  void chosenSet(SetDeclaration& set, Statement& condition);
  void equalSet(SetDeclaration& set, bool isDenied, std::size_t position);
  void productSet(SetDeclaration& set);
  void rankedSet(SetDeclaration& set);
  void setExpression(SetDeclaration& set);
  int setInExpression(SetDeclaration& set);
  void workOut(SetDeclaration& set, std::size_t position);
  void addImpliedSubsets(const SetDeclaration& set);
  void addSubset(int small, int big);
  void addSubset(SubsetDeclaration relation);

  std::vector<Complaint> noted_;
  int lastItem_ = 0;
};

}  // namespace language
