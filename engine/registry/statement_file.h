#pragma once
// The auxiliary statement file: what the generated code doesn't hold of each statement. The translator writes
// it, the program loads it once and asks for a statement by its item number, or for a submatrix by its place
// in the equations.

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "registry/components.h"
#include "registry/letters.h"

namespace axs {

/// A SET statement.
struct SetStatement {
  int set = 0;
  std::string name;
  int largest = 0;  ///< largest size allowed; the size itself of one with a fixed size
  SetType type = SetType::Ordinary;
  SizeSource sizeFrom = SizeSource::Elements;
  SetSource source = SetSource::Listed;
  bool unnamed = false;  ///< only its size is known
  int file = 0;          ///< Read: logical file and header of the names
  std::string header;
  /// Periods: literal numbers; Ranked: the set, and the coefficient or minus the variable.
  int first = 0, last = 0;
  int sizeCoefficient = 0, firstCoefficient = 0, lastCoefficient = 0;
  std::string stem;  ///< Periods: stem of the names; Ranked: "u" rising, "d" falling
  /// Equal, Product: the other sets; Condition: the big set, and the subset whose map holds the choice.
  int setA = 0, setB = 0;
  bool postSimulation = false;
};

/// A SUBSET statement.
struct SubsetStatement {
  int subset = 0, small = 0, big = 0;
  SubsetSource source = SubsetSource::Names;
  int file = 0;
  std::string header;
  std::string smallName, bigName;
  bool postSimulation = false;
};

/// How lists and files tell what a read, write or display is about: a set by minus its number, and so a
/// variable in displays.
int signedNumber(StatementKind kind, Quantity quantity, int number);

/// A read, write or display.
struct DataStatement {
  StatementKind kind = StatementKind::Read;
  int item = 0;  ///< number in the statement list; of an update-mode write: that of its update or read
  // MappingWrite only:
  bool byElements = true;  ///< written as the names of elements, else as whole numbers
  std::string mappingName;
  int domain = 0, codomain = 0;
  // All:
  ArrayPart part = ArrayPart::Whole;
  Quantity quantity = Quantity::Coefficient;
  int number = 0;         ///< of the coefficient, variable or set; 0 for all sets
  std::vector<int> sets;  ///< of its arguments
  int file = 0;           ///< logical file; -1 the terminal
  int updateFile = 0;     ///< where later steps read and write it; 0 the extra data file
  FileForm fileForm = FileForm::HeaderArray;
  std::string header, updateHeader;
  DataType type = DataType::Real;
  std::string name;
  bool updateMode = false;  ///< writes the updated values of data read or set earlier
  bool preread = true;      ///< reads: runs in the preliminary pass too; updated data: not made by the model
  TextOrder order = TextOrder::Rows;  ///< on text files
  char separator = ',';
  int read = 0;          ///< number among the reads; of an update-mode write: the read whose data it writes
  bool updated = false;  ///< updates change the coefficient
  std::string label;
  bool postSimulation = false;
  bool onlyIfThere = false;    ///< a read that is left out when the header is absent
  std::string longName;        ///< writes
  bool longNameBlank = false;  ///< the long name is blank on purpose; else a blank one is made up
  std::vector<int> elements;   ///< Elements, Subsets: position of the fixed element, 0 for a whole argument
  std::vector<int> over;       ///< Subsets: the set each argument runs over
  std::vector<int> chainLengths, chain;  ///< Subsets: those that lead from there to the argument's set

  bool isOfAllSets() const { return quantity == Quantity::Set && number == 0; }
  bool isWrite() const { return kind == StatementKind::Write || kind == StatementKind::MappingWrite; }
};

// What a submatrix record has room for:
inline constexpr int longestConstant = 20;  ///< its characters
inline constexpr int mostRanges = 4;        ///< of the equation's own loops, and of further ones

/// A submatrix that needs no code of its own: a coefficient array or a constant, with a sign.
struct SubmatrixRecord {
  char sign = '+';
  bool isCoefficient = true;  ///< else the constant
  std::string constant;
  std::vector<int> rowSets;      ///< index ranges from 1: the equation's own, the outermost first
  std::vector<int> furtherSets;  ///< index ranges from 1 + mostRanges: further loops
  int newton = 0;                ///< number compared when Newton errors are recorded
  std::string variable;
  std::vector<int> variableIndices;  ///< per argument: the range it follows, or minus a fixed element
  std::vector<int> variableSets;
  std::vector<int> coefficientIndices;
  std::vector<int> coefficientSets;
};

/// The stages of a pass that statements belong to.
enum class Stage { Formulas, Equations, Backsolves, Updates };

/// When a file was written. Refuses a file of another version.
std::string creationOf(const std::filesystem::path& file);
/// Loads the file and the counts of its header.
void kgraxs(const std::filesystem::path& file);

/// The statements by item number; asking for one that isn't there is a fault of the program.
const SetStatement& setStatement(int item);
const SubsetStatement& subsetStatement(int item);
const DataStatement& dataStatement(int item);
/// What the update stage writes: all data that are read, updated or set by initial formulas, in their final
/// state. The update after an extrapolation writes the same data.
std::span<const DataStatement> updateWrites();
/// The record of a submatrix by its place in the equations, counted from 1 over all submatrices in group
/// order.
const SubmatrixRecord& submatrix(int place);
/// The full words of a generated statement, in items of four characters, for the report of an arithmetic
/// error. The key is the item number, for submatrices the place.
const std::vector<std::string>& words(Stage stage, int key);

}  // namespace axs
