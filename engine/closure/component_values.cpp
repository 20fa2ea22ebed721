// Choosing components, and giving them values, by arrays that lie on files.

#include "closure/component_values.h"

#include <cmath>

#include "dataio/text_array.h"
#include "harfile/echo.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "support/names.h"
#include "support/new_files.h"
#include "support/settings.h"
#include "support/text_file.h"

namespace {

/// The word behind a keyword, which may be written without a blank: header "TARF", header"TARF". Empty
/// without the keyword, else the next word is the one after it.
std::string wordAfter(const Instruction& statement, std::string_view keyword, std::size_t& word) {
  reach(word);
  std::string_view text = statement.word(word);
  // Just the beginning of the word is compared. For header"TARF" the rest of the same word is the
  // answer and one word is used up; for header "TARF" nothing is left, so the next word is taken
  // and two are used up. Without the keyword the position doesn't move, and the caller can try
  // something else there.
  if (!sameName(text.substr(0, keyword.size()), keyword)) return {};
  text.remove_prefix(keyword.size());
  if (text.empty()) {
    reach(++word);
    text = statement.word(word);
  }
  ++word;
  return std::string(text);
}

/// What messages say of a file with values.
struct FileTexts {
  std::string_view name, notOpened, notRead;
};
constexpr FileTexts shockFile{"shock file", "E-Shock file not opened",
                              "E-Error reading shocks (text file case)"};
constexpr FileTexts closureFile{"closure values file", "E-Closure values file not opened",
                                "E-Error reading closure values file"};

// Compares the total number of values, not the shape: sizes 3 by 4 hold 12 expected values just as
// a single size of 12 does.
bool holds(const Extents& sizes, std::size_t expected) {
  return sizes.product() == static_cast<std::int64_t>(expected);
}

// Reads a text file in two steps: a look at the heading, then the array itself. If the heading
// already shows another number of values, the sizes come back without any values, and the caller
// reports the mismatch.
har::Reals readText(const std::string& name, std::size_t expected, const FileTexts& texts) {
  if (!isText(name)) {
    say("\n %% \b'{}' isn't a text file.\n  Values on a Header Array file are found by their header, as in\n   file {} "
        "header \"XXXX\"",
        name, name);
    fail(texts.notOpened);
  }
  TextFile file;
  if (!file.open(name, TextFile::Mode::Read)) fail(texts.notOpened);
  TextArray array;
  const auto readArray = [&] {
    const std::optional<TextArray> heading = txhmdf(file, DataType::Real);
    if (heading && !holds(heading->sizes, expected)) {
      array = *heading;
      return;
    }
    // Looking at the heading has moved the position in the file, so the full reading must start
    // again from the beginning.
    file.rewind();
    array = readTextArray(file, DataType::Real);
    if (settings.echoArrays) say("(Read real array, size {}.)", har::sizeText(array.sizes, "x"));
  };
  // A failure inside the reader ends up here as text, and the user gets the message that fits this
  // kind of file instead.
  if (!failureOf(readArray).empty()) fail(texts.notRead);
  return {array.sizes, std::move(array.reals)};
}

// The previous file is let go before the new one is opened. If opening fails, the holder stays
// empty, so a later statement can't mistake the old file for the one it names.
void open(OpenFile& file, const std::string& name) {
  const har::Unnoticed quietly;
  file.reset();
  file.emplace(name);
}

/// The values of one statement: those at a header of a Header Array file, or of a text file. Only their sizes
/// when there aren't as many as expected: a damaged file may claim any number.
har::Reals read(const FileReference& reference, std::size_t expected, OpenFile& file,
                const FileTexts& texts) {
  if (progressOf(reference.file))
    say(" (Taking what this run itself has just written to\b '{}'.)", reference.file);
  if (reference.header.empty()) return readText(reference.file, expected, texts);
  // Statements in a row often name the same file, so an open reader with the same path is used
  // again instead of being opened anew.
  if (!file || file->path() != reference.file) {
    if (!failureOf([&] { open(file, reference.file); }).empty()) fail(texts.notOpened);
  }
  if (!file->has(reference.header)) {
    say(" Header \"{}\" not found on {}\n \"{}\"", reference.header, texts.name, reference.file);
    fail(filled("E - Header not found on {}", texts.name));
  }
  if (reference.slice.empty()) {
    const har::Header& header = *file->find(reference.header);
    // The sizes in the header are checked before real data are read, so that a wrong size costs no
    // reading. Texts and integers skip this check and go on to reals().
    const bool isReal = header.type != har::Type::Texts && header.type != har::Type::Integers;
    if (isReal && !holds(header.sizes, expected)) return {header.sizes, {}};
    return file->reals(reference.header);
  }
  // The number of values in a slice isn't compared with expected here, so the caller has to look
  // at the sizes.
  har::Slice slice = file->slice(reference.header, reference.slice);
  if (slice.problem.empty()) return std::move(slice.values);
  say("{}", slice.problem);
  fail("E - error reading slice of header array");
}

/// Where a closure statement finds the values that choose components.
FileReference closureReference(const Instruction& statement, std::size_t word) {
  FileReference reference{fileNameAt(statement, word), {}, {}, word + 1};
  const std::string header = wordAfter(statement, "header", reference.next);
  if (header.empty()) {
    // Without a header the statement must end right after the file name, and the file is then read
    // as text.
    if (const std::string& found = statement.word(reference.next); found != ";") {
      refuse("E-Expected \"header\" or \";\"", "\n %% Expected \"header\" or \";\" but found \"{}\".", found);
    }
    return reference;
  }
  reference.header = withoutQuotes(header);
  // Removing the quotes must make the word shorter; equal lengths show that there were none. The
  // limit of 4 below applies to the name without quotes, so "TARF" with its 6 characters passes.
  if (reference.header.size() == header.size()) {
    refuse("E-Unexpected header", "\n %% Expected header to be specified between \"\" but\n found {}",
           header);
  }
  if (reference.header.size() > 4) {
    refuse("E-Header is too long", "\n %% Headers are restricted to 4 characters but found\n header '{}'.",
           reference.header);
  }
  // A closure statement takes no slice, so the semicolon must follow the header.
  expectWord(statement, reference.next, ";");
  return reference;
}

}  // namespace

