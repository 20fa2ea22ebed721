// The Display file. Either each array begins pages of its own, which carry its heading at top and bottom, or
// arrays follow each other and a new page begins when one is needed.

#include "dataio/display_file.h"

#include <algorithm>

#include "dataio/history.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

TextFile file;
int page = 1, linesUsed = 15;  // the beginning of the file takes up this much

void openFile() {
  if (file.isOpen()) return;
  if (displayFile.name.empty()) {
    say("\n %% No name has been given to the Display file.");
    say(" (Put a statement of the form\n  \"display file = <file_name> ;\"\n in your Command file.)");
    fail("E-Display file not named");
  }
  if (!file.open(displayFile.name, TextFile::Mode::Create, displayFile.layout.width))
    fail("E-Unable to open Display file");
  file.makeLasting();
  file.say(" ! (This Display file is \b'{}'.)", displayFile.name.string());
  wrcref(TextOutput(file));
}

/// The lines that introduce an array.
std::vector<std::string> introduction(const std::string& name, const Section& shown, const Section& whole,
                                      std::string_view label, bool paged) {
  const std::string start = paged ? "Page {} of Display of " : "Display of ";
  std::vector<std::string> lines;
  if (shown.isWhole) {
    lines = {start + "(all of) '" + name + ovses2(whole) + "'.",
             " This coefficient is of size " + ovcxsz(shown) + "."};
  } else {
    lines = {start + "the " + name + ovses2(shown) + " part of",
             " '" + name + ovses2(whole) + "'. This part is of size " + ovcxsz(shown) + "."};
  }
  if (!trimmed(label).empty()) lines.emplace_back(label);
  return lines;
}

}  // namespace

void kgdsp(const Section& section, const SectionValues& values, std::string_view label) {
  Routine here{"KGDSP"};
  const TableLayout& layout = displayFile.layout;
  require(layout.width >= 70 && layout.width <= 200 && layout.length >= 20,
          "E-DSPWID or DSPLPG not as expected");
  openFile();
  std::vector<std::string> heading =
      introduction(nameOf(section.array), section, sectionOf(section.array), label, layout.newPageForEach);
  const std::string dashes(layout.width - 4, '-');
  Pages pages(file, layout);
  if (layout.newPageForEach) {
    heading.push_back(dashes);
    pages.setHeadings(std::move(heading), true);
    pages.newPage();
  } else {
    pages.setHeadings({"Page {} of this Display file", dashes}, false);
    pages.startAt(page, linesUsed);
    pages.need(static_cast<int>(heading.size()) + 12);
    pages.write(std::string(layout.width, '+'));
    for (const std::string& line : heading) pages.write(line);
    pages.write("");
  }
  if (section.count() == 0) {
    for (const char* line : {"", "", "  (There is no data to show since one of the sets is empty.)", "", ""})
      pages.write(line);
  } else {
    wr7dmt(pages, layout, section, values);
  }
  if (layout.newPageForEach) {
    pages.fill();
  } else {
    page = pages.page();
    linesUsed = pages.used();
  }
}

void finishDisplayFile() {
  if (file.isOpen()) file.close();
}

void keepDisplayFile() {
  if (file.isOpen()) file.keepIncomplete();
}
