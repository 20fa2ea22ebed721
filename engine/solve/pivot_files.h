#pragma once
// Pivots on files: on the pivot work file for servants of this run, on the LU file for later runs.

#include "harfile/header_array.h"
#include "harfile/record_file.h"
#include "solve/solve.h"

/// Writes the pivots of the first pass and the latest ones to a pivot work file, from its start.
void writePivots(const SolverMemory& memory, RecordFile& file);

/// Reads them for left-hand sides of the given size.
SolverMemory readPivots(RecordFile& file, int size);

/// Adds the left-hand side just solved, its pivots and the threshold to a new LU file.
void uxwlu(har::Writer& file, const SolverMemory& memory, const SolveSettings& solving);

/// Takes the pivots for the first pass from an old LU file. Whether the equations are scaled follows the
/// file.
SolverMemory uxrlu(har::Reader& file, const LeftSide& left, SolveSettings& solving);

/// The threshold that the pivots of an old LU file had to reach.
float uxusp(har::Reader& file);
