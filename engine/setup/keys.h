#pragma once
// Keys of the command line that stand for statements of the Command file, such as -si=2. They win over those
// that the file has.

#include <string>
#include <vector>

struct Key;

/// A key as the user typed it, known to be one that can take effect.
struct GivenKey {
  const Key* key;
  std::string word, value;
};

/// Checks all keys. It fails at the first that is unknown or has a value that can't be, and names it.
std::vector<GivenKey> checkKeys(const std::vector<std::string>& words);

/// Puts the statement that a key stands for in the place of those that begin alike.
void carryOut(const GivenKey& given);
