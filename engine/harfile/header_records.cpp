// Writes what precedes the values of an array. Version 1 has room for short names only; version 2 stores
// every name in the length it has, behind records that a reader of version 1 takes for an array it doesn't
// know.

#include <algorithm>
#include <utility>

#include "harfile/array_records.h"
#include "harfile/layout.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace har {

namespace {

// Writes the records that stand between the name of an array and its values, in the order in which
// the reader takes them. Labels first goes through the arguments, checks them against each other,
// and collects the widths and the element names to be stored. writeHeader uses these to choose the
// version, refuses what doesn't fit, and then writes the name, the type with its sizes and, for
// labelled reals, the labels. The values are left to the caller, who must write them next.
constexpr int shortName = 12;      // of a set, an element or a coefficient in version 1
constexpr int shortLongName = 70;  // and a long name

// Trailing blanks don't count, as the reader drops them again.
int widthOf(std::string_view text) {
  return static_cast<int>(withoutTrailingBlanks(text).size());
}

/// The names that come with an array, and the room they take on the file.
struct Labels {
  // These pointers lead into the Header given to the constructor, which must outlive the Labels
  // and keep its arguments unchanged.
  std::vector<const Argument*> groups;  ///< whose element names stand on the file, once for each set
  std::vector<const Argument*> single;  ///< fixed at one element
  int names = 0;                        ///< elements named
  // Sets and elements begin at 1 because readVersion2 refuses a width of 0 for them; for the
  // coefficient it accepts 0.
  int setWidth = 1, elementWidth = 1, coefficientWidth = 0;

  explicit Labels(const Header& header);

 private:
  void addElements(const Argument& argument) {
    names += static_cast<int>(argument.elements.size());
    for (const std::string& element : argument.elements)
      elementWidth = std::max(elementWidth, widthOf(element));
  }
};

/// Two arguments over one set must agree about it.
void checkSameSet(const Header& header, std::size_t first, std::size_t second) {
  const Argument& one = header.arguments[first];
  const Argument& other = header.arguments[second];
  // The sizes must agree whatever the kinds are, because the reader gives the later argument the
  // names of the first.
  if (header.sizes.value[first] != header.sizes.value[second]) {
    say("\n %% Two arguments corresponding to set \"{}\" have\n"
        "    different sizes, namely {} and {}.\n    That is not allowed.",
        other.set, header.sizes.value[first], header.sizes.value[second]);
    fail("E-Size mismatch for arguments over same set");
  }
  // Names are compared only between arguments of one kind, as a set without known elements has
  // none to compare.
  if (one.kind == other.kind && !std::ranges::equal(one.elements, other.elements, sameName)) {
    say("\n %% Sets corresponding to arguments number {} and {}\n"
        "   are both called \"{}\". But the sets over which these\n"
        "   arguments range have different elements.",
        first + 1, second + 1, other.set);
    fail("E-Set has different elements in 2 places");
  }
}

Labels::Labels(const Header& header) : coefficientWidth(widthOf(header.coefficient)) {
  const auto& arguments = header.arguments;
  // Comes before the loop, which uses the index of an argument to look up one of the seven sizes.
  require(arguments.size() <= 7, "E-Unexpected ACDIM");
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const Argument& argument = arguments[i];
    // Measured even for arrays that aren't labelled, since writeLabels stores the names of their
    // sets too.
    setWidth = std::max(setWidth, widthOf(argument.set));
    if (!header.labelled) continue;
    if (argument.kind == Argument::Kind::Element) {
      // writeLabels takes elements[0] of these without looking again.
      require(argument.elements.size() == 1, "E-Unexpected ELAD");
      single.push_back(&argument);
      addElements(argument);
      continue;
    }
    const bool known = argument.kind == Argument::Kind::Known;
    require(!known || std::ssize(argument.elements) == header.sizes.value[i],
            "E-Size problem (known elements case)");
    std::size_t same = 0;
    // Needs no bound: argument i isn't fixed at an element and has the same set as itself, so the
    // search ends at i at the latest. For REG, COM, REG the third argument finds 0.
    while (arguments[same].kind == Argument::Kind::Element || !sameName(arguments[same].set, argument.set))
      ++same;
    if (same < i) {
      checkSameSet(header, same, i);
    } else if (known) {
      // Only the first argument over a set brings its names to the file, and readElements copies
      // them to the later ones.
      groups.push_back(&argument);
      addElements(argument);
    }
  }
}

/// Why an array needs version 2; empty when it doesn't. A long name is only a remark, which may be cut.
std::string_view needOfVersion2(const Header& header, const Labels& labels) {
  // The record with the name has four characters, so a longer name needs the separate record of
  // version 2.
  if (widthOf(header.name) > 4) return "header is too long";
  if (labels.setWidth > shortName) return "one set name is too long";
  if (labels.elementWidth > shortName) return "one set element name is too long";
  return {};
}

/// A record that begins with blanks.
RecordWriter blankRecord() {
  RecordWriter record;
  record.text(blanks, blanks.size());
  return record;
}

// The number of dimensions comes from the type and not from the rank: labelled reals with two
// arguments still store seven sizes.
void addSizes(RecordWriter& record, const Header& header, const TypeCode& type) {
  record.integer(type.dimensions);
  for (int k = 1; k <= type.dimensions; ++k) record.integer(header.sizes(k));
}

