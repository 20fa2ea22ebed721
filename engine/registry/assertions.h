#pragma once
// What statements report about themselves: assertions that don't hold, default values used for divisions by
// zero, numbers of nonzeros.

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "registry/components.h"
#include "support/severity.h"

namespace kgbas1 {

inline Severity doasch = Severity::Fatal;  ///< of assertions that do not hold
inline int mxassfailpos = 20;              ///< positions shown for each assertion
inline int mxaswn = 5;         ///< failing assertions shown with their positions, if they are warnings
inline int numassfailpos = 0;  ///< positions where the running assertion fails; it starts with 0
inline int naswn = 0;          ///< assertions that have failed as warnings
inline std::string assertfailfilename;            ///< receives the values that failing statements use
inline std::vector<std::string> assertfailfiles;  ///< all that hold some by now, also those of servants
inline int numheadassertfailwritten = 0;          ///< headers on that file, at most 9999

/// Writes all values of one coefficient or variable to that file, under this header and long name.
inline std::function<void(Named, const std::string& header, const std::string& longName)> writevalues;

}  // namespace kgbas1

/// Writes the values that a failing statement has used and tells under which headers. The long names are
/// "Values of", the name and this end; the message calls the values by this word, or by what they are when it
/// is empty.
void writeUsedValues(const std::vector<Named>& used, std::string_view longNameEnd,
                     std::string_view kind = {});

/// One position where the running assertion fails. position() gives the quantifiers' elements; it is only
/// asked when they are shown.
void kgasf1(std::string_view assertion, int quantifiers, const std::function<std::string()>& position);
/// Closes the report of an assertion that failed somewhere; ends the run unless failures are warnings.
void kgasf2(std::string_view assertion, const std::vector<Named>& used);

/// Divisions by zero for which a formula took its default values.
void kledz(int zeroByZero, float zeroByZeroValue, int nonzeroByZero, float nonzeroByZeroValue);
