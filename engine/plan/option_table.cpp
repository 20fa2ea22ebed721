// One function for each kind of row.

#include "plan/option_table.h"

#include <algorithm>

#include "setup/command_file.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

// Carries out the rows of an option table in order, with one overload of read for each kind of
// row. readOptions visits the variant and overload resolution picks the function. Apart from
// Special, which just calls its function, a read asks for the phrase of its row and stores the
// answer through the pointers that the row holds. A field keeps its value when its statement is
// absent.
void read(const Switch& row) {
  if (const std::optional<bool> answer = cmpyn(row.phrase, row.yesText, row.noText)) {
    *row.field = *answer == row.yes;
  }
}

void read(const OneOf& row) {
  const std::optional<char> letter = cmpsoc(row.phrase, row.letters);
  if (!letter) return;
  // The position of the letter picks both the values and the text: with letters "abc", b gives 1,
  // so each effect takes its second value and texts[1] is told.
  const std::size_t word = row.letters.find(*letter);
  for (const Effect& effect : row.effects) effect.take(word);
  const std::string_view text = row.texts[word];
  if (!text.empty()) messages::write(text, {});
}

/// Shows the statement in hand and tells the text of a row.
[[noreturn]] void refuseWith(std::string_view text, std::string_view code) {
  cmsep();
  messages::write(text, {});
  fail(code);
}

void read(const WholeWord& row) {
  const std::vector<std::string> words = wordsOf(row.words);
  const std::optional<std::string> given = takeWord(row.phrase);
  if (given) {
    const auto found =
        std::ranges::find_if(words, [&](const std::string& word) { return sameName(word, *given); });
    if (found == words.end()) refuseWith(row.refusal, row.code);
    for (const Effect& effect : row.effects) effect.take(found - words.begin());
  }
  if (!given && !row.unsaid.empty()) return messages::write(row.unsaid, {});
  // Also reached without a statement, when the row has no unsaid text: the first word whose values
  // all the fields already hold names the setting in force. If no word fits, nothing is told.
  for (std::size_t word = 0; word < words.size(); ++word) {
    const auto isTaken = [word](const Effect& effect) { return effect.isTaken(word); };
    if (std::ranges::all_of(row.effects, isTaken)) return messages::write(row.texts[word], {});
  }
}

template <class T>
std::optional<T> take(const Number& row) {
  if constexpr (std::is_same_v<T, int>) {
    return takeInteger(row.phrase, row.least < 0);
  } else {
    return takeReal(row.phrase);
  }
}

void read(const Number& row) {
  // T follows from the pointer held in the variant, and so decides whether an integer or a real
  // number is read.
  const auto readInto = [&row]<class T>(T* field) {
    const std::optional<T> value = take<T>(row);
    if (!value) {
      if (!row.unsaid.empty()) messages::write(row.unsaid, {messages::shown(*field)});
      return;
    }
    // Both limits are themselves allowed. The field is written only after this test, so a refused
    // number never reaches it.
    if (static_cast<float>(*value) < row.least || static_cast<float>(*value) > row.most) {
      refuseWith(row.refusal, row.code);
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
