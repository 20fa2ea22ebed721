#pragma once
// The phrases by which the program asks for statements of the Command file. One that no statement begins with
// would never be found, whatever the user writes: the compiler refuses it.

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "setup/statement_forms.h"

namespace phrases {

constexpr char lower(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

/// Takes what stands before the next separator off a text.
constexpr std::string_view take(std::string_view& text, char separator) {
  const std::string_view part = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(part.size() + 1, text.size()));
  return part;
}

/// Whether a statement of this form can begin with these words.
constexpr bool begins(std::string_view form, std::string_view words) {
  while (!words.empty()) {
    const std::string_view word = take(words, ' ');
    std::string_view place = take(form, ' ');
    if (place == "...") return true;
    bool fits = place == "*";
    while (!fits && !place.empty()) fits = std::ranges::equal(take(place, '|'), word, {}, lower, lower);
    if (!fits) return false;
  }
  return true;
}

constexpr bool isKnown(std::string_view words) {
  return std::ranges::any_of(statementForms,
                             [words](const StatementForm& one) { return begins(one.form, words); }) ||
         std::ranges::any_of(keyForms, [words](std::string_view form) { return begins(form, words); });
}

}  // namespace phrases

/// The first words of a statement, each keyword in full, in any case: "log file =", "exogenous".
class Phrase {
 public:
  template <std::size_t size>
  consteval Phrase(const char (&words)[size]) : words_(words) {
    if (!phrases::isKnown(words_)) throw "no statement begins so";
  }
  /// One that is put together while the program runs, where nothing can be checked.
  static Phrase made(std::string_view words) { return Phrase(words); }
  constexpr operator std::string_view() const { return words_; }
  bool operator==(std::string_view words) const { return words_ == words; }

 private:
  explicit constexpr Phrase(std::string_view words) : words_(words) {}
  std::string_view words_;
};
