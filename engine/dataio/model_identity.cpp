#include "dataio/model_identity.h"

#include "setup/command_file.h"
#include "support/messages.h"

namespace {

std::vector<std::string> readIdentity() {
  const std::string name = takeWord("model =").value_or("").substr(0, 8);
  const int version = takeInteger("version =").value_or(1);
  const Instruction* const statement = cmgnck("identifier =");
  const std::string identifier = statement ? statement->textFrom(3).substr(0, 60) : "";
  say(" (Model is '{}'.   Version number is {}.)", name, version);
  if (!identifier.empty()) say(" (Model identifier is\b '{}'.)", identifier);
  return {name, std::to_string(version), identifier};
}

}  // namespace

const std::vector<std::string>& modelIdentity() {
  static const std::vector<std::string> identity = readIdentity();
  return identity;
}
