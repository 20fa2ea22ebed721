// Shock statements of the Command file.

#include "closure/shocks.h"

#include <algorithm>
#include <array>

#include "closure/choice.h"
#include "closure/closure.h"
#include "closure/shock_values.h"
#include "dataio/fields.h"
#include "registry/components.h"
#include "registry/rxinc1.h"
#include "setup/options.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"

namespace {

/// Ordinary shocks come first, then those that add to a shock, then those that replace one.
enum class Family { Ordinary, Additional, Target };

// What sets one keyword apart from the others. The family decides how take() treats a shock that
// is already there, and the meaning decides whether convert() must turn the values into shocks
// first.
struct ShockKeyword {
  Phrase keyword;
  Family family;
  Meaning meaning;
  const char* heading;        ///< of the first statement; none for plain shocks
  const char* valuesHeading;  ///< of the values that a statement gives
};
// kgshk() goes through the rows from top to bottom, so their order is the order of execution.
// Ordinary rows must stay first, because take() adds to or replaces what they left, and Additional
// rows must stay before Target rows, because choose() refuses a target for a component that
// already has an additional shock.
constexpr std::array<ShockKeyword, 11> keywords{{
    {"shock", Family::Ordinary, Meaning::Shock, nullptr, nullptr},
    {"final_level", Family::Ordinary, Meaning::FinalLevel, "FINAL_LEVEL STATEMENTS", "Final Level values:"},
    {"change", Family::Ordinary, Meaning::Change, "CHANGE STATEMENTS", "Change values:"},
    {"percent_change", Family::Ordinary, Meaning::PercentChange, "PERCENT_CHANGE STATEMENTS",
     "Percent_change values:"},
    {"ashock", Family::Additional, Meaning::Shock, "ADDITIONAL SHOCKS (ashocks)", nullptr},
    {"achange", Family::Additional, Meaning::Change, "ADDITIONAL CHANGE STATEMENTS (AChange)", nullptr},
    {"apercent_change", Family::Additional, Meaning::PercentChange,
     "ADDITIONAL PERCENT_CHANGE STATEMENTS (APercent_Change)", nullptr},
    {"tshock", Family::Target, Meaning::Shock, "TARGET SHOCKS (tshocks)", nullptr},
    {"tfinal_level", Family::Target, Meaning::FinalLevel, "TARGET FINAL_LEVEL STATEMENTS (TFinal_Level)",
     nullptr},
    {"tchange", Family::Target, Meaning::Change, "TARGET CHANGE STATEMENTS (TChange)", nullptr},
    {"tpercent_change", Family::Target, Meaning::PercentChange,
     "TARGET PERCENT_CHANGE STATEMENTS (TPercent_Change)", nullptr},
}};

// The size is tested before front() is used, so an empty list is never asked for its first value.
// Three or more equal values shrink to one line; up to 200 mixed ones are listed.
void echo(const std::vector<float>& values) {
  if (values.size() >= 3 &&
      std::ranges::all_of(values, [&](float value) { return value == values.front(); })) {
    say("  All {} are equal to {}.", values.size(), values.front());
  } else if (values.size() <= 200 || debugs("all shocks")) {
    sayReals(values);
  } else {
    say("  [Values not echoed - more than 200 of them]");
  }
}

/// What users call the shocks of each family.
constexpr std::array<const char*, 3> familyNames{"shocked", "\"ashocked\"", "\"tshocked\""};

/// All shocks while statements build them up.
class ShockList {
 public:
  // Gives each condensed variable one value per component, all zero at first, so that take() and
  // finish() can index them without checks.
  ShockList() {
    for (Selection& components : shocked_) components = Selection(condensedVariables());
    values_.resize(rxinc1::numvc());
    for (const int v : shocked(Family::Ordinary).variables()) values_(v).resize(rxinc1::ncp(v));
    // This shock goes in before any statement is read and does not pass through choose(). It keeps
    // statement number 0, which says that no statement gave it.
    if (const int gap = variableNamed("$del_Comp");
        gap > 0 && setup::options.complementarities.automaticShock) {
      shocked(Family::Ordinary).set(gap, 1);
      take(gap, 1, 1, Family::Ordinary);
      say(" (Complementarity variable {} automatically shocked by 1.)", rxinc1::vcnam(gap));
    }
    // Without an answer in the Command file this is false, and noneExogenous() then refuses such a
    // statement.
    acceptsNoneExogenous_ = cmpyn("statements to shock variable with none exogenous are ok =",
                                  "\"Shock <x> = select from ..\" ok even if <x> has none exogenous",
                                  "\"Shock <x> = select from ..\" not ok if <x> has none exogenous")
                                .value_or(false);
  }
  void carryOut(const Instruction& written, const ShockKeyword& keyword);
  void shockByZero();
  void finish() const;

