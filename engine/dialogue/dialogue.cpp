// The course of the dialogue, and the Command file that comes of it.

#include "dialogue/dialogue.h"

#include <algorithm>
#include <fstream>
#include <functional>
#include <iterator>
#include <span>
#include <tuple>

#include "closure/closure.h"
#include "closure/closure_files.h"
#include "dataio/coefficient_files.h"
#include "dataio/display_file.h"
#include "dataio/label_check.h"
#include "dataio/model_identity.h"
#include "dataio/text_array.h"
#include "dialogue/basic_options.h"
#include "dialogue/options_menu.h"
#include "plan/run_files.h"
#include "registry/assertions.h"
#include "registry/kgbas1.h"
#include "registry/rxinc1.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "setup/start.h"
#include "setup/statement_forms.h"
#include "statements/storage.h"
#include "support/answers.h"
#include "support/arithmetic.h"
#include "support/ask_file.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/file_register.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"
#include "support/text_file.h"

namespace {

/// By its first line the program knows a file that it may replace: nobody has written or changed it by hand.
std::string firstLineFor(std::string_view rest) {
  return filled("! This Command file was made from answers to the program's questions. [{}]",
                std::hash<std::string_view>{}(rest));
}

/// Whether a Command file of this name can be made.
bool canMake(const std::string& name) {
  std::string line;
  std::ifstream old(name);
  if (old && std::getline(old, line)) {
    const std::string rest{std::istreambuf_iterator<char>(old), {}};
    if (line != firstLineFor(rest)) {
      say(" There is a file \b'{}'\b already, which wasn't made from answers or has been changed since.",
          name);
      return false;
    }
  }
  return accepted([&name] { enterFile(FileUse::Written, "the new Command file", name); });
}

/// Shows a text in lines that are broken between words.
void explain(std::string_view text) {
  std::string line;
  for (const std::string& word : wordsOf(text)) {
    if (line.size() + word.size() > 70) {
      say("      {}", line);
      line.clear();
    }
    line += (line.empty() ? "" : " ") + word;
  }
  say("      {}", line);
}

/// Explains all statements, or those that begin like this with examples.
void showForms(std::string_view start) {
  const auto show = [start](const StatementForm& statement) {
    if (!sameName(statement.form.substr(0, start.size()), start)) return;
    if (statement.form.empty()) return say("\n {}", statement.about);
    say("  {}", statement.form);
    explain(statement.about);
  };
  std::ranges::for_each(statementForms, show);
  if (!start.empty()) std::ranges::for_each(extraForms, show);
}

/// Takes statements as the user types them, each on as many lines as it needs.
void typeStatements(std::string_view what) {
  say("\n Type in the {}, each ended by \";\".\n"
      " When there are no more press RETURN at the beginning of a line.",
      what);
  std::string text;
  while (true) {
    if (text.empty()) say("\n > Next statement (or ? for help)");
    const std::string line = ovincs();
    if (text.empty() && line.empty()) return;
    if (text.empty() && line.front() == '?') {
      showForms(trimmed(line.substr(1)));
      continue;
    }
    text += line + '\n';
    if (line.empty()) say(" (A statement ends with \";\".)");
    if (!line.ends_with(';')) continue;
    if (!readStatements(text)) refuseInBatch();
    text.clear();
  }
}

bool isAnyGiven(std::initializer_list<Phrase> phrases) {
  return std::ranges::any_of(phrases, isGiven);
}

/// Answers how to bring back what these hold now.
auto keep(auto&... values) {
  return [&values..., old = std::tuple(values...)] { std::tie(values...) = old; };
}

/// All that statements can have set before they are refused.
auto keepInstructions() {
  return keep(ovcm::statements, setup::options, settings, runFiles, coefficientFiles, displayFile, textLayout,
              modelIdentity, kgchel, kgincf::initialvalue, kgbas1::doasch, kgbas1::kelmarelementstyle,
              ovbas1::arithmeticproblemfatal, ovbas1::writesparseha, ovbas1::echosparseheaderreadswrites,
              ovbas1::writehav2char, closure::oldLuFile, closure::newLuFile, closure::newEnvironment,
              closure::information, closure::setsAndVariables);
}

}  // namespace

