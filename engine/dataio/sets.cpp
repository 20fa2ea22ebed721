// SET statements: a set gets its size and its element names when the run first needs them, from a data file,
// from other sets or from values of the model. The names go into the store of all names, where the sets stand
// in their order.

#include "dataio/sets.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "dataio/data_files.h"
#include "registry/elements.h"
#include "registry/kgbas1.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/set_expression.h"
#include "registry/statement_file.h"
#include "statements/storage.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/sorting.h"

namespace {

using Names = std::vector<std::string>;
constexpr std::size_t longestName = 12;
constexpr std::int64_t mostElements = 1'000'000;

Names namesOf(int set) {
  const std::span<const std::string> names = elementNames(set);
  return {names.begin(), names.end()};
}

// Names from a data file.

/// Names that don't look like those in a description could not be used there.
void checkStyle(const std::string& name, int number) {
  constexpr std::string_view allowed = "abcdefghijklmnopqrstuvwxyz0123456789_@";
  const std::string letters = lowerCase(name);
  const std::size_t wrong = letters.find_first_not_of(allowed);
  if (std::isalpha(static_cast<unsigned char>(letters.front())) == 0) {
    say("\n Element number {} \"{}\" does not begin with a letter.\n  This is normally not allowed.", number,
        name);
  } else if (name.find(' ') != std::string::npos) {
    say("\n Element number {} \"{}\" has a space in its name.\n  Normally characters must be letters, "
        "digits, \"_\" or \"@\".",
        number, name);
  } else if (wrong != std::string::npos) {
    say("\n Element number {} \"{}\" contains character \"{}\".\n"
        "  Normally characters must be letters, digits, \"_\" or \"@\".",
        number, name, name[wrong]);
  } else {
    return;
  }
  say("\n If you wish to use this element name, add the statement\n"
      "   \"set elements read style = flexible ;\" \n"
      " to your Command file.");
  ovmanref::manreftt("ovd2.4.6.9");
  fail("E-Illegal element name (Kelmar style)");
}

void checkNames(const Names& names) {
  int number = 0;
  for (const std::string& name : names) {
    ++number;
    if (name.empty()) {
      say("\n  Element name number {} is all blanks.\n  This is not allowed.", number);
      fail("E-One name blank");
    }
    if (name.size() > longestName) {
      say("\n  Element name number {} \"{}\" has more than {} characters.", number, name, longestName);
      fail("E-UNEXPECTED LENGTH OF STRINGS");
    }
    if (kgbas1::kelmarelementstyle) checkStyle(name, number);
  }
  if (const auto twice = ovcda(names)) {
    say("\n  Element numbers {} and {} are the same '{}' (ignoring case).\n  This is not allowed.",
        twice->first, twice->second, names[twice->first - 1]);
    fail("E-Duplicate names");
  }
}

Names readNames(const axs::SetStatement& s) {
  har::Reader& file = headerArrayFile(s.file);
  if (!file.has(s.header)) {
    const std::string_view label = trimmed(rxinc5::stlb(s.set));
    say("\n %% The data don't name the elements of set '{}'{}.\n"
        "  Add their names, of at most 12 characters, to the file\n"
        "    {}\n  under the header '{}'.",
        s.name, label.empty() ? "" : filled(" ({})", label), file.path().string(), s.header);
  }
  Names names = file.texts(s.header);
  if (s.sizeFrom == SizeSource::Fixed && std::ssize(names) != s.largest) {
    say("\n  At header '{}' expected {} names but found {}.", s.header, s.largest, names.size());
    fail("E-Unexpected number of names");
  }
  try {
    checkNames(names);
  } catch (const Failure&) {
    say("  (The elements of set '{}' stand at header '{}' on file '{}'.)", s.name, s.header,
        file.path().string());
    throw;
  }
  return names;
}

// Names from other sets and from values of the model.

/// The set formula before the statement has left 1 for each element that is chosen. The flags give way to the
/// map from the new set to the big one.
Names chosenNames(int bigSet, int subset) {
  const std::span<const std::string> all = elementNames(bigSet);
  const int first = rxinc5::ssmpst(subset);
  require(first > 0, "E-Expect SSMPST(SSNO) > 0");
  Names names;
  for (int i = 1; i <= rxinc5::ssz(bigSet); ++i) {
    int& flag = rxinc6::ssmp(first + i - 1);
    const bool chosen = flag == 1;
    flag = 0;
    if (!chosen) continue;
    rxinc6::ssmp(first + static_cast<int>(names.size())) = i;
    names.push_back(all[i - 1]);
  }
  return names;
}

/// The names of a set in the order of a coefficient's values, or of a variable's (minus its number).
Names kgstrnk(int set, int rankedBy, bool descending) {
  Routine here{"KGSTRNK"};
  const std::span<const std::string> names = elementNames(set);
  const View view = rankedBy > 0 ? ssctp(rankedBy) : ssvtp(-rankedBy);
  require(view && view.count() == static_cast<std::int64_t>(names.size()),
          "E-Unexpected IEIN value for ranked set");
  std::vector<float> values(names.size());
  for (std::size_t i = 0; i < values.size(); ++i) {
    values[i] = view.type == DataType::Whole ? static_cast<float>(view.integers()[i]) : view.reals()[i];
  }
  Names ranked;
  for (int place : ovqsort(values, descending)) ranked.push_back(names[place - 1]);
  return ranked;
}

std::size_t longest(const Names& names) {
  std::size_t length = 0;
  for (const std::string& name : names) length = std::max(length, name.size());
  return length;
}

/// A name cut to fit into the name of a pair, with the set's first letter and the number in front to tell it
/// apart.
std::string tagged(const std::string& name, std::size_t number, const std::string& set, std::size_t length) {
  const std::string tag = upperCase(set.substr(0, 1)) + std::to_string(number);
  const bool hasTag = sameName(std::string_view(name).substr(0, tag.size()), tag);
  return (tag + (hasTag ? name.substr(tag.size()) : name)).substr(0, length);
}

/// All pairs of elements of two sets, the first set running fastest: a1_x, a2_x, a1_y, a2_y.
Names kgelpr(int setA, int setB) {
  Routine here{"KGELPR"};
  Names a = namesOf(setA), b = namesOf(setB);
  const std::size_t room = longestName - 1, lengthA = longest(a), lengthB = longest(b);
  const auto shorten = [](Names& names, int set, std::size_t length) {
    for (std::size_t i = 0; i < names.size(); ++i)
      names[i] = tagged(names[i], i + 1, rxinc5::stnm(set), length);
  };
  if (lengthA + lengthB > room) {
    const std::size_t roomA = lengthA < 6 ? lengthA : lengthB < 6 ? room - lengthB : 6;
    if (lengthA >= 6) shorten(a, setA, roomA);
    if (lengthA < 6 || lengthB >= 6) shorten(b, setB, room - roomA);
  }
  Names pairs;
  for (const std::string& second : b) {
    for (const std::string& first : a) pairs.push_back(first + "_" + second);
  }
  if (const auto twice = ovcda(pairs)) {
    const int i = (twice->second - 1) % rxinc5::ssz(setA) + 1,
              j = (twice->second - 1) / rxinc5::ssz(setA) + 1;
    say(" Unable to allocate names for elements of Set product.\n"
        " [Problem occurs with element \"{}\" (number {}) of first\n"
        "   set, and element \"{}\" (number {}) of second set.]",
        rxinc5::elementName(setA, i), i, rxinc5::elementName(setB, j), j);
    fail("E-Product not set up");
  }
  return pairs;
}

void checkSize(const std::string& set, std::int64_t size) {
  if (size <= mostElements) return;
  say("\n %% Set '{}' would have {} elements.\n  At most {} are allowed.", set, size, mostElements);
  fail("E-Set too large");
}

int valueOf(int parameter) {
  return parameter > 0 ? ssctp(parameter).integers()[0] : 0;
}

/// The size that a parameter, the set's origin or the statement itself gives.
int sizeWithoutNames(const axs::SetStatement& s) {
  if (s.source == SetSource::Product) {
    const std::int64_t size = static_cast<std::int64_t>(rxinc5::ssz(s.setA)) * rxinc5::ssz(s.setB);
    checkSize(s.name, size);
    return static_cast<int>(size);
  }
  if (s.source == SetSource::Expression) {  // a set taken away from another
    const std::span<const int> terms = termsOf(s.set);
    return rxinc5::ssz(terms.front()) - rxinc5::ssz(terms.back());
  }
  if (s.sizeFrom != SizeSource::Coefficient) return s.largest;
  const int size = valueOf(s.sizeCoefficient);
  if (size >= 0) return size;
  say("\n %% Set '{}' can't have {} elements.\n  This is the value of coefficient '{}'.", s.name, size,
      rxinc1::csnam(s.sizeCoefficient));
  fail("E-Set size should not be negative");
}

/// Names from a first period to a last one; none when the first comes after the last.
Names namesOfPeriods(const axs::SetStatement& s) {
  const std::int64_t first = static_cast<std::int64_t>(s.first) + valueOf(s.firstCoefficient),
                     last = static_cast<std::int64_t>(s.last) + valueOf(s.lastCoefficient);
  checkSize(s.name, last - first + 1);
  if (std::in_range<int>(first) && std::in_range<int>(last)) {
    rxinc5::stist(s.set) = static_cast<int>(first);
    Names names = periodNames(s.stem, rxinc5::stist(s.set), static_cast<int>(last));
    if (!names.empty() || first > last) return names;
  }
  say("\n %% The names of the elements of set '{}' would be too long,\n  from {}{} to {}{}.", s.name, s.stem,
      first, s.stem, last);
  fail("E-ISTEM too long");
}

/// Periods lose the brackets in their names when they become elements of an ordinary set.
Names copyNames(const axs::SetStatement& s) {
  const bool wasPeriods = rxinc5::sttp(s.setA) == SetType::Intertemporal,
             isPeriods = s.type == SetType::Intertemporal;
  if (wasPeriods != isPeriods) {
    say("  [Converting {} set to {}]", wasPeriods ? "intertemporal" : "non-intertemporal",
        isPeriods ? "intertemporal" : "non-intertemporal");
  }
  return copiedNames(elementNames(s.setA), wasPeriods && !isPeriods);
}

Names formNames(const axs::SetStatement& s) {
  switch (s.source) {
    case SetSource::Read:
      return readNames(s);
    case SetSource::Periods:
      return namesOfPeriods(s);
    case SetSource::Equal:
      return copyNames(s);
    case SetSource::Expression:
      return kgstexp(s.set);
    case SetSource::Condition:
      return chosenNames(s.setA, s.setB);
    case SetSource::Ranked:
      require(s.stem == "u" || s.stem == "d", filled("E-Unexpected ISTEM value for Set Ranked:{}", s.stem));
      return kgstrnk(s.first, s.last, s.stem == "d");
    case SetSource::Product:
      checkSize(s.name, static_cast<std::int64_t>(rxinc5::ssz(s.setA)) * rxinc5::ssz(s.setB));
      return kgelpr(s.setA, s.setB);
    default:
      failInternally("E-Unexpected TYPE, SZST and/or ELST");
  }
}

/// Puts the names of a set in front of those of the next set that has any.
void store(int set, const Names& names) {
  using namespace rxinc5;
  require(elad(set) == 0, "E-Set has its elements already");
  const int size = static_cast<int>(names.size());
  int address = rxinc3::stel.size() + 1;
  for (int later = numst(); later > set; --later) {
    if (elad(later) == 0) continue;
    address = elad(later);
    elad(later) += size;
  }
  auto& all = rxinc3::stel.all();
  all.insert(all.begin() + address - 1, names.begin(), names.end());
  elad(set) = address;
  ssz(set) = size;
}

}  // namespace

void kgst(const Pass& pass, int item) {
  kgst(pass, axs::setStatement(item));
}

void kgst(const Pass& pass, const axs::SetStatement& s) {
  Routine here{"KGST"};
  if (!pass.fixesSets(s.postSimulation)) return;
  if (pass.echo) say("Set '{}'", s.name);
  if (s.unnamed) {
    rxinc5::ssz(s.set) = sizeWithoutNames(s);
  } else if (s.source == SetSource::Listed) {
    rxinc5::ssz(s.set) = s.largest;  // The names have been there from the start.
  } else {
    store(s.set, formNames(s));
  }
  rxinc5::szub(s.set) = rxinc5::ssz(s.set);
  if (pass.echo) say("  [Set has size {}.]", rxinc5::ssz(s.set));
}
