/*
 * Holds the constant tables by which the compiler checks the phrases that the program asks for. A
 * Phrase written as a literal goes through phrases::isKnown, which tries it against each form of
 * statementForms and then of keyForms, and compiling stops if none can begin so. Forms and the
 * code that asks for them therefore have to change together. The examples in extraForms take no
 * part in that check, so a keyword that stood only there would not be known. As inline constexpr
 * data the tables are the same objects in every source file that includes them, and nothing can
 * change them while the program runs.
 */
#pragma once
// The vocabulary of the Command file: one form for every kind of statement, with a few words on what it does.
// "|" separates the keywords that may stand at a place, "*" is one word of any kind, "..." any number of
// words. A keyword in capitals is, as a rule, what holds when the statement is absent. Keywords may be
// shortened to their first letters as long as they stay unambiguous. Rows without a form are the titles of
// what follows. Examples in a text stand between backticks. The manual and the help of the dialogue are made
// from these tables.

#include <string_view>

// One row of a table. Both members are views that own no text, so they must point at something
// that lasts as long as the table; string literals do. It has to stay a type that can be used in
// constant expressions, because the check of a Phrase reads the rows while the program is being
// compiled. That check looks at the form alone, so the wording of the description can change
// without any effect on it, while a changed form can make a Phrase elsewhere stop compiling.
struct StatementForm {
  // The form is cut at each single space, so "=" and ";" are places of their own and need a space
  // before them. Two spaces in a row would make an empty place, which no word fits, and nothing
  // behind it could be matched. For "log only =" against "log file|only = * ;" the word log fits,
  // then file fails and only fits, then "=" fits; the words are used up, and the phrase is known.
  // Case makes no difference, but each keyword is compared in full: "log fil =" would not pass.
  std::string_view form, about;
};

