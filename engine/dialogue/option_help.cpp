// The help texts of the menus, a block for each option.

#include "dialogue/option_help.h"

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "dialogue/basic_options.h"
#include "dialogue/options_menu.h"
#include "support/answers.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

// Finds the help for an option code, or for all options after "?", and shows it block by block.
// The texts stand in three constant tables, one for the program menu, one for the basic options
// and one for the display menu. showOptionHelp gathers pointers to the matching blocks in the
// order of the tables, and show writes each one: ovbhm sets its heading, then the text follows
// line by line with the references put in. When everything was asked for, ovbbm lets the user stop
// between blocks. Nothing is kept from one call to the next.
struct HelpBlock {
  // Small letters with blanks between the codes. Each code finds the block by itself: "nud" leads
  // to the block "neq nds nwr nas nud nsm".
  std::string_view codes;
  // When empty, the label becomes the codes in capitals and the title what optionTitle answers for
  // the whole string of codes. A block with several codes therefore has to bring both, as "iz1
  // kz2" does.
  std::string_view label = {}, title = {};  ///< where they aren't those of one option
  // Lines are shown as they stand and aren't broken again, so they must be short enough to fit
  // behind an indent of 11. An "@" is a mark only when it is alone on its line, without blanks;
  // elsewhere it is shown like any other character.
  std::string_view text;                    ///< in lines; "@" stands for the next reference
  // Taken in order, one for each "@" line, and nothing checks the number. With fewer references
  // than marks, show would read past the end of the vector; those left over would never appear.
  // "svx" has two marks and so two references.
  std::vector<ovmanref::KnownTopic> references = {};
};

// Used for any menu but that of the display options. The order here is the order in which "?"
// shows the blocks.
const HelpBlock programBlocks[] = {
    {.codes = "eaa", .text = R"("Echoing activity" means reporting all reads, formulas, sets,
subsets, displays, writes, backsolves and updates as they are
carried out, and how many nonzeros each submatrix has.

In a simulation the default is to echo activity only in the first
step. Choose EAA (or put "eaa = yes ;" in your Command file) to
echo it in all steps of a multi-step calculation.

Without a simulation the default is to echo all activity. Enter
-EAA (or put "eaa = no ;" in your Command file) to turn this off.)"},
    {.codes = "cpu", .text = R"(Option CPU reports CPU processing times  to the screen and
the LOG file for each stage of the simulation.

These are processing times, not elapsed times. They are valid only
under some operating systems.)"},
    {.codes = "cmf",
     .title = "Input from a Orvane command file",
     .text = R"(Kelmar-Generated programs can be run using a Orvane
Command file. This is a text file of brief commands that give the
inputs: method, numbers of steps, names of files, closure and
shocks. The syntax is simple, and the order hardly matters.
@

After you choose CMF and give the name of the file, the program
runs without further input, except reads of data from the terminal.
@)",
     .references = {"ovd1.2.8.1", "ovd3.2"}},
    {.codes = "neq nds nwr nas nud nsm",
     .label = "N**",
     .title = "Do no eq,displays,writes,assertions,updates,simulations",
     .text = R"(Options NEQ, NDS, NWR, NAS, NUD, and NSM allow
you to leave out equations, displays, writes, assertions, updates
and the simulation.

With NUD the updates between the steps still take place, but the
final update of the data files does not. With NEQ no equations are
calculated, so no simulation can be done.
@)",
     .references = {"ovd3.6.1"}},
    {.codes = "nir",
     .text = R"(The default for Kelmar-generated programs is to carry
out iterative refinement of the solution. This makes it more
accurate for little extra time and memory.

Choose NIR to turn it off if it takes too long.
@)",
     .references = {"ovd3.12.1"}},
    {.codes = "nrp",
     .text = R"(The default for Kelmar-Generated programs is to save the
pivots of the LU decomposition in the first step of a multi-step
solution and to reuse them in later steps. This is often faster,
but does not work for all models.

Choose NRP to find new pivots in each step.
@)",
     .references = {"ovd3.12.3"}},
    {.codes = "iz1 kz2",
     .label = "IZ1 and KZ2",
     .title = "Zero coefficients options",
     .text = R"(Zero coefficients in this context are coefficients
of the Equations matrix that are zero for the current data but
could be nonzero for other data.
@

By default they are not stored in step 1. Keeping them there helps
to reuse pivots: if you are doing more than one or two steps,
entering -IZ1 may make the later steps faster.)",
     .references = {"ovd3.12.5"}},
    {.codes = "rqf",
     .text = R"(An XAC file or Extrapolation Accuracy file contains
a report on how many figures of each component of each endogenous
and backsolved variable are accurate.

RQF sets how many figures must agree. This decides which results
are marked with the comments ERA and XRA.
@)",
     .references = {"ovd3.7.2.3"}},
    {.codes = "svx",
     .text = R"(An XAC file or Extrapolation Accuracy file contains
the figures of accuracy for every component of the endogenous
variables. By default it reports all endogenous and backsolved
variables. Choose SVX to select the variables yourself.
@
@)",
     .references = {"ovd3.7.2.4", "ovd3.14.2"}},
    {.codes = "nwe",
     .title = "Dont't warn how well equations solved",
     .text = R"(Normally warnings are given to indicate if one or
more equations were not solved accurately, that is, if their left-
hand side differs from their right-hand side.

NWE suppresses these warnings. We advise you never to do so.
@)",
     .references = {"ovd3.12.6.1"}},
    {.codes = "ssi",
     .text = R"(Normally when calculating 3 multi-step solutions and
extrapolating, the extrapolation is done after the third solution.

SSI splits the simulation into several subintervals. Each has its
three multi-step calculations and its own extrapolation before the
next subinterval starts.
@)",
     .references = {"ovd3.7.3"}},
    {.codes = "dto", .text = R"(Select DTO to see the extra options available relating to
displays and to writes to text files or the terminal.

They have an options screen of their own. A carriage-return there
leads back to the main menu.)"},
    {.codes = "m28", .text = R"(By default, Runvex and Kelmar-generated programs use the newer
MA48 routines to solve the linear equations. Choose M28 to use the
older MA28 routines. They take longer.)"},
    {.codes = "sui", .text = R"(By default, Runvex and Kelmar-generated programs do not save
the updated values of coefficients whose initial values come from a
formula(initial). Choose SUI to save them on an extra updated data
file.

In a Command file this needs the two statements "sui = yes ;" and
"updated formula initial data = <filename> ;".)"},
    {.codes = "nwt",
     .text = R"(Newton's method may be useful for solving models in which
all equations are levels equations in the model's description file.
It should rarely be used for other models.
@)",
     .references = {"ovd3.7.5"}},
};

