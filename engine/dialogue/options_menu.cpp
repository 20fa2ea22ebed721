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

// Aggregate whose rows fill the members by position, so a new member belongs at the end or every
// row must change. A row without a statement gives only title and mark, because choose refuses it.
// An empty on or off without ask means that the statement is dropped and the default holds again.
struct Option {
  std::string_view code, title;        ///< on the screen, and above its help
  std::string_view statement = {};     ///< that it stands for; without one it is carried out in its own way
  std::string_view on = {}, off = {};  ///< its value when the option is selected, or taken back; may be none
  std::string_view selected = {}, takenBack = {};  ///< what the user is told, with {} for a number
  bool inEffect = false;                           ///< if the user says nothing
  std::string (*ask)(int current) = nullptr;       ///< for the value, instead of on
  int usual = 0;                                   ///< number that holds if the user gives none
};

// A negative answer becomes 0. The statement is then still kept as "0", but mark shows the option
// as not in effect.
std::string askFigures(int) {
  say("\n Input number of figures required");
  return std::to_string(std::max(0, ovinnt()));
}
// The least number is 2, since a single subinterval is what holds when the statement is absent.
std::string askSubintervals(int) {
  say("\n How many subintervals?");
  return std::to_string(ovinim(2));
}
// The current value comes from choose: the width chosen earlier in the menu, or else the usual one
// of the table.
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
  // Switch numbers start at 1 and index 0 is not offered, so the highest number is one less than
  // the size of the array.
  constexpr int last = static_cast<int>(kgdebg::debg.size()) - 1;
  say("\n Setting DEBUG options\n\n Enter the total number of DEBUG options:");
  const int total = ovbet(0, last);
  say("\n Enter the list of DEBUG numbers:");
  std::string numbers;
  for (const int number : ovini2(terminalLines(), total)) {
    // A number out of range costs only itself. If none is left the result is empty, and choose
    // then records no statement at all.
    if (number >= 1 && number <= last) {
      // Each number is followed by a blank, so the switches 3 and 7 give "3 7 ", which becomes the
      // list in the debug statement.
      numbers += std::to_string(number) + ' ';
      continue;
    }
    say(" DEBUG option number {} is invalid and has been ignored.", number);
    refuseInBatch();
  }
  return numbers;
}