void askForCommandFile(CommandLine& line) {
  if (line.commandFile.empty() && !line.keys.empty()) return;  // they need one
  kgcop(line);
  if (!line.commandFile.empty()) return;
  say("\n %% You must use a Command file when there\n     are Equations in the KMD file.");
  say("\n Do you wish to make one by answering questions?    [Y/n]");
  if (ansck(" yn") == 'n') return;
  say("\n COMMAND FILE TO BE MADE\n -----------------------");
  const auto name = opsfl(canMake, ".cmf");
  if (!name) return;
  line.commandFile = ovcm::commandFile = *name;
  ovcm::isBeingMade = true;
  typeStatements("statements that you know already");
  withAnswers(nullptr, openNamedLog);
}

void withAnswers(Questions questions, const std::function<void()>& part) {
  while (ovcm::isBeingMade) {
    const int typed = static_cast<int>(ovcm::statements.size());
    if (questions) questions();
    const auto undo = keepInstructions();
    if (accepted(part)) return;

    const std::vector<Instruction> tried = ovcm::statements;
    undo();
    const auto isRefused = [&tried](const Instruction& statement) {
      return !statement.taken && tried[statement.number - 1].taken;
    };
    say("\n Please make your choice again.");
    bool mustType = std::ranges::none_of(ovcm::statements, isRefused);
    for (const Instruction& statement : ovcm::statements) {
      if (statement.number > typed || !isRefused(statement)) continue;
      say(" (The {} is dropped.)", nameOf(statement));
      mustType = true;  // the questions may not bring it back
    }
    drop(isRefused);
    if (!mustType) continue;
    const std::size_t before = ovcm::statements.size();
    typeStatements("statements that you want to add");
    for (Instruction& added : std::span(ovcm::statements).subspan(before)) added.mayBeLate = true;
  }
  part();
}

namespace {

/// Option NWT has Euler's steps corrected: how, is asked once for all of them.
void askCorrections() {
  if (!setup::options.newton.corrections) return;
  if (!isGiven("newton shock")) {
    say("\n Do you want to\n    give the usual shocks                        [u] or\n"
        "    add a Newton correction to the usual shocks  [c] ?");
    readStatements(std::string("newton shock = ") + (ansck("uc") == 'c' ? "yes ;" : "no ;"));
  }
  while (!isGiven("newton steps-per-euler")) {
    say("\n How many (if any) subsequent Newton corrections do you want?");
    const std::string answer = ovincs();
    if (const std::optional<int> number = ovctai(answer)) {
      readStatements(filled("newton steps-per-euler = {} ;", std::max(*number, 0)));
      if (!isGiven("newton extra-steps-at-end")) readStatements("newton extra-steps-at-end = 0 ;");
    } else {
      refuseInBatch();
      say(" Expecting an integer.");
    }
  }
}

/// Asks for the numbers of a statement, with blanks or commas between them. RETURN alone means the usual
/// ones, or no statement.
void askNumbers(std::string_view question, std::string_view statement, const std::string& usual,
                std::size_t most) {
  while (true) {
    messages::write(question, {});
    std::string typed = ovincs();
    if (typed.empty()) typed = usual;
    std::ranges::replace(typed, ',', ' ');
    const std::vector<std::string> numbers = wordsOf(typed);
    const bool areNumbers =
        std::ranges::all_of(numbers, [](const std::string& word) { return ovchtr(word).has_value(); });
    if (areNumbers && numbers.size() <= most) {
      if (!numbers.empty()) readStatements(filled("{} = {} ;", statement, typed));
      return;
    }
    refuseInBatch();
    say(" Expecting {}.", most == 1 ? "one number" : "one, two or three numbers");
  }
}

/// Corrected steps make one calculation.
void askSteps(bool areCorrected) {
  if (areCorrected) {
    return askNumbers("\n How many steps shall the calculation take?\n  (RETURN alone means 4.)", "steps",
                      "4", 1);
  }
  askNumbers(
      "\n How many steps shall the calculations take?  Type one, two or three numbers.\n"
      "  (RETURN alone means 2 4 6.)",
      "steps", "2 4 6", 3);
}

/// Only several calculations tell how accurate their results are; a debug switch shows each pass of one, too.
void askForAccuracyFile() {
  const auto isSeveral = [](const Instruction& statement) {
    return !statement.taken && statement.word(1) == "steps" && statement.wordsFrom(3).size() > 1;
  };
  const bool hasResults = debugs("results of each pass") || std::ranges::any_of(ovcm::statements, isSeveral);
  if (!hasResults || isGiven("extrapolation accuracy file")) return;
  say("\n Do you want an Extrapolation Accuracy file?  [y/N]  ");
  if (ansck(" yn") == 'y') readStatements("extrapolation accuracy file = yes ;");
}

/// How small a pivot may be. Who says nothing gets what suits most models.
void askForPivots() {
  if (isAnyGiven({"Harwell parameter", "use lu file"})) return;
  askNumbers(
      "\n  Type in the value of the Harwell parameter for the sparse matrix routines.\n"
      "  (It must be between zero and one. RETURN alone means 0.1.)",
      "Harwell parameter", "", 1);
}

}  // namespace

