#pragma once
// Statements of the Command file that choose components for a purpose: "cumulatively-retained endogenous",
// "XAC-retained" and "subtotal".

#include <string>
#include <string_view>

#include "registry/selection.h"
#include "setup/command_file.h"

/// From what a statement may choose.
struct Candidates {
  Selection components;
  std::string_view what;  ///< "endogenous"; empty when every component may be chosen
};

/// The components that all statements of this purpose choose together; without a statement the given ones.
Selection cmchss(Phrase purpose, const Candidates& candidates, const Selection& otherwise);

/// Adds the components that one item of a typed list names. It begins at the word, which moves on to the next
/// item. What had been chosen before is told.
void chooseItem(const Instruction& list, std::size_t& word, std::string_view purpose,
                const Candidates& candidates, Selection& chosen);

/// The components that a subtotal statement names, and the description behind its "=".
struct DescribedChoice {
  Selection components;
  std::string description;
};
DescribedChoice cmchss(const Instruction& subtotal, const Candidates& candidates);