// CRN, CRW and CRF share one statement, so choosing one replaces another, and their empty off
// value makes taking back restore the default. NSM is the reverse of its statement: selecting it
// gives "simulation = no". Rows without a title can be chosen but are not on the screen. CMF, SVX,
// DTO and CR have no statement and are carried out by chooseProgramOption.
constexpr Option options[] = {
    {"cmf", "Take inputs from a Command file"},
    {"svx", "Select variables on XAC file (later)"},
    {"dto", "Display, Terminal/Text write Options"},
    {"cr", "Check-on-read options"},
    {"eaa", "Echo all activity", "EAA", "yes", "no", "Echoing all activity", "Not echoing all activity"},
    {"cpu", "Report CPU times", "CPU", "yes", "no", "Reporting CPU times", "Not reporting CPU times"},
    {"nrp", "Don't reuse pivots", "NRP", "yes", "no", "Not reusing pivots", "Reusing pivots"},
    {"nir", "Don't do solution iterative refinement", "NIR", "yes", "no", "Not doing iterative refinement",
     "Doing iterative refinement"},
    {"iz1", "Ignore zero coefficients in step 1", "IZ1", "yes", "no", "Ignoring zero coefficients in step 1",
     "Not ignoring zero coefficients in step 1", true},
    {"kz2", "Keep zero coefficients in steps 2,3 etc", "KZ2", "yes", "no",
     "Keeping zero coefficients in steps 2,3 etc", "Not keeping zero coefficients in steps 2,3 etc"},
    {"neq", "Do no equations", "NEQ", "yes", "no", "Not doing equations", "Doing equations"},
    {"nds", "Do no displays", "NDS", "yes", "no", "Not doing displays", "Doing displays"},
    {"nwr", "Do no writes", "NWR", "yes", "no", "Not doing writes", "Doing writes"},
    {"nas", "Do no assertions", "NAS", "yes", "no", "Not checking assertions", "Will check assertions"},
    {"nud", "Do no final updates", "NUD", "yes", "no", "Not doing updates", "Doing updates"},
    {"nsm", "Don't do simulation", "simulation", "no", "yes", "Not doing simulation", "Doing simulation"},
    {"nwe", "Don't warn how well equations solved", "NWE", "yes", "no",
     "Warnings will not be given re how well equations are solved",
     "Warnings will be given re how well equations are solved"},
    {"m28", "Use MA28 routines (rather than MA48)", "M28", "yes", "no",
     "Will use MA28 routines to solve equations", "Will use MA48 routines to solve equations"},
    {"sui", "Save updated formula(initial) data", "SUI", "yes", "no",
     "Saving updated values of data initialised via formula(initial)s",
     "Not saving updated values of data initialised via formula(initial)s"},
    {"nwt", "Use Newton's method", "NWT", "yes", "no", "Will use Newton's method to solve equations",
     "Will not use Newton's method to solve equations"},
    {"rqf", "Required figures agreement (extrap)", "RQF", "", "", "Default figures of accuracy changed",
     "Not changing default figures of accuracy", false, askFigures},
    {"ssi", "Several subintervals; extrap after each", "subintervals", "", "", "More than one subinterval",
     "Only one subinterval", false, askSubintervals},
    {"crn", "", "check-on-read all", "no", "", "Check-on-read turned off",
     "Check-on-read reverts to the default checks"},
    {"crw", "", "check-on-read all", "warn", "", "Check-on-read discrepancies generate warnings",
     "Check-on-read reverts to the default checks"},
    {"crf", "", "check-on-read all", "yes", "", "Check-on-read discrepancies are fatal",
     "Check-on-read reverts to the default checks"},
    {"deb", "", "debug options", "", "", "Debug options selected", "", false, askDebugSwitches},
    {"whs", "", "WHS", "yes", "no", "Writing Header Arrays in sparse format",
     "Not writing Header Arrays in sparse format", true},
    {"esh", "", "ESH", "yes", "no", "Echoing sparse header reads and writes",
     "Not echoing sparse header reads and writes"},
};

// The three options with a number have neither on nor off. Selecting them asks for the value;
// taking them back removes the statement, and the message names the usual number. Each row appears
// on the sub-menu's screen in the order given here.
constexpr Option displayOptions[] = {
    {"dws", "Displays, terminal writes at all steps of a multi-step sim", "DWS", "yes", "no",
     "Doing displays and terminal writes at all steps",
     "Not doing displays and terminal writes at all steps"},
    {"twc", "Terminal writes in column order", "TWC", "yes", "no", "Terminal writes will be in column order",
     "Terminal writes will be in row order"},
    {"dpw", "Change page width of display file", "display width", "", "", "Display page width changed to {}",
     "Resetting display page width to its default value of {}", false, askWidth, constants::pageWidth},
    {"dpl", "Change page length of display file", "display length", "", "",
     "Display page length changed to {}", "Resetting display page length to its default value of {}", false,
     askLength, constants::pageLength},
    {"ddc", "Change number of figures after decimal point in displays", "display decimals", "", "",
     "Resetting number of figures after decimal point indisplays to {}",
     "Resetting number of figures after decimal point in displays to {}", false, askDecimals, 6},
    {"dpn", "New page in display files only if needed", "DPN", "yes", "no",
     "Will start a new page on display file only when needed",
     "Each coefficient displayed will start on a new page", true},
    {"d1c", "In display files, show 1-dimensional array as a column", "D1C", "yes", "no",
     "Any one dimensional array will be displayed as a column",
     "Any one dimensional array will be displayed as a row"},
    {"doi", "In display files, omit \"identical\" row messages", "DOI", "yes", "no",
     "\"Identical\" messages will be not be given in displays",
     "\"Identical\" messages will be given in displays"},
    {"nel", "No element labels on ROW_ORDER or COL_ORDER text files", "NEL", "yes", "no",
     "Element labels will not be written onROW_ORDER or COL_ORDER text files",
     "Element labels will be written onROW_ORDER or COL_ORDER text files."},
};

