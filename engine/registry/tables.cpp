// The columns of the auxiliary table file and where each stands in the registry. A table without rows has no
// headers.

#include "registry/tables.h"

#include <algorithm>
#include <variant>

#include "registry/kgbas1.h"
#include "registry/letter_column.h"
#include "registry/rxcomp.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"

namespace {

/// A column that belongs to the file but says the same in every row of all programs of this kind.
struct Always {
  std::string_view value;
};

/// How long each of some lists is. Their entries stand end to end in a later column.
struct LengthsOf {
  // Both functions keep the pointer, so the lists must outlive the column. They also hide the type
  // of the entries, so that one case of Target serves numbers and texts. Taking 2, 0, 3 makes
  // three lists of those lengths with blank entries, which a later column fills.
  template <class T>
  LengthsOf(Lists<T>* lists)
      : numbers([lists] { return lengthsOf(*lists); }), take([lists](const std::vector<int>& lengths) {
          lists->clear();
          for (const int length : lengths) lists->push_back(std::vector<T>(length));
        }) {}
  std::function<std::vector<int>()> numbers;
  std::function<void(const std::vector<int>& lengths)> take;
};

using Target = std::variant<Store<int>*, LetterColumn, Store<std::string>*, Store<Extents>*, int*, LengthsOf,
                            Lists<int>*, Lists<std::string>*, Always>;

struct Column {
  std::string_view header;
  int width;  ///< characters of a text; 0 for whole numbers
  Target target;
  int rows = 0;  ///< unless the lengths of lists tell
};
using Columns = std::vector<Column>;

Store<int> programCounts(20);  ///< of which only that of the updates, the eleventh, is used

// The columns point into the identity that is handed over, so it must live as long as they are
// used.
Columns identityColumns(axt::Identity& identity) {
  return {{"DTXT", 40, &identity.creation, 1},
          {"TSFN", 256, &identity.sources, 2},
          {"XXPR", 0, &identity.releases, 2},
          {"XXCP", 6, &identity.compiler, 1},
          {"90CD", 1, &identity.libraries, 1}};
}

Columns countColumns() {
  return {{"PGCN", 0, &programCounts, programCounts.size()}};
}

/// Statements, coefficients, sets, subsets, files, reads, writes and updates, in this order.
Columns modelColumns() {
  using namespace rxinc1;
  using namespace rxinc5;
  using namespace kgbas1;
  // Row counts are worked out when this function is called, not when a column is read. The stores
  // that give their own size, such as innam and udtp, must therefore have it before. A column of
  // lengths has to stand before the lists that it measures, here or in listColumns, because
  // reading it makes the room for them.
  return {{"IGTP", 2, &igtp, numig()},
          {"IGLN", 0, &iglno, numig()},
          {"IGFN", 0, &igfile, numig()},
          {"NCSR", 0, LengthsOf(&csrig), numig()},
          {"CSRI", 0, &csrig},
          {"IGPS", 1, &igpostsim, numig()},
          {"IGTN", 0, &igtbn, numig()},
          {"FMHR", 1, Always{"n"}, numfm()},
          {"INNM", 12, &innam, innam.size()},

          {"CSNM", 12, &csnam, numcs()},
          {"CNIN", 0, LengthsOf(&csstn), numcs()},
          {"CSTN", 0, &csstn},
          {"CSOW", 1, Always{"n"}, numcs()},
          {"CSSM", 1, Always{"n"}, numcs()},
          {"CSTP", 1, &cstp, numcs()},
          {"CSAS", 1, &csas, numcs()},
          {"CSNU", 1, &csnud, numcs()},
          {"CSMD", 0, &csmpdm, numcs()},
          {"CSMC", 0, &csmpcd, numcs()},
          {"CSIU", 1, &csiufm, numcs()},
          {"CSDI", 0, &csdif, numcs()},
          {"CSLB", 80, &cslb, numcs()},
          {"CSRP", 0, Always{"1"}, numcs()},
          {"TPCR", 0, Always{"0"}, 1},
          {"NUCS", 0, &nucs, 1},
          {"CSPI", 1, &cspostsim, numcs()},
          {"CSMT", 2, &csmptp, numcs()},
          {"CSRC", 1, &csrange, numcs()},
          {"CSRB", 23, &csbound, numcs()},

          {"STNM", 12, &stnm, numst()},
          {"SZUB", 0, &szub, numst()},
          {"ELAD", 0, &elad, numst()},
          {"STLB", 80, &stlb, numst()},
          {"STEH", 4, &stelhd, numst()},
          {"STEF", 0, &stelfn, numst()},
          {"ELST", 1, &stelst, numst()},
          {"STTP", 1, &sttp, numst()},
          {"STIS", 0, &stiscn, numst()},
          {"STIE", 0, &stiecn, numst()},
          {"STSI", 0, &stisin, numst()},
          {"STEI", 0, &stiein, numst()},
          {"STTM", 6, &stistm, numst()},
          {"STPS", 1, &stpostsim, numst()},
          {"NTSE", 0, LengthsOf(&setexparray), numst()},
          {"NSSG", 0, LengthsOf(&setsingletonarray), numst()},

          {"SSLS", 0, &ssltsn, numss()},
          {"SSBS", 0, &ssbgsn, numss()},
          {"SSEF", 0, &ssenfn, numss()},
          {"SSEH", 4, &ssenhd, numss()},
          {"SSPS", 1, &sspostsim, numss()},

          {"FLSM", 1, Always{"y"}, numfl()},
          {"FLTP", 3, &fltyp, numfl()},
          {"FLST", 1, &flstat, numfl()},
          {"FLFM", 1, &flfm, numfl()},
          {"FLLN", 20, &fllnam, numfl()},
          {"FLAN", 40, &flanam, numfl()},
          {"FLTO", 3, &fltoo, numfl()},
          {"FLSP", 1, &flspsp, numfl()},
          {"FLUS", 1, &fludst, numfl() + 1},

          {"RDFN", 0, &rdfln, numrd()},
          {"RDAG", 0, &rdarg, numrd()},
          {"RDIN", 1, &rdinit, numrd()},
          {"RDHD", 4, &rdhd, numrd()},
          {"RDLN", 70, &rdlnm, numrd()},

          {"WRFN", 0, &wrfln, numwr()},
          {"WRHD", 4, &wrhd, numwr()},
          {"WRVL", 1, &wrvltp, numwr()},

          {"TRF1", 0, &trfln1, numtr()},
          {"TRF2", 0, &trfln2, numtr()},
          {"TRHD", 4, &trhd, numtr()},
          {"TRIH", 1, &trifheaderexists, numtr()},

          {"UDTP", 1, &udtp, udtp.size()},
          {"UDLC", 0, &udlscn, udtp.size()},
          {"UDNC", 0, LengthsOf(&udcvi), udtp.size()}};
}

/// Columns whose length follows from those before.
Columns listColumns() {
  using namespace kgbas1;
  using namespace rxinc5;
  // The highest file number that a statement names tells how many file names there are. The
  // maximum of an empty range isn't defined, so a model without statements is asked for first.
  const int descriptionFiles = igfile.empty() ? 0 : std::ranges::max(igfile);
  int listedElements = 0;
  // Sets with another status than 'f' have no elements in STEL. With sizes 3, 5 and 2, of which
  // the second isn't 'f', there are 5 entries. ELST and SZUB must have been read by now.
  for (int s = 1; s <= stelst.size(); ++s) listedElements += stelst(s) == 'f' ? szub(s) : 0;
  return {{"KMDN", 255, &kmdfiles, descriptionFiles},
          {"SXPA", 0, &setexparray},
          {"SSGA", 12, &setsingletonarray},
          {"STEL", 12, &rxinc3::stel, listedElements},
          {"UDCV", 0, &rxinc1::udcvi}};
}

Columns systemColumns() {
  using namespace rxinc1;
  // As in modelColumns, the counts are those at the time of the call. If cvctp or bvctp is empty
  // then, its column counts as having no rows and is passed over.
  return {{"VCNM", 15, &vcnam, numvc()},
          {"VCST", 1, &vcstat, numvc()},
          {"VNIN", 0, LengthsOf(&vcstn), numvc()},
          {"VSTN", 0, &vcstn},
          {"VCPG", 1, &vcpgch, numvc()},
          {"VCLB", 80, &vclb, numvc()},
          {"NCSV", 0, LengthsOf(&csmvc), numvc()},
          {"CSMV", 0, &csmvc},
          {"VCLV", 0, &vclev, numvc()},
          {"VCLC", 16, &vclevc, numvc()},
          {"VCTP", 1, &vctp, numvc()},
          {"CVTP", 1, &cvctp, cvctp.size()},
          {"BVTP", 1, &bvctp, bvctp.size()},

          {"EQNM", 20, &eqnam, numeq()},
          {"EQLB", 80, &eqlb, numeq()},
          {"EQST", 1, &eqstat, numeq()},
          {"ENIN", 0, LengthsOf(&eqstn), numeq()},
          {"ESTN", 0, &eqstn},
          {"EQPG", 1, &eqpgch, numeq()},
          {"ENSB", 0, &eqnsubmat, numeq()},

          {"CPIN", 0, &rxcomp::cpint, rxcomp::numbers * rxcomp::numcp()},
          {"CPCH", 63, &rxcomp::cpchar, rxcomp::numcp()}};
}

/// What one kind of target looks like on the file.
template <class... Cases>
struct Either : Cases... {
  using Cases::operator()...;
};

// For lists the rows are the sum of the lengths that they have at this moment, so the answer
// changes once a column of lengths has been read. Lists of 2, 0 and 3 entries make 5 rows.
int rowsOf(const Column& column) {
  if (const auto* const lists = std::get_if<Lists<int>*>(&column.target)) return entriesOf(**lists);
  if (const auto* const lists = std::get_if<Lists<std::string>*>(&column.target)) return entriesOf(**lists);
  return column.rows;
}

void writeColumn(har::Writer& file, const Column& column) {
  const auto texts = [&](const std::vector<std::string>& values) {
    file.texts(column.header, "", values, column.width);
  };
  const auto numbers = [&](const std::vector<int>& values) { file.integers(column.header, "", values); };
  const auto rows = static_cast<std::size_t>(rowsOf(column));
  std::visit(
      Either{[&](Store<int>* values) { numbers(values->all()); }, [&](int* value) { numbers({*value}); },
             [&](Store<std::string>* values) { texts(values->all()); },
             [&](const LengthsOf& lists) { numbers(lists.numbers()); },
             [&](Lists<int>* lists) { numbers(joined(*lists)); },
             [&](Lists<std::string>* lists) { texts(joined(*lists)); },
             [&](const LetterColumn& letters) { texts(letters.texts()); },
             [&](Store<Extents>* values) {
               std::vector<int> all;
               // The first extent of all entries comes first, then the second of all, and so on.
               // With two entries, values 1 and 2 are their first extents and 3 and 4 their second
               // ones. readColumn relies on the same order.
               for (int k = 1; k <= 7; ++k) {
                 for (const Extents& extents : *values) all.push_back(extents(k));
               }
               file.integers(column.header, "", all, column.rows, 7);
             },
             [&](Always always) {
               const std::string value(always.value);
               // A width of 0 means whole numbers, so the text of such a column must be one: "1"
               // becomes as many ones as there are rows.
               if (column.width == 0) return numbers(std::vector<int>(rows, std::stoi(value)));
               texts(std::vector<std::string>(rows, value));
             }},
      column.target);
}

// For lists the expected number comes from the lengths read before, so this also finds a column of
// lengths that doesn't fit its entries.
void checkRows(const Column& column, std::size_t found) {
  if (found == static_cast<std::size_t>(rowsOf(column))) return;
  say("\n %% Header '{}' of the Auxiliary Table file has {} entries\n  but should have {}.", column.header,
      found, rowsOf(column));
  fail("E-Auxiliary files don't agree");
}

[[noreturn]] void refuseCode(const Column& column, const std::string& code) {
  say("\n %% Header '{}' of the Auxiliary Table file has the unknown letter '{}'.", column.header, code);
  fail("E-Auxiliary files don't agree");
}

/// Fills lists whose lengths are known.
template <class T>
void fill(Lists<T>& lists, const std::vector<T>& entries) {
  // Nothing here watches for the end of the entries: checkRows must have found as many as the
  // lists have room for. With lengths 2, 0 and 3, the first list takes entries 1 and 2, the second
  // none and the third the rest.
  auto next = entries.begin();
  for (std::vector<T>& list : lists) {
    for (T& entry : list) entry = *next++;
  }
}

void readColumn(har::Reader& file, const Column& column) {
  const auto texts = [&] {
    std::vector<std::string> values = file.texts(column.header);
    checkRows(column, values.size());
    return values;
  };
  const auto numbers = [&](std::size_t columns = 1) {
    std::vector<int> values = file.integers(column.header).values;
    // A table counts by rows: 14 values in 7 columns are 2 rows.
    checkRows(column, values.size() / columns);
    return values;
  };
  std::visit(Either{[&](Store<int>* values) { values->all() = numbers(); },
                    [&](int* value) { *value = numbers().front(); },
                    [&](Store<std::string>* values) { values->all() = texts(); },
                    [&](const LengthsOf& lists) { lists.take(numbers()); },
                    [&](Lists<int>* lists) { fill(*lists, numbers()); },
                    [&](Lists<std::string>* lists) { fill(*lists, texts()); },
                    [&](const LetterColumn& letters) {
                      // Letters are added one by one, so what the column held before has to go
                      // first.
                      letters.clear();
                      for (const std::string& code : texts()) {
                        if (!letters.add(code)) refuseCode(column, code);
                      }
                    },
                    [&](Store<Extents>* values) {
                      const std::vector<int> all = numbers(7);
                      // The entries must exist before the loops below go over them, once for each
                      // extent.
                      values->assign(column.rows, {});
                      auto next = all.begin();
                      for (int k = 1; k <= 7; ++k) {
                        for (Extents& extents : *values) extents(k) = *next++;
                      }
                    },
                    [](Always) {}},
             column.target);
}

void writeAll(har::Writer& file, const Columns& columns) {
  for (const Column& column : columns) {
    // A column without rows has no header on the file, so reading must come to the same count as
    // writing did, or it would look for a header that isn't there.
    if (rowsOf(column) > 0) writeColumn(file, column);
  }
}

void readAll(har::Reader& file, const Columns& columns) {
  for (const Column& column : columns) {
    // The rows are asked for just before each column, not for all at once: lists get their lengths
    // from a column read earlier in this loop or in an earlier call.
    if (rowsOf(column) > 0) readColumn(file, column);
  }
}

/// The coefficient of each read, which is the first that the statement lists.
void findReadCoefficients() {
  using namespace rxinc5;
  rxinc1::rdcsn.clear();
  for (int i = 1; i <= numig(); ++i) {
    // Reads are numbered in the order of their statements. Each must list at least one
    // coefficient, and the lists must have been filled from CSRI.
    if (igtp(i) == StatementKind::Read) rxinc1::rdcsn.push_back(csrig(i).front());
  }
}

/// What the run works out, as it is before the first pass.
void clearRunState() {
  using namespace rxinc5;
  // A size of -1 differs from that of an empty set, which is 0.
  ssz.assign(numst(), -1);
  stist.assign(numst(), 0);
  // Starts and maps are cleared together. A start that stayed would keep reserveSubsetMap from
  // making room, and would point into maps that are gone.
  ssmpst.assign(numss(), 0);
  rxinc6::ssmp.clear();
  doig.assign(numig(), false);
  rxinc1::cscalc.assign(rxinc1::numcs(), false);
  rxinc1::rdtxor.assign(rxinc1::numrd(), ' ');
  afn.assign(numfl(), {});
  // This wipes out the 'f' by which listColumns counts the listed elements, so it must come after
  // those have been read.
  for (char& status : stelst) status = status == 'u' ? 'u' : 'k';
}

}  // namespace

