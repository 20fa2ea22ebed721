#pragma once
// What the program's files tell of themselves: who made them and when, and by which simulation.

#include <filesystem>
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

enum class FileKind { UpdatedData, Equations, Results, CoefficientValues, OtherValues };

/// In which layout the run writes its Solution, Equations, Environment and LU files. Fails when that has no
/// names for the elements of so many sets.
har::Layout resultLayout();

/// Who created the file and when, as its first headers or lines.
void wrcref(har::Writer& out);
void wrcref(const TextOutput& out);
/// Whether something lies there that doesn't begin so: no run has made it.
bool isUsersOwn(const std::filesystem::path& name);

/// The layout of a file, which readers look for among the first six headers, and what else they should know
/// of its records.
void ovflwt(har::Writer& out);
void writeLayout(har::Writer& out);
/// The program and its version; for example for a file that is called a Solution file.
void writeProgram(har::Writer& out, std::string_view file);
/// The model's description and the Command file, by their names and on request line by line.
void writeSources(har::Writer& out, bool withLines);

/// What beginFile writes to a Header Array file.
inline constexpr std::string_view creationHeaders[] = {"XXCR", "XXCD", "XXCP", "XXHS"};
/// Both, as files of results begin; in the bare layout they have no history.
void beginFile(har::Writer& out, FileKind kind, const SimulationMethod& simulation);
void beginFile(const TextOutput& out, FileKind kind, const SimulationMethod& simulation);