/// What the user has chosen, by the beginning of the statement.
struct Choice {
  // Tells which option wrote the statement, as several can share one. It views text of the tables
  // or a literal, which lasts as long as the program; a view of the typed code would dangle.
  std::string_view code;
  // Kept apart from the value because the value can't tell: NSM is selected with "no", while
  // "-eaa" is taken back with "no" and still leaves a statement.
  bool selected;
  std::string value;
};
// One entry for each statement, so the last choice wins. The keys are views and must point to text
// that outlives the map. kgcop hands the entries on in the alphabetical order of the statements,
// not in the order of choosing.
std::map<std::string_view, Choice> choices;

/// An option by its code, in any case; null when there is none.
const Option* findIn(std::span<const Option> table, std::string_view code) {
  const auto found = std::ranges::find_if(table, [&](const Option& o) { return sameName(o.code, code); });
  return found == table.end() ? nullptr : &*found;
}
// For titles and marks only. choose searches just the table of its own menu, so an option for
// displays isn't found there when it is typed in the main menu.
const Option* findOption(std::string_view code) {
  const Option* const found = findIn(options, code);
  return found ? found : findIn(displayOptions, code);
}

/// Carries out an option of a table and confirms it. False when there is no such option.
bool choose(std::span<const Option> table, std::string_view code, bool select) {
  const Option* const option = findIn(table, code);
  // False leaves the code to the caller, which may know it in another way. That covers rows
  // without a statement and options that can't be taken back, such as "-deb", which has no text
  // for it.
  if (!option || option->statement.empty() || (!select && option->takenBack.empty())) return false;
  const auto known = choices.find(option->statement);
  std::string value(select ? option->on : option->off);
  // The question comes before the old entry is erased, because it shows the old value. After width
  // 80 was chosen, a second DPW offers 80 as current; without an entry, or with one that isn't a
  // number, the usual value is offered.
  if (select && option->ask)
    value = option->ask(known == choices.end() ? option->usual
                                               : ovctip(known->second.value).value_or(option->usual));
  // Erasing first lets an empty value mean "no statement". From here on the iterator found above
  // may be invalid.
  choices.erase(option->statement);
  // The value is copied, not moved, as the message below still needs it.
  if (!value.empty()) choices[option->statement] = {option->code, select, value};
  // With "-dpl" the value is empty, so the message is filled with the usual length; with "dpl" and
  // the answer 50 it says 50. Texts without {} have no place for the number.
  messages::write(select ? option->selected : option->takenBack,
                  {value.empty() ? std::to_string(option->usual) : value});
  return true;
}

// Both results are three characters wide, so the columns of the screen stay in line. A code that
// is no option, such as a heading, gets blanks.
std::string_view mark(std::string_view code) {
  const auto isIn = [](bool effect) { return effect ? "-->" : "   "; };
  // CR stands for CRN, CRW and CRF, which the screen doesn't show, so an entry by any of them
  // marks it.
  if (sameName(code, "cr")) return isIn(choices.contains("check-on-read all"));
  // SVX is held in a flag and has no statement, so it would not be found among the choices.
  if (sameName(code, "svx")) return isIn(dialogue::selectsFollowed);
  for (const auto& [statement, choice] : choices) {
    // A choice overrides the default whether it selects or takes back: after "-iz1" the blanks
    // come from here, though IZ1 is in effect by default. The value "0" counts as not in effect,
    // as with RQF and no figures.
    if (sameName(choice.code, code)) return isIn(choice.selected && choice.value != "0");
  }
  const Option* const option = findOption(code);
  return isIn(option && option->inEffect);
}

/// A line of a screen, whose blanks count.
void sayLine(const std::vector<std::string_view>& parts) {
  std::string line;
  for (const std::string_view part : parts) line += part;
  // The text is passed as an argument and not as the format, so braces in it would not be taken
  // for places to fill.
  say("{}", line);
}

void showTop(std::string_view title, std::size_t indent) {
  say("\n\n {}\n\n", std::string(60, '+'));
  sayLine({std::string(indent, ' '), title, " OPTIONS"});
  sayLine({std::string(13, ' '), "( --> indicates those in effect )"});
}

