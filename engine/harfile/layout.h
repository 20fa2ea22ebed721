#pragma once
// What readers and writers of Header Array files share: the codes of the types and the limits of the records.

#include <array>
#include <cstdint>
#include <string_view>

#include "harfile/header_array.h"
#include "support/constants.h"

namespace har {

struct TypeCode {
  Type type;
  std::string_view code;
  int dimensions;
  int itemSize;
};
inline constexpr std::array<TypeCode, 5> typeCodes{{{Type::Texts, "1C", 2, 1},
                                                    {Type::Integers, "2I", 2, 4},
                                                    {Type::Matrix, "2R", 2, 4},
                                                    {Type::LabelledReals, "RE", 7, 4},
                                                    {Type::PlainReals, "RL", 7, 4}}};

/// Every record but the first of an array begins so; the first begins with the name of the header.
inline constexpr std::string_view blanks = "    ";

inline constexpr int matrixLimit = constants::realsPerRecord - 9;  ///< values of a matrix in one record
inline constexpr int blockLimit = constants::realsPerRecord - 4;  ///< the same of a larger array or bare list
inline constexpr int sparseLimit = constants::realsPerRecord / 2 - 4;  ///< positions with their values
inline constexpr int textLimit = constants::charactersPerRecord - 4;   ///< characters

inline constexpr int longestName = 40;        ///< of a header, a set, an element or a coefficient
inline constexpr int longestLongName = 1024;  ///< and in version 1, 70

}  // namespace har
