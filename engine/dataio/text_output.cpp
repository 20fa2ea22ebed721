// Arrays written to text files and to the terminal: what tells how much data there is, then the values, five
// to a line with the names of their elements, or as a spreadsheet. Arguments of size 1 are left out.

#include <algorithm>

#include "dataio/fields.h"
#include "dataio/text_array.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

// Only lines of values are cut to this length in list, before indented puts a blank in front, so
// such a line in a file can reach 81 characters.
constexpr std::size_t lineLength = 80;

std::string asText(float value) {
  return realField(value);
}
// The 11 characters, with the blank that list puts before them, make columns 12 wide, the same as
// the names above them.
std::string asText(int value) {
  return ovptcs(Alignment::Right, std::to_string(value), 11);
}

/// A long name as it can be read back: without double quotes, and with its "!" doubled.
std::string quotable(std::string_view text) {
  std::string result;
  // Trailing blanks go first, then each character is replaced by itself: say "hi"! becomes say
  // 'hi'!!.
  for (char c : withoutTrailingBlanks(text)) result += c == '"' ? "'" : c == '!' ? "!!" : std::string(1, c);
  return result;
}

/// The array as it is written: the arguments that count, and the matrices that the first two of them make.
template <class T>
class ArrayWriter {
 public:
  // The name is copied, but section, values and style are kept as references, so a writer must not
  // outlive them. writeValues builds and uses one within a single expression.
  ArrayWriter(const TextOutput& out, std::string_view name, const Section& section,
              const std::vector<T>& values, const TextStyle& style)
      : out_(out), name_(name), section_(section), values_(values), style_(style) {
    // All seven positions are looked at, whatever the rank. A size of 0 differs from 1 and is
    // kept, so an empty argument still shows in the sizes.
    for (int k = 1; k <= 7; ++k) {
      if (section.sizes(k) != 1) kept_.push_back(k);
    }
    // With every size 1 the first argument stands in for all, so that kept_[0] exists everywhere
    // below.
    if (kept_.empty()) kept_.push_back(1);
    rows_ = section.sizes(kept_[0]);
    // Sizes 3x1x4x2 keep arguments 1, 3 and 4, which gives matrices of 3 rows and 4 columns.
    columns_ = kept_.size() > 1 ? section.sizes(kept_[1]) : 1;
  }

  void write() {
    // This leans on the order of the enumerators: Spreadsheet and those after it, Labelled among
    // them, go through writeRecords, and those before it through listMatrix.
    const bool spreadsheet = style_.order >= TextOrder::Spreadsheet;
    if (spreadsheet && out_.isTerminal()) {
      say(" Terminal writes are not allowed for DFTOPT = '{}'", codeOf(style_.order));
      fail("E-Spreadsheet to terminal not allowed");
    }
    tellLayout(spreadsheet);
    if (style_.order != TextOrder::Labelled) tellHowMuch();
    if (values_.empty()) out_.line(" ! (Is no data to show.)");
    const std::size_t matrix = static_cast<std::size_t>(rows_) * static_cast<std::size_t>(columns_);
    // Each step passes one whole matrix. If a size is 0 the step is 0 too, so the loop then
    // depends on values_ being empty.
    for (std::size_t at = 0, n = 0; at < values_.size(); at += matrix, ++n) {
      if (spreadsheet) {
        writeRecords(at);
      } else {
        if (kept_.size() > 1) tellMatrix(n);
        listMatrix(at);
      }
    }
  }

 private:
  // Joins the first kept sizes with "x". For 3x4x2, sizes(7) gives all of that and sizes(2) only
  // the 3x4 of one matrix.
  std::string sizes(std::size_t most) const {
    std::string text;
    for (std::size_t i = 0; i < std::min(most, kept_.size()); ++i) {
      text += (i == 0 ? "" : "x") + std::to_string(section_.sizes(kept_[i]));
    }
    return text;
  }

  void tellLayout(bool spreadsheet) {
    if (static_cast<int>(kept_.size()) < section_.rank)
      out_.line(" ! Showing this as an array of size " + sizes(7));
    if (kept_.size() > 1 && !spreadsheet) {
      out_.line(std::string(" ! (Entries are written one \"") +
                (style_.order == TextOrder::Columns ? "column" : "row") +
                "\" at a time - maximum of 5 per line.)");
    }
    // With no values a size may be 0, and the division below would be by zero.
    if (kept_.size() > 2 && !values_.empty()) {
      // For 3x4x2 there are 24 values, and 24 / 3 / 4 gives 2 matrices.
      const std::int64_t matrices = static_cast<std::int64_t>(values_.size()) / rows_ / columns_;
      out_.line((spreadsheet ? " ! (The next array is shown as " : " ! (This array is shown as ") +
                std::to_string(matrices) + " matrices - each of size " + sizes(2) + ".)");
    }
  }