 private:
  void choose(Choice& choice, Family family);
  [[noreturn]] static void refuseRepeated(const std::string& name, Family family);
  bool noneExogenous(const Choice& choice, bool selecting) const;
  void convert(ShockValues& found, const Choice& choice, const ShockKeyword& keyword) const;
  void take(int v, int c, float value, Family family, int statement = 0);
  Selection& shocked(Family family) { return shocked_[static_cast<std::size_t>(family)]; }
  const Selection& shocked(Family family) const { return shocked_[static_cast<std::size_t>(family)]; }

  // A component can be in several of these at once, for example shocked and then "ashocked".
  // finish() therefore looks at all three.
  std::array<Selection, 3> shocked_;  // components, by family
  struct Value {
    float shock = 0;
    int statement = 0;  // the last one that changed it
  };
  // Component c is at index c - 1. There is one value for the three families together: it holds
  // the result so far.
  Store<std::vector<Value>> values_;  // by variable
  // Kept here and not in carryOut(), so that a statement can go on with the file that an earlier
  // one has read.
  OpenFile file_;
  bool acceptsNoneExogenous_;
};

// Ends the run in each branch. The Target text names two causes because choose() comes here both
// for a repeated target and for a target on an "ashocked" component.
void ShockList::refuseRepeated(const std::string& name, Family family) {
  if (family == Family::Ordinary) {
    refuse("E-NOTNEW > 0 after CHAI1V called.",
           "\n Some components of \"{}\" have been specified more than once.", name);
  }
  if (family == Family::Additional) {
    refuse(
        "E-NOTNEW > 0 after CHAI1V called (ashock case)",
        "\n Some components of \"{}\" have been specified more than\n   once in Additional-type shock [ashock "
        "etc] statements.",
        name);
  }
  refuse(
      "E-NOTNEW > 0 after CHAI1V called (tshock case)",
      "\n Some components of \"{}\" have been specified more than once\n  in Target [tshock etc]/Additional "
      "[ashock etc] shock statements.\n  [Cannot give two Target-types to the same component of a variable.]\n  "
      "[Cannot give Target-type to component already given Additional-type.]",
      name);
}

/// Whether there is nothing to shock. That is an error unless the user accepts it.
bool ShockList::noneExogenous(const Choice& choice, bool selecting) const {
  const int v = choice.variable;
  // In other cases the answer is left to choose(), which makes its own checks. The list is also
  // empty here when the statement chose all components, since choose() fills it later.
  const bool isDecidedHere = choice.components.empty() && (acceptsNoneExogenous_ || rxinc1::ncp(v) == 0);
  if (!isDecidedHere || !closure::exogenous.offers(v) || closure::exogenous.count(v) > 0) return false;
  if (selecting && acceptsNoneExogenous_) {
    say("%% For information only. No components of variable '{}'\n  are exogenous, so none will be shocked.",
        rxinc1::vcnam(v));
    // carryOut() then skips choose(), so the list stays empty, no value is picked and nothing is
    // shocked.
    return true;
  }
  refuse("E-Invalid shock statement",
         "\n No components of '{}' are exogenous.\n Hence none can be chosen to be shocked.",
         rxinc1::vcnam(v));
}

// Enters the chosen components into the selection of their family and completes the choice. It
// must run before the components are counted or values are read for them.
void ShockList::choose(Choice& choice, Family family) {
  const int v = choice.variable;
  const Change change = cai1v2(choice, familyNames[static_cast<std::size_t>(family)], shocked(family),
                               &closure::exogenous, "exogenous");
  // Choosing all means the exogenous ones, in ascending order: if 2 and 4 of five components are
  // exogenous, the list becomes 2, 4 and two values are expected.
  if (choice.all) {
    for (int c = 1; c <= rxinc1::ncp(v); ++c) {
      if (closure::exogenous.has(v, c)) choice.components.push_back(c);
    }
  }
  // The reverse case, an additional shock after a target, needs no test, since kgshk() carries out
  // Additional statements before Target ones.
  const bool alreadyAdditional =
      family == Family::Target &&
      std::ranges::any_of(choice.components, [&](int c) { return shocked(Family::Additional).has(v, c); });
  if (change.already > 0 || alreadyAdditional) refuseRepeated(rxinc1::vcnam(v), family);
}

// Puts one value into the running result for a component and notes the statement as the last to
// change it.
void ShockList::take(int v, int c, float value, Family family, int statement) {
  float& shock = values_(v)[c - 1].shock;
  values_(v)[c - 1].statement = statement;
  // Only an ordinary shock counts as a former one. An additional shock without one has nothing to
  // add to, so its value is stored as it is.
  const bool shockedBefore = family != Family::Ordinary && shocked(Family::Ordinary).has(v, c);
  if (!shockedBefore || family == Family::Target) {
    shock = value;
  } else if (rxinc1::vctp(v) == Measure::Latest) {
    refuse("E-Invalid ashock statement",
           "\n %% ashock only allowed for change and percentage-change variables\n  Hence not allowed for "
           "variable '{}'.",
           rxinc1::vcnam(v));
  } else {
    // Percentage changes compound, others add up. A shock of 10 followed by an ashock of 20 gives
    // 100 * (1.1 * 1.2 - 1) = 32 percent, but 30 for a change.
    shock = rxinc1::vctp(v) != Measure::Percent
                ? shock + value
                : static_cast<float>(100 * ((1 + shock / 100.0) * (1 + value / 100.0) - 1));
  }
  if (!shockedBefore) return;
  if (family == Family::Target) {
    say("(Target shock of {} for component number {} of\n  variable \"{}\" overrides other shock to this.)",
        value, c, rxinc1::vcnam(v));
  } else {
    say("(Accumulated shock for component number {} of\n  variable \"{}\" is {}.)", c, rxinc1::vcnam(v),
        shock);
  }
}

/// Turns what a statement says of levels into shocks.
void ShockList::convert(ShockValues& found, const Choice& choice, const ShockKeyword& keyword) const {
  const int v = choice.variable;
  // A rate overrides the meaning of the keyword, which is a plain shock in that case because
  // carryOut() allows rates for "shock" alone.
  const Meaning meaning = found.isRate ? Meaning::Rate : keyword.meaning;
  const std::vector<float> levels = levelsBefore(v, meaning);
  for (std::size_t i = 0; i < found.values.size(); ++i) {
    const int c = choice.components[i];
    double level = levels[c - 1];
    // take() will compound or add the result to the ordinary shock, so it has to be measured from
    // the level which that shock reaches. From a level of 50, an ordinary shock of 10 percent
    // leads to 55, and so does a change of 5. Targets replace the shock and keep the level before
    // the simulation.
    if (keyword.family == Family::Additional && shocked(Family::Ordinary).has(v, c)) {
      const double before = values_(v)[c - 1].shock;  // it starts where that shock leads
      level = rxinc1::vctp(v) != Measure::Percent ? level + before : level * (1 + before / 100);
    }
    found.values[i] = asShock(meaning, v, c, found.values[i], level);
  }
  if (found.values.empty()) return;
  say("Shock values ({}):", rxinc1::vctp(v) != Measure::Percent ? "changes" : "percent changes");
  echo(found.values);
}

// Carries out one statement from its words to the stored shocks. The components are settled first,
// because their number tells how many values to read.
void ShockList::carryOut(const Instruction& written, const ShockKeyword& keyword) {
  const Instruction statement = takeUpList(written);
  Choice choice = readChoice(statement, 2);
  expectWord(statement, choice.next, "=");
  std::size_t word = choice.next + 1;
  const bool selecting =
      sameName(statement.word(word), "select") && sameName(statement.word(word + 1), "from");
  // Steps over both words, so that the values begin at the same place as in a statement without
  // them.
  if (selecting) word += 2;
  reach(choice.word);
  if (!noneExogenous(choice, selecting)) choose(choice, keyword.family);

  // Counted after choose(), which may just have filled the list.
  const std::size_t number = choice.components.size();
  const bool mayBeRate = keyword.keyword == "shock";
  // With "select from" the source must hold a value for each component of the variable, shocked or
  // not; otherwise just one for each chosen component.
  ShockValues found = readShockValues(
      {statement, word, choice, selecting,
       selecting ? static_cast<std::size_t>(rxinc1::ncp(choice.variable)) : number, mayBeRate, file_});
  reach(choice.word);
  // Component c takes value number c: for components 2 and 4 the second and fourth values stay,
  // and from here on values and components run in step.
  if (selecting) {
    std::vector<float> picked;
    for (const int c : choice.components) picked.push_back(found.values[c - 1]);
    found.values = std::move(picked);
  }
  if (number > 0 && (found.isRate || keyword.valuesHeading))
    say("{}", found.isRate ? "Rate% values:" : keyword.valuesHeading);
  echo(found.values);
  // Values of plain shocks are already in the measure of their variable and are used as they
  // stand.
  if (found.isRate || keyword.meaning != Meaning::Shock) convert(found, choice, keyword);
  for (std::size_t i = 0; i < number; ++i)
    take(choice.variable, choice.components[i], found.values[i], keyword.family, statement.number);
}

/// Who only wants to see the closure needs no shocks, but a Solution file has one at least.
void ShockList::shockByZero() {
  // The flag makes the walk over the exogenous components take just the first. Its value is still
  // the initial zero, and finish() keeps it because all shocks are then zero.
  bool isDone = false;
  closure::exogenous.forEach([&](int v, int c) {
    if (!isDone) shocked(Family::Ordinary).set(v, c);
    isDone = true;
  });
  say(" [No shock statements so put in one shock of zero.]");
}

// Replaces closure::shocks with the final results, so it must follow the last statement: a later
// family may still change a value.
void ShockList::finish() const {
  closure::shocks = Shocks(shocked(Family::Ordinary).variables());
  std::vector<Shock> all;
  for (const int v : shocked(Family::Ordinary).variables()) {
    for (int c = 1; c <= rxinc1::ncp(v); ++c) {
      // A component with just an additional or target shock counts as shocked too.
      const bool isShocked =
          std::ranges::any_of(shocked_, [&](const Selection& components) { return components.has(v, c); });
      const Value& value = values_(v)[c - 1];
      if (isShocked) all.push_back({v, c, value.shock, false, value.statement});
    }
  }
  // Zeros are dropped unless there is nothing else. Of 5, 0 and 3 two shocks remain; of 0 and 0
  // both do, so the simulation is not left without a shock.
  const bool allZero = std::ranges::all_of(all, [](const Shock& shock) { return shock.value == 0; });
  for (const Shock& shock : all) {
    if (shock.value != 0 || allZero || debugs("zero shocks stay")) closure::shocks.add(shock);
  }
  if (!allZero && !debugs("zero shocks stay"))
    say("(Total number of nonzero shocks is {}.)", closure::shocks.size());
}

/// Whether the values of a plain shock statement come from a coefficient, or are rates.
bool needsCoefficients(const Instruction& statement) {
  // word() counts from 1 but positions in words from 0, so adding 2 leads to the word after the
  // equals sign. With the sign at position 2, that is word 4.
  const auto equals = std::ranges::find(statement.words, "=");
  auto word = static_cast<std::size_t>(equals - statement.words.begin()) + 2;
  if (sameName(statement.word(word), "select")) word += 2;
  return sameName(statement.word(word), "coefficient") || sameName(statement.word(word), "rate%");
}

}  // namespace

