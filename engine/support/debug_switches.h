/*
 * Joins two ways to the same flags in kgdebg::debg. A number from the user passes isDebugSwitch
 * and is set there by setDebugSwitches; a name in the code becomes a number through
 * NamedDebugSwitch while compiling, and debugs() reads the flag with that number. The table stands
 * between both ways, so number and name meet in its rows and nowhere else. The flags are the only
 * state, and debugs() sees a switch only after setDebugSwitches has run. For example, 7 from the
 * user sets flag 7, which debugs("condition") reads.
 */
#pragma once
// Debug switches: they show why a result is as it is, or have something computed in another way. The user
// sets them by number, the code asks for them by name. This table is all that the program has of them.

#include <algorithm>
#include <string_view>
#include <vector>

#include "support/settings.h"

// One row of the table. The number is what the user gives and also the index into kgdebg::debg, so
// a new one must fit there. The name is the key for the code and is compared character by
// character, blanks and capitals included. The effect is only shown: setDebugSwitches puts it
// after the number and a colon, inside brackets, so it reads best as a short phrase without a full
// stop. Both texts are views of string literals, which last as long as the program.
struct DebugSwitch {
  int number;
  std::string_view name, effect;
};

// Both searches go from the top and stop at the first match, so numbers and names must each be
// unique. With a number in two rows, the user would be told the first effect only, while both
// names would answer to the one flag. With a name in two rows, the second row's number could not
// be reached by name. The order of the rows is free otherwise; rising numbers just make gaps easy
// to see. The table must be constexpr, because NamedDebugSwitch searches it while compiling.
constexpr DebugSwitch debugSwitches[] = {
    {1, "results of each pass", "the accuracy file shows the results of each pass"},
    {2, "factor sizes", "sizes of the factors of each diagonal block"},
    {3, "reused pivots", "tells when known pivots serve again"},
    {7, "condition", "tells how well the system is conditioned, by each refinement"},
    {9, "Equations file goes", "a new Equations file goes at the end of the run"},
    {10, "each refinement", "every step of the refinement is told"},
    {11, "positive updates", "updates keep positive data positive"},
    {12, "whole matrix", "each pass builds the whole matrix"},
    {14, "all coefficients", "every pass works out all coefficients"},
    {24, "large solutions", "solutions above 1000000 are told"},
    {26, "any auxiliary files", "creation times and checksums of the auxiliary files may differ"},
    {29, "small refined results", "results that refinement changes much are told whatever their size"},
    {30, "shocks may be missed", "results that don't fit their shocks don't end the run"},
    {31, "known positions fail", "pivots that serve at the same positions are said to fail"},
    {33, "new positions fail", "pivots that serve with new positions inside blocks are said to fail"},
    {38, "known pivots fail", "known pivots are said to fail"},
    {42, "all refinement warnings", "all warnings of iterative refinement are told"},
    {43, "equal percentages", "each of Euler's steps changes a level by the same percentage"},
    {44, "arithmetic of extrapolated data",
     "results behind arithmetic problems in extrapolated data are told"},
    {46, "singular second pass", "the second pass finds the system singular"},
    {47, "reuse rules", "tells by which rules pivots serve again"},
    {49, "first columns", "the first columns of the matrix and its factors are shown"},
    {50, "all columns", "all columns of the matrix and its factors are shown"},
    {55, "faster subintervals", "automatic accuracy lets subintervals grow faster"},
    {64, "time of submatrices", "processor time of submatrices that are whole arrays"},
    {71, "little room for pivots", "the search for pivots begins with room for 10 entries"},
    {72, "scaling factors", "scaling factors are shown"},
    {73, "reach of scaling", "tells how far scaling factors reach"},
    {74, "new first step", "the first step of a refused subinterval is worked out anew"},
    {75, "refused subintervals stay", "the accuracy file keeps what it showed of refused subintervals"},
    {76, "all out of range", "every component out of its range is told"},
    {77, "refinements", "the number of refinements is told"},
    {81, "extra statements", "extra statements are counted"},
    {84, "updated values", "figures and code of every updated value are told"},
    {92, "pivot order", "new positions are always told in pivot order"},
    {93, "shifted left-hand side", "the left-hand side is shown when known pivots take in new positions"},
    {94, "shifted positions", "checks where entries stand when known pivots take in new positions"},
    {97, "zero shocks stay", "shocks of zero are kept"},
    {98, "fresh positions only", "positions of earlier passes don't join a fresh analysis"},
    {102, "ends of blocks", "where the diagonal blocks end"},
    {110, "every pivot", "block, equation and variable of every pivot"},
    {112, "every search for pivots", "each search for pivots in a block is told"},
    {113, "packing", "packing during the search for pivots is counted"},
    {116, "whole results under LINA", "the Solution file holds the whole results under LINA too"},
    {117, "time of blocks", "processor time of each diagonal block"},
    {120, "known pivots serve later subintervals",
     "the first pass of a later subinterval may use known pivots"},
    {124, "work files stay", "the SLC file is kept also when it isn't wanted, and so are the pivots"},
    {131, "approximate steps", "an approximate run shows its results after each step"},
    {132, "approximate run", "an approximate run shows its results at its end"},
    {133, "approximate subtotal",
     "after each step of an approximate run its results must be those of the first subtotal"},
    {137, "block sizes", "sizes of the factors of each diagonal block"},
    {139, "results and shocks", "each result is shown beside its shock"},
    {140, "full blocks only", "a block is eliminated one by one until it is full"},
    {141, "sets and elements", "sets, elements and subset maps are shown"},
    {147, "every new position", "every new position is told with its equation and variable"},
    {149, "whole new submatrices", "the whole submatrices of new entries join a fresh analysis"},
    {150, "missing diagonal", "pivots that the left-hand side has no entry for"},
    {153, "new positions by block", "new positions in each diagonal block are counted"},
    {154, "diagonal pivots", "pivots come from the diagonal while there are any"},
    {160, "first pivots again", "the second pass of a later calculation starts from the first pivots"},
    {161, "reached coefficients", "coefficients at the end of each calculation are kept beside the UDC file"},
    {164, "accuracy of subtotals", "the accuracy file shows subtotals too"},
    {166, "altered left-hand side", "the left-hand side is shown before and after equations are altered"},
    {167, "updated initial data stay", "updated data of initial formulas are kept when there are reports"},
    {168, "all shocks", "all shock values are listed"},
    {169, "open triangular blocks", "triangular blocks may take in new positions below their diagonal"},
    {170, "left-hand side", "every entry of the left-hand side is shown"},
    {171, "low accuracy ends runs late", "accuracy that is too low ends no run before its end"},
    {172, "shared subtotal headers", "subtotals share headers of the Solution file"},
    {173, "data of calculations stay", "the updated data of the single calculations stay"},
    {176, "chosen statements", "each pass tells which statements run"},
    {177, "compare factorisations", "the left-hand side is factorised in six ways, then the run ends"},
    {178, "growing room for pivots", "growth of the room for pivots is counted"},
    {181, "other order of states", "complementarities stand on the SLC file in another order"},
    {182, "whole approximate steps", "steps of an approximate run are never shortened"},
    {183, "steps end at changes", "a shortened step ends just where a state changes"},
    {184, "bare layout", "Solution, Equations, Environment and LU files are written in the bare layout"},
    {186, "exact states", "states of complementarities have no tolerance"},
    {187, "shortened steps stand", "a shortened step stands although no state has changed"},
    {188, "step lengths", "the lengths of shortened steps are told"},
    {189, "short steps stand", "steps up to 0.0001 are not shortened"},
    {190, "any step length", "a step may be shortened as much as it needs"},
    {191, "low accuracy ends no run", "accuracy that is too low ends no run"},
    {192, "largest shock error", "tells the largest difference between results and shocks"},
    {193, "accuracy of shocked", "the accuracy file shows shocked components too"},
    {194, "extrapolated always", "the extrapolated value always counts"},
    {195, "extrapolated if diverging", "the extrapolated value counts also where results diverge"},
    {196, "extrapolated without pattern", "the extrapolated value counts also where results show no pattern"},
    {197, "every missed shock", "every result that doesn't fit its shock is described"},
    {198, "exact shocks", "results must fit their shocks to the last figures"},
    {199, "replaced results", "each result that is replaced by its shock is told"},
    {206, "right-hand sides", "the right-hand sides are shown"},
    {207, "half-full blocks", "what is left of a block is a full matrix from half its entries on"},
    {214, "single elements", "arrays are written one element to a record"},
    {215, "records of one argument", "one argument at a time fills a record of an array"},
    {216, "records of two arguments", "two arguments at a time fill a record of an array"},
    {217, "records of three arguments", "three arguments at a time fill a record of an array"},
    {218, "records of four arguments", "four arguments at a time fill a record of an array"},
    {222, "no shocks from coefficients", "shocks from coefficients end the run as a fault of the program"},
    {223, "any shocks for Gragg", "shocks that Gragg's method can't apply well are accepted"},
};