/// The options on the screen, two a line; blanks around the second and headings between them count.
constexpr std::pair<std::string_view, std::string_view> screen[] = {
    {"", " CMF "},
    {"EAA", "   SVX "},
    {"CPU", "   RQF "},
    {"NRP", " NIR "},
    {"", " IZ1 "},
    {"", " KZ2 "},
    {"NEQ", " NWE "},
    {"NDS", " SSI "},
    {"NWR", " M28 "},
    {"NAS", " SUI "},
    {"NUD", "        Extra Options Screen"},
    {"NSM", "        --------------------"},
    {"NWT", "DTO "},
    {"CR", ""},
};

// The basic options come first, with their marks from elsewhere and their titles written out here.
// The other rows follow the screen table, so a new program option is shown only if it gets a place
// there.
void kgdop() {
  showTop("KELMAR-GENERATED PROGRAM", 19);
  say("");
  sayLine({"  ", basicMark("bat"), " BAT Run in batch          ", basicMark("sti"),
           " STI Take inputs from a Stored-input file"});
  sayLine({"  ", basicMark("bpr"), " BPR Brief prompts         ", basicMark("sif"),
           " SIF Store inputs on a file"});
  sayLine({"  ", basicMark("log"), " LOG Output to log file    ", basicMark("asi"),
           " ASI Add to incomplete Stored-input file"});
  for (const auto& [left, right] : screen) {
    std::string first;
    if (!left.empty())
      first = "  " + std::string(mark(left)) + ' ' + padded(left, 3) + ' ' + std::string(optionTitle(left));
    // The left half is padded to 32 characters even when it is empty, so the right half starts in
    // one column. The longest, CR, takes 31: ten for margin, mark and code, and 21 for the title.
    // The right text is trimmed for the search but printed with its blanks; a heading finds no
    // option and so adds neither mark nor title.
    sayLine({padded(first, 32), mark(trimmed(right)), right, optionTitle(trimmed(right))});
  }
  say("\n Select an option   :  <opt>      Deselect an option      : -<opt>\n"
      " Help for an option : ?<opt>      Help on all options     : ??\n"
      " Redisplay options  : /           Finish option selection : Carriage return\n");
}

void kgdxo1() {
  showTop("DISPLAY/TERMINAL/TEXT FILE", 14);
  say("\n");
  for (const Option& option : displayOptions)
    sayLine({"    ", mark(option.code), " ", upperCase(option.code), " ", option.title});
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
    // Lower case here lets the code further on compare with lower-case literals.
    const std::string typed = lowerCase(trimmed(ovincs()));
    Next next = Next::Prompt;
    // Must come before the tests below, which read the first character.
    if (typed.empty()) return;
    if (typed.front() == '/') {
      next = Next::Screen;
    } else if (typed.front() == '?' && typed != "?cr") {
      showOptionHelp(typed.substr(1), help);
    } else {
      const bool select = typed.front() != '-';
      // Only three letters after an optional "-" count, so "-eaa" gives "eaa" with select false.
      // "?cr" is treated as choosing "cr", which explains the checks in the main menu and is
      // invalid in the one for displays.
      next = chooseOption(typed == "?cr" ? "cr" : typed.substr(select ? 0 : 1, 3), select);
    }
    if (next == Next::End) return;
    if (next == Next::Screen) showScreen();
    // Only an unknown code goes on to the complaint below; a known one leads straight back to the
    // prompt.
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
  // Asked only if a log is named and the user is answering himself. The answer is put into effect
  // below, once a file has been found, so a failed attempt leaves the terminal as it was.
  const bool onlyLog = isLogNamed() && isDialogue && askForLogOnly();
  say("\n Command file to use");
  const auto name =
      opsfl([](const std::string& file) { return TextFile().open(file, TextFile::Mode::Read); });
  if (!name) {
    say("Unable to open command file");
    return Next::Prompt;
  }
  // A name here makes kgcop announce the Command file, and End closes the menu. The choices made
  // before it are still handed on.
  line.commandFile = *name;
  if (onlyLog) showOnlyEndOnTerminal();
  return Next::End;
}

