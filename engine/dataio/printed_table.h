#pragma once
// Arrays printed as tables: matrices with names of rows and columns and with totals, in blocks of columns
// that fit the page, on numbered pages.

#include <string>
#include <vector>

#include "dataio/section.h"
#include "support/text_file.h"

/// How tables are laid out. Written while the run is set up.
struct TableLayout {
  int width = 132;              ///< characters on a line, 70 to 200
  int length = 58;              ///< lines on a page, at least 20
  int decimals = 6;             ///< 0 to 10
  bool newPageForEach = false;  ///< each array begins a page of its own, numbered from 1
  bool allRows = false;         ///< rows equal to the one before are printed too
  bool vectorsAsRows = true;
};

/// A file of pages. It knows how many lines of the page are used, and repeats the headings on each new page.
class Pages {
 public:
  Pages(TextFile& file, const TableLayout& layout) : file_(file), layout_(layout) {}

  /// What stands at the top of every page; a line that begins "Page {}" tells its number. The first and the
  /// last line can be repeated at the bottom.
  void setHeadings(std::vector<std::string> top, bool repeatAtBottom);
  /// What is repeated below the top of each new page while a table goes on.
  void setRepeated(std::vector<std::string> lines) { repeated_ = std::move(lines); }
  /// Begins a new page unless this many lines still fit.
  void need(int lines);
  void write(std::string_view line);
  void newPage();
  void startAt(int page, int used) { page_ = page, used_ = used; }
  void fill();  ///< to the end of the page, with its bottom
  int page() const { return page_; }
  int used() const { return used_; }

 private:
  std::string numbered(std::string line) const;
  int room() const { return layout_.length - (repeatAtBottom_ ? 3 : 0); }

  TextFile& file_;
  const TableLayout& layout_;
  std::vector<std::string> top_, repeated_;
  bool repeatAtBottom_ = false;
  int page_ = 0, used_ = 0;
};

/// Prints the values of a section; each line is cut to the width of the page.
void wr7dmt(Pages& pages, const TableLayout& layout, const Section& section, const SectionValues& values);
