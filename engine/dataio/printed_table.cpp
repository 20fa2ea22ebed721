// Printed tables. An array of more than two arguments is printed as a series of matrices; a matrix that is
// too wide for the page as a series of blocks of columns. Row totals stand after the last column, column
// totals below each block.

#include "dataio/printed_table.h"

#include <algorithm>

#include "dataio/fields.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

// Prints arrays as tables on numbered pages. wr7dmt makes a TablePrinter for the type of the
// values; this chooses one argument for the rows and one for the columns, and print goes through
// the matrices, their blocks of columns, the rows and the totals. The lines go out through Pages,
// which counts those used on a page. write doesn't begin a page by itself, so need must be called
// before lines that should stay together, and setRepeated tells which headings a new page shows
// again.
void Pages::setHeadings(std::vector<std::string> top, bool repeatAtBottom) {
  top_ = std::move(top);
  repeatAtBottom_ = repeatAtBottom;
}

void Pages::write(std::string_view line) {
  file_.writeLine(withoutTrailingBlanks(line.substr(0, layout_.width - 1)));
  ++used_;
}

void Pages::need(int lines) {
  const bool isFresh = used_ == std::ssize(top_);  // another page would have no more room
  // With room for 50 lines and 45 used, a request for 9 begins a new page. A request larger than a
  // page is let through on a fresh one as long as a line is left, so longer output needs further
  // calls as it goes on.
  if (used_ + lines <= room() || (isFresh && used_ < room())) return;
  newPage();
  if (used_ < room()) return;
  say("\n %% The display length of {} lines is too small for the headings of a table.", layout_.length);
  fail("E-Page length too small");
}

void Pages::newPage() {
  if (page_ > 0) fill();
  file_.writeLine("\f");
  // Raised before the headings are written, since numbered puts page_ into them.
  ++page_;
  used_ = 0;
  for (const std::string& line : top_) write(numbered(line));
  for (const std::string& line : repeated_) write(line);
}

void Pages::fill() {
  if (!repeatAtBottom_) return;
  while (used_ < room()) write("");
  // These two lines come after room() is used up, and top_ must not be empty here. The first
  // heading stands last, the reverse of the top of the page.
  write(top_.back());
  write(numbered(top_.front()));
}

std::string Pages::numbered(std::string line) const {
  const std::size_t place = line.find("Page {}");
  // The mark counts at the start of a line and nowhere else; 7 is its length. On page 3, "Page {}
  // Costs" becomes "Page 3  Costs".
  return place == 0 ? "Page " + std::to_string(page_) + line.substr(7) : line;
}

namespace {

constexpr std::size_t labelWidth = 17;
constexpr int fewestLines = 9;  // of a longer table below its headings; with less room it begins a new page

template <class T>
class TablePrinter {
 public:
  // Whole numbers add up to more than one of them can hold.
  using Total = std::conditional_t<std::is_same_v<T, float>, float, std::int64_t>;

  TablePrinter(Pages& pages, const TableLayout& layout, const Section& section, const std::vector<T>& values)
      : pages_(pages), layout_(layout), section_(section), values_(values) {
    for (int k = 1; k <= 7; ++k) {
      if (section.sizes(k) > 1) varying_.push_back(k);
    }
    // A vector is one column or one row; a single number is both.
    if (varying_.size() == 1 && layout.vectorsAsRows)
      varying_.insert(varying_.begin(), varying_[0] == 1 ? 2 : 1);
    // Fills up with arguments that don't vary: a vector along argument 3 gives {3, 1}, so its
    // elements are the rows of a single column.
    for (int k = 1; varying_.size() < 2; ++k) {
      if (std::ranges::find(varying_, k) == varying_.end()) varying_.push_back(k);
    }
    rows_ = section.sizes(varying_[0]);
    columns_ = section.sizes(varying_[1]);
    width_ = std::is_same_v<T, float> ? std::max(9, layout.decimals + 6) : 11;
    require(width_ < 40, "E-VALWID problem");
    // A column takes its width and a blank. With a page width of 80 and 3 decimals, width_ is 9
    // and (80 - 17) / 10 gives 6 columns.
    perBlock_ = (layout.width - static_cast<int>(labelWidth)) / (width_ + 1);
    require(perBlock_ >= 1, "E-VALWID problem");
  }

  void print() {
    const std::int64_t matrix = static_cast<std::int64_t>(rows_) * columns_;
    const std::int64_t matrices = static_cast<std::int64_t>(values_.size()) / matrix;
    for (std::int64_t m = 0; m < matrices; ++m) {
      start_ = m * matrix;
      const std::string heading = matrices > 1 ? headingOf(m) : "";
      printMatrix(heading);
    }
  }