// Tells whether a number has a row, not whether the switch is set; debugs() tells that. Numbers
// come from the user and may be anything: 7 has a row, while 4, 0 or a negative number has none
// and gives false. setDebugSwitches relies on this before it touches kgdebg::debg, so numbers
// without a row are never used as an index, and before it reads the effect of the row found.
constexpr bool isDebugSwitch(int number) {
  return std::ranges::find(debugSwitches, number, &DebugSwitch::number) != std::end(debugSwitches);
}

/// A switch by its name. One without a row doesn't compile.
struct NamedDebugSwitch {
  // Being consteval, it runs while compiling and accepts only a constant text, so a name put
  // together at run time is refused. For a name without a row, find gives the end of the table,
  // and reading ->number there is not allowed in a constant expression: a misspelt name therefore
  // stops the build instead of reading a wrong flag. Renaming or removing a row likewise shows up
  // at each use of the old name. The constructor is not explicit, so that debugs("condition") can
  // be written with the bare text.
  consteval NamedDebugSwitch(const char* name)
      : number(std::ranges::find(debugSwitches, std::string_view(name), &DebugSwitch::name)->number) {}
  // All that is left of the name at run time. A changed number in the table reaches the code with
  // the next build, but nothing warns users who still give the old one.
  int number;
};

/// Whether the user has set a switch.
inline bool debugs(NamedDebugSwitch which) {
  // The search by name is done by now, so a call costs no more than reading one flag, whatever the
  // length of the table. debugs("factor sizes"), for example, reads flag 2. No test of the index
  // is needed, since the number was taken from a row.
  return kgdebg::debg[which.number];
}

/// Sets switches and tells what each of them does.
void setDebugSwitches(const std::vector<int>& numbers);
