#pragma once
// Numbers from lines of text: any number of items a line, separated by blanks or one comma; 3*0.5 stands for
// three values. A request takes whole lines: what is left on its last line is an error.

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

/// Where the lines come from.
struct LineSource {
  /// The next line that holds anything, without its comment; false when there is none.
  std::function<bool(std::string& line)> next;
  bool isTerminal = false;                  ///< a bad answer can be asked for again
  std::function<void()> tellPlace = [] {};  ///< tells where the last line stands
};

/// What the user types, without comments.
LineSource terminalLines();

/// Reads this many numbers. Shows the user where a line goes wrong; asks for the whole request again if it
/// can, else fails.
std::vector<float> ovinra(const LineSource& source, std::int64_t count);
std::vector<int> ovini2(const LineSource& source, std::int64_t count);

/// Tells that a text file ended too early, and fails.
[[noreturn]] void failAtEnd(const LineSource& source);

/// One item: a value, or count*value. When it is malformed, message and position (from 1) tell what is wrong.
struct RepeatedReal {
  bool ok = false;
  int repeat = 1;
  float value = 0;
  std::string message;
  std::size_t position = 0;
};
RepeatedReal ovctmr(std::string_view text);

/// The words of a line: blanks and tabs separate them, and each of these characters is a word of its own.
std::vector<std::string_view> wordsAndMarks(std::string_view line, std::string_view marks);
