// Lays the generated code out in files: a header with all names, the table with the arrays themselves, and
// the groups with their routines, dealt into files of about the same length.

#include "code.h"

#include <algorithm>
#include <fstream>
#include <iterator>

#include "function_code.h"
#include "statement_code.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace translation {
namespace {

// A goal and not a limit: a line without a place to break before this column is broken at the
// first one after it, or left long.
constexpr std::size_t lineWidth = 110;

/// Breaks a long line after a comma or before an operator, outside quotation marks and comments.
void addWrapped(std::string& text, std::string line) {
  constexpr std::string_view operators = "+-*/?:&|";
  const std::size_t indent = line.find_first_not_of(' ');
  while (line.size() > lineWidth) {
    std::size_t cut = 0;
    bool isQuoted = false;
    // Keeps the last place before the width; when there is none, goes on to the first one after
    // it. Starting at indent + 1 leaves a character before i to look at.
    for (std::size_t i = indent + 1; i < line.size() && (i < lineWidth || cut == 0); ++i) {
      if (line[i] == '"' && line[i - 1] != '\\') isQuoted = !isQuoted;
      // What follows a break would no longer belong to the comment, so the search ends where one
      // begins.
      if (!isQuoted && line[i] == '/' && line[i - 1] == '/') break;
      const bool isPlace =
          line[i] == ' ' && (line[i - 1] == ',' || operators.find(line[i + 1]) != operators.npos);
      // Breaking further in than the new indent makes the rest shorter than the line was, so the
      // outer loop ends. Without this, the operator that begins a continued line would be a place
      // to break again and again, with the same line left over.
      if (isPlace && !isQuoted && i > indent + 4) cut = i;
    }
    if (cut == 0) break;
    text += line.substr(0, cut) + '\n';
    line = std::string(indent + 4, ' ') + line.substr(cut + 1);
  }
  text += line + '\n';
}

void writeFile(const std::filesystem::path& path, const Lines& lines) {
  std::string text;
  for (const std::string& line : lines) addWrapped(text, line);
  std::ifstream old(path, std::ios::binary);
  // The comparison is of bytes, which is why the file is opened as binary both ways: translated
  // line ends would make equal text look different.
  if (old && std::string(std::istreambuf_iterator<char>(old), {}) == text) return;
  std::ofstream file(path, std::ios::binary);
  file << text;
  // Closed before the test, so that a failure to write out the last of the buffer counts too.
  file.close();
  if (file) return;
  say("\n %% Unable to write file \"{}\".", path.string());
  fail("E-Unable to write generated code");
}

/// A name that C++ can't have given to anything else.
std::string namespaceOf(const language::Model& model) {
  return lowerCase(model.name) + "_model";
}

/// What the table tells of one array.
struct ArrayFacts {
  int number;
  // The second is the full C++ name with its module, such as kw_c11::c00018; addArrays splits it
  // at the colons.
  std::string name, array;
  DataType type;
  bool postSimulation;
  std::vector<int> sets;

