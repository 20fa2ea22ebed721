// Refusing control characters.

#include "support/line_check.h"

#include <algorithm>

#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {
// Tidies the lines of a text one by one and ends the run at a control character. An object serves
// one source, and clean must see its lines in order, as it counts them and remembers where a
// control-Z stood.
constexpr char controlZ = '\x1a';
}

bool LineCheck::clean(std::string& line) {
  ++lines_;
  // Blank lines may follow the control-Z. Other text shows that it wasn't at the end, so the place
  // reported is that of the mark, not of this line.
  if (endMark_ > 0 && !trimmed(line).empty()) refuse(controlZ, endMark_, endLine_, {});
  if (line.ends_with('\r')) line.pop_back();
  std::ranges::replace(line, '\t', ' ');
  const auto found = std::ranges::find_if(line, [](unsigned char c) { return c < ' ' || c == 127; });
  if (found == line.end()) return endMark_ == 0;
  const std::size_t position = found - line.begin() + 1;
  // Positions count from 1, so that 0 can mean no mark. In \"abc\" with a control-Z behind it both
  // numbers are 4, and it is accepted.
  if (*found != controlZ || position != withoutTrailingBlanks(line).size()) {
    refuse(*found, position, lines_, line);
  }
  endMark_ = position;
  endLine_ = lines_;
  *found = ' ';
  return !trimmed(line).empty();
}

void LineCheck::refuse(char character, std::size_t position, int line, std::string_view text) const {
  const bool isEndMark = character == controlZ;
  say("\n %% Found a {} in the {}", isEndMark ? "Control-Z character" : "Control Character", source_.name);
  messages::write(source_.place, {std::to_string(position), std::to_string(line)});
  if (source_.showsLine && !text.empty()) say("{}", text);
  say("\n   Please remove this character and try again.\n");
  if (isEndMark) {
    say("[Having such a character before the end of the file will\n  confuse some compilers and editors.]\n");
  } else {
    say("   [The offending character has ICHAR value {}.]\n", static_cast<int>(character));
  }
  failForGood(source_.code);
}
