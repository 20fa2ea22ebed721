// The linear system of a small model under a closure, and its files.

#include <gmock/gmock.h>

#include <numeric>
#include <sstream>

#include "closure/choice.h"
#include "closure/closure.h"
#include "dataio/coefficient_files.h"
#include "dataio/model_identity.h"
#include "dataio/values.h"
#include "eqsystem/condensation_file.h"
#include "eqsystem/equations_file.h"
#include "eqsystem/linear_system.h"
#include "eqsystem/names.h"
#include "full_solution.h"
#include "plain_equations.h"
#include "registry/assertions.h"
#include "registry/components.h"
#include "registry/rxinc5.h"
#include "sample_economy.h"
#include "support/clock.h"
#include "support/run_position.h"
#include "tarsalo/program.h"
#include "trade_economy.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Fixture that joins the small trade model with a LinearSystem. The tests keep one order: choose
// sets the closure, begin takes the shocks and empties the system, deliverTo or take fills it, and
// then left and right can be read.
class SystemTest : public TradeEconomy {
 protected:
  // A fatal check leaves just this method, so after a refused closure the system gets no exogenous
  // list, but the calling test goes on with its next statement.
  void choose(const char* closure) {
    ASSERT_EQ(with(closure, enini), "") << told;
    system.setClosure(closure::exogenous);
  }
  /// Shocks of 1, 2, 3 .. to the exogenous components, and a subtotal for the second of them.
  static PassShocks someShocks() {
    // The first column is the whole shock, the second its subtotal. Both are as long as the count
    // of components and start at zero, so what isn't exogenous stays zero.
    PassShocks shocks(2, std::vector<float>(rxinc1::totcol));
    float next = 1;
    closure::exogenous.forEach([&](int v, int c) {
      // colbf(v) counts the columns before v and c starts at 1. With six columns before v, its
      // second component has index 6 + 2 - 1 = 7.
      const auto column = static_cast<std::size_t>(rxinc1::colbf(v) + c - 1);
      // Must come before the increment below, so that both columns get the same 2 in the same
      // place.
      if (next == 2) shocks[1][column] = next;
      shocks[0][column] = next++;
    });
    return shocks;
  }
  // Copies the columns, because system.right() gives views. A test can so keep the old right side
  // while the system is filled again.
  std::vector<std::vector<float>> right() {
    std::vector<std::vector<float>> columns;
    for (const std::span<float> column : system.right()) columns.emplace_back(column.begin(), column.end());
    return columns;
  }

  LinearSystem system;
};

/// Entries as text, in the order of rows and columns.
std::string shown(const LeftSide& left, const SystemNames& names) {
  // Holds entry numbers from 1, the way row, column and value are indexed.
  std::vector<int> order(left.value.size());
  std::iota(order.begin(), order.end(), 1);
  // Sorting by row and then column makes the text independent of the order in which entries
  // arrived, so systems filled in different ways can be compared as strings.
  std::ranges::sort(order, {}, [&](int k) { return std::pair(left.row(k), left.column(k)); });
  std::ostringstream text;
  // Rows count from 1, so 0 matches none of them: the first entry opens a line but puts no line
  // break before it.
  int row = 0;
  for (const int k : order) {
    if (left.row(k) != row) text << (row ? "\n" : "") << names.equation(left.row(k)) << ':';
    row = left.row(k);
    text << ' ' << left.value(k) << '*' << names.variable(left.column(k));
  }
  return text.str();
}