// Where a long form is made of several literals, the space at the seam counts: without the one
// before "..." in the row of final_level, the last keyword and the dots would be one place, and
// tpercent_change would not be found. What stands behind "..." is not compared, so "shock"
// followed by anything passes. Each place is tested by itself, so a row with choices at two places
// lets every combination through. A title has an empty form, which no word fits. The order of rows
// is free for the check, but a statement belongs under the title before it.
inline constexpr StatementForm statementForms[] = {
    {"", "Files of results"},
    {"equations file = * ;",
     "Keeps the linear system of the first step in a file that a later run can start from."},
    {"solution file = * ;",
     "Names the file with the results; without it they are named after the Command file."},
    {"display file|width|length|decimals = * ;",
     "Names the Display file; says how many characters a line has, how many lines a page, and "
     "how many decimals a value."},
    {"extrapolation accuracy file = yes|NO ;",
     "Writes a text file (.xac) with the result of each multi-step calculation, the extrapolated result and how "
     "accurate it is, for every subinterval."},
    {"BCV file = * ;", "No longer available: a run that has it ends."},
    {"slc file|system_coefficients = YES|no ;",
     "Writes the values of all coefficients before the simulation to a file (.slc). The second "
     "keyword makes no difference."},
    {"CVL file|system_coefficients = * ;",
     "Without a simulation: writes the values of all coefficients to this file (yes: named "
     "after the Command file). The second keyword makes no difference."},
    {"UDC file = * ;", "`yes` writes the values of all coefficients after the simulation to a file (.udc)."},
    {"AVC file = * ;",
     "`yes` writes the mean of the values before and after the simulation to a file (.avc). It "
     "needs the SLC and UDC files."},
    {"", "Other files"},
    {"log file|only = * ;",
     "Puts all that is told on a file too: `yes` names it after the Command file. With `only` the "
     "terminal shows little."},
    {"Auxiliary files = * ;",
     "Makes no difference: the program finds the files of its model by its own name."},
    {"closure information file = * ;",
     "Names a text file that tells sets, variables and which components are exogenous."},
    {"SVI file = * ;", "Names a text file that tells sets and variables."},
    {"condensation information file = * ;",
     "Names a text file that tells which variables were substituted out."},
    {"base analyse-closure file = * ;",
     "The Solution file of an earlier run, whose closure policy-closure-analyse compares with "
     "this one."},
    {"", "Data files"},
    {"file * = * ;", "Says which real file stands behind a logical file of the model."},
    {"updated file|terminal|formula ... ;",
     "Names the file for the updated data: `updated file BASEDATA = new.har ;` The others are "
     "`updated terminal data =` and, with `SUI = yes ;`, `updated formula initial data =`."},
    {"intermediate file|extra * = * ;",
     "With `SUP` names the updated data of the single multi-step calculations; `intermediate extra data =` names "
     "those that have no file of their own."},
    {"", "Closure"},
    {"exogenous ... ;",
     "These variables or components are set from outside: `exogenous x1cap t0imp(\"food\",REG) x3 1-4 ;` also: "
     "`exogenous x3 = zero value on file f header \"H\" ;`"},
    {"endogenous ... ;", "These follow from the equations."},
    {"rest exogenous|endogenous ;", "What no other statement has named."},
    {"use environment|lu|equations|slc|bcv file * ;",
     "Starts from what an earlier run kept: its closure, its closure and pivots (lu), its "
     "linear system, or the values that belong to that (slc). bcv is no longer available."},
    {"take closure from environment|lu|solution file * ;", "The closure is that of an earlier run."},
    {"modify closure from environment|lu|solution file * ;",
     "The closure is that of an earlier run, but for what the statements exogenous, endogenous "
     "and swap change."},
    {"swap ... ;", "`swap a = b ;` makes the endogenous one of the two exogenous and the other endogenous."},
    {"save environment|LU file * ;", "Keeps the closure for later runs, with LU also the pivots."},
    {"", "Shocks"},
    {"shock ... ;",
     "By how much exogenous components change: `shock t0imp(\"food\") = -8 ;` `shock x = uniform 5 ;` "
     "`shock x = file f header \"H\" ;` `shock x = coefficient C ;` With `select from` the values are those for the "
     "whole variable."},
    {"ashock ... ;", "An additional shock on top of what the component has already."},
    {"tshock ... ;", "A target: takes the place of a shock that the component has already."},
    {"final_level|change|percent_change|tfinal_level|achange|tchange|apercent_change|tpercent_change"
     " ... ;",
     "Shocks told by the level that a variable shall reach, or by its change, for variables "
     "that have levels. A t in front replaces a shock, an a adds to it."},
    {"statements to shock variable with none exogenous are ok = yes|NO ;",
     "Lets shock x = select from ... pass when no component of x is exogenous; it then shocks nothing."},
    {"auto_shocks = YES|no ;", "Complementarities that don't hold in the data are brought to where they do."},
    {"", "Method, steps and accuracy"},
    {"method = johansen|euler|midpoint|GRAGG|newton ;",
     "How the equations are solved: johansen takes one step, the others as many as steps says."},
    {"steps = ... ;",
     "How many steps a calculation takes. Two or three numbers, as 2 4 6, make as many "
     "calculations, from which the result is extrapolated."},
    {"subintervals = * ;", "Applies the shocks in so many parts, and extrapolates after each."},
    {"automatic accuracy = yes|NO ;",
     "Makes the subintervals shorter until enough results are accurate enough."},
    {"accuracy figures|percent|criterion = * ;",
     "For automatic accuracy: in how many figures, and how many per cent of the results, must "
     "agree; the criterion is data, solution or both."},
    {"minimum subinterval length|fails = * ;",
     "For automatic accuracy: the shortest subinterval as a part of the whole, and whether the "
     "run shall stop or continue when that isn't accurate either. Whoever lets it continue should "
     "say a length too, such as 0.001: without one a millionth is the shortest, and where a "
     "simulation has no solution up to a million subintervals follow."},
    {"range test updated|initial values = updated|extrapolated|BOTH|no|YES|warn ;",
     "Whether a coefficient outside its range is an error. Without automatic accuracy it is a "
     "warning, if nothing is said."},
    {"scale equations = yes|NO ;", "Scales the linear system before it is solved."},
    {"Newton shock|steps-per-euler|extra-steps-at-end = * ;",
     "For Newton's method: whether corrections join the shocks of the next step, how many "
     "follow each step, and how many more the last one."},
    {"report Newton errors|min_error = * ;",
     "When to tell what the equations lack in levels (initial, final, subintervals, all, no), "
     "and from which size on."},
    {"", "About the run"},
    {"model = * ;", "A name for the model, up to 8 characters, which the files of results carry."},
    {"version = * ;", "A version number for the model, which they carry too."},
    {"identifier = ... ;", "A few words on the model, which they carry too."},
    {"verbal description = ... ;",
     "What the simulation is about, in any number of lines. It stands on the Solution file; a simulation needs it."},
    {"simulation = YES|no|analyse-closure|policy-closure-analyse ;",
     "no reads, computes and displays the data alone. The last two show a closure, or what "
     "differs from that of an earlier run, and solve nothing."},
    {"postsim = YES|no ;",
     "Whether the reports after the simulation are worked out, such as those on poverty."},
    {"", "Which results are kept, and subtotals"},
    {"cumulatively-retained endogenous ... ;",
     "Which results stand on the Solution file: variables, `%all`, `%none`, `%macro` (all that have one component) or "
     "`(COM,IND)` for all over these sets."},
    {"XAC-retained ... ;", "The same for the Extrapolation Accuracy file."},
    {"subtotal ... ;",
     "Works out what a part of the shocks does: `subtotal t0imp(\"food\") = the tariff on food ;` The parts add up to "
     "the whole result. Poverty has none. With `debug options = 164 ;` the Extrapolation Accuracy file shows each of "
     "them with its accuracy."},
    {"levels results = YES|no ;",
     "Whether the Solution file holds levels before and after for the variables that have them."},
    {"", "Options that the menu has too"},
    {"SSL = NONE|all|last ;", "Keeps the results of the single multi-step calculations too."},
    {"SUP = NONE|all|last ;", "Keeps the updated data of the single multi-step calculations too."},
    {"CPU = yes|NO ;", "Tells how much processor time each stage takes."},
    {"EAA = yes|NO ;",
     "Tells of every read, formula, display and update in all steps. If nothing is said, this "
     "is so in the first step."},
    {"NRP = yes|NO ;", "Looks for new pivots in every step."},
    {"NEQ = yes|NO ;", "Leaves out the equations, and so the simulation."},
    {"NDS = yes|NO ;", "Leaves out the displays."},
    {"NWR = yes|NO ;", "Leaves out the writes."},
    {"NUD = yes|NO ;", "Leaves out the final update of the data files."},
    {"NIR = yes|NO ;", "Leaves out the iterative refinement of the linear solution."},
    {"IZ1 = yes|NO ;",
     "Ignores coefficients of the equations that are zero in the first step. So it is if nothing is said."},
    {"KZ2 = yes|NO ;", "Keeps those that are zero in the later steps."},
    {"DWS = yes|NO ;",
     "Does displays and writes to the terminal in every step. Servants do no displays, and their writes stand "
     "in the LOG file alone."},
    {"RQF = * ;", "In how many figures the extrapolated results shall agree."},
    {"TWC = yes|NO ;", "Writes arrays to the terminal column by column."},
    {"NWE = yes|NO ;", "Doesn't warn of equations that aren't solved accurately."},
    {"NSC = yes|NO ;", "No longer available: a run that has it ends."},
    {"DPN = yes|NO ;",
     "Begins a new page of the Display file only where one is full. So it is if nothing is said."},
    {"D1C = yes|NO ;", "Displays arrays with one argument as a column."},
    {"DOI = yes|NO ;",
     "Displays every row; else a note stands for rows that are the same as the one before."},
    {"NEL = yes|NO ;", "Leaves the names of elements out of text files."},
    {"NSE = yes|NO ;", "No longer available: a run that has it ends."},
    {"M28 = yes|NO ;", "Solves by the older method, which looks for pivots row by row; it takes longer."},
    {"NAS = yes|NO ;", "Leaves out the assertions."},
    {"NWT = yes|NO ;", "Corrects Euler's method by Newton's."},
    {"SUI = yes|NO ;", "Keeps the updated values of data that the model itself made at first."},
    {"", "The linear solution"},
    {"Harwell parameter = * ;",
     "How small a pivot may be beside the rest of its column: from 0.01 (fast) to 1 (safe); 0.1"
     " if nothing is said."},
    {"start with * = * ;",
     "`start with MMNZ = * ;` gives the search for pivots so much room at first, in entries. The LOG file recommends a "
     "size; without the statement the room grows as it is needed."},
    {"structurally singular solve modified equations = yes|NO ;",
     "Alters a system that can't be solved until it can, to find out what is wrong with it."},
    {"share_memory ... ;", "Makes no difference."},
    {"Markowitz pivots in MA48 = yes|NO ;", "Searches longer for pivots that keep the factors small."},
    {"ma48 use_original|compress|increase_mmnz = yes|no|few|slow|medium|fast|veryfast ;",
     "`ma48 compress = yes|few|no ;` says whether the room for pivots is packed before it grows, "
     "`ma48 increase_mmnz = slow|medium|fast|veryfast ;` by how much it grows, `ma48 use_original = yes ;` keeps "
     "pivots only where their blocks stay as they are."},
    {"LU decompose transpose = yes|NO ;", "Factorises the transposed system."},
    {"pivots ... ;",
     "`pivots modify MA48 = no|above|yes ;` says which new entries old pivots may take in, "
     "`pivots keep adding MA48 = yes|no ;` whether new pivots are made for all entries seen so far."},
    {"", "Checks"},
    {"check-on-read coefficients|sets|elements|all|exact = yes|warn|no ;",
     "Compares the names on data files with the model's; says whether a difference is an error or a warning. "
     "With exact, arguments of one element count too."},
    {"assertions = YES|no|warn ;",
     "Whether an assertion of the model that doesn't hold ends the run, is a warning, or isn't "
     "tested."},
    {"duplicate headers = DELETE|keep|warn|ignore ;",
     "What a header that stands twice on a data file means: the run ends and a new file is "
     "deleted or kept, or it goes on with a warning or without."},
    {"randomize = YES|no ;", "Makes no difference."},
    {"set elements read style = KELMAR|flexible ;",
     "Whether names of elements on data files must be names of the model language."},
    {"initialise|initialize coefficients = * ;",
     "The value of coefficients before anything is read or computed: 0 if nothing is said."},
    {"arithmetic problems = fatal|warn ;",
     "Whether a result that is too large or isn't a number ends the run. A division by zero always does."},
    {"", "How data files are written"},
    {"WHS = YES|no ;", "Writes arrays with many zeros in a shorter form."},
    {"ESH = yes|NO ;", "Tells where that is done."},
    {"WriteHAV2 = Never|Always|IfNeeded ;",
     "Whether data files may hold arrays in the newer form, which long arrays need."},
    {"", "Complementarities"},
    {"complementarity "
     "steps_approx_run|do_approx_run|report_state_changes|redo_steps|redo_step_min_fraction|state/bound_error|do_acc_run|approx_as_subtot|subtotals|tolerance|expression_tolerance|variable_tolerance"
     " = ... ;",
     "How complementarities are simulated: the steps of the approximate run, whether it and the"
     " accurate run are done, what is told, whether a step ends where a bound is reached and "
     "how short it may become, whether a broken bound is an error, and how exactly bounds must "
     "hold."},
    {"", "Several processors"},
    {"servants = no|1|2 ;",
     "So many copies of the program do the other multi-step calculations at the same time."},
    {"", "Statements in the model's language"},
    {"xwrite ... ;", "Writes values to a file or the terminal; section 10 has examples."},
    {"xdisplay ... ;", "Shows values on the Display file; section 10 has examples."},
    {"xfile ... ;", "Names a further data file; section 10 has examples."},
    {"xset ... ;", "Makes a set; section 10 has examples."},
    {"xsubset ... ;", "Says that a set lies in another; section 10 has examples."},
    {"xtransfer ... ;", "Copies headers from one data file to another; section 10 has examples."},
    {"xpostsim ... ;",
     "(begin) and (end) enclose what is done after the simulation; section 10 has examples."},
    {"", "For developers"},
    {"debug options = ... ;", "Numbers of switches for those who look for faults in the program."},
};

