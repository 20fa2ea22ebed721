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
    // Closing before the message below means that the file is reported as saved only once it has
    // been finished.
    file.close();
  }
  oviefn(" Saved Environment file", name);
}

// Writes into a file that the caller has opened and must close, so a caller can add headers of its
// own afterwards. The description of the variables is what refuseOtherModel() later compares with
// the current model.
void writeClosure(har::Writer& file, std::string_view kind, const Selection& exogenous) {
  wrcref(file);
  ovflwt(file);
  file.integers("XXVN", filled("{} Version number", kind), {1});
  wmodel(file, modelIdentity);
  ModelDescription model = describeModel(DescribedVariables::System, false);
  model.whichVariables.clear();
  write(file, model, Part::Variables);
  // The two lists complement each other. rden4() reads just the exogenous one, as the endogenous
  // components follow from it.
  wrptr(file, "OREX", "Exogenous components", exogenous);
  wrptr(file, "ORND", "Endogenous components", exogenous.others());
}

void tellModelOf(har::Reader& file) {
  say(" INFORMATION FROM THE OLD FILE IS AS FOLLOWS:");
  const ModelIdentity identity = rmodel(file);
  say("\n THE UNDERLYING MODEL IS '{}'.\n  VERSION NUMBER IS {}\n   IDENTIFIER IS \b'{}'", identity.name,
      identity.version, identity.identifier);
}

// Opens the file, tells its model, compares the variables and only then reads the closure. The
// result is a selection over the condensed variables of the current model.
Selection rden4(const std::filesystem::path& name) {
  Routine here{"RDEN4"};
  har::Reader file(name);
  const har::Unnoticed quiet;
  // Told before any check, so the user learns which model the file belongs to even when it is
  // refused.
  tellModelOf(file);
  const ModelDescription onFile = readModelDescription(file);
  // A file with more variables than the condensed system gets this message of its own. One with
  // fewer passes here and is caught by the comparison of numbers in refuseOtherModel().
  if (const std::size_t variables = condensedVariables().size(); onFile.variables.size() > variables) {
    say("\n The closure specified to use or modify is not\n suitable since it relates to a model with\n {} variables but "
        "the current model only has {} variables\n  in the condensed system.",
        onFile.variables.size(), variables);
    fail("E-Inappropriate closure");
  }
  // Must precede the reading of OREX, which is interpreted with the current model's variables and
  // would be given to the wrong components if names, order or lengths differed.
  refuseOtherModel(onFile, name);
  return rptrd(file, "OREX", condensedVariables());
}

namespace {

/// What the model's own description is called beside an old file.
constexpr std::string_view own = "Equations";

/// Tells the first difference between the variables of a file and those of the linear system, if there is
/// one.
bool tellDifference(const ModelDescription& onFile, const std::string& file) {
  const std::vector<int> variables = condensedVariables();
  // The heading is printed just when a difference turns up, so a file that matches causes no
  // output.
  const auto begin = [&file] {
    say("\n  ??ERROR reading old economic environment.\n Some information on the old file\b '{}'\n is incompatible "
        "with the corresponding \n information on the original '{}' file.",
        file, own);
  };
  // Comes first because the loop below uses one index for both lists and relies on their being
  // equally long.
  if (onFile.variables.size() != variables.size()) {
    begin();
    say(" The '{}' file shows the model has {} vector variables \n  but the information on old file\b '{}' \n is that "
        "there are {} vector variables.",
        own, variables.size(), file, onFile.variables.size());
    return true;
  }
  for (std::size_t i = 0; i < variables.size(); ++i) {
    const std::string& name = rxinc1::vcnam(variables[i]);
    const int components = rxinc1::ncp(variables[i]);
    // Variables are compared position by position, so a file with the same variables in another
    // order is refused as well. The message counts positions from 1.
    if (!sameName(onFile.variables[i], name)) {
      begin();
      say(" The '{}' file indicates that variable number {}\n has name '{}'\n  but the information on old file\b '{}' "
          "\n is that its name is '{}'.",
          own, i + 1, name, file, onFile.variables[i]);
      return true;
    }
    // Names can agree while lengths don't, for example when a set has 10 elements now but had 8
    // when the file was written.
    if (onFile.components[i] != components) {
      begin();
      say("\n The '{}' file indicates that variable '{}'\n has length {}\n  but the information on old file\b '{}' \n "
          "is that its length is {}.",
          own, name, components, file, onFile.components[i]);
      return true;
    }
  }
  return false;
}

}  // namespace

// Returns quietly when everything agrees. Otherwise tellDifference() has already printed the
// details, and this adds the conclusion and ends with a failure.
void refuseOtherModel(const ModelDescription& onFile, const std::filesystem::path& file) {
  Routine here{"COMPAT"};
  if (!tellDifference(onFile, file.string())) return;
  say("\n (The environment on file '{}' is not compatible with your model.)\n"
      " (Giving up attempt to specify a closure.)",
      file.string());
  fail("E - Error in batch mode");
}
