#pragma once
// One item of a Command-file statement that names components: x, x 1-3 7, or x(COM,"wheat"). Closure, shocks,
// subtotals and retained results all read their items here.

#include <optional>
#include <string>
#include <vector>

#include "registry/selection.h"
#include "setup/command_file.h"

/// A variable and some or all of its components.
struct Choice {
  int variable = 0;
  bool all = true;              ///< the whole variable, named without a list
  bool byArguments = false;     ///< the components are those of arguments in brackets
  std::vector<int> sets;        ///< over which these run; one element has none
  std::vector<int> components;  ///< in the order in which they were named
  std::size_t word = 0;         ///< word of the statement where it began
  std::size_t next = 0;         ///< first word after it

  /// A component number that the variable doesn't have, and where it stands.
  struct Number {
    std::string number;
    std::size_t word, letter;
  };
  std::optional<Number> outOfRange;
};

/// Reads the item that begins at a word. What can't be read is shown in its statement, explained, and ends
/// the run.
Choice readChoice(const Instruction& statement, std::size_t word);
/// The same for those who refuse component numbers out of range themselves.
Choice readAnyChoice(const Instruction& statement, std::size_t word);

/// Tells what became of a variable of the model that the system to be solved doesn't have.
void tellFate(int variable);

/// How the components that a choice picks change a selection.
struct Change {
  int chosen = 0;   ///< components picked
  int already = 0;  ///< of these, how many had been chosen before
};

/// Adds a choice to a selection and tells the user: "(All components of 'x' chosen to be exogenous.)". among:
/// only these components may be chosen; amongWhat names them.
Change cai1v2(const Choice& choice, std::string_view what, Selection& selection,
              const Selection* among = nullptr, std::string_view amongWhat = {});

/// Component numbers as users read them, runs as "1 - 5", in lines of the terminal.
void sayComponents(const std::vector<int>& components);

/// A variable by its name in any case, also by that of its levels; 0 when there is none.
int variableNamed(std::string_view name);
