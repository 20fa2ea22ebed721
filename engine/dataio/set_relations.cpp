// SUBSET statements and set mappings: both say where the elements of one set lie in another.

#include <map>

#include "dataio/data_files.h"
#include "dataio/data_statements.h"
#include "dataio/sets.h"
#include "dataio/text_array.h"
#include "registry/elements.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/set_expression.h"
#include "registry/statement_file.h"
#include "registry/subsets.h"
#include "statements/storage.h"
#include "support/answers.h"
#include "support/failure.h"
#include "support/log.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// Finds every element of the small set in the big one.
void kgssel(int subset, int small, int big) {
  Routine here{"KGSSEL"};
  const NameIndex inBig(elementNames(big));
  // The map has one entry for each element of the small set, in that set's order. If the small set
  // is b, d and the big one a, b, c, d, the entries are 2 and 4.
  int entry = reserveSubsetMap(subset, small);
  for (const std::string& element : elementNames(small)) {
    const int position = inBig.position(element);
    if (position == 0) {
      const std::string &smallName = rxinc5::stnm(small), &bigName = rxinc5::stnm(big);
      say("\n Must stop because set '{}' is not\n  a subset of the set '{}'. This is because\n"
          "   element '{}' of set '{}' is not\n    an element of set '{}'.",
          smallName, bigName, element, smallName, bigName);
      ovmanref::manreftt("ovd2.4.2.4");
      fail("E-Subset declaration not satisfied");
    }
    rxinc6::ssmp(entry++) = position;
  }
}

/// Takes the places of the small set's elements in the big one from a data file.
void kgssen(const axs::SubsetStatement& s) {
  Routine here{"KGSSEN"};
  const har::Integers read = headerArrayFile(s.file).integers(s.header);
  const int size = rxinc5::ssz(s.small), largest = rxinc5::ssz(s.big);
  // A single row and a single column both pass as a vector; a matrix has more than one of each.
  if (read.rows != 1 && read.columns != 1) {
    say("\n  At header '{}' expected vector of {} integers but\n   found a matrix of size {} by {}.",
        s.header, size, read.rows, read.columns);
    fail("E-Matrix found when vector expected");
  }
  if (std::ssize(read.values) != size) {
    say("\n  At header '{}' expected {} integers but found {}.", s.header, size, read.values.size());
    fail("E-Size mismatch");
  }
  // One flag for each place in the big set. With the count and the range checked as well, the
  // finished map names as many different places as the small set has elements.
  std::vector<bool> seen(largest);
  int entry = reserveSubsetMap(s.subset, s.small);
  for (const int position : read.values) {
    // The range must be tested before the flag is looked at, because position - 1 is used as an
    // index into seen.
    if (position < 1 || position > largest) {
      say("\n  At header '{}' expected numbers between one and {}\n    but one is equal to {}.", s.header,
          largest, position);
      fail("E-Value out of range");
    }
    if (seen[position - 1]) {
      say("\n  At header '{}' expected numbers to be distinct,but\n   found two equal to {}.", s.header,
          position);
      fail("E-Values not distinct");
    }
    seen[position - 1] = true;
    rxinc6::ssmp(entry++) = position;
  }
}

void tellNotWithin(const axs::SubsetStatement& s, std::string_view which) {
  say("\n The {} element of '{}' is not in '{}'.", which, s.smallName, s.bigName);
}

/// Periods lie side by side in each set that holds them. With a stem their numbers tell where, else their
/// names.
void kgiss(const axs::SubsetStatement& s) {
  Routine here{"KGISS"};
  using namespace rxinc5;
  // Period numbers can be compared when both sets have a stem; if either lacks one, the elements
  // are matched by name.
  if (stistm(s.small).empty() || stistm(s.big).empty()) {
    kgssel(s.subset, s.small, s.big);
    const int size = ssz(s.small);
    // The map just made by kgssel is measured from its first entry to its last: 4 elements at
    // places 3 to 6 give 6 - 3 = 3, which is 4 - 1. Sets of fewer than two elements have no
    // neighbours to compare.
    if (size < 2 || positionInBigSet(s.subset, size) - positionInBigSet(s.subset, 1) == size - 1) return;
    say("\n The elements of '{}' don't stand side by side in '{}'.", s.smallName, s.bigName);
    fail("E-Not a subset");
  }
  // Distance between the first periods of the two sets. A small set of 3 periods from 5 in a big
  // one of 8 periods from 2 gives 3; 3 + 3 is within 8, and the map becomes 4, 5, 6.
  const int offset = stist(s.small) - stist(s.big);
  const bool beginsLater = offset >= 0, endsEarlier = offset + ssz(s.small) <= ssz(s.big);
  if (!beginsLater) tellNotWithin(s, "first");
  if (!endsEarlier) tellNotWithin(s, "last");
  // An empty set never fails here, wherever it would begin, and the loop below then writes
  // nothing.
  if (ssz(s.small) > 0 && !(beginsLater && endsEarlier)) fail("E-Not a subset");
  int entry = reserveSubsetMap(s.subset, s.small);
  for (int i = 1; i <= ssz(s.small); ++i) rxinc6::ssmp(entry++) = offset + i;
}