/// When to write the second version of Header Arrays, which older programs can't read.
void chooseVersion2() {
  say("\n Enter N if never write V2 arrays, \n enter A if always write V2 arrays, or\n"
      " enter Y (the default) if write V2 arrays if needed.");
  // The blank is among the allowed answers and stands for the default, so it becomes "y" on the
  // next line.
  const char letter = ansck("nay ");
  const char kept = letter == ' ' ? 'y' : letter;
  // Written directly, as SH2 has no row in the tables. The answer "a" is kept as "a" and "n" as
  // "n", but "y" as "IfNeeded".
  choices["WriteHAV2"] = {"sh2", true, kept == 'y' ? "IfNeeded" : std::string(1, kept)};
  say("Set WriteHAV2Char={}", std::string(1, kept));
}
void reportVersion2() {
  const auto choice = choices.find("WriteHAV2");
  // The first letter is enough to tell the values apart. "IfNeeded" gives "I", and the text
  // becomes "Only writing V2 header arrays if needed".
  const char letter = choice == choices.end() ? 'n' : choice->second.value.front();
  say("{} writing V2 header arrays{}",
      letter == 'n'   ? "Never"
      : letter == 'a' ? "Always"
                      : "Only",
      letter == 'I' ? " if needed" : "");
}

// The order matters. Retired codes end the run first, even after a "-"; CMF and DTO follow, as
// they decide what the menu does next; then come the table, the basic options, and last the codes
// that need their own treatment. A code that none of them takes is reported as unknown.
Next chooseProgramOption(CommandLine& line, const std::string& code, bool select) {
  if (code == "nsc" || code == "nse") refuseRetiredOption();
  if (code == "nax") fail("E-Option NAX no longer supported");
  if (code == "cmf" && select) return nameCommandFile(line);
  // DTO opens the sub-menu with or without "-". Afterwards the main screen is shown again, as the
  // sub-menu has taken its place.
  if (code == "dto") {
    offerMenu(kgdxo1, HelpFor::DisplayOptions, [](const std::string& display, bool selectDisplay) {
      return choose(displayOptions, display, selectDisplay) ? Next::Prompt : Next::Unknown;
    });
    return Next::Screen;
  }
  if (choose(options, code, select)) return Next::Prompt;
  // Has a text only if the code was one of the basic options; otherwise the search goes on below.
  if (const auto told = ovpbop(code, select)) {
    // CMF gets this far only when it is taken back, since selecting it has returned above.
    say("{}", *told);
  } else if (code == "cmf") {
    say("Not taking inputs from a Command file");
  } else if (code == "svx") {
    // askResults reads this flag later to decide whether to ask for the variables whose accuracy
    // is reported.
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
  // Reports what follows the word, so "Release 1.0" would give "1.0". The constant must contain
  // the word with its blank.
  report("Release", release.substr(release.find(word) + word.size()));
  const auto file = answerFile();
  if (!file.empty()) report(answerSource() == AnswerSource::File ? "STI file" : "ASI file", file.string());
}

}  // namespace

std::string_view optionTitle(std::string_view code) {
  const Option* const option = findOption(code);
  return option ? option->title : "";
}

// Does not return, because fail ends it; the text and the reference to the manual must therefore
// come first.
void refuseRetiredOption() {
  say("\n %% The options NSC and NSE are no longer available.");
  ovmanref::manreftt("ovd3.14.4");
  fail("E-Options NSC/NSE no longer available");
}

void kgcop(CommandLine& line) {
  Routine here{"KGCOP"};
  beginBasicOptions(line);
  // With a Command file from the command line the screen is shown once and nothing is asked.
  if (line.commandFile.empty()) {
    offerMenu(kgdop, HelpFor::ProgramOptions, [&line](const std::string& code, bool select) {
      return chooseProgramOption(line, code, select);
    });
  } else {
    kgdop();
  }
  // Tested again because the user may have named a Command file in the menu.
  if (!line.commandFile.empty()) say(" (Taking inputs from a command file.)");
  for (const auto& [statement, choice] : choices) {
    // "check-on-read all" is filed under "check-on-read", while the statement itself keeps its
    // full form, as in "check-on-read all = warn ;". A statement without " all" is taken whole,
    // since the search then finds no end.
    const std::string phrase(statement.substr(0, statement.find(" all")));  // any check-on-read wins over all
    line.choices.push_back({phrase, filled("{} = {} ;", statement, choice.value)});
  }
  // Comes after the menu, which offers STI and ASI and so can change where the answers come from.
  reportAnswers();
}
