// The value part of shock statements, and the conversion of levels into shocks.

#include "closure/shock_values.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "closure/arguments.h"
#include "closure/component_values.h"
#include "dataio/number_input.h"
#include "dataio/values.h"
#include "harfile/echo.h"
#include "registry/components.h"
#include "registry/elements.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/subsets.h"
#include "support/debug_switches.h"
#include "support/failure.h"
#include "support/manual/references.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"

namespace {

/// uniform 5 ;
std::vector<float> uniform(const ValuePart& part) {
  // The number behind "rate%" is read here too, since readShockValues() sends both keywords this
  // way.
  const std::string& word = part.statement.word(part.word + 1);
  const auto value = ovchtr(word);
  if (!value) {
    reach(part.word + 1);
    refuse("E-problem converting string to real in shock command [1]",
           "\n %% Expected a real number but found \"{}\".", word);
  }
  // Exactly one number may follow the keyword. It is then repeated until there is a value for each
  // expected component.
  expectWord(part.statement, part.word + 2, ";");
  return std::vector<float>(part.expected, *value);
}

/// Numbers up to the end of the statement; 3*1.5 stands for three of them.
std::vector<float> listed(const ValuePart& part) {
  const Instruction& statement = part.statement;
  const std::string& name = rxinc1::vcnam(part.choice.variable);
  std::vector<float> values;
  std::size_t word = part.word;
  for (; statement.word(word) != ";"; ++word) {
    const RepeatedReal item = ovctmr(statement.word(word));
    if (!item.ok) {
      reach(word);
      refuse("E-problem converting string to real(s) in shock command [2]",
             "\n Shock value input \"{}\" not as expected. [Error mesage is:\n    {}]", statement.word(word),
             item.message);
    }
    // The count is checked before the vector grows, so a large repeat factor is refused before
    // memory is taken for it. With 4 expected and 3 read, 3*1.5 makes 6 and is refused.
    const std::size_t found = values.size() + static_cast<std::size_t>(item.repeat);
    if (found > part.expected) {
      reach(word);
      refuse("E-Too many shock values",
             "\n Expected to find {} shock values for '{}',\n but found at least {}.", part.expected, name,
             found);
    }
    // Growing the vector fills just the new places: after two values, 3*1.5 takes it from 2 to 5
    // and leaves the first two alone.
    values.resize(found, item.value);
  }
  if (values.size() == part.expected) return values;
  reach(word);
  cmsep();
  say("\n Expected to find {} shock values for '{}',\n but found only {}.", part.expected, name,
      values.size());
  // A single number for several components looks like a wish for the same shock everywhere, so the
  // message explains "uniform".
  if (values.size() == 1) {
    say("  If you want the specified {} components of \"{}\" to have the\n  same shock, use the word "
        "\"uniform\" as in\n   \"shock x = uniform 5 ;\" .",
        part.expected, name);
    ovmanref::manreftt("ovd3.5.5.4b");
  }
  fail("E-Too few shock values");
}

/// Where the values were found, for messages: the name of the file follows.
std::string placeOf(const FileReference& reference) {
  // Without a header the slice isn't mentioned either. With both, the text reads: in slice "S" at
  // header "H" on file.
  if (reference.header.empty()) return "on shock file";
  const std::string place = filled("at header \"{}\" on file", reference.header);
  return reference.slice.empty() ? place : filled("in slice \"{}\" {}", reference.slice, place);
}

void refuseNoNumbers(const ValuePart& part, const FileReference& reference,
                     const std::vector<float>& values) {
  // Infinities are refused along with values that are not a number. The search stops at the first,
  // and the message names that one.
  const auto bad = std::ranges::find_if(values, [](float value) { return !std::isfinite(value); });
  if (bad == values.end()) return;
  const auto i = static_cast<std::size_t>(bad - values.begin());
  // When selecting, the values are numbered like the components of the whole variable, so place i
  // holds component i + 1. Otherwise place i belongs to the i-th chosen component, whose number
  // must be looked up.
  const int component = part.selecting ? static_cast<int>(i) + 1 : part.choice.components[i];
  refuse("E-Error reading shocks", "\n The value for {} {} \b\"{}\" is {}.",
         kgcvac(VariableNo{part.choice.variable}, component), placeOf(reference), reference.file, *bad);
}

std::vector<float> onFile(const ValuePart& part) {
  const FileReference reference = readFileReference(part.statement, part.word);
  // Nothing may follow the reference to the file, and this is checked before the file is read.
  expectWord(part.statement, reference.next, ";");
  reach(part.word + 1);
  har::Reals found = valuesOnFile(reference, part.expected, part.file);
  // The total is compared before anything else, because refuseNoNumbers() uses places in the
  // values to look up components.
  if (found.sizes.product() != static_cast<std::int64_t>(part.expected)) {
    refuse("E-Error reading shocks", "\n Expected {} values {} \b\"{}\" but found {}.", part.expected,
           placeOf(reference), reference.file, found.sizes.product());
  }
  refuseNoNumbers(part, reference, found.values);
  // Values for a whole variable must have its shape too.
  const int v = part.choice.variable;
  // Equal totals don't show that the values lie in the right order: data of 3 by 2 has as many
  // values as a variable of 2 by 3.
  const std::vector<int> sizes = har::sizesThatCount(found.sizes.value),
                         wanted = har::sizesThatCount(argumentSizes(VariableNo{v}));
  const bool whole = static_cast<int>(part.expected) == rxinc1::ncp(v);
  // Shapes are compared only for a whole variable and for data with at least two sizes that count.
  // Six values in a plain row are thus accepted for a variable of 2 by 3. The move is needed
  // because values is a member of a local object and would otherwise be copied.
  if (!whole || sizes.size() < 2 || sizes == wanted) return std::move(found.values);
  cmsep();
  say("\n Expecting {} of size {} but found\n  size {}.", reference.slice.empty() ? "data" : "slice",
      har::sizeText(wanted), har::sizeText(sizes));
  ovmanref::manreftt("ovd3.5.8");
  fail("E-Error reading shocks");
}

/// A coefficient in a shock statement, with or without arguments.
class CoefficientValues {
 public:
  // The word behind the keyword names the coefficient. The ValuePart is kept by reference and must
  // outlive this object.
  explicit CoefficientValues(const ValuePart& part) : part_(part), word_(part.word + 1) {}

