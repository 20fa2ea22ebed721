#pragma once
// What the translator has to know of a piece of arithmetic before it writes code for it.

#include <string>
#include <vector>

#include "parser/model_tree.h"

namespace translation {

/// What stands in brackets, without them.
const language::Expression& withoutBrackets(const language::Expression& expression);

/// Whether an operation can fail and has to be watched: powers, square roots, logarithms, and divisions by
/// anything but a number or ID01.
bool isWatched(const language::Expression& operation);
/// How many such operations there are.
int watchedOperations(const language::Expression& expression);

/// Whether an argument on the left side takes each element of its set, whatever the others stand at.
bool runsOverAll(const language::Statement& statement, const language::Argument& argument);
/// Whether a statement gives values to all of its array.
bool givesAll(const language::Statement& statement);

/// Whether each term of an expression has one factor that is 0 as long as no variable changes.
bool isChange(const language::Expression& expression);
/// Whether a term of a change is a percentage as it stands, and not that part of something.
bool addsPercentages(const language::Model& model, const language::Expression& change);

/// Whether a formula uses later periods of its own coefficient than it gives.
bool usesLaterPeriods(const language::Statement& formula);
/// Whether a formula uses earlier periods of its own coefficient, by this index, at other elements than it
/// gives.
bool usesWholePeriods(const language::Statement& formula, int index);
bool usesIndex(const language::Expression& expression, int index);

/// What keeps an expression from giving a whole number, as a message names it; empty when nothing does.
std::string realPart(const language::Model& model, const language::Expression& expression);

/// Whether the sums inside the loop of an index are faster when neighbouring elements add up theirs together:
/// the index runs fastest in every array, and the sums over others fetch each term from another place.
bool gainsFromStrips(const language::Expression& expression, int index);

/// Whether what can fail does so for all elements of an index if it does for one: no divisor uses the index,
/// and no condition decides what is worked out. Only where no division by zero has a default value; else
/// numerators would count too.
bool failsForAll(const language::Expression& expression, int index);

}  // namespace translation
