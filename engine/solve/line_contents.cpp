// Names empty rows and columns.

#include "solve/line_contents.h"

// Prints the heading just before the first match, so nothing is said when no line has this
// content; nameOf gets numbers from one.
bool LineContents::tell(Content content, messages::Text<> heading,
                        const std::function<std::string(int)>& nameOf) const {
  bool found = false;
  for (std::size_t i = 0; i < contents_.size(); ++i) {
    if (contents_[i] != content) continue;
    if (!found) say(heading);
    found = true;
    say("   {}", nameOf(static_cast<int>(i) + 1));
  }
  return found;
}
