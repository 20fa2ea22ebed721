#pragma once
// Choosing components of variables by answers: for the closure, the shocks, and the results that are kept.

#include <string>
#include <string_view>

#include "closure/retained.h"

/// Asks which of the candidates are to be chosen for a purpose such as "shocked"; at least one must. Each
/// letter is a way to choose: a all, m macros, 1 one variable, f a few, s some components of some, L typed
/// commands, w shows the candidates. With a single letter there is no menu.
Selection chss(const Candidates& candidates, std::string_view purpose, std::string_view letters = "am1fsLw");

/// What the user lists behind a command: x y(COM,"wheat") (COM,IND). some: he is asked which components of
/// each variable. Items that can't be read are explained and passed over. Adds to what is chosen already.
void chasl(std::string_view list, bool some, const Candidates& candidates, std::string_view purpose,
           Selection& chosen);

/// A choice as the items of a statement: x y 1-3 7
std::string asItems(const Selection& selection);