  // The order matters: findCoefficient() sets the number and the declared sets, readArguments()
  // replaces those sets by what the statement gives, and matchVariable() compares the result with
  // the variable. Values are fetched after all checks have passed.
  std::vector<float> read() {
    reach(word_);
    findCoefficient();
    // Arguments are recognised by a bracket in the same word as the name. Without one the whole
    // coefficient is used and the statement must end at the next word.
    const bool withArguments = part_.statement.word(word_).find('(') != std::string::npos;
    const std::size_t next = withArguments ? readArguments() : word_ + 1;
    reach(word_);
    matchVariable();
    expectWord(part_.statement, next, ";");
    return withArguments ? kgcuvtv(sectionOf(CoefficientNo{number_}, over_, elements_))
                         : kgcuvtv(CoefficientNo{number_});
  }

 private:
  void findCoefficient() {
    // The match with the variable goes by sets, and a choice by component numbers has none to
    // compare.
    if (!part_.choice.all && !part_.choice.byArguments) {
      refuse("E-Var comp numbers not allowed with shock from coeff",
             "    Sorry, component numbers after the variable are not\n"
             "      allowed when taking shocks from a coefficient.");
    }
    const std::string& text = part_.statement.word(word_);
    // Without a bracket find() answers npos, and substr() then takes the whole word as the name.
    name_ = text.substr(0, text.find('('));
    const auto found = klsmcv(name_);
    if (!found || found->kind != Quantity::Coefficient) {
      refuse("E-Not a coeff", "    Sorry, \"{}\" is not a Coefficient.", name_);
    }
    number_ = found->number;
    if (rxinc1::cspostsim(number_)) {
      refuse("E-Postsim coefficients not allowed",
             "    Sorry, post-simulation Coefficients cannot be used here.");
    }
    if (number_ > rxinc1::nucs) {
      refuse("E-System-initiated coefficients not allowed",
             "    Sorry, system-initiated Coefficients cannot be used here.");
    }
    // Until arguments are read, each place holds the declared set and element position 0, which
    // means that no single element is fixed.
    over_ = setsOf(*found);
    elements_.resize(over_.size());
  }

