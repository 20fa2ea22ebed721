#pragma once
// Values on a file that a Command-file statement refers to, one for each component of a variable:
// ... file shocks.har header "TARF" slice "wheat" ;

#include <optional>
#include <vector>

#include "closure/choice.h"
#include "harfile/header_array.h"

/// Where a statement finds values: "file" NAME ["header" "ABCD" ["slice" "element"]], beginning at a word.
struct FileReference {
  std::string file;
  std::string header;    ///< without one it is a text file
  std::string slice;     ///< only the values at this element of one of the array's sets
  std::size_t next = 0;  ///< first word after it
};

/// Where a shock statement finds its values.
FileReference readFileReference(const Instruction& statement, std::size_t word);

/// The Header Array file of the statement before, which the next one may name again.
using OpenFile = std::optional<har::Reader>;

/// The values of a shock statement, in the order of components. When there aren't as many as expected, only
/// their sizes.
har::Reals valuesOnFile(const FileReference& reference, std::size_t expected, OpenFile& file);

/// x = zero|nonzero|positive|negative value on file ...: the components whose values are so.
Choice choiceByValues(const Instruction& statement, std::size_t word);