 private:
  T value(int row, int column) const {
    // The row argument runs fastest in storage: with 4 rows, row 2 of column 3 lies 9 places after
    // start_.
    return values_[start_ + static_cast<std::int64_t>(column - 1) * rows_ + row - 1];
  }

  /// Which positions a matrix of a larger array stands for.
  std::string headingOf(std::int64_t matrix) const {
    std::string positions, names;
    for (int k = 1; k <= section_.rank; ++k) {
      const int size = section_.sizes(k);
      const bool running = k == varying_[0] || k == varying_[1];
      // Takes the matrix number apart, with the lowest argument running fastest. For sizes 3, 4,
      // 2, 5 with the first two inside the matrix, number 5 gives 5 % 2 + 1 = 2, leaves 5 / 2 = 2,
      // and then gives 2 % 5 + 1 = 3: positions 2 and 3.
      const int at = running ? 0 : static_cast<int>(matrix % size) + 1;
      if (!running) matrix /= size;
      positions += (k == 1 ? "(" : ", ") + (running ? rangeOf(k, size) : std::to_string(placeOf(k, at)));
      const std::string quote = isNamed(k) ? "\"" : "";
      names += (k == 1 ? "(" : ",") +
               (running ? rxinc5::stnm(section_.argument(k).set) : quote + elementOf(k, at) + quote);
    }
    return "Next submatrix contains numbers from " + positions + ") " + names + ")";
  }

  /// The position in the whole array that a position of the part shown stands for.
  int placeOf(int k, int position) const {
    const std::vector<int>& places = section_.argument(k).positions;
    return places.empty() ? position : places[position - 1];
  }

  /// The positions that an argument runs over: 9-10, or 2,5,7 where some between are left out.
  std::string rangeOf(int k, int size) const {
    const int first = placeOf(k, 1), last = placeOf(k, size);
    // This holds for ascending positions without repeats: 9 and 10 give 2, their count, while 2,
    // 5, 7 give 6 instead of 3 and are listed.
    if (last - first + 1 == size) return filled("{}-{}", first, last);
    std::string all;
    for (int i = 1; i <= size; ++i) all += (i == 1 ? "" : ",") + std::to_string(placeOf(k, i));
    return all;
  }

  std::string elementOf(int k, int position) const {
    // varying_ may name an argument beyond the rank, added for a vector or a single number; it has
    // no elements to name.
    return k > section_.rank ? "" : section_.argument(k).elementName(position);
  }

  bool isNamed(int k) const { return k <= section_.rank && section_.argument(k).hasNames(); }

  void printMatrix(const std::string& heading) {
    const bool rowTotals = columns_ > 1;
    // The row totals count as one more column. With 12 columns and 6 to a block that makes 13, so
    // the third block holds the totals alone.
    const int all = columns_ + (rowTotals ? 1 : 0);
    for (int first = 1; first <= all; first += perBlock_) {
      const int last = std::min(first + perBlock_ - 1, all);
      std::vector<std::string> headings;
      if (!heading.empty()) headings = {"", heading};
      headings.emplace_back();
      for (std::string& line : columnHeadings(first, last)) headings.push_back(std::move(line));
      // Cleared before need is called, or a page begun there would show the headings of the block
      // before and then those of this one.
      pages_.setRepeated({});
      // A matrix of 5 rows asks for 7 lines below the headings, 2 of them for the totals. One of
      // 20 rows asks for 9 and may run on to further pages.
      pages_.need(static_cast<int>(headings.size()) + std::min(rows_ + 2, fewestLines));
      for (const std::string& line : headings) pages_.write(line);
      pages_.setRepeated(std::move(headings));
      printRows(first, last);
      if (rows_ > 1) printTotals(first, last);
    }
    pages_.setRepeated({});
  }

  std::vector<std::string> columnHeadings(int first, int last) const {
    const std::size_t before = (width_ - 3) / 2;
    std::string numbers = padded(first > columns_ ? "" : "  COLUMN", labelWidth),
                totals = padded("  ROW", labelWidth);
    std::string names = padded(isNamed(varying_[0]) ? " No. Name" : " No.", labelWidth);
    for (int j = first; j <= last; ++j) {
      const bool isTotal = j > columns_;
      const std::string number = isTotal ? "ROW" : ovptcs(Alignment::Right, std::to_string(j), 4);
      numbers += padded(std::string(before, ' ') + number, width_ + 1);
      totals += padded(std::string(before, ' ') + (isTotal ? "TOTALS" : ""), width_ + 1);
      if (!isTotal) names += ovptcs(Alignment::Centre, elementOf(varying_[1], j), width_ + 1);
    }
    std::vector<std::string> lines{numbers, totals};
    if (isNamed(varying_[1]) && first <= columns_) lines.push_back(names);
    return lines;
  }

