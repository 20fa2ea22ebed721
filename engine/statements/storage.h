#pragma once
// The values of the model by number. The arrays themselves live in the generated half of the program.

#include "statements/model.h"

/// The model of this program; set once at the start of the run.
const Model& model();
void setModel(const Model& m);

/// Gives coefficient c its array, sized from the sets as they are now.
void ssal1c(int c);
/// The values of a coefficient, of a variable, and of an updated coefficient (its change, then its new value). An
/// array that should be there and isn't is a fault of the program and named; variables without an array give an empty
/// view.
View ssctp(int c);
View ssvtp(int v);
View ssutp(int c);
/// Allocates all variable arrays, and those of the updated values; filled with zeros.
void ssalvc();
void ssaluc();