// Added behind the program blocks, and only in the main menu. Each block has a title of its own,
// so optionTitle isn't asked for these codes. The order matters around "asi": whichever block
// comes after it is shown without a pause.
const HelpBlock basicBlocks[] = {
    {.codes = "bat",
     .title = "Run in batch",
     .text = R"(If you are running in any mode where it is not possible to
correct invalid input while the program runs, choose option BAT.
After invalid input the program then gives an error message and
stops.

Options STI, SIF and ASI select BAT as well.
@)",
     .references = {"ovd1.5.3"}},
    {.codes = "bpr",
     .title = "Brief Prompts",
     .text = R"(With option BPR, the amount of screen output is reduced in
some places, for example where you choose sets of variables. It is
meant for users who know the program.
@)",
     .references = {"ovd1.5.4"}},
    {.codes = "log",
     .title = "Output to a log file",
     .text = R"(If you choose the option LOG, you will be asked
for the name of the LOG file to be created. All screen output is
recorded in it.

An interactive run writes to both the LOG file and the screen. If
the inputs come from a Stored-input file, you can choose whether
there is screen output as well.
@)",
     .references = {"ovd1.5.3.3"}},
    {.codes = "sti",
     .title = "Take inputs from a Stored-input file",
     .text = R"(The program takes all its inputs from a Stored-input
file. This is a text file of your responses, in the order and the
format in which you would type them.

If the responses are right, the program runs to completion, and
gives control back to you only when it has finished.
@)",
     .references = {"ovd1.5.3"}},
    {.codes = "sif",
     .title = "Store inputs on a file",
     .text = R"(The program stores all your terminal inputs on a text file
whose name you are asked for, a Stored-input file. Choose option STI
later to run the program again with the same inputs.

You can edit the file first. Comments, which begin with "!", may
follow the responses and make the file easier to read.
@)",
     .references = {"ovd1.5.3"}},
    {.codes = "asi",
     .title = "Add to a Stored-Input file",
     .text = R"(A Stored-input file is a text file containing input
responses. With option ASI the inputs are taken from one that is
incomplete. At its end control passes to you, and you continue
interactively.

Your responses are added to the end of the file, which so becomes
complete.
@)",
     .references = {"ovd1.5.3"}},
    {.codes = "whs",
     .title = "Write Header arrays in Sparse format",
     .text = R"(If you choose the option WHS, this program may
write Header arrays in sparse storage, which takes less room. Only
Orvane programs written after about September 2005 can read them.

If you want to read the files with an older program, such as an old
Header Array viewer, enter -WHS. Then no array is written in sparse
storage.)"},
    {.codes = "sh2",
     .title = "Set when to write Version 2 header arrays",
     .text = R"(If you choose the option SH2, you will be asked
when this program is to write version 2 header arrays.

Write them with care: of the Orvane programs only the command-line
ones of Release 11 (2011) or later can read them, not the windows
programs of that release.)"},
    {.codes = "rh2",
     .title = "Report when this program writes Version 2 header arrays",
     .text = R"(If you choose the option RH2, you will be told
when this program will write version 2 header arrays.

Of the Orvane programs only the command-line ones of Release 11
(2011) or later can read them, not the windows programs of that
release.)"},
};

