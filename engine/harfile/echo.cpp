// One line for every array read or written.

#include "harfile/echo.h"

#include "support/messages.h"
#include "support/names.h"

namespace har {

std::string sizeText(const Extents& sizes, std::string_view between) {
  int last = 7;
  while (last > 1 && sizes(last) == 1) --last;
  std::string text = std::to_string(sizes(1));
  for (int k = 2; k <= last; ++k) text.append(between).append(std::to_string(sizes(k)));
  return text;
}

void echo(const Header& header, std::string_view done) {
  if (!settings.echoArrays || sameName(header.name.substr(0, 2), "XX")) return;
  const int first = header.sizes(1), second = header.sizes(2);
  const bool isRead = done == "read";
  switch (isRead && header.type == Type::Matrix ? Type::PlainReals : header.type) {
    case Type::Texts:
      return say("  ({} character strings, each of length {} {}. Header '{}')", first, second, done,
                 header.name);
    case Type::Integers:
      return say("  (Integer matrix with {} rows and {} columns {}. Header '{}')", first, second, done,
                 header.name);
    case Type::Matrix:
      return say("  (Real matrix with {} rows and {} columns {}. Header '{}')", first, second, done,
                 header.name);
    case Type::LabelledReals:
    case Type::PlainReals:
      return say("({} real array, size {}, header \"{}\".)", isRead ? "Read" : "Written",
                 sizeText(header.sizes, " x "), header.name);
    case Type::Bare:
      return;
  }
}

void rcrepw(Reader& file) {
  // What stands there may be anything: a file is read even when it tells nothing of itself.
  const auto textsAt = [&](std::string_view name) {
    const Header* header = file.find(name);
    return header != nullptr && header->type == Type::Texts ? file.texts(name) : std::vector<std::string>();
  };
  std::vector<std::string> program = textsAt("XXCR");
  if (program.empty()) {
    say("\n !  (There is no CREATION information on this file.)");
    return;
  }
  program.resize(2);
  std::vector<std::string> time = textsAt("XXCD"), compiler = textsAt("XXCP");
  time.resize(1);
  say("\n !  This file was created {} by the program\n !    {}", time[0], program[0]);
  say(" !  which accesses some of the routines in the Orvane software release\n !    {}", program[1]);
  if (!compiler.empty()) {
    say(" !  [The program which created this file was compiled with {}.]\n", compiler[0]);
  } else {
    say(" ");
  }
}

}  // namespace har
