// The general options of the Command file: one table, in the order in which they are told.

#include <algorithm>
#include <limits>

#include "dataio/display_file.h"
#include "dataio/label_check.h"
#include "dataio/text_array.h"
#include "harfile/header_array.h"
#include "plan/option_table.h"
#include "plan/read_options.h"
#include "registry/assertions.h"
#include "registry/kgbas1.h"
#include "setup/command_file.h"
#include "setup/options.h"
#include "statements/storage.h"
#include "support/arithmetic.h"
#include "support/constants.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "support/settings.h"

namespace {

using setup::options;
using DoubleHeaders = Settings::DoubleHeaders;
using Modify = SolveSettings::Modify;
using ovbas1::Version2;

// Turns the general statements of the Command file into settings for the rest of the program.
// kgopcf hands generalOptions to readOptions; an entry ties a phrase to one or more fields and
// mostly to the messages that tell of the choice. Where a statement has to be checked against
// others or needs more than storing, a plain function stands in the table instead. Such functions
// read fields that earlier entries fill, so moving an entry can change what they see. The results
// lie in shared objects such as options, kgchel and displayFile, and a field without a statement
// mostly keeps the value it had.
constexpr float unlimited = std::numeric_limits<float>::max();

/// Statements that this program understands but has no use for: it does the same with and without them.
constexpr Phrase needless[] = {"Auxiliary files", "randomize", "pivots", "slc system_coefficients",
                               "CVL system_coefficients"};

// Has to stay at the end of the table. A phrase also fits longer statements that begin with it, so
// the bare "pivots" would take "pivots modify MA48 =" and "pivots keep adding MA48" away from
// their own entries if it came before them.
void passOverNeedless() {
  for (const Phrase phrase : needless) {
    // Each call gives one more statement and takes it off the list, so repeated ones are told of
    // one by one until none is left.
    while (const Instruction* statement = cmgnck(phrase))
      say(" (The {} makes no difference in this program.)", nameOf(*statement));
  }
}

/// To share memory between the solver and the data makes no difference, but it can't be both wanted and not.
void readSharedMemory() {
  // Both answers are gathered over all the statements before anything is refused, so neither their
  // order nor their number matters. Saying "yes" twice is allowed.
  bool wanted = false, unwanted = false;
  while (const Instruction* const statement = cmgnck("share_memory")) {
    // The "=" may be left out: in "share_memory = yes" the answer is word 3, in "share_memory yes"
    // it is word 2.
    const std::string& word = statement->word(2) == "=" ? statement->word(3) : statement->word(2);
    wanted = wanted || sameName(word, "yes");
    unwanted = unwanted || sameName(word, "no");
    say(" (The {} makes no difference in this program.)", nameOf(*statement));
  }
  if (!wanted || !unwanted) return;
  say("%% Statements \"share_memory yes ;\" and \"share_memory no ;\" not both allowed.");
  fail("E-Problem with share_memory statements");
}

/// The first size of the room that pivots are chosen in, in the three parts that users know.
void kgsnz() {
  Routine here{"KGSNZ"};
  SolveSettings& solving = options.solving;
  // Here -1 stands for a size that was not given, and the tests below for less than zero rest on
  // that. Zero counts as given.
  int columns = takeInteger("start with MMNZ2 =").value_or(-1),
      values = takeInteger("start with MMNZ1 =").value_or(-1),
      rows = takeInteger("start with MMNZ =").value_or(-1);
  // The three longer phrases have taken their statements by now, so whatever still begins with
  // "start with" names none of the known sizes. Asked any earlier, this would refuse the good ones
  // too.
  if (cmgnck("start with")) {
    reach(3);
    refuse("E-Unexpected \"start with\" statement", "\n Unexpected statement.");
  }
  // Has to come before the test for no sizes at all: if MMNZ2 was the only one given, dropping it
  // leaves nothing, and the starting room stays as it was.
  if (solving.plain && columns >= 0) {
    say("\n(Ignoring \"start with mmnz2\" statement since are using original MA48 routines.)");
    columns = -1;
  }
  // Without any size, room.start is left alone, unless the debug switch asks for a start so small
  // that the room has to grow.
  if (std::max({columns, values, rows}) < 0) {
    if (debugs("little room for pivots")) solving.room.start = 10;
    return;
  }
  const int common = std::max(rows, values);
  // Must come before rows is overwritten, since it needs the size as the user gave it. With MA48,
  // MMNZ=500 and MMNZ1=800 give a common size of 800, but columns takes the 500; the message then
  // tells of 800, 800 and 500, and the room starts at 800.
  if (columns < 0) columns = solving.older || solving.plain || rows < 0 ? common : rows;
  // Only MA28 keeps a smaller MMNZ of its own. With the same 500 and 800 it ends with rows 500,
  // and values and columns both 800.
  rows = solving.older && rows >= 0 ? rows : common;
  values = solving.older ? std::max(common, columns) : common;
  if (solving.older) columns = values;
  say("\n (Starting with MMNZ={}, MMNZ1={}, MMNZ2={}.)", rows, values, columns);
  // A single number goes on to the solver, the largest of the three. The 1 keeps the room from
  // starting empty, as when MMNZ=0 is the only size given.
  solving.room.start = std::max({1, rows, values, columns});
}

// Reads what the M28 and "LU decompose transpose" switches stored, so it has to stand below both
// in the table. Neither switch can refuse the pair by itself, as the other may not have been read
// yet.
void refuseOlderTranspose() {
  if (!options.solving.older || !options.solving.transpose) return;
  say("\n %% Sorry. You cannot LU decompose the tranpose of the LHS Matrix\n   when using the MA28 routines.");
  fail("E-Cannot LU decomp tranpose if using MA28");
}

void readLikeServants() {
  const std::optional<int> like = takeInteger("likeserv =");
  // An empty optional equals no number, so without the statement, or with a number other than 1
  // and 2, both fields become false. They are written each time and can't both be true.
  options.solving.likeServant1 = like == 1;
  options.solving.likeServant2 = like == 2;
}

void refuseRetired() {
  // The mere presence of either statement ends the run, whether it says yes or no.
  if (!cmgnck("NSC") && !cmgnck("NSE")) return;
  say("\n %% The statements \"NSC = yes|no ;\" and \"NSE = yes|no ;\"\n  are no longer available.");
  ovmanref::manreftt("ovd3.14.4");
  fail("E-NSC/NSE statements no longer available");
}

/// "check-on-read all" stands for the sets, elements and coefficients together.
void readChecks() {
  // "w" is among the letters only so that "warn", which the other checks allow, gets a refusal
  // that names the reason. Without the statement, exact keeps its value.
  const std::optional<char> exact = cmpsoc("check-on-read exact =", "ynw");
  if (exact) kgchel.exact = exact == 'y';
  if (exact == 'w') {
    refuse("E-Unexpected check-on-read statement",
           "\n %% The statement \"check-on-read exact = warn ;\" is not allowed");
  }
  // Leaves the field alone when the statement is missing, so that its former severity stands, and
  // tells by its result whether there was one. Only the "all" statement below needs that result.
  const auto read = [](Phrase phrase, Severity& field) {
    const std::optional<char> answer = cmpsoc(phrase, "ywn");
    if (answer) field = *answer == 'y' ? Severity::Fatal : *answer == 'w' ? Severity::Warn : Severity::Ignore;
    return answer.has_value();
  };
  Severity all{};
  if (read("check-on-read all =", all)) {
    // The exact check is not among the three: it is a yes or no of its own and may be given along
    // with "all".
    kgchel.sets = kgchel.elements = kgchel.coefficients = all;
    // The exact and the "all" statements have been taken by now, so anything left that begins with
    // "check-on-read" is one for sets, elements or coefficients. It is refused even if it asks for
    // the same severity as "all".
    if (!isGiven("check-on-read")) return;
    say("\n %% Since is a \"check-on-read all\" statement,\n"
        "  cannot have any \"check-on-read coeff|sets|elem\" ones.");
    fail("E:Check-on-read problem");
  }
  read("check-on-read sets =", kgchel.sets);
  read("check-on-read elements =", kgchel.elements);
  read("check-on-read coefficients =", kgchel.coefficients);
}

/// New coefficients hold zero, or what the user wants to see where a formula forgot one.
void readInitialValue() {
  // Both spellings are looked up before either is used, so that a file with both is refused even
  // where the values agree. Past that test at most one is there, and word refers to that one.
  const std::optional<std::string> british = takeWord("initialise coefficients ="),
                                   american = takeWord("initialize coefficients =");
  if (british && american) {
    say("\n \"INITIALISE COEFFICIENTS =\" and\n \"INITIALIZE COEFFICIENTS =\" cannot both occur.");
    fail("E-Unexpected input in non-recovery mode");
  }
  if (!british && !american) return;
  const std::string& word = british ? *british : *american;
  // "yes" and "no" end alike: the message is given and initialvalue is not touched. They have to
  // be caught before the conversion below, which would refuse them as no number.
  if (sameName(word, "yes") || sameName(word, "no"))
    return say("\n (Will initialise all coefficients to zero.)");
  const std::optional<float> value = ovchtr(word);
  if (!value) {
    refuse("E-Unexpected input in non-recovery mode",
           "\n Problem interpreting \"INITIALISE COEFFICIENTS =\" statement\n"
           "  since \"{}\" does not represent a real number.",
           word);
  }
  kgincf::initialvalue = *value;
  // Tells the user's own spelling, not the converted value, so "1e-3" comes back as it was
  // written.
  say("\n (Will initialise all coefficients to {}.)", word);
}

// The flag in a Switch is what "yes" stores, so it is false where the keyword denies something:
// "NUD = yes" sets finalUpdates to false. A OneOf may fill several fields from one letter:
// "simulation = a" stores true in simulation and Alone in closureAnalysis. "NAS =" and "assertions
// =" share the field doasch with their letters in opposite senses, y being Ignore in the first and
// Fatal in the second. M28, "ma48 use_original" and "LU decompose transpose" must stay above
// refuseOlderTranspose and kgsnz, which read their fields.
const Option generalOptions[] = {
    OneOf{
        "simulation =",
        "ynap",
        {{&options.simulation, {true, false, true, true}},
         {&options.closureAnalysis,
          {ClosureAnalysis::None, ClosureAnalysis::None, ClosureAnalysis::Alone, ClosureAnalysis::Changes}}},
        {"\n (Doing a simulation.)", "\n (Not doing a simulation.)",
         "\n (Creating SLC and SL4 files for closure analysis.)",
         "\n (Creating SLC and SL4 files for analysis of Policy closure.)"}},
    Switch{"NIR", &options.solving.refine, false, "Not doing iterative refinement of solutions",
           "Doing iterative refinement of solutions"},
    Switch{"CPU", &options.solving.reportTimes, true, "Reporting CPU times", "Not reporting CPU times"},
    refuseRetired,
    OneOf{"EAA =",
          "yn",
          {{&options.echo, {true, false}}},
          {"\n (Echoing all activity.)", "\n (Not echoing all activity.)"}},
    Switch{"NRP", &options.solving.reusePivots, false, "Not reusing pivots", "Reusing pivots"},
    Switch{"NWE", &options.solving.warn, false, "Not warning how well equations are solved",
           "Warning how well equations are solved"},
    Switch{"IZ1", &options.keepZerosStep1, false, "Ignoring zero coefficients on step 1",
           "Not ignoring zero coefficients on step 1"},
    Switch{"KZ2", &options.keepZerosLater, true, "Keeping zero coefficients on steps 2,3 etc",
           "Not keeping zero coefficients on steps 2,3 etc"},
    Switch{"DWS", &options.outputsAtAllSteps, true, "Doing displays and writes to terminal at all steps",
           "Not doing displays and writes to terminal at all steps"},
    Switch{"TWC", &textLayout.terminalByColumns, true, "Writes to the terminal will be in column order",
           "Writes to the terminal will be in row order"},
    Switch{"NEQ", &options.equations, false, "Doing no equations", "Doing equations"},
    Switch{"NDS", &options.displays, false, "Doing no displays", "Doing displays"},
    Switch{"NWR", &options.writes, false, "Doing no writes", "Doing writes"},
    Switch{"NUD", &options.finalUpdates, false, "Not doing the final updates", "Doing the final updates"},
    OneOf{"NAS =",
          "yn",
          {{&kgbas1::doasch, {Severity::Ignore, Severity::Fatal}}},
          {"\n (Doing no assertions.)", "\n (Doing assertions.)"}},
    OneOf{"assertions =",
          "ywn",
          {{&kgbas1::doasch, {Severity::Fatal, Severity::Warn, Severity::Ignore}}},
          {"(Assertion failures will be treated as fatal.)", "(Will only warn about assertion failures.)",
           "(Will ignore any assertion failures.)"}},
    Number{"RQF =", &options.requiredFigures, 0, unlimited, "\n (Requiring {} figures accuracy.)", ""},
    Number{"display width =", &displayFile.layout.width, 70, 200, "\n (Display file width set to {}.)",
           "\n %% Display width must be between 70 and 200."},
    Number{"display length =", &displayFile.layout.length, 20, unlimited,
           "\n (Display file length set to {}.)", "\n %% Display length must be at least 20."},
    Number{"display decimals =", &displayFile.layout.decimals, 0, 10,
           "\n ({} figures after decimal place in display files.)",
           "\n %% Display decimals must be between 0 and 10."},
    Switch{"DPN", &displayFile.layout.newPageForEach, false,
           "New page will be started on display file only when needed",
           "New page will be started on display file for each coefficient"},
    Switch{"D1C", &displayFile.layout.vectorsAsRows, false, "Will display 1-dimensional arrays as columns",
           "Will display 1-dimensional arrays as rows"},
    Switch{"DOI", &displayFile.layout.allRows, true,
           "\"Identical\" row messages will be suppressed in displays",
           "\"Identical\" row messages will be shown in displays"},
    Switch{"NEL", &textLayout.elementNames, false, "No element labels will be written on text files",
           "Element labels will be written on text files"},
    Switch{"M28", &options.solving.older, true, "Using MA28 routines (rather than MA48)",
           "Using MA48 routines (rather than MA28)"},
    Switch{"NWT", &options.newton.corrections, true, "Using Newtons method", "Not using Newtons method"},
    Switch{"SUI", &options.saveUpdatedInitial, true, "Saving updated formula(initial) data",
           "Not saving updated formula(initial) data"},
    Number{"report Newton min_error =", &options.newton.leastError, -unlimited, unlimited,
           "(Will only report equations where Newton residual exceeds {}.)", ""},
    OneOf{"report Newton errors =",
          "ifsan",
          {{&options.newton.reports,
            {ErrorReports::AtStart, ErrorReports::AtStartAndEnd, ErrorReports::EachSubinterval,
             ErrorReports::EachStep, ErrorReports::Never}}},
          {"(Report Newton errors at the start)", "(Report Newton errors after the simulation)",
           "(Report Newton errors after each subinterval)", "(Report Newton errors at all stages)",
           "(Do not report Newton errors)"}},
    OneOf{"SSL =", "aln", {{&options.ssl, {Kept::All, Kept::Last, Kept::None}}}},
    OneOf{"SUP =", "aln", {{&options.sup, {Kept::All, Kept::Last, Kept::None}}}},
    Switch{"levels results", &options.levelsResults, true, "Will put levels results on Solution file",
           "Will not put levels results on Solution file"},
    readChecks,
    OneOf{
        "duplicate headers =",
        "dkwi",
        {{&settings.doubleHeaders,
          {DoubleHeaders::DeleteFile, DoubleHeaders::KeepFile, DoubleHeaders::Warn, DoubleHeaders::Ignore}}},
        {"(Duplicate headers on any file are a fatal error.\n A new file with them will be DELETED.)",
         "(Duplicate headers on any file are a fatal error.\n A new file with them will be KEPT.)",
         "(Duplicate headers on any file are not a fatal error.\n A warning only will be issued.)",
         "(Duplicate headers on any file are not a fatal error.\n"
         " They will be ignored - not even a warning  will be issued.)"}},
    OneOf{"set elements read style =",
          "kf",
          {{&kgbas1::kelmarelementstyle, {true, false}}},
          {"(Will check set elements read using Kelmar style syntax.)",
           "(Will check set elements read using flexible style syntax.)"}},
    readComplementarityOptions,
    readInitialValue,
    Switch{"structurally singular solve modified equations", &options.solvesSingular, true,
           "Will solve modified equations if structurally singular",
           "Will not solve modified equations if structurally singular"},
    readSharedMemory,
    Switch{"Markowitz pivots in MA48", &options.solving.markowitz, true,
           "Will select Markowitz pivots in MA48", "Will not select Markowitz pivots in MA48"},
    Switch{"ma48 use_original", &options.solving.plain, true, "Will use original version of MA48 routines",
           "Will not use original version of MA48 routines"},
    OneOf{"ma48 compress =",
          "yfn",
          {{&options.solving.room.packing, {lu::Packing::Always, lu::Packing::Few, lu::Packing::Never}}},
          {"(Will do compressions in MA48A.)", "(Will do only a FEW compressions in MA48A.)",
           "(Will NOT do compressions in MA48A.)"}},
    OneOf{"ma48 increase_mmnz =",
          "smfv",
          {{&options.solving.room.growth, {1, 1.1F, 1.25F, 1.5F}}},
          {"(Will increase MMNZ slowly in MA48.)", "(Will increase MMNZ at a medium rate in MA48.)",
           "(Will increase MMNZ fast in MA48.)", "(Will increase MMNZ very fast in MA48.)"}},
    Switch{"LU decompose transpose", &options.solving.transpose, true,
           "Will LU decompose transpose of LHS Matrix",
           "Will LU decompose the usual LHS Matrix (not its transpose)"},
    OneOf{"arithmetic problems =",
          "fw",
          {{&ovbas1::arithmeticproblemfatal, {true, false}}},
          {"\n (Arithmetic problems will be fatal.)", "\n (Arithmetic problems will not be fatal.)"}},
    Switch{"postsim", &options.postSimulation, true, "Will do postsim processing",
           "Will NOT do postsim processing"},
    Switch{"WHS", &ovbas1::writesparseha, true, "Writing Header arrays Sparsely",
           "Not Writing Header arrays Sparsely"},
    Switch{"ESH", &ovbas1::echosparseheaderreadswrites, true, "Echoing Sparse Header Reads and Writes",
           "Not Echoing Sparse Header Reads and Writes"},
    OneOf{"pivots modify MA48 =",
          "nay",
          {{&options.solving.modify, {Modify::No, Modify::Above, Modify::Yes}}},
          {"\n (Will not modify pivots for MA48.)",
           "\n (Will modify pivots for MA48\n   only if all new entries are above diagonal in permuted LHS.)",
           "\n (Will modify pivots for MA48\n   if all new entries are "
           "above or in diagonal in permuted LHS.)"}},
    Switch{"pivots keep adding MA48", &options.solving.keepAdding, true,
           "Will keep adding to pivot set for MA48", "Will NOT keep adding to pivot set for MA48"},
    OneOf{
        "WriteHAV2 =",
        "nai",
        {{&ovbas1::writehav2char, {Version2::Never, Version2::Always, Version2::IfNeeded}}},
        {"\n (Will never write version 2 header arrays.)", "\n (Will always write version 2 header arrays.)",
         "\n (Will write version 2 header arrays only if needed.)"}},
    OneOf{"servants =",
          "n12",
          {{&options.servants, {0, 1, 2}}},
          {"\n (Will not be a master program.)", "\n (Will be a master program with 1 servants.)",
           "\n (Will be a master program with 2 servants.)"}},
    readLikeServants,
    refuseOlderTranspose,
    kgsnz,
    passOverNeedless,
};

}  // namespace

void kgopcf() {
  Routine here{"KGOPCF"};
  readOptions(generalOptions);
  // The RQF entry sets no upper limit, so the cap is applied here, once the table has been read. A
  // larger number is not refused: the user is told the figure asked for, and it is then lowered
  // without a further message.
  options.requiredFigures = std::min(options.requiredFigures, constants::mostAccuracyFigures);
}
