#pragma once
// What users are told of the arrays that are read and written.

#include <string>
#include <string_view>

#include "harfile/header_array.h"

namespace har {

/// Sizes without the ones at the end: 3x1x4.
std::string sizeText(const Extents& sizes, std::string_view between);

/// Tells of an array "read" or "written", unless the user doesn't want to know or it describes the file
/// itself.
void echo(const Header& header, std::string_view done);

/// Shows who created a file and when, as its first headers tell.
void rcrepw(Reader& file);

}  // namespace har
