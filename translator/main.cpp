// translate DESCRIPTION... --out DIR: writes the model's half of the program from its description.

#include <filesystem>
#include <string_view>
#include <vector>

#include "read_model.h"
#include "support/failure.h"
#include "support/messages.h"

int main(int count, char** words) {
  std::vector<std::filesystem::path> description;
  std::filesystem::path out;
  for (int i = 1; i < count; ++i) {
    if (std::string_view(words[i]) == "--out" && i + 1 < count) {
      out = words[++i];
    } else {
      description.emplace_back(words[i]);
    }
  }
  if (description.empty() || out.empty()) {
    say("translate DESCRIPTION... --out DIR");
    return 2;
  }
  try {
    const language::Model model = readModel(description);
    say("{}: {} formulas, {} equations, {} backsolves", model.name, model.formulas.size(),
        model.equations.size(), model.backsolves.size());
  } catch (const Failure&) {
    return 1;
  }
}
