// Values of an array from a text file or from the user. Arrays of more than two dimensions come as a series
// of matrices, one after the other; arguments of size 1 don't count.

#include <algorithm>
#include <limits>

#include "dataio/number_input.h"
#include "dataio/text_array.h"
#include "harfile/echo.h"
#include "support/allocation.h"
#include "support/answers.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"

namespace {

constexpr std::int64_t mostValues = std::numeric_limits<std::int32_t>::max();

/// The lines of a text file that hold more than a comment.
LineSource linesOf(TextFile& file) {
  return {[&file](std::string& line) {
            while (file.readLine(line)) {
              line = withoutComment(line);
              if (!wordsAndMarks(line, "").empty()) return true;
            }
            return false;
          },
          false, [&file] { say(" (This is line {} of file '{}'.)", file.line(), file.name().string()); }};
}

/// One item of a spreadsheet; nothing when it isn't a number.
template <class T>
std::optional<T> spreadsheetItem(std::string_view word) {
  if constexpr (std::is_same_v<T, float>) {
    return ovchtr(word);
  } else {
    return ovctai(word);
  }
}

/// The numbers of a spreadsheet's row: separated by blanks or commas, and a comma may follow the last one.
/// What else stands on its last line is passed over.
template <class T>
std::vector<T> spreadsheetRow(const LineSource& source, std::int64_t count) {
  std::vector<T> values;
  std::string line;
  while (static_cast<std::int64_t>(values.size()) < count) {
    if (!source.next(line)) failAtEnd(source);
    bool itemBefore = false;
    for (std::string_view word : wordsAndMarks(line, ",")) {
      if (static_cast<std::int64_t>(values.size()) == count) break;
      const std::optional<T> value = spreadsheetItem<T>(word);
      if (!value && !(word == "," && itemBefore)) {
        say("\n  There was an error reading data from a text file.\n{}", line);
        source.tellPlace();
        fail("E-Read error");
      }
      if (value) values.push_back(*value);
      itemBefore = value.has_value();
    }
  }
  return values;
}

template <class T>
std::vector<T> numbers(const LineSource& source, std::int64_t count, bool spreadsheet) {
  if (spreadsheet) return spreadsheetRow<T>(source, count);
  if constexpr (std::is_same_v<T, float>) {
    return ovinra(source, count);
  } else {
    return ovini2(source, count);
  }
}

/// Which matrix of a larger array the user types next: (%1, %2, 1) is the first.
void askForMatrix(const std::vector<int>& sizes, std::int64_t number) {
  std::string place = "(%1, %2";
  for (std::size_t k = 2; k < sizes.size(); number /= sizes[k++])
    place += ", " + std::to_string(number % sizes[k] + 1);
  say("\n Please input the {}) entries.", place);
}

/// Reads all values; they come by rows or columns of the matrices that the first two sizes make.
template <class T>
std::vector<T> valuesFrom(const LineSource& source, const std::vector<int>& sizes, TextOrder order) {
  std::int64_t total = 1;
  for (int size : sizes) total *= size;
  const bool spreadsheet = order == TextOrder::Spreadsheet;
  if (sizes.size() < 2 || total == 0) {
    if (source.isTerminal && total > 0)
      say("\n Please input the {} {}.", total, std::is_same_v<T, int> ? "integers" : "numbers");
    return numbers<T>(source, total, spreadsheet);
  }
  const std::int64_t rows = sizes[0], columns = sizes[1];
  const bool byColumn = order == TextOrder::Columns;
  const std::int64_t lists = byColumn ? columns : rows, length = byColumn ? rows : columns;
  std::vector<T> values;
  allocation::resize(values, total);
  for (std::int64_t matrix = 0; matrix < total; matrix += rows * columns) {
    if (source.isTerminal && sizes.size() > 2) askForMatrix(sizes, matrix / (rows * columns));
    for (std::int64_t i = 0; i < lists; ++i) {
      if (source.isTerminal) {
        say("\n Please input the {} entries in {} {} of this matrix.", length, byColumn ? "column" : "row",
            i + 1);
      }
      const std::vector<T> list = numbers<T>(source, length, spreadsheet);
      for (std::int64_t k = 0; k < length; ++k) {
        const std::int64_t at = byColumn ? i * rows + k : k * rows + i;
        values[matrix + at] = list[k];
      }
    }
  }
  return values;
}

/// Asks in which order the user will type a matrix.
TextOrder txortr() {
  say("\n Are you going to input the data in row order [R] (the default)\n                       or in "
      "column order     [c] ?");
  return ansck(" rc") == 'c' ? TextOrder::Columns : TextOrder::Rows;
}

/// Texts may be longer than announced, since a name that is cut could be another one. From there on a blank
/// or a remark ends them.
void readTexts(TextFile& file, TextArray& array) {
  const std::size_t announced = std::max(array.sizes(2), 1);
  std::string line;
  for (int i = 0; i < array.sizes(1); ++i) {
    if (!file.readLine(line)) oveofe(file.name());
    line = line.substr(0, std::min(line.find_first_of(" \t", announced - 1), line.find('!', announced)));
    array.texts.emplace_back(withoutTrailingBlanks(line));
    array.sizes(2) = std::max(array.sizes(2), static_cast<int>(array.texts.back().size()));
  }
}

/// The number of values, which sizes from a file may make larger than any array can be.
void checkTotal(const Extents& sizes) {
  std::int64_t total = 1;
  for (int size : sizes.value) {
    total *= size;
    if (total <= mostValues) continue;
    say("\n %% An array of size {} is too large.", har::sizeText(har::sizesThatCount(sizes.value)));
    fail("E-Array too large");
  }
}

void readValues(const LineSource& source, TextArray& array, const std::vector<int>& sizes) {
  if (array.type == DataType::Real) array.reals = valuesFrom<float>(source, sizes, array.order);
  if (array.type == DataType::Whole) array.integers = valuesFrom<int>(source, sizes, array.order);
}

TextArray headingOf(TextFile& file, std::optional<DataType> wanted) {
  std::optional<TextArray> array = txhmdf(file, wanted);
  if (!array) {
    say("\n There is no \"how much data\" information on the file.\n (The file is {}.)",
        file.name().string());
    fail("E-Error reading how much data is on text file");
  }
  return std::move(*array);
}

}  // namespace

