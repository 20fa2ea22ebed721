#pragma once
// Statements that a model's description and a Command file share: sets, subsets, files, writes and displays.

#include <string>
#include <string_view>
#include <vector>

#include "parser/expressions.h"
#include "parser/model_tree.h"
#include "parser/scanner.h"

namespace language {

/// Reads one statement after another into a model; the scanner stands behind the keyword. What is wrong with
/// a statement is thrown as a Complaint.
class StatementReader {
 public:
  StatementReader(Model& model, Scanner& scanner) : model_(model), scanner_(scanner) {}

  void set();
  void subset();
  void file();
  void write();
  void display();
  void postSimulationSection();

 protected:
  /// Words in brackets before a statement, as in (initial). A word that isn't allowed here is refused. What
  /// follows (orig_level = stands behind it.
  std::vector<std::string> qualifiers(std::initializer_list<std::string_view> allowed);
  static bool has(const std::vector<std::string>& words, std::string_view word);
  /// Text between # signs, if there is one here.
  void label(std::string& label);
  /// A name that is new, well formed and not too long.
  std::string newName(std::string_view kind, std::size_t longest);
  /// The rest of a statement: its own numbers behind "@", if it has any, and the ";".
  std::vector<int> end();
  /// Gives a statement its place in the model's numbering and adds it to the formula stage.
  Statement& add(Statement statement, const std::vector<int>& numbers = {});
  void place(Statement& statement, const std::vector<int>& numbers);
  int lastItem() const { return lastItem_; }
  int known(std::string_view what);
  void from(Statement& statement);
  Token object(Statement& statement);

  Model& model_;
  Scanner& scanner_;
  int line_ = 0;                   ///< where the statement stands
  bool inPostSimulation_ = false;  ///< between the two statements that enclose a section of reports

 private:
  void setBody(SetDeclaration& set);
  void setFromSets(SetDeclaration& set, Statement& condition);
  void addImpliedSubsets(const SetDeclaration& set);
  void elements(SetDeclaration& set);
  Token element();
  static void addElement(SetDeclaration& set, const std::string& name, std::size_t position);
  void addSubset(int small, int big, const std::vector<int>& numbers = {});

  int lastItem_ = 0, lastLine_ = 0;
  bool numbered_ = false;  ///< the description gives numbers of its own
};

}  // namespace language
