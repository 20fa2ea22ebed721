// Added statements go the way of the model's own: their declarations and items stand in the registry behind
// the model's, so that the plan of a pass knows what they need, and the same routines carry them out.

#include "extra/extra_statements.h"

#include <algorithm>
#include <variant>

#include "dataio/data_statements.h"
#include "dataio/sets.h"
#include "dataio/transfers.h"
#include "extra/registered_model.h"
#include "parser/registration.h"
#include "parser/statements.h"
#include "registry/elements.h"
#include "registry/rxinc5.h"
#include "setup/command_file.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"

namespace {

using Reader = language::StatementReader;
using Kind = language::Statement::Kind;

/// A write or display. Elements that it names are looked for as soon as their sets are known.
struct Output {
  axs::DataStatement record;
  // Runs parallel to the elements and sets of the record: place k is the same argument in all
  // three.
  std::vector<language::Argument> arguments;
  Instruction source;  ///< in the Command file
};
struct Transfer {
  int number;
};
// Filled by enterNew() and gone through in the same order by kgdeac() in each pass. An element
// position found in one pass stays in its Output for the next.
std::vector<std::variant<axs::SetStatement, axs::SubsetStatement, Output, Transfer>> extraStatements;

// Must hold every keyword that kgpeac() asks takeAll() for: the search there uses what it finds
// without testing for the end of this table.
constexpr std::pair<std::string_view, void (Reader::*)()> keywords[]{
    {"xfile", &Reader::file},
    {"xset", &Reader::set},
    {"xsubset", &Reader::subset},
    {"xwrite", &Reader::write},
    {"xdisplay", &Reader::display},
    {"xtransfer", &Reader::transfer},
    {"xpostsim", &Reader::postSimulationSection}};

/// Gives a statement the next item number and notes what it needs.
int addItem(StatementKind kind, int numberOfKind, bool postSimulation, const std::vector<int>& needs = {}) {
  using namespace rxinc5;
  // These tables run parallel, one row for each item. Every one must grow here, or the item
  // numbers of later statements would point to different rows in different tables.
  igtp.push_back(kind);
  igtbn.push_back(numberOfKind);
  igpostsim.push_back(postSimulation);
  iglno.push_back(0);
  igfile.push_back(0);
  doig.push_back(false);
  csrig.push_back(needs);
  return numig();
}

void addOutput(const language::Model& model, language::Statement statement, const Instruction& source) {
  using namespace rxinc5;
  const std::vector<int> needs{language::subjectNumber(statement)};
  if (statement.kind == Kind::Write) {
    language::enterWrite(statement);
    // enterWrite() must come first: numwr() is then the number of this very write. The item number
    // goes into the statement before dataRecord() makes the record from it, which is why the
    // statement is a copy.
    statement.item = addItem(StatementKind::Write, numwr(), statement.postSimulation, needs);
  } else {
    statement.item = addItem(StatementKind::Display, numds() + 1, statement.postSimulation, needs);
  }
  extraStatements.emplace_back(Output{language::dataRecord(model, statement), statement.target, source});
}

void addTransfer(const language::Statement& statement) {
  language::enterTransfer(statement);
  // As with writes, the transfer is entered first, so that numtr() is its number here and in the
  // line below.
  addItem(StatementKind::Transfer, rxinc5::numtr(), statement.postSimulation);
  extraStatements.emplace_back(Transfer{rxinc5::numtr()});
}

/// Enters in the registry what a Command file has added to the model. sources tells where each statement
/// stands there; the model's own come first and have none.
void enterNew(const language::Model& model, const std::vector<const Instruction*>& sources) {
  using namespace rxinc5;
  // The model was made from the registry, so its first numfl() files are registered already. With
  // 5 of them the loop starts at index 5, the sixth file. The start is taken once, so it doesn't
  // matter that the registry grows meanwhile. Sets and subsets are treated alike.
  for (std::size_t i = numfl(); i < model.files.size(); ++i) {
    language::FileDeclaration file = model.files[i];
    file.actualName = fileNameIn(file.actualName);
    language::enter(file);
  }
  for (std::size_t i = numst(); i < model.sets.size(); ++i) {
    language::enter(model.sets[i]);
    // The mark 'u' stays, since registeredModel() takes it for a set whose elements have no names.
    if (stelst(numst()) != 'u') stelst(numst()) = 'k';
    // Tables beside the set's own entry: they get one row per new set to stay in step with the set
    // numbers.
    ssz.push_back(-1);
    stist.push_back(0);
  }
  for (std::size_t i = numss(); i < model.subsets.size(); ++i) {
    language::enter(model.subsets[i]);
    ssmpst.push_back(0);
  }
  // Files, sets and subsets are in the registry by now, so what the statements refer to has its
  // number. sources must be as long as the formulas, which kgpeac() sees to after each statement.
  for (std::size_t i = 0; i < model.formulas.size(); ++i) {
    // A null source marks a read, write or transfer that came from the registry. Entering it would
    // double it.
    if (!sources[i]) continue;
    const language::Statement& statement = model.formulas[i];
    if (statement.kind == Kind::Set) {
      const language::SetDeclaration& set = numbered(model.sets, statement.number);
      // The parameters of the set go along as needs, so that the plan can have their values ready
      // before the set is made.
      addItem(StatementKind::Set, set.number, set.postSimulation, language::parametersOf(set));
      extraStatements.emplace_back(language::setRecord(set));
    } else if (statement.kind == Kind::Subset) {
      const language::SubsetDeclaration& subset = numbered(model.subsets, statement.number);
      addItem(StatementKind::Subset, subset.number, subset.postSimulation);
      extraStatements.emplace_back(language::subsetRecord(model, subset));
    } else if (statement.kind == Kind::Transfer) {
      addTransfer(statement);
    } else {
      // What is left is a write or a display. The instruction is copied into the Output, because a
      // wrong element name may only be found in a later pass and must still be shown where it
      // stands.
      addOutput(model, statement, *sources[i]);
    }
  }
}

/// Elements are looked for as soon as their sets are known, also for what is written after the simulation.
void findElements(const Pass& pass, Output& output) {
  for (std::size_t k = 0; k < output.arguments.size(); ++k) {
    const std::string& name = output.arguments[k].name;
    // A reference: the position found goes straight into the record that kgscrs() gets.
    int& element = output.record.elements[k];
    const int set = output.record.sets[k];
    // Skips an argument without a name, one found in an earlier pass, and one whose set isn't
    // fixed in this pass. The last is tried again when the statement is next carried out.
    if (name.empty() || element > 0 || !pass.fixesSets(rxinc5::stpostsim(set))) continue;
    element = rxinc5::elementPosition(set, name);
    if (element > 0) continue;
    takeUp(output.source);
    // The name is sought with its quotes, so that a short name isn't found inside a longer word of
    // the statement.
    reach(1, output.source.text.find('"' + name + '"'));
    cmsep();
    say(" Element '{}' is not an element of set '{}'.", name, rxinc5::stnm(set));
    sayElements(set);
    ovmanref::manreftt("ovd2.4.2.4");
    fail("E-Subset declaration not satisfied");
  }
}

// One overload for each alternative of the variant. Only this one changes its statement, since it
// fills in element positions; that must happen before the record is handed on.
void carryOut(const Pass& pass, Output& output) {
  findElements(pass, output);
  kgscrs(pass, output.record);
}
void carryOut(const Pass& pass, const axs::SetStatement& statement) {
  kgst(pass, statement);
}
void carryOut(const Pass& pass, const axs::SubsetStatement& statement) {
  kgniss(pass, statement);
}
void carryOut(const Pass& pass, const Transfer& transfer) {
  kgtrhd(pass, transfer.number);
}

}  // namespace

