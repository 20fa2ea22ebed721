#pragma once
// The C++ text of one generated routine: its steps, and the arithmetic of the model in the order in which it
// was written.

#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "parser/model_tree.h"
#include "steps.h"

namespace translation {

class FunctionCode {
 public:
  FunctionCode(const language::Model& model, const std::vector<language::Index>& indices);

  /// The order in which the report of an error names the indices of the loops.
  void nameIndices(std::vector<int> places) { reported_ = std::move(places); }

  /// The formula that this is the code of. It uses the values of its coefficient from before it, but those of
  /// earlier periods are new already.
  void replacesValues(const language::Statement& formula) { formula_ = &formula; }

  /// An element of a coefficient's or variable's array, by the name of the array in the generated code.
  std::string element(const std::string& array, const std::vector<language::Argument>& arguments);
  /// The number of a component, the first argument fastest.
  std::string component(const std::vector<int>& sets, const std::vector<language::Argument>& arguments);
  /// A local that stands for something outside the routine; the same text gets the same local.
  std::string local(const std::string& wantedName, const std::string& type, const std::string& value);
  const std::string& index(int place) const { return indexNames_[place - 1]; }

  /// All lines of the routine.
  std::vector<std::string> lines(const std::vector<Step>& steps);

 private:
  void write(const std::vector<Step>& steps);
  void write(const Step& step);
  void writeStrips(const Step& step);
  void writeTotal(const Step& step);
  void writeChoice(const Step& step);
  void add(const std::string& total, const language::Expression& term);
  void line(std::string text);
  void plainLine(std::string text);
  void block(const std::string& opening, const std::function<void()>& inner);
  std::string loopOver(int place);
  std::string newValue(ValueType type, const std::string& name, const std::string& value);

  std::string text(const language::Expression& expression, ValueType type);
  std::string real(const language::Expression& expression);
  std::string whole(const language::Expression& expression);
  std::string condition(const language::Expression& expression, bool isDenied = false);
  std::string operand(const language::Expression& expression, int tightness);
  std::string watched(const language::Expression& expression, std::string_view action, ValueType type);
  std::string position(const language::Argument& argument);
  bool mayBeReplaced(int number, const std::vector<language::Argument>& arguments) const;
  std::string coefficient(int number, const std::vector<language::Argument>& arguments);
  std::string size(int set);
  std::string unique(const std::string& wanted, const char* end = "");
  std::string ofModel(std::string name);

  const language::Model& model_;
  const std::vector<language::Index>& indices_;
  const language::Statement* formula_ = nullptr;
  std::vector<std::string> indexNames_;
  std::set<std::string> taken_;
  std::map<std::string, std::string> locals_;                ///< by their values
  std::map<const language::Expression*, std::string> made_;  ///< values that steps have worked out
  std::vector<std::string> head_, lines_;
  bool endsWithElements_ = false;     ///< the last line closes a loop over the elements of a strip
  int strips_ = 0;                    ///< the index whose elements go in strips; 0 for none
  std::vector<int> open_, reported_;  ///< indices of the open loops; the order in which reports name them
};

/// The name of an array in the generated code: kw_c11::c00018.
std::string coefficientArray(int number);
std::string variableArray(int number);
std::string updatedArray(int coefficient);

/// A number of the description as a real constant of C++.
std::string realConstant(const std::string& number);

}  // namespace translation