// Takes the place of the program blocks in the display menu, where the basic options aren't added
// either. A code from another table finds nothing there.
const HelpBlock displayBlocks[] = {
    {.codes = "dpw", .text = R"(Option DPW allows you to change the page width in DISPLAY files.
It can be from 70 to 200 characters.)"},
    {.codes = "dpl", .text = R"(Option DPL allows you to change the page length in DISPLAY files.
It can be 20 lines or more.)"},
    {.codes = "ddc", .text = R"(Option DDC allows you to change the number of figures
after the decimal point in DISPLAY files.

It can be between 0 and 10.)"},
    {.codes = "dws",
     .title = "Do displays and terminal writes at all steps",
     .text = R"(The default is to carry out DISPLAY and WRITE statements
to the terminal only at the first step of a multi-step simulation.

Option DWS carries them out at all steps. If you have a LOG file,
you can then trace the values of a coefficient through the steps.)"},
    {.codes = "twc",
     .text = R"(Option TWC selects column order for arrays written to
the terminal, in place of the default row order. Column order is
what the Orvane documentation calls col_order.
@)",
     .references = {"ovd4.6"}},
    {.codes = "dpn", .text = R"(By default, option DPN is selected.

A new page is then started in the display file only when needed. To
begin a new page for each coefficient displayed, remove the option
by entering "-DPN" at the options screen.

In earlier releases DPN was not the default.)"},
    {.codes = "d1c", .text = R"(By default, a 1-dimensional array is shown as a row
across the page in display files. With option D1C it is shown as a
column that goes down the page.)"},
    {.codes = "doi", .text = R"(By default, if two or more rows in a displayed matrix are
equal, the later ones are not shown, and a message says how many
identical rows there are. With option DOI all values are shown and
these messages are left out.)"},
    {.codes = "nel", .text = R"(Normally writes to ROW_ORDER and COL_ORDER text files
show element names (or numbers, when there are no names), which
give the position of each number in the array.

Option NEL leaves them out. Other text files don't change.)"},
};

// The screen lines made here stay one below this: a rule is a blank and 77 signs, 78 characters,
// and references are laid out to 78 too.
constexpr std::size_t width = 79;

/// A rule with the option and its title set into it, between two blank lines.
void ovbhm(const HelpBlock& block) {
  const std::string title = filled(" {}  {} ", block.label.empty() ? upperCase(block.codes) : block.label,
                                   block.title.empty() ? optionTitle(block.codes) : block.title);
  std::string rule = ' ' + std::string(width - 2, '=');
  // The title covers as many signs as it has characters, so the rule keeps its 78 characters while
  // the title, with its label and blanks, has at most 63. The one for "N**" has 62 (3 for the
  // label, 55 for the title, 4 blanks): it fills positions 15 to 76 and leaves a single sign at
  // the end. A longer one would lengthen the rule.
  rule.replace(15, title.size(), title);
  say(" \n{}\n ", rule);
}

