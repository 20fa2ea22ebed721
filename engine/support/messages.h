#pragma once
// Everything the program tells its user passes through say(): a text with a place {} for each value, checked
// by the compiler. A line break is '\n' and a new page '\f'. Lines are wrapped for the terminal and the LOG
// file; '\b' marks a place where a line that gets too long is best broken, for example before the name of a
// file.

#include <concepts>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "support/failure.h"

namespace messages {

/// One value as users see it: numbers without blanks, reals with eight digits after a first one or in all,
/// texts without trailing blanks.
std::string shown(float value);
std::string shown(double value);
std::string shown(std::string_view text);
template <std::integral T>
std::string shown(T value) {
  if constexpr (std::is_same_v<T, char>) {
    return std::string(1, value);
  } else {
    return std::to_string(value);
  }
}

/// A message text whose places {} are as many as the values that fill them.
template <class... Values>
struct Text {
  template <class T>
  consteval Text(const T& literal) : text(literal) {
    std::size_t places = 0;
    for (std::size_t i = 0; i + 1 < text.size(); ++i) {
      if (text[i] == '{' && text[i + 1] == '}') ++places;
    }
    if (places != sizeof...(Values)) throw "a message needs one value for each {}";
  }
  std::string_view text;
};

/// Puts the values into their places and writes the lines to the terminal and the LOG file. No part of a
/// value is ever read as a place; its control characters are shown as "?".
void write(std::string_view text, const std::vector<std::string>& values);

/// The message in lines of at most this many characters. A line that begins with "!" is a comment: what
/// doesn't fit on it goes on in lines that begin with "!" too.
std::vector<std::string> lines(std::string_view text, const std::vector<std::string>& values, int width);

/// The same text as one string.
std::string fill(std::string_view text, const std::vector<std::string>& values);

}  // namespace messages

template <class... Values>
void say(messages::Text<std::type_identity_t<Values>...> text, const Values&... values) {
  messages::write(text.text, {messages::shown(values)...});
}

/// Tells the lines of a text that was put together before.
void sayLines(std::string_view text);

/// A text with its values filled in, for codes, long names and the program's own files.
template <class... Values>
std::string filled(messages::Text<std::type_identity_t<Values>...> text, const Values&... values) {
  return messages::fill(text.text, {messages::shown(values)...});
}

/// Tells a warning, which begins with "%%WARNING", and counts it under its code, for example
/// warn("W-SLC file not used", "\n %%WARNING. The SLC file '{}' is not used.", name).
template <class... Values>
void warn(std::string_view code, messages::Text<std::type_identity_t<Values>...> text,
          const Values&... values) {
  say<Values...>(text, values...);
  noteWarning(code);
}
