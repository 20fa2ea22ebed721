#pragma once
// Debug switches: they show why a result is as it is, or have something computed in another way. This table
// is all that the program has of them.

#include <algorithm>
#include <string_view>
#include <vector>

#include "support/settings.h"

struct DebugSwitch {
  int number;
  std::string_view effect;
};

constexpr DebugSwitch debugSwitches[] = {
    {1, "the accuracy file shows the results of each pass"},
    {2, "sizes of the factors of each diagonal block"},
    {3, "tells when known pivots serve again"},
    {7, "tells how well the system is conditioned, by each refinement"},
    {9, "a new Equations file goes at the end of the run"},
    {10, "every step of the refinement is told"},
    {11, "updates keep positive data positive"},
    {12, "each pass builds the whole matrix"},
    {14, "every pass works out all coefficients"},
    {24, "solutions above 1000000 are told"},
    {26, "creation times and checksums of the auxiliary files may differ"},
    {29, "results that refinement changes much are told whatever their size"},
    {30, "results that don't fit their shocks don't end the run"},
    {31, "pivots that serve at the same positions are said to fail"},
    {33, "pivots that serve with new positions inside blocks are said to fail"},
    {38, "known pivots are said to fail"},
    {42, "all warnings of iterative refinement are told"},
    {43, "each step changes a level by the same percentage"},
    {44, "results behind arithmetic problems in extrapolated data are told"},
    {46, "the second pass finds the system singular"},
    {47, "tells by which rules pivots serve again"},
    {49, "the first columns of the matrix and its factors are shown"},
    {50, "all columns of the matrix and its factors are shown"},
    {55, "automatic accuracy lets subintervals grow faster"},
    {64, "processor time of submatrices that are whole arrays"},
    {71, "the search for pivots begins with room for 10 entries"},
    {72, "scaling factors are shown"},
    {73, "tells how far scaling factors reach"},
    {74, "the first step of a refused subinterval is worked out anew"},
    {75, "the accuracy file keeps what it showed of refused subintervals"},
    {76, "every component out of its range is told"},
    {77, "refinement goes by what is left relative to the terms of each equation"},
    {81, "extra statements are counted"},
    {84, "figures and code of every updated value are told"},
    {92, "new positions are always told in pivot order"},
    {93, "the left-hand side is shown when known pivots take in new positions"},
    {94, "checks where entries stand when known pivots take in new positions"},
    {97, "shocks of zero are kept"},
    {98, "positions of earlier passes don't join a fresh analysis"},
    {102, "where the diagonal blocks end"},
    {110, "block, equation and variable of every pivot"},
    {112, "each search for pivots in a block is told"},
    {113, "packing during the search for pivots is counted"},
    {116, "the Solution file holds the whole results under LINA too"},
    {117, "processor time of each diagonal block"},
    {120, "the first pass of a later subinterval may use known pivots"},
    {124, "the SLC file is kept also when it isn't wanted"},
    {131, "an approximate run shows its results after each step"},
    {132, "an approximate run shows its results at its end"},
    {133, "after each step of an approximate run its results must be those of the first subtotal"},
    {137, "sizes of the factors of each diagonal block"},
    {139, "each result is shown beside its shock"},
    {140, "a block is eliminated one by one until it is full"},
    {141, "sets, elements and subset maps are shown"},
    {147, "every new position is told with its equation and variable"},
    {149, "the whole submatrices of new entries join a fresh analysis"},
    {150, "pivots that the left-hand side has no entry for"},
    {153, "new positions in each diagonal block are counted"},
    {154, "pivots come from the diagonal while there are any"},
    {160, "the second pass of a later calculation starts from the first pivots"},
    {161, "coefficients at the end of each calculation are kept beside the UDC file"},
    {164, "the accuracy file shows subtotals too"},
    {166, "the left-hand side is shown before and after equations are altered"},
    {167, "updated data of initial formulas are kept when there are reports"},
    {168, "all shock values are listed"},
    {169, "triangular blocks may take in new positions below their diagonal"},
    {170, "every entry of the left-hand side is shown"},
    {171, "accuracy that is too low ends no run before its end"},
    {172, "subtotals share headers of the Solution file"},
    {173, "the updated data of the single calculations stay"},
    {176, "each pass tells which statements run"},
    {177, "the left-hand side is factorised in six ways, then the run ends"},
    {178, "growth of the room for pivots is counted"},
    {181, "complementarities stand on the SLC file in another order"},
    {182, "steps of an approximate run are never shortened"},
    {183, "a shortened step ends just where a state changes"},
    {184, "Solution, Equations, Environment and LU files are written in the bare layout"},
    {186, "states of complementarities have no tolerance"},
    {187, "a shortened step stands although no state has changed"},
    {188, "the lengths of shortened steps are told"},
    {189, "steps up to 0.0001 are not shortened"},
    {190, "a step may be shortened as much as it needs"},
    {191, "accuracy that is too low ends no run"},
    {192, "tells the largest difference between results and shocks"},
    {193, "the accuracy file shows shocked components too"},
    {194, "the extrapolated value always counts"},
    {195, "the extrapolated value counts also where results diverge"},
    {196, "the extrapolated value counts also where results show no pattern"},
    {197, "every result that doesn't fit its shock is described"},
    {198, "results must fit their shocks to the last figures"},
    {199, "each result that is replaced by its shock is told"},
    {206, "the right-hand sides are shown"},
    {207, "what is left of a block is a full matrix from half its entries on"},
    {214, "arrays are written one element to a record"},
    {215, "one argument at a time fills a record of an array"},
    {216, "two arguments at a time fill a record of an array"},
    {217, "three arguments at a time fill a record of an array"},
    {218, "four arguments at a time fill a record of an array"},
    {222, "shocks from coefficients end the run as a fault of the program"},
    {223, "shocks that Gragg's method can't apply well are accepted"},
};

constexpr bool isDebugSwitch(int number) {
  return std::ranges::find(debugSwitches, number, &DebugSwitch::number) != std::end(debugSwitches);
}

/// Whether the user has set a switch. One without a row doesn't compile.
template <int number>
bool debugs() {
  static_assert(isDebugSwitch(number));
  return kgdebg::debg[number];
}

/// Sets switches and tells what each of them does.
void setDebugSwitches(const std::vector<int>& numbers);
