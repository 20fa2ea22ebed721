// Closure, shocks and results by answers: what statements come of them.

#include "dialogue/dialogue.h"

#include <gmock/gmock.h>

#include <sstream>

#include "closure/closure.h"
#include "closure/shocks.h"
#include "dialogue/options_menu.h"
#include "plan/run_files.h"
#include "setup/options.h"
#include "support/answers.h"
#include "support/settings.h"
#include "trade_economy.h"

namespace {

using testing::HasSubstr;

// One case for check: answers holds the typed lines, each ended by a newline, so "n\n\n" is the
// answer n and then an empty one. The statements must match whole, while told needs to occur just
// somewhere in what was shown.
struct Dialogue {
  const char *answers, *statements, *told;
};

class DialogueTest : public TradeEconomy {
 protected:
  DialogueTest() {
    ovcm::isBeingMade = true;
    settings.askAgain = true;
  }

  /// The statements that come of answers, each on a line, or the code of a failure.
  std::string answer(const std::string& answers, const std::function<void()>& questions) {
    // The reader installed below refers to this local stream, so questions can be asked only while
    // this call runs. Each call puts its own reader in place.
    std::istringstream lines(answers);
    typedLine = [&lines](std::string& line) { return static_cast<bool>(std::getline(lines, line)); };
    ovcm::statements.clear();
    std::string code;
    told = shownBy([&] { code = failureOf(questions); });
    // A failure is returned before the check for unread lines, so a case that expects a code may
    // leave answers over.
    if (!code.empty()) return code;
    std::string rest, statements;
    // Even one line left over replaces the statements, which makes the case fail. An empty line
    // counts too and gives just "Not read: ".
    if (std::getline(lines, rest)) return "Not read: " + rest;
    for (const Instruction& statement : ovcm::statements) statements += statement.text + '\n';
    return statements;
  }

  // The cases run in the order given, within one fixture, so a file saved by one can be read by a
  // later one. The second expectation looks at what the answer call in the first one left in told.
  void check(std::initializer_list<Dialogue> cases, Questions questions) {
    for (const Dialogue& c : cases) {
      EXPECT_EQ(answer(c.answers, questions), c.statements) << c.answers << told;
      EXPECT_THAT(told, HasSubstr(c.told)) << c.answers;
    }
  }

