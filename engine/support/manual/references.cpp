// References name the section of the edition that this program knows. A user's own copy of the manual may be
// another edition: its section is named when it explains the same topic, else the user is told which edition
// is meant.

#include "support/manual/references.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <istream>
#include <optional>

#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/system.h"

namespace fs = std::filesystem;

namespace ovmanref {
namespace {

struct LocalManual {
  fs::path file;
  Edition edition;
};

/// The user's copy of the manual, in the suite's directory or beside the program.
std::optional<LocalManual> findManual() {
  // The first copy that opens decides: a damaged one ends the search with a warning, and the next
  // directory isn't tried.
  for (const fs::path& directory : {getovdir(), programPath().parent_path()}) {
    const fs::path file = directory / "ovmanual.htm";
    std::ifstream text;
    std::error_code ignored;
    // An empty directory would make the path relative to the current one. The error code keeps a
    // failed check from throwing.
    if (!directory.empty() && fs::is_regular_file(file, ignored)) text.open(file);
    if (!text.is_open()) continue;
    if (std::optional<Edition> edition = ovreadhtmmanrefs(text))
      return LocalManual{file, std::move(*edition)};
    warn("W-Corrupt manual",
         "\n %%WARNING. Corrupt OVMANUAL.HTM file. An error occurred reading\n"
         "    {}.\n  To fix this please delete it and build the program again.\n",
         file.string());
    return {};
  }
  return {};
}

/// A date as readers like it: 10 October 2011. Empty when it is none.
std::string ovmrcdps(int date) {
  constexpr std::array months = {"January", "February", "March",     "April",   "May",      "June",
                                 "July",    "August",   "September", "October", "November", "December"};
  const std::string digits = std::to_string(date);
  const int month = date / 100 % 100;
  // For 20260101, date / 100 is 202601 and its last two digits give month 1: "01 January 2026".
  // The month must be checked before it serves as an index.
  if (digits.size() != 8 || month < 1 || month > 12) return {};
  return digits.substr(6) + ' ' + months[month - 1] + ' ' + digits.substr(0, 4);
}

}  // namespace

void manreftt(KnownTopic known) {
  // Looked up at the first reference and kept for the run, so a damaged copy is warned of once.
  // The pointer to a row and the view of its section below rely on this.
  static const std::optional<LocalManual> manual = findManual();
  Topic topic = known.topic;
  const Edition::Row* local = nullptr;
  if (manual) {
    const auto& rows = manual->edition.rows;
    const auto found = std::ranges::find(rows, topic.id, &Edition::Row::id);
    if (found != rows.end()) local = &*found;
  }
  // The id must match exactly, the title apart from case and trailing blanks. The section may
  // differ: the local one is then told, without the note on editions.
  const bool agrees = local && sameName(local->title, topic.title);
  if (agrees) topic.section = local->section;
  for (const std::string& line : ovfmtmrtts(topic)) say("{}", line);
  if (agrees) return;

  say("  The reference given above is for the version of OVMANUAL.HTM dated");
  if (!manual) {
    say("  {}. A local copy of OVMANUAL.HTM was not found.\n"
        "  The build of the program leaves one in build/model/tarsalo.",
        ovmrcdps(editionDate));
  } else {
    say("  {}. The local file\n    {}\n  is dated {} and may be significantly different at the\n"
        "  given reference.\n  To get the appropriate version delete it and build the program again.",
        ovmrcdps(editionDate), manual->file.string(), ovmrcdps(manual->edition.date));
  }
}

std::vector<std::string> ovfmtmrtts(const Topic& topic, const ReferenceLayout& layout) {
  const std::string indent(layout.indent, ' '), continued(layout.continuedIndent, ' ');
  const std::string_view word = topic.section.find('.') == std::string_view::npos ? "Chapter" : "Section";
  const std::string opening = indent + filled("[See {} {} of the Orvane Manual, \"", word, topic.section);
  const std::string title(topic.title), tag = filled("[TopicID:{}]", topic.id), end = "\".]";
  const auto fits = [&layout](const std::string& line) { return line.size() <= layout.width; };

  const std::string whole = opening + title + end;
  if (fits(whole + tag)) return {whole + tag};
  if (fits(whole)) return {whole, indent + tag};

  // The title goes on in the second line, with the tag if there is room.
  const std::size_t room = layout.width - std::min(layout.width, opening.size());
  // For ovd3.4.4 the opening takes 42 characters and leaves room for 37: the first line ends with
  // "when data", the second goes on with "are read".
  const std::size_t blank = title.substr(0, room).rfind(' ');
  const bool atBlank = blank != std::string::npos;
  // Without a blank in reach the whole title moves down, and its opening quote, cut off here with
  // the blank before it, goes along.
  std::string first = atBlank ? opening + title.substr(0, blank) : opening.substr(0, opening.size() - 2);
  std::string second = continued + (atBlank ? title.substr(blank + 1) : '"' + title) + end;
  if (fits(second + tag)) return {first, second + tag};
  // Filling the first line to its end, even inside a word, leaves less for the second. The title
  // may be shorter than the room when just its closing marks don't fit; substr would throw on a
  // start past its end.
  const std::string shorter = continued + title.substr(std::min(room, title.size())) + end + tag;
  if (atBlank && fits(shorter)) return {opening + title.substr(0, room), shorter};
  // The tag has been given up by now. Six closing characters after the cut bring the line to one
  // less than the width.
  if (!fits(second)) second = second.substr(0, layout.width - 7) + "...\".]";
  return {first, second};
}

std::optional<Edition> ovreadhtmmanrefs(std::istream& manual) {
  const auto field = [](const std::string& line, std::size_t start, std::size_t length) {
    return std::string(trimmed(std::string_view(line).substr(std::min(start, line.size()), length)));
  };
  std::string line;
  while (line.find("BeginHelpIDs") == std::string::npos) {
    if (!std::getline(manual, line)) return {};
  }
  std::getline(manual, line);
  // The line after the marker has the number of rows in columns 0 to 3 and the date in 6 to 13. A
  // date that ovmrcdps can't show is refused here, so manreftt can rely on it.
  const std::optional<int> rows = ovctip(field(line, 0, 4)), date = ovctip(field(line, 6, 8));
  if (!rows || !date || ovmrcdps(*date).empty()) return {};
  Edition edition{*date, {}};
  for (int i = 0; i < *rows; ++i) {
    std::getline(manual, line);
    edition.rows.push_back({field(line, 0, 20), field(line, 20, 12), field(line, 32, 70)});
    if (edition.rows.back().title.empty()) return {};
  }
  std::getline(manual, line);
  // A count that is too small leaves a row here instead of the marker, and the whole table is
  // refused.
  if (line.find("EndHelpIDs") == std::string::npos) return {};
  return edition;
}

}  // namespace ovmanref