  std::string cppType() const {
    // An array without sets has rank 1. addRows states the rank by the same rule, and the two must
    // agree.
    const std::size_t rank = std::max<std::size_t>(1, sets.size());
    return filled("Array<{}, {}>", type == DataType::Whole ? "int" : "float", rank);
  }
};

struct Arrays {
  std::vector<ArrayFacts> coefficients, variables, updated;
};

Arrays arraysOf(const language::Model& model) {
  Arrays arrays;
  for (const auto& c : model.coefficients) {
    arrays.coefficients.push_back(
        {c.number, c.name, coefficientArray(c.number), c.type, c.postSimulation, c.sets});
    // An updated coefficient has a second array, which goes by the coefficient's number and name
    // but is never marked as post-simulation.
    if (c.updated)
      arrays.updated.push_back({c.number, c.name, updatedArray(c.number), c.type, false, c.sets});
  }
  for (const auto& v : model.variables) {
    if (v.status == Status::System || v.status == Status::Backsolved) {
      arrays.variables.push_back({v.number, v.name, variableArray(v.number), DataType::Real, false, v.sets});
    }
  }
  return arrays;
}

/// Declares or defines arrays in the module that the first half of their name tells.
void addArrays(Lines& lines, const std::vector<ArrayFacts>& arrays, const char* storage) {
  std::string module;
  for (const ArrayFacts& one : arrays) {
    const std::size_t colons = one.array.find("::");
    // Arrays next to each other share a namespace block; a change of module closes it and opens
    // the next. Were the modules mixed, the code would still hold, since C++ lets a namespace be
    // opened again.
    if (module != one.array.substr(0, colons)) {
      if (!module.empty()) lines.push_back("}");
      module = one.array.substr(0, colons);
      lines.push_back(filled("namespace {} {", module));
    }
    lines.push_back(
        filled("{} {} {};  // {}", storage, one.cppType(), one.array.substr(colons + 2), one.name));
  }
  if (!module.empty()) lines.push_back("}");
}

void addRows(Lines& lines, const language::Model& model, const std::string& name,
             const std::vector<ArrayFacts>& arrays) {
  // C++ has no arrays of length 0, so an empty list becomes an empty span under the same name, and
  // the line that defines program needn't change.
  if (arrays.empty()) {
    lines.push_back(filled("constexpr std::span<const StorageRow> {};", name));
    return;
  }
  lines.push_back(filled("const StorageRow {}[] = {", name));
  for (const ArrayFacts& one : arrays) {
    std::string extents;
    for (int set : one.sets) {
      const language::SetDeclaration& s = numbered(model.sets, set);
      if (!extents.empty()) extents += ", ";
      // A size stands here only for a set whose source is Listed; others get 0. Set 3, listed with
      // 5 elements, and set 7, not listed, give {3, 5}, {7, 0}.
      extents += filled("{{}, {}}", set, s.source == language::SetDeclaration::Source::Listed ? s.size : 0);
    }
    lines.push_back(filled("    {{}, {}, {}, {}, {{}}, {}},", one.number, quoted(one.name),
                           one.postSimulation ? "true" : "false", std::max<std::size_t>(1, one.sets.size()),
                           extents, one.array));
  }
  lines.push_back("};");
}

void addGroupList(Lines& lines, const char* name, const std::vector<GroupCode>& groups) {
  if (groups.empty()) {
    lines.push_back(filled("constexpr std::span<const StatementGroup> {};", name));
    return;
  }
  std::string names;
  for (const GroupCode& group : groups) names += (names.empty() ? "" : ", ") + group.name;
  lines.push_back(filled("constexpr StatementGroup {}[] = {{}};", name, names));
}

Lines headerOf(const language::Model& model, const Arrays& arrays,
               const std::vector<const GroupCode*>& groups) {
  Lines lines = {"#pragma once",
                 "// The arrays of the model and its groups of statements, written by the translator.",
                 "",
                 "#include \"statements/model.h\"",
                 "",
                 filled("namespace {} {", namespaceOf(model)),
                 ""};
  for (const auto* group : {&arrays.coefficients, &arrays.variables, &arrays.updated})
    addArrays(lines, *group, "extern");
  lines.push_back("");
  for (const GroupCode* group : groups) lines.push_back(filled("void {}(const Pass& pass);", group->name));
  lines.insert(lines.end(),
               {"", "/// What the engine knows the model by.", "extern const Model program;", "", "}"});
  return lines;
}

Lines tableOf(const language::Model& model, const AuxiliaryIdentity& auxiliary, const Arrays& arrays,
              const Groups& groups) {
  Lines lines = {"// The arrays of the model and the table that describes them, written by the translator.",
                 "", "#include \"program.h\"", "", filled("namespace {} {", namespaceOf(model))};
  // The compiler refuses constinit for what needs code at the start of the program, so the arrays
  // are in place before any such code runs.
  for (const auto* group : {&arrays.coefficients, &arrays.variables, &arrays.updated})
    addArrays(lines, *group, "constinit");
  lines.insert(lines.end(), {"", "namespace {", ""});
  addRows(lines, model, "coefficients", arrays.coefficients);
  addRows(lines, model, "variables", arrays.variables);
  addRows(lines, model, "updatedValues", arrays.updated);
  addGroupList(lines, "formulas", groups.formulas);
  addGroupList(lines, "equations", groups.equations);
  addGroupList(lines, "backsolves", groups.backsolves);
  addGroupList(lines, "updates", groups.updates);
  // A const object is local to its file in C++ unless it was declared extern before. The
  // declaration in program.h, which the table includes, makes program visible to other files.
  lines.insert(
      lines.end(),
      {"", "}", "",
       filled("constinit const Model program = {{}, {}, formulas, {}, {}, equations, backsolves, updates, "
              "coefficients, variables, updatedValues, {{}u, {}u}};",
              quoted(lowerCase(model.name)), quoted(auxiliary.creation), model.closureAfter,
              model.shocksAfter, auxiliary.checksums[0], auxiliary.checksums[1]),
       "", "}"});
  return lines;
}

void addGroup(Lines& lines, const GroupCode& group) {
  lines.insert(lines.end(), group.routines.begin(), group.routines.end());
  // Without steps nothing would use the parameter, so it gets no name and the compiler has nothing
  // to warn of.
  lines.push_back(filled("void {}(const Pass&{}) {", group.name, group.steps.empty() ? "" : " pass"));
  lines.push_back(filled("  Routine here{{}};", quoted('M' + group.name.substr(1))));
  for (const std::string& step : group.steps) lines.push_back("  " + step);
  lines.insert(lines.end(), {"}", ""});
}

}  // namespace

