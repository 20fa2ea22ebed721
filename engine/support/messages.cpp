// Messages to the user.

#include "support/messages.h"

#include <cstdio>

#include "support/names.h"

namespace messages {

std::string shown(double value) { return shown(static_cast<float>(value)); }

std::string shown(float value) {
  char text[32];
  std::snprintf(text, sizeof text, "%.8G", static_cast<double>(value));
  return text;
}

std::string shown(std::string_view text) { return std::string(withoutTrailingBlanks(text)); }

std::string fill(std::string_view text, const std::vector<std::string>& values) {
  std::string result;
  std::size_t next = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text.substr(i, 2) == "{}" && next < values.size()) {
      result += values[next++];
      ++i;
    } else {
      result += text[i];
    }
  }
  return result;
}

void write(std::string_view text, const std::vector<std::string>& values) {
  std::printf(" %s\n", fill(text, values).c_str());
}

}  // namespace messages
