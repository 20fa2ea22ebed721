#pragma once
// Module kgbas1: where the program comes from, and the expressions that define sets.

#include <string>
#include <vector>

#include "support/store.h"

namespace kgbas1 {

inline std::string kmdfilename;            ///< the model's description that the program was generated from
inline Store<std::string> kmdfiles;        ///< all its files, without folders
inline std::vector<std::string> kmdlines;  ///< all lines of that description, its files one after the other
inline constexpr const char* kmdlinesLongName = "Lines of the Kelmar Input file";
inline std::string kelmarstifilename;  ///< the translator's option file, blank when there was none

/// Element names read from files must look like those in a description ("set elements read style").
inline bool kelmarelementstyle = true;

inline Lists<int> setexparray;  ///< expression that defines each set: numbers of sets, setexpression::Term
inline Lists<std::string> setsingletonarray;  ///< names of the single elements in it

}  // namespace kgbas1
