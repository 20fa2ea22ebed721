#pragma once
// What users are told of the arrays that are read and written.

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "harfile/header_array.h"

namespace har {

/// Sizes without the ones at the end: 3x1x4.
std::string sizeText(const Extents& sizes, std::string_view between);
/// Arrays have the same shape when these are the same: sizes of 1 don't count, wherever they stand.
std::vector<int> sizesThatCount(std::span<const int> sizes);
/// Such sizes: 3x4, and 1 for a single number.
std::string sizeText(const std::vector<int>& sizes);

/// Tells of an array "read" or "written", unless the user doesn't want to know or it describes the file
/// itself.
void echo(const Header& header, std::string_view done);

/// Shows who created a file and when, as its first headers tell.
void rcrepw(Reader& file);

}  // namespace har