// Cuts the text into lines without copying it and replaces each mark by the next reference, so the
// marks and the references advance together.
void show(const HelpBlock& block) {
  ovbhm(block);
  auto reference = block.references.begin();
  std::string_view rest = block.text;
  while (!rest.empty()) {
    // For the last line find gives npos, and substr then takes all that is left.
    const std::string_view line = rest.substr(0, rest.find('\n'));
    // Drops the line and its line break. The last line has no break: with 5 characters left, 6
    // would be too many for remove_prefix, and min makes it 5. An empty line still takes away its
    // break, so the loop always gets on.
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (line != "@") {
      say("           {}", line);
      continue;
    }
    // The indent equals the 11 blanks before ordinary lines, so a reference lines up with the
    // text; its further lines stand one to the right.
    const ovmanref::ReferenceLayout layout{.width = width - 1, .indent = 11, .continuedIndent = 12};
    // The range is evaluated once, so the iterator moves by one for each mark, however many lines
    // the reference needs.
    for (const std::string& text : ovmanref::ovfmtmrtts((reference++)->topic, layout)) say("{}", text);
  }
  say(" ");
}

/// Ends a block of the help on all options: whether the user wants to read on.
bool ovbbm() {
  say(" \n {}\n \n Enter <Carriage Return> to continue HELP information, or\n"
      " any other key to stop HELP information.",
      std::string(77, '='));
  // Only an empty line goes on. Whatever else is typed just ends the help and isn't taken as a
  // choice in the menu.
  return ovincs().empty();
}

}  // namespace

// Only the first word of the request counts. Codes are compared exactly, so the request must come
// in small letters; only an answer asked for here is lowered.
void showOptionHelp(std::string_view request, HelpFor menu) {
  Routine here{"KGHOP"};
  std::vector<std::string> words = wordsOf(request);
  // Repeats until there is a word, since the first one is looked into below.
  while (words.empty()) {
    say("Please enter help option");
    words = wordsOf(lowerCase(ovincs()));
  }
  const bool all = words.front().front() == '?';
  // Three characters make a code, so "cpux" is looked up as "cpu". After "?" the code plays no
  // part in the choice of blocks.
  const std::string code = words.front().substr(0, 3);
  // These two have no block in the tables, so they are dealt with before the search.
  if (code == "nsc" || code == "nse") refuseRetiredOption();

  // Pointers are enough, as the tables last as long as the program.
  std::vector<const HelpBlock*> blocks;
  const auto gather = [&](std::span<const HelpBlock> from) {
    for (const HelpBlock& block : from) {
      // Comparing whole words keeps a piece of two neighbouring codes from matching. A block is
      // added once, even when "?" fits all its codes.
      const std::vector<std::string> codes = wordsOf(block.codes);
      if (all || std::ranges::find(codes, code) != codes.end()) blocks.push_back(&block);
    }
  };
  // The tables are arrays of different lengths. Without the span on one side both would decay to
  // pointers, and gather would have no length to go by.
  gather(menu == HelpFor::DisplayOptions ? std::span<const HelpBlock>(displayBlocks) : programBlocks);
  // Must be taken before the basic blocks are added: blocks from this index on are basic ones.
  const std::size_t own = blocks.size();
  if (menu == HelpFor::ProgramOptions) gather(basicBlocks);
  const bool basic = menu == HelpFor::ProgramOptions && isBasicOption(code);
  // A basic option without a block isn't reported as unknown; it gets just the closing line.
  if (blocks.empty() && !basic)
    return say(" Either '{}' is not an option or help is not available yet.", code);

  std::size_t shown = 0;
  while (shown < blocks.size()) {
    // Counts the block before it is shown, so that the number is right for the last line even if
    // the user stops here.
    const HelpBlock& block = *blocks[shown++];
    show(block);
    // The pause belongs to "?" alone; a single code shows its block and returns at once.
    if (all && block.codes != "asi" && !ovbbm()) break;  // the next one is short
  }
  // Told after help on a basic option, or when reading on has reached those blocks. With "?" in
  // the main menu own is 15: who stops after the fifteenth block doesn't see this line, who goes
  // on to "bat" has shown 16 and does. In the display menu shown can't exceed own.
  if (basic || shown > own) say("\n End of help - Returned to main menu\n");
}
