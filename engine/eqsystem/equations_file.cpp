// Writing and reading the Equations file: the description of the model, then the matrix column by column.

#include "eqsystem/equations_file.h"

#include <algorithm>
#include <cmath>

#include "dataio/history.h"
#include "dataio/model_identity.h"
#include "registry/letter_column.h"
#include "registry/model_description.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// The entries column by column, each column's in the order in which they came.
struct Columns {
  // A row, value and start position are 32-bit numbers counted from 1, as the file holds them;
  // only the indexing into the vectors here subtracts 1.
  std::vector<float> values;
  std::vector<int> rows;
  std::vector<int> starts;  ///< of the columns, counted from 1

  // A counting sort. Counts per column are summed into start positions, then each entry goes to
  // the next free place of its column, so entries of one column keep their order. With 3 columns
  // and entries in columns 1, 3 and 1, the counts 0, 2, 0, 1 become the starts 1, 3, 3, 4. Columns
  // must lie between 1 and totcol, as they are used as indexes without a check.
  explicit Columns(const std::vector<Entry>& entries)
      : values(entries.size()), rows(values.size()), starts(rxinc1::totcol + 1) {
    for (const Entry& entry : entries) ++starts[entry.column];
    // This slot took no count, since columns begin at 1. Setting it to 1 before the sum makes
    // starts[j] the place after the last entry of column j, which is where column j + 1 begins.
    starts[0] = 1;
    for (std::size_t j = 1; j < starts.size(); ++j) starts[j] += starts[j - 1];
    // The places move on in a copy, because starts itself has to keep the beginnings.
    std::vector<int> next = starts;
    for (const Entry& entry : entries) {
      const int place = next[entry.column - 1]++ - 1;
      values[place] = entry.value;
      rows[place] = entry.row;
    }
    // The last element is the end of the last column, not the start of one. The file doesn't hold
    // it either, so rdeq4 and compareEquations work it out from the number of entries.
    starts.pop_back();
  }
};

void writeFile(har::Writer& file, const WholeMatrix& matrix) {
  beginFile(file, FileKind::Equations, {});
  writeLayout(file);
  writeProgram(file, "Equations");
  writeLevelsLinks(file, true);
  const ModelDescription model = describeModel(DescribedVariables::System, false);
  for (const Part part : {Part::Sets, Part::Elements, Part::Arguments, Part::Equations, Part::Subsets})
    write(file, model, part);
  wmodel(file, modelIdentity);
  write(file, model, Part::Variables);

  const Columns columns(matrix.entries());
  // rdeq4 makes the same distinction when it reads NROW, so both have to change together.
  if (file.layout() == har::Layout::Bare) {
    file.bare("NROW").record(RecordWriter().integer(rxinc1::totrow));
  } else {
    file.integers("NROW", "Number of rows in the condensed system of equations", {rxinc1::totrow});
  }
  file.list("NONZ", "Nonzero entries in the condensed system of equations", columns.values);
  file.list("RPOS", "Row numbers for the nonzero entries in the condensed system of equatio", columns.rows);
  file.list("CPTR", "Column pointers into arrays of nonzeros and rows atheaders NONZ and RP", columns.starts);
  file.list("VCTP", "CVCTP(NUMCVC) p=%-change, c=change [condensed var only]", codesOf(rxinc1::cvctp), 1);
  file.close();
}

/// Refuses a file of another model, or of the same one with other sets.
void checkModel(const ModelDescription& onFile, int rows) {
  // The model is described in the same way as in writeFile, so that like is compared with like.
  // Variables must agree in number, order and name, and each must have as many components as on
  // the file.
  const ModelDescription model = describeModel(DescribedVariables::System, false);
  const bool same = std::ranges::equal(onFile.variables, model.variables, sameName) &&
                    onFile.components == model.components && rows == rxinc1::totrow;
  if (same) return;
  say("\n Is count mismatch between some features of the\n"
      "  Equations file being used and the Auxiliary files.\n"
      " (Sizes of sets come from the SLC file. Was it made with the Equations file?)");
  fail("E-Eq file not compatible with Auxiliary files");
}

}  // namespace

void kgoreq(const std::filesystem::path& name, const WholeMatrix& matrix) {
  Routine here{"KGOREQ"};
  say(" (Writing the Equations file.)\n\nIn the coefficient matrix for all the equations\n total number of "
      "rows is {},\n total number of columns is {}, and\n total number of nonzero entries is {}.",
      rxinc1::totrow, rxinc1::totcol, matrix.entries().size());
  // The answer is kept until the file has been written, so that the failure below leaves a
  // complete file behind.
  const bool hasEmptyRow = eqrcz2(matrix);
  {
    const har::Unnoticed quiet;
    har::Writer file(name, resultLayout());
    writeFile(file, matrix);
  }
  if (!hasEmptyRow) return;
  say("\n %% Because all entries in one or more rows of the Equations file\n   are zero (see the earlier "
      "message to check which rows),\n   this file cannot be used for simulations.\n  However the Equations "
      "file will be kept to assist you in\n   remedying this problem.");
  fail("E-One row is zero");
}

