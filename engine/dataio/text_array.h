#pragma once
// Arrays on text files. Before the values of each array stands how much data there is, ended by ";":
//
//     3 4 real row_order header "ABCD" longname "A small matrix" ;
//
// "!" begins a comment. Values may be repeated: 3*0.5 stands for three values.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "dataio/section.h"
#include "registry/letters.h"
#include "support/text_file.h"

struct TextArray {
  DataType type = DataType::Real;
  int rank = 0;
  Extents sizes;  ///< texts: how many, and their length
  TextOrder order = TextOrder::Rows;
  std::string header, longName, coefficient;
  std::vector<float> reals;  ///< first argument fastest, as all values
  std::vector<int> integers;
  std::vector<std::string> texts;
};

/// Reads how much data the next array holds. Nothing when the file ends before. Another type than the
/// wanted one is refused.
std::optional<TextArray> txhmdf(TextFile& file, std::optional<DataType> wanted = {});

/// Reads the next array of a text file with its values. Fails, and tells why, when it isn't there, is of
/// another type or malformed.
TextArray readTextArray(TextFile& file, std::optional<DataType> wanted = {});
/// The same where the sizes are known. Sizes of 1 may be left out on the file.
TextArray readTextArray(TextFile& file, DataType type, const Section& expected);

/// Asks the user for the values of an array, row by row or column by column.
TextArray askForArray(DataType type, const Section& expected);

/// Where arrays are listed: a text file, or the terminal and the LOG file.
class TextOutput {
 public:
  TextOutput() = default;
  explicit TextOutput(TextFile& file) : file_(&file) {}
  bool isTerminal() const { return file_ == nullptr; }
  /// One line; a long one is broken, a comment into comments.
  void line(std::string_view text) const;
  /// One line of data, however long.
  void record(std::string_view text) const;

 private:
  TextFile* file_ = nullptr;
};

/// What holds for all arrays on text files and the terminal. Written while the run is set up.
struct TextLayout {
  bool elementNames = true;        ///< stand above the values
  bool terminalByColumns = false;  ///< arrays on the terminal go column by column
};
inline TextLayout textLayout;

/// How an array is written.
struct TextStyle {
  TextOrder order = TextOrder::Rows;
  std::string separator = ",";   ///< between the values of a spreadsheet
  std::string header, longName;  ///< both are written when there is a header
};

/// Writes an array with what tells how much data there is, so that it can be read back. The section tells the
/// sets, the values are those of the section.
void writeValues(const TextOutput& out, std::string_view name, const Section& section,
                 const SectionValues& values, const TextStyle& style);
/// Writes a list of texts, each on a line of its own.
void txwcar(const TextOutput& out, const std::vector<std::string>& texts, int length);
/// Writes a set mapping, as the names of the codomain's elements or as their numbers, and says what maps to
/// what.
void wrmptx(const TextOutput& out, bool asNames, std::string_view mapping, const std::vector<int>& values,
            int domain, int codomain);
/// The long name of a mapping that was given none.
std::string mappingLongName(std::string_view mapping, int domain, int codomain);

/// The comment that names an array for a human reader, before its values.
void kghwct(const TextOutput& out, std::string_view name, const Section& section, std::string_view separator,
            std::string_view label);
