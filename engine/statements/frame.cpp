// Runs the model's statements: what is the same for all of them. A statement's arithmetic happens inside the
// function that it hands in, so that none of it can slip past the checks before and after.

#include "statements/frame.h"

#include <algorithm>
#include <string>

#include "registry/assertions.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "statements/storage.h"
#include "statements/updates.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/messages.h"

namespace frame {
namespace {

/// Initial statements run on the first pass only, and the plan of the pass can leave out any other.
bool isDue(const Pass& pass, const Facts& facts) {
  // A pass of kind Sets lets initial statements through even when it isn't the first one.
  if (facts.initial && !pass.first && pass.kind != PassKind::Sets) return false;
  return rxinc5::doig(facts.item);
}

std::string lineText(const Facts& facts) {
  return facts.condensed ? filled("introduced during condensation (line {}, \"{}\")", facts.line, facts.file)
                         : filled("at line {} in the KMD file \"{}\"", facts.line, facts.file);
}

/// Describes the statement, computes it between the two checks and reports what it could not do.
template <class Action>
void compute(const Pass& pass, const Facts& facts, StatementKind kind, std::string what, std::string where,
             Action action) {
  // The description goes into shared state before the first check, so that a report made at any
  // point from here on names this statement and not the one before.
  aritherror::currentaction = std::move(what);
  aritherror::currentaction2 = std::move(where);
  aritherror::currentigno = facts.item;
  aritherror::currentigtp = kind;
  aritherror::currentline = facts.line;
  aritherror::currentfile = facts.file;
  // Cleared so that a fault recorded by an earlier statement can't be taken for one of this
  // statement.
  aritherror::first = {};
  ovaprw();
  Arithmetic arithmetic(facts.byZero);
  action(arithmetic);
  // Faults are reported only after all loops have run; until then each failed operation has given
  // 1 and the first one is kept in aritherror::first.
  if (arithmetic.faults() > 0) kgier();
  if (pass.echo) arithmetic.tellDefaults();
  ovaprw2();
}

/// The coefficients and variables of an assertion, as the registry lists them behind a mark.
std::vector<Named> usedValues(int item) {
  // The first number is the mark and is skipped, so the list must hold at least that. After it the
  // sign tells the kind: 4 is coefficient 4, -7 is variable 7, and 0 is passed over.
  std::vector<Named> used;
  for (const int number : std::span(rxinc5::csrig(item)).subspan(1)) {
    if (number > 0) used.push_back(CoefficientNo{number});
    if (number < 0) used.push_back(VariableNo{-number});
  }
  return used;
}

}  // namespace

float Arithmetic::quotientByZero(float a, float b, const Operation& division, Positions positions) {
  // Reached from divide only when b is 0. The two flags split the setting by numerator: under
  // ByZero::ZeroByZero, 0/0 gives zdzval, while 5/0 finds no default and goes on to fails.
  const bool hasZeroDefault = byZero_ == ByZero::ZeroByZero || byZero_ == ByZero::Both;
  const bool hasNonzeroDefault = byZero_ == ByZero::NonzeroByZero || byZero_ == ByZero::Both;
  if (a == 0 && hasZeroDefault) {
    ++zeroByZero_;
    return rxinc1::zdzval;
  }
  if (a != 0 && hasNonzeroDefault) {
    ++nonzeroByZero_;
    return rxinc1::ndzval;
  }
  return fails(byZero_ == ByZero::Fault ? Fault::DivisionByZero
               : a == 0                 ? Fault::ZeroByZero
                                        : Fault::NonzeroByZero,
               a, b, division, positions);
}

float Arithmetic::fails(Fault fault, float value1, float value2, const Operation& operation,
                        Positions positions) {
  // Later faults are only counted. The 1 lets the loops go on with a finite number.
  if (++faults_ > 1) return 1;
  aritherror::first = {fault, operation.number, value1, value2, {}};
  // Positions are matched with the indices by order, so a generated statement must pass them in
  // the order in which its Operation lists them.
  auto index = operation.indices.begin();
  for (int position : positions) {
    aritherror::first.indices.push_back(
        {index->name, rxinc5::stnm(index->set), rxinc5::elementName(index->set, position), position});
    ++index;
  }
  return 1;
}

void Arithmetic::tellDefaults() const {
  kledz(zeroByZero_, rxinc1::zdzval, nonzeroByZero_, rxinc1::ndzval);
}

void Assertion::fails(std::initializer_list<int> positions) {
  // Takes in the faults so far, so that one fault condemns one position only. If a division fails
  // at position 3, the count goes from 0 to 1 and holds comes here; position 4 then compares 1
  // with 1 and is judged by its own test.
  faultsBefore_ = arithmetic_.faults();
  failed_ = true;
  kgasf1(text_, static_cast<int>(positions.size()), [&] {
    std::string text;
    auto set = sets_.begin();
    for (int position : positions) {
      const std::string name = rxinc5::elementName(*set, position);
      if (!text.empty()) text += ',';
      // Elements of sets with names are quoted, others are not: two positions may give ("food",3).
      // A single position has no parentheses.
      text += rxinc5::hasNames(*set) ? '"' + name + '"' : name;
      ++set;
    }
    return positions.size() > 1 ? '(' + text + ')' : text;
  });
}

void formula(const Pass& pass, const Facts& facts, Compute formula) {
  if (!isDue(pass, facts)) return;
  if (pass.echo) say(" Formula for '{}'", facts.name);
  Routine here{facts.routine};
  compute(pass, facts, StatementKind::Formula, filled("formula for coefficient \"{}\"", facts.name),
          lineText(facts), formula);
}

void assertion(const Pass& pass, const Facts& facts, std::initializer_list<int> sets,
               void (*test)(Assertion& assertion, Arithmetic& arithmetic)) {
  if (!isDue(pass, facts)) return;
  const std::string_view text = facts.name;
  if (pass.echo) {
    if (text.empty()) {
      say(" Assertion at line number {} (KMD file \"{}\")", facts.line, facts.file);
    } else {
      say(" Assertion \"{}\"", text);
    }
  }
  Routine here{facts.routine};
  kgbas1::numassfailpos = 0;
  // Kept outside the action because the Assertion lives only within it, while the closing report
  // waits until compute has dealt with arithmetic faults.
  bool failed = false;
  compute(pass, facts, StatementKind::Assertion,
          text.empty() ? "assertion" : filled("assertion \"{}\"", text), lineText(facts),
          [&](Arithmetic& arithmetic) {
            Assertion positions(facts.name, {sets.begin(), sets.size()}, arithmetic);
            test(positions, arithmetic);
            failed = positions.failed();
          });
  if (failed) kgasf2(text, usedValues(facts.item));
}

void setFormula(const Pass& pass, const Facts& facts, int subset, int bigSet,
                void (*choose)(int* flags, Arithmetic& arithmetic)) {
  // The flags turn into the set right after, so they are only wanted on the pass that fixes it.
  if (!pass.fixesSets(rxinc5::sspostsim(subset)) || !isDue(pass, facts)) return;
  if (pass.echo) say(" Formula for set '{}'", facts.name);
  Routine here{facts.routine};
  // The room must be reserved before the loops write their flags. The start counts from 1, so
  // start 1 points at the first element of ssmp.
  const int start = reserveSubsetMap(subset, bigSet);
  compute(pass, facts, StatementKind::Set, filled("formula for set \"{}\"", facts.name), lineText(facts),
          [&](Arithmetic& arithmetic) { choose(rxinc6::ssmp.data() + start - 1, arithmetic); });
}

void backsolve(const Pass& pass, const Facts& facts, const char* equation, Compute formula) {
  // There is no isDue here, nor in update: these statements run whenever they are called.
  if (pass.echo) say(" Backsolving for variable '{}' using equation '{}'", facts.name, equation);
  Routine here{facts.routine};
  compute(pass, facts, StatementKind::Backsolve, filled("backsolve for variable \"{}\"", facts.name),
          filled(" using equation \"{}\"", equation), formula);
}

void update(const Pass& pass, const Facts& facts, int coefficient, UpdateKind kind, Compute change) {
  if (pass.echo) say(" Update of '{}'", facts.name);
  Routine here{facts.routine};
  compute(pass, facts, StatementKind::Update, filled("update of coefficient \"{}\"", facts.name),
          lineText(facts), change);
  // The changes must be complete before they are applied to the coefficient. That happens outside
  // compute and its checks, hence one more check afterwards.
  kguda(coefficient, kind, pass.combination);
  ovaprw2(true);
}

void equation(const Pass& pass, const char* name) {
  if (pass.system != nullptr && pass.echo) say("\n Equation '{}'", name);
}

void submatrix(const Pass& pass, const Facts& facts, const char* equationName, int equation, int variable,
               void (*entriesOf)(Entries& entries, Arithmetic& arithmetic)) {
  // Without a system to fill, or when smnd rules the variable out, the entries aren't computed at
  // all.
  if (pass.system == nullptr || !rxinc1::smnd(variable)) return;
  if (pass.echo) say("    Submatrix for variable '{}'", facts.name);
  Routine here{facts.routine};
  Entries entries(pass.keepZeros);
  compute(pass, facts, StatementKind::Submatrix, filled("submatrix for variable \"{}\"", facts.name),
          filled(" in equation \"{}\"", equationName), [&](Arithmetic& arithmetic) {
            entriesOf(entries, arithmetic);
            pass.system->receive(equation, variable, entries.all());  // where shocks multiply them
          });
  if (pass.echo) pass.system->tellReceived();
}

void allocate(const Pass& pass, std::initializer_list<int> coefficients) {
  // Differs from allocateForReports only in the flag, which is also what setFormula asks with for
  // its subset; each list gets its arrays in the pass that fixes its kind of sets.
  if (!pass.fixesSets(false)) return;
  for (int c : coefficients) ssal1c(c);
}

void allocateForReports(const Pass& pass, std::initializer_list<int> coefficients) {
  if (!pass.fixesSets(true)) return;
  for (int c : coefficients) ssal1c(c);
}

void startAnew(const Pass& pass, int item, int coefficient, bool isData) {
  // Data are left alone after the first pass, since nothing would fill them again. A statement
  // that the plan leaves out empties nothing either.
  if (rxinc5::doig(item) && (pass.first || !isData)) emptyCoefficient(coefficient);
}

void defaultForZeroByZero(const Pass& pass, float value) {
  // The value is shared by all statements and read at the moment of each division, so the order of
  // calls matters. Passes for reports leave it as it was.
  if (!isForReports(pass.kind)) rxinc1::zdzval = value;
}

void defaultForNonzeroByZero(const Pass& pass, float value) {
  if (!isForReports(pass.kind)) rxinc1::ndzval = value;
}

}  // namespace frame
