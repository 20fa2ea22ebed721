#pragma once
// Control characters in what the user writes: they could hide what a line says, so the run refuses them.

#include <string>
#include <string_view>

class LineCheck {
 public:
  /// What messages say of a source of lines.
  struct Source {
    std::string_view name;   ///< "Command file"
    std::string_view place;  ///< with {} for the position and the number of a line
    std::string_view code;   ///< of the failure
    bool showsLine = false;
  };
  explicit LineCheck(const Source& source) : source_(source) {}

  /// Makes the tabs of the next line blanks. A control-Z, with which some editors end a file, may stand at
  /// the end of the last line, or on a line of its own. False when the text has ended before this line.
  bool clean(std::string& line);

 private:
  [[noreturn]] void refuse(char character, std::size_t position, int line, std::string_view text) const;

  Source source_;
  int lines_ = 0;
  std::size_t endMark_ = 0;  ///< where the control-Z stands, once it was met
  int endLine_ = 0;
};