  std::string rowLabel(int row) const {
    if (!isNamed(varying_[0])) return padded(ovptcs(Alignment::Right, std::to_string(row), 10), labelWidth);
    const std::string number =
        row < 1000 ? ovptcs(Alignment::Right, std::to_string(row), 3) : std::to_string(row);
    // A blank, 3 digits, a blank and 12 characters of the name make up the 17 of labelWidth.
    const std::string name = ovptcs(Alignment::Left, elementOf(varying_[0], row), 12);
    return ovptcs(Alignment::Left, " " + number + " " + name, labelWidth);
  }

  std::string shown(Total number) const {
    if constexpr (std::is_same_v<T, float>) {
      return tableField(number, width_, layout_.decimals) + " ";
    } else {
      const std::string text = std::to_string(number);
      // A total can be longer than its column. The count of blanks must not go negative then, and
      // the rest of the line moves to the right.
      return std::string(std::max(width_ - static_cast<int>(text.size()), 0), ' ') + text + " ";
    }
  }

  Total rowTotal(int row) const {
    Total total = 0;
    for (int j = 1; j <= columns_; ++j) total += value(row, j);
    return total;
  }

  /// What stands in the table, where the totals of the rows follow the last column.
  Total cell(int row, int column) const { return column > columns_ ? rowTotal(row) : value(row, column); }

  Total columnTotal(int column) const {
    Total total = 0;
    // Going through cell makes the sum of the totals column the total of the whole matrix.
    for (int i = 1; i <= rows_; ++i) total += cell(i, column);
    return total;
  }

  bool repeatsRowBefore(int row, int first, int last) const {
    for (int j = first; j <= last; ++j) {
      // The values themselves are compared, in the columns of this block alone. Rows that merely
      // look alike after rounding are both printed.
      if (cell(row, j) != cell(row - 1, j)) return false;
    }
    return first <= columns_;  // totals alone are all shown
  }

  void printRows(int first, int last) {
    for (int i = 1; i <= rows_; ++i) {
      int equal = 0;
      // If rows 3 to 5 equal row 2, equal becomes 3 at i = 3. The note names row 2, i moves on to
      // 5 and the loop continues with row 6.
      while (!layout_.allRows && i > 1 && i + equal <= rows_ && repeatsRowBefore(i + equal, first, last))
        ++equal;
      pages_.need(1);
      if (equal > 0) {
        pages_.write(filled("                      NEXT {} ROWS ARE IDENTICAL WITH ROW {}.", equal, i - 1));
        i += equal - 1;
        continue;
      }
      std::string line = rowLabel(i);
      for (int j = first; j <= last; ++j) line += shown(cell(i, j));
      pages_.write(line);
    }
  }

  void printTotals(int first, int last) {
    const bool onlyRowTotals = first > columns_;
    std::string line = padded(onlyRowTotals ? "   TOTAL" : "   TOTALS", labelWidth);
    for (int j = first; j <= last; ++j) line += shown(columnTotal(j));
    // Asks for both lines at once, so that the label and its totals stay on one page.
    pages_.need(2);
    pages_.write(onlyRowTotals ? "   MATRIX" : "   COLUMN");
    pages_.write(line);
  }

  Pages& pages_;
  const TableLayout& layout_;
  const Section& section_;
  const std::vector<T>& values_;
  /// The argument that runs down the rows, the one that runs along them, then others.
  std::vector<int> varying_;
  int rows_ = 1, columns_ = 1;
  std::int64_t start_ = 0;  ///< of the matrix that is being printed
  int width_ = 0, perBlock_ = 0;
};

}  // namespace

void wr7dmt(Pages& pages, const TableLayout& layout, const Section& section, const SectionValues& values) {
  Routine here{"WR7DMT"};
  // The kind of vector that values holds decides T, and with it the column width and the type of
  // the totals. The printer keeps references to its arguments, which is enough as it lives for
  // this one statement.
  std::visit([&](const auto& numbers) { TablePrinter(pages, layout, section, numbers).print(); }, values);
}