  std::size_t readArguments() {
    const NamedArguments arguments = cmgas(part_.statement, word_);
    reach(word_);
    // The number of arguments must agree before the loop below, which uses one index for both
    // lists.
    if (arguments.list.size() != over_.size()) {
      refuse("E-Wrong number of arguments for coeff",
             "   Coefficient \"{}\" should have {} arguments,\n"
             "    but it has {} arguments in the above statement.",
             name_, over_.size(), arguments.list.size());
    }
    for (std::size_t k = 0; k < over_.size(); ++k) {
      const NamedArguments::Argument& argument = arguments.list[k];
      const int wanted = over_[k];
      // An argument with set 0 is an element. Its position is looked up in the declared set, where
      // 0 means that it isn't there.
      if (argument.set == 0) elements_[k] = rxinc5::elementPosition(wanted, argument.element);
      if (argument.set == 0 && elements_[k] == 0) {
        cmsep();
        say("  Sorry, element \"{}\" is not in the expected set \"{}\".", argument.element,
            rxinc5::stnm(wanted));
        sayElements(wanted);
        fail("E-Element not in expected set");
      }
      // A set given as an argument may be smaller than the declared one but must lie within it, or
      // some of its elements would have no values in the coefficient.
      if (argument.set > 0 && !klsmis(argument.set, wanted, Relations::WithoutReports)) {
        refuse(
            "E-Not a subset",
            "  Sorry, argument number {}, \"{}\", of \"{}\" is not a subset\n    of the expected set \"{}\".",
            k + 1, rxinc5::stnm(argument.set), name_, rxinc5::stnm(wanted));
      }
      // From here on the place tells what the statement uses, with 0 for a single element. The
      // declared set was copied to wanted above because it is overwritten here.
      over_[k] = argument.set;
    }
    return arguments.next;
  }

  /// Coefficient and variable must range over the same sets; elements and sets of one element don't count.
  void matchVariable() const {
    const int v = part_.choice.variable;
    std::vector<int> wanted = part_.choice.sets;
    // For a whole variable, and when selecting, the values cover the sets over which the variable
    // ranges. Otherwise the sets of the choice count, again with 0 for an element.
    if (part_.choice.all || part_.selecting) wanted = setsOf(VariableNo{v});
    const auto counted = [](const std::vector<int>& sets) {  // which arguments count
      std::vector<std::size_t> arguments;
      for (std::size_t k = 0; k < sets.size(); ++k) {
        // For x("a",COM,IND) against C(COM,"b",IND), the places kept are 1 and 2 for the variable
        // and 0 and 2 for the coefficient, provided that COM and IND don't have size 1. COM then
        // meets COM, and IND meets IND.
        if (sets[k] != 0 && rxinc5::ssz(sets[k]) != 1) arguments.push_back(k);
      }
      return arguments;
    };
    const std::vector<std::size_t> ours = counted(wanted), theirs = counted(over_);
    constexpr std::string_view code = "E-Var and coeff args do not match";
    if (ours.size() != theirs.size()) {
      refuse(
          code,
          "    Sorry, the number of arguments in coeff \"{}\" is not as\n     expected. Expect {} arguments "
          "(after ignoring \n     elements and sets of size 1).",
          name_, ours.size());
    }
    // The lists hold places, so the comparison looks up the set at each. Sets must be the same by
    // number; equal size isn't enough. Both lists have the same length here, so when other points
    // at a place, own does too.
    const auto [other, own] = std::ranges::mismatch(
        theirs, ours, [&](std::size_t k, std::size_t i) { return over_[k] == wanted[i]; });
    if (other == theirs.end()) return;
    cmsep();
    say("    Sorry, argument number {}, \"{}\", of \"{}\"\n     (after ignoring elements and sets of size 1)\n"
        "     is not identical to (ie, has a different name from)\n"
        "     the corresponding argument \"{}\" of the variable \"{}\".",
        *other + 1, rxinc5::stnm(over_[*other]), name_, rxinc5::stnm(wanted[*own]), rxinc1::vcnam(v));
    if (part_.selecting) {
      say("     [Remember that, in the \"select from\" case it is the sets\n      over which the whole "
          "variable ranges which matter.]");
    }
    fail(code);
  }