  void tellHowMuch() {
    std::string text;
    // Commas part the sizes only in a spreadsheet that has them as its separator: "3,4,real
    // spreadsheet ;" as against "3 4 real row_order ;".
    const bool commas = style_.order == TextOrder::Spreadsheet && style_.separator == ",";
    for (int k : kept_) text += std::to_string(section_.sizes(k)) + (commas ? "," : " ");
    text += std::is_same_v<T, float> ? "real " : "integer ";
    if (style_.order == TextOrder::Spreadsheet) {
      text += "spreadsheet ";
    } else if (kept_.size() > 1) {
      text += style_.order == TextOrder::Columns ? "col_order " : "row_order ";
    }
    // With a header the statement takes two lines: the first ends in "longname", the second holds
    // the quoted long name, or the array's own name if there is none, and the closing ";".
    if (!style_.header.empty()) {
      out_.line(text + "header \"" + style_.header + "\" longname");
      text = " \"" + (style_.longName.empty() ? name_ : quotable(style_.longName)) + "\" ";
    }
    out_.line(text + ";");
  }

  /// The name of element i of a kept argument, or its number.
  std::string element(std::size_t argument, int i) const {
    // The argument is an index into kept_, not a position in the section: with arguments 1 and 3
    // kept, index 1 means position 3.
    const Section::Argument& shown = section_.argument(kept_[argument]);
    if (shown.set == 0) return std::to_string(i);
    return (shown.hasNames() || std::is_same_v<T, float> ? "" : "#") + shown.elementName(i);
  }

  /// Says which matrix of a larger array follows, and over which sets it runs.
  void tellMatrix(std::size_t number) {
    if (!textLayout.elementNames) {
      const std::string text =
          filled(" ! The {} submatrix with %1=1-{}, %2=1-{}.", positionsOf(number), rows_, columns_);
      // Fills the line with "+" up to 78 characters. The inner min keeps the unsigned subtraction
      // from wrapping round for a longer text, which then gets none.
      return out_.line(text + std::string(78 - std::min<std::size_t>(78, text.size()), '+'));
    }
    std::string text = " ! The matrix " + name_ + positionsOf(number);
    const std::string sets = " with %1 in " + setName(0) + " and %2 in " + setName(1) + ".";
    // What doesn't fit in 72 characters goes on a second line, which needs its own "!" to remain a
    // comment.
    if (text.size() + sets.size() > 72) {
      out_.line(text);
      text = " !";
    }
    out_.line(text + sets);
  }

  /// (%1, 2, %2)
  std::string positionsOf(std::size_t number) const {
    // The number, counted from 0, is taken apart with the earliest remaining argument running
    // fastest, as the values are stored. For 3x4x2x5 number 7 gives 7 % 2 + 1 = 2, then 7 / 2 = 3
    // and 3 % 5 + 1 = 4: (%1, %2, 2, 4).
    std::string text = "(";
    int running = 0;
    for (int k = 1; k <= section_.rank; ++k) {
      if (k > 1) text += ", ";
      const bool isKept = std::ranges::find(kept_, k) != kept_.end();
      if (isKept && running < 2) {
        text += "%" + std::to_string(++running);
      } else if (isKept) {
        const auto size = static_cast<std::size_t>(section_.sizes(k));
        text += std::to_string(number % size + 1);
        number /= size;
      } else {
        // An argument that was left out shows the one element the section has fixed, or 1 where
        // none above 0 is set.
        text += std::to_string(std::max(section_.argument(k).element, 1));
      }
    }
    return text + ")";
  }

  std::string setName(std::size_t argument) const {
    return rxinc5::stnm(section_.argument(kept_[argument]).set);
  }

  /// One row or column of a matrix, and what is told of it.
  struct Run {
    // Value k of the run, from 0, stands at start + k * stride in values_.
    std::size_t start, count, stride;
    std::size_t argument;         ///< of the kept ones, that runs along it
    // This is a view, so it has to point to text that outlives the run, as the literals in
    // listMatrix do.
    std::string_view label = {};  ///< before the names of its elements
    std::string comment = {};     ///< behind its first values
    bool isFirst = true;
  };