void Shocks::add(const Shock& shock) {
  const auto place = [](const Shock& one) { return std::pair(one.variable, one.component); };
  // Goes behind any entry for the same place, which keeps the list sorted whatever the order of
  // calls. finish() adds in ascending order, so there each one lands at the end.
  all_.insert(std::ranges::upper_bound(all_, place(shock), {}, place), shock);
  components_.set(shock.variable, shock.component);
}

bool areShocksGiven() {
  return std::ranges::any_of(keywords, isGiven, &ShockKeyword::keyword);
}

bool shocksNeedCoefficients() {
  // While the statements are still being made the answer is yes, as they cannot be judged yet.
  // Later, a keyword that speaks of levels or their changes is enough; "shock", "ashock" and
  // "tshock" depend on where their values come from.
  return ovcm::isBeingMade || std::ranges::any_of(ovcm::statements, [](const Instruction& statement) {
           const auto* const keyword = std::ranges::find_if(
               keywords, [&](const ShockKeyword& one) { return one.keyword == statement.word(1); });
           return keyword != keywords.end() &&
                  (keyword->meaning != Meaning::Shock || needsCoefficients(statement));
         });
}

void kgshk() {
  Routine here{"KGSHK"};
  say("\n SHOCKS\n ------\n");
  // Made after the heading is printed, because the constructor can already report an automatic
  // shock.
  ShockList list;
  bool any = false;
  // Statements are grouped by keyword, so an "ashock" written above a "shock" in the Command file
  // still adds to it.
  for (const ShockKeyword& keyword : keywords) {
    const auto statements = takeAll({keyword.keyword});
    if (statements.empty()) continue;
    any = true;
    if (keyword.heading)
      say("\n {}\n {}\n", keyword.heading, std::string(std::string_view(keyword.heading).size(), '-'));
    for (const Instruction* statement : statements) list.carryOut(*statement, keyword);
  }
  // An automatic complementarity shock does not count as a statement here, so it does not prevent
  // the error below.
  if (!any && setup::options.closureAnalysis != ClosureAnalysis::None) {
    list.shockByZero();
  } else if (!any) {
    say("\n At least one shock must be specified.\n %% There are no "
        "\"shock\" statements in the Command file");
    fail("E-No shock statements");
  }
  list.finish();
}
