#pragma once
// A column of codes on a file, which the registry holds as an enumeration, or as the letters that they are.

#include <functional>
#include <string>
#include <vector>

#include "registry/letters.h"
#include "support/store.h"

template <class T>
std::vector<std::string> codesOf(const Store<T>& values) {
  std::vector<std::string> codes;
  for (const T value : values) codes.push_back(codeOf(value));
  return codes;
}

struct LetterColumn {
  template <class T>
  LetterColumn(Store<T>* values)
      : texts([values] { return codesOf(*values); }),
        add([values](std::string_view code) {
          const std::optional<T> value = fromCode<T>(code);
          if (value) values->push_back(*value);
          return value.has_value();
        }),
        clear([values] { values->clear(); }) {}

  std::function<std::vector<std::string>()> texts;
  std::function<bool(std::string_view code)> add;  ///< false when nobody knows the code
  std::function<void()> clear;
};