TextArray readTextArray(TextFile& file, std::optional<DataType> wanted) {
  Routine here{"RWR7TX"};
  TextArray array = headingOf(file, wanted);
  checkTotal(array.sizes);
  if (array.type == DataType::Text) {
    readTexts(file, array);
  } else {
    readValues(linesOf(file), array, har::sizesThatCount(array.sizes.value));
  }
  return array;
}

TextArray readTextArray(TextFile& file, DataType type, const Section& expected) {
  Routine here{"RWR7TX"};
  TextArray array = headingOf(file, type);
  const std::vector<int> sizes = har::sizesThatCount(expected.sizes.value),
                         found = har::sizesThatCount(array.sizes.value);
  if (sizes != found) {
    say("\n Expecting data of size {} but found\n     data of size {} on the file.", har::sizeText(sizes),
        har::sizeText(found));
    say(" (The file is {}.)", file.name().string());
    fail("E-Size mismatch");
  }
  readValues(linesOf(file), array, sizes);
  if (settings.echoArrays) {
    say("(Read {} array, size {}.)", array.type == DataType::Whole ? "integer" : "real", ovcxsz(expected));
  }
  return array;
}

TextArray askForArray(DataType type, const Section& expected) {
  Routine here{"RWR7TX"};
  const std::vector<int> sizes = har::sizesThatCount(expected.sizes.value);
  say(" Expecting input of an array of size {}", har::sizeText(sizes));
  TextArray array;
  array.type = type;
  array.rank = expected.rank;
  array.sizes = expected.sizes;
  array.order = sizes.size() > 1 ? txortr() : TextOrder::Columns;
  readValues(terminalLines(), array, sizes);
  return array;
}
