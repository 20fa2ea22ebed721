// The program options menu and its sub-menu for displays. An option is a code of three letters; "-" before it
// takes it back. What the user has chosen is kept as the statements that it stands for.

#include "dialogue/options_menu.h"

#include <algorithm>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "dataio/display_file.h"
#include "dataio/number_input.h"
#include "dialogue/basic_options.h"
#include "dialogue/option_help.h"
#include "dialogue/whole_number.h"
#include "support/answers.h"
#include "support/ask_file.h"
#include "support/failure.h"
#include "support/log.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/report_file.h"
#include "support/settings.h"
#include "support/text_file.h"

namespace {

struct Option {
  std::string_view code, statement;
  std::string_view on, off;  ///< its value when the option is selected, or taken back; may be none
  std::string_view selected, takenBack;       ///< what the user is told, with {} for a number
  bool inEffect = false;                      ///< if the user says nothing
  std::string (*ask)(int current) = nullptr;  ///< for the value, instead of on
  int usual = 0;                              ///< number that holds if the user gives none
};

std::string askFigures(int) {
  say("\n Input number of figures required");
  return std::to_string(std::max(0, ovinnt()));
}
std::string askSubintervals(int) {
  say("\n How many subintervals?");
  return std::to_string(ovinim(2));
}
std::string askWidth(int current) {
  say("\n Please enter new page width (between 70 and 200).\n  (Current value is {}.)", current);
  return std::to_string(ovbet(70, 200));
}
std::string askLength(int current) {
  say("\n Please enter new page length (at least 20).\n  (Current value is {}.)", current);
  return std::to_string(ovinim(20));
}
std::string askDecimals(int current) {
  say("\n Please enter number of figures after the decimal place (between 0 and 10).\n"
      "  (Current value is {}.)",
      current);
  return std::to_string(ovbet(0, 10));
}

/// The numbers of debug switches. Those that don't exist are passed over.
std::string askDebugSwitches(int) {
  constexpr int last = static_cast<int>(kgdebg::debg.size()) - 1;
  say("\n Setting DEBUG options\n\n Enter the total number of DEBUG options:");
  const int total = ovbet(0, last);
  say("\n Enter the list of DEBUG numbers:");
  std::string numbers;
  for (const int number : ovini2(terminalLines(), total)) {
    if (number >= 1 && number <= last) {
      numbers += std::to_string(number) + ' ';
      continue;
    }
    say(" DEBUG option number {} is invalid and has been ignored.", number);
    refuseInBatch();
  }
  return numbers;
}

constexpr Option options[] = {
    {"eaa", "EAA", "yes", "no", "Echoing all activity", "Not echoing all activity"},
    {"cpu", "CPU", "yes", "no", "Reporting CPU times", "Not reporting CPU times"},
    {"nrp", "NRP", "yes", "no", "Not reusing pivots", "Reusing pivots"},
    {"nir", "NIR", "yes", "no", "Not doing iterative refinement", "Doing iterative refinement"},
    {"iz1", "IZ1", "yes", "no", "Ignoring zero coefficients in step 1",
     "Not ignoring zero coefficients in step 1", true},
    {"kz2", "KZ2", "yes", "no", "Keeping zero coefficients in steps 2,3 etc",
     "Not keeping zero coefficients in steps 2,3 etc"},
    {"neq", "NEQ", "yes", "no", "Not doing equations", "Doing equations"},
    {"nds", "NDS", "yes", "no", "Not doing displays", "Doing displays"},
    {"nwr", "NWR", "yes", "no", "Not doing writes", "Doing writes"},
    {"nas", "NAS", "yes", "no", "Not checking assertions", "Will check assertions"},
    {"nud", "NUD", "yes", "no", "Not doing updates", "Doing updates"},
    {"nsm", "simulation", "no", "yes", "Not doing simulation", "Doing simulation"},
    {"nwe", "NWE", "yes", "no", "Warnings will not be given re how well equations are solved",
     "Warnings will be given re how well equations are solved"},
    {"m28", "M28", "yes", "no", "Will use MA28 routines to solve equations",
     "Will use MA48 routines to solve equations"},
    {"sui", "SUI", "yes", "no", "Saving updated values of data initialised via formula(initial)s",
     "Not saving updated values of data initialised via formula(initial)s"},
    {"nwt", "NWT", "yes", "no", "Will use Newton's method to solve equations",
     "Will not use Newton's method to solve equations"},
    {"rqf", "RQF", "", "", "Default figures of accuracy changed", "Not changing default figures of accuracy",
     false, askFigures},
    {"ssi", "subintervals", "", "", "More than one subinterval", "Only one subinterval", false,
     askSubintervals},
    {"crn", "check-on-read all", "no", "", "Check-on-read turned off",
     "Check-on-read reverts to the default checks"},
    {"crw", "check-on-read all", "warn", "", "Check-on-read discrepancies generate warnings",
     "Check-on-read reverts to the default checks"},
    {"crf", "check-on-read all", "yes", "", "Check-on-read discrepancies are fatal",
     "Check-on-read reverts to the default checks"},
    {"deb", "debug options", "", "", "Debug options selected", "", false, askDebugSwitches},
    {"whs", "WHS", "yes", "no", "Writing Header Arrays in sparse format",
     "Not writing Header Arrays in sparse format", true},
    {"esh", "ESH", "yes", "no", "Echoing sparse header reads and writes",
     "Not echoing sparse header reads and writes"},
};

constexpr Option displayOptions[] = {
    {"dws", "DWS", "yes", "no", "Doing displays and terminal writes at all steps",
     "Not doing displays and terminal writes at all steps"},
    {"twc", "TWC", "yes", "no", "Terminal writes will be in column order",
     "Terminal writes will be in row order"},
    {"dpw", "display width", "", "", "Display page width changed to {}",
     "Resetting display page width to its default value of {}", false, askWidth, constants::pageWidth},
    {"dpl", "display length", "", "", "Display page length changed to {}",
     "Resetting display page length to its default value of {}", false, askLength, constants::pageLength},
    {"ddc", "display decimals", "", "", "Resetting number of figures after decimal point indisplays to {}",
     "Resetting number of figures after decimal point in displays to {}", false, askDecimals, 6},
    {"dpn", "DPN", "yes", "no", "Will start a new page on display file only when needed",
     "Each coefficient displayed will start on a new page", true},
    {"d1c", "D1C", "yes", "no", "Any one dimensional array will be displayed as a column",
     "Any one dimensional array will be displayed as a row"},
    {"doi", "DOI", "yes", "no", "\"Identical\" messages will be not be given in displays",
     "\"Identical\" messages will be given in displays"},
    {"nel", "NEL", "yes", "no", "Element labels will not be written onROW_ORDER or COL_ORDER text files",
     "Element labels will be written onROW_ORDER or COL_ORDER text files."},
};

/// What the user has chosen, by the beginning of the statement.
struct Choice {
  std::string_view code;
  bool selected;
  std::string value;
};
std::map<std::string_view, Choice> choices;

/// Carries out an option of a table and confirms it. False when there is no such option.
bool choose(std::span<const Option> table, std::string_view code, bool select) {
  const auto option = std::ranges::find(table, code, &Option::code);
  if (option == table.end() || (!select && option->takenBack.empty())) return false;
  const auto known = choices.find(option->statement);
  std::string value(select ? option->on : option->off);
  if (select && option->ask)
    value = option->ask(known == choices.end() ? option->usual
                                               : ovctip(known->second.value).value_or(option->usual));
  choices.erase(option->statement);
  if (!value.empty()) choices[option->statement] = {option->code, select, value};
  messages::write(select ? option->selected : option->takenBack,
                  {value.empty() ? std::to_string(option->usual) : value});
  return true;
}

std::string_view mark(std::string_view code) {
  if (code == "cr") return choices.contains("check-on-read all") ? "-->" : "   ";
  if (code == "svx") return dialogue::selectsFollowed ? "-->" : "   ";
  for (const auto& [statement, choice] : choices) {
    if (choice.code == code) return choice.selected && choice.value != "0" ? "-->" : "   ";
  }
  for (const std::span<const Option> table :
       {std::span<const Option>(options), std::span<const Option>(displayOptions)}) {
    const auto option = std::ranges::find(table, code, &Option::code);
    if (option != table.end() && option->inEffect) return "-->";
  }
  return "   ";
}

/// A line of a screen, whose blanks count.
void sayLine(const std::vector<std::string_view>& parts) {
  std::string line;
  for (const std::string_view part : parts) line += part;
  say("{}", line);
}

void showTop(std::string_view title, std::size_t indent) {
  say("\n\n {}\n\n", std::string(60, '+'));
  sayLine({std::string(indent, ' '), title, " OPTIONS"});
  sayLine({std::string(13, ' '), "( --> indicates those in effect )"});
}

struct ScreenLine {
  std::string_view left, leftText;    ///< code and text of an option
  std::string_view right, rightText;  ///< the code with its blanks
};
constexpr ScreenLine screen[] = {
    {"", "", " CMF ", "Take inputs from a Command file"},
    {"EAA", "Echo all activity", "   SVX ", "Select variables on XAC file (later)"},
    {"CPU", "Report CPU times", "   RQF ", "Required figures agreement (extrap)"},
    {"NRP", "Don't reuse pivots", " NIR ", "Don't do solution iterative refinement"},
    {"", "", " IZ1 ", "Ignore zero coefficients in step 1"},
    {"", "", " KZ2 ", "Keep zero coefficients in steps 2,3 etc"},
    {"NEQ", "Do no equations", " NWE ", "Don't warn how well equations solved"},
    {"NDS", "Do no displays", " SSI ", "Several subintervals; extrap after each"},
    {"NWR", "Do no writes", " M28 ", "Use MA28 routines (rather than MA48)"},
    {"NAS", "Do no assertions", " SUI ", "Save updated formula(initial) data"},
    {"NUD", "Do no final updates", "", "           Extra Options Screen"},
    {"NSM", "Don't do simulation", "", "           --------------------"},
    {"NWT", "Use Newton's method", "", "   DTO Display, Terminal/Text write Options"},
    {"CR", "Check-on-read options", "", ""},
};

void kgdop() {
  showTop("KELMAR-GENERATED PROGRAM", 19);
  say("");
  sayLine({"  ", basicMark("bat"), " BAT Run in batch          ", basicMark("sti"),
           " STI Take inputs from a Stored-input file"});
  sayLine({"  ", basicMark("bpr"), " BPR Brief prompts         ", basicMark("sif"),
           " SIF Store inputs on a file"});
  sayLine({"  ", basicMark("log"), " LOG Output to log file    ", basicMark("asi"),
           " ASI Add to incomplete Stored-input file"});
  for (const ScreenLine& line : screen) {
    std::string left;
    if (!line.left.empty())
      left = "  " + std::string(mark(lowerCase(line.left))) + ' ' + padded(line.left, 3) + ' ' +
             std::string(line.leftText);
    const std::string_view code = trimmed(line.right);
    sayLine({padded(left, 32), code.empty() ? "" : mark(lowerCase(code)), line.right, line.rightText});
  }
  say("\n Select an option   :  <opt>      Deselect an option      : -<opt>\n"
      " Help for an option : ?<opt>      Help on all options     : ??\n"
      " Redisplay options  : /           Finish option selection : Carriage return\n");
}

void kgdxo1() {
  showTop("DISPLAY/TERMINAL/TEXT FILE", 14);
  say("\n");
  constexpr std::pair<std::string_view, std::string_view> lines[] = {
      {"DWS", "Displays, terminal writes at all steps of a multi-step sim"},
      {"TWC", "Terminal writes in column order"},
      {"DPW", "Change page width of display file"},
      {"DPL", "Change page length of display file"},
      {"DDC", "Change number of figures after decimal point in displays"},
      {"DPN", "New page in display files only if needed"},
      {"D1C", "In display files, show 1-dimensional array as a column"},
      {"DOI", "In display files, omit \"identical\" row messages"},
      {"NEL", "No element labels on ROW_ORDER or COL_ORDER text files"}};
  for (const auto& [code, text] : lines) sayLine({"    ", mark(lowerCase(code)), " ", code, " ", text});
  say("\n  Select an option   :  <opt>      Deselect an option      : -<opt>\n"
      "  Help for an option : ?<opt>      Help on all options     : ??\n"
      "  Redisplay options  : /           Return to other Options : Carriage return");
}

/// What follows a choice in a menu.
enum class Next { Prompt, Screen, End, Unknown };

/// The dialogue that all menus share.
template <class Choose>
void offerMenu(void (*showScreen)(), HelpFor help, const Choose& chooseOption) {
  showScreen();
  while (true) {
    say("\nYour selection >");
    const std::string typed = lowerCase(trimmed(ovincs()));
    Next next = Next::Prompt;
    if (typed.empty()) return;
    if (typed.front() == '/') {
      next = Next::Screen;
    } else if (typed.front() == '?' && typed != "?cr") {
      showOptionHelp(typed.substr(1), help);
    } else {
      const bool select = typed.front() != '-';
      next = chooseOption(typed == "?cr" ? "cr" : typed.substr(select ? 0 : 1, 3), select);
    }
    if (next == Next::End) return;
    if (next == Next::Screen) showScreen();
    if (next != Next::Unknown) continue;
    say("\n Invalid option code");
    refuseInBatch();
  }
}

void explainChecks() {
  say("There are several options related to how check-on-read\n"
      " discrepancies are treated.\nYou can select these options directly from the main\n"
      " options menu (even though they are not shown on it).\n\n"
      "   Option      Meaning\n    CRN       No check-on-read (ie, turned off)\n"
      "    CRW       Check-on-read discrepancies generate warnings\n"
      "    CRF       Check-on-read discrepancies are fatal\n");
}

/// Lets the user name the Command file from which the run goes on.
Next nameCommandFile(CommandLine& line) {
  const bool isDialogue = settings.askAgain && answerSource() == AnswerSource::User;
  const bool onlyLog = isLogNamed() && isDialogue && askForLogOnly();
  say("\n Command file to use");
  const auto name =
      opsfl([](const std::string& file) { return TextFile().open(file, TextFile::Mode::Read); });
  if (!name) {
    say("Unable to open command file");
    return Next::Prompt;
  }
  line.commandFile = *name;
  if (onlyLog) showOnlyEndOnTerminal();
  return Next::End;
}

/// When to write the second version of Header Arrays, which older programs can't read.
void chooseVersion2() {
  say("\n Enter N if never write V2 arrays, \n enter A if always write V2 arrays, or\n"
      " enter Y (the default) if write V2 arrays if needed.");
  const char letter = ansck("nay ");
  const char kept = letter == ' ' ? 'y' : letter;
  choices["WriteHAV2"] = {"sh2", true, kept == 'y' ? "IfNeeded" : std::string(1, kept)};
  say("Set WriteHAV2Char={}", std::string(1, kept));
}
void reportVersion2() {
  const auto choice = choices.find("WriteHAV2");
  const char letter = choice == choices.end() ? 'n' : choice->second.value.front();
  say("{} writing V2 header arrays{}",
      letter == 'n'   ? "Never"
      : letter == 'a' ? "Always"
                      : "Only",
      letter == 'I' ? " if needed" : "");
}

Next chooseProgramOption(CommandLine& line, const std::string& code, bool select) {
  if (code == "nsc" || code == "nse") refuseRetiredOption();
  if (code == "nax") fail("E-Option NAX no longer supported");
  if (code == "cmf" && select) return nameCommandFile(line);
  if (code == "dto") {
    offerMenu(kgdxo1, HelpFor::DisplayOptions, [](const std::string& display, bool selectDisplay) {
      return choose(displayOptions, display, selectDisplay) ? Next::Prompt : Next::Unknown;
    });
    return Next::Screen;
  }
  if (choose(options, code, select)) return Next::Prompt;
  if (const auto told = ovpbop(code, select)) {
    say("{}", *told);
  } else if (code == "cmf") {
    say("Not taking inputs from a Command file");
  } else if (code == "svx") {
    dialogue::selectsFollowed = select;
    say("{}", select ? "Selecting variables on SLX file (later)" : "Not selecting variables on SLX file");
  } else if (code == "cr" && select) {
    explainChecks();
  } else if (code == "sh2" && select) {
    chooseVersion2();
  } else if (code == "rh2" && select) {
    reportVersion2();
  } else {
    return Next::Unknown;
  }
  return Next::Prompt;
}

/// Tells the report file who the program is and where the answers come from.
void reportAnswers() {
  constexpr std::string_view word = "Release ", release = constants::release;
  report("Release", release.substr(release.find(word) + word.size()));
  const auto file = answerFile();
  if (!file.empty()) report(answerSource() == AnswerSource::File ? "STI file" : "ASI file", file.string());
}

}  // namespace

void refuseRetiredOption() {
  say("\n %% The options NSC and NSE are no longer available.");
  ovmanref::manreftt("ovd3.14.4");
  fail("E-Options NSC/NSE no longer available");
}

void kgcop(CommandLine& line) {
  Routine here{"KGCOP"};
  beginBasicOptions(line);
  if (line.commandFile.empty()) {
    offerMenu(kgdop, HelpFor::ProgramOptions, [&line](const std::string& code, bool select) {
      return chooseProgramOption(line, code, select);
    });
  } else {
    kgdop();
  }
  if (!line.commandFile.empty()) say(" (Taking inputs from a command file.)");
  for (const auto& [statement, choice] : choices) {
    const std::string phrase(statement.substr(0, statement.find(" all")));  // any check-on-read wins over all
    line.choices.push_back({phrase, filled("{} = {} ;", statement, choice.value)});
  }
  reportAnswers();
}