/// Statements that only keys of the command line stand for.
inline constexpr std::string_view keyForms[] = {
    "key-steps = ... ;", "msc = * ;",        "likeserv = * ;",  "aaflsi = * ;",
    "aaflsia = * ;",     "aafllast = yes ;", "csiflud = * * ;", "csifludexsi = * ;",
};

/// Statements in the model's language, by examples. Together they are a Command file that runs with the
/// sample.
inline constexpr StatementForm extraForms[] = {
    {"xset FOODS (food, crops) ;", "Names its elements."},
    {"xset MONTHS (m1 - m12) ;", "Names that end in numbers can be given as a range."},
    {"xset AREAS read elements from file GROUPS header \"REG\" ;",
     "Reads the names from a data file. `size 3` before `read` says how many there must be."},
    {"xset TEN size 10 ;",
     "Ten elements without names. A whole-number parameter of the model can give the size."},
    {"xset (intertemporal) YEARS (year[0] - year[5]) ;",
     "Periods, from the first to the last. A parameter, more or less a number, may give each end: `year[NT-1]`."},
    {"xset (non_intertemporal) PLAIN = YEARS ;", "Takes the periods as elements like others."},
    {"xset GOODS = COM ;", "The same elements under another name."},
    {"xsubset FOODS is subset of COM ;",
     "Says that a set lies in another, where its definition doesn't say so. Its elements can then stand where "
     "those of the other are wanted. For sets without names a file tells the places: `xsubset (by_numbers) "
     "TEN is subset of COM read element numbers from file f header \"h\" ;`"},
    {"xset OTHERS = COM - FOODS ;", "What is left without a subset."},
    {"xset SOLD = FOODS union MAR ;",
     "What is in one or the other. With `+` in place of `union` they must have nothing in common."},
    {"xset BOTH = SOLD intersect FOODS ;", "What is in both."},
    {"xset REST = (COM \\ SOLD) union \"trade\" ;",
     "`\\` takes away whatever is there. Brackets and single elements may stand in all these "
     "expressions."},
    {"xset PAIRS = FOODS x SRC ;", "Every element of the first with every element of the second."},
    {"xset BYIMPORTS = COM ranked down by V0IMP ;",
     "The elements in the order of a coefficient, from the largest down, or up from the "
     "smallest."},
    {"xfile OLDDATA \"basedata.har\" ;",
     "A Header Array file to read from. Without a name here the Command file gives it: "
     "`file OLDDATA = basedata.har ;`"},
    {"xfile (new) MORE \"more.har\" ;", "A Header Array file to write to."},
    {"xfile (new, text) REPORT \"report.txt\" ;",
     "A text file. `col_order` or `row_order` behind `text` says which values come first."},
    {"xfile (new, text, sse, separator = \",\") SHEET \"sheet.csv\" ;",
     "A text file for spreadsheets, with the names of the elements; `spreadsheet` in place of `sse` leaves "
     "the names out."},
    {"xwrite V0IMP to file MORE header \"VIMP\" longname \"Imports\" ;",
     "Writes a coefficient to a Header Array file. The long name may be left out."},
    {"xwrite (all,c,FOODS) V1BAS(c,\"dom\",\"food\") to file REPORT # Home goods in food # ;",
     "Writes a part to a text file."},
    {"xwrite COSTMAT to file SHEET ;", "Writes a table that a spreadsheet can open."},
    {"xwrite SALES to terminal ;", "Writes to the terminal and the LOG file."},
    {"xwrite (set) FOODS to file MORE header \"FOOD\" ;", "Writes the names of a set's elements."},
    {"xwrite (by_elements) HOU2REG to file MORE header \"AREA\" ;",
     "Writes a mapping by names; without the word by numbers."},
    {"xfile (new) NAMES \"names.har\" ;", "A file for the next statement, which needs one of its own."},
    {"xwrite (allsets) to file NAMES ;", "Writes all sets."},
    {"xwrite (postsim) x0com to file MORE header \"XCOM\" ;", "Writes results after the simulation."},
    {"xdisplay V0IMP(\"food\") # Imports of food # ;",
     "Shows values on the Display file; `(postsim)` works as in `xwrite`."},
    {"xtransfer \"XGRP\" from file BASEDATA to file MORE ;", "Copies a header to a new file."},
    {"xtransfer (ifheaderexists) \"NOTE\" from file BASEDATA to updated file ;",
     "Copies a header, if it is there, to the updated version of its own file."},
    {"xtransfer unread from file BASEDATA to updated file ;",
     "Copies all headers that the model doesn't read."},
    {"xtransfer unwritten from file GROUPS to file MORE ;",
     "Copies all headers that no other statement puts on the new file."},
    {"xpostsim (begin) ;",
     "What follows is done after the simulation, with the results and the updated data."},
    {"xdisplay C_FGT # Change of poverty # ;", "So this shows a report of the model."},
    {"xpostsim (end) ;", "Ends that."},
};
