// One line for every array read or written.

#include "harfile/echo.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace har {

// The exchange keeps the old setting and switches it off in one step. These objects can be nested:
// an inner one finds false and puts back false, and the outer one restores what the user had
// chosen.
Unnoticed::Unnoticed()
    : arrays_(std::exchange(settings.echoArrays, false)),
      openings_(std::exchange(settings.echoOpenings, false)) {}

Unnoticed::~Unnoticed() {
  settings.echoArrays = arrays_;
  settings.echoOpenings = openings_;
}

std::string sizeText(const Extents& sizes, std::string_view between) {
  // Stops at 1, so that a single number still gives the text 1. Ones between larger sizes stay,
  // since they hold the place of an argument.
  int last = 7;
  while (last > 1 && sizes(last) == 1) --last;
  std::string text = std::to_string(sizes(1));
  for (int k = 2; k <= last; ++k) text.append(between).append(std::to_string(sizes(k)));
  return text;
}

std::vector<int> sizesThatCount(std::span<const int> sizes) {
  // The order of the remaining sizes is kept, so 3x1x4 and 3x4x1 both give 3 and 4, but 4x3
  // differs. A single number gives an empty list.
  std::vector<int> counting;
  std::ranges::copy_if(sizes, std::back_inserter(counting), [](int size) { return size != 1; });
  return counting;
}

std::string sizeText(const std::vector<int>& sizes) {
  std::string text;
  for (const int size : sizes) text += (text.empty() ? "" : "x") + std::to_string(size);
  return text.empty() ? "1" : text;
}

void echo(const Header& header, std::string_view done) {
  if (!settings.echoArrays || sameName(header.name.substr(0, 2), "XX")) return;
  const int first = header.sizes(1), second = header.sizes(2);
  const bool isRead = done == "read";
  // A matrix that is read is told of like any real array, by its sizes; only when written is it
  // described by rows and columns.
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
    // Nothing is said, because the type doesn't tell whether texts or numbers stand there.
    case Type::List:
      return;
  }
}

// Collects three texts in made, whichever header they come from, and shows them in one form. A
// file without either header gets a short notice instead of a failure.
void rcrepw(Reader& file) {
  // What stands there may be anything: a file is read even when it tells nothing of itself.
  const auto textsAt = [&](std::string_view name) {
    // Looks at the type first, because texts() fails on a header that is missing or of another
    // type. Here either just gives no texts.
    const Header* header = file.find(name);
    return header != nullptr && header->type == Type::Texts ? file.texts(name) : std::vector<std::string>();
  };
  constexpr std::size_t width = 70;
  std::vector<std::string> made;  // the program, its release, and when
  if (file.has("XXCR")) {
    made = textsAt("XXCR");
    // Exactly two, so that the time appended next is always made[2]. A header with one text gets a
    // blank release, and one with five loses the last three.
    made.resize(2);
    const std::vector<std::string> time = textsAt("XXCD");
    made.push_back(time.empty() ? "" : time.front());
  } else if (file.has("CREI")) {  // older programs don't tell the time
    BareReader bare = file.bare("CREI");
    // Takes pieces of 70 characters while a full one is left: a record of 150 gives two, and the
    // last 10 are not read. The resize below then adds blanks, so that all three places can be
    // shown.
    for (RecordReader record = bare.record(); record.left() >= width;) made.push_back(record.text(width));
    made.resize(3);
  } else {
    say("\n !  (There is no CREATION information on this file.)");
    return;
  }
  say("\n !  This file was created {} by the program\n !    {}", made[2], made[0]);
  say(" !  which accesses some of the routines in the Orvane software release\n !    {}", made[1]);
  const std::vector<std::string> compiler = textsAt("XXCP");
  if (!compiler.empty()) {
    say(" !  [The program which created this file was compiled with {}.]\n", compiler[0]);
  } else {
    say(" ");
  }
}

}  // namespace har
