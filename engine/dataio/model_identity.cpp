// The identity of the model, in the Command file and on binary files.

#include "dataio/model_identity.h"

#include "setup/command_file.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {
// Fills modelIdentity from an Equations file or from statements of the Command file, and carries
// an identity to and from the header MODL. wmodel and rmodel mirror each other, so a change of
// order or width in one must be made in the other. The bare layout has one record of name, version
// and identifier; the Header Array layout has three texts.
constexpr std::size_t nameWidth = 8, identifierWidth = 60;
}

void takeModelIdentity(const std::filesystem::path& equationsFile) {
  if (!equationsFile.empty()) {
    har::Reader file(equationsFile);
    modelIdentity = rmodel(file);
    return;
  }
  // A missing statement isn't an error: name and identifier become empty and the version 1.
  // Cutting to 8 and 60 characters fits the values to the fields that wmodel writes.
  modelIdentity.name = takeWord("model =").value_or("").substr(0, nameWidth);
  modelIdentity.version = takeInteger("version =").value_or(1);
  const Instruction* const statement = cmgnck("identifier =");
  modelIdentity.identifier = statement ? statement->textFrom(3).substr(0, identifierWidth) : "";
  say(" (Model is '{}'.   Version number is {}.)", modelIdentity.name, modelIdentity.version);
  if (!modelIdentity.identifier.empty()) say(" (Model identifier is\b '{}'.)", modelIdentity.identifier);
}

void wmodel(har::Writer& file, const ModelIdentity& identity) {
  Routine here{"WMODEL"};
  if (file.layout() == har::Layout::Bare) {
    file.bare("MODL").record(RecordWriter()
                                 .text(identity.name, nameWidth)
                                 .integer(identity.version)
                                 .text(identity.identifier, identifierWidth));
    return;
  }
  // The header holds texts, so the version goes in as digits, which rmodel has to turn back into a
  // number.
  file.texts("MODL", "Model name, version number and model identifier",
             {identity.name, std::to_string(identity.version), identity.identifier}, identifierWidth);
}

ModelIdentity rmodel(har::Reader& file) {
  Routine here{"RMODEL"};
  if (file.layout() == har::Layout::Bare) {
    har::BareReader bare = file.bare("MODL");
    RecordReader record = bare.record();
    const std::string name = record.text(nameWidth);
    const int version = record.integer();
    const std::string identifier = record.text(identifierWidth);
    // The text fields have a fixed width, so blanks at their ends aren't part of the value.
    return {std::string(withoutTrailingBlanks(name)), version,
            std::string(withoutTrailingBlanks(identifier))};
  }
  const std::vector<std::string> texts = file.texts("MODL", 3);
  const std::optional<int> version = ovctai(texts[1]);
  if (!version) {
    say("\n %% The version of the model on file {}\n    is '{}', which isn't a whole number.",
        file.path().string(), texts[1]);
    fail("E-Problem getting model version number");
  }
  return {texts[0].substr(0, nameWidth), *version, texts[2]};
}