  const ValuePart& part_;
  std::size_t word_;
  std::string name_;
  int number_ = 0;
  std::vector<int> over_, elements_;  ///< by argument: the set it runs over, or the position of one element
};

}  // namespace

// Picks the reader by the first word, compared in lower case; a word that is no keyword begins a
// plain list of numbers. Each way gives as many values as expected or refuses the statement.
ShockValues readShockValues(const ValuePart& part) {
  const std::string keyword = lowerCase(part.statement.word(part.word));
  const Choice& choice = part.choice;
  reach(part.word);
  if (keyword == "rate%" && !part.mayBeRate) {
    refuse("E-Rate% only allowed in shock statements",
           "\n %% The word \"rate%\" is only allowed in statements\n  beginning \"shock\", not in "
           "ashock,final_level etc statements.");
  }
  // When selecting, these two words are not taken as keywords and reach listed(), which expects
  // numbers. The second member tells the caller that the value is a percentage change of a rate.
  if (!part.selecting && (keyword == "uniform" || keyword == "rate%"))
    return {uniform(part), keyword == "rate%"};
  if (keyword == "coefficient") {
    require(!debugs("no shocks from coefficients"), "E-Do not allow HaveKeyWordCoefficient to be true");
    ShockValues found{CoefficientValues(part).read()};
    // The section of the coefficient decides how many values come back, so the count can be
    // compared only after reading.
    if (found.values.size() == part.expected) return found;
    refuse("E-Error reading shocks", "\n Expected {} values for '{}' but found {}.", part.expected,
           rxinc1::vcnam(choice.variable), found.values.size());
  }
  // Values from a file or a list go to components by position, so numbers out of order, such as 3
  // before 1, are refused. A choice by arguments is exempt when selecting. Uniform values have
  // returned by now, as order makes no difference to them.
  if (!std::ranges::is_sorted(choice.components) && !(choice.byArguments && part.selecting)) {
    reach(choice.word);
    cmsep();
    say("\n %% When specifying non-uniform shocks of only some components,\n   the component numbers must be "
        "given in INCREASING order.\n   The components of '{}' are not in increasing order.",
        rxinc1::vcnam(choice.variable));
    ovmanref::manreftt("ovd3.5.5.3");
    fail("E-Component numbers not in increasing order");
  }
  return {keyword == "file" ? onFile(part) : listed(part)};
}

std::vector<float> levelsBefore(int variable, Meaning meaning) {
  // Levels are moved out when there are any. Otherwise the statement is refused, and the keyword
  // is worked out just for that message.
  if (auto levels = levelsOf(variable)) return std::move(*levels);
  const char* const keyword = meaning == Meaning::FinalLevel      ? "final_level"
                              : meaning == Meaning::Change        ? "change"
                              : meaning == Meaning::PercentChange ? "percent_change"
                                                                  : "rate%";
  refuse("E-Values of coeff not available",
         "\n %% No levels values have been specified for variable \"{}\".\n  This linear variable is not "
         "associated with a\n    levels variable, and there is no ORIG_LEVEL\n     qualifier in its "
         "declaration.\n  Hence the corresponding \"{}\" statement is not allowed.",
         rxinc1::vcnam(variable), keyword);
}