void askSolution() {
  if (!setup::options.simulation || !setup::options.equations || !rxinc1::pgdsim()) return;
  const bool isCorrected =  // which only Euler's steps can be
      setup::options.newton.corrections || isGiven("method = newton");
  if (!isGiven("method")) {
    if (isCorrected) {
      say("\n Which solution method do you want to use: euler [e] (the default)\n   or johansen [j] ?");
    } else {
      say("\n Which solution method do you want to use: gragg [g] (the default),\n"
          "   midpoint [m], euler [e] or johansen [j] ?");
    }
    const char letter = ansck(isCorrected ? " ej" : " gmej");
    readStatements(std::string("method = ") + (letter != ' ' ? letter : isCorrected ? 'e' : 'g') + " ;");
  }
  askCorrections();
  if (!isAnyGiven({"steps", "method = johansen"})) askSteps(isCorrected);
  askForAccuracyFile();
  askForPivots();
}

void askDescription() {
  if (isGiven("verbal description")) return;
  say("\n VERBAL DESCRIPTION");
  if (settings.fullPrompts) {
    say(" Type in the description, one line at a time, and\n"
        "     press RETURN after each line.\n  Each line can have at most 79 characters.\n"
        " After the last line is typed, press RETURN and then type\n"
        "**end               (followed by RETURN)\n at the beginning of the next line.");
  } else {
    say(" (Type '**end' to end it.)");
  }
  say(" ");
  std::string text;
  for (std::string line = ovincs(); !sameName(line, "**end"); line = ovincs()) {
    line = beginning(line, 79);
    line.resize(line.find_last_not_of("; ") + 1);  // a ";" there would end the description
    if (!line.empty()) text += '\n' + line;
  }
  readStatements("verbal description =" + text + ";");
}

namespace {

/// Writes all statements and notes where each stands.
void write(TextFile& file) {
  if (!file.open(ovcm::commandFile, TextFile::Mode::Create)) fail("E-Unable to open Command file");
  ovcm::lines = {""};
  const auto writeLines = [](std::string_view text) {
    ovcm::lines.emplace_back();
    for (const char c : text) {
      if (c == '\n') {
        ovcm::lines.emplace_back();
      } else {
        ovcm::lines.back() += c == '!' ? "!!" : std::string(1, c);
      }
    }
  };
  for (std::size_t i = 0; i < ovcm::statements.size(); ++i) {
    Instruction& statement = ovcm::statements[i];
    for (const ovcm::Remark& remark : ovcm::remarks) {
      if (remark.before == i + 1) ovcm::lines.push_back("! " + remark.line);
    }
    statement.line = static_cast<int>(ovcm::lines.size()) + 1;
    if (statement.word(1) == "verbal") {
      writeLines("verbal description =\n" + statement.word(4) + ';');
      continue;
    }
    std::string line;
    for (const std::string& word : statement.words) {
      if (line.size() + word.size() > 77) {
        writeLines(line);
        line = " ";
      }
      line += (line.empty() ? "" : " ") + word;
    }
    writeLines(line);
  }
  std::string rest;
  for (const std::string& line : std::span(ovcm::lines).subspan(1)) rest += line + '\n';
  ovcm::lines.front() = firstLineFor(rest);
  for (const std::string& line : ovcm::lines) file.writeLine(line);
}

/// What came too late for this run would change the next one.
void dropLate() {
  for (const Instruction& statement : ovcm::statements) {
    if (statement.mayBeLate)
      say(" (The {} makes no difference in this run and is dropped.)", nameOf(statement));
  }
  drop(&Instruction::mayBeLate);
}

}  // namespace

void writeCommandFile() {
  if (!ovcm::isBeingMade) return;
  if (setup::options.simulation) dropLate();  // else the run has yet to take its closure
  TextFile file;
  write(file);
  file.close();
  ovcm::isBeingMade = false;
}

void keepAnswers() {
  if (!ovcm::isBeingMade || ovcm::statements.empty()) return;
  failureOf([] {  // the run has failed already
    TextFile file;
    write(file);
    file.keepIncomplete();  // beside an earlier one: the user may have gone on with that by hand
  });
}