  void listMatrix(std::size_t start) {
    const auto rows = static_cast<std::size_t>(rows_), columns = static_cast<std::size_t>(columns_);
    if (kept_.size() == 1) {
      // Label and comment stay empty here and isFirst stays true, so even a short list gets its
      // line of names.
      list({start, rows, 1, 0});
    } else if (style_.order == TextOrder::Columns) {
      // The first argument runs fastest in values_, so a column lies in one piece: with 3 rows,
      // column 2 takes places 3 to 5 of the matrix.
      for (std::size_t j = 0; j < columns; ++j)
        list({start + j * rows, rows, 1, 0, "1", "2=" + element(1, static_cast<int>(j) + 1), j == 0});
    } else {
      // Neighbours in a row lie a whole column apart: in a 3x4 matrix row 2 takes places 1, 4, 7
      // and 10.
      for (std::size_t i = 0; i < rows; ++i)
        list({start + i, columns, rows, 1, "2", "1=" + element(0, static_cast<int>(i) + 1), i == 0});
    }
    out_.line("");
  }

  /// Lists a run of values, five to a line. A line that names their elements stands before each line of six
  /// values or more, and before the first run.
  void list(const Run& run) {
    constexpr bool real = std::is_same_v<T, float>;
    // Where the argument has no set, element would give bare numbers, and no line of names is
    // written.
    const bool labelled = textLayout.elementNames && section_.argument(kept_[run.argument]).set > 0 &&
                          (run.isFirst || run.count > 5);
    for (std::size_t at = 0; at < run.count; at += 5) {
      // The last line takes what remains: 12 values go out as 5, 5 and 2.
      const std::size_t here = std::min<std::size_t>(5, run.count - at);
      std::string names = run.label.empty() ? "!   " : "!%" + std::string(run.label) + "=",
                  line = real ? "" : "   ";
      for (std::size_t k = 0; k < here; ++k) {
        const std::string name = element(run.argument, static_cast<int>(at + k) + 1);
        // Above the values, and the last one ends with the line.
        constexpr std::size_t starts[] = {5, 20, 36, 52, 67};
        // Centred names of reals take 12 characters from each start, so the last covers 67 to 78.
        // For integers the first name ends after 4 + 11 = 15 characters, just as the first value
        // does after 3 + 1 + 11. A change to either width has to be made in both lines.
        names = real ? padded(names, starts[k]) + ovptcs(Alignment::Centre, name, 12)
                     : names + ovptcs(Alignment::Right, name, 11) + " ";
        line += (real && k == 0 ? "" : " ") + asText(values_[run.start + (at + k) * run.stride]);
      }
      if (labelled) out_.record(indented(names));
      // Only the first line of a run has the comment. It is added before the cut below, so a long
      // one loses its end rather than lengthening the line.
      if (at == 0 && !run.comment.empty() && textLayout.elementNames)
        line += (real ? " !%" : "  !%") + run.comment;
      out_.record(indented(std::string_view(line).substr(0, lineLength)));
    }
  }

  /// Lines of a file begin with a blank, as those of the terminal do.
  std::string indented(std::string_view line) const {
    return (out_.isTerminal() ? "" : " ") + std::string(withoutTrailingBlanks(line));
  }

  void writeRecords(std::size_t start) {
    const bool labelled = style_.order == TextOrder::Labelled;
    const auto rows = static_cast<std::size_t>(rows_), columns = static_cast<std::size_t>(columns_);
    // Each matrix gets its own heading: the name of the row set, then the elements of the columns,
    // each with its separator. A list has no second argument and gets none.
    if (labelled && kept_.size() > 1) {
      std::string heading = padded(setName(0), 12) + style_.separator;
      for (int j = 1; j <= columns_; ++j) heading += padded(element(1, j), 12) + "   " + style_.separator;
      out_.record(heading);
    }
    // A list of whole numbers takes one line.
    const bool asOneLine = kept_.size() == 1 && std::is_same_v<T, int>;
    for (std::size_t i = 0; i < (asOneLine ? 1 : rows); ++i) {
      std::string line = " ";
      if (labelled && !asOneLine) line += padded(element(0, static_cast<int>(i) + 1), 12) + style_.separator;
      for (std::size_t j = 0; j < (asOneLine ? rows : columns); ++j) {
        // Along a row the step is one column of values: in a 3x4 matrix i = 1 and j = 2 give place
        // 1 + 2 * 3 = 7. On the single line of an integer list i stays 0 and the step is 1. The
        // separator also follows the last value.
        line += asText(values_[start + i + j * (asOneLine ? 1 : rows)]) + style_.separator;
      }
      out_.record(line);
    }
  }

  const TextOutput& out_;
  std::string name_;
  const Section& section_;
  const std::vector<T>& values_;
  const TextStyle& style_;
  std::vector<int> kept_;  ///< the arguments that count
  int rows_ = 1, columns_ = 1;
};

}  // namespace

void TextOutput::line(std::string_view text) const {
  if (file_ == nullptr) {
    // The text is passed as an argument and not as the format, so braces in a name or label come
    // out as they are.
    say("{}", text);
  } else {
    file_->say("{}", text);
  }
}