/// What remains of a set when one that lies in it by numbers is taken away, in the order of the whole.
void kgssc(const axs::SubsetStatement& s) {
  Routine here{"KGSSC"};
  // The last term of the set's expression is the set taken away; the size of the small set is
  // worked out from the same term in the SET statement.
  const int removed = termsOf(s.small).back();
  std::vector<bool> stays(rxinc5::ssz(s.big), true);
  for (const int position : positionsIn(removed, s.big)) stays[position - 1] = false;
  int entry = reserveSubsetMap(s.subset, s.small);
  // Going through the big set in order keeps the map ascending. With 5 elements and those at 2 and
  // 4 removed, the entries are 1, 3, 5. Their number must equal the size of the small set, for
  // which the entries were reserved.
  for (int i = 1; i <= rxinc5::ssz(s.big); ++i) {
    if (stays[i - 1]) rxinc6::ssmp(entry++) = i;
  }
}

View mappingValues(int mapping) {
  // The type is tested here because the callers go on to use the values as integers without asking
  // again.
  const View view = ssctp(mapping);
  require(view.type == DataType::Whole, "E-A set mapping must hold whole numbers");
  return view;
}

}  // namespace

void kgniss(const Pass& pass, int item) {
  kgniss(pass, axs::subsetStatement(item));
}

void kgniss(const Pass& pass, const axs::SubsetStatement& s) {
  Routine here{"KGNISS"};
  // A statement whose sets aren't fixed in this pass is left alone, before any map is reserved.
  // Otherwise the source of the subset decides how its map is made, and matching by name is what
  // remains when no other case applies.
  if (!pass.fixesSets(s.postSimulation)) return;
  if (pass.echo) say("'{}' as a subset of '{}'", s.smallName, s.bigName);
  if (s.source == SubsetSource::Set) return;  // The SET statement has made the map.
  if (s.source == SubsetSource::Numbers) return kgssen(s);
  if (s.source == SubsetSource::Rest) return kgssc(s);
  if (rxinc5::sttp(s.small) == SetType::Intertemporal) return kgiss(s);
  kgssel(s.subset, s.small, s.big);
}

namespace {

using Texts = std::vector<std::string>;

/// A read of a set mapping by the names of its codomain's elements.
struct NamesRead {
  int read, file;
  std::string header, name;  ///< of the mapping

  // A read without a file, or from a file without a name, is answered by the user. This is asked
  // first in isArray, so the form of a file is looked up for numbers above 0 alone.
  bool isTyped() const { return file <= 0 || rxinc5::afn(file).original.empty(); }
  bool isArray() const { return !isTyped() && rxinc5::flfm(file) == FileForm::HeaderArray; }
};

/// The names that a set mapping takes from a text file: "3 strings length 12 ;", and a line for each.
Texts namesFromText(const NamesRead& s) {
  const TextArray array = readTextArray(textFile(s.file, placeOnFile(s.read)), DataType::Text);
  // The second size is the length of the strings, the first their number. The number is compared
  // with the domain later, in kgrmpe.
  if (array.sizes(2) <= 12) return array.texts;
  say("\n %% Error reading elements for set mapping '{}'.\n"
      " Found strings of length {} but expect strings of length 12 or less.",
      s.name, array.sizes(2));
  fail("E-Unexpected length of strings");
}

Texts namesFromHeaderArray(const NamesRead& s) {
  har::Reader& file = headerArrayFile(s.file);
  const har::Header* const header = file.find(s.header);
  // A missing header is passed on to texts as well. The long name is read through the pointer
  // afterwards, so this relies on texts not returning when the header isn't there.
  if (header == nullptr || header->type == har::Type::Texts || header->type == har::Type::List) {
    Texts texts = file.texts(s.header);
    rxinc1::rdlnm(s.read) = header->longName;
    return texts;
  }
  const std::string found = filled("E-Expected character data, found {} data",
                                   header->type == har::Type::Integers ? "integer" : "real");
  // The user's message leaves out the two characters "E-" with which the text for fail begins.
  say("\n {}\n  at header '{}'.", std::string_view(found).substr(2), s.header);
  fail(found);
}

/// Where the names stand that can't be used.
void tellPlace(const NamesRead& s) {
  if (s.isTyped()) return;
  const std::string& file = rxinc5::afn(s.file).original;
  if (s.isArray()) say("  (Header '{}' on file '{}'.)", s.header, file);
  if (!s.isArray()) say("  (File '{}'.)", file);
}

/// The user is asked once; the first pass finds the answers of the preliminary one.
const Texts& typedNames(const NamesRead& s, int domain, int codomain) {
  // Lives as long as the program, so a later pass gets the same answers without a new question.
  static std::map<int, Texts> typed;  // by read number
  const auto known = typed.find(s.read);
  if (known != typed.end()) return known->second;
  const TerminalShowsAll aloud;
  const std::string &from = rxinc5::stnm(domain), &to = rxinc5::stnm(codomain);
  say("\n Reading the set mapping '{}' which maps\n  the set '{}' into the set '{}'.\n"
      " Expecting {} character strings, all elements of\n  the set '{}'. Please input them one per line.",
      s.name, from, to, rxinc5::ssz(domain), to);
  // A reference into a std::map stays valid when other reads are added, so it can be filled and
  // handed out. The answers are taken as they come; kgrmpe looks them up in the codomain.
  Texts& names = typed[s.read];
  for (int i = 0; i < rxinc5::ssz(domain); ++i) names.push_back(ovincs());
  return names;
}

}  // namespace

