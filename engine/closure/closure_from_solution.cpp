// Reads the closure of an earlier simulation. Its Solution file lists the backsolved variables too, which are
// never exogenous.

#include "closure/closure_from_solution.h"

#include "closure/environment_file.h"
#include "harfile/record_file.h"
#include "support/failure.h"
#include "support/messages.h"

Selection rdensl(const std::filesystem::path& solutionFile) {
  Routine here{"RDENSL"};
  har::Reader file(solutionFile);
  const har::Unnoticed quiet;
  if (file.layout() != har::Layout::HeaderArray) {
    say("\n %% The closure can't be taken from {}:\n     its layout is \"4b\", not \"ha\".",
        solutionFile.string());
    fail("E-Can only read HA Solution file");
  }
  tellModelOf(file);
  const ModelDescription model = readModelDescription(file);
  const std::vector<int> counts = file.integers("OREX").values;
  // The lists are read side by side below with one index, so they must be of equal length.
  if (counts.size() != model.variables.size() || model.variableStatus.size() != counts.size())
    failDamaged(solutionFile, "E-Count mismatch");

  ModelDescription system;  // its variables only
  Selection::Lists exogenous;
  for (std::size_t i = 0; i < counts.size(); ++i) {
    // Only variables with status "c" belong to the system to be solved. The others must have no
    // exogenous components; as their counts are zero, leaving them out takes nothing from the list
    // of component numbers read below.
    if (model.variableStatus[i] != "c") {
      if (counts[i] != 0) failDamaged(solutionFile, "E-Expect EXCMPFile=0");
      continue;
    }
    system.variables.push_back(model.variables[i]);
    system.components.push_back(model.components[i]);
    exogenous.counts.push_back(counts[i]);
  }
  exogenous.components = file.integers("OREL").values;
  const std::size_t variables = condensedVariables().size();
  // Gives the plainer message when the file has more variables than the current system and its own
  // system differs in size: 120 variables, 80 of them in the system, against 90 now. Other
  // mismatches are left to refuseOtherModel().
  if (model.variables.size() > variables && system.variables.size() != variables) {
    say("\n Sorry, the closure specified to use or modify is not\n  suitable since it relates to a model with\n  {} "
        "variables in the condensed system but the current model\n  has {} variables in the condensed system.",
        system.variables.size(), variables);
    fail("E-Inappropriate closure from Solution file");
  }
  refuseOtherModel(system, solutionFile);
  return Selection::from(condensedVariables(), exogenous, solutionFile);
}

Selection closureOfSimulation(const std::filesystem::path& solutionFile) {
  // Stays 0 unless the layout is bare, and so also chooses the reader below. The inner block
  // closes the file before it is opened again.
  std::size_t variables = 0;  // in the bare layout, where nothing tells the backsolved ones apart
  {
    const har::Unnoticed quietly;
    har::Reader file(solutionFile);
    if (file.layout() == har::Layout::Bare) variables = readModelDescription(file).variables.size();
  }
  if (variables == 0) return rdensl(solutionFile);
  // A larger number can't fit the current system. A smaller one isn't refused at this point but
  // goes on to rden4().
  if (const std::size_t own = condensedVariables().size(); variables > own) {
    say("\n The closure specified to use or modify is not\n suitable since it relates to a model with\n"
        " {} variables but the current model only has {} variables\n  in the condensed system.",
        variables, own);
    fail("E-Inappropriate closure");
  }
  return rden4(solutionFile);
}
