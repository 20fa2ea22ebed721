#pragma once
// Numbers and texts that several rooms must agree on.

#include <string_view>

namespace constants {

inline constexpr std::string_view release = "<Orvane  Release 11.0-001   November 2011>";

inline constexpr int releaseNumber = 110001;

// Most values in one record of a Header Array file.
inline constexpr int realsPerRecord = 8000;
inline constexpr int charactersPerRecord = 30000;

// Printed pages.
inline constexpr int pageWidth = 132;
inline constexpr int pageLength = 58;

inline constexpr int lineWidth = 80;  ///< of the terminal, the LOG file and text files unless told otherwise
inline constexpr int longestInput = 512;       ///< line read from the terminal or a Stored-input file
inline constexpr int mostAccuracyFigures = 6;  ///< that a Command file may ask for

}  // namespace constants
