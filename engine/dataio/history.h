#pragma once
// What the program's files tell of themselves: who made them and when, and by which simulation.

#include <string>
#include <string_view>
#include <vector>

#include "dataio/text_array.h"
#include "harfile/header_array.h"
#include "setup/options.h"

/// How a simulation is solved: the method, and the steps of each of its calculations.
struct SimulationMethod {
  Method method = Method::Gragg;
  std::vector<int> steps = {};
};

enum class FileKind { UpdatedData, Equations, Results, CoefficientValues };

/// The lines of the history of a file.
std::vector<std::string> kgwhs(FileKind kind, const SimulationMethod& simulation);

/// Who created the file and when, as its first headers or lines.
void wrcref(har::Writer& out);
void wrcref(const TextOutput& out);

/// How the records of a file are laid out. Readers look for it among the first six headers.
void writeLayout(har::Writer& out);
/// The program and its version; for example for a file that is called a Solution file.
void writeProgram(har::Writer& out, std::string_view file);
/// The model's description and the Command file, by their names.
void writeSources(har::Writer& out);
/// The lines of the Command file.
void writeCommandFileLines(har::Writer& out);

/// Both, as files of results begin.
void beginFile(har::Writer& out, FileKind kind, const SimulationMethod& simulation);
void beginFile(const TextOutput& out, FileKind kind, const SimulationMethod& simulation);
