#pragma once
// The C++ text of one generated routine while it is put together: loops that are open, names of its locals,
// and the arithmetic of the model in the order in which it was written.

#include <map>
#include <set>
#include <string>
#include <vector>

#include "parser/model_tree.h"

namespace translation {

/// How many operations can fail and have to be watched: powers, square roots, logarithms, and divisions by
/// anything but a constant or ID01.
int watchedOperations(const language::Expression& expression);

/// What keeps an expression from giving a whole number, as a message names it; empty when nothing does.
std::string realPart(const language::Model& model, const language::Expression& expression);

/// Whether the sums inside the loop of an index are faster when neighbouring elements add up theirs together:
/// the index runs fastest in every array, and the sums over others fetch each term from another place.
bool gainsFromStrips(const language::Expression& expression, int index);

/// Whether what can fail does so for all elements of an index if it does for one: no divisor uses the index,
/// and no condition decides what is worked out. Only where no division by zero has a default value; else
/// numerators would count too.
bool failsForAll(const language::Expression& expression, int index);

class FunctionCode {
 public:
  /// The names are taken already: parameters of the routine.
  FunctionCode(const language::Model& model, const std::vector<language::Index>& indices,
               std::set<std::string> taken);

  /// Watched operations of the whole routine.
  void expectOperations(int watched) { watched_ = watched; }
  /// The order in which the report of an error names the indices of the loops.
  void nameIndices(std::vector<int> places) { reported_ = std::move(places); }
  /// The coefficient that the routine changes; what reads it stays where it is.
  void changes(int coefficient) { changed_ = coefficient; }

  /// Opens loops, the outermost first. A condition is tested in the first loop where all its indices are
  /// known.
  void open(const std::vector<language::Quantifier>& loops);
  /// Opens a loop over strips of elements. Every line runs for all elements of a strip before the next one
  /// does.
  void openStrips(int index);
  void close();
  void line(std::string text);

  /// C++ text for a value, a whole number or a condition. What has to be worked out before it gets lines of
  /// its own.
  std::string real(const language::Expression& expression);
  std::string whole(const language::Expression& expression);
  std::string condition(const language::Expression& expression);
  std::string position(const language::Argument& argument);
  /// An element of a coefficient's or variable's array, by the name of the array in the generated code.
  std::string element(const std::string& array, const std::vector<language::Argument>& arguments);
  std::string coefficient(int number, const std::vector<language::Argument>& arguments);
  /// The number of a component, the first argument fastest.
  std::string component(const std::vector<int>& sets, const std::vector<language::Argument>& arguments);
  /// A local that stands for something outside the routine; the same text gets the same local.
  std::string local(const std::string& wantedName, const std::string& type, const std::string& value);

  const std::string& index(int place) const { return indexNames_[static_cast<std::size_t>(place - 1)]; }
  /// All lines of the routine.
  std::vector<std::string> lines() const;

 private:
  struct Scope {
    std::string opening;
    int index = 0;
    std::vector<std::string> lines;
    bool endsInStrip = false;
  };
  /// The loop over strips: its index, and how many scopes it stands in; 0 while there is none.
  struct Strips {
    int index = 0;
    std::size_t depth = 0;
  };

  /// A sum that doesn't depend on their index is worked out before them.
  bool isInStrips() const {
    return strips_.depth > 0 && scopes_.size() > strips_.depth &&
           scopes_[strips_.depth].index == strips_.index;
  }
  void plainLine(std::string text);
  std::string unique(std::string name);
  std::string size(int set);
  std::string operand(const language::Expression& expression, int tightness);
  std::string binary(const language::Expression& expression);
  std::string quotient(const language::Expression& expression);
  std::string watched(const language::Expression& expression, std::string_view action,
                      const std::string& operands, bool inWhole);
  std::string forEachInStrip(const char* type, const std::string& name);
  std::string aggregate(const language::Expression& expression, bool inWhole);
  void addUp(const std::string& total, const language::Expression& term);
  std::string choice(const language::Expression& expression, bool inWhole);
  std::string both(const language::Expression& test);
  void require(const language::Expression& test);
  std::size_t outermostScope(const language::Expression& sum) const;

  const language::Model& model_;
  const std::vector<language::Index>& indices_;
  std::vector<std::string> indexNames_;
  std::set<std::string> taken_;
  std::map<std::string, std::string> locals_;  // by their values
  std::vector<std::string> head_;
  std::vector<Scope> scopes_;
  Strips strips_;
  std::vector<int> reported_, sums_;
  int watched_ = 0, changed_ = 0;
};

/// The name of an array in the generated code: kw_c11::c00018.
std::string coefficientArray(int number);
std::string variableArray(int number);
std::string updatedArray(int coefficient);

}  // namespace translation