// Empties the stores, lists and single numbers that the columns point to. A column of lengths
// needs nothing done, since its lists have a column of their own. The identity isn't touched.
void axt::clear() {
  for (const Columns& columns : {modelColumns(), listColumns(), systemColumns()}) {
    for (const Column& column : columns) {
      std::visit(
          Either{[](auto* values) { *values = {}; }, [](const LetterColumn& letters) { letters.clear(); },
                 [](const LengthsOf&) {}, [](Always) {}},
          column.target);
    }
  }
}

void axt::write(const std::filesystem::path& path, Identity identity) {
  // kgrxt1 needs this count to give udtp its size before the columns of the updates are read.
  programCounts(11) = rxinc1::udtp.size();
  const har::Unnoticed quietly;
  har::Writer file(path);
  for (const Columns& columns :
       {identityColumns(identity), countColumns(), modelColumns(), listColumns(), systemColumns()}) {
    writeAll(file, columns);
  }
  // Written apart from the columns because it has a long name. None of the column functions lists
  // it, so kgrxt1 and kgrxt2 don't read it.
  file.texts("KMDF", kgbas1::kmdlinesLongName, kgbas1::kmdlines);
  file.close();
}

axt::Identity axt::readIdentity(har::Reader& file) {
  Identity identity;
  readAll(file, identityColumns(identity));
  return identity;
}

void kgrxt1(har::Reader& file) {
  Routine here{"KGRXT1"};
  readAll(file, countColumns());
  // modelColumns takes the number of updates from the size of udtp, so this must come before it is
  // called.
  rxinc1::udtp.resize(programCounts(11));
  readAll(file, modelColumns());
  // Built only now, because its row counts come from igfile, stelst and szub, which the line
  // before has read.
  readAll(file, listColumns());
  findReadCoefficients();
  clearRunState();
}

// Call it after kgrxt1 where both are needed on a fresh registry: the row counts are taken from
// the registry as it stands, and nothing here sets them.
void kgrxt2(har::Reader& file) {
  Routine here{"KGRXT2"};
  readAll(file, systemColumns());
}