namespace {

/// The shock that changes an ad valorem rate by so many percent. power: 1 + rate/100.
double shockOfRate(double percent, double power) {
  // The power is the divisor in the last line, so zero can't be allowed, and a negative one would
  // turn the sign of the shock.
  if (power <= 0) {
    refuse("E-Pre-sim value must be positive for Rate%",
           "\n %% A pre-simulation value in this Rate% shock is zero or negative.\n  This is not allowed. "
           "[Pre-sim value is {}.]",
           power);
  }
  // The rate itself changes by the percentage, not the power: a power of 1.2 is a rate of 20, and
  // 10 per cent more makes it 22.
  const double rate = (1 + percent / 100) * (power - 1) * 100;
  // A rate of -100 or less would bring the power to zero or below. A power of 0.5 is a rate of
  // -50, which an increase of 100 per cent takes to -100.
  if (rate <= -100) {
    refuse("E-Post-sim rate out of range in Rate% case",
           "\n %% A post-simulation rate in this Rate% shock is negative\n  and larger than 100. This is not "
           "allowed.\n  [Pre-sim power is {}, Post-sim ad valorem rate would be {}.]",
           power, rate);
  }
  // The shock is the percentage change of the power. From 1.2 to 1.22 that is 0.02 * 100 / 1.2,
  // about 1.67.
  return (rate / 100 + 1 - power) * 100 / power;
}

double changeOf(Meaning meaning, int variable, double value, double level) {
  if (meaning == Meaning::Rate) {
    refuse("E-Change variables not allowed with Rate%",
           "\n %% Change variables such as \"{}\" are not allowed in\n    Rate% shock statements.",
           rxinc1::vcnam(variable));
  }
  // From a level of 50, a final level of 60 gives 10, a change of 5 stays 5, and 10 per cent gives
  // 5.
  return meaning == Meaning::FinalLevel ? value - level
         : meaning == Meaning::Change   ? value
                                        : level * value / 100;
}

}  // namespace

float asShock(Meaning meaning, int variable, int component, double value, double level) {
  // Variables not measured in per cent take their shock as a plain difference, so a level of zero
  // is no obstacle for them.
  if (rxinc1::vctp(variable) != Measure::Percent)
    return static_cast<float>(changeOf(meaning, variable, value, level));
  // For a rate the level is taken as the power, and shockOfRate() makes its own checks of it.
  if (meaning == Meaning::Rate) return static_cast<float>(shockOfRate(value, level));
  // A percentage is already the shock. It returns before the level is looked at, so a level of
  // zero does no harm here.
  if (meaning == Meaning::PercentChange) return static_cast<float>(value);
  const bool final = meaning == Meaning::FinalLevel;
  // From a level of 50, a final level of 60 gives 20 per cent, and a change of 5 gives 10 per
  // cent.
  if (level != 0) return static_cast<float>((final ? value - level : value) * 100 / level);
  // A level of zero that is to stay zero needs no shock. Any other value can't be reached, since a
  // percentage of zero is still zero.
  if (value == 0) return 0;
  // A link above 0 is the number of the coefficient that holds the levels, and the messages then
  // name it. Otherwise they name the variable.
  const int link = rxinc1::vclev(variable);
  const bool hasCoefficient = link > 0;
  cmsep();
  say("\n  Original levels value of {} is zero.",
      hasCoefficient ? kgcvac(CoefficientNo{link}, component) : kgcvac(VariableNo{variable}, component));
  if (hasCoefficient) {
    say(" %% Coefficient \"{}\" corresponding to linear variable \"{}\".", rxinc1::csnam(link),
        rxinc1::vcnam(variable));
  }
  say("  Cannot {} {} via a percentage-change shock.", final ? "move to levels value" : "change value by",
      value);
  fail(final ? "E-LEVEL not possible via %-change shock" : "E-CHANGE not possible via %-change shock");
}