WholeMatrix rdeq4(const std::filesystem::path& name) {
  Routine here{"RDEQ4"};
  const har::Unnoticed quiet;
  har::Reader file(name);
  const int rows = file.layout() == har::Layout::Bare ? file.bare("NROW").record().integer()
                                                      : file.integers("NROW", 1, 1).values.front();
  // This comes before the lists are read, because their columns and rows mean something only if
  // the model's variables have the same places as when the file was written.
  checkModel(readModelDescription(file), rows);
  say(" The model has {} variables and {} equations.", rxinc1::totcol, rows);

  const std::vector<float> values = file.reals("NONZ").values;
  const int entries = static_cast<int>(values.size());
  const std::vector<int> row = file.integers("RPOS", entries, 1).values;
  std::vector<int> start = file.integers("CPTR", rxinc1::totcol, 1).values;
  // This restores the end that Columns dropped, so that the last column ends at start[j + 1] like
  // the others. A column without entries has two equal starts.
  start.push_back(entries + 1);

  WholeMatrix matrix;
  matrix.reserve(values.size());
  for (std::size_t j = 0; j + 1 < start.size(); ++j) {
    // Starts have to begin at 1, never fall and never pass entries + 1. Each column is checked
    // before its entries are visited, which keeps k between 1 and the number of entries.
    if (start.front() != 1 || start[j] > start[j + 1] || start[j + 1] > entries + 1) {
      say(" **STOP because inconsistent column pointer (COLPTR) input.\n When I = {} COLPTR(I) = {}\n but "
          "COLPTR(I+1) = {}.\n",
          j + 1, start[j], start[j + 1]);
      fail("E--TYPE: 2");
    }
    for (int k = start[j]; k < start[j + 1]; ++k) {
      const int at = k - 1;
      // Rows come from the file and are later used as indexes into the right-hand sides, so a bad
      // one has to stop the run here.
      if (row[at] < 1 || row[at] > rows) {
        say("\n **STOP because a row is out of range.\n"
            " When I = {} IRN(I) = {}\n but number of equations is {}.\n",
            k, row[at], rows);
        fail("E--TYPE: 2");
      }
      // Entries enter the matrix column by column, whatever order the equations had when they were
      // first delivered.
      matrix.add(row[at], static_cast<int>(j) + 1, values[at]);
    }
  }
  return matrix;
}

void compareEquations(const WholeMatrix& onFile, const WholeMatrix& fromValues) {
  Routine here{"RDEQ4"};
  // Another build of the program may round otherwise, and only some runs keep the zeros.
  constexpr float tolerance = 1e-4F;
  const auto nonzeros = [](const WholeMatrix& matrix) {
    std::vector<Entry> entries = matrix.entries();
    // Zeros are dropped from both sides before the columns are built, since otherwise the counts
    // of a column could differ although its equations are the same.
    std::erase_if(entries, [](const Entry& entry) { return entry.value == 0; });
    return Columns(entries);
  };
  const Columns a = nonzeros(onFile), b = nonzeros(fromValues);
  // The difference is measured against the larger of the two: 1000 and 1000.05 agree, since 0.05
  // is below 0.1, but 1000 and 1000.2 don't. There is no absolute allowance, so tiny values must
  // agree as closely in proportion.
  const auto isNear = [](float x, float y) {
    return std::abs(x - y) <= tolerance * std::max(std::abs(x), std::abs(y));
  };
  const auto endOf = [](const Columns& columns, std::size_t j) {
    return j + 1 < columns.starts.size() ? columns.starts[j + 1] : static_cast<int>(columns.rows.size()) + 1;
  };
  bool same = true;
  // The loop follows the equations built from the values. Columns that have entries only on the
  // file are passed over and don't count as a difference.
  for (std::size_t j = 0; j < b.starts.size() && same; ++j) {
    const int count = endOf(b, j) - b.starts[j];
    if (count == 0) continue;  // the run doesn't need this variable
    const auto x = a.starts[j] - 1, y = b.starts[j] - 1;
    // The counts are compared first, so that the ranges taken from a can't run past its column.
    // Rows must match exactly and in the same order, values only nearly.
    same = count == endOf(a, j) - a.starts[j] &&
           std::equal(a.rows.begin() + x, a.rows.begin() + x + count, b.rows.begin() + y) &&
           std::equal(a.values.begin() + x, a.values.begin() + x + count, b.values.begin() + y, isNear);
  }
  if (same) return;
  say("\n %% The SLC file that this run starts from wasn't made with its Equations file:\n"
      "   the values there give other equations.");
  fail("E-SLC file doesn't belong to Equations file");
}