/// x alone could be held, but the variables beside it have as many components as each of its sets.
TEST_F(SystemTest, RefusesMoreColumnsThanItCanCount) {
  // 46,340 squared is 2,147,395,600, which is 88,047 below the limit. p and t, over one set each,
  // would add 92,680 and so pass it.
  rxinc5::ssz.assign(rxinc5::numst(), 46'340);
  EXPECT_EQ(with("", kgpreq), "E-Too many columns");
  EXPECT_THAT(told, HasSubstr("more than 2147483647 columns\n      in the Equations Matrix.\n"));
}

// Ten unknowns remain: six of x, three of p, and y. The right side holds coefficient times shock,
// with its sign unturned: for food, E_p gets -1 from t and -5 from f, together -6, and delB of 4
// gives E_y -400. In the subtotal just t(tools) moves, hence the single -2 in the eighth row.
TEST_F(SystemTest, HoldsEndogenousComponentsOnTheLeftAndShocksOnTheRight) {
  choose("exogenous t delB f ; rest endogenous ;");
  system.begin(someShocks());
  deliverTo(system);
  EXPECT_EQ(system.left().size, 10);
  const std::string equations = shown(system.left(), system.names());
  EXPECT_THAT(equations, HasSubstr("E_x(\"cars\",\"dom\"): 1*x(cars,dom) 0.5*p(cars) -1*y\n"));
  EXPECT_THAT(equations, HasSubstr("E_p(\"tools\"): 1*p(tools)\n"));
  EXPECT_THAT(equations,
              HasSubstr("E_y: -11*x(food,dom) -21*x(tools,dom) -31*x(cars,dom) -12*x(food,imp) "
                        "-22*x(tools,imp) -32*x(cars,imp) -11*p(food) -21*p(tools) -31*p(cars) 60*y"));
  // Shocks: t 1 2 3, delB 4, f 5.
  EXPECT_THAT(right(), ElementsAre(ElementsAre(0, 0, 0, 0, 0, 0, -6, -7, -8, -400),
                                   ElementsAre(0, 0, 0, 0, 0, 0, 0, -2, 0, 0)));
}

// Here a variable is split between the sides: "x 2" takes the second component of x alone. With
// three of t and delB that makes 5 exogenous components of 15, and leaves ten unknowns for ten
// equations. The solution is then put back into the full equations, exogenous columns included,
// where the terms of a row must cancel.
TEST_F(SystemTest, IsSatisfiedByItsSolutionForTheWholeShockAndSubtotals) {
  choose("exogenous x 2 t delB ; rest endogenous ;");
  system.begin(someShocks());
  deliverTo(system);
  // The solution overwrites the shocks' column in place, since putIntoVariables takes its changes
  // from there.
  for (std::span<float> column : system.right()) {
    const std::vector<double> solution = fullSolution(system.left(), column);
    std::ranges::transform(solution, column.begin(),
                           [](double change) { return static_cast<float>(change); });
  }
  // Unlike the system, this keeps the exogenous columns apart, so a row can be summed over its
  // variables without the right side.
  WholeMatrix whole;
  rxinc1::smnd.assign(rxinc1::numvc(), true);
  deliverTo(whole);
  for (int part = 0; part < 2; ++part) {
    // Has to come before the sums, which read the changes of this part from the variables' own
    // storage.
    system.putIntoVariables(part);
    // sizes starts as a copy of the zeros in sums, and so has the same length.
    std::vector<double> sums(rxinc1::totrow), sizes(sums);
    for (const Entry& entry : whole.entries()) {
      // Finds the variable that owns the column. Columns of v run from colbf(v) + 1 to colbf(v) +
      // ncp(v): with 6 before it and 3 of its own, 7 to 9.
      int v = 1;
      while (entry.column > rxinc1::colbf(v) + rxinc1::ncp(v)) ++v;
      // The product is taken in double precision, so that the check adds no rounding of its own to
      // that of the float values.
      const double term = double{entry.value} * ssvtp(v).reals()[entry.column - rxinc1::colbf(v) - 1];
      sums[entry.row - 1] += term;
      sizes[entry.row - 1] += std::abs(term);
    }
    // The allowance grows with the absolute terms of the row, because large terms that cancel
    // leave a larger rest after the solution was rounded to float.
    for (std::size_t i = 0; i < sums.size(); ++i) EXPECT_NEAR(sums[i], 0, 1e-6 * sizes[i]) << "part " << part;
  }
}

// From single entries kgsim3sm finds the whole blocks they lie in, a block being one equation by
// one variable. Three positions in two blocks give two results.
TEST_F(SystemTest, KnowsAllPositionsOfASubmatrix) {
  choose("exogenous t delB f ; rest endogenous ;");
  system.begin(someShocks());
  deliverTo(system);
  // Answers the number of an entry, found by names. The pair must exist in the system, as nothing
  // else ends the search.
  const auto entryOf = [&](const char* equation, const char* variable) {
    const SystemNames names = system.names();
    int k = 1;
    while (names.equation(system.left().row(k)) != equation ||
           names.variable(system.left().column(k)) != variable)
      ++k;
    return k;
  };
  // Declared outside, since the call runs within a lambda whose output is captured for the check
  // on told.
  std::vector<LeftSide> found;
  // Two entries of one submatrix, and one of another.
  told = shownBy([&] {
    // The last argument lets kgsim3sm have the equations delivered once more, to a system of its
    // own choice.
    found = system.kgsim3sm(
        {entryOf("E_y", "p(food)"), entryOf("E_y", "p(cars)"), entryOf("E_p(\"tools\")", "p(tools)")},
        [&](EquationSystem& all) { deliverTo(all); });
  });
  ASSERT_EQ(found.size(), 2U);
  // p(tools) wasn't asked for, yet it is found with food and cars. In the other block, E_p has one
  // entry of p in each of its three rows.
  EXPECT_EQ(found[0].row.size(), 3);
  EXPECT_EQ(found[1].row.size(), 3);
  EXPECT_THAT(told, HasSubstr("[New submatrix is of size 1 by 3.]\n  [Eq: E_y. Var: p.]"));
}

// The same equations reach the system in three ways: directly, through a WholeMatrix, and through
// a file. Text and right side must agree exactly. The 38 entries are 18 in E_x (x, p and y in six
// rows), 9 in E_p (p, t and f in three) and 11 in E_y.
TEST_F(SystemTest, IsTheSameFromTheWholeMatrixAndFromItsFile) {
  // Filled before a closure is chosen: it holds columns for exogenous and endogenous components
  // alike, and take sorts them to the sides later.
  WholeMatrix whole;
  deliverTo(whole);
  ASSERT_EQ(with("model = trade ; identifier = made up ;",
                 [&] {
                   // Comes before kgoreq, so that the name and identifier from the statements can
                   // go into the file, where MODL is checked below.
                   takeModelIdentity({});
                   kgoreq("trade.eq4", whole);
                 }),
            "")
      << told;
  EXPECT_THAT(told, HasSubstr("total number of nonzero entries is 38."));

  choose("exogenous t delB f ; rest endogenous ;");
  system.begin(someShocks());
  deliverTo(system);
  const std::string equations = shown(system.left(), system.names());
  const auto sides = right();
  // Without a new begin the entries would be added to those already delivered.
  system.begin(someShocks());
  system.take(whole);
  EXPECT_EQ(shown(system.left(), system.names()), equations);
  EXPECT_EQ(right(), sides);
  system.begin(someShocks());
  system.take(rdeq4("trade.eq4"));
  EXPECT_EQ(shown(system.left(), system.names()), equations);
  EXPECT_EQ(right(), sides);

  har::Reader file("trade.eq4");
  EXPECT_THAT(file.texts("MODL"), ElementsAre("trade", "1", "made up"));
  EXPECT_THAT(file.texts("VCLE"), ElementsAre(" ln x", " ol p               PRICE", " ol t               TAX",
                                              " ln y", " ol delB            50", " ln f"));
  // The file still has the name f, so the model and the file now disagree. This stands last
  // because the file can't be read after it.
  rxinc1::vcnam(f) = "fp";
  EXPECT_EQ(with("", [] { rdeq4("trade.eq4"); }), "E-Eq file not compatible with Auxiliary files");
}

// A matrix made by hand, to have both kinds of emptiness: E_x gets no entry, while E_p for tools,
// and the column p(tools), get nothing but a stored zero. The message must keep these cases apart.
TEST_F(SystemTest, TellsOfEquationsThatHoldNothing) {
  WholeMatrix whole;
  whole.receive(2, p, std::vector<Entry>{{1, 1, 2}, {2, 2, 0}});
  // The failure comes after the file is written: rdeq4 below still finds both entries, the zero
  // among them.
  EXPECT_EQ(with("", [&] { kgoreq("trade.eq4", whole); }), "E-One row is zero");
  EXPECT_THAT(
      told,
      HasSubstr("Each of the following equations has no coefficients shown:\n    E_x(\"food\",\"dom\")\n"));
  EXPECT_THAT(
      told, HasSubstr("only coefficients shown are zero.\n    E_p(\"tools\")\n   This makes it IMPOSSIBLE"));
  EXPECT_THAT(told, HasSubstr("only coefficients shown are zero.\n    p(tools)\n   In a simulation"));
  EXPECT_EQ(rdeq4("trade.eq4").entries().size(), 2U);  // kept all the same
}

/// As before the run has given them room.
void releaseCoefficients() {
  // Called before each start from a file, so that values found afterwards can't be left over from
  // the earlier run.
  for (const StorageRow& row : model().coefficients) row.array.release();
}

// Writes the values of coefficients to files, wipes what the model knows of sets and values, and
// restores it from a file. Files with a coefficient lacking, or with a set of another name, must
// be refused.
TEST_F(SystemTest, StartsFromTheValuesOfAnEarlierRun) {
  kgpf1 = {.subinterval = 1, .calculation = 1, .pass = 1};
  // The name must be set before kgwacv writes, and the files finished before startFromValues reads
  // them.
  const auto writeValues = [](const std::string& file) {
    coefficientFiles.slc = file;
    kgwacv();
    finishCoefficientFiles();
  };
  const int ofEquations = 1, ofLevels = 2;
  // Makes 1.slc and 2.slc, each with one coefficient marked as not calculated. The mark is set
  // back at once, so the later trade.slc is complete.
  for (const int missing : {ofEquations, ofLevels}) {
    rxinc1::cscalc(missing) = false;
    writeValues(std::to_string(missing) + ".slc");
    rxinc1::cscalc(missing) = true;
  }
  writeValues("trade.slc");
  // Copies of values and element names, taken before the lines below destroy the originals.
  const std::vector<float> use = kgcuvtv(CoefficientNo{1});
  const Store<std::string> elements = rxinc3::stel;
  releaseCoefficients();
  rxinc3::stel = {};
  rxinc6::ssmp = {};
  // -1 can't be a size, so the sizes 3, 2, 2 and 1 checked below must have come from the file.
  rxinc5::ssz.assign(rxinc5::numst(), -1);
  startFromValues("trade.slc");
  EXPECT_EQ(kgcuvtv(CoefficientNo{1}), use);
  EXPECT_EQ(rxinc3::stel.all(), elements.all());
  EXPECT_THAT(rxinc5::ssz.all(), ElementsAre(3, 2, 2, 1));
  EXPECT_THAT(rxinc6::ssmp.all(), ElementsAre(3, 2));

  for (const char* lacksValues : {"1.slc", "2.slc"}) {
    // The start before this one gave the coefficients room, which has to be released again for the
    // next.
    releaseCoefficients();
    EXPECT_EQ(with("", [lacksValues] { startFromValues(lacksValues); }), "E-SLC file lacks values");
  }
  releaseCoefficients();
  // Renames a set in the model after the file was written; the names no longer match, and the
  // start is refused.
  rxinc5::stnm(2) = "SOURCE";
  EXPECT_EQ(with("", [] { startFromValues("trade.slc"); }), "E-Incompatible BCV file");
}

// Brackets set apart what condensation took out: the 3 of w and of E_w don't count towards the 10
// equations, which are six of E_x, three of E_p and E_y.
TEST_F(SystemTest, TellsWhatCondensationLeft) {
  ASSERT_EQ(with("", [] { kgcnsi("sizes.txt"); }), "");
  EXPECT_THAT(told, HasSubstr("Number of equations in condensed system is 10"));
  EXPECT_THAT(told, HasSubstr("Number of extra variables from backsolving is 3"));
  const std::string text = contentOf("sizes.txt");
  EXPECT_THAT(text, HasSubstr("\n E_x                  |          6 |In condensed system\n"));
  EXPECT_THAT(text, HasSubstr("\n E_w                  |[         3]|Used for BACKSOLVING\n"));
  EXPECT_THAT(text, HasSubstr("\n x               |          6 | In condensed system\n"));
  EXPECT_THAT(text, HasSubstr("\n w               |[         3]| BACKSOLVED for\n"));
}

// The larger model with nine goods and three occupations, shared by the comparison with plain
// equations and by the simulations from saved files.
class SmallEconomy : public EconomyTest {
 protected:
  SmallEconomy() : EconomyTest({"--goods", "9", "--occupations", "3"}) {}
};

/// With data that balance nowhere and hold no zero, so that every term has a weight of its own.
class CondensedEconomy : public SmallEconomy {
 protected:
  // The order matters: the data are changed first and the assertions silenced next, so that the
  // formulas then run on the changed data without being stopped.
  CondensedEconomy() {
    for (int c = 1; c <= rxinc1::numcs(); ++c) {
      if (!rxinc1::csnud(c) || rxinc1::cstp(c) != DataType::Real) continue;
      const View view = ssctp(c);
      // The factor goes through 1.0 to 1.6 with the position, and the 1 added lifts zeros. At i =
      // 3 a value of 10 becomes 10 * 1.3 + 1 = 14; a zero becomes 1.
      for (int i = 0; i < view.count(); ++i) view.reals()[i] = view.reals()[i] * (1 + 0.1F * (i % 7)) + 1;
    }
    // The changed data no longer meet the balance conditions of the model, which would otherwise
    // be reported when the formulas run.
    kgbas1::doasch = Severity::Ignore;
    kgpf1.pass = 2;
    runFormulas();
  }
  // Runs after the test's body. The second check keeps a test from passing because its loops
  // compared next to nothing. Fatal checks can't be used in a destructor.
  ~CondensedEconomy() override {
    EXPECT_EQ(wrong_, 0) << "of " << compared_;
    EXPECT_GT(compared_, 9000);
  }

  /// Compares what an equation or a backsolve holds, by column, with what its plain form gives.
  void compare(const std::string& name, std::map<int, double> found, plain::Form expected) {
    // Gives expected a term for each column found, so the loop below covers the columns of both
    // sides. A column that the plain form lacks is thus compared too, and one missing in found
    // reads as 0.
    for (const auto& [column, value] : found) expected.terms[column];
    for (const auto& [column, amount] : expected.terms) {
      ++compared_;
      // The allowance follows amount.size instead of the value, so a sum near zero isn't held to
      // an accuracy that its terms don't have.
      if (std::abs(found[column] - amount.value) <= 1e-5 * amount.size) continue;
      // Describes the first 39 differences and goes on counting the rest, whose number the
      // destructor reports.
      if (++wrong_ < 40)
        ADD_FAILURE() << name << " holds " << found[column] << " of " << eqdvlh(column) << ", plain "
                      << amount.value;
    }
  }

  // Made before the constructor's body changes the data; the tests ask it for rows and variables
  // afterwards.
  plain::Equations equations_{TARSALO_DESCRIPTION};

 private:
  int compared_ = 0, wrong_ = 0;
};

TEST_F(CondensedEconomy, HasTheEntriesThatItsPlainEquationsGive) {
  WholeMatrix matrix;
  deliverTo(matrix);
  // One more than the rows, so that row numbers, which start at 1, can be used as they are.
  std::vector<std::map<int, double>> rows(rxinc1::totrow + 1);
  for (const Entry& entry : matrix.entries()) {
    auto& row = rows[entry.row];
    // Checked before the assignment, which would silently replace the first of two entries for one
    // column.
    EXPECT_FALSE(row.contains(entry.column))
        << oveqn0(entry.row) << " holds " << eqdvlh(entry.column) << " twice";
    row[entry.column] = entry.value;
  }

  for (int e = 1; e <= rxinc1::numeq(); ++e) {
    // Equations used for substitution or backsolving have no rows in the matrix.
    if (rxinc1::eqstat(e) != EquationStatus::System) continue;
    // rowbf counts the rows before the equation, and row is raised before use: with 6 before and 3
    // of its own, it visits 7, 8 and 9. The check after the loop then shows that the plain form
    // has as many rows as the model.
    int row = rxinc1::rowbf(e);
    for (const plain::Form& expected : equations_.rowsOf(rxinc1::eqnam(e))) {
      ++row;
      compare(oveqn0(row), rows[row], expected);
    }
    EXPECT_EQ(row, rxinc1::rowbf(e) + rxinc1::neq(e)) << rxinc1::eqnam(e);
  }
}

// Both sides come from equations_: the form that backsolved builds for a variable, and the
// variable itself worked out from the plain equations.
TEST_F(CondensedEconomy, BacksolvesWhatItsPlainEquationsDefine) {
  for (int v = 1; v <= rxinc1::numvc(); ++v) {
    if (rxinc1::vcstat(v) != Status::Backsolved) continue;
    const std::vector<plain::Form> backsolved = equations_.backsolved(v);
    for (std::size_t c = 0; c < backsolved.size(); ++c) {
      std::map<int, double> found;
      // Drops the sizes, as compare wants bare values for what was found and takes its allowance
      // from the other side.
      for (const auto& [column, amount] : backsolved[c].terms) found[column] = amount.value;
      compare(kgcvac(VariableNo{v}, static_cast<int>(c) + 1), found, equations_.variable(v)[c]);
    }
  }
}

/// Quantities of capital and land, foreign demand and prices, taxes, wages and spending are set from outside.
constexpr std::string_view shortRun =
    "exogenous x1cap x1lnd phi f4p f4q f4p_ntrad f4q_ntrad pf0cif t0imp f0tax_s f3tax_s f4tax_trad "
    "f4tax_ntrad ftaxhou f_entinctax f1lab_iog f1lab_ig f1lab_og f1lab_i f1lab_io f3toth f5cons fhougov "
    "finv1 finvall ";

class ShortRun : public testing::WithParamInterface<std::vector<std::string>>, public EconomyTest {
 protected:
  // GetParam can be used here because the framework sets the parameter before it makes the
  // fixture.
  ShortRun() : EconomyTest(GetParam()) {}
};

TEST_P(ShortRun, GivesASystemThatCanBeSolved) {
  // Answers the program's message for a refused closure, or an empty text for an accepted one,
  // even if something was told on the way.
  const auto closure = [](const std::string& rest) {
    // The unnamed stream closes at the end of the statement, so the file is complete when kgrcmf
    // opens it.
    std::ofstream("closure.cmf") << shortRun << rest << " ; rest endogenous ;";
    std::string code;
    const std::string told = shownBy([&code] {
      code = failureOf([] {
        kgrcmf("closure.cmf");
        enini();
      });
    });
    return code.empty() ? "" : told;
  };
  // shortRun alone is one short, two more names are one too many, and fgretall alone fits. The
  // accepted closure must be the last one tried, since the system below takes what it leaves in
  // closure::exogenous.
  EXPECT_THAT(closure(""), HasSubstr("You require 1 more exogenous."));
  EXPECT_THAT(closure("fgretall x3tot"), HasSubstr("You require 1 more endogenous."));
  ASSERT_EQ(closure("fgretall"), "");

  LinearSystem system;
  system.setClosure(closure::exogenous);
  PassShocks shocks(1, std::vector<float>(rxinc1::totcol));
  // colbf counts the columns before phi, which makes it the zero-based index of its first
  // component.
  shocks[0][rxinc1::colbf(variableNamed("phi"))] = 1;
  const float start = ovcpu();
  system.begin(shocks);
  deliverTo(system);
  const float built = ovcpu();
  // kgsim leaves its solution in system.right(), from where putIntoVariables(0) fetches it further
  // below.
  SolverMemory memory;
  SolveReport report;
  const std::string told =
      shownBy([&] { report = kgsim(kgpf1, system.left(), system.right(), {}, system.names(), memory); });
  EXPECT_FALSE(report.singular) << told;
  if (rxinc1::totrow > 5000) {  // to build a large system costs less than to solve it
    EXPECT_LT(built - start, ovcpu() - built);
  }
  // All prices follow the exchange rate, and nothing else happens.
  system.putIntoVariables(0);
  const auto change = [](const char* name) { return ssvtp(variableNamed(name)).reals()[0]; };
  EXPECT_NEAR(change("p3tot"), 1, 1e-3);
  EXPECT_NEAR(change("p0gdpexp"), 1, 1e-3);
  EXPECT_NEAR(change("x0gdpexp"), 0, 1e-3);
  EXPECT_NEAR(change("employ_i"), 0, 1e-3);
}

/// The second run takes the linear system of its first pass and the values of all coefficients from the first
/// run; its second pass then goes on from the updated data. Only the reports after it need data files.
TEST_F(SmallEconomy, IsSimulatedAgainFromTheEquationsOfAnEarlierRun) {
  // Writes the statements, runs the program on them, and answers the cumulative results followed
  // by the labelled arrays of the updated data, one list that can be compared number by number.
  const auto simulate = [](const std::string& name, const std::string& statements) {
    std::ofstream(name + ".cmf") << "updated file BASEDATA = " << name << "-after.har ;\n"
                                 << "method = euler ; steps = 2 ; shock t0imp = uniform -10 ;\n"
                                 << "verbal description = Tariffs fall ;\n"
                                 << statements;
    EXPECT_EQ(runProgram(TARSALO_MODEL, {"-cmf", name + ".cmf"}, name + ".out"), 0);
    std::vector<float> results = har::Reader(name + ".sl4").reals("CUMS").values;
    har::Reader data(name + "-after.har");
    for (const har::Header& header : data.headers()) {
      if (header.type != har::Type::LabelledReals) continue;
      std::ranges::copy(data.reals(header.name).values, std::back_inserter(results));
    }
    return results;
  };
  const std::string files = "file BASEDATA = basedata.har ; file GROUPS = groups.har ;\n";
  const std::vector<float> first =
      simulate("first", files + std::string(shortRun) +
                            "fgretall ; rest endogenous ;\nequations file = first ; save "
                            "environment file first ;\n");
  // Makes sure that there is something to compare before later runs are held against it.
  ASSERT_GT(first.size(), 1000U);
  // One round names the data files, the other does without them and without the reports. The last
  // round leaves second.cmf without data files, and that is what runs again at the end.
  for (const std::string& data : {files, std::string("postsim = no ;\n")}) {
    EXPECT_THAT(simulate("second", data + "use equations file first ; use environment file first ;\n"),
                testing::Pointwise(testing::FloatNear(0.01F), first));
  }

  // Without a simulation only the equations' own coefficients have values. The others aren't zeros.
  std::ofstream("plain.cmf") << files << "simulation = no ; equations file = first ; CVL file = plain ;\n";
  // Writes the equations file anew under the same name. Its coefficient values, renamed, then take
  // the place of those from the first run, so the restart finds values missing and ends with 1.
  EXPECT_EQ(runProgram(TARSALO_MODEL, {"-cmf", "plain.cmf"}, "plain.out"), 0);
  std::filesystem::rename("plain.cvl", "first.slc");
  EXPECT_EQ(runProgram(TARSALO_MODEL, {"-cmf", "second.cmf"}, "second.out"), 1);
  EXPECT_THAT(contentOf("second.out"), HasSubstr("E-SLC file lacks values"));
}

INSTANTIATE_TEST_SUITE_P(Economy, ShortRun,
                         testing::Values(std::vector<std::string>{"--goods", "12"},
                                         std::vector<std::string>{"--goods", "60", "--households", "100"}));

}  // namespace
