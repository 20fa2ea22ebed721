// write_manual SOURCE TARGET: writes the manual, with the tables of topics and statements where the source
// has a comment for them.

#include <fstream>
#include <iomanip>
#include <iostream>
#include <span>
#include <sstream>
#include <string>

#include "setup/statement_forms.h"
#include "support/manual/topics.h"

namespace {

// Looks at the characters of the given text alone and never at its own result, so the ampersand
// that begins a finished entity isn't escaped a second time.
std::string escaped(std::string_view text) {
  std::string result;
  for (const char c : text) {
    result += c == '<' ? "&lt;" : c == '>' ? "&gt;" : c == '&' ? "&amp;" : std::string(1, c);
  }
  return result;
}

/// A text with its examples, which stand between backticks.
std::string withExamples(std::string_view about) {
  std::string text;
  bool example = false;
  for (const char c : escaped(about)) {
    // Turned before the tag is chosen, so the first backtick opens an example and the second
    // closes it. The tags go in after escaping, or they would be escaped too; escaping itself adds
    // no backticks.
    if (c == '`') example = !example;
    text += c != '`' ? std::string(1, c) : example ? "<code>" : "</code>";
  }
  return text;
}

/// A remark with all topics, in columns of fixed widths.
std::string topicTable() {
  std::ostringstream table;
  table << "<!-- The program finds its references in this table.\nBeginHelpIDs\n"
        << std::setw(4) << std::size(ovmanref::topics) << "  " << ovmanref::editionDate << "  20  12  70\n"
        << std::left;
  // The widths pad but never cut: an id of 20 characters or more would leave no gap before its
  // section.
  for (const auto& [id, section, title] : ovmanref::topics)
    table << std::setw(20) << id << std::setw(12) << section << title << '\n';
  return table.str() + "EndHelpIDs -->\n";
}

/// Links to all chapters and sections.
std::string contents() {
  std::string list = "<nav><ul>\n";
  for (const ovmanref::Topic& topic : ovmanref::topics) {
    const bool chapter = topic.section.find('.') == std::string_view::npos;
    const std::string link = "<a href=\"#" + std::string(topic.id) + "\">" + std::string(topic.section) +
                             ' ' + escaped(topic.title) + "</a>";
    list += "<li>" + (chapter ? "<b>" + link + "</b>" : link) + "</li>\n";
  }
  return list + "</ul></nav>\n";
}

std::string listOf(std::span<const StatementForm> forms) {
  std::string list;
  bool open = false;
  for (const auto& [form, about] : forms) {
    // A row without a form is a heading: it ends the list before it and starts a new one. A first
    // row that has a form starts a list without a heading.
    if (form.empty() || !open) {
      if (open) list += "</dl>\n";
      if (form.empty()) list += "<h4>" + escaped(about) + "</h4>\n";
      list += "<dl>\n";
      open = true;
      if (form.empty()) continue;
    }
    list += "<dt><code>" + escaped(form) + "</code></dt>\n<dd>" + withExamples(about) + "</dd>\n";
  }
  return list + "</dl>\n";
}

void replace(std::string& text, std::string_view comment, const std::string& by) {
  const std::size_t place = text.find(comment);
  if (place == std::string::npos) throw std::runtime_error("The manual has no " + std::string(comment));
  text.replace(place, comment.size(), by);
}

}  // namespace

int main(int count, char** words) {
  if (count != 3) return std::cerr << "write_manual SOURCE TARGET\n", 2;
  std::ostringstream source;
  source << std::ifstream(words[1]).rdbuf();
  std::string text = source.str();
  replace(text, "<!-- topics -->\n", topicTable());
  replace(text, "<!-- sections -->", contents());
  replace(text, "<!-- statements -->", listOf(statementForms));
  replace(text, "<!-- statements in the model's language -->", listOf(extraForms));
  // Opened only now, since opening empties the file. A source that can't be read, and so gives an
  // empty text, or that lacks one of the comments has thrown by then, and the old manual stays.
  std::ofstream target(words[2]);
  target << text;
  // Flushing here brings a failed write into the exit code; the destructor would say nothing of
  // it.
  return target.flush() ? 0 : 1;
}
