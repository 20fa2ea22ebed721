// Reads the closure of an earlier simulation. Its Solution file lists the backsolved variables too, which are
// never exogenous.

#include "closure/closure_from_solution.h"

#include "registry/model_description.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

struct FileClosure {
  std::vector<std::string> variables;  ///< those of the linear system
  std::vector<int> components;
  Selection::Lists exogenous;
};

FileClosure closureOn(har::Reader& file) {
  require(file.texts("XXWT") == std::vector<std::string>{"ha"}, "E-Can only read HA Solution file");
  const ModelDescription model = readModelDescription(file);
  const std::vector<int> counts = file.integers("OREX").values;
  if (counts.size() != model.variables.size() || model.variableStatus.size() != counts.size())
    fail("E-Count mismatch");
  FileClosure closure;
  for (std::size_t i = 0; i < counts.size(); ++i) {
    if (model.variableStatus[i] != "c") {
      require(counts[i] == 0, "E-Expect EXCMPFile=0");
      continue;
    }
    closure.variables.push_back(model.variables[i]);
    closure.components.push_back(model.components[i]);
    closure.exogenous.counts.push_back(counts[i]);
  }
  closure.exogenous.components = file.integers("OREL").values;
  return closure;
}

/// Whether the file's variables are those of the model. The user is told of the first difference.
bool compat(const FileClosure& closure, const std::vector<int>& variables) {
  if (closure.variables.size() != variables.size()) {
    say("\n Sorry, the closure specified to use or modify is not\n  suitable since it relates to a model "
        "with");
    say("  {} variables in the condensed system but the current model\n  has {} variables in the condensed "
        "system.",
        closure.variables.size(), variables.size());
    return false;
  }
  for (std::size_t i = 0; i < variables.size(); ++i) {
    const std::string& name = rxinc1::vcnam(variables[i]);
    const int components = rxinc1::ncp(variables[i]);
    if (!sameName(closure.variables[i], name)) {
      say("\n The model's variable number {} has name '{}'\n  but on the old file its name is '{}'.", i + 1,
          name, closure.variables[i]);
      return false;
    }
    if (closure.components[i] != components) {
      say("\n The model's variable '{}' has length {}\n  but on the old file its length is {}.", name,
          components, closure.components[i]);
      return false;
    }
  }
  return true;
}

}  // namespace

Selection rdensl(const std::filesystem::path& solutionFile) {
  Routine here{"RDENSL"};
  har::Reader file(solutionFile);
  const FileClosure closure = closureOn(file);
  std::vector<int> variables = condensedVariables();
  if (!compat(closure, variables)) {
    say("\n (The environment on file\b '{}' is not compatible with your model.)", solutionFile.string());
    fail("E-Inappropriate closure from Solution file");
  }
  return Selection::from(std::move(variables), closure.exogenous);
}