void writeVersion2(RecordFile& file, const Header& header, const TypeCode& type, const Labels& labels) {
  const bool real = type.dimensions == 7;  // only these have names
  const int nameWidth = widthOf(header.name), longNameWidth = std::max(widthOf(header.longName), 1);
  const std::string_view storage = header.sparse ? "SPSE" : "FULL";
  // Has the shape of a version 1 header with one dimension of size 2. The code "02" in the place
  // of the type is what findArrays and HeaderReader look for.
  file.write(blankRecord()
                 .text("02", 2)
                 .text(storage, 4)
                 .text(header.longName, shortLongName)
                 .integer(1)
                 .integer(2));
  // The 5 counts the lengths behind it. The length of the name must stay the first of them,
  // because wholeName takes it from that place.
  file.write(blankRecord()
                 .integer(5)
                 .integer(nameWidth)
                 .integer(longNameWidth)
                 .integer(real ? labels.setWidth : shortName)
                 .integer(real ? labels.elementWidth : shortName)
                 .integer(real ? labels.coefficientWidth : shortName));
  // The reader insists on the true and on at least two counts after it.
  file.write(blankRecord().logical(true).integer(2).integer(std::ssize(labels.groups)).integer(labels.names));
  // The 0 says that no further records stand before the name. A reader skips as many as are given
  // here.
  file.write(blankRecord().integer(0).integer(1));
  file.write(blankRecord().text(header.name, nameWidth));
  RecordWriter sizes = blankRecord().text(type.code, 2).text(storage, 4);
  addSizes(sizes, header, type);
  file.write(sizes);
  file.write(blankRecord().text(header.longName, longNameWidth));
  file.write(blankRecord().integer(type.itemSize));
}

void writeLabels(RecordFile& file, const Header& header, const Labels& labels, bool version2) {
  Routine here{"WriteSetEltInfo"};
  // Version 1 gives every label 12 characters, version 2 the widths measured by Labels and
  // announced in the record of lengths.
  const auto wide = [&](int width) { return static_cast<std::size_t>(version2 ? width : shortName); };
  RecordWriter record = blankRecord();
  // Must keep the order in which readLabels takes the fields, as nothing in the record marks where
  // one begins.
  record.integer(std::ssize(labels.groups))
      .logical(header.argumentsKnown)
      .integer(std::ssize(header.arguments));
  record.text(header.coefficient, wide(labels.coefficientWidth)).logical(header.labelled);
  for (const Argument& argument : header.arguments) record.text(argument.set, wide(labels.setWidth));
  // Uses the value of the kind as an index into "kue", so Known, Unknown and Element must keep the
  // values 0, 1 and 2.
  for (const Argument& argument : header.arguments)
    record.text(std::string_view("kue").substr(static_cast<std::size_t>(argument.kind), 1), 1);
  for (const Argument& argument : header.arguments) record.integer(argument.position);
  record.integer(std::ssize(labels.single));
  for (const Argument* argument : labels.single)
    record.text(argument->elements[0], wide(labels.elementWidth));
  file.write(record);
  // The groups are in the order of the arguments, which is how the reader finds out whose names
  // come next.
  for (const Argument* argument : labels.groups) {
    writeTexts(file, argument->elements, static_cast<int>(wide(labels.elementWidth)),
               version2 ? longestName : shortName);
  }
}

}  // namespace

std::string_view reasonNotToWrite(const Header& header) {
  // Without the setting Never there is nothing to refuse. The text returned is a literal, so it
  // outlives the temporary Labels.
  return ovbas1::writehav2char == ovbas1::Version2::Never ? needOfVersion2(header, Labels(header))
                                                          : std::string_view();
}

void writeHeader(RecordFile& file, const Header& header, const std::filesystem::path& name) {
  Routine here{"WriteR2HA7"};
  const Labels labels(header);
  if (const std::string_view reason = reasonNotToWrite(header); !reason.empty()) {
    say("%% Cannot write this header since {}.\n  (Header is \"{}\", file is {}.)\n"
        "  (The statement \"WriteHAV2 = IfNeeded ;\" in your Command file allows it.)",
        reason, header.name, name.string());
    fail("E-Cannot write version 2 header here");
  }
  // A long name above 70 characters alone leads to version 2 when that is allowed, but isn't a
  // reason to refuse when it isn't.
  const bool isLonger = !needOfVersion2(header, labels).empty() || widthOf(header.longName) > shortLongName;
  const bool version2 = ovbas1::writehav2char == ovbas1::Version2::Always ||
                        (ovbas1::writehav2char == ovbas1::Version2::IfNeeded && isLonger);
  // These limits are the ones readVersion2 enforces. They are checked before the first write, so a
  // header refused here leaves no records behind.
  if (widthOf(header.name) > longestName) fail("E-Header too long");
  if (widthOf(header.longName) > longestLongName) fail("E-LongName too long");
  if (std::max({labels.setWidth, labels.elementWidth, labels.coefficientWidth}) > longestName)
    fail("E-Name too long");
  // Four blanks at the start would make the name's record look like a continuation of the array
  // before it.
  if (trimmed(std::string_view(header.name).substr(0, 4)).empty())
    fail("E-First 4 characters in header are blank");
  const TypeCode& type = *std::ranges::find(typeCodes, header.type, &TypeCode::type);
  // Both versions put only the first four characters here; version 2 adds the whole name later.
  file.write(RecordWriter().text(header.name, 4));
  if (version2) {
    writeVersion2(file, header, type, labels);
  } else {
    RecordWriter record = blankRecord();
    record.text(type.code, 2).text(header.sparse ? "SPSE" : "FULL", 4).text(header.longName, shortLongName);
    addSizes(record, header, type);
    file.write(record);
  }
  if (header.type == Type::LabelledReals) writeLabels(file, header, labels, version2);
}

}  // namespace har
