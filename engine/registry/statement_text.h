#pragma once
// A generated statement as the model's description has it, for the report of an arithmetic error.

/// Shows the statement that aritherror describes, and both sides of the division that failed first. Then the
/// values that it has used are written to a file. withText: false leaves it at the values.
void explainStatement(bool withText);
