/*
 * Holds the table that turns the id in a message into a section and title, and the date of the
 * edition they belong to. KnownTopic searches the table during compilation, so looking up an id
 * costs nothing in a run. manreftt then seeks the same id in the user's copy and compares the
 * titles to decide whose section number it tells. Ids are thus the link between editions, while
 * section numbers may change from one to the next.
 */
#pragma once
// What the manual explains, in its order. Messages name a topic by its id; ovmanual.htm beside this file
// holds the text.

#include <string_view>

namespace ovmanref {

// The views own nothing. Those in the table point to literals; manreftt points the section of its
// copy at text of the local edition, which has to outlive that copy.
struct Topic {
  std::string_view id, section, title;
};

// Year, month and day as one number, shown as "01 January 2026". It is told as the date of the
// sections below, so it must change with them, and ovmrcdps gives an empty text unless it has
// eight digits and a month from 1 to 12.
inline constexpr int editionDate = 20260101;

// An id must stand here once, since the search takes the first match, and removing one that a
// message names stops the build. A section without a point is told as a chapter: "4" is Chapter 4,
// "4.1" Section 4.1. A new title no longer agrees with that of an older copy, and the user then
// gets the note on editions.
inline constexpr Topic topics[] = {
    {"ovd1.2", "1", "Running the program"},
    {"ovd1.2.8.1", "1.1", "Running from a Command file"},
    {"ovd1.5.3", "1.2", "Batch runs and Stored-input files"},
    {"ovd1.5.3.3", "1.3", "LOG files"},
    {"ovd1.5.4", "1.4", "Brief and full prompts"},
    {"ovd3.2", "2", "Command files"},
    {"ovd3.14", "2.1", "How statements are written"},
    {"ovd3.18", "2.2", "The statements and their values"},
    {"ovd3.14.2", "2.3", "Choosing variables in statements"},
    {"ovd3.14.4", "2.4", "Statements that are no longer available"},
    {"ovd3.4", "3", "Data files"},
    {"ovd3.4.4", "3.1", "Checking sets and elements when data are read"},
    {"ovd2.4.6.9", "3.2", "Names of set elements"},
    {"ovd4.6", "3.3", "Text files"},
    {"ovd3.5", "4", "Closure and shocks"},
    {"ovd3.5.2.4", "4.1", "Exogenous, endogenous and swap statements"},
    {"ovd3.5.2.6", "4.2", "A closure sorted by sets"},
    {"ovd3.5.5.3", "4.3", "Shocks to some components of a variable"},
    {"ovd3.5.5.4b", "4.4", "Uniform shocks"},
    {"ovd3.5.8", "4.5", "Shocks from a data file"},
    {"ovd3.7", "5", "Solving accurately"},
    {"ovd3.7.2.3", "5.1", "Figures of agreement"},
    {"ovd3.7.2.4", "5.2", "The Extrapolation Accuracy file"},
    {"ovd3.7.3", "5.3", "Subintervals"},
    {"ovd3.7.5", "5.4", "Newton's method"},
    {"ovd3.7.6", "5.5", "The variable of Newton's method"},
    {"ovd3.7.7.1", "5.6", "Results of single calculations (SSL and SUP)"},
    {"ovd3.12.2", "5.7", "Changes that pass through -100 per cent"},
    {"ovd3.16.5.6", "5.8", "Complementarities without an accurate run"},
    {"ovd3.6", "6", "Choosing what a run does"},
    {"ovd3.6.1", "6.1", "Leaving out equations, displays, writes and updates"},
    {"ovd3.15", "7", "Systems without a solution"},
    {"ovd3.15.1", "7.1", "Structurally singular matrices"},
    {"ovd3.15.2", "7.2", "Finding what is wrong with the closure"},
    {"ovd1.2.13.2", "7.3", "How many variables are exogenous"},
    {"ovd3.12", "8", "The linear solution"},
    {"ovd3.12.1", "8.1", "Iterative refinement"},
    {"ovd3.12.3", "8.2", "Reusing pivots"},
    {"ovd9.5.2", "8.3", "When pivots can't be reused"},
    {"ovd9.5.4", "8.4", "Triangular blocks"},
    {"ovd3.12.5", "8.5", "Coefficients that are zero"},
    {"ovd3.12.6.1", "8.6", "Equations that are not satisfied accurately"},
    {"ovd9.7.6", "8.7", "Warnings of iterative refinement"},
    {"ovd3.13.3", "8.8", "Starting sizes of the equation system"},
    {"ovd5.5.2.1", "8.9", "Compressions"},
    {"ovd5.5.2.2", "8.10", "How fast the equation system grows"},
    {"ovd9.4", "9", "Limits"},
    {"ovd9.4.1.1", "9.1", "The largest integer"},
    {"ovd9.4.1.2", "9.2", "The largest array"},
    {"ovd9.7.4", "9.3", "Arithmetic problems"},
    {"ovd2.4", "10", "The model language"},
    {"ovd2.3.1", "10.1", "Set statements"},
    {"ovd2.4.2.1", "10.2", "Names"},
    {"ovd2.4.2.4", "10.3", "Elements as arguments"},
    {"ovd2.4.14", "10.4", "The order of a subset's elements"},
    {"ovd2.7.4", "10.5", "Intertemporal sets and their elements"},
};

}  // namespace ovmanref
