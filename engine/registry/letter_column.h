#pragma once
// A column of single letters on a file, which the registry holds as an enumeration or as they are.

#include <functional>
#include <string>
#include <vector>

#include "registry/letters.h"
#include "support/store.h"

struct LetterColumn {
  template <class T>
  LetterColumn(Store<T>* values)
      : texts([values] {
          std::vector<std::string> result;
          for (const T value : *values) result.emplace_back(1, letterOf(value));
          return result;
        }),
        add([values](char letter) { values->push_back(static_cast<T>(letter)); }),
        clear([values] { values->clear(); }),
        knows(isLetterOf<T>) {}

  std::function<std::vector<std::string>()> texts;
  std::function<void(char)> add;
  std::function<void()> clear;
  bool (*knows)(char);
};
