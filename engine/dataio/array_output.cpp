// Arrays and sets on their way to files.

#include "dataio/array_output.h"

#include "dataio/fields.h"
#include "harfile/echo.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

// The width of element names in files. headerOf() also cuts coefficient names to it.
constexpr int elementLength = 12;

// Names in the order of element numbers, so that the place in the list is the number less one.
std::vector<std::string> elementsOf(int set) {
  std::vector<std::string> names;
  for (int i = 1; i <= rxinc5::ssz(set); ++i) names.push_back(rxinc5::elementName(set, i));
  return names;
}

/// What a Header Array file tells of an argument.
har::Argument described(const Section::Argument& argument) {
  har::Argument result{.set = rxinc5::stnm(argument.set)};
  // An argument fixed at one element has just that name to give, under number 1, while position
  // keeps its place in the whole set. An argument fixed at the third element yields one name and
  // position 3. With neither a fixed element nor names, the kind stays at its default.
  if (argument.element > 0) {
    result.kind = har::Argument::Kind::Element;
    result.elements = {argument.elementName(1)};
    result.position = argument.element;
  } else if (argument.hasNames()) {
    result.kind = har::Argument::Kind::Known;
    result.elements = elementsOf(argument.set);
  }
  return result;
}

/// Its values as files have them, where whole numbers take no more than two arguments.
SectionValues valuesOf(const ArrayToWrite& array) {
  SectionValues values = valuesOf(array.section);
  // Reals, and whole numbers of at most two arguments, pass unchanged. An integer array of three
  // arguments is fetched again as reals.
  if (std::holds_alternative<std::vector<float>>(values) || array.section.rank <= 2) return values;
  if (array.isAskedFor) say(" !  [Writing values of this integer coefficient as {}.]", "real numbers");
  return kgcuvtv(array.section);
}

// The values of a mapping are element numbers in its codomain. With a codomain of three elements,
// 2 becomes the second name, while 0 or 4 stops the run before the lookup.
std::vector<std::string> mappingNames(const ArrayToWrite& array) {
  std::vector<std::string> names;
  const int codomain = rxinc1::csmpcd(array.section.array.number);
  for (int value : integerValues(array.section)) {
    require(value >= 1 && value <= rxinc5::ssz(codomain), "E-Mapping value out of range");
    names.push_back(rxinc5::elementName(codomain, value));
  }
  return names;
}

// Called before elements are written, since elementsOf() asks for names that such a set does not
// have.
void requireNames(int set) {
  if (!rxinc5::hasNames(set)) {
    failInternally("E-Unexpected STELST " + std::string(1, rxinc5::stelst(set)));
  }
}

}  // namespace

// Describes the array as labelled reals whatever its own type is, so it suits only values that are
// written as reals.
har::Header headerOf(const ArrayToWrite& array) {
  const Section& section = array.section;
  har::Header header{.name = array.header, .longName = array.longName, .type = har::Type::LabelledReals};
  header.sizes = section.sizes;
  header.rank = section.rank;
  header.coefficient = nameOf(array.section.array).substr(0, elementLength);
  for (int k = 1; k <= section.rank; ++k) header.arguments.push_back(described(section.argument(k)));
  return header;
}

void writeArray(har::Writer& out, const ArrayToWrite& array) {
  // Names are dealt with first, as the type of the values no longer matters for them.
  if (array.asNames) {
    out.texts(array.header, array.longName, mappingNames(array), elementLength);
    return;
  }
  const Extents& sizes = array.section.sizes;
  const SectionValues values = valuesOf(array);
  // Integers are left only for two arguments or fewer, so two sizes describe the whole array.
  if (const auto* const whole = std::get_if<std::vector<int>>(&values)) {
    out.integers(array.header, array.longName, *whole, sizes(1), sizes(2));
  } else {
    out.reals(headerOf(array), std::get<std::vector<float>>(values));
  }
}

void writeArray(const TextOutput& out, const ArrayToWrite& array) {
  const Named of = array.section.array;
  const std::string& name = nameOf(of);
  // Above zero only for a set mapping, whose domain it is. Variables have none and get 0.
  const int domain = of.isCoefficient() ? rxinc1::csmpdm(of.number) : 0;
  // A whole mapping has a form of its own, with or without names. A part of one goes on below, as
  // names or as plain numbers.
  if (domain > 0 && array.section.isWhole) {
    wrmptx(out, array.asNames, name, integerValues(array.section), domain, rxinc1::csmpcd(of.number));
    return;
  }
  if (array.asNames) {
    txwcar(out, mappingNames(array), elementLength);
    return;
  }
  const bool spreadsheet = array.style.order >= TextOrder::Spreadsheet;
  // In spreadsheet styles separated by commas the heading gets a colon in place of its usual
  // comma.
  kghwct(out, name, array.section, spreadsheet && array.style.separator == "," ? ":" : ",", array.label);
  writeValues(out, name, array.section, valuesOf(array), array.style);
}