// Works in two stages. The statements are first read into a model made from the registry, which
// grows with each, so that later ones can refer to what earlier ones declare. Only when none has a
// mistake does enterNew() carry the additions over to the registry.
void kgpeac() {
  Routine here{"KGPEAC"};
  say("\n [Starting to check \"extra\" statements on the Command file.]\n");
  language::Model model = registeredModel();
  // Empty at first: the loop assigns each statement to it, so that one reader goes through all of
  // them with the same model.
  language::Scanner scanner("", language::Dialect::CommandFile);
  Reader reader(model, scanner);
  bool ok = true;
  // Null for each formula that the registry gave; the loop appends the rest.
  std::vector<const Instruction*> sources(model.formulas.size());
  // Must be taken before enterNew(), which raises the number; the difference is what the debug
  // lines show as new.
  const int subsets = rxinc5::numss();
  const auto statements =
      takeAll({"xfile", "xset", "xsubset", "xwrite", "xdisplay", "xtransfer", "xpostsim"});
  for (const Instruction* statement : statements) {
    const std::string& keyword = statement->words.front();
    // Scanning begins behind the keyword, at position 6 for xwrite, but in the whole text of the
    // statement.
    scanner = language::Scanner(statement->text, language::Dialect::CommandFile, keyword.size());
    const auto read = std::ranges::find(keywords, keyword, [](const auto& one) { return one.first; })->second;
    for (const language::Complaint& mistake : reader.mistakesIn([&] { (reader.*read)(); })) {
      takeUp(*statement);
      reach(1, mistake.position);
      cmsep(mistake.isSyntax ? "Syntax" : "Semantic");
      language::tell(mistake);
      ok = false;
    }
    // Only places beyond the old length get this statement. If there were 40 formulas and it added
    // one, index 40 points to it; if it added none, nothing changes.
    sources.resize(model.formulas.size(), statement);
  }
  // Tested after the loop, so that one run shows the mistakes of all statements.
  if (!ok) {
    say("\n %% Stopping because errors have been found in\n"
        "  the \"extra\" Kelmar-like statements on the Command file.");
    fail("E-Errors found in \"extra\" statements on Command file");
  }
  enterNew(model, sources);
  if (debugs("extra statements")) {
    const auto count = [&statements](std::string_view keyword) {
      return std::ranges::count(statements, keyword,
                                [](const Instruction* one) { return one->words.front(); });
    };
    // Counted by the registry and not by keyword, as the number of new subsets need not be that of
    // the xsubset statements.
    const auto newSubsets = rxinc5::numss() - subsets;
    say(" NEXFL={}, NEXIG={}\n NEXST={}, NEXSS={}\n NEXWR={}, NEXDS={}\n NEXTR={}", count("xfile"),
        std::ssize(statements) - count("xpostsim") - count("xsubset") + newSubsets, count("xset"), newSubsets,
        count("xwrite"), count("xdisplay"), count("xtransfer"));
    for (const auto& [table, number] : {std::pair{"ST", rxinc5::numst()},
                                        {"SS", rxinc5::numss()},
                                        {"IG", rxinc5::numig()},
                                        {"FL", rxinc5::numfl()},
                                        {"WR", rxinc5::numwr()},
                                        {"TR", rxinc5::numtr()}})
      say(" [NUM{}={}, MMN{}={}]", table, number, table, number);  // tables are as large as they must be
  }
  say("\n [Finished checking \"extra\" statements on the Command file.]\n");
}

void kgdeac(const Pass& pass) {
  Routine here{"KGDEAC"};
  // Not const, because findElements() stores positions in the outputs.
  for (auto& statement : extraStatements) {
    std::visit([&pass](auto& one) { carryOut(pass, one); }, statement);
  }
}

bool hasExtraStatements() {
  return !extraStatements.empty();
}

bool extraFilesForSimulation() {
  return std::ranges::any_of(extraStatements, [](const auto& statement) {
    const auto* const output = std::get_if<Output>(&statement);
    // Displays, outputs without a file number and those after the simulation don't count. One
    // write that passes all three tests is enough.
    return output && output->record.kind != StatementKind::Display && output->record.file > 0 &&
           !output->record.postSimulation;
  });
}