void kgrmpe(const Pass& pass, int item, bool onlyIfThere) {
  Routine here{"KGRMPE"};
  const int read = rxinc5::igtbn(item), mapping = rxinc1::rdcsn(read);
  if (!pass.takesMappings(rxinc1::cspostsim(mapping))) return;
  const int domain = rxinc1::csmpdm(mapping), codomain = rxinc1::csmpcd(mapping);
  const NamesRead s{read, rxinc1::rdfln(read), rxinc1::rdhd(read), rxinc1::csnam(mapping)};
  say("\n Reading the values of set mapping '{}'", s.name);
  // With onlyIfThere a missing header is no failure: the mapping keeps the values it had.
  if (onlyIfThere && !headerArrayFile(s.file).has(s.header))
    return say("  [Header \"{}\" does not exist so nothing read.]", s.header);
  const Texts images = s.isTyped()   ? typedNames(s, domain, codomain)
                       : s.isArray() ? namesFromHeaderArray(s)
                                     : namesFromText(s);
  // Must come before the values are stored, since the loop below writes one for each name and
  // doesn't look at the size of the domain.
  if (static_cast<int>(images.size()) != rxinc5::ssz(domain)) {
    say("\n %% Error reading elements for set mapping '{}'.\n  Expected {} strings at header '{}' but found {}.",
        s.name, rxinc5::ssz(domain), s.header, images.size());
    tellPlace(s);
    fail("E-Unexpected number of strings");
  }
  const NameIndex inCodomain(elementNames(codomain));
  int* value = mappingValues(mapping).integers();
  for (const std::string& image : images) {
    *value = inCodomain.position(image);
    // The position is stored first and tested afterwards, and the test also moves on to the next
    // value. A position of 0 means that the name is unknown in the codomain, which ends the run.
    if (*value++ > 0) continue;
    say("\n %% The element '{}' is not in the codomain of\n     the set mapping '{}'.", image, s.name);
    tellPlace(s);
    fail("E-Element not in codomain");
  }
}

void kgchmr(const Pass& pass, int mapping, bool onto) {
  Routine here{"KGCHMR"};
  if (!pass.takesMappings(rxinc1::cspostsim(mapping))) return;
  const int domain = rxinc1::csmpdm(mapping), codomain = rxinc1::csmpcd(mapping),
            size = rxinc5::ssz(codomain);
  const std::string& name = rxinc1::csnam(mapping);
  const int* values = mappingValues(mapping).integers();
  // One flag for each element of the codomain, set when something maps onto it. With 3 elements
  // and the values 1, 3, 1 the second stays unset; several elements may share an image.
  std::vector<bool> reached(size);
  bool allInRange = true;
  for (int i = 0; i < rxinc5::ssz(domain); ++i) {
    // Guards the index into reached. Values outside are reported one by one, and the failure waits
    // until all have been seen.
    if (values[i] >= 1 && values[i] <= size) {
      reached[values[i] - 1] = true;
      continue;
    }
    allInRange = false;
    say("\n %% The value {} in position {} of set mapping '{}'\n     is out of range.\n"
        " (This value should be between 1 and {}.)",
        values[i], i + 1, name, size);
  }
  // Comes before the test for onto, which would otherwise blame elements that were missed because
  // of values out of range.
  if (!allInRange) fail("E-Set mapping goes out of range");
  if (!onto) return;
  bool allReached = true;
  const bool hasNames = rxinc5::hasNames(codomain);
  for (int i = 1; i <= size; ++i) {
    if (reached[i - 1]) continue;
    // The blank line goes before the first missed element alone; allReached is still true just
    // then.
    if (allReached) say(" ");
    allReached = false;
    // Elements with names are shown in quotes, others as "number 2".
    const std::string element =
        (hasNames ? "\"" : "number ") + rxinc5::elementName(codomain, i) + (hasNames ? "\"" : "");
    say(" %% Set mapping \"{}\" is not onto since nothing from\n"
        "  set \"{}\" maps onto element {} of set \"{}\".",
        name, rxinc5::stnm(domain), element, rxinc5::stnm(codomain));
  }
  if (!allReached) fail("E-Mapping " + padded(name, 12) + " is not onto");
}