void writeCode(const language::Model& model, const AuxiliaryIdentity& auxiliary,
               const std::filesystem::path& folder, int files) {
  const Arrays arrays = arraysOf(model);
  const Groups groups = groupsOf(model);
  std::vector<const GroupCode*> all;
  std::size_t left = 0;
  for (const auto* stage : {&groups.formulas, &groups.equations, &groups.backsolves, &groups.updates}) {
    for (const GroupCode& group : *stage) {
      all.push_back(&group);
      left += group.routines.size() + group.steps.size();
    }
  }
  writeFile(folder / "program.h", headerOf(model, arrays, all));
  writeFile(folder / "program_table.cpp", tableOf(model, auxiliary, arrays, groups));

  auto group = all.begin();
  for (int file = 1; file <= files; ++file) {
    Lines lines = {"// Statements of the model and the groups that they run in, written by the translator.",
                   "",
                   "#include \"dataio/data_statements.h\"",
                   "#include \"dataio/sets.h\"",
                   "#include \"dataio/transfers.h\"",
                   "#include \"statements/generated.h\"",
                   "#include \"program.h\"",
                   "",
                   filled("namespace {} {", namespaceOf(model)),
                   ""};
    // Reckoned anew for each file, so that later files make up for an overlong group. With lengths
    // 50, 10, 20 and 10 in three files, the first share is 90 / 3 = 30 and the first group fills
    // it; then 40 / 2 = 20 takes the groups of 10 and 20, and the last file has the remaining 10.
    const std::size_t share = left / (files - file + 1);
    // A file takes at least one group while there are some, and the last takes all that remain,
    // whatever its share. When there are more files than groups, the rest are still written,
    // without groups.
    for (std::size_t taken = 0; group != all.end() && (taken == 0 || taken < share || file == files);
         ++group) {
      const std::size_t length = (*group)->routines.size() + (*group)->steps.size();
      addGroup(lines, **group);
      taken += length;
      left -= length;
    }
    lines.push_back("}");
    writeFile(folder / filled("program_{}.cpp", file), lines);
  }
}

}  // namespace translation
