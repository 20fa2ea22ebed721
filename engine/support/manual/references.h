#pragma once
// References to the manual, which end messages that need more explanation than a message can give.

#include <iosfwd>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "support/manual/topics.h"

namespace ovmanref {

/// A topic that messages refer to; the compiler checks that the manual has it.
struct KnownTopic {
  consteval KnownTopic(const char* id) : topic(find(id)) {}
  const Topic& topic;

 private:
  static consteval const Topic& find(std::string_view id) {
    for (const Topic& topic : topics) {
      if (topic.id == id) return topic;
    }
    throw std::logic_error("the manual has no such topic");
  }
};

/// Tells where the manual explains a topic.
void manreftt(KnownTopic topic);

/// How a reference is laid out.
struct ReferenceLayout {
  std::size_t width = 79;
  std::size_t indent = 2, continuedIndent = 3;
};

/// The reference in one or two lines.
std::vector<std::string> ovfmtmrtts(const Topic& topic, const ReferenceLayout& layout = {});

/// The topics of another edition of the manual, as its file tells them.
struct Edition {
  struct Row {
    std::string id, section, title;
  };
  int date = 0;  ///< for example 20260101
  std::vector<Row> rows;
};

/// Reads the table of topics that a manual holds between "BeginHelpIDs" and "EndHelpIDs"; nothing from a
/// table that is damaged.
std::optional<Edition> ovreadhtmmanrefs(std::istream& manual);

}  // namespace ovmanref
