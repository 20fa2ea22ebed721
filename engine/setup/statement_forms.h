#pragma once
// The vocabulary of the Command file: one form for every kind of statement. "|" separates the keywords that
// may stand at a place, "*" is one word of any kind, "..." any number of words. A keyword in capitals is, as
// a rule, what holds when the statement is absent. Keywords may be shortened to their first letters as long
// as they stay unambiguous.

#include <string_view>

inline constexpr std::string_view statementForms[] = {
    // Simulation files.
    "equations file = * ;",
    "solution file = * ;",
    "display file|width|length|decimals = * ;",
    "extrapolation accuracy file = yes|NO ;",
    "BCV file = * ;",
    "slc file|system_coefficients = YES|no ;",
    "CVL file|system_coefficients = * ;",
    "UDC file = * ;",
    "AVC file = * ;",
    // Files named for other parts.
    "log file|only = * ;",
    "Auxiliary files = * ;",
    "closure information file = * ;",
    "SVI file = * ;",
    "condensation information file = * ;",
    "base analyse-closure file = * ;",
    // Logical data files.
    "file * = * ;",
    "updated file|terminal|formula ... ;",
    "intermediate file|extra * = * ;",
    // Closure.
    "exogenous ... ;",
    "endogenous ... ;",
    "rest exogenous|endogenous ;",
    "use environment|lu|equations|slc|bcv file * ;",
    "take closure from environment|lu|solution file * ;",
    "modify closure from environment|lu|solution file * ;",
    "swap ... ;",
    "save environment|LU file * ;",
    // Shocks.
    "shock ... ;",
    "ashock ... ;",
    "tshock ... ;",
    "final_level|change|percent_change|tfinal_level|achange|tchange|apercent_change|"
    "tpercent_change ... ;",
    "statements to shock variable with none exogenous are ok = yes|NO ;",
    "auto_shocks = YES|no ;",
    // Method, steps and accuracy.
    "method = johansen|euler|midpoint|GRAGG|newton ;",
    "steps = ... ;",
    "subintervals = * ;",
    "automatic accuracy = yes|NO ;",
    "accuracy figures|percent|criterion = * ;",
    "minimum subinterval length|fails = * ;",
    "range test updated|initial values = updated|extrapolated|BOTH|no|YES|warn ;",
    "scale equations = yes|NO ;",
    "Newton shock|steps-per-euler|extra-steps-at-end = * ;",
    "report Newton errors|min_error = * ;",
    // Identity of the run.
    "model = * ;",
    "version = * ;",
    "identifier = ... ;",
    "verbal description = ... ;",
    "simulation = YES|no|analyse-closure|policy-closure-analyse ;",
    "postsim = YES|no ;",
    // Retained results and subtotals.
    "cumulatively-retained endogenous ... ;",
    "XAC-retained ... ;",
    "subtotal ... ;",
    "levels results = YES|no ;",
    // Option codes shared with the options menu.
    "SSL = NONE|all|last ;",
    "SUP = NONE|all|last ;",
    "CPU = yes|NO ;",
    "EAA = yes|NO ;",
    "NRP = yes|NO ;",
    "NEQ = yes|NO ;",
    "NDS = yes|NO ;",
    "NWR = yes|NO ;",
    "NUD = yes|NO ;",
    "NIR = yes|NO ;",
    "IZ1 = yes|NO ;",
    "KZ2 = yes|NO ;",
    "DWS = yes|NO ;",
    "RQF = * ;",
    "TWC = yes|NO ;",
    "NWE = yes|NO ;",
    "NSC = yes|NO ;",
    "DPN = yes|NO ;",
    "D1C = yes|NO ;",
    "DOI = yes|NO ;",
    "NEL = yes|NO ;",
    "NSE = yes|NO ;",
    "M28 = yes|NO ;",
    "NAS = yes|NO ;",
    "NWT = yes|NO ;",
    "SUI = yes|NO ;",
    // Solver and storage.
    "Harwell parameter = * ;",
    "start with * = * ;",
    "structurally singular solve modified equations = yes|NO ;",
    "share_memory ... ;",
    "Markowitz pivots in MA48 = yes|NO ;",
    "ma48 use_original|compress|increase_mmnz = yes|no|few|slow|medium|fast|veryfast ;",
    "LU decompose transpose = yes|NO ;",
    "pivots ... ;",
    // Data checks and arithmetic.
    "check-on-read coefficients|sets|elements|all|exact = yes|warn|no ;",
    "assertions = YES|no|warn ;",
    "duplicate headers = DELETE|keep|warn|ignore ;",
    "randomize = YES|no ;",
    "set elements read style = KELMAR|flexible ;",
    "initialise|initialize coefficients = * ;",
    "arithmetic problems = fatal|warn ;",
    // Header Array output.
    "WHS = YES|no ;",
    "ESH = yes|NO ;",
    "WriteHAV2 = Never|Always|IfNeeded ;",
    // Complementarities.
    "complementarity steps_approx_run|do_approx_run|report_state_changes|redo_steps|"
    "redo_step_min_fraction|state/bound_error|do_acc_run|approx_as_subtot|subtotals|tolerance|"
    "expression_tolerance|variable_tolerance = ... ;",
    // Servants.
    "servants = no|1|2 ;",
    // Extra statements.
    "xwrite ... ;",
    "xdisplay ... ;",
    "xfile ... ;",
    "xset ... ;",
    "xsubset ... ;",
    "xtransfer ... ;",
    "xpostsim ... ;",
    // Debug.
    "debug options = ... ;",
};