  // An assertion in a helper leaves just the helper: if the closure fails, the test that called
  // this still goes on.
  void close() {
    ASSERT_EQ(with("exogenous t delB f ;\nrest endogenous ;\n", kgen), "");
    ovcm::statements.clear();
  }
};

// Makes 5 components exogenous: 3 of t and one each of delB and f.
constexpr const char* usual = "exogenous t delB f ;\nrest endogenous ;\n";

TEST_F(DialogueTest, CommandsMakeTheClosure) {
  // The same closure is reached from either side, by naming what is exogenous or what is
  // endogenous. A swap keeps the count: p can replace t because both have 3 components, but f has
  // 1.
  check({{"n\n\nsx t nosuch f DELB\nf\n\n\n", usual, "'nosuch' is not one of the variables"},
         {"x\nm\nsn x p(COM) y\nf\nu\nn\n", usual, "You require 10 more endogenous."},
         // One by one, with a look at what there is.
         {"p\nn\ns\n4\n2\n1-3\na\nw\nn\nn\na\na\nu\nn\n", "exogenous p delB f ;\nrest endogenous ;\n",
          "Your input 4 is larger than expected."},
         {"n\n\nsx t f delB\nsw t p\nsw t f\nsw t y\nsxs x\n1\n2\nf\nwx x t\nsns x\n1\n2\nwn p\nf\n\n\n",
          "exogenous p delB f ;\nrest endogenous ;\n", "does not have the same number of components as 'f'"},
         {"n\n\nsx p f delB\nsxs t\n1\n1\nsw t p\nsns t\n1\n1\nf\n\n\n",
          "exogenous p delB f ;\nrest endogenous ;\n",
          "Components of 't' are a mixture of exogenous/endogenous."},
         {"n\n\nf\nfoo\n? sw foo\na\nn\na\ny\ng\nn\nn\ns\ng\n\n", "E-No closure has been specified",
          "There is no command called 'foo'"}},
        askClosure);
}

TEST_F(DialogueTest, AClosureCanBeKeptAndTakenUpAgain) {
  // The order matters: the first case writes kept.en4, which the next two take up. An answer
  // without an extension gets .en4, and a missing file is told before another name is read.
  check({{"n\n\nsave\nsx t f delB\nsave\nkept\nf\n\ne\nagain\n",
          "exogenous t delB f ;\nrest endogenous ;\nsave environment file \"again.en4\" ;\n",
          "will NOT be saved to an Environment file"},
         {"e\ne\nnone\n\nkept\nu\nn\n", "take closure from environment file \"kept.en4\" ;\n",
          "UNABLE TO OPEN EXISTING FILE 'none.en4'"},
         {"e\ne\nkept\nm\nsw f y\nf\n\n\n", "exogenous t y delB ;\nrest endogenous ;\n", "set endogenous"}},
        askClosure);
  std::filesystem::copy("kept.en4", "kept.lu4");  // an LU file begins in the same way
  // The last two cases differ in the answer after the name kept: an empty line uses the whole LU
  // file, c takes just its closure.
  check({{"x\nm\nsn x p y\nf\n\nb\nagain\npivots\n",
          "exogenous t delB f ;\nrest endogenous ;\nsave environment file \"again.en4\" ;\n"
          "save LU file \"pivots.lu4\" ;\n",
          "NAME OF LU FILE TO BE SAVED"},
         {"e\nl\nkept\n\nu\nn\n", "use lu file \"kept.lu4\" ;\n", "save an Environment file  [e] or not"},
         {"e\nl\nkept\nc\nu\nn\n", "take closure from lu file \"kept.lu4\" ;\n", "just take the closure"}},
        askClosure);
}

TEST_F(DialogueTest, ShocksAreChosenAndMeasured) {
  close();
  // The head announces 3 numbers, one for each component of t. The temporary stream is closed at
  // the end of this statement, so the file is complete before a case names it.
  std::ofstream("values.txt") << "3 real ;\n1 2 3\n";
  // Component lists come out sorted and joined: 3,1 becomes 1 3, and 1,2 becomes 1-2. Choosing t
  // twice and then f still shocks t once, and component 9 of t is refused since t has 3.
  check(
      {{"a\ny\n", "shock t = uniform 1 ;\nshock delB = uniform 1 ;\nshock f = uniform 1 ;\n",
        "Total number of components shocked is 5."},
       {"m\nn\n-2.5\n1e-3\n", "shock delB = -2.5 ;\nshock f = 0.001 ;\n",
        "Type in numerical shock for 'delB'"},
       {"1\nx\n1\nt\nn\ny\nabc\n0.1\n", "shock t = uniform 0.1 ;\n", "No components of 'x' are exogenous."},
       {"f\n2\nf\nF\nf\n2\nf\nt\nn\nn\nf\nvalues.txt\n7\n",
        "shock t = file \"values.txt\" ;\nshock f = 7 ;\n",
        "Enter the NAME of the first vector to be shocked."},
       {"\nf\n\na t(\"tools\") f\nc\nq\ny\nL\ns t\n2\n3,1\nf\nn\nn\nt\n5\n6\n", "shock t 1 3 = 5 6 ;\n",
        "This is not a valid choice since there must be at least one."},
       {"L\na t\na t\na f\n? c\nf\ny\n", "shock t = uniform 1 ;\nshock f = uniform 1 ;\n",
        "(3 of these components were already shocked.)"},
       {"L\na t(\"food\")\na t(\"food\")\n? c\nf\ny\n", "shock t 1 = uniform 1 ;\n",
        "Some components of 't' have been specified more than once."},
       {"L\ns t\n2\n1,2\nf\ny\n", "shock t 1-2 = uniform 1 ;\n", "Total number of components shocked is 2."},
       {"L\ns t\n2\n1 ;\ns t\n2\n1 \"2\ns t\n2\n1-\n2\nf\ny\n", "shock t 1-2 = uniform 1 ;\n",
        "Expecting 2 component numbers but found 1."},
       {"L\ns t\n1\n9\na f\nf\ny\n", "shock f = uniform 1 ;\n", "No change made to the variable 't'."},
       {"s\nn\ns\n1\n9\na\nn\ny\n", "shock delB = uniform 1 ;\n", "is out of range"}},
      askShocks);
}

TEST_F(DialogueTest, ResultsToKeepAreChosen) {
  close();
  setup::options.steps = {2, 4};
  check({{"a\n", "cumulatively-retained endogenous %all ;\n", "be cumulatively-retained endogenous is 13."}},
        askResults);
  // These two settings change what is asked, so they are set after the first check. The second
  // check then expects an XAC-retained statement as well, with p("food") written as component 1.
  dialogue::selectsFollowed = true;
  runFiles.accuracy = "run.xac";
  check({{"1\ny\n\na p(\"food\")\nf\n", "cumulatively-retained endogenous y ;\nXAC-retained p 1 ;\n",
          "TO BE XAC-retained."}},
        askResults);
}

}  // namespace
