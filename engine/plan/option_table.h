#pragma once
// Options of the Command file stand in tables: the statement, what its values mean, what the user is told. A
// table is read from top to bottom, so the LOG file of every run tells its options in the same order.

#include <functional>
#include <initializer_list>
#include <span>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "setup/phrase.h"

/// A statement that says yes or no.
struct Switch {
  Phrase phrase;
  bool* field;
  bool yes;  ///< what the answer yes makes of the field
  std::string_view yesText, noText;
};

/// What each word of a statement makes of a field, in the order of the words.
struct Effect {
  template <class T>
  Effect(T* field, std::initializer_list<std::type_identity_t<T>> values)
      : take([field, all = std::vector<T>(values)](std::size_t word) { *field = all[word]; }),
        isTaken([field, all = std::vector<T>(values)](std::size_t word) { return *field == all[word]; }) {}

  std::function<void(std::size_t word)> take;
  std::function<bool(std::size_t word)> isTaken;
};

/// A statement with one of several words, told apart by their first letters.
struct OneOf {
  Phrase phrase;
  std::string_view letters;
  std::vector<Effect> effects;
  std::string_view texts[5] = {};  ///< one for each letter
};

/// A statement with one of several words, which must be whole.
struct WholeWord {
  Phrase phrase;
  std::string_view words;  ///< "data solution both"
  std::vector<Effect> effects;
  std::string_view texts[5];       ///< one for each word
  std::string_view refusal, code;  ///< what another word gets
  std::string_view unsaid = {};    ///< told when the statement is absent, if not the text of what holds then
};

/// A number within limits.
struct Number {
  Phrase phrase;
  std::variant<int*, float*> field;
  float least, most;
  std::string_view text;     ///< what the user is told, with {} for the number
  std::string_view refusal;  ///< what a number outside the limits gets, and the code it fails with
  std::string_view code = "E-Unexpected input in non-recovery mode";
  std::string_view unsaid = {};  ///< told when the statement is absent
};

/// Statements that need more than a row of a table.
using Special = void (*)();

using Option = std::variant<Switch, OneOf, WholeWord, Number, Special>;

/// Reads the statements of a table that the Command file holds.
void readOptions(std::span<const Option> table);
