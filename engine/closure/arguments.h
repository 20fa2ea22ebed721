#pragma once
// Arguments in brackets, as in x(COM,"wheat"): each a set or one element in quotes.

#include <string>
#include <vector>

#include "setup/command_file.h"

struct NamedArguments {
  struct Argument {
    int set = 0;          ///< 0 for an element
    std::string element;  ///< without its quotes
  };
  std::vector<Argument> list;
  std::size_t next = 0;  ///< first word of the statement after them
};

/// Reads the arguments that begin with the "(" in a word; they may go on in the words after it. All mistakes
/// are shown before it fails.
NamedArguments cmgas(const Instruction& statement, std::size_t word, bool elementsAllowed = true);

/// An argument as the user wrote it.
std::string shownArgument(const NamedArguments::Argument& argument);
