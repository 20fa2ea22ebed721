#pragma once
// The records of an array as they are written: header records, names of sets and elements, values.

#include <string>
#include <vector>

#include "harfile/header_array.h"
#include "harfile/record_file.h"

namespace har {

/// Everything that precedes the values. The version follows from the names and the settings. A failure tells
/// the name that the file is going to have.
void writeHeader(RecordFile& file, const Header& header, const std::filesystem::path& name);

/// Texts of one width. As many go in one record as texts of the holding width would.
void writeTexts(RecordFile& file, const std::vector<std::string>& values, int width, int holdingWidth);
void writeMatrix(RecordFile& file, const std::vector<int>& values, int rows, int columns);
void writeMatrix(RecordFile& file, const std::vector<float>& values, int rows, int columns);
void writeFull(RecordFile& file, const Extents& sizes, const std::vector<float>& values);
void writeSparse(RecordFile& file, const std::vector<float>& values);

/// Lists of the bare layout.
void writeList(RecordFile& file, const std::vector<int>& values);
void writeList(RecordFile& file, const std::vector<float>& values);

}  // namespace har