void kgwrig(const TextOutput& out, const ArrayToWrite& array) {
  Routine here{"KGWRIG"};
  const Section& section = array.section;
  std::string line =
      (section.rank == 0 ? "SCALAR " : "PARAMETER ") + nameOf(array.section.array).substr(0, 10);
  for (int k = 1; k <= section.rank; ++k) {
    const Section::Argument& argument = section.argument(k);
    // The values are listed by element names, so an argument without names cannot be written.
    require(argument.hasNames(), "E-The elements of one of the sets have not been specified");
    line += (k == 1 ? "( " : ", ") + rxinc5::stnm(argument.set);
  }
  out.line("");
  out.line(line + (section.rank == 0 ? "" : ")") + "  /");

  const std::vector<float> values = kgcuvtv(section);
  bool anyWritten = false;
  std::vector<int> sizes(section.sizes.value.begin(), section.sizes.value.begin() + section.rank);
  for (std::size_t i = 0; i < values.size(); ++i) {
    const bool isLast = i + 1 == values.size();
    // Zeros are left out, but the last value is written if nothing else was, so the list is never
    // empty. Values 0, 5, 0 give just the 5; 0, 0, 0 give the third.
    if (values[i] == 0 && (anyWritten || !isLast)) continue;
    anyWritten = true;
    std::string elements;
    // Takes the position apart into one element for each argument, the first running fastest. With
    // sizes 2 and 3, position 3 gives 3 % 2 = 1, the second element, then 1 % 3 = 1, again the
    // second. A scalar has no sizes and gets no names.
    std::size_t rest = i;
    for (std::size_t k = 0; k < sizes.size(); ++k) {
      const int at = static_cast<int>(rest % sizes[k]) + 1;
      rest /= sizes[k];
      elements += (k == 0 ? "\"" : ".\"") + section.arguments[k].elementName(at) + "\"";
    }
    out.record(elements + (section.rank == 0 ? " " : "  ") + exponentField(values[i]));
  }
  out.line("");
  out.line("/;");
  if (settings.echoArrays) say("(Written real array, size {}.)", har::sizeText(section.sizes, " x "));
}

// Cut to 70 characters, the same limit as for the long names in kgwase().
std::string setLongName(int set) {
  return ("Set " + rxinc5::stnm(set) + " " + rxinc5::stlb(set)).substr(0, 70);
}

void kgwse(har::Writer& out, int set, std::string_view header, std::string_view longName) {
  Routine here{"KGWSE"};
  requireNames(set);
  out.texts(header, longName, elementsOf(set), elementLength);
}

void kgwse(const TextOutput& out, int set) {
  Routine here{"KGWSE"};
  requireNames(set);
  // The heading lines start with an exclamation mark, between two blank lines, before the
  // elements.
  for (const std::string& line : {std::string(), "! Elements of the set '" + rxinc5::stnm(set) + "'",
                                  std::string("! -------------------------"), std::string()}) {
    out.line(line);
  }
  txwcar(out, elementsOf(set), elementLength);
}

void kgwseg(const TextOutput& out, int set) {
  Routine here{"KGWSEG"};
  requireNames(set);
  out.line("");
  out.line("SET " + rxinc5::stnm(set) + " /");
  out.line("");
  for (const std::string& element : elementsOf(set)) out.line(element);
  out.line("");
  out.line("/;");
}

void kgwase(har::Writer& out, bool postSimulation) {
  Routine here{"KGWASE"};
  say("\n (Writing all sets with known elements.)");
  // Compares with the headers of all registered sets, whether they are written in this call or
  // not. The set numbered "but" is passed over, so that a set does not collide with itself.
  const auto isTaken = [](std::string_view header, int but) {
    for (int s = 1; s <= rxinc5::numst(); ++s) {
      if (s != but && sameName(header, rxinc5::stelhd(s))) return true;
    }
    return false;
  };
  for (int s = 1; s <= rxinc5::numst(); ++s) {
    if (!rxinc5::hasNames(s) || rxinc5::stpostsim(s) != postSimulation) continue;
    // The header it is read from; its number, or a higher one, when it has none or shares it.
    std::string header = rxinc5::stelhd(s);
    int number = s, ownHeader = s;
    if (trimmed(header).empty()) {
      header = fourDigits(s);
      // No set has number 0, so a header made from a number is compared with those of all sets.
      ownHeader = 0;
    }
    // Stepping by the number of sets keeps the numbers of different sets apart. With five sets,
    // set 2 tries 2, 7 and 12, which no other set can reach. Two sets that share a header both get
    // numbers.
    while (isTaken(header, ownHeader)) {
      header = fourDigits(number += rxinc5::numst());
      ownHeader = 0;
    }
    say(" (Set '{}')", rxinc5::stnm(s));
    kgwse(out, s, header, ("Set " + padded(rxinc5::stnm(s), 12) + " " + rxinc5::stlb(s)).substr(0, 70));
  }
}
