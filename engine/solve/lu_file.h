#pragma once
// What an LU file adds to a closure: the pivots of the first pass of a run, for the first pass of later ones.

#include "harfile/header_array.h"
#include "solve/solve.h"

/// Adds the left-hand side just solved, its pivots and the threshold that they had to reach.
void uxwlu(har::Writer& file, const SolverMemory& memory, const SolveSettings& solving);

/// Writes what passes have handed to later ones: the positions and pivots of the first pass, and the latest
/// if others were needed.
void writePivots(const std::filesystem::path& name, const SolverMemory& memory, bool older);

/// The threshold that the pivots of a run had to reach, which its Solution file tells too.
void writeThreshold(har::Writer& file, float threshold);

/// Takes the pivots for a first pass. The threshold, and whether equations are scaled, follow the file.
/// Refuses one whose left-hand side had another number of entries.
SolverMemory uxrlu(har::Reader& file, const LeftSide& left, SolveSettings& solving);
