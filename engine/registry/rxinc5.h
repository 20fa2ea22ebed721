#pragma once
// Module rxinc5: sets, subsets, logical files and the ordered list of statements of the model, as the run
// knows them. rxinc3 holds the element names of all sets, rxinc6 the maps of all subsets.

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "registry/letters.h"
#include "support/store.h"

/// The real files behind a logical one; empty for those that the run doesn't have.
struct DataFileNames {
  std::string original = {}, updated = {};
  std::array<std::string, 3> calculations = {};  ///< the data after each calculation of a multi-step solution

  /// Updated data after one of these calculations; after 0: at the end.
  const std::string& after(int calculation) const {
    return calculation == 0 ? updated : calculations.at(calculation - 1);
  }
};

namespace rxinc5 {

// What each list holds stands in one column.
// clang-format off

// Sets, in model order.
inline Store<std::string> stnm;       ///< name
inline int numst() { return stnm.size(); }
inline Store<std::string> stlb;       ///< label
inline Store<int> ssz;                ///< size; -1 until it is known
inline Store<int> szub;               ///< largest size allowed
inline Store<int> elad;               ///< where its names begin in rxinc3::stel; a SET statement may move it
inline Store<char> stelst;            ///< 'k' when the element names are known, 'u' when the set has none
inline Store<SetType> sttp;
inline Store<bool> stpostsim;         ///< whether it belongs to the reports after the simulation
inline Store<std::string> stelhd;     ///< header its names are read from
inline Store<int> stelfn;             ///< logical file they are read from
inline Store<std::string> stistm;     ///< stem of intertemporal element names
inline Store<int> stiscn, stiecn;     ///< coefficients that give its first and last period; 0 when literal
inline Store<int> stisin, stiein;     ///< the literal first and last period
inline Store<int> stist;              ///< number of the first period, once known; 0 where periods have none

// Subset relations: every element of the small set is one of the big set.
inline Store<int> ssltsn, ssbgsn;     ///< small and big set
inline int numss() { return ssltsn.size(); }
inline Store<int> ssmpst;             ///< where its map begins in rxinc6::ssmp; 0 until it is made
inline Store<std::string> ssenhd;     ///< header its elements are read from
inline Store<int> ssenfn;             ///< logical file they are read from
inline Store<bool> sspostsim;

// Logical files of the model.
inline Store<std::string> fllnam;     ///< logical name
inline int numfl() { return fllnam.size(); }
inline Store<FileOrigin> fltyp;
inline Store<NamedBy> flstat;
inline Store<std::string> flanam;     ///< the name given in the model
inline Store<FileForm> flfm;
inline Store<TextOrder> fltoo;
inline Store<char> flspsp;            ///< separator of values on a text file
inline Store<bool> fludst;            ///< whether it gets an updated version; one more for typed data
inline Store<DataFileNames> afn;      ///< actual names by logical file

// Statements of the model in order, by item number.
inline Store<StatementKind> igtp;
inline int numig() { return igtp.size(); }
inline Store<bool> doig;              ///< whether this pass runs it
inline Store<bool> igpostsim;         ///< whether it runs after a simulation
inline bool hasReports() { return std::ranges::count(igpostsim, true) > 0; }
inline Store<int> iglno;              ///< line in the model's description
inline Store<int> igfile;             ///< file of the description, as kgbas1::kmdfiles lists them; 0 for none
inline Store<int> igtbn;              ///< number among the statements of its kind
inline Lists<int> csrig;              ///< coefficients that it makes or uses
inline constexpr int chooses = -1;    ///< stands first for a formula that chooses the elements of a set,
inline constexpr int asserts = -100;  ///< or for an assertion
/// Formulas, assertions and set conditions.
inline int numfm() { return static_cast<int>(std::ranges::count(igtp, StatementKind::Formula)); }
inline int numds() { return static_cast<int>(std::ranges::count(igtp, StatementKind::Display)); }
inline bool isAssertion(int i) { return igtp(i) == StatementKind::Formula && csrig(i).front() == asserts; }
inline int numas() {
  int assertions = 0;
  for (int i = 1; i <= numig(); ++i) assertions += isAssertion(i);
  return assertions;
}
inline Store<std::string> innam;      ///< names of the indices in all statements

// Write and transfer statements.
inline Store<int> wrfln;              ///< logical file written
inline int numwr() { return wrfln.size(); }
inline Store<std::string> wrhd;       ///< header, or a mark for all sets
inline constexpr std::string_view allSets = "xXaS";
inline Store<Written> wrvltp;
inline Store<int> trfln1, trfln2;     ///< logical files
inline int numtr() { return trfln1.size(); }
inline Store<std::string> trhd;       ///< header, or one of the next two
inline constexpr std::string_view allUnread = " % r", allUnwritten = " % w";
inline Store<bool> trifheaderexists;

/// Whether the names of a set's elements are known.
inline bool hasNames(int s) { return stelst(s) == 'k'; }
/// Element name i of set s, or its number for a set without names.
std::string elementName(int s, int i);
/// Position of a name in set s, ignoring case; 0 when it isn't there.
int elementPosition(int s, std::string_view name);
/// The set of this name, 0 when there is none.
int setNumber(std::string_view name);

}  // namespace rxinc5

namespace rxinc3 {
inline Store<std::string> stel;       ///< element names of all sets that have names, end to end in set order
}

namespace rxinc6 {
inline Store<int> ssmp;               ///< per subset and element of the small set: its place in the big set
}
