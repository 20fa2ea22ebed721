#pragma once
// One coefficient, variable or set on its way to a file: Header Array file, text file or terminal, or a text
// file for another modelling system.

#include <string>

#include "dataio/text_array.h"
#include "dataio/values.h"
#include "harfile/header_array.h"

struct ArrayToWrite {
  Section section = {};
  std::string header = {}, longName = {};
  std::string label = {};  ///< for the heading on a text file
  TextStyle style = {};
  bool asNames = false;    ///< a set mapping: the names of the codomain's elements
  bool isAskedFor = true;  ///< so that the user is told how it is written
};

/// What a Header Array file tells of an array of reals.
har::Header headerOf(const ArrayToWrite& array);
/// Writes an array to a Header Array file: reals with the names of their sets and elements; whole numbers of
/// more than two arguments become reals.
void writeArray(har::Writer& out, const ArrayToWrite& array);
/// Writes it to a text file or to the terminal, under a heading.
void writeArray(const TextOutput& out, const ArrayToWrite& array);
/// Writes a SCALAR or PARAMETER statement that lists all values but zeros by the names of their elements.
void kgwrig(const TextOutput& out, const ArrayToWrite& array);

/// The elements of one set.
void kgwse(har::Writer& out, int set, std::string_view header, std::string_view longName);
void kgwse(const TextOutput& out, int set);
void kgwseg(const TextOutput& out, int set);
/// All sets of the simulation, or all of the reports after it, each under the header it is read from or a
/// number.
void kgwase(har::Writer& out, bool postSimulation);

/// The long name of a set that was given none.
std::string setLongName(int set);
