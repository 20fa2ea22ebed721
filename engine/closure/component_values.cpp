// Choosing components, and giving them values, by arrays that lie on files.

#include "closure/component_values.h"

#include "dataio/text_array.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// What stands in quotes after a keyword: header "TARF". Nothing without the keyword, else moves on behind
/// it.
std::string textAfter(const Instruction& statement, std::string_view keyword, std::size_t longest,
                      std::size_t& word) {
  std::string_view text = statement.word(word);
  if (!sameName(text.substr(0, keyword.size()), keyword)) return {};
  text.remove_prefix(keyword.size());
  if (text.empty()) text = statement.word(++word);
  const std::string_view inside = withoutQuotes(text);
  if (inside.size() == text.size()) {
    cmsep(statement, word);
    say("\n %% Expected {} to be specified between \"\" but\n found {}", keyword, text);
    fail(filled("E-Unexpected {}", keyword));
  }
  if (inside.size() > longest) {
    cmsep(statement, word);
    say("\n %% {}s are restricted to {} characters but found\n {} '{}'.", keyword, longest, keyword, inside);
    fail(filled("E-{} is too long", keyword));
  }
  ++word;
  return std::string(inside);
}

}  // namespace

FileReference readFileReference(const Instruction& statement, std::size_t word) {
  expectWord(statement, word, "file");
  FileReference reference{fileNameAt(statement, word + 1), {}, {}, word + 2};
  reference.header = textAfter(statement, "header", 4, reference.next);
  if (!reference.header.empty()) reference.slice = textAfter(statement, "slice", 12, reference.next);
  return reference;
}

har::Reals valuesOnFile(const FileReference& reference) {
  if (reference.header.empty()) {
    TextFile file;
    if (!file.open(reference.file, TextFile::Mode::Read)) fail("E-File of values not opened");
    TextArray array = readTextArray(file, 'r');
    return {array.sizes, std::move(array.reals)};
  }
  har::Reader file(reference.file);
  if (reference.slice.empty()) return file.reals(reference.header);
  har::Slice slice = file.slice(reference.header, reference.slice);
  if (slice.problem.empty()) return std::move(slice.values);
  say("{}", slice.problem);
  fail("E - error reading slice of header array");
}

Choice choiceByValues(const Instruction& statement, std::size_t word) {
  Choice choice;
  choice.word = word;
  choice.all = false;
  choice.variable = variableNamed(statement.word(word));
  if (choice.variable == 0) {
    cmsep(statement, word);
    say(" \n %% Unknown variable '{}'.", statement.word(word));
    fail("E-Unknown variable");
  }
  const std::string test = lowerCase(statement.word(word + 2));
  if (test != "zero" && test != "nonzero" && test != "positive" && test != "negative") {
    cmsep(statement, word + 2);
    say("\n %% Expected 'zero', 'nonzero', 'positive' or\n   'negative' but found '{}'.",
        statement.word(word + 2));
    fail("E-Expected zero/nonzero etc");
  }
  expectWord(statement, word + 3, "value");
  expectWord(statement, word + 4, "on");
  const FileReference reference = readFileReference(statement, word + 5);
  choice.next = reference.next;
  expectWord(statement, choice.next, ";");

  const std::vector<float> values = valuesOnFile(reference).values;
  const int components = rxinc1::ncp(choice.variable);
  if (static_cast<int>(values.size()) != components) {
    cmsep(statement, word);
    say("\n Expected {} values but found {}.", components, values.size());
    fail("E-Unexpected amount of data on closure values file");
  }
  for (int c = 1; c <= components; ++c) {
    const float value = values[static_cast<std::size_t>(c - 1)];
    const bool chosen = test == "zero"       ? value == 0
                        : test == "nonzero"  ? value != 0
                        : test == "positive" ? value > 0
                                             : value < 0;
    if (chosen) choice.components.push_back(c);
  }
  return choice;
}
