#pragma once
// Module rxinc1: what the run knows of the model's coefficients, variables, equations, reads and updates.
// Every list counts from one; the lists of one group are indexed by the number of the thing they describe.
// The first list of a group tells how many there are.

#include <algorithm>
#include <string>

#include "registry/letters.h"
#include "support/store.h"

namespace rxinc1 {

// What each list holds stands in one column.
// clang-format off

// Coefficients: the model's own, and those that condensation introduced.
inline Store<std::string> csnam;      ///< name
inline int numcs() { return csnam.size(); }
inline Store<std::string> cslb;       ///< label
inline Lists<int> csstn;              ///< sets of its arguments, of which there are 0 to 7
inline Store<DataType> cstp;
inline Store<bool> csiufm;            ///< whether an update changes it
inline Store<bool> cscalc;            ///< whether its values are worked out in this run
inline Store<Assigned> csas;
inline Store<bool> csnud;             ///< whether it is needed after the solution of a pass
inline Store<bool> csrange;           ///< whether the model declares a range for it
inline Store<std::string> csbound;    ///< the range: GE, GT, LE or LT and a number
inline Store<bool> cspostsim;         ///< whether it belongs to the reports after the simulation
inline Store<int> csdif;              ///< variable whose levels value it holds; 0 parameter, -1 neither
inline Store<int> csmpdm, csmpcd;     ///< set mapping: its domain and its codomain; 0 for others
inline Store<std::string> csmptp;     ///< kind of a set mapping; second letter 'p' when always needed
inline int nucs = 0;                  ///< last of the model's own; UDC and AVC files hold none behind it

// Variables.
inline Store<std::string> vcnam;      ///< name
inline int numvc() { return vcnam.size(); }
inline Store<std::string> vclb;       ///< label
inline Lists<int> vcstn;              ///< sets of its arguments
inline Store<Status> vcstat;
inline Store<bool> vcpgch;            ///< whether it has a size in this program
inline Store<Measure> vctp;
inline Store<int> vclev;              ///< coefficient with its levels values; 0 none, -1 constant in vclevc
inline Store<std::string> vclevc;     ///< the constant levels value as text
inline Lists<int> csmvc;              ///< coefficients of its submatrices
inline Store<int> ncp;                ///< components, once the sets are known
inline Store<int> colbf;              ///< component c of v is column colbf(v) + c of the whole system
inline Store<bool> smnd;              ///< whether its submatrices are needed on this pass
inline Store<Measure> cvctp;          ///< the same as vctp for the variables in the system, in order
inline Store<Measure> bvctp;          ///< and for those in the system or backsolved
inline int totcol = 0;                ///< columns of the whole system: components of all variables in it

// Equations.
inline Store<std::string> eqnam;      ///< name
inline int numeq() { return eqnam.size(); }
inline Store<std::string> eqlb;       ///< label
inline Lists<int> eqstn;              ///< sets of its arguments
inline Store<EquationStatus> eqstat;
/// Equations in the system: those that aren't substituted out.
inline int numceq() { return static_cast<int>(std::ranges::count(eqstat, EquationStatus::System)); }
/// Whether there are any: then the program can simulate.
inline bool pgdsim() { return numceq() > 0; }
inline Store<bool> eqpgch;            ///< whether it has a size in this program
inline Store<int> eqnsubmat;          ///< submatrices: variables that occur in it
inline Store<int> neq;                ///< rows, once the sets are known
inline Store<int> rowbf;              ///< component c of equation e is row rowbf(e) + c
inline int totrow = 0;                ///< rows of the system

// Read statements.
inline Store<int> rdfln;              ///< logical file read from
inline int numrd() { return rdfln.size(); }
inline Store<int> rdcsn;              ///< coefficient filled
inline Store<Extents> rdarg;          ///< argument sets; minus the position for a fixed element, 0 beyond
inline Store<std::string> rdhd;       ///< header read
inline Store<std::string> rdlnm;      ///< long name found with the data
inline Store<char> rdtxor;            ///< order of the data on a text file
inline Store<bool> rdinit;            ///< whether it runs in the first pass

// Update statements.
inline Store<UpdateKind> udtp;
inline Store<int> udlscn;             ///< coefficient that it updates
inline Lists<int> udcvi;              ///< coefficients (positive) and variables (negative) of its formula

// Values that divisions by zero take in this pass, where the model allows it.
inline float zdzval = 0;              ///< 0 / 0
inline float ndzval = 0;              ///< anything else / 0

}  // namespace rxinc1
