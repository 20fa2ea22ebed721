#pragma once
// Values on a file, one for each component of a variable, that a Command-file statement refers to:
// ... file shocks.har header "TARF" ;

#include <vector>

#include "closure/choice.h"

/// Where a statement finds values: "file" NAME ["header" "ABCD"], beginning at a word.
struct FileReference {
  std::string file, header;  ///< without a header it is a text file
  std::size_t next = 0;      ///< first word after it
};
FileReference readFileReference(const Statement& statement, std::size_t word);

/// All values there, in the order of components.
std::vector<float> valuesOnFile(const FileReference& reference);

/// x = zero|nonzero|positive|negative value on file ...: the components whose values are so.
Choice choiceByValues(const Statement& statement, std::size_t word);