// Differs from line only for a file, where the text goes through writeLine instead of say.
void TextOutput::record(std::string_view text) const {
  if (file_ == nullptr) {
    say("{}", text);
  } else {
    file_->writeLine(text);
  }
}

void writeValues(const TextOutput& out, std::string_view name, const Section& section,
                 const SectionValues& values, const TextStyle& style) {
  const bool isReal = std::holds_alternative<std::vector<float>>(values);
  Routine here{isReal ? "RWR7TX" : "RWI2TX"};
  // The type of the vector held picks ArrayWriter for float or for int, and with it the field
  // widths and the word "real" or "integer" in the output.
  std::visit([&](const auto& numbers) { ArrayWriter(out, name, section, numbers, style).write(); }, values);
  if (!out.isTerminal() && settings.echoArrays)
    say("(Written {} array, size {}.)", isReal ? "real" : "integer", ovcxsz(section));
}

void txwcar(const TextOutput& out, const std::vector<std::string>& texts, int length) {
  Routine here{"TXWCAR"};
  out.line(filled(" {} strings length {} ;", texts.size(), length));
  // Short texts are filled with blanks to the length that the first line has announced.
  for (const std::string& text : texts) out.record(padded(text, length));
}

void kghwct(const TextOutput& out, std::string_view name, const Section& section, std::string_view separator,
            std::string_view label) {
  Routine here{"KGHWCT"};
  const std::string size = ovcxsz(section);
  std::string heading = " ! Values of " + std::string(name);
  bool sizeFollows = false;
  std::size_t underlined = heading.size();
  if (section.rank == 0) {
    heading += "  (a single number)";
  } else {
    heading += ovses2(section, separator);
    underlined = heading.size();
    // The 20 is the length of " - an array of size ". A heading of 55 with a size of 4 characters
    // would make 79, so the size moves to a line of its own.
    sizeFollows = underlined + 20 + size.size() > 78;
    if (!sizeFollows) heading += " - an array of size " + size;
  }
  // Two characters are taken by " !", so the dashes end where the name and arguments do. The
  // heading starts with 13 fixed characters, so the subtraction can't go below zero.
  for (const std::string& line : {std::string(), std::string(" !"), heading,
                                  " !" + std::string(underlined - 2, '-'), std::string(" !")}) {
    out.line(line);
  }
  if (sizeFollows) {
    out.line(" ! This array is of size " + size);
    out.line(" !");
  }
  label = trimmed(label);
  if (label.empty()) return;
  // With " ! [" and "]" a label of 74 characters makes a line of 79. A longer one loses the
  // brackets but isn't cut.
  out.line(label.size() <= 74 ? " ! [" + std::string(label) + "]" : " ! " + std::string(label));
  out.line(" !");
}

void wrmptx(const TextOutput& out, bool asNames, std::string_view mapping, const std::vector<int>& values,
            int domain, int codomain) {
  Routine here{"WRMPTX"};
  const int size = rxinc5::ssz(codomain);
  const bool domainNamed = rxinc5::hasNames(domain), codomainNamed = rxinc5::hasNames(codomain);
  // Names can be written only if the codomain has them; numbers need no such check.
  require(!asNames || codomainNamed, "E-Unexpected CODESK for WRTP c");
  out.line(" " + std::to_string(values.size()) +
           (asNames ? " strings length 12 longname" : " integer longname"));
  out.line("\"" + quotable(mappingLongName(mapping, domain, codomain)) + "\" ;");
  for (std::size_t i = 0; i < values.size(); ++i) {
    const int value = values[i], element = static_cast<int>(i) + 1;
    const bool inRange = value >= 1 && value <= size;
    // The range is tested first so that no name is asked for an element the codomain doesn't have.
    const std::string image = inRange ? rxinc5::elementName(codomain, value) : "";
    std::string comment = domainNamed
                              ? "! " + rxinc5::elementName(domain, element)
                              : filled("! Element number {} of set {}", element, rxinc5::stnm(domain));
    comment += codomainNamed ? " maps to " + image
                             : filled(" maps to element number {} of set {}", value, rxinc5::stnm(codomain));
    // The warning replaces the whole comment. The line is still written, with the number as it is
    // or with a blank name, so the count in the first line holds.
    if (!inRange) comment = filled("! %% Value not in the required range 1 to {}", size);
    out.line(padded(asNames ? image : std::to_string(value), asNames ? 15 : 10) + comment);
  }
}

std::string mappingLongName(std::string_view mapping, int domain, int codomain) {
  // The cut to 70 comes before wrmptx passes the text to quotable, which may lengthen it again by
  // doubling "!".
  return filled("Mapping {} from {}({}) to {}({})", mapping, rxinc5::stnm(domain), rxinc5::ssz(domain),
                rxinc5::stnm(codomain), rxinc5::ssz(codomain))
      .substr(0, 70);
}
