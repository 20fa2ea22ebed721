// Environment files: the names and sizes of the variables of the linear system, and which of their components
// are exogenous.

#include "closure/environment_file.h"

#include "dataio/history.h"
#include "dataio/model_identity.h"
#include "registry/rxinc1.h"
#include "support/failure.h"
#include "support/files.h"
#include "support/messages.h"
#include "support/names.h"

void wren4(const std::filesystem::path& name, const Selection& exogenous) {
  Routine here{"WREN4"};
  {
    const har::Unnoticed quiet;
    har::Writer file(name, resultLayout());
    writeClosure(file, "Environment file", exogenous);
    file.close();
  }
  oviefn(" Saved Environment file", name);
}

void writeClosure(har::Writer& file, std::string_view kind, const Selection& exogenous) {
  wrcref(file);
  file.texts("XXWT", "How this file is written - ha or 4b",
             {file.layout() == har::Layout::Bare ? "4b" : "ha"}, 2);
  file.integers("XXVN", filled("{} Version number", kind), {1});
  wmodel(file, modelIdentity);
  ModelDescription model = describeModel(DescribedVariables::System, false);
  model.whichVariables.clear();
  write(file, model, Part::Variables);
  wrptr(file, "OREX", "Exogenous components", exogenous);
  wrptr(file, "ORND", "Endogenous components", exogenous.others());
}

void tellModelOf(har::Reader& file) {
  say(" INFORMATION FROM THE OLD FILE IS AS FOLLOWS:");
  const ModelIdentity identity = rmodel(file);
  say("\n THE UNDERLYING MODEL IS '{}'.\n  VERSION NUMBER IS {}\n   IDENTIFIER IS \b'{}'", identity.name,
      identity.version, identity.identifier);
}

Selection rden4(const std::filesystem::path& name) {
  Routine here{"RDEN4"};
  har::Reader file(name);
  const har::Unnoticed quiet;
  tellModelOf(file);
  refuseOtherModel(readModelDescription(file), name);
  return rptrd(file, "OREX", condensedVariables());
}

namespace {

/// The first difference between the variables of a file and those of the linear system; empty without one.
std::string difference(const ModelDescription& onFile) {
  const std::vector<int> variables = condensedVariables();
  if (onFile.variables.size() != variables.size()) {
    return filled(" The model has {} vector variables, but the old file has {}.", variables.size(),
                  onFile.variables.size());
  }
  for (std::size_t i = 0; i < variables.size(); ++i) {
    const std::string& name = rxinc1::vcnam(variables[i]);
    if (!sameName(onFile.variables[i], name)) {
      return filled(" Variable number {} of the model has name '{}' but on the old file its name is '{}'.",
                    i + 1, name, onFile.variables[i]);
    }
    if (const int components = rxinc1::ncp(variables[i]); onFile.components[i] != components) {
      return filled(" Variable '{}' of the model has length {} but on the old file its length is {}.", name,
                    components, onFile.components[i]);
    }
  }
  return {};
}

}  // namespace

void refuseOtherModel(const ModelDescription& onFile, const std::filesystem::path& file) {
  Routine here{"COMPAT"};
  const std::string found = difference(onFile);
  if (found.empty()) return;
  say("\n  ??ERROR reading old economic environment.");
  say("{}", found);
  say("\n (The environment on file '{}' is not compatible with your model.)\n"
      " (Giving up attempt to specify a closure.)",
      file.string());
  fail("E - Error in batch mode");
}