FileReference readFileReference(const Instruction& statement, std::size_t word) {
  expectWord(statement, word, "file");
  FileReference reference{fileNameAt(statement, word + 1), {}, {}, word + 2};
  // Answers an empty name if the keyword isn't there, which is allowed. If it is there, its name
  // must be in quotes and, without them, no longer than longest.
  const auto take = [&](std::string_view keyword, std::string_view what, std::size_t longest) {
    const std::string found = wordAfter(statement, keyword, reference.next);
    const std::string name(withoutQuotes(found));
    if (!found.empty() && (name.size() == found.size() || name.size() > longest)) {
      refuse("E - Syntax error reading CMF shock statement", " Incorrect syntax for {} [{}]", what, found);
    }
    return name;
  };
  reference.header = take("header", "header name", 4);
  // A slice is an element within the array at a header, so it is looked for just after a header
  // has been found.
  if (!reference.header.empty()) reference.slice = take("slice", "slice element name", 12);
  return reference;
}

// A wrong number of values is no failure here: the caller must compare the sizes with what it
// expects before using the values. The open file stays with the caller for its next statement.
har::Reals valuesOnFile(const FileReference& reference, std::size_t expected, OpenFile& file) {
  return forStatement([&] { return read(reference, expected, file, shockFile); });
}

// Counted from word, the statement has the variable at 0, the test at 2, "value on file" at 3 to 5
// and the file name at 6. The checks go from left to right, so the first wrong word is the one
// reported.
Choice choiceByValues(const Instruction& statement, std::size_t word) {
  Choice choice;
  choice.word = word;
  choice.all = false;
  choice.variable = variableNamed(statement.word(word));
  reach(word);
  if (choice.variable == 0) {
    refuse("E-Unknown variable", " \n %% Unknown variable '{}'.", statement.word(word));
  }
  const std::string test = lowerCase(statement.word(word + 2));
  if (test != "zero" && test != "nonzero" && test != "positive" && test != "negative") {
    reach(word + 2);
    refuse("E-Expected zero/nonzero etc",
           "\n %% Expected 'zero', 'nonzero', 'positive' or\n   'negative' but found '{}'.",
           statement.word(word + 2));
  }
  expectWord(statement, word + 3, "value");
  expectWord(statement, word + 4, "on");
  expectWord(statement, word + 5, "file");
  const FileReference reference = closureReference(statement, word + 6);
  choice.next = reference.next;

  reach(word + 6);
  // Local to this statement, so the file is closed on return and isn't shared with other
  // statements.
  OpenFile file;
  const int components = rxinc1::ncp(choice.variable);
  const har::Reals found = forStatement([&] { return read(reference, components, file, closureFile); });
  // Must come before the loop: on a mismatch read() may have returned sizes without values, and
  // the loop indexes one value for each component.
  if (found.sizes.product() != components) {
    refuse("E-Unexpected amount of data on closure values file", "\n Expected {} values but found {}.",
           components, found.sizes.product());
  }
  for (int c = 1; c <= components; ++c) {
    const float value = found.values[c - 1];
    // A NaN would fail the tests for zero, positive and negative but pass the one for nonzero, and
    // so be chosen unnoticed. Infinite values are refused too.
    if (!std::isfinite(value)) {
      refuse("E-Error reading closure values file", "\n The value for {} is {}.",
             kgcvac(VariableNo{choice.variable}, c), value);
    }
    // Values 0, 2 and -1 choose component 1 for zero, 2 and 3 for nonzero, 2 for positive and 3
    // for negative. The comparison is exact, so a tiny rounding remainder counts as nonzero.
    const bool chosen = test == "zero"       ? value == 0
                        : test == "nonzero"  ? value != 0
                        : test == "positive" ? value > 0
                                             : value < 0;
    if (chosen) choice.components.push_back(c);
  }
  return choice;
}
