// One function for each kind of row.

#include "plan/option_table.h"

#include "setup/command_file.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

void read(const Switch& row) {
  if (const std::optional<bool> answer = cmpyn(row.phrase, row.yesText, row.noText)) {
    *row.field = *answer == row.yes;
  }
}

void read(const OneOf& row) {
  std::optional<char> letter = cmpsoc(row.phrase, row.letters);
  if (letter) row.choose(*letter);
  if (!letter && row.inForce) letter = *row.inForce;
  if (!letter) return;
  const std::string_view text = row.texts[row.letters.find(*letter)];
  if (!text.empty()) messages::write(text, {});
}

template <class T>
std::optional<T> take(std::string_view phrase) {
  if constexpr (std::is_same_v<T, int>) {
    return takeInteger(phrase);
  } else {
    return takeReal(phrase);
  }
}

void read(const Number& row) {
  const auto readInto = [&row]<class T>(T* field) {
    const std::optional<T> value = take<T>(row.phrase);
    if (!value) {
      if (!row.unsaid.empty()) messages::write(row.unsaid, {messages::shown(*field)});
      return;
    }
    if (static_cast<float>(*value) < row.least || static_cast<float>(*value) > row.most) {
      messages::write(row.refusal, {});
      fail(row.code);
    }
    *field = *value;
    messages::write(row.text, {messages::shown(*value)});
  };
  std::visit(readInto, row.field);
}

void read(Special special) {
  special();
}

}  // namespace

void readOptions(std::span<const Option> table) {
  for (const Option& row : table) {
    std::visit([](const auto& kind) { read(kind); }, row);
  }
}
